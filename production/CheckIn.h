// Clocks the person in where the machine wants that of whoever records something. It is asked before a change
// and written with it:
//
//     CheckIn checkIn;
//     if (!checkIn.ask(machine))
//         return;
//     ...
//     if (checkIn.apply()) ...
#pragma once
#include "data/people/inOut.h"

class CheckIn {
public:
    // False: the person doesn't want to, or may not.
    bool ask(const QString &machine);
    // Told when it fails.
    bool apply();

private:
    std::optional<modMain::PersonsInOut> m_change;
};
