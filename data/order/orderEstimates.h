// How long a work order takes on its machine, and when it will end.
#pragma once
#include <QHash>

struct sche;

namespace modScheOperations {

struct Work {
    QString machine;
    QString product;
    QString timeUsage; // empty: production of any kind
    double done = 0;
    double target = 0;
    int setupTime = 0; // seconds
    int teardownTime = 0;
    float cycleTime = 0; // 0: as the machine makes the product
    float cycleQuantity = 0;
    bool useOEE = false;  // as slow as the machine has been lately
    bool recount = false; // a finished order is made once more
};
int EstimateDurationSeconds(const Work &work);
// When what is left to make will be done, and the seconds of production until then. It can't begin before
// now.
QString EstimateEndTime(const QString &now, const Work &work, const QString &start, int *seconds = nullptr);
// When the order will end if it goes on now.
QString EstimateRest(const sche &order, const QString &now, int *seconds = nullptr);
// It works, should have begun or was left: its planned end may no longer hold.
bool EndsAnew(const sche &order, const QString &now);
// The ends of those, by their ids. What was left before its planned start goes on then.
QHash<QString, QString> EndsFromNow(QList<sche> orders);
// When it is due if that is calculated: when it will end if it begins as planned, however late it runs.
QString PlannedEnd(const sche &order);
// The order's duration and end, as it is now, and when it is due if that is calculated. What is at work goes
// on now, the rest begins as planned. What has ended keeps them.
void EstimateAgain(sche &order);
// Another machine makes it as fast as its standard says then.
void PutOnMachine(sche &order, const QString &machine, const QString &start);

// When the machine will have been open for so long, by its planned states.
QString GetProductiveEndTime(const QString &machine, const QString &start, double seconds);
float GetMachineOEEFactor(const QString &machine); // the latest that is known; 0: none

struct CycleRequest {
    QString machine;
    QString product;
    int status = 0;
    QString timeUsage;
    QString date; // as typed
    QString time;
    bool isNew = false; // 100 pieces a cycle without a machine, not 1
};
// False without a machine.
bool GetCycleValues(const CycleRequest &request, float &cycleTime, float &cycleQuantity);

} // namespace modScheOperations
