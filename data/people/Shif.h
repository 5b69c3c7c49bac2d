// Shifts (table Shif): from when to when one works.
#pragma once
#include "core/db/Record.h"

struct Shif {
    QString Id;
    QString Desc;
    QString TimeStart; // hh:mm
    QString TimeEnd;   // not after the start: on the next day
    QString Id_Resp;   // responsible person

    static constexpr const char *table = "Shif";
    static constexpr auto columns() {
        return record::columns<Shif>({{"Id", &Shif::Id},
                                      {"Desc", &Shif::Desc},
                                      {"TimeStart", &Shif::TimeStart},
                                      {"TimeEnd", &Shif::TimeEnd},
                                      {"Id_Resp", &Shif::Id_Resp}});
    }

    static constexpr int usualSeconds = 8 * 3600; // where no shift tells

    // To which time of work does a moment belong?
    struct Period {
        QDateTime start;
        QDateTime end;
        QString shift;         // empty between shifts
        bool isCertain = true; // else the database did not answer, and it is only a guess

        QString from() const { return VarnekUtiCommon::DateToStamp(start); }
        QString to() const { return VarnekUtiCommon::DateToStamp(end); }
        bool contains(const QDateTime &moment) const { return start <= moment && moment < end; }
    };
    // Does something that happens at a moment belong to the period? Its end belongs to the next one. What
    // began earlier may end there.
    static bool Holds(const QString &from, const QString &to, const QString &stamp) {
        return from <= stamp && stamp < to;
    }
    // The one answer for lists, figures and records. What is made in a free shift, between shifts, or outside
    // the only one, is recorded, too: it is that shift's hours, else those around the moment, until the next
    // shift begins; whole ones, so that lists stay the same for a while.
    static Period PeriodAt(const QString &machine, const QDateTime &moment);
    static Period PresentPeriod(const QString &machine);

    // Rows of all columns, each followed by a tab.
    static QStringList Load();

    // The shift of a machine at a moment, with its beginning and end. What no shift sets stays as it was. The
    // answer is the end if wanted, else the start.
    static QDateTime GetTime(const QString &machine, const QDateTime &moment, bool wantEnd, QDateTime &start,
                             QDateTime &end, QString &shift);
    // hh:mm; for an unknown shift the stamp of eight hours ago.
    static QString GetTimeStart(const QString &shift);
};
