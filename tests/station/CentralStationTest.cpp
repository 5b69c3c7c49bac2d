/*
 * Plays terminals that talk to a running station over sockets, and checks what it answers, what it
 * writes to the database and what it leaves in z9sybu for terminals that are not there. A single
 * message goes as a #D frame, mostly through direct(), which returns what the station sent
 * meanwhile. Several go in an exchange: #W asks, #T permits, #S and #R agree on the count, #N
 * carries the messages and #O is the receipt. A change travels as table, operation, values and
 * condition with tabs between them. CopiesTest makes the test process itself a terminal with
 * copies of the tables.
 */
#include "tests/station/CentralStationTest.h"
#include "comm/handOver.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/record/Regi.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "station/CentralStation.h"
#include "station/formerMachines.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/MailServer.h"
#include "tests/support/SocketThread.h"
#include "tests/support/projectFile.h"
#include "tests/support/waitUntil.h"

#include <QRegularExpression>
#include <QTcpServer>

using namespace Qt::StringLiterals;

TEST_F(CentralStationTest, ExchangesMessagesInBothDirections) {
    // In the second round the terminal's frames arrive byte by byte, so the station has to put
    // them together from pieces and still give the same answers.
    for (const bool sendsSingleBytes : {false, true}) {
        TerminalWire terminal(station->port(), u"T01"_s);
        EXPECT_EQ(
            terminal.greeting,
            u"#H0000000001 CENTRAL#I000000000102048~1~480~900~0~0~0~0~~0~0~1~~~~~~~~~~~90~0~0~~~1"
            "~0~1~0~0~~~0~0~1~1~0~0~0~0~0~~~ZREPORTS_CACHE~~10000~http://help/a%20b%23c~1~7~0~0~1~0~1]"_s);
        terminal.sendsSingleBytes = sendsSingleBytes;
        terminal.send(u"#I0000000001020481]#W0000000001     T01"_s);
        EXPECT_EQ(terminal.readUntil(u"CENTRAL"_s), u"#T0000000001 CENTRAL"_s);
        database().run(
            u"INSERT INTO z9sybu (`To`,Id_Msg,Content) VALUES "
            "('T01','20240105080000','[RE]|0|M1|20240105075500'),('T01','20240105080001','[AL]|ANA')"_s);
        terminal.send(u"#S000001"_s);
        EXPECT_EQ(terminal.readUntil(u"#R000001"_s), u"#R000001"_s);
        terminal.send(u"#N000001~CENTRAL~20240105080000~[SC]|ANA~~"_s);
        // The receipt for the terminal's message also announces the two that wait for it, so the
        // station needs no #W of its own.
        EXPECT_EQ(terminal.readUntil(u"T01"_s), u"#O000001!S000002T01"_s);
        terminal.send(u"#R000002"_s);
        EXPECT_EQ(terminal.readUntil(u"ANA~~"_s),
                  u"#N000002~T01~20240105080000~[RE]|0|M1|20240105075500~~20240105080001~[AL]|ANA~~"_s);
        // The rows must stay in z9sybu until this receipt; deleted earlier, they would be lost if
        // the connection broke.
        terminal.send(u"#O000002"_s);
        terminal.synchronize();
        EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sybu"_s), u"0\n"_s);
    }
}

TEST_F(CentralStationTest, WhoHasComeBackHearsOfStops) {
    database().run(u"INSERT INTO z9subs (Id,Id_Pers,Created) VALUES ('A','ANA','20240105070000'),"
                   "('B','BOB','20240105070000'),('C','ANA','20240105090000')"_s);
    TerminalWire terminal(station->port(), u"T01"_s);
    terminal.direct(u"20240105080000"_s, u"CENTRAL"_s, u"[SC]|ANA"_s);
    // The message is stamped 08:00. A, which ANA made at 07:00, goes; C is hers too but from
    // 09:00, and B belongs to BOB, so both stay.
    EXPECT_EQ(database().run(u"SELECT Id FROM z9subs ORDER BY Id"_s), u"B\nC\n"_s);
}

TEST_F(CentralStationTest, MakesAMachinesDashboardOnce) {
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','Press')"_s);
    TerminalWire terminal(station->port(), u"T01"_s);
    // Two ids make two requests rather than one message sent twice. Both are answered, but there
    // is still one dashboard afterwards.
    for (const char *id : {"20240105080000", "20240105080001"})
        EXPECT_TRUE(terminal.direct(QString::fromLatin1(id), u"CENTRAL"_s, u"[D4]|0|en|ANA|A1|M1|T01,T02"_s)
                        .contains(u"[D5]|M1"_s));
    EXPECT_EQ(database().run(u"SELECT Name,LEFT(`Desc`,8),Id_Pers FROM z9reta"_s), u"M1\tM1-Press\tANA\n"_s);
    // The 8 rows are 2 terminals, T01 and T02, times the 4 entries of the dashboard in z9pefv.
    EXPECT_EQ(database().run(u"SELECT r.Id_Mach,COUNT(*) FROM z9tade t JOIN z9pefv p ON p.Id_Reta=t.Id_Reta "
                             "JOIN z9refa r ON r.Id=p.Id_Refa"_s),
              u"M1\t8\n"_s);

    // Another person gets all but what is hers alone.
    database().run(u"INSERT INTO z9pers (Id) VALUES ('ANA'),('BOB');"
                   "INSERT INTO z9reta (Id,Name,Id_Pers) VALUES (90,'old','BOB');"
                   "INSERT INTO z9pefv (Id_Refa,Id_Reta) VALUES (1,90)"_s);
    const auto copy = [&](const char *id, const QString &persons) {
        return terminal.direct(QString::fromLatin1(id), u"CENTRAL"_s, u"[DC]|"_s + persons);
    };
    // What BOB had before is replaced, not added to: his dashboard called old is missing from the
    // result below.
    EXPECT_TRUE(copy("20240105080002", u"ANA|BOB"_s).contains(u"[D2]|ANA|BOB"_s));
    // One of the four entries now belongs to ANA alone, so the next copy gives BOB 3 of them and
    // is answered with [D3] instead of [D2].
    database().run(u"UPDATE z9refa SET Id_Pers='ANA' WHERE Id=1"_s);
    EXPECT_TRUE(copy("20240105080003", u"ANA|BOB"_s).contains(u"[D3]|ANA|BOB"_s));
    // Neither a copy to oneself nor one from CIM, who is not in z9pers, may change anything; BOB
    // keeps the 3 entries from the copy before.
    EXPECT_TRUE(copy("20240105080004", u"BOB|BOB"_s).contains(u"[D6]|BOB"_s));
    EXPECT_TRUE(copy("20240105080005", u"CIM|BOB"_s).contains(u"[D6]|CIM"_s));
    EXPECT_EQ(
        database().run(u"SELECT a.Id_Pers,a.Name,COUNT(*) FROM z9reta a JOIN z9pefv p ON p.Id_Reta=a.Id "
                       "GROUP BY a.Id ORDER BY a.Id_Pers"_s),
        u"ANA\tM1\t4\nBOB\tM1\t3\n"_s);
    // 4 of ANA and 3 of BOB make 7. An entry left behind from a replaced dashboard would not show
    // in the join above, but it would here.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9pefv"_s), u"7\n"_s);
}

