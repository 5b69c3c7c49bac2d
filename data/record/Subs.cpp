#include "data/record/Subs.h"

#include "comm/VarnekCom.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

Subs Subs::nextStop(const QString &machine, int minutes) {
    Subs subscription;
    subscription.Created = VarnekUtiCommon::GetNowStamp();
    subscription.Id =
        subscription.Created + VarnekUtiCommon::NextLetterCode() + program().device.CurrentDeviceId;
    subscription.Id_Pers = program().person.Id;
    subscription.Id_Mach = machine;
    subscription.Condition = u"[SECS]>"_s + QString::number(minutes * 60);
    return subscription;
}

bool Subs::Insert(QString *error) const {
    return VarnekCom::SendChange(u"New Subs "_s + Id, record::insertion(*this), error);
}

bool Subs::Attend(const QString &id, QString *error) {
    return VarnekCom::SendChange(
        u"Upd Subs "_s + id,
        ChangeRecord::update(u"Subs"_s).set(u"Attended"_s, VarnekUtiCommon::GetNowStamp()).where(u"Id"_s, id),
        error);
}

bool Subs::CancelAllFromUser(const QString &person) {
    return VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[SC]|"_s + person, {});
}
