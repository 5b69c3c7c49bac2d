// Measured values (table SPCD). Those that were taken together are a sample.
#pragma once
#include "core/db/Record.h"

struct Spcd {
    QString Id;
    QString Id2;      // machine-product-program-measure-stamp
    QString SubGroup; // the same in all values of a sample
    QString Id_Author;
    QString PN; // order number
    float Value = 0;
    QString Link;     // comment in the register
    QString Id_Issue; // SPCi

    static constexpr const char *table = "SPCD";
    static constexpr auto columns() {
        return record::columns<Spcd>({{"Id", &Spcd::Id},
                                      {"Id2", &Spcd::Id2},
                                      {"SubGroup", &Spcd::SubGroup},
                                      {"Id_Author", &Spcd::Id_Author},
                                      {"PN", &Spcd::PN},
                                      {"Value", &Spcd::Value},
                                      {"Link", &Spcd::Link, nullptr, ColumnKind::Key},
                                      {"Id_Issue", &Spcd::Id_Issue}});
    }

    struct Sample {
        float average = 0;
        float range = 0; // of single values: how far the one before lies away
        QString stamp;   // of its first value
        QString id2;     // of its latest value
        bool hasIssue = false;
        bool hasLink = false;
    };
    struct Samples {
        QString key;  // machine-product-program-measure
        QString from; // stamp; empty: as far as live records reach back
        QString to;   // stamp, included
        int size = 1; // values of one sample
    };
    // The latest ones, newest first, at most so many. The oldest must be complete.
    static QList<Sample> LoadDataCount(const Samples &wanted, int most);
};
