// The actions files of releases: one on the server for each, and here the one that was applied last.
#pragma once
#include <QString>

namespace updater {

// While a file is being applied, its local copy has this ending.
inline const QString underWay = QStringLiteral("_tmp");

// "Z9UPD_", the application in capitals, "_" and twelve characters. Later releases have greater names.
bool isRelease(const QString &name, const QString &application);
// The same, for the copy that is under way.
bool isReleaseUnderWay(const QString &name, const QString &application);
// Where the marks are: beside the programs, for all who work on this computer, if this updater may write
// there; else with the files of who works here.
QString markFolder(const QString &programFolder);
// These touch a folder that belongs to who works here with their rights. What lies in it is for people to
// read: nobody takes commands from there.
bool noteUnderWay(const QString &folder, const QString &release, const QByteArray &commands);
void removeMark(const QString &folder, const QString &name);
// From now on it is the last one: its copy gets its name, and the marks of earlier releases go.
bool recordRelease(const QString &folder, const QString &application, const QString &release);

} // namespace updater
