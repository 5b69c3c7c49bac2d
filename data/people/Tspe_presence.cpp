// Who is on which machine, and with which share.
#include "core/db/requireAnswer.h"
#include "data/area/PeMa.h"
#include "data/people/Pers.h"
#include "data/people/Tspe.h"
#include "data/people/clockRecords.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampOf;
using VarnekUtiCommon::WithoutStamp;

namespace {

// By machine, then by time.
bool isBefore(const Tspe::Presence &a, const Tspe::Presence &b) {
    // The snapshot is sorted and searched with this same order; a change here affects both.
    return std::tie(a.machine, a.stamp) < std::tie(b.machine, b.stamp);
}

} // namespace

// Empty when there is no record in force, when its list is empty and when the query was not
// answered. A caller for whom the difference matters has to call requireAnswer next.
QString Tspe::ProcessActPersons(const QString &machine, const QString &moment) const {
    const EdbRows rows(clockRecords::inForce(code(), machine, moment));
    return rows ? rows.text("OperNames") : QString();
}

bool Tspe::ProcessActPersonsWithInOutPct(const QString &machine, const QString &moment, QStringList &persons,
                                         QList<float> &shares) const {
    // Who is there comes from the record in force, but that one holds the share of a single
    // person. The others' shares are taken from their own records below.
    persons = ProcessActPersons(machine, moment).split(u',', Qt::SkipEmptyParts);
    shares.clear();
    // Also keeps the query below from getting an empty IN list.
    if (persons.isEmpty())
        return false;
    QHash<QString, float> last;
    for (EdbRows rows(
             {.table = code(),
        .fields = u"Id_Pers,`InOut`"_s,
        .where = realTime::until(machine, moment) + u" AND Id_Pers IN ("_s + sqlTextList(persons) + u')'});
         rows; rows.next())
        last.insert(rows.text("Id_Pers"), float(rows.real("InOut")));
    // Later rows have overwritten earlier ones, so the last one read for each person counts.
    // Shares match persons by index; a person without a row gets 0, so that the lists stay equally
    // long.
    for (const QString &person : persons)
        shares << last.value(person);
    return true;
}

float Tspe::ResourceGetInOutPct(const QString &machine, const QString &person, const QString &moment) const {
    EdbQuery query = clockRecords::inForce(code(), machine, moment);
    // With this condition the newest record of the person is found, not the newest of the machine,
    // which may be about somebody else. After an OUT its value is 0, the same as without any
    // record.
    query.where += u" AND Id_Pers="_s + sqlText(person);
    const EdbRows rows(query);
    return rows ? float(rows.real("InOut")) : 0;
}

int Tspe::NumOpers(const QString &machine, const QString &moment) const {
    return int(ProcessActPersons(machine, moment).split(u',', Qt::SkipEmptyParts).size());
}

QHash<QString, QStringList> Tspe::PersonsOfMachines(const QString &moment,
                                                    const QStringList &machines) const {
    // Each part reads one row by the index; a join would read all records of each machine.
    QStringList parts;
    // The parentheses keep ORDER BY and LIMIT within each part; without them they would apply to
    // the whole union. Of several records in the same second, the one with the highest id is
    // taken.
    for (const QString &machine : machines)
        parts << u"(SELECT MachDate,OperNames FROM "_s + sqlTable(code()) + u" WHERE "_s +
                     realTime::until(machine, moment) + u" ORDER BY MachDate DESC,Id DESC LIMIT 1)"_s;
    QHash<QString, QStringList> persons;
    if (parts.isEmpty())
        return persons;
    const auto rows = edb().query(parts.join(u" UNION ALL "_s));
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        // The machine is read from the row's own key, so the order of the rows doesn't matter, nor
        // that machines without a record give none.
        const QStringList present = rows->text(row, 1).split(u',', Qt::SkipEmptyParts);
        if (!present.isEmpty())
            persons.insert(WithoutStamp(rows->text(row, 0)), present);
    }
    return persons;
}

// Combines two sources: the lists of the machines decide whether the person is there, the person's
// own records give the share. An IN alone is not enough, since the machine's newest list may no
// longer name the person.
QStringList Tspe::PersonActProcesses(const QString &person, const QString &moment,
                                     const QStringList &machines, QList<float> &shares) const {
    shares.clear();
    const auto persons = PersonsOfMachines(moment, machines);
    QHash<QString, float> last;
    // The stamp is the last 14 characters of the key, so comparing these covers all machines in
    // one query, however long their ids are.
    for (EdbRows rows({.table = code(),
                 .fields = u"MachDate,`InOut`"_s,
                 .where = u"Id_Pers="_s + sqlText(person) + u" AND RIGHT(MachDate,14)<="_s + sqlText(moment) +
                          u" AND RIGHT(MachDate,14)>"_s + sqlText(realTime::before(moment))});
         rows; rows.next())
        last.insert(WithoutStamp(rows.text("MachDate")), float(rows.real("InOut")));
    QStringList found;
    for (const QString &machine : machines) {
        if (persons.value(machine).contains(person)) {
            found << machine;
            shares << last.value(machine);
        }
    }
    return found;
}

