// Where the programs keep their files, and how names from the database and from old installations become
// paths. "/" and "\" are both accepted in every path; stored and sent paths keep their backslashes.
#pragma once
#include <QByteArray>
#include <QString>

namespace paths {

// The folder that all programs of one user share; made when missing, readable by its owner only.
QString clientFolder();
QString clientPlace(); // the same, but nobody looks whether it is there
// Delivered files: languages, videos, pictures. May be read-only.
QString programFolder();
// For logs and marks of updates, which belong beside the programs: there, when this user may write. Who has
// an administrator's rights touches it with elevation::PersonsRights, as the client folder.
QString recordFolder();
// For tests and for installations that keep their data elsewhere; empty: back to the usual place.
void setClientFolder(const QString &folder);
void setProgramFolder(const QString &folder);

// The path to open: slashes turned, and the letter case of folders and file names taken from what exists.
// A path without a match keeps its own spelling, one with a null character leads nowhere.
QString toOpen(const QString &path);

// May this text from the database become one part of a path? Not when it is empty, holds a separator or a
// control character, or means another folder.
bool isSafeName(const QString &name);

// Makes the folder, with its parents, readable by its owner only. True when it exists afterwards.
bool makePrivateFolder(const QString &path);

// Writes beside the old file and puts it in its place, so that there is always a whole one.
bool write(const QString &path, const QByteArray &content);

} // namespace paths
