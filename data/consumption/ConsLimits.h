// Limits and targets of a consumption at one moment.
#pragma once
#include <QString>

struct ConsLimits {
    QString Table; // code of the table that they come from
    float Min = 0;
    float Max = 0;
    float Co2 = 0;
    float Cost = 0;
    float Targ1 = 0;
    float Targ2 = 0;
    qint32 Seconds = 0; // for how long they are
    QString DateTime;

    bool IsDefault() const { return Min == 0 && Max == 0; } // nothing limits it
};
