#include "console/document/MailTests.h"

#include "console/company/machineLists.h"
#include "console/confValues.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "console/server/serverFiles.h"
#include "console/shellHelpers.h"
#include "core/system/RunTimeError.h"
#include "platform/mail.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

// What is stored, by its name.
using Values = std::function<QString(const char *name)>;

static mail::Address addressOf(const QString &address, const QString &name = {}) {
    return {address.trimmed(), name.trimmed()};
}

// Persons may stand there by their ids. When nobody has an address, the failure names what was entered.
static mail::Address recipientsIn(const QString &entered, const QString &names = {}) {
    mail::Address found = addressOf(entered, names);
    modCentralWin::EmailFromIdAndFilterByProcess({}, found.address, found.name);
    return found.address.isEmpty() ? addressOf(entered, names) : found;
}

static int portOf(const QString &stored) {
    return stored.trimmed().isEmpty() ? 25 : settings::wholeNumber(stored);
}

static void send(const mail::Account &account, mail::Message message, const QString &text,
                 const char *senderEntry) {
    if (message.from.address.isEmpty())
        return ReportEmailFailure(
            u"The sender has no address. Please enter \"%1\"."_s.arg(QLatin1StringView(senderEntry)));
    message.replyTo = message.from.address;
    message.subject = message.text = text;
    const QString failure = mail::send(account, message);
    if (failure.isEmpty())
        ReportEmailSent();
    else
        ReportEmailFailure(failure);
}

static void reportingErrors(const std::function<void()> &work) {
    try {
        work();
    } catch (const RunTimeError &error) {
        ReportEmailFailure(QString::fromUtf8(error.what()));
    }
}

void MailTests::connectControls() {
    m_document.addCommand("cmdNotEmailTest", [this] { testNotifications(); });
    m_document.addCommand("cmdTest", [this] { testSupervisor(); });
}

// What is tested are the stored settings.
bool MailTests::maySendTo(const QString &recipient) const {
    return ui::messageBox(u"A test email will be sent to %1 and the cc specified. Proceed?"_s.arg(recipient),
                          ui::YesNoButtons + ui::QuestionIcon) == ui::AnswerYes &&
           m_document.settingsPages().SaveSettings();
}

void MailTests::testNotifications() {
    const QString recipient =
        ui::inputBox(u"Please type the recipient email for this test: "_s, u"Recipient email"_s);
    if (!recipient.isEmpty() && maySendTo(recipient))
        reportingErrors([&] {
            SendNotificationTestEmail(u"Testing tarsk Z9 Notifications ' eMail capabilities."_s, recipient);
        });
}

void MailTests::testSupervisor() {
    if (maySendTo(settings::textIn(m_document, "txtServer(17)")))
        reportingErrors([&] { SendSupervisorTestEmail(u"Testing Supervisor eMail capabilities."_s); });
}

void MailTests::SendNotificationTestEmail(const QString &text, const QString &recipient) {
    const auto stored = VarnecConfWin::CentralValues();
    if (!stored)
        throw RunTimeError(edb().GetLastError(0), u"The settings could not be read"_s);
    const Values value = [&](const char *name) { return stored->value(QLatin1StringView(name)); };
    send({.server = value("NotEmailServer"),
          .port = portOf(value("NotEmailSMTPPort")),
          .user = value("NotEmailUsername"),
          .password = value("NotEmailPassword"),
          .popServer = value("NotEmailPopServer"),
          .popLoginFirst = value("NotEmailPopLogin").toInt() != 0,
          .senderType = value("SenderType").toInt()},
         {.from = addressOf(value("NotEmailFrom"), value("NotEmailFromName")),
          .to = recipientsIn(recipient),
          .copy = recipientsIn(value("NotEmailCc"), value("NotEmailCcName"))},
         text, "Sender Email");
}

void MailTests::SendSupervisorTestEmail(const QString &text) {
    ServerSession &session = m_document.session();
    const Values value = [&](const char *name) {
        return ReadRegistryValue(session, QString::fromLatin1(name));
    };
    if (!RegistryKeyExists(session, session.supervisorKey()) || value("Notify").toInt() == 0)
        return m_document.SetStatusText(u"Nothing was sent: the supervisor does not notify anybody."_s);
    send({.server = value("Server"),
          .port = portOf(value("SMTPPort")),
          .user = value("SuperUsername"),
          .password = value("SuperPassword"),
          .popServer = value("PopServer"),
          .popLoginFirst = value("PopLogi").toInt() != 0,
          .senderType = value("SenderType").toInt()},
         {.from = addressOf(value("From"), value("FromName")),
          .to = recipientsIn(value("To"), value("ToName")),
          .copy = recipientsIn(value("Cc"), value("CcName"))},
         text, "Email");
}

} // namespace console
