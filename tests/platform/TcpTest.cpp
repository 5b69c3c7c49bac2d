/*
 * Runs a client against a real server on the local machine, with both ends in one thread. Nothing
 * moves unless the event loop runs, so the tests wait with waitUntil, which handles events until a
 * condition holds or ten seconds are over. The fixture writes down the client's signals in order
 * and gathers its text, and the tests compare these with what the peer did.
 */
#include "platform/tcp.h"

#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// Every event of a client in order, as text.
class TcpClient : public testing::Test {
protected:
    TcpClient() {
        // No port is given, so the system picks a free one, which is asked for when a client
        // connects.
        m_server.listen(QHostAddress::LocalHost);
        QObject::connect(&client, &tcp::Client::connected, &client, [this] { note(u"connected"_s); });
        QObject::connect(&client, &tcp::Client::closed, &client, [this] { note(u"closed"_s); });
        QObject::connect(&client, &tcp::Client::failed, &client, [this] { note(u"failed"_s); });
        QObject::connect(&client, &tcp::Client::dataArrived, &client, [this] {
            received += client.takeText();
            // TCP may deliver one text in several pieces. Arrivals in a row count as a single
            // entry, so "last" coming as "la" and "st" still gives one data.
            if (!events.endsWith(u"data"_s))
                note(u"data"_s);
        });
    }

    void note(const QString &event) { events += event; }

    template <typename Condition>
    bool waitUntil(const Condition &condition) {
        for (const QDeadlineTimer limit(10000); !condition() && !limit.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
        return condition();
    }

    QTcpSocket *connectClient() {
        client.open(u"127.0.0.1"_s, m_server.serverPort());
        EXPECT_EQ(client.state(), tcp::Client::Connecting);
        // Both ends have to be ready: the client can be connected before the server has taken the
        // connection, and nextPendingConnection would then return null.
        EXPECT_TRUE(waitUntil(
            [this] { return client.state() == tcp::Client::Connected && m_server.hasPendingConnections(); }));
        return m_server.nextPendingConnection();
    }

    QTcpServer m_server;
    tcp::Client client;
    QStringList events;
    QString received;
};

TEST_F(TcpClient, ExchangesWindowsTexts) {
    QTcpSocket *peer = connectClient();
    client.send(u"#E€ñ"_s);
    // Windows-1252 has one byte for each of the four characters, € being 80 and ñ being F1 in
    // hexadecimal. UTF-8 would need seven.
    ASSERT_TRUE(waitUntil([peer] { return peer->bytesAvailable() == 4; }));
    EXPECT_EQ(peer->readAll(), "#E\x80\xF1");
    peer->write("\xF1#N");
    ASSERT_TRUE(waitUntil([this] { return received == u"ñ#N"_s; }));
    EXPECT_EQ(client.localAddress(), u"127.0.0.1"_s);
}

TEST_F(TcpClient, TellsAClosingPeerAsCloseAfterItsLastText) {
    QTcpSocket *peer = connectClient();
    peer->write("last");
    // Sends what is still waiting before it closes, so the client must report the text first and
    // the close after it.
    peer->disconnectFromHost();
    ASSERT_TRUE(waitUntil([this] { return client.state() == tcp::Client::Closed; }));
    EXPECT_EQ(events, QStringList({u"connected"_s, u"data"_s, u"closed"_s}));
    EXPECT_EQ(received, u"last"_s);
}

TEST_F(TcpClient, KeepsItsOwnCloseToItselfAndStillSends) {
    QTcpSocket *peer = connectClient();
    client.send(u"bye"_s);
    client.close();
    // The state changes at once, although the waiting text is still to be sent. The list of events
    // shows that closed is raised for the peer's close only.
    EXPECT_EQ(client.state(), tcp::Client::Closed);
    ASSERT_TRUE(waitUntil([peer] { return peer->state() == QAbstractSocket::UnconnectedState; }));
    EXPECT_EQ(peer->readAll(), "bye");
    EXPECT_EQ(events, QStringList({u"connected"_s}));
}

TEST_F(TcpClient, TellsAnUnreachableHostAsErrorOnly) {
    const int port = m_server.serverPort();
    // Frees a port that was just in use, so that connecting to it is refused.
    m_server.close();
    client.open(u"127.0.0.1"_s, port);
    ASSERT_TRUE(waitUntil([this] { return !events.isEmpty(); }));
    EXPECT_EQ(client.state(), tcp::Client::Error);
    client.send(u"nobody hears this"_s);
    client.close();
    // Gives a late signal the chance to show up before the events are compared.
    QCoreApplication::processEvents();
    EXPECT_EQ(events, QStringList({u"failed"_s}));
}

// Whoever answers a question may close the connection, too.
TEST_F(TcpClient, IsClosedWhileAQuestionWaitsThatItHasBrought) {
    for (const auto event : {&tcp::Client::connected, &tcp::Client::dataArrived, &tcp::Client::closed}) {
        bool isAnswered = false;
        const auto ask = [&] {
            QEventLoop question;
            // The question ends only when the client's socket is destroyed. If that had to wait
            // until the signal's handler returns, the two would wait for each other.
            QObject::connect(client.findChild<QTcpSocket *>(), &QObject::destroyed, &question,
                             &QEventLoop::quit);
            QTimer::singleShot(0, &client, &tcp::Client::close);
            question.exec();
            isAnswered = true;
        };
        const auto asking = QObject::connect(&client, event, &client, ask);
        client.open(u"127.0.0.1"_s, m_server.serverPort());
        ASSERT_TRUE(waitUntil([this] { return m_server.hasPendingConnections(); }));
        QTcpSocket *peer = m_server.nextPendingConnection();
        peer->write("text");
        // Text followed by a close makes one connection raise all three signals, whichever of them
        // asks the question.
        peer->disconnectFromHost();
        EXPECT_TRUE(waitUntil([&] { return isAnswered; }));
        // The handler refers to variables of this round and must not be called in the next.
        QObject::disconnect(asking);
    }
}
