// The updater's FTP client: a current folder, a list of what is in it, and the text of the last failure,
// which goes to the log by itself.
#pragma once
#include "platform/ftp.h"

#include <QObject>

namespace updater {

struct FtpDirEntry {
    bool ReadOnly = false;
    bool Hidden = false;
    bool System = false;
    bool Directory = false;
    bool Archive = false;
    bool Normal = false;
    bool Temporary = false;
    bool Compressed = false;
    bool Offline = false;
    QDateTime CreationTime;
    QDateTime LastAccessTime;
    QDateTime LastWriteTime;
    qint32 FileSize = 0;
    QString FileName;
};

// Bits of a file's attributes.
enum FileAttribute {
    ReadOnlyFile = 0x1,
    HiddenFile = 0x2,
    SystemFile = 0x4,
    Folder = 0x10,
    ArchiveFile = 0x20,
    NormalFile = 0x80,
    TemporaryFile = 0x100,
    CompressedFile = 0x800,
    OfflineFile = 0x1000
};

class cFTP : public QObject {
    Q_OBJECT
public:
    enum State { TransferStarting = 9, TransferCompleted = 10 };

    // What it says goes to writeLog as an error; without one it keeps silent.
    explicit cFTP(std::function<void(const QString &text)> writeLog = {});

    // Beside server, port and account the connection takes TLS and certificates from these.
    void SetSecurity(bool tls, const QString &certificates);
    bool OpenConnection(const QString &server, const QString &port, const QString &user,
                        const QString &password);
    void CloseConnection();
    QString GetLastErrorMessage() const { return m_lastError; }

    void SetTransferASCII() { m_asText = true; }
    void SetTransferBinary() { m_asText = false; }
    // The mode is the link's own choice; these only say what was asked for.
    void SetModeActive() { m_isPassive = false; }
    void SetModePassive() { m_isPassive = true; }
    bool IsPassive() const { return m_isPassive; }

    QString GetFTPDirectory() const { return m_folder; }
    bool SetFTPDirectory(const QString &folder);
    bool CreateFTPDirectory(const QString &folder);
    bool RemoveFTPDirectory(const QString &folder);
    bool RenameFTPFile(const QString &existing, const QString &newName);
    bool DeleteFTPFile(const QString &file);
    bool SimpleFTPPutFile(const QString &local, const QString &remote);
    bool SimpleFTPGetFile(const QString &local, const QString &remote);

    // Blanks around the names are taken away, for the caller too.
    bool FTPUploadFile(QString &local, QString &remote);
    // The local file holds exactly the server's bytes when this is true.
    bool FTPDownloadfile(const QString &remote, const QString &local, const QString &folder,
                         bool ignoreErrors);
    // The last operation has failed since the server has no such file.
    bool IsMissing() const { return m_connection.lastError().isMissing; }

    // False without a word when nothing matches. "*" and "*.*" mean everything.
    bool GetDirectoryListing(const QString &filter);
    // The last list has come, even if nothing was in it.
    bool IsListed() const { return m_isListed; }
    void AddItemToDir(int attributes, const QDateTime &created, const QDateTime &accessed,
                      const QDateTime &written, qint32 size, const QString &name);
    int DirCount() const { return int(m_list.size()); }
    // These three throw when there is no such entry; index 0 of an empty list is an empty one.
    QString DirFileName(int index) const { return entry(index).FileName; }
    qint32 DirFileSize(int index) const { return entry(index).FileSize; }
    bool DirIsFolder(int index) const { return entry(index).Directory; }

signals:
    void StateChanged(int state);
    void FileTransferProgress(qint64 currentBytes, qint64 totalBytes);

private:
    QString pathOf(const QString &name) const;
    const FtpDirEntry &entry(int index) const;
    bool done(bool ok, const char *operation, bool ignoreErrors = false);
    void ReportError(const ftp::Error &error, const QString &operation);

    std::function<void(const QString &)> m_writeLog;
    ftp::Connection m_connection;
    ftp::Account m_account;
    QString m_folder = QStringLiteral("/");
    QList<FtpDirEntry> m_list;
    bool m_isListed = false;
    QString m_lastError;
    bool m_asText = false;
    bool m_isPassive = false;
};

// A file time (100 nanoseconds since 1601, UTC) as local time.
QDateTime FileTimeToLocalDate(quint64 fileTime);

} // namespace updater
