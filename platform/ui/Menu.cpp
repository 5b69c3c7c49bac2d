/*
 * Turns a tree of entries into a QMenu each time one is popped up, so that captions, ticks and
 * colours are those of that moment. The entries are QObject children of their menu; fill() walks
 * through them and calls itself for an entry that is a menu. A chosen action leads back to
 * choose() of its entry, which emits clicked().
 */
#include "platform/ui/Menu.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

// Rows high enough for a finger.
QString menuStyle() {
    const Look &now = look();
    return uR"(QMenu { background: %1; color: %2; border: 1px solid %3; padding: 4px; }
               QMenu::item { padding: 10px 32px 10px 16px; border-radius: 4px; }
               QMenu::item:selected { background: %4; color: %5; }
               QMenu::item:disabled { color: %6; background: transparent; }
               QMenu::indicator, QMenu::icon { left: 8px; }
               QMenu::separator { height: 1px; background: %3; margin: 4px 8px; })"_s.arg(
        now.window.name(), now.text.name(), outlineOf(now.window).name(), now.accent.name(),
        contrastTo(now.accent).name(), mix(now.text, now.window, 0.4).name());
}

} // namespace

MenuEntry::MenuEntry(QObject *parent, const QString &name, const QString &caption)
    : QObject(parent), Control(this), m_caption(caption) {
    setName(name);
}

void MenuEntry::choose() {
    // Holds for callers in the program as well, not only for the shown menu.
    if (m_enabled && m_visible)
        emit clicked();
}

MenuEntry *Menu::addEntry(const QString &name, const QString &caption, int index) {
    // Owned by this menu as its child, which is also how entries() finds it.
    auto *entry = new MenuEntry(this, name, caption);
    entry->setIndex(index);
    return entry;
}

QList<MenuEntry *> Menu::entries() const {
    // Entries further down belong to the inner menus, which list them in their own fill().
    return findChildren<MenuEntry *>(Qt::FindDirectChildrenOnly);
}

void Menu::fill(QMenu &menu) const {
    menu.setStyleSheet(menuStyle());
    menu.setFont(fonts::font(u"Tahoma"_s, 11.25));
    const auto all = entries();
    for (MenuEntry *entry : all) {
        if (!entry->visible())
            continue;
        if (entry->caption() == "-"_L1) {
            menu.addSeparator();
            continue;
        }
        QAction *action = nullptr;
        if (auto *deeper = qobject_cast<Menu *>(entry)) {
            QMenu *inner = menu.addMenu(entry->caption());
            deeper->fill(*inner);
            // The action that stands for the inner menu, so that the state below applies to it as
            // to a plain entry.
            action = inner->menuAction();
        } else {
            action = menu.addAction(entry->caption());
            QObject::connect(action, &QAction::triggered, entry, &MenuEntry::choose);
        }
        action->setEnabled(entry->enabled());
        // Has to come before setChecked(), which a QAction ignores while it is not checkable.
        action->setCheckable(entry->checked());
        action->setChecked(entry->checked());
        action->setIcon(entry->m_icon);
    }
}

void Menu::popup(const QPoint &globalPosition) {
    QMenu menu;
    fill(menu);
    if (!menu.isEmpty())
        menu.exec(globalPosition);
}

} // namespace ui
