// The console: documents and log viewers of all open companies, and the menus that lead to them.
#pragma once
#include "console/frmLogin.h"
#include "platform/ui/MdiFrame.h"
#include "platform/ui/Menu.h"

class QMenuBar;

namespace console {

class frmMain : public ConsoleWindow {
    Q_OBJECT
public:
    // What every log-in window begins with: the entries of the command line.
    explicit frmMain(const frmLogin::Entries &entries = {});

    // Asks for a server, and opens its document; returns when the log-in window has been closed.
    void OpenServer();
    ui::MdiFrame &frame() const { return *m_frame; }

private:
    ui::Menu *addMenu(const char *name, const char *caption);
    void addServerMenu();
    void addWindowMenu();
    void addHelpMenu();
    QString webServer() const;
    void listWindows(QMenu &menu);
    void openDocument(const std::shared_ptr<ServerSession> &session);

    frmLogin::Entries m_entries;
    ui::MdiFrame *m_frame;
    QMenuBar *m_bar;
    ui::Menu *mnuServers = nullptr, *mnuWindow = nullptr, *mnuHelp = nullptr;
};

} // namespace console
