/*
 * Looks through the subscriptions that haven't occurred yet and writes a message for each whose
 * machine has stood longer than asked. The stop is measured from the end of the last productive or
 * unscheduled time, so it may span several causes. Message and Occurred are written in one
 * transaction; the latter takes the subscription out of the next search, so it is fulfilled once.
 */
#include "station/subscriptions.h"

#include "core/common/Regional.h"
#include "data/machine/Tius.h"
#include "data/record/Subs.h"
#include "data/record/Tstu.h"
#include "platform/clock.h"
#include "station/database.h"
#include "station/personMessages.h"

using namespace Qt::StringLiterals;

namespace {

// A machine without an Id_TU counts as not stopped.
bool isStop(const Macs &state) {
    return !state.Id_TU.isEmpty() && state.TUTypeCurrent != Tius::Production &&
           state.TUTypeCurrent != Tius::Unscheduled;
}

// Whoever finds the cause meanwhile does not end the stop.
QString stoppedSince(const Mach &machine) {
    // If production ended at 10:00 and a second cause began at 10:20, Id_TUSince says 10:20, but
    // the stop has lasted since 10:00.
    const auto worked = database::query(
        u"SELECT EndTime FROM z9tstu WHERE %1 AND (SELECT TUType FROM z9tius WHERE Id=Id_TU) IN (%2,%3) "
        "ORDER BY MachDate DESC,z9tstu.Id DESC LIMIT 1"_s.arg(
            Tstu::BegunUntil(machine.Id, machine.State.Id_TUSince), QString::number(Tius::Production),
            QString::number(Tius::Unscheduled)));
    const QString end = worked->rowCount() > 0 ? worked->text(0, 0) : QString();
    // Without an end the start of the present state has to do. An end later than that start can't
    // shorten the stop.
    return end.isEmpty() ? machine.State.Id_TUSince : std::min(end, machine.State.Id_TUSince);
}

void writeMessage(const Subs &subscription, const Mach &machine, const QString &since, qint64 minutes) {
    personMessages::write(subscription.Id_Pers, u"Subscription"_s,
                          u"%1-%2 (%3m.)"_s.arg(machine.Id, machine.Desc, QString::number(minutes)),
                          {.machine = machine.Id, .link = u"Subs"_s + subscription.Id, .when = since});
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
        if (machine == machines.end() || !isStop(machine->State))
            continue;
        const QString since = stoppedSince(*machine);
        // A stop that began before somebody subscribed is not told.
        if (since < subscription.Created)
            continue;
        const qint64 seconds = clockwork::secondsBetween(VarnekUtiCommon::StampToDate(since), now);
        // The number behind the > is in seconds: with 600, a stop of exactly 600 isn't enough.
        // Without a number it reads as 0. The message rounds down to minutes, so 659 seconds are
        // told as 10.
        if (seconds <= subscription.Condition.section(u'>', 1).toLongLong())
            continue;
        DbTransaction transaction;
        writeMessage(subscription, *machine, since, seconds / 60);
        transaction.commit();
        // A person is listed once for each message, so twice if two are due.
        persons << subscription.Id_Pers;
    }
    return persons;
}
