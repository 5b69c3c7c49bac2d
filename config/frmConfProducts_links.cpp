// Saving products, and what belongs to the chosen one: relations, fields, documents.
#include "app/areaDialogs.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "config/frmConfFields.h"
#include "config/frmConfProducts.h"
#include "consumption/frmConfCons.h"
#include "consumption/frmConfConsAssign.h"
#include "core/ui/pictures.h"
#include "data/fields/fieldChanges.h"
#include "data/order/productTypes.h"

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
        *reason = usersOf::refusal(u"EProduct"_s, gone.Id, users);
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
        if (mayLink())
            screens().showMaterials({.product = chosen()->Id, .edit = true, .returnTo = this});
    });
    pressed(cmdFields, [this] {
        if (mayLink())
            the<frmConfFields>().ShowIt(this, frmConfFields::Product, {chosen()->Id});
    });
    pressed(cmdConsTarget, [this] {
        if (mayLink())
            the<frmConfConsAssign>().ShowIt(this, {ConsumptionOwner::Product, chosen()->Id});
    });
    pressed(cmdConsTheoric, [this] {
        if (mayLink())
            the<frmConfCons>().ShowIt(this, {ConsumptionOwner::Product, chosen()->Id});
    });
    cmdPaste->setEnabled(false); // until something is copied
}

bool frmConfProducts::mayLink() {
    if (!chosen()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return false;
    }
    return chosen()->storedId == chosen()->Id || (save() && chosen());
}

void frmConfProducts::copyRelations() {
    if (!mayLink())
        return;
    const ui::WaitCursor wait(this);
    try {
        Copy copy{.fields =
                      record::load<ProF>({.table = u"ProF"_s, .where = u"Id2="_s + sqlText(chosen()->Id)}),
                  .relations = {}};
        requireAnswer();
        copy.relations = recipeOf(*chosen());
        m_copy = std::move(copy);
    } catch (const RunTimeError &) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    cmdPaste->setEnabled(true);
}

// Scrap and rework have the good product as their input: that ties them to it, and is no recipe. Those that
// machines use for any product have many.
QList<Prpr> frmConfProducts::recipeOf(const Product &product) {
    QList<Prpr> recipe =
        record::load<Prpr>({.table = u"PrPr"_s, .where = u"Id_Prod1="_s + sqlText(product.Id)});
    requireAnswer();
    if (product.ProdType == modMain::GoodProduct)
        return recipe;
    if (isReserved(product.Id))
        recipe.removeIf([](const Prpr &relation) { return relation.IO == Prpr::Input; });
    else if (const auto tie = std::ranges::find(recipe, quint8(Prpr::Input), &Prpr::IO); tie != recipe.end())
        recipe.erase(tie);
    return recipe;
}

// In place of the product's inputs and outputs; of the fields it gets those that it lacks.
void frmConfProducts::pasteRelations() {
    if (!m_copy || !mayLink())
        return;
    const QString target = chosen()->Id;
    QList<Prpr> replaced;
    try {
        if (!m_copy->relations.isEmpty())
            replaced = recipeOf(*chosen());
    } catch (const RunTimeError &) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    if (!replaced.isEmpty() && VarnekLan::ShowMessage(u"RecipeReplaceConfirm"_s, target) != VarnekLan::Yes)
        return;
    const ui::WaitCursor wait(this);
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
            for (const Prpr &relation : std::as_const(replaced)) {
                if (!VarnekCom::SendChange(u"Del PrPr"_s,
                                           ChangeRecord::remove(u"PrPr"_s)
                                               .where(u"Id_Prod1"_s, target)
                                               .where(u"IO"_s, relation.IO)
                                               .where(u"Id_Prod2"_s, relation.Id_Prod2),
                                           &reason))
                    return false;
            }
            for (Prpr relation : m_copy->relations) {
                relation.Id_Prod1 = target;
                if (relation.Id_Prod2 != target && !relation.Create(&reason)) // nothing is made of itself
                    return false;
            }
            return true;
        },
        &reason);
    if (!isStored)
        record::tellRefused(VarnekLan::TranslateText(u"cmdProducts"_s), reason);
}
