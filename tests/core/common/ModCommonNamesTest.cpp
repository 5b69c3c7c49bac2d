#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/regional.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Names, KeepToPlainCharacters) {
    EXPECT_FALSE(modCommon::HasInvalidNameChars(u"Ñandu_1"));
    for (const auto *text : {u"a b", u"é", u"a-b", u"a|b"})
        EXPECT_TRUE(modCommon::HasInvalidNameChars(text));
}

TEST(Passwords, NeedLengthBothCasesAndADigit) {
    EXPECT_TRUE(modCommon::CheckPasswordRules(u"Abcdef1").none());
    const auto faults = modCommon::CheckPasswordRules(u"abcdef");
    EXPECT_TRUE(faults.tooShort && faults.noUpper && !faults.noLower && faults.noDigit);
}

TEST(PairLists, EscapeTheirNames) {
    EXPECT_EQ(modCommon::EscapePairNames(u"a=b=c,d=e"_s), u"a%61b=c,d=e");
    QString offending;
    EXPECT_EQ(modCommon::EscapePairNames(u"a=1,x"_s, &offending), u"");
    EXPECT_EQ(offending, u"x");
    EXPECT_EQ(modCommon::SplitKeyValue(u"a%61b = c"_s), std::pair(u"a=b"_s, u"c"_s));
    EXPECT_EQ(modCommon::SplitKeyValue(u"x=y=z"_s), std::pair(u"x=y"_s, u"z"_s));
    EXPECT_FALSE(modCommon::SplitKeyValue(u"x"_s));
}

TEST(DelimitedPieces, LeaveTheRest) {
    const auto first = modCommon::ExtractDelimited(u"[M1] starts"_s, u"["_s, u"]"_s);
    ASSERT_TRUE(first);
    EXPECT_TRUE(first->atStart);
    EXPECT_EQ(first->inner + first->rest, u"M1 starts");
    const auto later = modCommon::ExtractDelimited(u"starts [M1] now"_s, u"["_s, u"]"_s);
    ASSERT_TRUE(later);
    EXPECT_EQ(later->rest, u"starts ");
    EXPECT_FALSE(modCommon::ExtractDelimited(u"M1]"_s, u"["_s, u"]"_s));
}

TEST(Paths, AcceptBothSeparators) {
    EXPECT_EQ(modCommon::FileNameOfPath(u"C:\\dir\\file.tar.gz"_s, false), u"file");
    EXPECT_EQ(modCommon::FileNameOfPath(u"/dir.d/file.tar.gz"_s, true), u"file.tar.gz");
    EXPECT_EQ(modCommon::FolderOfPath(u"C:\\dir\\file.txt"_s), u"C:\\dir");
    EXPECT_EQ(modCommon::FolderOfPath(u"file.txt"_s), u"");
    EXPECT_EQ(modCommon::FileExtension(u"file.tar.gz"_s), u"gz");
    EXPECT_EQ(modCommon::LastPositionOf(u"aaa"_s, u"aa"_s), 2);
}

TEST(Durations, RoundBeforeTheySplit) {
    localform::setDecimalSymbol(u","_s);
    const std::pair<double, QString> cases[] = {{0, u"0:00:00"_s},      {3725, u"1:02:05"_s},
                                                {3599.7, u"1:00:00"_s}, {3600e3, u"1.000:00:00"_s},
                                                {-61, u"-0:01:01"_s},   {1e12, u"596.523:14:07"_s}};
    for (const auto &[seconds, text] : cases)
        EXPECT_EQ(modCommon::SecondsToDurationText(seconds), text);
    EXPECT_EQ(modCommon::SecondsToMinSecText(125), u"2'05''");
    localform::setDecimalSymbol({});

    EXPECT_EQ(modCommon::DurationTextToSeconds(u"1:02:05"_s), 3725);
    for (const double seconds : {0.0, 4442706.0, 36'000'000.0})
        EXPECT_EQ(modCommon::DurationTextToSeconds(modCommon::SecondsToDurationText(seconds)), seconds);
    EXPECT_EQ(modCommon::DurationTextToSeconds(u"90"_s), 90);
    EXPECT_EQ(modCommon::DurationTextToSeconds(u"1:30"_s), 0);
    EXPECT_EQ(modCommon::DurationTextToSeconds({}), 0);
    EXPECT_THROW(modCommon::DurationTextToSeconds(u"soon"_s), RunTimeError);
}
