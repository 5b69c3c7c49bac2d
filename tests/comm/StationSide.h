// The central station's end of the link, as small as tests need it: grants every terminal the same session
// port, takes messages and sends its own.
#pragma once
#include "comm/FrameCutter.h"
#include "platform/codepage.h"
#include "tests/comm/MemoryQueue.h"

#include <QTcpServer>
#include <QTcpSocket>

class StationSide : public QObject {
public:
    StationSide() : m_queue(new MemoryQueue), m_protocol(std::unique_ptr<CommQueue>(m_queue)) {
        m_protocol.StrDeviceName = QStringLiteral("CENTRAL");
        connect(&m_requests, &QTcpServer::newConnection, this, [this] { takeRequest(); });
        connect(&m_sessions, &QTcpServer::newConnection, this, [this] { beginSession(); });
        m_requests.listen(QHostAddress::LocalHost);
        m_sessions.listen(QHostAddress::LocalHost);
        m_requestPort = m_requests.serverPort();
        m_sessionPort = m_sessions.serverPort();
        grant = QStringLiteral("#F%1").arg(m_sessionPort);
    }
    ~StationSide() override { endSession(); }

    int port() const { return m_requestPort; }
    // Counts the sessions; 0 while there is none.
    int session() const { return m_session ? m_sessionCount : 0; }
    const QStringList &received() const { return m_queue->received; }

    void addMessages(const QString &terminal, const QStringList &messages) {
        m_queue->packets[terminal] = {terminal, messages};
        m_protocol.AddToPacketsToSend(terminal);
        m_protocol.StrDevToFind = terminal;
    }
    void send(const QString &frame) {
        wire.append(QStringLiteral("station ") + frame);
        sendBytes(codepage::toBytes(frame));
    }
    void sendBytes(QByteArray bytes) {
        if (disturb)
            disturb(bytes, ToTerminal);
        if (m_session)
            m_session->write(bytes);
    }
    void take(QByteArray bytes) {
        if (disturb)
            disturb(bytes, ToStation);
        QStringList frames = m_cutter.add(codepage::toText(bytes));
        const bool mayBeWhole = m_cutter.millisecondsToWait() == 50;
        for (const QString &frame : mayBeWhole ? frames + m_cutter.flush() : frames) {
            wire.append(QStringLiteral("terminal ") + frame);
            if (m_protocol.Process(frame) > 0)
                send(m_protocol.StrOut());
        }
        if (std::exchange(m_isBreaking, false))
            endSession();
    }
    // As when the station is killed: nobody says goodbye, and the protocol begins anew.
    void endSession() {
        if (!m_session)
            return;
        m_session->disconnect(this);
        m_session->disconnectFromHost();
        m_session->deleteLater();
        m_session = nullptr;
        m_cutter.clear();
        m_protocol.Reset();
    }
    // After what is on the line now.
    void breakOff() { m_isBreaking = true; }
    // Refuses connections until it listens again, on the same ports.
    void stopListening() {
        m_requests.close();
        m_sessions.close();
    }
    void listenAgain() {
        m_requests.listen(QHostAddress::LocalHost, m_requestPort);
        m_sessions.listen(QHostAddress::LocalHost, m_sessionPort);
    }

    QString grant; // the answer to port requests
    QStringList requests;
    QStringList wire; // the frames of all sessions
    // A fault on the line: may change what gets through.
    enum Direction { ToStation, ToTerminal };
    std::function<void(QByteArray &bytes, Direction direction)> disturb;

private:
    void takeRequest() {
        QTcpSocket *socket = m_requests.nextPendingConnection();
        connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        connect(socket, &QTcpSocket::readyRead, this, [this, socket] {
            requests.append(codepage::toText(socket->readAll()));
            socket->write(codepage::toBytes(grant));
        });
    }
    void beginSession() {
        endSession();
        m_session = m_sessions.nextPendingConnection();
        ++m_sessionCount;
        connect(m_session, &QTcpSocket::readyRead, this, [this] { take(m_session->readAll()); });
        connect(m_session, &QTcpSocket::disconnected, this, [this] { endSession(); });
    }

    MemoryQueue *m_queue;
    CommPort m_protocol;
    FrameCutter m_cutter{m_protocol};
    QTcpServer m_requests;
    QTcpServer m_sessions;
    quint16 m_requestPort = 0;
    quint16 m_sessionPort = 0;
    QTcpSocket *m_session = nullptr;
    int m_sessionCount = 0;
    bool m_isBreaking = false;
};
