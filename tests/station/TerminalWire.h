// A terminal's connection to the station as bytes: the test writes every frame itself.
#pragma once
#include "platform/codepage.h"

#include <QTcpSocket>

class TerminalWire {
public:
    static QString company() { return QStringLiteral("0000000001"); }
    static QString field(const QString &name) { return company() + name.rightJustified(8); }

    // Sends a text to a port of the station.
    static std::unique_ptr<QTcpSocket> call(int port, const QString &text) {
        auto socket = std::make_unique<QTcpSocket>();
        socket->connectToHost(QStringLiteral("127.0.0.1"), quint16(port));
        socket->waitForConnected();
        socket->write(codepage::toWire(text));
        socket->waitForBytesWritten();
        return socket;
    }
    static int requestPort(int port, const QString &terminal) {
        const auto socket = call(port, QStringLiteral("#P") + company() + terminal);
        socket->waitForReadyRead(10'000);
        return socket->readAll().mid(2).toInt();
    }

    // Up to the options that the station sends.
    TerminalWire(int stationPort, const QString &terminal) : m_terminal(terminal) {
        m_socket.connectToHost(QStringLiteral("127.0.0.1"), quint16(requestPort(stationPort, terminal)));
        if (!m_socket.waitForConnected())
            throw std::runtime_error("No session for " + terminal.toStdString());
        m_socket.setSocketOption(QAbstractSocket::LowDelayOption, 1);
        send(QStringLiteral("#U") + field(terminal));
        greeting = readUntil(QStringLiteral("]"));
    }

    void send(const QString &text) {
        const QByteArray bytes = codepage::toWire(text);
        const qsizetype piece = sendsSingleBytes ? 1 : bytes.size();
        for (qsizetype sent = 0; sent < bytes.size(); sent += piece) {
            m_socket.write(bytes.mid(sent, piece));
            while (m_socket.bytesToWrite() > 0)
                m_socket.waitForBytesWritten();
        }
    }
    // Everything up to that end; what has come until the connection closes or nothing more comes.
    QString readUntil(const QString &end) {
        while (!m_rest.contains(end) && m_socket.state() == QAbstractSocket::ConnectedState &&
               m_socket.waitForReadyRead(10'000))
            m_rest += codepage::fromWire(m_arrived += m_socket.readAll());
        const qsizetype length = m_rest.indexOf(end) + end.size();
        const QString text = m_rest.contains(end) ? m_rest.first(length) : m_rest;
        m_rest.remove(0, text.size());
        return text;
    }

    // At once; when it returns the station has done what it does about it. Gives what else has arrived.
    QString direct(const QString &id, const QString &destinations, const QString &content,
                   const QString &change = {}) {
        send(QStringLiteral("#D") + company() +
             QStringList{id, m_terminal, destinations, content, change}.join(u'~') + u']');
        return synchronize();
    }
    // What the station has sent until now.
    QString synchronize() {
        const QString number = QString::number(++m_receipts).rightJustified(10, u'0');
        send(QStringLiteral("#C") + company() + number + u']');
        const QString receipt = QStringLiteral("#K") + company() + number + u']';
        const QString text = readUntil(receipt);
        if (!text.endsWith(receipt))
            throw std::runtime_error("The station has ended the session");
        return text.chopped(receipt.size());
    }

    void close() { m_socket.disconnectFromHost(); }

    QString greeting;
    bool sendsSingleBytes = false;

private:
    QString m_terminal;
    QTcpSocket m_socket;
    QByteArray m_arrived;
    QString m_rest;
    int m_receipts = 0;
};
