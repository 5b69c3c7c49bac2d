// How far a counter went on that begins anew after its modulus.
#pragma once

namespace modCentralWin {

// A counter that went back although it could not have begun anew was reset: it has counted what it shows, or
// with zeroOnAnomaly nothing.
double CounterDifference(double current, double previous, double modulus, bool zeroOnAnomaly);

} // namespace modCentralWin