TEST_F(CentralStationTest, NothingStaysPlannedOnADeletedMachine) {
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M10');"
        "INSERT INTO z9tspf (Id,MachDate,Id_Pers) VALUES ('A','M120990101060000','ANA'),"
        "('B','M1020990101060000','ANA');"
        "INSERT INTO z9tstf (Id,MachDate) VALUES ('C','M120990101060000'),('D','M120240101060000')"_s);
    TerminalWire terminal(station->port(), u"T01"_s);
    // M10 also begins with M1, so comparing the start of MachDate isn't enough: B has to stay. D
    // stays too, because its time is before the request; A and C are planned for 2099 and go with
    // the machine.
    terminal.direct(u"20240105080000"_s, u"CENTRAL"_s, u"[PD]|M1|ANA|T01|20240105080000"_s);
    EXPECT_EQ(
        database().run(u"SELECT Id FROM z9mach UNION SELECT Id FROM z9tspf UNION SELECT Id FROM z9tstf"_s),
        u"M10\nB\nD\n"_s);
}

TEST_F(CentralStationTest, InvitesPersonsByMail) {
    const MailServer mails("gone@example.com");
    // The station is stopped first and started again after the mail settings are in z9conf, so it
    // has them from its start.
    station.reset();
    database().run(u"INSERT INTO z9conf VALUES ('CENTRAL','NotEmailServer','127.0.0.1'),"
                   "('CENTRAL','NotEmailSMTPPort','%1'),('CENTRAL','NotEmailFrom','plant@example.com')"_s.arg(
                       mails.port()));
    station = std::make_unique<StationProgram>();
    TerminalWire terminal(station->port(), u"T01"_s);
    terminal.direct(u"20240105080000"_s, u"CENTRAL"_s, u"[PI]|ana@example.com|Ana||Welcome|Join us."_s);
    // The mail goes out on its own time, so its arrival has to be waited for.
    EXPECT_TRUE(waitUntil([&] { return mails.mails().size() == 1; }));
    // Sent as a raw frame, because the answer to look for is the later one that names the address,
    // not the first thing that comes back.
    terminal.send(u"#D0000000001"_s +
                  u"20240105080001~T01~CENTRAL~[PI]|gone@example.com|Li||Welcome|Join us.~]"_s);
    EXPECT_TRUE(terminal.readUntil(u"gone@example.com"_s).contains(u"[ME]|InvitationNotSent"_s));
}

