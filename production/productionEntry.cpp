/*
 * Settles what a person enters as production at a machine, asks back where it looks mistaken, and
 * stores it. madeAt finds the product and the order at a given time; AskOrder and MayCountForOrder
 * settle the order number, and CheckProdLimits and MayBeQuantity weigh the quantity against
 * targets, earlier records and the machine's speed. Those checks talk to the person themselves, so
 * a caller that gets a refusal has nothing more to tell. PropagateFields collects the fields and
 * materials of linked machines, and StoreProduction hands the finished entry to RegisterProduction
 * and turns its result into messages.
 */
#include "production/productionEntry.h"

#include "app/recordLinks.h"
#include "comm/CommPort.h"
#include "comm/VarnekDev.h"
#include "comm/trace.h"
#include "core/common/Evaluator.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/machine/modTargetCommon.h"
#include "data/order/Prod.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/record/activeProduction.h"
#include "data/record/materialFields.h"
#include "data/record/runTarget.h"
#include "data/record/timeUsageAt.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "data/recordValues.h"
#include "platform/regional.h"
#include "scheduling/periodProduction.h"

#include <QCoreApplication>
#include <QTimer>

using namespace Qt::StringLiterals;
using modScheOperations::Registration;
using VarnekUtiCommon::SecondsBetween;

// The lookups of standards and targets below need a key even when no time usage is known at that
// moment; "0" takes the place of the empty text.
QString TimeUsageForStandards(const QString &machine, const QString &stamp) {
    const QString timeUsage = modMain::GetMachineTimeUsageAt(machine, stamp, 0);
    return timeUsage.isEmpty() ? u"0"_s : timeUsage;
}

// Works backwards from a quantity to inputs that make the formula yield it. The formula is tried
// with 1 as first value, and the quantity is divided by the result. With A*B*12 and 60 pieces,
// others = 0 yields 0 and is passed over; others = 1 yields 12, so the values are 5, 1, 1.
std::array<double, 3> VariablesFor(double quantity, const Calcs &calculation) {
    const auto made = [&](double first, double others) {
        const QStringList values{VarnekUtiCommon::FieldToText(first), VarnekUtiCommon::FieldToText(others),
                                 VarnekUtiCommon::FieldToText(others)};
        const QString formula = modCommon::FillQuotedNames(calculation.Alg, calculation.Vars, values);
        double result = 0;
        QString error;
        // A formula that can't be evaluated counts as 0, which the search below takes as "doesn't
        // fit".
        return Evaluator().Evaluate(formula, result, error) == Evaluator::NoError ? result : 0;
    };
    for (const double others : {0.0, 1.0}) { // a sum, a product
        const double one = made(1, others);
        const double first = one == 0 ? 0 : quantity / one;
        // The division is right only if the formula is proportional to its first value, so the
        // result is put back in and compared. With A+B+5 and 60, neither attempt comes back to 60,
        // and the quantity itself is returned three times. The tolerance is relative, to suit
        // small and large quantities alike.
        if (first != 0 && std::abs(made(first, others) - quantity) < std::abs(quantity) * 1e-9)
            return {first, others, others};
    }
    return {quantity, quantity, quantity};
}

// True means refused, and the person has already read which characters are forbidden.
bool RefusesOrderNumber(const QString &orderId) {
    if (!CommPort::ForbiddenChars(orderId))
        return false;
    VarnekLan::ShowMessage(u"22"_s, VarnekLan::TranslateText(u"ProductionOrder"_s),
                           VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                               CommPort::ForbiddenChars_String());
    return true;
}

// Nothing means that the person left or the number was refused; an empty text is a valid answer
// and means no order. Callers must keep the two apart. Without a keypad the proposal comes back
// unchanged.
std::optional<QString> AskOrder(const ProductionPlace &place, const QString &proposal) {
    if (!modFieldsGen::keypad)
        return proposal;
    const QString title = VarnekLan::TranslateText(u"ProductionOrder"_s);
    const bool isNeeded = program().options->RequireOrderOnResults;
    const auto answer = modFieldsGen::keypad(
        {.prompt = isNeeded || place.needsOrder() ? title : VarnekLan::TranslateText(u"OrderMayBeEmpty"_s),
         .title = title,
         .type = VarnekUtiCommon::TextValue,
         .proposal = proposal,
         .maxLength = longestOrderNumber,
         .mandatory = isNeeded});
    if (!answer || RefusesOrderNumber(answer->value(0)))
        return {};
    return answer->value(0).trimmed();
}

