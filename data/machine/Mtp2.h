// Standards (table MTP2): how fast a product is made on a machine in a time usage, from a date on. A change
// is a new row with a later start. The time usage "0" stands for every one of production type without a
// standard of its own.
#pragma once
#include "core/db/Record.h"

struct Mach;
struct MachineProduct;
struct MachineProducts;

struct Mtp2 {
    static constexpr int AllTypes = 255;

    QString Id; // machine-time usage-product-start stamp
    float CycleOT = 0;
    float CycleT = 0; // seconds of a cycle
    float CycleQ = 0; // pieces of a cycle
    qint16 NPCAuto = 0;
    float ActPct = 0;
    float Opers = 0;
    QString Id_Calc; // calculation in place of the fixed rate
    quint8 DisallowConf = 0;
    quint8 Propagate = 0;
    float OperationTime = 0;

    static constexpr const char *table = "MTP2";
    static constexpr auto columns() {
        return record::columns<Mtp2>({{"Id", &Mtp2::Id},
                                      {"CycleOT", &Mtp2::CycleOT},
                                      {"CycleT", &Mtp2::CycleT},
                                      {"CycleQ", &Mtp2::CycleQ},
                                      {"NPCAuto", &Mtp2::NPCAuto},
                                      {"ActPct", &Mtp2::ActPct},
                                      {"Opers", &Mtp2::Opers},
                                      {"Id_Calc", &Mtp2::Id_Calc},
                                      {"DisallowConf", &Mtp2::DisallowConf},
                                      {"Propagate", &Mtp2::Propagate},
                                      {"OperationTime", &Mtp2::OperationTime}});
    }
    static QString Properties(); // header of the standards' grid

    // The parts of the key.
    QString Machine() const { return Id.section(u'-', 0, 0); }
    QString TimeUsage() const { return Id.section(u'-', 1, 1); }
    QString Product() const { return Id.section(u'-', 2, 2); }
    QString Start() const { return VarnekUtiCommon::StampOf(Id); }
    QString Standard() const { return VarnekUtiCommon::WithoutStamp(Id); } // all but the start
    // Sets the key only. An empty start is now; with adjustToNow a later one too. No time usage is "0".
    void SetKey(const QString &machine, const QString &timeUsage, const QString &product, QString start = {},
                bool adjustToNow = false);
    // Values from the machine's own record. False when there is no such machine.
    bool TakeMachineValues(const QString &machine);
    void TakeMachineValues(const Mach &machine);
    // Change one part of the key; false, and nothing changed, when it has not four parts.
    bool SetMach(const QString &machine) { return replaceKeyPart(0, machine); }
    bool SetProd(const QString &product) { return replaceKeyPart(2, product); }

    // --- In force at a moment (Mtp2.cpp); an empty date is now
    // Its key, empty when there is none. Falls back to the time usage "0".
    static QString GetId(const QString &machine, const QString &timeUsage, const QString &product,
                         const QString &date);
    struct Rate {
        float rate = 0; // pieces a second, 0 without a cycle time
        float CycleT = 0;
        float CycleQ = 0;
        int NPCAuto = 0;
        QString until; // start of the next version, empty: none
        QString Id;
        QString Id_Calc;
        float OperationTime = 0;
    };
    // Falls back to the time usage "0".
    static bool GetNPC(const QString &machine, const QString &timeUsage, const QString &product,
                       const QString &date, Rate &result);
    static bool GetOpers(const QString &machine, const QString &timeUsage, const QString &product,
                         const QString &date, float &opers);
    bool GetRecord(const QString &machine, const QString &timeUsage, const QString &product,
                   const QString &date = {}, bool exactDate = false);
    bool GetRecordById(const QString &id);

    // Any product at all? Also true when the question could not be asked.
    static bool CheckIfProdForTU(const QString &machine, const QString &timeUsage);
    static bool MachWithProduct(const QString &machine, const QString &product);

    bool Create(QString *error = nullptr) const;
    enum DeleteResult { Deleted, FieldsNotDeleted, NotDeleted };
    static DeleteResult Delete(const QString &machine, const QString &timeUsage, const QString &product,
                               const QString &start);

    // --- Lists (Mtp2_lists.cpp)
    struct ListFilter {
        QString words;        // any of them in the product's id, parted by blanks
        int type = AllTypes;  // of the product
        bool history = false; // all versions, not only the newest
        QString product;
    };
    // Rows of 16 columns: product, description, type, the values, start as date and stamp, operation time, in
    // percent.
    static QStringList Load(const QString &machine, const QString &timeUsage, const QString &language,
                            const ListFilter &filter);
    // The products that can be made on a machine at a moment. No time usage: all of production type that the
    // machine uses. The answer is kept; a refresh renews it. False when there is no product.
    static bool LFP(const QString &machine, const QString &timeUsage, const QString &productPrefix,
                    const QString &date, int type, const QString &language, bool refresh,
                    MachineProducts &products);
    // The same with what the standards for every time usage allow: what can be chosen while the machine is in
    // that time usage.
    static QList<MachineProduct> ProductsToChoose(const QString &machine, const QString &timeUsage,
                                                  const QString &date, int type, const QString &language,
                                                  bool refresh = false);
    // Does any machine of the current person make the product in that time usage?
    static bool UserCanSee(const QString &product, const QString &timeUsage, int type, QString &description,
                           quint8 &prodType, quint8 &inPct);

    // --- Copies to other time usages and products (Mtp2_propagation.cpp)
    // True when the target has a standard afterwards.
    bool PropagateMTP2(const QString &machine, const QString &fromTimeUsage, const QString &toTimeUsage,
                       const QString &product, QString *error = nullptr);
    bool IsThereScrapOrReworkToPropagate(const QString &machine, const QString &timeUsage,
                                         const QString &product);
    // rows: the copies as a grid shows them, 15 columns; none without a language.
    bool PropagateToScrapRework(const QString &machine, const QString &timeUsage, const QString &product,
                                const QString &language, QStringList &rows, QString *error = nullptr);
    struct Period {
        QString start;
        QString limit;
    };
    // For each production record (id, tab, product, ...) of a machine that passes to another time usage. True
    // when there was something to carry over and every value of its fields went along.
    bool PropagateMTP2AndFields(const QStringList &records, const Period &period, QString timeUsageBefore,
                                const QString &timeUsageAfter, const QString &machine,
                                QString *error = nullptr);

private:
    bool replaceKeyPart(int part, const QString &text);
    // Sends the record, which differs from the source in its key only, with the source's user-defined fields.
    bool createCopyOf(const QString &sourceId, QString *error) const;
    bool moveFieldValues(const QString &record, const QString &sourceId) const;
    QString rowText(const QString &language) const;
};
