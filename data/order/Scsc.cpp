/*
 * Decides from its links whether a work order may start, end or be reported, and keeps those
 * links. CanStart and CanFinish share one check, which loads the links, then the predecessors
 * together, and weighs each pair by link type and status. The three answer false when a read
 * fails: linksWhere throws and they catch it. Changes go out as records through VarnekCom, and
 * CloneLinks puts several of them in one transaction.
 */
#include "data/order/Scsc.h"

#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "data/recordChanges.h"
#include "data/recordsById.h"

using namespace Qt::StringLiterals;

namespace {

// An unread table must not pass for an order without links, so requireAnswer stands between the
// read and the return.
QList<Scsc> linksWhere(const QString &condition) {
    const QList<Scsc> links = record::load<Scsc>({.table = u"Scsc"_s, .where = condition});
    requireAnswer();
    return links;
}

QList<Scsc> successorsOf(const QString &order) {
    return linksWhere(u"Id_Pred="_s + sqlText(order));
}

enum class Moment { Start, Finish };

// What one predecessor means for the order.
enum class Effect { None, ChangesToo, Forbids };
// Odd types (1 and 3) govern the start, even ones (0 and 2) the end, so the order of LinkType must
// stay. FinishToStart asked at Start gives Forbids while the predecessor is Scheduled, ChangesToo
// while it is Working or Paused, and None in the other statuses, Draft included.
Effect effectOf(int type, int status, Moment moment) {
    const bool governsStart = type % 2 == 1;
    if (governsStart != (moment == Moment::Start))
        return Effect::None;
    const bool blocks = type == Scsc::FinishToStart || type == Scsc::FinishToFinish;
    if (status == Scst::Scheduled)
        return blocks ? Effect::Forbids : Effect::None;
    const bool goesOn = status == Scst::Working || status == Scst::Paused; // what never began stays
    return blocks && goesOn ? Effect::ChangesToo : Effect::None;
}

// One predecessor that forbids it is enough, wherever it stands among the others.
bool CheckPredecessors(const QString &order, Moment moment, QStringList &changing) {
    try {
        if (!sche::ExistsById(order))
            return false;
        const QList<Scsc> links = Scsc::LoadPredecessors(order);
        QStringList ids;
        for (const Scsc &link : links)
            ids << link.Id_Pred;
        const QHash<QString, sche> predecessors = record::loadByIds<sche>(ids);
        requireAnswer();
        bool allowed = true;
        for (const Scsc &link : links) {
            // The hash is asked with ids in upper case. A link whose predecessor is not found
            // holds nothing up.
            const auto predecessor = predecessors.constFind(link.Id_Pred.toUpper());
            if (predecessor == predecessors.constEnd())
                continue;
            const Effect effect = effectOf(link.Type, predecessor->Status, moment);
            if (effect == Effect::ChangesToo)
                changing << predecessor->Id;
            // The loop goes on after a refusal, so changing can have entries even when the answer
            // is false.
            allowed &= effect != Effect::Forbids;
        }
        return allowed;
    } catch (const RunTimeError &) {
        return false; // nobody knows what forbids it
    }
}

QString linkRow(const QString &other, int type) {
    return other + u'\t' + QString::number(type);
}

} // namespace

bool Scsc::CanStart(const QString &order, QStringList &predecessors) {
    return CheckPredecessors(order, Moment::Start, predecessors);
}

bool Scsc::CanFinish(const QString &order, QStringList &predecessors) {
    return CheckPredecessors(order, Moment::Finish, predecessors);
}

bool Scsc::CanNotify(const QString &order) {
    QString number, product;
    if (!sche::GetOrderAndProdById(order, number, product) || number.isEmpty())
        return false;
    try {
        // Only a FinishToStart successor with the same order number counts as the next operation.
        // Where operation 2 follows 1 in this way, 1 gives false, and 2, with no successor, gives
        // true.
        QStringList successors;
        for (const Scsc &link : successorsOf(order)) {
            if (link.Type == FinishToStart)
                successors << link.Id_Sche;
        }
        const QHash<QString, sche> following = record::loadByIds<sche>(successors);
        requireAnswer();
        return std::none_of(following.begin(), following.end(),
                            [&](const sche &next) { return next.Order() == number; });
    } catch (const RunTimeError &) {
        return false;
    }
}

QList<Scsc> Scsc::LoadPredecessors(const QString &order) {
    return linksWhere(u"Id_Sche="_s + sqlText(order));
}

QHash<QString, QList<Scsc>> Scsc::PredecessorsOf(const QStringList &orders) {
    QHash<QString, QList<Scsc>> links;
    // An empty list would make IN (), which is not valid SQL.
    if (orders.isEmpty())
        return links;
    for (const Scsc &link : linksWhere(u"Id_Sche IN ("_s + sqlTextList(orders) + u')'))
        links[link.Id_Sche.toUpper()] << link;
    return links;
}

QStringList Scsc::GetLinksPred(const QString &orders) {
    QStringList rows;
    for (const Scsc &link : record::load<Scsc>(
             {.table = u"Scsc"_s, .where = u"Id_Sche IN ("_s + sqlTextList(orders.split(u',')) + u')'}))
        rows << linkRow(link.Id_Pred, link.Type);
    return rows;
}

QStringList Scsc::GetLinksSucc(const QString &order) {
    QStringList rows;
    for (const Scsc &link : record::load<Scsc>({.table = u"Scsc"_s, .where = u"Id_Pred="_s + sqlText(order)}))
        rows << linkRow(link.Id_Sche, link.Type);
    return rows;
}

// --- Changes

bool Scsc::InsertNewLink(const QString &successor, const QString &predecessor, int type, QString *error) {
    const Scsc link{.Id_Sche = successor, .Id_Pred = predecessor, .Type = quint8(type)};
    return VarnekCom::SendChange(u"New Scsc "_s + successor, record::replacement(link), error);
}

bool Scsc::DeleteLink(const QString &successor, const QString &predecessor, QString *error) {
    // Both ids stand in the condition: with the successor alone, all its links would go.
    return VarnekCom::SendChange(
        u"Del Scsc "_s + successor,
        ChangeRecord::remove(u"Scsc"_s).where(u"Id_Sche"_s, successor).where(u"Id_Pred"_s, predecessor),
        error);
}

bool Scsc::CloneLinks(const QString &source, const QString &newOrder, QString *error) {
    return runInTransaction(
        [&] {
            for (const Scsc &link : LoadPredecessors(source)) {
                if (!InsertNewLink(newOrder, link.Id_Pred, link.Type, error))
                    return false;
            }
            // Of the links to successors only FinishToStart is passed on: what could not start
            // before the source then waits for the new order as well. The source keeps its own
            // links.
            for (const Scsc &link : successorsOf(source)) {
                if (link.Type == FinishToStart &&
                    !InsertNewLink(link.Id_Sche, newOrder, FinishToStart, error))
                    return false;
            }
            return true;
        },
        error);
}
