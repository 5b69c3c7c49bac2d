// The chart of what a machine did and made in a period, as commands that terminals carry out on a picture.
#pragma once
#include "station/HttpServer.h"

namespace ValueLane {

HttpReply answer(const HttpRequest &request);

} // namespace ValueLane
