// Materials that go in and products that come out, and the stock.
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldChoices.h"
#include "data/record/Tsst.h"
#include "data/record/stockFields.h"
#include "data/record/tssv.h"
#include "data/record/usedMaterials.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

// Holds the clock at noon on 5 January 2024, four hours after the movements that addMovement()
// writes. Both tables of stock and movements keep quantities in the unit of the product; an
// equivalence turns them into what the machine counts, by division.
class MaterialsTest : public DatabaseTest {
protected:
    MaterialsTest() {
        clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(12, 0), Qt::UTC));
        localform::setDecimalSymbol(u"."_s);
        program().device.CurrentDeviceId = u"T1"_s;
        program().person.Id = u"P"_s;
        useTexts();
        // W counts 2 to the unit, but 4 on M2, where the machine has its own entry. K is shown in
        // per cent, and OUT has no equivalence. A new LOT starts with none.
        database().run(u"INSERT INTO z9prod (Id,Desc_en,Equiv,Weight,InPct) VALUES "
                       u"('W','Wire',2,0.5,0),('K','Core',1,1,1),"
                       "('OUT','Motor',0,3,0);"
                       "INSERT INTO z9mapr (Id,Equiv) VALUES ('M2-W',4);"
                       "INSERT INTO z9prof (Id,Id2,`Order`,Var,FClass,IO,Stock,`Values`) VALUES "
                       "('F1','W',1,'LOT',4,3,1,'none'),"
                       "('F2','W',2,'ZONE',13,3,1,'')"_s);
    }
    // Clock and decimal symbol are shared by the whole process and would otherwise stay changed
    // for later tests.
    ~MaterialsTest() override {
        clockwork::unfreeze();
        localform::setDecimalSymbol({});
    }
    // The side is 1 for an input and 2 for an output. The time is fixed, and the machine in front
    // of it decides which equivalence applies.
    static void addMovement(const QString &id, const QString &machine, int side, const QString &product,
                            double quantity, double target, const QString &owner = u"A"_s) {
        database().run(u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT,Target,Ref) VALUES "
                       "('%1','%2','%3',%4,'%5',%6,%7,'r')"_s.arg(
                           id, machine + u"20240105080000"_s, owner, QString::number(side), product,
                           QString::number(quantity), QString::number(target)));
    }
    // Gives a record its two field values, F1 for the lot and F2 for the zone.
    static void addValues(const QString &record, const QString &lot, const QString &zone) {
        database().run(
            u"INSERT INTO z9prfi (Id,MachDate,Id2,Id_Field,Val) VALUES ('1%1','M120240105080000','%1','F1',"
            "'%2'),('2%1','M120240105080000','%1','F2','%3')"_s.arg(record, lot, zone));
    }
    // Of the only movement of an owner.
    static tsio onlyMovement(const QString &owner) {
        const QList<tsio> found =
            record::load<tsio>({.table = u"TSIO"_s, .where = u"Id2="_s + sqlText(owner)});
        // The check does not end the test; if nothing was found, value(0) returns an empty
        // movement.
        EXPECT_EQ(found.size(), 1);
        return found.value(0);
    }
};

