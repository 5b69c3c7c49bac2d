// The TCP client of the link to the central station.
#pragma once
#include <QObject>
#include <QPointer>

#include <functional>

class QTcpSocket;

namespace tcp {

// Texts travel as codepage::toWire writes them. A text that arrives may hold half a frame or several.
class Client : public QObject {
    Q_OBJECT
public:
    enum State { Closed = 0, Connecting = 6, Connected = 7, Error = 9 };

    explicit Client(QObject *parent = nullptr) : QObject(parent) {}
    ~Client() override;

    // Returns at once; connected() or failed() follows.
    void open(const QString &host, int port);
    // Raises no event. What was sent before still leaves.
    void close();
    State state() const { return m_state; }
    // Dropped while there is no connection.
    void send(const QString &text);
    // All text that has arrived.
    QString takeText();
    // Of this end; empty while there is no connection.
    QString localAddress() const;

signals:
    void connected();
    void dataArrived();
    // Number and text of the socket's error; the connection is gone.
    void failed(int number, const QString &description);
    // The other side has closed the connection.
    void closed();

private:
    void readMore();
    void tellSoon(State state, const std::function<void()> &event);

    QPointer<QTcpSocket> m_socket;
    QByteArray m_arrived;
    State m_state = Closed;
};

} // namespace tcp
