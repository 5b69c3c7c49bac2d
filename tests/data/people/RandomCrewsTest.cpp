// Three people at two terminals come, go, take places and are corrected at random. Each terminal asks first
// and writes later, when the other one may have been quicker.
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/people/Tspe.h"
#include "data/people/checkIn.h"
#include "data/people/crewChange.h"
#include "data/record/presentStamp.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/seed.h"

#include <random>

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampAfter;
using VarnekUtiCommon::StampOf;
using VarnekUtiCommon::WithoutStamp;

// Random steps go through the same calls as the terminals. After each of them faults replays all
// records and compares them with what they claim.
class RandomCrewsTest : public DatabaseTest {
protected:
    RandomCrewsTest() {
        useTexts();
        // Time moves only when the test steps it, so the same seed leads to the same stamps and
        // the same run.
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(6, 0), Qt::UTC));
        for (const QString &machine : machines)
            database().run(u"INSERT INTO z9mach (Id,`Desc`,Opers) VALUES (%1,'',%2)"_s.arg(
                sqlText(machine), machine == machines.first() ? u"2"_s : u"0"_s));
        for (const QString &person : persons)
            database().run(
                u"INSERT INTO z9pers (Id,Roles) VALUES (%1,%2)"_s.arg(sqlText(person)).arg(rolesOf(person)));
        // Links each person with every machine, nine rows in all. The last shift runs over
        // midnight.
        database().run(u"INSERT INTO z9pema SELECT p.Id,m.Id FROM z9pers p JOIN z9mach m;"
                       "INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('1','06:00','14:00'),"
                       "('2','14:00','22:00'),('3','22:00','06:00')"_s);
    }
    ~RandomCrewsTest() override { clockwork::unfreeze(); }

    static constexpr qint64 bit(int role) { return qint64(1) << role; }
    // Everybody has a different right. faults relies on the first person being the only one
    // allowed at several machines at once.
    qint64 rolesOf(const QString &person) const {
        return person == persons[0]   ? bit(Pers::WorksOnSeveralMachines)
               : person == persons[1] ? bit(Pers::ReplacesOperators)
                                      : bit(Pers::ExceedsOperatorLimit);
    }
    // Gives 0 to limit - 1. The limit must be above 0, so oneOf needs a list that isn't empty.
    int below(int limit) { return int(random() % unsigned(limit)); }
    QString oneOf(const QStringList &texts) { return texts[below(int(texts.size()))]; }
    // Changes the person and the terminal of the whole program. Whoever needs the former person
    // afterwards has to keep a copy.
    void sitDown() {
        Pers person;
        person.LoadById(oneOf(persons));
        SetCurrentPerson(person);
        program().device.CurrentDeviceId = oneOf({u"T1"_s, u"T2"_s});
    }

    // Replays the records in order of time and keeps who is present at each machine. It reports
    // people at two machines who may not be, and records whose own list of names differs from the
    // replay. An empty text means no faults.
    QString faults() const {
        QMap<QString, QStringList> present; // by machine
        QString found;
        QString stamp;
        const auto tellDoubles = [&] {
            for (const QString &person : persons) {
                QStringList places;
                for (auto [machine, there] : present.asKeyValueRange()) {
                    if (there.contains(person))
                        places << machine;
                }
                if (places.size() > 1 && person != persons[0])
                    found += stamp + u' ' + person + u" on "_s + places.join(u'+') + u'\n';
            }
        };
        QList<Tspe> records = record::load<Tspe>({.table = u"TsPe"_s});
        // Records with equal stamps must keep the order in which they were loaded, since a later
        // one may undo an earlier one.
        std::ranges::stable_sort(records, {}, [](const Tspe &one) { return StampOf(one.MachDate); });
        for (const Tspe &record : std::as_const(records)) {
            // Doubles are looked for only when a stamp is complete. Somebody moving from M1 to M10
            // has records with the same stamp at both, and halfway through would seem to be at two
            // machines.
            if (StampOf(record.MachDate) != stamp)
                tellDoubles();
            stamp = StampOf(record.MachDate);
            QStringList &there = present[WithoutStamp(record.MachDate)];
            // Taken out first in either case, so that a second arrival doesn't list the person
            // twice.
            there.removeAll(record.Id_Pers);
            if (record.InOut != 0)
                there << record.Id_Pers;
            // Both lists are sorted because only who is there matters. Skipping empty parts makes
            // an empty text an empty list, not a list with one empty name.
            QStringList told = record.OperNames.split(u',', Qt::SkipEmptyParts);
            std::ranges::sort(told);
            std::ranges::sort(there);
            if (told != there)
                found += record.MachDate + u" tells "_s + record.OperNames + u", not "_s + there.join(u',') +
                         u'\n';
        }
        // No later record follows the last stamp to trigger its check.
        tellDoubles();
        return found;
    }

    void work(bool isAlone);

    QStringList steps;
    const QStringList persons{u"Ørn 1"_s, u"o'neil ß"_s, u"高\"%"_s};
    const QStringList machines{u"M1"_s, u"M10"_s, u"SÄGE [2]"_s};
    std::mt19937 random{seedOr(20270101)};
    ShownMessages messages;
};

