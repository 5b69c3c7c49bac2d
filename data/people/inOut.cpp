#include "data/people/inOut.h"

#include "core/common/Pieces.h"
#include "core/common/modCommon.h"
#include "core/db/NamedLock.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/area/LiMa.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

// Adds the person, whose new share takes the place of the old one.
void setShare(Roster &roster, const QString &person, float share) {
    const qsizetype at = roster.persons.indexOf(person);
    if (at >= 0) {
        roster.shares[at] = share;
        return;
    }
    roster.persons << person;
    roster.shares << share;
}

void removePerson(Roster &roster, const QString &person) {
    const qsizetype at = roster.persons.indexOf(person);
    if (at < 0)
        return;
    roster.persons.removeAt(at);
    roster.shares.removeAt(at);
}

// Assignment lists hold "id-name".
void keepIds(QStringList &entries) {
    for (QString &entry : entries)
        entry = entry.section(u'-', 0, 0);
}

// The records of one change. Who is where is read once, and the records leave together.
class Records {
public:
    Records(const PersonsInOut &change, const QString &stamp) : m_change(change), m_stamp(stamp) {
        m_sheet.Plan = change.plan;
    }

    Roster presentWithShares() const {
        Roster roster;
        m_sheet.ProcessActPersonsWithInOutPct(m_change.machine, m_stamp, roster.persons, roster.shares);
        requireAnswer();
        return roster;
    }
    void goesIn(const QString &person, float share) {
        Pieces::AddToUniqueOrderedStrList(presentOn(m_change.machine), person);
        add(m_change.machine, person, share, m_stamp, presentOn(m_change.machine));
    }
    void goesOut(const QString &machine, const QString &person) {
        if (presentOn(machine).removeAll(person) > 0)
            add(machine, person, 0, m_stamp, presentOn(machine));
    }
    void leavesOthers(const QString &person) {
        const bool moves = m_change.mover.isEmpty() || m_change.mover == person;
        const QStringList ofLine = m_change.line.isEmpty() ? QStringList() : LiMa::LoadByLine(m_change.line);
        for (const auto &[machine, stamp] :
             m_sheet.DeparturesOf(person, m_change.machine, m_stamp, moves, ofLine)) {
            if (stamp == m_stamp) {
                goesOut(machine, person);
                continue;
            }
            QStringList staying = presentAt(machine, stamp); // others may have come there since
            staying.removeAll(person);
            add(machine, person, 0, stamp, staying);
        }
    }

    bool write(QString &error) {
        // Records of one second are told apart by their ids, whose letters may begin anew in between.
        QStringList ids;
        for (qsizetype i = 0; i < m_records.size(); ++i)
            ids << modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        ids.sort();
        QSet<QString> machines;
        for (Tspe &record : m_records) {
            record.Id = ids.takeFirst();
            ChangeRecord insertion = ChangeRecord::insert(table());
            record::addValues(insertion, record);
            if (!VarnekCom::SendChange(u"New "_s + table().toUpper() + u' ' + record.Id, insertion, &error))
                return false;
            machines.insert(VarnekUtiCommon::WithoutStamp(record.MachDate));
        }
        return std::all_of(machines.begin(), machines.end(), [&](const QString &machine) {
            return m_sheet.CorrectLists(machine, m_stamp, &error);
        });
    }

private:
    QString table() const { return m_change.plan ? u"TsPF"_s : u"TsPe"_s; }
    QStringList presentAt(const QString &machine, const QString &stamp) const {
        const QString present = m_sheet.ProcessActPersons(machine, stamp);
        requireAnswer();
        return present.split(u',', Qt::SkipEmptyParts);
    }
    QStringList &presentOn(const QString &machine) {
        if (!m_present.contains(machine))
            m_present[machine] = presentAt(machine, m_stamp);
        return m_present[machine];
    }
    void add(const QString &machine, const QString &person, float share, const QString &stamp,
             const QStringList &present) {
        m_records.append({.MachDate = machine + stamp,
                          .Id_Pers = person,
                          .InOut = share,
                          .OperNames = present.join(u','),
                          .Id_Author = m_change.person,
                          .Created = VarnekUtiCommon::GetNowStamp()});
    }

    const PersonsInOut &m_change;
    const QString &m_stamp;
    Tspe m_sheet;
    QHash<QString, QStringList> m_present; // by machine, after the records so far
    QList<Tspe> m_records;
};

