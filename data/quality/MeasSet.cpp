/*
 * Reads versions of measure settings and finds the one that holds at a moment. A single measure is
 * resolved by the database, which returns the newest id up to the stamp; lists are read whole by
 * the beginning of their ids and reduced in memory by InForce(). Both rely on stamps that sort as
 * text in order of time.
 */
#include "data/quality/MeasSet.h"

#include "core/db/keyRange.h"

#include <QMap>

using namespace Qt::StringLiterals;

namespace {

bool loadLatest(const QString &measure, const QString &stamp, const QString &machineCondition, Meas &found) {
    const QList<Meas> latest =
        record::load<Meas>({.table = u"Meas"_s,
                            .where = machineUntil(measure + u'-', stamp, u"Id"_s) + machineCondition,
                            .orderBy = u"Id DESC"_s,
                            .limit = 1});
    // Without a row the caller's record is its own default and stays unchanged. Callers that must
    // tell no version from no answer call requireAnswer() afterwards.
    found = latest.value(0, found);
    return !latest.isEmpty();
}

QString onMachine(const QString &machine) {
    return u" AND Id_Mach="_s + sqlText(machine);
}

} // namespace

bool MeasSet::LoadById(const QString &product, const QString &program, const QString &measure,
                       const QString &stamp, Meas &found) {
    return loadLatest(QStringList{product, program, measure}.join(u'-'), stamp, {}, found);
}

bool MeasSet::LoadOnMachine(const QString &key, const QString &stamp, Meas &found) {
    // M-P-G-D is split into machine M and the id beginning P-G-D.
    return loadLatest(key.section(u'-', 1), stamp, onMachine(key.section(u'-', 0, 0)), found);
}

QList<Meas> MeasSet::LoadByProdProgProc(const QString &product, const QString &program,
                                        const QString &machine) {
    // The closing hyphen keeps program G1 from also finding G10. LoadVersions() passes program and
    // measure as one text, so the same line gives P-G-D- for it.
    const QString beginning = product + u'-' + (program.isEmpty() ? QString() : program + u'-');
    return record::load<Meas>(
        {.table = u"Meas"_s,
         .where = keyBegins(beginning) + (machine.isEmpty() ? QString() : onMachine(machine)),
         .orderBy = u"Id"_s});
}

QList<Meas> MeasSet::InForce(const QList<Meas> &versions, const QString &stamp) {
    QMap<QString, Meas> latest;
    for (const Meas &version : versions) {
        const QString since = VarnekUtiCommon::StampOf(version.Id);
        if (!stamp.isEmpty() && since > stamp)
            continue;
        // A new key inserts an empty record, whose empty Id marks that no version was chosen yet.
        // Ids that differ only in case share one entry.
        Meas &known = latest[VarnekUtiCommon::WithoutStamp(version.Id).toUpper()]; // as for the database
        if (known.Id.isEmpty() || VarnekUtiCommon::StampOf(known.Id) < since)
            known = version;
    }
    return latest.values();
}

QStringList MeasSet::LoadByProductAndProcess(const QString &product, const QString &machine) {
    QStringList texts;
    // Sections 1 and 2 of P-G-D-<stamp> are G-D, to which the description is added.
    for (const Meas &measure : LoadByProdProgForCombos(product, {}, machine, {}))
        texts << measure.Id.section(u'-', 1, 2) + u'-' + measure.Desc;
    return texts;
}
