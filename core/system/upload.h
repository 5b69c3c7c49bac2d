// Files that users attach to objects of the plant; they live on the installation's web server.
#pragma once
#include <QByteArray>
#include <QString>

namespace modMain {

// True when the server has answered; the reply then begins with "[0]" if it has taken the file. Otherwise the
// reply says what failed.
bool UploadFile(const QString &localPath, const QString &storedName, QString &reply);
// True when the server has deleted the file.
bool DeleteFile(const QString &storedName, QString &reply);
// Where the web server has a picture.
QString ImageAddress(const QString &storedName);
// Where this terminal keeps what it has fetched; empty: it can't.
QString ImageFile(const QString &storedName);
// Fetches a picture (JoinKeyParts: table code, record and extension) into this terminal's files, where it
// replaces the one of before. The file; empty when there is none.
QString DownloadImage(const QString &storedName);
// Throws RunTimeError when the file cannot be read.
QByteArray FileToString(const QString &path);
// The part before the first "-"; empty without one.
QString StripAfterDash(const QString &text);

} // namespace modMain
