/*
 * Writes small language files into temporary folders and checks how the program loads, lists,
 * chooses, copies and renews them. The terminal's folder holds the texts in use, and the program's
 * folder holds shipped ones that fill gaps or stand in for damaged files. Settings in Opt0 keep
 * the default language and the request for an update. Folders, the current language and the
 * chooser are state of the whole program, so SetUp() and TearDown() set and clear them around each
 * test.
 */
#include "core/lang/LanguageFiles.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "platform/paths.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// The terminal's folder with texts in two languages.
class LanguageFiles : public testing::Test {
protected:
    // The folders come first, because PdbFolder() depends on them and the files are written there.
    void SetUp() override {
        paths::setClientFolder(m_folder.path());
        paths::setProgramFolder(m_folder.filePath(u"program"_s));
        ASSERT_TRUE(languagefiles::write(table(), VarnecPDB::PdbFolder()));
    }
    void TearDown() override {
        VarnekLan::chooseLanguage = nullptr;
        paths::setClientFolder({});
        paths::setProgramFolder({});
        resetProgram();
    }

    // Each row holds a key, a style and one text for each language, in the order of the language
    // list. The rows _LAN and _VER give the name and version that the list of languages shows.
    static LanguageTable table() {
        return {{u"es"_s, u"en"_s},
                {{u"Stop"_s, 48, {u"Parar"_s, u"Stop"_s}},
                 {u"_LAN"_s, 0, {u"Español"_s, u"English"_s}},
                 {u"_VER"_s, 0, {u"1.0"_s, u"1.1"_s}}}};
    }
    static void writeFile(const QString &name, const QByteArray &content) {
        QFile file(VarnecPDB::PdbFolder() + u'/' + name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    QTemporaryDir m_folder;
};

TEST_F(LanguageFiles, LoadsALanguageAndKeepsItWhenAnotherCannotBeRead) {
    ASSERT_TRUE(VarnekLan::LoadLanguageFile(u"Z9Lang_es"_s));
    QString text;
    int style = 0;
    // Found although the key was written as Stop, so the search ignores case.
    EXPECT_TRUE(VarnekLan::FindMessage(u"STOP"_s, text, style));
    EXPECT_EQ(text, u"Parar"_s);
    EXPECT_EQ(style, 48);
    // Texts of Qt's own dialogs change with the language too.
    EXPECT_EQ(QCoreApplication::translate("QFileDialog", "Look in:"), u"Ver en:"_s);
    writeFile(u"Z9Lang_de.pdb"_s, "damaged");
    // A damaged file and a missing one fail alike, and neither may disturb the Spanish texts
    // already loaded.
    EXPECT_FALSE(VarnekLan::LoadLanguageFile(u"Z9Lang_de"_s));
    EXPECT_FALSE(VarnekLan::LoadLanguageFile(u"Z9Lang_it"_s));
    EXPECT_EQ(VarnekLan::TranslateText(u"Stop"_s), u"Parar"_s);
    EXPECT_EQ(program().language.CurrentLanguage, u"es"_s);
}

TEST_F(LanguageFiles, ListsWhatCanBeRead) {
    writeFile(u"Z9Lang_de.pdb"_s, "damaged");
    const auto languages = VarnekLan::ListLanguages();
    ASSERT_EQ(languages.size(), 2);
    EXPECT_EQ(VarnekLan::CountLanguages(), 2);
    // Made from the texts of _LAN and _VER. English comes first although the table names Spanish
    // first.
    EXPECT_EQ(languages[0].displayText(), u"English-1.1"_s);
    EXPECT_EQ(languages[1].file, u"Z9Lang_es"_s);
}

TEST_F(LanguageFiles, StartsWithTheDefinedElseTheStoredElseTheChosenLanguage) {
    modDatabases::CheckOptions(false);
    VarnekLan::SetDefaultLanguage();
    EXPECT_EQ(program().language.CurrentLanguage, u"en"_s);

    // Emptying the stored default leaves the chooser as the next source. Its answer is stored, so
    // that it need not be asked at the next start.
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguageDefault"_s, {});
    VarnekLan::chooseLanguage = [] { return u"es"_s; };
    VarnekLan::SetDefaultLanguage();
    EXPECT_EQ(program().language.CurrentLanguage, u"es"_s);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opt0"_s, u"LanguageDefault"_s), u"es"_s);

    // The definition file wins over the stored Spanish, and of its two lines the first counts.
    writeFile(u"lang_def.ini"_s, "en\r\nes\r\n");
    VarnekLan::SetDefaultLanguage();
    EXPECT_EQ(program().language.CurrentLanguage, u"en"_s);
    program().company.LocalFolder = u"0000000001"_s;
    EXPECT_EQ(VarnekLan::ReadLanguageDefinitionFile(), u"en"_s) << "also behind a company";
    program().company.LocalFolder.clear();
}

TEST_F(LanguageFiles, AlwaysStartsWithTexts) {
    modDatabases::CheckOptions(false);
    const QString program = paths::programFolder() + u"/PDBS"_s;
    ASSERT_TRUE(QDir().mkpath(program));
    // The copies are made before the terminal's file is damaged, so the program's folder still has
    // a good one to fall back on.
    VarnekLan::CopyLanguageFiles(VarnecPDB::PdbFolder(), program);
    writeFile(u"Z9Lang_es.pdb"_s, "damaged");
    writeFile(u"lang_def.ini"_s, "es");
    VarnekLan::SetDefaultLanguage();
    EXPECT_EQ(VarnekLan::TranslateText(u"Stop"_s), u"Parar"_s);
    // There is no file for this language anywhere, yet the start must end with readable texts.
    writeFile(u"lang_def.ini"_s, "xx");
    VarnekLan::SetDefaultLanguage();
    EXPECT_EQ(VarnekLan::TranslateText(u"Stop"_s), u"Stop"_s);
}

// The company's database may never bring them.
TEST_F(LanguageFiles, KnowsTheTextsOfANewProgram) {
    modDatabases::CheckOptions(false);
    const QString program = paths::programFolder() + u"/PDBS"_s;
    ASSERT_TRUE(QDir().mkpath(program));
    LanguageTable shipped = table();
    // An existing text is changed and a new one added, to tell replacing from filling in. The
    // company's text for Stop must stay, and only Later may come from the shipped file.
    shipped.rows[0].texts = {u"changed"_s, u"changed"_s};
    shipped.rows.append({u"Later"_s, 0, {u"Luego"_s, u"Later"_s}});
    ASSERT_TRUE(languagefiles::write(shipped, program));
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguagesUpdate"_s, u"0"_s);
    ASSERT_TRUE(VarnekLan::LoadLanguageFile(u"Z9Lang_es"_s));
    EXPECT_EQ(VarnekLan::TranslateText(u"Later"_s), u"Luego"_s);
    EXPECT_EQ(VarnekLan::TranslateText(u"Stop"_s), u"Parar"_s);

    // A language of the company's own has no texts for it yet.
    ASSERT_TRUE(languagefiles::write(
        {{u"pl"_s}, {{u"Stop"_s, 48, {u"Stój"_s}}, {u"Later"_s, 0, {QString()}}}}, VarnecPDB::PdbFolder()));
    ASSERT_TRUE(VarnekLan::LoadLanguageFile(u"Z9Lang_pl"_s));
    // An empty text counts as missing, so the key itself is shown.
    EXPECT_EQ(VarnekLan::TranslateText(u"Later"_s), u"Later"_s);
    EXPECT_EQ(VarnekLan::TranslateText(u"Stop"_s), u"Stój"_s);

    // A file that is gone must be made anew, whatever stands in for it.
    QFile::remove(program + u"/Z9Lang_es.pdb"_s);
    // With both copies gone nothing can be loaded, and the request set to 0 above must now be 1.
    QFile::remove(VarnecPDB::PdbFolder() + u"/Z9Lang_es.pdb"_s);
    EXPECT_FALSE(VarnekLan::LoadLanguageFile(u"Z9Lang_es"_s));
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opt0"_s, u"LanguagesUpdate"_s), u"1"_s);
}

// Also when it fits the same databases as the former one.
TEST_F(LanguageFiles, ANewProgramGetsTheCompanysTextsAnew) {
    modDatabases::CheckOptions(false);
    ASSERT_TRUE(VarnekLan::LoadLanguageFile(u"Z9Lang_es"_s));
    const QString program = paths::programFolder() + u"/PDBS"_s;
    ASSERT_TRUE(QDir().mkpath(program));
    // Puts the request back to 0 first, so the answer tells what this one call of checkBuild()
    // did.
    const auto isRequested = [] {
        VarnecPDB::PdbSetValue(u"Opt0"_s, u"LanguagesUpdate"_s, u"0"_s);
        languagefiles::checkBuild();
        return VarnecPDB::PdbGetValue(u"Opt0"_s, u"LanguagesUpdate"_s) == u"1";
    };
    LanguageTable shipped = table();
    // Each new content must raise the request once: the second check with the same files finds
    // them known. The second round shows that a later change is noticed as well.
    for (const QString &text : {u"Stop it"_s, u"Stop now"_s}) {
        shipped.rows[0].texts = {text, text};
        ASSERT_TRUE(languagefiles::write(shipped, program));
        EXPECT_TRUE(isRequested());
        EXPECT_FALSE(isRequested());
    }
}

TEST_F(LanguageFiles, CopiesOnlyLanguageFiles) {
    // Upper case is accepted, but another ending or a code of three letters is not.
    writeFile(u"Z9LANG_DE.PDB"_s, "x");
    writeFile(u"Z9Lang_en.bak"_s, "x");
    writeFile(u"Z9Lang_eng.pdb"_s, "x");
    const QTemporaryDir target;
    EXPECT_TRUE(VarnekLan::CopyLanguageFiles(VarnecPDB::PdbFolder(), target.path()));
    EXPECT_EQ(QDir(target.path()).entryList(QDir::Files),
              QStringList({u"Z9LANG_DE.PDB"_s, u"Z9Lang_en.pdb"_s, u"Z9Lang_es.pdb"_s}));
    const QTemporaryDir empty;
    // A source without language files is reported as a failure.
    EXPECT_FALSE(VarnekLan::CopyLanguageFiles(empty.path(), target.path()));
}

TEST_F(LanguageFiles, FailedWritingKeepsTheOldFiles) {
    // A table without rows is refused before the good English file is harmed, as loading it shows.
    EXPECT_FALSE(languagefiles::write({{u"en"_s}, {}}, VarnecPDB::PdbFolder()));
    EXPECT_TRUE(VarnekLan::LoadLanguageFile(u"Z9Lang_en"_s));
    // The target folder is not created on the way; a missing one makes writing fail.
    EXPECT_FALSE(languagefiles::write(table(), m_folder.path() + u"/missing"_s));
}
