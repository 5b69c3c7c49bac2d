// Menus and their entries. An entry's name is the key of its text.
#pragma once
#include "platform/ui/Control.h"

#include <QIcon>

class QMenu;
class QPoint;

namespace ui {

class MenuEntry : public QObject, public Control {
    Q_OBJECT
    Q_PROPERTY(QString caption READ caption WRITE setCaption)
    Q_PROPERTY(QString tag READ tag WRITE setTag)
    Q_PROPERTY(bool enabled READ enabled WRITE setEnabled)
    Q_PROPERTY(bool visible READ visible WRITE setVisible)
    Q_PROPERTY(bool checked READ checked WRITE setChecked)

public:
    // The parent is the form, or the menu that the entry stands in.
    explicit MenuEntry(QObject *parent, const QString &name = {}, const QString &caption = {});

    // "-" is a separator.
    QString caption() const { return m_caption; }
    void setCaption(const QString &caption) { m_caption = caption; }
    bool enabled() const override { return m_enabled; }
    void setEnabled(bool on) { m_enabled = on; }
    bool visible() const override { return m_visible; }
    void setVisible(bool on) { m_visible = on; }
    bool checked() const { return m_checked; }
    void setChecked(bool on) { m_checked = on; }
    void setIcon(const QIcon &icon) { m_icon = icon; }
    // What a choice by the user does; nothing while the entry is disabled.
    void choose();

signals:
    void clicked();

private:
    friend class Menu;

    QString m_caption;
    QIcon m_icon;
    bool m_enabled = true;
    bool m_visible = true;
    bool m_checked = false;
};

// An entry with entries of its own; shown from a form, a menu bar or another menu.
class Menu : public MenuEntry {
    Q_OBJECT

public:
    using MenuEntry::MenuEntry;

    MenuEntry *addEntry(const QString &name, const QString &caption = {}, int index = -1);
    QList<MenuEntry *> entries() const;
    // Returns after the chosen entry's handler has ended. Nothing opens when no entry is visible.
    void popup(const QPoint &globalPosition);
    // Puts the visible entries into a Qt menu, for menu bars and tray icons.
    void fill(QMenu &menu) const;
};

} // namespace ui
