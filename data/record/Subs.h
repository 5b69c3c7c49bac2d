// Subscriptions (table Subs): a person is told when something happens to a machine. The central station
// watches for it and writes the message.
#pragma once
#include "core/db/Record.h"

struct Subs {
    enum Type : quint8 { NextStop = 1 };

    QString Id;
    QString Id_Pers;
    QString Id_Mach;
    quint8 SubsType = NextStop;
    QString Condition; // "[SECS]>" and the seconds that the stop must last
    QString Created;
    QString Attended; // when the person read the message
    QString Occurred; // when it came true; the central station writes it

    static constexpr const char *table = "Subs";
    static constexpr auto columns() {
        return record::columns<Subs>({{"Id", &Subs::Id},
                                      {"Id_Pers", &Subs::Id_Pers},
                                      {"Id_Mach", &Subs::Id_Mach},
                                      {"SubsType", &Subs::SubsType},
                                      {"Condition", &Subs::Condition},
                                      {"Created", &Subs::Created},
                                      {"Attended", &Subs::Attended},
                                      {"Occurred", &Subs::Occurred}});
    }

    // For the person who is logged on, from now on.
    static Subs nextStop(const QString &machine, int minutes);
    bool Insert(QString *error = nullptr) const;
    static bool Attend(const QString &id, QString *error = nullptr);
    static bool CancelAllFromUser(const QString &person);
};
