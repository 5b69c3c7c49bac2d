// What the console keeps on the server outside the database: the values of the supervisor service, and time
// zone and session lifetime of the web server. All of it lies in the machine's settings. Requests name a key
// and a file, as for servers that have these; the one has to be the company's, the other is never opened.
#pragma once
#include "station/HttpServer.h"

namespace serverSettings {

// Each answers with the data of the reply, or throws.
QString readRegistry(const HttpRequest &request);
QString writeRegistry(const HttpRequest &request);
QString readWebServer();
QString writeWebServer(const HttpRequest &request);

} // namespace serverSettings
