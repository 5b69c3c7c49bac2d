// Two companies on a server, and sessions of the console in them.
#pragma once
#include "console/ServerSession.h"
#include "platform/clock.h"
#include "platform/registry.h"
#include "platform/ui/Dialogs.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/ui/Hand.h"

#include <QApplication>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QTimer>

class ConsoleTest : public DatabaseTest {
protected:
    ConsoleTest() {
        registry::useFolder(m_machineSettings.path());
        edb().TerminateWin();
    }
    ~ConsoleTest() override {
        registry::useFolder({});
        clockwork::unfreeze();
        for (QWidget *window : QApplication::topLevelWidgets())
            window->hide();
    }

    // For accounts, and to be stopped.
    static TestServer &ownServer() {
        static TestServer server;
        return server;
    }

    // As after a log-in that needs no server API.
    static std::shared_ptr<console::ServerSession>
    sessionOf(const ScratchDatabase &company, const TestServer &server = TestServer::shared()) {
        auto session = std::make_shared<console::ServerSession>();
        session->account.host = QStringLiteral("127.0.0.1");
        session->account.port = server.port();
        session->account.user = server.user();
        session->account.password = server.password();
        session->account.directorySchema = company.directorySchema();
        session->company.CurrentCompanyId = QStringLiteral("0000000001");
        session->company.CurrentDBIP = session->account.host;
        session->company.CurrentDBPort = server.port();
        const odbc::Error error = session->open();
        EXPECT_EQ(error.number, 0) << error.text.toStdString();
        return session;
    }

    // Presses this button of the next message box, whose text is kept, and the others of those that follow.
    void willPress(const QString &button, const QStringList &next = {}) {
        QTimer::singleShot(0, qApp, [=, this] {
            auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
            if (!box)
                return willPress(button, next);
            if (!next.isEmpty())
                willPress(next.first(), next.sliced(1));
            messages << box->text();
            for (QAbstractButton *one : box->buttons()) {
                if (one->text() == button)
                    return one->click();
            }
            ADD_FAILURE() << "no such button in: " << box->text().toStdString();
            box->reject();
        });
    }
    // In turn, one message box each.
    void willPressAll(QStringList buttons) {
        const qsizetype before = messages.size();
        willPress(buttons.takeFirst());
        if (!buttons.isEmpty())
            QTimer::singleShot(0, qApp, [this, before, buttons] { pressLater(before, buttons); });
    }
    void pressLater(qsizetype before, const QStringList &buttons) {
        if (messages.size() > before)
            willPressAll(buttons);
        else
            QTimer::singleShot(0, qApp, [this, before, buttons] { pressLater(before, buttons); });
    }
    QStringList messages;

private:
    QTemporaryDir m_machineSettings; // those of who runs the tests are none of theirs
};
