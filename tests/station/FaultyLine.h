// The network between terminals and the station, with faults. Terminals connect here; each session goes
// through a port of its own, like the station's.
#pragma once
#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>
#include <functional>
#include <map>
#include <memory>

// Terminals ask for a session at port(). The station's answer names a port, which is replaced by
// one of this object, so that the session runs through here, too. disturb() sees the bytes of
// sessions, not those of requests, while hold() keeps back both. It works by signals and needs a
// running event loop.
class FaultyLine : public QObject {
public:
    explicit FaultyLine(int stationPort) {
        relay(m_requests, stationPort, true);
        m_requests.listen(QHostAddress::LocalHost);
    }
    int port() const { return m_requests.serverPort(); }

    enum Fate { Passes, BreaksOff };
    enum Direction { ToStation, ToTerminal };
    // What happens to the bytes of a session: it may change them.
    std::function<Fate(QByteArray &bytes, Direction direction)> disturb;
    // What is sent meanwhile arrives when the line is released.
    void hold() { m_isHeld = true; }
    // Bytes go out in the order in which they came. The list is emptied before the first write,
    // and what was meant for a socket that has gone is dropped.
    void release() {
        m_isHeld = false;
        for (const auto &[to, bytes] : std::exchange(m_held, {})) {
            if (to)
                to->write(bytes);
        }
    }

private:
    void relay(QTcpServer &server, int port, bool isRequest) {
        connect(&server, &QTcpServer::newConnection, this, [this, &server, port, isRequest] {
            QTcpSocket *terminal = server.nextPendingConnection();
            // The terminal's socket owns the station's: when the terminal leaves, deleteLater()
            // ends both. The other way round, the loss or failure of the station's side closes the
            // terminal's.
            auto *station = new QTcpSocket(terminal);
            connect(terminal, &QTcpSocket::disconnected, terminal, &QObject::deleteLater);
            connect(station, &QTcpSocket::disconnected, terminal,
                    [terminal] { terminal->disconnectFromHost(); });
            connect(station, &QTcpSocket::errorOccurred, terminal,
                    [terminal] { terminal->disconnectFromHost(); });
            connect(terminal, &QTcpSocket::readyRead, this,
                    [=, this] { pass(terminal, station, isRequest, ToStation); });
            connect(station, &QTcpSocket::readyRead, this,
                    [=, this] { pass(station, terminal, isRequest, ToTerminal); });
            station->connectToHost(QHostAddress::LocalHost, quint16(port));
        });
    }
    void pass(QTcpSocket *from, QTcpSocket *to, bool isRequest, Direction direction) {
        QByteArray bytes = from->readAll();
        // For example, "#F5001" becomes "#F" and the port at which the relay for 5001 listens.
        if (isRequest && bytes.startsWith("#F"))
            bytes = "#F" + QByteArray::number(sessionPort(bytes.mid(2).toInt()));
        const Fate fate = isRequest || !disturb ? Passes : disturb(bytes, direction);
        if (m_isHeld)
            m_held.append({to, bytes});
        else
            to->write(bytes);
        // Qt still sends what has been written to a socket before it disconnects, so the receiver
        // gets these last bytes and then the end.
        if (fate == BreaksOff) {
            to->disconnectFromHost();
            from->disconnectFromHost();
        }
    }
    int sessionPort(int port) {
        // One relay serves a station's port for good. A new one listens at a port that the system
        // picks, so its number is known only after listen().
        std::unique_ptr<QTcpServer> &server = m_sessions[port];
        if (!server) {
            server = std::make_unique<QTcpServer>();
            relay(*server, port, false);
            server->listen(QHostAddress::LocalHost);
        }
        return server->serverPort();
    }

    QTcpServer m_requests;
    std::map<int, std::unique_ptr<QTcpServer>> m_sessions; // by the station's port
    bool m_isHeld = false;
    // A socket may be deleted while its bytes wait; the QPointer is null then.
    QList<std::pair<QPointer<QTcpSocket>, QByteArray>> m_held;
};