TEST_F(MaterialsTest, ShowsQuantitiesAsTheMachineCounts) {
    addMovement(u"1"_s, u"M1"_s, 1, u"W"_s, 5, 20);
    addMovement(u"2"_s, u"M2"_s, 1, u"W"_s, 5, 20);
    addMovement(u"3"_s, u"M1"_s, 1, u"K"_s, 0.125, 1);
    addMovement(u"4"_s, u"M1"_s, 3, u"OUT"_s, 7, 8); // whatever is no input is an output
    addMovement(u"5"_s, u"M1"_s, 1, {}, 1, 1);
    // The owner a differs from A in nothing but its case and must not be loaded with it.
    addMovement(u"6"_s, u"M1"_s, 1, u"W"_s, 1, 1, u"a"_s);
    // Begins with a leftover entry that Load() has to remove, as it was not told to append.
    QList<modIO::Material> inputs(1);
    QList<modIO::Material> outputs;
    EXPECT_TRUE(tsio::Load(u"A"_s, inputs, outputs, {}));
    QStringList seen;
    for (modIO::Material material : inputs) {
        // Passes on the equivalence that was loaded, so that the row from M2 keeps its 4.
        material.unit = modIO::unitOf(material.Id_Prod, u"en"_s, material.unit.equivalence);
        seen << modIO::BuildIORow(material).section(u'\t', 1, 7);
    }
    // Quantity and weight, then the same for the target. On M1, 5 of W are 5 / 2 = 2.5 and weigh 5
    // * 0.5 = 2.5; on M2 they are 5 / 4 = 1.25 with the same weight. The movement without a
    // product is not listed.
    EXPECT_EQ(seen, QStringList({u"2.5\t2.5\t10\t10\tW\tWire\t1"_s, u"12.5%\t0.125\t100%\t1\tK\tCore\t3"_s,
                                 u"1.25\t2.5\t5\t10\tW\tWire\t2"_s}));
    ASSERT_EQ(outputs.size(), 1);
    EXPECT_EQ(outputs[0].counted(outputs[0].Qt), 7); // no equivalence: as it is
    EXPECT_EQ(modIO::BuildIORow(outputs[0]).section(u'\t', 0, 0), u"05/01/2024 08:00:00"_s);
    outputs[0].Qt = 0.0004;
    EXPECT_EQ(modIO::BuildIORow(outputs[0]).section(u'\t', 1, 1), u"0.0004"_s) << "a little is not nothing";
    outputs[0].unit.equivalence = 0.0004; // a piece of 400 g, in tonnes
    EXPECT_EQ(modIO::BuildIORow(outputs[0]).section(u'\t', 1, 1), u"1"_s);

    // Appends the one movement of a to the three that are there. Its target of 1 is dropped and
    // its reference r replaced.
    tsio::Load(u"a"_s, inputs, outputs, {.append = true, .withoutTargets = true, .reference = u"set"_s});
    ASSERT_EQ(inputs.size(), 4);
    EXPECT_EQ(inputs.last().Target, 0);
    EXPECT_EQ(inputs.last().Ref, u"set"_s);
}

TEST_F(MaterialsTest, FindsMovementsWithoutQuantity) {
    bool none = true;
    // An owner without movements passes the check; the second argument tells this case from one
    // where all quantities are there.
    EXPECT_TRUE(tsio::CheckQT_IO(u"A"_s, none));
    EXPECT_TRUE(none);
    addMovement(u"1"_s, u"M1"_s, 1, u"W"_s, 5, 20);
    EXPECT_TRUE(tsio::CheckQT_IO(u"A"_s, none));
    EXPECT_FALSE(none);
    addMovement(u"2"_s, u"M1"_s, 2, u"W"_s, 0, 20);
    // One movement without a quantity is enough to fail, although the other has 5.
    EXPECT_FALSE(tsio::CheckQT_IO(u"A"_s, none));
    // W is both input 1 and output 2 here, and the output is the one to be found.
    EXPECT_EQ(tsio::GetOutputID(u"A"_s, u"W"_s), u"2"_s);
    addValues(u"2"_s, u"L1"_s, u"Z"_s);
    // The field values have to go with their movement, or they would remain without an owner.
    EXPECT_TRUE(tsio::Delete(u"A"_s));
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9prfi"_s), u"0\n"_s);
    EXPECT_EQ(tsio::GetOutputID(u"A"_s, u"W"_s), QString());
}

