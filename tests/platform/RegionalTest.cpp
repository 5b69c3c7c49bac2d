/*
 * Checks the conversions between text and bytes, and the reading and writing of numbers and dates
 * as people type them. The number tests run twice, once with a comma and once with a point as
 * decimal symbol. That symbol is shared state, which the fixture sets before each run and resets
 * afterwards, so that other tests do not inherit it.
 */
#include "platform/regional.h"
#include "platform/codepage.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(CodePage, EveryByteSurvivesTheWayToTextAndBack) {
    QByteArray all(256, Qt::Uninitialized);
    for (int i = 0; i < 256; ++i)
        all[i] = char(i);
    EXPECT_EQ(codepage::toBytes(codepage::toText(all)), all);
    // Byte 0x80 belongs to the euro sign, so the character U+0080 has no byte of its own and
    // becomes a question mark, like the Chinese one.
    EXPECT_EQ(codepage::toBytes(u"é€中\u0080"), "\xE9\x80??");

    const QString text = QString::fromUtf8("č?中\xC2\x81😀é");
    // Tries each possible split of the stream, including before the first and after the last byte.
    // fromWire() takes whole characters out of the buffer and leaves an incomplete one there, so
    // the rest can be appended and read without loss or repetition.
    for (qsizetype cut = 0; cut <= codepage::toWire(text).size(); ++cut) {
        QByteArray arrived = codepage::toWire(text).first(cut);
        QString read = codepage::fromWire(arrived);
        arrived += codepage::toWire(text).mid(cut);
        read += codepage::fromWire(arrived);
        EXPECT_EQ(read, text) << "cut at " << cut;
    }
}

class LocalForm : public testing::TestWithParam<QString> {
protected:
    void SetUp() override { localform::setDecimalSymbol(GetParam()); }
    void TearDown() override { localform::setDecimalSymbol({}); }
    // Expected texts are written with a point and converted here, so one table serves both
    // symbols.
    QString local(QString text) const { return text.replace(u'.', GetParam()); }
};
INSTANTIATE_TEST_SUITE_P(Symbols, LocalForm, testing::Values(u","_s, u"."_s));

TEST_P(LocalForm, ReadsNumbersWithEitherSymbol) {
    EXPECT_EQ(localform::toNumber(u" -12,5 "), -12.5);
    EXPECT_EQ(localform::toNumber(u"12.5"), 12.5);
    EXPECT_EQ(localform::toNumber(u"1E+20"), 1e20);
    // Some general number parsers accept nan, inf or 0x10; here they are no numbers, nor is a
    // value too large for a double such as 1e999.
    for (const auto *text : {u"", u"abc", u"1.2.3", u"nan", u"inf", u"0x10", u"1e999", u"5 5", u"٣"})
        EXPECT_FALSE(localform::toNumber(text)) << QString::fromUtf16(text).toStdString();
}

TEST_P(LocalForm, WritesTheShortestNumber) {
    // 0.1 + 0.2 is stored as 0.30000000000000004, so the shortest exact form would be too long.
    // Small values stay free of exponents, while 1e20 gets one.
    const std::pair<double, QString> cases[] = {{3, u"3"_s},
                                                {0.1 + 0.2, u"0.3"_s},
                                                {-2.5, u"-2.5"_s},
                                                {1234567.25, u"1234567.25"_s},
                                                {0.00001234, u"0.00001234"_s},
                                                {1e20, u"1E+20"_s}};
    for (const auto &[value, text] : cases)
        EXPECT_EQ(localform::numberText(value), local(text));
    // Widened to double, 0.1f is about 0.10000000149, and seven digits hide the tail. The next
    // line shows that the limit does not cost digits before the decimal symbol: all eight remain.
    EXPECT_EQ(localform::numberText(0.1f, 7), local(u"0.1"_s));
    EXPECT_EQ(localform::numberText(12345678.0f, 7), u"12345678"_s);
    // Three significant digits are enough at a glance, but whole digits are kept, so 12345.6 gives
    // 12346, not 12300. The tiny remainder of 0.1 + 0.2 - 0.3 shows as 0.
    for (const auto &[value, text] : {std::pair{12345.6, u"12346"_s}, std::pair{56.78, u"56.8"_s},
                                      std::pair{0.0004, u"0.0004"_s}, std::pair{0.1 + 0.2 - 0.3, u"0"_s}})
        EXPECT_EQ(localform::glanceText(value), local(text));
}

TEST_P(LocalForm, RoundsFixedDecimalsAsPeopleDo) {
    // The double nearest to 1.005 lies slightly below it, so rounding the stored value would give
    // 1.00. Halves go away from zero, as -2.5 shows, and a result of zero loses its minus sign.
    EXPECT_EQ(localform::fixedText(1.005, 2), local(u"1.01"_s));
    EXPECT_EQ(localform::fixedText(2.5, 0), u"3"_s);
    EXPECT_EQ(localform::fixedText(-2.5, 0), u"-3"_s);
    EXPECT_EQ(localform::fixedText(-0.001, 2), local(u"0.00"_s));
    EXPECT_EQ(localform::fixedText(999999999999.123, 3), local(u"999999999999.123"_s));
    // Digits beyond the precision of a double are filled with zeros; printing the stored value
    // would end in 1.
    EXPECT_EQ(localform::fixedText(12.3, 15), local(u"12.300000000000000"_s));
    EXPECT_EQ(localform::fixedText(0.0000123, 15), local(u"0.000012300000000"_s));
    // The thousands separator is whichever of the two symbols is not the decimal one.
    const QString grouped = GetParam() == u"," ? u"1.234.567,0"_s : u"1,234,567.0"_s;
    EXPECT_EQ(localform::fixedText(1234567, 1, localform::Grouping::Thousands), grouped);
}

TEST(LocalDate, ReadsWhatPeopleTypeAndWritesOneForm) {
    // The day comes before the month unless the year leads. A time alone falls on 30/12/1899, day
    // zero of the date serial numbers, and 12:30 AM is half past midnight. The time is written
    // only where one was typed.
    const std::pair<QString, QString> cases[] = {{u"05/03/2024"_s, u"05/03/2024"_s},
                                                 {u"5.3.24"_s, u"05/03/2024"_s},
                                                 {u"2024-03-05 9:07"_s, u"05/03/2024 09:07:00"_s},
                                                 {u"05/03/2024 12:30 AM"_s, u"05/03/2024 00:30:00"_s},
                                                 {u"05/03/2024 2:30:15 pm"_s, u"05/03/2024 14:30:15"_s},
                                                 {u"14:30"_s, u"30/12/1899 14:30:00"_s},
                                                 {u"31/12/35"_s, u"31/12/2035"_s}};
    for (const auto &[typed, written] : cases) {
        const auto date = localform::toDate(typed);
        // Has to stop the test here, since the next line dereferences the result.
        ASSERT_TRUE(date) << typed.toStdString();
        EXPECT_EQ(localform::dateText(*date), written);
    }
    // Impossible days and hours, a missing year, mixed separators and a day of three digits are
    // refused rather than guessed at.
    for (const auto *text :
         {u"", u"31/02/2024", u"5/3", u"05/03/2024 25:00", u"05/03-2024", u"123/03/2024", u"12"})
        EXPECT_FALSE(localform::toDate(text)) << QString::fromUtf16(text).toStdString();
}
