/*
 * Gathers for each area the machines in it and in the areas below, by walking down from each area
 * in turn through links that are read from the database once.
 */
#include "station/areaMachines.h"

#include "core/db/valuesByKey.h"

#include <QSet>
#include <functional>

using namespace Qt::StringLiterals;

QHash<QString, QStringList> areaMachines() {
    const auto below = valuesByKey({.table = u"LiLi"_s}, "Id_Line1", "Id_Line2");
    const auto direct = valuesByKey({.table = u"LiMa"_s}, "Id_Line", "Id_Mach");
    const QStringList archived =
        columnTexts({.table = u"Line"_s, .fields = u"Id"_s, .where = u"Archived<>0"_s});
    QSet<QString> visited; // nothing forbids areas that hold each other
    const std::function<QStringList(const QString &)> collect = [&](const QString &area) {
        QStringList machines;
        if (visited.contains(area))
            return machines;
        visited.insert(area);
        machines = direct.value(area);
        for (const QString &inner : below.value(area)) {
            // An archived area is skipped with what hangs below it on this way. It still gets its
            // own list as a starting point.
            if (!archived.contains(inner))
                machines += collect(inner);
        }
        return machines;
    };
    QHash<QString, QStringList> all;
    for (EdbRows rows({.table = u"Line"_s, .fields = u"Id"_s}); rows; rows.next()) {
        // Cleared for each start, since an area below several others has to count for each of
        // them.
        visited.clear();
        all[rows.text("Id")] = collect(rows.text("Id"));
        // A machine can be in several of the areas gathered.
        all[rows.text("Id")].removeDuplicates();
    }
    return all;
}
