// Lists of what is measured.
#pragma once
#include "data/quality/Meas.h"

struct MeasSet {
    // The version that holds at that moment; false when there is none.
    static bool LoadById(const QString &product, const QString &program, const QString &measure,
                         const QString &stamp, Meas &found);
    // All versions, in the order of their ids.
    static QList<Meas> LoadByProdProgProc(const QString &product, const QString &program,
                                          const QString &machine);
    // Program, measure and description, joined by "-", each once. An empty machine: any.
    static QStringList LoadByProductAndProcess(const QString &product, const QString &machine);
};
