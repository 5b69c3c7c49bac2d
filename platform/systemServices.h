// Who runs services and scheduled tasks on this computer.
#pragma once
#include "platform/services.h"

namespace services {

std::unique_ptr<Manager> ofThisComputer();

// The two of them, for tests. The folder holds the files of the services; empty: the usual one.
std::unique_ptr<Manager> systemd(const QString &folder = {});
std::unique_ptr<Manager> ownProcesses(const QString &folder = {});

} // namespace services
