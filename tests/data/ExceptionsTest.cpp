/*
 * Decides whether a shift counts for a machine at a given time, from rules stored in the database.
 * Each test writes its rules with setRules() and asks counts(), which puts the same question each
 * time: shift S1, 25 December 2024 at ten, for one machine and time usage. The rules cover dates,
 * machines, time usages and working orders, and the last test takes the database away.
 */
#include "core/db/EDB.h"
#include "data/record/modExceptions.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class ExceptionsTest : public DatabaseTest {
protected:
    // Each rule: date and machine, include, time usage, condition on orders.
    static void setRules(const QStringList &rules) {
        // The rules of the case before must go, as any one of them could decide the next answer.
        database().run(u"DELETE FROM z9shie"_s);
        for (const QString &rule : rules)
            database().run(
                u"INSERT INTO z9shie (Id_Shift,DateMach,Include,Id_TU,OrderActive) VALUES ('S1',%1)"_s.arg(
                    rule));
    }
    static bool counts(const QString &machine, const QString &timeUsage = u"PRO"_s) {
        const QDateTime christmas(QDate(2024, 12, 25), QTime(10, 0), Qt::UTC);
        return modCommon::CheckActionExceptions(u"Shie"_s, u"Id_Shift"_s, u"S1"_s,
                                                {machine, christmas, timeUsage});
    }
};

TEST_F(ExceptionsTest, LimitAShiftToDatesAndTakeOthersOut) {
    struct Case {
        QStringList rules;
        bool counts;
    };
    // Zeros leave a part of the date open: 00001225 is that day in any year, 20240000 the whole of
    // 2024. A machine may follow the eight digits and is compared whole, so M10 does not concern
    // M1. Include 0 takes matching times out, and 1 limits the shift to them. In the last case the
    // day is included but December is taken out, and that wins.
    const Case cases[] = {{{}, true},
                          {{u"'00001225',0,'',0"_s}, false},
                          {{u"'20240000',0,'',0"_s}, false},
                          {{u"'00001224',0,'',0"_s}, true},
                          {{u"'00001225M10',0,'',0"_s}, true},
                          {{u"'00001225M1',0,'',0"_s}, false},
                          {{u"'00001225',0,'IDL',0"_s}, true},
                          {{u"'00001225',0,'PRO',0"_s}, false},
                          {{u"'00001224',1,'',0"_s}, false},
                          {{u"'00001225',1,'',0"_s}, true},
                          {{u"'00000025',1,'',0"_s, u"'00001200',0,'',0"_s}, false}};
    for (const Case &one : cases) {
        setRules(one.rules);
        EXPECT_EQ(counts(u"M1"_s), one.counts) << one.rules.join(u' ').toStdString();
    }
}

TEST_F(ExceptionsTest, MayDependOnAWorkingOrder) {
    // Gives M1 an order under way since eight o'clock, two hours before the time asked for; M2 has
    // none.
    database().run(
        u"INSERT INTO z9sche (Id,MachDate,Status) VALUES ('O1','M120241225080000',2);"
        "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('1','O1','M1',2,'20241225080000')"_s);
    // The date is wholly open, so only the last number decides: 1 applies to a machine with a
    // working order, 2 to one without.
    setRules({u"'00000000',0,'',1"_s});
    EXPECT_FALSE(counts(u"M1"_s));
    EXPECT_TRUE(counts(u"M2"_s));
    setRules({u"'00000000',0,'',2"_s});
    EXPECT_TRUE(counts(u"M1"_s));
    EXPECT_FALSE(counts(u"M2"_s));
    // One rule that applies is enough, wherever it stands.
    setRules({u"'00000000',0,'',1"_s, u"'00001225',0,'',2"_s});
    // The first rule takes out M1, which has the order, and the second M2, which has none.
    EXPECT_FALSE(counts(u"M1"_s));
    EXPECT_FALSE(counts(u"M2"_s));
}

TEST_F(ExceptionsTest, LetNothingStartWhenTheDatabaseIsAway) {
    edb().TerminateWin();
    // No rules would mean that the shift counts; rules that cannot be read must not be taken for
    // that.
    EXPECT_FALSE(counts(u"M1"_s));
}
