// Inspections as lists show them: with their task, and how urgent they are.
#pragma once
#include "core/common/modCommon.h"
#include "data/people/Shif.h"
#include "data/quality/Caut.h"
#include "data/quality/Ctrl.h"

#include <memory>

struct ListedTask {
    Ctrl control;
    std::shared_ptr<const Caut> task;
    int colorRole = 0;  // see TaskUrgency
    bool isOld = false; // it has gone to history, where nobody changes it any more

    QString machine() const { return VarnekUtiCommon::WithoutStamp(control.MachDate); }
    QString due() const { return VarnekUtiCommon::StampOf(control.MachDate); }
    // It has lapsed or is too late: only who approves may still answer.
    bool isClosed() const { return colorRole == modCommon::ORANGE || colorRole == modCommon::LIGHT_ORANGE; }
};

struct TasksRequest {
    QString machine;   // empty: all
    QString from;      // due from this stamp on
    QString to;        // and before this one
    QString userTeams; // comma list, see TaskUrgency
    QString team;
    QString search;  // upper case; with the word NN a field must have a value, too
    QString field;   // label of the only field in which it is searched
    int status = -1; // -1: all, as with the next ones
    int type = -1;
    int period = 0; // modCommon::IntervalClass; 0: all
    QString responsible;
    bool notApproved = false; // by that person, or by anybody who is responsible
    QString language;         // of the descriptions
    bool withQuality = true;  // tasks of the type for quality
};
// What is due first comes first. Throws when the database does not answer.
QList<ListedTask> LoadTasks(const TasksRequest &request);

// When the first inspection was due that is still to be answered by anybody, by machine.
QHash<QString, QString> FirstDueTasks(const QStringList &machines, const QString &from, const QString &to);

// Tells the colour role of inspections: ORANGE those that lapsed or are past their tolerance, LIGHT_ORANGE
// those that ask for attention, the others as modCommon::TaskDueState says. One for a whole list: it
// remembers machines and shifts.
class TaskUrgency {
public:
    explicit TaskUrgency(const QString &userTeams);
    int roleOf(const Ctrl &control, const Caut &task);
    float rateOf(const QString &machine); // pieces a second

private:
    QString m_userTeams;
    QDateTime m_now;
    QHash<QString, float> m_rates;
    QString m_shiftMachine;
    Shif::Period m_shift;
};
