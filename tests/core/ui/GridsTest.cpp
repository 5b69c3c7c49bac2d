/*
 * Tests the helpers that set up, fill, search and scroll grids and lists. A setup string has one
 * part for each column, and a row is one string with tabs between its cells. GridBarsTest adds a
 * grid with two scroll bars, which are adjusted either by a call of sync or by themselves after
 * ConnectGridBars. Messages to the user are collected in m_shown, where tests read them.
 */
#include "core/ui/grids.h"
#include "core/system/ProgramState.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "platform/ui/ComboBox.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace VarnekUti;

class GridsTest : public testing::Test {
protected:
    GridsTest() { useTexts(); }
    ~GridsTest() override { resetProgram(); }

    // Starts at row 0, so captions in fixed rows are part of the result.
    QStringList column(const ui::GridBase &grid, int column) const {
        QStringList texts;
        for (int row = 0; row < grid.rows(); ++row)
            texts.append(grid.cellText(row, column));
        return texts;
    }

    ui::Form m_form{u"frmTest"_s};
    ShownMessages m_shown;
};

TEST_F(GridsTest, ColumnsFollowTheSpecification) {
    ui::FlexGrid grid(&m_form);
    // The number in each part is the width in characters, and 0 hides the column. The last letter
    // sets the alignment: R becomes 7 in this kind of grid.
    SetupGridHeaderRow(&grid, u"5NR,5NR,0AL"_s, u"Good,Scrap,Id"_s);
    EXPECT_EQ(grid.rows(), 1);
    EXPECT_EQ(grid.colWidth(0), grid.colWidth(1));
    EXPECT_GE(grid.colWidth(0), grid.textWidth(u"11111"_s));
    EXPECT_EQ(grid.colWidth(2), 0);
    EXPECT_EQ(grid.colAlignment(0), 7);
    EXPECT_EQ(grid.cellText(0, 1), u"Scrap"_s);
    grid.setBackColorFixed(0x606060);
    EXPECT_EQ(grid.cellBackColor(), 0x606060) << "the captions follow a new colour scheme";

    // Three captions serve five columns: the one at index 1 is repeated over three columns, and C
    // moves on to the last.
    SetupGridColumns(&grid, u"1AL,1AL,1AL,1AL,1AL"_s, u"A,B,C"_s, 1, 3);
    EXPECT_EQ(grid.rowText(0), u"A\tB\tB\tB\tC"_s);
}

TEST_F(GridsTest, ColumnsFitTheirWidestTextAndTheGrid) {
    ui::FlexGrid grid(&m_form);
    grid.setWidth(400);
    SetupGridColumns(&grid, u"2AL,9AL,2AL,0AL"_s, u"A,B,A long caption,D"_s);
    FillGridFromRows({u"a text that is wider\t1\t1\tx"_s, u"x\t2\t2\tx"_s}, &grid);
    // Captions count like cells, so column 2 grows for its long caption. Column 3 stays hidden
    // although its cells hold text, and the others together leave at least 20 of the 400 pixels
    // free.
    AutoFitGridColumns(&grid, {1}, 1);
    EXPECT_GT(grid.colWidth(0), grid.textWidth(u"a text that is wider"_s));
    EXPECT_GT(grid.colWidth(2), grid.textWidth(u"A long caption"_s));
    EXPECT_EQ(grid.colWidth(3), 0);
    EXPECT_LE(grid.colWidth(0) + grid.colWidth(1) + grid.colWidth(2), 380);
}

TEST_F(GridsTest, OwnerDrawnGridsHaveTheirTitlesAbove) {
    ui::DrawGrid grid(&m_form);
    ui::TitleGrid titles(&m_form);
    // Puts the mark ^ behind the caption of column 1.
    titles.setTag(u"1"_s);
    // The result holds the alignments L, R and C as 0, 1 and 2. The hidden last column gives 0 in
    // spite of its R.
    EXPECT_EQ(SetupOwnerDrawGridColumns(&grid, u"4AL,4NR,4AC,0NR"_s, &titles, u"A,B,C,D"_s, true),
              QList<int>({0, 1, 2, 0}));
    EXPECT_EQ(titles.rowText(0), u"A\tB ^\tC\tD"_s);
    EXPECT_EQ(titles.colWidth(1), grid.colWidth(1));
}

