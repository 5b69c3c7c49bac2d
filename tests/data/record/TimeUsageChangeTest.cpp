// What follows when somebody records the state of a machine.
#include "data/record/timeUsageChange.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "tests/data/record/StopsFixture.h"
#include "tests/support/HttpServer.h"
#include "tests/support/Texts.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

// Machine M1 has three responsible people, BRK stored as its next state, and a RUN period open
// since 0800. Most tests bend the prepared change to their case, hand it to ChangeMachineTimeUsage
// and then read the tables to see what followed.
class TimeUsageChangeTest : public StopsFixture {
protected:
    TimeUsageChangeTest() {
        useTexts();
        database().run(u"INSERT INTO z9mach (Id,Resps) VALUES ('M1','P1,P2,P3');"
                       "INSERT INTO z9pema VALUES ('A','M1');INSERT INTO z9macs (Id,Id_TUnext) VALUES "
                       "('M1','BRK');INSERT INTO z9pers (Id) VALUES ('A'),('P1'),('P2'),('P3')"_s);
        add({u"M1 0800 RUN -"_s});
        // Recorded at 1200 about a time that is already over: 0900 to 0930 lies inside the open
        // RUN period, so the change has to split it.
        change = {.machine = u"M1"_s,
                  .stamp = stamp(u"1200"_s),
                  .start = stamp(u"0900"_s),
                  .end = stamp(u"0930"_s),
                  .timeUsage = u"CLN"_s,
                  .comment = u"Chips in the way"_s};
    }
    // simplified() turns the tabs between columns into single blanks and drops an empty last
    // column. The expected texts rely on both.
    static QString ask(const QString &question) { return database().run(question).simplified(); }

    modMain::TimeUsageChange change;
    ShownMessages messages;
    // Filled by ChangeMachineTimeUsage through a reference; it tells whether inspections were
    // started.
    bool launched = false;
};

TEST_F(TimeUsageChangeTest, TellsWhoeverAnswersForTheMachine) {
    change.notifyResponsibles = true;
    const auto changed = ChangeMachineTimeUsage(change, launched);
    EXPECT_EQ(periodsOf(u"M1"_s), u"0800 RUN 0900, 0900 CLN 0930, 0930 RUN -"_s);
    // One row for each person in Resps. The subject is the comment of the change, and the link
    // leads to the new period by its id.
    EXPECT_EQ(ask(u"SELECT GROUP_CONCAT(Destination ORDER BY Id),MIN(Subject),MIN(Link) FROM z9regi"_s),
              u"P1,P2,P3 Chips in the way TSTU"_s + changed.id);
    // The way back: the period has room for one link, so it names the last of the three entries.
    EXPECT_EQ(ask(u"SELECT Link FROM z9tstu WHERE Id="_s + sqlText(changed.id)),
              ask(u"SELECT CONCAT('Regi',MAX(Id)) FROM z9regi"_s));
    // The stored next state is cleared, although CLN was recorded and not BRK.
    EXPECT_EQ(ask(u"SELECT Id_TUnext FROM z9macs"_s), QString());
    EXPECT_EQ(messagesToCentral().count(u"[SR]|1|M1|20240506090000"_s), 1);
    EXPECT_FALSE(launched);

    // Without anybody it stands in the register alone.
    database().run(u"DELETE FROM z9regi;INSERT INTO z9mach (Id) VALUES ('M2')"_s);
    // notifyResponsibles is still true, but M2 has no Resps. One row with an empty destination is
    // left, which ask() shortens to "1".
    change.machine = u"M2"_s;
    ChangeMachineTimeUsage(change, launched);
    EXPECT_EQ(ask(u"SELECT COUNT(*),MAX(Destination) FROM z9regi"_s), u"1"_s);
}

// Once a terminal's clock was years ahead for a moment.
TEST_F(TimeUsageChangeTest, ANewStateFollowsWhatTheStationHasJustRecorded) {
    // This period starts after the requested 0900. With followsLatest the new state must not slip
    // in before it: the expected start is 1200, the stamp of the change. The row in 2099 must not
    // count as the latest one, or CLN would land there.
    add({u"M1 1130 FAI -"_s});
    database().run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('F','M120991231000000','SET')"_s);
    change.followsLatest = true;
    change.end.clear();
    ChangeMachineTimeUsage(change, launched);
    EXPECT_EQ(ask(u"SELECT MachDate FROM z9tstu WHERE Id_TU='CLN'"_s), u"M120240506120000"_s);
}

