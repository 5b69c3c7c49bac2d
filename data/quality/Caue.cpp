#include "data/quality/Caue.h"

#include "core/db/requireAnswer.h"

using namespace Qt::StringLiterals;

// The same on every machine.
static QString comparisonKey(const Caue &rule) {
    return u"%1 %2 %3 %4"_s.arg(rule.date(), rule.Id_TU).arg(rule.OrderActive).arg(rule.Include).toLower();
}

QList<Caue> Caue::Load(const QStringList &tasks) {
    const QList<Caue> rules = record::load<Caue>({.table = u"CAuE"_s, .where = taskParts::ofTasks(tasks)});
    requireAnswer();
    return rules;
}

taskParts::ByTask Caue::partsOf(const QList<Caue> &rules) {
    taskParts::ByTask parts;
    for (const Caue &rule : rules)
        parts[rule.Id_Task] << comparisonKey(rule);
    return parts;
}

bool Caue::CheckEqualExcep(const QStringList &tasks, QList<Caue> &distinct) {
    const QList<Caue> rules = Load(tasks);
    distinct.clear();
    QSet<QString> known;
    for (const Caue &rule : rules) {
        if (!known.contains(comparisonKey(rule)))
            distinct << rule;
        known << comparisonKey(rule);
    }
    return taskParts::areEqual(partsOf(rules), tasks);
}
