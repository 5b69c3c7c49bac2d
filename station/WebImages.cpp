/*
 * Fetches, stores and deletes picture files kept in a folder for each company below the client
 * folder. Reading and changing both build the file's path through one function, whose empty answer
 * means refusal, so they test for it before they touch the disk. A change deletes the file that a
 * field names, or else stores the first part of a multipart body under the name given in that
 * part's head.
 */
#include "station/WebImages.h"

#include "core/system/ProgramState.h"
#include "platform/paths.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace WebImages {
namespace {

// Empty for a name that could lead elsewhere.
QString fileOf(const QString &company, const QString &name) {
    // Only the company that the program is running for is served, even if another has a folder
    // here.
    if (company != program().company.CurrentCompanyId || !paths::isSafeName(name))
        return {};
    return paths::clientFolder() + u"/webImages/"_s + company + u'/' + name;
}

// The first part of a multipart body.
struct Upload {
    QString name;
    QByteArray content;
};
Upload uploadIn(const QByteArray &body) {
    // The body's first line is the boundary. With the line break put in front, the search also
    // takes off the break that ends the content, which isn't part of the picture.
    const QByteArray boundary = "\r\n" + body.left(body.indexOf("\r\n"));
    const qsizetype headEnd = body.indexOf("\r\n\r\n");
    const QByteArray field = "filename=\"";
    const qsizetype name = body.indexOf(field);
    const qsizetype end = body.indexOf(boundary, headEnd + 4);
    // A size of 2 means that the first line was empty. A file name found after the head belongs to
    // the picture's own bytes and doesn't count.
    if (boundary.size() <= 2 || headEnd < 0 || name < 0 || name > headEnd || end < 0)
        return {};
    const qsizetype begin = name + field.size();
    return {QString::fromUtf8(body.mid(begin, body.indexOf('"', begin) - begin)),
            body.mid(headEnd + 4, end - headEnd - 4)};
}

HttpReply done(const QString &refusal) {
    return {.body = (refusal.isEmpty() ? u"[0]"_s : u"[1]"_s + refusal).toUtf8()};
}

} // namespace

HttpReply read(const QString &path) {
    // Everything after the first slash is the name, further slashes included, so the name check
    // sees them.
    QFile file(fileOf(path.section(u'/', 0, 0), path.section(u'/', 1)));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly))
        return {404, "Not found"};
    return {.body = file.readAll(), .type = "application/octet-stream"};
}

HttpReply change(const HttpRequest &request) {
    const QString company = request[u"co_id"_s];
    if (request[u"action"_s] == "delete"_L1) {
        const QString file = fileOf(company, request[u"filename"_s]);
        // A file that is already gone counts as deleted, so asking twice succeeds twice.
        const bool isGone = !file.isEmpty() && (!QFile::exists(file) || QFile::remove(file));
        return done(isGone ? QString() : u"The picture can't be deleted"_s);
    }
    const Upload upload = uploadIn(request.body);
    const QString file = fileOf(company, upload.name);
    // The order matters: the folder has to be there before the file is written into it. Cutting
    // off the path's last part gives that folder.
    const bool isStored = !file.isEmpty() && paths::makePrivateFolder(file.section(u'/', 0, -2)) &&
                          paths::write(file, upload.content);
    return done(isStored ? QString() : u"The picture can't be stored"_s);
}

} // namespace WebImages
