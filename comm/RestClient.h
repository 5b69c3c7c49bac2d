// Calls the server's REST operations. The answer is always a JSON text with `status`, `data` and `message`:
// the server's own, or one made here with status "9999" that tells why there is none.
#pragma once
#include "platform/http.h"

#include <optional>

class RestClient {
public:
    // What stands before every path; ends with "/".
    void setAPIHost(const QString &address) { m_apiHost = address; }
    // Servers may wait for minutes, windows may not, unless somebody knows that the answer takes time.
    void setBolServer(bool isServer) { m_limits = isServer ? http::ServerLimits : http::WindowLimits; }
    void setTimeLimit(int seconds) { m_limits.total = seconds; }

    // The query goes out as it comes: whoever builds it encodes the values.
    QString GetRequest(const QString &path, const QString &query) { return request("GET", path, query); }
    QString PatchRequest(const QString &path, const QString &query) { return request("PATCH", path, query); }
    QString PostRequest(const QString &path, const QString &query) { return request("POST", path, query); }
    QString DeleteRequest(const QString &path, const QString &query) {
        return request("DELETE", path, query);
    }

    // The data of an answer; nothing, with the text to show, when the server refuses.
    static std::optional<QString> dataOf(const QString &answer, QString &error);

    // Did the server answer the last request, with whatever status?
    bool answered() const { return m_answered; }

private:
    QString request(const QByteArray &method, const QString &path, const QString &query);

    QString m_apiHost;
    http::TimeLimits m_limits = http::WindowLimits;
    bool m_answered = false;
    std::unique_ptr<http::Client> m_client; // keeps its connection; made anew after a failure
};
