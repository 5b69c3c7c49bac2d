/*
 * Runs the blocking client and the background request against small local servers and looks at
 * both ends: the reply the caller gets and the raw request the server recorded. Failures are
 * provoked by servers that stay silent, stop halfway, send nothing or are gone. BackgroundGet
 * moves from Idle through UnderWay to Complete while the event loop runs, so its test has to
 * process events between sending and checking.
 */
#include "platform/http.h"
#include "tests/support/HttpServer.h"

#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QTimer>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Http, SendsTheAddressAsItIsEncoded) {
    HttpServer server([](const QByteArray &) {
        // The literal is split because a hex escape takes in as many hex digits as follow: written
        // in one piece, the "a" after \xB1 would become part of the escape.
        return HttpServer::answer(200, "OK",
                                  "ma\xC3\xB1"
                                  "ana");
    });
    http::Client client;
    const http::Reply reply = client.send({.address = server.address() + u"a%26b?x=1%2B1&y=\u00f1 z"_s});
    EXPECT_TRUE(reply.ok());
    EXPECT_EQ(reply.text(), u"mañana"_s);
    // Escapes already present stay as they are, so %26 is not turned into & or %2526, while the
    // raw ñ and the blank are encoded as UTF-8. value(0) yields an empty array if no request came,
    // so the check fails without indexing past the end.
    EXPECT_TRUE(server.requests().value(0).startsWith("GET /a%26b?x=1%2B1&y=%C3%B1%20z HTTP/1.1\r\n"))
        << server.requests().value(0).toStdString();
}

TEST(Http, TakesNoEndlessAnswer) {
    HttpServer server(
        [](const QByteArray &) { return HttpServer::answer(200, "OK", QByteArray(101'000'000, 'x')); });
    http::Client client;
    EXPECT_NE(client.send({.address = server.address()}).error, 0);
}

// It was reached, as behind a program that hangs.
TEST(Http, LeavesASilentServerAndSaysThatItTakesLong) {
    QTcpServer server;
    // The system completes connections for a listening socket by itself. Since nobody accepts or
    // answers here, the connect limit is met and the silence limit of 6 seconds ends the request
    // long before the total of 60.
    server.listen(QHostAddress::LocalHost);
    int told = 0;
    const http::Reply reply =
        http::Client().send({.address = u"http://127.0.0.1:%1/"_s.arg(server.serverPort()),
                             .limits = {.connect = 5, .total = 60, .silence = 6},
                             .whileSlow = [&] { ++told; }});
    EXPECT_TRUE(reply.timedOut);
    // Within 6 seconds of silence the calls at about 2 and 4 seconds are certain; one at 6 may
    // coincide with the end, hence "at least".
    EXPECT_GE(told, 2) << "every two seconds";
}

TEST(Http, SendsMethodAndBody) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(404, "Not Found Here", ""); });
    http::Client client;
    const http::Reply reply = client.send(
        {.method = "PATCH", .address = server.address(), .body = "{}", .contentType = "application/json"});
    EXPECT_EQ(reply.status, 404);
    EXPECT_EQ(reply.reason, u"Not Found Here"_s);
    client.send({.method = "POST", .address = server.address()});
    const QByteArrayList requests = server.requests();
    EXPECT_TRUE(requests.value(0).startsWith("PATCH / ") && requests[0].endsWith("\r\n\r\n{}"));
    EXPECT_TRUE(requests[0].contains("Content-Type: application/json\r\n"));
    // A POST without a body still has to state its length as 0, but names no content type.
    EXPECT_TRUE(requests.value(1).startsWith("POST / ") && requests[1].contains("Content-Length: 0\r\n"));
    EXPECT_FALSE(requests[1].contains("Content-Type"));
}

TEST(Http, NamesTheHostButNotTheAddressInErrors) {
    // The port outlives the server in the block below, so the second request goes to a port where
    // nobody listens any more.
    int port = 0;
    {
        HttpServer gone([](const QByteArray &) { return QByteArray(); });
        port = gone.port();
        const http::Reply reply = http::Client().send({.address = gone.address()});
        EXPECT_NE(reply.error, 0) << "an answer without a head";
    }
    const http::Reply reply =
        http::Client().send({.address = u"http://127.0.0.1:%1/sessions?password=secret"_s.arg(port)});
    EXPECT_NE(reply.error, 0);
    EXPECT_TRUE(reply.errorText.contains(u"127.0.0.1"_s));
    // The query may carry a password, and error texts get shown or logged, so only the host may
    // appear in them.
    EXPECT_FALSE(reply.errorText.contains(u"secret"_s));
}

