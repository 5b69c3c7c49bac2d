// Work orders (table Sche): what is to be made, where, when and how much of it is done.
#pragma once
#include "core/common/modCommon.h"
#include "core/db/Record.h"
#include "data/record/modIO.h"

struct Scsc;

struct sche {
    QString Id;             // work order: stamp, three letters, device
    QString MachDate;       // machine (may be empty) and planned start
    QString OrderId;        // order number, - and operation
    QString Id_Prod;        // product
    double Qt = 0;          // quantity made, base units
    double Target = 0;      // quantity to make, base units
    float SetupTime = 0;    // set-up, seconds
    float CycleT = 0;       // seconds of one cycle
    float CycleQ = 0;       // pieces of one cycle
    float TeardownTime = 0; // tear-down, seconds
    QString DueDate;        // due stamp
    quint8 Status = 0; // 0 draft,1 scheduled,2 working,3 paused,4 prefinished,5 ended,6 cancelled,7 unused
    QString Started;   // start, empty not started
    QString Ended;     // last stop or end, cleared on start
    QString Comment;   // comment, name on the chart
    QString Ref;       // reference
    QString Id_Author; // person who created it, or CENTRAL
    QString Created;   // creation stamp
    QString Id_Mod;    // person of the last change, empty never
    QString Modified;  // stamp of the last change, empty never
    QString Link;      // linked record: table code and id
    QString Url;       // links, caption=address, comma list
    QString Id_TU;     // time usage set on start, - on request, 0 none
    QString Id_Sche;   // original order, written on insert only
    QString Work;      // written on insert only
    QString WBS;       // work breakdown or priority text
    qint32 Esti = 0;   // estimated seconds, 0 above status 3
    quint8 DisableNotif = 0; // 1 no notifications
    quint8 Planning = 0;     // planning type 0 or 1
    quint8 iFlag = 0;        // error of its periods, 0 none
    QString iDateTime;       // stamp of IFlag
    QString EstiDateTime;    // estimated end, empty unknown
    QString Id_Line;         // area, empty none
    quint8 DueDateCalc = 0;  // 1 due date is calculated
    quint8 Recurring = 0;    // 1 recurring order
    quint8 EstiMethod = 0;   // estimation method, option SchedulingEstimationMethod

    static constexpr const char *table = "Sche";
    static constexpr auto columns() {
        return record::columns<sche>({{"Id", &sche::Id},
                                      {"MachDate", &sche::MachDate},
                                      {"OrderId", &sche::OrderId},
                                      {"Id_Prod", &sche::Id_Prod},
                                      {"QT", &sche::Qt},
                                      {"Target", &sche::Target},
                                      {"SetupTime", &sche::SetupTime},
                                      {"CycleT", &sche::CycleT},
                                      {"CycleQ", &sche::CycleQ},
                                      {"TeardownTime", &sche::TeardownTime},
                                      {"DueDate", &sche::DueDate},
                                      {"Status", &sche::Status},
                                      {"Started", &sche::Started},
                                      {"Ended", &sche::Ended},
                                      {"Comment", &sche::Comment},
                                      {"Ref", &sche::Ref},
                                      {"Id_Author", &sche::Id_Author},
                                      {"Created", &sche::Created},
                                      {"Id_Mod", &sche::Id_Mod},
                                      {"Modified", &sche::Modified},
                                      {"Link", &sche::Link},
                                      {"URL", &sche::Url, nullptr, ColumnKind::Address},
                                      {"Id_TU", &sche::Id_TU},
                                      {"Id_Sche", &sche::Id_Sche},
                                      {"Work", &sche::Work},
                                      {"WBS", &sche::WBS},
                                      {"Esti", &sche::Esti},
                                      {"DisableNotif", &sche::DisableNotif},
                                      {"Planning", &sche::Planning},
                                      {"IFlag", &sche::iFlag},
                                      {"IDateTime", &sche::iDateTime},
                                      {"EstiDateTime", &sche::EstiDateTime},
                                      {"Id_Line", &sche::Id_Line},
                                      {"DueDateCalc", &sche::DueDateCalc},
                                      {"Recurring", &sche::Recurring},
                                      {"EstiMethod", &sche::EstiMethod}});
    }

