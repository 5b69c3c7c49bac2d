/*
 * Checks that the order list, the Gantt chart and the controls beside them agree on which orders
 * are selected. A click in the grid goes through ScheduleGridClick, which marks rows, selects
 * bars, loads the current order and shows or hides the link button and the fields panel. The other
 * way round, a change in the chart is carried to the grid by SelectGridFromGantt. All of it works
 * on one ScheduleSelection, which points to the widgets and also holds the state of the Shift and
 * Ctrl keys.
 */
#include "scheduling/scheduleSelection.h"
#include "core/ui/Window.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;
using modGUI_Uti::ScheduleClick;

namespace {

// A window with just the controls a selection needs. Its members are initialised before the
// constructor's body runs, so the layout can already refer to the fields panel, and the pointers
// are null until build has filled them.
class SelectionWindow : public Window {
public:
    SelectionWindow() : Window(u"frmTest"_s) {
        using namespace layout;
        build(layers({column({grid(grdSchedule, "grdSchedule"), layout::control(g2aGantt1, "g2aGantt1"),
                              button(cmdURL, "cmdURL"), fieldsPanel(fields)}),
                      at(600, 300, 300, 200, fieldsList(fields))}));
    }
    ui::DrawGrid *grdSchedule = nullptr;
    ui::GanttChart *g2aGantt1 = nullptr;
    TarskButton *cmdURL = nullptr;
    FieldsPanel fields{this};
};

// Five orders in the list and in the chart; the product of the second one has a user-defined field.
class ScheduleSelectionTest : public ProgramTest {
protected:
    ScheduleSelectionTest() {
        database().run(u"INSERT INTO z9prof (Id,Id2,`Desc`,Var) VALUES ('1','P1','Mould','MOULD')"_s);
        window.load();
        window.grdSchedule->setCols(sche::ColumnCount);
        Gantt::GanttColumnsInitialize(window.g2aGantt1, true, ui::DayUnit);
        // Number i is the grid row, the order id and the key of the chart row at once, so the
        // tests can compare both sides by one digit. Order 1 alone has a link as well as a product
        // with a field.
        for (int i = 0; i < 5; ++i) {
            sche listed;
            listed.Id = QString::number(i);
            listed.Id_Prod = u"P%1"_s.arg(i);
            listed.MachDate = u"M20270113060000"_s;
            listed.Comment = u"Comment %1"_s.arg(i);
            listed.Url = i == 1 ? u"Plan=file"_s : QString();
            orders << listed;
            window.grdSchedule->addItem(listed.RecordForGrid({}));
            const int row = window.g2aGantt1->addRow(u"M"_s);
            window.g2aGantt1->setRowData(row, listed.Id);
            window.g2aGantt1->addBar(row, ui::GanttChart::TaskBar);
        }
        selection.grid = window.grdSchedule;
        selection.chart = window.g2aGantt1;
        selection.driver = &driver;
        // Returns a reference into the list, for which the return type has to be written out:
        // without it the lambda would return a copy.
        selection.orderOf = [this](int row) -> const sche & { return orders[row]; };
        selection.order = &order;
        selection.links = window.cmdURL;
        selection.fields = &window.fields;
        selection.chartTop = window.g2aGantt1->top();
    }

    // Moves the current row first, as a real click would have done before the handler runs. Shift
    // and Ctrl are not passed here but set in the selection beforehand.
    void click(int row, const ScheduleClick &how = {.selectInGantt = true}) {
        window.grdSchedule->setRow(row);
        modGUI_Uti::ScheduleGridClick(selection, how);
    }
    // Of the list and, behind "/", of the chart.
    std::string selected() const {
        QString rows, bars;
        for (int row = 0; row < 5; ++row) {
            // A "1" in this column is the mark of a selected row. The chart's rows are looked up
            // by order id, not by position.
            rows += window.grdSchedule->cellText(row, sche::ColUpdQT) == u"1"_s ? QString::number(row)
                                                                                : QString();
            bars += window.g2aGantt1->isSelected(window.g2aGantt1->findRow(QString::number(row)))
                        ? QString::number(row)
                        : QString();
        }
        return (rows + u'/' + bars).toStdString();
    }

