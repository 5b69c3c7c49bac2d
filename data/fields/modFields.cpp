/*
 * Copies field definitions between owners and moves stored values from one owner's definitions to
 * another's. Both functions send ordinary change records one after the other and report through
 * their result whether all were sent. Neither opens a transaction, so a caller who needs all or
 * nothing has to provide one.
 */
#include "data/fields/modFields.h"

#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/fields/ProF.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

bool modFields::CopyFieldDefs(const QString &sourceOwner, const QString &targetOwner, QString *error) {
    qint16 place = 0;
    for (ProF definition :
         record::load<ProF>({.table = u"ProF"_s, .where = u"Id2="_s + sqlText(sourceOwner)})) {
        // A new id and owner make the loaded definition a separate record. The order is numbered
        // again from 0, in the sequence in which the definitions were loaded.
        definition.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        definition.Id2 = targetOwner;
        definition.Order = place++;
        if (!record::sendNew(definition, error))
            return false;
    }
    return true;
}

bool modFields::MoveFieldValues(const QString &record, const QString &sourceOwner, const QString &targetOwner,
                                QString *error) {
    // Only pairs come back: a value whose variable and class the target doesn't have is no row
    // here and stays with its source definition.
    const auto values =
        edb().query(u"SELECT v.Id,t.Id FROM z9prfi v JOIN z9prof s ON s.Id=v.Id_Field AND s.Id2=? "
                    "JOIN z9prof t ON t.Id2=? AND t.Var=s.Var AND t.FClass=s.FClass WHERE v.Id2=?"_s,
                    {sourceOwner, targetOwner, record});
    bool allSent = values != nullptr;
    for (int row = 0; values && row < values->rowCount(); ++row) {
        const QString id = values->text(row, 0);
        // Unlike the copying above, this goes on after a failure. The call stands on the right of
        // &=, so it is made for each row, and a single refusal is enough for the result false.
        allSent &= VarnekCom::SendChange(u"Upd PrFi "_s + id,
                                         ChangeRecord::update(u"PrFi"_s)
                                             .setKey(u"Id_Field"_s, values->text(row, 1))
                                             .set(u"Id_Mod"_s, program().person.Id)
                                             .set(u"Modified"_s, VarnekUtiCommon::GetNowStamp())
                                             .where(u"Id"_s, id),
                                         error);
    }
    return allSent;
}
