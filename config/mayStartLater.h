// The question before a version of a standard or a limit begins later than it did.
#pragma once
#include <QString>

// False: it has held already, and the person wants to keep that. Takes stamps.
bool mayStartLater(const QString &former, const QString &start);