// Two have got one name.
TEST_F(CentralStationTest, ATerminalKeepsItsSessionAsLongAsItAnswers) {
    const QString greeting = u"#U"_s + TerminalWire::field(u"T01"_s);
    TerminalWire first(station->port(), u"T01"_s);
    const int port = TerminalWire::requestPort(station->port(), u"T01"_s);
    const auto second = TerminalWire::call(port, greeting);
    const QString question = first.readUntil(u"]"_s);
    ASSERT_TRUE(question.startsWith(u"#C"_s)) << question.toStdString();
    // The answer repeats the question's content behind #K in place of #C. With it the first
    // terminal proves that it is still there, and the second one is turned away.
    first.send(u"#K"_s + question.sliced(2));
    // waitForDisconnected() returns false for a socket that has closed already, so that state is
    // asked for first.
    EXPECT_TRUE(second->state() == QAbstractSocket::UnconnectedState || second->waitForDisconnected(10'000));
    EXPECT_TRUE(second->readAll().contains("[ME]|DeviceNameInUse|30|0|T01"));
    EXPECT_EQ(first.synchronize(), QString());

    const auto third = TerminalWire::call(port, greeting); // the first one is silent now
    // Nobody answers the station's question this time, so the newcomer must get a reply instead of
    // being refused for good.
    EXPECT_TRUE(third->waitForReadyRead(10'000));
}

TEST_F(CentralStationTest, StartsOnlyWithADatabaseOfItsVersion) {
    database().run(u"ALTER TABLE z9tspr DROP COLUMN Id_Sync; DROP TABLE z9erpl"_s);
    // The constructor has to throw, and the text must name the script to run and what is missing.
    // The dropped table shows up through its column, as z9erpl.Id.
    try {
        const StationProgram station({u"--only=central"_s});
        ADD_FAILURE() << "it works without them";
    } catch (const std::runtime_error &failure) {
        const QString text = QString::fromUtf8(failure.what());
        EXPECT_TRUE(text.contains(u"additions.sql"_s) && text.contains(u"z9tspr.Id_Sync"_s) &&
                    text.contains(u"z9erpl.Id"_s))
            << failure.what();
    }
    // Runs the script that the message names, which puts the column and the table back for the
    // tests that follow.
    database().run([] {
        QFile file(databaseScript(u"additions.sql"_s));
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    }());
}

TEST_F(CentralStationTest, RefusesStrangersAndEndlessFrames) {
    const auto otherCompany = TerminalWire::call(station->port(), u"#P0000000002T01"_s);
    const auto otherDevice = TerminalWire::call(station->port(), u"#P0000000001T99"_s);
    // A frame that goes on for 100,000 characters without an end; the station has to close the
    // connection rather than keep collecting.
    const auto endless = TerminalWire::call(station->port(), u"#P"_s + QString(100'000, u'0'));
    const int port = TerminalWire::requestPort(station->port(), u"T01"_s);
    EXPECT_EQ(port,
              TerminalWire::requestPort(station->port(), u"T01"_s)); // the others had their answers before
    // No waiting is needed: the two requests above were made later and are answered, so an answer
    // to this one would be here by now.
    EXPECT_FALSE(otherCompany->waitForReadyRead(0));
    EXPECT_FALSE(otherDevice->waitForReadyRead(0));
    EXPECT_TRUE(endless->waitForDisconnected(10'000));

    TerminalWire terminal(station->port(), u"T01"_s);
    // T02 calls at the port that was given to T01, so a port alone doesn't open a session.
    const auto stranger = TerminalWire::call(port, u"#U0000000001     T02"_s);
    EXPECT_TRUE(stranger->waitForDisconnected(10'000));

    // An unfinished frame and then a message with another company number, both within a valid
    // session. Neither may leave a record, and neither may keep the proper message after them from
    // being stored.
    terminal.send(u"#N000001~CENTRAL~"_s + QString(50'000, u'x'));
    terminal.send(u"#D0000000002"_s + u"1~T01~CENTRAL~[T2]|ANA|0|P|foreign~]"_s);
    const QString now = VarnekUtiCommon::GetNowStamp();
    terminal.direct(now, u"CENTRAL"_s, u"[T2]|ANA|0|P|own"_s);
    EXPECT_EQ(database().run(u"SELECT Id_Devi,Proc,DateTime,Text FROM z9logs WHERE Proc='P'"_s),
              u"T01\tP\t%1\town\n"_s.arg(now));
}

TEST_F(CentralStationTest, PassesChangesOnWithoutDoingThemAgain) {
    TerminalWire first(station->port(), u"T01"_s);
    TerminalWire second(station->port(), u"T02"_s);
    // The terminal has written it, and somebody else has changed it since.
    database().run(u"INSERT INTO z9unit (Id,`Order`) VALUES ('PCS',9)"_s);
    const QString change = u"Unit\tUO\tOrder=1\tId=PCS"_s;
    EXPECT_EQ(first.direct(u"20240105080000"_s, u"1"_s, u"Upd Unit PCS"_s, change), u""_s);
    // T02 is connected and gets the change just as T01 sent it, with Order=1. The database keeps
    // its 9, since a change addressed to 1 has been written there by the terminal itself.
    EXPECT_EQ(second.synchronize(), u"#D000000000120240105080000~T01~1~Upd Unit PCS~"_s + change + u']');
    EXPECT_EQ(database().run(u"SELECT `Order` FROM z9unit"_s), u"9\n"_s);
    // A terminal that lost its power while it wrote this one has a message without a row.
    first.direct(u"20240105080001"_s, u"1"_s, u"New Unit BOX"_s, u"Unit\tI\tBOX|1\t"_s);
    // What T02 has written to this one since came before its row: copies end as the database.
    database().run(u"INSERT INTO z9unit (Id,`Order`) VALUES ('KG',7)"_s);
    first.direct(u"20240105080002"_s, u"1"_s, u"New Unit KG"_s, u"Unit\tI\tKG|2\t"_s);
    // T03 gets the values of the database, 9 and 7, not the 1 and 2 of the messages. BOX has no
    // row there, so nothing about it is queued.
    EXPECT_EQ(database().run(u"SELECT `To`,Id_Msg,REPLACE(DbOper,'\t','/') FROM z9sybu ORDER BY Id"_s),
              u"T03\t20240105080000\tUnit/UO/Order=9/Id=PCS\n"
              "T03\t20240105080002\tUnit/IU/KG|7/Id=KG\n"_s);

    // The station was away. Of what the terminal has deleted, one message is new since.
    database().run(u"DELETE FROM z9sybu;INSERT INTO z9regi (Id,Link) VALUES ('NEW','TSTU1'),('OTHER','')"_s);
    first.direct(u"20240105080003"_s, u"1"_s, u"DEL"_s, u"Regi\tDO\t\tLink=TSTU1"_s);
    // The deletion comes first and NEW is then written again. The other way round T03 would lose
    // NEW, which has the same link. OTHER has a different link and isn't sent.
    EXPECT_EQ(database().run(u"SELECT REPLACE(DbOper,'\t','/') FROM z9sybu ORDER BY Id"_s),
              u"Regi/DO//Link=TSTU1\n"
              "Regi/IU/NEW|0||||0||||||TSTU1|0||/Id=NEW\n"_s);
}

TEST_F(CentralStationTest, TellsTerminalsThatWereAwayHowTheyWorkNow) {
    TerminalWire terminal(station->port(), u"T01"_s);
    database().run(u"UPDATE z9devi SET KI=0"_s);
    TerminalWire::requestPort(station->port(), u"T01"_s); // it has read it then
    terminal.direct(u"1"_s, u"1"_s, u"Upd Devi T03"_s, u"Devi\tUO\tKI=0\tId=T03"_s);
    terminal.direct(u"2"_s, u"1"_s, u"[UD]"_s);
    // T03 is not connected, so both messages wait for it in the order they were sent, although its
    // KI is 0 now.
    EXPECT_EQ(database().run(u"SELECT Content FROM z9sybu WHERE `To`='T03' ORDER BY Id"_s),
              u"Upd Devi T03\n[UD]\n"_s);
}

TEST_F(CentralStationTest, ARenamedTerminalHearsOfItWheneverItComes) {
    TerminalWire terminal(station->port(), u"T01"_s), offline(station->port(), u"T03"_s);
    // The raw request for a port under the old name, as a terminal sends it that hasn't heard of
    // its new one.
    const QString formerName = u"#P"_s + TerminalWire::company() + u"T03"_s;
    database().run(u"UPDATE z9devi SET Id='HALL' WHERE Id='T03';"
                   "INSERT INTO z9conf VALUES ('FORMER TERMINALS','T03','HALL')"_s);
    TerminalWire::requestPort(station->port(), u"T01"_s); // it has read it then
    terminal.direct(u"1"_s, u"1"_s, u"[UD]"_s);
    // The message is kept under the old name, because that is the name the terminal will come
    // with.
    EXPECT_EQ(database().run(u"SELECT Content FROM z9sybu WHERE `To`='T03'"_s), u"[UD]\n"_s);
    offline.direct(u"2"_s, u"1"_s, u"New Unit BOX"_s, u"Unit\tI\tBOX|1\t"_s);
    EXPECT_EQ(database().run(u"SELECT Id FROM z9unit"_s), u"BOX\n"_s) << "it doesn't know yet";
    offline.close();
    // The old session may take a moment to end after close(), so each try calls anew until the
    // answer is the new name, HALL.
    EXPECT_TRUE(waitUntil([&] {
        const auto late = TerminalWire::call(station->port(), formerName);
        return late->waitForReadyRead(10'000) && late->readAll() == "#NHALL";
    }));
}

TEST_F(CentralStationTest, StaysAtItsPortWhileTheNextOneIsInUse) {
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));
    // This station runs inside the test process, not as a program of its own, so the process must
    // have the database open.
    database().open();
    CentralStation central;
    ASSERT_TRUE(central.listen(QHostAddress::LocalHost, 0));
    const QString port = QString::number(central.port());
    // Points the configured port at one that another listener holds. Switching off and on makes
    // the station try to move there; it has to stay where it is and write its own port back to
    // z9conf.
    database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','PortBase','%1')"_s.arg(other.serverPort()));
    central.setOn(false);
    central.setOn(true);
    EXPECT_EQ(database().run(u"SELECT Val FROM z9conf WHERE Var='PortBase'"_s).trimmed(), port);
    EXPECT_EQ(QString::number(central.port()), port);
}

// Who works on copies leaves the shared database to the station.
TEST_F(CentralStationTest, DoesRepeatedMessagesOnce) {
    auto terminal = std::make_unique<TerminalWire>(station->port(), u"T03"_s);
    // All of these messages have the same id, so the station can't tell a new one from a repeated
    // one by the id alone.
    const auto order = [](int number) {
        return u"20240105080001~Upd Unit~Unit\tUO\tOrder=%1\tId=bedňa箱~"_s.arg(number);
    };
    // One complete exchange from #W to the receipt. The count always has six digits: four messages
    // are announced as 000004, and the same digits come back in #R and #O.
    const auto send = [&](const QStringList &messages) {
        const QString count = QString::number(messages.size()).rightJustified(6, u'0');
        terminal->send(u"#W"_s + TerminalWire::field(u"T03"_s));
        terminal->readUntil(u"CENTRAL"_s);
        terminal->send(u"#S"_s + count);
        terminal->readUntil(count);
        terminal->send(u"#N"_s + count + u"~1~"_s + messages.join(QString()));
        EXPECT_EQ(terminal->readUntil(count), u"#O"_s + count);
    };
    database().run(u"INSERT INTO z9unit (Id) VALUES ('bedňa箱')"_s);
    // The last value is the first one again, which makes it no repetition.
    const QStringList toggled{u"20240105080001~DEL~Regi\tDO\t\tLink=TSPRR1~"_s, order(1), order(2), order(1)};
    send(toggled);
    EXPECT_EQ(database().run(u"SELECT `Order` FROM z9unit"_s), u"1\n"_s);
    // The answer got lost, and the terminal was off for days. Somebody else has changed the unit since, and
    // there is a new message about the record.
    database().run(u"UPDATE z9unit SET `Order`=9; UPDATE z9syin SET Taken='20240101000000';"
                   "INSERT INTO z9regi (Id,Link) VALUES ('N1','TSPRR1')"_s);
    // After a kill nothing is left in the station's memory, so what it has already done must be
    // known from the database. The date set in z9syin above makes that entry days old.
    station->kill();
    station->start();
    terminal = std::make_unique<TerminalWire>(station->port(), u"T03"_s);
    TerminalWire other(station->port(), u"T01"_s);
    terminal->direct(u"20240106080000"_s, u"CENTRAL"_s, u"[UO]|"_s); // somebody looks at figures first
    send(toggled);
    // The 9 shows that none of the repeated messages was done a second time.
    EXPECT_EQ(database().run(u"SELECT `Order` FROM z9unit"_s), u"9\n"_s);
    // It has perhaps made its changes in its copies once more, over those.
    const QString told = database().run(u"SELECT DbOper FROM z9sybu WHERE `To`='T03' ORDER BY Id"_s);
    EXPECT_TRUE(told.contains(u"Order=9"));
    // N1 came after the deletion, so T03 has to be told of the deletion first and of N1 after it;
    // otherwise its copy would lose the record.
    EXPECT_GT(told.indexOf(u"Regi\tIU\tN1"), told.indexOf(u"Regi\tDO")) << told.toStdString();
    database().run(u"DELETE FROM z9sybu"_s);
    terminal = std::make_unique<TerminalWire>(station->port(), u"T03"_s);
    // Four known messages and a new one in the same exchange: the station must skip the four and
    // still do the fifth.
    send(toggled + QStringList{order(3)});
    EXPECT_EQ(database().run(u"SELECT `Order` FROM z9unit"_s), u"3\n"_s);
    // T01 has been connected since before the first repetition and hears of one change, order(3);
    // repeated messages are not passed on either.
    EXPECT_EQ(other.synchronize().count(u"Upd Unit"_s), 1);
}

TEST_F(CentralStationTest, HandsTablesToTerminalsThatWorkOnCopies) {
    database().run(u"INSERT INTO z9unit (Id,`Order`) VALUES ('BOX',2),('PCS',1);"
                   "INSERT INTO z9mach (Id) VALUES ('M1'); INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES "
                   "('A','M120240102080000','PRO'),"
                   "('B','M120240103080000','PRO'),('C','M120240104000000','PRO')"_s);
    TerminalWire terminal(station->port(), u"T01"_s);
    constexpr int units = 14, states = 21;
    for (const int group : {units, states})
        terminal.direct(u"20240105080000"_s, u"CENTRAL"_s,
                        u"[SW]|T03,CENTRAL|%1|20240103|20240104|0|0|0"_s.arg(group));
    // Each group leaves three rows that T03 must get in this order: an announcement, the entry
    // with the change, and a closing one. The entry for units has no condition, the one for states
    // is limited to the two dates that were asked for.
    EXPECT_EQ(database().run(u"SELECT `To`,Content,REPLACE(DbOper,'\t','/') FROM z9sybu ORDER BY Id"_s),
              u"T03\t[SE]|3|14|20240103|20240104|0|0\t\n"
              "T03\t[SM]|20240103|20240104|3\tUnit/X//\n"
              "T03\t[SN]|3|R\t\n"
              "T03\t[SE]|2|21|20240103|20240104|0|0\t\n"
              "T03\t[SM]|20240103|20240104|2\tTSTU/DO//MachDate(RG)20240103|MachDate(RL)20240104\n"
              "T03\t[SN]|2|\t\n"_s);
}

// T03 was off line when the machine got another id.
TEST_F(CentralStationTest, WhatComesUnderAFormerIdGoesToTheMachine) {
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M2');"
                   "INSERT INTO z9conf VALUES ('FORMER PROCESS IDS','M1','M2')"_s);
    TerminalWire terminal(station->port(), u"T03"_s);
    // The product is called M1 like the machine, to show that just the machine's id is replaced.
    const auto record = [&](const QString &id, const QString &machine) {
        const Tspr made{
            .Id = id, .MachDate = machine + u"20240105080000"_s, .Id_Prod = u"M1"_s, .Qt = 0.0004};
        terminal.direct(u"20240105080001"_s, u"1"_s, u"[IC]|0|%1|20240105080000|0"_s.arg(machine),
                        record::insertion(made).text());
        return database().run(u"SELECT MachDate,Id_Prod FROM z9tspr WHERE Id='%1'"_s.arg(id));
    };
    EXPECT_EQ(record(u"A"_s, u"M1"_s), u"M220240105080000\tM1\n"_s);
    // The sender is told as well, since its own copy still has the record under M1.
    EXPECT_TRUE(database().run(u"SELECT DbOper FROM z9sybu WHERE `To`='T03'"_s).contains(u"|M220240105"_s));
    // M10 only begins like M1 and has no former id, so it stays as it is.
    EXPECT_EQ(record(u"B"_s, u"M10"_s), u"M1020240105080000\tM1\n"_s);
    // Once there is a machine M1 again, the entry in z9conf no longer applies and the record stays
    // with M1.
    database().run(u"DELETE FROM z9sybu;INSERT INTO z9mach (Id) VALUES ('M1')"_s);
    EXPECT_EQ(record(u"C"_s, u"M1"_s), u"M120240105080000\tM1\n"_s);
    terminal.direct(u"20240105080002"_s, u"CENTRAL"_s, u"[PR]"_s);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sybu WHERE `To`='T03' AND DbOper LIKE 'Mach\tX%'"_s),
              u"1\n"_s);
}

// Whoever adds a table of what is recorded, or another column that names a machine there, finds out here.
TEST_F(CentralStationTest, NothingIsRecordedUnderAFormerId) {
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M2');"
                   "INSERT INTO z9conf VALUES ('FORMER PROCESS IDS','M1','M2')"_s);
    const FormerMachines machines;
    QFile file(projectFile(u"schema/tables.tsv"_s));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QString tables = QString::fromUtf8(file.readAll());
    // Picks columns by their description: those that begin with machine, except machine state, and
    // the tasks of CAut.
    static const QRegularExpression naming(u"^machine(?! state)|^task \\(CAut"_s);
    int checked = 0;
    for (const QString &line : tables.split(u'\n')) {
        const QStringList fields = line.split(u'\t'); // table, column, type, key, default, meaning
        // A table counts as recorded if the list also has one of the same name with _h at its end.
        const bool isRecorded = tables.contains(u"\n%1_h\t"_s.arg(fields[0]));
        if (!isRecorded || !naming.match(fields.value(5)).hasMatch())
            continue;
        // Builds a value in the form the column uses: id and time for MachDate, the id alone for a
        // machine, and id with -T1 for a task. So M1-T1 must become M2-T1, with the rest
        // unchanged.
        const QString rest = fields[1] == "MachDate"_L1     ? u"20260101080000"_s
                             : fields[5].startsWith("m"_L1) ? QString()
                                                            : u"-T1"_s;
        TerminalMessage message;
        message.change = u"%1\tU\t%2=M1%3\tId=1"_s.arg(fields[0], fields[1], rest);
        EXPECT_TRUE(machines.follow(message)) << line.toStdString();
        EXPECT_EQ(message.change, u"%1\tU\t%2=M2%3\tId=1"_s.arg(fields[0], fields[1], rest));
        ++checked;
    }
    // If the layout or the wording of the list changed, the loop might skip every line and pass;
    // this lower limit would then fail.
    EXPECT_GT(checked, 15);
}

// The test itself works on copies of the tables, as T03.
class CopiesTest : public CentralStationTest {
protected:
    // The station is down while the tables are filled, so it starts on finished data, and the
    // copies are made last. The checks use EXPECT because the ASSERT macros can't be used in a
    // constructor.
    CopiesTest() {
        station->kill();
        database().run(u"DELETE FROM z9conf"_s);
        database().fillWithExamplePlant();
        // What writes records by itself.
        database().run(u"DELETE FROM z9conf WHERE Var IN ('Simulation','Envision');DELETE FROM z9caut;DELETE "
                       u"FROM z9meas;"
                       "UPDATE z9spca SET Done=1"_s);
        station->start();
        modDatabases::CheckOptions(true);
        EXPECT_TRUE(modDatabases::KeepCopies(true));
    }
    // Members are set up before the constructor's body runs, so the folder is there when the
    // copies are made, and to is ready when from is worked out from it. With an UpdMax of 30 the
    // two span the last 30 days.
    LocalFolder folder;
    const QString to = VarnekUtiCommon::GetNowStamp();
    const QString from =
        VarnekUtiCommon::DateToStamp(VarnekUtiCommon::StampToDate(to).addDays(-program().options->UpdMax));
};

// The terminal tells sums of its copies. One unit has got lost there.
TEST_F(CopiesTest, SendsWhatDiffersFromTheCopiesOfATerminal) {
    TerminalWire terminal(station->port(), u"T03"_s);
    // Empties the queue first, so the result has just what this request brings: the names of the
    // tables with changes, each once. A message without a change gives an empty line.
    const auto answer = [&](const QString &request) {
        database().run(u"DELETE FROM z9sybu"_s);
        terminal.direct(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, request);
        return database().run(u"SELECT DISTINCT SUBSTRING_INDEX(DbOper,'\t',1) FROM z9sybu ORDER BY 1"_s);
    };
    EXPECT_EQ(answer(modMain::UpdateRequest(from, to)), u"\n"_s);
    EXPECT_EQ(database().run(u"SELECT Content FROM z9sybu"_s), u"[U2]|0\n"_s);
    // The same sums under another heading: mid(4) cuts off the four characters of the old one.
    // This time the station stores them for T03, with the range they are for.
    answer(u"[ST]"_s + modMain::UpdateRequest(from, to).mid(4));
    EXPECT_EQ(database().run(u"SELECT MIN(Val),StSince,StTo FROM z9stdb JOIN z9stat USING (Id_Devi) "
                             "WHERE Row=1 AND Id_Devi='T03'"_s),
              u"202407\t%1\t%2\n"_s.arg(from, to));

    RecordFile units;
    ASSERT_TRUE(VarnecPDB::OpenPdbTable(units, u"Unit"_s, false, RecordFile::ReadWrite));
    // Removes a unit from the local copy while the database keeps it, so the sums no longer agree.
    ASSERT_TRUE(units.first() && units.remove());
    // The blank first line is the message without a change. Eight tables follow for one lost unit,
    // so tables other than the one that differs are sent too.
    EXPECT_EQ(answer(modMain::UpdateRequest(from, to)),
              u"\nDeLi\nDeMa\nLiLi\nLiMa\nMTP2\nPeLi\nPeMa\nUnit\n"_s);
    // Without sums everything that terminals have copies of.
    const QStringList all = answer(u"[UM]|%1|%2"_s.arg(from, to)).split(u'\n', Qt::SkipEmptyParts);
    EXPECT_EQ(all.size(), modDatabases::CopiedTables().size());
}

TEST_F(CopiesTest, TellsTerminalsWithCopiesWhatTheStationWrites) {
    TerminalWire terminal(station->port(), u"T03"_s);
    EXPECT_TRUE(terminal.readUntil(u"Id=IM01"_s).contains(u"~Macs\tIU\tIM01|"_s)); // as it was until now
    // What shows how things are now comes at once, records wait until the terminal has them.
    QString row = terminal.direct(to, u"CENTRAL"_s, u"[OS]|IM01|0|%1|0|ANA"_s.arg(to));
    // Takes the last change of IM01 out of everything received and cuts it off at the end of its
    // frame, as earlier frames may hold an older state.
    row = row.mid(row.lastIndexOf(u"Macs\tIU\tIM01|"_s)).section(u']', 0, 0);
    program().device.KI = true;
    EXPECT_EQ(VarnecPDB::ApplyChange(row, false), VarnecPDB::Applied);
    const QString waiting = database().run(u"SELECT DbOper FROM z9sybu WHERE DbOper<>'' ORDER BY Id"_s);
    // run() shows a tab inside a value as backslash and t; it has to be a real tab again before
    // the change can be applied.
    for (QString change : waiting.split(u'\n', Qt::SkipEmptyParts))
        EXPECT_EQ(VarnecPDB::ApplyChange(change.replace(u"\\t"_s, u"\t"_s), false), VarnecPDB::Applied);
    RecordFile file;
    ASSERT_TRUE(VarnecPDB::OpenPdbTable(file, u"Macs"_s, false, RecordFile::Read));
    ASSERT_TRUE(file.find(0, u"IM01"_s));
    EXPECT_EQ(file.text(u"Id_TU") + file.text(u"Id_TUSince"), u"FAI"_s + to);
    database().run(u"DELETE FROM z9sybu"_s);
    // With all changes applied, the sums of the copies must agree with the database again, so the
    // station has nothing to send.
    terminal.direct(to, u"CENTRAL"_s, modMain::UpdateRequest(from, VarnekUtiCommon::GetNowStamp()));
    EXPECT_EQ(database().run(u"SELECT Content FROM z9sybu"_s), u"[U2]|0\n"_s);
}

// A state is written, but the station's connection breaks before it hears so.
TEST_F(CopiesTest, TellsWhatWasWrittenWhenTheDatabaseBrokeOff) {
    std::atomic<bool> breaks = false;
    database().open();
    const int serverPort = program().company.CurrentDBPort;
    // A link between the station and the database that passes everything on in both directions and
    // can cut the connection at a chosen statement.
    SocketThread link(
        [=](QTcpSocket &client) {
            // As a child of the client the socket is found again by findChild() when data comes,
            // and it is deleted together with the client.
            auto *server = new QTcpSocket(&client);
            server->connectToHost(QHostAddress::LocalHost, quint16(serverPort));
            server->waitForConnected();
            for (QTcpSocket *socket : {&client, server})
                socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
            QObject::connect(&client, &QTcpSocket::disconnected, server, &QTcpSocket::disconnectFromHost);
            QObject::connect(server, &QTcpSocket::readyRead, &client,
                             [&client, server] { client.write(server->readAll()); });
        },
        [&](QTcpSocket &client) {
            auto *server = client.findChild<QTcpSocket *>();
            const QByteArray question = client.readAll();
            server->write(question);
            // exchange(false) comes last, so that no other statement uses up the flag, and it cuts
            // the connection just once; the repeated attempt gets through.
            if (question.contains("UPDATE z9macs") && question.contains("CLEA") && breaks.exchange(false)) {
                server->waitForBytesWritten();
                server->waitForReadyRead(); // it is done
                // The server has answered by now, so the update is done. abort() drops the answer,
                // and the station can't know whether its statement took effect.
                client.abort();
            }
        });
    station->kill();
    const StationProgram other({u"--db=127.0.0.1:%1"_s.arg(link.port())});
    TerminalWire terminal(other.port(), u"T03"_s);
    terminal.readUntil(u"Macs\tIU\tIM01|"_s);
    breaks = true;
    database().run(u"UPDATE z9tstu SET Id_TU='CLEA' WHERE MachDate LIKE 'IM01%' AND EndTime=''"_s);
    EXPECT_TRUE(terminal.readUntil(u"|CLEA|"_s).endsWith(u"|CLEA|"_s));
    // Without this the test would also pass if the cut had never happened.
    EXPECT_FALSE(breaks);
}

// A message that the database refuses now comes again; one that it can never take does not hold up the
// others.
TEST_F(CentralStationTest, GoesOnAfterAChangeThatCannotBeDone) {
    TerminalWire terminal(station->port(), u"T01"_s);
    // A table that doesn't exist, then a tab inside a field. Both are given up, and the unit in
    // the third message must still be written.
    terminal.direct(u"20240105080000"_s, u"CENTRAL"_s, u"[SM]"_s, u"Nothing\tI\tA\t"_s);
    terminal.direct(u"20240105080000"_s, u"CENTRAL"_s, u"[OS]|M1|0|20240105080000|1|A\tB"_s);
    terminal.direct(u"20240105080001"_s, u"CENTRAL"_s, u"[SM]"_s, u"Unit\tIU\tPCS|3\tId=PCS"_s);
    EXPECT_EQ(database().run(u"SELECT Id,`Order` FROM z9unit"_s), u"PCS\t3\n"_s);

    // Nor does what can't follow from it: no message takes that person, who has approved, too.
    database().run(u"INSERT INTO z9ctrl (Id,Approvs) VALUES ('C1','B#1')"_s);
    TerminalWire(station->port(), u"T03"_s)
        .direct(u"20240105080000"_s, u"1"_s, u"Upd"_s, u"Ctrl\tUO\tApprovs=ANA\tId=C1"_s);
    EXPECT_EQ(database().run(u"SELECT Approvs FROM z9ctrl"_s), u"ANA\n"_s);
}

// The terminal keeps what it has no receipt for, and sends it again in an exchange.
TEST_F(CentralStationTest, ConfirmsNoPressThatCannotBeStored) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    const auto press = [&](const QString &text) { return u"[T2]|ANA|0|P|"_s + text; };
    auto terminal = std::make_unique<TerminalWire>(station->port(), u"T01"_s);
    terminal->direct(now, u"CENTRAL"_s, press(u"stored"_s));
    // Without its table the press can't be stored. The station must not confirm it, which shows as
    // an exception in direct().
    database().run(u"RENAME TABLE z9logs TO elsewhere"_s);
    EXPECT_THROW(terminal->direct(now, u"CENTRAL"_s, press(u"kept"_s)), std::runtime_error);
    database().run(u"RENAME TABLE elsewhere TO z9logs"_s);
    terminal = std::make_unique<TerminalWire>(station->port(), u"T01"_s);
    terminal->send(u"#W"_s + TerminalWire::field(u"T01"_s));
    terminal->readUntil(u"CENTRAL"_s);
    terminal->send(u"#S000002"_s);
    terminal->readUntil(u"#R000002"_s);
    // Sends both presses under one stamp. The first was stored and confirmed before, so it may not
    // appear twice; the second is new although the stamp is the same.
    terminal->send(u"#N000002~CENTRAL~%1~%2~~%1~%3~~"_s.arg(now, press(u"stored"_s), press(u"kept"_s)));
    terminal->readUntil(u"#O000002"_s);
    EXPECT_EQ(database().run(u"SELECT Text FROM z9logs WHERE Proc='P' ORDER BY Id"_s), u"stored\nkept\n"_s);
}

TEST_F(CentralStationTest, EndsWhenItIsAskedToAndKnowsWhoWasThere) {
    const TerminalWire terminal(station->port(), u"T01"_s);
    database().run(u"UPDATE z9stat SET Status='202407' WHERE Id_Devi='T01'"_s);
    EXPECT_TRUE(station->end());
    // Ending sets Conn to 0 even for a terminal that is still connected, but keeps its Status.
    EXPECT_EQ(database().run(u"SELECT Conn,Status FROM z9stat WHERE Id_Devi='T01'"_s), u"0\t202407\n"_s);
}

// T02 has stopped in the middle of a change of M1.
TEST_F(CentralStationTest, NobodyWaitsForATerminalThatHasStopped) {
    database().run(u"INSERT INTO z9mach (Id) VALUES ('M1')"_s);
    const QString now = VarnekUtiCommon::GetNowStamp(), off = u"[OS]|M1|0|%1|1|ANA"_s.arg(now);
    TerminalWire terminal(station->port(), u"T01"_s);
    TerminalWire other(station->port(), u"T03"_s);
    {
        DbTransaction frozen;
        // The test holds the time line of M1 in an open transaction, as a terminal would that
        // stopped halfway. The change of M1 sent next can't go on until the block ends.
        Tstu::HoldTimeLine(u"M1"_s);
        terminal.send(u"#D0000000001"_s + QStringList{now, u"T01"_s, u"CENTRAL"_s, off, {}}.join(u'~') +
                      u']');
        QElapsedTimer time;
        time.start();
        // T03 wants nothing from M1 and has to be served at once, although the message of T01 is
        // stuck.
        other.synchronize();
        EXPECT_LT(time.elapsed(), 4000);
        EXPECT_THROW(terminal.synchronize(), std::runtime_error) << "it keeps its press";
    }
    // The transaction has ended with the block, so the same message goes through now. One row FAI
    // shows that the stuck attempt left nothing behind.
    TerminalWire(station->port(), u"T01"_s).direct(now, u"CENTRAL"_s, off);
    EXPECT_EQ(database().run(u"SELECT Id_TU FROM z9tstu"_s), u"FAI\n"_s);
}

// It hears of its dashboard in the middle of the exchange.
TEST_F(CentralStationTest, AnswersATerminalThatItTellsSomethingMeanwhile) {
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','Press')"_s);
    TerminalWire terminal(station->port(), u"T01"_s);
    terminal.send(u"#W"_s + TerminalWire::field(u"T01"_s));
    terminal.readUntil(u"CENTRAL"_s);
    terminal.send(u"#S000001"_s);
    terminal.readUntil(u"#R000001"_s);
    terminal.send(u"#N000001~CENTRAL~20240105080000~[D4]|0|en|ANA|A1|M1|T01~~"_s);
    // T01 is among the terminals named in the request, so [D5] reaches it on this connection
    // before the receipt, which must still come, and come whole.
    const QString answer = terminal.readUntil(u"#O000001"_s);
    EXPECT_TRUE(answer.contains(u"[D5]|M1"_s) && answer.endsWith(u"#O000001"_s)) << answer.toStdString();
}

TEST_F(CentralStationTest, DeliversMessagesFromTheDatabase) {
    TerminalWire terminal(station->port(), u"T01"_s);
    database().run(
        u"INSERT INTO z9msgs (Id_Dest,Subject,Prior) VALUES ('T01','[GS]|1|2',1),('T01','[EA]',0)"_s);
    EXPECT_EQ(terminal.readUntil(u"CENTRAL"_s), u"#W0000000001 CENTRAL"_s);
    // It asks to send at the same moment, and each side would wait for the other.
    terminal.send(u"#W0000000001     T01"_s);
    // The station steps back with #A and then asks again, so the terminal can permit it and
    // neither waits for the other.
    EXPECT_EQ(terminal.readUntil(u"CENTRAL"_s), u"#A0000000001 CENTRAL"_s);
    EXPECT_EQ(terminal.readUntil(u"CENTRAL"_s), u"#W0000000001 CENTRAL"_s);
    terminal.send(u"#T0000000001     T01"_s);
    EXPECT_EQ(terminal.readUntil(u"2"_s), u"#S000002"_s);
    terminal.send(u"#R000002"_s);
    const QString data = terminal.readUntil(u"2~~"_s);
    // Prior decides the order, not the order of insertion: [EA] has 0 and goes before [GS] with 1.
    EXPECT_TRUE(data.indexOf(u"[EA]"_s) < data.indexOf(u"[GS]|1|2"_s)) << data.toStdString();
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9msgs WHERE Processed=''"_s), u"0\n"_s);
}

TEST_F(CentralStationTest, AsksAgainAfterItsMessagesHaveGone) {
    TerminalWire terminal(station->port(), u"T01"_s);
    const QString message = u"INSERT INTO z9sybu (`To`,Id_Msg,Content) VALUES ('T01','1','[EA]')"_s;
    for (const bool isDeleted : {true, false}) {
        database().run(message);
        EXPECT_EQ(terminal.readUntil(u"CENTRAL"_s), u"#W0000000001 CENTRAL"_s);
        // The message disappears between the question and the permission. The station has to call
        // the exchange off with #A instead of announcing a count, and must be able to ask again in
        // the second round.
        if (isDeleted)
            database().run(u"DELETE FROM z9sybu"_s);
        terminal.send(u"#T0000000001     T01"_s);
        EXPECT_EQ(terminal.readUntil(isDeleted ? u"CENTRAL"_s : u"1"_s),
                  isDeleted ? u"#A0000000001 CENTRAL"_s : u"#S000001"_s);
    }
}

TEST_F(CentralStationTest, GivesAPortThatNobodyUsesToOthers) {
    database().run(u"INSERT INTO z9conf VALUES ('CENTRAL','MaxPorts','1')"_s);
    station = std::make_unique<StationProgram>(); // not on its former ports: the one behind may be taken
    {
        const TerminalWire first(station->port(), u"T01"_s);
        // T01 holds the one port there is, so T02 gets 0. The block ends that session, and the
        // port has to be free again at once.
        EXPECT_EQ(TerminalWire::requestPort(station->port(), u"T02"_s), 0);
    }
    EXPECT_GT(TerminalWire::requestPort(station->port(), u"T02"_s), 0);
}

TEST_F(CentralStationTest, GoesOnAfterTheDatabaseWasAway) {
    TestServer server;
    const ScratchDatabase copy(server, database().directorySchema());
    copy.run(u"INSERT INTO z9devi (Id) VALUES ('T01')"_s);
    copy.open();
    const StationProgram other;
    server.kill();
    server.start();
    // Until the station is back it ends every session, and the terminal keeps its messages.
    const QString question = u"SELECT DISTINCT Text FROM z9logs WHERE Proc='P'"_s;
    QElapsedTimer time;
    time.start();
    // Each try sends the press in a new session until it is stored or 30 seconds have passed. A
    // press may have been stored although its session broke, and the next try then adds another;
    // DISTINCT in the question allows for that.
    while (copy.run(question).isEmpty() && time.elapsed() < 30'000) {
        try {
            TerminalWire(other.port(), u"T01"_s)
                .direct(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[T2]|ANA|0|P|back"_s);
        } catch (const std::runtime_error &) {
            continue; // not yet
        }
    }
    EXPECT_EQ(copy.run(question), u"back\n"_s);
}
