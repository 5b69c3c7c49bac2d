/*
 * Reads and changes which time usages a machine has and with what settings, under the key
 * machine-time usage. The lists come from usedStates, which joins each setting with its time usage
 * and the description of the next one; Load turns the result into tab-separated rows, and
 * OfferedIds reads those rows again. Single settings are found by key. Changes are sent as change
 * records, and a deletion first asks Mtp2 whether products still depend on the setting.
 */
#include "data/machine/Mtp1.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// Load unpacks this by position, so the order of the members matters.
struct UsedState {
    Mtp1 setting;
    Tius usage;
    QString nextDescription;
};

// The settings of a machine whose time usage exists and has the type, in key order. One question, so that its
// failure can't pass for a machine that uses nothing.
QList<UsedState> usedStates(const QString &machine, int type, const QString &language) {
    // The inner join drops settings whose time usage is gone. The next one is joined loosely,
    // since it may be empty or name no time usage. Because s.* and t.* are read by position, both
    // tables must have just the columns that columns() lists, in that order.
    const auto rows = edb().query(u"SELECT s.*,t.*,n."_s + descColumn(language) +
                                  u" FROM z9mtp1 s JOIN z9tius t ON t.Id=SUBSTRING(s.Id,LOCATE('-',s.Id)+1) "
                                  "LEFT JOIN z9tius n ON n.Id=s.Id_TUNext WHERE "_s +
                                  keyBegins(machine + u'-', u"s.Id"_s) + u" ORDER BY s.Id"_s);
    // Mtp1 lists seven columns, so those of the time usage begin at column 7.
    constexpr int usageColumn = int(record::columnCount<Mtp1>);
    constexpr int nextColumn = usageColumn + int(record::columnCount<Tius>);
    QList<UsedState> states;
    // A failed question skips the loop and gives an empty list.
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        UsedState state;
        // The settings are read before the tests that need them. The prefix is compared again here
        // because the database may match letters more loosely than startsWith does.
        if (record::readJoined(*rows, row, 0, state.setting) &&
            record::readJoined(*rows, row, usageColumn, state.usage) &&
            state.setting.Id.startsWith(machine + u'-') &&
            (type == Mtp1::AllTypes || state.usage.TUType == type)) {
            state.nextDescription = rows->text(row, nextColumn);
            states.append(state);
        }
    }
    return states;
}

bool isGenericState(const QString &id) {
    // Both ends belong to the range of types.
    for (int type = Tius::Production; type <= Tius::Unscheduled; ++type) {
        if (id == modCommon::StateCodeToText(type))
            return true;
    }
    return false;
}

QString nextStatusText(const UsedState &state) {
    const QString &id = state.setting.Id_TUNext;
    if (id.isEmpty())
        return {};
    // A generic state has a translated word in place of the description from the join.
    return id + u'-' + (isGenericState(id) ? VarnekLan::TranslateText(u"Generic"_s) : state.nextDescription);
}

bool findRow(const QString &machine, const QString &timeUsage, Mtp1 &row) {
    return record::loadById(machine + u'-' + timeUsage, row);
}

} // namespace

// --- Lists

QStringList Mtp1::Load(const QString &machine, int type, const QString &language) {
    QList<UsedState> states = usedStates(machine, type, language);
    // Being stable, the sort leaves time usages with equal Order in key order.
    std::stable_sort(states.begin(), states.end(),
                     [](const UsedState &a, const UsedState &b) { return a.usage.Order < b.usage.Order; });
    QStringList rows;
    for (const UsedState &state : std::as_const(states)) {
        const auto &[setting, usage, next] = state;
        const QString &time = setting.ScheTime;
        // OfferedIds picks the id and the type out of the first two cells, so these must keep
        // their place. The time "0630" is shown as "06:30" and repeated raw further on; an order
        // of 42 becomes "00042", so that sorting as text agrees with sorting by number.
        rows << QStringList{usage.Id + u'-' + usage.DescByLang(language),
                            QString::number(usage.TUType),
                            QString::number(setting.MaxTime),
                            nextStatusText(state),
                            QString::number(setting.Propagate),
                            QString::number(setting.WDays),
                            time.isEmpty() ? QString() : time.left(2) + u':' + time.right(2),
                            QString::number(usage.Order).rightJustified(5, u'0'),
                            QString::number(setting.WDays),
                            time,
                            VarnekUtiCommon::FieldToText(setting.ActPct)}
                    .join(u'\t');
    }
    return rows;
}

