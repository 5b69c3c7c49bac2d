/*
 * Checks the messages to persons and terminals: who sees which, how history joins in, when they
 * pop up, what the central station hears and how they are found again by link or time. The clock
 * stands at noon on 6 May 2024, while add writes messages for full hours of 5 May to terminal T1
 * or to a person. Results are mostly compared as a line of subjects, which shows selection and
 * order at once. Windows are replaced by functions that note what they were asked to do, and these
 * must be removed again when a test ends.
 */
#include "data/record/Regi.h"
#include "core/db/requireAnswer.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/record/popUpWindow.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

class RegiTest : public DatabaseTest {
protected:
    RegiTest() {
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
        program().device.CurrentDeviceId = u"T1"_s;
        logOn(u"P1"_s, u"M1,M2"_s);
        useTexts();
    }
    // These functions are shared by the whole program and hold references to variables of the
    // test, so they must not outlive it.
    ~RegiTest() override {
        clockwork::unfreeze();
        Regi::windows = {};
    }
    // Sets the person directly in the program's state, without a row in the database. No machines
    // and no roles is the most restricted case.
    static void logOn(const QString &person, const QString &machines, qint64 roles = 0) {
        program().person.Id = person;
        program().person.Processes = machines;
        program().person.Roles = roles;
    }
    // The hour on 5 May.
    static QString add(int hour, quint8 level, const QString &machine, const QString &subject,
                       const QString &receiver = u"T1"_s) {
        Regi message;
        // Qt reads up to two digits after the percent sign, so the marker here is %10 and five
        // zeros remain. Hour 8 gives 202405050800000, which is cut to the 14 digits
        // 20240505080000.
        message.DateTime = u"20240505%1000000"_s.arg(hour, 2, 10, QChar(u'0')).left(14);
        message.Level = level;
        message.Id_Mach = machine;
        message.Subject = subject;
        message.Destination = receiver;
        // T1 is the only receiver treated as a terminal; any other name is a person.
        message.DestinationType = receiver == u"T1" ? Regi::Terminal : Regi::Person;
        message.PopUp = 1;
        // Messages with the same subject share a link, so "x" is found under TSTUx.
        message.Link = u"TSTU"_s + subject;
        EXPECT_TRUE(message.Insert());
        return message.Id;
    }
    static QString subjects(const Regi::Filter &filter = {}) { return subjectsOf(Regi::GetRecords(filter)); }
    static QString subjectsOf(const QList<Regi> &messages) {
        QStringList texts;
        for (const Regi &message : messages)
            texts << message.Subject;
        return texts.join(u' ');
    }
};

TEST_F(RegiTest, ShowsWhatIsAboutThePersonsMachines) {
    add(8, 1, u"M1"_s, u"a"_s);
    add(9, 1, u"M3"_s, u"b"_s);
    add(10, 22, u"M2"_s, u"c"_s, u"P1"_s);
    add(11, 1, u"M2"_s, u"50%"_s);
    add(12, 2, {}, u"e"_s, u"P4"_s);
    // M3 isn't one of the person's machines, and the last message has no machine and is meant for
    // P4.
    EXPECT_EQ(subjects(), u"a c 50%"_s);
    // The end counts as well: the message of 10:00 is found with 10:00 as the limit.
    EXPECT_EQ(subjects({.start = u"20240505090000"_s, .end = u"20240505100000"_s}), u"c"_s);
    EXPECT_EQ(subjects({.level = 1, .machine = u"M2"_s, .destination = u"T1"_s}), u"50%"_s);
    // The percent sign has to be searched for as a character. As a wildcard it would match every
    // subject.
    EXPECT_EQ(subjects({.text = u"%"_s}), u"50%"_s);
    // One message for each level, in order of level rather than time: "50%" is the last of level
    // 1, and "c" of level 22 is an hour older.
    EXPECT_EQ(subjects({.onlyLastOfEachLevel = true}), u"50% c"_s);
    logOn(u"P2"_s, {});
    EXPECT_EQ(subjects(), QString());
    EXPECT_EQ(Regi::PendingLogRec(false), QString());
    EXPECT_TRUE(Regi::GetPopUpRecords(true).isEmpty());
    // Bit 32 lifts the limits: messages of all machines appear, even the one addressed to P4.
    logOn(u"P3"_s, {}, qint64(1) << 32);
    EXPECT_EQ(subjects(), u"a b c 50% e"_s);
    logOn(u"P4"_s, {}); // a message about no machine is for its addressee
    EXPECT_EQ(subjects(), u"e"_s);
    EXPECT_EQ(subjectsOf(Regi::GetPopUpRecords(true)), u"e"_s);
}

