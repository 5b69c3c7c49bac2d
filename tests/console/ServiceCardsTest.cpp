// The services on the activity page: what their cards show and do.
#include "console/document/ServiceCards.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "platform/identity.h"
#include "platform/services.h"
#include "tests/console/ConsoleTest.h"
#include "tests/station/TerminalWire.h"
#include "tests/support/HttpServer.h"
#include "tests/support/StationProgram.h"

#include <QMutex>
#include <QTcpServer>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using namespace console;
using settings::at;

// Presses the buttons of the service cards and compares what each card then shows with the state
// of the services. Without an API the services are an object in memory, which a test can also
// change behind the document's back; the page notices that only when it is refreshed or a command
// is given. With an API the commands go to a scripted HTTP server, for answers that are hard to
// provoke, or to a real station whose terminal port shows whether a half is running. A card is
// read as one text, so a wrong sign or a button wrongly grey fails the same comparison.
class ServiceCardsTest : public ConsoleTest {
protected:
    ServiceCardsTest() { services::use(memory); }
    ~ServiceCardsTest() override { services::use({}); }
    // The word on the card and the captions of its buttons, in brackets when they are grey.
    static QString card(frmDocument &document, int number) {
        QStringList texts;
        // Each visible sign is added, so two signs shown at once would make the text differ from
        // the expected one.
        for (const char *sign : {"imgOff", "imgStopped", "imgStarted", "imgWait"}) {
            const auto *label = document.find<ui::Label>(QString::fromLatin1(sign), number);
            if (label->isVisible())
                texts << label->caption();
        }
        for (const char *name : {"cmdSrvStart", "cmdSrvInstall"}) {
            const auto *button = document.find<TarskButton>(QString::fromLatin1(name), number);
            texts << (button->enabled() ? button->caption() : u'(' + button->caption() + u')');
        }
        return texts.join(u", "_s);
    }
    static void press(frmDocument &document, const char *buttons, int number) {
        // Both signals are sent, in the order of a real press. A grey button ends only this
        // function, not the test that called it.
        auto &button = hand::control<TarskButton>(document, QString::fromLatin1(buttons), number);
        ASSERT_TRUE(button.enabled());
        emit button.pressBegan();
        emit button.clicked();
    }
    static QString status(const frmDocument &document) { return at<ui::Label>(document, "staBar").caption(); }
    // With a server API that the directory of companies names.
    std::shared_ptr<ServerSession> sessionWith(const QString &api) {
        // Has to be written before the session opens its API, which takes the address from there.
        company.run(u"UPDATE %1.comp SET APIHost='%2'"_s.arg(company.directorySchema(), api));
        auto session = sessionOf(company, ownServer());
        const ServerAnswer answer = session->openApi();
        EXPECT_TRUE(session->usesApi()) << answer.reason().toStdString();
        return session;
    }

    ScratchDatabase company{ownServer()};
    QTemporaryDir folder;
    std::shared_ptr<services::Memory> memory = services::inMemory();
    const QString central = u"tarskZ9_Central_0000000001"_s;
};

TEST_F(ServiceCardsTest, ServicesOfThisComputerComeRunAndGo) {
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    EXPECT_EQ(card(document, CentralService), u"Not installed, (Start), Install"_s);
    press(document, "cmdSrvInstall", CentralService);
    ASSERT_EQ(card(document, CentralService), u"Stopped, Start Service, Uninstall"_s);
    const services::Service made = memory->installed.value(central);
    EXPECT_EQ(made.displayName, u"tarskZ9 Central Service 0000000001"_s);
    EXPECT_EQ(made.startType, services::StartType::Automatic);
    EXPECT_EQ(made.arguments.size(), 1);
    // The arguments are a single text with its parts separated by *: host, port, number of the
    // company and more.
    EXPECT_TRUE(made.arguments.first().startsWith(u"127.0.0.1*%1*0000000001*"_s.arg(ownServer().port())));
    press(document, "cmdSrvStart", CentralService);
    EXPECT_EQ(card(document, CentralService), u"Started, Stop Service, (Uninstall)"_s);
    EXPECT_EQ(memory->state(central), services::State::Running);

    // Set directly, as a service does that takes its time. While it is stopping neither button may
    // be used.
    memory->states[central] = services::State::Stopping;
    document.RefreshActivity();
    EXPECT_EQ(card(document, CentralService), u"Wait, (Stop Service), (Uninstall)"_s);
    memory->states[central] = services::State::Running;
    document.RefreshActivity();
    press(document, "cmdSrvStart", CentralService);
    press(document, "cmdSrvInstall", CentralService);
    // The start button keeps its longer caption after the service is gone; at the beginning it
    // said only Start.
    EXPECT_EQ(card(document, CentralService), u"Not installed, (Start Service), Install"_s);
    EXPECT_TRUE(memory->installed.isEmpty());
}

