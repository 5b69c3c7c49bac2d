// Areas and machines below an area, as far as a person may see them at a terminal.
#pragma once
#include "station/PlantTree.h"

#include <QHash>
#include <QSet>

class VisiblePlant {
public:
    enum EntryType { Area = 0, Machine = 1 };
    struct Entry {
        QString parent; // a bar and the id of each area on the way down
        QString id;
        EntryType type;
    };
    // Stands above the machines that are in no area.
    static QString noArea() { return QStringLiteral("<NoArea>"); }

    // Of who is the current person.
    explicit VisiblePlant(const PlantTree::Request &request);
    bool maySee(const QString &area) const { return m_areas.contains(area); }
    // Each parent before its children.
    const QList<Entry> &entries() const { return m_entries; }

private:
    void addTop();
    void addBelow(const QString &area, const QString &path);
    void addMachines(const QStringList &machines, const QString &path);
    QStringList machinesWithoutArea() const;
    QString pathTo(const QString &area) const;

    bool m_isRecursive;
    QSet<QString> m_areas; // that may be seen
    QSet<QString> m_machines;
    QHash<QString, QStringList> m_below; // areas by the one above
    QHash<QString, QStringList> m_machinesOf;
    QList<Entry> m_entries;
};