TEST_F(MaterialsTest, MovesWithItsOrder) {
    addMovement(u"1"_s, u"M1"_s, 1, u"W"_s, 5, 30);
    addValues(u"1"_s, u"L1"_s, u"Z"_s);
    // The list of fields is shared by the program. Moving an order must leave it as it is, which
    // is checked by its size below.
    modFields::fields() = {Field()};
    // The target follows the pieces: 30 * 50 / 100 = 15. Only the machine in MachDate changes, the
    // time stays, and the field values get the same MachDate.
    EXPECT_TRUE(tsio::RSchedule(u"A"_s, 100, u"M2"_s, 50));
    const tsio moved = onlyMovement(u"A"_s);
    EXPECT_EQ(moved.MachDate, u"M220240105080000"_s);
    EXPECT_EQ(moved.Target, 15);
    EXPECT_EQ(columnTexts({.table = u"PrFi"_s, .where = u"Id2='1'"_s}, "MachDate"),
              QStringList({u"M220240105080000"_s, u"M220240105080000"_s}));
    EXPECT_EQ(modFields::fields().size(), 1);
    // With 0 pieces before there is no ratio to scale by, so the target remains 15.
    EXPECT_TRUE(tsio::RSchedule(u"A"_s, 0, u"M1"_s, 50));
    EXPECT_EQ(onlyMovement(u"A"_s).Target, 15);
}

// What is planned for 20 pieces, and what belongs to each piece, for a new order and for made quantities.
TEST_F(MaterialsTest, ScalesNewMovements) {
    addMovement(u"1"_s, u"M1"_s, 1, u"W"_s, 0, 20); // 10 as the machine counts
    addValues(u"1"_s, u"L1"_s, {});
    database().run(u"INSERT INTO z9sche (Id,Target) VALUES ('A',20);"
                   "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('OUT',1,'W',10)"_s);
    const auto planned = modIO::MaterialsOfRecord(u"A"_s);
    const auto relations = modIO::MaterialsOfProduct(u"OUT"_s);
    ASSERT_TRUE(planned && relations);

    // Planned pieces set a target and no quantity. Made pieces set both, unless SetQtToZero leaves
    // the quantity to be entered. With 0 pieces the target is that of a single one.
    const struct {
        double pieces;
        bool arePlanned, setQtToZero;
        double quantity, target; // of the order's, in the unit of the machine: half a unit a piece
    } cases[] = {
        {50, true, false, 0, 25},
        {0, false, false, 0, 0.5},
        {5, false, false, 2.5, 2.5},
        {5, false, true, 0, 2.5},
    };
    int number = 0;
    for (const auto &c : cases) {
        program().options->SetQtToZero = c.setQtToZero;
        for (const bool isRelation : {false, true}) {
            // Each round has a new owner, so that onlyMovement() finds one movement.
            const modIO::NewMovements request = {.owner = u"N"_s + QString::number(++number),
                                                 .machDate = u"M120240105090000"_s,
                                                 .pieces = c.pieces,
                                                 .arePlanned = c.arePlanned};
            ASSERT_TRUE(modIO::CreateIORecords(request, (isRelation ? relations : planned)->inputs, {}));
            const tsio made = onlyMovement(request.owner);
            // The factor 2 leads from the unit of the machine back to the stored one. For 50
            // pieces the order's material gets 2 * 25 = 50; the relation, with ten machine units a
            // piece instead of half a unit, gets 40 * 25 = 1000.
            const double scale = 2 * (isRelation ? 20 : 1); // ten units a piece
            EXPECT_DOUBLE_EQ(made.Qt, scale * c.quantity) << number;
            EXPECT_DOUBLE_EQ(made.Target, scale * c.target) << number;
            // The lot goes along; a relation has the default.
            EXPECT_EQ(
                columnTexts({.table = u"PrFi"_s, .where = u"Id_Field='F1' AND Id2="_s + sqlText(made.Id)},
                            "Val"),
                QStringList(isRelation ? u"none"_s : u"L1"_s));
        }
    }
}

