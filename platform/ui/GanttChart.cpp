/*
 * Holds the data behind the chart: the tree of rows with their cells, a bar for each row that has
 * one, and the selection. A row's handle is its index in the list of rows, and slot 0 is the top
 * level. Whatever changes the data reports it through one of three notices, which mark the
 * affected caches as stale. The order of the rows and the spans of the summary bars are then
 * worked out at the next reading. Times are kept as whole seconds, with 0 for no time.
 */
#include "platform/clock.h"
#include "platform/regional.h"
#include "platform/ui/GanttChartParts.h"

#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

constexpr double secondsOfDay = 86400;

// Text is recognised by its type first, because QVariant would read it as an ISO date and not in
// the local form. Text that can't be read gives 0, no time.
qint64 secondOf(const QVariant &value) {
    if (value.typeId() != QMetaType::QString)
        return toSecond(value.toDateTime());
    return toSecond(localform::toDate(value.toString()).value_or(QDateTime()));
}

// Turns 0 into an empty value, so that a missing time shows as an empty cell and not as a day in
// 1970.
QVariant momentOf(qint64 second) {
    return second > 0 ? QVariant(toMoment(second)) : QVariant();
}

} // namespace

// Takes the date and the clock time as if they were UTC, whatever zone the value has. So 08:00
// stays 08:00 and each day has 86400 seconds, also when summer time begins or ends: 2 January
// 1970, 01:00 gives 90000. Invalid times and those before 1970 give 0.
qint64 toSecond(const QDateTime &when) {
    return when.isValid()
               ? std::max<qint64>(0, QDateTime(when.date(), when.time(), Qt::UTC).toSecsSinceEpoch())
               : 0;
}

// The reverse of toSecond: the result is labelled UTC but holds local clock time. Unlike momentOf
// it turns 0 into the start of 1970.
QDateTime toMoment(qint64 second) {
    return QDateTime::fromSecsSinceEpoch(second, Qt::UTC);
}

