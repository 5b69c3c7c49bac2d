// Productions (table TSPR): every quantity that a machine made, and every change of what it makes.
#pragma once
#include "core/db/Record.h"
#include "data/record/stockTotals.h"

struct Tspr {
    QString Id;        // production record: stamp, three letters, device
    QString MachDate;  // machine and stamp
    QString PN;        // order number (Sche.OrderId), empty none
    QString Id_Prod;   // product
    double Qa = 0;     // first raw quantity
    double Qb = 0;     // second raw quantity
    double Qc = 0;     // third raw quantity
    double Qt = 0;     // quantity that totals use, base units
    QString Id_Author; // person who created it, or CENTRAL
    QString Created;   // creation stamp
    QString Id_Mod;    // person of the last change, empty never
    QString Modified;  // stamp of the last change, empty never
    QString Link;      // message about it: Regi and its id
    quint8 Paused = 0; // 0 normal,1 paused,2 product or fields changed,3 goes on
    QString Id_Paused; // record of the pause, empty none
    QString Id_Sync;   // ERP id; leading * refused, empty not reported

    static constexpr const char *table = "TSPR";
    static constexpr auto columns() {
        return record::columns<Tspr>({{"Id", &Tspr::Id},
                                      {"MachDate", &Tspr::MachDate},
                                      {"PN", &Tspr::PN},
                                      {"Id_Prod", &Tspr::Id_Prod},
                                      {"QA", &Tspr::Qa},
                                      {"QB", &Tspr::Qb},
                                      {"QC", &Tspr::Qc},
                                      {"QT", &Tspr::Qt},
                                      {"Id_Author", &Tspr::Id_Author},
                                      {"Created", &Tspr::Created},
                                      {"Id_Mod", &Tspr::Id_Mod},
                                      {"Modified", &Tspr::Modified},
                                      {"Link", &Tspr::Link, nullptr, ColumnKind::Key},
                                      {"Paused", &Tspr::Paused},
                                      {"Id_Paused", &Tspr::Id_Paused},
                                      {"Id_Sync", &Tspr::Id_Sync}});
    }
    QString Machine() const { return VarnekUtiCommon::WithoutStamp(MachDate); }
    QString DateTime() const { return VarnekUtiCommon::StampOf(MachDate); }

    // --- Reading (Tspr.cpp)
    bool GetRecord(const QString &id);
    // The product; empty without a record, and the quantity stays as it is.
    static QString GetProd(const QString &id, double &quantity);
    // Machine and stamp, in the same way.
    static QString GetMachDateAndQt(const QString &id, double &quantity);
    // Only Id, MachDate, PN and Id_Prod, oldest first, from a stamp on. Records without a product count as
    // good.
    static QList<Tspr> LoadByOrderId(const QString &machine, const QString &start, const QString &orderId,
                                     bool onlyGood);
    // Up to and including the limit (empty: now), with or without the start itself. Rows: id, product, order
    // number, type of the product, quantity, ERP id, machine and stamp, the three raw quantities.
    static QStringList LoadByPeriod(const QString &machine, const QString &from, const QString &limit,
                                    bool includesStart);

    // The latest lot that a machine made until the limit, and when. The value of a field tells lots apart.
    // Each run has a newest stamp and that of the next older record of something else.
    struct LotQuantity {
        double quantity = 0;
        QString lot;
        QString product;
        QStringList starts;
        QStringList finishes;
        bool beginsWithOwn = false; // nothing else was made before: the last finish is its own oldest record
    };
    static LotQuantity GetQuantityLot(const QString &limit, const QString &machine, const QString &variable);
    // What was made of the product after the stamp; productStock.h has all of it.
    static QList<StockQuantity> LoadStockByProd(const QString &product, const QString &from,
                                                const QStringList &ofLots = {});

    // What a formula makes of entered values, as the machine counts the product. False for a bad formula.
    struct Formula {
        QString text;       // with the variables in double quotes
        QString variables;  // comma list
        QStringList values; // one each; 0 where there is none
    };
    static bool CalcProduction(const QString &machine, const QString &product, const QString &standard,
                               const QString &fieldOwner, const Formula &formula, double &quantity);

    // --- Changes (Tspr_changes.cpp)
    // With notify the central station is told of the new quantity. True once the record is safe; the error
    // also tells when only the notice could not be sent.
    bool InsertRecord(int prodType, bool notify, QString *error = nullptr) const;
    // Adds who and when to assignments of columns.
    static bool Update(const QString &id, ChangeRecord assignments, QString *error = nullptr);
    static bool Delete(const QString &id, QString *error = nullptr); // with the messages about it

    // May the current person not make this change?
    struct Change {
        bool isDeletion = false;
        bool changesQuantity = false;
        QString newDateTime; // empty: it stays
        QString dateTime;    // of the record
        QString author;
        int prodType = 0;
        int lockMinutes = 0; // after which nobody changes it any more; 0 never
    };
    static bool CheckIfRestricted(const Change &change);
};
