// The main program as the restarter sees it: started, brought to the front, ended.
#pragma once
#include "core/system/AliveMarker.h"

#include <QObject>

namespace restarter {

class Companion : public QObject {
    Q_OBJECT
public:
    // All these go on by themselves; a second call waits for nothing while one is under way.
    // One that hangs ends first, and an update with it.
    void restart();
    void AppShow();
    // Asks it to end, and ends it after half a minute.
    void SendTermination();

signals:
    void says(const QString &text);
    void finished();
    // Of SendTermination.
    void ended();
    // Nothing can be started.
    void missing();

private:
    bool begin(const QString &text);
    void finish();
    void start();
    void order(AliveMarker::Command command, const QString &procedure) const;
    void waitForEnd(int seconds);

    AliveMarker m_marker;
    bool m_isBusy = false;
    bool m_isEnding = false; // then nothing starts any more
};

} // namespace restarter
