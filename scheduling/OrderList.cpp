/*
 * Shows orders in a grid and keeps their records beside it in m_rows, where the index of a record
 * is the number of its grid row. fill() replaces everything, while insert(), replace(), remove()
 * and sortIn() change single rows; each has to change both sides alike, since marks, painting and
 * look-ups go by row number. The columns depend on the current person and the sort column, and
 * showColumns() sets them up again when one of these or the captions have changed.
 */
#include "scheduling/OrderList.h"

#include "app/gridCells.h"
#include "comm/VarnekCom.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/checkedRows.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/order/Scst.h"
#include "data/people/Pers.h"
#include "data/realTime.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "scheduling/scheduleFields.h"

using namespace Qt::StringLiterals;

constexpr double fingerHigh = 44;

// Where the bars meet.
static layout::Item inCorner(layout::Item item) {
    using namespace layout;
    // The two spaces take up the room above and to the left, which pushes the item into the lower
    // right corner.
    return column({space(), row({space(), std::move(item)})}).spacing(0);
}

layout::Item orderList(OrderList &list, ui::ControlArray<ui::ScrollBar> &vertical,
                       ui::ControlArray<ui::ScrollBar> &horizontal) {
    using namespace layout;
    // Handed on rather than called here: both grids and both bars must exist by the time it runs.
    const auto connectAll = [&](ui::Widget &corner) {
        modGUI_Uti::ConnectGridBars(list.grdSchedule, list.grtSchedule, horizontal(0), vertical(0), &corner);
        QObject::connect(&corner, &ui::Widget::clicked, &list, &OrderList::chooseColumns);
        QObject::connect(list.grtSchedule, &ui::TitleGrid::clicked, &list, &OrderList::titlePressed);
        QObject::connect(list.grdSchedule, &ui::DrawGrid::drawCell, &list, &OrderList::paint);
    };
    const Item corner = button(list.cmdColumnsSelect, "cmdColumnsSelect", IC_Table, barSize)
                            .key({})
                            .height(fingerHigh)
                            .with(connectAll);
    return layers({titledGrid(list.grtSchedule, "grtSchedule", list.grdSchedule, "grdSchedule"),
                   verticalBar(vertical, 0, "scrVert"), horizontalBar(horizontal, 0, "scrHoriz"),
                   inCorner(corner)});
}

// Arranges widgets that exist already and connects nothing, so using it after orderList() doesn't
// double any connection.
layout::Item placedOrderList(const OrderList &list) {
    using namespace layout;
    return layers({column({placed(list.grtSchedule), placed(list.grdSchedule)}).spacing(0),
                   inCorner(placed(list.cmdColumnsSelect, barSize).height(fingerHigh))});
}

OrderList::OrderList(ui::Form *form) : QObject(form) {}

void OrderList::setVisible(bool visible) {
    grtSchedule->setVisible(visible);
    grdSchedule->setVisible(visible);
    cmdColumnsSelect->setVisible(visible);
}

// --- Columns

int OrderList::sortColumn() const {
    // The title grid's tag holds the column as text; an empty tag stands for ColWBS.
    return grtSchedule->tag().isEmpty() ? int(sche::ColWBS) : grtSchedule->tag().toInt();
}

// Just notes the column. The rows keep their order until they are filled in again.
void OrderList::setSortColumn(int column) {
    grtSchedule->setTag(QString::number(column));
}

void OrderList::showColumns() {
    const Pers &person = CurrentPerson();
    const QString captions = VarnekLan::TranslateText(u"pgrtSchedule"_s);
    const QStringList wanted{QString::number(person.ScheduleFields), QString::number(person.OrderScheFields),
                             QString::number(sortColumn()), captions};
    // Stores the new state and compares the old one in a single step, so a repeated call costs
    // little and leaves the column widths alone.
    if (std::exchange(m_shownColumns, wanted) == wanted)
        return;
    // Writes the default into a tag that is still empty, so that the title grid carries a number
    // from here on.
    setSortColumn(sortColumn());
    m_alignments = VarnekUti::SetupOwnerDrawGridColumns(
        grdSchedule, modGUI_Uti::ScheduleColumnsForFields(person.ScheduleFields), grtSchedule, captions,
        person.OrderScheFields != 0);
    fitColumns();
}

