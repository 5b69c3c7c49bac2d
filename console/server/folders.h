// Folders that administrators name: "/" and "\" both separate them.
#pragma once
#include <QString>

namespace modCentralWin {

// Is there such a folder? With create it is made when it is missing. The error tells why it could not be.
bool DirectoryExist(const QString &path, bool create, QString &error);
// With all folders above it.
void DirsCreate(const QString &path, QString &error);

} // namespace modCentralWin
