// Menus about alerts of statistical process control.
#pragma once
#include <QString>
#include <functional>

namespace modMain {

// All alerts become viewed, or none appears for some minutes: `pause` gets the stamp until when.
void ShowAlertsOverRide(const std::function<void(const QString &until)> &pause);
// Those of a machine that nobody has viewed; one leads to its measures.
void ShowAlertsManage(const QString &machine);

} // namespace modMain
