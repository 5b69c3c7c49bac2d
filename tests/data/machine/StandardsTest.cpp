// Which time usages and products a machine has, and how fast it makes them.
#include "core/system/ProgramState.h"
#include "data/machine/Mapr.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Mtp2.h"
#include "data/machine/machineProducts.h"
#include "data/machine/standardDeletion.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

class StandardsTest : public DatabaseTest {
protected:
    StandardsTest() {
        // The cache lives outside the fixture, so answers kept by an earlier test would otherwise
        // reach the next one and upset the counts of entries.
        modGUI_Uti::ClearMachineProductsCache();
        useTexts();
        program().person.Id = u"P"_s;
        program().person.Lang = u"en"_s;
        // Order differs from the alphabet on purpose: SET, IDL, PRO. ProdType is 0 for P1 and P2,
        // 1 for the scrap S1 and S2, and 2 for the rework R1. K10 begins with the id of K1, which
        // shows up any question that compares only the beginning of a key. Person P is entered for
        // K1 alone.
        database().run(
            u"INSERT INTO z9tius (Id,`Order`,TUType,Desc_en) VALUES "
            "('PRO',3,0,'Production'),('SET',1,0,'Set-up'),('IDL',2,1,'Idle');"
            "INSERT INTO z9prod (Id,Desc_en,ProdType,InPct,Equiv,Weight) VALUES ('P1','One',0,1,2,0.5),"
            "('P2','Two',0,0,1,0),('S1','Scrap of P1',1,0,1,0),('S2','More scrap',1,0,1,0),"
            "('R1','Rework',2,0,1,0);"
            "INSERT INTO z9mach (Id,CycleT,CycleQ,NPCAuto) VALUES ('K1',8,2,300),('K10',1,1,0);"
            "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','K1')"_s);
    }

    // The id carries machine, time usage, product and start, joined by hyphens. The default of 10
    // pieces in 20 seconds is a rate of 0.5, and Opers is always 2.
    void addStandard(const QString &id, float cycleT = 20, float cycleQ = 10) {
        database().run(
            u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ,Opers) VALUES ('%1',%2,%3,2)"_s.arg(id).arg(cycleT).arg(
                cycleQ));
    }
};

TEST_F(StandardsTest, FindsTheVersionInForce) {
    addStandard(u"K1-PRO-P1-20240101000000"_s);
    addStandard(u"K1-PRO-P1-20240601000000"_s, 20, 12);
    // Begins between the two versions of K1 and must not shorten the validity of the first.
    addStandard(u"K10-PRO-P1-20240201000000"_s, 1, 1);
    // A rate of -1 marks a date for which nothing is found. The second version gives 12 / 20 =
    // 0.6, and until is empty when no later version exists. The bare day 20240601 counts like its
    // midnight.
    struct {
        const char *date;
        float rate;
        const char *until;
    } const cases[] = {
        {"20231231235959", -1, ""},
        {"20240315120000", 0.5F, "20240601000000"},
        {"20240601000000", 0.6F, ""},
        {"20240601", 0.6F, ""},
    };
    for (const auto &c : cases) {
        Mtp2::Rate rate;
        const bool found = Mtp2::GetNPC(u"K1"_s, u"PRO"_s, u"P1"_s, QString::fromLatin1(c.date), rate);
        EXPECT_EQ(found, c.rate >= 0) << c.date;
        // When nothing is found the rate is 0, hence the maximum with the marker -1.
        EXPECT_FLOAT_EQ(rate.rate, std::max(0.F, c.rate)) << c.date;
        EXPECT_EQ(rate.until.toStdString(), c.until) << c.date;
    }
    Mtp2 standard;
    // Without a date the latest version is taken.
    EXPECT_TRUE(standard.GetRecord(u"K1"_s, u"PRO"_s, u"P1"_s));
    EXPECT_EQ(standard.Start(), u"20240601000000"_s);
    // With true as the last argument only a version that starts at exactly this moment counts. On
    // 2 January the version of 1 January is in force, yet the next line finds nothing.
    EXPECT_TRUE(standard.GetRecord(u"K1"_s, u"PRO"_s, u"P1"_s, u"20240101000000"_s, true));
    EXPECT_FALSE(standard.GetRecord(u"K1"_s, u"PRO"_s, u"P1"_s, u"20240102000000"_s, true));
    // Product ids are told apart by case, so p1 is not P1.
    EXPECT_EQ(Mtp2::GetId(u"K1"_s, u"PRO"_s, u"p1"_s, {}), QString());
}

