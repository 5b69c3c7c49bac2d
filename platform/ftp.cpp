#include "platform/ftp.h"

#include <QFile>
#include <QLocale>
#include <curl/curl.h>
#include <sys/socket.h>

using namespace Qt::StringLiterals;

namespace ftp {

struct Connection::Handle {
    CURL *curl = nullptr;
    Account account;
    Progress progress;
    QString reply;
    char text[CURL_ERROR_SIZE] = {};

    ~Handle() { close(); }
    void close();
    QByteArray address(const QString &path) const;
    void prepare();
};

namespace {

constexpr long connectSeconds = 30;
constexpr long answerSeconds = 30;
constexpr long silentSeconds = 60; // then the link counts as broken

size_t keepReply(char *data, size_t size, size_t count, void *handle) {
    const QString line = QString::fromUtf8(data, qsizetype(size * count)).trimmed();
    if (!line.isEmpty())
        *static_cast<QString *>(handle) = line;
    return size * count;
}

int tellProgress(void *progress, curl_off_t total, curl_off_t done, curl_off_t uploadTotal,
                 curl_off_t uploaded) {
    if (const auto &tell = *static_cast<Connection::Progress *>(progress))
        tell(done + uploaded, total + uploadTotal);
    return 0;
}

// A server that is full or has crashed leaves us with less than was written: curl then ends the transfer.
size_t writeFile(char *data, size_t size, size_t count, void *file) {
    return size_t(std::max<qint64>(0, static_cast<QFile *>(file)->write(data, qint64(size * count))));
}

size_t readFile(char *data, size_t size, size_t count, void *file) {
    const qint64 read = static_cast<QFile *>(file)->read(data, qint64(size * count));
    return read < 0 ? CURL_READFUNC_ABORT : size_t(read);
}

// "Jan  5 14:07" of the last months, "Jan  5  2024", or "01-05-24  02:07PM".
QDateTime timeOf(const QString &text) {
    const QString line = text.simplified();
    for (const auto &format : {u"MMM d yyyy"_s, u"MM-dd-yy hh:mmAP"_s, u"MM-dd-yyyy hh:mmAP"_s}) {
        QDateTime time = QLocale::c().toDateTime(line, format);
        if (!time.isValid())
            continue;
        return time.date().year() < 1970 ? time.addYears(100) : time;
    }
    const QDateTime now = QDateTime::currentDateTime();
    const QDateTime time =
        QLocale::c().toDateTime(u"%1 %2"_s.arg(now.date().year()).arg(line), u"yyyy MMM d hh:mm"_s);
    return time > now.addDays(1) ? time.addYears(-1) : time;
}

long takeEntry(const void *info, void *entries, int) {
    const auto *file = static_cast<const curl_fileinfo *>(info);
    const QString name = QString::fromUtf8(file->filename);
    if (name != u"." && name != u"..")
        static_cast<QList<Entry> *>(entries)->append(
            {.name = name,
             .isFolder = file->filetype == CURLFILETYPE_DIRECTORY,
             .isReadOnly = (file->flags & CURLFINFOFLAG_KNOWN_PERM) && (file->perm & 0200) == 0,
             .size = file->size,
             .changed = timeOf(QString::fromUtf8(file->strings.time))});
    return CURL_CHUNK_BGN_FUNC_SKIP; // the list is all that is wanted
}

} // namespace

// The server's root, whatever folder the account begins in; each part may hold any character.
QByteArray Connection::Handle::address(const QString &path) const {
    QByteArray address = "ftp://" + account.server.toUtf8() + ':' + QByteArray::number(account.port) + "//";
    return address + path.mid(path.startsWith(u'/') ? 1 : 0).toUtf8().toPercentEncoding("/*");
}

// Without taking leave: that would hold everything up until the server answers.
void Connection::Handle::close() {
    curl_socket_t socket = CURL_SOCKET_BAD;
    if (curl && curl_easy_getinfo(curl, CURLINFO_ACTIVESOCKET, &socket) == CURLE_OK)
        ::shutdown(socket, SHUT_RDWR);
    curl_easy_cleanup(std::exchange(curl, nullptr));
}

void Connection::Handle::prepare() {
    if (!curl)
        curl = curl_easy_init();
    curl_easy_reset(curl); // keeps the connection
    reply.clear();
    text[0] = 0;
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "ftp");
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, text);
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, connectSeconds);
    curl_easy_setopt(curl, CURLOPT_SERVER_RESPONSE_TIMEOUT, answerSeconds);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, silentSeconds);
    curl_easy_setopt(curl, CURLOPT_USERNAME, account.user.toUtf8().constData());
    curl_easy_setopt(curl, CURLOPT_PASSWORD, account.password.toUtf8().constData());
    curl_easy_setopt(curl, CURLOPT_USE_SSL, long(account.tls ? CURLUSESSL_ALL : CURLUSESSL_NONE));
    if (!account.certificates.isEmpty())
        curl_easy_setopt(curl, CURLOPT_CAINFO, QFile::encodeName(account.certificates).constData());
    curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, keepReply);
    curl_easy_setopt(curl, CURLOPT_HEADERDATA, &reply);
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, tellProgress);
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &progress);
}

