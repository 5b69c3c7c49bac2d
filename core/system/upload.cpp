#include "core/system/upload.h"
#include "core/system/AliveMarker.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "platform/http.h"
#include "platform/paths.h"

#include <QFile>
#include <QThread>

using namespace Qt::StringLiterals;

namespace modMain {

namespace {

const QByteArray boundary = "Xu02=$";

QString scriptAddress(const QString &action) {
    const CompanyState &company = program().company;
    return company.WebServerUrl + u"/tarskZ9/client/image.php?co_id="_s + company.CurrentCompanyId +
           u"&action="_s + action;
}

QByteArray uploadBody(const QString &storedName, const QByteArray &content) {
    // The name stands between quotes on a line of its own.
    QByteArray name = storedName.toUtf8();
    name.replace('"', "%22").replace('\r', "%0D").replace('\n', "%0A");
    QByteArray body;
    body += "--" + boundary + "\r\n";
    body += "Content-Disposition: form-data; name=\"upload\"; filename=\"" + name + "\"\r\n";
    body += "Content-type: file\r\n\r\n";
    body += content;
    body += "\r\n--" + boundary + "--";
    return body;
}

QString errorText(const QString &operation, int number, const QString &description) {
    return u"Error in %1:%2-%3"_s.arg(operation, QString::number(number), description);
}

} // namespace

bool UploadFile(const QString &localPath, const QString &storedName, QString &reply) {
    QByteArray content;
    try {
        content = FileToString(localPath);
    } catch (const RunTimeError &error) {
        reply = errorText(u"FileToString"_s, error.number(), error.description());
        return false;
    }
    http::Client client;
    const http::Reply answer = client.send({.method = "POST",
                                            .address = scriptAddress(u"upload"_s),
                                            .body = uploadBody(storedName, content),
                                            .contentType = "multipart/form-data; boundary=" + boundary,
                                            .limits = http::UploadLimits,
                                            .whileSlow = [] { AliveMarker().refresh(); }});
    reply = answer.error ? errorText(u"UploadFile"_s, answer.error, answer.errorText) : answer.text();
    return answer.error == 0;
}

bool DeleteFile(const QString &storedName, QString &reply) {
    constexpr auto done = "[0]"_L1;
    http::Client client;
    const http::Reply answer =
        client.send({.address = scriptAddress(u"delete&filename="_s + http::encoded(storedName))});
    if (answer.error)
        reply = errorText(u"DeleteFile"_s, answer.error, answer.errorText);
    else if (answer.status == 200)
        reply = answer.text().mid(done.size());
    else
        reply = u"Unspected status (%1)"_s.arg(answer.status);
    const bool isRefused = answer.text().startsWith(u'[') && !answer.text().startsWith(done);
    return answer.ok() && !isRefused;
}

QString ImageAddress(const QString &storedName) {
    const CompanyState &company = program().company;
    return company.WebServerUrl + u"/tarskz9/img/"_s + company.CurrentCompanyId + u'/' +
           http::encoded(storedName);
}

QString ImageFile(const QString &storedName) {
    const QString &company = program().company.CurrentCompanyId;
    const QString localName = QString(storedName).replace(u'/', "%2F"_L1).replace(u'\\', "%5C"_L1);
    if (!paths::isSafeName(localName) || !paths::isSafeName(company))
        return {};
    const QString folder = paths::clientFolder() + u"/pictures/"_s + company;
    return paths::makePrivateFolder(folder) ? folder + u'/' + localName : QString();
}

QString DownloadImage(const QString &storedName) {
    const QString file = ImageFile(storedName);
    if (file.isEmpty())
        return {};
    // Windows and the reader beside them may fetch the same one.
    const QString coming = file + u".%1"_s.arg(quintptr(QThread::currentThreadId()), 0, 16);
    http::Client client;
    if (!client.download(ImageAddress(storedName), coming, http::WindowLimits))
        return {};
    QFile::remove(file);
    return QFile::rename(coming, file) ? file : QString();
}

QByteArray FileToString(const QString &path) {
    QFile file(paths::toOpen(path));
    if (!file.open(QIODevice::ReadOnly))
        throw RunTimeError(file.exists() ? 75 : 53, file.errorString());
    return file.readAll();
}

QString StripAfterDash(const QString &text) {
    return text.left(std::max<qsizetype>(0, text.indexOf(u'-')));
}

} // namespace modMain
