// The life of the program: its start, the mark that it is alive, what it does while nobody touches the
// terminal, and its end.
#pragma once
#include <QLockFile>
#include <QString>
#include <QStringList>
#include <memory>

namespace modMain {

// --- Start (programLife_start.cpp)

// From the splash to the log-in window, or to the main window for who needs no log-in. False: it could not
// start, and the user knows why.
bool Main(const QStringList &arguments);
// The first argument that begins with the letters, in any case, and what follows them.
bool GetSwitch(const QStringList &arguments, const QString &letters, QString &value);
// Brings the texts that came with the program, and at the first start its options, into the user's folder.
// True when there are texts.
bool InitialPDBsCopy();
// Connects what stands in lower folders with the windows. Once, before anything else.
void connectParts();
void EndProgram();

// --- The mark that we are alive (programLife_alive.cpp)
// The restarter and the updater read it, and write what they want from us into it.

// One program works with a terminal's files at a time, as long as it holds this lock. nullptr: another one
// does, and comes to the front. waits: the other one may be just ending, and nobody has asked for this one.
std::unique_ptr<QLockFile> TakeTerminal(bool waits);

// To be called every few seconds: marks, and does what was found there (core/system/AliveMarker.h).
// withAlerts: the mark tells the colours of the machines' notifications.
void CheckPendingUpdate(bool withAlerts);

// --- Idle terminals and the updater (programLife_idle.cpp)

bool HasUpdater(const QString &updateServer); // and an address for it
bool LaunchUpdater(const QString &updateServer, const QString &webBase);
// For a program that ends now. The updater starts it again; without one it comes back as it is.
void ComeBackUpdated(const QString &updateServer, const QString &webBase);
// Notes every touch and key from now on.
void watchActivity();
// Seconds since the last touch or key.
qint64 idleSeconds();
// Every second: shows and closes the screen saver, and makes windows ready while nobody waits for them.
void CheckScreenSaver();

} // namespace modMain
