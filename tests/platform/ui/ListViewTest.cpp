/*
 * Drives a list through presses on its column headings and checks the order of the rows and which
 * record stays selected. The column callbacks read one shared vector by reference, so the test
 * changes that vector first and then tells the list. Column 0 brings its own comparison of the
 * numbers, while column 1 has none and is ordered by its text.
 */
#include "platform/ui/ListView.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ListView, SortsByTheValuesBehindTheCells) {
    std::vector<int> numbers{10, 9, 100};
    ui::ListView list;
    list.resize(300, 200);
    list.setColumns({{.caption = u"Number"_s,
                      .width = 100,
                      .text = [&](int record) { return QString::number(numbers[size_t(record)]); },
                      .isBefore = [&](int a, int b) { return numbers[size_t(a)] < numbers[size_t(b)]; }},
                     {.caption = u"Name"_s, .width = 100, .text = [&](int record) {
                          return u"n%1"_s.arg(numbers[size_t(record)]);
                      }}});
    list.showRecords(3);
    const auto shown = [&] {
        QStringList texts;
        for (int row = 1; row < list.rows(); ++row)
            texts << list.shownText(row, 0);
        return texts.join(u' ');
    };
    EXPECT_EQ(shown(), u"10 9 100"_s);
    list.selectRecord(2);
    hand::click(list, {20, 5});
    EXPECT_EQ(shown(), u"9 10 100"_s);
    hand::click(list, {20, 5});
    EXPECT_EQ(shown(), u"100 10 9"_s);
    EXPECT_EQ(list.record(), 2) << "the selection goes with its record";
    numbers.push_back(50);
    list.appendRecords(1);
    // Appending doesn't sort: 50 waits at the end until sortBy repeats the current order.
    EXPECT_EQ(shown(), u"100 10 9 50"_s);
    list.sortBy(list.sortColumn(), list.sortAscending());
    EXPECT_EQ(shown(), u"100 50 10 9"_s);
    EXPECT_EQ(list.record(), 2);
    hand::click(list, {120, 5});
    EXPECT_EQ(shown(), u"10 100 50 9"_s) << "by the text";

    list.show();
    hand::Finger finger(hand::Panel::Touch);
    hand::Finger::rest();
    finger.down(list, {20, list.rowTop(1) + 5});
    // The records are replaced between press and release, so the release must not select the row
    // that now lies under the finger.
    numbers = {1, 2, 3};
    list.showRecords(3);
    finger.up();
    EXPECT_EQ(list.record(), -1) << "nobody has pressed one of the new records";
}
