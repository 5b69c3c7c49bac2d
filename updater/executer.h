// What the executer does behind its window, and how an update ends.
#pragma once
#include "core/system/AliveMarker.h"

#include <QStringList>

namespace updater {

// Starts the main program for who works here; it ends by itself when it runs already. The words are the
// updater's.
bool startApplication(const QString &folder, const QStringList &words);
// Ends that process, if it is still the updater.
void endUpdater(qint64 processId);
// Puts the downloaded updater in its place, which completes the release that brought it, and starts it. When
// that is impossible the download stays and the old one starts. The words are the updater's, with its process
// id at the end.
void replaceUpdater(const QString &folder, const QStringList &words);

} // namespace updater
