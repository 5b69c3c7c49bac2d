#include "MailServer.h"

#include <QMutex>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>

class MailServer::Impl {
public:
    explicit Impl(QByteArray refused) : m_refused(std::move(refused)) {
        m_server.moveToThread(&m_thread);
        m_thread.start();
        QMetaObject::invokeMethod(
            &m_server, [this] { listen(); }, Qt::BlockingQueuedConnection);
    }
    ~Impl() {
        QMetaObject::invokeMethod(
            &m_server,
            [this] {
                m_server.close();
                qDeleteAll(m_server.findChildren<QTcpSocket *>());
            },
            Qt::BlockingQueuedConnection);
        m_thread.quit();
        m_thread.wait();
    }

    int port = 0;
    QMutex mutex;
    QByteArrayList commands;
    QByteArrayList mails;

private:
    void listen() {
        m_server.listen(QHostAddress::LocalHost);
        port = m_server.serverPort();
        QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this] {
            while (QTcpSocket *socket = m_server.nextPendingConnection()) {
                socket->write("220 ready\r\n");
                QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
                    while (socket->canReadLine())
                        socket->write(answerTo(socket->readLine()));
                });
            }
        });
    }

    // One client at a time.
    QByteArray answerTo(const QByteArray &line) {
        const QMutexLocker lock(&mutex);
        if (m_isMail) {
            m_isMail = line != ".\r\n";
            m_isMail ? void(m_mail += line) : mails.append(std::exchange(m_mail, {}));
            return m_isMail ? "" : "250 taken\r\n";
        }
        commands.append(line.trimmed());
        if (line.startsWith("EHLO"))
            return "250-here\r\n250 AUTH PLAIN\r\n";
        if (std::exchange(m_isLogin, line.startsWith("AUTH")))
            return "235 welcome\r\n";
        if (m_isLogin)
            return "334 \r\n";
        if (line.startsWith("RCPT") && !m_refused.isEmpty() && line.contains(m_refused))
            return "550 nobody\r\n";
        m_isMail = line.startsWith("DATA");
        return m_isMail ? "354 go on\r\n" : "250 fine\r\n";
    }

    QByteArray m_refused;
    QByteArray m_mail;
    bool m_isLogin = false;
    bool m_isMail = false;
    QThread m_thread;
    QTcpServer m_server;
};

MailServer::MailServer(QByteArray refused) : m_impl(std::make_unique<Impl>(std::move(refused))) {}
MailServer::~MailServer() = default;

int MailServer::port() const {
    return m_impl->port;
}
QByteArrayList MailServer::commands() const {
    const QMutexLocker lock(&m_impl->mutex);
    return m_impl->commands;
}
QByteArrayList MailServer::mails() const {
    const QMutexLocker lock(&m_impl->mutex);
    return m_impl->mails;
}
