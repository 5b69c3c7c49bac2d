#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace modCommon;

namespace {

QDateTime at(int month, int day, int hour = 0, int minute = 0) {
    return QDateTime(QDate(2024, month, day), QTime(hour, minute), Qt::UTC);
}

} // namespace

class NumberTexts : public testing::TestWithParam<QString> {
protected:
    void SetUp() override { localform::setDecimalSymbol(GetParam()); }
    void TearDown() override { localform::setDecimalSymbol({}); }
    QString local(QString text) const { return text.replace(u'.', GetParam()); }
};
INSTANTIATE_TEST_SUITE_P(Symbols, NumberTexts, testing::Values(u","_s, u"."_s));

TEST_P(NumberTexts, AreShortAndReadBack) {
    EXPECT_EQ(FormatNumberText(2.5), local(u"2.5"_s));
    EXPECT_EQ(FormatNumberText(10), u"10");
    EXPECT_EQ(FormatNumberText(1234.5678), local(u"1234.568"_s));
    EXPECT_EQ(FormatNumberText(0.125, true), local(u"12.5%"_s));
    EXPECT_EQ(FormatNumberText(0.0004F), local(u"0.0004"_s));
    EXPECT_EQ(FormatNumberText(1.5e-7), local(u"0.00000015"_s));
    EXPECT_EQ(FormatNumberText(0.1 + 0.2 - 0.3), u"0");
    EXPECT_EQ(ParseNumberText(local(u" 12.5 % "_s)), 0.125);
    EXPECT_EQ(ParseNumberText(u"abc"_s), 0);
}

TEST_P(NumberTexts, AreTrimmedCutAndWrittenOut) {
    EXPECT_EQ(TrimDecimals(9.999, 2), u"10");
    EXPECT_EQ(TrimDecimals(10.4, 0), u"10");
    EXPECT_EQ(TrimDecimals(2.5, 3), local(u"2.5"_s));
    EXPECT_EQ(TrimDecimals(1234.5, 15), local(u"1234.5"_s));
    EXPECT_EQ(TruncateDecimals(2.479, 2), local(u"2.47"_s));
    EXPECT_EQ(TruncateDecimals(-2.479, 2), local(u"-2.47"_s));
    EXPECT_EQ(TruncateDecimals(2.3, 2), local(u"2.3"_s));
    EXPECT_EQ(PlainNumberText(1.5e-7, 10), local(u"0.00000015"_s));
    EXPECT_EQ(PlainNumberText(1e20, 2), u"100000000000000000000");
}

TEST(Formulas, TakeValuesForQuotedNames) {
    EXPECT_EQ(FillQuotedNames(uR"("a"+"b"*a)"_s, u"a,b"_s, {u"7"_s}), u"7+0*a");
    EXPECT_EQ(FillQuotedNames(uR"("a" ^2-"a"/"b")"_s, u"a,b"_s, {u"-3"_s, u"4.71234E-04"_s}),
              u"(-3) ^2-(-3)/0.000471234");
    EXPECT_EQ(FillQuotedNames(uR"("a"+"b"+"c"+"d")"_s, u"a,b,c,d"_s,
                              {u"1.234,5"_s, u"1,234,567"_s, u"1.234"_s, u"31.12.2027"_s}),
              u"1234.5+1234567+1.234+31.12.2027");
}

TEST(Codes, SplitAtTheirLastDash) {
    EXPECT_EQ(SplitLastDashPart(u"A-B-C"_s).head, u"A-B");
    EXPECT_EQ(SplitLastDashPart(u"A-B-C"_s).tail, u"C");
    EXPECT_EQ(SplitLastDashPart(u"A"_s).head, u"A");
    EXPECT_EQ(SplitLastDashPart(u"A"_s).tail, u"");
}

TEST(Weeks, BeginWithTheYearAndOnTheirFirstDay) {
    constexpr int sunday = 0, monday = 1;
    EXPECT_EQ(modCommon::GetWeekNumber(QDate(2024, 1, 7), monday), 1);
    EXPECT_EQ(modCommon::GetWeekNumber(QDate(2024, 1, 7), sunday), 2);
    EXPECT_EQ(modCommon::GetWeekNumber(QDate(2024, 1, 8), monday), 2);
    EXPECT_EQ(modCommon::GetWeekNumber(QDate(2027, 1, 3), monday), 1); // a Sunday
    for (int first = 0; first < 7; ++first)
        EXPECT_EQ(modCommon::GetWeekNumber(QDate(2025, 1, 1), first), 1);
}

TEST(Periods, BeginWithTheirYearMonthWeekOrDay) {
    const QDateTime wednesday = at(5, 15, 14, 30);
    EXPECT_EQ(PeriodStart(wednesday, 525600, u"06:00", 1), at(1, 1, 6));
    EXPECT_EQ(PeriodStart(wednesday, 43200, u"06:00", 1), at(5, 1, 6));
    EXPECT_EQ(PeriodStart(wednesday, 10080, u"06:00", 2), at(5, 13, 6)) << "Monday";
    EXPECT_EQ(PeriodStart(wednesday, 10080, u"06:00", 4), at(5, 15, 6)) << "Wednesday itself";
    EXPECT_EQ(PeriodStart(wednesday, 10080, u"06:00", 0), clockwork::emptyDate());
    EXPECT_EQ(PeriodStart(wednesday, 1440, u"06:00", 1), at(5, 15, 6));
    EXPECT_EQ(PeriodStart(wednesday, 1440, u"22:00", 1), at(5, 14, 22)) << "never still to come";
    EXPECT_EQ(PeriodStart(at(1, 1, 3), 525600, u"06:00", 1).date().year(), at(1, 1, 6).date().year() - 1);
    clockwork::freezeAt(at(5, 15, 15));
    EXPECT_EQ(PeriodStart(wednesday, 60, u"06:00", 1), at(5, 15, 14));
    clockwork::unfreeze();
}

