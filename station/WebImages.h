// Pictures of machines, areas and inspections, as terminals store and fetch them.
#pragma once
#include "station/HttpServer.h"

namespace WebImages {

HttpReply read(const QString &path); // "company/name"
// Stores or deletes one: "[0]", or "[1]" and the reason.
HttpReply change(const HttpRequest &request);

} // namespace WebImages