// "0" stands for every time usage of production type without a standard of its own.
TEST_F(StandardsTest, FallsBackToTheMachineLevel) {
    // A cycle time of 0 would be a division by zero in quantity through time; below, GetNPC still
    // finds the standard and gives a rate of 0.
    addStandard(u"K1-0-P1-20240101000000"_s, 0, 5);
    const QString date = u"20240315120000"_s;
    EXPECT_EQ(Mtp2::GetId(u"K1"_s, u"PRO"_s, u"P1"_s, date), u"K1-0-P1-20240101000000"_s);
    EXPECT_EQ(Mtp2::GetId(u"K1"_s, {}, u"P1"_s, date), u"K1-0-P1-20240101000000"_s);
    // IDL has TUType 1, not 0, so the standard at machine level does not count for it.
    EXPECT_EQ(Mtp2::GetId(u"K1"_s, u"IDL"_s, u"P1"_s, date), QString());
    Mtp2::Rate rate;
    EXPECT_TRUE(Mtp2::GetNPC(u"K1"_s, u"SET"_s, u"P1"_s, date, rate));
    EXPECT_EQ(rate.rate, 0);
    // The odd start value shows that opers is really written when the answer is found: it turns
    // from 7 to 2.
    float opers = 7;
    // Number of operators and whole records are asked for by their exact time usage. Unlike GetId
    // and GetNPC, GetOpers and GetRecord do not fall back to 0.
    EXPECT_FALSE(Mtp2::GetOpers(u"K1"_s, u"PRO"_s, u"P1"_s, date, opers));
    EXPECT_TRUE(Mtp2::GetOpers(u"K1"_s, u"0"_s, u"P1"_s, date, opers));
    EXPECT_EQ(opers, 2);
    EXPECT_FALSE(Mtp2().GetRecord(u"K1"_s, u"PRO"_s, u"P1"_s, date));
    EXPECT_TRUE(Mtp2::MachWithProduct(u"K1"_s, u"P1"_s));
    EXPECT_FALSE(Mtp2::MachWithProduct(u"K10"_s, u"P1"_s));
}

TEST_F(StandardsTest, BuildsKeys) {
    Mtp2 standard;
    standard.SetKey(u"K1"_s, {}, u"P1"_s, u"29990101000000"_s);
    EXPECT_EQ(standard.Id, u"K1-0-P1-29990101000000"_s);
    // With true at the end a start in the far future is not kept: the same date as above now gives
    // a start before 2999.
    standard.SetKey(u"K1"_s, {}, u"P1"_s, u"29990101000000"_s, true);
    EXPECT_LT(standard.Start(), u"2999"_s);
    // K1 has its own values in z9mach, 8 and 300, and these are copied into the standard. For K10
    // with 1, 1 and 0 the call answers false.
    EXPECT_TRUE(standard.TakeMachineValues(u"K1"_s));
    EXPECT_EQ(standard.CycleT, 8);
    EXPECT_EQ(standard.NPCAuto, 300);
    EXPECT_FALSE(standard.TakeMachineValues(u"K10"_s));
    EXPECT_TRUE(standard.SetProd(u"P2"_s));
    EXPECT_EQ(standard.Product(), u"P2"_s);
    // The hyphen inside the product makes five parts of the key instead of four, and SetProd
    // refuses to replace anything in it.
    standard.Id = u"K1-0-P-1-20240101000000"_s;
    EXPECT_FALSE(standard.SetProd(u"P2"_s));
}

