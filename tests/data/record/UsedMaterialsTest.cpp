// What pieces used, whoever asks and whatever was corrected before.
#include "data/record/usedMaterials.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/record/Tspr.h"
#include "data/recordChanges.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/seed.h"

#include <random>

using namespace Qt::StringLiterals;

// PEN needs 0.0004 INK and 0.0125 GLUE a piece, CAP needs 3 GLUE, and BAD and TORN are scrap made
// from a PEN or a CAP. Tests record pieces, change rows by hand as a user would, and check what
// the next record or a correction makes of it. INK alone has a lot field, and its value is
// inherited by later records.
class UsedMaterialsTest : public DatabaseTest {
protected:
    UsedMaterialsTest() {
        // The clock stands still and record() moves it on, so the order of the records doesn't
        // depend on how fast the test runs.
        clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(12, 0), Qt::UTC));
        program().device.CurrentDeviceId = u"T1"_s;
        program().person.Id = u"P"_s;
        useTexts();
        database().run(
            u"INSERT INTO z9prod (Id,ProdType) VALUES "
            u"('PEN',0),('CAP',0),('INK',0),('GLUE',0),('BAD',1),('TORN',1);"
            "INSERT INTO z9prof (Id,Id2,Var,FClass,IO,Mandat,Inherits) VALUES ('F1','INK','LOT',4,4,2,1);"
            "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES "
            "('PEN',1,'INK',0.0004),('PEN',1,'GLUE',0.0125),"
            "('CAP',1,'GLUE',3),('BAD',1,'PEN',1),('BAD',1,'CAP',1),('TORN',1,'PEN',1),('TORN',1,'CAP',1)"_s);
    }
    ~UsedMaterialsTest() override { clockwork::unfreeze(); }

    // As somebody records them on M1, one second after the other.
    Tspr record(const QString &product, double quantity, const QString &orderId = {}) {
        clockwork::step(1000);
        const Tspr made{.Id = u"R"_s + QString::number(++m_records),
                        .MachDate = u"M1"_s + VarnekUtiCommon::GetNowStamp(),
                        .PN = orderId,
                        .Id_Prod = product,
                        .Qt = quantity};
        // Asked before the record is stored, so the pieces can't serve as their own source. The
        // materials are written after it, under its id. No value means that the question failed,
        // which ends the chain.
        const auto used = modIO::MaterialsOf(
            {.machine = u"M1"_s, .product = product, .stamp = made.DateTime(), .orderId = orderId});
        EXPECT_TRUE(used && record::sendNew(made) &&
                    modIO::CreateIORecords({.owner = made.Id, .machDate = made.MachDate, .pieces = quantity},
                                           used->inputs, used->outputs));
        return made;
    }
    // Corrects the materials and the record in one transaction. The materials come first, as they
    // need both the old and the new state. Pass the result of the last correction as before, or
    // the old quantity won't fit the rows.
    static Tspr correct(const Tspr &before, const QString &product, double quantity) {
        Tspr after = before;
        after.Id_Prod = product;
        after.Qt = quantity;
        EXPECT_TRUE(runInTransaction([&] {
            return modIO::CorrectMaterials(before, after) &&
                   record::sendUpdate<Tspr>(after.Id, record::assignments(after));
        }));
        return after;
    }
    // Products and quantities, and the lots of ink.
    static QString used(const Tspr &made) {
        // Gives texts such as "GLUE 6.25,INK 0.2 L1", sorted by product and then by id. Adding 0e0
        // drops trailing zeros, and the left join keeps materials without a lot. Outputs are
        // listed too, as IO isn't asked for.
        return database()
            .run(u"SELECT GROUP_CONCAT(t.Id_Prod,' ',ROUND(t.QT,9)+0e0,IFNULL(CONCAT(' "
                 u"',NULLIF(v.Val,'')),'') "
                 "ORDER BY t.Id_Prod,t.Id) FROM z9tsio t LEFT JOIN z9prfi v ON v.Id2=t.Id WHERE t.Id2='%1'"_s
                     .arg(made.Id))
            .trimmed();
    }
    // Starts at 0 for every test, so the first record is R1.
    int m_records = 0;
};

