// A machine, which the program also calls a process (table Mach): its configuration, and what screens show of
// it.
#pragma once
#include "data/machine/Macs.h"
#include "data/machine/Oees.h"
#include "data/machine/Targets.h"

#include <optional>
#include <span>

struct Prod;
struct sche;

struct Mach : Targets {
    QString Id;
    qint16 Order = 0; // place in lists
    QString Desc;
    QString Id_Calc;
    float CycleOT = 0;
    float CycleT = 0; // seconds of a cycle
    float MaxCycleT = 0;
    float CycleQ = 0; // pieces of a cycle
    qint32 NPCAuto = 0;
    QString Id_Unit;
    float MinOpers = 0; // fewest operators to start
    float Opers = 0;
    quint8 Trace = 0;
    QString MachNext;   // machines that follow, comma list
    QString Resps;      // responsible persons
    qint32 StShort = 0; // seconds up to which a stop is short
    qint32 PrShort = 0; // seconds up to which a production period is recent
    QString Id_StTU;    // time usage of short stops
    QString Url;
    qint32 LockRec = 0;
    quint8 Man = 0; // bits 0-2 automatic good, scrap, rework; 3-5 the monitor sends them; 6 manual
    quint8 GenPStart = 0;
    quint8 InterIgn = 0;      // not 0: left out of the ERP interface
    quint8 LimProdToSche = 0; // not 0: production only with a started order
    quint8 AllowConf = 0;
    quint8 ProcessType = 0; // bit 0: not productive
    quint8 RequireNotify = 0;
    QString WBS; // work breakdown code
    qint32 NotifyRatios = 0;
    float ExcessOrDefect = 0;
    qint64 ScheduleFields = 0; // bit set of columns
    QString Img;
    float OperationTime = 0; // seconds

    // Filled by the screens and by MachineColorForPeriod; no columns.
    qint32 VisColor = 0;
    QString VisLabel; // four lines
    QString VisToolTip;
    Oees OEE;
    Macs State;

    static constexpr const char *table = "Mach";
    static constexpr auto columns() {
        return record::joined<Mach>(record::columns<Mach>({{"Id", &Mach::Id},
                                                           {"Order", &Mach::Order},
                                                           {"Desc", &Mach::Desc},
                                                           {"Id_Calc", &Mach::Id_Calc, "calculation"},
                                                           {"CycleOT", &Mach::CycleOT},
                                                           {"CycleT", &Mach::CycleT},
                                                           {"MaxCycleT", &Mach::MaxCycleT},
                                                           {"CycleQ", &Mach::CycleQ},
                                                           {"NPCAuto", &Mach::NPCAuto},
                                                           {"Id_Unit", &Mach::Id_Unit, "unit"},
                                                           {"MinOpers", &Mach::MinOpers},
                                                           {"Opers", &Mach::Opers}}),
                                    Targets::columns(),
                                    record::columns<Mach>({{"Trace", &Mach::Trace},
                                                           {"MachNext", &Mach::MachNext, "next_processes"},
                                                           {"Resps", &Mach::Resps},
                                                           {"StShort", &Mach::StShort},
                                                           {"PrShort", &Mach::PrShort},
                                                           {"Id_StTU", &Mach::Id_StTU, "microstop"},
                                                           {"URL", &Mach::Url, nullptr, ColumnKind::Address},
                                                           {"LockRec", &Mach::LockRec},
                                                           {"Man", &Mach::Man},
                                                           {"GenPStart", &Mach::GenPStart},
                                                           {"InterIgn", &Mach::InterIgn},
                                                           {"LimProdToSche", &Mach::LimProdToSche},
                                                           {"AllowConf", &Mach::AllowConf},
                                                           {"ProcessType", &Mach::ProcessType, "type"},
                                                           {"RequireNotify", &Mach::RequireNotify},
                                                           {"WBS", &Mach::WBS},
                                                           {"NotifyRatios", &Mach::NotifyRatios},
                                                           {"ExcessOrDefect", &Mach::ExcessOrDefect},
                                                           {"ScheduleFields", &Mach::ScheduleFields},
                                                           {"Img", &Mach::Img},
                                                           {"OperationTime", &Mach::OperationTime}}));
    }

