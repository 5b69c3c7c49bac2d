// Draws windows into PNG files; tools/shot starts it.
#include "app/company.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/DatabaseSettings.h"
#include "core/ui/formSize.h"
#include "data/area/LineSet.h"
#include "data/people/Pers.h"
#include "platform/paths.h"
#include "tools/windows/AllWindows.h"
#include "tools/windows/WindowFaults.h"

#include <QCommandLineParser>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

static void openExamplePlant() {
    bool forceUpdate = false;
    QString status;
    if (!modGUI_Uti::LocateCompanyServer(
            {.company = u"0000000001"_s, .showStatus = [&](const QString &text) { status = text; }},
            forceUpdate))
        fprintf(stderr, "Without data: %s\n", qPrintable(status));
    Pers administrator;
    if (!administrator.LoadById(u"ADMIN"_s))
        return;
    SetCurrentPerson(administrator);
    administrator.LineSet = LineSet::Load({}, false, false); // as who logs on
    SetCurrentPerson(administrator);
}

static bool draw(const WindowEntry &entry, const QString &folder) {
    const std::unique_ptr<ui::Form> window = entry.make();
    window->showModeless();
    QCoreApplication::processEvents();
    const QString file = folder + u'/' + entry.name + u".png"_s;
    if (!QDir().mkpath(folder) || !window->grab().save(file)) {
        fprintf(stderr, "%s could not be written\n", qPrintable(file));
        return false;
    }
    printf("%s\n", qPrintable(file));
    const QStringList faults = windowFaults(*window);
    for (const QString &fault : faults)
        printf("  %s\n", qPrintable(fault));
    return true;
}

// The setting of a terminal that gives this size; "0" to "29" are settings themselves.
static int sizeSetting(const QString &size) {
    bool isSetting = false;
    const int setting = size.toInt(&isSetting);
    if (isSetting)
        return setting;
    const ui::Form any;
    for (program().device.Resize = 3; program().device.Resize <= 29; ++program().device.Resize) {
        const QSize target = modGUI_Uti::GetTargetSize(&any);
        if (u"%1x%2"_s.arg(target.width()).arg(target.height()) == size)
            return program().device.Resize;
    }
    fprintf(stderr, "No terminal has the size %s\n", qPrintable(size));
    return 0;
}

int main(int argc, char **argv) {
    QApplication app(argc, argv);
    ui::startUp();
    QCommandLineParser options;
    options.addOptions(
        {{u"size"_s, u"Such as 800x600, or the number of its setting"_s, u"size"_s, u"1024x768"_s},
         {u"theme"_s, u"Colour scheme, 0 to 5 (2: night)"_s, u"number"_s, u"0"_s},
         {u"lang"_s, u"Language, two letters"_s, u"code"_s, u"en"_s},
         {u"out"_s, u"Folder of the pictures"_s, u"folder"_s, u"."_s}});
    options.addPositionalArgument(u"windows"_s, u"Names such as frmMain; none: all windows"_s);
    options.addHelpOption();
    options.process(app);

    const bool hasPlant = readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, program().account);
    const QTemporaryDir folder;
    paths::setClientFolder(folder.path());
    VarnekLan::CopyLanguageFiles(paths::programFolder() + u"/PDBS"_s, VarnecPDB::PdbFolder());
    // Persons have their own, and a window may read one again.
    const auto useLanguage = [&] {
        program().person.Lang = options.value(u"lang"_s);
        if (program().language.texts.isEmpty() || program().language.CurrentLanguage != program().person.Lang)
            VarnekLan::LoadLanguageFile(u"Z9Lang_"_s + program().person.Lang);
    };
    useLanguage();
    if (hasPlant)
        openExamplePlant();
    connectWindows();
    program().device.Resize = sizeSetting(options.value(u"size"_s));
    program().device.Theme = options.value(u"theme"_s).toInt();
    const QStringList wanted = options.positionalArguments();
    const Pers person = CurrentPerson();
    int drawn = 0;
    for (const WindowEntry &entry : allWindows()) {
        SetCurrentPerson(person); // the main window shows another one
        useLanguage();
        if ((wanted.isEmpty() || wanted.contains(entry.name)) && draw(entry, options.value(u"out"_s)))
            ++drawn;
    }
    return drawn >= qMax(1, int(wanted.size())) ? 0 : 1;
}
