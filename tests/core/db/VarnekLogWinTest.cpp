/*
 * Writes log records while the server is away or refuses them, then reads the table to see which
 * arrived. A record that fails for want of a connection is kept and written ahead of the next one
 * that succeeds, while one refused for its content is given up.
 */
#include "core/db/VarnekLogWin.h"

#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class VarnekLogWinTest : public DatabaseTest {
protected:
    static QString rows() { return database().run(u"SELECT Id_Devi,Type,Text FROM z9logs ORDER BY Id"_s); }
};

TEST_F(VarnekLogWinTest, KeepsTheFirstRowThatFailedUntilOneIsTaken) {
    // With no connection, both records fail; the second must not replace the first.
    edb().TerminateWin();
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"Main"_s, u"first"_s);
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"Main"_s, u"second"_s);
    database().open();
    // Set after the failures, yet the delayed row carries it.
    program().device.CurrentDeviceId = u"PC1"_s;
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Normal, u"Main"_s, u"it's \\ 漢"_s.repeated(200));
    const QStringList lines = rows().split(u'\n', Qt::SkipEmptyParts);
    ASSERT_EQ(lines.size(), 2);
    EXPECT_TRUE(lines[0].startsWith(u"PC1\t2\t40002-08S01 "_s)) << lines[0].toStdString();
    EXPECT_TRUE(lines[0].contains(u" DELAYED SINCE "_s) && lines[0].endsWith(u": first"_s));
    // The piece has 8 characters, so 200 of them make 1600, of which 1024 are kept. The first 8
    // show that quote, backslash and Chinese character arrived unchanged.
    EXPECT_EQ(
        database().run(u"SELECT CHAR_LENGTH(Text),LEFT(Text,8)='it''s \\\\ 漢' FROM z9logs WHERE Id=2"_s),
        u"1024\t1\n"_s);
}

// A row that the server refuses for its content must not block those after it.
TEST_F(VarnekLogWinTest, DropsARowThatIsRefusedForItsContent) {
    // The temporary table hides the real one on this connection alone, so the added check ends
    // with it. The rows must then be read through edb() too.
    edb().ConRead()->execute(u"CREATE TEMPORARY TABLE z9logs LIKE z9logs"_s);
    edb().ConRead()->execute(u"ALTER TABLE z9logs ADD CHECK (Text NOT LIKE '%bad%')"_s);
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Normal, u"Main"_s, u"bad"_s);
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Normal, u"Main"_s, u"good"_s);
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Normal, u"Main"_s, u"better"_s);
    const auto taken = edb().query(u"SELECT Id_Devi,Text FROM z9logs ORDER BY Id"_s);
    ASSERT_TRUE(taken);
    ASSERT_EQ(taken->rowCount(), 2);
    EXPECT_EQ(taken->text(0, 0), u"CENTRAL"_s);
    EXPECT_EQ(taken->text(1, 1), u"better"_s);
}
