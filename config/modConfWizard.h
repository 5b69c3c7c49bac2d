// Has a plant all that it needs to record its first quantity?
#pragma once

namespace modConfWizard {

bool ConfigurationIncomplete();
// Right after a log-in: only administrators can complete it. Once it is complete nobody is asked again.
bool WizardNeededAtLogin();

} // namespace modConfWizard
