/*
 * Exercises the outline of time usages in z9tius, the rows of z9mtp1 with which a machine narrows
 * or overrides it, and the events of z9even. Rows are written with addOutline or plain SQL and
 * read back through Tius, Mtp1 and Even. Look-ups and branches of the outline are kept in memory
 * between calls, so several tests write to the database directly and then check when the kept
 * answer still counts and when it is read anew. In those tests the order of the statements is part
 * of what is checked.
 */
#include "data/machine/Tius.h"

#include "comm/VarnekCom.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mtp1.h"
#include "data/record/Even.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

class TiusTest : public DatabaseTest {
protected:
    TiusTest() {
        // Both stores outlive a test, and rows kept from an earlier one would be taken for those
        // of the new database.
        VarnecPDB::ForgetAllLookups();
        Tius::TUClearCache();
    }

    // One text for each: id order level type.
    void addOutline(const QStringList &rows) {
        for (const QString &row : rows) {
            const QStringList f = row.split(u' ');
            database().run(u"INSERT INTO z9tius (Id,`Order`,Level,TUType,Desc_en,Desc_de) VALUES "
                           "('%1',%2,%3,%4,'%1 en','%1 de')"_s.arg(f[0], f[1], f[2], f[3]));
        }
    }
};

// A new row below A1 gets a place of its own between A1 and B, although the next row of A1's level is B1.
TEST_F(TiusTest, MakesRoomInTheOutline) {
    addOutline({u"A 0 0 5"_s, u"A1 1 1 0"_s, u"B 2 0 5"_s, u"B1 3 1 1"_s});
    // A new row below B goes behind its child B1, at 4. An unknown id gives the same place, the
    // end of the outline.
    EXPECT_EQ(Tius::OrderGetNext(u"B"_s), 4);
    EXPECT_EQ(Tius::OrderGetNext(u"none"_s), 4);

    Tius added;
    added.Id = u"NEW"_s;
    added.Level = 1;
    added.Order = qint16(Tius::OrderGetNext(u"A1"_s));
    EXPECT_EQ(added.Order, 2);
    // Moves the rows from place 2 on by one, so B becomes 3 and B1 becomes 4. This has to happen
    // before the insert, or NEW and B would share a place.
    EXPECT_TRUE(Tius::OrderRecalculate(added.Order, 0, 1));
    EXPECT_TRUE(added.Insert());

    QStringList ids;
    for (const Tius &usage : Tius::Load(false))
        ids << u"%1 %2 %3"_s.arg(usage.Order).arg(usage.Level).arg(usage.Id);
    EXPECT_EQ(ids, QStringList({u"0 0 A"_s, u"1 1 A1"_s, u"2 1 NEW"_s, u"3 0 B"_s, u"4 1 B1"_s}));
    // A subquery with two rows is an error where one value is expected, but it is evaluated only
    // for A1. The update therefore fails at one row in the midst of the others.
    database().run(u"CREATE TRIGGER keep BEFORE UPDATE ON z9tius FOR EACH ROW "
                   "SET NEW.Level=IF(OLD.Id='A1',(SELECT 1 UNION SELECT 2),NEW.Level)"_s); // refuses A1
    EXPECT_FALSE(Tius::OrderRecalculate(0, 0, 1));
    database().run(u"DROP TRIGGER keep"_s);
    // The highest Order is still 4, so none of the rows was moved by the failed call.
    EXPECT_EQ(Tius::OrderGetNew(), 5) << "all or none";
    // Titles, type 5, are left out: A1, NEW and B1 remain.
    EXPECT_EQ(Tius::Load(true).size(), 3);
    EXPECT_EQ(Tius::GetChildren(u"A"_s, true, Tius::Production), QStringList({u"A1"_s, u"NEW"_s}));
    EXPECT_EQ(Tius::GetChildren(u"B1"_s, false, Tius::Title), QStringList());
}

TEST_F(TiusTest, RefusesWhatWouldBreakItsMessage) {
    EXPECT_EQ(Tius::OrderGetNew(), 0);
    Tius usage;
    QString error;
    // The bar in the id is refused, with a reason in error.
    usage.Id = u"A|B"_s;
    EXPECT_FALSE(usage.Insert(&error));
    EXPECT_FALSE(error.isEmpty());
}

