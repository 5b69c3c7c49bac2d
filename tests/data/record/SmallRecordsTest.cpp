// Periods of indicators, predicted stops, calculations and what records hold as texts.
#include "data/fields/Calcs.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/record/Envi.h"
#include "data/record/Peri.h"
#include "data/record/Xmls.h"
#include "data/recordTexts.h"
#include "data/recordValues.h"
#include "tests/data/record/StopsFixture.h"

using namespace Qt::StringLiterals;

using SmallRecordsTest = StopsFixture;

// Periods with Nat 1 count back from now; the others begin when their shift last started. A
// missing shift or an unknown period gives the zero date, 30 December 1899.
TEST_F(SmallRecordsTest, PeriodsBeginWithShifts) {
    database().run(
        u"INSERT INTO z9peri (Id,Min,Nat,Id_Shift) VALUES ('H8',480,1,''),('D',1440,0,'S'),"
        "('W',10080,0,'S'),('M',44640,0,'S'),('Y',525600,0,'S'),('X',1440,0,'none');"
        "INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('S','06:00','14:00'),('N','22:00','06:00')"_s);
    Devi terminal;
    terminal.Id = u"T1"_s;
    // Decides on which day a week begins, so it must be set before the weekly period is asked for.
    terminal.FDOW = 1; // Monday
    SetCurrentDevice(terminal);
    struct Case {
        QString period;
        QString beginning;
    };
    clockwork::freezeAt(
        QDateTime(QDate(2024, 5, 6), QTime(3, 0), Qt::UTC)); // Monday, in Sunday's night shift
    // At 03:00 the shift of 06:00 hasn't begun, so the day is still Sunday's and the week still
    // that of 29 April. H8 simply goes back eight hours to 19:00. The first entry names its type
    // so that the others can be plain braces.
    for (const Case &one : {Case{u"H8"_s, u"20240505190000"_s},
                            {u"D"_s, u"20240505060000"_s},
                            {u"W"_s, u"20240429060000"_s},
                            {u"M"_s, u"20240501060000"_s},
                            {u"Y"_s, u"20240101060000"_s},
                            {u"X"_s, u"18991230000000"_s},
                            {u"unknown"_s, u"18991230000000"_s}})
        EXPECT_EQ(VarnekUtiCommon::DateToStamp(Peri::GetDate(one.period)), one.beginning)
            << one.period.toStdString();
    // N starts at 22:00. At 10:00 on Monday its last start was on Sunday evening, and the week's
    // Monday start lies a week back because this evening's is still to come.
    database().run(u"UPDATE z9peri SET Id_Shift='N'"_s);
    clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(10, 0), Qt::UTC));
    EXPECT_EQ(VarnekUtiCommon::DateToStamp(Peri::GetDate(u"D"_s)), u"20240505220000"_s);
    EXPECT_EQ(VarnekUtiCommon::DateToStamp(Peri::GetDate(u"W"_s)), u"20240429220000"_s) << "not tonight";
    int number = 0;
    // The table holds six periods. With 6 in the list the highest one left is 5; with all six in
    // it there is none, which is told by false and 0.
    EXPECT_TRUE(Peri::GetMaxPeriodIdx({6}, number));
    EXPECT_EQ(number, 5);
    EXPECT_FALSE(Peri::GetMaxPeriodIdx({1, 2, 3, 4, 5, 6}, number));
    EXPECT_EQ(number, 0);
}

TEST_F(SmallRecordsTest, PeriodsOfOneLengthHaveTheirPlacesInEveryList) {
    // Inserted out of order on purpose: the lists go by length, and of two equally long periods
    // 24H stands before DAY although it was stored later.
    database().run(u"INSERT INTO z9peri (Id,Min,Nat) VALUES ('DAY',1440,0),('24H',1440,1),('H8',480,1),"
                   "('WEEK',10080,0),('7D',10080,1),('MONTH',43200,0),('30D',43200,1)"_s);
    const QStringList ids = Peri::LoadId();
    EXPECT_EQ(ids.join(u' '), u"H8 24H DAY 7D WEEK 30D MONTH"_s);
    // The central station numbers its figures by the first ones.
    EXPECT_EQ(columnTexts({.table = u"Peri"_s, .fields = u"Id,Min,Nat,Id_Shift"_s, .limit = 5}),
              ids.first(5));
}