TEST_F(GridsTest, FillsUpToTheLimitAndTellsWhenThereIsMore) {
    ui::DrawGrid grid(&m_form);
    grid.setCols(1);
    FillGridFromRows(QStringList(1600, u"x"_s), &grid);
    EXPECT_TRUE(m_shown.texts.isEmpty());
    // Begins the second fill with an empty grid, so that the count below comes from it alone.
    grid.setRows(0);
    // Exactly 1600 rows passed without a message. One more is left out, and the user is told the
    // limit once.
    FillGridFromRows(QStringList(1601, u"x"_s), &grid);
    EXPECT_EQ(grid.rows(), 1600);
    ASSERT_EQ(m_shown.texts.size(), 1);
    EXPECT_TRUE(m_shown.texts[0].contains(u"1600"_s));
}

TEST_F(GridsTest, LongFillsLeaveTheFormUsable) {
    ui::FlexGrid grid(&m_form);
    ui::TextBox entry(&m_form);
    m_form.showModeless();
    entry.setFocus();
    SetupGridColumns(&grid, u"4AL"_s, u"A"_s);
    QStringList rows(2500, u"x"_s);
    // Runs as soon as the fill lets events through and empties its source halfway. All 2500 rows
    // must arrive nevertheless, so the fill can't depend on the caller's list staying as it was.
    QTimer::singleShot(0, &grid, [&] { rows.clear(); }); // news for the window arrive meanwhile
    FillGridFromRowsWithProgress(&m_form, rows, &grid);
    // Proves that events were handled during the fill; otherwise the timer would not have run yet.
    EXPECT_TRUE(rows.isEmpty());
    EXPECT_EQ(grid.rows(), 2501);
    EXPECT_EQ(grid.fixedRows(), 1);
    EXPECT_TRUE(m_form.enabled());
    // The focus of a text box sits in an inner widget, hence the comparison with the proxy.
    EXPECT_EQ(m_form.focusWidget(), entry.focusProxy()) << "keys go where they went before";
    EXPECT_TRUE(grid.redraw());
}

TEST_F(GridsTest, NewRowsKeepTheOrder) {
    ui::FlexGrid grid(&m_form);
    SetupGridColumns(&grid, u"4AL,4AL,4NR"_s, u"Id,Name,No"_s);
    // The captions are row 0, so these rows are 1 to 4.
    FillGridFromRows({u"1\tB\t1"_s, u"2\tD\t1"_s, u"3\tD\t5"_s, u"4\tF\t1"_s}, &grid);
    const auto insertRow = [&](const NewRow &row) { return FindGridInsertRow(&grid, row); };
    // E belongs behind both D and before F in row 4; Z comes behind the last row.
    EXPECT_EQ(insertRow({.key = u"9"_s, .sortColumn = 1, .sortValue = u"E"_s}), 4);
    EXPECT_EQ(insertRow({.key = u"9"_s, .sortColumn = 1, .sortValue = u"Z"_s}), 5);
    // As a number 10 is larger than 5 and goes to the end, while as text it would stand before 5.
    // The value 4 goes before the first larger number, the 5 in row 3.
    EXPECT_EQ(insertRow({.key = u"9"_s, .sortColumn = 2, .sortValue = u"10"_s, .sortKind = SortNumbers}), 5);
    EXPECT_EQ(insertRow({.key = u"9"_s, .sortColumn = 2, .sortValue = u"4"_s, .sortKind = SortNumbers}), 3);
    // A key that is there already counts wherever it stands.
    EXPECT_EQ(insertRow({.key = u"4"_s, .name = u"The product"_s, .sortColumn = 1, .sortValue = u"A"_s}), -1);
    EXPECT_EQ(m_shown.texts, QStringList({u"The product already exists."_s}));
    // With repeats allowed the key is not looked up, and A goes before B, right below the
    // captions.
    EXPECT_EQ(insertRow({.key = u"4"_s, .sortColumn = 1, .sortValue = u"A"_s, .repeatsAllowed = true}), 1);
}

TEST_F(GridsTest, ScrollsOnlyWhenNoSecondPressCanFollow) {
    ui::Form form(u"frmTest"_s);
    ui::FlexGrid grid(&form);
    grid.resize(200, 200);
    grid.setCols(1);
    grid.setColWidth(0, 200);
    grid.setRows(100);
    form.resize(300, 300);
    form.show();
    // The first of two presses already calls this. If the grid scrolled at once, the second press
    // would hit another row at the same spot.
    QObject::connect(&grid, &ui::Widget::clicked, [&] { VarnekUti::KeepGridRowInView(&grid); });
    // The view starts at row 1 below the fixed row, so the number of visible rows is also the
    // index of the lowest one.
    const int lowest = grid.visibleRows();
    hand::Finger finger(hand::Panel::Mouse);
    finger.pressTwice(grid, grid.cellRect(lowest, 0).center());
    EXPECT_EQ(grid.row(), lowest);
    EXPECT_EQ(grid.topRow(), 1);
    // Once no second press can follow, the grid scrolls until the row below is in view, and the
    // selection stays where it was.
    EXPECT_TRUE(hand::waitUntil([&] { return grid.isRowVisible(lowest + 1); }));
    EXPECT_EQ(grid.row(), lowest);
}

