// Periods (table Peri) over which indicators and the main window sum up: the last hours, the shift's day, the
// week. They are numbered from 1, the shortest first.
#pragma once
#include "core/db/Record.h"

struct Peri {
    enum Nature : quint8 { Rolling = 1 }; // it ends now; all others begin with a shift

    QString Id;
    qint32 Min = 0; // length in minutes
    quint8 Nat = 0;
    QString Id_Shift; // at whose start it begins

    static constexpr const char *table = "Peri";
    static constexpr auto columns() {
        return record::columns<Peri>(
            {{"Id", &Peri::Id}, {"Min", &Peri::Min}, {"Nat", &Peri::Nat}, {"Id_Shift", &Peri::Id_Shift}});
    }

    static QStringList LoadId();
    // The latest start that has passed, for windows and figures alike; the empty date when nothing tells.
    // firstDay: of the week, 0 Sunday.
    QDateTime startAt(const QDateTime &now, int firstDay) const;
    // When the period that holds now has begun, with this terminal's weeks.
    static QDateTime GetDate(const QString &period);
    // The number of the longest period that is not among those; false, and 0, when none is left.
    static bool GetMaxPeriodIdx(const QList<int> &notUseful, int &number);
};
