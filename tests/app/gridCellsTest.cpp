// Lists as they are painted: colours are looked at in the picture.
#include "app/gridCells.h"
#include "app/gridColors.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/order/sche.h"
#include "platform/clock.h"
#include "platform/ui/colors.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using modCommon::PresentColor;

namespace {

// Time stands still at noon on 6 May 2024, so what is late does not depend on the day of the run.
// Clock and program state outlive a test, so the destructor resets both.
class GridCellsTest : public testing::Test {
protected:
    GridCellsTest() {
        useTexts();
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
    }
    ~GridCellsTest() override {
        clockwork::unfreeze();
        resetProgram();
    }

    // One row as tab-separated text with sche::ColumnCount cells. Those not set here stay empty
    // but keep their tabs, so that each value lands in its own column.
    static QString order(int status, const QString &due, const QString &mark = u"0"_s) {
        QStringList cells(sche::ColumnCount);
        cells[sche::ColOrderId] = u"A-%1"_s.arg(status);
        cells[sche::ColQt] = u"120"_s;
        cells[sche::ColDueDate] = due;
        cells[sche::ColStatus] = QString::number(status);
        cells[sche::ColUpdQT] = mark;
        return cells.join(u'\t');
    }
    // The colour in the lower right corner of a cell, above the line.
    static int colorOf(QWidget &grid, int right, int bottom) {
        const QImage picture = grid.grab().toImage();
        return ui::fromQColor(picture.pixelColor(right - 2, bottom - 3));
    }
};

TEST_F(GridCellsTest, OrdersShowTheirStatusAndWhatIsLate) {
    ui::DrawGrid grid;
    grid.resize(500, 300);
    grid.setCols(sche::ColumnCount);
    // All columns but three get width 0, which puts the right edges of the visible ones at 150,
    // 300 and 450.
    for (int col = 0; col < sche::ColumnCount; ++col)
        grid.setColWidth(col,
                         col == sche::ColOrderId || col == sche::ColQt || col == sche::ColDueDate ? 150 : 0);
    grid.setDefaultRowHeight(30);
    QList<int> alignments(sche::ColumnCount, 0);
    alignments[sche::ColQt] = 1;
    QObject::connect(&grid, &ui::DrawGrid::drawCell, &grid,
                     [&](ui::Surface &surface, int row, int col, int left, int top, int width, int height) {
                         modMain::PaintScheduleGridCell({&grid, surface, row, col, left, top, width, height},
                                                        {}, alignments);
                     });
    const QString past = u"05/05/2024 08:00:00"_s, future = u"07/05/2024 08:00:00"_s;
    grid.addItems({order(1, future), order(2, past), order(3, {}), order(4, past), order(5, past),
                   order(2, future, u"1"_s)});
    grid.show();
    hand::shot(grid, u"orders"_s);
    const int red = PresentColor(modCommon::RED);
    // Rows are 30 high without a header, so the nth order ends at y = 30 * n. The third has no due
    // date and is red through its status; the fourth is past its date, yet not red; the sixth,
    // with its mark at 1, is blue although it is due tomorrow.
    EXPECT_NE(colorOf(grid, 450, 30), red);
    EXPECT_EQ(colorOf(grid, 450, 60), red);
    EXPECT_EQ(colorOf(grid, 450, 90), red);
    EXPECT_NE(colorOf(grid, 450, 120), red); // prefinished
    EXPECT_EQ(colorOf(grid, 150, 180), PresentColor(modCommon::BLUE));

    program().device.Theme = 4; // white letters would not be seen on pastel colours
    grid.drawCells();
    // These 25 pixels from y = 152 lie inside the sixth row, which covers 150 to 180. A luminance
    // below 60 there shows that dark letters were painted.
    const QImage chosen = grid.grab(QRect(10, 152, 400, 25)).toImage();
    double darkest = 255;
    for (int x = 0; x < chosen.width(); ++x)
        for (int y = 0; y < chosen.height(); ++y)
            darkest = std::min(darkest, ui::luminance(chosen.pixelColor(x, y)));
    EXPECT_LT(darkest, 60);
}

TEST_F(GridCellsTest, TheDataGridPaintsACellOnce) {
    ui::DrawGrid grid;
    grid.setCols(2);
    grid.addItems({u"a\tb"_s, u"c\td"_s});
    QPixmap picture(100, 20);
    ui::Surface surface(picture, picture.rect());
    modMain::DataGridPainter painter;
    const auto paints = [&](int row, int col, const modMain::DataView &view, bool force) {
        // Magenta is the sign that nothing was painted: if the pixel near the upper right corner
        // still has it, the painter skipped the cell.
        picture.fill(Qt::magenta);
        painter.PaintDataGridCell({&grid, surface, row, col, 0, 0, 100, 20}, view, {}, force);
        return picture.toImage().pixelColor(99, 1) != QColor(Qt::magenta);
    };
    modMain::DataView view{.from = u"1"_s, .to = u"2"_s};
    EXPECT_TRUE(paints(1, 1, view, false));
    EXPECT_FALSE(paints(1, 1, view, false));
    EXPECT_TRUE(paints(1, 1, view, true));
    // Joined without a separator, 1 and 2 give the same 12 as an empty start with 12, so what the
    // painter remembers has to keep the two ends apart.
    view = {.from = {}, .to = u"12"_s};
    EXPECT_TRUE(paints(1, 1, view, false)); // the same letters, but another period
}

TEST_F(GridCellsTest, RowsOfProductionAreMarked) {
    ui::FlexGrid grid;
    grid.resize(400, 200);
    grid.setCols(7);
    grid.addItem(u"\tProduct\ttype\tselected\tpaused\tsync\tOrder"_s);
    grid.addItems({u"*\tPump\t0\t0\t0\t\tA-1"_s, u"\tScrap\t1\t0\t0\t\tA-1"_s, u"\tRework\t2\t0\t0\t*7\t"_s,
                   u"\tPump\t0\t1\t0\t\tA-2"_s, u"\tPump\t0\t0\t1\t\tA-2"_s});
    modMain::ColourProductionGrid(
        &grid, 1,
        {.name = 1, .type = 2, .selected = 3, .paused = 4, .sync = 5, .link = 0, .mustBeFilled = 6});
    grid.show();
    hand::shot(grid, u"production"_s);
    EXPECT_TRUE(grid.redraw());
    EXPECT_EQ(grid.fixedRows(), 1);
    // Row 4 is the one with 1 in the selected column.
    grid.setRow(4);
    EXPECT_EQ(grid.cellBackColor(), PresentColor(modCommon::BLUE));
    grid.setCellText(4, 3, u"0"_s);
    // Colouring again from row 4 on has to take the blue away as well. The colour is read from the
    // current row, so the check relies on row 4 still being current after the call.
    modMain::ColourProductionGrid(&grid, 4, {.name = 1, .type = 2, .selected = 3, .paused = 4, .sync = 5});
    EXPECT_NE(grid.cellBackColor(), PresentColor(modCommon::BLUE));
}

} // namespace
