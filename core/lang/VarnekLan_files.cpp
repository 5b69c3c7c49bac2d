#include "core/lang/VarnekLan.h"
#include "core/lang/earlyTexts.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "platform/paths.h"

#include <QLibraryInfo>
#include <QRegularExpression>
#include <QTranslator>

using namespace Qt::StringLiterals;

namespace VarnekLan {

LanguageChooser chooseLanguage;

namespace {

constexpr auto filePrefix = "Z9Lang_"_L1;

QString pathOf(const QString &file) {
    return VarnecPDB::PdbFolder() + u'/' + file + u".pdb"_s;
}

bool isLanguageFile(const QString &fileName) {
    static const QRegularExpression form(u"Z9Lang_..\\.pdb$"_s, QRegularExpression::CaseInsensitiveOption);
    return form.match(fileName).hasMatch();
}

// What Qt writes itself, in file dialogs above all.
void translateDialogs(const QString &language) {
    static QTranslator texts;
    QCoreApplication::removeTranslator(&texts);
    const QString folder = QLibraryInfo::path(QLibraryInfo::TranslationsPath);
    if (texts.load(QLocale(language), u"qtbase"_s, u"_"_s, folder))
        QCoreApplication::installTranslator(&texts);
}

QString storedOrChosenLanguage() {
    const QString stored = VarnecPDB::PdbGetValue(u"Opt0"_s, u"LanguageDefault"_s, u"en"_s);
    if (!stored.isEmpty() || !chooseLanguage)
        return stored;
    const QString chosen = chooseLanguage();
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguageDefault"_s, chosen);
    return chosen;
}

// As it came with the program.
QString shippedPathOf(const QString &file) {
    return paths::toOpen(paths::programFolder() + u"/PDBS/"_s + file + u".pdb"_s);
}

// The texts that came with the program stand in for a file that is damaged or gone.
bool restore(const QString &file) {
    const QString path = pathOf(file), original = shippedPathOf(file);
    return QFile::exists(original) && (!QFile::exists(path) || QFile::remove(path)) &&
           QFile::copy(original, path);
}

// With the next connection the company's database makes all files anew.
void requestUpdate() {
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguagesUpdate"_s, u"1"_s);
}

// Those that are known already stay. An empty one waits for its translation.
void addTexts(RecordFile &records, QHash<QString, LanguageText> &texts) {
    texts.reserve(records.count());
    for (records.first(); !records.atEnd(); records.next()) {
        const QString key = records.text(0).toUpper(), text = records.text(1);
        if (!text.isEmpty() && !texts.contains(key))
            texts.insert(key, {text, records.text(2).toInt()});
    }
}

} // namespace

bool LoadLanguageFile(const QString &file) {
    RecordFile records;
    const auto open = [&] { return records.open(pathOf(file), RecordFile::Read); };
    if (!open()) {
        if (!records.mayBeReplaced())
            return false;
        requestUpdate();
        if (!restore(file) || !open())
            return false;
    }
    QHash<QString, LanguageText> texts;
    addTexts(records, texts);
    if (texts.isEmpty())
        return false;
    // The company's texts may be older than the program, and lack those of what is new in it. In a language
    // that only the company has these are English.
    RecordFile shipped;
    if (shipped.open(shippedPathOf(file), RecordFile::Read) ||
        shipped.open(shippedPathOf(filePrefix + u"en"_s), RecordFile::Read))
        addTexts(shipped, texts);
    program().language.texts = texts;
    program().language.CurrentLanguage = file.right(2).toLower();
    translateDialogs(program().language.CurrentLanguage);
    return true;
}

QList<LanguageFile> ListLanguages() {
    QList<LanguageFile> languages;
    const QStringList files = VarnecPDB::ListPdbFiles(filePrefix);
    for (const QString &file : files) {
        RecordFile records;
        if (records.open(pathOf(file), RecordFile::Read))
            languages.append({file, VarnecPDB::PdbLookupValue(records, u"_LAN"_s),
                              VarnecPDB::PdbLookupValue(records, u"_VER"_s)});
    }
    return languages;
}

int CountLanguages() {
    return int(ListLanguages().size());
}

QString ReadLanguageDefinitionFile() {
    // It counts for all companies, unless one has its own.
    const QString installation = QFileInfo(VarnecPDB::PdbPath(u"Opt0"_s)).path();
    for (const QString &folder : {VarnecPDB::PdbFolder(), installation}) {
        QFile file(paths::toOpen(folder + u"/lang_def.ini"_s));
        if (file.open(QIODevice::ReadOnly))
            return QString::fromUtf8(file.readLine()).trimmed();
    }
    return {};
}

void LoadKnownLanguage() {
    QString language = ReadLanguageDefinitionFile();
    if (language.isEmpty())
        language = VarnecPDB::PdbGetValue(u"Opt0"_s, u"LanguageDefault"_s);
    if (language.isEmpty() || !LoadLanguageFile(filePrefix + language))
        LoadLanguageFile(filePrefix + u"en"_s);
}

QString textOr(const QString &key, const QString &english) {
    const QString text = TranslateText(key);
    return text.isEmpty() ? english : text;
}

void SetDefaultLanguage() {
    const QString defined = ReadLanguageDefinitionFile();
    if (!LoadLanguageFile(filePrefix + (defined.isEmpty() ? storedOrChosenLanguage() : defined)))
        LoadLanguageFile(filePrefix + u"en"_s);
}

bool CopyLanguageFiles(const QString &sourceFolder, const QString &targetFolder) {
    bool hasTexts = false;
    const QFileInfoList files = QDir(paths::toOpen(sourceFolder)).entryInfoList(QDir::Files);
    for (const QFileInfo &file : files) {
        if (!isLanguageFile(file.fileName()))
            continue;
        const QString target = paths::toOpen(targetFolder + u'/' + file.fileName());
        // The copy of the latest texts, or texts that came from the company's database since then.
        if (QFileInfo::exists(target) && QFileInfo(target).lastModified() >= file.lastModified()) {
            hasTexts = true;
            continue;
        }
        const QString beside = target + u".new"_s;
        QFile::remove(beside);
        hasTexts |= QFile::copy(file.filePath(), beside) && RecordFile::replaceFile(beside, target);
    }
    return hasTexts;
}

} // namespace VarnekLan