// A look-up that finds nothing must not hide the row that comes later.
TEST_F(TiusTest, KeepsOnlyDescriptionsThatWereRead) {
    program().person.Lang = u"de"_s;
    // Asked before the row exists. If this miss were remembered, the same question after
    // addOutline would fail.
    EXPECT_EQ(Tius::GetType(u"IDL"_s), Tius::NoType);
    addOutline({u"IDL 0 0 1"_s, u"FAI 1 0 3"_s});
    EXPECT_EQ(Tius::GetType(u"IDL"_s), Tius::Waiting);
    EXPECT_EQ(Tius::GetDescription(u"IDL"_s), u"IDL de"_s);
    EXPECT_EQ(Tius::GetType(u"FAI"_s), Tius::NoType);
    EXPECT_EQ(Tius::GetDescription(u"FAI"_s), u"FAI de"_s);
    // There is no description column for such a language, so the English text is given.
    program().person.Lang = u"x'; DROP"_s;
    EXPECT_EQ(Tius::GetDescription(u"IDL"_s), u"IDL en"_s);
    // A change sent by the program itself also reaches the kept row, and the spelling of the
    // table's name does not matter.
    EXPECT_TRUE(VarnekCom::SendChange(
        u"Upd"_s, ChangeRecord::update(u"TiUs"_s).set(u"TUType"_s, 2).where(u"Id"_s, u"IDL"_s)));
    EXPECT_EQ(Tius::GetType(u"IDL"_s), Tius::LineStop);
    // Plain SQL changes only the database. The kept description follows through the message below,
    // which has table, kind of change, new values and condition separated by tabs.
    database().run(u"UPDATE z9tius SET Desc_en='Idle' WHERE Id='IDL'"_s);
    EXPECT_EQ(VarnecPDB::ApplyChange(u"TiUs\tUO\tDesc_en=Idle\tId=IDL"_s, false), VarnecPDB::Applied);
    EXPECT_EQ(Tius::GetDescription(u"IDL"_s), u"Idle"_s) << "changed by another terminal";
    EXPECT_TRUE(Tius::Delete(u"IDL"_s));
    EXPECT_EQ(Tius::GetType(u"IDL"_s), Tius::NoType);
}

// The machine's own settings go first; without a row those of the time usage count.
TEST_F(TiusTest, MachineSettingsComeFirst) {
    addOutline({u"IDL 0 0 1"_s, u"UNS 1 0 4"_s});
    // IDL has 30 and UNS for all machines, while K1 sets 10 and FAI for itself.
    database().run(u"UPDATE z9tius SET MaxTime=30,Id_TUNext='UNS',PStart=1,TypeDef=1 WHERE Id='IDL';"
                   "INSERT INTO z9mtp1 (Id,MaxTime,Id_TUNext) VALUES ('K1-IDL',10,'FAI')"_s);
    EXPECT_EQ(Tius::GetNext(u"K1"_s, u"IDL"_s), u"FAI"_s);
    EXPECT_EQ(Tius::GetNext(u"K2"_s, u"IDL"_s), u"UNS"_s);
    QString next = u"kept"_s;
    bool found = false;
    // GetMaxTimeAndNext reads the machine's row only. Without one it gives 0, not the 30 of the
    // time usage, and leaves next as it was; found tells this from a real 0.
    EXPECT_EQ(Mtp1::GetMaxTimeAndNext(u"K2"_s, u"IDL"_s, next, found), 0);
    EXPECT_FALSE(found);
    EXPECT_EQ(next, u"kept"_s);
    EXPECT_EQ(Mtp1::GetMaxTimeAndNext(u"K1"_s, u"IDL"_s, next, found), 10);
    EXPECT_TRUE(found);
    EXPECT_EQ(next, u"FAI"_s);
    // UNS has type 4. The id is compared with case, so uns is another one.
    EXPECT_TRUE(Tius::MyTimeUsageIsExcess(u"UNS"_s));
    EXPECT_FALSE(Tius::MyTimeUsageIsExcess(u"uns"_s));
    EXPECT_EQ(Tius::GetTUIdOnPStart(), u"IDL"_s);
    EXPECT_EQ(Tius::GetTUTypeDef(Tius::Waiting), u"IDL"_s);
    // No time usage is marked as the default for failures, which gives an empty id.
    EXPECT_EQ(Tius::GetTUTypeDef(Tius::Failure), QString());
}

