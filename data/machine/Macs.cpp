/*
 * Reads the states of machines as records, as lines of text or as single columns, and turns them
 * to and from JSON. Names, types and rows are taken from the one column list of the record, so a
 * column added there turns up in each of them. Rows are created and deleted through
 * VarnekCom::SendChange, not by a statement made here.
 */
#include "data/machine/Macs.h"

#include "comm/VarnekCom.h"
#include "data/recordJson.h"

using namespace Qt::StringLiterals;

namespace {

// Properties and FieldTypes both build on this list, so they agree in number. The order is what
// readers of the lists see: planning with description gives next_id_tu, next_tu,
// next_id_tu_datetime, next_id_tu_endtime.
QStringList extraNames(const Macs::Extras &extras) {
    QStringList names;
    if (extras.description)
        names << u"process"_s << u"status"_s << u"result"_s;
    if (extras.area)
        names << u"areas"_s;
    if (extras.fields)
        names << u"fields"_s;
    if (extras.planning) {
        names << u"next_id_tu"_s;
        if (extras.description)
            names << u"next_tu"_s;
        names << u"next_id_tu_datetime"_s << u"next_id_tu_endtime"_s;
    }
    if (extras.shift)
        names << u"shift_start"_s;
    return names;
}

// One column of a machine's row; empty without a row.
QString columnText(const QString &machine, const QString &column) {
    const EdbRows rows(
        {.table = u"Macs"_s, .fields = column, .where = u"Id="_s + sqlText(machine), .limit = 1});
    // A missing row and an empty column look the same to the caller.
    return rows ? rows.text(column) : QString();
}

} // namespace

QString Macs::Properties(const Extras &extras) {
    return (record::columnNames<Macs>() + extraNames(extras)).join(u'\t');
}

QString Macs::FieldTypes(const Extras &extras) {
    QStringList types;
    record::forEachColumn<Macs>([&](const auto &column) {
        using Member = typename std::decay_t<decltype(column)>::Type;
        // Decided from the member's C++ type: texts are String, and whatever else a column holds,
        // whole or with a fraction, is Number.
        types << (std::is_same_v<Member, QString> ? u"String"_s : u"Number"_s);
    });
    // One "String" for each extra column: planning alone adds three, with description seven.
    types.append(QStringList(extraNames(extras).size(), u"String"_s));
    return types.join(u'\t');
}

bool Macs::GetRecordById(const QString &machine) {
    return record::loadById(machine, *this);
}

QStringList Macs::Load(const QString &machine) {
    QStringList rows;
    // An empty id leaves out the condition, so the rows of all machines come.
    for (const Macs &state : record::load<Macs>(
             {.table = u"Macs"_s, .where = machine.isEmpty() ? QString() : u"Id="_s + sqlText(machine)}))
        rows << record::texts(state, record::Numbers::Plain).join(u'\t');
    return rows;
}

QStringList Macs::LoadId(const QStringList &machines) {
    if (machines.isEmpty())
        return {};
    const QStringList known = columnTexts(
        {.table = u"Macs"_s, .fields = u"Id"_s, .where = u"Id IN ("_s + sqlTextList(machines) + u')'});
    QStringList found = machines;
    // Filtering the given list, not returning the query's, keeps the caller's order and repeated
    // ids. The comparison minds upper and lower case, so an id must be spelt as in the table.
    found.removeIf([&](const QString &id) { return !known.contains(id); });
    return found;
}

QString Macs::GetRecordTimeUsageSince(const QString &machine) {
    return columnText(machine, u"Id_TUSince"_s);
}

QString Macs::GetRecordPNAct(const QString &machine) {
    return columnText(machine, u"PN"_s);
}

void Macs::MaxMacs(const Macs &other) {
    // Walks the columns of the base SignalRoles only, which is why GQT_Col, a member of Macs
    // itself, isn't touched. Roles 2 and 5 give 5; a lower one in the other record changes
    // nothing.
    record::forEachColumn<SignalRoles>([&](const auto &column) {
        this->*column.member = std::max(this->*column.member, other.*column.member);
    });
}

bool Macs::Create(const QString &machine) {
    // Only the key is given; the station writes the other columns later. The result tells whether
    // the change was accepted for sending.
    return VarnekCom::SendChange(u"New Macs "_s + machine, ChangeRecord::insert(u"Macs"_s).key(machine));
}

void Macs::DeleteByMach(const QString &machine) {
    VarnekCom::SendChange(u"D Macs"_s, ChangeRecord::remove(u"Macs"_s).where(u"Id"_s, machine));
}

QString Macs::ExportToJSON() const {
    return record::toJson(*this);
}

void Macs::ImportFromJSON(const QString &json) {
    record::fromJson(json, *this);
}
