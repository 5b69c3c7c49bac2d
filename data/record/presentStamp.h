// The time of what happens at a machine now.
#pragma once
#include <QString>

namespace modMain {

// How far a clock may be set back, or stand in the hour that comes twice in autumn.
constexpr int longestSetback = 2 * 3600;

// While the clock is earlier than the machine's last record, a second behind that one: else a state would end
// before it begins, and an order get none of its pieces. Who asks what is so at the machine now asks for this
// moment, too. Not for times that people type, nor for what comes late.
QString PresentStamp(const QString &machine);
QString PresentStamp(const QStringList &machines); // of what happens at all of them

} // namespace modMain
