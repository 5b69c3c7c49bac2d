// Entries of screens for ids, products and periods, and what is offered to choose from.
#include "app/choices.h"
#include "app/periodEntries.h"
#include "app/productEntries.h"
#include "app/typedIds.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "data/people/Pers.h"
#include "platform/ui/Label.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

class EntriesTest : public DatabaseTest {
protected:
    EntriesTest() { useTexts(); }

    ShownMessages shown;
    // form is declared before the controls and so is destroyed after them; a Qt parent that went
    // first would delete these members itself.
    ui::Form form{u"frmEntries"_s};
    ui::TextBox entry{&form};
    ui::TextBox second{&form};
    ui::Label label{&form};
};

// The checks for machines and areas return true when something is wrong, whereas
// ValidateOperatorList returns true when the list is good, so their results must not be read
// alike.
TEST_F(EntriesTest, ListsOfIdsMustBeKnown) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2');INSERT INTO z9pers (Id) VALUES ('ANA'),('BEN')"_s);
    entry.setText(u"M1, M2"_s);
    EXPECT_FALSE(modMain::ValidateMachineList(&entry));
    EXPECT_EQ(entry.text(), u"M1,M2"_s);
    // The empty id between the two commas counts as an unknown machine, hence the double space in
    // the message.
    entry.setText(u"M1,,M2"_s);
    EXPECT_TRUE(modMain::ValidateMachineList(&entry));
    EXPECT_TRUE(modMain::ValidateLineList(&entry));
    EXPECT_EQ(shown.texts, QStringList({u"Machine  does not exist."_s, u"Area M1 does not exist."_s}));
    entry.setText({});
    EXPECT_FALSE(modMain::ValidateLineList(&entry));

    // An empty list or an unknown id leaves persons as it was. A good list is written back in
    // order, without spaces and duplicates: "BEN, ana ,ANA" becomes "ANA,BEN".
    QString persons = u"as before"_s;
    EXPECT_FALSE(modMain::ValidateOperatorList({}, persons));
    EXPECT_FALSE(modMain::ValidateOperatorList(u"ANA,EVA"_s, persons));
    EXPECT_EQ(persons, u"as before"_s);
    EXPECT_TRUE(modMain::ValidateOperatorList(u"BEN, ana ,ANA"_s, persons));
    EXPECT_EQ(persons, u"ANA,BEN"_s);
}

// The result tells three things apart: the type of the product found, NoProduct when there is none
// that fits, and nullopt when the query failed.
TEST_F(EntriesTest, ATypedProductShowsItsDescription) {
    database().run(u"INSERT INTO z9prod (Id,Desc_en,ProdType,InPct) VALUES ('S1','Splinters',1,1)"_s);
    program().person.Lang = u"en"_s;
    const modMain::ProductEntry product{&entry, &label};
    entry.setText(u"s1"_s);
    quint8 inPercent = 0;
    EXPECT_EQ(modMain::ValidateProductInput(product, {}, &inPercent), modMain::Scrap);
    EXPECT_EQ(entry.text() + label.caption() + QString::number(inPercent), u"S1Splinters1"_s);
    EXPECT_EQ(label.backColor(), modCommon::PresentColor(modCommon::RED));
    EXPECT_EQ(entry.backColor(), label.backColor());
    // S1 exists but is scrap, so a filter for good products refuses it and the label goes back to
    // its prompt.
    EXPECT_EQ(modMain::ValidateProductInput(product, {.prodType = modMain::GoodProduct}), modMain::NoProduct);
    EXPECT_EQ(label.caption(), u"Click to select"_s);
    EXPECT_EQ(label.backColor(), modCommon::PresentColor(21));
    // Without the table, queries for products fail. An empty entry is decided before any query and
    // still gives NoProduct. EXPECT goes on after a failure, so the renaming back below is reached
    // in either case.
    database().run(u"RENAME TABLE z9prod TO away"_s);
    EXPECT_EQ(modMain::ValidateProductInput(product, {}), std::nullopt);
    EXPECT_EQ(modMain::ValidateProductInput(product, {.useMachineRelation = true}), std::nullopt);
    entry.setText({});
    EXPECT_EQ(modMain::ValidateProductInput(product, {}), modMain::NoProduct) << "nobody was asked";
    database().run(u"RENAME TABLE away TO z9prod"_s);
}