TEST_F(StandardsTest, ListsStandards) {
    // Two versions of P1, one product that is missing from z9prod, and one standard of K10.
    // Neither of the last two may appear in a list of K1.
    for (const char *id :
         {"K1-PRO-P1-20240101000000", "K1-PRO-P1-20240601000000", "K1-PRO-P2-20230101000000",
          "K1-PRO-S1-20230101000000", "K1-PRO-GONE-20230101000000", "K10-PRO-P1-20240101000000"})
        addStandard(QString::fromLatin1(id));
    // Column 0 of a row is the product and column 13 the start, of which year and month are enough
    // to tell the versions apart.
    const auto starts = [](const Mtp2::ListFilter &filter) {
        QStringList found;
        for (const QString &row : Mtp2::Load(u"K1"_s, u"PRO"_s, u"en"_s, filter))
            found << row.section(u'\t', 0, 0) + u' ' + row.section(u'\t', 13, 13).left(6);
        return found;
    };
    // Without history each product appears once, with its latest version.
    EXPECT_EQ(starts({}), QStringList({u"P1 202406"_s, u"P2 202301"_s, u"S1 202301"_s}));
    // Type 0 leaves out the scrap S1, and history brings back the older version of P1.
    EXPECT_EQ(starts({.type = 0, .history = true}),
              QStringList({u"P1 202401"_s, u"P1 202406"_s, u"P2 202301"_s}));
    // One matching word is enough, in either case, and the trailing blank is no word that matches
    // everything: p2 finds P2, s finds S1, and P1 stays out.
    EXPECT_EQ(starts({.words = u"s p2 "_s}), QStringList({u"P2 202301"_s, u"S1 202301"_s}));
    EXPECT_EQ(starts({.product = u"P1"_s}), QStringList({u"P1 202406"_s}));
    const QStringList fields = Mtp2::Load(u"K1"_s, u"PRO"_s, u"en"_s, {}).value(0).split(u'\t');
    ASSERT_EQ(fields.size(), 16);
    EXPECT_EQ(QStringList({fields[1], fields[2], fields[4], fields[8], fields[15]}),
              QStringList({u"One"_s, u"0"_s, u"20"_s, u"2"_s, u"1"_s}));
}

// An answer holds from the moment asked for until the next standard begins, and "" is not "0".
TEST_F(StandardsTest, KeepsTheProductsOfAMachine) {
    database().run(u"INSERT INTO z9mtp1 (Id) VALUES ('K1-PRO'),('K1-SET'),('K1-IDL'),('K10-PRO')"_s);
    for (const char *id : {"K1-PRO-P1-20240101000000", "K1-PRO-P1-20240201000000", "K1-PRO-P2-20240601000000",
                           "K1-SET-S1-20240101000000", "K1-SET-P2-20240701000000", "K1-IDL-R1-20240101000000",
                           "K1-0-R1-20240101000000"})
        addStandard(QString::fromLatin1(id));
    // Gives the products and the end of the answer in one text: S1 P1<202406 means both products
    // until June 2024, and nothing after the sign means no end.
    const auto ask = [](const char *date, const QString &timeUsage = {}, bool refresh = false,
                        int type = 255) {
        MachineProducts found;
        Mtp2::LFP(u"K1"_s, timeUsage, {}, QString::fromLatin1(date), type, u"en"_s, refresh, found);
        QStringList ids;
        for (const MachineProduct &product : found.products)
            ids << product.Id;
        return ids.join(u' ') + u'<' + found.until.left(6);
    };
    program().link.connected = true;
    // S1 comes before P1 because SET has a lower Order than PRO. The answer ends in June, when P2
    // begins under PRO. R1 does not appear, as it has standards only under IDL and 0.
    EXPECT_EQ(ask("20240315120000"), u"S1 P1<202406"_s);
    EXPECT_EQ(ask("20240315120000", u"0"_s), u"R1<"_s);
    EXPECT_EQ(ask("20240315120000", {}, false, 1), u"S1<"_s);
    // Time usage and product type belong to the key of the cache, so the three questions make
    // three entries.
    EXPECT_EQ(modGUI_Uti::MachineProductsCacheCount(), 3);

    // The row goes without the program being told, so from here on S1 in an answer shows that it
    // came from the cache.
    database().changeUnheard(u"DELETE FROM z9mtp2 WHERE Id LIKE 'K1-SET-S1%'"_s);
    // The last second before June is still covered by the answer that was given for March.
    EXPECT_EQ(ask("20240531235959"), u"S1 P1<202406"_s);
    // The answer ends in February although the products stay the same: a new version of P1 begins
    // then, perhaps with another rate.
    EXPECT_EQ(ask("20240101000000"), u"P1<202402"_s); // earlier than the answer that is kept
    // June itself is no longer covered, so the database is asked again; the next change is P2
    // under SET in July.
    EXPECT_EQ(ask("20240601000000"), u"P1 P2<202407"_s);
    EXPECT_EQ(modGUI_Uti::MachineProductsCacheCount(), 5);
    // The refresh reads the database although a valid answer is kept. It replaces that entry, so
    // the next question sees the new answer and the count stays at 5.
    EXPECT_EQ(ask("20240315120000", {}, true), u"P1<202406"_s);
    EXPECT_EQ(ask("20240315120000"), u"P1<202406"_s);
    EXPECT_EQ(modGUI_Uti::MachineProductsCacheCount(), 5);
    // P1 now has standards under both PRO and SET.
    addStandard(u"K1-SET-P1-20240101000000"_s);
    QStringList choices;
    for (const MachineProduct &one :
         Mtp2::ProductsToChoose(u"K1"_s, {}, u"20240315120000"_s, 255, u"en"_s, true))
        choices << one.Id;
    EXPECT_EQ(choices.join(u' '), u"P1 R1"_s) << "each is offered once";
    // K2 has no row in z9mtp1 at all, in contrast to K1.
    addStandard(u"K2-PRO-P1-20240101000000"_s);
    EXPECT_EQ(Mtp2::ProductsToChoose(u"K2"_s, {}, u"20240315120000"_s, 255, u"en"_s).size(), 1)
        << "nobody has chosen the states of a new machine yet";

    QString description;
    // Start values that no product has, so that a value which was not written would be noticed.
    quint8 type = 9;
    quint8 inPct = 9;
    EXPECT_TRUE(Mtp2::UserCanSee(u"P1"_s, u"PRO"_s, 255, description, type, inPct));
    EXPECT_EQ(description, u"One"_s);
    EXPECT_EQ(inPct, 1);
    // P1 has type 0 and is not seen when only type 1 is asked for. Below, person Q has no entry
    // for K1 in z9pema and sees nothing.
    EXPECT_FALSE(Mtp2::UserCanSee(u"P1"_s, u"PRO"_s, 1, description, type, inPct));
    program().person.Id = u"Q"_s;
    EXPECT_FALSE(Mtp2::UserCanSee(u"P1"_s, u"PRO"_s, 255, description, type, inPct));
}

