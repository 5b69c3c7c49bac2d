/*
 * Checks the grids both as calling code and as a user meets them: cell text, scrolling, selection,
 * presses and painting. The tests build and fill their own grids, then act on them by calls or
 * through the helpers in hand. Signals are gathered in counters or string lists, so that what was
 * told, and in which order, can be compared afterwards. Some tests run once for each panel,
 * because a moving finger scrolls where a mouse may select rows. Quick presses in a row influence
 * one another, so a test pauses with hand::Finger::rest() where a new series must start afresh.
 */
#include "platform/ui/DrawGrid.h"
#include "platform/ui/FlexGrid.h"
#include "tests/support/ui/Hand.h"

#include <QTest>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// 100 data rows of 20 pixels below a caption row, in a grid that shows ten of them.
void fillFlex(ui::FlexGrid &grid) {
    // Going back to one row makes a second call replace the list, not lengthen it. The height of
    // 220 holds the caption and ten rows of 20, and the first column holds the number of its row.
    grid.setCols(3);
    grid.setRows(1);
    grid.setRowHeightMin(20);
    grid.resize(300, 220);
    for (int row = 1; row <= 100; ++row)
        grid.addItem(u"%1\tsecond"_s.arg(row));
}

// The point is worked out from the row's present top, so it has to be asked for again after the
// grid has scrolled.
QPoint inRow(const ui::GridBase &grid, int row) {
    return {10, grid.rowTop(row) + 5};
}

} // namespace

TEST(FlexGrid, SplitsItemsIntoItsColumns) {
    ui::FlexGrid grid;
    grid.setCols(3);
    grid.setRows(1);
    grid.addItem(u"a\tb"_s);
    // Inserted at row 1, this pushes the first item down to row 2. Its fourth piece has no column
    // and is dropped, while the third cell that the first item lacks reads as empty text.
    grid.addItem(u"0\t1\t2\t3"_s, 1);
    EXPECT_EQ(grid.rows(), 3);
    EXPECT_EQ(grid.cellText(1, 2), u"2"_s);
    EXPECT_EQ(grid.cellText(1, 3), QString());
    EXPECT_EQ(grid.rowText(2), u"a\tb\t"_s);
    grid.setCellText(2, 2, u"c"_s);
    grid.removeItem(1);
    EXPECT_EQ(grid.rowText(1), u"a\tb\tc"_s);
    grid.clear();
    EXPECT_EQ(grid.rows(), 1) << "the caption row stays";
}

TEST(FlexGrid, ShowsWordsInPlaceOfCodes) {
    ui::FlexGrid grid;
    fillFlex(grid);
    // The number in a cell picks a word, counted from 0: 1 gives Good and 2 gives Scrap. 3 is past
    // the end, x is no number and row 0 is the caption, so these are shown as they are.
    grid.setColWords(0, {u"none"_s, u"Good"_s, u"Scrap"_s});
    grid.setCellText(0, 0, u"1"_s);
    grid.setCellText(4, 0, u"x"_s);
    const QStringList shown{u"1"_s, u"Good"_s, u"Scrap"_s, u"3"_s, u"x"_s};
    for (int row = 0; row < shown.size(); ++row)
        EXPECT_EQ(grid.shownText(row, 0), shown[row]);
    EXPECT_EQ(grid.cellText(2, 0), u"2"_s);
}

TEST(FlexGrid, LeavesNoEmptySpaceAfterTheLastRowAndColumn) {
    ui::FlexGrid grid;
    fillFlex(grid);
    EXPECT_EQ(grid.topRow(), 1);
    // Ten rows fit, so the top stops at 91 with 91 to 100 in view. Of 50 rows, caption included,
    // the last is 49 and the top becomes 40.
    grid.setTopRow(100);
    EXPECT_EQ(grid.topRow(), 91);
    EXPECT_TRUE(grid.isRowVisible(100));
    EXPECT_FALSE(grid.isRowVisible(90));
    grid.setRows(50);
    EXPECT_EQ(grid.topRow(), 40) << "rows that are gone leave no gap";

    grid.setLeftCol(grid.cols());
    EXPECT_EQ(grid.leftCol(), 0) << "all columns fit";
    // The three columns no longer fit into 300 pixels, but the last two do, so scrolling stops at
    // column 1.
    grid.setColWidth(0, 200);
    grid.setLeftCol(grid.cols());
    EXPECT_EQ(grid.leftCol(), 1);
    grid.setColWidth(1, 400);
    grid.setColWidth(2, 0);
    grid.setLeftCol(grid.cols());
    EXPECT_EQ(grid.leftCol(), 1) << "a hidden column alone would leave the grid empty";
}

