// The products of a machine or of the plant as choices, and their creation and removal on a machine.
#include "app/frmSelect.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "data/machine/Mtp2.h"
#include "data/machine/productStandards.h"
#include "data/order/Prpr.h"
#include "data/order/productTypes.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// In these relations the scrap or rework is Id_Prod1 and the product it comes from is Id_Prod2,
// both under IO Input.
QStringList relatives(const QString &product) {
    QStringList ids;
    for (const Prpr &relation :
         record::load<Prpr>({.table = u"PrPr"_s,
         .where = u"Id_Prod2="_s + sqlText(product) + u" AND IO="_s + QString::number(Prpr::Input)}))
        ids << relation.Id_Prod1;
    return ids;
}

// Scrap that other products have, too, is still needed.
bool hasOneSource(const QString &bad) {
    const EdbRows rows(
        {.table = u"PrPr"_s,
         .fields = u"Id_Prod2"_s,
         .where = u"Id_Prod1="_s + sqlText(bad) + u" AND IO="_s + QString::number(Prpr::Input)});
    // A failed query counts as no, so without an answer the scrap keeps its standards.
    return !rows.failed() && rows.count() <= 1;
}

bool isMadeAnywhere(const QString &product) {
    // The product is the third part of the id: from M1-0-P7-S the inner call keeps M1-0-P7, and
    // the outer one takes P7.
    const EdbRows rows({.table = u"MTP2"_s,
                        .fields = u"Id"_s,
                        .where = u"SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',3),'-',-1)="_s + sqlText(product),
                        .limit = 1});
    // A failed query counts as yes, and removeProduct then leaves the relations alone.
    return bool(rows) || rows.failed();
}

QString refused(const QString &what) {
    return VarnekLan::GetMessageText(u"3"_s, VarnekLan::TranslateText(u"Update"_s), what);
}

// Tries a step of a transaction and says which table refused.
bool stored(bool done, const char *table, QString &error) {
    // The caller's step has filled error before this runs, since arguments are evaluated first.
    // The reason is kept behind the name of the table, and returning done lets a chain of && stop
    // at the first refusal.
    if (!done)
        error = refused(record::inWords(QLatin1StringView(table)) +
                        (error.isEmpty() ? QString() : u": "_s + error));
    return done;
}

std::optional<QString> askForNew(const QString &promptKey, int longest, bool isId) {
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = VarnekLan::TranslateText(promptKey),
         .title = VarnekLan::TranslateText(u"ConfNewResult"_s),
         .type = isId ? VarnekUtiCommon::TextValue : VarnekUtiCommon::FreeTextValue,
         .mandatory = true,
         .maxLength = longest,
         .isId = isId});
    // No value means cancelled, which the callers take as the end of the whole creation.
    return answer.cancelled ? std::nullopt : std::optional(answer.text);
}

} // namespace

void frmSelect::ChoicesBuildProd(const Chooser &chooser, const Products &products) {
    m_products = products;
    // The moment is fixed once, so that looking up, creating and removing standards later all
    // refer to the same time, however long the dialog stays open.
    if (m_products.dateTime.isEmpty())
        m_products.dateTime = VarnekUtiCommon::GetNowStamp();
    m_chooser = Chooser(chooser);
    fillProducts();
    // The text is left out only when a machine is given, showAll is set and filter is not.
    const bool filtersByText = products.filter || products.machine.isEmpty() || !products.showAll;
    showProducts(filtersByText ? products.text : QString());
}

// What is kept of earlier answers makes this quick; it ends when products or standards change.
void frmSelect::fillProducts() {
    const Products &wanted = m_products;
    const QString &language = program().person.Lang;
    // This throws away all levels, so each refill starts at the top with an empty list.
    begin(ProductList, u"Product"_s);
    QList<MachineProduct> products;
    if (!wanted.machine.isEmpty()) {
        products = Mtp2::ProductsToChoose(wanted.machine, wanted.timeUsage, wanted.dateTime, wanted.type,
                                          language, wanted.refresh);
        if (wanted.onlyRelated) {
            const QStringList related = relatives(wanted.text);
            products.removeIf([&](const MachineProduct &product) { return !related.contains(product.Id); });
        }
    } else {
        const Prod::Filter filter = {
            .type = wanted.type, .ids = wanted.showAll ? QString() : wanted.text, .language = language};
        products = wanted.onlyWithStandards
                       ? Prod::LoadForSelectionFiltered({.line = wanted.line, .person = program().person.Id},
                                                        filter, wanted.refresh)
                       : Prod::LoadForSelectionNotFiltered(filter);
    }
    // An empty list can also mean that the server did not answer. The text about a missing type
    // appears only when that is ruled out, and a search for all types is worded as one for good
    // products.
    if (products.isEmpty() && !VarnekUti::TellUnanswered({}) && !wanted.machine.isEmpty()) {
        const int type = wanted.type == Prod::AllTypes ? int(modMain::GoodProduct) : wanted.type;
        lblNothing->setCaption(VarnekLan::GetMessageText(u"NoProductOfType"_s, modMain::GetProdTypeText(type),
                                                         VarnekLan::TranslateText(u"cmdProducts"_s),
                                                         VarnekLan::TranslateText(u"MEPRelations"_s)));
    }
    for (const MachineProduct &product : std::as_const(products))
        AddToChoices({.id = product.Id,
                      .description = product.Desc,
                      .colorRole = modCommon::ProductStateColorRole(product.ProdType),
                      .mayBeRemoved = product.DisallowConf == 0});
}

