#include "console/document/MonitorPage.h"

#include "console/company/processChanges.h"
#include "console/document/CameraWindows.h"
#include "console/document/frmDocument.h"
#include "console/document/monitorColumns.h"
#include "console/document/monitorRules.h"
#include "console/document/settings.h"
#include "console/messageRows.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "data/machine/monitors.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

using settings::at;

layout::Item MonitorPage::content() {
    using namespace layout;
    using namespace settings;
    std::vector<Item> pages;
    QList<ui::TabStrip::Tab> tabs;
    for (const Group &group : settings::pages()[monitor].columns.front()) {
        tabs.append(ui::TabStrip::Tab{QString::fromLatin1(group.caption), {}});
        pages.push_back(inside(widget(picMonitorPage, int(pages.size()), "picMonitorPage"),
                               column({gridOf(group.rows), space()}).spacing(0).margins(0, 6)));
    }
    const Item commands =
        row({rowsOf({{settings::button("cmdIns", "Insert").wide(100),
                      settings::button("cmdMod", "Modify").wide(100),
                      settings::button("cmdDel", "Delete").wide(100)}})
                 .width(316),
             space(),
             rowsOf({{settings::button("cmdSigConf", "Configure").wide(100).tip("Configure Vision Cameras"),
                      settings::button("cmdMonShowVal", "Refresh").wide(100)}})
                 .width(208)});
    const auto lead = [tabs](ui::Widget &made) {
        auto &strip = static_cast<ui::TabStrip &>(made);
        strip.setDirection(Qt::Horizontal);
        strip.setTabs(tabs);
    };
    return inside(
        widget(Frame14, "Frame14"),
        column({withBars(listView(lstTopics, "lstTopics"), scrVert, scrHoriz, 1),
                column({gridOf(monitorFields()), rowsOf({monitorSwitches()}), Item(commands).height(24)})
                    .spacing(3),
                widget(sstMonitor, "sstMonitor").letters(letters).height(26).with(lead),
                layers(std::move(pages)).height(90)})
            .spacing(6)
            .margins(10, 0));
}

void MonitorPage::connectControls() {
    m_entries = std::make_unique<MonitorEntries>(m_document);
    connect(sstMonitor, &ui::TabStrip::clicked, this, [this] { showPage(sstMonitor->tab()); });
    showPage(0);
    lstTopics->setColumns(monitorColumns(m_monitors));
    lstTopics->setLook([this](int record, int) {
        constexpr int pale = 0x9A9A9A;
        return ui::ListView::Look{.ink = m_monitors[record].Trace ? -1 : pale};
    });
    connect(lstTopics, &ui::FlexGrid::selChanged, this, &MonitorPage::showSelected);
    connect(m_entries.get(), &MonitorEntries::changed, this, &MonitorPage::enableCommands);
    connect(m_entries.get(), &MonitorEntries::machineChosen, this,
            [this] { m_entries->offerSubjects(subjectsOf(m_entries->machine())); });
    const auto command = [this](const char *button, const std::function<void()> &work) {
        connect(&at<TarskButton>(m_document, button), &TarskButton::clicked, this, work);
    };
    command("cmdIns", [this] { insert(); });
    command("cmdMod", [this] { modify(); });
    command("cmdDel", [this] { remove(); });
    command("cmdMonShowVal", [this] { perform([this] { pageShown(settings::monitor); }); });
    enableEntries(false);
    at(m_document, "cmdMonShowVal").setEnabled(true);
}

// Of what holds for all monitors

void MonitorPage::showPage(int number) {
    sstMonitor->setTab(number);
    for (const int page : picMonitorPage.indexes())
        picMonitorPage(page)->setVisible(page == number);
}

// The list

void MonitorPage::pageShown(int page) {
    if (page != settings::monitor)
        return;
    LoadMachineList();
    LoadMonitorList();
}

void MonitorPage::LoadMachineList() {
    const QStringList devices = columnTexts({.table = u"Devi"_s, .orderBy = u"Id"_s});
    requireAnswer();
    const QStringList machines = columnTexts({.table = u"Mach"_s, .orderBy = u"Order"_s});
    requireAnswer();
    m_entries->offerPlaces(devices, machines);
}

void MonitorPage::LoadMonitorList() {
    show(loadMonitors());
}

void MonitorPage::show(const QList<Moni> &monitors) {
    const Moni *former = selected();
    const int id = former ? former->Id : 0;
    m_monitors = monitors;
    lstTopics->showRecords(int(m_monitors.size()));
    choose(id);
    enableEntries(true);
    // Its machine may have another id now. What somebody has typed stays.
    const Moni *present = selected();
    if (present && present->Id == m_shown.Id && !record::isSame(*present, m_shown) && !isEdited())
        showSelected();
    m_entries->follow();
}

// All but the options below. Nobody enters a monitor before those that there are have been read.
void MonitorPage::enableEntries(bool on) {
    for (ui::Widget *control : Frame14->findChildren<ui::Widget *>()) {
        const bool isOption = std::ranges::any_of(picMonitorPage, [&](const ui::Frame *page) {
            return page == control || page->isAncestorOf(control);
        });
        if (!isOption && control != sstMonitor)
            control->setEnabled(on);
    }
}

void MonitorPage::choose(int id) {
    const auto found = std::ranges::find(m_monitors, id, &Moni::Id);
    if (found != m_monitors.end())
        lstTopics->selectRecord(int(found - m_monitors.begin()));
}

