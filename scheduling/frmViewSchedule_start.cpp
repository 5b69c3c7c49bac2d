// Starts orders, and stops others for them.
#include "core/db/VarnekLogWin.h"
#include "core/db/keyRange.h"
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
    // Collects what the person must answer about the orders in the way: the ones at work and the
    // predecessors. It stores nothing itself. The answers go back to change, which hands them to
    // begin, and stopOthers applies them there.
    trace(one, 100);
    const auto listed = [](const QList<OtherOrder> &orders) {
        QList<modGUI_Uti::StoppingOrder> list;
        for (const OtherOrder &order : orders)
            list.append({order.id, order.status, order.product, order.orderId});
        return list;
    };
    // The time usage is looked up at one.stamp, the moment for which the change was checked, so
    // that must be current. Faults are checked only for a machine that has no monitor and has
    // LimProdToSche set.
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

// Stops the orders as answered and gives true only for Done. The caller must not start its own
// order otherwise. The orders that did stop are kept in one.stopped, so that tellNotStarted can
// name them if the start fails afterwards.
bool frmViewSchedule::StatusChange::stopOthers(Changing &one, const modGUI_Uti::StopAnswers &answers) {
    // The stamp is taken anew, because answering and waiting for counts can have lasted a while
    // since one.stamp.
    const StatusChanges changes{.machine = one.machine,
                                .stamp = modMain::PresentStamp(one.machine),
                                .orders = answers.orders,
                                .dependents = answers.others,
                                .answers = answers.fields,
                                .onlyStatus = one.tellsErp,
                                .tellErp = one.tellsErp};
    // Goes round again only for NothingReported, and then only if the person says Yes. All other
    // results leave the loop.
    for (;;) {
        trace(one, 110);
        QString error;
        const ApplyResult result = ApplyStatusChanges(changes, m_hasLaunched, error);
        // With ErpRefused the others count as stopped too, although this method then gives false.
        // They must be in m_changed, or the list would go on showing their former status.
        if (result == ApplyResult::Done || result == ApplyResult::ErpRefused) {
            for (const NewStatus &other : answers.orders + answers.others)
                one.stopped << other.order;
            m_changed << one.stopped;
        }
        if (result == ApplyResult::Done) {
            trace(one, 120);
            return true;
        }
        // Has its own message and leaves one.stopped empty. So begin sees no stopped order and no
        // refusal, and doesn't show a second message.
        if (result == ApplyResult::FieldsNotStored) {
            VarnekLan::ShowMessage(u"CouldNotFinishFields"_s, error);
            return false;
        }
        if (result != ApplyResult::NothingReported) {
            tellNotStarted(one, error);
            return false;
        }
        // Looks for the order to name in the question: the first that is to end and for which
        // CheckZeroNotified finds something. If there is none, the record stays empty and the
        // question has no order number.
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
    // Turns the ids in one.stopped into order numbers and picks the message by whether there are
    // any. Ids whose record can't be read are left out, so an empty list can also mean that none
    // was readable.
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
    // Must give true before anything stops: change calls it ahead of askAboutOthers and begin.
    // Both failures show their own message, so the caller just ends. The code is kept in
    // one.standardResult, which begin writes to the log.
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
    // Starts the order through ChangeProductForOrder, which gets two callbacks: stop clears the
    // machine and startWith sets the order working. A null others means that nothing has to stop,
    // and then stop agrees at once. Gives true only when the production was stored.
    const sche &order = one.order;
    one.stamp = modMain::PresentStamp(one.machine);
    if (!others)
        trace(one, 50, word(true));
    bool hasStopped = false;
    // The order matters: first the last counts are waited for, then the order is read again, and
    // only then do the others stop. If another terminal has changed the order meanwhile, nobody
    // stops for it.
    const auto stop = [&] {
        takeCounts(one);
        hasStopped = others && mayStillChange(one) && stopOthers(one, *others);
        if (hasStopped)
            trace(one, 130);
        return hasStopped || !others;
    };

    // The status seen at the check goes along as seen. A recurring order that begins anew has its
    // quantity reset, and worksAlone holds only if a single order was chosen.
    OrderStart start{.machine = one.machine,
                     .order = order.Id,
                     .author = program().person.Id,
                     .dueDate = one.dueDate,
                     .resetQuantity = one.beginsAnew,
                     .worksAlone = m_orders.size() == 1,
                     .seen = one.order.Status};
    QString refusal;
    // Keeps the reason of the latest attempt only: refusal is cleared first, so an earlier failure
    // can't end the run after a later success.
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
        // Speaks up if others have stopped in vain or the start gave a reason. In the remaining
        // cases nothing has changed here.
        if (hasStopped || !refusal.isEmpty())
            tellNotStarted(one, refusal);
        // A refused start with a reason also ends the run for the orders still waiting in the
        // selection.
        m_isStopped |= !refusal.isEmpty();
        return false;
    }
    m_hasLaunched |= made->hasLaunched;
    trace(one, others ? 140 : 60, others ? QString() : word(true));
    m_changed << order.Id;
    // Counts the starts of this run per machine. From the first on, mayChange no longer asks for
    // confirmation there; from the second on, changeToGroup builds the group.
    ++m_started[one.machine];
    trace(one, others ? 150 : 70);
    trace(one, others ? 160 : 80, QString::number(one.standardResult));
    notify(one, {}, {});
    if (!others)
        trace(one, 90, u"0"_s);
    return true;
}

