#include "platform/http.h"

#include <QElapsedTimer>
#include <QFile>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSaveFile>
#include <QTimer>
#include <QUrl>
#include <curl/curl.h>

namespace http {
namespace {

// The plant's tree with thousands of machines has some ten million bytes. Nobody may fill the memory.
constexpr qint64 LongestReply = 100'000'000;

// Leaves every character that an address may hold, the caller's "%" too; a blank or a letter with an accent
// would break the request line.
QByteArray onTheWire(const QString &address) {
    QByteArray wire;
    const QByteArray bytes = address.toUtf8();
    for (const char byte : bytes) {
        if (byte > ' ' && byte < 0x7F)
            wire += byte;
        else
            wire += '%' + QByteArray(1, byte).toHex().toUpper();
    }
    return wire;
}

// The answer as libcurl hands it over, piece by piece; the sink takes the body.
template <typename Sink>
struct Exchange {
    Reply &reply;
    Sink &sink;

    static size_t takeBody(char *data, size_t, size_t size, void *self) {
        return static_cast<Exchange *>(self)->sink(data, size) ? size : 0;
    }
    static size_t takeHeader(char *data, size_t, size_t size, void *self) {
        const QByteArray line = QByteArray(data, size).trimmed();
        if (line.startsWith("HTTP/")) // "HTTP/1.1 404 Not Found"; a redirected request has several
            static_cast<Exchange *>(self)->reply.reason =
                QString::fromLatin1(line.split(' ').mid(2).join(' '));
        return size;
    }
};

// libcurl asks about once a second whether to go on.
class Wait {
public:
    explicit Wait(std::function<void()> whileSlow) : m_whileSlow(std::move(whileSlow)) { m_time.start(); }

    static int goesOn(void *self, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
        constexpr int slowMs = 2000;
        auto &wait = *static_cast<Wait *>(self);
        if (wait.m_whileSlow && wait.m_time.hasExpired(slowMs)) {
            wait.m_time.start();
            wait.m_whileSlow();
        }
        return 0;
    }

private:
    std::function<void()> m_whileSlow;
    QElapsedTimer m_time;
};

} // namespace

QString encoded(const QString &value) {
    return QString::fromLatin1(QUrl::toPercentEncoding(value));
}

class Client::Handle {
public:
    Handle() {
        static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
        if (ready == CURLE_OK)
            curl = curl_easy_init();
    }
    ~Handle() {
        curl_easy_cleanup(curl);
        curl_slist_free_all(headers);
    }
    Handle(const Handle &) = delete;
    Handle &operator=(const Handle &) = delete;

    // Options stay for the next request, the connection too.
    void prepare(const Request &request, const QByteArray &address) {
        curl_easy_reset(curl);
        curl_easy_setopt(curl, CURLOPT_URL, address.constData());
        curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(curl, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(curl, CURLOPT_HTTP_VERSION,
                         long(CURL_HTTP_VERSION_1_1)); // later ones have no reason text
        curl_easy_setopt(curl, CURLOPT_FOLLOWLOCATION, 1L);
        curl_easy_setopt(curl, CURLOPT_MAXREDIRS, 5L);
        curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, long(request.limits.connect));
        curl_easy_setopt(curl, CURLOPT_TIMEOUT, long(request.limits.total));
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, long(request.limits.silence));
        if (request.method != "GET" && request.method != "DELETE") {
            curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body.size()));
            curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request.body.constData());
        }
        curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, request.method.constData());
        curl_slist_free_all(std::exchange(headers, nullptr));
        // A line without a value takes out what libcurl would send by itself.
        headers = curl_slist_append(headers, request.contentType.isEmpty()
                                                 ? "Content-Type:"
                                                 : "Content-Type: " + request.contentType);
        headers = curl_slist_append(headers, "Expect:");
        curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers);
    }

    CURL *curl = nullptr;
    curl_slist *headers = nullptr;
};

Client::Client() : m_handle(std::make_unique<Handle>()) {}
Client::~Client() = default;

