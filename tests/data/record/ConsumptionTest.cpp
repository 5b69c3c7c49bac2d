// What is used up: types, relations to products, and what quantities cause.
#include "data/consumption/Consumption.h"
#include "core/system/ProgramState.h"
#include "data/consumption/ConsTypeSet.h"
#include "data/consumption/Core.h"
#include "platform/regional.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// Runs on a scratch database with the comma as decimal symbol. Texts made for people therefore
// read 1,5, while the lines of booked() come from QString::number and read 1.5 whatever the symbol
// is.
class ConsumptionTest : public DatabaseTest {
protected:
    ConsumptionTest() { localform::setDecimalSymbol(u","_s); }
    // The symbol outlives the fixture, so it is set back here; otherwise the comma would reach
    // whatever test runs next in the process.
    ~ConsumptionTest() override { localform::setDecimalSymbol({}); }
};

TEST_F(ConsumptionTest, KnowsItsTypes) {
    ConsType type = {
        .Id = u"E1"_s, .Desc = u"Power"_s, .Equiv = 0.5, .Id_Unit = u"kWh"_s, .Cost = 1, .Incentive = 1};
    EXPECT_TRUE(type.InsertDB());
    type.Equiv = 1.5;
    type.Cost = 0;
    EXPECT_TRUE(type.UpdateDB());
    ConsTypeSet types;
    // The row has to show the update and not the insert: 1.5 instead of 0.5, written with the
    // comma.
    EXPECT_EQ(types.LoadConsTypes(false), QStringList(u"E1\tPower\t1,5\tkWh\t\t\t\tX"_s));
    EXPECT_EQ(types.LoadConsTypesDesc(), QStringList(u"E1-Power\t"_s));
    EXPECT_EQ(ConsTypeSet::UnitFromCoTy(u"E1"_s), u"kWh"_s);
    EXPECT_FALSE(ConsTypeSet::IsACostType(u"E1"_s));
    // An unknown type gives a record with an empty Id, which is how a caller can tell that nothing
    // was found.
    EXPECT_EQ(ConsTypeSet::LoadById(u"E2"_s).Id, QString());
}

TEST_F(ConsumptionTest, FindsTheVersionInForce) {
    // An Id is made of the product, the type and the stamp from which the version holds. A10 is
    // there because its Id also begins with A1: a search by a careless prefix would pick its 9.
    database().run(
        u"INSERT INTO z9comd (Id,ConsMin,Id_Unit) VALUES ('A1-E-20240101000000',1,'h'),"
        "('A1-E-20240201000000',2,'h'),('A1-E-20240301000000',3,'h'),('A10-E-20240115000000',9,'h')"_s);
    Core relation;
    relation.Load(u"A1-E-20231231000000"_s, u"CoMd"_s);
    EXPECT_EQ(relation.Id, QString());
    // 15 February lies between the versions of 1 February and 1 March, so the one with 2 holds.
    // The load before asked for a day ahead of the first version and left the relation empty.
    relation.Load(u"A1-E-20240215000000"_s, u"CoMd"_s);
    EXPECT_EQ(relation.ConsMin, 2);
}