TEST(FlexGrid, MakesThePressedCellCurrentBeforeTheClickIsTold) {
    ui::FlexGrid grid;
    fillFlex(grid);
    QStringList heard;
    QObject::connect(&grid, &ui::FlexGrid::clicked, [&] { heard << u"click %1"_s.arg(grid.row()); });
    QObject::connect(&grid, &ui::FlexGrid::selChanged, [&] { heard << u"selection %1"_s.arg(grid.row()); });
    // A row set by code isn't told, so heard begins with the press on row 3.
    grid.setRow(7);
    hand::click(grid, inRow(grid, 3));
    // This press hits the caption: the click is told, but row 3 stays current and no selection is
    // told.
    hand::click(grid, {10, 5});
    EXPECT_EQ(grid.mouseRow(), 0);
    EXPECT_EQ(grid.row(), 3);
    // Asked for the column after the last, colLeft gives the right edge of them all. A press
    // beyond it has no column but still chooses its row.
    const int behindAll = grid.colLeft(grid.cols()) + 5;
    hand::click(grid, {behindAll, inRow(grid, 4).y()}); // its row ends at the edge
    EXPECT_EQ(grid.mouseCol(), -1);
    hand::key(grid, Qt::Key_End);
    EXPECT_TRUE(grid.isRowVisible(100));
    EXPECT_THAT(heard, ElementsAre(u"selection 3"_s, u"click 3"_s, u"click 3"_s, u"selection 4"_s,
                                   u"click 4"_s, u"selection 100"_s));
}

// What a press chooses, tells and acts on is one row: where it began, when it ends there.
TEST(FlexGrid, OnePressHasOneRow) {
    for (const hand::Panel panel : hand::bothPanels) {
        QWidget window;
        ui::FlexGrid grid(&window);
        fillFlex(grid);
        window.resize(400, 300);
        window.show();
        QStringList heard;
        const auto hear = [&](const char *what) {
            heard << u"%1 %2-%3"_s.arg(QLatin1StringView(what)).arg(grid.row()).arg(grid.rowSel());
        };
        QObject::connect(&grid, &ui::FlexGrid::selChanged, [&] { hear("selection"); });
        QObject::connect(&grid, &ui::FlexGrid::clicked, [&] {
            hear("click");
            EXPECT_EQ(grid.mouseRow(), grid.row());
        });
        grid.setRow(9);
        hand::Finger finger(panel);
        // This is 18 pixels into a row of 20. Four more end 2 pixels inside row 4, and the press
        // must still count for row 3.
        const QPoint edge = inRow(grid, 3) + QPoint(0, 13);
        finger.pull(grid, edge, edge + QPoint(0, 4));
        finger.tremble(grid, edge);
        EXPECT_THAT(heard, ElementsAre(u"selection 3-3"_s, u"click 3-3"_s, u"click 3-3"_s)) << "a roll";
        heard.clear();
        // These go too far for a press: 70 pixels are three and a half rows, and 20 to the left of
        // x = 10 leave the grid.
        for (const QPoint by : {QPoint(0, 70), QPoint(0, -70), QPoint(-20, 0), QPoint(-20, 30)})
            finger.pull(grid, inRow(grid, 5), inRow(grid, 5) + by);
        EXPECT_EQ(heard, QStringList());
        EXPECT_EQ(grid.row(), 3);

        grid.letTakeRows();
        // A finger's pulls scroll the rows, so the list is put back to its beginning.
        grid.setTopRow(1);
        finger.pull(grid, inRow(grid, 4), inRow(grid, 4) + QPoint(0, 19));
        EXPECT_THAT(heard, ElementsAre(u"selection 4-4"_s, u"click 4-4"_s)) << "less than a row's height";
        heard.clear();
        // With the mouse, row() stays where the press began and rowSel() follows the pointer,
        // hence 6-5 and then 6-4.
        finger.pull(grid, inRow(grid, 6), inRow(grid, 4));
        if (panel == hand::Panel::Mouse)
            EXPECT_THAT(heard, ElementsAre(u"selection 6-5"_s, u"selection 6-4"_s, u"click 6-4"_s));
        else
            EXPECT_EQ(heard, QStringList()) << "a finger scrolls";
    }
}