// A detail such as "(4)" marks which step failed and is shown in place of the reason; without one
// the reason goes to the general refusal message.
void tellNotSaved(const QString &what, const QString &detail, const QString &reason) {
    const QString name = VarnekLan::TranslateText(what).toLower();
    if (detail.isEmpty())
        record::tellRefused(name, reason);
    else
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s) + detail, name);
}

// False if the database left something unanswered: then a record that wasn't found may still be
// there, and it would be wrong to say that somebody changed it.
bool tellGone() {
    if (VarnekUti::TellUnanswered({}))
        return false;
    VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
    return true;
}

void tellNoAnswer(const RunTimeError &failure) {
    if (failure.number() == odbc::Error::ConnectionLost)
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    else
        VarnekLan::ShowMessage(u"79"_s, failure.description());
}

double TargetUntil(const ProductionPlace &place, const QString &product, const QString &stamp,
                   const QString &record) {
    // Stamps are compared as text, which works because they sort by time. Both ends of the period
    // belong to it.
    if (stamp < place.from || stamp > place.to)
        return 0;
    // The record being corrected is left out, or its old quantity would count beside the new one.
    // Corrections can make the sum negative; 0 is returned then.
    return std::max(0.0, modMain::SumProductionQuantity({.machine = place.machine.Id,
                                                         .product = product,
                                                         .until = stamp,
                                                         .production = record,
                                                         .skipProduction = !record.isEmpty()}));
}

Tspr lastRecord(const QString &machine, const modMain::ActiveProduction &last) {
    // Fills just the members that the search for an order is given here. MachDate is the machine's
    // id followed directly by the stamp.
    return last.Id.isEmpty() ? Tspr() : Tspr{.Id = last.Id, .MachDate = machine + last.start, .PN = last.PN};
}

// The last record decides the product if it was a good one. After scrap, for instance, a second
// lookup without NoProduct finds what the machine was making.
MadeThen madeAt(const Mach &machine, const QString &stamp) {
    const bool needsOrder = machine.LimProdToSche != 0;
    MadeThen made{.stamp = stamp,
                  .last = modMain::GetMachineActiveProduction(machine.Id, stamp, modMain::NoProduct),
                  .working = orderOfPieces::workingAt(machine.Id, stamp)};
    const bool isGood =
        !made.last.Id.isEmpty() && modMain::GetProdType(made.last.Id_Prod) == modMain::GoodProduct;
    made.product =
        isGood ? made.last.Id_Prod : modMain::GetMachineActiveProduction(machine.Id, stamp).Id_Prod;
    // Must come before the search for the order: a lookup that got no answer would otherwise look
    // like a machine without a product.
    requireAnswer();
    made.order = orderOfPieces::find({machine.Id, needsOrder, made.product, stamp}, made.working,
                                     lastRecord(machine.Id, made.last));
    // A grouper keeps its own product. Otherwise, where an order is needed, the order's product
    // wins over the recorded one: the last good piece was A, the order is for B, so B is returned.
    made.isGrouper = !made.product.isEmpty() && made.product == Prod::GetGrouper(machine.Id, u"0"_s, stamp);
    if (needsOrder && !made.isGrouper && !made.order.Id_Prod.isEmpty())
        made.product = made.order.Id_Prod;
    return made;
}

// Without mayDecide the person only gets a notice, and the result is false whatever is pressed. An
// order that names no product counts as one that needs to be current, not as one for another
// product.
bool ConfirmsOrder(const sche &order, const QString &product, bool mayDecide) {
    const bool isForOther = !order.Id_Prod.isEmpty() && !orderOfPieces::isMadeFor(order.Id_Prod, product);
    const QString question = isForOther ? u"OrderForOtherSure"_s : u"NeedCurrentOrderSure"_s;
    const QString notice = isForOther ? u"OrderForOther"_s : u"NeedCurrentOrder"_s;
    const int answer =
        VarnekLan::ShowMessage(mayDecide ? question : notice, order.OrderId, order.Id_Prod, product);
    return mayDecide && answer == VarnekLan::Yes;
}

