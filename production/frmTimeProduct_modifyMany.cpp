// The selected productions take the product, the order and the user-defined fields of the entries. Each is
// changed by itself: those before one that fails stay changed.
#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mtp2.h"
#include "production/frmTimeProduct.h"
#include "production/productionChange.h"

using namespace Qt::StringLiterals;

namespace {

// Which of the three the run changes. A flag is true when at least one selected record differs
// from the entries in it and the answer to the question left it standing.
struct Wanted {
    bool product = false;
    bool order = false;
    bool fields = false;
};

// Nothing when there is nothing to change, or the person doesn't want to.
std::optional<Wanted> confirmed(Wanted wanted) {
    // Without a difference no question appears; the caller gets the same empty result as after a
    // refusal.
    if (!wanted.product && !wanted.order && !wanted.fields)
        return {};
    const bool changesRecords = wanted.product || wanted.order;
    // Here "No" is a choice of its own: it drops the fields and keeps product and order, and only
    // "Cancel" ends the run. With one kind of change, below, "No" ends it.
    if (wanted.fields && changesRecords) {
        const int answer = VarnekLan::ShowMessage(u"FieldsChangeResultOrder"_s);
        wanted.fields = answer != VarnekLan::No;
        return answer == VarnekLan::Cancel ? std::nullopt : std::optional(wanted);
    }
    const int answer = VarnekLan::ShowMessage(wanted.fields ? u"FieldsChange"_s : u"FieldsNoChange"_s);
    return answer == VarnekLan::No ? std::nullopt : std::optional(wanted);
}

// With nothing typed the comparison is not made at all.
bool fieldsDiffer(const ListedProduction &record, const FieldAnswers &typed) {
    return !typed.isEmpty() && modFields::HaveWatchedValuesChanged(u"PrFi"_s, record.Id, typed, {});
}

// Where some record differs from the entries, and the person wants it changed. The order may be that of only
// one of them: it counts when it was typed, or nothing else was.
std::optional<Wanted> wantedChanges(const QList<ListedProduction> &records, const QString &product,
                                    const ui::TextBox &order, const FieldAnswers &typed) {
    Wanted wanted;
    for (const ListedProduction &record : records) {
        // An empty product box never counts as a difference, so it can't wipe the product of a
        // record.
        wanted.product |= !product.isEmpty() && record.Id_Prod != product;
        // Written with || and not |=, so that the fields are compared no further once one record
        // differs.
        wanted.fields = wanted.fields || fieldsDiffer(record, typed);
    }
    // Records of orders A and B, the box showing A untouched: if fields were typed, B keeps its
    // order. If nothing was typed and the product is the same, B differs from the box and the
    // order is what changes.
    if (ShownTexts::isTyped(&order) || (typed.isEmpty() && !wanted.product))
        wanted.order = std::ranges::any_of(
            records, [&](const ListedProduction &record) { return record.PN != order.text(); });
    return confirmed(wanted);
}

// What was typed, over the record's own values: those of other fields stay as they are.
ChangedFields withTyped(const FieldAnswers &typed, const ChangedProduction &change, const QString &standard) {
    // It needs a name: it must live until the result is built, across all changes below to the
    // field set that the panel uses too.
    const modFields::KeepFieldSet panel;
    modFields::PrepareOwnerFields({.owner = change.after.Id_Prod,
                                   .owner2 = standard,
                                   .record = change.after.Id,
                                   .machine = change.after.Machine()});
    modFields::ClearFieldSetStack(); // it has the panel's record
    // A field without an answer keeps the text that was prepared for it.
    for (Field &field : modFields::fields())
        field.ValueTexts = modFields::answerFor(field, typed).value_or(field.ValueTexts);
    return CurrentFieldsFor(change.after, change.before);
}

} // namespace

// Product and fields of its new order. False: the person has left.
bool frmTimeProduct::takeOverFromOrder(const ListedProduction &record, const QString &timeUsage,
                                       ChangedProduction &change) {
    bool hasLeft = false;
    // Only here can hasLeft become true. Scrap, rework and a record that has this order already
    // pass without a question.
    if (m_machine.LimProdToSche != 0 && change.prodType == modMain::GoodProduct &&
        record.PN != change.after.PN)
        change.fields =
            ChangeOrderFields(record, timeUsage, record.DateTime(), change.before.Qt == 0, hasLeft);
    // The order's product replaces the one set by the caller, which therefore looks up the
    // standard only after this call.
    if (change.fields) {
        change.after.Id_Prod = txtProductId->text(); // the order's
        change.prodType = BytProdType;
    }
    return !hasLeft;
}

