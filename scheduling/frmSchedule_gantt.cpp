// What the planner does on the chart: bars are moved, comments typed, links drawn and deleted.
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "data/order/Scst.h"
#include "data/order/calendarChange.h"
#include "data/people/Pers.h"
#include "scheduling/frmSchedule.h"

#include <QCursor>

using namespace Qt::StringLiterals;
using ui::GanttChart;

// Carries what the planner does on the chart over to the orders in the list and to the pending
// changes. Signals of the chart lead to handlers that find the order through orderAt, or through
// rowOfTask if it is to be changed, which turns away locked ones. Bars and comments then go
// through changeRow, links through m_pending and changeLinks. m_isChanging and m_isSelecting keep
// the chart's answers to the program's own changes from being taken for the planner's.
void frmSchedule::connectChart() {
    connect(g2aGantt1, &GanttChart::selectionChanged, this, &frmSchedule::chartSelected);
    connect(g2aGantt1, &ui::Widget::doubleClicked, this, [this] {
        const QPointF at = g2aGantt1->pressedAt();
        if (!orderAt(g2aGantt1->rowAtPoint(at.x(), at.y())).isEmpty())
            openOrder(false);
    });
    // Without a keyboard, the box selects several.
    connect(chkMultiselect, &ui::Widget::clicked, this,
            [this] { g2aGantt1->setSelectsOnPress(!chkMultiselect->isTicked()); });
    // While the box is ticked the chart doesn't select on press, so this alone turns the selection
    // of a bar on or off. A press on a link is left out, since links are selected to be deleted.
    connect(g2aGantt1, &ui::Widget::mousePressed, this, [this](int button, int, double x, double y) {
        const int task = g2aGantt1->rowAtPoint(x, y);
        if (chkMultiselect->isTicked() && button == ui::LeftButton && task &&
            g2aGantt1->linkAtPoint(x, y).isEmpty())
            g2aGantt1->setSelected(task, !g2aGantt1->isSelected(task));
    });
    connect(g2aGantt1, &GanttChart::timeUnitChanged, this, [this] {
        const int unit = g2aGantt1->timeUnit();
        // The exchange stores the new unit in any case, and the setting is written just when it
        // differs.
        if (std::exchange(m_unitScale, unit) != unit)
            VarnecPDB::PdbSetValue(u"Opti"_s, u"SchedullingUnitScale"_s, QString::number(unit));
    });
    connect(g2aGantt1, &GanttChart::barMoved, this, &frmSchedule::barMoved);
    // A refusal that is already in cancel stays.
    connect(g2aGantt1, &GanttChart::beforeCellEdit, this,
            [this](int task, int, bool &cancel) { cancel = cancel || rowOfTask(task) < 0; });
    connect(g2aGantt1, &GanttChart::cellEdited, this, [this](int task, int column, const QVariant &value) {
        if (column == Gantt::ColName && !m_isChanging)
            commentEdited(task, value.toString());
    });
    connect(g2aGantt1, &GanttChart::beforeLink, this,
            [this](int from, int to, bool &cancel) { cancel = cancel || !mayLink(from, to); });
    connect(g2aGantt1, &GanttChart::linkAdded, this, &frmSchedule::linkDrawn);
    connect(g2aGantt1, &ui::Widget::keyPressed, this, [this](int &code) {
        // While a cell is edited these keys belong to its text and must not delete the selected
        // link.
        if ((code == ui::KeyDelete || code == ui::KeyBackspace) && !g2aGantt1->isEditing()) {
            deleteLink();
            g2aGantt1->forgetSteps();
        }
    });
    connect(g2aGantt1, &GanttChart::linkTakenBack, this, &frmSchedule::deleteLink);
    connect(g2aGantt1, &GanttChart::nothingToUndo, this, [this] {
        if (!m_pending.isEmpty())
            VarnekLan::ShowMessage(u"CannotUndo"_s);
    });
    connect(g2aGantt2, &ui::Widget::clicked, this,
            [this] { m_driver.ShowNeed(g2aGantt1, g2aGantt2->text().section(u'-', 0, 0)); });
}

// Empty for bars that don't stand for an order, which callers take as nothing to do.
QString frmSchedule::orderAt(int task) const {
    return g2aGantt1->barType(task) == GanttChart::TaskBar ? g2aGantt1->rowData(task) : QString();
}

// The row for a change: -1 if the bar has no order, the list doesn't have it, or the user may not
// write it.
int frmSchedule::rowOfTask(int task) const {
    const QString order = orderAt(task);
    const int row = order.isEmpty() ? -1 : m_orders.rowOf(order);
    return row < 0 || IsRowLockedForUser(row) ? -1 : row;
}

void frmSchedule::chartSelected() {
    // Selecting in the grid may select in the chart again, and without the flag the two would call
    // each other in turn.
    if (m_isSelecting || m_isChanging || m_driver.BolPreventLoops || m_driver.Loading())
        return;
    const ScopedValue selecting(m_isSelecting, true);
    modGUI_Uti::SelectGridFromGantt(m_selection, clickOfList());
}

