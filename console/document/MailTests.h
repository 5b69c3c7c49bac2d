// One message each shows whether e-mail can be sent as the settings say: that of the notifications, and that
// of the supervisor service.
#pragma once
#include "console/document/DocumentPart.h"

#include <functional>

namespace console {

class MailTests : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    void connectControls() override;

private:
    void testNotifications();
    void testSupervisor();
    bool maySendTo(const QString &recipient) const;
    void SendNotificationTestEmail(const QString &text, const QString &recipient);
    void SendSupervisorTestEmail(const QString &text);
};

} // namespace console
