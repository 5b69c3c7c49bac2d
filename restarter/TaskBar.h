// What people see of the restarter: its sign beside the clock with a menu, and the window that asks.
#pragma once
#include "platform/ui/TrayIcon.h"
#include "restarter/Companion.h"
#include "restarter/Watch.h"
#include "restarter/frmToolTip.h"

namespace restarter {

class TaskBar : public QObject {
    Q_OBJECT
public:
    TaskBar();

    ui::Menu *mnuPopUp() { return &m_menu; }
    frmToolTip &question() { return m_question; }

signals:
    void closed();

private:
    void fillMenu();
    void showTicks();
    void look();
    void answer(bool forRestart);

    Watch m_watch;
    Companion m_program;
    frmToolTip m_question;
    ui::Timer Timer1;
    ui::Menu m_menu;
    std::array<ui::MenuEntry *, Watch::areas> m_areas{};
    ui::MenuEntry *mnuIgnoreAll = nullptr;
    std::unique_ptr<ui::TrayIcon> m_icon;
};

} // namespace restarter
