// The list of programs and what is asked of them.
#include "console/document/ActivityPage.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "platform/clock.h"
#include "platform/registry.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/TextBox.h"
#include "tests/console/ConsoleTest.h"

#include <QInputDialog>
#include <QMenu>

using namespace Qt::StringLiterals;
using namespace console;
using settings::at;

class ActivityTest : public ConsoleTest {
protected:
    ActivityTest() {
        clockwork::freezeAt(QDateTime(QDate(2024, 3, 1), QTime(9, 30), Qt::UTC));
        database().run(
            u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','PortBase','11001'),"
            "('CENTRAL','UpdMax','2');"
            "INSERT INTO z9stat (Type,Name,ParamsUni,Host,PID,Id_Devi,Port,Conn,Pct,Status,Alive) VALUES "
            "('Srv','CENTRAL','','SRV',7,'CENTRAL',0,1,0.0004,'','20240301092959'),"
            "('Port','CENTRALMPORT','11002','SRV',7,'T''1',11002,1,0,'on','20240301092900'),"
            "('Port','CENTRALMPORT','11003','SRV',7,'T2',11003,0,0,'off',''),"
            "('Task','CALCOEE','','SRV',9,'',0,0,62.5,'M1','20240301092900'),"
            "('Task','CALCOEE','','OTHER',9,'',0,0,0,'M2','20240301092900')"_s);
        document = std::make_unique<frmDocument>(sessionOf(database()));
        document->showModeless();
        list = document->find<ui::ListView>(u"lstProcs"_s);
    }
    int rowOf(const QString &cell) const {
        for (int row = 1; row < list->rows(); ++row) {
            for (int column = 0; column < list->cols(); ++column) {
                if (list->shownText(row, column) == cell)
                    return row;
            }
        }
        return 0;
    }
    QString status() const { return at<ui::Label>(*document, "staBar").caption(); }
    // Opens the menu over that row. Its entries that answer; the one with that caption is chosen.
    QStringList chooseOver(const QString &cell, const QString &caption = {}) {
        QStringList ready;
        QTimer::singleShot(0, qApp, [&] {
            auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
            ASSERT_TRUE(menu);
            for (QAction *action : menu->actions()) {
                if (action->isEnabled())
                    ready << action->text();
                if (action->text() == caption)
                    menu->setActiveAction(action);
            }
            hand::key(*menu, caption.isEmpty() ? Qt::Key_Escape : Qt::Key_Return);
        });
        const int row = rowOf(cell);
        EXPECT_GT(row, 0) << cell.toStdString();
        hand::click(*list, {20, list->rowTop(row) + 5}, Qt::RightButton);
        return ready;
    }
    // The proposal of the next input box, which gets this answer.
    void willAnswer(const QString &answer) {
        QTimer::singleShot(0, qApp, [this, answer] {
            auto *box = qobject_cast<QInputDialog *>(QApplication::activeModalWidget());
            if (!box)
                return willAnswer(answer);
            proposal = box->textValue();
            box->setTextValue(answer);
            box->accept();
        });
    }
    QString requests() {
        return database()
            .run(
                u"SELECT CONCAT_WS(' ',Id_From,Id_Dest,Subject,Prior,Processed='') FROM z9msgs ORDER BY Id"_s)
            .trimmed();
    }

    std::unique_ptr<frmDocument> document;
    ui::ListView *list = nullptr;
    QString proposal;
};

TEST_F(ActivityTest, FollowsTheProgramsWithoutLosingTheSelectedOne) {
    ASSERT_EQ(list->rows(), 6);
    QStringList cells;
    for (int column = 0; column < list->cols(); ++column)
        cells << list->shownText(rowOf(u"CENTRAL"_s), column);
    EXPECT_EQ(cells.join(u'|'), u"Srv|CENTRAL||SRV|7|CENTRAL|0|1||0.00||01/03/2024 09:29"_s);
    list->setRow(rowOf(u"M2"_s));
    database().run(
        u"DELETE FROM z9stat WHERE Name='CENTRAL'; UPDATE z9stat SET Status='M3' WHERE Host='OTHER'"_s);
    document->RefreshActivity();
    EXPECT_EQ(list->shownText(list->row(), 10), u"M3"_s);
    database().run(u"DELETE FROM z9stat WHERE Host='OTHER'"_s);
    document->RefreshActivity();
    EXPECT_EQ(list->row(), 0);
    document->activateWindow();
    ASSERT_TRUE(hand::waitUntil([&] { return document->isActiveWindow(); }));
    at<ui::CheckBox>(*document, "chkGeneric(13)").setValue(ui::CheckClear);
    database().run(u"DELETE FROM z9stat"_s);
    document->RefreshActivity();
    EXPECT_EQ(list->rows(), 4) << "only when somebody comes back or asks";
    hand::key(*document, Qt::Key_F5);
    EXPECT_EQ(list->rows(), 1);
    database().run(u"INSERT INTO z9stat (Name) VALUES ('BIGDATA')"_s);
    QEvent comesBack(QEvent::WindowActivate);
    QCoreApplication::sendEvent(document.get(), &comesBack);
    EXPECT_EQ(list->rows(), 2);
}

