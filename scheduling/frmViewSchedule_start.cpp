// Starts orders, and stops others for them.
#include "core/db/VarnekLogWin.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/machine/Tius.h"
#include "data/machine/productStandards.h"
#include "data/order/Prod.h"
#include "data/record/materialFields.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "data/record/tsio.h"
#include "scheduling/frmViewSchedule_status.h"
#include "scheduling/newProduct.h"

using namespace Qt::StringLiterals;
using namespace modScheOperations;

// Orders that work on the machine stop first.
bool frmViewSchedule::StatusChange::askAboutOthers(const Changing &one, const StatusAnswer &answer,
                                                   modGUI_Uti::StopAnswers &answers) const {
    trace(one, 100);
    const auto listed = [](const QList<OtherOrder> &orders) {
        QList<modGUI_Uti::StoppingOrder> list;
        for (const OtherOrder &order : orders)
            list.append({order.id, order.status, order.product, order.orderId});
        return list;
    };
    const modGUI_Uti::StopQuestion question{
        .returnTo = &m_window,
        .stamp = one.stamp,
        .machine = one.machine,
        .checkFaults = !one.settings.hasMonitor() && one.settings.LimProdToSche != 0,
        .timeUsage = modMain::GetMachineTimeUsageAt(one.machine, one.stamp, Tius::Production),
        .orders = listed(answer.working),
        .others = listed(answer.predecessors)};
    return modGUI_Uti::StopOrdersWithAutocontrols(question, answers);
}

bool frmViewSchedule::StatusChange::stopOthers(Changing &one, const modGUI_Uti::StopAnswers &answers) {
    const StatusChanges changes{.machine = one.machine,
                                .stamp = modMain::PresentStamp(one.machine),
                                .orders = answers.orders,
                                .dependents = answers.others,
                                .answers = answers.fields,
                                .onlyStatus = one.tellsErp,
                                .tellErp = one.tellsErp};
    for (;;) {
        trace(one, 110);
        QString error;
        const ApplyResult result = ApplyStatusChanges(changes, m_hasLaunched, error);
        if (result == ApplyResult::Done || result == ApplyResult::ErpRefused) {
            for (const NewStatus &other : answers.orders + answers.others)
                one.stopped << other.order;
            m_changed << one.stopped;
        }
        if (result == ApplyResult::Done) {
            trace(one, 120);
            return true;
        }
        if (result == ApplyResult::FieldsNotStored) {
            VarnekLan::ShowMessage(u"CouldNotFinishFields"_s, error);
            return false;
        }
        if (result != ApplyResult::NothingReported) {
            tellNotStarted(one, error);
            return false;
        }
        const auto unreported = std::ranges::find_if(answers.orders, [](const NewStatus &other) {
            return other.status == Scst::Ended && !CheckZeroNotified(other.order).isEmpty();
        });
        sche ending;
        if (unreported != answers.orders.end())
            ending.GetRecordById(unreported->order);
        if (VarnekLan::ShowMessage(u"ZeroNotifiedNotFinish"_s, ending.OrderId, error) != VarnekLan::Yes) {
            VarnekLogWin::WriteLogRecord(VarnekLogWin::VeryHighDetail, u"ScheSetStatus"_s,
                                         program().person.Id + u"Operation cancelled by the user "_s);
            return false;
        }
    }
}

// Others may have stopped for this order: it must be clear that none works.
void frmViewSchedule::StatusChange::tellNotStarted(const Changing &one, const QString &reason) const {
    QStringList stopped;
    for (const QString &id : one.stopped) {
        if (sche other; other.GetRecordById(id))
            stopped << other.OrderId;
    }
    VarnekLan::ShowMessage(stopped.isEmpty() ? u"OrderNotStarted"_s : u"OrderNotStartedOthersStopped"_s,
                           one.order.OrderId, VarnekLan::plainReason(reason), stopped.join(u", "_s));
}

// Can the machine make the product?
bool frmViewSchedule::StatusChange::findStandard(Changing &one) const {
    const sche &order = one.order;
    const modMain::StandardResult standard =
        modMain::CreateProductionRecord({.machine = one.machine,
                                         .product = order.Id_Prod,
                                         .dateTime = one.stamp,
                                         .allowCreate = true,
                                         .allowFromStandard = program().options->GenAutoMTP != 0});
    one.standardResult = standard.code;
    if (standard.code == modMain::StandardResult::MayNotUseTimeUsage)
        VarnekLan::ShowMessage(u"ProductHasNoStandard"_s, order.Id_Prod, one.machine);
    else if (!standard)
        VarnekLan::ShowMessage(
            u"79"_s, u"Result is not available (1). Error: %1-%2"_s.arg(standard.code).arg(standard.error));
    return bool(standard);
}

