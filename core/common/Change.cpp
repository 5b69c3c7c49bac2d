/*
 * Takes the tab-joined text of a change apart and tells from its fields which row and columns it
 * concerns.
 */
#include "core/common/Change.h"

using namespace Qt::StringLiterals;

Change::Change(const QString &text) {
    const QStringList fields = text.split(u'\t');
    table = fields[0];
    // Then operation stays empty, and the three is... methods all return false.
    if (fields.size() != 4)
        return;
    operation = fields[1];
    values = fields[2];
    conditions = fields[3];
}

QString Change::text() const {
    return QStringList{table, operation, values, conditions}.join(u'\t');
}

QString Change::id() const {
    // An Id condition goes before the first value of an insertion.
    for (const QString &condition : conditions.split(u'|')) {
        if (condition.startsWith("Id="_L1))
            return condition.mid(3);
    }
    return isInsertion() ? values.section(u'|', 0, 0) : QString();
}

QStringList Change::assignedColumns() const {
    QStringList columns;
    for (const QString &assignment : isUpdate() ? values.split(u'|') : QStringList())
        columns << assignment.section(u'=', 0, 0);
    return columns;
}

QString Change::assigned(const QString &column) const {
    // Both lists have the same order, so the place of the column is that of its assignment. Only
    // the first "=" parts them: "A=b=c" gives "b=c".
    const qsizetype place = assignedColumns().indexOf(column);
    return place < 0 ? QString() : values.section(u'|', place, place).section(u'=', 1);
}
