#include "console/messageRows.h"

#include "core/db/EDB.h"
#include "core/db/VarnekLogWin.h"

using namespace Qt::StringLiterals;

bool VarnekComWin::InsertMessageRow(const MessageRow &row, QString *error) {
    const qint64 written =
        edb().execute(u"INSERT INTO z9msgs (DateTime,DateTimeToProcess,Id_From,Id_Dest,Subject,DbOper,Prior) "
                      "VALUES (?,?,?,?,?,?,?)"_s,
                      {row.stamp, row.stampToProcess.isEmpty() ? row.stamp : row.stampToProcess, row.sender,
                       row.destination, row.subject, row.databaseOperation, row.priority});
    if (written == 1)
        return true;
    const QString reason = QString::number(edb().writeError().number) + u'-' + edb().writeError().text;
    VarnekLogWin::WriteLogRecord(VarnekLogWin::Error, u"SendMessageDB"_s, reason);
    if (error)
        *error = reason;
    return false;
}
