// The way through the plant: the areas that somebody has entered, from the company down to the one that the
// main window shows, what stands in it, and the page of twelve that the tiles have room for.
#pragma once
#include "data/machine/SignalRoles.h"

#include <QStringList>

class PlantWalk {
public:
    static constexpr int pageSize = 12;

    // --- The trail. Its beginning is the company; without a person there is none.
    struct Crumb {
        QString id;
        QString caption;
        int first = 0; // which of its items stands on the first tile
    };
    const QList<Crumb> &crumbs() const { return m_crumbs; }
    QString areaId() const { return m_crumbs.isEmpty() ? QString() : m_crumbs.last().id; }
    QString areaToAsk() const { return isBelowTop() ? areaId() : QString(); } // empty: the whole plant
    bool isBelowTop() const { return m_crumbs.size() > 1; }
    QString caption(int level) const; // of its button

    void begin(const QString &company);
    void clear();
    void enter(const QString &id, const QString &caption);
    // "id-name: figures" as areas are written on tiles and in the tree.
    void enterNamed(const QString &text);
    bool leave(); // one level up; false at the top
    void cutBehind(int level);
    // From the area up to the topmost one.
    void follow(const QStringList &names);
    void renameLast(const QString &caption);

    // --- What stands in the area
    struct Item {
        QString id;
        QString name;
        QString caption; // lines of a tile, the first one begins with the id
        QString image;
        int color = 0;
        bool isUnexplained = false; // it stands, and nobody has said why
        SignalRoles state;          // what waits there
    };
    void setItems(const QList<Item> &items, bool areMachines);
    // Entering or leaving an area leaves none.
    const QList<Item> &items() const { return m_items; }
    bool areMachines() const { return m_areMachines; }

    // --- Its pages
    int first() const { return m_crumbs.isEmpty() ? 0 : m_crumbs.last().first; }
    const Item *onTile(int tile) const; // nullptr: the tile stays empty
    bool hasNextPage() const { return first() + pageSize < m_items.size(); }
    bool hasPreviousPage() const { return first() > 0; }
    bool nextPage();
    bool previousPage();

private:
    void turnTo(int first) { m_crumbs.last().first = first; }

    QList<Crumb> m_crumbs;
    QList<Item> m_items;
    bool m_areMachines = false;
};
