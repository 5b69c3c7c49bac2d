/*
 * Logs in through the real login window against a database server of its own and an HTTP server
 * that gives the same prepared answer to each request. The tests compare the status text, the
 * messages and the request lines, which shows when the server API is used, when its session is
 * ended and what happens if it refuses. logIn() fills the window, presses Return and hands back
 * the session, or null if none was made. Answers to dialogs must be queued before it is called.
 */
#include "console/document/frmDocument.h"
#include "console/frmLogin.h"
#include "console/frmMain.h"
#include "platform/ui/Label.h"
#include "tests/console/ConsoleTest.h"
#include "tests/support/HttpServer.h"

using namespace Qt::StringLiterals;
using namespace console;

// A server with an account of its own, and a server API that accepts some of its users.
class LoginTest : public ConsoleTest {
protected:
    // The user carries the company number in front, as the login expects. The directory is
    // switched to the scratch one, where the address of the API has been entered, so that the
    // login finds the company and the API there.
    LoginTest() {
        server.run(u"CREATE OR REPLACE USER '0000000001_maria'@'%' IDENTIFIED BY 'secret'; "
                   "GRANT ALL ON *.* TO '0000000001_maria'@'%'"_s);
        server.run(u"UPDATE comp SET APIHost='%1api'"_s.arg(api.address()), company.directorySchema());
        program().account.directorySchema = company.directorySchema();
    }
    // LOCALHOST counts as another computer.
    frmLogin::Entries entries(const QString &host = u"LOCALHOST"_s) const {
        return {u"%1:%2"_s.arg(host).arg(server.port()), u"0000000001"_s, u"0000000001_maria"_s, u"secret"_s};
    }
    // The signal is handled during the key press, while the local session variable still exists.
    // The status has to be read before the window goes at the end of the function.
    std::shared_ptr<ServerSession> logIn(const frmLogin::Entries &with) {
        std::shared_ptr<ServerSession> session;
        frmLogin login;
        login.showModeless();
        login.fill(with);
        QObject::connect(&login, &frmLogin::connected, qApp, [&](const auto &made) { session = made; });
        hand::key(login, Qt::Key_Return);
        status = hand::control<ui::Label>(login, u"lblStatus"_s).caption();
        return session;
    }
    // Keeps only the request line of each request, that is, what stands before the first carriage
    // return.
    QByteArrayList requests() {
        QByteArrayList lines;
        for (const QByteArray &request : api.requests())
            lines << request.split('\r').first();
        return lines;
    }

    TestServer &server = ownServer();
    ScratchDatabase company{server};
    // Read anew for each request by the handler below, so a test can change it between two calls.
    QByteArray answer = R"({"status":0,"data":"S1","message":""})";
    HttpServer api{[this](const QByteArray &) { return HttpServer::answer(200, "OK", answer); }};
    QString status;
};

// Each try differs from a good login in one thing: the password, the company or the running
// server.
TEST_F(LoginTest, TellsWhyItFailed) {
    frmLogin::Entries wrong = entries(u"127.0.0.1"_s);
    wrong.password = u"wrong"_s;
    EXPECT_EQ(logIn(wrong), nullptr);
    EXPECT_EQ(status, u"Could not connect: 1045-The server does not accept this user and password."_s);
    wrong = entries(u"127.0.0.1"_s);
    wrong.companyId = u"0000000009"_s;
    EXPECT_EQ(logIn(wrong), nullptr);
    EXPECT_EQ(status, u"Could not connect: 1049-There is no company 0000000009 on this server."_s);
    // Stopped for a single try only. It must run again before the test ends, because the scratch
    // database lives on it.
    server.stop();
    EXPECT_EQ(logIn(entries(u"127.0.0.1"_s)), nullptr);
    EXPECT_TRUE(
        status.endsWith(u"There is no answer from a database server at 127.0.0.1:%1."_s.arg(server.port())))
        << status.toStdString();
    server.start();
    EXPECT_EQ(requests().size(), 0) << "this computer needs no server API";
}

TEST_F(LoginTest, GoesOnWithoutTheServerApi) {
    answer = R"({"status":5,"data":"","message":"not today"})";
    willPress(u"OK"_s);
    const auto session = logIn(entries());
    ASSERT_NE(session, nullptr) << status.toStdString();
    // The company number in front of the user is cut off for the API and sent as a parameter of
    // its own; the account of the session keeps the full name.
    EXPECT_EQ(requests(), QByteArrayList{"POST /api/sessions?user=maria&password=secret&device=CENTRAL&"
                                         "company=0000000001 HTTP/1.1"});
    EXPECT_EQ(messages, QStringList{u"Could not connect to the tarsk API. Services will not be controlled "
                                    "remotely. Error: 5-not today"_s});
    EXPECT_EQ(session->account.user, u"0000000001_maria"_s);
    // The refusal costs only the remote control of services; the database session is valid all the
    // same.
    EXPECT_FALSE(session->usesApi());
}

