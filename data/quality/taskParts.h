// What belongs to self-inspection tasks: persons, date rules, result fields. A task on several machines is
// one record for each; whether they are still the same task, their parts tell, too.
#pragma once
#include <QHash>
#include <QStringList>

namespace taskParts {

using ByTask = QHash<QString, QStringList>; // a text for each part

// For comparing them in any order and letter case.
QStringList comparable(QStringList parts);
// A task without parts counts, too.
bool areEqual(const ByTask &parts, const QStringList &tasks);
// The condition that picks the parts of tasks.
QString ofTasks(const QStringList &tasks, const QString &column = QStringLiteral("Id_Task"));

} // namespace taskParts