bool MayCountForOrder(const ProductionPlace &place, const QString &product, const QString &orderId,
                      const QString &stamp) {
    const QString &machine = place.machine.Id;
    if (orderId.isEmpty() || place.needsOrder()) // then it must have been at work
        return true;
    // First case: the order was at work here at that time. It passes if it fits the product, else
    // the person decides.
    if (const auto worked = orderOfPieces::ofNumber(machine, orderId, stamp))
        return orderOfPieces::fits({machine, false, product, stamp}, orderId) ||
               ConfirmsOrder(*worked, product);
    // Second case: the machine has the order and it has been started, but it wasn't at work at the
    // stamp. The message names the start, so that a wrong time can be noticed.
    sche order;
    if (order.GetRecordByProcessAndOrder(machine, orderId) && !order.Started.isEmpty())
        return VarnekLan::ShowMessage(u"OrderBeganLater"_s, order.OrderId,
                                      modMain::DateWithMidnight(order.Started)) == VarnekLan::Yes;
    // An unknown number may be a typing error, or the plant plans its orders elsewhere. Of one that the
    // machine goes on with somebody has said so.
    const bool isAsked =
        !sche::GetScheIdAndStatusByOrderId(orderId).isEmpty() ||
        (program().options->RequireOrderOnResults &&
         modMain::GetMachineActiveProduction(machine, stamp, modMain::NoProduct).PN != orderId &&
         EdbRows({.table = u"Sche"_s, .fields = u"Id"_s, .where = machineRange(machine), .limit = 1}));
    // Third case, not begun. An empty id or an empty list may also come from a database that
    // didn't answer; without this call such a number would pass unasked.
    requireAnswer();
    return !isAsked || VarnekLan::ShowMessage(u"OrderNotBegun"_s, orderId, machine) == VarnekLan::Yes;
}

// Two separate limits: the target itself, for people who may not exceed it, and percentages around
// it, which apply to everybody while LimitProd is set. The target comes as a function so that it
// is calculated only if one of them applies.
bool CheckProdLimits(const ProductionPlace &place, double total, const std::function<double()> &target) {
    const OptionState &options = *program().options;
    const Pers &person = CurrentPerson();
    const bool isSupervisor = person.HasRole(Pers::Supervisor);
    const bool mayExceed = isSupervisor || person.HasRole(Pers::ExceedsTarget);
    if (mayExceed && options.LimitProd == 0)
        return true;

    const double goal = target();
    if (total > goal && !mayExceed) {
        const QString most = modCommon::FormatNumberText(goal, false);
        if (place.needsOrder())
            VarnekLan::ShowMessage(u"Max_QtOrder"_s, most, modCommon::FormatNumberText(total, false));
        else
            VarnekLan::ShowMessage(u"Max_Qt"_s, most, VarnekDev::GetRoleText(Pers::ExceedsTarget));
        return false;
    }
    if (options.LimitProd == 0)
        return true;
    // A supervisor decides, others are told.
    const auto tellLimit = [&](const QString &key, double percent) {
        // True means that the quantity is refused: a supervisor has answered No, or somebody else
        // has been told and has no choice.
        const QString limit = localform::numberText(percent, 7);
        const QString shownGoal = VarnekUtiCommon::FieldToText(goal);
        if (isSupervisor)
            return VarnekLan::ShowMessage(key, limit, shownGoal) == VarnekLan::No;
        VarnekLan::ShowMessage(key + u"NotSuperv"_s, limit, shownGoal);
        return true;
    };
    const auto part = [](double percent) { return double(float(percent)) / 100; };
    // With a goal of 200 and 10 percent, 230 is beyond the limit of 220 and is reported.
    if (options.LimitProdAbove != 0 && total > goal * (part(options.LimitProdAbove) + 1) &&
        tellLimit(u"LimitProdAbove"_s, options.LimitProdAbove))
        return false;
    // The lower limit is itself too little: with a goal of 200 and 20 percent, 160 is reported and
    // 161 passes.
    return options.LimitProdBelow == 0 || total > goal * (1 - part(options.LimitProdBelow)) ||
           !tellLimit(u"LimitProdBelow"_s, options.LimitProdBelow);
}

// Scrap is often entered before the good pieces.
static double targetForBad(const Tspr &made) {
    // 0 stands for "no target to compare with", and MayBeQuantity then asks nothing. Only scrap
    // and rework are compared in this way.
    const int type = modMain::GetProdType(made.Id_Prod);
    double ignored = 0;
    return made.PN.isEmpty() || (type != modMain::Scrap && type != modMain::Rework)
               ? 0
               : sche::TargetFind(made.Machine(), made.PN, made.DateTime(), ignored);
}

