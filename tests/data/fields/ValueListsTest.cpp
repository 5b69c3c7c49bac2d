// What fields offer to choose from, and which values allow which.
#include "core/localstore/VarnecPDB.h"
#include "data/fields/Comb.h"
#include "data/fields/Comv.h"
#include "data/fields/FiFi.h"
#include "data/fields/fieldChoices.h"
#include "tests/data/fields/FieldsTest.h"

using namespace Qt::StringLiterals;
using testing::ElementsAre;

TEST_F(FieldsTest, KeepsValueLists) {
    ASSERT_TRUE(Comb::Insert(u"COLORS"_s, u"Colours"_s));
    ASSERT_TRUE(Comb::Insert(u"SIZES"_s, {}));
    for (const QString &list : {u"COLORS"_s, u"SIZES"_s}) {
        // Stored as red, blue; Comv::Load gives them sorted.
        for (const QString &value : {u"red"_s, u"blue"_s})
            ASSERT_TRUE(Comv::Insert(list, value));
    }
    EXPECT_TRUE(Comb::Modify(u"COLORS"_s, u"Paint"_s));
    EXPECT_THAT(Comb::Load(), ElementsAre(u"COLORS"_s, u"SIZES"_s));
    EXPECT_THAT(Comb::LoadFull(), ElementsAre(u"COLORS\tPaint"_s, u"SIZES\t"_s));
    // Takes the values of SIZES and leaves the list itself, which Comb::Delete removes below.
    EXPECT_TRUE(Comv::Delete(u"SIZES"_s));
    EXPECT_THAT(Comv::Load(u"COLORS"_s), ElementsAre(u"blue"_s, u"red"_s));
    EXPECT_TRUE(Comv::Load(u"SIZES"_s).isEmpty());
    EXPECT_TRUE(Comb::Delete(u"SIZES"_s));
    EXPECT_EQ(Comb::Load().size(), 1);
}

TEST_F(FieldsTest, KnowsWhichValuesAllowWhich) {
    FiFi relations;
    struct {
        FieldRelation relation;
        bool isDuplicate;
    } const cases[] = {
        {{u"A"_s, u"1"_s, u"B"_s, u"2"_s}, false}, {{u"A"_s, u"1"_s, u"B"_s, u"2"_s}, true},
        {{u"A"_s, u"1"_s, u"A"_s, u"1"_s}, true}, // itself
        {{u"A"_s, u"1"_s, u"b"_s, u"2"_s}, false}, {{u"*"_s, u"*"_s, u"A"_s, u"1"_s}, false},
        {{u"*"_s, u"*"_s, u"A"_s, u"2"_s}, false},
    };
    // Duplicated also remembers each relation that is new: the four answered with false are what
    // HierarchyVarArray lists. Case counts here, so b isn't B.
    for (const auto &c : cases)
        EXPECT_EQ(relations.Duplicated(c.relation), c.isDuplicate) << c.relation.Var.toStdString();
    EXPECT_THAT(relations.HierarchyVarArray(), ElementsAre(u"B"_s, u"b"_s, u"A"_s, u"A"_s));

    database().run(
        u"INSERT INTO z9fifp (Var_Parent,Val_Parent,Var,Val) VALUES ('A','1','B','x'),('A','1','B','y'),"
        "('A','1','C','z'),('A','2','B','w'),('A','%','B','any');"
        "INSERT INTO z9fifa (Var_Parent,Val_Parent,Var,Val) VALUES ('A','1','B','control')"_s);
    VarnecPDB::ForgetAllLookups();
    relations.LoadToCache(u"FiFP"_s);
    // The five rows are those of z9fifp; the one in z9fifa isn't counted.
    EXPECT_EQ(relations.cache().size(), 5);
    const auto allowed = [](const QString &definitions, const std::optional<QString> &value) {
        return FiFi::FilterUponHierarchy(definitions, u"A"_s, value, u"B"_s);
    };
    // The parent value % applies whatever A holds, so any is offered even for an empty A. Without
    // a value for A nothing is ruled out, which gives all four of B.
    EXPECT_THAT(allowed(u"ProF"_s, u"1"_s), ElementsAre(u"any"_s, u"x"_s, u"y"_s));
    EXPECT_THAT(allowed(u"ProF"_s, QString()), ElementsAre(u"any"_s));
    EXPECT_EQ(allowed(u"ProF"_s, std::nullopt).size(), 4);
    // Definitions of CAuF take their relations from z9fifa.
    EXPECT_THAT(allowed(u"CAuF"_s, u"1"_s), ElementsAre(u"control"_s));

    define({.Id2 = u"P1"_s, .Order = 1, .Var = u"A"_s});
    define({.Id2 = u"P1"_s, .Order = 2, .Var = u"B"_s, .Id_Comb = u"ALL"_s});
    modFields::PrepareOwnerFields({.owner = u"P1"_s});
    // A is empty here, so B offers its whole list ALL.
    EXPECT_EQ(modFields::FilterFieldChoices(1, u"M1"_s).valueList, u"ALL"_s);
    // With 2 in A, the relations give the choices, w from 2 and any from %, and the list is no
    // longer named.
    modFields::SetFieldValues(0, {u"2"_s});
    const modFields::FieldChoices choices = modFields::FilterFieldChoices(1, u"M1"_s);
    EXPECT_THAT(choices.texts, ElementsAre(u"any"_s, u"w"_s));
    EXPECT_TRUE(choices.valueList.isEmpty());
    // B moves to index 2, and the empty NOTE between doesn't hide A from it.
    modFields::fields().insert(1, Field{{.Var = u"NOTE"_s}}); // left empty
    EXPECT_EQ(modFields::FilterFieldChoices(2, u"M1"_s).texts, choices.texts);
}
