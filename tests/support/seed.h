// Which series of random numbers a test takes: its own one, or that of TARSK_SEED for who looks for more.
#pragma once
#include <QtGlobal>

inline unsigned seedOr(unsigned own) {
    bool isGiven = false;
    const int seed = qEnvironmentVariableIntValue("TARSK_SEED", &isGiven);
    return isGiven ? unsigned(seed) : own;
}
