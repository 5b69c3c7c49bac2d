// The folder in which new versions of the installation arrive, each in one of its own: v202501 and the like.
#pragma once
#include <QStringList>

namespace modCentralWin {

// Year and number of the version: 202501.
inline QString GetVersionFromName(const QString &name) {
    return name.mid(1, 6);
}
// The names without their "v" of all that are at least that version, or newer than 201851. False: there is
// none at all.
bool SearchAllNewerVersions(const QString &folder, const QString &version, QStringList &newer);

} // namespace modCentralWin