const Moni *MonitorPage::selected() const {
    const int record = lstTopics->record();
    return record < 0 ? nullptr : &m_monitors[record];
}

bool MonitorPage::isEdited() const {
    return m_shown.Id != 0 && !record::isSame(m_entries->entered(m_shown), m_untouched);
}

// Nobody may take the entries for those of another monitor, whatever the database answers.
void MonitorPage::showSelected() {
    const Moni *monitor = selected();
    if (!monitor)
        return;
    if (monitor->Id != m_shown.Id && isEdited() && !m_document.mayLoseChanges()) {
        lstTopics->setRow(0); // somebody else may have deleted the former one
        return choose(m_shown.Id);
    }
    m_shown = *monitor;
    m_entries->show(m_shown, subjectsOf(m_shown.Id_Mach));
    m_untouched = m_entries->entered(m_shown);
}

MonitorSubjects MonitorPage::subjectsOf(const QString &machine) {
    MonitorSubjects subjects;
    perform([&] { subjects = LoadMachineSignalLists(machine); });
    return subjects;
}

// What went wrong before is history then.
bool MonitorPage::perform(const std::function<void()> &work) {
    m_document.SetStatusText(QString::fromLatin1(settings::pages()[settings::monitor].status));
    return m_document.perform(work);
}

void MonitorPage::enableCommands() {
    for (const char *button : {"cmdMod", "cmdDel"})
        m_document.enable(at(m_document, button), selected());
    m_document.enable(at(m_document, "cmdSigConf"), selected() && m_entries->hasCamera());
}

// Changes

bool MonitorPage::mayAccept() {
    const auto fault = ValidateMonitor(m_document);
    if (!fault)
        return true;
    ui::messageBox(fault->message,
                   fault->telling == settings::Telling::Stop ? ui::StopIcon : ui::ExclamationIcon);
    auto *entry = m_document.find<ui::Widget>(fault->entry.name, fault->entry.index);
    for (const int page : picMonitorPage.indexes()) {
        if (picMonitorPage(page)->isAncestorOf(entry))
            showPage(page);
    }
    entry->setFocus();
    return false;
}

// All steps or none of them, and what follows for the machines. False, too, when a step answers false.
bool MonitorPage::store(const std::function<bool()> &steps) {
    QString error;
    bool isStored = false;
    perform([&] {
        isStored = runInTransaction(
            [&] {
                if (!steps())
                    return false;
                for (const ChangeRecord &change : modCentralWin::RecalcMachineMan()) {
                    if (!VarnekComWin::InsertMessageRow({.stamp = VarnekUtiCommon::GetNowStamp(),
                                                         .destination = u"1"_s,
                                                         .databaseOperation = change.text()},
                                                        &error))
                        return false;
                }
                return true;
            },
            &error);
        if (isStored)
            LoadMonitorList();
    });
    if (!error.isEmpty())
        ui::messageBox(error, ui::StopIcon);
    return isStored;
}

// One without a number is new. The number of what was written, else 0.
int MonitorPage::write(const Moni &former) {
    if (!mayAccept())
        return 0;
    const Moni monitor = m_entries->entered(former);
    int id = monitor.Id;
    QString refusal;
    const bool isStored = store([&] {
        refusal.clear();
        if (IsDuplicateMonitor(monitor))
            refusal =
                u"Record can not be duplicated in Host, Vendor, OPC Server, Topic, Type, Process and Item."_s;
        else if (monitor.Id_Mach != former.Id_Mach && !monitor.Id_Mach.isEmpty() &&
                 modCommon::storedId(u"Mach"_s, monitor.Id_Mach).isEmpty()) // has another id meanwhile
            refusal = u"Process id %1 was not found."_s.arg(monitor.Id_Mach);
        if (!refusal.isEmpty())
            return false;
        if (monitor.Id == 0)
            id = insertMonitor(monitor);
        else
            updateMonitor(former, monitor);
        return true;
    });
    if (!refusal.isEmpty())
        ui::messageBox(refusal, ui::ExclamationIcon);
    if (isStored)
        m_shown = m_untouched = monitor;
    return isStored ? id : 0;
}

void MonitorPage::insert() {
    const int id = write({});
    if (id == 0)
        return;
    choose(id);
    const int row = lstTopics->row();
    lstTopics->setRow(0);
    // In sight once the bars know of it.
    QMetaObject::invokeMethod(
        lstTopics, [this, row] { lstTopics->ensureRowVisible(row); }, Qt::QueuedConnection);
    beginNew();
    enableCommands();
}

void MonitorPage::modify() {
    if (selected() && write(m_shown) && !selected())
        m_document.SetStatusText(u"Nothing was changed: somebody else has deleted this monitor."_s);
}

void MonitorPage::remove() {
    if (!selected() ||
        ui::messageBox(u"Delete record?"_s, ui::YesNoButtons + ui::QuestionIcon + ui::SecondIsDefault,
                       u"Confirm deletion"_s) != ui::AnswerYes)
        return;
    const int id = selected()->Id;
    if (!m_document.part<CameraWindows>().close(id))
        return;
    const bool isDeleted = store([id] {
        deleteMonitor(id);
        return true;
    });
    if (isDeleted)
        beginNew();
}

void MonitorPage::beginNew() {
    m_shown = {};
    m_entries->ClearMonitorFields();
}

} // namespace console
