/*
 * Finds the standard that holds for a product on a machine, and makes one where it is missing.
 * CreateProductionRecord runs the whole path: findStandard searches, the caller's permissions are
 * checked, the machine gets the time usage if it lacks it, and last a standard is copied from
 * another machine or made by EnsureStandard from the machine's own values. Both functions ask
 * whether the database has answered before they write, since silence looks the same as a missing
 * standard. MayMake takes the same path but stops before anything is written.
 */
#include "data/machine/productStandards.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/machine/Mapr.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/order/Prpr.h"
#include "data/order/productTypes.h"
#include "data/record/Tstu.h"
#include "data/record/timeUsageAt.h"

using namespace Qt::StringLiterals;

float modMain::GetProductOpers(const QString &machine, const QString &timeUsage, const QString &product,
                               const QString &dateTime) {
    float operations = 0;
    // Once GetOpers returns true its figure counts, even a 0; only false leads on to the machine's
    // own value.
    if (Mtp2::GetOpers(machine, timeUsage, product, dateTime, operations))
        return operations;
    return VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + machine, u"Opers"_s).toFloat();
}

namespace {

// The time usage under which a standard holds for every production. It also stands in where no
// time usage is known.
const QString everyProduction = u"0"_s;

// The time usage is filled in even when no standard was found: CreateProductionRecord then creates
// the new one under it.
struct InForce {
    QString timeUsage; // whose standard it is, or would be
    Mtp2 standard;
    bool isThere = false;
};

// Searches twice: under the time usage of the period at that moment, then under that of the last
// production. If a machine stands in S1 and last produced in P2, S1 is tried first, then P2; when
// both fail, the result names P2, so that a new standard goes to a production and not to the
// standstill.
InForce findStandard(const QString &machine, const QString &product, const QString &dateTime) {
    InForce found;
    Tstu period;
    found.timeUsage = period.GetStatusByTime(machine, dateTime) ? period.Id_TU : everyProduction;
    found.isThere = found.standard.GetRecord(machine, found.timeUsage, product, dateTime);
    if (found.isThere)
        return found;
    // A machine that stands now makes it as in its last production; the standard may be for every one.
    const QString produced = modMain::GetMachineTimeUsageAt(machine, dateTime, Tius::Production);
    found.timeUsage = produced.isEmpty() ? everyProduction : produced;
    const QString id = Mtp2::GetId(machine, found.timeUsage, product, dateTime);
    found.isThere = !id.isEmpty() && found.standard.GetRecordById(id);
    return found;
}

// From another machine, with what follows from it for other time usages and for scrap and rework.
bool copyStandard(const modMain::StandardRequest &request, const QString &dateTime,
                  modMain::StandardResult &result) {
    const InForce source = findStandard(request.otherMachine, request.product, dateTime);
    Mtp2 copy = source.standard;
    if (source.isThere)
        result.otherRecordId = source.standard.Id;
    // The order matters: the copy must carry the new machine in its key before it is created. The
    // source stays untouched, so its key can still be reported.
    if (!source.isThere || !copy.SetMach(request.machine) || !copy.Create(&result.error))
        return false;
    result.recordId = copy.Id;
    const QString timeUsage = copy.TimeUsage();
    // The copy keeps the time usage of the other machine. If that is P2 and this machine works in
    // P3, the values must be passed on to P3 as well; a copy under everyProduction needs no such
    // step.
    const bool isOther = timeUsage != everyProduction && timeUsage != result.timeUsage;
    if (isOther)
        copy.PropagateMTP2(request.machine, timeUsage, result.timeUsage, request.product);
    if (modMain::GetProdType(request.product) == modMain::GoodProduct) {
        QStringList ignored;
        copy.PropagateToScrapRework(request.machine, timeUsage, request.product, {}, ignored);
        if (isOther)
            copy.PropagateToScrapRework(request.machine, result.timeUsage, request.product, {}, ignored);
    }
    return true;
}

} // namespace

// Asks under everyProduction and not under a particular time usage, as the caller names none.
modMain::Cycle modMain::CycleOf(const QString &machine, const QString &product, const QString &moment) {
    Mtp2::Rate standard;
    if (Mtp2::GetNPC(machine, everyProduction, product, moment, standard))
        return {standard.CycleT, standard.CycleQ};
    Mach maker;
    record::loadById(machine, maker);
    return {maker.CycleT, maker.CycleQ};
}

QString modMain::EnsureStandard(const QString &machine, const QString &timeUsage, const QString &product,
                                const QString &moment, QString &error) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // Stamps compare as text, so the smaller one is the earlier. A moment still to come is cut to
    // now, while one in the past stays and the standard reaches back to it.
    const QString start = moment.isEmpty() ? now : std::min(moment, now);
    if (const QString known = Mtp2::GetId(machine, timeUsage, product, start); !known.isEmpty())
        return known;
    // That answer may be a minute old, and a new standard would hide the one that somebody has made.
    Mtp2::Rate inForce;
    if (Mtp2::GetNPC(machine, timeUsage, product, start, inForce))
        return inForce.Id;
    Mach maker; // whoever may use it
    // A missing standard counts only if the database really answered. The error tells the two
    // cases apart: the machine's id when its record was not found, the DatabaseAway text when no
    // answer came.
    if (!wasAnswered() || !record::loadById(machine, maker)) {
        error = wasAnswered() ? machine : VarnekLan::GetMessageText(u"DatabaseAway"_s);
        return {};
    }
    Mtp2 standard;
    standard.SetKey(machine, timeUsage, product, start);
    standard.TakeMachineValues(maker);
    if (!standard.Create(&error))
        return {};
    // Kept before the same object is used for scrap and rework, so that the caller gets the key of
    // the product's own standard.
    const QString id = standard.Id;
    QStringList rows;
    if (GetProdType(product) == GoodProduct)
        standard.PropagateToScrapRework(machine, standard.TimeUsage(), product, {}, rows, &error);
    return id;
}