void OrderList::chooseColumns() {
    Pers person = CurrentPerson();
    const qint64 chosen = modGUI_Uti::ChooseScheduleFields(false, 0, person.ScheduleFields);
    if (chosen == person.ScheduleFields)
        return;
    QString error;
    const ChangeRecord change =
        ChangeRecord::update(u"Pers"_s).set(u"ScheduleFields"_s, chosen).where(u"Id"_s, person.Id);
    // The person is changed after the database has accepted the choice; a refusal leaves both the
    // person and the columns as they were.
    if (!VarnekCom::SendChange(u"Upd ScheduleFields of Pers "_s + person.Id, change, &error)) {
        record::tellRefused(VarnekLan::TranslateText(u"Personnel"_s), error);
        return;
    }
    person.ScheduleFields = chosen;
    SetCurrentPerson(person);
    showColumns();
}

void OrderList::fitColumns() {
    VarnekUti::AutoFitTitledGridColumns(grdSchedule, grtSchedule, {sche::ColLink});
}

// --- Rows

// Whoever looks for an order's number hears what has become of it, and until when there is nothing to do.
static QString emptyText(const ScheSet::Filter &filter) {
    // Repeats the search without status, period and activeOnly, so a hit means that one of these
    // has hidden the order. Without a search text it answers no and asks nothing.
    const auto isThere = [&](bool isArchived) {
        sche::GridRows found;
        if (!filter.search.isEmpty())
            ScheSet::Load({.orderId = filter.search,
                           .withDrafts = filter.withDrafts,
                           .allLines = filter.allLines,
                           .lines = filter.lines,
                           .baseline = filter.baseline,
                           .isArchived = isArchived},
                          sche::ColWBS, found);
        return !found.rows.isEmpty();
    };
    if (isThere(false))
        return VarnekLan::GetMessageText(u"OrderHidden"_s, filter.search);
    // Archived orders are looked for after the live ones, and not at all within a baseline.
    if (filter.baseline == 0 && isThere(true))
        return filter.search + u": "_s + Scst::StatusText(Scst::Archived);
    const QString live = realTime::startOfLiveRecords();
    if (!filter.activeOnly && filter.status > Scst::Paused && !filter.from.isEmpty() && filter.from < live)
        return VarnekLan::GetMessageText(u"OrdersArchivedBefore"_s, modMain::DateWithMidnight(live));
    // The messages below speak of released orders, which would be wrong for a filter that takes in
    // drafts or asks for a certain status.
    if (filter.withDrafts || (!filter.activeOnly && filter.status != ScheSet::AnyStatus))
        return VarnekLan::TranslateText(u"NoOrders"_s);
    return filter.to.isEmpty()
               ? VarnekLan::TranslateText(u"NoReleasedOrders"_s)
               : VarnekLan::GetMessageText(u"NoReleasedOrdersUntil"_s, modMain::DateWithMidnight(filter.to));
}

void OrderList::fill(const sche::GridRows &orders, const ScheSet::Filter &filter) {
    m_rows = orders.sorted();
    QStringList texts;
    texts.reserve(m_rows.size());
    for (const sche::Row &row : std::as_const(m_rows))
        texts << row.text();
    // While there are rows, the text is merely kept ready. Clearing the search spares the queries
    // in emptyText() and a message about an order that is in view.
    ScheSet::Filter emptied = filter; // when the last row goes, such as an order that ends
    if (!m_rows.isEmpty())
        emptied.search.clear();
    // Read before clear() and set again after the columns are fitted, so that a refresh doesn't
    // scroll the list sideways.
    const int firstColumn = grdSchedule->leftCol();
    {
        const ui::RedrawOff quiet(*grdSchedule);
        grdSchedule->clear();
        grdSchedule->setEmptyText(emptyText(emptied));
        grdSchedule->addItems(texts); // all: planners have thousands
        fitColumns();
        grdSchedule->setLeftCol(firstColumn);
    }
}

// Row numbers such as -1 from rowOf() or singleMarkedRow() give an empty record. A reference to a
// real row holds until m_rows changes.
const sche::Row &OrderList::at(int row) const {
    static const sche::Row none;
    return row >= 0 && row < int(m_rows.size()) ? m_rows[row] : none;
}

int OrderList::rowOf(const QString &order) const {
    int row = int(m_rows.size()) - 1;
    while (row >= 0 && m_rows[row].order.Id != order)
        --row;
    return row;
}

QStringList OrderList::successorsOf(const QString &order) const {
    QStringList successors;
    for (const sche::Row &row : m_rows) {
        // The first test is a cheap sieve; the split makes sure that 12 isn't found in 112.
        if (row.texts.predecessors.contains(order) && row.texts.predecessors.split(u',').contains(order))
            successors << row.order.Id;
    }
    return successors;
}