// Adds stock of W, all of lot A1: 5 and 2 in zone Z1 and 3 in Z2, and in the second table 1 more
// in Z2. The 9 in Z9 are no longer alive and must not turn up in any sum.
class StockTest : public MaterialsTest {
protected:
    StockTest() {
        database().run(
            u"INSERT INTO z9tsst (Id,DateTime,Id_Prod,QT,Alive) VALUES "
            "('s1','20240103000000','W',5,1),('s2','20240102000000','W',3,1),('s3','20240101000000','W',2,1),"
            "('s4','20240104000000','W',9,0);"
            "INSERT INTO z9tssv (Id,DateTime,Id_Prod,QT,Alive) VALUES ('v1','20240101000000','W',1,1)"_s);
        addValues(u"s1"_s, u"A1"_s, u"Z1"_s);
        addValues(u"s2"_s, u"A1"_s, u"Z2"_s);
        addValues(u"s3"_s, u"A1"_s, u"Z1"_s);
        addValues(u"s4"_s, u"A1"_s, u"Z9"_s);
        addValues(u"v1"_s, u"A1"_s, u"Z2"_s);
    }
};

TEST_F(StockTest, AddsUpWhatIsThere) {
    // The newest entry is s4 of 4 January, but it is not alive, so the date of s1 counts.
    EXPECT_EQ(Tsst::LoadUpdateTimeByProd(u"W"_s), u"20240103000000"_s);
    EXPECT_EQ(tssv::LoadQtByProduct(u"W"_s), 1);
    EXPECT_EQ(tssv::LoadQtByProduct(u"K"_s), 0);
    // The lot is given, so the totals are grouped by the field after it, the zone: 5 + 2 = 7 in Z1
    // and 3 in Z2.
    const StockTotals zones =
        Tsst::FilterUponStock({.product = u"W"_s, .variables = {u"LOT"_s}, .values = {u"A1"_s}});
    EXPECT_EQ(zones.keys, QStringList({u"Z1"_s, u"Z2"_s}));
    EXPECT_EQ(zones.quantities, QList<double>({7, 3}));
    // The lot is found whatever its case.
    EXPECT_EQ(
        Tsst::FilterUponStock({.product = u"W"_s, .variables = {u"LOT"_s}, .values = {u"a1"_s}}).quantities,
        QList<double>({7, 3}));
    // Without a given field there is nothing to group by, and the result is empty.
    EXPECT_TRUE(Tsst::FilterUponStock({.product = u"W"_s}).keys.isEmpty());
    EXPECT_EQ(Tsst::LoadByProd(u"W"_s).value(0).fields, u"A1\tZ1"_s);
    EXPECT_EQ(tssv::LoadByProd(u"W"_s).value(0).fields, u"A1\tZ2"_s);
}

TEST_F(StockTest, CountsMovements) {
    addMovement(u"1"_s, u"M1"_s, 1, u"W"_s, 5, 0);
    addMovement(u"2"_s, u"M1"_s, 2, u"W"_s, 7, 0);
    addMovement(u"3"_s, u"M1"_s, 2, u"W"_s, 1, 0);
    addValues(u"1"_s, u"A1"_s, u"Z1"_s);
    addValues(u"2"_s, u"A1"_s, u"Z1"_s);
    addValues(u"3"_s, u"A1"_s, u"Z2"_s);
    const StockQuestion ofLot{.product = u"W"_s, .variables = {u"LOT"_s}, .values = {u"A1"_s}};
    // Loads anew at each call and so sees what the test changes in between. The movements are of
    // 08:00:00, hence the second before.
    const auto zones = [&] {
        return stockByNextField(ofLot, tsio::LoadStockByProd(u"W"_s, u"20240105075959"_s),
                                modFields::AllKinds);
    };
    // Movements at the very moment are not counted, only later ones.
    EXPECT_TRUE(tsio::LoadStockByProd(u"W"_s, u"20240105080000"_s).isEmpty());
    EXPECT_EQ(zones().keys, QStringList({u"Z1"_s, u"Z2"_s}));
    // Outputs add and inputs take away: 7 - 5 = 2 in Z1, and 1 in Z2.
    EXPECT_EQ(zones().quantities, QList<double>({2, 1}));
    // A product that is listed as its own output is counted with its production.
    database().run(
        u"INSERT INTO z9tspr (Id,Id_Prod) VALUES ('P','W');UPDATE z9tsio SET Id2='P' WHERE Id='3'"_s);
    // Movement 3 now belongs to a production of W itself, so its zone Z2 drops out.
    EXPECT_EQ(zones().quantities, QList<double>({2}));
    EXPECT_EQ(tsio::FilterUponStock(u"3"_s, ofLot, 1).keys, QStringList(u"Z1"_s));
}

