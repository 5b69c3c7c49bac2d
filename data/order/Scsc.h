// Links between work orders (table Scsc): what one must wait for when it starts or ends.
#pragma once
#include "core/db/Record.h"

struct Scsc {
    QString Id_Sche; // successor work order
    QString Id_Pred; // predecessor work order
    quint8 Type = 0;

    static constexpr const char *table = "Scsc";
    static constexpr auto columns() {
        return record::columns<Scsc>(
            {{"Id_Sche", &Scsc::Id_Sche}, {"Id_Pred", &Scsc::Id_Pred}, {"Type", &Scsc::Type}});
    }

    // From a moment of the predecessor to one of the successor. The first two block: nothing may begin or end
    // before the predecessor has begun.
    enum LinkType { FinishToFinish, FinishToStart, StartToFinish, StartToStart };

    // Adds the predecessors whose status changes with the order's. False also without such an order, and when
    // the links could not be read.
    static bool CanStart(const QString &order, QStringList &predecessors);
    static bool CanFinish(const QString &order, QStringList &predecessors);
    // May production be reported, or is it done with the next operation of the same order?
    static bool CanNotify(const QString &order);

    // Both throw when the links could not be read: no link would permit everything.
    static QList<Scsc> LoadPredecessors(const QString &order);
    // Of many orders in one query, by the order's id in upper case.
    static QHash<QString, QList<Scsc>> PredecessorsOf(const QStringList &orders);
    // Rows: the other order, a tab, the type. The orders are a comma list.
    static QStringList GetLinksPred(const QString &orders);
    static QStringList GetLinksSucc(const QString &order);

    // A link that exists gets the type.
    static bool InsertNewLink(const QString &successor, const QString &predecessor, int type,
                              QString *error = nullptr);
    static bool DeleteLink(const QString &successor, const QString &predecessor, QString *error = nullptr);
    // For an order that was split off.
    static bool CloneLinks(const QString &source, const QString &newOrder, QString *error = nullptr);
};
