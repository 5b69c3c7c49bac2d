#include "updater/cFTP.h"

#include "core/system/RunTimeError.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QTimeZone>
#include <curl/curl.h>

using namespace Qt::StringLiterals;

namespace updater {

cFTP::cFTP(std::function<void(const QString &)> writeLog) : m_writeLog(std::move(writeLog)) {
    m_connection.setProgress([this](qint64 done, qint64 total) { emit FileTransferProgress(done, total); });
}

void cFTP::SetSecurity(bool tls, const QString &certificates) {
    m_account.tls = tls;
    m_account.certificates = certificates;
}

bool cFTP::OpenConnection(const QString &server, const QString &port, const QString &user,
                          const QString &password) {
    m_account.server = server;
    m_account.port = port.toUShort();
    m_account.user = user;
    m_account.password = password;
    SetTransferBinary();
    SetModeActive();
    m_folder = u"/"_s;
    return done(m_connection.open(m_account), "InternetConnect");
}

void cFTP::CloseConnection() {
    m_connection.close();
}

bool cFTP::done(bool ok, const char *operation, bool ignoreErrors) {
    if (!ok && !ignoreErrors)
        ReportError(m_connection.lastError(), QLatin1String(operation));
    return ok;
}

// The server's own words follow: they tell what a number can't.
void cFTP::ReportError(const ftp::Error &error, const QString &operation) {
    m_lastError =
        u"%1 error code: %2 Message: %3"_s.arg(operation, QString::number(error.number), error.text);
    if (m_writeLog)
        m_writeLog(m_lastError);
    if (error.reply.isEmpty())
        return;
    m_lastError = error.reply;
    if (m_writeLog)
        m_writeLog(m_lastError);
}

QString cFTP::pathOf(const QString &name) const {
    if (name.startsWith(u'/'))
        return name;
    return (m_folder.endsWith(u'/') ? m_folder : m_folder + u'/') + name;
}

bool cFTP::SetFTPDirectory(const QString &folder) {
    const QString path = pathOf(folder);
    if (!done(m_connection.folderExists(path), "FtpSetCurrentDirectory"))
        return false;
    m_folder = path;
    return true;
}

bool cFTP::CreateFTPDirectory(const QString &folder) {
    return done(m_connection.makeFolder(pathOf(folder)), "CreateFTPDirectory");
}

bool cFTP::RemoveFTPDirectory(const QString &folder) {
    return done(m_connection.removeFolder(pathOf(folder)), "RemoveFTPDirectory");
}

bool cFTP::RenameFTPFile(const QString &existing, const QString &newName) {
    return done(m_connection.rename(pathOf(existing), pathOf(newName)), "RenameFTPFile");
}

bool cFTP::DeleteFTPFile(const QString &file) {
    return done(m_connection.remove(pathOf(file)), "DeleteFTPFile");
}

bool cFTP::SimpleFTPPutFile(const QString &local, const QString &remote) {
    return done(m_connection.upload(local, pathOf(remote), m_asText), "SimpleFtpPutFile");
}

bool cFTP::SimpleFTPGetFile(const QString &local, const QString &remote) {
    return done(m_connection.download(pathOf(remote), local, m_asText), "SimpleFtpGetFile");
}

bool cFTP::FTPUploadFile(QString &local, QString &remote) {
    local = local.trimmed();
    remote = remote.trimmed();
    if (local.isEmpty() || remote.isEmpty())
        return false;
    return done(m_connection.upload(local, pathOf(remote), m_asText), "FtpOpenFile:PutFile");
}

bool cFTP::FTPDownloadfile(const QString &remote, const QString &local, const QString &folder,
                           bool ignoreErrors) {
    emit StateChanged(TransferStarting);
    if (remote.isEmpty() || local.isEmpty())
        return false;
    m_folder = folder;
    if (!done(m_connection.download(pathOf(remote), local, m_asText), "FtpOpenFile:GetFile", ignoreErrors))
        return false;
    const qint64 size = QFileInfo(local).size();
    emit FileTransferProgress(size, size);
    emit StateChanged(TransferCompleted);
    return true;
}

bool cFTP::GetDirectoryListing(const QString &filter) {
    m_list.clear();
    QList<ftp::Entry> entries;
    m_isListed = done(m_connection.list(m_folder, entries), "FtpFindFirstFile");
    if (!m_isListed)
        return false;
    const QRegularExpression wanted =
        QRegularExpression::fromWildcard(filter == u"*.*" ? u"*"_s : filter, Qt::CaseInsensitive,
                                         QRegularExpression::UnanchoredWildcardConversion);
    for (const ftp::Entry &entry : std::as_const(entries)) {
        const QRegularExpressionMatch match = wanted.match(entry.name);
        if (match.capturedLength() != entry.name.size())
            continue;
        const int attributes = (entry.isFolder ? Folder : NormalFile) | (entry.isReadOnly ? ReadOnlyFile : 0);
        AddItemToDir(attributes, entry.changed, entry.changed, entry.changed, qint32(entry.size), entry.name);
    }
    return !m_list.isEmpty();
}

void cFTP::AddItemToDir(int attributes, const QDateTime &created, const QDateTime &accessed,
                        const QDateTime &written, qint32 size, const QString &name) {
    const auto has = [attributes](FileAttribute bit) { return (attributes & bit) != 0; };
    m_list.append({has(ReadOnlyFile), has(HiddenFile), has(SystemFile), has(Folder), has(ArchiveFile),
                   has(NormalFile), has(TemporaryFile), has(CompressedFile), has(OfflineFile), created,
                   accessed, written, size, name});
}

const FtpDirEntry &cFTP::entry(int index) const {
    static const FtpDirEntry none;
    if (index == 0 && m_list.isEmpty())
        return none;
    if (index < 0 || index >= m_list.size())
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    return m_list[index];
}

QDateTime FileTimeToLocalDate(quint64 fileTime) {
    static const QDateTime beginning(QDate(1601, 1, 1), QTime(0, 0), Qt::UTC);
    return beginning.addMSecs(qint64(fileTime / 10'000)).toLocalTime();
}

} // namespace updater
