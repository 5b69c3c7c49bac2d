// A sign beside the clock with a menu. On desktops without such a place nothing shows, and all else works.
#pragma once
#include "platform/ui/Menu.h"

class QSystemTrayIcon;

namespace ui {

class TrayIcon : public QObject {
    Q_OBJECT
public:
    TrayIcon(const QIcon &icon, const QString &tip, Menu *menu, QObject *parent = nullptr);
    ~TrayIcon() override;
    void show();

private:
    void refill();

    Menu *m_menu;
    std::unique_ptr<QMenu> m_shown;
    QSystemTrayIcon *m_icon;
};

} // namespace ui
