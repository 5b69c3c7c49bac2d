// Areas and machines below an area, as far as a person may see them at a terminal.
#pragma once
#include <QHash>
#include <QSet>
#include <QStringList>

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

    // The area: empty for the topmost ones. The person is the current one.
    VisiblePlant(const QString &area, bool isRecursive, const QString &person, const QString &device);
    bool maySee(const QString &area) const { return m_areas.contains(area); }
    // Each parent before its children.
    const QList<Entry> &entries() const { return m_entries; }

private:
    void addTop();
    void addBelow(const QString &area, const QString &path);
    void addMachines(const QStringList &machines, const QString &path);
    bool leadsToNothing(const QString &area) const;
    QSet<QString> machinesIn(const QString &area, QSet<QString> around = {}) const; // and below it
    QStringList machinesWithoutArea() const;
    QString pathTo(const QString &area) const;

    bool m_isRecursive;
    bool m_hasAreas = false; // has the person any?
    QSet<QString> m_areas;   // that may be seen
    QSet<QString> m_machines;
    QHash<QString, QStringList> m_below; // areas by the one above
    QHash<QString, QStringList> m_machinesOf;
    QList<Entry> m_entries;
};
