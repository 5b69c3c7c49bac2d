// Measured values (table SPCD). Those that were taken together are a sample.
#pragma once
#include "core/db/Record.h"

#include <functional>

struct Meas;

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
        int size = 0; // how many values it has
        float average = 0;
        float range = 0; // of single values: how far the one before lies away
        QString stamp;   // of its first value
        QString id2;     // of its latest value
        QString subGroup;
        bool hasIssue = false;
        bool hasLink = false;
    };
    struct Samples {
        QString key;  // machine-product-program-measure
        QString from; // stamp, also of what is history; empty: as far as live records reach back
        QString to;   // stamp, included
        int size = 1; // of most samples: so many values are read at first
    };
    // The latest ones that began in the period, newest first, at most so many.
    static QList<Sample> LoadDataCount(const Samples &wanted, int most);

    QString part(int place) const { return Id2.section(u'-', place, place); } // 0 machine to 4 stamp
    static QString GetId2(const QString &id); // empty when there is no such value
    // Which of these samples, each named by an Id2, have values already.
    static QStringList AlreadyTaken(const QStringList &id2s);
    // The values of the first of some alerts, whose Id2s are joined by ";".
    static QList<Spcd> LoadDataById2s(const QString &alerts);
    // Those of one sample, by the Id2 of its latest value.
    static QList<Spcd> LoadSample(const QString &id2, const QString &subGroup);
    // Those from a stamp up to, not including, another, whose Id2 begins with these whole parts; also what is
    // history.
    struct Row;
    static QList<Row> GetData(const QString &beginning, const QString &from, const QString &to);

    // What of the product was measured on the machine until a moment; of several programs the last one by
    // name. False: nothing, and both stay as they are.
    static bool MachineActPrgMea(const QString &machine, const QString &stamp, const QString &product,
                                 QString &program, QString &measure);
    // Minutes that the machine has produced since the last sample, whose key begins with the beginning
    // ("machine-product-program-measure-"); 0 without one. Nobody needs to know more than a fifth above
    // `every`.
    static int GetProduction(const QString &beginning, const QString &now, const QString &machine, int every);

    // The latest averages, newest first, drift away: asks the operator why. The version that holds on the
    // machine at that moment judges them; the given one where there is none. The key is
    // machine-product-program-measure.
    static void CheckTendency(const QString &key, const QString &stamp, Meas measure,
                              const QList<float> &averages);
    // Asks until there is a word, and sends it to who answers for it, with a link to the latest value; the
    // windows put it in.
    using Question = std::function<void(const QString &machine, const QString &subject, const QString &prompt,
                                        int level, const QString &link)>;
    static Question askWhy;
};

struct Spcd::Row : Spcd {
    QString issue;      // code and description
    bool isOld = false; // it has gone to history, where nobody changes it any more
};