TEST_F(GridsTest, NumbersRows) {
    ui::DrawGrid grid(&m_form);
    grid.setCols(3);
    grid.addItems({u"P"_s, u"Q"_s});
    // The numbers start at 0, have five digits and replace the texts that addItems put into column
    // 0.
    RenumberGridRows(&grid, 0, 1);
    EXPECT_EQ(column(grid, 0), QStringList({u"00000"_s, u"00001"_s}));
    EXPECT_EQ(grid.cellText(0, 1), u"Y"_s);
}

TEST_F(GridsTest, ListsAreSearchedByCode) {
    ui::ComboBox combo(&m_form);
    // Code and name are joined by a hyphen and a third part is not shown. A row without a tab
    // stands as it is.
    FillListFromRows({u"123\tLong\tx"_s, u"12\tShort"_s, u"alone"_s}, &combo);
    EXPECT_EQ(combo.list(0), u"123-Long"_s);
    EXPECT_EQ(combo.list(2), u"alone"_s);
    // The whole code is compared: 123 also begins with 12 but is passed over.
    EXPECT_EQ(FindCodeItem(u"12"_s, &combo, false), 1);
    // Here the beginning of the shown text is enough, so al finds alone.
    EXPECT_TRUE(SelectListItem(u"al"_s, &combo, false));
    // This failed search keeps the selection at 2, whereas the failed SelectCodeItem below clears
    // it.
    EXPECT_FALSE(SelectListItem(u"missing"_s, &combo, true));
    EXPECT_EQ(combo.listIndex(), 2);
    EXPECT_FALSE(SelectCodeItem(u"missing"_s, &combo, false));
    EXPECT_EQ(combo.listIndex(), -1);
}

// A grid with both bars over its edges, as windows describe it.
class GridBarsTest : public GridsTest {
protected:
    GridBarsTest() {
        m_grid.moveTo(0, 0, 300, 200);
        m_grid.setCols(2);
        // Ten rows of 20 fill the height of 200 exactly, which the numbers in the tests below rely
        // on.
        m_grid.setDefaultRowHeight(20);
        m_horizontal.setHeight(24);
        m_vertical.setWidth(24);
    }
    void sync() { modGUI_Uti::SyncGridScrollBars(&m_grid, nullptr, &m_horizontal, &m_vertical); }

    ui::ListGrid m_grid{&m_form};
    ui::ScrollBar m_horizontal{Qt::Horizontal, &m_form};
    ui::ScrollBar m_vertical{Qt::Vertical, &m_form};
};

TEST_F(GridBarsTest, BarsTakeRoomOnceAndGiveItBack) {
    FillGridFromRows(QStringList(30, u"x"_s), &m_grid);
    sync();
    // The second call must find the bar's room already taken: 300 - 24 = 276, not 252. The bar
    // runs to 20, since 30 rows less the 10 in view can be scrolled.
    sync();
    EXPECT_EQ(m_grid.width(), 276);
    EXPECT_EQ(m_vertical.left(), 276);
    EXPECT_EQ(m_vertical.max(), 20);
    EXPECT_EQ(m_grid.height(), 200);
    // Now the columns are wider than 276, so the lower bar takes its 24 from the height: 200 - 24
    // = 176.
    m_grid.setColWidth(0, 250);
    sync();
    EXPECT_EQ(m_grid.height(), 176);
    EXPECT_EQ(m_horizontal.top(), 176);
    m_grid.setColWidth(0, 50);
    // Three rows and narrow columns need no bar, and the grid returns to its full size, which has
    // to be remembered for that.
    m_grid.setRows(3);
    sync();
    EXPECT_EQ(m_grid.size(), QSize(300, 200));
}