// Somebody else was faster, or an impatient finger comes once more.
TEST_F(ServiceCardsTest, CommandsDoWhatTheirButtonSaid) {
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    // Installed behind the page's back, so the button still says Install. The press must not turn
    // into an uninstall because of the new state; the card merely catches up. The same goes for
    // the start below, which must not become a stop.
    ASSERT_EQ(memory->install({.name = central}, {}), services::Done);
    press(document, "cmdSrvInstall", CentralService);
    EXPECT_EQ(card(document, CentralService), u"Stopped, Start Service, Uninstall"_s);
    memory->start(central);
    press(document, "cmdSrvStart", CentralService);
    EXPECT_EQ(card(document, CentralService), u"Started, Stop Service, (Uninstall)"_s);
    memory->stop(central);
    document.RefreshActivity();

    // With the clock standing still, the second click comes at the same instant as the first. By
    // then the button says Stop Service, so accepting it would end the service just started. Once
    // the clock has moved on by 1000 a click counts again.
    clockwork::freezeAt(clockwork::localNow());
    clockwork::step(1000);
    auto &button = hand::control<TarskButton>(document, u"cmdSrvStart"_s, CentralService);
    int presses = 0;
    QObject::connect(&button, &TarskButton::pressBegan, &document, [&] { ++presses; });
    hand::click(button);
    ASSERT_TRUE(hand::waitUntil([&] { return button.caption() == "Stop Service"_L1; }));
    hand::click(button);
    EXPECT_EQ(presses, 1);
    clockwork::step(1000);
    hand::click(button);
    EXPECT_TRUE(hand::waitUntil([&] { return memory->state(central) == services::State::Stopped; }));
}

TEST_F(ServiceCardsTest, OnTheStandbyOnlyTheSupervisorStarts) {
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    document.part<ServiceCards>().setServicesRunHere(false);
    for (const int number : {int(MonitorService), int(SupervisorService)})
        press(document, "cmdSrvInstall", number);
    EXPECT_EQ(card(document, MonitorService), u"Stopped, (Start Service), Uninstall"_s);
    EXPECT_EQ(card(document, SupervisorService), u"Stopped, Start Service, Uninstall"_s);
    // In the first test the start type is Automatic; on the standby a service must not come up
    // with the system by itself.
    EXPECT_EQ(memory->installed.first().startType, services::StartType::OnDemand);
}

TEST_F(ServiceCardsTest, WhoMayNotAskSeesWhy) {
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    // Without an API only the services of this computer can be asked for. Another host leaves both
    // buttons grey, and going back to localhost has to clear the message as well.
    at<ui::TextBox>(document, "txtHost").setText(u"elsewhere.example"_s);
    document.RefreshActivity();
    EXPECT_EQ(status(document), u"Services: RPC server is unavailable"_s);
    EXPECT_EQ(card(document, SupervisorService), u"Not installed, (Start), (Install)"_s);
    EXPECT_FALSE(document.find<ui::Label>(u"lblServiceName"_s, 0)->enabled());
    at<ui::TextBox>(document, "txtHost").setText(u"localhost"_s);
    document.RefreshActivity();
    EXPECT_EQ(status(document), QString());
    EXPECT_EQ(card(document, SupervisorService), u"Not installed, (Start), Install"_s);
}

TEST_F(ServiceCardsTest, AWebServerWithoutItsFolderIsNotStarted) {
    frmDocument document(sessionOf(company, ownServer()));
    document.showModeless();
    at<ui::TextBox>(document, "txtServer(5)").setText(folder.path());
    press(document, "cmdSrvInstall", WebServer);
    // Unlike the other services this one carries no number of a company in its name.
    EXPECT_EQ(memory->installed.firstKey(), u"tarskZ9_WebServer"_s);
    // Said before the press, since the box opens during the click and blocks it.
    willPress(u"OK"_s);
    press(document, "cmdSrvStart", WebServer);
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages.first().endsWith(u"does not exist."_s)) << messages.first().toStdString();
    EXPECT_EQ(document.page(), 8);
    EXPECT_EQ(memory->state(u"tarskZ9_WebServer"_s), services::State::Stopped);
    QDir(folder.path()).mkpath(u"tarskZ9/mod"_s);
    // The failed start has moved the document to page 8, where the folder is entered, so the way
    // back is part of the test.
    document.showPage(settings::activity);
    press(document, "cmdSrvStart", WebServer);
    EXPECT_EQ(memory->state(u"tarskZ9_WebServer"_s), services::State::Running);
    // The start writes this file into the folder that was missing before.
    EXPECT_TRUE(QFile::exists(folder.filePath(u"tarskZ9/mod/port.php"_s)));
}

