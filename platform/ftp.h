// An FTP server, reached over one connection for a whole run. It speaks TLS, and its certificate is checked,
// unless the account says otherwise.
#pragma once
#include <QDateTime>
#include <QList>
#include <QString>
#include <functional>
#include <memory>

namespace ftp {

struct Account {
    QString server;
    int port = 21;
    QString user;
    QString password;
    bool tls = true;
    QString certificates; // a file of authorities beside the system's own; empty: those
};

struct Entry {
    QString name;
    bool isFolder = false;
    bool isReadOnly = false;
    qint64 size = 0;
    QDateTime changed; // as the server writes it; invalid when it is not understood
};

// Where an operation can't tell more, the numbers are those of libcurl.
struct Error {
    int number = 0;
    QString text;
    QString reply;          // the words with which the server has refused it
    bool isMissing = false; // the server has no such file or folder
};

class Connection {
public:
    // While a file travels, and while the server is silent. Must not use the connection.
    using Progress = std::function<void(qint64 done, qint64 total)>;

    Connection();
    ~Connection();
    Connection(const Connection &) = delete;
    Connection &operator=(const Connection &) = delete;

    void setProgress(Progress progress);
    // Logs in. The account serves all further calls, which connect again when the link broke.
    bool open(const Account &account);
    void close();

    // Folders and files are paths from the server's root, with "/" between their parts. An empty folder is no
    // error.
    bool list(const QString &folder, QList<Entry> &entries);
    // Empties the local file first. True only when the server has confirmed the whole transfer.
    bool download(const QString &file, const QString &local, bool asText = false);
    bool upload(const QString &local, const QString &file, bool asText = false);
    bool folderExists(const QString &folder);
    bool rename(const QString &from, const QString &to);
    bool remove(const QString &file);
    bool makeFolder(const QString &folder);
    bool removeFolder(const QString &folder);

    const Error &lastError() const { return m_error; }

private:
    struct Handle;
    bool perform(const QString &path);
    bool command(const QStringList &commands);

    std::unique_ptr<Handle> m_handle;
    Error m_error;
};

} // namespace ftp
