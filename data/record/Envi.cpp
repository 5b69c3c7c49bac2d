/*
 * Picks the predicted stop that a machine should show next, and notes who has seen it.
 */
#include "data/record/Envi.h"

#include "core/db/keyRange.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

bool Envi::GetTU(const QString &machine, const QString &now) {
    constexpr int secondsAhead = 240 * 60;
    *this = {};
    for (const Envi &next :
         record::load<Envi>({.table = u"Envi"_s,
         .where = machineRange(machine, now, VarnekUtiCommon::StampAfter(now, secondsAhead)) +
                             u" AND Notify<>0 AND Viewed=''"_s})) {
        // Only rows with the MachDate of the first one compete.
        if (!Id.isEmpty() && next.MachDate != MachDate)
            break;
        // Of the probabilities 0.4, 0.7 and 0.7 the first 0.7 stays, as an equal one replaces
        // nothing.
        if (Id.isEmpty() || next.Prob > Prob)
            *this = next;
    }
    return !Id.isEmpty();
}

bool Envi::MarkAsViewed(const QString &id, const QString &person) {
    return record::sendUpdate<Envi>(id, ChangeRecord::update(u"Envi"_s)
                                            .set(u"Viewed"_s, VarnekUtiCommon::GetNowStamp())
                                            .setKey(u"Id_Pers_Viewed"_s, person));
}
