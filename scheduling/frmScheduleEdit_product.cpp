// The product of the order dialog, and what goes into it and comes out.
#include "app/frmSelect.h"
#include "app/productEntries.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "data/people/Pers.h"
#include "data/record/materialFields.h"
#include "data/recordChanges.h"
#include "scheduling/frmScheduleEdit.h"

using namespace Qt::StringLiterals;

void frmScheduleEdit::PickProduct() {
    if (m_mode == View)
        return;
    const ui::WaitCursor wait(this);
    // Who administers the plant may plan what the machine has not made yet.
    const QString machine = CurrentPerson().IsAdmin() ? QString() : m_machine;
    the<frmSelect>().ChoicesBuildProd({.window = this,
                                       .take =
                                           [this](const QString &product, int) {
                                               txtProduct->setText(product);
                                               txtProduct_LostFocus();
                                           }},
                                      {.machine = machine,
                                       .line = m_line,
                                       .dateTime = VarnekUtiCommon::GetNowStamp(),
                                       .text = txtProduct->text(),
                                       .showAll = true,
                                       .type = modMain::GoodProduct});
}

// Quantities keep their value when the new product counts in percent.
bool frmScheduleEdit::lookUpProduct() {
    const double quantity = m_quantity.in(share());
    const double target = m_target.in(share());
    quint8 inPercent = 0;
    const std::optional<int> type = modMain::ValidateProductInput(
        {txtProduct, lblProduct}, {.prodType = modMain::GoodProduct}, &inPercent);
    m_isProductKnown = type == modMain::GoodProduct;
    m_product = type ? txtProduct->text() : QString(); // without an answer it is looked for again
    if (m_product.isEmpty())
        return false;
    if (std::exchange(m_inPercent, inPercent != 0) != m_inPercent) {
        m_quantity.show(quantity, share(), AllDecimals);
        m_target.show(target, share(), AllDecimals);
    }
    return true;
}

void frmScheduleEdit::txtProduct_LostFocus() {
    if (txtProduct->text() == m_product || m_mode == View)
        return;
    const ui::WaitCursor wait(this);
    if (lookUpProduct()) {
        FillRouteCombo();
        if (txtProduct->text() == m_order.Id_Prod) { // again
            const ScopedValue loading(m_isLoading, true);
            selectRoute();
            m_hasOtherRoute = false;
        }
        showTimesOfChoice();
        if (!m_isLoading)
            estimateAgain(true);
        modGUI_Uti::ScheduleInputs inputs = typedInputs();
        if (m_mode != New && !modGUI_Uti::ValidateScheduleInputs(inputs))
            MyFieldsRefresh();
    }
    showUnit();
}

void frmScheduleEdit::showUnit() {
    const QString unit = m_machine.isEmpty()
                             ? QString()
                             : VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + m_machine, u"Id_Unit"_s);
    lblCycleQUnit->setCaption(m_inPercent ? unit + u" (%)"_s : unit);
}

// What stays the same material goes on with what was entered for it.
static void keepFields(QList<IORecordWithFieldValues> &needed, QList<IORecordWithFieldValues> planned) {
    for (IORecordWithFieldValues &material : needed) {
        const auto same = std::ranges::find_if(planned, [&](const IORecordWithFieldValues &former) {
            return former.IORecord.Id_Prod == material.IORecord.Id_Prod;
        });
        if (same == planned.end())
            continue;
        material.IORecord.Id = same->IORecord.Id;
        planned.erase(same);
    }
}

frmScheduleEdit::MaterialsBasis frmScheduleEdit::materialsBasis() const {
    return {txtProduct->text(), m_quantity.in(share()), m_target.in(share())};
}

// Those of a changed order belong to somebody else until it is written: whoever drops the change drops them,
// too. A new order gets them without a question, unless somebody has seen to them already.
bool frmScheduleEdit::RegenerateInputsOutputs() {
    const int answer =
        isNewOrder() && !m_hasSeenMaterials ? VarnekLan::Yes : VarnekLan::ShowMessage(u"IOUpdateConfirm"_s);
    if (answer == VarnekLan::Cancel)
        return false;
    m_materialsBasis = materialsBasis();
    if (answer != VarnekLan::Yes)
        return true;
    const QString machDate = m_machine + plannedStart();
    const QString owner = ownerOfNew(m_materials, m_belongings.materials);
    auto needed = modIO::MaterialsOfProduct(txtProduct->text());
    const auto planned = modIO::MaterialsOfRecord(m_materials);
    modGUI_Uti::Materials materials;
    // What belongs to the order stays until the new list is complete.
    if (!needed || !planned) {
        record::tellRefused(VarnekLan::TranslateText(u"TheIO"_s).toLower());
        return true;
    }
    keepFields(needed->inputs, planned->inputs);
    keepFields(needed->outputs, planned->outputs);
    // Whoever leaves the questions decides anew. A new order may go without: its product says what it needs.
    if (!modGUI_Uti::AskMaterialFields({.stored = *needed,
                                        .machDate = machDate,
                                        .language = CurrentPerson().Lang,
                                        .fields = {.isPlanned = true}},
                                       materials)) {
        m_materialsBasis.reset();
        return isNewOrder();
    }
    QString error;
    const bool isCreated = runInTransaction(
        [&] {
            return tsio::Delete(owner) && modIO::CreateIORecords({.owner = owner,
                                                                  .machDate = machDate,
                                                                  .pieces = m_target.in(share()),
                                                                  .arePlanned = true},
                                                                 materials.inputs, materials.outputs, &error);
        },
        &error);
    if (isCreated) {
        m_materials = owner;
        m_materialsFor = m_target.in(share());
    } else {
        record::tellRefused(VarnekLan::TranslateText(u"TheIO"_s).toLower());
    }
    return true;
}

// Whoever changes them by hand sees what the quantity in the dialog takes. Those of the stored order stay.
bool frmScheduleEdit::countMaterials() {
    const double target = m_target.in(share());
    sche stored;
    if (!m_materialsFor && !isNewOrder() && !stored.GetRecordById(m_id))
        return false;
    const double pieces = m_materialsFor.value_or(isNewOrder() ? target : stored.Target);
    const QString owner = ownerOfNew(m_materials, m_belongings.materials);
    const auto copy = [&] {
        auto materials = modIO::MaterialsOfRecord(m_materials);
        if (!materials)
            return false;
        for (auto *side : {&materials->inputs, &materials->outputs}) {
            for (IORecordWithFieldValues &material : *side)
                material.IORecord.pieces = pieces == 0 ? target : pieces;
        }
        return modIO::CreateIORecords(
            {.owner = owner, .machDate = m_machine + plannedStart(), .pieces = target, .arePlanned = true},
            materials->inputs, materials->outputs);
    };
    if (pieces != target) {
        const bool isCounted =
            owner == m_materials ? tsio::RSchedule(owner, pieces, m_machine, target) : runInTransaction(copy);
        if (!isCounted)
            return false;
        m_materials = owner;
    }
    if (m_materials != m_id || isNewOrder())
        m_materialsFor = target;
    return true;
}
