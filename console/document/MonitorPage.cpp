#include "console/document/MonitorPage.h"

#include "console/document/frmDocument.h"
#include "console/document/settings.h"

namespace console {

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
    connect(sstMonitor, &ui::TabStrip::clicked, this, [this] { showPage(sstMonitor->tab()); });
    showPage(0);
}

void MonitorPage::showPage(int number) {
    sstMonitor->setTab(number);
    for (const int page : picMonitorPage.indexes())
        picMonitorPage(page)->setVisible(page == number);
}

} // namespace console
