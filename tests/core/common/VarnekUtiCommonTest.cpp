/*
 * Checks the common helpers for stamps, date texts, typed values, conditions, bit sets, numbers,
 * letter codes and reply times. Most tests are tables of inputs with expected results that include
 * the edge cases: overflow, empty text, days and hours out of range. A few helpers rely on state
 * that outlives a call, such as the frozen clock, the program's own time, the decimal symbol and
 * the last letter code. Tests that change the clock or the symbol put them back at their end.
 */
#include "core/common/VarnekUtiCommon.h"
#include "core/common/Regional.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace {

QDateTime at(int year, int month, int day, int hour = 0, int minute = 0, int second = 0) {
    return QDateTime(QDate(year, month, day), QTime(hour, minute, second), Qt::UTC);
}

} // namespace

TEST(Stamps, StandForDates) {
    const QDateTime date = at(2024, 3, 5, 9, 7, 2);
    EXPECT_EQ(DateToStamp(date), u"20240305090702");
    EXPECT_EQ(DateToDayStamp(date), u"20240305");
    EXPECT_EQ(DateToTimeText(date), u"09:07:02");

    // Parts out of range carry over: month 13 is January of the next year, day 0 the last day of
    // the month before, hour 24 the next midnight. Twelve digits count for their day only, and an
    // unreadable stamp gives the empty date.
    const std::pair<QString, QDateTime> cases[] = {
        {u"20240305090702"_s, date},         {u"20240305"_s, at(2024, 3, 5)},
        {u"202403050907"_s, at(2024, 3, 5)}, {u"20241301"_s, at(2025, 1, 1)},
        {u"20240300"_s, at(2024, 2, 29)},    {u"20240305240000"_s, at(2024, 3, 6)},
        {u""_s, clockwork::emptyDate()},     {u"no stamp"_s, clockwork::emptyDate()}};
    for (const auto &[stamp, expected] : cases)
        EXPECT_EQ(StampToDate(stamp), expected) << stamp.toStdString();
}

TEST(Stamps, OfNowFollowTheProgramsClockButCountTheComputersMilliseconds) {
    clockwork::freezeAt(at(2024, 3, 5, 0, 0, 5).addMSecs(123));
    // The program's clock now runs one hour ahead of the computer's.
    Regional::SetNow(at(2024, 3, 5, 1, 0, 5));
    // The stamp shows the program's time, 01:00:05, but its last digits are the 5123 milliseconds
    // of the computer's clock at 00:00:05.123. Counted from the program's midnight they would be
    // 3605123.
    EXPECT_EQ(GetNowStampMs(), u"202403050100055123");
    Regional::SetNow(at(2011, 12, 31));
    EXPECT_EQ(GetNowStamp(), u"20240305010005") << "a time that cannot be now is ignored";
    // Setting the program's clock to the computer's time takes the hour back, so that later tests
    // do not inherit it.
    Regional::SetNow(clockwork::localNow());
    clockwork::unfreeze();
}

TEST(DateTexts, AreReadDayFirstWithTheirTime) {
    // 12:30 PM stays 12:30 and 12:30 am becomes 0:30. A text with only a time falls on 30 December
    // 1899, the day zero of these dates.
    const std::pair<QString, QDateTime> cases[] = {{u" 05/03/2024 "_s, at(2024, 3, 5)},
                                                   {u"5/3/24 8:15 PM"_s, at(2024, 3, 5, 20, 15)},
                                                   {u"05/03/2024 12:30 PM"_s, at(2024, 3, 5, 12, 30)},
                                                   {u"05/03/2024 12:30 am"_s, at(2024, 3, 5, 0, 30)},
                                                   {u"2024-03-05 10:20"_s, at(2024, 3, 5, 10, 20)},
                                                   {u"2024/03/05 08:15"_s, at(2024, 3, 5, 8, 15)},
                                                   {u"08:15"_s, at(1899, 12, 30, 8, 15)},
                                                   {u""_s, clockwork::emptyDate()}};
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(ParseDateText(text, true), expected) << text.toStdString();
    EXPECT_THROW(ParseDateText(u"tomorrow", true), RunTimeError);
    // The time replaces the 23 hours of the date instead of being added to them, and 24:30 reaches
    // into the next day.
    EXPECT_EQ(DateWithTimeText(at(2024, 3, 5, 23), u"24:30"), at(2024, 3, 6, 0, 30));
}