// Example with moves: the person is on M3 since 07:00, comes to M1 at 08:00, and has an IN on M2
// at 09:00; now it is 10:00. The loop notes M3 as a place to check, then adds a departure from M1
// at 09:00 and stops. The check afterwards adds one from M3 at 08:00. Without moves, M1 alone is
// left, and only if the person recorded the IN on M2.
QList<Tspe::Departure> Tspe::DeparturesOf(const QString &person, const QString &machine, const QString &stamp,
                                          bool moves, const QStringList &together) const {
    qint64 roles = 0;
    Pers::LoadRolesById(person, roles);
    requireAnswer();
    if (VarnekUtiCommon::IsBitSet(roles, Pers::WorksOnSeveralMachines))
        return {};
    // The loop relies on this order: all records up to the stamp come first, so its breaks can't
    // skip a machine that belongs into others.
    const QList<Tspe> records = record::load<Tspe>({.table = code(),
                                                    .where = u"Id_Pers=%1 AND RIGHT(MachDate,14)>%2"_s.arg(
                                                        sqlText(person), sqlText(realTime::before(stamp))),
                                                    .orderBy = u"RIGHT(MachDate,14),Id"_s});
    requireAnswer();
    QStringList others = PeMa::Load(person); // one may have come there before all these records
    const QString now = VarnekUtiCommon::GetNowStamp();
    QList<Departure> departures;
    for (const Tspe &record : records) {
        const QString place = WithoutStamp(record.MachDate), when = StampOf(record.MachDate);
        const bool comesElsewhere = record.InOut != 0 && place != machine && !together.contains(place) &&
                                    (moves || record.Id_Author == person);
        if (when <= stamp) {
            // An OUT is noted as well. This only collects candidates; whether the person is still
            // there is asked below.
            others << place;
        } else if (Plan || (when <= now && place == machine)) {
            // A later record on this machine already says how the stay goes on, so no departure
            // from it is needed.
            break; // planned stays have their own ends
        } else if (comesElsewhere && when <= now) {
            departures.append({machine, when});
            break;
        } else if (comesElsewhere && moves) { // before, by a clock that is ahead or was set back
            // Only records later than now get here. Leaving one second after the coming keeps the
            // OUT behind the IN that it ends.
            departures.append({place, VarnekUtiCommon::StampAfter(when, 1)});
        }
    }
    if (!moves)
        return departures;
    others.removeDuplicates();
    others.removeIf([&](const QString &place) { return place == machine || together.contains(place); });
    // These come from a hash, so the departures have no fixed order by machine or time.
    for (const auto &[place, present] : PersonsOfMachines(stamp, others).asKeyValueRange()) {
        if (present.contains(person))
            departures.append({place, stamp});
    }
    requireAnswer();
    return departures;
}

// --- The snapshot

QList<Tspe::Presence> Tspe::ActPersonsWithInOutPct(const QString &moment, const QString &since) const {
    // A share may have been recorded as long before a record as that one before the moment.
    const QString oldestRecord = realTime::before(since.isEmpty() ? moment : since);
    struct Share {
        QString stamp;
        float share = 0;
    };
    QHash<QString, QHash<QString, Share>> shares; // by machine and person
    QList<Presence> snapshot;
    // Reads back twice as far as the records that are kept. If the program looked back three days,
    // a moment on the 10th would keep records after the 7th, and rows from the 4th on would serve
    // for shares only.
    for (EdbRows rows({.table = code(),
                 .fields = u"MachDate,Id_Pers,`InOut`,OperNames"_s,
                 .where = u"RIGHT(MachDate,14)<="_s + sqlText(moment) + u" AND RIGHT(MachDate,14)>"_s +
                          sqlText(realTime::before(oldestRecord))});
         rows; rows.next()) {
        const QString key = rows.text("MachDate");
        Presence presence{WithoutStamp(key), StampOf(key)};
        auto &ofMachine = shares[presence.machine];
        // Must come before the check below: older rows are dropped from the snapshot, but their
        // shares are needed. It also makes a record's own share count in its own entry.
        ofMachine.insert(rows.text("Id_Pers"), {presence.stamp, float(rows.real("InOut"))});
        if (presence.stamp <= oldestRecord)
            continue;
        presence.persons = rows.text("OperNames").split(u',', Qt::SkipEmptyParts);
        for (const QString &person : presence.persons) {
            const Share share = ofMachine.value(person);
            // With three days again and a limit on the 7th, a record of the 8th accepts a share of
            // the 6th, as that is later than the 5th. An older one counts as 0, and so does a
            // missing one, whose stamp is empty.
            const bool counts = share.stamp > oldestRecord || share.stamp > realTime::before(presence.stamp);
            presence.shares << (counts ? share.share : 0);
        }
        snapshot << presence;
    }
    // The keys' order mixes machines whose ids begin alike.
    std::stable_sort(snapshot.begin(), snapshot.end(), isBefore);
    return snapshot;
}

Tspe::Presence Tspe::ProcessActPersonsWithInOutPctFromMemory(const QString &machine, const QString &moment,
                                                             const QList<Presence> &snapshot) {
    // Needs a snapshot sorted by isBefore. The entry before the first later one is the newest up
    // to the moment; among equal stamps it is the last one, whose place the stable sort has kept.
    // With M1 at 08:00 and 10:00 and M2 at 09:00, M1 at 09:30 finds 08:00. M2 at 08:30 lands on
    // M1's 10:00, another machine, and gives an empty result.
    const auto next = std::upper_bound(snapshot.begin(), snapshot.end(), Presence{machine, moment}, isBefore);
    if (next == snapshot.begin() || std::prev(next)->machine != machine ||
        std::prev(next)->stamp <= realTime::before(moment))
        return {};
    return *std::prev(next);
}
