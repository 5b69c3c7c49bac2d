/*
 * Writes rows to the log table, opens the log window on them and compares what its list shows with
 * what was written. The fixture's helpers build on each other: add stores a row dated back from
 * now, open shows a new window, and search types a text and presses F5. Both open and search then
 * wait until the button has its resting caption again, because rows arrive in pieces while events
 * run. The tests cover the choice of levels, the text filter, the step to the next match and a log
 * longer than one piece.
 */
#include "console/frmViewLog.h"
#include "core/common/VarnekUtiCommon.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/TextBox.h"
#include "tests/console/ConsoleTest.h"

using namespace Qt::StringLiterals;
using namespace console;

class ViewLogTest : public ConsoleTest {
protected:
    void add(int level, const QString &text, int secondsAgo = 10) {
        const QString stamp = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -secondsAgo);
        // The text is filled in last, so a percent sign in it can't be taken for a placeholder. It
        // has no quotes around it here, unlike the stamp, because sqlText supplies them.
        database().run(
            u"INSERT INTO z9logs (Proc,DateTime,Type,Text) VALUES ('tarsk Z9 Central.Ports','%1',%2,%3)"_s
                .arg(stamp)
                .arg(level)
                .arg(sqlText(text)));
    }
    // Replaces the window of an earlier call, which makes the old list pointer invalid; it is
    // fetched again before anything reads it.
    void open(int level) {
        viewer = std::make_unique<frmViewLog>(sessionOf(database()));
        viewer->ShowIt(level, u"here"_s);
        viewer->showModeless();
        list = viewer->find<ui::ListView>(u"lstLog"_s);
        waitForEnd();
    }
    // The button has another caption while a search runs, so the return of this one marks the end.
    void waitForEnd() {
        const auto &button = hand::control<TarskButton>(*viewer, u"cmdSearch"_s);
        QCoreApplication::processEvents();
        EXPECT_TRUE(hand::waitUntil([&] { return button.caption() == "Refresh (F5)"_L1; }));
    }
    void search(const QString &text) {
        hand::control<ui::TextBox>(*viewer, u"txtContains"_s).setText(text);
        hand::key(*viewer, Qt::Key_F5);
        waitForEnd();
    }
    QStringList texts() const {
        QStringList texts;
        // Row 0 holds the headings, and the text is in the last column.
        for (int row = 1; row < list->rows(); ++row)
            texts << list->shownText(row, list->cols() - 1);
        return texts;
    }

    std::unique_ptr<frmViewLog> viewer;
    ui::ListView *list = nullptr;
};

TEST_F(ViewLogTest, ListsTheLevelsOfTheLastSeconds) {
    // Level 0 is 20 seconds old and level 4 is 16, so the order of time is also the order of
    // levels in the lists below.
    for (int level = 0; level < 5; ++level)
        add(level, QString::number(level), 20 - level);
    // Four of the five positions would list its level. Only its age of a minute keeps it out.
    add(4, u"old"_s, 60);
    // By position: from level 2 up, from 1 up, all, then level 3 alone and level 4 alone.
    const QStringList expected[] = {{u"2"_s, u"3"_s, u"4"_s},
                                    {u"1"_s, u"2"_s, u"3"_s, u"4"_s},
                                    {u"0"_s, u"1"_s, u"2"_s, u"3"_s, u"4"_s},
                                    {u"3"_s},
                                    {u"4"_s}};
    for (int position = 0; position < 5; ++position) {
        open(position);
        EXPECT_EQ(texts(), expected[position]) << position;
    }
}

TEST_F(ViewLogTest, FindsTextsAsTheyAreTyped) {
    for (const QString &text :
         {u"C:\\path\\new"_s, u"beta before alpha"_s, u"alpha, then beta"_s, u"it's 5 %"_s})
        add(2, text);
    open(0);
    // A backslash is an escape sign in an SQL string and again in a LIKE pattern, yet here it must
    // match itself.
    search(u"C:\\path"_s);
    EXPECT_EQ(texts(), QStringList{u"C:\\path\\new"_s});
    search(u"it's"_s);
    EXPECT_EQ(texts(), QStringList{u"it's 5 %"_s});
    // A typed percent sign stands for any text between the two words, and case doesn't count.
    search(u"ALPHA%beta"_s);
    EXPECT_EQ(texts(), QStringList{u"alpha, then beta"_s}) << "in this order";
    // The empty search brings all rows back. The text set next is not searched for with F5, so F3
    // steps through the full list and, after the last match, starts again at the first.
    search({});
    hand::control<ui::TextBox>(*viewer, u"txtContains"_s).setText(u"ALPHA%beta"_s);
    for (const QString &next : {u"beta before alpha"_s, u"alpha, then beta"_s, u"beta before alpha"_s}) {
        hand::key(*viewer, Qt::Key_F3);
        EXPECT_EQ(hand::control<ui::TextBox>(*viewer, u"txtText"_s).text(), next) << "in any order";
    }
}

// More than one piece, several rows a second, and somebody who stops it.
TEST_F(ViewLogTest, ReadsALongLogPieceByPiece) {
    // Seven rows share each stamp, so the end of a piece falls inside a second: rows 4998 to 5004
    // all have 714 added, but the first 5000 rows end at 4999. Going on by time alone would lose
    // or repeat rows.
    database().run(u"INSERT INTO z9logs (Proc,DateTime,Type,Text) SELECT 'P',20240101000000+seq DIV 7,2,seq "
                   "FROM seq_0_to_11999"_s);
    open(0);
    // Without a start the old stamps of these rows are in range.
    hand::control<ui::TextBox>(*viewer, u"txtStart"_s).setText({});
    hand::key(*viewer, Qt::Key_F5);
    EXPECT_EQ(list->recordCount(), 5000) << "the first piece is there at once";
    waitForEnd();
    ASSERT_EQ(list->recordCount(), 12000);
    EXPECT_EQ(texts().last(), u"11999"_s);
    // removeDuplicates returns how many it took out. Zero, together with the count of 12000, means
    // that no row was read twice and none was left out.
    EXPECT_EQ(texts().removeDuplicates(), 0);
    EXPECT_TRUE(hand::waitUntil([&] { return list->isRowVisible(12000); })) << "the newest row is seen";
    // The chosen order has to outlast the next search, which puts the newest row first.
    list->sortBy(4, false);
    hand::key(*viewer, Qt::Key_F5);
    waitForEnd();
    EXPECT_EQ(texts().first(), u"11999"_s);
    // The second key comes before the window can read on, so it stops the search: the caption is
    // back at once and only the first piece remains.
    hand::key(*viewer, Qt::Key_F5);
    hand::key(*viewer, Qt::Key_F5);
    EXPECT_EQ(hand::control<TarskButton>(*viewer, u"cmdSearch"_s).caption(), u"Refresh (F5)"_s);
    EXPECT_EQ(list->recordCount(), 5000);
}
