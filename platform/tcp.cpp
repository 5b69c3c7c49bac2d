#include "platform/tcp.h"
#include "platform/codepage.h"

#include <QNetworkProxy>
#include <QTcpSocket>
#include <QTimer>

namespace tcp {
namespace {

constexpr int FarewellMs = 5000;
constexpr qint64 LongestUnread = 1 << 20;

// Lets a socket that nobody listens to any more send the rest of its data.
void retire(QTcpSocket *socket) {
    socket->setParent(QCoreApplication::instance()); // which may end before the farewell
    QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    QTimer::singleShot(FarewellMs, socket, &QObject::deleteLater);
    socket->disconnectFromHost();
    if (socket->state() == QAbstractSocket::UnconnectedState)
        socket->deleteLater();
}

} // namespace

Client::~Client() {
    close();
}

void Client::open(const QString &host, int port) {
    close();
    m_socket = new QTcpSocket(this);
    m_socket->setReadBufferSize(LongestUnread); // whoever sends without end waits
    m_socket->setProxy(QNetworkProxy::NoProxy); // the central station stands in the plant's own network
    m_socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    connect(m_socket, &QTcpSocket::connected, this,
            [this] { tellSoon(Connected, [this] { emit connected(); }); });
    connect(m_socket, &QTcpSocket::readyRead, this, [this] {
        readMore();
        tellSoon(Connected, [this] { emit dataArrived(); });
    });
    connect(m_socket, &QTcpSocket::errorOccurred, this, [this](QAbstractSocket::SocketError error) {
        const QString description = m_socket->errorString();
        if (error != QAbstractSocket::RemoteHostClosedError) // the disconnect that follows tells it
            tellSoon(Error, [=, this] { emit failed(error, description); });
    });
    connect(m_socket, &QTcpSocket::disconnected, this,
            [this] { tellSoon(Closed, [this] { emit closed(); }); });
    m_state = Connecting;
    m_socket->connectToHost(host, quint16(port));
}

// Whoever hears of an event may ask a question and close the connection meanwhile, which deletes the socket:
// none of its own calls may be under way then.
void Client::tellSoon(State state, const std::function<void()> &event) {
    const auto tell = [this, socket = m_socket, state, event] {
        if (!socket || socket != m_socket || m_state == Closed || m_state == Error)
            return;
        m_state = state;
        event();
    };
    QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
}

void Client::close() {
    m_state = Closed;
    m_arrived.clear();
    if (!m_socket)
        return;
    m_socket->disconnect(this);
    retire(m_socket);
    m_socket.clear();
}

void Client::send(const QString &text) {
    if (m_state == Connected && m_socket->isOpen())
        m_socket->write(codepage::toWire(text));
}

// A connection that breaks takes along what is still in the socket.
void Client::readMore() {
    if (m_socket && m_socket->isOpen())
        m_arrived += m_socket->read(LongestUnread - m_arrived.size());
}

QString Client::takeText() {
    readMore();
    return codepage::fromWire(m_arrived);
}

QString Client::localAddress() const {
    return m_state == Connected ? m_socket->localAddress().toString() : QString();
}

} // namespace tcp
