#include "data/area/assignments.h"

#include "core/lang/MessageWindow.h"
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/PeMa.h"
#include "data/area/links.h"
#include "data/area/peli.h"

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

using IdSet = QSet<QString>;

IdSet setOf(const QStringList &ids) {
    return IdSet(ids.begin(), ids.end());
}

// The area and all below it, each once.
QStringList withAreasBelow(const QString &line) {
    const auto children = LiLi::Children();
    QStringList lines{line};
    for (qsizetype i = 0; i < lines.size(); ++i) {
        for (const QString &child : children.value(lines[i].toUpper())) {
            if (!lines.contains(child, Qt::CaseInsensitive))
                lines << child;
        }
    }
    lines.sort();
    return lines;
}

class Assignment {
public:
    explicit Assignment(AssignedTo kind)
        : m_toDevices(kind == AssignedTo::Devices),
          m_lines(m_toDevices ? DeLi::LinesByDevice() : peli::LinesByPerson()) {
        for (const LiMa &link : record::load<LiMa>({.table = u"LiMa"_s}))
            m_machines[link.Id_Line] << link.Id_Mach;
    }

    bool giveLines(const QString &id, const QStringList &lines) {
        const QStringList missing = differing(lines, m_lines.value(id));
        if (missing.isEmpty())
            return true;
        m_touched += machinesOf(missing);
        return m_toDevices ? DeLi::Create(id, missing.join(u',')) : peli::Create(id, missing.join(u','));
    }

    // With the machines that no other area of theirs holds.
    bool takeLines(const QString &id, const QStringList &lines) {
        const QStringList kept = differing(m_lines.value(id), lines);
        const QStringList lost = differing(m_lines.value(id), kept);
        if (lost.isEmpty())
            return true;
        m_touched += machinesOf(lost);
        const QStringList machines = (machinesOf(lost) - machinesOf(kept)).values();
        if (m_toDevices)
            return DeLi::Delete(id, lost.join(u',')) && links::remove(links::tableOf<DeMa>(), {id}, machines);
        return peli::Delete(id, lost.join(u',')) &&
               (machines.isEmpty() || PeMa::DeleteByPers(id, machines.join(u',')));
    }

    QStringList touchedMachines() const {
        QStringList machines = m_touched.values();
        machines.sort();
        return machines;
    }

private:
    static QStringList differing(const QStringList &list, const QStringList &without) {
        QStringList rest = list;
        rest.removeIf([&](const QString &id) { return without.contains(id, Qt::CaseInsensitive); });
        return rest;
    }
    IdSet machinesOf(const QStringList &lines) const {
        IdSet machines;
        for (const QString &line : lines)
            machines += setOf(m_machines.value(line));
        return machines;
    }

    bool m_toDevices;
    QHash<QString, QStringList> m_lines;    // by terminal or person
    QHash<QString, QStringList> m_machines; // by area
    IdSet m_touched;                        // machines of areas that somebody got or lost
};

} // namespace

bool SaveDeviceLines(AssignedTo kind, const QStringList &previous, const QStringList &selected,
                     const QString &line) {
    Progress progress;
    const QStringList lines = withAreasBelow(line);
    Assignment assignment(kind);
    QStringList removed = previous;
    removed.removeIf([&](const QString &id) { return selected.contains(id); });

    const double areaSteps = double(selected.size() + removed.size());
    double done = 0;
    bool good = true;
    for (const QString &id : selected) {
        good &= assignment.giveLines(id, lines);
        progress.show(++done / areaSteps / 2);
    }
    for (const QString &id : std::as_const(removed)) {
        good &= assignment.takeLines(id, lines);
        progress.show(++done / areaSteps / 2);
    }
    const QStringList machines = good ? assignment.touchedMachines() : QStringList();
    done = 0;
    for (const QString &machine : machines) {
        if (!SaveMachineAssignments(kind, selected, removed, machine, false))
            return false;
        progress.show(0.5 + ++done / double(machines.size()) / 2);
    }
    return good;
}

bool SaveMachineAssignments(AssignedTo kind, const QStringList &selected, const QStringList &removed,
                            const QString &machine, bool replace) {
    if (kind == AssignedTo::Devices)
        return (!replace || DeMa::DeleteByMach(machine)) &&
               (selected.isEmpty() || DeMa::Create(selected.join(u','), machine));
    return (!replace || removed.isEmpty() || PeMa::DeleteByPers(removed.join(u','), machine)) &&
           (selected.isEmpty() || PeMa::Create(selected.join(u','), machine));
}

} // namespace modMain
