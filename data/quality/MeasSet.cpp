#include "data/quality/MeasSet.h"

#include "core/db/keyRange.h"

using namespace Qt::StringLiterals;

namespace {

QList<Meas> measuresOf(const QString &idBeginning, const QString &machine) {
    QString where = keyBegins(idBeginning);
    if (!machine.isEmpty())
        where += u" AND Id_Mach="_s + sqlText(machine);
    return record::load<Meas>({.table = u"Meas"_s, .where = where, .orderBy = u"Id"_s});
}

} // namespace

bool MeasSet::LoadById(const QString &product, const QString &program, const QString &measure,
                       const QString &stamp, Meas &found) {
    const QString key = QStringList{product, program, measure, {}}.join(u'-');
    const QList<Meas> latest = record::load<Meas>({.table = u"Meas"_s,
                                                   .where = machineUntil(key, stamp, u"Id"_s),
                                                   .orderBy = u"Id DESC"_s,
                                                   .limit = 1});
    found = latest.value(0, found);
    return !latest.isEmpty();
}

QList<Meas> MeasSet::LoadByProdProgProc(const QString &product, const QString &program,
                                        const QString &machine) {
    return measuresOf(product + u'-' + program + u'-', machine);
}

QStringList MeasSet::LoadByProductAndProcess(const QString &product, const QString &machine) {
    QStringList texts;
    const QList<Meas> measures = measuresOf(product + u'-', machine);
    for (const Meas &measure : measures) {
        const QString key = measure.Id.section(u'-', 1, 2) + u'-';
        if (!texts.isEmpty() && texts.last().startsWith(key))
            texts.removeLast(); // an earlier version, which may have had another name
        texts << key + measure.Desc;
    }
    return texts;
}
