/*
 * Builds subscriptions for the person who is logged on and sends their changes as messages or
 * record updates. A subscription from nextStop exists only in memory until Insert sends it.
 */
#include "data/record/Subs.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

Subs Subs::nextStop(const QString &machine, int minutes) {
    Subs subscription;
    subscription.Created = VarnekUtiCommon::GetNowStamp();
    // Letters and device follow the stamp, so that ids made in the same second can differ.
    subscription.Id =
        subscription.Created + VarnekUtiCommon::NextLetterCode() + program().device.CurrentDeviceId;
    subscription.Id_Pers = program().person.Id;
    subscription.Id_Mach = machine;
    // Minutes become seconds: 5 gives "[SECS]>300".
    subscription.Condition = u"[SECS]>"_s + QString::number(minutes * 60);
    return subscription;
}

bool Subs::Insert(QString *error) const {
    return record::sendNew(*this, error);
}

bool Subs::Attend(const QString &id, QString *error) {
    return record::sendUpdate<Subs>(
        id, ChangeRecord::update(u"Subs"_s).set(u"Attended"_s, VarnekUtiCommon::GetNowStamp()), error);
}

bool Subs::CancelAllFromUser(const QString &person) {
    return VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[SC]|"_s + person, {});
}