TEST_F(SmallRecordsTest, TheNextPredictedStopIsShownUntilItWasSeen) {
    // Times are on the fixture's day, so 1300 becomes 20240506130000.
    const auto predict = [](const QString &id, const QString &machine, const QString &time,
                            double probability, int notify = 1) {
        database().run(
            u"INSERT INTO z9envi (Id,MachDate,Id_TU,Prob,Notify) VALUES ('%1','%2%3','FAI',%4,%5)"_s.arg(
                id, machine, stamp(time), QString::number(probability), QString::number(notify)));
    };
    predict(u"a"_s, u"M1"_s, u"1300"_s, 0.4);
    predict(u"b"_s, u"M1"_s, u"1300"_s, 0.7);
    predict(u"c"_s, u"M1"_s, u"1305"_s, 0.9);
    // Earlier than the others, but not to be notified; the next one is earlier still, but on M10.
    // Neither may be chosen.
    predict(u"d"_s, u"M1"_s, u"1230"_s, 0.9, 0);
    predict(u"e"_s, u"M10"_s, u"1200"_s, 0.9);
    Envi next;
    ASSERT_TRUE(next.GetTU(u"M1"_s, stamp(u"1200"_s)));
    // Among the two at 13:00 the more probable one wins. The 0.9 of c doesn't help it, since time
    // comes first.
    EXPECT_EQ(next.Id, u"b"_s);
    EXPECT_FALSE(next.GetTU(u"M1"_s, stamp(u"0900"_s))); // more than four hours ahead
    // Both stops at 13:00 are marked, so c at 13:05 is next.
    EXPECT_TRUE(Envi::MarkAsViewed(u"a"_s, u"A"_s) && Envi::MarkAsViewed(u"b"_s, u"A"_s));
    ASSERT_TRUE(next.GetTU(u"M1"_s, stamp(u"1200"_s)));
    EXPECT_EQ(next.Id, u"c"_s);
}

TEST_F(SmallRecordsTest, CalculationsAreListedByCharacterCodes) {
    // Stored as b1, a1, C1. By character codes capitals come before small letters, so C1 leads the
    // list; an order that ignores case would put it last.
    for (const QString &id : {u"b"_s, u"a"_s, u"C"_s})
        EXPECT_TRUE(Calcs({id + u'1', u"X"_s, u"kg"_s, u"\"X\"*2"_s}).Insert());
    // Each row ends with a tab because its fifth field is empty.
    EXPECT_EQ(Calcs::Load().join(u' '), u"C1\tX\tkg\t\"X\"*2\t a1\tX\tkg\t\"X\"*2\t b1\tX\tkg\t\"X\"*2\t"_s);
    EXPECT_TRUE(Calcs::Delete(u"a1"_s));
    EXPECT_FALSE(Calcs().GetRecord(u"a1"_s));
}

TEST_F(SmallRecordsTest, OnlyAuthorsAndSupervisorsEdit) {
    // The fixture numbers the periods: P1 is by A, who is logged on, and P2 by B.
    add({u"M1 0600 RUN 0700 A"_s, u"M1 0700 RUN - B"_s});
    const auto mayEdit = [](const QString &id) { return modMain::UserCanEditRecord(u"TSTU"_s, id); };
    EXPECT_TRUE(mayEdit(u"P1"_s));
    EXPECT_FALSE(mayEdit(u"P2"_s));
    program().person.Id.clear(); // nobody is logged on
    EXPECT_FALSE(mayEdit(u"P1"_s));
    // A record that doesn't exist has no author, and that must not count as equal to nobody being
    // logged on.
    EXPECT_FALSE(mayEdit(u"none"_s));
    // The role alone is enough, even with an empty person id.
    program().person.Roles = 1 << Pers::Supervisor;
    EXPECT_TRUE(mayEdit(u"P2"_s));
}