TEST_F(ActivityTest, TellsHowFarTheStationIsBehind) {
    auto &bar = at<ui::Shape>(*document, "shaMonitorCentral");
    const int whole = at<ui::Shape>(*document, "shaMonitorCentralFrame").width();
    const auto color = [&] {
        for (const int role : {modCommon::GREEN, modCommon::YELLOW, modCommon::RED}) {
            if (bar.backColor() == modCommon::GetThemeColor(0, role))
                return role;
        }
        return -1;
    };
    document->RefreshActivity();
    EXPECT_EQ(bar.width(), 0);
    EXPECT_EQ(color(), modCommon::GREEN);
    database().run(u"INSERT INTO z9msgs (DateTime) VALUES ('20240301092600'),('20240301092900'),"
                   "('20240301092900'),('20240301092900')"_s);
    const std::pair<QTime, int> cases[] = {{{9, 30, 59}, modCommon::GREEN},  {{9, 31}, modCommon::YELLOW},
                                           {{9, 35, 59}, modCommon::YELLOW}, {{9, 36}, modCommon::RED},
                                           {{9, 36}, modCommon::YELLOW},     {{9, 36}, modCommon::RED}};
    for (const auto &[time, expected] : cases) {
        clockwork::freezeAt(QDateTime(QDate(2024, 3, 1), time, Qt::UTC));
        document->RefreshActivity();
        EXPECT_EQ(color(), expected) << time.toString().toStdString();
        EXPECT_EQ(bar.width(), whole);
    }
    EXPECT_EQ(at<ui::Label>(*document, "lblGeneric(30)").caption(), u"01/03/2024 09:26:00"_s);
    database().run(u"DELETE FROM z9msgs WHERE DateTime='20240301092900' LIMIT 2"_s);
    document->RefreshActivity();
    EXPECT_EQ(bar.width(), whole / 2);
    EXPECT_EQ(at<ui::Label>(*document, "lblMonitorToCentralWorkLoad").caption(), u"4"_s);
}

TEST_F(ActivityTest, TheMenuHasWhatAProcessUnderstands) {
    const QStringList ofTerminals{u"View log"_s,
                                  u"View status"_s,
                                  u"Request cache update"_s,
                                  u"Remove pending Sync"_s,
                                  u"Request update version"_s,
                                  u"Request app. Exit"_s};
    EXPECT_EQ(chooseOver(u"T2"_s), ofTerminals) << "not connected";
    EXPECT_EQ(chooseOver(u"T'1"_s).contains(u"Request update status"_s), true);
    EXPECT_EQ(chooseOver(u"CENTRAL"_s), (QStringList{u"Request update status"_s, u"Request termination"_s}));
    EXPECT_EQ(chooseOver(u"M1"_s), QStringList{u"Request termination"_s});
}

TEST_F(ActivityTest, SendsRequestsToDevices) {
    willAnswer(u"15/02/2024 08:00"_s);
    chooseOver(u"T'1"_s, u"Request update status"_s);
    EXPECT_EQ(proposal, u"28/02/2024 09:30:00"_s);
    EXPECT_EQ(status(), u"Update status requests for T'1 sent"_s);
    EXPECT_EQ(requests(), u"CENTRAL T'1 [GS]|20240215080000|20240217080000 0 1"_s);
    for (const QString &answer : {u""_s, u"soon"_s, u"08:00"_s}) {
        if (!answer.isEmpty())
            willPress(u"OK"_s);
        willAnswer(answer);
        chooseOver(u"T'1"_s, u"Request update status"_s);
    }
    EXPECT_EQ(messages.count(u"Please enter a valid date & time."_s), 2);
    database().run(u"TRUNCATE z9msgs"_s);

    at<ui::TextBox>(*document, "txtDivMin").setText(u"60"_s);
    willAnswer(u"15/02/2024 08:00"_s);
    chooseOver(u"T'1"_s, u"Request cache update"_s);
    chooseOver(u"CENTRAL"_s, u"Request update status"_s);
    chooseOver(u"T2"_s, u"Request update version"_s);
    willPress(u"No"_s);
    chooseOver(u"T2"_s, u"Request app. Exit"_s);
    EXPECT_EQ(status(), u"Application update version request to T2 sent"_s);
    willPress(u"Yes"_s);
    chooseOver(u"T2"_s, u"Request app. Exit"_s);
    EXPECT_EQ(status(), u"Application termination request to T2 sent"_s);
    EXPECT_EQ(requests(), u"CENTRAL T'1 [RU]|20240215080000|20240217080000|60 0 1\n"
                          "CENTRAL CENTRAL [GS]|20240228093000|20240301093000 0 1\n"
                          "CENTRAL T2 [UV] 0 1\n"
                          "CENTRAL T2 [EA] 0 1"_s);
    database().run(u"RENAME TABLE z9msgs TO away"_s);
    willPress(u"Yes"_s);
    chooseOver(u"T2"_s, u"Request app. Exit"_s);
    EXPECT_TRUE(status().startsWith(u"1146-"_s)) << status().toStdString();
    database().run(u"RENAME TABLE away TO z9msgs"_s);
}

