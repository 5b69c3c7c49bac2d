// Failures of a machine by cause, and when the next one is to be expected (table MTBF).
#pragma once
#include "core/db/Record.h"

struct Mtbf {
    QString Id;           // machine-time usage-product; no product: all
    qint64 MTBFSecs = 0;  // between failures, all together
    qint32 MTBFCount = 0; // failures
    qint64 MTTRSecs = 0;  // repairs, all together
    QString Last;         // failure
    QString Upd;          // computed

    static constexpr const char *table = "MTBF";
    static constexpr auto columns() {
        return record::columns<Mtbf>({{"Id", &Mtbf::Id},
                                      {"MTBFSecs", &Mtbf::MTBFSecs},
                                      {"MTBFCount", &Mtbf::MTBFCount},
                                      {"MTTRSecs", &Mtbf::MTTRSecs},
                                      {"Last", &Mtbf::Last},
                                      {"Upd", &Mtbf::Upd}});
    }

    // Of the whole machine: adds the failures, and raises the times to the longest.
    struct Totals {
        qint32 failures = 0;
        qint64 longestBetween = 0; // seconds
        qint64 longestRepair = 0;
    };
    static void GetMTBFAndMTTR(const QString &machine, Totals &totals);
    // Rows in the order in which the next failures are expected: cause, failures, minutes between them and of
    // a repair, next and last failure. `updated` becomes the latest computation. ofProduct: only those with
    // this product.
    static QStringList GetRecord(const QString &machine, const QString &product, bool ofProduct,
                                 QString &updated);
    // Minutes; none before the second failure.
    struct Times {
        double between = 0;
        double repair = 0;
    };
    std::optional<Times> Minutes() const;
    static std::optional<Times> TimesOf(const QString &machine, const QString &timeUsage); // of any product
    static bool EmptyTable(const QString &machine); // is nothing known of it?
};