// What was written lately about an old record stays when later messages have gone to history.
TEST_F(RegiTest, ListsHistoryByItsMoment) {
    ShownMessages messages;
    add(8, 1, u"M1"_s, u"a"_s);
    const QString old = add(9, 1, u"M1"_s, u"b"_s);
    add(10, 1, u"M1"_s, u"c"_s);
    // Moves the middle message to history, so a correct list has to weave both tables together by
    // time.
    database().run(
        u"INSERT INTO z9regi_h SELECT * FROM z9regi WHERE Id='%1';DELETE FROM z9regi WHERE Id='%1'"_s.arg(
            old));
    program().options->RealTimeDays = 1;
    EXPECT_EQ(subjects(), u"a b c"_s);
    // The limit applies to both tables together and keeps the newest: b comes from history, c from
    // the current table.
    EXPECT_EQ(subjects({.most = 2}), u"b c"_s);
    add(7, 2, u"M1"_s, u"d"_s);
    database().run(
        u"INSERT INTO z9regi_h SELECT * FROM z9regi WHERE Level=2;DELETE FROM z9regi WHERE Level=2"_s);
    EXPECT_EQ(subjects({.onlyLastOfEachLevel = true}), u"c d"_s) << "the newer of two";
    database().run(u"DELETE FROM z9regi_h WHERE Level=2"_s);
    // If either table can't be read, the list stays empty instead of showing one half, and
    // wasAnswered tells this apart from having no messages.
    for (const QString &table : {u"z9regi"_s, u"z9regi_h"_s}) {
        database().run(u"RENAME TABLE %1 TO gone"_s.arg(table));
        EXPECT_EQ(subjects(), QString());
        EXPECT_FALSE(wasAnswered());
        database().run(u"RENAME TABLE gone TO %1"_s.arg(table));
    }
}

TEST_F(RegiTest, LeavesOutTheOldestOfTooMany) {
    ShownMessages messages;
    for (int hour = 0; hour < 9; ++hour)
        add(hour, 2, u"M1"_s, QString::number(hour));
    // Nine messages at a limit of nine bring no notice. At eight the oldest goes and the person is
    // told.
    EXPECT_EQ(subjects({.most = 9}), u"0 1 2 3 4 5 6 7 8"_s);
    EXPECT_TRUE(messages.texts.isEmpty());
    EXPECT_EQ(subjects({.most = 8}), u"1 2 3 4 5 6 7 8"_s);
    EXPECT_EQ(messages.texts, QStringList(u"There are too many rows. Only 8 of them are shown."_s));
}

TEST_F(RegiTest, PopsUpUntilItIsSeen) {
    const QString own = add(8, 2, u"M1"_s, u"a"_s, u"P1"_s);
    const QString other = add(9, 2, u"M1"_s, u"b"_s);
    // With true the message to the person is found, with false the one to the terminal.
    EXPECT_EQ(Regi::PendingLogRec(true), own);
    EXPECT_EQ(Regi::PendingLogRec(false), other);
    EXPECT_EQ(Regi::GetPopUpRecords(true).size(), 2);
    QString until = u"20240506130000"_s;
    // The variable is captured by reference, so changing it moves the end of the pause. 13:00 is
    // still ahead of the frozen noon and hides the message; 11:00 has passed and it shows again.
    Regi::windows.snoozedUntil = [&](const QString &id) { return id == own ? until : QString(); };
    EXPECT_EQ(subjectsOf(Regi::GetPopUpRecords(true)), u"b"_s);
    until = u"20240506110000"_s;
    EXPECT_EQ(Regi::GetPopUpRecords(true).size(), 2);

    Regi seen;
    seen.DestinationType = Regi::Terminal;
    seen.Destination = u"T1"_s;
    seen.Id_Mach = u"M1"_s;
    seen.PopUp = 1;
    // With a viewer set the message no longer pops up, so only the earlier one to the terminal
    // counts below. The one to P1 is left out by false.
    seen.Id_Pers_Viewed = u"P1"_s;
    ASSERT_TRUE(seen.Insert());
    EXPECT_EQ(Regi::GetPopUpRecords(false).size(), 1);
}

