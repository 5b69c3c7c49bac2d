// Commands on the pages of the settings: e-mail tests, the role of this server, documents for the help.
#include "console/document/RecoverySettings.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "core/common/modCommon.h"
#include "platform/registry.h"
#include "platform/services.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Label.h"
#include "tests/console/ConsoleTest.h"
#include "tests/support/MailServer.h"

#include <QFileDialog>
#include <QInputDialog>

using namespace Qt::StringLiterals;
using namespace console;
using settings::at;

// Each test gets its own scratch database and a set of services kept in memory, so what the pages
// store or switch can be read back directly. Commands run to their end inside press(), dialogs
// included, so their answers must be queued before the press.
class DocumentCommandsTest : public ConsoleTest {
protected:
    // Members are built before this body runs, so computer and company can be used here although
    // they are declared further down. The rows must be there before openDocument() makes its
    // session.
    DocumentCommandsTest() {
        services::use(computer);
        store({{"ClientInfo_Name", "ACME"}, {"MoniRemotePass", "x"}, {"BigDataReadySince", "01/02/2024"}});
    }
    // The choice of services is global to the program and would outlive the fixture, hence the
    // reset.
    ~DocumentCommandsTest() override { services::use({}); }
    // REPLACE lets a test store the same key again with another value. The texts go into the
    // statement as they are, so a value must not contain a quote.
    void store(const std::vector<std::pair<QString, QString>> &rows) {
        for (const auto &[key, value] : rows)
            company.run(
                u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','%1','%2')"_s.arg(key, value));
    }
    // run() ends each row with a line break, which is trimmed here. A missing row therefore reads
    // like an empty value.
    QString stored(const QString &key) {
        return company.run(u"SELECT Val FROM z9conf WHERE Var='%1'"_s.arg(key)).trimmed();
    }
    std::unique_ptr<frmDocument> openDocument() {
        auto document = std::make_unique<frmDocument>(sessionOf(company, ownServer()));
        document->showModeless();
        return document;
    }
    // The signal is emitted directly, which would also work on a disabled button; that is why the
    // state is checked first. The check does not stop the press.
    static void press(const frmDocument &document, const char *button) {
        auto &command = at<TarskButton>(document, button);
        EXPECT_TRUE(command.enabled()) << button;
        emit command.clicked();
    }
    // What the next dialog of that kind gets.
    template <typename Dialog>
    void willAnswer(const std::function<void(Dialog &dialog)> &answer) {
        // The timer fires in the event loop that the modal dialog runs while the command waits. If
        // another kind of window is active, or none, the wait is armed again, so message boxes
        // that come first are passed over. The answer is copied into each new timer.
        QTimer::singleShot(0, qApp, [this, answer] {
            auto *dialog = qobject_cast<Dialog *>(QApplication::activeModalWidget());
            if (dialog)
                answer(*dialog);
            else
                willAnswer(answer);
        });
    }

    ScratchDatabase company{ownServer()};
    QTemporaryDir folder;
    // Shared with the code under test through services::use(), so a test sees the changes made to
    // a service.
    std::shared_ptr<services::Memory> computer = services::inMemory();
};

TEST_F(DocumentCommandsTest, ATestMailGoesOutAsTheSettingsSay) {
    // The address given here is the one recipient this server refuses.
    const MailServer server("nobody@example.org");
    // The copies mix a plain address with the id of a person, and the names belong to them by
    // position: Boss to the first, Ana to the second.
    store({{u"NotEmailServer"_s, u"127.0.0.1"_s},
           {u"NotEmailSMTPPort"_s, QString::number(server.port())},
           {u"NotEmailFrom"_s, u"plant@example.org"_s},
           {u"NotEmailCc"_s, u"boss@example.org;ANA"_s},
           {u"NotEmailCcName"_s, u"Boss;Ana"_s}});
    company.run(u"REPLACE INTO z9pers (Id,Email01) VALUES ('ANA','ana@example.org')"_s);
    const auto document = openDocument();
    // Set in the window only, not in the database, so the first runs below meet an entry that is
    // not saved yet.
    at<ui::TextBox>(*document, "txtNotEmailFromName").setText(u"Plant 7"_s);
    // Both kinds of answers are queued before the press, which returns only when the command is
    // over. That also keeps the captured recipient alive for as long as the dialog needs it.
    const auto test = [&](const QString &recipient, const QStringList &buttons) {
        willAnswer<QInputDialog>([&](QInputDialog &dialog) {
            dialog.setTextValue(recipient);
            dialog.accept();
        });
        willPressAll(buttons);
        press(*document, "cmdNotEmailTest");
    };
    test(u"maria@example.org"_s, {u"Yes"_s, u"No"_s});
    EXPECT_TRUE(server.mails().isEmpty()) << "the entries are not saved";
    test(u"maria@example.org"_s, {u"Yes"_s, u"Yes"_s, u"OK"_s});
    EXPECT_EQ(messages.last(), u"eMail sent OK"_s);
    // An ASSERT, because first() on an empty list is not allowed.
    ASSERT_EQ(server.mails().size(), 1);
    const QByteArray mail = server.mails().first();
    EXPECT_TRUE(mail.contains("From: \"Plant 7\" <plant@example.org>")) << mail.data();
    // ANA has become the address from z9pers. The header is folded after the comma, and the line
    // that continues it starts with a space.
    EXPECT_TRUE(mail.contains("Cc: \"Boss\" <boss@example.org>,\r\n \"Ana\" <ana@example.org>"))
        << mail.data();
    // A Cc header alone delivers nothing; the copy needs a recipient of its own in the SMTP
    // dialogue.
    EXPECT_TRUE(server.commands().contains("RCPT TO:<ana@example.org>"));
    EXPECT_TRUE(mail.contains("Testing tarsk Z9 Notifications ' eMail capabilities."));
    // One Yes less than in the run before: the entries were saved there, so that question does not
    // come again.
    test(u"nobody@example.org"_s, {u"Yes"_s, u"OK"_s});
    EXPECT_TRUE(messages.last().startsWith(u"Email could not be sent, reason: "_s))
        << messages.last().toStdString();
}

// These settings come from the registry under the number of the company, not from z9conf.
TEST_F(DocumentCommandsTest, TheSupervisorMailsOnlyWhenItNotifies) {
    const MailServer server;
    const QString key = u"HKLM\\SOFTWARE\\tarsk\\tarskZ9\\Supervisor_0000000001\\"_s;
    const auto set = [&](const QString &name, const QString &value) {
        registry::writePath(key + name, value);
    };
    set(u"Notify"_s, u"0"_s);
    set(u"Server"_s, u"127.0.0.1"_s);
    set(u"SMTPPort"_s, QString::number(server.port()));
    set(u"From"_s, u"plant@example.org"_s);
    set(u"To"_s, u"boss@example.org"_s);
    // Opened while Notify is still 0. The second press mails without a new document, so the value
    // is read at each press.
    const auto document = openDocument();
    // Only the question is answered; with Notify at 0 there is neither a mail nor a closing
    // message to confirm.
    willPress(u"Yes"_s);
    press(*document, "cmdTest");
    EXPECT_TRUE(server.mails().isEmpty());
    set(u"Notify"_s, u"1"_s);
    willPressAll({u"Yes"_s, u"OK"_s});
    press(*document, "cmdTest");
    ASSERT_EQ(server.mails().size(), 1);
    EXPECT_TRUE(server.mails().first().contains("Testing Supervisor eMail capabilities."));
}

// On a server that nobody can follow.
TEST_F(DocumentCommandsTest, TheRoleStaysWhenTheServersDoNotChange) {
    // The service must exist under this name, since its start type is how the role shows outside
    // the database.
    computer->install({.name = u"tarskZ9_Central_0000000001"_s}, {});
    const auto startsBySystem = [&] {
        return computer->installed.value(u"tarskZ9_Central_0000000001"_s).startType ==
               services::StartType::Automatic;
    };
    // Nothing is expected to listen on port 1 of this computer, so the connection to the master
    // fails.
    store({{u"RecoveryHost"_s, u"OTHER"_s}, {u"RecoveryIP"_s, u"127.0.0.1"_s}, {u"RecoveryPort"_s, u"1"_s}});
    const auto document = openDocument();
    document->showPage(settings::supervisor);
    // Nothing differs from what is stored yet, so there is nothing to apply.
    EXPECT_FALSE(at<TarskButton>(*document, "cmdRecovery(1)").enabled());
    at<ui::CheckBox>(*document, "chkRecoveryActive").setValue(ui::CheckTicked);
    auto &slave = at<ui::OptionButton>(*document, "optRecovery(1)");
    slave.setValue(true);
    willPress(u"OK"_s);
    press(*document, "cmdRecovery(1)");
    EXPECT_EQ(messages.last(),
              u"Root user and password are mandatory to activate recovery with slave role."_s);
    at<ui::TextBox>(*document, "txtUpdateUserInfo(1)").setText(u"secret"_s);
    // Showing the page again reads the state anew but must not overwrite a choice that has not
    // been applied.
    document->showPage(settings::supervisor);
    EXPECT_TRUE(slave.value()) << "what was chosen stays";
    willPressAll({u"OK"_s, u"Yes"_s});
    press(*document, "cmdRecovery(1)");
    // Messages are counted from the start of the test: index 0 is the missing password, index 1
    // the first message of this second try.
    EXPECT_TRUE(messages[1].startsWith(u"Could not connect with master. "_s)) << messages[1].toStdString();
    EXPECT_TRUE(slave.value()) << "for another try";
    // Two values joined, 0 and 0: the failed try has stored neither the role nor its activation.
    EXPECT_EQ(stored(u"RecoveryRole"_s) + stored(u"RecoveryActive"_s), u"00"_s);
    EXPECT_TRUE(startsBySystem());

    // Unlike showPage(), this drops the pending choice and goes back to what is stored.
    document->settingsPages().LoadCentralSettings();
    EXPECT_FALSE(slave.value());

    // Somebody else has made it a slave.
    store({{u"RecoveryRole"_s, u"1"_s}, {u"RecoveryActive"_s, u"1"_s}});
    // With no choice pending, the page now takes over the stored role, and this does not count as
    // a change by the user.
    document->showPage(settings::supervisor);
    EXPECT_TRUE(slave.value());
    EXPECT_FALSE(document->isChanged());
    // Showing the role left the service alone; the reload brings its start type in line, and a
    // slave is not started by the system.
    document->settingsPages().reload();
    EXPECT_FALSE(startsBySystem());
}

TEST_F(DocumentCommandsTest, ADocumentJoinsOrReplacesTheHelp) {
    const auto document = openDocument();
    auto &links = at<ui::TextBox>(*document, "txtServer(28)");
    // The equals sign in the name matters: a link is address=name, so it has to be split at the
    // last one.
    const QString file = folder.path() + u"/a=b.pdf"_s;
    // Only creates an empty file for the dialog to select; the temporary object closes it again at
    // the end of the statement.
    QFile(file).open(QIODevice::WriteOnly);
    struct Case {
        QString links;
        int start, length;
        QString expected;
    };
    // The four cases: an empty box gets a first link named Document; a cursor at the end, 5 in
    // x=Old, appends one; a cursor inside a single link replaces its address up to the last equals
    // sign and keeps the name Old; a selection of 5 from position 6 covers y=New and replaces only
    // that address.
    for (const Case &one :
         {Case{{}, 0, 0, u"%1=Document"_s}, Case{u"x=Old"_s, 5, 0, u"x=Old,%1=Document"_s},
          Case{u"x?y=1=Old"_s, 2, 0, u"%1=Old"_s}, Case{u"x=Old,y=New"_s, 6, 5, u"x=Old,%1=New"_s}}) {
        // The text comes first, because start and length count within it.
        links.setText(one.links);
        links.setSelStart(one.start);
        links.setSelLength(one.length);
        willAnswer<QFileDialog>([&](QFileDialog &dialog) {
            dialog.selectFile(file);
            // accept() is protected in QFileDialog but public in QDialog, hence the cast.
            static_cast<QDialog &>(dialog).accept();
        });
        press(*document, "cmdServer(0)");
        EXPECT_EQ(links.text(), one.expected.arg(file)) << one.links.toStdString();
    }
    links.setText(u"x=Old,y=New"_s);
    // With two links a mere cursor does not tell which one is meant, so the command asks.
    // Comparing the whole list also proves that the four cases above raised no message.
    links.setSelStart(2);
    willPress(u"OK"_s);
    press(*document, "cmdServer(0)");
    EXPECT_EQ(messages, QStringList{u"Please select the URL you want to replace, and repeat."_s});
}
