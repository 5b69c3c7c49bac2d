#include "station/ServerApi.h"

#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/system/CSHA256.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "station/PlantTree.h"
#include "station/WebPages.h"
#include "station/database.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace {

constexpr auto console = "CENTRAL"_L1; // device of requests that the console sends

// Of a reply; the text is for the user.
struct ApiError {
    int status = 1;
    QString message;
};

[[noreturn]] void refuseLogin(const QString &language = u"en"_s, const QString &textKey = u"8"_s) {
    throw ApiError{1, modCommon::LookupLangText(textKey, language)};
}

void checkPerson(const QString &user, const QString &password) {
    Pers person;
    if (user.isEmpty() || !person.LoadById(user))
        refuseLogin();
    if (person.Pass.isEmpty() || person.Pass != CSHA256::SHA256(password))
        refuseLogin(person.Lang);
    if (!person.IsActive())
        refuseLogin(person.Lang, u"9"_s);
}

// The console's users are accounts of the database.
void checkAccount(const QString &user, const QString &password) {
    const CompanyState &company = program().company;
    odbc::Target target =
        databaseTarget(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId);
    target.password = password;
    for (const QString &account : {company.CurrentCompanyId + u'_' + user, user}) {
        target.user = account;
        if (odbc::Connection().open(target))
            return;
    }
    refuseLogin();
}

QString newSessionId() {
    quint32 words[8];
    QRandomGenerator::system()->fillRange(words);
    return QString::fromLatin1(
        QByteArray::fromRawData(reinterpret_cast<const char *>(words), sizeof words).toHex());
}

QString personOf(const QString &session) {
    const auto found = database::query(u"SELECT Id_Pers FROM z9sess WHERE Hash=?"_s, {session});
    if (session.isEmpty() || found->rowCount() == 0)
        throw ApiError{1, u"session unknown"_s};
    return found->text(0, 0);
}

HttpReply reply(int status, const JsonValue &data, const QString &message) {
    JsonBag document;
    document.setItem("status", status);
    document.setItem("data", data);
    document.setItem("message", message);
    return {200, document.JSON().toUtf8(), "application/json; charset=utf-8"};
}

} // namespace

HttpReply ServerApi::answer(const HttpRequest &request) const {
    struct Route {
        const char *method;
        const char *path;
        Function function;
    };
    static constexpr Route routes[] = {
        {"POST", "/sessions", &ServerApi::openSession},
        {"DELETE", "/sessions/", &ServerApi::closeSession},
        {"GET", "/tree", &ServerApi::tree},
    };
    for (const Route &route : routes) {
        const QString path = QLatin1String(route.path);
        const bool fits = path.endsWith(u'/') ? request.path.startsWith(path) : request.path == path;
        if (!fits || request.method != QLatin1String(route.method))
            continue;
        try {
            if (request[u"company"_s] != program().company.CurrentCompanyId)
                throw ApiError{1, u"company unknown"_s};
            return reply(0, (this->*route.function)(request), {});
        } catch (const ApiError &error) {
            return reply(error.status, nullptr, error.message);
        } catch (const RunTimeError &error) {
            // The path alone: queries hold passwords and session ids.
            VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"ServerApi"_s,
                                         QLatin1String(route.path) + u": "_s + error.description());
            return reply(2, nullptr, error.description());
        }
    }
    return WebPages::answer(request);
}

JsonValue ServerApi::openSession(const HttpRequest &request) const {
    const QString user = request[u"user"_s];
    const QString password = request[u"password"_s];
    request[u"device"_s] == console ? checkAccount(user, password) : checkPerson(user, password);
    // Someone who works at two terminals has one session: each would end the other's for ever.
    const auto open = database::query(u"SELECT Hash FROM z9sess WHERE Id_Pers=?"_s, {user});
    if (open->rowCount() > 0)
        return open->text(0, 0);
    const QString session = newSessionId();
    database::execute(u"INSERT INTO z9sess (Hash,Id_Pers) VALUES (?,?)"_s, {session, user});
    return session;
}

JsonValue ServerApi::closeSession(const HttpRequest &request) const {
    const QString session = request.path.section(u'/', 2);
    database::execute(u"DELETE FROM z9sess WHERE Hash=?"_s, {session});
    return QString();
}

JsonValue ServerApi::tree(const HttpRequest &request) const {
    return PlantTree::data({.person = personOf(request[u"session"_s]),
                            .device = request[u"device"_s],
                            .area = request[u"area"_s],
                            .period = request[u"period"_s].toInt(),
                            .type = request[u"type"_s].toInt(),
                            .recursive = request[u"recursive"_s].toInt() != 0});
}
