// Asks for the user-defined fields of what goes into a production and comes out of it, and for the product
// codes of materials that must be confirmed.
#pragma once
#include "data/fields/newFieldValues.h"
#include "data/order/productTypes.h"
#include "data/record/usedMaterials.h"

namespace modGUI_Uti {

using Materials = modIO::MaterialLists;

struct MaterialQuestion {
    enum Source {
        Stored = 0,         // `stored`
        Given = 1,          // `inputs` and `outputs`
        Confirmed = 2,      // as stored, but each of `inputs` is the one of `confirmed` at its place
        ConfirmedAgain = 3, // as stored, asking for the products that must be confirmed
    };
    Materials stored; // what the pieces use; values that it comes with count as typed
    QString machDate; // machine and stamp of the new record
    int source = Stored;
    QList<IORecordWithFieldValues> inputs;
    QList<IORecordWithFieldValues> outputs;
    QList<IORecordWithFieldValues> confirmed;
    bool resetGenerics = false; // forget the values that fields inherit
    QString language;
    modFieldsGen::NewValuesRequest fields; // how they are asked for; owner, kind and title are set here
};
// False: the operator cancelled; nothing comes back then.
bool AskMaterialFields(const MaterialQuestion &question, Materials &materials);

// Of one material. direction: Prpr::Input or Output. With a record its values are proposed.
bool AskProductFields(const QString &product, int direction, const QString &machDate,
                      const modFieldsGen::NewValuesRequest &how, modFieldsGen::EnteredValues &values);
// The operator types or scans the product, which may be a bought one. Nothing when the operator leaves.
std::optional<QString> FindProductByCode(const QString &expected, const QString &language,
                                         int type = modMain::NoProduct);

} // namespace modGUI_Uti