// What the change comes to with those who are there now.
void compare(PersonsInOut &change, const Roster &present) {
    const Roster base = change.onlyPerson ? present : change.base.value_or(present);
    Pieces::CompareStrListsWithPct(base.persons, base.shares, change.wanted.persons, change.wanted.shares,
                                   change.added.persons, change.added.shares, change.removed);
    if (!change.onlyPerson)
        return;
    change.removed.removeIf([&](const QString &person) { return person != change.person; });
    for (const QString &person : QStringList(change.added.persons)) {
        if (person != change.person)
            removePerson(change.added, person);
    }
}

} // namespace

void ProcessActivePersons(const QString &machine, bool update, const QString &stamp, const QString &person,
                          float share, Roster &active, Roster &chosen) {
    active = {};
    Tspe().ProcessActPersonsWithInOutPct(machine, stamp, active.persons, active.shares);
    if (!update)
        return;
    if (share != 0)
        setShare(chosen, person, share);
    else
        removePerson(chosen, person);
    for (qsizetype i = 0; i < active.persons.size(); ++i) {
        if (active.persons[i] != person && !chosen.persons.contains(active.persons[i]))
            setShare(chosen, active.persons[i], active.shares[i]);
    }
}

// Others may have come while somebody was asked.
static bool areTooMany(const PersonsInOut &change, const Roster &present) {
    const QStringList &added = change.added.persons; // also those who get another share
    const auto coming =
        std::ranges::count_if(added, [&](const QString &id) { return !present.persons.contains(id); });
    const auto staying = std::ranges::count_if(present.persons, [&](const QString &id) {
        return !change.removed.contains(id) || added.contains(id);
    });
    return change.most > 0 && coming > 0 &&
           float(staying + coming) > std::max(change.most, float(change.wanted.persons.size()));
}

static bool apply(PersonsInOut &change, const QString &stamp, QString &error) {
    Records records(change, stamp);
    const Roster present = records.presentWithShares();
    compare(change, present);
    if (areTooMany(change, present)) {
        error = VarnekLan::GetMessageText(u"NoMoreOper"_s, change.machine,
                                          VarnekUtiCommon::FieldToText(change.most),
                                          present.persons.join(u", "_s));
        return false;
    }
    for (const QString &person : std::as_const(change.removed)) {
        // Who gets another share stays.
        if (change.added.persons.contains(person) || !present.persons.contains(person))
            continue;
        records.goesOut(change.machine, person);
    }
    for (qsizetype i = 0; i < change.added.persons.size(); ++i) {
        const qsizetype at = present.persons.indexOf(change.added.persons[i]);
        if (at < 0)
            records.leavesOthers(change.added.persons[i]);
        if (at < 0 || present.shares[at] != change.added.shares[i])
            records.goesIn(change.added.persons[i], change.added.shares[i]);
    }
    const bool bringsTeam = !change.added.persons.isEmpty() && !change.team.isEmpty() && !change.plan;
    return records.write(error) && (!bringsTeam || Tste::AutoInsertTeamUponUser(change.machine, change.team));
}

bool ApplyPersonsInOut(PersonsInOut &change, const QString &stamp, QString &error) {
    QList<PersonsInOut> changes{change};
    const bool isApplied = ApplyPersonsInOut(
        changes, stamp, [] { return true; }, error);
    change = changes.first();
    return isApplied;
}

bool ApplyPersonsInOut(QList<PersonsInOut> &changes, const QString &stamp, const std::function<bool()> &also,
                       QString &error) {
    error.clear();
    for (PersonsInOut &change : changes) {
        keepIds(change.wanted.persons);
        keepIds(change.added.persons);
        if (change.base)
            keepIds(change.base->persons);
    }
    // Each record lists everybody who is there: two at a time would leave somebody out.
    const NamedLock oneAtATime(u"clocking in"_s);
    const QList<PersonsInOut> asked = changes;
    return runInTransaction(
        [&] {
            changes = asked;
            return std::ranges::all_of(changes,
                                       [&](PersonsInOut &change) { return apply(change, stamp, error); }) &&
                   also();
        },
        &error);
}

bool CanEditMachineNow(const QString &machine, const QString &stamp) {
    if (!Mach::LoadFiltered({}, {.ignoreLineAndLoadAll = true}).contains(machine))
        return false;
    if (CurrentPerson().HasRole(Pers::WorksOutsideShift))
        return true;
    return Shif::PresentPeriod(machine).contains(VarnekUtiCommon::StampToDate(stamp));
}

} // namespace modMain