// The latest quantities there that fulfil the condition, without the one that is being corrected.
static QList<Tspr> recordedBefore(const Tspr &made, const QString &condition) {
    // Newest first, which mayBeSince relies on when it walks back in time. The condition goes into
    // the SQL as it is, so callers must quote their values. Only the time and the quantity are
    // loaded; other members of these records are not filled.
    constexpr int usual = 20;
    return record::load<Tspr>({.table = u"TSPR"_s,
                               .fields = u"MachDate,QT"_s,
                               .where = machineUntil(made.Machine(), made.DateTime()) +
                                        u" AND QT>0 AND Id<>%1 AND "_s.arg(sqlText(made.Id)) + condition,
                               .orderBy = u"MachDate DESC"_s,
                               .limit = usual});
}

// A slip of the finger makes ten times as many: more than usual, and more than the machine can have made
// since the record before. Boxes and lots that are recorded one after the other share that time.
static bool mayBeSince(const ProductionPlace &place, const Tspr &made) {
    // The cheap tests come first, and the machine's speed is calculated only for what is left. Say
    // 1000 is entered, with 100 recorded two minutes and another 100 an hour before: the total is
    // 1100 for one hour. If the machine can make 200 in that time, 1100 is more than three times
    // as many, and the person is asked.
    constexpr int together = 600; // seconds
    constexpr int muchMore = 3, twoDigits = 10;
    const QString &machine = place.machine.Id;
    const QString stamp = made.DateTime();
    const bool isNew = made.Id.isEmpty(); // where the machine counts, people add what its signals have missed
    if (made.Qt < twoDigits || (isNew && place.machine.counts(modMain::GoodProduct)))
        return true;
    const QList<Tspr> before = recordedBefore(made, modMain::IsOfProdType(u"TSPR"_s, modMain::GoodProduct));
    // One similar quantity among the latest is enough: 250 passes if 100 was recorded before, 1000
    // doesn't.
    if (std::ranges::any_of(before, [&](const Tspr &one) { return made.Qt <= muchMore * one.Qt; }))
        return true;
    // Adds the records of the last ten minutes and stops at the first older one, which begins the
    // time that is measured.
    double total = made.Qt;
    auto last = before.begin();
    for (; last != before.end() && SecondsBetween(last->DateTime(), stamp) < together; ++last)
        total += last->Qt;
    // Nothing older was found, so there is no time to measure against.
    if (last == before.end())
        return true;
    modMain::TypeSeconds times{};
    modMain::SumTimeUsageSecs(machine, stamp, {.from = last->DateTime(), .fixedEnd = true}, times);
    if (times[Tius::Production] == 0) // nobody has switched it on, and it works all the same
        times[Tius::Production] = SecondsBetween(last->DateTime(), stamp);
    const double possible =
        modTargetCommon::GetTargetQuantity({.machine = machine,
                                            .timeUsage = TimeUsageForStandards(machine, stamp),
                                            .product = made.Id_Prod,
                                            .dateTime = stamp,
                                            .useSchedule = true},
                                           int(times[Tius::Production]));
    // A possible quantity of 0 gives nothing to compare with, so it passes.
    return possible == 0 || total <= muchMore * possible ||
           VarnekLan::ShowMessage(u"ProdMoreThanSince"_s, quantityText(made.Id_Prod, made.Qt),
                                  modMain::DateWithMidnight(last->DateTime()),
                                  quantityText(made.Id_Prod, std::ceil(possible))) == VarnekLan::Yes;
}

// The tolerance absorbs rounding, since a product such as 1.2 * 1000 need not be exact in binary.
static bool isWhole(double quantity) {
    return std::abs(quantity - std::round(quantity)) < 1e-6;
}

// Whoever types 1.200 pieces has recorded 1.2.
static bool mayBeFraction(const Tspr &made) {
    constexpr int thousand = 1000;
    // Suspicious is only what a thousands separator could have produced: 1.2 times 1000 is whole,
    // so it is looked at further; 1.2345 times 1000 is 1234.5 and passes, as do 0.5 and 12.
    if (made.Qt < 1 || made.Qt >= thousand || isWhole(made.Qt) || !isWhole(made.Qt * thousand))
        return true;
    const QList<Tspr> before = recordedBefore(made, u"Id_Prod="_s + sqlText(made.Id_Prod));
    const bool isUsual = std::ranges::any_of(before, [](const Tspr &one) { return !isWhole(one.Qt); });
    Prod product;
    // No question without earlier records to judge by, where fractions have been recorded before,
    // or for a product in percent.
    return before.isEmpty() || isUsual || !product.GetRecord(made.Id_Prod) || product.InPct != 0 ||
           VarnekLan::ShowMessage(u"ProdOnlyWhole"_s, product.Id, quantityText(product.Id, made.Qt)) ==
               VarnekLan::Yes;
}