TEST_F(StandardsTest, PropagatesWithItsFields) {
    addStandard(u"K1-PRO-P1-20240101000000"_s);
    addStandard(u"K1-PRO-S1-20240101000000"_s, 1, 1);
    // All three products are tied to P1, but S1 has a standard under PRO already. The field temp
    // belongs to the standard of P1 that is copied.
    database().run(
        u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2) VALUES ('S1',1,'P1'),('S2',1,'P1'),('R1',1,'P1');"
        "INSERT INTO z9prof (Id,Id2,Var,`Desc`) VALUES ('F1','K1-PRO-P1-20240101000000','temp','T')"_s);
    Mtp2 standard;
    // A time usage cannot pass its standard on to itself, nor, in the next line, to IDL, which is
    // not of production type.
    EXPECT_FALSE(standard.PropagateMTP2(u"K1"_s, u"PRO"_s, u"PRO"_s, u"P1"_s));
    EXPECT_FALSE(standard.PropagateMTP2(u"K1"_s, u"PRO"_s, u"IDL"_s, u"P1"_s));
    EXPECT_TRUE(standard.PropagateMTP2(u"K1"_s, u"PRO"_s, u"SET"_s, u"P1"_s));
    // After the copy the object holds the new standard: its key names SET, start and cycle values
    // are those of the source.
    EXPECT_EQ(standard.Id, u"K1-SET-P1-20240101000000"_s);
    EXPECT_EQ(standard.CycleQ, 10);

    EXPECT_TRUE(standard.IsThereScrapOrReworkToPropagate(u"K1"_s, u"PRO"_s, u"P1"_s));
    EXPECT_FALSE(standard.IsThereScrapOrReworkToPropagate(u"K1"_s, u"PRO"_s, u"S1"_s));
    QStringList rows;
    EXPECT_TRUE(standard.PropagateToScrapRework(u"K1"_s, u"PRO"_s, u"P1"_s, u"en"_s, rows));
    // S1 has its own already.
    ASSERT_EQ(rows.size(), 2);
    EXPECT_EQ(rows[0].split(u'\t').size(), 15);
    EXPECT_TRUE(rows[0].startsWith(u"S2\tMore scrap\t"));
    EXPECT_TRUE(rows[1].startsWith(u"R1\t"));
    // The field has been copied with each new standard, so it has four owners: the original, the
    // one under SET, and those of S2 and R1. S1 was skipped and has none.
    EXPECT_EQ(database().run(u"SELECT Id2 FROM z9prof WHERE Var='temp' ORDER BY Id2"_s).trimmed(),
              u"K1-PRO-P1-20240101000000\nK1-PRO-R1-20240101000000\nK1-PRO-S2-20240101000000\n"
              "K1-SET-P1-20240101000000"_s);
}

