/*
 * Answers the HTTP requests of terminals and the console: a table of routes picks the function by
 * method and path, and its result is wrapped in a JSON reply; what fits no route goes to the web
 * pages. Sessions of persons are rows in z9sess, those of database accounts live only in memory
 * and carry a prefix, which the console's functions insist on. A refusal is thrown as ApiError, a
 * failure as RunTimeError, and the two are kept apart so that only refusals count as wrong logins.
 * The API login and the dashboard share these counts.
 */
#include "station/ServerApi.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/VarnekLogWin.h"
#include "core/db/requireAnswer.h"
#include "core/system/CSHA256.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/people/logOn.h"
#include "platform/codepage.h"
#include "station/PlantTree.h"
#include "station/Settings.h"
#include "station/WebPages.h"
#include "station/database.h"
#include "station/machineFigures.h"
#include "station/machineStates.h"
#include "station/serverSettings.h"
#include "station/serverTasks.h"

using namespace Qt::StringLiterals;
using VarnekUti::accountSession;

namespace {

constexpr auto console = "CENTRAL"_L1; // device of requests that the console sends

// Of a reply; the text is for the user.
struct ApiError {
    // 1 is a refusal; answer() gives 0 for success and 2 for a failure.
    int status = 1;
    QString message;
    bool isForNow = false; // nobody has looked at the password yet
};

[[noreturn]] void refuseLogin(const QString &language = u"en"_s, const QString &textKey = u"8"_s) {
    throw ApiError{1, modCommon::LookupLangText(textKey, language)};
}

void checkPerson(const QString &user, const QString &password) {
    Pers person;
    if (user.isEmpty())
        refuseLogin();
    if (!person.LoadById(user)) {
        requireAnswer(); // else it would count as a guess
        refuseLogin();
    }
    if (!Pers::IsPassword(password, person.Pass))
        refuseLogin(person.Lang);
    // Asked last, so that only someone with the right password learns that the person is no longer
    // active.
    if (!person.IsActive())
        refuseLogin(person.Lang, u"9"_s);
}

// The console's users are accounts of the database.
void checkAccount(const QString &user, const QString &password) {
    const CompanyState &company = program().company;
    // The database itself does the checking: a connection that opens proves the password, and it
    // is dropped at once.
    odbc::Target target =
        databaseTarget(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId);
    target.password = password;
    // For company "ABC" and user "joe" it tries "ABC_joe" first, then "joe".
    for (const QString &account : {company.CurrentCompanyId + u'_' + user, user}) {
        target.user = account;
        odbc::Connection connection;
        if (connection.open(target))
            return;
        if (const odbc::Error &error = connection.lastError(); error.connectionLost())
            throw RunTimeError(error.number, error.text); // nobody has looked at the password
    }
    refuseLogin();
}

void noteWrongLogins(const QString &user) {
    Pers person;
    // A name that belongs to no person is noted with an empty person id.
    Regi entry = WrongLogins::entry(person.LoadById(user) ? person.Id : QString(), console);
    entry.Id = modCommon::MakeUniqueName(console);
    entry.Created = entry.DateTime;
    entry.Id_Author = console;
    database::write(record::insertion(entry));
}

} // namespace

// A session ends with the right to log in. Accounts of the database need not be persons: who uses one logs in
// again every few minutes, so that it ends with the account.
QString ServerApi::personOf(const QString &session) {
    // Ended sessions go first, so that whatever is found below is still valid. Use doesn't prolong
    // a session.
    m_accountSessions.removeIf([](const auto &open) { return open->end < clockwork::tickCount(); });
    if (const auto open = m_accountSessions.constFind(session); open != m_accountSessions.cend())
        return open->user;
    const auto found = database::query(u"SELECT Id_Pers FROM z9sess WHERE Hash=?"_s, {session});
    const QString person = session.isEmpty() || found->rowCount() == 0 ? QString() : found->text(0, 0);
    // An id with the account prefix never passes here, even if such a row exists: those are valid
    // only in m_accountSessions.
    const bool mayLogIn = !session.startsWith(accountSession) &&
                          database::query(u"SELECT 1 FROM z9pers WHERE Id=? AND (Expire='' OR Expire>=?)"_s,
                                          {person, VarnekUtiCommon::GetNowStamp()})
                                  ->rowCount() > 0;
    // The row is deleted at the first use after the person has expired. If the person is allowed
    // in again later, a new login is needed.
    if (!mayLogIn)
        database::execute(u"DELETE FROM z9sess WHERE Hash=?"_s, {session});
    if (person.isEmpty() || !mayLogIn)
        throw ApiError{1, u"session unknown"_s};
    return person;
}