QStringList Mtp1::LoadIds(const QString &machine, int type) {
    QStringList ids;
    for (const UsedState &state : usedStates(machine, type, {}))
        ids << state.usage.Id;
    // Sorted as text: "10" comes before "9".
    ids.sort();
    return ids;
}

QStringList Mtp1::OfferedIds(const QString &machine, int type) {
    // Loads all types, not just the one asked for: a machine that has settings of other types only
    // is not new and must get an empty list.
    const QStringList rows = Load(machine, AllTypes, {});
    const bool isAnyType = type == AllTypes;
    // A failed question also gives no rows, and must not make the machine look new.
    if (rows.isEmpty() && wasAnswered()) // a new machine may have each
        return columnTexts({.table = u"TiUs"_s,
                            .fields = u"Id"_s,
                            .where = isAnyType ? u"TUType<"_s + QString::number(Tius::Title)
                                               : u"TUType="_s + QString::number(type),
                            .orderBy = u"`Order`"_s});
    QStringList ids;
    for (const QString &row : rows) {
        // "20-Cleaning" gives "20": the id ends at the first hyphen.
        if (isAnyType || row.section(u'\t', 1, 1).toInt() == type)
            ids << row.section(u'-', 0, 0);
    }
    return ids;
}

QStringList Mtp1::GetMachByTU(const QString &timeUsage) {
    QStringList machines;
    // The key is cut at its first hyphen: "M1-20" belongs to time usage 20 and machine M1.
    for (EdbRows rows({.table = u"MTP1"_s,
                 .fields = u"Id"_s,
                 .where = u"SUBSTRING(Id,LOCATE('-',Id)+1)="_s + sqlText(timeUsage)});
         rows; rows.next())
        machines << rows.text("Id").section(u'-', 0, 0);
    return machines;
}

// --- One setting

bool Mtp1::IsRef(const QString &machine, const QString &timeUsage) {
    Mtp1 row;
    return findRow(machine, timeUsage, row);
}

int Mtp1::GetMaxTimeAndNext(const QString &machine, const QString &timeUsage, QString &next, bool &found) {
    Mtp1 row;
    if (!findRow(machine, timeUsage, row))
        return 0;
    // Written only when there is a row, so the caller sets found to false beforehand.
    next = row.Id_TUNext;
    found = true;
    return row.MaxTime;
}

// --- Changes

void Mtp1::TakeOver(const Tius &timeUsage) {
    // Propagation, week days and scheduled time are not taken over and keep what the record has.
    MaxTime = timeUsage.MaxTime;
    Id_TUNext = timeUsage.Id_TUNext;
    ActPct = timeUsage.ActPct;
}

bool Mtp1::Create(QString *error) const {
    return record::sendNew(*this, error);
}

Mtp1::DeleteResult Mtp1::Delete(const QString &machine, const QString &timeUsage) {
    // This check also answers yes when its question fails, so in doubt nothing is deleted.
    if (Mtp2::CheckIfProdForTU(machine, timeUsage))
        return HasProducts;
    const QString id = machine + u'-' + timeUsage;
    const auto remove = [](const QString &table, const QString &key) {
        return VarnekCom::SendChange(u"Del "_s + table + u' ' + key,
                                     ChangeRecord::remove(table).where(u"Id"_s, key));
    };
    // One transaction for all removals: if one can't be sent, the rest are given up too and the
    // answer is NotSent.
    const bool sent = runInTransaction([&] {
        // Its consumption goes with it.
        for (EdbRows rows({.table = u"CoM1"_s, .fields = u"Id"_s, .where = keyBegins(id + u'-')}); rows;
             rows.next()) {
            if (!remove(u"CoM1"_s, rows.text("Id")))
                return false;
        }
        return remove(u"MTP1"_s, id);
    });
    return sent ? Deleted : NotSent;
}