TEST_F(ActivityTest, EndsAProcessOfItsComputerOnly) {
    chooseOver(u"M2"_s, u"Request termination"_s);
    EXPECT_EQ(status(), u"Termination requested for pid 9."_s);
    EXPECT_EQ(database().run(u"SELECT Name,Host FROM z9stat WHERE ReqEnd=1"_s), u"CALCOEE\tOTHER\n"_s);
    database().run(u"INSERT INTO z9sybu (`To`) VALUES ('T''1'),('T''1'),('T2')"_s);
    willPress(u"No"_s);
    chooseOver(u"T'1"_s, u"Remove pending Sync"_s);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9sybu"_s), u"3\n"_s);
    willPress(u"Yes"_s);
    chooseOver(u"T'1"_s, u"Remove pending Sync"_s);
    EXPECT_EQ(status(), u"Pending syncronization requests deleted for T'1."_s);
    EXPECT_EQ(database().run(u"SELECT `To` FROM z9sybu"_s), u"T2\n"_s);
}

TEST_F(ActivityTest, ShowsWhatADeviceHasTold) {
    database().run(
        u"UPDATE z9stat SET StLast='20240301080000',StSince='20240201000000' WHERE Port=11002;"
        "INSERT INTO z9stdb (Id_Devi,Row,Col,Val) VALUES ('T''1',1,1,2),('T''1',1,2,3),('T''1',2,3,10),"
        "('T''1',4,4,20),('T2',3,1,99)"_s);
    chooseOver(u"T'1"_s, u"View status"_s);
    const std::unique_ptr<ui::Form> window(ui::findForm(u"frmTooltip"_s));
    ASSERT_TRUE(window);
    EXPECT_EQ(window->caption(), u"Local DB status of T'1"_s);
    const QString text = window->find<ui::Label>(u"lblStatus"_s)->caption();
    EXPECT_TRUE(text.startsWith("Updated: 01/03/2024 08:00:00\r\nSince: 01/02/2024\r\nTo: Not updated.\r\n"
                                "Ver: 5\r\nBuss: 10\r\nDevices: \r\nProcesses: 20\r\n"_L1))
        << text.toStdString();
    EXPECT_TRUE(text.endsWith("TOTAL: 30"_L1)) << text.toStdString();
}

TEST_F(ActivityTest, ShowsHowTheNimbraSynchronisationIs) {
    const auto card = [&] {
        QString shown;
        for (const char *sign : {"imgOff(4)", "imgStopped(4)", "imgWait(4)", "imgStarted(4)"})
            shown +=
                at(*document, sign).visible() ? at<ui::Label>(*document, sign).caption() + u' ' : QString();
        return shown + at<ui::Label>(*document, "lblNimbraStatus").caption();
    };
    EXPECT_EQ(card(), u"Stopped Disabled"_s);
    registry::write(registry::Root::Machine, document->session().supervisorKey(), u"NimbraSyncActivated"_s,
                    u"1"_s);
    document->settingsPages().reload();
    const std::pair<int, const char *> cases[] = {
        {3, "Started now"}, {1, "Wait now"}, {9, "Wait now"}, {2, "Stopped now"}};
    for (const auto &[state, expected] : cases) {
        database().run(u"DELETE FROM control; INSERT INTO control (Nimbra_Status,Nimbra_Msg) "
                       "VALUES (%1,'now')"_s.arg(state));
        document->RefreshActivity();
        EXPECT_EQ(card(), QLatin1StringView(expected)) << state;
    }
    database().run(u"RENAME TABLE control TO away"_s);
    hand::click(at(*document, "lblNimbraStatus"));
    EXPECT_TRUE(card().startsWith("Stopped 1146-"_L1)) << card().toStdString();
    database().run(u"RENAME TABLE away TO control"_s);
}