// Each range of quantities has its own test: beyond a million against ten days of work, from 0 up
// against earlier records, time or the order's target, and below 0 against what there is to take
// away.
bool MayBeQuantity(const ProductionPlace &place, const Tspr &made) {
    constexpr double anyMachine = 1e6;
    constexpr int tenDays = 10 * 24 * 3600;
    const QString &product = made.Id_Prod;
    const double quantity = made.Qt;
    const auto mayBeMeant = [&](const QString &key, double first, double second) {
        const bool inPercent =
            modMain::GetFieldValueById(product, u"Prod"_s, u"Id"_s, u"InPct"_s).toInt() != 0;
        return VarnekLan::ShowMessage(key, modCommon::FormatNumberText(first, inPercent),
                                      modCommon::FormatNumberText(second, inPercent),
                                      made.PN) == VarnekLan::Yes;
    };
    if (quantity > anyMachine) {
        const QString now = VarnekUtiCommon::GetNowStamp();
        const double possible = modTargetCommon::GetTargetQuantity(
            {place.machine.Id, TimeUsageForStandards(place.machine.Id, now), product, now}, tenDays);
        return quantity <= possible || mayBeMeant(u"ProdMoreThanPossible"_s, quantity, 0);
    }
    // The fraction is asked about first, for good and bad pieces alike. Then good ones are
    // measured by time and bad ones by the target: 600 pieces of scrap for a target of 500 bring
    // up the question.
    if (quantity >= 0) {
        if (!mayBeFraction(made))
            return false;
        if (modMain::GetProdType(product) == modMain::GoodProduct)
            return mayBeSince(place, made);
        const double target = quantity == 0 ? 0 : targetForBad(made);
        return target == 0 || quantity <= target || mayBeMeant(u"BadMoreThanOrder"_s, target, quantity);
    }
    // A negative quantity takes back what was recorded in the same period. With 30 in the other
    // records, -40 would leave -10, and the person is asked. A record under correction is skipped,
    // as its old quantity is about to be replaced.
    const QString ofProduct =
        machineRange(place.machine.Id, place.from, place.to) + u" AND Id_Prod="_s + sqlText(product);
    double others = 0;
    for (const Tspr &one : record::load<Tspr>({.table = u"TSPR"_s, .where = ofProduct}))
        others += one.Id == made.Id ? 0 : one.Qt;
    return others + quantity >= 0 || mayBeMeant(u"ProdLessThanNothing"_s, others, -quantity);
}

// --- Linked machines

static bool askOnLinkedMachine(const QString &machine, const modMain::ActiveProduction &active,
                               const QString &stamp, const QString &product, bool startsOrder,
                               modScheOperations::EnteredProduction &entered) {
    // Not used by name, but it has to live until the function ends: the questions below are asked
    // for another machine than the one the person is working on.
    const modFields::KeepFieldSet source;
    const QString subject = VarnekLan::TranslateText(u"Machine"_s) + u' ' + machine;
    modFieldsGen::NewValuesRequest request;
    request.subject = subject;
    request.owner = product;
    request.owner2 = Mtp2::GetId(machine, TimeUsageForStandards(machine, stamp), product, stamp);
    request.machine = machine;
    request.machDate = machine + stamp;
    request.inherits = true;
    request.force = true;
    request.isConfirmed = true;
    bool isComplete = modFieldsGen::AskFields(request, entered.fields);

    const auto used = modIO::MaterialsOf(
        {.machine = machine, .product = product, .stamp = stamp, .isNewProduct = active.Id_Prod != product});
    modGUI_Uti::Materials materials;
    // The materials are asked for even if the fields stayed incomplete. If they couldn't be read,
    // nothing is asked and the result is false.
    isComplete &= used && modGUI_Uti::AskMaterialFields(
                              {.stored = *used,
                               .machDate = machine + stamp,
                               .language = program().person.Lang,
                               .fields = {.inherits = true, .isConfirmed = startsOrder, .subject = subject}},
                              materials);
    // Handed over even when incomplete, so the caller has to look at the result before using them.
    entered.inputs = materials.inputs;
    entered.outputs = materials.outputs;
    return isComplete;
}

