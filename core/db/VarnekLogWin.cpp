#include "core/db/VarnekLogWin.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"
#include "platform/identity.h"
#include "platform/regional.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace VarnekLogWin {
namespace {

// Writes on the read connection itself, past the transaction that may be open, and without the class's own
// attempts to connect anew: these could write to the log again. Answers with the reason of a failure.
QString insert(int level, const QString &procedure, const QString &stamp, const QString &text) {
    odbc::Connection *connection = edb().ConRead();
    if (!connection)
        return u"%1-08S01 No connection to the database"_s.arg(odbc::Error::ConnectionLost);
    static const QString host = identity::computerName();
    const QString &device = program().device.CurrentDeviceId;
    const qint64 written = connection->execute(
        u"INSERT INTO z9logs (Host,PID,Id_Devi,Proc,DateTime,Type,Text) VALUES (?,?,?,?,?,?,LEFT(?,1024))"_s,
        {host, QCoreApplication::applicationPid(), device.isEmpty() ? u"CENTRAL"_s : device,
         QString(QCoreApplication::applicationName() + u'.' + procedure), stamp, level, text});
    const odbc::Error &error = connection->lastError();
    return written == 1 ? QString() : QString::number(error.number) + u'-' + error.text;
}

} // namespace

void WriteLogRecord(int level, const QString &procedure, const QString &text) {
    if (sides::isReader())
        return sides::tellWindows([=] { WriteLogRecord(level, procedure, text); });
    static QString pending; // a row that failed, with its reason and time
    static QString companyOfPending;
    const QString &company = program().company.CurrentCompanyId;
    if (!companyOfPending.isEmpty() && companyOfPending != company)
        pending.clear(); // no other company may read it
    companyOfPending = company;
    const QString stamp = VarnekUtiCommon::GetNowStamp();
    if (!pending.isEmpty() && insert(level, procedure, stamp, pending).isEmpty())
        pending.clear();
    const QString failure = insert(level, procedure, stamp, text);
    // A pending row that is refused while others are taken would block the log for ever.
    if (failure.isEmpty())
        pending.clear();
    else if (pending.isEmpty())
        pending = failure + u" DELAYED SINCE "_s + localform::dateText(VarnekUtiCommon::StampToDate(stamp)) +
                  u": "_s + text;
}

} // namespace VarnekLogWin
