// Sends e-mail through a mail server (SMTP).
#pragma once
#include <QString>

namespace mail {

struct Account {
    QString server;
    int port = 25; // 465 is encrypted from the first byte on
    QString user = {};
    QString password = {};
    QString popServer = {}; // logged in to first, where the provider demands it
    bool popLoginFirst = false;
    int senderType = 0; // is kept for those who set it; all are treated alike
};

// Several recipients stand in one, parted by ";"; their names run in step.
struct Address {
    QString address;
    QString name = {};
};

struct Message {
    Address from;
    Address to;
    Address copy = {};
    QString replyTo = {};
    QString subject;
    QString text;
};

// Blocks, for half a minute at most. Empty when the server has taken the message, else why not; no password
// is in that text.
QString send(const Account &account, const Message &message);

} // namespace mail
