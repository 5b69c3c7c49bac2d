#include "data/machine/Oces.h"

#include "data/machine/indicators.h"

using namespace Qt::StringLiterals;

bool Oces::GetRecord(const QString &machine) {
    return record::loadById(machine, *this);
}

float Oces::MachineGetOCE(int period) const {
    constexpr float Oces::*figures[] = {&Oces::OCE0, &Oces::OCE1, &Oces::OCE2,
                                        &Oces::OCE3, &Oces::OCE4, &Oces::OCE5};
    return period >= 0 && period < int(std::size(figures)) ? this->*figures[period] : 0;
}

int Oces::MachineGetColor(const Targets &targets, int period, QString &label) const {
    return modMain::ShowOEELabel(targets, MachineGetOCE(period), 0, modMain::OCE, label);
}
