// The menu of the chart: planners of an area build it there, with new machines and areas, and move them.
#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/display.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "scheduling/frmSchedule.h"

using namespace Qt::StringLiterals;
using ui::GanttChart;

// Lets planners add, move and remove rows for areas and machines on the chart through its context
// menu. The menu appears on a right click if mayPlan and mayBuild agree, and its actions work on
// the first selected row. New and moved rows must pass holdsOnly, which keeps areas and machines
// from mixing under one parent. Each change goes to the chart first and then into m_pending,
// followed by showPending, while m_isChanging is set. Row 0 stands for no row, or for the top
// level when it is a parent.
void frmSchedule::connectStructure() {
    const QList<ui::MenuEntry *> entries = mnuGantt->entries();
    const std::function<void()> actions[] = {[this] { indent(); }, [this] { unindent(); },
                                             [this] { CreateBar(false); }, [this] { CreateBar(true); },
                                             [this] { DeleteChartItem(g2aGantt1->firstSelected()); }};
    // Entries and actions are matched by position, so the menu must keep this sequence and may not
    // have more entries than there are actions.
    for (qsizetype i = 0; i < entries.size(); ++i)
        connect(entries[i], &ui::MenuEntry::clicked, this, actions[i]);
    connect(g2aGantt1, &ui::Widget::mouseReleased, this, [this](int button, int, double x, double y) {
        if (button != ui::RightButton || !mayPlan())
            return;
        // A click on a row outside the selection selects that row alone; one inside leaves the
        // selection as it is. This comes before mayBuild, which judges by the selected row.
        if (const int task = g2aGantt1->rowAtPoint(x, y); task && !g2aGantt1->isSelected(task)) {
            g2aGantt1->unselectAll();
            g2aGantt1->setSelected(task, true);
        }
        if (mayBuild())
            mnuGantt->popup(g2aGantt1->mapToGlobal(QPointF(x, y)).toPoint());
    });
    g2aGantt1->setHoldIsRightButton(true);
}

// In the area of the selected row, or of the list.
bool frmSchedule::mayBuild() const {
    // The data of a machine's row is an order, not an area, so the search climbs to the first row
    // that isn't a machine.
    int row = g2aGantt1->firstSelected();
    while (g2aGantt1->barType(row) == GanttChart::TaskBar)
        row = g2aGantt1->parentRow(row);
    return modMain::UserHasLineRole(Pers::SchedulesAreas, row ? g2aGantt1->rowData(row) : m_line);
}

// Above the selected row; a machine in the selected area, or in that of the list.
void frmSchedule::CreateBar(bool isArea) {
    const ScopedValue changing(m_isChanging, true);
    const int selected = g2aGantt1->firstSelected();
    const GanttChart::BarType type = isArea ? GanttChart::SummaryBar : GanttChart::TaskBar;
    const bool isAbove = isArea || g2aGantt1->barType(selected) == GanttChart::TaskBar;
    // A new area, or a machine made while a machine is selected, becomes a sibling of the selected
    // row. A machine made while an area is selected goes into that area, and with nothing selected
    // into the area of the list.
    const int parent = isAbove    ? g2aGantt1->parentRow(selected)
                       : selected ? selected
                                  : g2aGantt1->findRow(m_line);
    if (!holdsOnly(parent, type, 0))
        return;
    const QDateTime start = Regional::SafeNow();
    const QDateTime end = start.addDays(1);
    // Ids handed out here aren't stored yet, so they are passed along to keep them from being
    // given twice.
    const QString id = VarnekUti::GetNextFreeId(isArea ? u"Line"_s : u"Mach"_s, u"Id"_s, m_newIds);
    m_newIds << id;
    const QString order = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    const QString above = g2aGantt1->rowData(parent);
    g2aGantt1->beginUpdate();
    const int row = g2aGantt1->addRow(id, parent);
    // Rows of areas carry their own id as data, rows of machines that of the order on them.
    // DeleteChartItem and moveBelow rely on this when they look for the id.
    g2aGantt1->setRowData(row, isArea ? id : order);
    g2aGantt1->addBar(row, type, start, end);
    g2aGantt1->setCell(row, Gantt::ColName, VarnekLan::TranslateText(u"ColGanttTask"_s));
    g2aGantt1->setAreaRow(row, isArea);
    // Takes the position of the selected row. A machine put into a selected area has no sibling to
    // stand above.
    if (selected && isAbove)
        g2aGantt1->setRowPosition(row, g2aGantt1->rowPosition(selected));
    if (parent) {
        g2aGantt1->coverBar(parent, row);
        g2aGantt1->expand(parent);
    }
    g2aGantt1->endUpdate();
    if (isArea)
        m_pending.addLine({.id = id, .parent = above});
    else
        m_pending.addMachine({.id = id,
                              .line = above,
                              .order = order,
                              .start = VarnekUtiCommon::DateToStamp(start),
                              .end = VarnekUtiCommon::DateToStamp(end)});
    showPending();
}

