// The pages that the programs open in a browser. Their texts come with the plant's own web server; here each
// one tells which it is.
#pragma once
#include "station/HttpServer.h"

namespace WebPages {

HttpReply answer(const HttpRequest &request); // 404 for an unknown path

} // namespace WebPages
