// HTTP requests: one that blocks without running window events, one into a file, one in the background.
#pragma once
#include <QObject>
#include <QPointer>
#include <QString>
#include <functional>
#include <memory>

class QNetworkAccessManager;
class QNetworkReply;

namespace http {

// A value as a part of an address.
QString encoded(const QString &value);

// In seconds. A window that waits longer than 20 s counts as dead.
struct TimeLimits {
    int connect; // finding the host and reaching it
    int total;
    int silence = total; // of a server that was reached
};
inline constexpr TimeLimits WindowLimits{5, 15};
inline constexpr TimeLimits ServerLimits{90, 420};
inline constexpr TimeLimits ReportLimits{20, 80, 30};
inline constexpr TimeLimits UploadLimits{30, 1830};

struct Request {
    QByteArray method = "GET";
    QString address; // goes out as its caller encoded it
    QByteArray body = {};
    QByteArray contentType = {};
    TimeLimits limits = WindowLimits;
    std::function<void()> whileSlow = {}; // every two seconds: for whoever waits in front of a window
};

struct Reply {
    int error = 0;     // 0: an HTTP answer came whole
    QString errorText; // names the host, never the whole address, which may hold a password
    bool timedOut = false;
    int status = 0;
    QString reason; // "Not Found"
    QByteArray body;

    bool ok() const { return error == 0 && status == 200; }
    QString text() const { return QString::fromUtf8(body); }
};

// Keeps its connection from one request to the next. For one thread at a time.
class Client {
public:
    Client();
    ~Client();

    // Blocks until the answer is there or a limit has passed.
    Reply send(const Request &request);
    // True only when the whole file arrived with status 200; otherwise no file stays under that name.
    bool download(const QString &address, const QString &fileName, TimeLimits limits = UploadLimits);

private:
    class Handle;
    template <typename Sink>
    Reply perform(const Request &request, Sink &sink);
    std::unique_ptr<Handle> m_handle;
};

// One GET that runs while the windows go on; its owner asks for the state from a timer.
class BackgroundGet {
public:
    enum State { Idle = 0, UnderWay = 1, Complete = 4 };
    enum FailureStatus { TimedOut = 12002, CannotConnect = 12029 };

    BackgroundGet();
    ~BackgroundGet();

    void send(const QString &address, int seconds = 60); // drops the request before
    State state() const;
    int status() const; // the HTTP status or a FailureStatus
    const QByteArray &body() const { return m_body; }
    QString text() const { return QString::fromUtf8(m_body); }
    void abort();

private:
    void finish();

    std::unique_ptr<QNetworkAccessManager> m_network;
    QPointer<QNetworkReply> m_reply;
    State m_state = Idle;
    int m_status = 0;
    QByteArray m_body;
};

} // namespace http
