// Invites persons by e-mail, as somebody at a terminal has asked for.
#pragma once
#include <QString>

#include <functional>

struct Invitation {
    QString address;
    QString name;
    QString subject;
    QString text;
};

// The mail server may be slow: nobody waits for it. Who asked is told why it has failed, unless all went
// well.
void sendInvitation(const Invitation &invitation, const std::function<void(const QString &reason)> &failed);
