// The main window: who works here and how the machines of this terminal are. It holds the link to the central
// station, and its timers keep the terminal running.
#pragma once
#include "comm/CentralLink.h"
#include "core/db/ScreenReader.h"
#include "core/ui/Window.h"
#include "data/machine/Mach.h"
#include "platform/tcp.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/Timer.h"

class frmMain : public Window {
    Q_OBJECT
public:
    frmMain();
    static frmMain *ifLoaded(); // nullptr before its first use

    CentralLink &link() { return m_link; }
    // After a company was opened: the link takes its settings over, and the central station hears of this
    // terminal.
    void useCompany(const QString &demoDateTime);
    void leaveCompany();

    // After a log-on, and when the language has changed. The log-in window is the one to come back from.
    void ShowInit(ui::Form *logIn, bool goToConfiguration, bool show);
    // Brings the program to the front.
    static void ShowMax();
    // Ends the person's session; another one may log on then.
    void LogOut(bool showLogIn);
    void exitSoon(bool launchUpdater);
    // Why the video of an area does not play; nothing for an empty text.
    static void ShowMciError(const QString &reason);

    struct ShownMachine {
        Mach machine;
        QString state; // in words
    };

    // What follows when the window is unloaded.
    bool BolNewSession = false;
    bool BolLaunchUpd = false;

    QString StrDemoDateTime; // stamp; empty: the present time

protected:
    void closeBoxPressed() override;

private:
    void controlTick();
    void logOffWhoLeft();
    void lookForDatabase();
    void reconnect();
    void showPerson();
    void endProgram();

    // --- The machines (frmMain_machines.cpp)
    void askForMachines();
    void showMachines(const QList<ShownMachine> &machines);
    void refreshMachines();
    void fitMachines();

    CentralLink m_link;
    ScreenReader m_databaseReader; // only to see whether the database answers
    tcp::Client m_recoveryServer;
    QTimer m_announcement;
    ui::Label *lblUserName = nullptr;
    ui::Label *lblTerminal = nullptr;
    ui::Label *lblAge = nullptr; // of the states, when they could not be read again
    ui::FlexGrid *mshMachines = nullptr;
    ui::ScrollBar *scrMachines = nullptr;
    TarskButton *cmdUser = nullptr;
    ui::Timer *tmrControl = nullptr;
    ui::Timer *tmrAutoConn = nullptr;
    ui::Timer *tmrExitApp = nullptr;
    QStringList m_machines; // in the order of their rows
    ScreenReader m_machineReader;
    qint64 m_askedAt = 0; // tick count
    bool m_isOutOfDate = false;
};
