// What PHP understands as a time zone, in the order of the list. The zones that this computer knows change
// with its updates, those of the web server don't.
#pragma once
#include <QStringList>

namespace console {

QStringList timeZoneNames();

} // namespace console