// The answers of a server API by what stands in the request; the first that fits.
TEST_F(ServiceCardsTest, TheServersAnswersAreTold) {
    QMutex mutex; // the server has a thread of its own
    std::vector<std::pair<QByteArray, QByteArray>> answers;
    const auto say = [&](std::vector<std::pair<QByteArray, QByteArray>> now) {
        const QMutexLocker lock(&mutex);
        answers = std::move(now);
    };
    // Declared after the mutex and the answers, so it is destroyed before them and its thread
    // can't reach for them when they are gone.
    const HttpServer api([&](const QByteArray &request) {
        const QMutexLocker lock(&mutex);
        for (const auto &[part, answer] : answers) {
            // An empty answer stands for no answer at all; a request that fits nothing gets a
            // successful "0" further down.
            if (request.contains(part))
                return answer.isEmpty() ? QByteArray() : HttpServer::answer(200, "OK", answer);
        }
        return HttpServer::answer(200, "OK", R"({"status":0,"data":"0","message":""})");
    });
    const auto data = [](const char *value) {
        return R"({"status":0,"data":")" + QByteArray(value) + R"(","message":""})";
    };
    const QByteArray refusal = R"({"status":7,"data":null,"message":"not today"})";
    // Each test step replaces the whole list. Here the question for the web server is refused and
    // the others are answered with 1, which the card shows as stopped; a 4 shows as started.
    say({{"POST /sessions", data("S1")}, {"WebServerHandler", refusal}, {"action=1", data("1")}});
    frmDocument document(sessionWith(api.address()));
    document.showModeless();
    EXPECT_TRUE(status(document).startsWith("* Could not read (7-not today) from php.ini at "_L1))
        << status(document).toStdString();
    EXPECT_EQ(card(document, CentralService), u"Stopped, Start Service, Uninstall"_s);

    // The command to start has action=1 in it just like the question for the state, so POST must
    // stand first or the command would get the state as its answer.
    say({{"POST ", data("1069")}, {"action=1", data("1")}});
    press(document, "cmdSrvStart", CentralService);
    EXPECT_EQ(status(document), u"Error: 1069-Logon failed"_s);
    const QByteArrayList requests = api.requests();
    EXPECT_TRUE(std::ranges::any_of(requests, [](const QByteArray &request) {
        return request.startsWith("POST /console/ServiceHandler?company=0000000001&session=S1&action=1&"
                                  "serviceName=tarskZ9_Central_0000000001&host=&account=");
    }));
    say({{"POST ", refusal}, {"action=1", data("1")}});
    press(document, "cmdSrvStart", CentralService);
    EXPECT_EQ(status(document), u"Error handling service remotely (API): 7-not today"_s);

    // What isn't known of one doesn't hide the others.
    say({{"serviceName=tarskZ9_Monitor", refusal}, {"action=1", data("4")}});
    document.RefreshActivity();
    EXPECT_EQ(card(document, CentralService), u"Started, Stop Service, (Uninstall)"_s);
    EXPECT_EQ(card(document, MonitorService), u"Wait, (Start Service), (Uninstall)"_s);
    EXPECT_EQ(card(document, WebServer), u"Started, (Stop Service), (Uninstall)"_s);
    EXPECT_EQ(card(document, SupervisorService), u"Started, Stop Service, (Uninstall)"_s);

    // A server that doesn't answer is asked once, not for each service.
    say({{"", {}}});
    const qsizetype before = api.requests().size();
    press(document, "cmdSrvStart", CentralService);
    // The command is the only request. Asking for each service after it would make the user wait
    // for every one of them in turn.
    EXPECT_EQ(api.requests().size(), before + 1);
    EXPECT_TRUE(status(document).startsWith(u"Error handling service remotely (API): 9999"_s));
    EXPECT_EQ(card(document, SupervisorService), u"Wait, (Stop Service), (Uninstall)"_s);
    document.showPage(settings::activity);
    EXPECT_TRUE(status(document).startsWith(u"The services do not answer: 9999-"_s))
        << status(document).toStdString();
    say({{"action=1", data("1")}});
    // The status line changes with a refresh, so each round has to ask the server again.
    EXPECT_TRUE(hand::waitUntil([&] {
        document.RefreshActivity();
        return status(document).isEmpty();
    }));
    // With an API nothing may be done on this computer, whatever the buttons said.
    EXPECT_TRUE(memory->installed.isEmpty());
}

