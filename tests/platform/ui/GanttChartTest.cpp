/*
 * Drives a GanttChart with simulated mouse, keyboard, wheel and touch input as well as by direct
 * calls, then checks bars, selection, links, view and signals. Every test starts from a new Chart
 * fixture, which freezes the clock, builds an area with three orders and shows the window. At 100
 * pixels a day the tests can turn pixels into time: 50 pixels are 12 hours, 25 are 6. The
 * fixture's slots append to told, so its order is the order of the signals, and a test clears it
 * where its own preparation has already told something. drag() and type() change a bar by hand,
 * and bar() reads the result back as text.
 */
#include "platform/ui/GanttChart.h"
#include "platform/clock.h"
#include "tests/support/ui/Hand.h"

#include <QHelpEvent>
#include <QLineEdit>
#include <QTest>
#include <QToolTip>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using ui::GanttChart;

namespace {

// UTC has no daylight saving, so a day is always 86400 seconds long and the pixel arithmetic holds
// wherever the tests run.
QDateTime at(int day, int hour, int minute = 0) {
    return {QDate(2027, 1, day), QTime(hour, minute), Qt::UTC};
}

// An area with three orders, one a day long each, shown from 11 January on at 100 pixels a day.
struct Chart : testing::Test {
    // These are column indexes and must keep the order of the addColumn calls in fill(). Name is
    // 1, hence "edited 1" for a changed name.
    enum Column { Machine, Name, Duration, Start, Finish, Due };

    Chart() {
        // The chart is filled and shown at a fixed moment; the destructor lets the clock run again
        // for later tests.
        clockwork::freezeAt(at(12, 10));
        window.resize(900, 400);
        chart.moveTo(0, 0, 900, 400);
        fill();
        chart.setListPart(0);
        chart.setFirstVisible(at(11, 0));
        // At 864 seconds a pixel, a day of 86400 seconds is 100 pixels wide. The bracket gives 801
        // pixels, the chart's 900 less what the time area doesn't get, of which 80 is the Machine
        // column.
        chart.setVisibleSeconds((900 - 80 - 5 - 14) * 864.0);
        // Connected after fill(), so building the rows leaves nothing in told.
        QObject::connect(&chart, &GanttChart::barMoved, [this](int row) { told << u"moved %1"_s.arg(row); });
        // The data is read while the signal is being handled, so a row must still answer for it
        // when its removal is told.
        QObject::connect(&chart, &GanttChart::rowRemoved,
                         [this](int row) { told << u"removed %1"_s.arg(chart.rowData(row)); });
        QObject::connect(&chart, &GanttChart::selectionChanged, [this] { told << u"selection"_s; });
        QObject::connect(&chart, &GanttChart::cellEdited,
                         [this](int, int col) { told << u"edited %1"_s.arg(col); });
        window.show();
        QCoreApplication::processEvents();
    }
    ~Chart() override { clockwork::unfreeze(); }

    // Can be run again on a filled chart: removeAllColumns takes the rows along, and the new row
    // numbers replace those in area and orders.
    void fill() {
        chart.beginUpdate();
        chart.removeAllColumns();
        chart.setEditable(true);
        chart.addColumn({.key = u"Machine"_s, .width = 80, .namesRow = true});
        chart.addColumn({.key = u"Name"_s, .width = 80, .editor = GanttChart::TextEditor});
        chart.addColumn({.key = u"Duration"_s,
                         .kind = GanttChart::DaysCell,
                         .shows = GanttChart::BarDuration,
                         .editor = GanttChart::TextEditor});
        chart.addColumn({.key = u"Start"_s,
                         .kind = GanttChart::MomentCell,
                         .shows = GanttChart::BarStart,
                         .editor = GanttChart::DateEditor});
        chart.addColumn({.key = u"Finish"_s,
                         .kind = GanttChart::MomentCell,
                         .shows = GanttChart::BarEnd,
                         .editor = GanttChart::DateEditor});
        chart.addColumn({.key = u"Due"_s, .kind = GanttChart::MomentCell, .shows = GanttChart::BarDueDate});
        area = chart.addRow(u"MOULD"_s);
        chart.setRowData(area, u"MOULD"_s);
        chart.setAreaRow(area, true);
        // The area's bar gets no times of its own. It runs from the earliest start to the latest
        // end of the bars it covers, here 12 January 0:00 to 15 January 0:00.
        chart.addBar(area, GanttChart::SummaryBar);
        for (int i = 0; i < 3; ++i) {
            orders[i] = chart.addRow(u"M%1"_s.arg(i), area);
            chart.setRowData(orders[i], u"order%1"_s.arg(i));
            chart.addBar(orders[i], GanttChart::TaskBar, at(12 + i, 0), at(13 + i, 0));
            chart.coverBar(area, orders[i]);
        }
        chart.endUpdate();
    }