void ServerApi::checkAdministrator(const HttpRequest &request) {
    const QString session = request[u"session"_s];
    // Called for its exception, not for its result: anybody can type the prefix, only this shows
    // that the session is open.
    personOf(session);
    if (!session.startsWith(accountSession))
        throw ApiError{1, u"only for the console"_s};
}

namespace {

// The HTTP status is 200 for refusals and failures too; callers have to look at "status" in the
// document.
HttpReply reply(int status, const JsonValue &data, const QString &message) {
    JsonBag document;
    document.setItem("status", status);
    document.setItem("data", data);
    document.setItem("message", message);
    return {200, document.JSON().toUtf8(), "application/json; charset=utf-8"};
}

// The path alone: queries hold passwords and session ids.
void noteFailure(const QString &path, const RunTimeError &error) {
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"ServerApi"_s, path + u": "_s + error.description());
}

} // namespace

HttpReply ServerApi::answer(const HttpRequest &request) {
    struct Route {
        const char *method;
        const char *path;
        Function function;
    };
    static constexpr Route routes[] = {
        {"POST", "/sessions", &ServerApi::openSession},
        {"DELETE", "/sessions/", &ServerApi::closeSession},
        {"GET", "/tree", &ServerApi::tree},
        {"GET", "/production", &ServerApi::production},
        {"GET", "/console/ServiceHandler", &ServerApi::readService},
        {"POST", "/console/ServiceHandler", &ServerApi::commandService},
        {"POST", "/console/TaskHandler", &ServerApi::startTask},
        {"GET", "/console/RegistryHandler", &ServerApi::readRegistry},
        {"POST", "/console/RegistryHandler", &ServerApi::writeRegistry},
        {"GET", "/console/WebServerHandler", &ServerApi::readWebServer},
        {"POST", "/console/WebServerHandler", &ServerApi::writeWebServer},
    };
    const Answers answers;
    for (const Route &route : routes) {
        const QString path = QLatin1String(route.path);
        // A path that ends with a slash fits by its beginning: "/sessions/abc" reaches
        // closeSession, while "/tree/abc" fits nothing.
        const bool fits = path.endsWith(u'/') ? request.path.startsWith(path) : request.path == path;
        if (!fits || request.method != QLatin1String(route.method))
            continue;
        try {
            if (request[u"company"_s] != program().company.CurrentCompanyId)
                throw ApiError{1, u"company unknown"_s};
            // Nothing has looked at the session up to here. Each function has to call personOf or
            // checkAdministrator itself, and so must a new one.
            const JsonValue data = (this->*route.function)(request);
            answers.require();
            return reply(0, data, {});
        } catch (const ApiError &error) {
            return reply(error.status, nullptr, error.message);
        } catch (const RunTimeError &error) {
            noteFailure(path, error);
            return reply(2, nullptr, error.description());
        }
    }
    // A known path with another method also ends up here. This part catches only RunTimeError, so
    // dashboard() turns its refusals into pages itself.
    const bool isDashboard = request.path.compare("/tarskZ9/client/index.php"_L1, Qt::CaseInsensitive) == 0;
    try {
        HttpReply page = isDashboard ? dashboard(request) : WebPages::answer(request);
        answers.require();
        return page;
    } catch (const RunTimeError &error) {
        noteFailure(request.path, error);
        HttpReply failed{.body = "Server error"};
        if (isDashboard) // on a screen that nobody touches
            failed = WebPages::page(u"tarsk Z9"_s, u"Server error"_s, true);
        // Comes after the assignment above, which replaces the whole reply.
        failed.status = 500;
        return failed;
    }
}

// Until the wait is over everybody of that name is refused.
void ServerApi::checkLogin(const HttpRequest &request, const LoginCheck &check) {
    constexpr qsizetype longestName = 1000;
    const QString user = request[u"user"_s];
    const QString password = request[u"password"_s];
    forgetWrongLogins();
    // "Joe" and "JOE" share one count. The check below still gets the name as it was typed.
    const QString name = user.left(longestName).toUpper();
    // value() adds no entry for a new name, unlike the [] below. An attempt during the wait is
    // refused before the password is looked at and isn't counted.
    if (const int seconds = m_wrongLogins.value(name).secondsLeft(); seconds > 0)
        throw ApiError{
            1, modCommon::LookupLangText(u"PleaseWait"_s, u"en"_s) + u' ' + QString::number(seconds), true};
    try {
        check(user, password);
    } catch (const ApiError &) {
        if (!name.isEmpty() && m_wrongLogins[name].add() > 0)
            noteWrongLogins(user);
        throw;
    }
    // Reached only after a right password, which clears the earlier wrong ones.
    m_wrongLogins.remove(name);
}