// With the ERP interface on, a field of a material offers what the stock has, as the machine counts it.
TEST_F(StockTest, OffersWhatIsInStock) {
    // Without the ERP interface the choices come from this table: after any lot the zone Z5.
    database().run(u"INSERT INTO z9fifp (Var_Parent,Val_Parent,Var,Val) VALUES ('LOT','%','ZONE','Z5'),"
                   "('ZONE','%','LOT','A1')"_s);
    // Takes the values of s1, so the lot A1 is set when the zone, the field with index 1, is asked
    // for.
    modFields::PrepareOwnerFields({.owner = u"W"_s,
                                   .record = u"s1"_s,
                                   .kind = modFields::InputFields,
                                   .machine = u"M1"_s,
                                   .stockMode = true});
    EXPECT_EQ(modFields::FilterFieldChoices(1, u"M1"_s).texts, QStringList(u"Z5"_s));
    program().link.Integration = 1;
    program().link.IntegrationURL = u"http://erp"_s;
    // Two spellings of one zone: s1 gets the first, and the second goes to what still has Z1.
    database().run(u"UPDATE z9prfi SET Val='Zone-1' WHERE Val='Z1' AND Id2='s1';"
                   "UPDATE z9prfi SET Val='ZONE-1' WHERE Val='Z1'"_s);
    const modFields::FieldChoices choices = modFields::FilterFieldChoices(1, u"M1"_s);
    EXPECT_EQ(choices.texts, QStringList({u"Zone-1"_s, u"Z2"_s})); // as the stock writes it first
    // Both tables of stock count, divided by the equivalence 2 of M1: (5 + 2) / 2 = 3.5 and (3 +
    // 1) / 2 = 2.
    EXPECT_EQ(choices.quantities, QList<double>({3.5, 2}));
    EXPECT_EQ(choices.valueList, QString());
    // What was used of it months ago, and another system's way to write it.
    program().options->RealTimeDays = 1;
    // The input of 2 lies in the history tables and is two days old, beyond the one day set above.
    // It still has to be taken off: (7 - 2) / 2 = 2.5.
    database().run(u"UPDATE z9prfi SET Val='ZONE#1' WHERE Val LIKE 'ZONE-1';"
                   "INSERT INTO z9tsio_h (Id,MachDate,Id2,IO,Id_Prod,QT) VALUES "
                   "('9','M120240103080000','A',1,'W',2);"
                   "INSERT INTO z9prfi_h (Id,Id2,Id_Field,Val) VALUES ('V1','9','F1','A1'),"
                   "('V2','9','F2','Zone 1')"_s);
    const modFields::FieldChoices left = modFields::FilterFieldChoices(1, u"M1"_s);
    // The hash sign and the blank do not make two zones, or the used quantity would miss its
    // stock.
    EXPECT_EQ(left.texts, QStringList({u"ZONE 1"_s, u"Z2"_s}));
    EXPECT_EQ(left.quantities, QList<double>({2.5, 2}));
    // The first field has none before it that could narrow it down: it is typed.
    modFields::field(0).FType = VarnekUtiCommon::TextValue;
    modFields::FilterFieldChoices(0, u"M1"_s);
    EXPECT_EQ(modFields::field(0).FType, VarnekUtiCommon::TextValue);
}
