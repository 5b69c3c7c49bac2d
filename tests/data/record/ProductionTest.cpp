// Productions, and what they tell.
#include "core/system/ProgramState.h"
#include "data/record/Tspr.h"
#include "data/record/stockFields.h"
#include "data/record/tstc.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

// Checks how recorded productions are stored, listed, summed by lot, calculated and protected, and
// how the first issue after a moment is found. Each test starts from the same three products, a
// clock frozen at noon on 5 January 2024, and a comma as decimal symbol. The tests write rows
// straight into the tables and then ask the record classes for them, so expected texts depend on
// this frozen moment and on the logged-on person P.
class ProductionTest : public DatabaseTest {
protected:
    ProductionTest() {
        clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(12, 0), Qt::UTC));
        localform::setDecimalSymbol(u","_s);
        program().device.CurrentDeviceId = u"T1"_s;
        program().person.Id = u"P"_s;
        // P1 counts double (Equiv 2), P2 has no equivalence, and S1 is scrap (ProdType 1). The
        // sums and filters below rest on these three rows.
        database().run(u"INSERT INTO z9prod (Id,ProdType,Equiv) VALUES ('P1',0,2),('P2',0,0),('S1',1,1)"_s);
    }
    // The clock and the decimal symbol live outside the fixture. Left as they are, they would
    // reach into tests that run later.
    ~ProductionTest() override {
        clockwork::unfreeze();
        localform::setDecimalSymbol({});
    }
    // MachDate is the machine followed by a 14-digit stamp, so M1 at 080000 becomes
    // M120240105080000. QString::number keeps six significant digits and writes a point whatever
    // the decimal symbol is, which the SQL needs.
    static void add(const QString &id, const QString &machine, const QString &time, const QString &product,
                    double quantity, const QString &order = u"A-10"_s) {
        database().run(
            u"INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('%1','%2%3','%4','%5',%6)"_s.arg(
                id, machine, u"20240105"_s + time, order, product, QString::number(quantity)));
    }
    static QString firstFields(const QStringList &rows) {
        QStringList ids;
        for (const QString &row : rows)
            ids << row.section(u'\t', 0, 0);
        return ids.join(u' ');
    }
};

TEST_F(ProductionTest, RecordsAQuantityAndTellsTheStation) {
    Tspr made;
    made.Id = u"R1"_s;
    made.MachDate = u"M120240105080000"_s;
    made.PN = u"A-10"_s;
    made.Id_Prod = u"P1"_s;
    // Has more digits than the default number format keeps, and .125 is exact in binary, so any
    // loss on the way shows in the texts below.
    made.Qt = 12345678.125;
    made.Created = u"20240105080001"_s;
    EXPECT_TRUE(made.InsertRecord(0, true));
    // The message splits MachDate into machine and stamp and keeps the decimal point, while the
    // listing below shows the same quantity with the comma.
    EXPECT_EQ(messagesToCentral(), QStringList(u"[IC]|0|M1|20240105080000|12345678.125"_s));

    const QStringList rows = Tspr::LoadByPeriod(u"M1"_s, u"20240105080000"_s, {}, true);
    EXPECT_EQ(rows, QStringList(u"R1\tP1\tA-10\t0\t12345678,125\t\tM120240105080000\t0\t0\t0"_s));
    // With false as the last argument, a record exactly at the start of the period is left out.
    EXPECT_TRUE(Tspr::LoadByPeriod(u"M1"_s, u"20240105080000"_s, {}, false).isEmpty());

    EXPECT_TRUE(Tspr::Update(u"R1"_s, ChangeRecord::update(u"TSPR"_s).set(u"QT"_s, 10)));
    ASSERT_TRUE(made.GetRecord(u"R1"_s));
    EXPECT_EQ(made.Qt, 10);
    // The update also notes who changed the record and when: P, at the frozen noon.
    EXPECT_EQ(made.Id_Mod + made.Modified, u"P20240105120000"_s);
    EXPECT_TRUE(Tspr::Delete(u"R1"_s));
    // Starts at 3 to show that a lookup without a result leaves the caller's quantity untouched.
    double quantity = 3;
    EXPECT_EQ(Tspr::GetProd(u"R1"_s, quantity), QString());
    EXPECT_EQ(quantity, 3);
}