TEST_F(TiusTest, OffersWhatTheMachineUses) {
    // Levels are 1 for T1, T3 and UNS, 2 for T2 and IDL, 3 for PRO. A row belongs to the nearest
    // one above it with a lower level, so PRO lies under T2 and that under T1.
    addOutline({u"T1 0 1 5"_s, u"T2 1 2 5"_s, u"PRO 2 3 0"_s, u"T3 3 1 5"_s, u"IDL 4 2 1"_s, u"UNS 5 1 4"_s});
    database().run(u"INSERT INTO z9mtp1 (Id) VALUES ('M1-PRO'),('M1-UNS'),('M10-IDL')"_s);
    // T3 is missing because only IDL lies below it, and M1 does not use IDL. The entry of M10 must
    // not be taken for one of M1.
    const Tius::Branch top = Tius::AddLevel({}, 1, u"M1"_s, false, u"en"_s);
    EXPECT_EQ(top.ids, QStringList({u"T1"_s, u"UNS"_s})); // T1 for the sake of PRO, two levels below
    EXPECT_EQ(top.descriptions, QStringList({u"T1 en"_s, u"UNS en (UNS)"_s}));
    EXPECT_EQ(top.colors, QList<int>({modCommon::GetThemeColor(0, modCommon::WHITE),
                                      modCommon::GetThemeColor(0, modCommon::GREY_MID)}));
    EXPECT_TRUE(top.show);
    // With true as the fourth argument the branch shows IDL although the machine does not use it;
    // without it there is nothing to show under T3.
    EXPECT_EQ(Tius::AddLevel(u"T3"_s, 2, u"M1"_s, true, u"en"_s).ids, QStringList(u"IDL"_s));
    EXPECT_FALSE(Tius::AddLevel(u"T3"_s, 2, u"M1"_s, false, u"en"_s).show);
    // Nobody has chosen yet for a new machine.
    EXPECT_EQ(Tius::AddLevel({}, 1, u"NEW"_s, false, u"en"_s).ids, QStringList({u"T1"_s, u"T3"_s, u"UNS"_s}));
    EXPECT_TRUE(Mtp1::MayHave(u"NEW"_s, u"IDL"_s));
    EXPECT_FALSE(Mtp1::MayHave(u"M1"_s, u"IDL"_s));

    program().link.connected = true;
    EXPECT_EQ(Tius::AddLevel({}, 1, u"M1"_s, false, u"en"_s).ids.size(), 2);
    // IDL is now used by M1, but the program has not been told, so the kept branch still has two
    // entries. Only the refresh finds T3 as the third, and its answer is the one kept afterwards.
    database().changeUnheard(u"INSERT INTO z9mtp1 (Id) VALUES ('M1-IDL')"_s);
    EXPECT_EQ(Tius::AddLevel({}, 1, u"M1"_s, false, u"en"_s).ids.size(), 2);
    EXPECT_EQ(Tius::AddLevel({}, 1, u"M1"_s, false, u"en"_s, true).ids.size(), 3);
    EXPECT_EQ(Tius::AddLevel({}, 1, u"M1"_s, false, u"en"_s).ids.size(), 3);
    // Machine ids are compared without case here, both when looking for a kept branch and when
    // clearing it.
    EXPECT_TRUE(Tius::TUIsCached(u"m1"_s));
    Tius::TUClearCache(u"m1"_s);
    EXPECT_FALSE(Tius::TUIsCached(u"M1"_s));
}

TEST_F(TiusTest, FiltersByRightsAndTime) {
    addOutline({u"PRO 0 0 0"_s, u"IDL 1 0 1"_s});
    const QString now = VarnekUtiCommon::GetNowStamp();
    const qint64 everything = qint64(1) << 11;
    const qint64 recent = qint64(1) << 40;
    // With bit 11 everything is offered whatever the state. Without any role, PRO as the current
    // state also gives everything. Bit 40 does so only for a recent moment that counts and without
    // a current time usage: IDL, an ignored date or one of 2020 take production away. Informer is
    // set in one case alone: no role, no time usage and a recent moment.
    struct {
        qint64 roles;
        QString id;
        bool ignoreDateTime;
        QString dateTime;
        Tius::Filter filter;
        bool informer;
    } const cases[] = {
        {everything, u"IDL"_s, true, {}, Tius::All, false},
        {0, u"PRO"_s, false, now, Tius::All, false},
        {recent, u"IDL"_s, false, now, Tius::AllButProduction, false},
        {recent, {}, false, now, Tius::All, false},
        {recent, {}, true, now, Tius::AllButProduction, false},
        {recent, {}, false, u"20200101000000"_s, Tius::AllButProduction, false},
        {0, {}, false, now, Tius::AllButProduction, true},
        {0, {}, true, now, Tius::AllButProduction, false},
    };
    for (const auto &c : cases) {
        // Starts as the opposite of what is expected, so the test fails if FilterType leaves it
        // unwritten.
        bool informer = !c.informer;
        EXPECT_EQ(Tius::FilterType(c.roles, c.id, c.ignoreDateTime, c.dateTime, 60, informer), c.filter);
        EXPECT_EQ(informer, c.informer);
    }
}

TEST_F(TiusTest, ListsEvents) {
    database().run(u"INSERT INTO z9even VALUES (101,'Own',0),(100,'Shared',1)"_s);
    // Rows come by number, although 101 was inserted first.
    EXPECT_EQ(Even::Load(false, false), QStringList({u"100\tShared\t1\t"_s, u"101\tOwn\t0\t"_s}));
    useTexts();
    const QStringList offered = Even::Load(true, true);
    ASSERT_EQ(offered.size(), 2);
    // The first row offered, 001, is not from the table, which holds only 100 and 101.
    EXPECT_TRUE(offered[0].startsWith(u"001\t") && offered[0].endsWith(u"\t0"));
    EXPECT_GT(Even::Load(true, false).size(), 10);
}
