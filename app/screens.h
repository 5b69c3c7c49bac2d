// Screens that the log-in and the main window open, and that stand in other folders: each folder plugs its
// own in at the start of the program.
#pragma once
#include "platform/ui/Form.h"

#include <functional>

struct Screens {
    std::function<void()> showTerminalOptions = [] {};
    // The configuration is not complete, and the person who is logged on may complete it.
    std::function<bool()> isConfigurationNeeded = [] { return false; };

    // Opens a record on its screen, by table code ("TSPR"). The screen, or nullptr when there is no such
    // record.
    using OpenRecord = std::function<ui::Form *(const QString &id, ui::Form *owner, int callerKind)>;
    QHash<QString, OpenRecord> openRecord;
    // A new message about a record.
    struct MessageAbout {
        QString record;
        QString dateTime;
        QString destination;
        QString machine;
    };
    std::function<void(ui::Form *owner, const MessageAbout &message)> writeMessage;

    // The screen saver with its reports.
    std::function<bool()> isScreenSaverShown = [] { return false; };
    std::function<void()> showScreenSaver = [] {};
    std::function<void()> closeScreenSaver = [] {};
};
Screens &screens();