// Each order that gets these pieces is asked about once, at the first of them.
bool frmTimeProduct::mayCountForOrders(QList<ListedProduction> records,
                                       const std::optional<QString> &newOrder) {
    // Sorts its own copy by time, so that the first record met of each order is its earliest; the
    // caller's list keeps its order.
    std::ranges::sort(records, {}, &Tspr::MachDate);
    QStringList settled;
    return std::ranges::all_of(records, [&](const ListedProduction &record) {
        const QString orderId = newOrder.value_or(record.PN);
        // Without a new order, a record that has the product already adds nothing to its order.
        // Records of A, A and B with another product lead to two questions, three records for one
        // new order to a single one.
        const bool staysSame = !newOrder && record.Id_Prod == txtProductId->text();
        if (staysSame || settled.contains(orderId))
            return true;
        settled << orderId;
        return mayCountForOrder(orderId, record.DateTime());
    });
}

void frmTimeProduct::modifyMany(const QList<ListedProduction> &records) {
    if (m_fields.ValidateFieldValue() || m_fields.BringsBackMandatoryValue({}))
        return;
    const QString product = txtProductId->text();
    const QString orderId = txtPN->text();
    const FieldAnswers typed = modFields::enteredAnswers();
    const auto wanted = wantedChanges(records, product, *txtPN, typed);
    // Whatever can be refused for the whole selection is asked before the first record is written.
    if (!wanted || (wanted->order && tellLostOrder()))
        return;
    if ((wanted->order || wanted->product) &&
        !mayCountForOrders(records, wanted->order ? std::optional(orderId) : std::nullopt))
        return;

    QString firstChanged;
    qsizetype saved = 0;
    bool isOutdated = false;
    for (const ListedProduction &record : records) {
        ChangedProduction change{.prodTypeBefore = record.prodType,
                                 .prodType = wanted->product ? BytProdType : record.prodType,
                                 .isReported = isReportedToErp(),
                                 .evenIfRefused = false};
        // Reads the record as it is stored now into change.before. One that is no longer as listed
        // ends the run.
        if (const Present present = readPresent(record, change.before); present != Present::AsListed) {
            isOutdated = present == Present::Changed;
            break;
        }
        // Starts as a copy, so whatever isn't wanted keeps its stored value.
        Tspr &after = change.after = change.before;
        if (wanted->product)
            after.Id_Prod = product;
        const QString timeUsage = TimeUsageForStandards(StrId_Process, record.DateTime());
        // The correction looks at the new product, which must be set by now.
        after.PN =
            wanted->order ? orderId : OrderAsCorrected(change.before, after.Id_Prod, record.DateTime());
        if (wanted->order && !takeOverFromOrder(record, timeUsage, change))
            break;
        const QString standard = Mtp2::GetId(StrId_Process, timeUsage, after.Id_Prod, record.DateTime());
        const bool takesTyped = wanted->fields && fieldsDiffer(record, typed);
        // Fields that came with the order are not overwritten. A record that only gets another
        // product passes no answers, and so keeps its own values in the fields of the new one.
        if (!change.fields && (takesTyped || after.Id_Prod != record.Id_Prod))
            change.fields = withTyped(takesTyped ? typed : FieldAnswers(), change, standard);
        if (!CountAnew(change, m_calculation, change.fields.has_value()))
            continue;
        const ChangeResult result = RewriteProduction(change);
        if (result == ChangeResult::RefusedByErp)
            break;
        if (result == ChangeResult::NotChanged)
            continue;
        ++saved;
        // The selection has no fixed order, so the earliest changed time is searched for; what is
        // told below starts there.
        if (firstChanged.isEmpty() || record.DateTime() < firstChanged)
            firstChanged = record.DateTime();
        if (change.prodType == modMain::GoodProduct &&
            (change.fields || after.Id_Prod != change.before.Id_Prod))
            propagate(after, standard, u"(3)"_s);
    }
    if (!firstChanged.isEmpty()) {
        tellChanged(firstChanged);
        startAnew();
    }
    // With three selected and one skipped, saved is 2 and the list is only read again. Where the
    // person leaves at the first record, nothing is.
    if (saved == records.size())
        showStored([this] { reload(); });
    else if (isOutdated || saved > 0)
        reload();
}
