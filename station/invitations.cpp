/*
 * Reads the settings and builds the message in the caller's thread, then leaves the sending to the
 * global thread pool. An empty answer from the mail call means success and ends there without a
 * word.
 */
#include "station/invitations.h"

#include "platform/mail.h"
#include "station/Settings.h"

#include <QCoreApplication>
#include <QThreadPool>

using namespace Qt::StringLiterals;

static mail::Account account() {
    return {.server = settings().text(u"NotEmailServer"_s),
            .port = settings().number(u"NotEmailSMTPPort"_s),
            .user = settings().text(u"NotEmailUsername"_s),
            .password = settings().text(u"NotEmailPassword"_s),
            .popServer = settings().text(u"NotEmailPopServer"_s),
            .popLoginFirst = settings().isOn(u"NotEmailPopLogin"_s)};
}

void sendInvitation(const Invitation &invitation, const std::function<void(const QString &reason)> &failed) {
    const QString sender = settings().text(u"NotEmailFrom"_s);
    const mail::Message message{.from = {sender, settings().text(u"NotEmailFromName"_s)},
                                .to = {invitation.address, invitation.name},
                                .replyTo = sender,
                                .subject = invitation.subject,
                                .text = invitation.text};
    // The capture calls account() before the task is queued, and copies all it needs: the caller's
    // references may be gone when it runs.
    QThreadPool::globalInstance()->start([server = account(), message, failed] {
        const QString reason = mail::send(server, message);
        if (!reason.isEmpty())
            QMetaObject::invokeMethod(
                qApp, [failed, reason] { failed(reason); }, Qt::QueuedConnection);
    });
}