void OrderList::insert(const sche::Row &row, int place) {
    m_rows.insert(place, row);
    grdSchedule->addItem(row.text(), place);
}

void OrderList::replace(int row, const sche::Row &changed) {
    m_rows[row] = changed;
    const QStringList cells = changed.text().split(u'\t');
    // Writes just the cells that differ and leaves the mark alone, so a marked row stays marked.
    for (int column = 0; column < int(cells.size()); ++column) {
        if (column != markColumn && grdSchedule->cellText(row, column) != cells[column])
            grdSchedule->setCellText(row, column, cells[column]);
    }
}

void OrderList::remove(int row) {
    m_rows.removeAt(row);
    grdSchedule->removeItem(row);
}

// Expects the rows before first to be in order already and those from first on to be new. With the
// keys 1, 3, 5 and the new 4, 2 the new ones are sorted to 2, 4 and merged, which gives 1 to 5 and
// the places 1 and 3.
void OrderList::sortIn(int first) {
    const int column = sortColumn();
    QList<std::pair<sche::SortKey, int>> added;
    for (int row = first; row < int(m_rows.size()); ++row)
        added.emplaceBack(m_rows[row].keyIn(column), row);
    std::stable_sort(added.begin(), added.end(),
                     [](const auto &a, const auto &b) { return a.first < b.first; });
    QList<sche::Row> all;
    all.reserve(m_rows.size());
    QList<int> places;
    int next = 0;
    for (const auto &[key, row] : std::as_const(added)) {
        // Old rows with an equal key go first, so new ones line up behind them.
        while (next < first && !(m_rows[next].keyIn(column) > key))
            all << m_rows[next++];
        places << int(all.size());
        all << m_rows[row];
    }
    all << m_rows.mid(next, first - next);
    m_rows = all;
    const ui::RedrawOff quiet(*grdSchedule);
    // Cuts off the new rows but leaves the old ones in the grid untouched. The places are final
    // positions in rising order, so adding from the front puts each row where m_rows has it.
    grdSchedule->setRows(first);
    for (const int place : std::as_const(places))
        grdSchedule->addItem(m_rows[place].text(), place);
}

QList<int> OrderList::markedRows() const {
    QList<int> rows;
    modGUI_Uti::CollectCheckedRows(grdSchedule, markColumn, rows);
    return rows;
}

// Gives -1 for several marked rows as well as for none.
int OrderList::singleMarkedRow() const {
    const QList<int> rows = markedRows();
    return rows.size() == 1 ? rows.first() : -1;
}

QStringList OrderList::markedOrders() const {
    QStringList orders;
    for (const int row : markedRows())
        orders << m_rows[row].order.Id;
    return orders;
}

void OrderList::paint(ui::Surface &surface, int row, int col, int left, int top, int width,
                      int height) const {
    // isOutOfShift may be unset, in which case no row counts as out of shift. The alignments are
    // those of the last showColumns().
    modMain::PaintScheduleGridCell(
        {.grid = grdSchedule,
         .surface = surface,
         .row = row,
         .col = col,
         .left = left,
         .top = top,
         .width = width,
         .height = height},
        {.alertColumn = alertColumn, .outOfShift = isOutOfShift && isOutOfShift(row)}, m_alignments);
}

void OrderList::chooseRows(modGUI_Uti::ScheduleSelection &selection,
                           const std::function<bool()> &mayKeysChoose, const std::function<void()> &choose) {
    // Keeps a reference, so the selection must outlive these connections; the two functions are
    // copied. Ctrl and Shift held together set neither flag.
    const auto holds = [&selection](int shift) {
        selection.BolCtrlDown = shift == ui::CtrlKey;
        selection.BolShiftDown = shift == ui::ShiftKey;
    };
    // The press arrives before the click, so the flags are set by the time choose() runs.
    connect(grdSchedule, &ui::Widget::mousePressed, this, [=](int, int shift) { holds(shift); });
    connect(grdSchedule, &ui::Widget::clicked, this, [=, this] {
        if (grdSchedule->mouseRow() >= 0)
            choose();
    });
    // Keys mark what they reach, as a press does.
    connect(grdSchedule, &ui::Widget::keyPressed, this,
            [=](int &, int shift) { holds(shift & ui::ShiftKey); });
    // The row also changes by clicks and by code; without the test for keys a click could choose
    // twice.
    connect(grdSchedule, &ui::DrawGrid::rowChanged, this, [=, this] {
        if (grdSchedule->isMovedByKeys() && mayKeysChoose())
            choose();
    });
}