// A text that no product has, such as the good product when its scrap is chosen, would hide them all. Who has
// chosen one already looks for another.
void frmSelect::showProducts(const QString &filter) {
    txtSel->setText(filter);
    filterChoices(false);
    // All choices are compared, not only those that passed, and without regard to case: the text
    // p7 counts as chosen when P7 is in the list. The filter is then emptied and everything shown.
    const bool isChosen = std::ranges::any_of(level().choices, [&](const Choice &choice) {
        return choice.id.compare(filter, Qt::CaseInsensitive) == 0;
    });
    const bool finds = !isChosen && !level().shown.isEmpty();
    if (!finds) {
        txtSel->setText({});
        filterChoices(false);
    }
    ShowIt(m_chooser, {.option = m_products.option,
                       .machine = m_products.machine,
                       .takeOnlyOne = m_products.takeOnlyOne,
                       .filter = finds ? filter : QString()});
}

void frmSelect::refreshProducts() {
    // Without this, fillProducts could get the list from before the change.
    modGUI_Uti::ClearMachineProductsCache();
    m_products.filter = false;
    // Otherwise a list with one product left would be answered at once, although the person was
    // only editing it. The relation filter goes as well, so that the list shows every product of
    // the machine.
    m_products.takeOnlyOne = false;
    m_products.onlyRelated = false;
    fillProducts();
    showProducts({});
}

void frmSelect::createProduct() {
    const std::optional<QString> code = askForNew(u"Code"_s, 20, true);
    if (!code)
        return;
    const QString &language = program().person.Lang;
    Prod product;
    const bool isKnown = edb().ExistsRecordById(u"Prod"_s, *code);
    // A missing record and a missing answer both come back as false; only the first may lead to a
    // new product.
    if (!isKnown && !wasAnswered())
        return void(VarnekLan::ShowMessage(u"79"_s, refused(record::inWords(u"Prod"_s))));
    // A second standard would take the place of the one that has its cycle time.
    if (isKnown &&
        !Mtp2::GetId(m_products.machine, m_products.timeUsage, *code, m_products.dateTime).isEmpty())
        return void(VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"EProduct"_s)));
    if (!isKnown) {
        const std::optional<QString> description = askForNew(u"lblDescription"_s, 100, false);
        if (!description)
            return;
        product.Id = *code;
        product.setDescription(language, *description);
        // A product created from a list of all types becomes type 0, a good one.
        product.ProdType = m_products.type == Prod::AllTypes ? 0 : quint8(m_products.type);
        product.Equiv = 1;
        product.Weight = 1;
    }
    const ui::WaitCursor wait(this);
    const QString present =
        modMain::GetMachineActiveProduction(m_products.machine, modMain::PresentStamp(m_products.machine))
            .Id_Prod;
    // New scrap or rework is tied to what the machine is making now. The relation is stored only
    // for such a product and only while something is in production.
    const Prpr relation = {.Id_Prod1 = *code, .IO = Prpr::Input, .Id_Prod2 = present, .Qt = 1};
    const bool isBad = isKnown ? Prod::GetType(*code) != 0 : product.ProdType != 0; // scrap or rework of it
    QString error;
    const bool done = runInTransaction(
        [&] {
            // The order matters: the product must exist before the standard and the relation that
            // name it. The first step that fails ends the chain, and its error is shown.
            return (isKnown || stored(product.Insert(false, &error), "Prod", error)) &&
                   stored(
                       !modMain::EnsureStandard(m_products.machine, u"0"_s, *code, m_products.dateTime, error)
                            .isEmpty(),
                       "MTP2", error) &&
                   (!isBad || present.isEmpty() || stored(relation.Create(&error), "PrPr", error));
        },
        &error);
    done ? refreshProducts() : void(VarnekLan::ShowMessage(u"79"_s, error));
}

// With a good product the scrap and rework that only it has go, too. What other machines need of its
// relations stays.
bool frmSelect::removeProduct(const QString &product, QString &error) {
    const Products &list = m_products;
    const auto removeStandards = [&](const QString &id) {
        QString removed;
        while (true) { // older versions would come into force again
            // GetId gives the standard in force at the list's time. Deleting it can bring an older
            // one forward, so the loop runs until none is left. If the same id comes back after
            // its deletion, the loop gives up instead of running for ever.
            const QString standard = Mtp2::GetId(list.machine, list.timeUsage, id, list.dateTime);
            if (standard.isEmpty() || standard == removed)
                return standard.isEmpty();
            // The id is taken apart at its hyphens: the second part, and everything from the
            // fourth part on, so hyphens within that last piece are kept.
            if (Mtp2::Delete(list.machine, standard.section(u'-', 1, 1), id, standard.section(u'-', 3)) !=
                Mtp2::Deleted)
                return false;
            removed = standard;
        }
    };
    if (Mtp2::GetId(list.machine, list.timeUsage, product, list.dateTime).isEmpty())
        return false;
    const bool isGood = Prod::GetType(product) == 0;
    return runInTransaction(
        [&] {
            // Types 1 and 2 are scrap and rework. For a product that is not good itself the list
            // is empty, and only its own standards go.
            for (const int type : {1, 2}) {
                const QStringList related = isGood ? Prpr::ProdBadRel(product, type) : QStringList();
                for (const QString &bad : related) {
                    // Scrap that still has another source is passed over, which is no failure; a
                    // standard that cannot be removed ends the whole removal.
                    if (hasOneSource(bad) && !stored(removeStandards(bad), "MTP2", error))
                        return false;
                }
            }
            // The search for other standards has to come after the removal, or it would find the
            // very ones that are about to go. As long as some machine still has one, the relations
            // stay.
            return stored(removeStandards(product), "MTP2", error) &&
                   (isMadeAnywhere(product) ||
                    stored(Prpr::Delete(product, isGood ? Prpr::WithRelated : Prpr::OfProduct, &error),
                           "PrPr", error));
        },
        &error);
}