// --- Several orders together

// What one piece of the order is made of and brings out, with the lots of its last ones. Nothing: there was
// no answer.
static std::optional<modIO::MaterialLists> materialsOf(const sche &order) {
    const QString machine = order.Id_Mach();
    auto materials = modIO::MaterialsOf({.machine = machine,
                                         .product = order.Id_Prod,
                                         .stamp = VarnekUtiCommon::GetNowStamp(),
                                         .orderId = order.OrderId,
                                         .orderGoesOn = true,
                                         .reference = order.Ref});
    const auto isOwn = [&](const IORecordWithFieldValues &output) {
        return output.IORecord.Id_Prod == order.Id_Prod;
    };
    // The plan is used as it is if it already brings out the order's own product. Otherwise an
    // output for it is added below.
    if (!materials || std::ranges::any_of(materials->outputs, isOwn))
        return materials;
    // The newest piece recorded for this order and product, by MachDate and then by Id. Without
    // one, the order's own id takes its place.
    const QString last =
        columnTexts({.table = u"TSPR"_s,
                     .fields = u"Id"_s,
                     .where = machineRange(machine) + u" AND PN=%1 AND Id_Prod=%2"_s.arg(
                                                          sqlText(order.OrderId), sqlText(order.Id_Prod)),
                     .orderBy = u"MachDate DESC,Id DESC"_s,
                     .limit = 1})
            .value(0);
    modIO::Material own;                                 // its plan doesn't say it
    own.Id = own.Id2 = last.isEmpty() ? order.Id : last; // which has the fields of its pieces
    own.IO = tsio::Output;
    own.Id_Prod = order.Id_Prod;
    own.Ref = order.Ref;
    own.Target = 1;
    double weight = 0;
    // Without the equivalence the added output would have no valid unit, so the whole list counts
    // as unanswered and no group is made.
    if (!modMain::GetProductWeightAndEquiv(machine, own.Id_Prod, {}, weight, own.unit.equivalence))
        return {};
    materials->outputs.append({.IORecord = own, .FieldValues = {}});
    return materials;
}

// All orders that work there are one product from now on, also those that go on beside the new ones. A piece
// of it is one of any of them.
void frmViewSchedule::StatusChange::changeToGroup(const Changing &one) {
    // Runs after each successful start but does nothing until two orders have started on the
    // machine in this run. With three orders it groups after the second and again after the third,
    // reading the working orders anew each time.
    Prod grouper;
    if (m_started.value(one.machine) < 2 ||
        !grouper.GetRecord(Prod::GetGrouper(one.machine, u"0"_s, one.stamp)))
        return;
    trace(one, 200, grouper.Id);
    const QList<sche> together = sche::ProcessHasOrdersInStatus(one.machine, Scst::Working);
    double target = 0;
    for (const sche &order : together)
        target += order.Target;
    modIO::MaterialLists all;
    for (const sche &order : together) {
        auto materials = materialsOf(order);
        // One order without an answer gives up the group, since its materials would be missing
        // from the sum. The orders already started stay started.
        if (!materials)
            return VarnekLan::ShowMessage(u"DatabaseAway"_s), void();
        for (auto *side : {&materials->inputs, &materials->outputs}) {
            for (IORecordWithFieldValues &material : *side) {
                // Converts from the order's own pieces to those of the group. Say orders of 30 and
                // 70 make a target of 100: a material of 2 for 1 piece in the first becomes 2 * 30
                // = 60 for 100 pieces. The division needs the old pieces, so they are replaced
                // afterwards.
                material.IORecord.Target *= order.Target / material.IORecord.pieces;
                material.IORecord.pieces = target;
            }
        }
        all.inputs << materials->inputs;
        all.outputs << materials->outputs;
    }
    // Linked to the order that has just started. The materials are given, so the product takes the
    // lists summed above.
    const std::optional<StoredProduction> made =
        recordNewProduct(one.settings, grouper.Id,
                         {.link = one.order.Id,
                          .title = grouper.DescByLang(program().person.Lang),
                          .isNewProduct = true,
                          .isGrouper = true,
                          .keepsOrder = true,
                          .waitsForCounts = true,
                          .quantityWasReset = one.beginsAnew,
                          .materialSource = modGUI_Uti::MaterialQuestion::Given,
                          .inputs = all.inputs,
                          .outputs = all.outputs});
    if (made)
        m_hasLaunched |= made->hasLaunched;
    trace(one, 210, word(made.has_value()));
}
