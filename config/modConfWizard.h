// Has a plant all that it needs to record its first quantity?
#pragma once

namespace modConfWizard {

// How many a table has; 2 stands for any more. "MTP1" stands for all standards of machines.
int Records(const QString &table);
bool ConfigurationIncomplete();
// Right after a log-in: only administrators can complete it. Once it is complete nobody is asked again.
bool WizardNeededAtLogin();

} // namespace modConfWizard
