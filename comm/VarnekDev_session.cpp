/*
 * Opens and closes sessions of the web API for terminals and supplies the order and the texts of
 * the roles. Both session calls make their own client and aim it at the host in the program's
 * state, which must be set before. Both clear the error text first, so what it holds afterwards
 * comes from this call.
 */
#include "comm/RestClient.h"
#include "comm/VarnekDev.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace VarnekDev {
namespace {

constexpr int LastRoleWithText = 41;

} // namespace

QString OpenApiSession(const QString &user, const QString &password, const QString &device,
                       const QString &company, QString &error) {
    error.clear();
    RestClient client;
    client.setAPIHost(program().company.CurrentAPIHostClient);
    const QString query = u"user="_s + http::encoded(user) + u"&password="_s + http::encoded(password) +
                          u"&device="_s + http::encoded(device) + u"&company="_s + http::encoded(company);
    const QString answer = client.PostRequest(u"sessions"_s, query);
    if (client.answered())
        return RestClient::dataOf(answer, error).value_or(QString());
    qWarning().noquote() << "Web API:" << answer;
    error = VarnekLan::GetMessageText(u"APIConnTimeOut"_s);
    return {};
}

bool CloseApiSession(const QString &sessionId, const QString &company, QString &error) {
    error.clear();
    RestClient client;
    client.setAPIHost(program().company.CurrentAPIHostClient);
    const QString reply = client.DeleteRequest(u"sessions/"_s + http::encoded(sessionId),
                                               u"company="_s + http::encoded(company));
    // The content of the reply isn't examined: any text that came counts as an answer.
    if (client.answered() && !reply.isEmpty())
        return true;
    error = VarnekLan::GetMessageText(u"APIConnTimeOut"_s);
    return false;
}

const std::array<quint8, 43> &GetRoleOrder() {
    // Each number from 0 to 42 stands here once; 42 has a place although GetRoleText() gives it no
    // text.
    static constexpr std::array<quint8, 43> order = {
        0,  1,  2,  39, 3,  4,  5,  6,  7,  8,  9,  10, 40, 11, 12, 13, 14, 15, 41, 16, 17, 18,
        19, 20, 21, 22, 23, 24, 25, 33, 34, 26, 27, 35, 36, 37, 38, 28, 29, 30, 31, 32, 42};
    return order;
}

QString GetRoleText(int role) {
    // The number is padded to two digits: role 7 asks for ROLE07.
    return role > LastRoleWithText ? QString()
                                   : VarnekLan::TranslateText(u"ROLE%1"_s.arg(role, 2, 10, QLatin1Char('0')));
}

} // namespace VarnekDev