    QString Id_Mach() const { return VarnekUtiCommon::WithoutStamp(MachDate); } // may be empty
    QString PlannedDate() const { return VarnekUtiCommon::StampOf(MachDate); }
    void setPlannedDate(const QString &stamp) { MachDate = Id_Mach() + stamp; }
    // Since when and until when it takes its machine. Materials and planned persons stay at the planned
    // start, whenever it began.
    QString TakenSince() const;
    QString TakenUntil() const { return EstiDateTime.isEmpty() ? DueDate : EstiDateTime; }
    // The parts of OrderId; without "-" all of it is the order.
    QString Order() const { return modCommon::SplitLastDashPart(OrderId).head; }
    QString Operation() const { return modCommon::SplitLastDashPart(OrderId).tail; }
    float duration() const { // seconds of production
        return float(modCommon::SafeDivide(double(CycleT) * Target, CycleQ));
    }

    // Has it all that it is to make? Never without a target.
    bool isComplete() const;

    // Leaves the record as it is when there is no such order.
    bool GetRecordById(const QString &id);
    // As it is now; nobody else changes it until the transaction that is open ends.
    bool LockRecordById(const QString &id);
    static bool ExistsById(const QString &id);

    // --- Orders of one machine (sche_queries.cpp). The first is the one that was planned earliest.
    // Throws when the question could not be asked: no answer would permit a start.
    static QList<sche> ProcessHasOrdersInStatus(const QString &machine, int status);
    // The first order that the machine has in a status now; without one the record is emptied.
    bool ProcessHasOrderInStatus(const QString &machine, int status);
    static bool OrderIsScheduled(const QString &machine, const QString &orderId);
    // Sets the Id to that of the order that works now, and tells whether it did at that moment.
    bool OrderIsWorkingOnMach(const QString &machine, const QString &orderId, const QString &dateTime);
    // Loads the order when it worked at that moment; else the one of that number that had begun, if any.
    bool OrderWasWorkingOnMach(const QString &machine, const QString &orderId, const QString &dateTime);
    // The order's target; the quantity stays as it is without one.
    static double TargetFind(const QString &machine, const QString &orderId, const QString &dateTime,
                             double &quantity);
    // The product that is planned next from a moment on; empty when there is none.
    static QString GetNextProduct(const QString &machine, const QString &from, QString *planned = nullptr);
    // Target, quantity, comment and due date of an order on a machine; without one the record is emptied.
    bool GetCurrentInfoByOrderIdAndProcess(const QString &orderId, const QString &machine);
    bool GetRecordByProcessAndOrder(const QString &machine, const QString &orderId);
    static QString ExistsByRef(const QString &machine,
                               const QString &reference); // its id; letter case counts
    // When the machine will have finished all its pending orders.
    static QString LoadAvailableDate(const QString &machine);
    // Adds the pending orders to the intervals "machine:order|start|end<tab>...", in the order of their
    // starts.
    static void GetPendingOders(const QStringList &machines, QStringList &intervals);

    // Cycles of the order planned last until then, and of the order that worked then. Zeros and false when
    // one of the values is missing.
    static bool GetCyclesByProcessAndDateAndTime(const QString &machine, const QString &dateTime,
                                                 float &cycleTime, float &cycleQuantity);
    static bool ActiveGetCycles(const QString &machine, const QString &dateTime, float &cycleTime,
                                float &cycleQuantity);

