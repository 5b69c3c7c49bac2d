/*
 * Builds the notices for the central station as texts whose fields are joined with "|". The first
 * field tells the kind, [SR] or [SU], and the others are known by their place alone, so their
 * order must match what the receiver expects.
 */
#include "data/stationNotices.h"

#include "comm/VarnekCom.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace stationNotices {

bool recordsChanged(PlantChanges::Kind kind, const QString &machine, const QString &since,
                    const QString &id) {
    return VarnekCom::SendMessage(
        id, u"CENTRAL"_s, QStringList{u"[SR]"_s, QString::number(kind), machine, since}.join(u'|'), {});
}

// An empty status still keeps its place: "[SU]|M1|O7||P3|1|" and then the stamp.
static bool send(const Order &order, const QString &status, bool isAlone, const QString &stamp,
                 const QString &id) {
    return VarnekCom::SendToCentral(id, QStringList{u"[SU]"_s, order.machine, order.id, status,
                                                    program().person.Id, QString::number(isAlone), stamp}
                                            .join(u'|'));
}

bool countOrder(const Order &order, bool isWorking) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // One stamp serves as message id and as time, so both agree.
    return send(order, {}, !isWorking, now, now);
}

bool orderGotStatus(const Order &order, int status, const QString &stamp, const QString &id) {
    return send(order, QString::number(status), false, stamp, id);
}

bool orderWasCorrected(const Order &order, int status) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    return send(order, QString::number(status), true, now, now);
}

} // namespace stationNotices
