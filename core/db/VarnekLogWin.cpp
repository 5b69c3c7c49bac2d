#include "core/db/VarnekLogWin.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/db/sessionParts.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"
#include "platform/clock.h"
#include "platform/identity.h"
#include "platform/regional.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace VarnekLogWin {
namespace {

WaitingText *ofSession = nullptr; // whose turn it is

struct Row {
    int level;
    QString procedure;
    QString stamp;
};

// Writes on the read connection itself, past the transaction that may be open, and without the class's own
// attempts to connect anew: these could write to the log again. Answers with the reason of a failure.
QString insert(odbc::Connection *connection, const Row &row, const QString &text) {
    if (!connection)
        return u"%1-08S01 No connection to the database"_s.arg(odbc::Error::ConnectionLost);
    static const QString host = identity::computerName();
    const QString &device = program().device.CurrentDeviceId;
    const qint64 written = connection->execute(
        u"INSERT INTO z9logs (Host,PID,Id_Devi,Proc,DateTime,Type,Text) VALUES (?,?,?,?,?,?,LEFT(?,1024))"_s,
        {host, QCoreApplication::applicationPid(), device.isEmpty() ? u"CENTRAL"_s : device,
         QString(QCoreApplication::applicationName() + u'.' + row.procedure), row.stamp, row.level, text});
    const odbc::Error &error = connection->lastError();
    return written == 1 ? QString() : QString::number(error.number) + u'-' + error.text;
}

// What waits comes first.
QString insertAll(odbc::Connection *connection, WaitingText &waiting, const Row &row, const QString &text) {
    if (!waiting.text.isEmpty() && insert(connection, row, waiting.text).isEmpty())
        waiting.text.clear();
    const QString failure = insert(connection, row, text);
    // A waiting text that is refused while others are taken would block the log for ever.
    if (failure.isEmpty())
        waiting.text.clear();
    else if (waiting.text.isEmpty())
        waiting.text = failure + u" DELAYED SINCE "_s +
                       localform::dateText(VarnekUtiCommon::StampToDate(row.stamp)) + u": "_s + text;
    return failure;
}

// Nobody may ask anything of a session for hours; its connection is gone then. `former` has waited before.
void tryAgain(WaitingText &waiting, const QString &former, const Row &row, const QString &text) {
    const qint64 start = clockwork::tickCount();
    if (start < waiting.nextAttempt)
        return;
    const CompanyState &company = program().company;
    odbc::Connection fresh;
    if (fresh.open(databaseTarget(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId))) {
        waiting.text = former;
        insertAll(&fresh, waiting, row, text);
    }
    const qint64 end = clockwork::tickCount();
    waiting.nextAttempt = end + 2 * (end - start); // a server that keeps silent may not hold up every text
}

} // namespace

WaitingText *exchangeWaitingText(WaitingText *other) {
    return std::exchange(ofSession, other);
}

void WriteLogRecord(int level, const QString &procedure, const QString &text) {
    if (sides::isReader())
        return sides::tellWindows([=] { WriteLogRecord(level, procedure, text); });
    if (!refusalOfChanges().isEmpty())
        return;
    static WaitingText ofProgram;
    WaitingText &waiting = ofSession ? *ofSession : ofProgram;
    const QString &company = program().company.CurrentCompanyId;
    if (!waiting.company.isEmpty() && waiting.company != company)
        waiting.text.clear();
    waiting.company = company;
    const Row row{level, procedure, VarnekUtiCommon::GetNowStamp()};
    const QString former = waiting.text;
    const QString failure = insertAll(edb().ConRead(), waiting, row, text);
    if (!failure.isEmpty() && ofSession)
        tryAgain(waiting, former, row, text);
}

} // namespace VarnekLogWin
