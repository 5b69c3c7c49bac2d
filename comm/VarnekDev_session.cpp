#include "comm/JsonBag.h"
#include "comm/RestClient.h"
#include "comm/VarnekDev.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"

#include <QUrl>

using namespace Qt::StringLiterals;

namespace VarnekDev {
namespace {

constexpr int LastRoleWithText = 41;

QString encoded(const QString &value) {
    return QString::fromLatin1(QUrl::toPercentEncoding(value));
}

// The session id in the server's reply, or why there is none.
QString sessionIn(const QString &reply, QString &error) {
    if (!reply.contains(u'{')) {
        error = reply; // a page of a proxy, for instance
        return {};
    }
    JsonBag answer;
    answer.setJSON(reply);
    bool isNumber = false;
    if (answer.Item("status").toDouble(&isNumber) == 0 && isNumber)
        return answer.Item("data").toString();
    error = answer.Item("message").toString();
    return {};
}

} // namespace

QString OpenApiSession(const QString &user, const QString &password, const QString &device,
                       const QString &company, QString &error) {
    error.clear();
    RestClient client;
    client.setAPIHost(program().company.CurrentAPIHostClient);
    const QString query = u"user="_s + encoded(user) + u"&password="_s + encoded(password) + u"&device="_s +
                          encoded(device) + u"&company="_s + encoded(company);
    try {
        return sessionIn(client.PostRequest(u"sessions"_s, query), error);
    } catch (const RunTimeError &failure) {
        error = QString::fromUtf8(failure.what());
        return {};
    }
}

bool CloseApiSession(const QString &sessionId, const QString &company, QString &error) {
    error.clear();
    RestClient client;
    client.setAPIHost(program().company.CurrentAPIHostClient);
    const QString reply =
        client.DeleteRequest(u"sessions/"_s + encoded(sessionId), u"company="_s + encoded(company));
    if (client.answered() && !reply.isEmpty())
        return true;
    error = VarnekLan::TranslateText(u"APIConnTimeOut"_s);
    return false;
}

const std::array<quint8, 43> &GetRoleOrder() {
    static constexpr std::array<quint8, 43> order = {
        0,  1,  2,  39, 3,  4,  5,  6,  7,  8,  9,  10, 40, 11, 12, 13, 14, 15, 41, 16, 17, 18,
        19, 20, 21, 22, 23, 24, 25, 33, 34, 26, 27, 35, 36, 37, 38, 28, 29, 30, 31, 32, 42};
    return order;
}

QString GetRoleText(int role) {
    return role > LastRoleWithText ? QString()
                                   : VarnekLan::TranslateText(u"ROLE%1"_s.arg(role, 2, 10, QLatin1Char('0')));
}

} // namespace VarnekDev
