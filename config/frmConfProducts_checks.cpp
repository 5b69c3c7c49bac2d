// What is wrong with an entry, and what a product can't be deleted or renamed for.
#include "comm/CommPort.h"
#include "config/frmConfProducts.h"
#include "core/db/requireAnswer.h"
#include "core/ui/gridBars.h"
#include "data/order/productTypes.h"

using namespace Qt::StringLiterals;

// Machines without products of their own for it count bad pieces under these.
static bool isReserved(const QString &product) {
    return product == u"PRODUCT" || product == u"REWORK" || product == u"SCRAP";
}

bool frmConfProducts::isRight(Product &typed, const Product *former) const {
    takeInCapitals(typed);
    static_cast<Targets &>(typed) = m_targets;
    static_cast<Descriptions &>(typed) = m_descriptions;
    if (!former)
        typed.fillOthers(cmbLang->text(), m_shownRow < 0 ? Descriptions() : Descriptions(list()[m_shownRow]));
    VarnekUtiCommon::IsValidValue(typed.Url, VarnekUtiCommon::PairListValue); // as it is stored
    // What only looks rounded keeps its seconds.
    constexpr float secondsOfDay = 86400;
    const Product before = former ? *former : newRecord();
    if (typed.replacementDays != before.replacementDays)
        typed.Replacement = typed.replacementDays * secondsOfDay;
    if (typed.expirationDays != before.expirationDays)
        typed.Expiration = typed.expirationDays * secondsOfDay;
    if (!checkTexts(typed, former))
        return false;
    if (typed.ProdType > modMain::Rework)
        return refuse(cmbProdType, u"NOTEMPTY"_s);
    if (!former || typed.Id == former->Id)
        return true;
    // Two products can't exchange their codes in one step.
    if (typed.Id != typed.storedId && isStored(typed)) {
        modGUI_Uti::SafeSetFocus(txtId);
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"EProduct"_s));
        return false;
    }
    return !isStored(*former) || !isNeeded(former->Id);
}

bool frmConfProducts::checkTexts(const Product &typed, const Product *former) const {
    if (isReserved(typed.Id) && !(former && former->Id == typed.Id))
        return refuse(txtId, u"CodReserved"_s);
    if (txtDescription->text().trimmed().isEmpty())
        return refuse(txtDescription, u"NOTEMPTY"_s);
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
    if (!isStored(*chosen()) || !isNeeded(chosen()->Id))
        ConfigurationOf::deleteRecord();
}

bool frmConfProducts::isNeeded(const QString &product) const {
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

// What belongs to the products alone, their relations and fields, goes with them.
QString frmConfProducts::whatNeeds(const QString &product) const {
    struct Reference {
        QStringList name; // text keys
        QString table;
        QString product;
        QString shown = u"''"_s;
    };
    const auto part = [](int place) {
        return u"SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',%1),'-',-1)"_s.arg(place);
    };
    const Reference references[] = {
        {{u"Product"_s}, u"PrPr"_s, u"Id_Prod2"_s, u"Id_Prod1"_s},
        {{u"TheRelations"_s, u"Machine"_s, u"TimeUsage"_s, u"Product"_s}, u"MTP2"_s, part(3), u"Id"_s},
        {{u"TheRelations"_s, u"Machine"_s, u"Product"_s}, u"MaPr"_s, part(2), u"Id"_s},
        {{u"AutoCTask"_s}, u"CAPr"_s, u"Id_Prod"_s, u"Id_Caut"_s},
        {{u"Routes"_s}, u"Rout"_s, u"Id_Prod"_s, u"`Desc`"_s},
        {{u"ViewSchedule"_s}, u"Sche"_s, u"Id_Prod"_s, u"OrderId"_s},
        {{u"ViewSchedule"_s}, u"Sche_h"_s, u"Id_Prod"_s, u"OrderId"_s},
        {{u"TheMachines"_s}, u"Macs"_s, u"Id_Prod"_s, u"Id"_s},
        {{u"ImputProduct"_s}, u"TSPR"_s, u"Id_Prod"_s},
        {{u"ImputProduct"_s}, u"TSPR_h"_s, u"Id_Prod"_s},
        {{u"cmdIO"_s}, u"TSIO"_s, u"Id_Prod"_s},
        {{u"cmdIO"_s}, u"TSIO_h"_s, u"Id_Prod"_s},
        {{u"cmdStock"_s}, u"TSST"_s, u"Id_Prod"_s},
        {{u"cmdStock"_s}, u"TSSV"_s, u"Id_Prod"_s},
        {{u"PPMRelation"_s}, u"PrPg"_s, part(1), u"Id"_s},
        {{u"PPMRelation"_s}, u"Meas"_s, part(1), u"Id"_s},
        {{u"cmdConsTarget"_s}, u"CoPd"_s, part(1), u"Id"_s},
        {{u"cmdConsTheoric"_s}, u"CoMd"_s, part(1), u"Id"_s},
    };
    // What is deleted or renamed in the same step needs nothing any more.
    QStringList leaving{product};
    for (const Product &gone : changes().removed)
        leaving << gone.Id;
    constexpr int mostShown = 8;
    const QString wanted = u'=' + sqlText(product);
    QStringList questions;
    for (qsizetype i = 0; i < std::ssize(references); ++i) {
        const Reference &reference = references[i];
        const QString others = reference.table == u"PrPr"
                                   ? u" AND Id_Prod1 NOT IN ("_s + sqlTextList(leaving) + u')'
                                   : QString();
        questions << u"(SELECT "_s + QString::number(i) + u',' + reference.shown + u" FROM "_s +
                         sqlTable(reference.table) + u" WHERE "_s + reference.product + wanted + others +
                         u" LIMIT "_s + QString::number(mostShown + 1) + u')';
    }
    const auto found = edb().query(questions.join(u" UNION ALL "_s));
    requireAnswer();
    QList<std::pair<QString, QStringList>> users;
    for (int row = 0; found && row < found->rowCount(); ++row) {
        QStringList name;
        for (const QString &word : references[found->text(row, 0).toInt()].name)
            name << VarnekLan::TranslateText(word);
        QString title = name.takeFirst();
        if (!name.isEmpty())
            title += u' ' + name.join(u'-');
        if (users.isEmpty() || users.last().first != title)
            users.append({title, {}});
        QStringList &ids = users.last().second;
        if (const QString id = found->text(row, 1); !id.isEmpty() && !ids.contains(id))
            ids << id;
    }
    QStringList texts;
    for (auto &[title, ids] : users) {
        if (ids.size() > mostShown)
            ids = ids.first(mostShown) << u"..."_s;
        texts << (ids.isEmpty() ? title : title + u' ' + ids.join(u", "_s));
    }
    return texts.join(u"; "_s);
}
