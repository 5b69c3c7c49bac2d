// The selected productions take the product, the order and the user-defined fields of the entries. Each is
// changed by itself: those before one that fails stay changed.
#include "core/common/Regional.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mtp2.h"
#include "data/record/productionRegistration_steps.h"
#include "production/frmTimeProduct.h"
#include "production/productionChange.h"

using namespace Qt::StringLiterals;

namespace {

struct Wanted {
    bool product = false;
    bool order = false;
    bool fields = false;
};

// Nothing when there is nothing to change, or the person doesn't want to.
std::optional<Wanted> confirmed(Wanted wanted) {
    if (!wanted.product && !wanted.order && !wanted.fields)
        return {};
    const bool changesRecords = wanted.product || wanted.order;
    if (wanted.fields && changesRecords) {
        const int answer = VarnekLan::ShowMessage(u"FieldsChangeResultOrder"_s);
        wanted.fields = answer != VarnekLan::No;
        return answer == VarnekLan::Cancel ? std::nullopt : std::optional(wanted);
    }
    const int answer = VarnekLan::ShowMessage(wanted.fields ? u"FieldsChange"_s : u"FieldsNoChange"_s);
    return answer == VarnekLan::No ? std::nullopt : std::optional(wanted);
}

bool fieldsDiffer(const ListedProduction &record) {
    return !modFields::fields().isEmpty() && modFields::HaveStoredValuesChanged(u"PrFi"_s, record.id);
}

// Where some record differs from the entries, and the person wants it changed.
std::optional<Wanted> wantedChanges(const QList<ListedProduction> &records, const QString &product,
                                    const QString &orderId) {
    Wanted wanted;
    for (const ListedProduction &record : records) {
        wanted.product |= !product.isEmpty() && record.product != product;
        wanted.order |= record.orderId != orderId;
        wanted.fields = wanted.fields || fieldsDiffer(record);
    }
    return confirmed(wanted);
}

std::optional<ChangedFields> enterFields(const QString &machine, const Tspr &record, const QString &standard,
                                         bool isEmpty) {
    modFieldsGen::NewValuesRequest request;
    request.owner = record.Id_Prod;
    request.owner2 = standard;
    request.record = record.Id;
    request.machine = machine;
    request.machDate = record.MachDate;
    request.inherits = true;
    request.force = true;
    request.isConfirmed = true;
    request.skipsOrderFields = isEmpty;
    return EnterFieldsAnew(request);
}

} // namespace

void frmTimeProduct::modifyMany(const QList<ListedProduction> &records) {
    if (m_fields.ValidateFieldValue() || m_fields.HasEmptyMandatoryField())
        return;
    const QString product = txtProductId->text();
    const QString orderId = txtPN->text();
    const auto wanted = wantedChanges(records, product, orderId);
    if (!wanted)
        return;

    QString firstChanged;
    bool isGone = false;
    for (const ListedProduction &record : records) {
        ChangedProduction change{.prodTypeBefore = record.prodType,
                                 .prodType = wanted->product ? BytProdType : record.prodType,
                                 .isReported = isReportedToErp(),
                                 .changesMovements = false};
        if (!change.before.GetRecord(record.id)) {
            isGone = wasAnswered(); // somebody has deleted it
            tellNotSaved(u"ImputProduct"_s);
            break;
        }
        Tspr &after = change.after = change.before;
        if (wanted->product)
            after.Id_Prod = product;
        const QString timeUsage = TimeUsageForStandards(StrId_Process, record.stamp);
        if (wanted->order) {
            after.PN = orderId;
            bool hasLeft = false;
            if (m_machine.LimProdToSche != 0 && change.prodType == modMain::GoodProduct)
                change.fields =
                    ChangeOrderFields(record, timeUsage, record.stamp, change.before.Qt == 0, hasLeft);
            if (hasLeft)
                break;
            if (change.fields) {
                after.Id_Prod = txtProductId->text(); // the order's
                change.prodType = BytProdType;
            }
        }
        const QString standard = Mtp2::GetId(StrId_Process, timeUsage, after.Id_Prod, record.stamp);
        if (wanted->fields && !change.fields && fieldsDiffer(record)) {
            modFieldsGen::LoadGenericFields(); // an order's may have taken their place
            change.fields = enterFields(StrId_Process, after, standard, after.Qt == 0);
            if (!change.fields) // the person has left
                break;
        }
        QStringList counted; // the list may be older than the record
        for (const double quantity : {after.Qa, after.Qb, after.Qc})
            counted << VarnekUtiCommon::FieldToText(quantity);
        const auto calculate = [&] {
            return Tspr::CalcProduction(StrId_Process, after.Id_Prod, standard, record.id,
                                        {m_calculation.Alg, m_calculation.Vars, counted}, after.Qt);
        };
        if (!CalculateWith(change.fields, calculate))
            continue;
        const ChangeResult result = RewriteProduction(change);
        if (result == ChangeResult::RefusedByErp)
            break;
        if (result == ChangeResult::NotChanged)
            continue;
        if (firstChanged.isEmpty() || record.stamp < firstChanged)
            firstChanged = record.stamp;
        if (change.prodType == modMain::GoodProduct &&
            (change.fields || after.Id_Prod != change.before.Id_Prod))
            propagate(after, standard, u"(3)"_s);
    }
    if (!firstChanged.isEmpty()) {
        modScheOperations::tellResult(StrId_Process, firstChanged);
        tellChanged(firstChanged);
    }
    if (isGone || !firstChanged.isEmpty())
        reload();
}