    // --- Lookups (sche_queries.cpp). What is handed out stays as it is when nothing is found.
    static QString GetMachById(const QString &id);
    static int GetStatusById(const QString &id); // 0 without such an order
    static bool GetOrderAndProdById(const QString &id, QString &order, QString &product,
                                    QString *operation = nullptr);
    static bool GetCyclesById(const QString &id, float &cycleTime, float &cycleQuantity);
    // Has another record of the same order number not ended?
    static bool GetUnfinishedByOrderId(const QString &id, const QString &orderId);
    static QString GetResultByOrderId(const QString &orderId); // its product
    static QList<sche> GetScheIdAndStatusByOrderId(const QString &orderId);
    bool GetRecordByRef(const QString &reference); // the last one
    bool GetRecordByComment(const QString &beginning);
    // Did the order start on the machine at exactly that moment?
    static bool checkIfStartingProduction(const QString &machine, const QString &orderId,
                                          const QString &dateTime);
    static QString getLastWorkingDateTime(const QString &orderId); // since when; empty: never
    // The first unjustified stop since the order started, where production is limited to orders.
    bool FindFirstFAI(const QString &id, QString &machDate);
    // Unit of the order's user-defined fields, else the one at that place of the machine's list.
    static QString ProdGetUnit(int index, const QString &units, const QString &orderId);
    // Does one of the terms of a comma list occur? A list without a term matches all.
    bool LoadFilter(const QString &filter, const QString &productDescription) const;

    // --- Creation (sche_creation.cpp)
    enum CreationError { NoError = 0, NoPeriod = 1000, NoMachine = 1012, NoProduct = 1074, NotSent = 9999 };
    struct NewOrder {
        QString id;
        QString line;
        QString machine; // empty: from start to due date
        QString start;
        QString dueDate;
        double target = 0;
        QString product;
        QString orderId;
        QString comment;
        float duration = 0; // seconds, with the set-up; 0: as the machine makes the product
        float setupTime = 0;
        QString timeUsage;
        QString reference;
        QString url;
    };
    // The id of the new order, which this record then is; empty when it was not created.
    QString NewRecordSche(const NewOrder &order, int &errorCode, QString *error = nullptr);
    struct Part {
        QString line; // empty: as before
        QString machine;
        double quantity = 0;
        QList<IORecordWithFieldValues> inputs;
        QList<IORecordWithFieldValues> outputs;
    };
    // Moves a part of an order into a new one, whose id comes back. All or nothing.
    bool NewRecord(QString &id, const Part &part, QString *error = nullptr);

    // --- Changes (sche_changes.cpp). The person and the time of the change are added.
    struct Written {
        bool quantity = false;
        bool estimate = false;
    };
    // All columns; Id_Mod and Modified as the record has them.
    bool Update(Written written, QString *error = nullptr) const;
    static bool UpdateFields(const QString &id, ChangeRecord assignments, QString *error = nullptr);
    bool Update_Line(const QString &line, QString *error = nullptr) const;
    // Orders that have not ended follow a machine that was put into other areas. line: the one that it has
    // come to, if any.
    static bool FollowMachine(const QString &machine, const QString &line, QString *error = nullptr);
    // What was recorded for the order under its former number goes with it to this one: in the transaction
    // that changes it, and before.
    static bool MoveRecords(const QString &id, const QString &former, const QString &orderId,
                            QString *error = nullptr);
    static void UpdateComment(const QString &id, const QString &comment); // tells the user when it fails
    enum Kind : quint8 { Good = 0, Scrap = 1, Rework = 2 };
    struct Quantity {
        QString order; // id; empty: the one of that number
        QString orderId;
        QString machine;
        QString dateTime;
        double quantity = 0;
        int kind = Good; // others than good are taken off
        bool onlyWorking = false;
        bool operator==(const Quantity &) const = default;
    };
    // Adds what was made to the order that ran then, and to that period of its history. True also when there
    // was no such order. complete: the order, when these good quantities reach its target and it can still
    // end.
    static bool UpdateOrder(const Quantity &made, QString &complete);
    // The central station adds up anew what was recorded for it, or for all orders of a number: where
    // UpdateOrder has failed, they get the quantity soon.
    bool AskToCount() const;
    static bool CountLater(const QString &orderId);
    // Deletes orders made and changed before a moment whose reference begins so.
    static bool DelAllByRef(const QString &prefix, const QString &olderThan);
    enum Notice { StatusAsked = 23, HasMoved = 24, HasPrefinished = 25, HasEnded = 26, HasChanged = 27 };
    struct ChangeNotice {
        QString sender;
        QString machine;
        QString order; // id
        QString orderId;
        QString comment;
        QStringList receivers;
        int type = 0; // level of the message
        int previousStatus = 0;
        int newStatus = 0;
    };
    // False when one of the persons could not be told.
    static bool SendMessageOnScheduledChange(const ChangeNotice &notice);
    bool Insert(QString *error = nullptr) const;