TEST(FlexGrid, APressMeansNoneOfTheRowsThatCameMeanwhile) {
    ui::FlexGrid grid;
    fillFlex(grid);
    grid.show();
    hand::Finger finger(hand::Panel::Touch);
    hand::Finger::rest();
    finger.down(grid, inRow(grid, 5));
    // There is a row 5 again, but it isn't the one that was pressed, so the release must neither
    // choose it nor report it as the mouse's row.
    fillFlex(grid);
    grid.setRow(3);
    finger.up();
    EXPECT_EQ(grid.row(), 3);
    EXPECT_EQ(grid.mouseRow(), -1);
}

TEST(FlexGrid, ASecondQuickPressOnARowIsNoneUnlessItOpens) {
    for (const hand::Panel panel : hand::bothPanels) {
        QWidget window;
        ui::FlexGrid grid(&window);
        fillFlex(grid);
        window.resize(400, 300);
        window.show();
        int clicks = 0, opened = 0;
        QObject::connect(&grid, &ui::FlexGrid::clicked, [&] { ++clicks; });
        hand::Finger finger(panel);
        const auto pressQuickly = [&](std::initializer_list<QPoint> places) {
            clicks = opened = 0;
            // Keeps the first press from pairing with the last one of the series before.
            hand::Finger::rest();
            for (const QPoint place : places) {
                finger.down(grid, place);
                finger.up();
                hand::Finger::wait(70);
            }
        };
        const QPoint at = inRow(grid, 3), beside = at + QPoint(8, 3);
        pressQuickly({at, beside, at});
        EXPECT_EQ(clicks, 1);
        pressQuickly({at, inRow(grid, 6)});
        EXPECT_EQ(clicks, 2) << "two rows";
        pressQuickly({at, {grid.colLeft(1) + 10, at.y()}});
        EXPECT_EQ(clicks, 2) << "two cells of a row, such as its ticks";
        // From here on somebody listens for double presses. The same three presses now give one
        // click and one opening, not two.
        QObject::connect(&grid, &ui::Widget::doubleClicked, [&] { ++opened; });
        pressQuickly({at, beside, at});
        EXPECT_EQ(clicks, 1);
        EXPECT_EQ(opened, 1);
        EXPECT_EQ(grid.row(), 3);
    }
}

TEST(FlexGrid, AFingerPullsRowsAndColumnsAlong) {
    ui::FlexGrid grid;
    fillFlex(grid);
    // Either of the first two columns fills the whole grid, so reaching the second means scrolling
    // the first away.
    grid.setColWidth(0, grid.width());
    grid.setColWidth(1, grid.width());
    grid.show();
    hand::Finger finger(hand::Panel::Touch);
    int clicks = 0;
    QObject::connect(&grid, &ui::FlexGrid::clicked, [&] { ++clicks; });
    // 140 pixels upwards are seven rows of 20, which takes the top row from 1 to 8.
    finger.pull(grid, {10, 190}, {10, 50});
    EXPECT_EQ(clicks, 0) << "and presses nothing";
    EXPECT_EQ(grid.topRow(), 8);
    EXPECT_EQ(grid.rowSel(), grid.row()) << "and selects no more rows";
    EXPECT_EQ(grid.leftCol(), 0);
    // 304 pixels to the left, just over the 300 of the first column.
    finger.pull(grid, {grid.width() - 1, 50}, {-5, 50});
    EXPECT_EQ(grid.leftCol(), 1);
    EXPECT_EQ(clicks, 0);
}

TEST(FlexGrid, SelectsSeveralRowsUntilTheRowIsSetAgain) {
    ui::FlexGrid grid;
    fillFlex(grid);
    grid.setRow(2);
    grid.setRowSel(5);
    EXPECT_EQ(grid.rowSel(), 5);
    grid.setRow(3);
    EXPECT_EQ(grid.rowSel(), 3);
    // The new item goes in above the current row, which moves from 3 to 4 together with its text.
    grid.addItem(u"new"_s, 1);
    EXPECT_EQ(grid.cellText(grid.row(), 0), u"3"_s) << "the selection stays with its record";
    EXPECT_EQ(grid.rowSel(), grid.row());
    grid.setRowSel(7);
    grid.clear();
    fillFlex(grid);
    EXPECT_EQ(grid.rowSel(), 0) << "nothing is selected in a new list";
}