// Every row differs from the first in one respect: b is on M10, whose key also begins with M1, c
// is scrap, d has an unknown product, e writes the order in small letters, and f has no quantity.
TEST_F(ProductionTest, FindsRecordsOfOneMachineAndOrder) {
    add(u"a"_s, u"M1"_s, u"080000"_s, u"P1"_s, 1);
    add(u"b"_s, u"M10"_s, u"080000"_s, u"P1"_s, 1);
    add(u"c"_s, u"M1"_s, u"080100"_s, u"S1"_s, 1);
    add(u"d"_s, u"M1"_s, u"080200"_s, u"GONE"_s, 1);
    add(u"e"_s, u"M1"_s, u"080300"_s, u"P1"_s, 1, u"a-10"_s);
    add(u"f"_s, u"M1"_s, u"080400"_s, u"P1"_s, 0);
    const auto ids = [](const QString &start, bool onlyGood) {
        QStringList found;
        for (const Tspr &record : Tspr::LoadByOrderId(u"M1"_s, start, u"A-10"_s, onlyGood))
            found << record.Id;
        return found.join(u' ');
    };
    EXPECT_EQ(ids({}, false), u"a c d f"_s);
    // Only scrap is dropped. An unknown product still passes as good, and so does a quantity of 0.
    EXPECT_EQ(ids({}, true), u"a d f"_s);
    // The start is inclusive here: d lies exactly on it.
    EXPECT_EQ(ids(u"20240105080200"_s, true), u"d f"_s);
    // Here a falls on the excluded start and d has no product row, while e lies on the end and
    // counts. The order plays no part, so a-10 is listed too.
    EXPECT_EQ(firstFields(Tspr::LoadByPeriod(u"M1"_s, u"20240105080000"_s, u"20240105080300"_s, false)),
              u"c e"_s);
}

// A lot that was made, interrupted and made again has two runs; further fields of a record change nothing.
TEST_F(ProductionTest, SumsUpTheLatestLot) {
    // Only LOT is marked as stock; COL is the further field that must not split anything. Order is
    // a reserved word in SQL and needs its quotes.
    database().run(u"INSERT INTO z9prof (Id,Id2,`Order`,Var,FClass,Stock) VALUES ('LOT','P1',1,'LOT',4,1),"
                   "('COL','P1',0,'COLOUR',0,0)"_s);
    // Id2 ties a value to its record and Id_Field to its field, so each record gets one lot and
    // one colour.
    const auto addWithLot = [&](const QString &id, const QString &time, double quantity, const QString &lot) {
        add(id, u"M1"_s, time, u"P1"_s, quantity);
        database().run(u"INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('L%1','%1','LOT','%2'),"
                       "('C%1','%1','COL','red')"_s.arg(id, lot));
    };
    addWithLot(u"a"_s, u"080000"_s, 1, u"X"_s);
    addWithLot(u"b"_s, u"090000"_s, 2, u"X"_s);
    addWithLot(u"c"_s, u"100000"_s, 4, u"Y"_s);
    addWithLot(u"d"_s, u"110000"_s, 8, u"X"_s);
    // Scrap has a lot, too, and neither ends a run nor counts.
    database().run(u"INSERT INTO z9prof (Id,Id2,`Order`,Var) VALUES ('SLOT','S1',1,'LOT')"_s);
    // One scrap record falls inside the first run of X and one after the last. Were they counted,
    // the sum would be 13 instead of 11.
    for (const char *time : {"083000", "113000"}) {
        const QString id = u's' + QString::fromLatin1(time);
        add(id, u"M1"_s, QString::fromLatin1(time), u"S1"_s, 1);
        database().run(u"INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('L%1','%1','SLOT','X')"_s.arg(id));
    }
    const Tspr::LotQuantity found = Tspr::GetQuantityLot(u"20240105115959"_s, u"M1"_s, u"LOT"_s);
    // X was made at 8, 9 and 11 o'clock: 1 + 2 + 8 = 11. The 4 of lot Y stay out.
    EXPECT_EQ(found.quantity, 11);
    EXPECT_EQ(found.lot + found.product, u"XP1"_s);
    // Runs are listed backwards in time. The latest goes from 11:00 back to the record of Y at
    // 10:00, the older one from 09:00 back to the first record at 08:00.
    EXPECT_EQ(found.starts, QStringList({u"20240105110000"_s, u"20240105090000"_s}));
    EXPECT_EQ(found.finishes, QStringList({u"20240105100000"_s, u"20240105080000"_s}));
    EXPECT_EQ(Tspr::GetQuantityLot(u"20240105075959"_s, u"M1"_s, u"LOT"_s).quantity, 0);

    const QList<StockQuantity> made = Tspr::LoadStockByProd(u"P1"_s, u"20240105080000"_s);
    EXPECT_EQ(stockFieldTexts(u"P1"_s, made), QStringList({u"X"_s, u"Y"_s, u"X"_s}));
    // The middle entry is lot Y alone; value() gives an empty entry instead of failing hard if the
    // list is shorter.
    EXPECT_EQ(made.value(1).quantity, 4);
}