    // --- Rows of the order lists (sche_grid.cpp)
    enum GridColumn {
        ColLink,
        ColLine,
        ColLineDesc,
        ColMach,
        ColMachDesc,
        ColOrderId,
        ColQt,
        ColTarget,
        ColPlanned,
        ColDueDate,
        ColSetup,
        ColCycleT,
        ColCycleQ,
        ColTeardown,
        ColEsti,
        ColEstiDateTime,
        ColProd,
        ColProdDesc,
        ColComment,
        ColStarted,
        ColEnded,
        ColRef,
        ColTimeUsage,
        ColUrl,
        ColWBS,
        ColAuthor,
        ColCreated,
        ColMod,
        ColModified,
        ColDueDateCalc,
        ColRecurring,
        ColEstiMethod,
        ColId,
        ColPredecessors,
        ColLinkTypes, // the last one with a title (text pgrtSchedule): files end with it
        ColMachDate,
        ColUpdQT,
        ColProgress,
        ColDisableNotif,
        ColPlanning,
        ColFlag,
        ColFlagDateTime,
        ColStatus,
        ColMark,
        ColumnCount
    };
    static QString GridNames();                // for programs, joined by tabs; all but the last one
    static QString GridColumns(bool showLine); // widths and alignments
    // What a row shows beside the record.
    struct RowTexts {
        QString lineDescription;
        QString machineDescription;
        QString productDescription;
        bool inPercent = false; // the product's quantities
        QString predecessors;   // comma list of ids
        QString linkTypes;      // the same of their types
        QString mark;
        QString operation;       // in place of the order's own, where there is one
        QString endFromNow = {}; // of what works or should have begun: time passes, and the record stays
    };
    // As estimated or drawn, unless what is left to make takes longer.
    QString ExpectedEnd(const RowTexts &texts) const { return std::max(EstiDateTime, texts.endFromNow); }
    // Quantities have three decimals to be seen, and all of them to be read again by a program.
    enum Digits { Shown, All };
    QString RecordForGrid(const RowTexts &texts, Digits digits = Shown) const;
    // What orders the rows in a column: numbers by size, moments by time. Without anything it comes last.
    using SortKey = std::pair<double, QString>;
    SortKey KeyInColumn(int column, const RowTexts &texts) const;
    struct Row;
    struct GridRows;
    // Adds the record's row; the list sorts it in. Who knows its predecessors spares a question.
    bool InsGrdRec(RowTexts texts, int sortColumn, GridRows &list,
                   const QList<Scsc> *predecessors = nullptr) const;
};

// A row of the order lists knows its record; the texts are only there to be seen.
struct sche::Row {
    sche order = {};
    RowTexts texts = {};
    QString text(Digits digits = Shown) const { return order.RecordForGrid(texts, digits); }
    SortKey keyIn(int column) const { return order.KeyInColumn(column, texts); }
};

// Rows as they came, with the keys that order them. Of equal ones the newest is first.
struct sche::GridRows {
    QList<SortKey> keys;
    QList<Row> rows;
    QList<int> positions() const; // where each row stands in the order
    QList<Row> sorted() const;

private:
    QList<int> order() const;
};
