/*
 * Sends CENTRAL the request to work the calendar out: "[AC]" alone for all machines, "[AC]||M1,M2"
 * for M1 and M2.
 */
#include "data/machine/plannedCalendar.h"
#include "comm/VarnekCom.h"
#include "core/common/VarnekUtiCommon.h"
#include "data/VarnekDev_messages.h"

using namespace Qt::StringLiterals;

bool plannedCalendar::renew(QString *error, const QStringList &machines) {
    const QString message = machines.isEmpty() ? u"[AC]"_s : u"[AC]||"_s + machines.join(u',');
    if (!VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, message, {}, error))
        return false;
    // Handed over only once the message is accepted; the hook is tested because it may be unset.
    VarnekCom::AfterTransaction([] {
        if (VarnekDev::windows.showCalendarProgress)
            VarnekDev::windows.showCalendarProgress(0);
    });
    return true;
}
