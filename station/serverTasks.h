// Programs that work on the server for a while and then end. They stand beside the station, one for each
// task, and the console asks for them.
#pragma once
#include "station/HttpServer.h"

namespace serverTasks {

// The data of the reply; throws when the task can't be started. Folder and server are this station's own,
// whatever the request names.
QString start(const HttpRequest &request);

} // namespace serverTasks