TEST_F(SmallRecordsTest, ValuesAndTexts) {
    database().run(u"INSERT INTO z9regi (Id,Subject) VALUES ('1','Oil');"
                   "INSERT INTO z9prpg (Id,PrPgType) VALUES ('G-A',2)"_s);
    // The first four letters name the table and the rest is the id, so Regi without an id finds
    // nothing.
    EXPECT_EQ(modMain::GetRecordSubject(u"Regi1"_s), u"Oil"_s);
    EXPECT_EQ(modMain::GetRecordSubject(u"Pers1"_s), QString());
    EXPECT_EQ(modMain::GetRecordSubject(u"Regi"_s), QString());
    EXPECT_EQ(modMain::GetProgramType(u"G"_s, u"A"_s), 2);
    // Searches the other way round: the row whose Subject is Oil gives its Id.
    EXPECT_EQ(modMain::GetFieldValueById(u"Oil"_s, u"Regi"_s, u"Subject"_s, u"Id"_s), u"1"_s);
    // The key is sought in the second list and the text at the same place of the first is
    // returned. A blank key finds nothing, even if the list holds it.
    EXPECT_EQ(modMain::LookupByKey(u"b"_s, {u"1"_s, u"2"_s}, {u"a"_s, u"b"_s}), u"2"_s);
    EXPECT_EQ(modMain::LookupByKey(u" "_s, {u"1"_s}, {u" "_s}), QString());

    // The day comes before the month, so this is 6 May.
    EXPECT_EQ(modMain::FormatDateText(u"06/05/2024 07:08:09"_s), u"20240506070809"_s);
    EXPECT_EQ(modMain::FormatDateText(u"Monday"_s), QString());
    EXPECT_EQ(modMain::DateToTimeKey(u"06/05/2024 07:08:09"_s), u"070809"_s);
    // The 0 in the middle adds nothing, so three calls leave two X. Other words than truth values
    // throw.
    EXPECT_EQ(modMain::BoolToX(u"True"_s) + modMain::BoolToX(u"0"_s) + modMain::OneToX(u"1"_s), u"XX"_s);
    EXPECT_THROW(modMain::BoolToX(u"maybe"_s), RunTimeError);
    EXPECT_EQ(modMain::ExpandStarPrefix(modMain::LikePattern(u"a*"_s)), u"a*"_s);
}

// An answer is stored in the message that was read before; after a failed search there is none to
// update.
TEST_F(SmallRecordsTest, StoredMessagesGetTheirAnswer) {
    database().run(u"INSERT INTO z9xmls (Id,Id2,Status) VALUES ('7','A',1)"_s);
    Xmls message;
    const auto answered = [](const QString &text) {
        return ChangeRecord::update(u"Xmls"_s).set(u"Response"_s, text);
    };
    EXPECT_FALSE(message.UpdateRecord(answered(u"yes"_s))) << "nothing was read";
    EXPECT_FALSE(message.GetRecord("Id2", u"B"_s));
    ASSERT_TRUE(message.GetRecord("Id2", u"A"_s));
    EXPECT_EQ(message.Status, 1);
    EXPECT_TRUE(message.UpdateRecord(answered(u"yes"_s)));
    EXPECT_EQ(database().run(u"SELECT Response FROM z9xmls"_s), u"yes\n"_s);
    // An answer of 5000 characters is refused, and the caller learns it from the result.
    EXPECT_FALSE(message.UpdateRecord(answered(QString(5000, u'x'))));
}
