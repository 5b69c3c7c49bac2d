// Materials that went in and products that came out (table TSIO): planned with a work order, real ones with a
// production record.
#pragma once
#include "core/db/Record.h"
#include "data/record/stockTotals.h"

namespace modIO {
struct Material;
}

struct tsio {
    QString Id;         // material movement: stamp, three letters, device
    QString MachDate;   // machine and stamp
    QString Id2;        // owner: work order or production record
    quint8 IO = 0;      // 1 input,2 output
    QString Id_Prod;    // product
    double Qt = 0;      // quantity, base units
    double Target = 0;  // planned quantity, base units
    QString Ref;        // reference
    double QTPrev = 0;  // quantity already reported to the ERP
    QString Id_Sync;    // ERP id; leading * refused, empty not reported
    quint8 Confirm = 0; // 1 to be confirmed
    quint8 Produce = 0; // 1 produced with it
    QString Id_Author;  // person who created it, or CENTRAL
    QString Created;    // creation stamp
    QString Id_Mod;     // person of the last change, empty never
    QString Modified;   // stamp of the last change, empty never

    static constexpr const char *table = "TSIO";
    static constexpr auto columns() {
        return record::columns<tsio>({{"Id", &tsio::Id},
                                      {"MachDate", &tsio::MachDate},
                                      {"Id2", &tsio::Id2},
                                      {"IO", &tsio::IO},
                                      {"Id_Prod", &tsio::Id_Prod},
                                      {"QT", &tsio::Qt},
                                      {"Target", &tsio::Target},
                                      {"Ref", &tsio::Ref},
                                      {"QTPrev", &tsio::QTPrev},
                                      {"Id_Sync", &tsio::Id_Sync},
                                      {"Confirm", &tsio::Confirm},
                                      {"Produce", &tsio::Produce},
                                      {"Id_Author", &tsio::Id_Author},
                                      {"Created", &tsio::Created},
                                      {"Id_Mod", &tsio::Id_Mod},
                                      {"Modified", &tsio::Modified}});
    }
    enum Side { Input = 1, Output = 2 }; // whatever is no input is an output
    // Owner of what a production used and made before it was corrected to another product. Nobody counts it,
    // and no list shows it, until the production needs it again.
    static QString Former(const QString &production) { return u'-' + production; }
    static constexpr QLatin1StringView isUsed{"Id2 NOT LIKE '-%'"};
    QString Machine() const { return VarnekUtiCommon::WithoutStamp(MachDate); }
    QString DateTime() const { return VarnekUtiCommon::StampOf(MachDate); }

    void FillRecord(); // gives a new movement its id
    bool GetRecord(const QString &id);

    // --- Of an owner (tsio.cpp)
    // By time. False: there was no answer.
    struct LoadOptions {
        bool append = false; // behind those that the lists have
        bool withoutTargets = false;
        QString reference; // in place of their own
        QString machine;   // counted as it does; empty: each as the machine that it belongs to
    };
    using Materials = QList<modIO::Material>;
    static bool Load(const QString &owner, Materials &inputs, Materials &outputs,
                     const LoadOptions &options) {
        return Load(QStringList(owner), inputs, outputs, options);
    }
    static bool Load(const QStringList &owners, Materials &inputs, Materials &outputs,
                     const LoadOptions &options);
    // Of the one that a selection of ids finds.
    static bool LoadOfFound(const QString &selection, Materials &inputs, Materials &outputs,
                            const LoadOptions &options);
    // False as soon as one has no quantity; true also for an owner without any, which the flag tells.
    static bool CheckQT_IO(const QString &owner, bool &noneFound);
    static QString GetOutputID(const QString &owner, const QString &product); // the earliest
    static void LoadIdProd2s(const QString &owner, QStringList &products, QStringList &ids);
    static QString GetProd(const QString &id, double &quantity); // empty without a row, the quantity stays

    // An order moves to another machine: its movements with their fields go along, and their targets change
    // as the order's does. All or none; the user is told when they can't.
    static bool RSchedule(const QString &order, double oldTarget, const QString &newMachine,
                          double newTarget);
    static bool Delete(const QString &owner); // with their fields

    // --- Stock (tsio_stock.cpp): outputs add, inputs take away
    // What was moved after the stamp; productStock.h has all of it.
    static QList<StockQuantity> LoadStockByProd(const QString &product, const QString &from,
                                                const QStringList &ofLots = {});
    // Of the movements with these values, but not this one, by the value of the next field.
    static StockTotals FilterUponStock(const QString &exceptId, const StockQuestion &question, int side);
};