TEST_F(GridBarsTest, ConnectedBarsComeAndGoByThemselves) {
    modGUI_Uti::ConnectGridBars(&m_grid, nullptr, &m_horizontal, &m_vertical);
    m_form.showModeless();
    const auto expect = [&](const char *what, QSize grid, bool horizontal, bool vertical) {
        // The bars follow a change only when events are handled, so the results can't be read
        // before this.
        QCoreApplication::processEvents();
        EXPECT_EQ(m_grid.size(), grid) << what;
        EXPECT_EQ(m_horizontal.visible(), horizontal) << what;
        EXPECT_EQ(m_vertical.visible(), vertical) << what;
    };
    expect("empty", {300, 200}, false, false);
    FillGridFromRows(QStringList(30, u"x"_s), &m_grid);
    expect("many rows", {276, 200}, false, true);
    // Goes to the end of the list. The second bar then leaves room for 8 whole rows instead of 10,
    // so the last possible top row moves down and the view must move with it.
    m_grid.setTopRow(29);
    m_grid.setColWidth(0, 250);
    expect("wide, too", {276, 176}, true, true);
    EXPECT_EQ(m_grid.topRow(), m_grid.lastTopRow()) << "the end stays in view";
    // The other direction: moving a bar scrolls the grid.
    m_vertical.setValue(5);
    m_horizontal.setValue(1);
    EXPECT_EQ(m_grid.topRow(), 5);
    m_grid.addItem(u"y"_s);
    expect("one row more", {276, 176}, true, true);
    EXPECT_EQ(m_grid.leftCol(), 1) << "nobody loses his place";
    // The bars vanish with their grid, but its size stays reduced until it is shown again.
    m_grid.setVisible(false);
    expect("hidden", {276, 176}, false, false);
    // Changed while hidden: the bars must be worked out anew when the grid is shown.
    m_grid.clear();
    m_grid.setColWidth(0, 50);
    m_grid.setVisible(true);
    expect("shown without rows", {300, 200}, false, false);
}

TEST_F(GridBarsTest, ANewRowComesIntoViewBeforeTheBarKnowsIt) {
    modGUI_Uti::ConnectGridBars(&m_grid, nullptr, &m_horizontal, &m_vertical);
    m_form.showModeless();
    FillGridFromRows(QStringList(30, u"x"_s), &m_grid);
    QCoreApplication::processEvents();
    m_grid.setTopRow(5);
    m_grid.addItem(u"new"_s);
    // Called before events run, while the bar still has its range for 30 rows. That old range must
    // neither stop the grid now nor pull it back when the bar catches up.
    m_grid.ensureRowVisible(m_grid.rows() - 1);
    EXPECT_TRUE(m_grid.isRowVisible(m_grid.rows() - 1));
    QCoreApplication::processEvents();
    EXPECT_TRUE(m_grid.isRowVisible(m_grid.rows() - 1));
}

TEST_F(GridsTest, OldestSelectionsGoFirst) {
    ui::ListBox list(&m_form);
    list.setMultiSelect(true);
    list.addItems({u"a"_s, u"b"_s, u"c"_s});
    for (int i = 0; i < 3; ++i)
        list.setSelected(i, true);
    QStringList stamps{u"20240101100500"_s, u"20240101100000"_s, u"20240101100500"_s};
    // Three are selected and two allowed. The second has the oldest stamp, so it loses its
    // selection and its stamp.
    modGUI_Uti::LimitListSelection(&list, 2, stamps);
    EXPECT_EQ(modGUI_Uti::SelectedListTexts(&list, 9), QStringList({u"a"_s, u"c"_s}));
    EXPECT_EQ(stamps[1], QString());

    // What is touched stays, also within a second.
    stamps = {u"99990101000000"_s, QString(), QString()};
    // This leaves a, with a stamp far ahead, and b, which is selected without a stamp. A missing
    // stamp counts as touched just now, so b stays even against the year 9999.
    list.setSelected(2, false);
    list.setSelected(1, true);
    modGUI_Uti::LimitListSelection(&list, 1, stamps);
    EXPECT_EQ(modGUI_Uti::SelectedListTexts(&list, 9), QStringList({u"b"_s}));
}

TEST_F(GridsTest, LabelsOpenAndClose) {
    ui::Label label(&m_form);
    label.setHeight(20);
    // Switches between one row and three: 20 opens to 3 * 20 = 60 and the next call closes it. A
    // height in between, such as 31, counts as open and closes.
    modGUI_Uti::SetHeightByRows(&label, 20, 3);
    EXPECT_EQ(label.height(), 60);
    modGUI_Uti::SetHeightByRows(&label, 20, 3);
    EXPECT_EQ(label.height(), 20);
    label.setHeight(31);
    modGUI_Uti::SetHeightByRows(&label, 20, 3);
    EXPECT_EQ(label.height(), 20);
}