    // Seconds, month and year are left out of the text, so a test that cares about them has to
    // compare barValue itself.
    QString bar(int row) const {
        const auto text = [&](GanttChart::BarValue value) {
            return chart.barValue(row, value).toDateTime().toString(u"d. HH:mm"_s);
        };
        return text(GanttChart::BarStart) + u" to "_s + text(GanttChart::BarEnd);
    }

    // Goes half the way first, so the chart sees the pointer move with the button held. With x and
    // y both 0 it amounts to a press and release on one spot.
    void drag(QPointF from, double x, double y = 0) {
        QTest::mousePress(&chart, Qt::LeftButton, {}, from.toPoint());
        QTest::mouseMove(&chart, (from + QPointF(x, y) / 2).toPoint());
        QTest::mouseMove(&chart, (from + QPointF(x, y)).toPoint());
        QTest::mouseRelease(&chart, Qt::LeftButton, {}, (from + QPointF(x, y)).toPoint());
    }

    // Gives the list most of the width before the cell is opened. A failed ASSERT_TRUE returns
    // from this helper, not from the calling test, which goes on with its next line.
    void type(int row, int col, const QString &text) {
        chart.setListPart(0.9);
        ASSERT_TRUE(chart.editCell(row, col));
        QTest::keyClicks(editor(), text);
        QTest::keyClick(editor(), Qt::Key_Return);
    }
    // Earlier ones wait for their end.
    QLineEdit *editor() const { return chart.findChildren<QLineEdit *>().last(); }

    QWidget window;
    GanttChart chart{&window};
    int area = 0;
    int orders[3] = {};
    QStringList told;
};

} // namespace