TEST_F(ConsumptionTest, FollowsTheQuantityThatCausesIt) {
    // E has three versions for P1: 9 a piece from 2023, 0.5 from January 2024 and 9 again from
    // February. W differs from X in its IO and must not be booked for these pieces.
    database().run(u"INSERT INTO z9comd (Id,ConsMin,Id_Unit,IO) VALUES ('P1-E-20230101000000',9,'',0),"
                   "('P1-E-20240101000000',0.5,'',0),('P1-E-20240201000000',9,'',0),"
                   "('P1-W-20240101000000',1,'h',2),('P1-X-20240101000000',1,'h',255),"
                   "('P10-E-20240101000000',7,'h',0)"_s);
    // One text for each booked row: type, quantity and link, which is the table followed by the
    // record, as in TSPRR1.
    const auto booked = [] {
        QStringList all;
        for (const Consumption &record : record::load<Consumption>({.table = u"TsCo"_s}))
            all << record.Id_CoTy + u' ' + QString::number(record.Cons) + u' ' + record.Link;
        return all.join(u',');
    };
    // The machDate is the machine M1 followed by the stamp. On 5 January 2024 E costs 0.5 a piece,
    // so 3 pieces book 1.5, and X books 3.
    Consumption::Cause cause = {.table = u"TSPR"_s,
                                .record = u"R1"_s,
                                .product = u"P1"_s,
                                .quantity = 3,
                                .machDate = u"M120240105080000"_s};
    EXPECT_TRUE(Consumption::CreateByLink(cause));
    EXPECT_EQ(booked(), u"E 1.5 TSPRR1,X 3 TSPRR1"_s);
    cause.quantity = 4;
    EXPECT_TRUE(Consumption::UpdateByLink(cause));
    EXPECT_EQ(booked(), u"E 2 TSPRR1,X 4 TSPRR1"_s);
    cause.product = u"P10"_s;
    // The second argument tells for which product and moment the rows were booked before. P10 has
    // E alone, so 4 pieces book 4 * 7 = 28 and the row of X has to go.
    EXPECT_TRUE(Consumption::UpdateByLink(cause, {u"P1"_s, cause.machDate}));
    EXPECT_EQ(booked(), u"E 28 TSPRR1"_s);
    // At another moment another version holds; before the first one that one does.
    Consumption::Former former{u"P10"_s, cause.machDate};
    cause.product = u"P1"_s;
    // Four pieces need 4 * 0.5 = 2 in January and 4 * 9 = 36 in February. In 2022 no version has
    // begun yet and the oldest is taken, again 36, whereas Core::Load finds nothing in such a
    // case.
    for (const auto &[moment, expected] : {std::pair(u"M120240105080000"_s, u"E 2 TSPRR1,X 4 TSPRR1"_s),
                                           {u"M120240205080000"_s, u"E 36 TSPRR1,X 4 TSPRR1"_s},
                                           {u"M120220105080000"_s, u"E 36 TSPRR1,X 4 TSPRR1"_s}}) {
        cause.machDate = moment;
        EXPECT_TRUE(Consumption::UpdateByLink(cause, former));
        EXPECT_EQ(booked(), expected) << moment.toStdString();
        EXPECT_EQ(database().run(u"SELECT DISTINCT MachDate FROM z9tsco"_s).trimmed(), moment);
        // The next round has to name what this one booked.
        former = {cause.product, moment};
    }
    // Without an answer nobody knows what to book.
    database().run(u"RENAME TABLE z9comd TO z9away"_s);
    // A failed query must not pass for a product without relations. The row of E has to outlive
    // the refused update, since the next steps change it by hand and find it again.
    EXPECT_FALSE(Consumption::CreateByLink(cause));
    EXPECT_FALSE(Consumption::UpdateByLink(cause));
    database().run(u"RENAME TABLE z9away TO z9comd"_s);
    // What somebody has typed instead stays, whatever becomes of the pieces.
    database().run(u"UPDATE z9tsco SET Cons=5,Id_Mod='ANA' WHERE Id_CoTy='E'"_s);
    // By the relation E would now be 6 * 9 = 54, but the row that ANA changed keeps its 5, and X
    // follows to 6.
    cause.quantity = 6;
    EXPECT_TRUE(Consumption::UpdateByLink(cause));
    EXPECT_EQ(booked(), u"E 5 TSPRR1,X 6 TSPRR1"_s);
    // A new moment moves the MachDate of both rows, the typed one included, without touching its
    // quantity.
    cause.machDate = u"M120240205080000"_s;
    EXPECT_TRUE(Consumption::UpdateByLink(cause, former));
    EXPECT_EQ(booked(), u"E 5 TSPRR1,X 6 TSPRR1"_s);
    EXPECT_EQ(database().run(u"SELECT DISTINCT MachDate FROM z9tsco"_s).trimmed(), cause.machDate);
    EXPECT_TRUE(Consumption::DeleteByLink(u"R1"_s, u"TSPR"_s));
    EXPECT_EQ(booked(), QString());

    // Ten pieces at 0.0004 make 0.004, which must reach the table without being rounded away.
    database().run(u"UPDATE z9comd SET ConsMin=0.0004"_s);
    cause.quantity = 10;
    EXPECT_TRUE(Consumption::CreateByLink(cause));
    EXPECT_EQ(database().run(u"SELECT DISTINCT Cons FROM z9tsco"_s).trimmed(), u"0.004"_s);
}
