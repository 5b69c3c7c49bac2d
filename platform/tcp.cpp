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
    m_arrived.clear();
    m_socket = new QTcpSocket(this);
    m_socket->setReadBufferSize(LongestUnread); // whoever sends without end waits
    m_socket->setProxy(QNetworkProxy::NoProxy); // the central station stands in the plant's own network
    m_socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    connect(m_socket, &QTcpSocket::connected, this, [this] {
        m_state = Connected;
        emit connected();
    });
    connect(m_socket, &QTcpSocket::readyRead, this, &Client::dataArrived);
    connect(m_socket, &QTcpSocket::errorOccurred, this, [this](QAbstractSocket::SocketError error) {
        if (error == QAbstractSocket::RemoteHostClosedError)
            return; // the disconnect that follows tells it
        const QString description = m_socket->errorString();
        end(Error);
        emit failed(error, description);
    });
    connect(m_socket, &QTcpSocket::disconnected, this, [this] {
        end(Closed);
        emit closed();
    });
    m_state = Connecting;
    m_socket->connectToHost(host, quint16(port));
}

// The socket stays until the next open, so that text which came with the end can still be taken.
void Client::end(State state) {
    m_state = state;
    m_socket->disconnect(this);
}

void Client::close() {
    m_state = Closed;
    if (!m_socket)
        return;
    m_socket->disconnect(this);
    retire(m_socket);
    m_socket.clear();
}

void Client::send(const QString &text) {
    if (m_state == Connected)
        m_socket->write(codepage::toWire(text));
}

QString Client::takeText() {
    if (m_socket && m_socket->isOpen())
        m_arrived += m_socket->readAll();
    return codepage::fromWire(m_arrived);
}

QString Client::localAddress() const {
    return m_state == Connected ? m_socket->localAddress().toString() : QString();
}

} // namespace tcp