TEST_F(ProductionTest, CalculatesAsTheMachineCounts) {
    double quantity = 0;
    // A is 1.5, read with the comma, and B has no value and counts as 0: 1.5 * 10 + 0 = 15,
    // doubled by the equivalence of P1 to 30.
    const Tspr::Formula formula = {u"\"A\"*10+\"B\""_s, u"A,B"_s, {u"1,5"_s}};
    EXPECT_TRUE(Tspr::CalcProduction(u"M1"_s, u"P1"_s, {}, {}, formula, quantity));
    EXPECT_EQ(quantity, 30);
    EXPECT_TRUE(Tspr::CalcProduction(u"M1"_s, u"P2"_s, {}, {}, formula, quantity)); // without an equivalence
    EXPECT_EQ(quantity, 15);
    EXPECT_FALSE(Tspr::CalcProduction(u"M1"_s, u"P1"_s, {}, {}, {u"1+"_s, {}, {}}, quantity));
    // Negative values must keep their sign inside the expression: -3 - (-2 * -3) = -9.
    const Tspr::Formula corrected = {u"\"A\"-\"B\"*\"A\""_s, u"A,B"_s, {u"-3"_s, u"-2"_s}};
    EXPECT_TRUE(Tspr::CalcProduction(u"M1"_s, u"P2"_s, {}, {}, corrected, quantity));
    EXPECT_EQ(quantity, -9);
    // With nothing but zeros the division 0/0 is no error and gives 0. As soon as A is 1, the same
    // division fails.
    Tspr::Formula parts = {u"\"A\"/\"B\""_s, u"A,B"_s, {u"0"_s, u"0"_s, u"0"_s}};
    EXPECT_TRUE(Tspr::CalcProduction(u"M1"_s, u"P1"_s, {}, {}, parts, quantity));
    EXPECT_EQ(quantity, 0);
    parts.values[0] = u"1"_s;
    EXPECT_FALSE(Tspr::CalcProduction(u"M1"_s, u"P1"_s, {}, {}, parts, quantity));
}

TEST_F(ProductionTest, ProtectsRecords) {
    constexpr qint64 supervisor = 1 << 11;
    constexpr qint64 relabels = 1 << 18;
    // Exactly 60 minutes before the frozen noon, so a lock of 60 minutes already holds and one of
    // 61 doesn't yet.
    const QString hourAgo = u"20240105110000"_s;
    const struct {
        qint64 roles;
        // Members not named in a case keep their defaults, so each case shows only what matters to
        // it.
        Tspr::Change change;
        bool isRestricted;
    } cases[] = {
        {0, {.dateTime = hourAgo, .author = u"P"_s}, false},
        {0, {.changesQuantity = true, .dateTime = hourAgo, .author = u"P"_s}, true},
        {0, {.changesQuantity = true, .dateTime = hourAgo, .author = u"P"_s, .prodType = 1}, false},
        {0, {.isDeletion = true, .dateTime = hourAgo, .author = u"P"_s, .lockMinutes = 61}, false},
        {0, {.dateTime = hourAgo, .author = u"P"_s, .lockMinutes = 60}, true},
        {supervisor, {.isDeletion = true, .dateTime = hourAgo, .author = u"Q"_s, .lockMinutes = 60}, false},
        {0, {.dateTime = hourAgo, .author = u"Q"_s}, true},
        {relabels, {.dateTime = hourAgo, .author = u"Q"_s}, false},
        {relabels, {.newDateTime = u"20240105110001"_s, .dateTime = hourAgo, .author = u"Q"_s}, true},
        {relabels, {.isDeletion = true, .dateTime = hourAgo, .author = u"Q"_s}, true},
    };
    for (const auto &c : cases) {
        // The check takes the roles from the logged-on person, not from the change, so they are
        // set anew for each case.
        program().person.Roles = c.roles;
        EXPECT_EQ(Tspr::CheckIfRestricted(c.change), c.isRestricted) << &c - cases;
    }
}

// Of the five rows, 1 lies on the asked moment itself, 2 has another Id_ComI, 3 belongs to M10 and
// 5 lies an hour after the frozen noon. That leaves 4.
TEST_F(ProductionTest, FindsTheFirstIssueAfterAMoment) {
    database().run(
        u"INSERT INTO z9tstc (Id,MachDate,Id_ComI) VALUES ('1','M120240105080000','FAI'),"
        "('2','M120240105090000','0'),('3','M1020240105090000','FAI'),('4','M120240105100000','FAI'),"
        "('5','M120240105130000','FAI')"_s);
    EXPECT_EQ(tstc::MachFindFirstFAI(u"M1"_s, u"20240105080000"_s), u"20240105100000"_s);
    EXPECT_EQ(tstc::MachFindFirstFAI(u"M1"_s, u"20240105100000"_s), QString());
}
