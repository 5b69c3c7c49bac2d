// Programs that work on the server for a while and then end. They stand beside the station, one for each
// task, and the console asks for them.
#pragma once
#include "platform/services.h"
#include "station/HttpServer.h"
#include "station/Interval.h"

#include <QProcess>
#include <map>

namespace serverTasks {

// What is to run every minute, the station starts itself, and it ends with it: nothing of that stays on the
// computer.
class EveryMinute : public services::Memory {
public:
    void tick();

private:
    struct Run {
        Interval start;
        QProcess program;
    };
    std::map<QString, Run> m_runs;
};

// The data of the reply; throws when the task can't be started. Folder and server are this station's own,
// whatever the request names.
QString start(const HttpRequest &request);

} // namespace serverTasks
