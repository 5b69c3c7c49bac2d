// Lists of what is measured.
#pragma once
#include "data/quality/Meas.h"

struct MeasSet {
    // The version that holds at that moment; false when there is none, and the record stays as it is.
    static bool LoadById(const QString &product, const QString &program, const QString &measure,
                         const QString &stamp, Meas &found);
    // The same among the versions of one machine: its limits, field and validations count there. The key is
    // machine-product-program-measure.
    static bool LoadOnMachine(const QString &key, const QString &stamp, Meas &found);
    // All versions of one measure, oldest first.
    static QList<Meas> LoadVersions(const QString &product, const QString &program, const QString &measure) {
        return LoadByProdProgProc(product, program + u'-' + measure, {});
    }
    // All versions, in the order of their ids. An empty program or machine: any.
    static QList<Meas> LoadByProdProgProc(const QString &product, const QString &program,
                                          const QString &machine);
    // One version of each measure: that of the moment, or the newest without a stamp.
    static QList<Meas> LoadByProdProgForCombos(const QString &product, const QString &program,
                                               const QString &machine, const QString &stamp) {
        return InForce(LoadByProdProgProc(product, program, machine), stamp);
    }
    static QList<Meas> InForce(const QList<Meas> &versions, const QString &stamp);
    // Program, measure and description, joined by "-", each once. An empty machine: any.
    static QStringList LoadByProductAndProcess(const QString &product, const QString &machine);
};