TEST_F(ServiceCardsTest, TheHalvesOfTheStationAreSwitched) {
    company.run(u"INSERT INTO z9devi (Id) VALUES ('T01')"_s);
    company.open();
    StationProgram station;
    edb().TerminateWin();
    const QString api = u"http://127.0.0.1:%1"_s.arg(station.httpPort());
    const auto session = sessionWith(api);
    frmDocument document(session);
    document.showModeless();
    EXPECT_EQ(card(document, CentralService), u"Started, Stop Service, (Uninstall)"_s);
    EXPECT_EQ(card(document, MonitorService), u"Started, Stop Service, (Uninstall)"_s);
    EXPECT_EQ(card(document, SupervisorService), u"Not installed, (Start), Install"_s);
    TerminalWire terminal(station.port(), u"T01"_s);
    // Remembered while the service runs, because after the stop no port is given out and the old
    // one couldn't be tried any more.
    const int port = TerminalWire::requestPort(station.port(), u"T01"_s);
    press(document, "cmdSrvStart", CentralService);
    EXPECT_EQ(card(document, CentralService), u"Stopped, Start Service, Uninstall"_s);
    EXPECT_THROW(terminal.synchronize(), std::runtime_error);
    EXPECT_EQ(TerminalWire::requestPort(station.port(), u"T01"_s), 0);
    // A stop has to do three things: end the connection that exists, give out no port for
    // requests, and refuse callers who still know the old one.
    const auto refused = TerminalWire::call(port, u"#U"_s + TerminalWire::field(u"T01"_s));
    // waitForDisconnected gives false for a socket that is already unconnected, so that state is
    // looked at first.
    EXPECT_TRUE(refused->state() == QAbstractSocket::UnconnectedState || refused->waitForDisconnected());
    int other = 0;
    {
        // Listening without a port lets the system choose a free one. The block closes it again,
        // so that the station can take it.
        QTcpServer free;
        ASSERT_TRUE(free.listen(QHostAddress::LocalHost));
        other = free.serverPort();
    }
    company.run(u"UPDATE z9conf SET Val=%1 WHERE Var='PortBase'"_s.arg(other));
    press(document, "cmdSrvStart", CentralService);
    // The start must read PortBase anew; the terminal's greeting on the other port proves it.
    EXPECT_EQ(card(document, CentralService), u"Started, Stop Service, (Uninstall)"_s);
    EXPECT_FALSE(TerminalWire(other, u"T01"_s).greeting.isEmpty());

    memory->refusal = services::NoProgram; // nor on this computer
    press(document, "cmdSrvInstall", SupervisorService);
    EXPECT_EQ(status(document), u"Error handling service remotely (API): 2-This server has no program that "
                                "supervises it"_s);
    EXPECT_EQ(card(document, SupervisorService), u"Not installed, (Start), Install"_s);

    const auto command = [&](const QString &service, const QString &action) {
        return session->post(u"console/ServiceHandler"_s,
                             {{u"action"_s, action}, {u"serviceName"_s, service}});
    };
    // These are the codes of Windows: 1056 for a service that already runs, 1060 for one that
    // doesn't exist. The monitor of company 0000000002 is none of this station's, and a name of
    // another pattern is refused with a text.
    EXPECT_EQ(command(u"tarskZ9_Monitor_0000000001"_s, u"1"_s).data, u"1056"_s);
    EXPECT_EQ(command(u"tarskZ9_Monitor_0000000002"_s, u"2"_s).data, u"1060"_s);
    EXPECT_EQ(command(u"another"_s, u"0"_s).message, u"service unknown"_s);

    // What starts with the system does so again, and what is gone stays away.
    press(document, "cmdSrvStart", MonitorService);
    press(document, "cmdSrvInstall", MonitorService);
    press(document, "cmdSrvStart", CentralService);
    // Central was only stopped and Monitor uninstalled as well. After the restart the first runs
    // again and the second is still gone, so removal has to be stored where it outlasts the
    // process.
    station.kill();
    company.open();
    station.start();
    edb().TerminateWin();
    document.RefreshActivity();
    EXPECT_EQ(card(document, CentralService), u"Started, Stop Service, (Uninstall)"_s);
    EXPECT_EQ(card(document, MonitorService), u"Not installed, (Start Service), Install"_s);
}
