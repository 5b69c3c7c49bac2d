// Leads to a company on a database server; prepares a server for its first company.
#pragma once
#include "console/ServerSession.h"
#include "console/words.h"
#include "platform/ui/Label.h"

namespace console {

class frmLogin : public ConsoleWindow {
    Q_OBJECT
public:
    frmLogin();

    struct Entries {
        QString server; // host, or host:port
        QString companyId;
        QString user;
        QString password;
    };
    // Empty ones leave what was remembered.
    void fill(const Entries &entries);
    void ShowStatus(const QString &text);

    struct Server {
        QString host;
        QString port;
    };
    static Server SplitHostPort(const QString &text);

signals:
    // The document is opened while this window still tells so.
    void connected(const std::shared_ptr<console::ServerSession> &session);

private:
    void fillRemembered();
    void remember(const ServerSession &session);
    void logIn();
    void connectToApi(ServerSession &session);
    void tellFailure(const QString &reason);
    void prepareServer();
    static bool openRegistration(const QString &host);

    int m_failures = 0; // of connections to a database
    ui::TextBox *txtHost = nullptr, *txtCompanyIdentifier = nullptr, *txtUserName = nullptr,
                *txtPassword = nullptr;
    ui::Label *lblName = nullptr;
    ui::Label *lblVersion = nullptr;
    ui::Label *lblStatus = nullptr; // two lines
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdCreate = nullptr;
    TarskButton *cmdOK = nullptr;
};

} // namespace console