// Goes through all linked machines even after one stayed incomplete; a single incomplete one makes
// the result false. What an earlier call left in `linked` is dropped.
bool PropagateFields(const QString &machine, const QString &stamp, const QString &product, bool startsOrder,
                     modScheOperations::LinkedProductions &linked) {
    linked.clear();
    QStringList machines;
    modScheOperations::CollectLinkedMachines(machine, machines);
    machines.removeAll(machine);
    modFieldsGen::LoadGenericFields();
    bool isComplete = true;
    for (const QString &other : std::as_const(machines)) {
        // A machine that makes nothing at that time, or is taken by others, gets no entry in
        // `linked`. For the rest the entry is created before the questions are asked, and it
        // remains if they are not completed.
        const modMain::ActiveProduction active = modMain::GetMachineActiveProduction(other, stamp);
        if (!active.Id_Prod.isEmpty() && !orderOfPieces::isTakenByOthers(other, product, stamp))
            isComplete &= askOnLinkedMachine(other, active, stamp, product, startsOrder, linked[other]);
    }
    return isComplete;
}

// --- Storing

namespace {

void tellOutcome(const Registration &result, const QString &product) {
    const QString details = u"%1 (%2: %3)"_s.arg(result.text, u"RegisterProduction"_s).arg(result.code);
    // Quiet for success and for failures that are explained elsewhere. A code without a case of
    // its own is shown with its number and text.
    switch (result.code) {
    case Registration::Stored:
    case Registration::ErpRefused:      // told already
    case Registration::OrderNotStarted: // who starts it knows the reason
        return;
    case Registration::MachineGone:
        VarnekLan::ShowMessage(u"79"_s, result.text);
        return;
    // Both failures show the same message; the numbers (4) and (5) tell whether the related
    // production or its fields failed.
    case Registration::RelatedNotInserted:
        return tellNotSaved(u"ImputProduct"_s, u"(4)"_s);
    case Registration::RelatedFieldsNotStored:
        return tellNotSaved(u"ImputProduct"_s, u"(5)"_s);
    case Registration::RelatedWithoutStandard:
        // The text holds several parts separated by tabs, and the first one goes into the message.
        VarnekLan::ShowMessage(u"ProdNotFound"_s, product, result.text.section(u'\t', 0, 0));
        return;
    default:
        VarnekLan::ShowMessage(u"79"_s, details);
    }
}

} // namespace

// The figures tell of a slip of the finger.
bool WantsToEnd(const QString &id) {
    sche order;
    order.GetRecordById(id);
    return VarnekLan::ShowMessage(u"OrderShouldFinish"_s, quantityText(order.Id_Prod, order.Qt),
                                  quantityText(order.Id_Prod, order.Target)) == VarnekLan::Yes;
}

// Registers the entry and reports the outcome. A completed order is not ended here: its id is
// returned in orderToFinish, for the caller to act on. With `automatic` the person isn't asked
// about it.
StoredProduction StoreProduction(modScheOperations::ProductionEntry &entry, bool automatic) {
    const Registration result = modScheOperations::RegisterProduction(entry);
    const QString outcome = u"RegisterProduction returned %1 (%2)"_s.arg(result.text).arg(result.code);
    // Runs once control is back in the event loop, so it holds its own copy of the text.
    QTimer::singleShot(0, qApp, [outcome] { // nobody waits for it
        VarnekCom::SendTrace(u"StoreProduction"_s, outcome);
    });
    tellOutcome(result, entry.product);
    StoredProduction stored{.isStored = result.isStored, .stamp = result.stamp, .record = entry.record};
    if (!result.isStored)
        return stored;
    // The production is stored all the same; the person learns that its consumption is missing.
    if (result.isConsumptionMissing)
        tellNotSaved(u"ImputCons"_s);
    stored.hasLaunched = result.hasLaunched;
    if (!result.completeOrder.isEmpty() && (automatic || WantsToEnd(result.completeOrder)))
        stored.orderToFinish = result.completeOrder;
    // Refused by the ERP system but stored here, so a notice is shown and the result stays a
    // success.
    if (result.wasRefused)
        showNotice(VarnekLan::GetMessageText(u"StockProductionDiscarded"_s, result.erpError), 5);
    return stored;
}
