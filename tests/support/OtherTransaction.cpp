/*
 * Lets a change run into rows that a second connection to the same database has locked. In meet()
 * a thread holds the rows until the server reports that the change waits for them, and then
 * finishes its transaction; in whileOrdersAreHeld() the rows stay locked until the change has
 * returned.
 */
#include "tests/support/OtherTransaction.h"

#include "core/db/EDB.h"
#include "core/system/ProgramState.h"

#include <QSemaphore>
#include <thread>

using namespace Qt::StringLiterals;

static odbc::Target sameDatabase() {
    const CompanyState &company = program().company;
    return databaseTarget(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId);
}

void meet(const OtherTransaction &other, const std::function<void()> &change) {
    // Names edb()'s writing connection by its id. It is asked here, beforehand, because that
    // connection can't answer while it waits for a lock.
    const QString isWaiting =
        u"SELECT 1 FROM information_schema.INNODB_TRX WHERE trx_state='LOCK WAIT' AND trx_mysql_thread_id="_s +
        edb().ConWrite()->query(u"SELECT CONNECTION_ID()"_s)->text(0, 0);
    const odbc::Target target = sameDatabase();
    QSemaphore begun;
    std::thread thread([&] {
        odbc::Connection connection;
        connection.open(target);
        connection.begin();
        for (const QString &statement : other.before)
            connection.execute(statement);
        // Only now, with its locks taken, may the change begin.
        begun.release();
        for (bool isAwaited = false; !isAwaited;) {
            // The server looks again only after a tenth of a second without a question.
            std::this_thread::sleep_for(std::chrono::milliseconds(110));
            const auto answer = connection.query(isWaiting);
            // Ends when the change waits, when the question fails, or when the change is over and
            // has released the semaphore again.
            isAwaited = !answer || answer->rowCount() > 0 || begun.tryAcquire();
        }
        for (const QString &statement : other.whenAwaited)
            connection.execute(statement);
        other.commits ? connection.commit() : connection.rollBack();
    });
    begun.acquire();
    change();
    begun.release(); // it may not have waited at all
    thread.join();
}

void whileOrdersAreHeld(const std::function<void()> &change) {
    odbc::Connection other;
    other.open(sameDatabase());
    other.begin();
    other.query(u"SELECT * FROM z9sche FOR UPDATE"_s);
    // A short limit lets the change give up soon; the usual one returns afterwards.
    edb().ConWrite()->setLockTimeout(1);
    change();
    edb().ConWrite()->setLockTimeout(edb().LngTimeOut());
}
