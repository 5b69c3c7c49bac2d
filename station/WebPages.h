// The pages and pictures that the programs get from the plant's web server. Texts of help and reports come
// with the plant's own one; here each page tells which it is.
#pragma once
#include "station/HttpServer.h"

namespace WebPages {

HttpReply answer(const HttpRequest &request); // 404 for an unknown path

// HTML. A page that is renewed asks again each minute, with the same login.
HttpReply page(const QString &title, const QString &body, bool isRenewed = false);
QString cell(const QString &text, int background = -1);
QString color(int color); // as pages name it
// What a dashboard shows of its machines to a person; without a person in English. 0: where reports come
// from.
HttpReply dashboard(int id, const QString &person);

} // namespace WebPages