TEST_F(LoginTest, EndsTheSessionOfADatabaseThatCannotBeOpened) {
    frmLogin::Entries wrong = entries();
    wrong.companyId = u"0000000002"_s;
    // The company stands in the directory but has no database, so the API accepts the login before
    // the database fails. Its address is entered without the api part, which is why the path below
    // starts with /sessions.
    server.run(u"INSERT INTO comp (Id,Name,APIHost) VALUES ('0000000002','OTHER','%1')"_s.arg(api.address()),
               company.directorySchema());
    EXPECT_EQ(logIn(wrong), nullptr);
    // One request to log in and one to end the session that nobody would use.
    EXPECT_EQ(requests().size(), 2);
    EXPECT_EQ(requests().last(), "DELETE /sessions/S1?company=0000000002 HTTP/1.1");
}

// Two documents of one user share a session; whoever is told that it has ended logs in again, once.
TEST_F(LoginTest, SendsCompanyAndSessionWithEachRequest) {
    const auto session = logIn(entries());
    ASSERT_NE(session, nullptr) << status.toStdString();
    EXPECT_EQ(session->get(u"console/ServiceHandler"_s, {{u"serviceName"_s, u"a&b"_s}}).data, u"S1"_s);
    // Company and session come before the parameters of the caller, and the ampersand in the value
    // is encoded so that it does not start a new parameter.
    EXPECT_EQ(requests().last(),
              "GET /api/console/ServiceHandler?company=0000000001&session=S1&serviceName=a%26b HTTP/1.1");
    answer = R"({"status":1,"data":null,"message":"session unknown"})";
    const qsizetype before = requests().size();
    EXPECT_EQ(session->post(u"console/TaskHandler"_s, {}).reason(), u"1-session unknown"_s);
    // The post is told that its session has ended, and the one new login gets the same answer. The
    // post is then not sent a second time, which makes two requests and not three.
    EXPECT_EQ(requests().size(), before + 2);
}

TEST_F(LoginTest, ExitAsksForEachDocument) {
    frmMain window(entries());
    window.showModeless();
    for (int document = 0; document < 2; ++document) {
        // OpenServer() waits in the login window, so the Return key is queued before it is called.
        QTimer::singleShot(0, &window, [] { hand::key(*ui::findForm(u"frmLogin"_s), Qt::Key_Return); });
        window.OpenServer();
    }
    const QList<ui::Form *> documents = window.frame().forms();
    ASSERT_EQ(documents.size(), 2);
    EXPECT_TRUE(documents[0]->caption().startsWith(u"LOCALHOST:%1_0000000001 ["_s.arg(server.port())));
    // Only the second document has something to lose, so the first agrees to close and must still
    // stay open when the second refuses.
    qobject_cast<frmDocument *>(documents[1])->MarkChanged();
    qobject_cast<frmDocument *>(documents[0])->ViewLog(); // closes with its document
    // Open documents go on asking which services run.
    const auto logOffs = [this] {
        QByteArrayList all = requests();
        all.removeIf([](const QByteArray &request) { return !request.startsWith("DELETE "); });
        return all;
    };
    // Runs while the question of this document is on the screen: a second attempt is refused and
    // brings no second question.
    QTimer::singleShot(0, documents[1],
                       [&] { EXPECT_FALSE(documents[1]->unload()) << "it is asking already"; });
    willPress(u"No"_s);
    EXPECT_FALSE(window.unload());
    EXPECT_EQ(window.frame().activeForm(), documents[1]) << "whose question it was";
    // The main window, two documents and one log; the frame holds the last three.
    EXPECT_EQ(ui::forms().size(), 4) << "all asked before the first closes";
    EXPECT_EQ(window.frame().forms().size(), 3);
    EXPECT_EQ(logOffs(), QByteArrayList());
    willPress(u"Yes"_s);
    EXPECT_TRUE(window.unload());
    // Each document has logged in by itself, so each one logs off.
    EXPECT_EQ(logOffs(), QByteArrayList(2, "DELETE /api/sessions/S1?company=0000000001 HTTP/1.1"));
    // The windows disappear only after unload() has returned, so this has to be waited for.
    EXPECT_TRUE(hand::waitUntil([&] { return window.frame().forms().isEmpty(); }));
    // One question for each of the two attempts to exit.
    EXPECT_EQ(messages, QStringList(2, u"Changes will be lost. Are you sure?"_s));
}
