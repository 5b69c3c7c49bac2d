// What a planner has changed on the scheduling screen and nobody has written yet: orders, links between them,
// machines and areas. List, chart, dialog and import tell it; it writes all, or keeps what it could not
// write.
#pragma once
#include "data/order/Scsc.h"
#include "data/order/calendarChange.h"
#include "data/order/orderHistory.h"
#include "data/order/plannedCrews.h"

#include <functional>

// What belongs to a changed order and is written with it.
struct OrderBelongings {
    QHash<QString, QStringList> fields; // values that the planner has typed, by variable
    // Who owns the new inputs and outputs, and the steps of another route, until then; empty: they stay.
    QString materials = {};
    QString route = {};
    // How many pieces the inputs and outputs are for; nothing: as many as the stored order has. Whoever
    // writes the order brings them to its quantity.
    std::optional<double> materialsFor = {};
    QStringList owners() const;
    bool isEmpty() const { return fields.isEmpty() && owners().isEmpty(); }
};

class PendingChanges {
public:
    bool isEmpty() const { return m_orders.isEmpty() && m_deletedOrders.isEmpty() && onlyOrdersWait(); }
    // Neither links nor changes of the plant.
    bool onlyOrdersWait() const;
    // Also deletes what was stored already for new orders: fields, materials, route.
    void discard();

    // --- Orders
    void addOrder(const sche &order, bool withQuantity = false, std::optional<double> materialsFor = {});
    // shown: as the list had it before. Only columns in which both differ are written, so what others changed
    // meanwhile stays. An order that is as it was again has no change. Belongings replace the former ones;
    // without any, those stay.
    void changeOrder(const sche &shown, const sche &order, bool withQuantity = false,
                     const std::optional<OrderBelongings> &belongings = {});
    // One that begins after the planner saw it waiting goes only if that is confirmed, one that runs never.
    void deleteOrder(const QString &id, bool hasBegun = false);
    bool isNew(const QString &id) const;
    bool isDeleted(const QString &id) const { return m_deletedOrders.contains(id); }
    // As it will be; nullptr when it is as it was.
    const sche *order(const QString &id) const;
    OrderBelongings belongingsOf(const QString &id) const;
    QList<sche> orders() const;
    // Of when orders worked, from one of them on.
    QList<orderHistory::Correction> corrections(qsizetype from = 0) const;
    // The program has found room for these. Whoever else plans there before they are written, isn't among the
    // known ones of these machines: the planner is asked.
    void noteRoom(const QStringList &orders, const QStringList &machines, const QList<sche> &known);

    // --- Links
    // False: the orders would wait for each other. Both throw when the present links could not be read.
    bool mayLink(const QString &successor, const QString &predecessor) const;
    bool addLink(const Scsc &link);
    void removeLink(const QString &successor, const QString &predecessor);

    // --- The plant. An empty parent is the top.
    struct NewMachine {
        QString id;
        QString line;
        QString order; // id of its first order
        QString start; // stamps
        QString end;
    };
    struct NewLine {
        QString id;
        QString parent;
    };
    void addMachine(const NewMachine &machine);
    void addLine(const NewLine &line);
    void moveMachine(const QString &machine, const QString &line);
    // An area into which others move becomes one of areas.
    void moveLine(const QString &line, const QString &parent);
    bool changesPlant() const;
    // False: it is no new one. Otherwise nothing is left of it, nor does anything move into it.
    bool forgetMachine(const QString &id);
    bool forgetLine(const QString &id);

    // --- Writing
    // Each order is written whole or not at all. False when something is left; the user has been told why.
    bool apply(const std::function<void(double done)> &showProgress = {});
    // Others have changed the same orders, too: what is stored now isn't what the planner sees. Once.
    bool takeOverruled() { return std::exchange(m_isOverruled, false); }

private:
    struct Waiting {
        sche order;
        std::optional<sche> shown; // nothing: it is new
        bool withQuantity = false;
        OrderBelongings belongings = {};
        sche entered = {}; // a new one, as its fields, inputs and outputs were stored
        std::optional<QList<Tstu::Interval>> calendar = {}; // in which the planner has found its end
        bool correctsHistory() const {
            return shown && (order.Started != shown->Started || order.Ended != shown->Ended);
        }
    };
    enum class Outcome { Written, Refused, Failed };

    qsizetype placeOf(const QString &id) const;
    bool waitsFor(const QString &order, const QString &other) const;
    // PendingChanges_orders.cpp
    bool applyOrders(const std::function<void(double done)> &showProgress); // false: a failure, not a No
    void followCalendars();
    void findCrews();
    Outcome write(Waiting &waiting);
    std::optional<sche> otherInRoomOf(const sche &order, qsizetype written) const;
    static bool mayStand(const sche &order, const sche &other);
    bool mayKeepRooms();
    Outcome writeBeside(Waiting &waiting, const sche &other);
    static void dropBelongings(Waiting &waiting);
    Outcome insert(Waiting &waiting);
    Outcome update(Waiting &waiting);
    Outcome updateOverOthers(Waiting &waiting, const sche &stored);
    bool applyDeletions();
    bool mayDelete(const sche &order, bool hadBegun);
    void tellStation();
    // PendingChanges_plant.cpp
    bool applyLinks(); // those of orders that nobody has written yet wait
    bool isUnwritten(const QString &order) const;
    bool mayStillLink(const Scsc &link) const;
    void dropLink(const Scsc &link);
    void takeFreeIds();
    bool applyPlant();

    QList<Waiting> m_orders;
    QMap<QString, bool> m_deletedOrders; // whether they had begun
    QStringList m_leftovers;             // owners of what was stored for orders that nobody wants any more
    QList<Scsc> m_newLinks;
    QList<Scsc> m_deletedLinks;
    QList<NewMachine> m_newMachines;
    QList<NewLine> m_newLines;
    QList<QPair<QString, QString>> m_movedMachines; // and where to
    QList<QPair<QString, QString>> m_movedLines;
    // What the station must look at again.
    QStringList m_machines;
    QStringList m_moments; // MachDate
    bool m_isOverruled = false;
    QHash<QString, QString> m_rooms;            // MachDate that was found for an order
    QHash<QString, QSet<QString>> m_known;      // by machine: who stands where
    QHash<QString, plannedCrews::Crew> m_crews; // while orders are written
};
