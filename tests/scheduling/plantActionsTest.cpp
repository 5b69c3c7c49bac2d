// Two areas, one in the other, with a machine each.
#include "scheduling/plantActions.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/people/Pers.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;

namespace {

// Ana is assigned to both areas, with roles in L1 only, and Bob just to L1, so the two differ in
// every question about persons. The ids M1 and M10 begin alike on purpose: a comparison by prefix
// would mix up the machines.
class PlantActionsTest : public OrderPlant {
protected:
    PlantActionsTest() {
        database().run(u"INSERT INTO z9pers (Id,Roles,Lang) VALUES ('ANA',4398046511103,'en'),('BOB',1,'en');"
                       "INSERT INTO z9line (Id,`Desc`) VALUES ('L2','Corner');"
                       "INSERT INTO z9lili (Id_Line1,Id_Line2) VALUES ('L1','L2');"
                       "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('L1','M1'),('L2','M10');"
                       "INSERT INTO z9peli (Id_Pers,Id_Line,Roles) VALUES "
                       "('ANA','L1',65536),('ANA','L2',0),('BOB','L1',0);"
                       "UPDATE z9mach SET Resps='BOB,ANA'"_s);
        Pers ana;
        ana.LoadById(u"ANA"_s);
        // Set by hand, because the current person has to have both areas, L2 within L1 included.
        ana.Lines = u"L1,L2"_s;
        SetCurrentPerson(ana);
    }
};

} // namespace

TEST_F(PlantActionsTest, ReachEverythingInAnArea) {
    const plantActions::Scope scope = plantActions::ofArea(u"L1"_s);
    // The inner area comes before the one that contains it, and the machines follow in the same
    // order.
    EXPECT_EQ(scope.areas, QStringList({u"L2"_s, u"L1"_s}));
    EXPECT_EQ(scope.machines, QStringList({u"M10"_s, u"M1"_s}));
    EXPECT_EQ(plantActions::notResponsibleFor(scope), QString());
    // ANABEL begins with ANA but is someone else. Resps has to be compared entry by entry, since a
    // search for the text would still find Ana responsible.
    database().run(u"UPDATE z9mach SET Resps='ANABEL' WHERE Id='M1'"_s);
    EXPECT_EQ(plantActions::notResponsibleFor(scope), u"M1"_s);
}

TEST_F(PlantActionsTest, AuthorizeWithoutTakingRoles) {
    const plantActions::Scope scope = plantActions::ofArea(u"L1"_s);
    // "some" are the persons assigned to at least one part of the scope, "all" those assigned to
    // every part. Bob is missing in L2 and so is only among the first.
    EXPECT_EQ(plantActions::personsOf(scope).some, QStringList({u"ANA"_s, u"BOB"_s}));
    EXPECT_EQ(plantActions::personsOf(scope).all, QStringList{u"ANA"_s});
    QString error;
    // Bob was there before and is not chosen, so he is taken out. Ana is in both lists, and her
    // rows must be left as they are: writing them anew would lose her 65536 in L1.
    const modMain::Choice choice{
        .offered = {u"ANA"_s, u"BOB"_s}, .before = {u"ANA"_s, u"BOB"_s}, .chosen = {u"ANA"_s}};
    ASSERT_TRUE(plantActions::authorize(u"L1"_s, scope, choice, error)) << error.toStdString();
    EXPECT_EQ(database().run(u"SELECT Id_Pers,Id_Line,Roles FROM z9peli ORDER BY Id_Line"_s),
              u"ANA\tL1\t65536\nANA\tL2\t0\n"_s);
    EXPECT_EQ(PeMa::LoadByProc(u"M1"_s), QStringList{u"ANA"_s});
}

// Whichever way leads there: what still needs a machine or an area keeps it, and all that would go with it.
TEST_F(PlantActionsTest, DeleteNothingThatIsNeeded) {
    const plantActions::Scope scope = plantActions::ofArea(u"L1"_s);
    const auto left = [] {
        return database().run(u"SELECT (SELECT COUNT(*) FROM z9line),(SELECT COUNT(*) FROM z9pema)"_s);
    };
    // Gives the deletion an assignment to lose, so that left() also shows a removal that stopped
    // halfway.
    database().run(u"INSERT INTO z9pema VALUES ('BOB','M10')"_s);
    const QString before = left();
    // Each use is cleared before the next one is tried, so that every refusal has a single cause
    // and the removal at the end can succeed. The order stands on M10 in the inner area, though
    // the scope was asked for by L1.
    for (const auto &[use, cleared] :
         {std::pair{
              u"INSERT INTO z9sche (Id,OrderId,MachDate,Status) VALUES ('O1','A-10','M1020240502080000',1)"_s,
              u"DELETE FROM z9sche"_s},
          {u"INSERT INTO z9rous (Id,`Desc`,Id_Line) VALUES ('S1','A-10','L1')"_s, u"DELETE FROM z9rous"_s},
          {u"UPDATE z9pers SET Id_Proc='M1'"_s, u"UPDATE z9pers SET Id_Proc=''"_s}}) {
        database().run(use);
        QString error;
        EXPECT_FALSE(plantActions::remove(scope, error)) << use.toStdString();
        EXPECT_FALSE(error.isEmpty());
        EXPECT_EQ(left(), before) << use.toStdString();
        database().run(cleared);
    }
    QString error;
    EXPECT_TRUE(plantActions::remove(scope, error)) << error.toStdString();
    EXPECT_NE(left(), before);
}

TEST_F(PlantActionsTest, CopyThePlanOfMachinesWhoseIdsBeginAlike) {
    // MachDate is the machine id followed by 14 digits of time. That of O2 on M10 begins with "M1"
    // too, so matching the id alone would copy both orders.
    add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft);
    add(u"O2"_s, u"M1020240502080000"_s, u"B-10"_s, Scst::Draft);
    QString error;
    ASSERT_TRUE(plantActions::copyToBaseline(plantActions::ofMachine(u"M1"_s), 1, error))
        << error.toStdString();
    EXPECT_EQ(database().run(u"SELECT Id FROM z9sche_0"_s), u"O1\n"_s);
}
