#include "core/common/ChangeRecord.h"
#include "core/common/Change.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ChangeRecord, WritesPlainNumbersAndKeepsSeparatorsOutOfTexts) {
    const auto insert =
        ChangeRecord::insert(u"Mach"_s).key(u"M1"_s).value(u"a|b\tc"_s).value(0.1f).value(4294967296.0);
    EXPECT_EQ(insert.text(), u"Mach\tI\tM1|a b c|0.1|4294967296\t"_s);
    const auto update =
        ChangeRecord::update(u"Mach"_s).set(u"Desc"_s, u"x|Roles=1\r\n2"_s).where(u"Id"_s, u"M1"_s);
    EXPECT_EQ(update.text(), u"Mach\tUO\tDesc=x Roles=1\r\n2\tId=M1"_s);
    const QString smile = QString::fromUtf8("😀");
    EXPECT_EQ(ChangeRecord::withBlanks(smile + QChar(0) + smile.left(1)), smile + u" ?"_s)
        << "the server refuses both";
    EXPECT_EQ(ChangeRecord::insert(u"Mach"_s).address(u"http://h/#a"_s).text(),
              u"Mach\tI\thttp://h/%23a\t"_s);
}

TEST(ChangeRecord, RefusesSeparatorsInKeysAndMissingConditions) {
    EXPECT_FALSE(ChangeRecord::insert(u"Mach"_s).key(u"M|1"_s).isValid());
    EXPECT_FALSE(ChangeRecord::remove(u"Mach"_s).where(u"Id"_s, u"M1|Id>=A"_s).isValid());
    EXPECT_FALSE(ChangeRecord::remove(u"Mach"_s).isValid());
    EXPECT_TRUE(ChangeRecord::remove(u"Mach"_s).text().isEmpty());
    EXPECT_EQ(ChangeRecord::remove(u"Mach"_s).wholeTable().text(), u"Mach\tDO\t\t"_s);
}

TEST(ChangeRecord, TellsWhichRowIsMeant) {
    const auto update = ChangeRecord::update(u"Regi"_s).set(u"Viewed"_s, u"a=b"_s);
    const auto idIn = [](const ChangeRecord &change) { return Change(change.text()).id(); };
    EXPECT_EQ(idIn(ChangeRecord(update).where(u"Viewed"_s, QString()).where(u"Id"_s, u"R1"_s)), u"R1"_s);
    EXPECT_EQ(idIn(ChangeRecord(update).where(u"Id2"_s, u"R1"_s)), QString()) << "there may be several";
    EXPECT_EQ(idIn(ChangeRecord::insert(u"Regi"_s).key(u"R1"_s).value(1)), u"R1"_s);
    EXPECT_EQ(Change(ChangeRecord(update).where(u"Id"_s, u"R1"_s).text()).assigned(u"Viewed"_s), u"a=b"_s);
    EXPECT_FALSE(Change(u"Upd Regi"_s).isInsertion());
}