// The product is the third part of a standard's key: of M1-P2-X7-... the inner call keeps M1-P2-X7
// and the outer one X7. This counts hyphens, so the first three parts must not contain any. The
// subselect leaves scrap and rework that no row of z9prpr names as input.
QString modMain::IsOfCommonScrap() {
    return u"SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',3),'-',-1) IN (SELECT p.Id FROM z9prod p WHERE "
           "p.ProdType IN (%1,%2) AND p.Id NOT IN (SELECT r.Id_Prod1 FROM z9prpr r WHERE r.IO=%3))"_s
               .arg(Scrap)
               .arg(Rework)
               .arg(Prpr::Input);
}

bool modMain::CopyCommonScrap(const QString &from, const Mach &to, QString *error) {
    // The hyphen behind the machine belongs to the prefix: without it M1 would also match the keys
    // of M12.
    const QList<Mtp2> standards = record::load<Mtp2>(
        {.table = u"MTP2"_s, .where = keyBegins(from + u'-') + u" AND "_s + IsOfCommonScrap()});
    // Must stand before the loop: an empty list makes all_of true, so a read without an answer
    // would pass for a finished copy.
    requireAnswer();
    // Each standard is taken by value and changed as a copy. The first one that cannot be made
    // ends the loop, with its reason in error.
    return std::ranges::all_of(standards, [&](Mtp2 copy) {
        copy.TakeMachineValues(to);
        return copy.SetMach(to.Id) && copy.Create(error);
    });
}

modMain::StandardResult modMain::CreateProductionRecord(const StandardRequest &request) {
    StandardResult result;
    const auto failed = [&](StandardResult::Code code) {
        result.code = code;
        return result;
    };
    // Without an answer nobody knows whether there is one: a new one might hide it.
    const auto unanswered = [&] {
        result.error = VarnekLan::GetMessageText(u"DatabaseAway"_s);
        return failed(StandardResult::NotCreated);
    };
    const QString now = VarnekUtiCommon::GetNowStamp();
    const QString moment = request.dateTime.isEmpty() ? now : request.dateTime;
    // Set up ahead of the searches, since areAll is asked about them further down.
    const Answers answers;
    const InForce found = findStandard(request.machine, request.product, moment);
    if (!answers.areAll())
        return unanswered();
    result.timeUsage = found.timeUsage;
    if (found.isThere) {
        result.recordId = found.standard.Id;
        if (request.otherMachine.isEmpty())
            return result;
        // Nothing is copied here, as the machine has its own standard already. The other one is
        // only looked up so that the caller gets both keys.
        const InForce other = findStandard(request.otherMachine, request.product, moment);
        if (!answers.areAll())
            return unanswered();
        if (!other.isThere)
            return failed(StandardResult::OtherHasNone);
        result.otherRecordId = other.standard.Id;
        return result;
    }
    // Stands before anything is written; MayMake relies on this and on the code returned here.
    if (!request.allowCreate)
        return failed(StandardResult::MayNotCreate);
    if (!request.allowFromStandard)
        return failed(StandardResult::MayNotUseTimeUsage);
    // The first state of a machine for which nobody has chosen any would take all others from it.
    if (!Mtp1::MayHave(request.machine, result.timeUsage)) {
        Mtp1 use;
        use.SetKey(request.machine, result.timeUsage);
        use.ActPct = 100;
        if (Tius state; state.GetRecord(result.timeUsage))
            use.TakeOver(state);
        if (!use.Create(&result.error))
            return failed(StandardResult::TimeUsageNotCreated);
    }
    // If the other machine has no standard or the copy fails, the machine's own values serve
    // instead.
    if (!request.otherMachine.isEmpty() && copyStandard(request, std::min(moment, now), result))
        return result;
    result.recordId =
        EnsureStandard(request.machine, result.timeUsage, request.product, moment, result.error);
    return result.recordId.isEmpty() ? failed(StandardResult::NotCreated) : result;
}

// With GenAutoMTP on, no search is needed. Otherwise this is a trial run that may not create. A
// planned start that has passed is moved to now, because the order cannot begin earlier.
bool modMain::MayMake(const QString &machine, const QString &product, const QString &planned) {
    return program().options->GenAutoMTP != 0 ||
           CreateProductionRecord({.machine = machine,
                                   .product = product,
                                   .dateTime = std::max(planned, VarnekUtiCommon::GetNowStamp()),
                                   .allowCreate = false})
                   .code != StandardResult::MayNotCreate;
}

bool modMain::GetProductWeightAndEquiv(const QString &machine, const QString &product,
                                       const QString &fieldOwner, double &weight, double &equivalence) {
    if (product.isEmpty())
        return false;
    weight = Mapr::GetWeightAndEquiv(machine, product, equivalence, fieldOwner);
    // Has to follow the lookup directly, so that it speaks of that query; a weight alone would not
    // show whether an answer came.
    return wasAnswered();
}
