// Mean time between failures, to repair, and number of failures of a machine (table MTB2), for the periods of
// Oees.
#pragma once
#include "core/db/Record.h"

struct Mach;

struct Mtb2 {
    QString Id; // machine
    qint32 MTBF0 = 0;
    qint32 MTBF1 = 0;
    qint32 MTBF2 = 0;
    qint32 MTBF3 = 0;
    qint32 MTBF4 = 0;
    qint32 MTBF5 = 0;
    qint32 MTTR0 = 0;
    qint32 MTTR1 = 0;
    qint32 MTTR2 = 0;
    qint32 MTTR3 = 0;
    qint32 MTTR4 = 0;
    qint32 MTTR5 = 0;
    qint32 MTBFQ0 = 0;
    qint32 MTBFQ1 = 0;
    qint32 MTBFQ2 = 0;
    qint32 MTBFQ3 = 0;
    qint32 MTBFQ4 = 0;
    qint32 MTBFQ5 = 0;
    QString MTBFLastUpdate;

    static constexpr const char *table = "MTB2";
    static constexpr auto columns() {
        return record::columns<Mtb2>({{"Id", &Mtb2::Id},         {"MTBF0", &Mtb2::MTBF0},
                                      {"MTBF1", &Mtb2::MTBF1},   {"MTBF2", &Mtb2::MTBF2},
                                      {"MTBF3", &Mtb2::MTBF3},   {"MTBF4", &Mtb2::MTBF4},
                                      {"MTBF5", &Mtb2::MTBF5},   {"MTTR0", &Mtb2::MTTR0},
                                      {"MTTR1", &Mtb2::MTTR1},   {"MTTR2", &Mtb2::MTTR2},
                                      {"MTTR3", &Mtb2::MTTR3},   {"MTTR4", &Mtb2::MTTR4},
                                      {"MTTR5", &Mtb2::MTTR5},   {"MTBFQ0", &Mtb2::MTBFQ0},
                                      {"MTBFQ1", &Mtb2::MTBFQ1}, {"MTBFQ2", &Mtb2::MTBFQ2},
                                      {"MTBFQ3", &Mtb2::MTBFQ3}, {"MTBFQ4", &Mtb2::MTBFQ4},
                                      {"MTBFQ5", &Mtb2::MTBFQ5}, {"MTBFLastUpdate", &Mtb2::MTBFLastUpdate}});
    }

    // The colour of a machine's figures against its limits, and their text: "412 min (3×)". Without figures
    // the text stays as it is.
    int GetMTBFColor(const Mach &machine, int period, QString &label) const;
};
