// Rows of the order lists, and where new ones go.
#include "scheduling/OrderList.h"
#include "core/ui/Window.h"
#include "tests/scheduling/PlannerTest.h"

using namespace Qt::StringLiterals;

namespace {

// Holds an order list sorted by its comment column in a bare window, so that a test can append
// rows and look at records and grid side by side. The rows are put at the end unsorted, and one
// call then moves the new ones to their places.
class ListWindow : public Window {
public:
    ListWindow() : Window(u"frmTest"_s) {
        build(layout::layers({orderList(orders, scrVert, scrHoriz)}));
        orders.setSortColumn(sche::ColComment);
        orders.showColumns();
    }
    OrderList orders{this};
    ui::ControlArray<ui::ScrollBar> scrVert, scrHoriz;
};

class OrderRowsTest : public PlannerTest {};

sche::Row row(const QString &id, const QString &comment) {
    sche::Row row;
    row.order.Id = id;
    row.order.Comment = comment;
    return row;
}

TEST_F(OrderRowsTest, AddedOnesAreSortedIn) {
    ListWindow window;
    OrderList &list = window.orders;
    for (const auto &[id, comment] : {std::pair(u"1"_s, u"b"_s),
                                      {u"2"_s, u"d"_s},
                                      {u"3"_s, u""_s},
                                      {u"4"_s, u"d"_s},
                                      {u"5"_s, u"a"_s},
                                      {u"6"_s, u""_s},
                                      {u"7"_s, u"c"_s}})
        list.insert(row(id, comment), int(list.rows().size()));
    list.grid()->setCellText(0, OrderList::markColumn, u"1"_s);
    // Rows 0 to 2 (b, d, empty) are in order already; d, a, empty and c behind them are merged in.
    // Empty comments go last, and order 4 lands behind order 2, which has the same comment.
    list.sortIn(3);
    QString records, shown;
    for (int i = 0; i < int(list.rows().size()); ++i) {
        records += list.order(i).Id;
        shown += list.grid()->cellText(i, sche::ColId);
    }
    EXPECT_EQ(records, u"5172436"_s); // behind their equals
    EXPECT_EQ(shown, records);
    // The mark was set in row 0 and has to travel with order 1 to row 1.
    EXPECT_EQ(list.markedOrders(), QStringList{u"1"_s});
}

} // namespace
