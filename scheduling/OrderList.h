// The list of work orders that the scheduling windows share: the columns that the person has chosen, the
// colours of the rows, their order and their marks.
//
//     OrderList m_orders{this};
//     ...
//     build(layers({orderList(m_orders, scrVert, scrHoriz), ...}));
//     ...
//     m_orders.fill(rowsOfScheSet);
#pragma once
#include "core/ui/Layout.h"
#include "data/order/ScheSet.h"
#include "platform/ui/DrawGrid.h"
#include "platform/ui/ScrollBar.h"
#include "scheduling/scheduleSelection.h"

class OrderList : public QObject {
    Q_OBJECT
public:
    static constexpr int markColumn = sche::ColUpdQT; // of the rows on the screen: "1" marked, "0" not

    explicit OrderList(ui::Form *form);

    ui::DrawGrid *grid() const { return grdSchedule; }
    ui::TitleGrid *titles() const { return grtSchedule; }
    // With its titles, bars and the button in the corner.
    void setVisible(bool visible);

    // --- Columns
    int sortColumn() const; // at first the one of priorities
    void setSortColumn(int column);
    // Those of the person who is logged on; nothing happens while they are the same.
    void showColumns();
    // Lets the person choose, and keeps it with the person's record.
    void chooseColumns();

    // --- Rows. Each knows its record; nothing is read from the texts.
    // As ScheSet::Load hands them out for the filter. The first visible column stays; nothing is marked.
    void fill(const sche::GridRows &orders, const ScheSet::Filter &filter = {});
    const QList<sche::Row> &rows() const { return m_rows; }
    const sche::Row &at(int row) const; // an empty one outside
    const sche &order(int row) const { return at(row).order; }
    int rowOf(const QString &order) const; // by its id; -1 without one
    QStringList successorsOf(const QString &order) const;
    void insert(const sche::Row &row, int place);
    void replace(int row, const sche::Row &changed); // it keeps its place and its mark
    void remove(int row);
    void fitColumns(); // after a row was changed or added
    // Rows from this one on were added at the end: each goes where the sort column has it.
    void sortIn(int first);
    bool isMarked(int row) const { return grdSchedule->cellText(row, markColumn) == u"1"; }
    QList<int> markedRows() const;
    int singleMarkedRow() const; // -1: none or several
    QStringList markedOrders() const;

    // Presses and keys choose rows: the selection hears whether Ctrl or Shift is held, then choose() follows.
    // Keys choose only while they may.
    void chooseRows(modGUI_Uti::ScheduleSelection &selection, const std::function<bool()> &mayKeysChoose,
                    const std::function<void()> &choose);

    // --- What the window wants to be seen
    std::function<bool(int row)> isOutOfShift; // dimmed
    int alertColumn = -1;                      // a text there raises an alert at the quantity

signals:
    void titlePressed(int column);

private:
    friend layout::Item orderList(OrderList &list, ui::ControlArray<ui::ScrollBar> &vertical,
                                  ui::ControlArray<ui::ScrollBar> &horizontal);
    friend layout::Item placedOrderList(const OrderList &list);
    void paint(ui::Surface &surface, int row, int col, int left, int top, int width, int height) const;

    ui::TitleGrid *grtSchedule = nullptr;
    ui::DrawGrid *grdSchedule = nullptr;
    TarskButton *cmdColumnsSelect = nullptr;
    QList<sche::Row> m_rows;
    QList<int> m_alignments;
    QStringList m_shownColumns; // what they depend on
};

// The bars are those with index 0.
layout::Item orderList(OrderList &list, ui::ControlArray<ui::ScrollBar> &vertical,
                       ui::ControlArray<ui::ScrollBar> &horizontal);
// The same for another arrangement of the window.
layout::Item placedOrderList(const OrderList &list);