TEST_F(Chart, MovesAndResizesABarByHand) {
    const QRectF box = chart.barBox(orders[0]);
    EXPECT_EQ(box.width(), 100);
    // 50 pixels to the right are 12 hours, and both ends move together.
    drag(box.center(), 50);
    EXPECT_EQ(bar(orders[0]), u"12. 12:00 to 13. 12:00"_s);
    EXPECT_EQ(chart.startBefore(orders[0]), at(12, 0));
    drag(chart.barBox(orders[0]).center(), 0);
    // Two pixels inside the right end, the drag takes the end alone; 25 pixels to the left cut off
    // 6 hours.
    drag({chart.barBox(orders[0]).right() - 2, box.center().y()}, -25);
    EXPECT_EQ(bar(orders[0]), u"12. 12:00 to 13. 06:00"_s);
    // 500 pixels would carry the start five days on, far past the end at 06:00. It stops half an
    // hour before it.
    drag({chart.barBox(orders[0]).left() + 2, box.center().y()}, 500);
    EXPECT_EQ(bar(orders[0]), u"13. 05:30 to 13. 06:00"_s) << "no bar ends before its start";
    // The first press selects the row; later presses find it selected and tell no new selection.
    const QString moved = u"moved %1"_s.arg(orders[0]);
    EXPECT_THAT(told, ElementsAre(u"selection"_s, moved, moved, moved)) << "a press alone moves nothing";
    // Order 0 now starts at 05:30 on the 13th, so the area begins with order 1 at 0:00.
    EXPECT_EQ(bar(area), u"13. 00:00 to 15. 00:00"_s);

    // Three moves were told, so three steps lead back to the beginning and a fourth finds nothing
    // to undo.
    for (int i = 0; i < 3; ++i)
        QTest::keyClick(&chart, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(bar(orders[0]), u"12. 00:00 to 13. 00:00"_s);
    EXPECT_FALSE(chart.undo());
}

TEST_F(Chart, ADoublePressOnANameOnlyOpensTheOrder) {
    // The interval belongs to the whole application and is put back at the end. The checks in
    // between use EXPECT, which doesn't leave the test early.
    const int usual = QApplication::doubleClickInterval();
    QApplication::setDoubleClickInterval(1);
    chart.setListPart(0.5);
    // Machine takes the first 80 pixels and Name the next 80, so x = 120 is the middle of Name.
    const QPoint name(120, int(chart.barBox(orders[0]).center().y()));
    QTest::mouseClick(&chart, Qt::LeftButton, {}, name); // the row is selected
    QTest::mouseDClick(&chart, Qt::LeftButton, {}, name);
    QTest::mouseRelease(&chart, Qt::LeftButton, {}, name);
    QTest::qWait(50); // nothing may come
    EXPECT_FALSE(chart.isEditing());
    QTest::mouseClick(&chart, Qt::LeftButton, {}, name);
    EXPECT_TRUE(hand::waitUntil([&] { return chart.isEditing(); })) << "a second press writes";
    QTest::keyClick(editor(), Qt::Key_Escape);
    chart.setSelectsOnPress(false); // the window adds rows to those that are selected
    QTest::mouseClick(&chart, Qt::LeftButton, {}, name);
    QTest::qWait(50);
    EXPECT_FALSE(chart.isEditing()) << "the first of several would be written to";
    QApplication::setDoubleClickInterval(usual);
}

TEST_F(Chart, KeepsWhatMayNotBeMoved) {
    chart.setBarValue(orders[0], GanttChart::BarMovable, 0);
    chart.setBarValue(orders[0], GanttChart::BarResizable, false);
    drag(chart.barBox(orders[0]).center(), 50);
    EXPECT_EQ(bar(orders[0]), u"12. 00:00 to 13. 00:00"_s);
    // 50 pixels to the right bring 12 earlier hours into view, so 11 January 0:00 becomes 10
    // January 12:00.
    EXPECT_EQ(chart.firstVisible(), at(10, 12)) << "the chart is pulled along";
    // This outranks what single bars and columns allow: order 1 was not locked itself, and Name
    // has an editor.
    chart.setEditable(false);
    drag(chart.barBox(orders[1]).center(), 50);
    EXPECT_EQ(bar(orders[1]), u"13. 00:00 to 14. 00:00"_s);
    EXPECT_FALSE(chart.editCell(orders[1], Name));
}

TEST_F(Chart, DoesByTypingWhatADragDoes) {
    // A new start moves the whole bar and keeps its length of one day; a new finish or duration
    // leaves the start where it is.
    type(orders[0], Start, u"14/01/2027 06:00"_s);
    EXPECT_EQ(bar(orders[0]), u"14. 06:00 to 15. 06:00"_s);
    // A date without a time means 0:00.
    type(orders[0], Finish, u"16/01/2027"_s);
    EXPECT_EQ(bar(orders[0]), u"14. 06:00 to 16. 00:00"_s);
    // The comma is read as a decimal sign: half a day from 06:00 ends at 18:00.
    type(orders[0], Duration, u"0,5 days"_s);
    EXPECT_EQ(bar(orders[0]), u"14. 06:00 to 14. 18:00"_s);
    type(orders[0], Name, u"Urgent"_s);
    EXPECT_EQ(chart.cell(orders[0], Name), u"Urgent"_s);
    EXPECT_EQ(told.count(u"moved %1"_s.arg(orders[0])), 3);
    EXPECT_EQ(told.last(), u"edited 1"_s);

    // The finish would lie before the start, the word is no date, and a bar can't have a length of
    // zero. Escape closes the editor, so the next round opens its own.
    for (const auto &[col, text] :
         {std::pair{Finish, u"01/01/2027"_s}, {Start, u"tomorrow"_s}, {Duration, u"0"_s}}) {
        type(orders[0], col, text);
        EXPECT_TRUE(chart.isEditing()) << "what can't be understood stays to be corrected";
        QTest::keyClick(editor(), Qt::Key_Escape);
    }
    EXPECT_EQ(bar(orders[0]), u"14. 06:00 to 14. 18:00"_s);
}

TEST_F(Chart, ADateThatIsOnlyLookedAtKeepsItsSeconds) {
    chart.setListPart(0.9);
    chart.setBarValue(orders[0], GanttChart::BarStart, at(12, 6).addSecs(24));
    ASSERT_TRUE(chart.editCell(orders[0], Start));
    // Return on an unchanged text must not write the cell back, or the 24 seconds could be lost
    // and a move told that nobody made.
    QTest::keyClick(editor(), Qt::Key_Return);
    EXPECT_EQ(chart.barValue(orders[0], GanttChart::BarStart).toDateTime(), at(12, 6).addSecs(24));
    EXPECT_EQ(told, QStringList());
}

TEST_F(Chart, AsksBeforeACellIsEdited) {
    // The answer comes back through a reference, so the slot has to run before editCell goes on. A
    // lambda connected without a receiver is called directly.
    const auto refuse =
        QObject::connect(&chart, &GanttChart::beforeCellEdit, [](int, int, bool &cancel) { cancel = true; });
    EXPECT_FALSE(chart.editCell(orders[0], Name));
    QObject::disconnect(refuse);
    EXPECT_TRUE(chart.editCell(orders[0], Name));
    EXPECT_FALSE(chart.editCell(area, Start)) << "the time of an area is that of its orders";
    EXPECT_FALSE(chart.editCell(orders[0], Machine));
}

TEST_F(Chart, ShowsThePresentAsLongAsItIsEmpty) {
    GanttChart empty;
    empty.beginUpdate();
    empty.endUpdate();
    // The clock stands at 12 January 2027. Without bars to take a range from, the view must begin
    // within about a year of that, on either side.
    EXPECT_LT(std::abs(empty.firstVisible().daysTo(at(12, 10))), 366);
}

TEST_F(Chart, EmptiesItselfWithItsColumns) {
    chart.addLink(u"AAA"_s, orders[0], orders[1]);
    chart.setSelected(orders[0], true);
    // The selection just made has been told. Clearing it shows that the removal tells nothing,
    // although a selected row goes with it.
    told.clear();
    chart.removeAllColumns();
    EXPECT_EQ(chart.rowCount(), 0);
    EXPECT_EQ(chart.selectedCount(), 0);
    // 0 is the answer for a link or row that isn't found.
    EXPECT_EQ(chart.linkFrom(u"AAA"_s), 0);
    EXPECT_EQ(chart.findRow(u"order1"_s), 0);
    EXPECT_EQ(told, QStringList());

    const QDateTime former = chart.firstVisible();
    fill();
    EXPECT_EQ(chart.firstVisible(), former) << "who looks at the chart keeps their place";
    chart.setSelected(orders[0], true);
    told.clear();
    // grab() paints the chart in the middle of removeRow, so its rows must be consistent whenever
    // this signal is sent.
    QObject::connect(&chart, &GanttChart::selectionChanged,
                     [&] { chart.grab(); }); // whoever looks at it then
    // Orders go before their area, and the last before the first. The lost selection is told after
    // order 0, which was selected, and before the area.
    chart.removeRow(area);
    EXPECT_THAT(told, ElementsAre(u"removed order2"_s, u"removed order1"_s, u"removed order0"_s,
                                  u"selection"_s, u"removed MOULD"_s));
}

TEST_F(Chart, MovesRowsWithinTheTree) {
    const int other = chart.addRow(u"FINISH"_s);
    chart.addBar(other, GanttChart::SummaryBar);
    chart.coverBar(other, orders[1]);
    chart.setParentRow(orders[1], other);
    chart.setParentRow(other, orders[1]); // would be a circle
    EXPECT_EQ(chart.parentRow(other), 0);
    EXPECT_EQ(bar(other), u"13. 00:00 to 14. 00:00"_s);
    EXPECT_EQ(chart.nextSibling(orders[0]), orders[2]);
    chart.setRowPosition(orders[2], 0);
    EXPECT_EQ(chart.previousSibling(orders[0]), orders[2]);
    EXPECT_EQ(chart.rowAbove(orders[2]), area);
    chart.expand(area, false);
    EXPECT_EQ(chart.rowAbove(other), area) << "a closed area hides its rows";
    // Rows of a closed area still count, two top rows and three orders making 5, but their bars
    // have an empty box.
    EXPECT_EQ(chart.rowCount(), 5);
    EXPECT_EQ(chart.barBox(orders[0]), QRectF());
}

TEST_F(Chart, SelectsByPressUnlessTheWindowDoes) {
    QTest::mouseClick(&chart, Qt::LeftButton, {}, chart.barBox(orders[0]).center().toPoint());
    QTest::mouseClick(&chart, Qt::LeftButton, Qt::ControlModifier,
                      chart.barBox(orders[2]).center().toPoint());
    // Positions in the selection count from 0, so 1 is the second of the two rows.
    EXPECT_EQ(chart.selectedAt(1), orders[2]);
    QTest::mouseClick(&chart, Qt::LeftButton, {}, QPoint(300, 250));
    EXPECT_EQ(chart.selectedCount(), 2) << "empty space changes nothing";
    chart.unselectAll();
    chart.setSelectsOnPress(false);
    told.clear();
    QTest::mouseClick(&chart, Qt::LeftButton, {}, chart.barBox(orders[0]).center().toPoint());
    EXPECT_EQ(told, QStringList());
    chart.setSelected(orders[1], true);
    chart.setSelected(orders[1], true);
    EXPECT_THAT(told, ElementsAre(u"selection"_s)) << "by code too, but once";
}

TEST_F(Chart, DrawsAndDeletesLinks) {
    QString added;
    bool refuses = true;
    QObject::connect(&chart, &GanttChart::beforeLink, [&](int, int, bool &cancel) { cancel = refuses; });
    QObject::connect(&chart, &GanttChart::linkAdded, [&](const QString &key) { added = key; });
    chart.setSelected(orders[0], true);
    // Half the bar's 100 pixels and 11 more lead just past its right end, where a drag draws a
    // link and doesn't move the bar.
    const QPointF handle = chart.barBox(orders[0]).center() + QPointF(50 + 11, 0);
    const QPointF way = chart.barBox(orders[1]).center() - handle;
    // The slot refuses, so no linkAdded follows; the same drag succeeds once refuses is false.
    drag(handle, way.x(), way.y());
    EXPECT_EQ(added, QString());
    refuses = false;
    drag(handle, way.x(), way.y());
    ASSERT_FALSE(added.isEmpty());
    EXPECT_EQ(chart.linkTo(added), orders[1]);
    EXPECT_EQ(chart.barValue(orders[1], GanttChart::BarPredecessors), u"M0"_s);
    EXPECT_EQ(bar(orders[0]), u"12. 00:00 to 13. 00:00"_s);
    QString takenBack;
    // Undo selects the link and tells the window, but doesn't delete it: the press further down
    // still finds it.
    QObject::connect(&chart, &GanttChart::linkTakenBack, [&] { takenBack = chart.selectedLink(); });
    QTest::keyClick(&chart, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(takenBack, added) << "the last step, not a bar that was moved before";

    // 57 pixels left of the middle is 7 pixels before the bar of order 1, where the link arrives.
    QTest::mouseClick(&chart, Qt::LeftButton, {},
                      (chart.barBox(orders[1]).center() - QPointF(57, 0)).toPoint());
    EXPECT_EQ(chart.selectedLink(), added);
    chart.removeSelected();
    EXPECT_EQ(chart.linkFrom(added), 0);
    EXPECT_EQ(chart.barValue(orders[1], GanttChart::BarPredecessors), QString());
}

TEST_F(Chart, ZoomsAroundThePointerAndTellsTheUnit) {
    QList<int> units;
    QObject::connect(&chart, &GanttChart::timeUnitChanged, [&] { units << chart.timeUnit(); });
    const double x = chart.xOf(at(13, 0));
    const auto wheel = [&](int notches) {
        // One notch of a wheel is an angle of 120. The pointer is put on 13 January, the moment
        // that must stay at the same x while the scale changes.
        QWheelEvent event({x, 100}, chart.mapToGlobal(QPointF(x, 100)), {}, {0, 120 * notches}, Qt::NoButton,
                          Qt::ControlModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&chart, &event);
    };
    wheel(10);
    EXPECT_NEAR(chart.xOf(at(13, 0)), x, 0.01);
    chart.setTimeUnit(ui::HourUnit);
    const double zoomed = chart.visibleSeconds();
    chart.setTimeUnit(ui::HourUnit);
    EXPECT_EQ(chart.visibleSeconds(), zoomed) << "a refresh with the same unit keeps the view";
    chart.setTimeUnit(ui::YearUnit);
    EXPECT_THAT(units, ElementsAre(ui::HourUnit, ui::YearUnit));
}

TEST_F(Chart, FollowsFingers) {
    static QPointingDevice *const screen = QTest::createTouchDevice();
    const QPoint middle = chart.barBox(orders[0]).center().toPoint();
    // A touch sequence is sent when it is destroyed, here at the end of each statement, so these
    // are three events. The chart lies at 0, 0 in the window, so its positions serve for both.
    QTest::touchEvent(&window, screen).press(0, middle, &window);
    QTest::touchEvent(&window, screen).move(0, middle + QPoint(100, 0), &window);
    QTest::touchEvent(&window, screen).release(0, middle + QPoint(100, 0), &window);
    // 100 pixels to the right are one day back from 11 January.
    EXPECT_EQ(chart.firstVisible(), at(10, 0)) << "one finger pulls the chart, not the bar";
    EXPECT_EQ(told, QStringList());
    const double seen = chart.visibleSeconds();
    // Two fingers in one statement make one event. Their distance grows from 100 to 200 pixels,
    // which halves the visible time.
    QTest::touchEvent(&window, screen).press(0, {300, 100}, &window).press(1, {400, 100}, &window);
    QTest::touchEvent(&window, screen).move(0, {250, 100}, &window).move(1, {450, 100}, &window);
    QTest::touchEvent(&window, screen).release(0, {250, 100}, &window).release(1, {450, 100}, &window);
    EXPECT_NEAR(chart.visibleSeconds(), seen / 2, 1);
}

TEST_F(Chart, ADoubleTapThatTremblesOnlyOpensAndAHeldOneAsksForTheMenu) {
    chart.setHoldIsRightButton(true);
    int opened = 0;
    QList<int> released;
    QObject::connect(&chart, &ui::Widget::doubleClicked, &chart, [&] { ++opened; });
    QObject::connect(&chart, &ui::Widget::mouseReleased, &chart, [&](int button) { released << button; });
    for (const hand::Panel panel : hand::bothPanels) {
        opened = 0;
        chart.unselectAll();
        const QPoint place = chart.barBox(orders[0]).center().toPoint();
        hand::Finger finger(panel);
        finger.press(chart, place); // selects
        finger.press(chart, place);
        hand::Finger::wait(100);
        finger.down(chart, place);
        // Taken as a drag, 6 pixels would shift the bar by 5184 seconds, almost an hour and a
        // half. The last check of the test, after both panels, rules that out.
        finger.moveTo(place + QPoint(6, 2));
        finger.up();
        EXPECT_EQ(opened, 1);
        released.clear();
        // The pause keeps the held press apart from the ones before it. Its release must be told
        // as the right button's, with none of the left beside it.
        hand::Finger::rest();
        finger.down(chart, place);
        hand::Finger::wait(1000);
        finger.up();
        EXPECT_THAT(released, ElementsAre(ui::RightButton));
    }
    EXPECT_EQ(bar(orders[0]), u"12. 00:00 to 13. 00:00"_s);
}

TEST_F(Chart, TellsWhatABarIsAbout) {
    // %1 is the name, %2 the length in days and %3 the progress in percent, so 0.25 gives 25. The
    // last percent sign is plain text.
    chart.setTexts({.barTip = u"<b>%1</b> %2 days %3%"_s});
    chart.setBarValue(orders[0], GanttChart::BarProgress, 0.25);
    const auto tip = [&](const QPoint &point) {
        QHelpEvent event(QEvent::ToolTip, point, chart.mapToGlobal(point));
        QCoreApplication::sendEvent(&chart, &event);
        return QToolTip::text();
    };
    EXPECT_EQ(tip(chart.barBox(orders[0]).center().toPoint()), u"<b>M0</b> 1 days 25%"_s);
    EXPECT_EQ(tip({int(chart.xOf(at(13, 12))), 10}), u"Wednesday 13 January 2027"_s);
}

TEST_F(Chart, TellsWhereTheLoadIs) {
    QRectF place;
    QObject::connect(&chart, &GanttChart::histogramRect, [&](double l, double t, double w, double h) {
        place = {l, t, w, h};
    });
    chart.showLoad(true);
    // The top is 260 and the height 100, which leaves 40 pixels below the load. The width is that
    // of the Machine column.
    EXPECT_EQ(place, QRectF(0, 400 - 40 - 100, 80, 100)) << "a quarter of the chart";
    chart.setLoadHeight(50);
    EXPECT_EQ(place.height(), 50);
}

// What is late must be seen, also while its area is closed.
TEST_F(Chart, ShowsLatenessAsAPattern) {
    // Looks along the middle line of the box for a pixel of exactly the alert colour.
    const auto hasAlert = [&](QRectF box) {
        const QImage shown = chart.grab(box.toAlignedRect()).toImage();
        for (int x = 0; x < shown.width(); ++x) {
            if (shown.pixelColor(x, shown.height() / 2) == ui::toQColor(chart.alertColor()))
                return true;
        }
        return false;
    };
    EXPECT_FALSE(hasAlert(chart.barBox(orders[1])));
    chart.setBarValue(orders[1], GanttChart::BarDueDate, at(13, 12));
    const QRectF box = chart.barBox(orders[1]);
    // Due at 12:00, order 1 is late from pixel 50 of its 100. The first 45 must be plain and the
    // last 40 must show the pattern.
    EXPECT_FALSE(hasAlert(box.adjusted(0, 0, -55, 0)));
    EXPECT_TRUE(hasAlert(box.adjusted(60, 0, 0, 0)));
    // The area's row lies 26 pixels above order 0. Both boxes are taken while the area is open,
    // since hidden rows have none.
    const double top = chart.barBox(orders[0]).top() - 26;
    chart.expand(area, false);
    EXPECT_TRUE(hasAlert({box.left(), top, box.width(), box.height()}));
    // An order that is over no longer counts as late, though its due date is unchanged.
    chart.setBarValue(orders[1], GanttChart::BarIsOver, true);
    EXPECT_FALSE(hasAlert({box.left(), top, box.width(), box.height()}));
}