    ShownMessages messages;
    SelectionWindow window;
    Gantt driver;
    QList<sche> orders;
    sche order;
    modGUI_Uti::ScheduleSelection selection;
};

} // namespace

TEST_F(ScheduleSelectionTest, FollowsAPlainClick) {
    // Leaves a selection behind that the next plain click has to replace in the list and in the
    // chart.
    click(3);
    click(1);
    EXPECT_EQ(selected(), "1/1");
    EXPECT_EQ(order.Id, u"1"_s);
    EXPECT_EQ(window.grdSchedule->toolTipText(), u"Comment 1"_s);
    EXPECT_TRUE(window.cmdURL->visible());
    EXPECT_TRUE(window.fields.IsFieldsPanelVisible());
    EXPECT_FALSE(selection.isLoading);
    // Order 2 has neither a link nor a field, so what order 1 brought up has to disappear again.
    click(2);
    EXPECT_FALSE(window.cmdURL->visible());
    EXPECT_FALSE(window.fields.IsFieldsPanelVisible());
}

TEST_F(ScheduleSelectionTest, MarksRangesAndSingleRows) {
    click(1);
    // With Shift, the click on 3 marks everything from 1 on. The click on 0 then extends the range
    // to 0 to 3, rather than reducing it to 0 and 1.
    selection.BolShiftDown = true;
    click(3);
    EXPECT_EQ(selected(), "123/123");
    click(0);
    EXPECT_EQ(selected(), "0123/0123");
    selection.BolShiftDown = false;
    selection.BolCtrlDown = true;
    // Ctrl turns single rows off as well as on: 0, 2 and 3 go one after the other and leave row 1.
    for (const int row : {0, 2, 3})
        click(row);
    EXPECT_EQ(selected(), "1/1");
    EXPECT_EQ(order.Id, u"1"_s) << "the one that is left, not the one that was clicked";
    EXPECT_TRUE(window.fields.IsFieldsPanelVisible());
    // Taking away the last row is allowed and leaves nothing selected, so the panel has no order
    // to show fields for.
    click(1);
    EXPECT_EQ(selected(), "/");
    EXPECT_FALSE(window.fields.IsFieldsPanelVisible());
}

TEST_F(ScheduleSelectionTest, TakesOverWhatTheChartSelects) {
    // With selectInGantt the grid may in turn select in the chart, whose signal leads back here.
    // BolPreventLoops belongs to this round trip and has to be false again once it is over.
    QObject::connect(window.g2aGantt1, &ui::GanttChart::selectionChanged, &window,
                     [this] { modGUI_Uti::SelectGridFromGantt(selection, {.selectInGantt = true}); });
    click(4);
    // Each change in the chart reaches the grid at once, without an event loop, so the marks can
    // be compared right after the call.
    window.g2aGantt1->unselectAll();
    window.g2aGantt1->setSelected(window.g2aGantt1->findRow(u"1"_s), true);
    EXPECT_EQ(selected(), "1/1");
    EXPECT_EQ(order.Id, u"1"_s);
    window.g2aGantt1->setSelected(window.g2aGantt1->findRow(u"2"_s), true);
    EXPECT_EQ(selected(), "12/12");
    EXPECT_FALSE(driver.BolPreventLoops);
    window.g2aGantt1->unselectAll();
    EXPECT_EQ(selected(), "/") << "Delete would take what nobody sees marked";
    // A key that no row has is reported by false.
    EXPECT_FALSE(modGUI_Uti::ClickGridRowByKey(u"unknown"_s, selection, {}));
}

TEST_F(ScheduleSelectionTest, FindsWhatRowsHaveInCommon) {
    for (int row = 0; row < 4; ++row)
        window.grdSchedule->setCellText(row, 0, QStringList{u""_s, u"A"_s, u"A"_s, u""_s}[row]);
    // The empty cell of row 0 comes before any value and does not count against "A".
    EXPECT_EQ(modGUI_Uti::CommonColumnValue(window.grdSchedule, 0, {0, 1, 2}), u"A"_s);
    // Here the empty cell of row 3 follows an "A", so the rows have nothing in common. The order
    // in which rows are given therefore matters.
    EXPECT_EQ(modGUI_Uti::CommonColumnValue(window.grdSchedule, 0, {1, 3, 2}), QString());
}
