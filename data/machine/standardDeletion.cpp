/*
 * Turns the outcome of a deletion into a message and a plain yes or no. After false the user has
 * already been told, so callers need no message of their own.
 */
#include "data/machine/standardDeletion.h"

#include "core/lang/VarnekLan.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Mtp2.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

bool modGUI_Uti::DeleteProcessTimeUsage(const QString &machine, const QString &timeUsage) {
    // A time usage that still has products on the machine is kept, and the message names both
    // sides of that tie.
    switch (Mtp1::Delete(machine, timeUsage)) {
    case Mtp1::HasProducts:
        VarnekLan::ShowMessage(u"DELREFERENCE"_s, VarnekLan::TranslateText(u"ETIUS"_s),
                               VarnekLan::TranslateText(u"cmdProducts"_s).toLower());
        return false;
    case Mtp1::NotSent:
        record::tellRefused(u"MTP1"_s);
        return false;
    default:
        return true;
    }
}

bool modGUI_Uti::DeleteProcessProduct(const QString &machine, const QString &timeUsage,
                                      const QString &product, const QString &dateTime) {
    // The two refusals differ in what they name: the fields of the standard, or the standard's own
    // table.
    switch (Mtp2::Delete(machine, timeUsage, product, dateTime)) {
    case Mtp2::FieldsNotDeleted:
        record::tellRefused(VarnekLan::TranslateText(u"Fields"_s).toLower());
        return false;
    case Mtp2::NotDeleted:
        record::tellRefused(u"MTP2"_s);
        return false;
    default:
        return true;
    }
}
