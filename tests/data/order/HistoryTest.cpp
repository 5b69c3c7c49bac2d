// The periods of work orders, and the links between orders.
#include "data/order/Scsc.h"
#include "data/order/ScstSet.h"
#include "data/order/orderOfPieces.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;

namespace {

// Checks that periods of work are found, moved and listed as expected, and that links between
// orders hold back or take along the right neighbours. The tests put rows in place through the
// fixture's enter and add or through plain SQL, call the order classes, and compare their answers
// with the rows left in the database. Times are 14-digit texts, so sorting them as text also sorts
// them by time. Steps within a test build on each other: later checks rely on the rows that
// earlier ones left.
class HistoryTest : public OrderPlant {
protected:
    // Folds the result set into one line that a test can compare: rows are parted by a blank,
    // status and time by '@', as in "1@20240105070000 2@20240105073000". Trimming drops the blank
    // that the last line break turns into.
    QString periods(const QString &order) {
        return database()
            .run(u"SELECT Status,Created FROM z9scst WHERE Id2='%1' ORDER BY Created"_s.arg(order))
            .replace(u'\n', u' ')
            .replace(u'\t', u'@')
            .trimmed();
    }
};

TEST_F(HistoryTest, FindsTheOrderThatHasNotLeft) {
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId) VALUES ('O1','M120240105080000','A-10'),"
                   "('O2','M120240105090000','A-10')"_s); // parts of one order
    enter(u"O1"_s, u"M1"_s, Scst::Working, u"20240105080000"_s);
    enter(u"O2"_s, u"M1"_s, Scst::Working, u"20240105090000"_s);
    enter(u"O2"_s, u"M1"_s, Scst::Paused, u"20240105100000"_s);
    // M10 begins with the same characters as M1, so a lookup by a bare prefix of the machine would
    // wrongly find O3.
    enter(u"O3"_s, u"M10"_s, Scst::Working, u"20240105080000"_s);
    // Before 08:00 nothing works. At 09:30 both O1 and O2 have an open Working period and the
    // later one, O2, wins. At 10:30 O2 is paused, so the answer falls back to O1, which has been
    // working since 08:00.
    const std::pair<QString, QString> moments[] = {{u"20240105073000"_s, u""_s},
                                                   {u"20240105083000"_s, u"O1"_s},
                                                   {u"20240105093000"_s, u"O2"_s},
                                                   {u"20240105103000"_s, u"O1"_s}};
    for (const auto &[moment, expected] : moments) {
        const auto order = orderOfPieces::atWork(u"M1"_s, moment);
        // A null QString equals an empty one, so "no order" matches the empty expectation of the
        // first moment.
        EXPECT_EQ(order ? order->Id : QString(), expected);
    }
    Scst period;
    EXPECT_TRUE(period.OrderWasWorkingAt(u"O2"_s, u"M1"_s, u"20240105093000"_s));
    EXPECT_FALSE(period.OrderWasWorkingAt(u"O2"_s, u"M1"_s, u"20240105103000"_s));
    EXPECT_EQ(period.Status, Scst::Paused); // loaded all the same
    // The comparison is strict: the pause at 10:00:00 comes after 09:59:59 but not after 10:00:00
    // itself.
    EXPECT_TRUE(Scst::OrderWasStoppedAfter(u"O2"_s, u"20240105095959"_s));
    EXPECT_FALSE(Scst::OrderWasStoppedAfter(u"O2"_s, u"20240105100000"_s));
    // O2 begins to work at exactly 09:00 and is paused at 10:00, so just the first moment counts
    // as a start for A-10.
    EXPECT_TRUE(sche::checkIfStartingProduction(u"M1"_s, u"A-10"_s, u"20240105090000"_s));
    EXPECT_FALSE(sche::checkIfStartingProduction(u"M1"_s, u"A-10"_s, u"20240105100000"_s));
}