template <typename Sink>
Reply Client::perform(const Request &request, Sink &sink) {
    Reply reply;
    CURL *curl = m_handle->curl;
    CURLcode code = CURLE_FAILED_INIT;
    if (curl) {
        const QByteArray address = onTheWire(request.address);
        m_handle->prepare(request, address);
        Exchange<Sink> exchange{reply, sink};
        curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &Exchange<Sink>::takeBody);
        curl_easy_setopt(curl, CURLOPT_WRITEDATA, &exchange);
        curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, &Exchange<Sink>::takeHeader);
        curl_easy_setopt(curl, CURLOPT_HEADERDATA, &exchange);
        Wait wait{request.whileSlow};
        curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
        curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, &Wait::goesOn);
        curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &wait);
        code = curl_easy_perform(curl);
        long status = 0;
        curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
        reply.status = int(status);
    }
    reply.error = code;
    reply.timedOut = code == CURLE_OPERATION_TIMEDOUT;
    if (code != CURLE_OK) {
        reply.errorText = QString::fromUtf8(curl_easy_strerror(code));
        if (const QString host = QUrl(request.address).host(); !host.isEmpty())
            reply.errorText += QStringLiteral(" (%1)").arg(host);
    }
    return reply;
}

Reply Client::send(const Request &request) {
    QByteArray body;
    const auto sink = [&body](const char *data, size_t size) {
        if (body.size() + qsizetype(size) > LongestReply)
            return false;
        body.append(data, qsizetype(size));
        return true;
    };
    Reply reply = perform(request, sink);
    reply.body = std::move(body);
    return reply;
}

bool Client::download(const QString &address, const QString &fileName, TimeLimits limits) {
    QSaveFile file(fileName);
    const auto sink = [&file](const char *data, size_t size) {
        return file.write(data, qint64(size)) == qint64(size);
    };
    if (file.open(QIODevice::WriteOnly)) {
        const Reply reply = perform({.address = address, .limits = limits}, sink);
        if (reply.ok() && file.flush() && file.commit()) // only flush() notices a full disk
            return true;
    }
    file.cancelWriting();
    QFile::remove(fileName);
    return false;
}

BackgroundGet::BackgroundGet() = default;
BackgroundGet::~BackgroundGet() {
    abort();
}

void BackgroundGet::send(const QString &address, int seconds) {
    abort();
    if (!m_network)
        m_network = std::make_unique<QNetworkAccessManager>();
    QNetworkRequest request(QUrl::fromEncoded(onTheWire(address)));
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    m_state = UnderWay;
    m_reply = m_network->get(request);
    QObject::connect(m_reply, &QNetworkReply::finished, m_reply, [this] { finish(); });
    QTimer::singleShot(seconds * 1000, m_reply, [reply = m_reply.get()] { reply->abort(); });
    QObject::connect(m_reply, &QNetworkReply::downloadProgress, m_reply, [this](qint64 received) {
        if (received > LongestReply)
            m_reply->abort();
    });
}

void BackgroundGet::finish() {
    m_state = Complete;
    m_status = m_reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    // abort() of this class never comes here.
    if (m_reply->error() == QNetworkReply::OperationCanceledError ||
        m_reply->error() == QNetworkReply::TimeoutError)
        m_status = TimedOut;
    else if (m_status == 0 || (m_status == 200 && m_reply->error() != QNetworkReply::NoError))
        m_status = CannotConnect; // or the answer broke off
    m_body = m_reply->isOpen() ? m_reply->readAll() : QByteArray();
    m_reply->deleteLater();
}

BackgroundGet::State BackgroundGet::state() const {
    return m_state;
}
int BackgroundGet::status() const {
    return m_status;
}

void BackgroundGet::abort() {
    if (m_reply) {
        m_reply->disconnect();
        m_reply->abort();
        m_reply->deleteLater();
    }
    m_reply.clear();
    m_state = Idle;
    m_status = 0;
    m_body.clear();
}

} // namespace http