void frmSchedule::barMoved(int task) {
    if (m_isChanging || m_driver.Loading())
        return;
    const auto stamp = [&](GanttChart::BarValue value) {
        return VarnekUtiCommon::DateToStamp(g2aGantt1->barValue(task, value).toDateTime());
    };
    // Set before the undo below, so that signals it sends for the bar end at the check above.
    const ScopedValue changing(m_isChanging, true);
    const int row = rowOfTask(task);
    if (row < 0) {
        g2aGantt1->undo(); // nobody would write it
        return;
    }
    // A bar may show a later end than the order has. Who leaves or restores that doesn't change the order.
    const auto &[shown, texts] = m_orders.at(row);
    // Example: an order ends at 14:00 and its bar at 16:00, so 16:00 is noted as meaning 14:00. If
    // the planner leaves the end at 16:00 or undoes back to it, the order gets 14:00. An end drawn
    // to 17:00 has no entry and counts as drawn.
    m_endsOfBars.insert(shown.Id + shown.ExpectedEnd(texts), shown.EstiDateTime);
    const QString start = stamp(GanttChart::BarStart);
    const QString drawn = stamp(GanttChart::BarEnd);
    const QString end = m_endsOfBars.value(shown.Id + drawn, drawn);
    changeRow(orderAt(task), [&](sche &order) {
        // Who draws it longer or shorter knows why, and of what has begun only the end moves.
        const bool isMoved = start != order.TakenSince() && end != order.TakenUntil() &&
                             order.TakenSince() == order.PlannedDate() && order.Status != Scst::Working;
        // A bar moved from 8–12 to 10–14 has both ends changed, so its end is worked out anew from
        // the start at 10. If just the end is pulled to 13, that end stays. Undo takes the ends
        // from the chart, since working them out could miss the former ones.
        const bool isLaidOut = isMoved && !g2aGantt1->isUndoing();
        planAt(order, start, isLaidOut ? modScheOperations::EndWhenMoved(order, start) : end);
        if (g2aGantt1->isUndoing())
            order.DueDate = stamp(GanttChart::BarDueDate);
    });
}

void frmSchedule::commentEdited(int task, const QString &comment) {
    // The chart's text is ignored for an order the user may not change.
    if (rowOfTask(task) >= 0)
        changeRow(orderAt(task),
                  [&](sche &order) { order.Comment = ChangeRecord::withApostrophes(comment); });
}

// --- Links

// A link belongs to the order that waits.
bool frmSchedule::mayLink(int from, int to) {
    // The order waited for may be locked, as nothing is written to it. The one that waits must be
    // open to the user.
    if (orderAt(from).isEmpty() || rowOfTask(to) < 0)
        return false;
    // The check can fail as well as say no. Either way the planner gets a message and the link
    // isn't drawn.
    try {
        const bool isAllowed = m_pending.mayLink(orderAt(to), orderAt(from));
        if (!isAllowed)
            VarnekLan::ShowMessage(u"OrdersWaitForEachOther"_s);
        return isAllowed;
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
        return false;
    }
}

void frmSchedule::linkDrawn(const QString &link) {
    if (m_isChanging || m_driver.Loading())
        return;
    // The entries are connected for this one popup, and each sets the type to its position in the
    // menu. If none is chosen, m_linkType keeps the type of the last link.
    for (ui::MenuEntry *entry : mnuLink->entries())
        connect(
            entry, &ui::MenuEntry::clicked, this,
            [this, entry] { m_linkType = int(mnuLink->entries().indexOf(entry)); }, Qt::SingleShotConnection);
    mnuLink->popup(QCursor::pos());
    // Entries that weren't chosen are still connected, and would pile up with each link drawn.
    for (ui::MenuEntry *entry : mnuLink->entries())
        entry->disconnect(this);
    const QString predecessor = orderAt(g2aGantt1->linkFrom(link));
    const QString successor = orderAt(g2aGantt1->linkTo(link));
    m_pending.addLink({.Id_Sche = successor, .Id_Pred = predecessor, .Type = quint8(m_linkType)});
    Gantt::ShowLinkType(g2aGantt1, link, m_linkType);
    changeLinks(successor, [&](QStringList &predecessors, QStringList &types) {
        predecessors << predecessor;
        types << QString::number(m_linkType);
    });
}

void frmSchedule::deleteLink() {
    const QString link = g2aGantt1->selectedLink();
    const int successor = g2aGantt1->linkTo(link);
    // No link is selected, or the order that waits is locked.
    if (successor == 0 || rowOfTask(successor) < 0)
        return;
    // Both orders are read before the link is removed, because afterwards the chart can't tell its
    // ends any more.
    const QString predecessor = orderAt(g2aGantt1->linkFrom(link));
    const QString order = orderAt(successor);
    g2aGantt1->removeSelected();
    m_pending.removeLink(order, predecessor);
    forgetLink(order, predecessor);
}

void frmSchedule::forgetLink(const QString &successor, const QString &predecessor) {
    changeLinks(successor, [&](QStringList &predecessors, QStringList &types) {
        // Backwards, so that removing an entry doesn't shift those still to be looked at. Types
        // stand at the same positions as predecessors and have to go with them; the list of types
        // may be shorter.
        for (qsizetype i = predecessors.size() - 1; i >= 0; --i) {
            if (predecessors[i] != predecessor)
                continue;
            predecessors.removeAt(i);
            if (i < types.size())
                types.removeAt(i);
        }
    });
}

// The list knows the predecessors, too.
void frmSchedule::changeLinks(const QString &successor,
                              const std::function<void(QStringList &, QStringList &)> &change) {
    // An order that isn't in the list has no texts to change, but the pending changes are shown
    // anew all the same.
    const int row = m_orders.rowOf(successor);
    if (row >= 0) {
        sche::Row changed = m_orders.at(row);
        QStringList predecessors = changed.texts.predecessors.split(u',', Qt::SkipEmptyParts);
        QStringList types = changed.texts.linkTypes.split(u',', Qt::SkipEmptyParts);
        // The callback has to keep both lists in step, since a type belongs to the predecessor at
        // the same position.
        change(predecessors, types);
        changed.texts.predecessors = predecessors.join(u',');
        changed.texts.linkTypes = types.join(u',');
        m_orders.replace(row, changed);
    }
    showPending();
}