TEST_F(HistoryTest, MovesStartsWholeOrNotAtAll) {
    enter(u"O1"_s, u"M1"_s, Scst::Scheduled, u"20240105070000"_s);
    enter(u"O1"_s, u"M1"_s, Scst::Paused, u"20240105080000"_s);
    enter(u"O1"_s, u"M1"_s, Scst::Working, u"20240105090000"_s);
    enter(u"O2"_s, u"M1"_s, Scst::Working, u"20240105080000"_s);
    // Moving the start from 09:00 back to 07:30 swallows the pause at 08:00, which would now lie
    // inside the work. The Scheduled period of 07:00 is earlier and stays, and so does O2 on the
    // same machine.
    EXPECT_TRUE(
        Scst::UpdateCreatedAndStatus(u"O1"_s, u"20240105090000"_s, u"20240105073000"_s, Scst::Working));
    EXPECT_EQ(periods(u"O1"_s), u"1@20240105070000 2@20240105073000"_s);
    EXPECT_EQ(periods(u"O2"_s), u"2@20240105080000"_s);

    // The constraint makes the database refuse status 9, so the next move has to fail. Its new
    // start, 06:00, lies before both periods of O1, and both must still be there afterwards.
    database().run(u"ALTER TABLE z9scst ADD CONSTRAINT nine CHECK (Status<>9)"_s);
    ShownMessages messages;
    EXPECT_FALSE(Scst::UpdateCreatedAndStatus(u"O1"_s, u"20240105073000"_s, u"20240105060000"_s, 9));
    database().run(u"ALTER TABLE z9scst DROP CONSTRAINT nine"_s);
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(periods(u"O1"_s), u"1@20240105070000 2@20240105073000"_s);

    const QString working = database().run(u"SELECT Id FROM z9scst WHERE Id2='O1' AND Status=2"_s).trimmed();
    // The old text shows that success empties the error: the sum below equals the bare list of
    // periods.
    QString error = u"old"_s;
    // The Scheduled period of 07:00 lies between the two times given, 06:00 and 07:30, and goes.
    // The Working one keeps its start.
    EXPECT_TRUE(Scst::AdvanceStarting(working, u"O1"_s, u"20240105060000"_s, u"20240105073000"_s, error));
    EXPECT_EQ(error + periods(u"O1"_s), u"2@20240105073000"_s);
    EXPECT_TRUE(Scst::AdvanceStarting(working, u"O1"_s, u"20240105060000"_s, {}, error));
}

TEST_F(HistoryTest, ListsPeriodsAndMachines) {
    add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Working, u"20240105080000"_s);
    enter(u"O1"_s, u"M10"_s, Scst::Working, u"20240105090000"_s);
    // Sets the values for M1 alone, so the M10 period remains without a need for good pieces,
    // which the last check uses.
    database().run(u"UPDATE z9scst SET Qt=0.5,DueDate='20240106000000',NeedGoodQt=1 WHERE Id_Mach='M1'"_s);
    const QStringList rows = Scst::LoadById(u"O1"_s, u"PCT"_s);
    ASSERT_EQ(rows.size(), 2);
    const QStringList cells = rows[0].split(u'\t');
    EXPECT_EQ(cells.size(), 17);
    // With PCT the stored 0.5 is shown as 50%.
    EXPECT_EQ(cells.mid(3, 5).join(u' '), u"M1 2 Working 50% 0%"_s);
    EXPECT_EQ(cells[10], u"05/01/2024 08:00:00"_s);
    EXPECT_EQ(cells[14], u"06/01/2024 00:00:00"_s);
    EXPECT_EQ(ScstSet::GetMachs(u"A-10"_s), QStringList({u"M1"_s, u"M10"_s}));
    QString created;
    // The order's Id is returned and the start of the period goes out through the pointer. The
    // pointer may be left out, as the next call does.
    EXPECT_EQ(Scst::MachNeedGoodQtSche(u"M1"_s, &created) + created, u"O120240105080000"_s);
    EXPECT_EQ(Scst::MachNeedGoodQtSche(u"M10"_s), u""_s);
}

// --- Links