Connection::Connection() : m_handle(std::make_unique<Handle>()) {}
Connection::~Connection() = default;

void Connection::setProgress(Progress progress) {
    m_handle->progress = std::move(progress);
}

bool Connection::perform(const QString &path) {
    curl_easy_setopt(m_handle->curl, CURLOPT_URL, m_handle->address(path).constData());
    const CURLcode code = curl_easy_perform(m_handle->curl);
    m_error = {};
    if (code != CURLE_OK) {
        const bool isRefusal = m_handle->reply.startsWith(u'4') || m_handle->reply.startsWith(u'5');
        m_error = {int(code),
                   QString::fromUtf8(m_handle->text[0] ? m_handle->text : curl_easy_strerror(code)),
                   isRefusal ? m_handle->reply : QString(),
                   code == CURLE_REMOTE_FILE_NOT_FOUND || code == CURLE_REMOTE_ACCESS_DENIED};
    }
    return code == CURLE_OK;
}

bool Connection::open(const Account &account) {
    close();
    m_handle->account = account;
    return folderExists(u"/"_s);
}

void Connection::close() {
    m_handle->close();
}

bool Connection::folderExists(const QString &folder) {
    m_handle->prepare();
    curl_easy_setopt(m_handle->curl, CURLOPT_NOBODY, 1L);
    return perform(folder.endsWith(u'/') ? folder : folder + u'/');
}

bool Connection::list(const QString &folder, QList<Entry> &entries) {
    entries.clear();
    m_handle->prepare();
    CURL *curl = m_handle->curl;
    curl_easy_setopt(curl, CURLOPT_WILDCARDMATCH, 1L);
    curl_easy_setopt(curl, CURLOPT_CHUNK_BGN_FUNCTION, takeEntry);
    curl_easy_setopt(curl, CURLOPT_CHUNK_DATA, &entries);
    const bool listed = perform((folder.endsWith(u'/') ? folder : folder + u'/') + u'*');
    // The same answer stands for a folder without entries and for one that is missing.
    return listed || (m_error.number == CURLE_REMOTE_FILE_NOT_FOUND && folderExists(folder));
}

bool Connection::download(const QString &file, const QString &local, bool asText) {
    QFile target(local);
    if (!target.open(QIODevice::WriteOnly | QIODevice::Truncate)) {
        m_error = {CURLE_WRITE_ERROR, target.errorString(), {}, false};
        return false;
    }
    m_handle->prepare();
    CURL *curl = m_handle->curl;
    curl_easy_setopt(curl, CURLOPT_TRANSFERTEXT, long(asText));
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, writeFile);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &target);
    if (!perform(file))
        return false;
    if (target.flush())
        return true;
    m_error = {CURLE_WRITE_ERROR, target.errorString(), {}, false};
    return false;
}

bool Connection::upload(const QString &local, const QString &file, bool asText) {
    QFile source(local);
    if (!source.open(QIODevice::ReadOnly)) {
        m_error = {CURLE_READ_ERROR, source.errorString(), {}, false};
        return false;
    }
    m_handle->prepare();
    CURL *curl = m_handle->curl;
    curl_easy_setopt(curl, CURLOPT_TRANSFERTEXT, long(asText));
    curl_easy_setopt(curl, CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl, CURLOPT_READFUNCTION, readFile);
    curl_easy_setopt(curl, CURLOPT_READDATA, &source);
    curl_easy_setopt(curl, CURLOPT_INFILESIZE_LARGE, curl_off_t(source.size()));
    return perform(file);
}

bool Connection::command(const QStringList &commands) {
    for (const QString &text : commands) {
        if (text.contains(u'\r') || text.contains(u'\n')) { // it would be a command of its own
            m_error = {CURLE_QUOTE_ERROR, u"A name with a line break"_s, {}, false};
            return false;
        }
    }
    m_handle->prepare();
    curl_slist *list = nullptr;
    for (const QString &text : commands)
        list = curl_slist_append(list, text.toUtf8().constData());
    curl_easy_setopt(m_handle->curl, CURLOPT_QUOTE, list);
    curl_easy_setopt(m_handle->curl, CURLOPT_NOBODY, 1L);
    const bool done = perform(u"/"_s);
    curl_slist_free_all(list);
    return done;
}

bool Connection::rename(const QString &from, const QString &to) {
    return command({u"RNFR "_s + from, u"RNTO "_s + to});
}

bool Connection::remove(const QString &file) {
    return command({u"DELE "_s + file});
}

bool Connection::makeFolder(const QString &folder) {
    return command({u"MKD "_s + folder});
}

bool Connection::removeFolder(const QString &folder) {
    return command({u"RMD "_s + folder});
}

} // namespace ftp
