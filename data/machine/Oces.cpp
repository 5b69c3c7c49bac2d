#include "data/machine/Oces.h"

#include "data/modMain.h"

using namespace Qt::StringLiterals;

bool Oces::GetRecord(const QString &machine) {
    return record::loadById(machine, *this);
}

float Oces::MachineGetOCE(const QString &machine, int period, QString &lastUpdate) {
    constexpr float Oces::*figures[] = {&Oces::OCE0, &Oces::OCE1, &Oces::OCE2,
                                        &Oces::OCE3, &Oces::OCE4, &Oces::OCE5};
    Oces row;
    if (!row.GetRecord(machine))
        return 0;
    lastUpdate = row.OCELastUpdate;
    return period >= 0 && period < int(std::size(figures)) ? row.*figures[period] : 0;
}

int Oces::MachineGetColor(const QString &machine, const QString &product, int period, QString &label) {
    QString lastUpdate;
    return modMain::ShowOEELabel(machine, product, MachineGetOCE(machine, period, lastUpdate), 0,
                                 modMain::OCE, label);
}
