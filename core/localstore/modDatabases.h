// Makes and checks the terminal's record files: options, the company's folder, copies of shared tables.
#pragma once
#include "platform/recordstore.h"

#include <QStringList>

namespace modDatabases {

// Options (modDatabases.cpp)

// Gives the options of the company (or of the installation) the keys that they lack, with their defaults.
// Values that are there stay.
void CheckOptions(bool ofCompany);

} // namespace modDatabases