TEST(Http, LeavesNoFileOfAFailedDownload) {
    HttpServer server([](const QByteArray &request) {
        if (request.startsWith("GET /whole"))
            return HttpServer::answer(200, "OK", QByteArray(100000, 'x'));
        if (request.startsWith("GET /half"))
            return QByteArray("HTTP/1.0 200 OK\r\nContent-Length: 10\r\n\r\nhalf");
        return HttpServer::answer(500, "Broken", "error page");
    });
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"update"_s);
    http::Client client;
    EXPECT_TRUE(client.download(server.address() + u"whole"_s, file));
    EXPECT_EQ(QFileInfo(file).size(), 100000);
    EXPECT_FALSE(client.download(server.address() + u"broken"_s, file));
    // The good file from the first download stood at this path, so a failed download also removes
    // what was there before. The order of the three downloads matters for this.
    EXPECT_FALSE(QFileInfo::exists(file));
    EXPECT_FALSE(client.download(server.address() + u"half"_s, file, {1, 1}));
    // Looking at the folder instead of the file also catches a partial download left under another
    // name.
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}

TEST(Http, GetsInTheBackground) {
    HttpServer server([](const QByteArray &request) {
        return request.startsWith("GET /old") ? HttpServer::answer(302, "Found", "", "Location: /new\r\n")
                                              : HttpServer::answer(200, "OK", "chart");
    });
    http::BackgroundGet get;
    const auto waitFor = [&get](http::BackgroundGet::State state) {
        // Gives up after ten seconds, so a request that hangs fails the test instead of blocking
        // the run.
        for (const QDeadlineTimer limit(10000); get.state() != state && !limit.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
        return get.state() == state;
    };
    get.send(server.address() + u"old"_s);
    EXPECT_EQ(get.state(), http::BackgroundGet::UnderWay);
    ASSERT_TRUE(waitFor(http::BackgroundGet::Complete));
    // The redirect from /old to /new is followed without the caller seeing the 302.
    EXPECT_EQ(get.status(), 200);
    EXPECT_EQ(get.text(), u"chart"_s);

    get.send(server.address() + u"old"_s);
    // Aborting returns to Idle at once, and the same object can then send again.
    get.abort();
    EXPECT_EQ(get.state(), http::BackgroundGet::Idle);
    get.send(u"http://127.0.0.1:1/"_s);
    ASSERT_TRUE(waitFor(http::BackgroundGet::Complete));
    // status() carries both HTTP codes and the object's own failure values, so a failed request is
    // Complete too and must be told apart by its status.
    EXPECT_EQ(get.status(), http::BackgroundGet::CannotConnect);

    QTcpServer silent; // takes connections and never answers
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    get.send(u"http://127.0.0.1:%1/"_s.arg(silent.serverPort()), 1);
    ASSERT_TRUE(waitFor(http::BackgroundGet::Complete));
    EXPECT_EQ(get.status(), http::BackgroundGet::TimedOut);

    QTcpServer hasty; // breaks off in the middle
    ASSERT_TRUE(hasty.listen(QHostAddress::LocalHost));
    QObject::connect(&hasty, &QTcpServer::newConnection, &hasty, [&hasty] {
        QTcpSocket *socket = hasty.nextPendingConnection();
        // Answers after the request has begun to arrive. disconnectFromHost() still sends the
        // pending bytes before it closes, so the client sees a valid head and then four of nine
        // bytes.
        QObject::connect(socket, &QTcpSocket::readyRead, socket, [socket] {
            socket->write("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf");
            socket->disconnectFromHost();
        });
    });
    get.send(u"http://127.0.0.1:%1/"_s.arg(hasty.serverPort()));
    ASSERT_TRUE(waitFor(http::BackgroundGet::Complete));
    // The 200 already received does not count once the body breaks off.
    EXPECT_EQ(get.status(), http::BackgroundGet::CannotConnect);
}
