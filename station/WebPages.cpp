#include "station/WebPages.h"

using namespace Qt::StringLiterals;

namespace WebPages {

HttpReply answer(const HttpRequest &request) {
    static const QList<std::pair<QString, QString>> pages{{u"/tarskz9/help/"_s, u"Help"_s},
                                                          {u"/tarskz9/wiz/welcome.php"_s, u"Welcome"_s},
                                                          {u"/tarskz9/wiz/register.php"_s, u"Registration"_s},
                                                          {u"/tarskz9/confirm.php"_s, u"Confirmation"_s},
                                                          {u"/tarsk-academy/"_s, u"Academy"_s},
                                                          {u"/support/"_s, u"Support"_s}};
    for (const auto &[path, title] : pages) {
        if (request.method != "GET"_L1 || !request.path.startsWith(path, Qt::CaseInsensitive))
            continue;
        const QString part = request.path.mid(path.size()).toHtmlEscaped();
        const QString page = u"<!DOCTYPE html><title>tarsk Z9</title><body style='font: 18px sans-serif; "
                             "margin: 40px'><h1>%1</h1><p>%2</p>"_s;
        return {.body = page.arg(title, part).toUtf8(), .type = "text/html; charset=utf-8"};
    }
    return {404, "Not found"};
}

} // namespace WebPages
