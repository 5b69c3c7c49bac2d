/*
 * Reads and changes which machines stand in which area, and which of them represents it. Some
 * reads join the current person's machines or areas, while those through links see all relations.
 * The updates and Create run in one transaction: checks first, then a removal where one is needed,
 * then the inserts, each step only if the one before succeeded, with the reason for a refusal in
 * message.
 */
#include "data/area/LiMa.h"

#include "comm/VarnekCom.h"
#include "core/common/Pieces.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/area/links.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

const links::Table relations = links::tableOf<LiMa>();

// A condition that keeps what the current person is related to.
QString ofPerson(const QString &relation, const QString &column) {
    // One call of arg fills in all values, so markers inside an inserted text are not replaced.
    // With z9pema and Id_Mach the second half reads z9pema.Id_Mach=z9lima.Id_Mach.
    return u"%1.Id_Pers=%2 AND %1.%3=z9lima.%3"_s.arg(relation, sqlText(program().person.Id), column);
}

EdbQuery visibleMachines(const QString &condition) {
    // Super administrators get no exception here: a machine without a relation in PeMa stays out.
    // The sorting by the machine's Order, then Id, is also that of the lists that byLine builds.
    return {.table = u"LiMa"_s,
            .fields = u"z9lima.Id_Line,z9lima.Id_Mach,z9lima.IsRepresent,z9mach.Desc"_s,
            .where = condition,
            .join1 = u"PeMa"_s,
            .whereJoin1 = ofPerson(u"z9pema"_s, u"Id_Mach"_s),
            .join2 = u"Mach"_s,
            .whereJoin2 = u"z9mach.Id=z9lima.Id_Mach"_s,
            .orderBy = u"z9mach.Order,z9mach.Id"_s};
}

QHash<QString, QList<LiMa>> byLine(const EdbQuery &query) {
    QHash<QString, QList<LiMa>> machines;
    for (const LiMa &relation : record::load<LiMa>(query))
        machines[relation.Id_Line.toUpper()] << relation;
    return machines;
}

EdbQuery visibleLines(const QString &machine) {
    return {.table = u"LiMa"_s,
            .fields = u"z9lima.Id_Line"_s,
            .where = u"z9lima.Id_Mach="_s + sqlText(machine),
            .join1 = u"PeLi"_s,
            .whereJoin1 = ofPerson(u"z9peli"_s, u"Id_Line"_s)};
}

// The first of a record's relations, when that is another one. No answer permits nothing: it throws.
bool firstIsAnother(const QStringList &related, const QString &id, QString &another) {
    // The list was read while the arguments were evaluated, so this judges that read; an
    // unanswered one could otherwise pass for no relation.
    requireAnswer();
    another = related.value(0);
    return !related.isEmpty() && another != id;
}

bool representsAnother(const QString &line, const QString &machine, QString &message) {
    QString area;
    if (!firstIsAnother(links::firstsOf(relations, machine), line, area))
        return false;
    message = VarnekLan::GetMessageText(u"ProcessIsRepresentantOf"_s, machine, area);
    return true;
}

// Looks at both sides, first the machine's areas, then the area's machines. No relation at all, or
// the given one in first place, is no obstacle; message is set only on refusal.
bool canRepresent(const QString &line, const QString &machine, QString &message) {
    if (representsAnother(line, machine, message))
        return false;
    QString other;
    if (!firstIsAnother(links::secondsOf(relations, line), machine, other))
        return true;
    message = VarnekLan::GetMessageText(u"AreaIsRepresentedBy"_s, line, other);
    return false;
}

bool insert(const LiMa &relation, QString &message) {
    return record::sendCreation(
        u"New LiMa "_s + relation.Id_Mach, record::insertion(relation),
        {.table = u"LiMa"_s,
         .where = u"Id_Line=%1 AND Id_Mach=%2"_s.arg(sqlText(relation.Id_Line), sqlText(relation.Id_Mach))},
        relation.Id_Line + u'-' + relation.Id_Mach, &message);
}

// Checks, removes with the given step and relates anew.
template <typename Removal>
bool relate(const LiMa &relation, QString &message, const Removal &removal) {
    return runInTransaction(
        [&] {
            // The check must come before the removal, which may delete the very relations it
            // reads. A relation that doesn't represent needs no check.
            return (!relation.IsRepresent || canRepresent(relation.Id_Line, relation.Id_Mach, message)) &&
                   removal() && insert(relation, message);
        },
        &message);
}

} // namespace

QString LiMa::Properties() {
    return u"process\tdescription\tisrepresent"_s;
}

// --- Reading

