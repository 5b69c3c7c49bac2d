// The port that one terminal has for itself, and the session on it.
#pragma once
#include "comm/FrameCutter.h"
#include "station/TerminalQueue.h"

#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

// A message with what its frame says about where it goes.
struct TerminalMessage : VarnekCom::Message {
    QString destinations;
    bool isCorrected = false; // it isn't what the sender has made of it
};

class TerminalSession : public QObject {
    Q_OBJECT
public:
    // What the terminal has no receipt for comes again in an exchange.
    enum Delivery { InExchange, AtOnce };
    // Stores what the terminal sent. False: not now.
    using Taker = std::function<bool(const QList<TerminalMessage> &messages, Delivery delivery)>;
    TerminalSession(QString terminal, Taker taker, QObject *parent);
    ~TerminalSession() override { setOpen(false); }

    bool listen(const QHostAddress &address, int port) { return m_server.listen(address, port); }
    int port() const { return m_server.serverPort(); }
    QString terminal() const { return m_terminal; }
    bool isConnected() const { return m_socket; }

    // All three are dropped without a connection.
    void sendOptions();
    void sendDirect(const VarnekCom::Message &message, const QString &destinations);
    // To be called each second.
    void supervise(bool hasWaiting);
    void end();
    void setOpen(bool isOpen); // for the terminal

signals:
    void connectionChanged();

private:
    void greet(QTcpSocket *socket);
    void compare(QTcpSocket *newcomer);
    void refuseNewcomer();
    void begin(QTcpSocket *socket);
    void receive();
    void process(const QStringList &frames);
    void processFrame(const QString &frame);
    void take(const VarnekCom::Message &message);
    void send(const QString &frame);
    QString central() const;

    QString m_terminal;
    Taker m_taker;
    QTcpServer m_server;
    bool m_isOpen = true;
    QPointer<QTcpSocket> m_socket;
    QPointer<QTcpSocket>
        m_newcomer; // of the same name, while it is open whether the other one is still there
    qint64 m_question = 0;
    QTimer m_patience; // for its answer
    CommPort m_protocol;
    QByteArray m_arrived;
    FrameCutter m_cutter{m_protocol};
    QTimer m_restTimer;     // for a frame that may go on
    QString m_destinations; // of the frame that is being taken
    QList<TerminalMessage> m_received;
    bool m_hasOptions = false; // the terminal, in this session
    bool m_isRefused = false;  // what waits for it, until the next session
};
