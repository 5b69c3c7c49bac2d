// A small mail server on 127.0.0.1 with a thread of its own. It knows only what a client needs to deliver a
// mail.
#pragma once
#include <QByteArray>
#include <QByteArrayList>
#include <memory>

class MailServer {
public:
    // Whoever is not to get mail; a mail to them is refused.
    explicit MailServer(QByteArray refused = {});
    ~MailServer();

    int port() const;
    // What clients have said so far, each mail with its head as one entry.
    QByteArrayList commands() const;
    QByteArrayList mails() const;

private:
    class Impl;
    std::unique_ptr<Impl> m_impl;
};
