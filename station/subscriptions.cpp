#include "station/subscriptions.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "data/machine/Tius.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "data/record/Subs.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

bool isStop(const Macs &state) {
    return !state.Id_TU.isEmpty() && state.TUTypeCurrent != Tius::Production &&
           state.TUTypeCurrent != Tius::Unscheduled;
}

void writeMessage(const Subs &subscription, const Mach &machine, qint64 minutes) {
    Pers person;
    person.LoadById(subscription.Id_Pers);
    const QString now = VarnekUtiCommon::GetNowStamp();
    Regi message;
    message.Id = modCommon::MakeUniqueName(u"CENTRAL"_s);
    message.Destination = subscription.Id_Pers;
    message.DateTime = machine.State.Id_TUSince;
    message.Created = now;
    message.Id_Author = u"CENTRAL"_s;
    message.Id_Mach = machine.Id;
    message.Subject = u"%1: %2-%3 (%4m.)"_s.arg(modCommon::LookupLangText(u"Subscription"_s, person.Lang),
                                                machine.Id, machine.Desc, QString::number(minutes));
    message.Link = u"Subs"_s + subscription.Id;
    message.PopUp = 1;
    database::write(record::insertion(message));
    database::execute(u"UPDATE z9subs SET Occurred=? WHERE Id=?"_s, {now, subscription.Id});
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
