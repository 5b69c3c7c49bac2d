/*
 * Plays the server's part in an SMTP dialogue. Each complete line goes to answerTo(), which files
 * it under commands or mails and chooses the reply by what the lines before have begun: a login, a
 * mail or neither. That state belongs to the server and not to a connection, so clients must come
 * one after another.
 */
#include "MailServer.h"

#include "SocketThread.h"

#include <QMutex>

class MailServer::Impl {
public:
    explicit Impl(QByteArray refused)
        : m_refused(std::move(refused)), m_sockets([](QTcpSocket &socket) { socket.write("220 ready\r\n"); },
                                                   [this](QTcpSocket &socket) {
                                                       while (socket.canReadLine())
                                                           socket.write(answerTo(socket.readLine()));
                                                   }) {}

    int port() const { return m_sockets.port(); }
    QMutex mutex;
    QByteArrayList commands;
    QByteArrayList mails;

private:
    // One client at a time.
    QByteArray answerTo(const QByteArray &line) {
        const QMutexLocker lock(&mutex);
        if (m_isMail) {
            // A line with nothing but a dot ends the mail, which then moves to the list and leaves
            // m_mail empty for the next. Until then the answer is empty, so nothing is sent.
            m_isMail = line != ".\r\n";
            m_isMail ? void(m_mail += line) : mails.append(std::exchange(m_mail, {}));
            return m_isMail ? "" : "250 taken\r\n";
        }
        commands.append(line.trimmed());
        if (line.startsWith("EHLO"))
            return "250-here\r\n250 AUTH PLAIN\r\n";
        // exchange() returns what the line before has set: "AUTH PLAIN" itself falls through to
        // 334, and the line after it, with the credentials, gets 235.
        if (std::exchange(m_isLogin, line.startsWith("AUTH")))
            return "235 welcome\r\n";
        if (m_isLogin)
            return "334 \r\n";
        // Every line contains an empty text, so without the check for one all recipients would be
        // refused.
        if (line.startsWith("RCPT") && !m_refused.isEmpty() && line.contains(m_refused))
            return "550 nobody\r\n";
        m_isMail = line.startsWith("DATA");
        return m_isMail ? "354 go on\r\n" : "250 fine\r\n";
    }

    QByteArray m_refused;
    QByteArray m_mail;
    bool m_isLogin = false;
    bool m_isMail = false;
    SocketThread m_sockets;
};

MailServer::MailServer(QByteArray refused) : m_impl(std::make_unique<Impl>(std::move(refused))) {}
MailServer::~MailServer() = default;

int MailServer::port() const {
    return m_impl->port();
}
QByteArrayList MailServer::commands() const {
    const QMutexLocker lock(&m_impl->mutex);
    return m_impl->commands;
}
QByteArrayList MailServer::mails() const {
    const QMutexLocker lock(&m_impl->mutex);
    return m_impl->mails;
}
