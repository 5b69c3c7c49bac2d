/*
 * Answers HTTP requests that come through a SocketThread: serve() waits until a request is
 * complete, records it, and writes what the handler returns. The list of requests is shared with
 * the test's thread, so both serve() and requests() take the mutex, and requests() hands out a
 * copy.
 */
#include "HttpServer.h"

#include "SocketThread.h"

#include <QMutex>

class HttpServer::Impl {
public:
    explicit Impl(Handler handler)
        : m_handler(std::move(handler)),
          m_sockets([](QTcpSocket &) {}, [this](QTcpSocket &socket) { serve(socket); }) {}

    int port() const { return m_sockets.port(); }
    QMutex mutex;
    QByteArrayList requests;

private:
    void serve(QTcpSocket &socket) {
        // Peeking leaves an incomplete request in the socket for the next call.
        const QByteArray waiting = socket.peek(socket.bytesAvailable());
        const qsizetype head = waiting.indexOf("\r\n\r\n");
        const qsizetype length = waiting.indexOf("Content-Length: ");
        // The number begins 16 characters on, after "Content-Length: "; without that header the
        // body counts as empty.
        const qsizetype body = length < 0 ? 0 : waiting.mid(length + 16, 10).split('\r').first().toLongLong();
        if (head < 0 || waiting.size() < head + 4 + body)
            return;
        const QByteArray request = socket.read(head + 4 + body);
        {
            // The lock ends before the handler runs, so the handler may itself ask for requests().
            const QMutexLocker lock(&mutex);
            requests.append(request);
        }
        const QByteArray answer = m_handler(request);
        socket.write(answer);
        if (answer.isEmpty())
            socket.disconnectFromHost();
    }

    Handler m_handler;
    // Declared last, because its callbacks use the members above.
    SocketThread m_sockets;
};

HttpServer::HttpServer(Handler handler) : m_impl(std::make_unique<Impl>(std::move(handler))) {}
HttpServer::~HttpServer() = default;

QString HttpServer::address() const {
    return QStringLiteral("http://127.0.0.1:%1/").arg(port());
}
int HttpServer::port() const {
    return m_impl->port();
}

QByteArrayList HttpServer::requests() const {
    const QMutexLocker lock(&m_impl->mutex);
    return m_impl->requests;
}

QByteArray HttpServer::answer(int status, const QByteArray &reason, const QByteArray &body,
                              const QByteArray &headers) {
    return "HTTP/1.1 " + QByteArray::number(status) + ' ' + reason + "\r\n" + headers +
           "Content-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
}
