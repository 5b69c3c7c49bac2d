// Periods that a machine spent in a time usage (table TSTU), and planned ones (TSTF). The periods of one
// machine touch each other; the last one is open.
#pragma once
#include "core/db/Record.h"

#include <functional>

struct Tstu {
    static constexpr auto Recorded = "TSTU";
    static constexpr auto Planned = "TSTF"; // has the same columns

    QString Id;        // machine state period: stamp, three letters, device
    QString MachDate;  // machine and start stamp
    QString Id_TU;     // time usage
    QString EndTime;   // end, empty while open
    qint32 Secs = 0;   // duration, 0 while open
    QString Id_Author; // person who created it, or CENTRAL
    QString Created;   // creation stamp
    QString Id_Mod;    // person of the last change, empty never
    QString Modified;  // stamp of the last change, empty never
    QString Link;      // message about it: Regi and its id
    QString Notified;  // notification mark
    QString Id_Sync;   // ERP id; leading * refused, empty not reported

    static constexpr const char *table = Recorded;
    static constexpr auto columns() {
        return record::columns<Tstu>({{"Id", &Tstu::Id},
                                      {"MachDate", &Tstu::MachDate},
                                      {"Id_TU", &Tstu::Id_TU},
                                      {"EndTime", &Tstu::EndTime},
                                      {"Secs", &Tstu::Secs},
                                      {"Id_Author", &Tstu::Id_Author},
                                      {"Created", &Tstu::Created},
                                      {"Id_Mod", &Tstu::Id_Mod},
                                      {"Modified", &Tstu::Modified},
                                      {"Link", &Tstu::Link},
                                      {"Notified", &Tstu::Notified},
                                      {"Id_Sync", &Tstu::Id_Sync}});
    }
    static QString Properties(); // export names

    QString Id_Process() const { return VarnekUtiCommon::WithoutStamp(MachDate); }
    QString StartTime() const { return VarnekUtiCommon::StampOf(MachDate); }

    // What FillRecord takes; the times are stamps, an empty end leaves the period open.
    struct Place {
        QString machine;
        QString start;
        QString end = {};
        QString timeUsage;
        QString author;
    };
    Place place() const { return {Id_Process(), StartTime(), EndTime, Id_TU, Id_Author}; }
    // Describes the period that TimeUsagesAdjust is to make room for. Secs and the other members stay.
    void FillRecord(const QString &id, const Place &place, const QString &modifier = {});

    // --- Reading (Tstu.cpp). False when there is no such period.
    bool GetRecord(const QString &id, const QString &dbTable = QLatin1String(Recorded));
    // The first one that begins at or after one stamp and ends, if it does, until the other.
    bool GetRecordWithin(const QString &machine, const QString &from, const QString &to,
                         const QString &dbTable = QLatin1String(Recorded));
    static constexpr int AnyType = 5;
    // The period that holds at a moment; with a type the last one of that type which began until then.
    bool GetStatusByTime(const QString &machine, const QString &dateTime, int type = AnyType);
    // The last period that ended until then, or is open.
    bool GetStatusByEndTime(const QString &machine, const QString &dateTime);
    // The last one that began before then.
    bool DateTimeBefore(const QString &machine, const QString &dateTime);
    // Start of the earliest stop in [from, now) that nobody has justified yet; empty when there is none.
    static QString MachFindFirstFAI(const QString &machine, const QString &from, const QString &now);
    // Is the machine in such a stop? Then MachDate tells since when.
    bool LastTUIsFAI(const QString &machine);
    // In what the machine produced at a moment, "0" when unknown. Without a moment the time of day of the
    // limit counts, on the day of the start or the next one.
    static QString ActTU(const QString &dateTime, const QString &limit, const QString &start,
                         const QString &machine);
    // The first start at or after a moment, of another period than that one; empty when there is none. Throws
    // when there was no answer.
    static QString NextStart(const QString &machine, const QString &from, const QString &otherThan = {});
    // A condition that follows others: what ends in the second of its start holds no time, so nothing else
    // begins or ends there.
    static QString HoldsTime() { return QStringLiteral(" AND EndTime<>RIGHT(MachDate,14)"); }
    // A condition for what holds time and began until the moment: the last of them holds then.
    static QString BegunUntil(const QString &machine, const QString &moment,
                              const QString &key = QStringLiteral("MachDate"));
    // Every period that touches the time from one stamp up to another, in order.
    static QList<Tstu> LoadPeriod(const QString &machine, const QString &from, const QString &to,
                                  const QString &table = QLatin1String(Recorded));

    // --- Changes (Tstu_changes.cpp)
    // Within a transaction, before what is to be changed is read: keeps the others waiting until its end.
    static void HoldTimeLine(const QString &machine);
    // The same for who records something new. False, with words for them, when the machine was renamed or
    // deleted since they chose it.
    static bool HoldToRecord(const QString &machine, QString *error);
    // The same; false when somebody has changed or deleted the period since it was read.
    bool HoldUnchanged() const;
    // Kinds of advice that the person has seen already; whoever shows another one adds it.
    using ShownAdvice = std::shared_ptr<QList<quint8>>;
    struct InsertOptions {
        QString dbTable = QLatin1String(Recorded);
        // Periods of the last week that are open at the start end there. The machine's present state goes on
        // behind one that is over already.
        bool closeOpen = true;
        bool onlyLocal = false;
        bool showMessage = true; // when it fails; never inside a transaction
    };
    // The id of the new period; empty, and nothing is changed, when something was refused. The stamp is the
    // moment of the change.
    static QString Insert(const QString &stamp, const Place &place, const InsertOptions &options,
                          const ShownAdvice &shown = {}, QString *error = nullptr);
    // The assignments of columns come without a condition.
    static bool Modify(ChangeRecord assignments, const QString &id, QString *error = nullptr);
    // The period with the object's id, and the messages about it.
    bool Delete(const QString &dbTable = QLatin1String(Recorded), QString *error = nullptr) const;
    // The period ends with the first piece; the others become stops that nobody has justified yet. "extra"
    // holds further assignments for the first one.
    struct Piece {
        QString start; // the first piece keeps its own
        QString end;   // empty: open
    };
    static bool DivideByTwo(const QString &id, const QString &machine, const QList<Piece> &pieces,
                            const QString &person, ChangeRecord extra, const ShownAdvice &shown = {},
                            QString *error = nullptr);
    static void adviseOn(const QString &id, const ShownAdvice &shown);

