// Saving products, and what belongs to the chosen one: relations, fields, documents.
#include "app/areaDialogs.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "config/frmConfFields.h"
#include "config/frmConfProducts.h"
#include "core/ui/pictures.h"
#include "data/fields/fieldChanges.h"

using namespace Qt::StringLiterals;

// --- Saving

bool frmConfProducts::storeRecords(QString &reason) {
    if (!ConfigurationOf::storeRecords(reason))
        return false;
    modGUI_Uti::ReadAreasAgain({});
    return true;
}

// What belongs to a product with another code goes along.
bool frmConfProducts::insert(const Product &added, QString *reason) {
    return ConfigurationOf::insert(added, reason) &&
           (!added.isRenamed() ||
            (moveLinks(u"PrPr"_s, u"Id_Prod1"_s, added, reason) && moveFields(added, reason)));
}

// Somebody may have begun to use it meanwhile.
bool frmConfProducts::remove(const Product &gone, QString *reason) {
    if (const QString users = whatNeeds(gone.Id); !users.isEmpty()) {
        *reason = VarnekLan::GetMessageText(u"DELREFERENCE"_s,
                                            VarnekLan::TranslateText(u"EProduct"_s) + u' ' + gone.Id, users);
        return false;
    }
    return removeLinks(gone.Id, reason) && ConfigurationOf::remove(gone, reason);
}

// Another product that was given the code of a deleted one has none of its belongings.
bool frmConfProducts::update(const Change &change, QString *reason) {
    return (!change.now.storedId.isEmpty() || removeLinks(change.now.Id, reason)) &&
           ConfigurationOf::update(change, reason);
}

bool frmConfProducts::removeLinks(const QString &product, QString *reason) const {
    return Prpr::DeletePrPr(product, reason) && modFields::DeleteOwnerFieldDefs(product, tableName(), reason);
}

// --- What belongs to the chosen one

void frmConfProducts::connectLinks() {
    const auto pressed = [this](TarskButton *button, auto action) {
        connect(button, &TarskButton::clicked, this, action);
    };
    pressed(cmdSel, [this] { modMain::SelectDocumentURL(txtURL, cdi1); });
    pressed(cmdURL, [this] { modMain::ShowURLs(txtURL->text(), {.record = txtId->text()}, cmdURL); });
    pressed(cmdCopy, &frmConfProducts::copyRelations);
    pressed(cmdPaste, &frmConfProducts::pasteRelations);
    pressed(cmdIO, [this] {
        if (isReadyToLink())
            openIfThere(screens().showMaterials,
                        Screens::MaterialsRequest{.product = chosen()->Id, .edit = true, .returnTo = this});
    });
    pressed(cmdFields, [this] {
        if (isReadyToLink())
            the<frmConfFields>().ShowIt(this, frmConfFields::Product, {chosen()->Id});
    });
    for (TarskButton *consumption : {cmdConsTarget, cmdConsTheoric})
        pressed(consumption,
                [this] { VarnekLan::ShowMessage(chosen() ? u"ScreenComesLater"_s : u"SelectInGrid"_s); });
    cmdPaste->setEnabled(false); // until something is copied
}

bool frmConfProducts::isReadyToLink() {
    if (!chosen()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return false;
    }
    return chosen()->storedId == chosen()->Id || save();
}

void frmConfProducts::copyRelations() {
    if (!isReadyToLink())
        return;
    const ui::WaitCursor wait(this);
    const QString id = sqlText(chosen()->Id);
    Copy copy{.fields = record::load<ProF>({.table = u"ProF"_s, .where = u"Id2="_s + id}),
              .relations = record::load<Prpr>({.table = u"PrPr"_s, .where = u"Id_Prod1="_s + id})};
    if (!wasAnswered()) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    m_copy = std::move(copy);
    cmdPaste->setEnabled(true);
}

// In place of the product's inputs and outputs; of the fields it gets those that it lacks.
void frmConfProducts::pasteRelations() {
    if (!m_copy || !isReadyToLink())
        return;
    const ui::WaitCursor wait(this);
    const QString target = chosen()->Id;
    QString reason;
    const bool isStored = runInTransaction(
        [&] {
            const QStringList known = columnTexts(
                {.table = u"ProF"_s, .fields = u"Var"_s, .where = u"Id2="_s + sqlText(target)}, "Var");
            requireAnswer();
            int order = int(known.size());
            for (const ProF &field : m_copy->fields) {
                if (!known.contains(field.Var, Qt::CaseInsensitive) &&
                    modFields::CopyFieldDef(field, target, order++).isEmpty())
                    return false;
            }
            if (!Prpr::DeletePrPr(target, &reason))
                return false;
            for (Prpr relation : m_copy->relations) {
                relation.Id_Prod1 = target;
                if (relation.Id_Prod2 != target && !relation.Create(&reason)) // nothing is made of itself
                    return false;
            }
            return true;
        },
        &reason);
    if (!isStored)
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"cmdProducts"_s), reason);
}