TEST(IsValidValue, ChecksEachType) {
    struct Case {
        int type;
        QStringList valid;
        QStringList invalid;
    };
    // Each entry has a type, texts it must accept and texts it must refuse. A time needs two
    // digits for its minutes, and types with and without seconds do not accept each other's texts.
    // The last port has too many digits for 32 bits and must not wrap round into the range. An
    // address needs a dot behind its @. The unknown type 99 takes anything but an empty text.
    const Case cases[] = {
        {NumberValue, {u"12,5"_s, u"-12.5"_s, u"1.234,56"_s, u"1,234,567"_s}, {u""_s, u"12a"_s, u"-"_s}},
        {DigitsValue, {u"007"_s}, {u""_s, u"-1"_s, u"1.0"_s}},
        {DateValue, {u"05/03/2024"_s}, {u"05/03/2024 10:00"_s, u"31/02/2024"_s}},
        {TimeValue,
         {u"7:05"_s, u"23:59"_s},
         {u"24:00"_s, u"12:60"_s, u"12:5"_s, u"123:00"_s, u":30"_s, u"12:30:00"_s}},
        {TextValue, {u""_s, u"x"_s}, {}},
        {IpAddressValue, {u"10.0.0.255"_s}, {u"10.0.0"_s, u"10.0.0.256"_s, u"10.0.0.-1"_s, u"10.0.0."_s}},
        {TimeWithSecondsValue, {u"08:15:30"_s}, {u"08:15"_s, u"08:15:"_s}},
        {PairListValue, {u"a=1,b=2"_s}, {u"a=1,b"_s}},
        {DateTimeValue, {u"05/03/2024 10:20"_s}, {u"05/03/2024"_s, u"10:20"_s, u"05/03/2024 10:20:30"_s}},
        {DateTimeWithSecondsValue, {u"05/03/2024 10:20:30"_s}, {u"05/03/2024 10:20"_s}},
        {MacAddressValue,
         {u"00:1a:2B:3c:4D:ff"_s},
         {u"00:1a:2B:3c:4D"_s, u"00:1a:2B:3c:4D:gg"_s, u"00:1a:2B:3c:4D:"_s}},
        {PercentValue, {u"12,5 % "_s, u"50"_s}, {u"%"_s, u"a%"_s}},
        {PortValue, {u"1"_s, u"65535"_s}, {u"0"_s, u"65536"_s, u"80a"_s, u"99999999999"_s}},
        {EMailValue, {u"a@b.c"_s}, {u"a.b"_s, u"a.b@c"_s}},
        {99, {u"anything"_s}, {u""_s}},
    };
    // The results must not depend on the computer's symbol, so the whole table runs under both.
    for (const QString &symbol : {u","_s, u"."_s}) {
        localform::setDecimalSymbol(symbol);
        for (const Case &one : cases) {
            for (const QString &text : one.valid)
                EXPECT_TRUE(IsValidValue(text, one.type)) << one.type << " " << text.toStdString();
            for (const QString &text : one.invalid)
                EXPECT_FALSE(IsValidValue(text, one.type)) << one.type << " " << text.toStdString();
        }
    }
    localform::setDecimalSymbol({});

    // Given a text it can change, the check also strips the percent sign and the blanks, so that
    // the caller goes on with the bare number.
    QString typed = u"12,5 % "_s;
    EXPECT_TRUE(IsValidValue(typed, PercentValue));
    EXPECT_EQ(typed, u"12,5");
}

TEST(SplitCondition, TakesTheOperatorThatStandsFirst) {
    // The position decides, not the length: in Comment=a<=b the = comes first, and the rest is the
    // value, <= included. Where several operators begin at one place, as in Qty>=5, the longer one
    // is taken.
    const QStringList cases[] = {{u"Qty>=5"_s, u"Qty"_s, u">="_s, u"5"_s},
                                 {u"Comment=a<=b"_s, u"Comment"_s, u"="_s, u"a<=b"_s},
                                 {u"Id(RG)M1=2"_s, u"Id"_s, u"(RG)"_s, u"M1=2"_s}};
    for (const QStringList &one : cases) {
        const Condition condition = SplitCondition(one[0]);
        EXPECT_EQ(QStringList({condition.left, condition.operation, condition.right}), one.mid(1));
    }
    EXPECT_THROW(SplitCondition(u"Qty"_s), RunTimeError);
}

TEST(Words, MatchWithoutCase) {
    // With true, the text must begin with each of the words, which "Press One" does for "press"
    // and "Pr" but not for "one". With false, they may stand anywhere.
    EXPECT_TRUE(ContainsAllWords(u"Press One"_s, true, {u"press"_s, u"Pr"_s}));
    EXPECT_FALSE(ContainsAllWords(u"Press One"_s, true, {u"press"_s, u"one"_s}));
    EXPECT_TRUE(ContainsAllWords(u"Press One"_s, false, {u"press"_s, u"one"_s}));
}