QStringList LiMa::Load(const QString &line, bool withDescriptions, QString &represent) {
    QStringList machines;
    for (EdbRows rows(visibleMachines(u"z9lima.Id_Line="_s + sqlText(line))); rows; rows.next()) {
        machines << rows.text("Id_Mach") + (withDescriptions ? u'\t' + rows.text("Desc") : QString());
        // represent gets the whole entry, with tab and description if those are wanted, and keeps
        // the caller's value when no machine represents the area.
        if (rows.integer("IsRepresent") == 1)
            represent = machines.last();
    }
    return machines;
}

QHash<QString, QList<LiMa>> LiMa::Machines(const QStringList &lines) {
    return byLine(visibleMachines(u"z9lima.Id_Line IN ("_s + sqlTextList(lines) + u')'));
}

QHash<QString, QList<LiMa>> LiMa::Machines() {
    return byLine(visibleMachines({}));
}

QStringList LiMa::LoadByLine(const QString &line) {
    return links::secondsOf(relations, line);
}

QStringList LiMa::LoadWithin(const QString &line) {
    QStringList machines;
    // A machine that stands in two of these areas is listed twice.
    for (const QString &area : modCommon::AreasWithin({}, line))
        machines << LoadByLine(area);
    return machines;
}

QStringList LiMa::MachineGetLines(const QString &machine) {
    return columnTexts(visibleLines(machine), "Id_Line");
}

QString LiMa::AreaOfOrders(const QString &machine, const QString &line) {
    const QStringList lines = machine.isEmpty() ? QStringList() : MachineGetLines(machine);
    // For a machine in A1 and A2, A2 stays A2 and A3 becomes A1. Without a machine, or if the
    // person may use none of its areas, the given area stands.
    return lines.isEmpty() || lines.contains(line, Qt::CaseInsensitive) ? line : lines.first();
}

QString LiMa::MachineGetLineAndDesc(const QString &machine) {
    EdbQuery query = visibleLines(machine);
    query.fields += u",z9line.Desc"_s;
    query.join2 = u"Line"_s;
    query.whereJoin2 = u"z9line.Id=z9lima.Id_Line"_s;
    query.limit = 1;
    const EdbRows rows(query);
    return rows ? rows.text("Id_Line") + u'-' + rows.text("Desc") : QString();
}

bool LiMa::MachineBelongsToLine(bool superAdmin, const QString &machine, const QString &filterAreas) {
    const QStringList areas = links::ids(filterAreas);
    // An empty filter means no area, not all areas.
    if (areas.isEmpty())
        return false;
    EdbQuery query = {
        .table = u"LiMa"_s, .fields = u"z9lima.Id_Line"_s, .where = u"z9lima.Id_Mach="_s + sqlText(machine)};
    // What is asked is the right to the machine, not the one to the area.
    if (!superAdmin) {
        query.join1 = u"PeMa"_s;
        query.whereJoin1 = ofPerson(u"z9pema"_s, u"Id_Mach"_s);
    }
    for (EdbRows rows(query); rows; rows.next()) {
        if (Pieces::FindInStrList(rows.text("Id_Line"), areas) >= 0)
            return true;
    }
    return false;
}

// --- Changes

bool LiMa::UpdateByArea(const QString &line, const QString &machines, const QString &represent,
                        bool updateRepresent, QString &message) {
    return runInTransaction(
        [&] {
            if (!updateRepresent && !represent.isEmpty() && representsAnother(line, represent, message))
                return false;
            if (!links::removeFirst(relations, line, &message))
                return false;
            const QStringList ids = links::ids(machines);
            // The first insert that fails ends the loop and makes the whole step fail. An empty
            // list leaves the area without machines. If represent is not in the list, letter for
            // letter, no relation gets the flag.
            return std::all_of(ids.begin(), ids.end(), [&](const QString &machine) {
                return insert({line, machine, machine == represent}, message);
            });
        },
        &message);
}

bool LiMa::UpdateByProcess(const QString &line, const QString &machine, bool isRepresent, QString &message) {
    // Removes the machine from all its areas, so that the given one is its only area afterwards.
    return relate({line, machine, isRepresent}, message,
                  [&] { return links::removeSecond(relations, machine, &message); });
}

bool LiMa::UpdateOne(const QString &line, const QString &machine, bool isRepresent, QString &message) {
    // Trimmed once, so that the removal and the insert mean the same pair; the machine's other
    // areas stay.
    const LiMa relation = {line.trimmed(), machine.trimmed(), isRepresent};
    return relate(relation, message,
                  [&] { return links::remove(relations, {relation.Id_Line}, {relation.Id_Mach}, &message); });
}

bool LiMa::Create(const QString &line, const QString &machine, bool isRepresent, QString &message) {
    // Nothing is to be removed, so the removal step just reports success.
    return relate({line.trimmed(), machine.trimmed(), isRepresent}, message, [] { return true; });
}

bool LiMa::DeleteByLine(const QString &line, QString *error) {
    return links::removeFirst(relations, line, error);
}

bool LiMa::DeleteByMach(const QString &machine) {
    return links::removeSecond(relations, machine);
}