GanttChart::GanttChart(QWidget *parent) : Widget(parent), m_clock(clockwork::localNow) {
    // Must stay in slot 0: it makes the handles of real rows begin at 1, and functions here use
    // m_rows[0] without asking.
    m_rows.push_back(std::make_unique<Row>()); // the top level
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    setAttribute(Qt::WA_AcceptTouchEvents);
    // Qt no longer clears the background, so painting has to fill the whole area.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFontTo(u"AFPalmHR"_s, 22);
    showUnit(DayUnit);
    m_minute.start(20'000, this); // for the line of now
}

// Defined here because the header only declares Row, Drag and Step, and their owners can be
// destroyed only where these types are complete.
GanttChart::~GanttChart() = default;

qint64 GanttChart::now() const {
    return toSecond(m_clock());
}

// The function must not be empty: now() calls it without asking, and an empty std::function
// throws.
void GanttChart::setClock(const std::function<QDateTime()> &clock) {
    m_clock = clock;
    update();
}

// Columns

void GanttChart::addColumn(const Column &column) {
    m_columns.push_back(column);
    // Removed rows have left null slots, and the top level has no cells to widen.
    for (const auto &row : m_rows) {
        if (row && !row->cells.empty())
            row->cells.resize(m_columns.size());
    }
    measureColumns();
    changed();
}

void GanttChart::removeAllColumns() {
    // A drag or an open editor may refer to a row, so both end before the rows go.
    endDrag(false);
    closeEditor();
    m_columns.clear();
    m_columnWidths.clear();
    // Only the top level remains, and handles start at 1 again. A handle kept from before may then
    // mean a different row.
    m_rows.resize(1);
    m_rows[0]->children.clear();
    m_links.clear();
    m_selectedLink.clear();
    m_selected.clear();
    m_undo.clear();
    m_byData.clear();
    // The empty index is complete for an empty chart, so setRowData can extend it while the chart
    // is filled.
    m_knowsData = true;
    m_sortedColumn = -1;
    m_leftColumn = 1;
    structureChanged();
}

int GanttChart::columnByKey(const QString &key) const {
    const auto found = std::ranges::find(m_columns, key, &Column::key);
    return found == m_columns.end() ? -1 : int(found - m_columns.begin());
}

// Rows

GanttChart::Row *GanttChart::rowOf(int row) const {
    // Gives nullptr for negative, unknown and removed handles, but the top level for 0. Callers
    // that need a real row ask for row > 0 as well.
    return row >= 0 && size_t(row) < m_rows.size() ? m_rows[size_t(row)].get() : nullptr;
}

GanttChart::Bar *GanttChart::barOf(int row) const {
    const Row *found = row > 0 ? rowOf(row) : nullptr;
    return found ? found->bar.get() : nullptr;
}

// Between beginUpdate and endUpdate nothing is placed or painted; endUpdate catches up. The caches
// are marked stale before this point, so reading during an update still gives current values.
void GanttChart::changed() {
    if (m_updating)
        return;
    keepInside();
    update();
}

void GanttChart::barsChanged() {
    ++m_state;
    m_isSpanned = false;
    changed();
}

// For changes to the tree. It includes barsChanged, which includes changed, so callers need only
// the widest notice that applies.
void GanttChart::structureChanged() {
    m_isArranged = false;
    barsChanged();
}

int GanttChart::addRow(const QString &caption, int parent) {
    Row *above = rowOf(parent);
    // An unknown or removed parent puts the row on the top level.
    if (!above)
        above = m_rows[0].get();
    auto row = std::make_unique<Row>();
    // The handle has to equal the slot that the row gets below, so nothing may be added to m_rows
    // in between.
    row->handle = int(m_rows.size());
    row->parent = above->handle;
    row->cells.resize(m_columns.size());
    if (!row->cells.empty())
        row->cells[0] = caption;
    above->children.push_back(row->handle);
    m_rows.push_back(std::move(row));
    structureChanged();
    return int(m_rows.size()) - 1;
}

// Leaves row.parent as it was; the caller sets a new parent or destroys the row.
void GanttChart::detach(Row &row) {
    std::erase(rowOf(row.parent)->children, row.handle);
}

// The row must exist and have no children left, as removeRow sees to.
void GanttChart::dropRow(int row) {
    Row &gone = *rowOf(row);
    // Comes before any change, so that handlers can still read the row.
    emit rowRemoved(row);
    // The rows that follow this one forget it as a predecessor. That needs the links, which go
    // only afterwards.
    for (const Link &link : m_links) {
        if (link.from == row)
            std::erase(rowOf(link.to)->predecessors, row);
    }
    std::erase_if(m_links, [row](const Link &link) { return link.from == row || link.to == row; });
    const bool wasSelected = gone.isSelected;
    m_selected.removeAll(row);
    std::erase_if(m_undo, [row](const Step &step) { return step.row == row; });
    if (!linkOf(m_selectedLink))
        m_selectedLink.clear();
    m_knowsData = false;
    detach(gone);
    // The slot stays empty instead of being closed up; otherwise all later handles would point to
    // the wrong rows.
    m_rows[size_t(row)].reset();
    structureChanged();
    if (wasSelected)
        emit selectionChanged();
}

void GanttChart::removeRow(int row) {
    if (row <= 0 || !rowOf(row))
        return;
    endDrag(false);
    closeEditor();
    // The row is looked up anew each time, since a handler of rowRemoved may itself remove rows,
    // even this one. Children go from the last to the first, each with its own children before it.
    while (rowOf(row) && !rowOf(row)->children.empty())
        removeRow(rowOf(row)->children.back());
    if (rowOf(row))
        dropRow(row);
}

int GanttChart::rowCount() const {
    arrangeRows();
    return int(m_all.size());
}

int GanttChart::rowAt(int position) const {
    arrangeRows();
    return position >= 0 && size_t(position) < m_all.size() ? m_all[size_t(position)] : 0;
}

QString GanttChart::rowData(int row) const {
    return rowOf(row) ? rowOf(row)->data : QString();
}

void GanttChart::setRowData(int row, const QString &data) {
    Row *found = row > 0 ? rowOf(row) : nullptr;
    if (!found || found->data == data)
        return;
    if (!found->data.isEmpty())
        m_knowsData = false; // another row may have the former data, too
    found->data = data;
    if (m_knowsData && !m_byData.contains(data))
        m_byData.insert(data, row);
}

// The first row in the order of adding.
int GanttChart::findRow(const QString &data) const {
    // The index is rebuilt only when somebody asks. Going by handle and keeping the first entry
    // gives the earliest row where several have the same data. The top level, with handle 0, is
    // left out.
    if (!m_knowsData) {
        m_byData.clear();
        for (const auto &row : m_rows) {
            if (row && row->handle && !m_byData.contains(row->data))
                m_byData.insert(row->data, row->handle);
        }
        m_knowsData = true;
    }
    // A rebuilt index also holds rows without data, so a search for nothing has to be answered
    // here.
    return data.isEmpty() ? 0 : m_byData.value(data);
}

int GanttChart::parentRow(int row) const {
    return rowOf(row) ? rowOf(row)->parent : 0;
}

// A row counts as below itself, which lets setParentRow refuse both the row itself and its
// descendants as the new parent.
bool GanttChart::isBelow(int row, int ancestor) const {
    for (int at = row; at > 0; at = rowOf(at)->parent) {
        if (at == ancestor)
            return true;
    }
    return false;
}

// Refuses what would close a circle in the tree, as walks up or down would then never end. The row
// becomes the last child of its new parent.
void GanttChart::setParentRow(int row, int parent) {
    if (row <= 0 || !rowOf(row) || !rowOf(parent) || rowOf(row)->parent == parent || isBelow(parent, row))
        return;
    detach(*rowOf(row));
    rowOf(row)->parent = parent;
    rowOf(parent)->children.push_back(row);
    structureChanged();
}

int GanttChart::firstChild(int row) const {
    return rowOf(row) && !rowOf(row)->children.empty() ? rowOf(row)->children.front() : 0;
}

int GanttChart::rowPosition(int row) const {
    if (row <= 0 || !rowOf(row))
        return -1;
    const std::vector<int> &siblings = rowOf(rowOf(row)->parent)->children;
    return int(std::ranges::find(siblings, row) - siblings.begin());
}

int GanttChart::nextSibling(int row) const {
    if (row <= 0 || !rowOf(row))
        return 0;
    const std::vector<int> &siblings = rowOf(rowOf(row)->parent)->children;
    const auto next = size_t(rowPosition(row)) + 1;
    return next < siblings.size() ? siblings[next] : 0;
}

int GanttChart::previousSibling(int row) const {
    const int position = rowPosition(row);
    return position > 0 ? rowOf(rowOf(row)->parent)->children[size_t(position) - 1] : 0;
}

int GanttChart::rowAbove(int row) const {
    arrangeRows();
    // A hidden row has shownAt -1 and gets 0, as the first one does.
    const int position = rowOf(row) ? rowOf(row)->shownAt : 0;
    return position > 0 ? m_shown[size_t(position) - 1] : 0;
}

void GanttChart::setRowPosition(int row, int position) {
    if (row <= 0 || !rowOf(row))
        return;
    std::vector<int> &siblings = rowOf(rowOf(row)->parent)->children;
    std::erase(siblings, row);
    // The position counts without the row itself: with A, B, C, moving A to 1 gives B, A, C.
    // Numbers outside the range mean the first or last place.
    siblings.insert(siblings.begin() + std::clamp(position, 0, int(siblings.size())), row);
    structureChanged();
}

bool GanttChart::isExpanded(int row) const {
    return rowOf(row) && rowOf(row)->isExpanded;
}

void GanttChart::expand(int row, bool on) {
    if (row > 0 && rowOf(row) && std::exchange(rowOf(row)->isExpanded, on) != on)
        structureChanged();
}

void GanttChart::setAreaRow(int row, bool on) {
    if (row <= 0 || !rowOf(row))
        return;
    rowOf(row)->isArea = on;
    changed();
}

// Walks the tree from the top, parents before children, and only if the structure has changed
// since the last time. With a closed row 1, its child 2 and then row 3, m_all is 1, 2, 3 and
// m_shown is 1, 3, while shownAt is 0, -1 and 1.
void GanttChart::arrangeRows() const {
    if (std::exchange(m_isArranged, true))
        return;
    m_all.clear();
    m_shown.clear();
    const auto walk = [this](const auto &self, int parent, int depth, bool isShown) -> void {
        for (const int handle : rowOf(parent)->children) {
            Row &row = *rowOf(handle);
            row.depth = depth;
            row.shownAt = isShown ? int(m_shown.size()) : -1;
            m_all.push_back(handle);
            if (isShown)
                m_shown.push_back(handle);
            self(self, handle, depth + 1, isShown && row.isExpanded);
        }
    };
    walk(walk, 0, 0, true);
}

// Cells

QVariant GanttChart::cell(int row, int col) const {
    const Row *found = row > 0 ? rowOf(row) : nullptr;
    if (!found || col < 0 || size_t(col) >= found->cells.size())
        return {};
    const BarValue shows = m_columns[size_t(col)].shows;
    // Predecessors and persons of a row without a bar are mere text.
    return shows != NoValue && found->bar ? barValue(row, shows) : found->cells[size_t(col)];
}

QString GanttChart::cellText(int row, int col) const {
    const QVariant value = cell(row, col);
    if (value.typeId() == QMetaType::QDateTime)
        return localform::dateText(value.toDateTime());
    return value.typeId() == QMetaType::Double ? localform::numberText(value.toDouble()) : value.toString();
}

void GanttChart::setCell(int row, int col, const QVariant &value) {
    Row *found = row > 0 ? rowOf(row) : nullptr;
    if (!found || col < 0 || size_t(col) >= found->cells.size())
        return;
    const Column &column = m_columns[size_t(col)];
    if (column.shows != NoValue && found->bar) {
        setBarValue(row, column.shows, value);
        return;
    }
    // Moments go through seconds, so text and dates of any zone end up in the same form as the
    // times of bars. What can't be read empties the cell.
    found->cells[size_t(col)] = column.kind == MomentCell ? momentOf(secondOf(value)) : value;
    changed();
}

int GanttChart::cellBackColor(int row, int col) const {
    const Row *found = rowOf(row);
    return found && col >= 0 && size_t(col) < found->colors.size() ? found->colors[size_t(col)] : -1;
}

void GanttChart::setCellBackColor(int row, int col, int color) {
    Row *found = row > 0 ? rowOf(row) : nullptr;
    if (!found || col < 0 || size_t(col) >= m_columns.size())
        return;
    // Colours take up room only once a row has one. New places get -1, no colour, and existing
    // ones stay.
    found->colors.resize(m_columns.size(), -1);
    found->colors[size_t(col)] = color;
    changed();
}

void GanttChart::sortBy(int col) {
    const bool isSame = m_sortedColumn == col;
    // The same column again reverses the order; another column starts upwards.
    m_sortedUp = !isSame || !m_sortedUp;
    m_sortedColumn = col;
    const CellKind kind = m_columns[size_t(col)].kind;
    const auto isLess = [&](int a, int b) {
        const QVariant first = cell(a, col), second = cell(b, col);
        if (kind == MomentCell)
            return first.toDateTime() < second.toDateTime();
        if (kind != TextCell)
            return first.toDouble() < second.toDouble();
        return QString::localeAwareCompare(first.toString(), second.toString()) < 0;
    };
    // Sorts only among siblings, so the tree keeps its shape. Downwards swaps the two rows
    // compared instead of reversing the result, so equal rows keep their order either way.
    for (const auto &row : m_rows) {
        if (row)
            std::ranges::stable_sort(row->children,
                                     [&](int a, int b) { return m_sortedUp ? isLess(a, b) : isLess(b, a); });
    }
    structureChanged();
}

// Bars

void GanttChart::addBar(int row, BarType type, const QDateTime &start, const QDateTime &end,
                        const QString &caption) {
    if (row <= 0 || !rowOf(row))
        return;
    // Replaces a bar that the row already has, including its due date and the summary it was
    // covered by.
    auto bar = std::make_unique<Bar>();
    bar->type = type;
    bar->start = toSecond(start);
    // An end before the start, or none, gives a bar without length.
    bar->end = std::max(bar->start, toSecond(end));
    bar->caption = caption;
    // Cells written before the bar now show what it knows.
    rowOf(row)->bar = std::move(bar);
    barsChanged();
}

GanttChart::BarType GanttChart::barType(int row) const {
    return barOf(row) ? barOf(row)->type : NoBar;
}

QVariant GanttChart::barValue(int row, BarValue value) const {
    const Bar *bar = barOf(row);
    if (!bar)
        return {};
    // Start and end of a summary are derived, so they have to be brought up to date before they
    // are read.
    spanSummaries();
    switch (value) {
    case BarStart:
        return momentOf(bar->start);
    case BarEnd:
        return momentOf(bar->end);
    case BarDuration:
        return double(bar->end - bar->start) / secondsOfDay;
    case BarMovable:
        return bar->isMovable;
    case BarResizable:
        return bar->isResizable;
    case BarProgress:
        return bar->progress;
    case BarDueDate:
        return momentOf(bar->due.value_or(0));
    case BarIsPaused:
        return bar->isPaused;
    case BarIsOver:
        return bar->isOver;
    case BarLoad:
        return bar->load;
    case BarColor:
        return bar->color;
    case BarResources:
        return bar->resources;
    case BarPredecessors: {
        // Predecessors are named by the first column marked with namesRow, or by the first column
        // of all if none is marked.
        const auto names = std::ranges::find(m_columns, true, &Column::namesRow);
        const int col = names == m_columns.end() ? 0 : int(names - m_columns.begin());
        QStringList texts;
        for (const int other : rowOf(row)->predecessors)
            texts << cell(other, col).toString();
        return texts.join(u", "_s);
    }
    case NoValue:
        break;
    }
    return {};
}

// Values that break out of the switch reach barsChanged; those that return change neither times
// nor load. A start or end written to a summary that covers other bars lasts only until
// spanSummaries derives it again.
void GanttChart::setBarValue(int row, BarValue value, const QVariant &to) {
    Bar *bar = barOf(row);
    if (!bar)
        return;
    switch (value) {
    case BarStart: {
        // Moves the bar as a whole: from 100 to 400, a new start of 1000 gives an end of 1300.
        const qint64 lasts = bar->end - bar->start;
        bar->start = secondOf(to);
        bar->end = bar->start + lasts;
        break;
    }
    case BarEnd:
        bar->end = std::max(bar->start, secondOf(to));
        break;
    case BarDuration:
        // Rounds to whole seconds, so 0.5 days become 43200; a negative duration becomes 0.
        bar->end = bar->start + std::max<qint64>(0, std::llround(to.toDouble() * secondsOfDay));
        break;
    case BarMovable:
        bar->isMovable = to.toInt() != 0;
        return;
    case BarResizable:
        bar->isResizable = to.toInt() != 0;
        return;
    case BarProgress:
        bar->progress = to.toDouble();
        break;
    case BarDueDate: {
        const qint64 due = secondOf(to);
        bar->due = due > 0 ? std::optional(due) : std::nullopt;
        break;
    }
    case BarIsPaused:
        bar->isPaused = to.toBool();
        break;
    case BarIsOver:
        bar->isOver = to.toBool();
        break;
    case BarLoad:
        bar->load = to.toDouble();
        break;
    case BarColor:
        bar->color = to.toInt();
        break;
    case BarResources:
        bar->resources = to.toString();
        break;
    case BarPredecessors: // these are the links
    case NoValue:
        return;
    }
    barsChanged();
}

QDateTime GanttChart::startBefore(int row) const {
    return barOf(row) ? toMoment(barOf(row)->startBefore) : QDateTime();
}
QDateTime GanttChart::endBefore(int row) const {
    return barOf(row) ? toMoment(barOf(row)->endBefore) : QDateTime();
}

void GanttChart::coverBar(int parent, int child) {
    if (!barOf(child))
        return;
    // Refuses a parent that the child covers already, directly or through others. In a circle this
    // walk up would not end.
    for (int above = parent; barOf(above); above = barOf(above)->coveredBy) {
        if (above == child)
            return;
    }
    // A parent without a bar releases the child from its former summary.
    barOf(child)->coveredBy = barOf(parent) ? parent : 0;
    barsChanged();
}

// Gives each summary bar the time of what it covers, and finds the time of all bars.
void GanttChart::spanSummaries() const {
    if (std::exchange(m_isSpanned, true))
        return;
    // Summaries of the last run lose their derived time first; one that no longer covers anything
    // would otherwise keep it.
    for (const auto &row : m_rows) {
        if (row && row->bar && std::exchange(row->bar->covers, false))
            row->bar->start = row->bar->end = 0;
    }
    // Then the bars that cover something now are marked and cleared, each once, so that times
    // written to them don't widen the span.
    for (const auto &row : m_rows) {
        Bar *cover = row && row->bar ? barOf(row->bar->coveredBy) : nullptr;
        if (cover && !std::exchange(cover->covers, true))
            cover->start = cover->end = 0;
    }
    // Without any bar that has a time, the first start stays at the maximum and the last end at 0,
    // so the first lies behind the last.
    m_firstStart = std::numeric_limits<qint64>::max();
    m_lastEnd = 0;
    for (const auto &row : m_rows) {
        const Bar *bar = row ? row->bar.get() : nullptr;
        if (!bar || bar->covers || !bar->hasTime())
            continue;
        m_firstStart = std::min(m_firstStart, bar->start);
        m_lastEnd = std::max(m_lastEnd, bar->end);
        // Each timed bar that covers nothing widens the summaries above it. Bars of 100 to 200 and
        // 150 to 400 give their summary first 100 to 200, then 100 to 400. A summary still without
        // time takes the start as it is, since the minimum with 0 would stay 0.
        for (Bar *cover = barOf(bar->coveredBy); cover; cover = barOf(cover->coveredBy)) {
            const bool isFirst = !cover->hasTime();
            if (!isFirst && cover->start <= bar->start && cover->end >= bar->end)
                break; // and so do those above
            cover->start = isFirst ? bar->start : std::min(cover->start, bar->start);
            cover->end = std::max(cover->end, bar->end);
        }
    }
}

bool GanttChart::isLate(const Bar &bar) const {
    // Late means ending after the due date or still being open once that has passed. Ending
    // exactly on it is in time.
    return bar.due && !bar.isOver && (*bar.due < bar.end || *bar.due < now());
}

// Selection

bool GanttChart::isSelected(int row) const {
    return rowOf(row) && rowOf(row)->isSelected;
}

void GanttChart::setSelected(int row, bool on) {
    if (row <= 0 || !rowOf(row) || std::exchange(rowOf(row)->isSelected, on) == on)
        return;
    if (on)
        m_selected.append(row);
    else
        m_selected.removeOne(row);
    update();
    emit selectionChanged();
}

void GanttChart::unselectAll() {
    if (m_selected.isEmpty())
        return;
    // Each handle still has its row here, because dropRow and removeAllColumns also take rows out
    // of the selection.
    for (const int row : std::as_const(m_selected))
        rowOf(row)->isSelected = false;
    m_selected.clear();
    update();
    emit selectionChanged();
}

void GanttChart::beginUpdate() {
    if (m_updating++ == 0)
        setUpdatesEnabled(false);
}

void GanttChart::endUpdate() {
    // A call without a matching beginUpdate does nothing, and inner calls only count down.
    if (m_updating == 0 || --m_updating > 0)
        return;
    // The places are settled before painting is allowed again, so that no wrong position appears.
    // Switching updates on makes Qt repaint by itself.
    placeFirstTime();
    keepInside();
    setUpdatesEnabled(true);
    tellLoadPlace();
}

} // namespace ui
