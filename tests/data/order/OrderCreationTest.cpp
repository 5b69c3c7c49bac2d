// New work orders, and parts that are split off.
#include "data/order/Scsc.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;

namespace {

using OrderCreationTest = OrderPlant;

// Checks how a new order gets its cycle and its first row, and that splitting an order keeps the
// sum of its pieces and the links that matter. The first test creates orders from a table of cases
// and reads them back. The second splits one order, then tries splits that must be refused and
// verifies that they left nothing behind.
TEST_F(OrderCreationTest, TakesItsCycleFromTheDurationOrTheMachine) {
    // The setup is taken off the duration first: 3600 - 600 = 3000 s for 100 pieces. A longest
    // cycle of 60 s holds 2 pieces at 30 s each. If the setup uses up the duration, the machine's
    // own 10 s for 1 piece apply. Without a duration the time from start to due date counts, here
    // 7200 s; if nothing of it is left, the answer is NoPeriod.
    const struct {
        QString machine;
        float duration, setup, longest;
        QString due;
        int error;
        float cycleTime, cycleQuantity;
    } cases[] = {
        {u"M1"_s, 3600, 600, 0, u""_s, 0, 3000, 100},
        {u"M1"_s, 3600, 600, 60, u""_s, 0, 60, 2},
        {u"M1"_s, 3600, 600, 3000, u""_s, 0, 3000, 100},
        {u"M1"_s, 600, 600, 0, u""_s, 0, 10, 1},
        {u""_s, 0, 0, 0, u"20240105100000"_s, 0, 7200, 100},
        {u""_s, 0, 0, 0, u""_s, sche::NoPeriod, 0, 0},
        {u""_s, 0, 7200, 0, u"20240105100000"_s, sche::NoPeriod, 0, 0},
        {u"M2"_s, 0, 0, 0, u""_s, sche::NoMachine, 0, 0},
    };
    int number = 0;
    for (const auto &one : cases) {
        database().run(u"UPDATE z9mach SET MaxCycleT="_s + QString::number(one.longest));
        sche order;
        // Starts at a value that no case expects, so a call that forgets to set the error is
        // noticed.
        int error = -1;
        const QString id = order.NewRecordSche({.id = u"N%1"_s.arg(++number),
                                                .machine = one.machine,
                                                .start = u"20240105080000"_s,
                                                .dueDate = one.due,
                                                .target = 100,
                                                .product = u"P1"_s,
                                                .duration = one.duration,
                                                .setupTime = one.setup},
                                               error);
        EXPECT_EQ(error, one.error) << number;
        EXPECT_EQ(id.isEmpty(), one.error != 0);
        if (one.error == 0) {
            const sche stored = read(id);
            EXPECT_FLOAT_EQ(stored.CycleT, one.cycleTime) << number;
            EXPECT_FLOAT_EQ(stored.CycleQ, one.cycleQuantity) << number;
            // MachDate is the machine followed by the start; without a machine it is the start
            // alone.
            EXPECT_EQ(stored.MachDate, one.machine + u"20240105080000"_s);
            EXPECT_EQ(stored.Status, Scst::Scheduled);
        }
    }
    int error = 0;
    EXPECT_EQ(sche().NewRecordSche({.id = u"N"_s, .machine = u"M1"_s, .product = u"P9"_s}, error), u""_s);
    EXPECT_EQ(error, sche::NoProduct);
}

TEST_F(OrderCreationTest, SplitsWithoutLosingAPiece) {
    add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Paused, u"20240105081500"_s);
    // O1 gets one predecessor and two successors. The part takes over the two FinishToStart links,
    // but not the StartToFinish link to O3.
    Scsc::InsertNewLink(u"O1"_s, u"O0"_s, Scsc::FinishToStart);
    Scsc::InsertNewLink(u"O2"_s, u"O1"_s, Scsc::FinishToStart);
    Scsc::InsertNewLink(u"O3"_s, u"O1"_s, Scsc::StartToFinish);
    QString id = u"O1"_s;
    // On success id holds the Id of the new part; after a refusal it keeps the old one.
    EXPECT_TRUE(sche().NewRecord(id, {.line = u"L1"_s, .machine = u"M10"_s, .quantity = 30}));
    const sche part = read(id);
    EXPECT_EQ(part.MachDate, u"M1020240105080000"_s);
    EXPECT_EQ(part.Target, 30);
    EXPECT_EQ(part.Id_Line, u"L1"_s);
    EXPECT_EQ(part.Started, QString()) << "it hasn't worked yet";
    EXPECT_EQ(read(u"O1"_s).Target, 70);
    EXPECT_EQ(Scsc::GetLinksPred(id), QStringList{u"O0\t1"_s});
    EXPECT_EQ(Scsc::GetLinksSucc(id), QStringList{u"O2\t1"_s});

    QString unknown = u"O9"_s;
    EXPECT_FALSE(sche().NewRecord(unknown, {.machine = u"M10"_s, .quantity = 30}));
    QString tooMuch = u"O1"_s;
    // O1 has 70 left after the first split, so 71 is one too many.
    EXPECT_FALSE(sche().NewRecord(tooMuch, {.machine = u"M10"_s, .quantity = 71}));
    // What can't be written whole is not written at all.
    database().run(
        u"DELETE FROM z9scst; ALTER TABLE z9scst ADD CONSTRAINT full CHECK (Id2<>'O1' OR Status<>3)"_s);
    QString refused = u"O1"_s;
    EXPECT_FALSE(sche().NewRecord(refused, {.machine = u"M10"_s, .quantity = 30}));
    database().run(u"ALTER TABLE z9scst DROP CONSTRAINT full"_s);
    EXPECT_EQ(refused, u"O1"_s);
    EXPECT_EQ(read(u"O1"_s).Target, 70);
    // The two rows are O1 and the part from the first split; the refused one added none and took
    // nothing off the target.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sche"_s), u"2\n"_s);
}

} // namespace
