/*
 * Accepts connections, gathers one request from each, hands it to the handler and closes after the
 * reply. The state of a request lives in the handler of its socket's readyRead signal, and read
 * goes on from there whenever bytes come: first until the head is whole, then until the body is.
 * Limits on head, body, time and the sum of all announced bodies bound what senders can occupy.
 * The handler runs within the signal, so other connections wait until it returns.
 */
#include "station/HttpServer.h"

#include <QTcpSocket>
#include <QTimer>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longestHead = 64 * 1024;
constexpr qsizetype longestBody = 32 * 1024 * 1024; // a picture
// Eight bodies of full length fit, 256 MiB together; a ninth is turned away.
constexpr qint64 mostArriving = 8 * longestBody;
constexpr int connectionMs = 60'000;
const QByteArray endOfHead = "\r\n\r\n";

QString decoded(const QByteArray &text) {
    return QString::fromUtf8(QByteArray::fromPercentEncoding(text));
}

// Without such a line, or with something that is no number, the length is 0. A negative one is
// passed on, and read rejects it.
qsizetype bodyLength(const QByteArray &head) {
    for (const QByteArray &line : head.split('\n')) {
        const qsizetype colon = line.indexOf(':');
        if (line.left(colon).trimmed().toLower() == "content-length")
            return line.mid(colon + 1).trimmed().toLongLong();
    }
    return 0;
}

HttpRequest parse(const QByteArray &head, const QByteArray &body) {
    const QByteArrayList line = head.left(head.indexOf("\r\n")).split(' ');
    const QByteArray target = line.value(1);
    const qsizetype mark = target.indexOf('?');
    HttpRequest request{
        QString::fromLatin1(line.value(0)), decoded(mark < 0 ? target : target.first(mark)), {}, body};
    if (mark < 0)
        return request;
    // Splits before it decodes, so that an encoded & or = stays within its value: a=1%262 gives
    // "1&2" for a. Pairs without a name or without = are left out, and of equal names the last one
    // counts.
    for (const QByteArray &pair : target.mid(mark + 1).split('&')) {
        const qsizetype equals = pair.indexOf('=');
        if (equals > 0)
            request.parameters.insert(decoded(pair.left(equals)), decoded(pair.mid(equals + 1)));
    }
    return request;
}

} // namespace

HttpServer::HttpServer(Handler handler, QObject *parent) : QTcpServer(parent), m_handler(std::move(handler)) {
    connect(this, &QTcpServer::newConnection, this, [this] {
        while (QTcpSocket *socket = nextPendingConnection()) {
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
            m_open.add(socket);
            socket->setReadBufferSize(longestHead); // whoever sends without end waits
            connect(socket, &QTcpSocket::readyRead, this,
                    [this, socket, request = Arriving()]() mutable { read(socket, request); });
            // Runs from the beginning of the connection, whether bytes still come or not. With the
            // socket as its context, the timer does nothing once the socket is gone.
            QTimer::singleShot(connectionMs, socket, [socket] { socket->abort(); });
        }
    });
}

// A picture comes in thousands of pieces: only the head is looked at more than once.
void HttpServer::read(QTcpSocket *socket, Arriving &request) {
    if (request.head.isEmpty()) {
        // Only looks, as the end may still be missing; the head is taken out as a whole below, and
        // the body is then next in line.
        const QByteArray received = socket->peek(longestHead);
        const qsizetype headEnd = received.indexOf(endOfHead);
        if (headEnd < 0) {
            if (received.size() == longestHead)
                socket->abort();
            return;
        }
        request.head = socket->read(headEnd + endOfHead.size());
        request.bodyLength = bodyLength(request.head);
        // The single length is checked before the sum, which therefore can't overflow.
        if (request.bodyLength < 0 || request.bodyLength > longestBody ||
            m_arriving + request.bodyLength > mostArriving)
            return socket->abort();
        // The buffer must hold the whole body, or bytesAvailable would never reach its length. One
        // more, because 0 means no limit to Qt.
        socket->setReadBufferSize(request.bodyLength + 1);
        // The announced length is reserved at once, not what has come so far. It is given back
        // when the socket is destroyed, however the connection ends.
        m_arriving += request.bodyLength;
        connect(socket, &QObject::destroyed, this,
                [this, length = request.bodyLength] { m_arriving -= length; });
        // Such a sender holds its body back until it is told to go on.
        if (request.head.toLower().contains("\r\nexpect: 100-continue") && socket->bytesAvailable() == 0 &&
            request.bodyLength > 0)
            socket->write("HTTP/1.1 100 Continue\r\n\r\n");
    }
    if (socket->bytesAvailable() < request.bodyLength)
        return;
    socket->disconnect(SIGNAL(readyRead()), this); // what else comes is not read
    answer(socket, request.head, socket->read(request.bodyLength));
}

void HttpServer::answer(QTcpSocket *socket, const QByteArray &head, const QByteArray &body) {
    const HttpReply reply = m_handler(parse(head, body));
    socket->readAll();
    socket->write("HTTP/1.1 " + QByteArray::number(reply.status) + (reply.status == 200 ? " OK" : " Error") +
                  "\r\nContent-Type: " + reply.type + "\r\nContent-Length: " +
                  QByteArray::number(reply.body.size()) + "\r\nConnection: close\r\n\r\n" + reply.body);
    // Still sends what was written before it closes, which abort would not.
    socket->disconnectFromHost();
}
