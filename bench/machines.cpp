// What the main window and the recording screens ask about machines, in a plant of 500 machines with a
// million time-usage records, against the bare statements.
#include "bench/measure.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/people/Pers.h"
#include "data/record/Tstu.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

namespace {

// Times what the data classes answer about machines against plain SQL that fetches comparable
// rows, all in one scratch database. fill makes the rows, then five comparisons run one after
// another: the list in one go, the others machine by machine through eachMachine. Both sides check
// their results and clear good when one is not as expected. The exit code is 0 only when good
// still holds and every goal is reached.
constexpr int machines = 500;
// One period an hour from 2023-01-01 01:00 leads up to 2023-03-25 08:00, so the moment asked about
// in February lies among them and the stops added from April on come after them.
constexpr int periodsEach = 2000;
constexpr int rounds = 9;

// For M7 and t.seq 1 the period gets the Id M7-100001 and the MachDate M720230101010000. Machine
// and start form one text, so a range over it finds the periods of one machine. The letters after
// % in DATE_FORMAT stay as they are, since arg replaces only numbered places.
void fill(const ScratchDatabase &database) {
    // Machine by machine: in another order a million rows take a minute.
    database.run(
        u"INSERT INTO z9mach (Id,`Order`,`Desc`) SELECT CONCAT('M',seq),seq,'A machine' FROM seq_1_to_%1;"
        "INSERT INTO z9macs (Id,Id_TU,PN) SELECT Id,'PRO','4711' FROM z9mach;"
        "INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0);"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) SELECT STRAIGHT_JOIN "
        "CONCAT('M',m.seq,'-',100000+t.seq),"
        "CONCAT('M',m.seq,DATE_FORMAT('2023-01-01'+INTERVAL t.seq "
        "HOUR,'%Y%m%d%H%i%S')),'PRO','20240101000000' "
        "FROM seq_1_to_%1 m JOIN seq_1_to_%2 t;"
        "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) SELECT "
        "CONCAT('M',m.seq,'-PRO-P',p.seq,'-20230101000000'),20,1 "
        "FROM seq_1_to_%1 m,seq_1_to_200 p"_s.arg(machines)
            .arg(periodsEach));
}

} // namespace

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    const ScratchDatabase database;
    const LocalFolder packets;
    database.open();
    program().device.CurrentDeviceId = u"PC1"_s;
    // Roles holds one bit for a role. The 1 is 64 bits wide before the shift, as an int would be
    // too narrow for bit 32 and above.
    program().person.Roles = qint64(1) << Pers::Supervisor;
    fill(database);
    odbc::Connection &bare = *edb().ConRead();
    const QString moment = u"20230215123000"_s;

    bool good = true;
    // &= does not stop at the first failure, so the machines after it are still asked and a round
    // stays the same amount of work.
    const auto eachMachine = [&](const auto &question) {
        for (int number = 1; number <= machines; ++number)
            good &= question(u'M' + QString::number(number));
    };
    // Finds the newest row up to a key: for M720230215123000 in z9tstu that is M720230215120000,
    // the period begun at 12:00.
    const auto bareRow = [&](const char *table, const char *key, const QString &last) {
        const auto row = bare.query(u"SELECT * FROM %1 WHERE %2<=%3 ORDER BY %2 DESC LIMIT 1"_s.arg(
            QLatin1String(table), QLatin1String(key), sqlText(last)));
        return row && row->rowCount() == 1;
    };

    bool reached = bench::compare(
        "list 500 machines with states", 1.2, rounds,
        [&] { good &= Mach::LoadWithStates().size() == machines; },
        [&] {
            good &= bare.query(u"SELECT * FROM z9mach m JOIN z9macs s ON s.Id=m.Id ORDER BY m.`Order`"_s)
                        ->rowCount() == machines;
        });
    reached &= bench::compare(
        "state of 500 machines at a moment", 1.6, rounds,
        [&] {
            eachMachine([&](const QString &machine) {
                Tstu period;
                return period.GetStatusByTime(machine, moment) && period.Id_Process() == machine;
            });
        },
        [&] {
            eachMachine(
                [&](const QString &machine) { return bareRow("z9tstu", "MachDate", machine + moment); });
        });
    const QString shiftEnd = u"20230215203000"_s;
    reached &= bench::compare(
        "shift of 500 machines", 2.5, rounds,
        [&] {
            eachMachine([&](const QString &machine) {
                // Nine are the eight periods that start from 13:00 to 20:00 and the one of 12:00,
                // which is under way at 12:30. The bare range below sees only starts, hence its
                // eight.
                return Tstu::LoadPeriod(machine, moment, shiftEnd).size() == 9;
            });
        },
        [&] {
            eachMachine([&](const QString &machine) {
                const auto periods =
                    bare.query(u"SELECT * FROM z9tstu WHERE MachDate>=%1 AND MachDate<%2"_s.arg(
                        sqlText(machine + moment), sqlText(machine + shiftEnd)));
                return periods && periods->rowCount() == 8;
            });
        });
    reached &= bench::compare(
        "standard of 500 machines", 3.3, rounds,
        [&] {
            eachMachine([&](const QString &machine) {
                Mtp2::Rate rate;
                return Mtp2::GetNPC(machine, u"PRO"_s, u"P7"_s, moment, rate);
            });
        },
        [&] {
            eachMachine([&](const QString &machine) {
                return bareRow("z9mtp2", "Id", machine + u"-PRO-P7-"_s + moment);
            });
        });
    // Each new stop ends the one before it, and its neighbours are looked at once more.
    odbc::Connection &write = *edb().ConWrite();
    // Both sides and all rounds share this counter. A start used twice would give the bare insert
    // an Id that is already there.
    int minute = 0;
    const auto nextStart = [&] { return VarnekUtiCommon::StampAfter(u"20230401000000"_s, 60 * ++minute); };
    reached &= bench::compare(
        "new stop on 500 machines", 6, rounds,
        [&] {
            const QString start = nextStart();
            eachMachine([&](const QString &machine) {
                const Tstu::Place place{machine, start, {}, u"PRO"_s, u"A"_s};
                const QString id = Tstu::Insert(start, place, {});
                Tstu stop;
                stop.FillRecord(id, place);
                return !id.isEmpty() && stop.TimeUsagesAdjust({.nowInWindow = true}).statusIsActual;
            });
        },
        [&] {
            const QString start = nextStart();
            eachMachine([&](const QString &machine) {
                const auto last = write.query(
                    u"SELECT Id FROM z9tstu WHERE MachDate<=%1 ORDER BY MachDate DESC LIMIT 1"_s.arg(
                        sqlText(machine + start)));
                // Goes on only while each step succeeds, so the commit comes after one row ended
                // and one row added. M7 at 20230401000100 gets the Id 20230401000100M7 and the
                // MachDate M720230401000100.
                return write.begin() &&
                       write.execute(u"UPDATE z9tstu SET EndTime='%1',Secs=60 WHERE Id=%2"_s.arg(
                           start, sqlText(last->text(0, 0)))) == 1 &&
                       write.execute(
                           u"INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('%1%2','%2%1','PRO')"_s.arg(
                               start, machine)) == 1 &&
                       write.commit();
            });
        });
    if (!good)
        std::puts("A question had no answer");
    return good && reached ? 0 : 1;
}
