// Serves clients that block: a server on 127.0.0.1 with a thread of its own.
#pragma once
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>
#include <functional>

// The server and its sockets live in m_thread, while the object itself belongs to the thread that
// made it. Both steps therefore run beside the test, and data that they share with it needs a
// lock.
class SocketThread {
public:
    // Both run in that thread: once for each client, and whenever one has sent something.
    using Step = std::function<void(QTcpSocket &)>;
    SocketThread(Step begin, Step serve) : m_begin(std::move(begin)), m_serve(std::move(serve)) {
        m_server.moveToThread(&m_thread);
        m_thread.start();
        // Waits until listen() has run in the other thread, so m_port is set before port() can be
        // called.
        QMetaObject::invokeMethod(
            &m_server, [this] { listen(); }, Qt::BlockingQueuedConnection);
    }
    ~SocketThread() {
        QMetaObject::invokeMethod(
            &m_server,
            [this] {
                m_server.close();
                // Sockets have to be deleted in the thread they live in, so this happens before
                // quit() ends its event loop.
                qDeleteAll(m_server.findChildren<QTcpSocket *>(Qt::FindDirectChildrenOnly));
            },
            Qt::BlockingQueuedConnection);
        m_thread.quit();
        m_thread.wait();
    }

    int port() const { return m_port; }

private:
    void listen() {
        m_server.listen(QHostAddress::LocalHost);
        m_port = m_server.serverPort();
        QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this] {
            // One signal can stand for several waiting clients.
            while (QTcpSocket *socket = m_server.nextPendingConnection()) {
                QObject::connect(socket, &QTcpSocket::readyRead, socket,
                                 [this, socket] { m_serve(*socket); });
                m_begin(*socket);
            }
        });
    }

    Step m_begin;
    Step m_serve;
    int m_port = 0;
    QThread m_thread;
    QTcpServer m_server;
};
