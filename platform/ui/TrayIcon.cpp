/*
 * Puts an icon with a menu into the system tray; the popup is filled afresh from the Menu whenever
 * it is about to open.
 */
#include "platform/ui/TrayIcon.h"

#include <QCursor>
#include <QMenu>
#include <QSystemTrayIcon>

namespace ui {

// The menu is not owned and must outlive this object.
TrayIcon::TrayIcon(const QIcon &icon, const QString &tip, Menu *menu, QObject *parent)
    : QObject(parent), m_menu(menu), m_shown(std::make_unique<QMenu>()),
      m_icon(new QSystemTrayIcon(icon, this)) {
    m_icon->setToolTip(tip);
    m_icon->setContextMenu(m_shown.get());
    refill();
    // Ticks may have changed since.
    connect(m_shown.get(), &QMenu::aboutToShow, this, &TrayIcon::refill);
    connect(m_icon, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        // The plain click; the context menu set above opens by itself.
        if (reason == QSystemTrayIcon::Trigger)
            m_shown->popup(QCursor::pos());
    });
}

TrayIcon::~TrayIcon() = default;

void TrayIcon::show() {
    m_icon->show();
}

void TrayIcon::refill() {
    m_shown->clear();
    m_menu->fill(*m_shown);
}

} // namespace ui
