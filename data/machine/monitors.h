// What machines need of their monitors: the usual ones, and what their rows tell about them.
#pragma once
#include "data/machine/Moni.h"

namespace modCentralWin {

// The flags of Mach::Man that follow from monitors that are switched on and read something.
enum MonitorFlag {
    SendsGood = 8,
    SendsScrap = 16,
    SendsRework = 32,
    SwitchedByHand = 64,
    SwitchedBySignal = 128
};

// Belongs behind every change of monitors. The flags that people choose stay. Throws when the server refuses.
// What it has changed, for terminals that work on copies.
QList<ChangeRecord> RecalcMachineMan();

// Gives each machine the usual monitors that it lacks; the host reads them. Throws when the server refuses.
void AddUsualMonitors(const QString &host);

// The same for this computer. Switches those of machines off that are no more, and renews the life signals of
// the OPC DA devices that this computer reads. What fails goes into the log.
void ProcProcessesChanged();

} // namespace modCentralWin
