// Time usages (table TiUs): the states that machines are put in, as one ordered outline with titles.
#pragma once
#include "core/common/Descriptions.h"

struct Tius : Descriptions {
    enum Type : quint8 { Production, Waiting, LineStop, Failure, Unscheduled, Title, NoType = 255 };

    QString Id; // "FAI": a stop that nobody has justified yet
    qint16 Order = 0;
    quint8 Level = 0;   // depth in the outline
    qint16 MaxTime = 0; // minutes, after which Id_TUNext follows
    quint8 TUType = Production;
    QString Id_TUNext;
    float ActPct = 0;
    QString Url;
    quint8 pStart = 0; // 1: set at production start
    quint8 WDays = 0;
    QString ScheTime; // hhmm
    quint8 Blocks = 0;
    quint8 TypeDef = 0; // not 0: the default of its type
    quint8 TUClass = 0;
    quint8 ReqCom = 0;
    quint8 ReqRes = 0;

    static constexpr const char *table = "TiUs";
    static constexpr auto columns() {
        return record::joined<Tius>(
            record::columns<Tius>({{"Id", &Tius::Id}, {"Order", &Tius::Order}, {"Level", &Tius::Level}}),
            Descriptions::columns(),
            record::columns<Tius>({{"MaxTime", &Tius::MaxTime},
                                   {"TUType", &Tius::TUType, "type"},
                                   {"Id_TUNext", &Tius::Id_TUNext, "next_status"},
                                   {"ActPct", &Tius::ActPct},
                                   {"URL", &Tius::Url, nullptr, ColumnKind::Address},
                                   {"PStart", &Tius::pStart},
                                   {"WDays", &Tius::WDays, "week_days"},
                                   {"ScheTime", &Tius::ScheTime, "schedtime"},
                                   {"Blocks", &Tius::Blocks},
                                   {"TypeDef", &Tius::TypeDef},
                                   {"TUClass", &Tius::TUClass, "class"},
                                   {"ReqCom", &Tius::ReqCom},
                                   {"ReqRes", &Tius::ReqRes}}));
    }

    // --- Lists
    static QList<Tius> Load(bool noTitles); // in the order of the outline
    bool GetRecord(const QString &id);
    // Everything below a row, whatever its depth: of one type, or of all others.
    static QStringList GetChildren(const QString &id, bool sameType, int referenceType);

    // --- Type and description; kept until the table changes
    static quint8 GetType(const QString &id); // NoType when there is no such row, and for "FAI"
    static QString GetDescription(const QString &id);
    static bool GetTypeAndDescription(const QString &id, quint8 &type, QString &description);
    static QString TimeUsageDecodeType(int type);
    // One of the five that stand for all states of their type (PRO, IDL, DEP, FAI, UNS).
    static bool isReserved(const QString &id);
    QString TUTypeText() const { return TimeUsageDecodeType(TUType); }

    // --- Following states
    // What follows on that machine; the machine's own setting goes first.
    static QString GetNext(const QString &machine, const QString &id);
    // Does it follow another one that lasted too long?
    static bool MyTimeUsageIsExcess(const QString &id);
    static int GetMaxTimeAndNext(const QString &id, QString &next); // next stays as it is without a row
    static QString GetTUIdOnPStart();                               // empty when there is none
    static QString GetTUTypeDef(int type);                          // empty when there is none

    // --- The tree from which a machine's state is chosen
    struct Branch {
        QStringList ids;
        QStringList descriptions;
        QList<int> colors;
        QList<quint8> types;
        QList<QList<Tius>> below; // of titles: what the machine uses, with the titles between
        bool show = false;
    };
    // One level below a parent (empty: the top). Without "all" only what the machine uses. The answer is
    // kept; a refresh renews what is kept.
    static Branch AddLevel(const QString &parent, int level, const QString &machine, bool all,
                           const QString &language, bool refresh = false);
    static bool TUIsCached(const QString &machine);
    // After a change of what machines use; an empty id clears all.
    static void TUClearCache(const QString &machine = {});

    // Which states the time sheet may offer.
    enum Filter { AllButProduction = 5, All = 8 };
    static Filter FilterType(qint64 userRoles, const QString &id, bool ignoreDateTime,
                             const QString &dateTime, int recentSeconds, bool &needManualProdInformer);

    // --- Order in the outline. To add below a row: take OrderGetNext, make room with OrderRecalculate(that,
    // 0, 1), insert.
    static int OrderGetNew();
    static int OrderGetNext(const QString &id);
    // Adds the increment to every order from "from" up to, not including, "to" (0: to the end), or to none.
    static bool OrderRecalculate(int from, int to, int increment);

    bool Insert(QString *error = nullptr) const;
    static bool Delete(const QString &id); // after asking data/usersOf.h
};