TEST(BitSets, HoldUpTo63Bits) {
    // Fractions are cut off, not rounded: 5.7 gives the digits of 5. 0 has a digit of its own, but
    // 0.5 leaves none.
    EXPECT_EQ(NumberToBinaryText(5.7), u"101");
    EXPECT_EQ(NumberToBinaryText(0), u"0");
    EXPECT_EQ(NumberToBinaryText(0.5), u"");
    EXPECT_EQ(BinaryTextToNumber(u"101"), 5);
    // Bits count from 0: 5 is 101, so bits 0 and 2 are set.
    EXPECT_TRUE(IsBitSet(5, 2));
    EXPECT_FALSE(IsBitSet(5, 3));
    EXPECT_FALSE(IsBitSet(-1, 3));
    EXPECT_EQ(SetBit(5, 4), 21);
    // A negative number counts as having no bits, so only bit 2, worth 4, is in the result.
    EXPECT_EQ(SetBit(-3, 2), 4);
    EXPECT_EQ(ClearBit(5, 0), 4);
    // Bits 62 and 0 together need a whole 64-bit integer; a double would lose the lowest one.
    const qint64 high = SetBit(1, 62);
    EXPECT_TRUE(IsBitSet(high, 62) && IsBitSet(high, 0));
    EXPECT_EQ(ClearBit(high, 62), 1);
    // Bit 63 would be the sign of a qint64.
    EXPECT_THROW(SetBit(0, 63), RunTimeError);
}

TEST(Numbers, AreClampedWrappedAndCoded) {
    EXPECT_EQ(ClampToInteger(40000), 32767);
    // The lower limit is -32767, not the -32768 that 16 bits would allow.
    EXPECT_EQ(ClampToInteger(-40000), -32767);
    EXPECT_EQ(ClampToInteger(2.5), 2);
    // The sum 2147484000 exceeds the largest 32-bit number, 2147483647, by 353, and that rest is
    // the result. A sum that is too low throws instead.
    EXPECT_EQ(AddWrapped(2147483000, 1000), 353);
    EXPECT_THROW(AddWrapped(-2147483647, -1000), RunTimeError);
    // 1295 is 35 * 36 + 35, the largest number with two digits. 0 gives no digit at all.
    EXPECT_EQ(ToBase36(1295), u"ZZ");
    EXPECT_EQ(ToBase36(1296), u"100");
    EXPECT_EQ(ToBase36(0), u"");
    EXPECT_EQ(PadLeft(u"7"_s, 3, u"0"_s), u"007");
    // The euro sign counts as 0x80, its byte in Windows-1252, not as its Unicode number 0x20AC.
    EXPECT_EQ(TextChecksum(u"é€"), 0xE9 + 0x80);
    // A checksum can be continued by handing in the sum of the text before.
    EXPECT_EQ(TextChecksum(u"b", TextChecksum(u"a")), TextChecksum(u"ab"));
    const SingleRange range = SingleMinMax({2, 7, -1});
    EXPECT_EQ(range.largest, 7);
    EXPECT_EQ(range.smallest, -1);
}

// The codes go on from wherever earlier calls left off, so the test takes its first code as it
// comes and expects it again after 17,576 calls.
TEST(LetterCodes, ComeRoundAfterAllWereUsed) {
    const QString first = NextLetterCode();
    QSet<QString> codes{first};
    for (int i = 1; i < 26 * 26 * 26; ++i)
        codes.insert(NextLetterCode());
    EXPECT_EQ(codes.size(), 26 * 26 * 26);
    EXPECT_EQ(NextLetterCode(), first);
}

TEST(ReplyTimes, ComeFromFixedColumns) {
    // A field is 30 characters wide: 14 digits of stamp and the milliseconds behind them, filled
    // up with blanks on the left.
    const auto field = [](int milliseconds) {
        return (u"20240305000005"_s + QString::number(milliseconds)).rightJustified(30);
    };
    // Behind 19 characters of heading come the fields for sent, answered and received, in this
    // order.
    const QString line = QString(19, u'h') + field(5123) + field(5180) + field(5250);
    const auto times = ParseReplyTimeFields(line);
    ASSERT_TRUE(times);
    // 5250 - 5123, the third field less the first.
    EXPECT_EQ(times->received.milliseconds - times->sent.milliseconds, 127);
    EXPECT_EQ(times->answered.stamp, u"20240305000005");
    EXPECT_EQ(times->answered.milliseconds, 5180);
    // Empty, cut off within the second field, two digits short at the end, and with letters among
    // the digits.
    for (const QString &damaged :
         {QString(), line.left(60), line.chopped(2), QString(line).replace(u'5', u'x')})
        EXPECT_FALSE(ParseReplyTimeFields(damaged));
}