// While a question is open at one terminal, the other one may go on.
void RandomCrewsTest::work(bool isAlone) {
    sitDown();
    // A copy, because the nested call below seats somebody else at a terminal.
    const PersonState here = program().person;
    const QString machine = oneOf(machines);
    const QString person = oneOf(persons);
    const QString now = modMain::PresentStamp(machine);
    QString error;
    if (below(3) > 0) {
        modGUI_Uti::InOutDecision decision;
        bool confirmed = false;
        // The numbers 0 to 3 give shares of 0, 0.5, 1 and again 1, so a full share comes up twice
        // as often.
        const float share = std::min(1.0F, float(below(4)) / 2);
        steps << u"%1 %2: %3 %4"_s.arg(now, here.Id, machine).arg(share);
        if (!modGUI_Uti::MakeUserInOut_GUI({.machine = machine, .person = here.Id, .share = share}, decision,
                                           confirmed))
            return;
        // The decision has been made but not yet written when the other terminal acts. The nested
        // call gets false and can't be interrupted itself, so there is one level at most.
        if (isAlone && below(3) == 0) {
            clockwork::step(1000 * below(100));
            work(false);
            // The nested call has added one step, so the one before it is this call's own.
            // Repeating it shows when it was really written.
            steps << u"then "_s + steps[steps.size() - 2];
        }
        // The stamp is taken anew, since the clock may have moved on since the question.
        modMain::ApplyPersonsInOut(decision, modMain::PresentStamp(machine), error);
    } else {
        // Half of the corrections reach back in time and land among records that are already
        // there, whose names then have to be put right as well.
        const QString stamp = below(2) == 0 ? now : StampAfter(now, -below(20000));
        modMain::CrewChange change{.machine = machine};
        if (below(3) > 0)
            change.placed = {{person}, {1}};
        else
            change.gone << person;
        steps << u"%1 %2: %3 %4 %5"_s.arg(stamp, here.Id, machine,
                                          change.gone.isEmpty() ? u"gets"_s : u"loses"_s, person);
        modMain::CrewChanges changes{.machines = {change}, .stamp = stamp};
        modMain::ChangeCrews(changes, error);
    }
    const bool wasInterrupted = steps.last().startsWith(u"then"_s); // the last place may be gone
    EXPECT_TRUE(error.isEmpty() || wasInterrupted) << error.toStdString();
}

TEST_F(RandomCrewsTest, EverybodyIsWhereTheyWereSeenLast) {
    // Ends at the first failure, so the steps shown lead up to it.
    for (int i = 0; i < 150 && !HasFailure(); ++i) {
        // One step in four moves the clock by 2000 at most, or not at all, so that several changes
        // meet at the same stamp. The others move it by up to 3999000, far enough to get through
        // the shifts.
        clockwork::step(1000 * (below(4) == 0 ? below(3) : below(4000)));
        work(true);
        EXPECT_EQ(faults(), QString())
            << steps.mid(std::max(0LL, steps.size() - 12)).join(u'\n').toStdString();
    }
}