TEST_F(TimeUsageChangeTest, LaunchesTheInspectionsOfTheState) {
    database().run(u"INSERT INTO z9caut (Id,Active) VALUES ('M1-1',1),('M1-2',1);"
                   "INSERT INTO z9catu VALUES ('M1-1','CLN'),('M1-2','RUN')"_s);
    int shown = 0;
    change.showInspections = [&] { ++shown; };
    ChangeMachineTimeUsage(change, launched);
    EXPECT_TRUE(launched);
    EXPECT_EQ(shown, 1);
    // M1-2 hangs on RUN and stays out. The inspection carries the start of the period, 0900, not
    // the 1200 at which it was recorded.
    EXPECT_EQ(ask(u"SELECT Id_Task,MachDate FROM z9ctrl"_s), u"M1-1 M120240506090000"_s);
}

// The machine has another order now.
TEST_F(TimeUsageChangeTest, AStateOfThePastBelongsToItsOrder) {
    // R1 with A-1 runs from 0800 and R2 with A-2 from 1000, while z9macs knows A-2 alone. For a
    // state at 0900 the order must therefore come from the results of that time; the one at 1100
    // gets A-2.
    database().run(
        u"INSERT INTO z9caut (Id,Active) VALUES ('M1-1',1);INSERT INTO z9catu VALUES ('M1-1','CLN');"
        "INSERT INTO z9prod (Id) VALUES ('OLD'),('NEW');"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES ('R1','M1%1','A-1','OLD',5),"
        "('R2','M1%2','A-2','NEW',0);"
        "UPDATE z9macs SET PN='A-2',PNSince='%2',Id_Prod='NEW',Id_ProdSince='%2',LastResultId='R2',"
        "LastResultWhen='%2'"_s.arg(stamp(u"0800"_s), stamp(u"1000"_s)));
    ChangeMachineTimeUsage(change, launched);
    change.start = stamp(u"1100"_s);
    change.end.clear();
    ChangeMachineTimeUsage(change, launched);
    EXPECT_EQ(ask(u"SELECT GROUP_CONCAT(PN ORDER BY MachDate) FROM z9ctrl"_s), u"A-1,A-2"_s);
}

TEST_F(TimeUsageChangeTest, KeepsWhatTheErpSystemAnswers) {
    QByteArray answer = "[0]S8";
    // The answer is captured by reference, so each assignment further down changes what the next
    // request gets.
    HttpServer server([&](const QByteArray &) { return HttpServer::answer(200, "OK", answer); });
    database().run(u"INSERT INTO z9sche (Id,OrderId,MachDate) VALUES ('O1','A-10','M1%1');"
                   "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('S1','O1','M1',2,'%1')"_s.arg(
                       stamp(u"0700"_s)));
    program().options->ERPMessages = 0xFF;
    program().link.IntegrationURL = server.address();
    QStringList notices;
    messageWindow().showNotice = [&](const QString &text, int) { notices << text; };
    // Before takes back a time that was reported, After reports a new one, and bringsNew sends
    // both in one go. The result is the Id_Sync kept in the only period, which is empty when
    // nothing stands in the ERP system.
    const auto sync = [&](Tstu::Adjustment::Operation operation, bool bringsNew = false) {
        const auto after = Tstu::Adjustment::after(u"P1"_s, stamp(u"0800"_s), stamp(u"0801"_s));
        QList<Tstu::Adjustment> changes{after};
        if (operation == Tstu::Adjustment::Before)
            changes = {{.id = u"P1"_s, .secs = 60, .operation = operation}};
        if (bringsNew)
            changes << after;
        modMain::SyncTimeUsagesWithERP(u"M1"_s, changes);
        return ask(u"SELECT Id_Sync FROM z9tstu"_s);
    };
    EXPECT_EQ(sync(Tstu::Adjustment::Before), QString());
    EXPECT_EQ(server.requests().size(), 0); // there is nothing to cancel
    EXPECT_EQ(sync(Tstu::Adjustment::After), u"S8"_s);
    answer = "[1]no such order";
    // The cancellation is refused, so S8 has to stay and the new time must not follow it. That
    // makes one request here and two in all.
    EXPECT_EQ(sync(Tstu::Adjustment::Before, true), u"S8"_s);
    EXPECT_EQ(notices.size(), 1);
    EXPECT_EQ(server.requests().size(), 2) << "what it still has would count twice";
    answer = "[0]";
    EXPECT_EQ(sync(Tstu::Adjustment::Before), QString());
    // showNotice holds a reference to the local notices, so it has to go before the test ends.
    messageWindow() = {};
}
