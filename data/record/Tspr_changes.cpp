// Writes productions, and says who may change them.
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/order/productTypes.h"
#include "data/people/Pers.h"
#include "data/record/Regi.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

bool Tspr::InsertRecord(int prodType, bool notify, QString *error) const {
    // Works on a copy, so a record that was read and changed before is stored without the marks of
    // its last change, while the object itself keeps them.
    Tspr record = *this;
    record.Id_Mod.clear();
    record.Modified.clear();
    if (!record::sendNew(record, error))
        return false;
    if (notify) {
        const QStringList notice{u"[IC]"_s, QString::number(prodType), Machine(), DateTime(),
                                 ChangeRecord::numberText(Qt)};
        // The result is ignored because the record has been sent by now: a failure here shows only
        // in the error text.
        VarnekCom::SendMessage(Created, u"CENTRAL"_s, notice.join(u'|'), {}, error);
    }
    return true;
}

bool Tspr::Update(const QString &id, ChangeRecord assignments, QString *error) {
    assignments.set(u"Id_Mod"_s, program().person.Id).set(u"Modified"_s, VarnekUtiCommon::GetNowStamp());
    return record::sendUpdate<Tspr>(id, std::move(assignments), error);
}

bool Tspr::Delete(const QString &id, QString *error) {
    // Both removals share one transaction, as the messages point to the production by its id.
    return runInTransaction(
        [&] {
            Regi::DeleteByLink(u"TSPR"_s + id);
            return record::sendRemoval<Tspr>(id, error);
        },
        error);
}

// The order of the checks matters: supervisors pass even when the time is locked, while the lock
// stops authors too. Authors may do everything with their own record except change the quantity of
// a good product. Others need the role, and even then may neither delete, change the quantity nor
// move the time.
bool Tspr::CheckIfRestricted(const Change &change) {
    const PersonState &person = program().person;
    if (VarnekUtiCommon::IsBitSet(person.Roles, Pers::Supervisor))
        return false;
    if (Tstu::IsLocked(change.dateTime, change.lockMinutes))
        return true;
    if (person.Id == change.author)
        return change.changesQuantity && change.prodType == modMain::GoodProduct;
    const bool keepsTime = change.newDateTime.isEmpty() || change.newDateTime == change.dateTime;
    return change.isDeletion || change.changesQuantity || !keepsTime ||
           !VarnekUtiCommon::IsBitSet(person.Roles, Pers::CorrectsProductionOfOthers);
}
