#include "console/document/monitorRows.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/statements.h"

using namespace Qt::StringLiterals;

namespace console {

MonitorSubjects LoadMachineSignalLists(const QString &machine) {
    MonitorSubjects subjects;
    const auto calculation = database::query(
        u"SELECT c.Vars FROM z9mach m JOIN z9calc c ON c.Id=m.Id_Calc WHERE m.Id=?"_s, {machine});
    if (calculation->rowCount() > 0) {
        subjects.indicators.removeLast();
        for (const QString &variable : calculation->text(0, 0).split(u',', Qt::SkipEmptyParts))
            subjects.indicators << variable.trimmed();
    }
    // "machine-type-stamp"
    subjects.consumptionTypes =
        database::query(u"SELECT DISTINCT SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',2),'-',-1) FROM z9comp "
                        "WHERE %1 ORDER BY 1"_s.arg(keyBegins(machine + u'-')))
            ->texts(0);
    // "product-program", and "product-program-measure-stamp"
    subjects.programs =
        database::query(u"SELECT DISTINCT CONCAT(SUBSTRING_INDEX(p.Id,'-',-1),'-',p.`Desc`) FROM z9meas m "
                        "JOIN z9prpg p ON p.Id=SUBSTRING_INDEX(m.Id,'-',2) WHERE m.Id_Mach=? ORDER BY 1"_s,
                        {machine})
            ->texts(0);
    subjects.measures =
        database::query(u"SELECT DISTINCT CONCAT(SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',-2),'-',1),'-',"
                        "`Desc`) FROM z9meas WHERE Id_Mach=? ORDER BY 1"_s,
                        {machine})
            ->texts(0);
    return subjects;
}

QList<Moni> loadMonitors() {
    QList<Moni> monitors = record::load<Moni>({.table = u"Moni"_s, .orderBy = u"Id"_s});
    requireAnswer();
    return monitors;
}

namespace {

// What people enter, by column.
QList<std::pair<QString, QVariant>> enteredValues(const Moni &monitor) {
    static const QSet<QByteArrayView> kept{"Id",  "ValWrite", "UpdWrite", "UpdWritten", "Val",     "Upd",
                                           "mls", "LastRef",  "ValSent",  "UpdSent",    "mlsSent", "Since"};
    QList<std::pair<QString, QVariant>> values;
    record::forEachColumn<Moni>([&](const auto &column) {
        if (kept.contains(column.name))
            return;
        const QString name = u'`' + QString::fromLatin1(column.name) + u'`';
        const auto &value = monitor.*column.member;
        if constexpr (std::is_integral_v<std::decay_t<decltype(value)>>)
            values.append({name, qint64(value)});
        else
            values.append({name, value});
    });
    return values;
}

} // namespace

int insertMonitor(const Moni &monitor) {
    QStringList names, places;
    QVariantList values;
    for (const auto &[name, value] : enteredValues(monitor)) {
        names << name;
        places << u"?"_s;
        values << value;
    }
    database::execute(u"INSERT INTO z9moni (%1) VALUES (%2)"_s.arg(names.join(u','), places.join(u',')),
                      values);
    return database::query(u"SELECT LAST_INSERT_ID()"_s)->text(0, 0).toInt();
}

void updateMonitor(const Moni &former, const Moni &monitor) {
    const auto before = enteredValues(former), now = enteredValues(monitor);
    QStringList assignments;
    QVariantList values;
    for (qsizetype i = 0; i < now.size(); ++i) {
        if (now[i] == before[i])
            continue;
        assignments << now[i].first + u"=?"_s;
        values << now[i].second;
    }
    if (!assignments.isEmpty())
        database::execute(u"UPDATE z9moni SET %1 WHERE Id=?"_s.arg(assignments.join(u',')),
                          values << monitor.Id);
}

void deleteMonitor(int id) {
    for (const char *table : {"z9viar WHERE Id_Moni", "z9visi WHERE Id_Moni", "z9moni WHERE Id"})
        database::execute(u"DELETE FROM %1=?"_s.arg(QLatin1StringView(table)), {id});
}

bool IsDuplicateMonitor(const Moni &monitor) {
    const auto found = database::query(
        u"SELECT Id FROM z9moni WHERE Host=? AND Id_Vendor=? AND Qn=? AND Id_CoTy=? AND OpcServer=? AND "
        "Item=? AND Topic=? AND PType=? AND Id_Mach=? ORDER BY Id LIMIT 1"_s,
        {monitor.Host, int(monitor.Id_Vendor), int(monitor.Qn), monitor.Id_CoTy, monitor.OpcServer,
         monitor.Item, monitor.Topic, int(monitor.PType), monitor.Id_Mach});
    return found->rowCount() > 0 && found->text(0, 0).toInt() != monitor.Id;
}

} // namespace console