TEST_F(EntriesTest, PeriodsAreWholeDaysWithoutTimes) {
    ui::TextBox fromTime(&form), toTime(&form);
    const modMain::PeriodEntries entries{&entry, &second, &fromTime, &toTime};
    entry.setText(u"29/02/2024"_s);
    second.setText(u"01/03/2024"_s);
    QString from, to;
    modMain::SetPeriodDayBounds(false, entries, from, to);
    EXPECT_EQ(from + u' ' + to, u"20240229000000 20240301235959"_s);
    fromTime.setText(u"08:15"_s);
    // An empty date leaves its bound alone: to still has the value of the first call.
    second.setText({});
    modMain::SetPeriodDayBounds(false, entries, from, to);
    EXPECT_EQ(from + u' ' + to, u"20240229081500 20240301235959"_s);

    modMain::SetPeriodCaption(u"20240229080000"_s, u"20240229160000"_s, &label);
    EXPECT_EQ(label.caption(), u"29/02/2024 08:00 -> 16:00"_s);
    modMain::SetDateControlValue(u"29/02/2024 08:00:01"_s, &entry, &second, true);
    EXPECT_EQ(entry.text() + u' ' + second.text(), u"29/02/2024 08:00:01"_s);
    modMain::SetDateControlValue(u" "_s, &entry, &second, true);
    EXPECT_EQ(entry.text() + second.text(), QString());
}

TEST_F(EntriesTest, Choices) {
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M-1','Mill');"
                   "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('A','M-1')"_s);
    program().person.Id = u"A"_s;
    program().person.Roles = qint64(1) << Pers::SuperAdministrator;
    ui::ComboBox list(&form);
    // The ids run parallel to the list. They are needed because M-1 contains a hyphen itself and
    // could not be cut reliably from M-1-Mill.
    const QStringList ids = modGUI_Uti::FillMachineSelector(&list);
    ASSERT_EQ(list.listCount(), 2);
    EXPECT_EQ(list.list(1) + u' ' + ids.value(1), u"M-1-Mill M-1"_s);
    modGUI_Uti::LoadGridTypes(&list);
    EXPECT_EQ(list.listCount(), 3);
    modGUI_Uti::FillAutoCtrlPeriodList(&list, false);
    EXPECT_EQ(list.listCount(), 260);
    EXPECT_EQ(list.list(6), u"2 Monthly"_s);
    modGUI_Uti::FillTaskTypeList(&list, false);
    EXPECT_EQ(list.listCount(), 4);

    ui::ListBox several(&form);
    several.setMultiSelect(true);
    several.addItems({u"a"_s, u"b"_s, u"c"_s});
    // x is not in the list and is skipped; the selection is read in list order, whatever the order
    // asked for.
    VarnekUti::SelectListItems(&several, u"c,x,a"_s);
    EXPECT_EQ(VarnekUti::GetListSelection(&several), u"a,c"_s);
    VarnekUti::ClearListSelection(&several);
    EXPECT_EQ(VarnekUti::GetListSelection(&several), QString());
}

TEST_F(EntriesTest, TheNeighbourOfTheCurrentRowCanBeSeen) {
    ui::FlexGrid grid(&form);
    grid.resize(200, 200);
    grid.setRows(100);
    const int inView = grid.visibleRows();
    grid.setTopRow(10);
    grid.setRow(10);
    // Row 10 is at the top with row 9 hidden above it, so the grid scrolls up by one.
    VarnekUti::KeepGridRowInView(&grid);
    EXPECT_EQ(grid.topRow(), 9);
    // Walks down to the foot of the view and beyond; each time the row below must be visible.
    for (int row = 10; row < 10 + inView; ++row) {
        grid.setRow(row);
        VarnekUti::KeepGridRowInView(&grid);
        EXPECT_TRUE(grid.isRowVisible(row + 1)) << row;
    }
    grid.setTopRow(1);
    grid.setRow(1);
    VarnekUti::KeepGridRowInView(&grid);
    EXPECT_EQ(grid.topRow(), 1);
}
