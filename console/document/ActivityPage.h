// What runs on the server: its services as cards, a list of all programs, devices and tasks, and how much the
// central station is behind.
#pragma once
#include "console/document/DocumentPart.h"
#include "console/words.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Frame.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/Shape.h"

namespace console {

// A row of the table Stat, which the programs themselves keep up to date.
struct RunningProcess {
    QString type;
    QString name;
    QString parameters;
    QString host;
    qint64 pid = 0;
    QString device;
    int port = 0;
    QString connection; // "0": none
    QString person;
    double percent = 0;
    QString status;
    QString alive; // stamp

    auto key() const { return std::tie(name, parameters, host, pid, port); }
};

class ActivityPage : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    layout::Item content();
    void connectControls() override;
    void settingsRead() override { LoadProcessTable(); }
    void pageShown(int page) override;
    void refreshActivity() override;

    void LoadProcessTable();
    void showProcesses(std::vector<RunningProcess> processes);
    std::optional<RunningProcess> selectedProcess() const;
    // Messages that wait for the central station, and the stamp of the oldest.
    void showWorkload(int messages, const QString &oldest);

private:
    bool refreshesItself() const;
    void setColumns();
    void RefreshQueueWorkload();

    std::vector<RunningProcess> m_processes; // as the list has them
    int m_mostMessages = 1;                  // fill the bar

    ui::Frame *Frame6 = nullptr; // ports, devices and tasks
    ui::ListView *lstProcs = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert, scrHoriz;
    ui::Shape *shaMonitorCentralFrame = nullptr;
    ui::Shape *shaMonitorCentral = nullptr;
};

} // namespace console