    // What a person wants to make of the period on the time sheet.
    struct Edit {
        QString newStart; // hh:mm:ss
        QString newEnd;
        QString newTimeUsage;
        bool deletes = false;
    };
    // Does it lie so far back that only supervisors may change it? 0 minutes: never.
    static bool IsLocked(const QString &start, int lockMinutes);
    // True: the person may not. lockMinutes: older periods are closed to all but supervisors, 0 for none.
    bool CheckIfOwner(const Edit &edit, int lockMinutes, const QString &shortStop, const QString &person,
                      qint64 roles) const;

    // --- Neighbours (Tstu_adjusting.cpp)
    struct Adjustment {
        enum Operation : quint8 { After = 0, Before = 1 };
        QString id;
        qint32 secs = 0;
        Operation operation = After;
        QString start; // both empty for Before
        QString end;

        // What a period is after the change; without an end it goes on.
        static Adjustment after(const QString &id, const QString &start, const QString &end) {
            return {id, end.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(start, end), After, start, end};
        }
    };
    struct AdjustOptions {
        bool deleting = false;    // the period was deleted: its neighbours fill its place
        bool nowInWindow = false; // only then a placed one that nothing follows becomes open again
        bool isPresent = false;   // an open one covers all that follows; else it ends at the next start
        bool integration = false; // list the changes, and advise on them
        QString dbTable = QLatin1String(Recorded);
    };
    struct Adjusted {
        bool needAdjustment = false;   // some neighbour stays as it was (message TUUnmatched)
        bool notOwner = false;         // because it is somebody else's (AdjNotOwner)
        std::optional<Place> inTheWay; // of somebody else: now some time counts twice
        bool statusIsActual = false;   // nothing follows: it is the machine's present state (SendOnOffSet)
        QList<Adjustment> changes;
    };
    // Makes the neighbours meet the period that FillRecord described. It may end elsewhere afterwards.
    Adjusted TimeUsagesAdjust(const AdjustOptions &options, const ShownAdvice &shown = {});
    // Those that will vanish whole when the period takes its place: none where others' are in the way. Throws
    // when there was no answer.
    QList<Tstu> Covered(const AdjustOptions &options) const;

    // --- What others are told (Tstu_messages.cpp)
    // Carries a changed time usage over to the standards of what was produced meanwhile. False when there was
    // nothing to do, or a field could not go along.
    bool PropagateMTP2AndFields(const QString &timeUsageBefore, const QString &limit,
                                QString *error = nullptr, bool includesStart = true);
    // Somebody has switched the machine on or off: the central station begins the period. False after telling
    // that it was not reached.
    static bool SendSwitched(const QString &machine, bool on, const QString &stamp);
    // What this terminal has sent after that moment, while the central station may not have recorded it.
    static std::optional<bool> SwitchedSince(const QString &machine, const QString &stamp);
    static void SendOnOffSet(const QString &machine, const QString &dateTime, const QString &timeUsage,
                             bool forceNew);
    static void SendPropSameTU(const QString &id, const Place &place, const QString &timeUsageBefore,
                               const QString &now);

    // --- Times for planning (Tstu_intervals.cpp)
    struct Interval {
        QString start;
        QString finish; // empty: open, and nothing follows
        QString timeUsage;
    };
    struct Appointment : Interval {
        QString id;
        QString machine;
    };
    // The next start of production; empty when there is none.
    static QString DateTimeToProduction(const QString &machine, const QString &dateTime);
    // All of them in a time, in order.
    static QStringList ProductionStarts(const QString &machine, const QString &from, const QString &to);
    // In which orders are made; in which none are; only holidays and time outside the shifts; all.
    enum IntervalFilter { Productive = 0, NotProductive = 1, ClosedTimes = 2, AllStates = 255 };
    static QList<Interval> MachGetStatusIntervals(const QString &dbTable, const QString &machine,
                                                  const QString &since, const QString &to, int filter);
    // When machines are closed after a moment, in order, by their upper-case ids: before and between planned
    // states in which orders are made, and in the others that are planned behind them. What is planned
    // without any production makes no calendar: only the others count.
    static QHash<QString, QList<Interval>> MachGetClosedIntervals(const QStringList &machines,
                                                                  const QString &since);
    static QList<Interval> MachGetClosedIntervals(const QString &machine, const QString &since) {
        return MachGetClosedIntervals(QStringList{machine}, since).value(machine.toUpper());
    }
    // When so many seconds will have passed in which the machine isn't closed.
    static QString MachGetProductiveDateTime(const QList<Interval> &closed, const QString &since, int secs);
    // "machine:|start|finish", further times parted by tabs: when it is closed from now on.
    static QStringList MachGetNotProductiveIntervals(const QStringList &machines);
    static QList<Appointment> CalendarAppointmentsDataGet(const QString &dbTable, const QStringList &machines,
                                                          const QString &since, const QString &to,
                                                          int filter = AllStates);

    // Recommendations plug in here: what the person should know about a period that was recorded or changed.
    static std::function<void(const QString &id, const ShownAdvice &shown)> advise;
};
