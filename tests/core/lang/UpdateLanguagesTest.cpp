/*
 * Runs the language update against a scratch database and a temporary folder. A script's output
 * fills z9lang, the update turns those rows into local language files, and one loaded file is then
 * asked for texts. The steps build on each other: the end empties the table, then ends the
 * connection, and expects the update to fail while the file made before still loads.
 */
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "platform/paths.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/projectFile.h"

#include <QProcess>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

class UpdateLanguages : public DatabaseTest {
protected:
    void SetUp() override {
        // Client and program get folders of their own, so that the test can tell which of the two
        // the update writes to.
        paths::setClientFolder(m_folder.filePath(u"client"_s));
        paths::setProgramFolder(m_folder.filePath(u"program"_s));
        QDir(m_folder.path()).mkpath(u"program/PDBS"_s);
    }
    void TearDown() override {
        paths::setClientFolder({});
        paths::setProgramFolder({});
    }
    QTemporaryDir m_folder;
};

TEST_F(UpdateLanguages, MakesTheFilesOfAllLanguages) {
    QProcess texts;
    texts.start(projectFile(u"texts/lang-sql"_s), QStringList());
    ASSERT_TRUE(texts.waitForFinished());
    // The added row has Target 2, and its key must give no text once the file is loaded.
    database().run(u"DELETE FROM z9lang;"_s + QString::fromUtf8(texts.readAllStandardOutput()) +
                   u"INSERT INTO z9lang (Id,Type,Target,en) VALUES ('Console',0,2,'Of another program');"_s);
    double reached = 0;
    ASSERT_TRUE(VarnekLan::UpdateLanguageFiles([&](double part) { reached = part; }));
    EXPECT_GT(reached, 0.9);
    EXPECT_EQ(VarnekLan::ListLanguages().size(), 7);
    ASSERT_TRUE(VarnekLan::LoadLanguageFile(u"Z9Lang_es"_s));
    EXPECT_EQ(VarnekLan::TranslateText(u"lblname"_s), u"Nombre:"_s);
    // Exactly one backslash has to survive the way through script, table and file: two would mean
    // that an escape was kept, none that it was lost.
    EXPECT_EQ(VarnekLan::GetMessageText(u"CharactersForCertainIds"_s).count(u'\\'), 1);
    EXPECT_EQ(VarnekLan::TranslateText(u"Console"_s), QString());
    EXPECT_TRUE(QDir(m_folder.filePath(u"program/PDBS"_s)).isEmpty()); // the program's own texts stay

    // Without texts, or without the server, the old files stay.
    database().run(u"DELETE FROM z9lang"_s);
    EXPECT_FALSE(VarnekLan::UpdateLanguageFiles());
    edb().TerminateWin();
    EXPECT_FALSE(VarnekLan::UpdateLanguageFiles());
    EXPECT_TRUE(VarnekLan::LoadLanguageFile(u"Z9Lang_es"_s));
}
