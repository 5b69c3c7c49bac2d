/*
 * Marks rows of a grid with "1" or "0" in one column, by mouse and keys, and counts or collects
 * the marked ones. The first test sends a series of clicks to one grid and compares all marks
 * after each; the second reads marks from a grid without a heading.
 */
#include "core/ui/checkedRows.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace modGUI_Uti;

namespace {

// The marks of all rows, behind the heading.
QString marks(const ui::FlexGrid &grid) {
    // Starts at 1 to leave out the heading, so seven rows give seven digits, the first for row 1.
    QString all;
    for (int row = 1; row < grid.rows(); ++row)
        all += grid.cellText(row, 1);
    return all;
}

} // namespace

TEST(CheckedRows, FollowClicksAndKeys) {
    ui::FlexGrid grid;
    grid.setCols(2);
    grid.addItem(u"Name\tX"_s);
    // The "X" of the heading must not count as a mark.
    EXPECT_EQ(CountCheckedRows(&grid, 1), 0);
    EXPECT_EQ(SingleCheckedRow(&grid, 1), -1);
    for (int i = 0; i < 7; ++i)
        grid.addItem(u"row\t0"_s);
    constexpr int shift = 1, ctrl = 2;
    struct Click {
        int row;
        int anchor;
        int keys;
        bool alone;
        QString marks;
        int single;
    };
    // Each click builds on the marks of the one before. Ctrl turns one row over; shift marks from
    // the anchor to the row in either direction and clears the rest, so row 2 with anchor 6 gives
    // rows 2 to 6. A click on the heading changes nothing, and an anchor there begins the range at
    // row 1.
    for (const Click &click : {Click{3, 0, 0, true, u"0010000"_s, 3},
                               {5, 0, ctrl, false, u"0010100"_s, -1},
                               {2, 6, shift, false, u"0111110"_s, -1},
                               {4, 0, ctrl, false, u"0110110"_s, -1},
                               {0, 0, 0, false, u"0110110"_s, -1},
                               {2, 0, shift, false, u"1100000"_s, -1},
                               {2, 0, 0, true, u"0100000"_s, 2}}) {
        EXPECT_EQ(ClickCheckRow(&grid, click.row, click.anchor, 1, click.keys), click.alone);
        EXPECT_EQ(marks(grid), click.marks);
        EXPECT_EQ(SingleCheckedRow(&grid, 1), click.single);
    }
    EXPECT_EQ(grid.cellText(0, 1), u"X"_s);
}

TEST(CheckedRows, OfOwnerDrawnGridsBeginAtZero) {
    ui::DrawGrid grid;
    grid.setCols(1);
    grid.addItems({u"0"_s, u"1"_s, u"0"_s, u"1"_s});
    // The 9 must be gone afterwards: the list is filled anew, not added to.
    QList<int> rows{9};
    EXPECT_EQ(CollectCheckedRows(&grid, 0, rows), 2);
    EXPECT_EQ(rows, QList<int>({1, 3}));
    EXPECT_TRUE(AnyRowChecked(&grid, 0));
    grid.clear();
    EXPECT_FALSE(AnyRowChecked(&grid, 0));
    // A row without text satisfies AnyRowChecked but is not collected, so the one cannot stand in
    // for the other.
    grid.addItem({});
    EXPECT_TRUE(AnyRowChecked(&grid, 0));
    EXPECT_EQ(CollectCheckedRows(&grid, 0, rows), 0);
}
