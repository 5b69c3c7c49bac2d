// The buttons that start tasks of the server: planned calendar, optimization, cache of reports, update.
#pragma once
#include "console/ServerSession.h"
#include "console/document/DocumentPart.h"

namespace console {

class ServerTasks : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    void connectControls() override;

private:
    void updateCalendar();
    void optimize();
    void scheduleReportsCache();

    // Installs the updater of the newest version and starts it (ServerTasks_update.cpp). It tells which step
    // it is at.
    void updateServer();
    void updateServer(int &line);
    bool installUpdater(const QString &newVersions, int &line);

    // No other run is at work, and the task will read the settings as they stand here. The person is told.
    bool mayStart(const QString &task, const QString &whileRunning);
    QString flagOf(const char *box) const; // as tasks are told
    bool tellRefusal(const ServerAnswer &answer);
};

} // namespace console
