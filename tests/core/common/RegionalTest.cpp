/*
 * Checks how numbers and dates are read from text and written back, whatever decimal symbol the
 * computer uses. The number tests run once with a comma and once with a point as that symbol, and
 * reading must give the same values both times. The date tests turn day-first and other date texts
 * into stamps of digits and back.
 */
#include "core/common/Regional.h"
#include "platform/regional.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class RegionalNumbers : public testing::TestWithParam<QString> {
protected:
    void SetUp() override { localform::setDecimalSymbol(GetParam()); }
    // The symbol outlives a single test, so it is cleared for whatever runs next.
    void TearDown() override { localform::setDecimalSymbol({}); }
};
INSTANTIATE_TEST_SUITE_P(Symbols, RegionalNumbers, testing::Values(u","_s, u"."_s));

TEST_P(RegionalNumbers, TellDecimalsFromThousands) {
    // The # stands for the symbol in use. A separator that occurs once is the decimal one, even in
    // 1.234; one that repeats marks thousands; where both occur, the last is the decimal one. An
    // empty text becomes 0.
    const std::pair<QString, QString> cases[] = {
        {u"1.5"_s, u"1#5"_s},           {u"1.234"_s, u"1#234"_s},
        {u"1,234"_s, u"1#234"_s},       {u"1.234.567"_s, u"1234567"_s},
        {u"1,234,567"_s, u"1234567"_s}, {u"1,234.56"_s, u"1234#56"_s},
        {u"1.234,56"_s, u"1234#56"_s},  {u"1.234.567,8"_s, u"1234567#8"_s},
        {u"1234"_s, u"1234"_s},         {u""_s, u"0"_s}};
    // Each pair is copied, because replace changes the expected text in place.
    for (QString symbol = GetParam(); auto [text, converted] : cases)
        EXPECT_EQ(Regional::ConvertDecimalSymbol(text, symbol), converted.replace(u'#', symbol))
            << text.toStdString();
    EXPECT_EQ(Regional::ConvertToSQLDecimalSymbol(u"1,5"_s), u"1.5");
}

TEST_P(RegionalNumbers, AreReadWithoutEverFailing) {
    // A percent sign divides by 100. What is no number gives 0, and 1,2,3 is not taken for 123.
    const std::pair<QString, double> cases[] = {
        {u"12,5%"_s, 0.125}, {u"12.5"_s, 12.5}, {u"1.234,5"_s, 1234.5}, {u"abc"_s, 0},
        {u""_s, 0},          {u"%"_s, 0},       {u"1,2,3"_s, 0}};
    for (const auto &[text, value] : cases)
        EXPECT_EQ(Regional::CSafeDbl(text), value) << text.toStdString();
    // Too large for a float, so it gives 0 and not infinity.
    EXPECT_EQ(Regional::CSafeSng(u"1E+300"_s), 0);
    // Halves go to the even neighbour: 2.5 to 2, 3.5 to 4.
    EXPECT_EQ(Regional::CSafeLng(2.5), 2);
    EXPECT_EQ(Regional::CSafeLng(u"3,5"_s), 4);
    EXPECT_EQ(Regional::CSafeLng(u"x"_s), Regional::NoLng);
    // Too large for 32 bits gives the same NoLng as an unreadable text.
    EXPECT_EQ(Regional::CSafeLng(1e10), Regional::NoLng);
}

TEST_P(RegionalNumbers, ListsKeepTheirValues) {
    // 0.1 has no exact float, so the text must carry enough digits to read back the same value.
    const QList<float> numbers = {0.1f, 2, -3.25f};
    EXPECT_EQ(Regional::CSngSplit(Regional::CSngJoin(numbers, u";"_s), u";"_s), numbers);
    EXPECT_TRUE(Regional::CSngSplit({}, u";"_s).isEmpty());
}

TEST_P(RegionalNumbers, FormatFollowsTheUsersSymbol) {
    // 0.25 becomes 0.3, the zero before the symbol is dropped and the parentheses replace the
    // minus.
    EXPECT_EQ(Regional::SafeFormatNumber(-0.25, 1, {.leadingDigit = false, .parenthesesForNegative = true}),
              u'(' + GetParam() + u"3)"_s);
    // The user's own symbol goes before the computer's, so the comma is expected in both runs. The
    // empty one afterwards takes it back.
    Regional::UserDecimalSymbol(u","_s);
    EXPECT_EQ(Regional::SafeFormatNumber(1234.5, 1, {.groupDigits = true}), u"1234,5");
    Regional::UserDecimalSymbol({});
}

TEST(StandardDates, BecomeStamps) {
    // The day comes first unless the second number cannot be a month: 03/25/2024 is 25 March. With
    // the year in front, the month follows, with the same exception. Missing seconds become 00, a
    // two-digit year without a time gets six zeros, and a text that is no date, such as
    // 31/02/2024, comes back unchanged.
    const std::pair<QString, QString> cases[] = {{u"05/03/2024 10:20:30"_s, u"20240305102030"_s},
                                                 {u"05/03/2024 9:05"_s, u"20240305090500"_s},
                                                 {u"05/03/2024 2:30 PM"_s, u"20240305143000"_s},
                                                 {u"03/25/2024"_s, u"20240325"_s},
                                                 {u"2024/05/03"_s, u"20240503"_s},
                                                 {u"2024/25/03"_s, u"20240325"_s},
                                                 {u"5/3/24"_s, u"20240305000000"_s},
                                                 {u"20240305"_s, u"20240305"_s},
                                                 {u"a/b/c"_s, u"a/b/c"_s},
                                                 {u"05.03.2024 10:20"_s, u"20240305102000"_s},
                                                 {u"2024-03-05"_s, u"20240305"_s},
                                                 {u"05-03-24"_s, u"20240305000000"_s},
                                                 {u"31/02/2024"_s, u"31/02/2024"_s},
                                                 {u"in/out/both"_s, u"in/out/both"_s}};
    for (const auto &[text, stamp] : cases)
        EXPECT_EQ(Regional::StdDateToYYYYMMDDhhmmss(text), stamp) << text.toStdString();
    EXPECT_EQ(Regional::ToDateStd(u"20240305102030"_s), u"05/03/2024 10:20:30");
    EXPECT_EQ(Regional::ToDateStd(u"20240305102030"_s, true), u"05/03/2024");

    const auto parts = Regional::StdDateToParts(u"05/03/2024 10:20"_s);
    ASSERT_TRUE(parts);
    EXPECT_EQ(parts->year * 10000 + parts->month * 100 + parts->day, 20240305);
    EXPECT_EQ(parts->time, u"10:20");
    // Two parts or a month's name give no result instead of a guess.
    EXPECT_FALSE(Regional::StdDateToParts(u"05/03"_s));
    EXPECT_FALSE(Regional::StdDateToParts(u"05/March/2024"_s));
}