TEST(PeriodicTasks, HaveTheClassOfTheirShortestInterval) {
    struct Case {
        TaskInterval interval;
        int expected;
    };
    const Case cases[] = {{{}, 0},
                          {{.minutes = 10079}, 2},
                          {{.minutes = 10080}, 3},
                          {{.minutes = 20160}, 4},
                          {{.minutes = 43200}, 5},
                          {{.minutes = 86400}, 6},
                          {{.minutes = 1e9}, 255},
                          {{.quantity = 600, .minutes = 20160}, 2}};
    for (const Case &one : cases)
        EXPECT_EQ(IntervalClass(1, one.interval, false), one.expected) << one.interval.minutes;
    EXPECT_EQ(IntervalClass(1, {.minutes = 5}, true), 1);
}

TEST(PeriodicTasks, ShowHowLateTheyAre) {
    DueTask task{.due = at(5, 15, 12),
                 .interval = {.minutes = 100},
                 .toleranceAfter = 20,
                 .team = u"T1"_s,
                 .userTeams = u"T0,T1"_s,
                 .shiftStart = at(5, 15, 6),
                 .shiftEnd = at(5, 15, 12, 5)};
    EXPECT_EQ(TaskDueState(at(5, 15, 12), 1, task).colorRole, GREEN);
    EXPECT_EQ(TaskDueState(at(5, 15, 12), 1, task).minutesLeft, 20);
    EXPECT_EQ(TaskDueState(at(5, 15, 12, 5), 1, task).colorRole, YELLOW) << "the shift is over";
    EXPECT_EQ(TaskDueState(at(5, 15, 12, 11), 1, task).colorRole, RED);
    EXPECT_EQ(TaskDueState(at(5, 15, 12, 21), 1, task).colorRole, WHITE);
    task.userTeams = u"T10"_s;
    EXPECT_EQ(TaskDueState(at(5, 15, 12), 1, task).colorRole, YELLOW);
    task.interval = {.quantity = 100};
    EXPECT_EQ(TaskDueState(at(5, 15, 12), 0, task).colorRole, WHITE);
    task.interval = {};
    EXPECT_EQ(TaskDueState(at(5, 15, 12), 1, task).colorRole, YELLOW);
    EXPECT_EQ(TaskDueState(at(5, 15, 12, 1), 1, task).colorRole, RED);
}

TEST(Colours, FollowSchemeAndRole) {
    const auto rgb = [](int red, int green, int blue) { return red + 256 * green + 65536 * blue; };
    struct Case {
        int scheme;
        int role;
        int color;
    };
    const Case cases[] = {{1, RED, rgb(255, 0, 0)},
                          {0, RED, rgb(255, 77, 77)},
                          {5, RED, rgb(255, 153, 153)},
                          {0, 24, 0},
                          {2, 24, rgb(255, 255, 255)},
                          {0, 22, rgb(220, 220, 220)},
                          {1, 22, rgb(190, 190, 190)},
                          {5, 22, rgb(96, 96, 96)},
                          {4, GREY, rgb(190, 190, 190)},
                          {5, GREY, rgb(220, 220, 220)},
                          {3, GREY, rgb(190, 190, 190)},
                          {2, 28, rgb(50, 50, 50)},
                          {3, GREY_MID, rgb(127, 127, 127)},
                          {6, RED, 0},
                          {0, 29, 0}};
    for (const Case &one : cases)
        EXPECT_EQ(GetThemeColor(one.scheme, one.role), one.color) << one.scheme << "/" << one.role;
    EXPECT_EQ(GetThemeColor(0, WHITE, true), 0);
    EXPECT_EQ(GetThemeColor(0, ORANGE, true), rgb(255, 166, 77));

    EXPECT_EQ(TimeUseTypeColorRole(4), GREY_MID);
    EXPECT_EQ(ScheduleStateColorRole(1, true), BLUE);
    EXPECT_EQ(ScheduleStateColorRole(7, true), WHITE);
    EXPECT_EQ(ProductStateColorRole(3), 21);
    EXPECT_EQ(StateCodeToText(3), u"FAI");
    EXPECT_EQ(StateCodeToText(5), u"");
    EXPECT_TRUE(IsFailureCodeText(u"0"_s) && IsFailureCodeText(u"FAI"_s));
    EXPECT_FALSE(IsFailureCodeText(u"fai"_s) || IsFailureCodeText({}));
}

TEST(ScrambledTexts, ComeBackWithTheirKey) {
    EXPECT_EQ(EncryptChars(u"A"_s, {}), u"@");
    QString all;
    for (char16_t code = 1; code < 256; ++code)
        all += code < 0x80 || code > 0x9F ? code : u'€';
    for (const QString &key : {QString(), u"key"_s, u"ñ"_s}) {
        EXPECT_EQ(DecryptText(EncryptText(all, key), key), all);
        EXPECT_EQ(EncryptChars(EncryptChars(all, key), key), all);
    }
    EXPECT_EQ(DecryptText(EncryptText(u"密码1"_s, u"P1"_s), u"P1"_s), u"密码1"_s);
    EXPECT_EQ(EncryptText(u"AB"_s, {}), u"4040");
    EXPECT_EQ(EncryptText(u"AC"_s, {}), u"4140") << "the last character comes first";
    EXPECT_EQ(DecryptText(u"zz"_s, {}), QString(QChar(1)));
    EXPECT_EQ(TextToHexCodes(u"x\t€?中"_s), u"x=7809803F4E2D");
}