// A production record's values follow when the machine passes to another time usage.
TEST_F(StandardsTest, MovesFieldValuesOfRecords) {
    addStandard(u"K1-PRO-P1-20240101000000"_s);
    // Both values hang on the field of the standard under PRO. The machine has since passed to
    // IDL, so the standard that the values come from is that of the period before.
    database().run(
        u"INSERT INTO z9prof (Id,Id2,Var) VALUES ('F1','K1-PRO-P1-20240101000000','temp');"
        "INSERT INTO z9mtp2 (Id) VALUES ('K1-SET-P1-20240101000000');" // it lacks the field
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V1','R1','F1','80'),('V2','R2','F1','90');"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) VALUES "
        "('1','K120240301060000','PRO','20240301080000'),"
        "('2','K120240301080000','IDL','20240301090000')"_s);
    Mtp2 standard;
    // Record R1 moves from P1's field under PRO to the one under SET, which has to be created
    // first. R3 has neither values nor a standard and must not make the call fail.
    EXPECT_TRUE(standard.PropagateMTP2AndFields({u"R1\tP1\tx"_s, u"R3\tP2\tx"_s}, {u"20240301090000"_s, {}},
                                                u"IDL"_s, u"SET"_s, u"K1"_s));
    // V2 still points to the old field, since its record R2 was not in the list.
    EXPECT_EQ(database()
                  .run(u"SELECT v.Id2,d.Id2 FROM z9prfi v JOIN z9prof d ON d.Id=v.Id_Field ORDER BY v.Id"_s)
                  .trimmed(),
              u"R1\tK1-SET-P1-20240101000000\nR2\tK1-PRO-P1-20240101000000"_s);

    // Makes every update of a value fail, to see that the call answers false and hands over an
    // error text.
    database().run(u"CREATE TRIGGER refuse BEFORE UPDATE ON z9prfi FOR EACH ROW SIGNAL SQLSTATE '45000'"_s);
    QString error;
    EXPECT_FALSE(standard.PropagateMTP2AndFields({u"R2\tP1\tx"_s}, {u"20240301090000"_s, {}}, u"IDL"_s,
                                                 u"SET"_s, u"K1"_s, &error));
    EXPECT_NE(error, QString());
    database().run(u"DROP TRIGGER refuse"_s);
}

TEST_F(StandardsTest, DeletesWhatBelongsTogether) {
    addStandard(u"K1-PRO-P1-20240101000000"_s);
    database().run(
        u"INSERT INTO z9mtp1 (Id,Id_TUNext,ScheTime) VALUES ('K1-PRO','FAI','0730'),('K1-SET','IDL',''),"
        "('K1-IDL','SET',''),('K10-PRO','','');"
        "INSERT INTO z9com1 (Id) VALUES ('K1-PRO-W-20240101000000'),('K1-SET-W-20240101000000'),"
        "('K10-PRO-W-20240101000000')"_s);
    // Rows follow the Order of z9tius, so SET, IDL and PRO, not the order in which they were
    // inserted.
    const QStringList rows = Mtp1::Load(u"K1"_s, Mtp1::AllTypes, u"en"_s);
    ASSERT_EQ(rows.size(), 3);
    EXPECT_EQ(rows[0].section(u'\t', 0, 3), u"SET-Set-up\t0\t0\tIDL-Generic"_s);
    EXPECT_EQ(rows[1].section(u'\t', 3, 3), u"SET-Set-up"_s);
    // The scheduled time appears twice, as 07:30 for reading and as the stored 0730.
    EXPECT_TRUE(rows[2].startsWith(u"PRO-Production\t0\t0\tFAI-Generic\t0\t0\t07:30\t00003\t0\t0730\t"));
    EXPECT_EQ(Mtp1::LoadIds(u"K1"_s, 0), QStringList({u"PRO"_s, u"SET"_s}));
    EXPECT_EQ(Mtp1::GetMachByTU(u"PRO"_s), QStringList({u"K1"_s, u"K10"_s}));

    // A time usage stays as long as it has standards. They must be deleted first, as the next two
    // lines do.
    EXPECT_EQ(Mtp1::Delete(u"K1"_s, u"PRO"_s), Mtp1::HasProducts);
    EXPECT_EQ(Mtp2::Delete(u"K1"_s, u"PRO"_s, u"P1"_s, u"20240101000000"_s), Mtp2::Deleted);
    EXPECT_EQ(Mtp1::Delete(u"K1"_s, u"PRO"_s), Mtp1::Deleted);
    // The row K1-PRO-W in z9com1 has gone together with the time usage, while those of K1-SET and
    // K10-PRO are untouched.
    EXPECT_EQ(database().run(u"SELECT Id FROM z9mtp1 UNION SELECT Id FROM z9com1 ORDER BY Id"_s).trimmed(),
              u"K1-IDL\nK1-SET\nK1-SET-W-20240101000000\nK10-PRO\nK10-PRO-W-20240101000000"_s);
}

