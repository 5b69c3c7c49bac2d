/*
 * Sends requests to the server and puts failures into the same JSON form as its answers, so that
 * callers can hand either to dataOf(). There a numeric status of 0 yields the data, and anything
 * else an error text.
 */
#include "comm/RestClient.h"
#include "comm/JsonBag.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace {

QString failure(const QString &message) {
    return uR"({"status":"9999","data":"","message":)"_s + JsonBag::quoted(message) + u'}';
}

} // namespace

std::optional<QString> RestClient::dataOf(const QString &answer, QString &error) {
    if (!answer.contains(u'{')) {
        error = answer; // a page of a proxy, for instance
        return {};
    }
    try {
        JsonBag document;
        document.setJSON(answer);
        bool isNumber = false;
        if (document.Item("status").toDouble(&isNumber) == 0 && isNumber)
            return document.Item("data").toString();
        error = document.Item("message").toString();
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
    }
    return {};
}

QString RestClient::request(const QByteArray &method, const QString &path, const QString &query) {
    if (!m_client)
        m_client = std::make_unique<http::Client>();
    const http::Reply reply =
        m_client->send({.method = method, .address = m_apiHost + path + u'?' + query, .limits = m_limits});
    m_answered = reply.error == 0;
    if (!m_answered) {
        m_client.reset();
        return failure(reply.timedOut ? u"Connection timed out"_s
                                      : QString::number(reply.error) + u'-' + reply.errorText);
    }
    if (reply.status != 200)
        return failure(reply.reason);
    // JSON strings hold line breaks in escaped form, so this removes white space between the parts
    // and no content.
    return reply.text().remove(u'\n').remove(u'\r');
}