TEST_F(RegiTest, TellsTheCentralStationOfCommentsAndOrders) {
    for (const quint8 level : {1, 2, 22, 23, 27, 28})
        add(8, level, u"M1"_s, u"x"_s);
    const QStringList told = messagesToCentral();
    ASSERT_EQ(told.size(), 3);
    // The id carries the day of writing, 6 May, although the message itself is dated 5 May.
    EXPECT_TRUE(told[0].startsWith(u"[TL]|Regi20240506"_s) && told[0].endsWith(u"|M1"_s));

    Regi latest;
    const QString last = add(9, 2, u"M1"_s, u"x"_s);
    // Seven messages share this link. The one of 9:00 is the latest, and deleting by link takes
    // all seven.
    EXPECT_TRUE(latest.GetRecordByLink(u"TSTUx"_s));
    EXPECT_EQ(latest.Id, last);
    QStringList ids, texts;
    EXPECT_TRUE(Regi::LoadIdsByLink(u"TSTUx"_s, ids, texts));
    EXPECT_EQ(ids.size(), 7);
    EXPECT_TRUE(Regi::DeleteByLink(u"TSTUx"_s));
    EXPECT_FALSE(latest.GetRecord(last));
}

// The ERP system answers with a page of its web server.
TEST_F(RegiTest, TextsOfAnyLengthAreKept) {
    Regi message{.Level = 15, .Id_Mach = u"M1"_s, .Subject = QString(5000, u'x')};
    ASSERT_TRUE(message.Insert());
    Regi stored;
    ASSERT_TRUE(stored.GetRecord(message.Id));
    // The text may be cut, but not to 1500 characters or fewer.
    EXPECT_GT(stored.Subject.size(), 1500);
}

TEST_F(RegiTest, FindsSpcMessages) {
    add(8, Regi::SpcContext, u"M1"_s, u"old"_s);
    const QString latest = add(9, Regi::SpcContext, u"M1"_s, u"new"_s);
    add(11, Regi::SpcContext, u"M1"_s, u"later"_s);
    QString opened;
    Regi::windows.openViewer = [&](const QString &id) {
        opened = id;
        return true;
    };
    // Opens the last message up to the given moment: at 10:00 that is the one of 9:00, not that of
    // 8:00 or 11:00. At 7:00 there is none yet, so the jump fails.
    EXPECT_TRUE(Regi::SPCContextJump(u"20240505100000"_s, u"M1"_s));
    EXPECT_EQ(opened, latest);
    EXPECT_FALSE(Regi::SPCContextJump(u"20240505070000"_s, u"M1"_s));

    const QString first = add(8, Regi::SpcMissingData, u"M1"_s, u"K1 no part"_s);
    const QString second = add(9, Regi::SpcMissingData, u"M1"_s, u"K2 no part"_s);
    // Searches by the beginning of the subject from 8:00 on. The start is included but the end
    // isn't: K2 of 9:00 is missed when the search ends at 9:00. An empty beginning fits any
    // subject, and the earliest message wins.
    const auto found = [](const QString &beginning, const QString &to) {
        return Regi::SPCSearchNoDataJust(u"M1"_s, beginning, u"20240505080000"_s, to);
    };
    EXPECT_EQ(found(u"K2"_s, u"20240505100000"_s), second);
    EXPECT_EQ(found({}, u"20240505100000"_s), first);
    EXPECT_EQ(found(u"K2"_s, u"20240505090000"_s), QString());
}

// The window comes with a message, stays as it is while nothing changes, and goes with the last one.
TEST_F(RegiTest, KeepsThePopUpWindowUpToDate) {
    QStringList done;
    bool isVisible = false;
    modPr::popUpWindow = {[&] { return isVisible; },
                          [&](const QList<Regi> &messages) {
                              isVisible = true;
                              done << QString::number(messages.size());
                          },
                          [&] {
                              isVisible = false;
                              done << u"close"_s;
                          }};
    modPr::ShowPopUpWindow(true);
    add(8, 1, u"M1"_s, u"a"_s);
    modPr::ShowPopUpWindow(true);
    // Nothing has changed since the call before, so nothing may be added to done.
    modPr::ShowPopUpWindow(true);
    add(9, 1, u"M1"_s, u"b"_s);
    modPr::ShowPopUpWindow(true);
    isVisible = false; // the person closed it
    modPr::ShowPopUpWindow(true);
    database().run(u"DELETE FROM z9regi"_s);
    modPr::ShowPopUpWindow(true);
    // The window is already closed, so there must be no second "close".
    modPr::ShowPopUpWindow(true);
    EXPECT_EQ(done, QStringList({u"1"_s, u"2"_s, u"2"_s, u"close"_s}));
    // The functions refer to local variables, which end with this test.
    modPr::popUpWindow = {};
}