TEST_F(UsedMaterialsTest, SmallAmountsCountInFull) {
    EXPECT_EQ(used(record(u"PEN"_s, 10'000)), u"GLUE 125,INK 4"_s);
    // One piece after 10,000 must come out at exactly a ten-thousandth of the amounts; rounding on
    // the way would lose the ink.
    EXPECT_EQ(used(record(u"PEN"_s, 1)), u"GLUE 0.0125,INK 0.0004"_s) << "after the record before it";
}

TEST_F(UsedMaterialsTest, AnErrorDoesNotGoOn) {
    Tspr first = record(u"PEN"_s, 5000);
    // The record has an empty lot field for the ink by now, and this fills it in.
    database().run(u"UPDATE z9prfi SET Val='L1'"_s);
    EXPECT_EQ(used(first), u"GLUE 62.5,INK 2 L1"_s);
    // 500 instead of 5000 takes a tenth of everything, and the lot stays. The next 1000 pieces
    // then count by the corrected rate, not by the mistaken one.
    first = correct(first, u"PEN"_s, 500);
    EXPECT_EQ(used(first), u"GLUE 6.25,INK 0.2 L1"_s);
    EXPECT_EQ(used(record(u"PEN"_s, 1000)), u"GLUE 12.5,INK 0.4 L1"_s);

    // Another product in between, one that somebody chose by mistake, and a record that somebody deletes.
    Tspr other = record(u"CAP"_s, 2);
    EXPECT_EQ(used(other), u"GLUE 6"_s);
    // CAP had no ink, so both the amounts and the lot L1 come from the earlier PEN record.
    other = correct(other, u"PEN"_s, 2000);
    EXPECT_EQ(used(other), u"GLUE 25,INK 0.8 L1"_s);
    EXPECT_TRUE(tsio::Delete(other.Id) && record::sendRemoval<Tspr>(other.Id));
    EXPECT_EQ(used(record(u"PEN"_s, 1000)), u"GLUE 12.5,INK 0.4 L1"_s);

    // What was said by hand stays, and tells nothing about the next pieces.
    const Tspr last = record(u"PEN"_s, 1000);
    database().run(u"UPDATE z9tsio SET QT=9 WHERE Id_Prod='GLUE' AND Id2='%1'"_s.arg(last.Id));
    // With 0 pieces the calculated ink falls to 0, but the 9 that somebody entered is kept. The
    // next record goes back to 12.5 and doesn't derive a rate from the 9.
    EXPECT_EQ(used(correct(last, u"PEN"_s, 0)), u"GLUE 9,INK 0 L1"_s);
    const Tspr next = record(u"PEN"_s, 1000);
    EXPECT_EQ(used(next), u"GLUE 12.5,INK 0.4 L1"_s);
    database().run(u"UPDATE z9tsio SET QT=9 WHERE Id_Prod='INK' AND Id2='%1'"_s.arg(next.Id));
    // The ink entered by hand stays with this record even as CAP, whose recipe has none. It
    // doesn't pass to the next CAP record, and it is still 9 once the record is PEN again.
    const Tspr mistaken = correct(next, u"CAP"_s, 1000);
    EXPECT_EQ(used(mistaken), u"GLUE 3000,INK 9 L1"_s);
    EXPECT_EQ(used(record(u"CAP"_s, 10)), u"GLUE 30"_s);
    EXPECT_EQ(used(correct(mistaken, u"PEN"_s, 1000)), u"GLUE 12.5,INK 9 L1"_s);

    // A machine has counted some by itself, and somebody has added what those alone needed.
    clockwork::step(1000);
    // Record C has pieces but just one added material, so it can't be the pattern for the next
    // ones. They follow the last complete record.
    database().run(
        u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('C','M1%1','PEN',5);"
        "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) VALUES ('X','M1%1','C',1,'CAP',1)"_s.arg(
            VarnekUtiCommon::GetNowStamp()));
    EXPECT_EQ(used(record(u"PEN"_s, 1000)), u"GLUE 12.5,INK 0.4 L1"_s);
}

TEST_F(UsedMaterialsTest, WhatSomebodyHasEnteredLastGoesOn) {
    // Adds a material by hand with the time of the record it belongs to. FillRecord has to run
    // first, since the lot row refers to the id of the material.
    const auto enter = [](const Tspr &made, const QString &product, double quantity, const QString &lot) {
        tsio material{.MachDate = made.MachDate, .Id2 = made.Id, .IO = 1, .Id_Prod = product, .Qt = quantity};
        material.FillRecord();
        EXPECT_TRUE(record::sendNew(material));
        database().run(
            u"INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('%1','%1','F1','%2')"_s.arg(material.Id, lot));
    };
    Tspr made = record(u"PEN"_s, 1000);
    database().run(u"UPDATE z9tsio SET QT=0.3 WHERE Id_Prod='INK'"_s);
    enter(made, u"INK"_s, 0.1, u"L2"_s); // that lot was empty
    made = correct(made, u"BAD"_s, 1000);
    EXPECT_EQ(used(made), u"PEN 1000"_s);
    // Both ink rows return with their own amounts and without being merged.
    made = correct(made, u"PEN"_s, 1000); // they are good after all
    EXPECT_EQ(used(made), u"GLUE 12.5,INK 0.3,INK 0.1 L2"_s);
    // Two rows of ink become one: the need of 0.4 in full, with the lot that was entered last.
    EXPECT_EQ(used(record(u"PEN"_s, 1000)), u"GLUE 12.5,INK 0.4 L2"_s);
    // 2000 pieces need 0.8 ink. The first lot was empty at 0.3, so the whole increase goes to L2,
    // which gets 0.5.
    made = correct(made, u"PEN"_s, 2000);
    EXPECT_EQ(used(made), u"GLUE 25,INK 0.3,INK 0.5 L2"_s);
    // Going down, the last lot gives back first: from 0.8 to 0.2 L2 loses its 0.5, and the
    // remaining 0.1 comes off the first row.
    EXPECT_EQ(used(correct(made, u"PEN"_s, 500)), u"GLUE 6.25,INK 0.2,INK 0 L2"_s);

    made = record(u"PEN"_s, 1000);
    database().run(u"DELETE FROM z9tsio WHERE Id_Prod='INK' AND Id2='%1'"_s.arg(made.Id));
    // The lot L3 goes on but the amount doesn't: 100 pieces take 0.04, the usual rate, and not a
    // tenth of 0.5.
    enter(made, u"INK"_s, 0.5, u"L3"_s);
    enter(made, u"CAP"_s, 7, u"L3"_s); // for these alone
    EXPECT_EQ(used(record(u"PEN"_s, 100)), u"GLUE 1.25,INK 0.04 L3"_s);

    // A machine has counted some by itself: it doesn't tell what these needed, too.
    made = record(u"PEN"_s, 5);
    database().run(u"DELETE FROM z9tsio WHERE Id2='%1'"_s.arg(made.Id));
    // With ink alone and no glue the record looks like one of those, so L4 is passed over and L3
    // goes on.
    enter(made, u"INK"_s, 1, u"L4"_s);
    EXPECT_EQ(used(record(u"PEN"_s, 100)), u"GLUE 1.25,INK 0.04 L3"_s);

    // Another material has taken its place, and they have used a rest of it as well.
    const auto replaceInk = [&] {
        made = record(u"PEN"_s, 1000);
        database().run(
            u"UPDATE z9tsio SET Id_Prod='CAP',QT=0.3 WHERE Id_Prod='INK' AND Id2='%1'"_s.arg(made.Id));
        enter(made, u"INK"_s, 0.1, u"L5"_s);
        return used(record(u"PEN"_s, 1000));
    };
    EXPECT_EQ(replaceInk(), u"CAP 0.4,GLUE 12.5"_s);
    // What is entered anew beside it is no such rest.
    made = record(u"PEN"_s, 1000);
    database().run(u"DELETE FROM z9tsio WHERE Id_Prod='GLUE' AND Id2='%1'"_s.arg(made.Id));
    enter(made, u"GLUE"_s, 12.5, u"L6"_s);
    EXPECT_EQ(used(record(u"PEN"_s, 1000)), u"CAP 0.4,GLUE 12.5"_s);
    // It is back, and they have used a rest of the other one.
    made = record(u"PEN"_s, 1000);
    database().run(u"UPDATE z9tsio SET QT=0.1 WHERE Id_Prod='CAP' AND Id2='%1'"_s.arg(made.Id));
    enter(made, u"INK"_s, 0.3, u"L7"_s);
    EXPECT_EQ(used(record(u"PEN"_s, 1000)), u"GLUE 12.5,INK 0.4 L7"_s);
    database().run(
        u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('PEN',1,'BOX',1),('PEN',1,'BAG',1)"_s);
    // BOX and BAG stay out, because the record before is the pattern and not the recipe.
    EXPECT_EQ(replaceInk(), u"CAP 0.4,GLUE 12.5"_s) << "the recipe has grown since";
}

// What corrected pieces no longer need, and what they no longer make, counts for nobody until it is back.
TEST_F(UsedMaterialsTest, ACorrectionThatIsTakenBackLosesNothing) {
    database().run(
        u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('PEN',2,'PEN',1),('PEN',2,'CHIPS',0.01)"_s);
    Tspr made = record(u"PEN"_s, 1000);
    database().run(
        u"INSERT INTO z9prfi (Id,Id2,Id_Field,Val) SELECT Id,Id,'F1','C-7' FROM z9tsio WHERE Id_Prod='CHIPS'"_s);
    // Both ways of losing the materials: as scrap, which takes finished pens, and as another
    // product with its own recipe.
    for (const QString &other : {u"BAD"_s, u"CAP"_s}) {
        made = correct(made, other, 1000);
        EXPECT_EQ(used(made), other == u"BAD" ? u"PEN 1000"_s : u"GLUE 3000"_s);
        // Somebody who was cut off has changed it meanwhile.
        database().run(u"UPDATE z9tsio SET QT=5 WHERE Id_Prod='CHIPS'"_s);
        // While the pieces are something else, their chips are no longer in stock, though the row
        // is kept with its lot C-7 for the way back.
        EXPECT_TRUE(tsio::LoadStockByProd(u"CHIPS"_s, {}).isEmpty());
        // The 5 written meanwhile doesn't count: 2000 pieces give 20 CHIPS at 0.01 each.
        made = correct(made, u"PEN"_s, 2000);
        EXPECT_EQ(used(made), u"CHIPS 20 C-7,GLUE 25,INK 0.8,PEN 2000"_s) << other.toStdString();
        // Back to 1000 so that the second round starts like the first.
        made = correct(made, u"PEN"_s, 1000);
    }
}

TEST_F(UsedMaterialsTest, SeveralSubstitutesGoOnWithTheirOwnAmounts) {
    Tspr made = record(u"PEN"_s, 1000);
    const auto enter = [&](const QString &id, const QString &product, double quantity) {
        database().run(
            u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) VALUES ('%1','%2','%3',1,'%4',%5)"_s.arg(
                u"Z"_s + id, made.MachDate, made.Id, product, QString::number(quantity)));
    };
    // Halves both rows and swaps both materials at once: INK becomes CAP with 0.2 and GLUE becomes
    // BAG with 6.25. The usual ones are then entered as rests beside them.
    database().run(u"UPDATE z9tsio SET QT=QT/2,Id_Prod=IF(Id_Prod='INK','CAP','BAG')"_s);
    enter(u"1"_s, u"GLUE"_s, 6);
    enter(u"2"_s, u"INK"_s, 0.2);
    made = record(u"PEN"_s, 1000);
    // Each substitute has to take over the need of the material it replaced: BAG the 12.5 of the
    // glue and CAP the 0.4 of the ink. Mixed up, the amounts would be far off.
    EXPECT_EQ(used(made), u"BAG 12.5,CAP 0.4"_s);
    database().run(u"UPDATE z9tsio SET QT=QT/2 WHERE Id2='%1'"_s.arg(made.Id));
    enter(u"3"_s, u"GLUE"_s, 6);
    enter(u"4"_s, u"INK"_s, 0.2);
    // The same rows the other way round: BAG and CAP are now the rests, and the usual materials
    // return with their own amounts.
    EXPECT_EQ(used(record(u"PEN"_s, 1000)), u"GLUE 12.5,INK 0.4"_s);
}

// Each piece takes one material of each hopper. After some pieces somebody says what has changed meanwhile.
TEST_F(UsedMaterialsTest, TheNextPiecesTakeWhatIsInTheHoppers) {
    // The model that the program is checked against: what lies in the hopper now and with which
    // lot. The need belongs to the hopper, so a substitute takes as much as the usual material.
    struct Hopper {
        QString usual;
        double needed; // by one piece
        QString material = usual;
        QString lot = {};
    };
    QList<Hopper> hoppers{{u"GLUE"_s, 0.0125}, {u"INK"_s, 0.0004}};
    // Materials that are in no hopper. Four are just enough: two may be in use, and both hoppers
    // may change to another one in the same round.
    QStringList others{u"BAG"_s, u"BOX"_s, u"CAP"_s, u"TAG"_s};
    // Every material gets a lot field of its own, named like the product, so lots can be followed
    // through substitutes as well.
    database().run(u"DELETE FROM z9prof"_s);
    for (const QString &product : others + QStringList{u"GLUE"_s, u"INK"_s})
        database().run(
            u"INSERT INTO z9prof (Id,Id2,Var,FClass,IO,Mandat) VALUES ('%1','%1','LOT',4,4,2)"_s.arg(
                product));
    // The seed is fixed unless another is given, so a failing sequence can be repeated. The
    // message of the check below lists the steps that led there.
    std::mt19937 random{seedOr(1)};
    const auto oneOf = [&](const QStringList &texts) {
        return texts[qsizetype(random() % unsigned(texts.size()))];
    };
    QStringList done;
    for (int i = 0; i < 60 && !HasFailure(); ++i) {
        const int count = 1 + int(random() % 1000);
        const Tspr made = record(u"PEN"_s, count);
        QStringList expected;
        for (const Hopper &hopper : std::as_const(hoppers))
            expected << u"%1 %2 %3"_s.arg(hopper.material, QString::number(hopper.needed * count), hopper.lot)
                            .trimmed();
        // Sorted by product, as used() lists them.
        expected.sort();
        EXPECT_EQ(used(made), expected.join(u',')) << done.join(u", "_s).toStdString();

        // Given back after both hoppers are done. If the second one could take at once what the
        // first has just let go, the record would hold two rows of that product, and the row
        // condition would fit both.
        QStringList free; // from the next pieces on
        for (Hopper &hopper : hoppers) {
            const QString former = hopper.material;
            // Finds the row of this hopper by its former material. It no longer fits once that row
            // has been renamed.
            const QString row = u" WHERE Id2='%1' AND Id_Prod='%2'"_s.arg(made.Id, former);
            const double all = hopper.needed * count;
            const auto enter = [&](const QString &product, double quantity, const QString &lot) {
                tsio material{
                    .MachDate = made.MachDate, .Id2 = made.Id, .IO = 1, .Id_Prod = product, .Qt = quantity};
                material.FillRecord();
                EXPECT_TRUE(record::sendNew(material));
                database().run(u"INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('%1','%1','%2','%3')"_s.arg(
                    material.Id, product, lot));
            };
            const auto takeOther = [&] {
                hopper.material = oneOf(others);
                others.removeOne(hopper.material);
                // The usual material is never given away: it stays reserved for its own hopper.
                if (former != hopper.usual)
                    free << former;
            };
            const QString lot = u"L%1"_s.arg(i);
            const QString step = oneOf({u"goes on"_s, u"next lot"_s, u"entered again"_s, u"other"_s,
                                        u"other beside the rest"_s, u"usual again"_s, u"more"_s});
            done << u"%1: %2"_s.arg(former, step);
            // A quarter is from the old lot and the rest from the new one, so the new lot goes on.
            // Assigning within the call updates the model together with the database.
            if (step == u"next lot") {
                database().run(u"UPDATE z9tsio SET QT=QT/4"_s + row);
                enter(former, all * 3 / 4, hopper.lot = lot);
            } else if (step == u"entered again") {
                database().run(u"DELETE FROM z9tsio"_s + row);
                enter(former, all, hopper.lot = lot);
            } else if (step.startsWith(u"other")) {
                takeOther();
                hopper.lot = lot;
                // Lot first, then material, because the subquery looks for the row under its
                // former name.
                database().run(
                    u"UPDATE z9prfi SET Id_Field='%1',Val='%2' WHERE Id2=(SELECT Id FROM z9tsio%3)"_s.arg(
                        hopper.material, lot, row));
                database().run(u"UPDATE z9tsio SET Id_Prod='%1'%2"_s.arg(hopper.material, row));
                if (step != u"other") {
                    // The former material is entered last and with the larger share, and yet the
                    // other one has to go on: neither order nor amount decides that.
                    database().run(u"UPDATE z9tsio SET QT=QT/4 WHERE Id2='%1' AND Id_Prod='%2'"_s.arg(
                        made.Id, hopper.material));
                    enter(former, all * 3 / 4, u"L"_s);
                }
            } else if (step == u"usual again" && former != hopper.usual) {
                database().run(u"UPDATE z9tsio SET QT=QT/4"_s + row);
                free << former;
                enter(hopper.material = hopper.usual, all * 3 / 4, hopper.lot = lot);
            } else if (step == u"more") {
                // An extra for these pieces alone. The model isn't changed, so it must not turn up
                // in the next record.
                enter(oneOf(others), 7, lot);
            }
        }
        others += free;
    }
}

TEST_F(UsedMaterialsTest, ASourceWithoutMaterialsLeadsToTheNext) {
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target) VALUES "
                   "('O1','M120240105080000','A-10','PEN',100),('O2','M120240105080000','B-10','PEN',100);"
                   "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) VALUES "
                   "('I1','M120240105080000','O1',1,'INK',200)"_s);
    // The order B-10 has no materials of its own, so the recipe steps in.
    EXPECT_EQ(used(record(u"PEN"_s, 1000, u"B-10"_s)), u"GLUE 12.5,INK 0.4"_s) << "an imported order";
    database().run(u"DELETE FROM z9tsio WHERE Id2='R1'"_s);
    // The list of A-10 plans 200 INK for 100 pieces, 2 for each, hence 20 for 10. It has no glue,
    // and none is added from the recipe.
    EXPECT_EQ(used(record(u"PEN"_s, 10, u"A-10"_s)), u"INK 20"_s);
    const modIO::Pieces pieces{.machine = u"M1"_s, .product = u"PEN"_s, .stamp = u"20240105130000"_s};
    // Without an order the last record is the pattern, with its single material; the recipe would
    // give two.
    EXPECT_EQ(modIO::MaterialsOf(pieces)->inputs.size(), 1);
    database().run(u"RENAME TABLE z9tsio TO away"_s);
    // A question that can't be answered must give no value. An empty list would read as pieces
    // that needed nothing. The table gets its name back before the check.
    const auto unanswered = modIO::MaterialsOf(pieces);
    database().run(u"RENAME TABLE away TO z9tsio"_s);
    EXPECT_FALSE(unanswered);
}

TEST_F(UsedMaterialsTest, AnOrderTakesAsMuchOnEachMachine) {
    // The factors of INK differ between the machines, but the order plans 0.04 for 100 pieces. On
    // M1, 1000 pieces therefore take 0.4 as they would on M2, and the factors 4 and 0.5 play no
    // part.
    database().run(u"INSERT INTO z9mapr (Id,Equiv) VALUES ('M1-INK',4),('M2-INK',0.5);"
                   "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target) VALUES "
                   "('O1','M220240105080000','A-10','PEN',100);" // it was moved there
                   "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) VALUES "
                   "('I1','M220240105080000','O1',1,'INK',0.04)"_s);
    Tspr made = record(u"PEN"_s, 1000, u"A-10"_s);
    EXPECT_EQ(used(made), u"INK 0.4"_s);
    made = correct(made, u"CAP"_s, 1000);
    // The order is still the source after the detour over CAP: twice the pieces take 0.8, and no
    // glue is added.
    EXPECT_EQ(used(correct(made, u"PEN"_s, 2000)), u"INK 0.8"_s);
}

// Scrap was counted as good before, and several products have the same.
TEST_F(UsedMaterialsTest, ScrapTakesGoodPieces) {
    record(u"CAP"_s, 10);
    // BAD could be made from a PEN or a CAP. The good pieces recorded last decide, and their
    // number is that of the scrap.
    EXPECT_EQ(used(record(u"BAD"_s, 2)), u"CAP 2"_s);
    record(u"PEN"_s, 10);
    EXPECT_EQ(used(record(u"BAD"_s, 3)), u"PEN 3"_s);
    // The scrap in between is skipped as a pattern: pens take glue and ink again.
    EXPECT_EQ(used(record(u"PEN"_s, 1000)), u"GLUE 12.5,INK 0.4"_s);
    record(u"CAP"_s, 10, u"C-10"_s);
    record(u"PEN"_s, 10, u"P-10"_s);
    // CAP and PEN were both recorded shortly before, so here the order picks the pieces. Once it
    // is corrected to C-10, they are caps.
    const Tspr before = record(u"BAD"_s, 4, u"P-10"_s);
    EXPECT_EQ(used(before), u"PEN 4"_s);
    Tspr after = before;
    after.PN = u"C-10"_s; // it was found an hour later
    EXPECT_TRUE(runInTransaction([&] { return modIO::CorrectMaterials(before, after); }));
    EXPECT_EQ(used(after), u"CAP 4"_s);
    record(u"CAP"_s, 10, u"C-20"_s);
    const auto pieces = [&] {
        return database().run(u"SELECT Id FROM z9tsio WHERE Id2='%1'"_s.arg(after.Id)).trimmed();
    };
    // The row ids show whether the rows were kept or written anew. A new row with the same text
    // would pass the check of used() but lose what hangs on the old one.
    const QString former = pieces();
    const Tspr ofCaps = after;
    after.PN = u"C-20"_s;
    EXPECT_TRUE(runInTransaction([&] { return modIO::CorrectMaterials(ofCaps, after); }));
    EXPECT_EQ(pieces(), former) << "the same caps, with their lot";
    const Tspr another = after;
    after.PN = u"P-10"_s;
    after.Id_Prod = u"TORN"_s; // and it is another kind
    EXPECT_TRUE(runInTransaction([&] { return modIO::CorrectMaterials(another, after); }));
    EXPECT_EQ(used(after), u"PEN 4"_s);
    database().run( // orders that were started together
        u"INSERT INTO z9prod (Id,ProdType,`Group`) VALUES ('SET',0,1);"
        "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('SET',2,'CAP',1),('SET',2,'PEN',1);"
        "INSERT INTO z9sche (Id,OrderId,Id_Prod) VALUES ('C','C-30','CAP'),('P','P-30','PEN')"_s);
    // One record makes caps and pens together, so the last product no longer tells which of them
    // became scrap. The product of the order does.
    record(u"SET"_s, 10);
    EXPECT_EQ(used(record(u"BAD"_s, 2, u"C-30"_s)), u"CAP 2"_s);
    EXPECT_EQ(used(record(u"BAD"_s, 3, u"P-30"_s)), u"PEN 3"_s);
    record(u"INK"_s, 10); // has no scrap of its own
    // The recipe of BAD names just PEN and CAP, but the ink was recorded last, and so it is what
    // went to waste.
    EXPECT_EQ(used(record(u"BAD"_s, 0.0004)), u"INK 0.0004"_s);
}

// Whoever corrects a record, also without a right to see consumption.
TEST_F(UsedMaterialsTest, WhatIsBookedFollowsItsCause) {
    // Books twice the amount of glue: 100 pens take 1.25 and 2.5 is booked, 10 pens take 0.125 and
    // 0.25 is booked.
    database().run(u"INSERT INTO z9comd (Id,ConsMin,IO) VALUES ('GLUE-E-20230101000000',2,255)"_s);
    const auto booked = [] {
        return database().run(u"SELECT GROUP_CONCAT(ROUND(Cons,3)+0e0) FROM z9tsco"_s).trimmed();
    };
    Tspr made = record(u"PEN"_s, 100);
    EXPECT_EQ(booked(), u"2.5"_s);
    made = correct(made, u"PEN"_s, 10);
    EXPECT_EQ(booked(), u"0.25"_s);
    // Ink has no materials, so the booking has to go with the glue. GROUP_CONCAT over no rows
    // gives NULL; a booking left at 0 would show as 0.
    correct(made, u"INK"_s, 10);
    EXPECT_EQ(booked(), u"NULL"_s);
}
