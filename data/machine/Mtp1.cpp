#include "data/machine/Mtp1.h"

#include "comm/VarnekCom.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"

using namespace Qt::StringLiterals;

namespace {

struct UsedState {
    Mtp1 setting;
    Tius usage;
};

using Outline = QHash<QString, Tius>;

Outline wholeOutline() {
    Outline outline;
    for (const Tius &usage : record::load<Tius>({.table = u"TiUs"_s}))
        outline.insert(usage.Id, usage);
    return outline;
}

// The settings of a machine whose time usage exists and has the type, in key order.
QList<UsedState> usedStates(const QString &machine, int type, const Outline &outline) {
    QList<UsedState> states;
    for (const Mtp1 &setting : record::load<Mtp1>({.table = u"MTP1"_s, .where = keyBegins(machine + u'-')})) {
        const auto usage = outline.constFind(setting.Id.section(u'-', 1));
        const bool own = setting.Id.section(u'-', 0, 0) == machine;
        if (own && usage != outline.constEnd() && (type == Mtp1::AllTypes || usage->TUType == type))
            states.append({setting, *usage});
    }
    return states;
}

bool isGenericState(const QString &id) {
    for (int type = Tius::Production; type <= Tius::Unscheduled; ++type) {
        if (id == modCommon::StateCodeToText(type))
            return true;
    }
    return false;
}

QString nextStatusText(const QString &id, const Outline &outline, const QString &language) {
    if (id.isEmpty())
        return {};
    return id + u'-' +
           (isGenericState(id) ? VarnekLan::TranslateText(u"Generic"_s)
                               : outline.value(id).DescByLang(language));
}

bool findRow(const QString &machine, const QString &timeUsage, Mtp1 &row) {
    return record::loadById(machine + u'-' + timeUsage, row);
}

} // namespace

QString Mtp1::Properties() {
    return u"id,description,statustype,maxtime,next_status,propagate,week_days,scheduledtime,order,activity"_s
        .replace(u',', u'\t');
}

// --- Lists

QStringList Mtp1::Load(const QString &machine, int type, const QString &language) {
    const Outline outline = wholeOutline();
    QList<UsedState> states = usedStates(machine, type, outline);
    std::stable_sort(states.begin(), states.end(),
                     [](const UsedState &a, const UsedState &b) { return a.usage.Order < b.usage.Order; });
    QStringList rows;
    for (const auto &[setting, usage] : std::as_const(states)) {
        const QString &time = setting.ScheTime;
        rows << QStringList{usage.Id + u'-' + usage.DescByLang(language),
                            QString::number(usage.TUType),
                            QString::number(setting.MaxTime),
                            nextStatusText(setting.Id_TUNext, outline, language),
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
    for (const UsedState &state : usedStates(machine, type, wholeOutline()))
        ids << state.usage.Id;
    ids.sort();
    return ids;
}

QStringList Mtp1::GetMachByTU(const QString &timeUsage) {
    QStringList machines;
    for (EdbRows rows({.table = u"MTP1"_s,
                 .fields = u"Id"_s,
                 .where = u"SUBSTRING(Id,LOCATE('-',Id)+1)="_s + sqlText(timeUsage)});
         rows; rows.next())
        machines << rows.text("Id").section(u'-', 0, 0);
    return machines;
}

// --- One setting

QString Mtp1::GetId_TUNext(const QString &machine, const QString &timeUsage) {
    Mtp1 row;
    return findRow(machine, timeUsage, row) ? row.Id_TUNext : QString();
}

bool Mtp1::MyTimeUsageIsExcess(const QString &timeUsage) {
    for (EdbRows rows(
             {.table = u"MTP1"_s, .fields = u"Id_TUNext"_s, .where = u"Id_TUNext="_s + sqlText(timeUsage)});
         rows; rows.next()) {
        if (rows.text("Id_TUNext") == timeUsage)
            return true;
    }
    return false;
}

bool Mtp1::IsRef(const QString &machine, const QString &timeUsage) {
    Mtp1 row;
    return findRow(machine, timeUsage, row);
}

int Mtp1::GetMaxTimeAndNext(const QString &machine, const QString &timeUsage, QString &next, bool &found) {
    Mtp1 row;
    if (!findRow(machine, timeUsage, row))
        return 0;
    next = row.Id_TUNext;
    found = true;
    return row.MaxTime;
}

bool Mtp1::GetRecordById(const QString &id) {
    return record::loadById(id, *this);
}

// --- Changes

bool Mtp1::Create(QString *error) const {
    return VarnekCom::SendChange(u"New MTP1 "_s + Id, record::insertion(*this), error);
}

Mtp1::DeleteResult Mtp1::Delete(const QString &machine, const QString &timeUsage) {
    if (Mtp2::CheckIfProdForTU(machine, timeUsage))
        return HasProducts;
    const QString id = machine + u'-' + timeUsage;
    const auto remove = [](const QString &table, const QString &key) {
        return VarnekCom::SendChange(u"Del "_s + table + u' ' + key,
                                     ChangeRecord::remove(table).where(u"Id"_s, key));
    };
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
