// What can be asked of a process in the list: a menu opens over it.
#pragma once
#include "console/document/DocumentPart.h"
#include "platform/ui/Menu.h"

namespace console {

struct RunningProcess;

class ProcessCommands : public DocumentPart {
    Q_OBJECT
public:
    explicit ProcessCommands(frmDocument &document);
    void connectControls() override;

    // Each for the selected process; nothing without one.
    void UpdStatus();
    void UpdCache();
    void AppExit();
    void UpdVersion();
    void ReqEnd();
    void SyncReset();
    void ViewLocalDB();

private:
    void openMenu();
    std::optional<QString> askPeriod(const QString &device);
    void send(const QString &request, const QString &device, const QString &status);

    ui::Menu mnuProcess;
};

} // namespace console
