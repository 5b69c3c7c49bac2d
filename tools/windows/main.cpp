// Draws windows into PNG files; tools/shot starts it.
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/DatabaseSettings.h"
#include "platform/paths.h"
#include "tools/windows/AllWindows.h"
#include "tools/windows/WindowFaults.h"

#include <QCommandLineParser>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

static void openExamplePlant() {
    DatabaseAccount &account = program().account;
    if (!readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, account))
        return;
    QString version, error;
    int build = 0;
    bool forceUpdate = false;
    edb().InitializeWin(account.host, account.port, u"0000000001"_s, version, build, forceUpdate, error);
    if (!error.isEmpty())
        fprintf(stderr, "Without data: %s\n", qPrintable(error));
}

static void draw(const WindowEntry &entry, const QString &folder) {
    const std::unique_ptr<ui::Form> window = entry.make();
    window->showModeless();
    QCoreApplication::processEvents();
    const QString file = folder + u'/' + entry.name + u".png"_s;
    window->grab().save(file);
    printf("%s\n", qPrintable(file));
    const QStringList faults = windowFaults(*window);
    for (const QString &fault : faults)
        printf("  %s\n", qPrintable(fault));
}

int main(int argc, char **argv) {
    QApplication app(argc, argv);
    ui::startUp();
    QCommandLineParser options;
    options.addOptions(
        {{u"size"_s, u"Setting of the screen size, 0 to 29 (5: 1024 x 768)"_s, u"number"_s, u"5"_s},
         {u"theme"_s, u"Colour scheme, 0 to 5 (2: night)"_s, u"number"_s, u"0"_s},
         {u"lang"_s, u"Language, two letters"_s, u"code"_s, u"en"_s},
         {u"out"_s, u"Folder of the pictures"_s, u"folder"_s, u"."_s}});
    options.addPositionalArgument(u"windows"_s, u"Names such as frmMain; none: all windows"_s);
    options.addHelpOption();
    options.process(app);

    program().device.Resize = options.value(u"size"_s).toInt();
    program().device.Theme = options.value(u"theme"_s).toInt();
    openExamplePlant();
    const QTemporaryDir folder;
    paths::setClientFolder(folder.path());
    VarnekLan::CopyLanguageFiles(paths::programFolder() + u"/PDBS"_s, VarnecPDB::PdbFolder());
    VarnekLan::LoadLanguageFile(u"Z9Lang_"_s + options.value(u"lang"_s));
    const QStringList wanted = options.positionalArguments();
    for (const WindowEntry &entry : allWindows()) {
        if (wanted.isEmpty() || wanted.contains(entry.name))
            draw(entry, options.value(u"out"_s));
    }
    return 0;
}