TEST_F(StandardsTest, ProductsChangeLimitsAndWeight) {
    // K_1 and K10 resemble K1 and must not answer for it; K1-GONE belongs to no known product.
    database().run(
        u"INSERT INTO z9mapr (Id,Y0,G7,Equiv,Weight) VALUES ('K1-P2',60,80,3,0.1),('K_1-P1',1,1,1,1),"
        "('K1-GONE',1,1,1,1),('K10-P1',1,1,1,1)"_s);
    double equiv = 9;
    // The machine's own row goes first: 0.1 and 3 instead of the 0 and 1 that z9prod holds for P2.
    EXPECT_EQ(Mapr::GetWeightAndEquiv(u"K1"_s, u"P2"_s, equiv), 0.1);
    EXPECT_EQ(equiv, 3);
    // K1 has no row for P1, so weight and equivalent come from the product.
    EXPECT_EQ(Mapr::GetWeightAndEquiv(u"K1"_s, u"P1"_s, equiv), 0.5);
    EXPECT_EQ(equiv, 2);
    // An unknown product has no weight, and its equivalent is 1, which leaves a quantity as it is
    // when multiplied.
    EXPECT_EQ(Mapr::GetWeightAndEquiv(u"K1"_s, u"none"_s, equiv), 0);
    EXPECT_EQ(equiv, 1);
    Targets targets;
    EXPECT_TRUE(Mapr::GetTargets(u"K1"_s, u"P2"_s, targets));
    EXPECT_EQ(targets.Y0, 60);
    EXPECT_EQ(targets.G7, 80);
    // Targets are reset when there is no row, so the 60 of the question before does not remain.
    EXPECT_FALSE(Mapr::GetTargets(u"K1"_s, u"P1"_s, targets));
    EXPECT_EQ(targets.Y0, 0);
}

TEST_F(StandardsTest, TellsWhyATimeUsageStays) {
    ShownMessages messages;
    database().run(u"INSERT INTO z9mtp1 (Id) VALUES ('K1-PRO')"_s);
    addStandard(u"K1-PRO-P1-20240101000000"_s);
    // The refusal must be explained to the user by exactly one message; the two deletions after it
    // add none.
    EXPECT_FALSE(modGUI_Uti::DeleteProcessTimeUsage(u"K1"_s, u"PRO"_s));
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_TRUE(modGUI_Uti::DeleteProcessProduct(u"K1"_s, u"PRO"_s, u"P1"_s, u"20240101000000"_s));
    EXPECT_TRUE(modGUI_Uti::DeleteProcessTimeUsage(u"K1"_s, u"PRO"_s));
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mtp1"_s), u"0\n"_s);
    // This time no standard stands in the way and the database itself refuses, which has to be
    // reported as well: the second message.
    database().run(u"INSERT INTO z9mtp1 (Id) VALUES ('K1-PRO');"
                   "CREATE TRIGGER refuse BEFORE DELETE ON z9mtp1 FOR EACH ROW SIGNAL SQLSTATE '45000'"_s);
    EXPECT_FALSE(modGUI_Uti::DeleteProcessTimeUsage(u"K1"_s, u"PRO"_s));
    database().run(u"DROP TRIGGER refuse"_s);
    EXPECT_EQ(messages.texts.size(), 2);
}
