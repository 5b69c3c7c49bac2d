// The reports that a machine's dashboard consists of, as tables: how well it works, in which states it was,
// and its last days.
#pragma once
#include <QString>

namespace WebReports {

// What a favourite's address names. Empty for a report that is the plant's own web server's alone.
QString table(const QString &address, const QString &machine, const QString &language);

} // namespace WebReports
