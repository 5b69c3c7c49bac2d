// Files on the installation's web server.
#include "core/system/ProgramState.h"
#include "data/modMain.h"
#include "platform/http.h"

#include <QFile>
#include <QUrl>

using namespace Qt::StringLiterals;

// Sends the whole file from memory in a single request. A file that cannot be opened ends it
// before anything goes out, with the reason in reply.
bool modMain::UploadFile(const QString &localPath, const QString &storedName, QString &reply) {
    QFile file(localPath);
    if (!file.open(QIODevice::ReadOnly)) {
        reply = u"Error in UploadFile:"_s + localPath + u'-' + file.errorString();
        return false;
    }
    const QByteArray boundary = "Xu02=$";
    const CompanyState &company = program().company;
    http::Request request;
    request.method = "POST";
    request.address = company.WebServerUrl + u"/tarskZ9/client/image.php?co_id="_s +
                      QString::fromLatin1(QUrl::toPercentEncoding(company.CurrentCompanyId)) +
                      u"&action=upload"_s;
    request.contentType = "multipart/form-data; boundary=" + boundary;
    // The body is one part: headers, an empty line, the bytes and the closing boundary. A quote in
    // the name would end it early, so a"b.txt goes out as a%22b.txt.
    request.body = "--" + boundary + "\r\nContent-Disposition: form-data; name=\"upload\"; filename=\"" +
                   storedName.toUtf8().replace('"', "%22") + "\"\r\nContent-type: file\r\n\r\n" +
                   file.readAll() + "\r\n--" + boundary + "--";
    request.limits = http::UploadLimits;
    const http::Reply answer = http::Client().send(request);
    // The server's text is handed on even when it refused, so only the return value tells success.
    reply = answer.error != 0 ? u"Error in UploadFile:"_s + answer.errorText : answer.text();
    return answer.ok();
}
