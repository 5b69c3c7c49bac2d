#include "scheduling/OrderList.h"

#include "app/gridCells.h"
#include "comm/VarnekCom.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/checkedRows.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/people/Pers.h"
#include "scheduling/scheduleFields.h"

using namespace Qt::StringLiterals;

// Where the bars meet.
static layout::Item inCorner(layout::Item item) {
    using namespace layout;
    return column({space(), row({space(), std::move(item)})}).spacing(0);
}

layout::Item orderList(OrderList &list, ui::ControlArray<ui::ScrollBar> &vertical,
                       ui::ControlArray<ui::ScrollBar> &horizontal) {
    using namespace layout;
    const auto connectAll = [&](ui::Widget &corner) {
        modGUI_Uti::ConnectGridBars(list.grdSchedule, list.grtSchedule, horizontal(0), vertical(0), &corner);
        QObject::connect(&corner, &ui::Widget::clicked, &list, &OrderList::chooseColumns);
        QObject::connect(list.grtSchedule, &ui::TitleGrid::clicked, &list, &OrderList::titlePressed);
        QObject::connect(list.grdSchedule, &ui::DrawGrid::drawCell, &list, &OrderList::paint);
    };
    const Item corner = button(list.cmdColumnsSelect, "cmdColumnsSelect", IC_Table, barSize)
                            .key({})
                            .height(barSize)
                            .with(connectAll);
    return layers({titledGrid(list.grtSchedule, "grtSchedule", list.grdSchedule, "grdSchedule"),
                   verticalBar(vertical, 0, "scrVert"), horizontalBar(horizontal, 0, "scrHoriz"),
                   inCorner(corner)});
}

layout::Item placedOrderList(const OrderList &list) {
    using namespace layout;
    return layers({column({placed(list.grtSchedule), placed(list.grdSchedule)}).spacing(0),
                   inCorner(placed(list.cmdColumnsSelect, barSize).height(barSize))});
}

OrderList::OrderList(ui::Form *form) : QObject(form) {}

void OrderList::setVisible(bool visible) {
    grtSchedule->setVisible(visible);
    grdSchedule->setVisible(visible);
    cmdColumnsSelect->setVisible(visible);
}

// --- Columns

int OrderList::sortColumn() const {
    return grtSchedule->tag().isEmpty() ? int(sche::ColWBS) : grtSchedule->tag().toInt();
}

void OrderList::setSortColumn(int column) {
    grtSchedule->setTag(QString::number(column));
}

void OrderList::showColumns() {
    const Pers &person = CurrentPerson();
    const QString captions = VarnekLan::TranslateText(u"pgrtSchedule"_s);
    const QStringList wanted{QString::number(person.ScheduleFields), QString::number(person.OrderScheFields),
                             QString::number(sortColumn()), captions};
    if (std::exchange(m_shownColumns, wanted) == wanted)
        return;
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
    if (!VarnekCom::SendChange(u"Upd ScheduleFields of Pers "_s + person.Id, change, &error)) {
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                               VarnekLan::TranslateText(u"Personnel"_s).toLower() + u". "_s + error);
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

void OrderList::fill(const sche::GridRows &orders) {
    QStringList sorted(orders.rows.size());
    for (qsizetype i = 0; i < orders.rows.size(); ++i)
        sorted[orders.positions[i]] = orders.rows[i];
    const int firstColumn = grdSchedule->leftCol();
    {
        const ui::RedrawOff quiet(*grdSchedule);
        grdSchedule->clear();
        grdSchedule->addItems(sorted); // all: planners have thousands
        fitColumns();
        grdSchedule->setLeftCol(firstColumn);
    }
}

int OrderList::rowOf(const QString &order) const {
    for (int row = grdSchedule->rows() - 1; row >= 0; --row) {
        if (cell(row, sche::ColId) == order)
            return row;
    }
    return -1;
}

void OrderList::sortIn(int first) {
    const ui::RedrawOff quiet(*grdSchedule);
    QStringList added;
    QList<sche::CellKey> addedKeys, keys;
    for (int row = 0; row < grdSchedule->rows(); ++row) {
        (row < first ? keys : addedKeys) << sche::KeyOfCell(sortColumn(), cell(row, sortColumn()));
        if (row >= first)
            added << grdSchedule->rowText(row);
    }
    grdSchedule->setRows(first);
    for (qsizetype i = 0; i < added.size(); ++i) {
        const auto isBehind = [&](const sche::CellKey &key) { return key > addedKeys[i]; };
        const auto place = std::find_if(keys.cbegin(), keys.cend(), isBehind) - keys.cbegin();
        keys.insert(place, addedKeys[i]);
        grdSchedule->addItem(added[i], int(place));
    }
}

QList<int> OrderList::markedRows() const {
    QList<int> rows;
    modGUI_Uti::CollectCheckedRows(grdSchedule, markColumn, rows);
    return rows;
}

int OrderList::singleMarkedRow() const {
    const QList<int> rows = markedRows();
    return rows.size() == 1 ? rows.first() : -1;
}

QStringList OrderList::markedOrders() const {
    QStringList orders;
    for (const int row : markedRows())
        orders << cell(row, sche::ColId);
    return orders;
}

sche OrderList::order(int row) const {
    sche order;
    order.ObjectUpdateFromGrid(grdSchedule->rowText(row).split(u'\t'));
    return order;
}

void OrderList::paint(ui::Surface &surface, int row, int col, int left, int top, int width,
                      int height) const {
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
