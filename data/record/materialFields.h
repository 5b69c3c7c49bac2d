// Asks for the user-defined fields of what goes into a production and comes out of it, and for the product
// codes of materials that must be confirmed.
#pragma once
#include "data/fields/newFieldValues.h"
#include "data/order/productTypes.h"
#include "data/record/modIO.h"

namespace modGUI_Uti {

struct MaterialQuestion {
    enum Source {
        Stored = 0,         // those of the record, else the relations of the product
        Given = 1,          // `inputs` and `outputs`
        Confirmed = 2,      // as stored, but products as confirmed
        ConfirmedAgain = 3, // the same, asking for each again
    };
    QString record;
    QString product;
    QString machDate; // machine and stamp of the new record
    int source = Stored;
    QList<IORecordWithFieldValues> inputs;
    QList<IORecordWithFieldValues> outputs;
    QList<IORecordWithFieldValues> confirmed;
    QString reference;          // see tsio::LoadOptions
    bool resetGenerics = false; // forget the values that fields inherit
    QString language;
    modFieldsGen::NewValuesRequest fields; // how they are asked for; owner, kind and title are set here
};
struct Materials {
    QList<IORecordWithFieldValues> inputs;
    QList<IORecordWithFieldValues> outputs;
    std::optional<double> pieces; // made by the record that they were read from
};
// False: the operator cancelled; nothing comes back then.
bool AskMaterialFields(const MaterialQuestion &question, Materials &materials);

// Of one material. direction: Prpr::Input or Output.
bool AskProductFields(const QString &product, int direction, const QString &machDate,
                      const modFieldsGen::NewValuesRequest &how, modFieldsGen::EnteredValues &values);
// The operator types or scans the product. Nothing when the operator leaves.
std::optional<QString> FindProductByCode(const QString &expected, const QString &language,
                                         int type = modMain::NoProduct);

} // namespace modGUI_Uti