// Areas hold either areas or machines. At the top nobody would find a machine.
bool frmSchedule::holdsOnly(int parent, int type, int except) const {
    const QString area = g2aGantt1->rowData(parent);
    if (area.isEmpty())
        return type != GanttChart::TaskBar;
    int child = g2aGantt1->firstChild(parent);
    // The row to be moved mustn't decide about its own new parent. The first child otherwise
    // speaks for its siblings, since new and moved rows are held to one type.
    if (child == except && child != 0)
        child = g2aGantt1->nextSibling(child);
    if (child != 0)
        return g2aGantt1->barType(child) == type;
    // Machines without orders don't stand on the chart.
    const bool isFree =
        type == GanttChart::TaskBar ? LiLi::AllChildren(area).isEmpty() : LiMa::LoadByLine(area).isEmpty();
    // A query that failed would look like an empty area, so empty counts only if the database has
    // answered.
    return isFree && wasAnswered();
}

void frmSchedule::indent() {
    const int row = g2aGantt1->firstSelected();
    const int parent = g2aGantt1->parentRow(row);
    const int above = g2aGantt1->rowAbove(row);
    // Nothing above, or the parent itself directly above, means there is no sibling to move into.
    if (row == 0 || above == 0 || above == parent)
        return;
    const bool isBrother = g2aGantt1->parentRow(above) == parent;
    if (isBrother && g2aGantt1->barType(above) == GanttChart::TaskBar)
        return; // an order holds nothing
    // If the row above lies deeper, its parent takes the row. With area A, its child A1 and then
    // B, indenting B finds A1 above and puts B into A.
    moveBelow(row, isBrother ? above : g2aGantt1->parentRow(above));
}

void frmSchedule::unindent() {
    const int row = g2aGantt1->firstSelected();
    // Moves up one level, next to its former parent. From the second level that is the top, where
    // holdsOnly lets areas in but no machines.
    if (const int parent = g2aGantt1->parentRow(row))
        moveBelow(row, g2aGantt1->parentRow(parent));
}

void frmSchedule::moveBelow(int row, int parent) {
    // The row passes itself as the exception, so that it isn't counted among the children of the
    // new parent.
    if (!holdsOnly(parent, g2aGantt1->barType(row), row))
        return;
    const ScopedValue changing(m_isChanging, true);
    g2aGantt1->setParentRow(row, parent);
    if (parent) {
        g2aGantt1->coverBar(parent, row);
        g2aGantt1->expand(parent);
    }
    const QString area = g2aGantt1->rowData(parent);
    if (g2aGantt1->barType(row) == GanttChart::TaskBar)
        m_pending.moveMachine(g2aGantt1->cellText(row, Gantt::ColId), area);
    else
        m_pending.moveLine(g2aGantt1->rowData(row), area);
    showPending();
}

// Takes the row off the chart. Of one that was made here nothing is left; others stay in the plant.
void frmSchedule::DeleteChartItem(int row) {
    if (row == 0)
        return;
    const ScopedValue changing(m_isChanging, true);
    // Children go first, each with its own entry in m_pending. The loop asks for the first child
    // anew each time because the call has removed the previous one.
    while (const int child = g2aGantt1->firstChild(row))
        DeleteChartItem(child);
    const bool isArea = g2aGantt1->barType(row) != GanttChart::TaskBar;
    const QString id = isArea ? g2aGantt1->rowData(row) : g2aGantt1->cellText(row, Gantt::ColId);
    // The id is free to be given again only if the row was made here, which is when forgetLine or
    // forgetMachine returns true.
    if (isArea ? m_pending.forgetLine(id) : m_pending.forgetMachine(id))
        m_newIds.removeAll(id);
    g2aGantt1->removeRow(row);
    showPending();
}
