// The states of machines in a week, as its calendar shows them.
#pragma once
#include <QDate>
#include <QStringList>

namespace weekOfStates {

// The same state at the same times on one machine or on several.
struct State {
    QString start; // stamps
    QString end;
    QString timeUsage;
    QString description;
    quint8 type = 0;
    QStringList machines;
    QStringList ids; // of their records
};
// The table has planned or recorded states. Throws when the database doesn't answer.
QList<State> read(const QString &table, const QStringList &machines, const QDate &firstDay);

// The day that a week begins with; 0 stands for Sunday.
QDate firstDay(const QDate &day, int firstDayOfWeek);

// Whole hours of a day that can be seen.
struct Hours {
    int from = 0;
    int to = 24; // not included
};
struct Part {
    QString start; // stamps
    QString end;
};
Part partOn(const QDate &day, const State &state, const Hours &hours = {});
// What can be seen of a state on each day of the week.
QList<Part> visibleParts(const State &state, const QDate &firstDay, const Hours &hours);

} // namespace weekOfStates