// others: those that stop for it, once all is answered.
bool frmViewSchedule::StatusChange::begin(Changing &one, const modGUI_Uti::StopAnswers *others) {
    const sche &order = one.order;
    one.stamp = modMain::PresentStamp(one.machine);
    if (!others)
        trace(one, 50, word(true));
    bool hasStopped = false;
    const auto stop = [&] {
        takeCounts(one);
        hasStopped = others && mayStillChange(one) && stopOthers(one, *others);
        if (hasStopped)
            trace(one, 130);
        return hasStopped || !others;
    };

    OrderStart start{.machine = one.machine,
                     .order = order.Id,
                     .author = program().person.Id,
                     .dueDate = one.dueDate,
                     .resetQuantity = one.beginsAnew,
                     .worksAlone = m_orders.size() == 1,
                     .seen = one.order.Status};
    QString refusal;
    const auto startWith = [&](const QString &stamp, QString &error) {
        start.start = stamp;
        refusal.clear();
        const bool isStarted = UpdateWorkingOrderStatus(start, &error) == StartResult::Started;
        if (!isStarted)
            refusal = error;
        return isStarted;
    };
    const std::optional<StoredProduction> made =
        m_window.ChangeProductForOrder(order, one.beginsAnew, one.tellsErp, stop, startWith);
    if (!made) {
        if (hasStopped || !refusal.isEmpty())
            tellNotStarted(one, refusal);
        m_isStopped |= !refusal.isEmpty();
        return false;
    }
    m_hasLaunched |= made->hasLaunched;
    trace(one, others ? 140 : 60, others ? QString() : word(true));
    one.record = made->record;
    m_changed << order.Id;
    ++m_started[one.machine];
    trace(one, others ? 150 : 70);
    trace(one, others ? 160 : 80, QString::number(one.standardResult));
    notify(one, {}, {});
    if (!others)
        trace(one, 90, u"0"_s);
    return true;
}

// --- Several orders together

// The group brings out what the order makes, also where its plan doesn't say so.
bool frmViewSchedule::StatusChange::addOwnOutput(const Changing &one, modIO::Materials &outputs) {
    if (std::ranges::find(outputs, one.order.Id_Prod, &modIO::Material::Id_Prod) != outputs.end())
        return true;
    modIO::Material own;
    own.Id = one.record; // which has the fields of its pieces
    own.Id2 = one.record;
    own.IO = tsio::Output;
    own.Id_Prod = one.order.Id_Prod;
    own.Ref = one.order.Ref;
    own.Target = 1;
    double weight = 0;
    if (!modMain::GetProductWeightAndEquiv(one.machine, own.Id_Prod, {}, weight, own.unit.equivalence))
        return VarnekLan::ShowMessage(u"DatabaseAway"_s), false;
    outputs << own;
    return true;
}

// Orders that started together are one product from now on. People have just said what each is made of.
void frmViewSchedule::StatusChange::changeToGroup(const Changing &one) {
    const QString &language = program().person.Lang;
    modIO::Materials inputs, outputs; // of one piece
    if (!tsio::Load(one.record, inputs, outputs, {.reference = one.order.Ref}))
        return VarnekLan::ShowMessage(u"DatabaseAway"_s), void();
    if (!addOwnOutput(one, outputs))
        return;
    for (modIO::Material &material : inputs)
        material.Target *= one.order.Target;
    for (modIO::Material &material : outputs)
        material.Target *= one.order.Target;
    m_inputs << inputs;
    m_outputs << outputs;
    m_target += one.order.Target;
    if (m_started.value(one.machine) < 2)
        return;
    Prod grouper;
    if (!grouper.GetRecord(Prod::GetGrouper(one.machine, u"0"_s, one.stamp)))
        return;
    trace(one, 200, grouper.Id);
    const auto wrapped = [this](const QList<modIO::Material> &planned) {
        QList<IORecordWithFieldValues> materials;
        for (modIO::Material material : planned) {
            material.pieces = m_target; // a piece of the group is one of any of its orders
            materials.append({.IORecord = material, .FieldValues = {}});
        }
        return materials;
    };
    const std::optional<StoredProduction> made =
        recordNewProduct(one.settings, grouper.Id,
                         {.link = one.order.Id,
                          .title = grouper.DescByLang(language),
                          .isNewProduct = true,
                          .isGrouper = true,
                          .keepsOrder = true,
                          .waitsForCounts = true,
                          .quantityWasReset = one.beginsAnew,
                          .materialSource = modGUI_Uti::MaterialQuestion::Given,
                          .inputs = wrapped(m_inputs),
                          .outputs = wrapped(m_outputs)});
    if (made)
        m_hasLaunched |= made->hasLaunched;
    trace(one, 210, word(made.has_value()));
}