    // Nobody has to explain it.
    bool isShortStop(qint64 seconds) const { return seconds <= StShort; }
    // Nobody has to count these pieces: the machine does.
    bool counts(int prodType) const { return (Man >> prodType & 1) != 0; }
    bool countsAny() const { return (Man & 0b111) != 0; }
    // Where people count and switch it, nothing else tells that it stands.
    bool hasMonitor() const { return countsAny() || (Man & 0b1000'0000) != 0; }

    // --- Reading and lists (Mach.cpp). Most see only the machines that the current person is assigned to.
    static EdbQuery OfPerson(EdbQuery query);         // limits a selection of machines to those
    static QString Properties(bool extended = false); // headings of the rows of Load; keys of the JSON form
    bool GetRecord(const QString &id);
    // Rows of 50 columns. filtered: only those of LoadFiltered; byUser: only the person's own.
    static QStringList Load(bool filtered, bool filteredByUser, const QString &id = {});
    static QStringList LoadIdDesc(bool userIsNotSuperAdmin); // id, description, order, each with a tab
    static QStringList LoadIds(bool superAdmin, const QString &filterAreas = {}, int baseline = 0); // sorted
    // Machines with their current state, in list order: all, or those with the ids.
    static QList<Mach> LoadWithStates(const QStringList &ids = {});

    // Machines of an area as far as the person and this terminal may see them, kept until
    // modMain::ClearMachineListCache (Mach_filtered.cpp). The area "NoArea" stands for the machines in none.
    struct ListOptions {
        bool addDescription = false; // id-description
        bool inDepth = false;        // areas made of areas: also theirs, two levels down
        bool ignoreLineAndLoadAll = false;
        bool onlyProductive = false;
    };
    static QStringList LoadFiltered(const QString &line, const ListOptions &options);

    // --- Short questions (Mach_queries.cpp)
    static bool GetLimProdToSche(const QString &id);
    // The machine's own setting of a time usage, else the time usage's.
    static int GetMaxTimeAndNext(const QString &id, const QString &timeUsage, QString &next);
    static bool GetTargets(const QString &id, Targets &targets);          // without a row false and zeros
    static float GetNPC(const QString &id, float &cycleT, float &cycleQ); // pieces a second
    static void GetIdDesc(QStringList &ids, QStringList &descriptions);   // adds the person's machines
    static QStringList FindNext(const QString &id);                       // machines that follow
    static QStringList FindPrev(const QString &id);                       // machines that it follows
    static QString OperGetMachWork(const QString &person, const QString &dateTime, bool plan); // comma list
    static bool InterfIgn(const QString &id);       // true without a row
    static bool IsLinkedWithErp(const QString &id); // its records are reported there
    static bool IsProductive(const QString &id);    // true without a row
    static std::optional<int> GetNotify(const QString &id);
    bool GetActiveOrder(const QString &dateTime, QString &order, QString &product) const;

    // --- Changes (Mach_changes.cpp)
    bool Create(QString *error = nullptr) const;
    // A new machine at the end of the lists; shows a message when it can't be sent.
    static void NewRecord(const QString &id, float cycleT, float cycleQ, const QString &calculation);
    // Adds the condition to assignments of columns: mach.Update(ChangeRecord::update("Mach").set("CycleT",
    // 3)).
    bool Update(ChangeRecord assignments, QString *error = nullptr) const;
    // Comma list. The central station deletes the machines themselves.
    static bool ProcessesDelete(const QString &ids);
    bool ImageUpload(const QString &localFileName, QString &message) const;
    QString ToString() const;
    QString ExportToJSON() const;
    void ImportFromJSON(const QString &json); // never throws; what can't be read stays as it was

    // --- What a view shows (Mach_view.cpp)
    QString ImgURL() const;
    QString VisLabelSimple() const; // fourth line: first line
    // Sets VisColor, VisLabel and VisToolTip, in the order of the main window's lists. Period 0 is the
    // current state, 1 the current shift; type 0 OEE, 1 operative OEE, then OCE, OPCE and MTBF as far as the
    // person sees them. The current state has no such figures: with it pass type 0, or the colour stays as it
    // was.
    void MachineColorForPeriod(int periodIndex, int typeIndex);
    // The same for many machines, in a few queries.
    static void ColorMachines(std::span<Mach> machines, int periodIndex, int typeIndex);
    struct OrderInfo {
        bool withoutOrderId = false;
        QString toolTip;
        QString label1;
        QString label2;
    };
    struct OrderInfoOptions {
        bool showResultIfNoOrder = false;
        int commentMaxLength = 0;
        bool onlyInOneLine = false;
        bool showOrderId = false;
    };
    // Without a state record the machine's own id counts, and no product.
    OrderInfo OrderCurrentInfo(const Macs *state, const OrderInfoOptions &options) const;
    // The same from records that are read already; without an order an empty one.
    OrderInfo DescribeOrder(const Macs *state, const Prod &product, const sche &order,
                            const OrderInfoOptions &options) const;
};
