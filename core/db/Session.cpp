#include "core/db/Session.h"

#include "core/db/companyDatabase.h"
#include "core/localstore/VarnecPDB.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

// What is remembered of one company is no answer for another one.
static EDB *changeTo(EDB *database) {
    EDB *former = exchangeDatabase(database);
    if (former != database)
        VarnecPDB::ForgetAllLookups();
    return former;
}

Session::Turn::Turn(Session &session)
    : m_session(session), m_database(changeTo(&session.database)),
      m_log(VarnekLogWin::exchangeWaitingText(&session.m_log)), m_refusal(exchangeRefusal(&session.refusal)),
      m_account(std::exchange(program().account, session.account)),
      m_company(std::exchange(program().company, session.company)) {
    if (m_database != &session.database)
        session.comeBack();
}

// What was learned of the company meanwhile stays with it.
Session::Turn::~Turn() {
    m_session.company = std::exchange(program().company, m_company);
    program().account = m_account;
    exchangeRefusal(m_refusal);
    VarnekLogWin::exchangeWaitingText(m_log);
    changeTo(m_database);
}

odbc::Error Session::open() {
    const Turn turn(*this);
    const CompanyState &wanted = program().company;
    // Its errors have numbers, and it sees whether this is a company's database at all.
    odbc::Connection first;
    first.open(databaseTarget(wanted.CurrentDBIP, wanted.CurrentDBPort, wanted.CurrentCompanyId));
    const auto control = first.isOpen() ? first.query(u"SELECT Version FROM control LIMIT 1"_s) : nullptr;
    if (!control)
        return first.lastError();
    version = control->rowCount() > 0 ? control->text(0, 0) : QString();
    QString error;
    int build = 0;
    bool forceUpdate = false;
    database.InitializeWin(wanted.CurrentDBIP, wanted.CurrentDBPort, wanted.CurrentCompanyId, version, build,
                           forceUpdate, error);
    m_isOpen = error.isEmpty();
    return m_isOpen ? odbc::Error() : odbc::Error{odbc::Error::ConnectionLost, error, u"08S01"_s, 0};
}

void Session::close() {
    m_isOpen = false;
    database.TerminateWin();
}

// The database class connects anew by itself as long as it has a connection to read.
void Session::comeBack() {
    const qint64 start = clockwork::tickCount();
    if (!m_isOpen || database.ConRead() || start < m_nextAttempt)
        return;
    openCompanyDatabase(database);
    const qint64 end = clockwork::tickCount();
    m_nextAttempt = end + 2 * (end - start); // a server that keeps silent may not hold up every turn
}
