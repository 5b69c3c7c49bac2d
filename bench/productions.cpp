// Reading productions among a million against the same rows by their keys, and recording one with all that
// belongs to it against sending a single change.
#include "bench/measure.h"
#include "core/system/ProgramState.h"
#include "data/record/Tspr.h"
#include "data/record/productionRegistration.h"
#include "data/recordChanges.h"
#include "tests/support/ScratchDatabase.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

// Two thousand quantities of each of 500 machines, one every four hours.
void fill(ScratchDatabase &database) {
    // On machine 7, t.seq 1 becomes the Id 7-1, the MachDate M720240101040000 and the PN A0; the
    // PN changes every 50 rows. The target of 100000 is far beyond the few hundred pieces recorded
    // below. ANALYZE renews the statistics of the keys after so many new rows, so that the server
    // plans its searches by them.
    database.run(
        u"INSERT INTO z9mach (Id) SELECT CONCAT('M',seq) FROM seq_1_to_500;"
        "INSERT INTO z9macs (Id) SELECT Id FROM z9mach;"
        "INSERT INTO z9prod (Id,Equiv) VALUES ('P1',1);"
        "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status,Started) VALUES "
        "('O','M720240105080000','A-10','P1',100000,2,'20240105080000');"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('H','O','M7',2,'20240105080000');"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) SELECT CONCAT(m.seq,'-',t.seq),"
        "CONCAT('M',m.seq,DATE_FORMAT('2024-01-01'+INTERVAL t.seq*4 HOUR,'%Y%m%d%H%i%S')),"
        "CONCAT('A',t.seq DIV 50),'P1',1 FROM seq_1_to_500 m,seq_1_to_2000 t;"
        "ANALYZE TABLE z9tspr"_s);
}

} // namespace

int main(int argc, char **argv) {
    QCoreApplication application(argc, argv);
    const LocalFolder packets;
    ScratchDatabase database;
    database.open();
    fill(database);

    const auto week = [] { Tspr::LoadByPeriod(u"M7"_s, u"20240601000000"_s, u"20240608000000"_s, true); };
    QStringList ids;
    // The Id is the first of the fields, which are parted by tabs. The keys are gathered before
    // the timing, so the bare side reads the same rows, six a day, without having to search the
    // period.
    for (const QString &row : Tspr::LoadByPeriod(u"M7"_s, u"20240601000000"_s, u"20240608000000"_s, true))
        ids << row.section(u'\t', 0, 0);
    const auto byKey = [&] {
        record::load<Tspr>({.table = u"TSPR"_s, .where = u"Id IN ("_s + sqlTextList(ids) + u')'});
    };
    bool reached = bench::compare("read a week of a machine", 1.3, 101, week, byKey);

    // record and send share this number, and their letters differ: the warm-up makes B1 and then
    // R2. So no Id comes twice.
    int number = 0;
    const auto record = [&] {
        modScheOperations::ProductionEntry entry;
        entry.machine = u"M7"_s;
        entry.stamp = VarnekUtiCommon::GetNowStamp();
        entry.product = u"P1"_s;
        entry.quantity = 1;
        entry.record = u"R"_s + QString::number(++number);
        entry.orderId = u"A-10"_s;
        entry.isNow = true;
        entry.isReported = false;
        entry.advancesOrder = true;
        if (!modScheOperations::RegisterProduction(entry).isStored)
            std::puts("A quantity was not recorded");
    };
    const auto send = [&] {
        Tspr made;
        made.Id = u"B"_s + QString::number(++number);
        // Every bare record has this MachDate, later than all the filled ones, which end in
        // November 2024; only the Id differs.
        made.MachDate = u"M720250101000000"_s;
        record::sendNew(made);
    };
    reached &= bench::compare("record a quantity", 5, 51, record, send);
    return reached ? 0 : 1;
}
