// What a terminal does when a message with a code in brackets arrives.
#pragma once
#include "comm/VarnekCom.h"

namespace VarnekDev {

// False: not now, or not understood. Plug it into VarnekCom::link.handleReceived.
bool HandleReceivedMessage(const VarnekCom::Message &message);

// Gives this terminal another name, also for its next start, with the settings that are stored under it;
// force reads them again for the same name. Colours and size stay as they are.
void SetThisDeviceName(const QString &name, bool force);

// What the synchronisation window shows of a transfer.
struct Transfer {
    QString origin;
    QString destinations;
    int group = 0; // entry of the window's list
    QString from;
    QString to;
    bool deleteFirst = false;
    QString statusKey;
    int total = 0;
    int received = 0;
    bool progressBar = false;
};

// The windows plug in what they do. Those that don't exist leave theirs empty.
struct Windows {
    // The message window
    std::function<void(const QString &key, int seconds, bool progress, const QStringList &arguments)>
        showMessage;
    std::function<void(double part)> showProgress; // while it is visible
    std::function<void()> closeMessage;

    // The synchronisation window
    std::function<void(const Transfer &transfer)> showTransfer;
    std::function<void()> recordReceived;
    std::function<void()> transferSent;
    std::function<bool(int total)> transferReceived; // true: somebody waits for it there

    // The main window
    std::function<void(bool on)> waitCursor;
    std::function<void()> activateAlert;
    std::function<void()> askForIndicators; // the latest OEE and MTBF figures
    std::function<void(bool launchUpdater)> exitSoon;
    std::function<void()> reopenPort;
    std::function<void(const QString &name)> renamePort; // and reopens it

    // The calendar of planned states
    std::function<void(int percent)> showCalendarProgress;
};
extern Windows windows;

} // namespace VarnekDev
