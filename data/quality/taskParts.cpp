/*
 * Compares the parts of tasks as sorted lists in small letters and builds the condition that
 * selects them.
 */
#include "data/quality/taskParts.h"

#include "core/db/EDB.h"

using namespace Qt::StringLiterals;

QStringList taskParts::comparable(QStringList parts) {
    for (QString &part : parts)
        part = part.toLower();
    parts.sort();
    return parts;
}

bool taskParts::areEqual(const ByTask &parts, const QStringList &tasks) {
    // An empty list never reaches tasks[0] and counts as equal.
    return std::all_of(tasks.begin(), tasks.end(), [&](const QString &task) {
        return comparable(parts.value(task)) == comparable(parts.value(tasks[0]));
    });
}

QString taskParts::ofTasks(const QStringList &tasks, const QString &column) {
    return tasks.isEmpty() ? u"1=0"_s : column + u" IN ("_s + sqlTextList(tasks) + u')';
}