// Invented names must not push out the one that somebody guesses at: those with the fewest attempts go first.
void ServerApi::forgetWrongLogins() {
    constexpr qsizetype mostNames = 1000;
    constexpr int hour = 3600;
    m_wrongLogins.removeIf([](const auto &entry) { return entry->secondsSinceWait() > hour; });
    // The limit rises until few enough are left. Of 1001 names, 990 with one attempt and 11 with
    // more, the first round removes all 990 and keeps the 11.
    for (int attempts = 1; m_wrongLogins.size() > mostNames; ++attempts)
        m_wrongLogins.removeIf([&](const auto &entry) { return entry->count() <= attempts; });
}

JsonValue ServerApi::openSession(const HttpRequest &request) {
    const bool isAccount = request[u"device"_s] == console;
    // Throws on refusal, so what follows runs only for a login that was right. The device alone
    // decides which kind of password is asked for.
    checkLogin(request, isAccount ? &checkAccount : &checkPerson);
    const QString user = request[u"user"_s];
    // Someone who works at two terminals has one session: each would end the other's for ever.
    if (isAccount) {
        constexpr int minutes = 10;
        const QString session = accountSession + VarnekUti::NewSessionHash();
        // Ends 10 * 60'000 = 600'000 ticks from now. Each login adds a session of its own; earlier
        // ones run on to their end.
        m_accountSessions.insert(session, {user, clockwork::tickCount() + minutes * 60'000});
        return session;
    }
    // LOCATE gives 1 when the hash begins with the account prefix. Such a row must not be handed
    // out, since personOf would refuse it.
    const auto open = database::query(u"SELECT Hash FROM z9sess WHERE Id_Pers=? AND LOCATE(?,Hash)<>1"_s,
                                      {user, QString(accountSession)});
    if (open->rowCount() > 0)
        return open->text(0, 0);
    const QString session = VarnekUti::NewSessionHash();
    database::execute(u"INSERT INTO z9sess (Hash,Id_Pers) VALUES (?,?)"_s, {session, user});
    return session;
}

JsonValue ServerApi::closeSession(const HttpRequest &request) {
    // "/sessions/abc" splits into an empty part, "sessions" and "abc"; part 2 and all after it is
    // the id. Both stores are tried, and an unknown id is no error. For a person this ends the
    // session at all terminals that share it.
    const QString session = request.path.section(u'/', 2);
    m_accountSessions.remove(session);
    database::execute(u"DELETE FROM z9sess WHERE Hash=?"_s, {session});
    return QString();
}

JsonValue ServerApi::tree(const HttpRequest &request) {
    // Text that isn't a number becomes 0, which means the present state and no recursion.
    return PlantTree::data({.person = personOf(request[u"session"_s]),
                            .device = request[u"device"_s],
                            .area = request[u"area"_s],
                            .period = request[u"period"_s].toInt(),
                            .type = request[u"type"_s].toInt(),
                            .recursive = request[u"recursive"_s].toInt() != 0});
}

// One entry an hour.
JsonValue ServerApi::production(const HttpRequest &request) {
    // Any valid session will do; the person makes no difference to the figures.
    personOf(request[u"session"_s]);
    Mach machine;
    if (!machineFigures::load(request[u"process"_s], machine))
        throw ApiError{1, u"process unknown"_s};
    constexpr int mostHours = 40 * 24; // what was before is one entry: nobody turns so many pages
    // An end in the future is cut to now. The stamps are compared as text.
    const QDateTime end =
        VarnekUtiCommon::StampToDate(std::min(request[u"to"_s], VarnekUtiCommon::GetNowStamp()));
    QDateTime begin = VarnekUtiCommon::StampToDate(request[u"from"_s]);
    machineFigures::Recorded recorded(machine, machineStates::types(), begin, end);
    machineFigures::expect(machine, recorded.records);
    machineFigures::Sums all;
    const auto hours = std::make_shared<JsonBag>();
    // Makes the reply an empty array, not an empty object, when the loop adds nothing.
    hours->setIsArray(true);
    while (begin < end) {
        // The first one may begin within an hour.
        const QDateTime hour = std::max(begin, end.addSecs(-3600 * mostHours));
        // Goes to the next full hour: from 10:20:00 it is 3600 - 20 * 60 = 2400 seconds to 11:00.
        // That is always at least one second, so the loop ends. If begin lies more than 960 hours
        // back, the first entry runs from begin to the first full hour after that limit.
        const QDateTime next = hour.addSecs(3600 - hour.time().minute() * 60 - hour.time().second());
        const auto sums = recorded.sums(begin, std::min(next, end));
        // The figures so far come from the added sums, not from a mean of the hourly ones, so a
        // short hour weighs less.
        const machineFigures::Figures figures(sums), soFar(all += sums);
        const JsonBagPtr entry = hours->AddNewObject();
        entry->setItem("from", VarnekUtiCommon::DateToStamp(begin));
        entry->setItem("oee", figures.oee());
        entry->setItem("oeesofar", soFar.oee());
        entry->setItem("target", figures.possiblePieces);
        entry->setItem("greentarget", figures.expectedPieces);
        entry->setItem("produced", figures.pieces);
        entry->setItem("bad", figures.pieces - figures.goodPieces);
        entry->setItem("good", figures.goodPieces);
        begin = next;
    }
    return hours;
}

JsonValue ServerApi::readService(const HttpRequest &request) {
    // Has to come first in each of the console's functions, before anything is read or changed.
    checkAdministrator(request);
    return m_services.read(request);
}

JsonValue ServerApi::commandService(const HttpRequest &request) {
    checkAdministrator(request);
    return m_services.command(request);
}

JsonValue ServerApi::startTask(const HttpRequest &request) {
    checkAdministrator(request);
    return serverTasks::start(request);
}

JsonValue ServerApi::readRegistry(const HttpRequest &request) {
    checkAdministrator(request);
    return serverSettings::readRegistry(request);
}

JsonValue ServerApi::writeRegistry(const HttpRequest &request) {
    checkAdministrator(request);
    return serverSettings::writeRegistry(request);
}

JsonValue ServerApi::readWebServer(const HttpRequest &request) {
    checkAdministrator(request);
    return serverSettings::readWebServer();
}

JsonValue ServerApi::writeWebServer(const HttpRequest &request) {
    checkAdministrator(request);
    return serverSettings::writeWebServer(request);
}

// The login travels in the address: terminals can't do otherwise.
HttpReply ServerApi::dashboard(const HttpRequest &request) {
    const QString query = codepage::toText(QByteArray::fromHex(request[u"x"_s].toLatin1()));
    const auto value = [&](const QString &name) {
        // The added & lets the first name be found like the others, and only as a whole name.
        // Cutting at the first = keeps later ones: "password=a&b=c" gives "a&b=c".
        const QString text = u'&' + query;
        const qsizetype begin = text.indexOf(u'&' + name + u'=');
        // The password comes last and may hold any character.
        const qsizetype end = name == "password"_L1 ? -1 : text.indexOf(u'&', begin + 1);
        return begin < 0 ? QString() : text.mid(begin, end < 0 ? -1 : end - begin).section(u'=', 1);
    };
    // Stands before the login, so that a wrong company doesn't count as a guess.
    if (value(u"bdd"_s) != program().company.CurrentCompanyId)
        return {404, "Not found"};
    // Built only to go through checkLogin, so that guesses here and at openSession add up for the
    // same name.
    HttpRequest login;
    login.parameters = {{u"user"_s, value(u"username"_s)}, {u"password"_s, value(u"password"_s)}};
    const QString reports = settings().text(u"ReportsCachePassword"_s);
    bool isReports = false;
    try {
        checkLogin(login, [&](const QString &user, const QString &password) {
            // As long as no password is set for the reports, that user is checked like any person.
            isReports = user == settings().text(u"ReportsCacheUserName"_s) && !reports.isEmpty() &&
                        password == reports;
            if (!isReports)
                checkPerson(user, password);
        });
        // The reports have no person, so the page gets an empty one.
        return WebPages::dashboard(request[u"pres_tab"_s].toInt(), isReports ? QString() : login[u"user"_s]);
    } catch (const ApiError &error) {
        // A password that was changed since would count as a guess each minute, and lock the person out.
        return WebPages::page(u"tarsk Z9"_s, error.message.toHtmlEscaped(), error.isForNow);
    }
}
