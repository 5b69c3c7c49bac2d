// What is wrong with an entry, and what a product can't be deleted or renamed for.
#include "comm/CommPort.h"
#include "config/frmConfProducts.h"
#include "core/db/requireAnswer.h"
#include "core/ui/gridBars.h"
#include "data/order/productTypes.h"

using namespace Qt::StringLiterals;

// Machines without products of their own for it count bad pieces under these.
bool frmConfProducts::isReserved(const QString &product) {
    return product == u"PRODUCT" || product == u"REWORK" || product == u"SCRAP";
}

bool frmConfProducts::mayStore(Product &typed, const Product *former) const {
    takeInCapitals(typed);
    static_cast<Targets &>(typed) = m_targets.targets();
    static_cast<Descriptions &>(typed) = m_descriptions;
    if (!former)
        fillOthers(typed, cmbLang, shown());
    VarnekUtiCommon::IsValidValue(typed.Url, VarnekUtiCommon::PairListValue); // as it is stored
    if (!checkTexts(typed, former))
        return false;
    if (typed.ProdType > modMain::Rework)
        return refuseMissing(cmbProdType);
    if (former && typed.ProdType != former->ProdType && !mayChangeType(*former))
        return false;
    if (!former || typed.Id == former->Id)
        return true;
    // Two products can't exchange their codes in one step.
    if (typed.Id != typed.storedId && isStored(typed)) {
        modGUI_Uti::SafeSetFocus(txtId);
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"EProduct"_s));
        return false;
    }
    return !isStored(*former) || !tellNeeded(former->Id);
}

// Quantities that were recorded would turn from good into bad ones, or back.
bool frmConfProducts::mayChangeType(const Product &former) const {
    if (!isStored(former))
        return true;
    try {
        if (!usersOf::isProduced(former.Id))
            return true;
        modGUI_Uti::SafeSetFocus(cmbProdType);
        VarnekLan::ShowMessage(u"ProductKeepsType"_s, former.Id);
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    }
    return false;
}

bool frmConfProducts::checkTexts(const Product &typed, const Product *former) const {
    if (isReserved(typed.Id) && !(former && former->Id == typed.Id))
        return refuse(txtId, u"CodReserved"_s);
    if (txtDescription->text().trimmed().isEmpty())
        return refuseMissing(txtDescription);
    for (const int language : chosenFirst(cmbLang)) {
        const QString code = cmbLang->list(language);
        const QString &text = typed.DescByLang(code);
        // What came from another system may stay.
        if (!CommPort::ForbiddenChars(text) || (former && former->DescByLang(code) == text))
            continue;
        cmbLang->setListIndex(language);
        txtDescription->setText(text);
        return refuse(txtDescription, u"CodOrDescrition"_s,
                      VarnekLan::TranslateText(u"IncorrectCharacter"_s) + CommPort::ForbiddenChars_String());
    }
    return true;
}

// --- What still needs it

void frmConfProducts::deleteRecord() {
    if (!isStored(*chosen()) || !tellNeeded(chosen()->Id))
        ConfigurationOf::deleteRecord();
}

bool frmConfProducts::tellNeeded(const QString &product) const {
    if (isReserved(product))
        return !refuse(txtId, u"CodReserved"_s);
    const ui::WaitCursor wait(const_cast<frmConfProducts *>(this));
    try {
        const QString users = whatNeeds(product);
        if (!users.isEmpty())
            VarnekLan::ShowMessage(u"DELREFERENCE"_s,
                                   VarnekLan::TranslateText(u"EProduct"_s) + u' ' + product, users);
        return !users.isEmpty();
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return true;
    }
}

QString frmConfProducts::whatNeeds(const QString &product) const {
    QStringList leaving;
    for (const Product &gone : changes().removed)
        leaving << gone.Id;
    return usersOf::product(product, leaving);
}