TEST(FlexGrid, KeepsColoursWithTheirRow) {
    ui::FlexGrid grid;
    fillFlex(grid);
    grid.setRow(5);
    grid.setCol(1);
    // Colour and font belong to the current cell, row 5 and column 1. Once row 1 is gone that cell
    // is in row 4, and the new row 5 still has the grid's own colour.
    grid.setCellBackColor(0x4DFFFF);
    grid.setCellFontName(u"Wingdings"_s);
    grid.removeItem(1);
    grid.setRow(4);
    EXPECT_EQ(grid.cellBackColor(), 0x4DFFFF);
    EXPECT_EQ(grid.cellFontName(), u"Wingdings"_s);
    grid.setRow(5);
    EXPECT_EQ(grid.cellBackColor(), grid.backColor());
}

TEST(FlexGrid, SaysSomethingOnlyWhileItIsEmpty) {
    for (const int rows : {1, 2}) { // one has the titles
        ui::FlexGrid grid;
        grid.resize(200, 100);
        grid.setRows(rows);
        // The picture without the text is the measure: the text must change it while the caption
        // stands alone, and must not once there is a second row.
        const QImage before = grid.grab().toImage();
        grid.setEmptyText(u"No orders"_s);
        EXPECT_EQ(grid.grab().toImage() != before, rows == 1);
    }
}

TEST(ListGrid, TellsMovesOfTheUserOnly) {
    ui::ListGrid grid;
    grid.setCols(1);
    grid.resize(100, 100);
    grid.setDefaultRowHeight(20);
    grid.addItems({u"a"_s, u"b"_s, u"c"_s});
    int changes = 0;
    QObject::connect(&grid, &ui::ListGrid::rowChanged, [&] { ++changes; });
    EXPECT_EQ(grid.row(), -1);
    grid.setRow(1);
    EXPECT_EQ(changes, 0);
    hand::click(grid, inRow(grid, 2));
    hand::click(grid, inRow(grid, 2));
    EXPECT_EQ(grid.row(), 2);
    EXPECT_EQ(changes, 1);
}

TEST(TitleGrid, TellsThePressedColumn) {
    ui::TitleGrid titles;
    titles.setCols(3);
    titles.addItem(u"Time\tProduct ^\tOrder"_s);
    titles.resize(200, 23);
    // -1 is no column, so a click that was never told can't pass for one.
    int column = -1;
    QObject::connect(&titles, &ui::TitleGrid::clicked, [&](int col) { column = col; });
    hand::click(titles, {70, 10});
    EXPECT_EQ(column, 1);
}

TEST(DrawGrid, KeepsThePictureOfCellsThatAPainterLeavesOut) {
    ui::DrawGrid grid;
    grid.setCols(2);
    grid.setRows(50);
    grid.setDefaultRowHeight(20);
    // Three rows of 20 in two columns make six visible cells, so asked climbs from 6 to 12 and 18
    // with each full round.
    grid.resize(128, 60);
    int asked = 0;
    bool all = true;
    QObject::connect(&grid, &ui::DrawGrid::drawCell, [&](ui::Surface &surface, int row, int col) {
        ++asked;
        if (!all)
            return;
        // Red is in the lowest byte: 0x0000FF is read back below as QColor(255, 0, 0).
        surface.setBrushColor(row == 1 && col == 1 ? 0x0000FF : 0x00FF00);
        surface.fillCell();
    });
    grid.show();
    EXPECT_EQ(asked, 6) << "the visible cells only";
    // The painter now returns without drawing, so the colours found later come from the first
    // round and have outlasted a new text and a new size.
    all = false;
    grid.setCellText(0, 0, u"new"_s);
    EXPECT_TRUE(hand::waitUntil([&] { return asked == 12; }));
    grid.resize(140, 60);
    EXPECT_TRUE(hand::waitUntil([&] { return asked == 18; }));
    const QImage shown = grid.grab().toImage();
    EXPECT_EQ(shown.pixelColor(100, 30), QColor(255, 0, 0));
    EXPECT_EQ(shown.pixelColor(100, 10), QColor(0, 255, 0));
    // Column 1 no longer reaches x = 100, so the red it left there must be cleared.
    grid.setColWidth(1, 10);
    grid.drawCells();
    EXPECT_EQ(grid.grab().toImage().pixelColor(100, 30), QColor(Qt::white)) << "beside the last column";
}
