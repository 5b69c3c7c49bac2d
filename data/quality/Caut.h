// Self-inspections that the operators of a machine do (table CAut), and which of them begin when something
// happens there. The id is the machine, "-" and the number that its users know.
#pragma once
#include "core/common/Descriptions.h"
#include "data/fields/newFieldValues.h"

struct Caut : Descriptions {
    QString Id;      // machine-task code
    QString Id_Team; // empty: none
    QString Comment;
    double EvQ = 0;        // every so many pieces; 0 none, as with the next ones
    double EvM = 0;        // minutes
    double EvMinProdM = 0; // fewest minutes of production
    double EvProdM = 0;    // minutes of production
    quint8 Events = 0;     // bits of Event
    QString FieldVar;      // variables of FieldChange, joined by ";"
    quint8 Proc = 0;       // bits 0 piece, 1 asks identity, 2 records a unit, 3 team only
    quint8 TType = 0;      // 0 to Quality
    quint8 Prior = 0;      // 1 critical
    quint8 WDays = 0;      // week days, bit 0 Sunday
    float BToler = 0;      // before and after the due time, percent of the interval
    float AToler = 0;
    QString ScheDate; // yyyymmdd, empty none
    QString ScheTime; // hhmm, empty none
    QString Url;
    quint8 URLPopUp = 0;
    QString Id_TU_TS0; // time usages set with the task, empty none
    QString Id_TU_TS1;
    QString Img;
    qint16 ImgWidth = 0;
    qint16 ImgHeight = 0;
    quint8 Active = 0;
    QString Id_Author; // of the last write
    QString Id_Device;
    QString LastUpdate;
    QString Operation; // I insert, U update, D delete

    // No columns.
    QString Ids_Prod;    // comma list of the products it is for; empty: all (CAPr)
    QString Ids_TU_St;   // comma list of the time usages that launch it when they begin (Catu)
    QStringList ProcsId; // the machines that have it, and its id on each of them
    QStringList RealId;

    static constexpr const char *table = "CAut";
    static constexpr auto columns() {
        return record::columns<Caut>({{"Id", &Caut::Id},
                                      {"Id_Team", &Caut::Id_Team},
                                      {"Desc_de", &Caut::Desc_de},
                                      {"Desc_en", &Caut::Desc_en},
                                      {"Desc_es", &Caut::Desc_es},
                                      {"Desc_it", &Caut::Desc_it},
                                      {"Desc_pt", &Caut::Desc_pt},
                                      {"Desc_sk", &Caut::Desc_sk},
                                      {"Desc_zh", &Caut::Desc_zh},
                                      {"Comment", &Caut::Comment},
                                      {"EvQ", &Caut::EvQ},
                                      {"EvM", &Caut::EvM},
                                      {"EvMinProdM", &Caut::EvMinProdM},
                                      {"EvProdM", &Caut::EvProdM},
                                      {"Events", &Caut::Events},
                                      {"FieldVar", &Caut::FieldVar},
                                      {"Proc", &Caut::Proc},
                                      {"TType", &Caut::TType},
                                      {"Prior", &Caut::Prior},
                                      {"WDays", &Caut::WDays},
                                      {"BToler", &Caut::BToler},
                                      {"AToler", &Caut::AToler},
                                      {"ScheDate", &Caut::ScheDate},
                                      {"ScheTime", &Caut::ScheTime},
                                      {"URL", &Caut::Url, nullptr, ColumnKind::Address},
                                      {"URLPopUp", &Caut::URLPopUp},
                                      {"Id_TU_TS0", &Caut::Id_TU_TS0},
                                      {"Id_TU_TS1", &Caut::Id_TU_TS1},
                                      {"Img", &Caut::Img},
                                      {"ImgWidth", &Caut::ImgWidth},
                                      {"ImgHeight", &Caut::ImgHeight},
                                      {"Active", &Caut::Active},
                                      {"Id_Author", &Caut::Id_Author},
                                      {"Id_Device", &Caut::Id_Device},
                                      {"LastUpdate", &Caut::LastUpdate},
                                      {"Operation", &Caut::Operation}});
    }

    static constexpr quint8 Quality = 4; // the last type
    enum ProcBit { WithPiece = 0, AsksIdentity = 1, RecordsUnit = 2, OnlyForTeam = 3 };
    bool hasProc(ProcBit bit) const { return VarnekUtiCommon::IsBitSet(Proc, bit); }

    bool isPeriodic() const { return EvQ != 0 || EvM != 0 || EvProdM != 0; }
    QString taskCode() const { return Id.section(u'-', 1); }
    QString typeText() const;

    // False, and the object stays as it was, when there is no such task or it can't be read.
    bool GetRecord(const QString &id);
    // The tasks of machines.
    static QList<Caut> Load(const QStringList &machines);
    // The same with equal tasks as one: definition, result fields, date rules and persons are alike. Machines
    // that were not asked for join where they have the same task.
    static QList<Caut> LoadEquals(const QStringList &machines);

    // --- What begins when something happens on a machine (Caut_launch.cpp)
    static constexpr int NotOnMachine = 2; // bit of a machine's ProcessType: it has no inspections
    enum Event { ProductChange = 0, OrderChange = 1, ByHand = 2, OrderStop = 3, FieldChange = 4 };
    struct Situation {
        QString stamp; // now
        QString machine;
        QString product;
        QString
            timeUsage; // empty: what the machine does then; with LaunchWhenStatus_Check the one that begins
    };
    // Ids of the tasks that begin; none on machines without self-inspection.
    static QStringList LaunchWhenProdOrScheChange_Check(const Situation &situation, bool productChanged,
                                                        const QString &order, bool orderChanged);
    // The production gets these values in place of those that are stored.
    static QStringList LaunchWhenFieldChange_Check(const Situation &situation, const QString &production,
                                                   const modFieldsGen::EnteredValues &values);
    static QStringList LaunchWhenOrderStop_Check(const Situation &situation);
    static QStringList LaunchWhenStatus_Check(const Situation &situation);
    static QStringList LaunchWhenManual_Check(const Situation &situation);
    // An SQL condition of two expressions: the task is related to the product, or to none that exists.
    static QString IsForProduct(const QString &task, const QString &product);
    // Those that come round, after so many pieces or minutes; the central station tells when they are due,
    // and whether their date rules let them begin then.
    static QList<Caut> PeriodicTasks(const QString &machine, const QString &product);

    // What the operator enters for an inspection when it begins; the key is its machine and due stamp. False:
    // the operator left.
    static bool AskValues(const QString &task, const QString &record, const QString &machDate,
                          modFieldsGen::EnteredValues &fields);
    // Creates the inspection to do, under a new id. False without such a task.
    static bool LaunchWhenEvent_Do(const QString &record, const QString &task, const QString &stamp,
                                   const QString &machine, const QString &orderId,
                                   const modFieldsGen::EnteredValues &fields);
    static constexpr auto &LaunchWhenStatus_Do = LaunchWhenEvent_Do;

    // From now on the changes of orders launch inspections. Once at the start of the program.
    static void plugIn();
};