TEST_F(HistoryTest, LinksForbidOrTakeAlong) {
    // By type of the link: what a predecessor in a status means for the start and the end. One that never
    // began stays as it is.
    const struct {
        // The first pair tells whether O1 may start and whether P is then listed to change with
        // it; the second pair tells the same for the end. For example, a FinishToStart predecessor
        // in status 2 allows the start but is taken along.
        int type, status;
        bool canStart, startsAlong, canFinish, finishesAlong;
    } cases[] = {
        {Scsc::FinishToStart, 1, false, false, true, false},
        {Scsc::FinishToStart, 2, true, true, true, false},
        {Scsc::FinishToStart, 4, true, false, true, false},
        {Scsc::StartToStart, 1, true, false, true, false},
        {Scsc::StartToStart, 2, true, false, true, false},
        {Scsc::FinishToFinish, 1, true, false, false, false},
        {Scsc::FinishToFinish, 3, true, false, true, true},
        {Scsc::StartToFinish, 1, true, false, true, false},
        {Scsc::StartToFinish, 5, true, false, true, false},
    };
    add(u"O1"_s, u"M120240105080000"_s, u"A-20"_s, Scst::Scheduled);
    add(u"P"_s, u"M120240104080000"_s, u"A-10"_s, Scst::Scheduled);
    for (const auto &one : cases) {
        // Both links get the type of the case. GONE has no row in z9sche, so this also checks that
        // a link to a vanished order neither forbids nor adds anything.
        database().run(u"DELETE FROM z9scsc; INSERT INTO z9scsc VALUES ('O1','P',%1),('O1','GONE',%1); "_s
                       "UPDATE z9sche SET Status=%2 WHERE Id='P'"_s.arg(one.type)
                           .arg(one.status));
        // The entry put in beforehand shows that CanStart appends to the list and doesn't clear
        // it, hence the sizes 2 and 1 below.
        QStringList starting{u"before"_s}, finishing;
        EXPECT_EQ(Scsc::CanStart(u"O1"_s, starting), one.canStart) << one.type << one.status;
        EXPECT_EQ(starting.size(), one.startsAlong ? 2 : 1) << one.type << one.status;
        EXPECT_EQ(Scsc::CanFinish(u"O1"_s, finishing), one.canFinish) << one.type << one.status;
        EXPECT_EQ(finishing, one.finishesAlong ? QStringList{u"P"_s} : QStringList())
            << one.type << one.status;
    }
    QStringList changing;
    // An order without a row can't start, although no link forbids it.
    EXPECT_FALSE(Scsc::CanStart(u"O9"_s, changing));
}

TEST_F(HistoryTest, OneForbiddingPredecessorIsEnough) {
    add(u"O1"_s, u"M120240105080000"_s, u"A-20"_s, Scst::Scheduled);
    add(u"P1"_s, u"M120240104080000"_s, u"A-10"_s, Scst::Scheduled);
    add(u"P2"_s, u"M120240104080000"_s, u"B-10"_s, Scst::Working, u"20240104080000"_s);
    for (const QString &predecessor : {u"P1"_s, u"P2"_s})
        EXPECT_TRUE(Scsc::InsertNewLink(u"O1"_s, predecessor, Scsc::FinishToStart));
    QStringList changing;
    EXPECT_FALSE(Scsc::CanStart(u"O1"_s, changing));
    // P1 forbids the start, yet P2 is still listed. A filled list therefore doesn't mean that the
    // start is allowed; the return value decides.
    EXPECT_EQ(changing, QStringList{u"P2"_s});

    EXPECT_FALSE(Scsc::CanNotify(u"P1"_s)); // the next operation of the same order reports
    // P2 belongs to order B while its successor O1 belongs to A, so no later operation of its own
    // order reports in its place.
    EXPECT_TRUE(Scsc::CanNotify(u"P2"_s));
    // Takes several Ids parted by commas. P1 has no predecessors itself, so both rows come from
    // O1.
    EXPECT_EQ(Scsc::GetLinksPred(u"O1,P1"_s), QStringList({u"P1\t1"_s, u"P2\t1"_s}));
    EXPECT_TRUE(Scsc::DeleteLink(u"O1"_s, u"P1"_s));
    // With the link to P1 gone just P2 is left, and a working predecessor doesn't forbid the
    // start.
    EXPECT_TRUE(Scsc::CanStart(u"O1"_s, changing));
}

} // namespace
