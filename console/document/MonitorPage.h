// The signals of the machines: a list of monitors, the entries of one, and what holds for all of them.
#pragma once
#include "console/document/DocumentPart.h"
#include "console/document/MonitorEntries.h"
#include "console/words.h"
#include "platform/ui/Frame.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/TabStrip.h"

namespace console {

class MonitorPage : public DocumentPart {
    Q_OBJECT
public:
    using DocumentPart::DocumentPart;
    layout::Item content();
    void connectControls() override;
    void pageShown(int page) override;
    // Of what holds for all monitors.
    void showPage(int number);

    // What was selected stays selected.
    void show(const QList<Moni> &monitors);
    const Moni *selected() const;
    bool isEdited() const; // what was typed for the selected one isn't stored
    MonitorEntries &entries() const { return *m_entries; }

private:
    void LoadMachineList();
    void LoadMonitorList();
    void enableEntries(bool on);
    void choose(int id);
    void showSelected();
    MonitorSubjects subjectsOf(const QString &machine);
    bool perform(const std::function<void()> &work);
    void enableCommands();

    void insert();
    void modify();
    void remove();
    void beginNew();
    bool mayAccept();
    int write(const Moni &former);
    bool store(const std::function<bool()> &steps);

    ui::Frame *Frame14 = nullptr;
    ui::ListView *lstTopics = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert, scrHoriz;
    ui::TabStrip *sstMonitor = nullptr;
    ui::ControlArray<ui::Frame> picMonitorPage;
    std::unique_ptr<MonitorEntries> m_entries;
    QList<Moni> m_monitors;
    Moni m_shown;     // the row that the entries began with; none of a new one
    Moni m_untouched; // what they said then
};

} // namespace console
