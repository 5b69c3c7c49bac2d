// Who is on 500 machines, with half a year of clock-ins, against asking for one bare row a machine.
#include "bench/measure.h"
#include "data/people/Tspe.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// Times one call for the persons of all 500 machines against a statement for each machine that
// reads its newest clock-in up to the same moment. With a goal of 1 the single call may take no
// longer than the 500 statements together. Both sides count their answers, and one too few makes
// the exit code 1.
int main(int argc, char **argv) {
    constexpr int machineCount = 500;
    QCoreApplication app(argc, argv);
    const ScratchDatabase database;
    database.open();
    database.run(
        u"INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) SELECT STRAIGHT_JOIN "
        "CONCAT('M',m.seq,'-',1000+t.seq),CONCAT('M',m.seq,DATE_FORMAT('2024-01-01'+INTERVAL t.seq*6 "
        "HOUR,'%Y%m%d%H%i%S')),'P1',1,'P1,P2' FROM seq_1_to_%1 m JOIN seq_1_to_700 t"_s.arg(machineCount));
    // Clock-ins come every six hours, so number 610 of each machine falls exactly on this moment.
    // It is found because the comparison is <=, and the 90 later ones must be passed over.
    const QString moment = u"20240601120000"_s;
    QStringList machines;
    for (int number = 1; number <= machineCount; ++number)
        machines << u'M' + QString::number(number);

    bool good = true;
    const bool reached = bench::compare(
        "persons of 500 machines", 1, 9,
        [&] { good &= Tspe().PersonsOfMachines(moment, machines).size() == machineCount; },
        [&] {
            for (const QString &machine : machines) {
                const auto row = edb().ConRead()->query(
                    u"SELECT OperNames FROM z9tspe WHERE MachDate<=%1 ORDER BY MachDate DESC LIMIT 1"_s.arg(
                        sqlText(machine + moment)));
                good &= row && row->rowCount() == 1;
            }
        });
    if (!good)
        std::puts("A question had no answer");
    return good && reached ? 0 : 1;
}
