#include "station/subscriptions.h"

#include "core/common/Regional.h"
#include "data/machine/Tius.h"
#include "data/record/Subs.h"
#include "station/database.h"
#include "station/personMessages.h"

using namespace Qt::StringLiterals;

namespace {

bool isStop(const Macs &state) {
    return !state.Id_TU.isEmpty() && state.TUTypeCurrent != Tius::Production &&
           state.TUTypeCurrent != Tius::Unscheduled;
}

void writeMessage(const Subs &subscription, const Mach &machine, qint64 minutes) {
    personMessages::write(
        subscription.Id_Pers, u"Subscription"_s,
        u"%1-%2 (%3m.)"_s.arg(machine.Id, machine.Desc, QString::number(minutes)),
        {.machine = machine.Id, .link = u"Subs"_s + subscription.Id, .when = machine.State.Id_TUSince});
    database::execute(u"UPDATE z9subs SET Occurred=? WHERE Id=?"_s,
                      {VarnekUtiCommon::GetNowStamp(), subscription.Id});
}

} // namespace

QStringList subscriptions::fulfil(const QList<Mach> &machines) {
    QStringList persons;
    const QDateTime now = Regional::SafeNow();
    for (const Subs &subscription : record::load<Subs>({.table = u"Subs"_s, .where = u"Occurred=''"_s})) {
        const auto machine = std::find_if(machines.begin(), machines.end(),
                                          [&](const Mach &one) { return one.Id == subscription.Id_Mach; });
        if (machine == machines.end() || !isStop(machine->State) ||
            machine->State.Id_TUSince < subscription.Created)
            continue;
        const qint64 seconds = VarnekUtiCommon::StampToDate(machine->State.Id_TUSince).secsTo(now);
        if (seconds <= subscription.Condition.section(u'>', 1).toLongLong())
            continue;
        DbTransaction transaction;
        writeMessage(subscription, *machine, seconds / 60);
        transaction.commit();
        persons << subscription.Id_Pers;
    }
    return persons;
}
