/*
 * Judges recorded consumption against limits. LoadConsAndLimits() reads the records, lets
 * MachineLimits turn the versions of the machine's relations into steps that each start at a
 * moment, and gives each record of the period the step before it, changed or replaced by what its
 * product or person has. The targets come from the final limits, the rate from time or pieces, and
 * ConsColorRole() compares the two. Stamps are compared as text, which works because they are
 * digits of one length with the year first.
 */
#include "data/consumption/consumptionLimits.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/consumption/ConsAssign.h"
#include "data/consumption/ConsTypeSet.h"
#include "data/consumption/Core.h"
#include "data/record/Tstu.h"
#include "data/record/activeProduction.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampOf;

namespace modCons {
namespace {

// --- Relations: what each owner may consume, in versions

struct Version {
    QString since;
    Core relation;
};
using Versions = QList<Version>;            // the oldest first
using Relations = QHash<QString, Versions>; // by owner: "IM03", "IM03-PRO", "IM03-PRO-HOUS100"

// The owner is that many parts of the key; type and stamp end it.
void addRelations(Relations &relations, const QString &table, int ownerParts, const QStringList &owners,
                  const ConsumptionPeriod &period) {
    if (owners.isEmpty())
        return;
    QStringList keys;
    // The dash keeps IM03 from taking the keys of IM030.
    for (const QString &owner : owners)
        keys << keyBegins(owner + u'-');
    const bool needsUnit = table != u"CoMd"; // a piece has none
    for (EdbRows rows({.table = table, .where = keys.join(u" OR "_s)}); rows; rows.next()) {
        Core relation;
        if (!relation.ReadRecord(rows.number()) || (needsUnit && relation.Id_Unit.isEmpty()))
            continue;
        const QStringList parts = relation.Id.split(u'-');
        // An owner of 2 parts needs at least 4: in IM03-PRO-EL-20240201000000 the type is the
        // second from the end.
        if (parts.size() < ownerParts + 2 || parts[parts.size() - 2] != period.type)
            continue;
        // A standard has a start of its own.
        const QString since =
            parts.size() > ownerParts + 2 ? std::max(parts[ownerParts], parts.last()) : parts.last();
        // A standard that starts at 20240301000000 with a version of 20240201000000 counts from
        // March. Versions from long before the period stay, as one may still hold when it begins.
        if (since >= period.to)
            continue;
        Versions &versions = relations[parts.first(ownerParts).join(u'-')];
        // Keeps the list sorted by start. Among equal starts the row read last goes last, so
        // holdingAt() meets it first.
        const auto later = std::upper_bound(
            versions.begin(), versions.end(), since,
            [](const QString &stamp, const Version &version) { return stamp < version.since; });
        versions.insert(later, {since, relation});
    }
    requireAnswer();
}

// Takes a stamp as well as an id that ends with one: 20240105073000 gives 073000.
QString timeOf(const QString &key) {
    constexpr int timeLength = 6;
    return key.right(timeLength);
}

// The latest version that holds by then. Those by time of day take turns: each one ends the one before, and
// the last of the evening holds until the morning.
const Core *holdingAt(const Versions &versions, const QString &moment) {
    const Core *daily = nullptr;
    const QString now = timeOf(moment);
    // Those that have begun by this time of day beat those that haven't, then the later begin
    // wins. With 060000 and 220000, noon gets 060000; at 030000 neither has begun, so 220000 still
    // holds from the evening.
    const auto place = [&](const Core &relation) {
        const QString begin = timeOf(relation.Id);
        return std::pair(begin <= now, begin);
    };
    for (auto version = versions.crbegin(); version != versions.crend(); ++version) {
        const Core &relation = version->relation;
        if (version->since > moment)
            continue;
        // A version for the whole day ends the search: those by time of day that are older no
        // longer take part, while a newer one already found goes before it.
        if (relation.Daily == 0)
            return daily ? daily : &relation;
        if (!daily || place(relation) > place(*daily))
            daily = &relation;
    }
    return daily;
}

// The closest owner counts. Where none has a version yet, the first one does.
const Core *relationAt(const Relations &relations, const QStringList &owners, const QString &moment) {
    for (const QString &owner : owners) {
        // The list from value() shares its data with the hash, so the pointer stays valid until
        // the relations change. An unknown owner gives an empty list and so no relation.
        if (const Core *relation = holdingAt(relations.value(owner), moment))
            return relation;
    }
    for (const QString &owner : owners) {
        if (const auto versions = relations.constFind(owner); versions != relations.cend())
            return &versions->first().relation;
    }
    return nullptr;
}

ConsLimits limitsOf(const Core &relation, const QString &table, const QString &since) {
    return {.Table = table,
            .Min = relation.ConsMin,
            .Max = relation.ConsMax,
            .Co2 = relation.Co2,
            .Cost = relation.CostMin,
            .Seconds = qint32(relation.Seconds),
            .DateTime = since};
}

// --- What the machine may consume

struct Change {
    QString since;
    QString id;
};

// What held at the moment.
QString idAt(const QList<Change> &changes, const QString &moment) {
    // A change at the very moment already counts: with changes at 080000 and 100000, 100000 gives
    // the second id and 075959 gives none. The list has to be in time order.
    const auto next =
        std::upper_bound(changes.begin(), changes.end(), moment,
                         [](const QString &stamp, const Change &change) { return stamp < change.since; });
    return next == changes.begin() ? QString() : std::prev(next)->id;
}

// Gathers the relations, states and products of one machine when constructed, and works out from
// them when which limits begin. It keeps a reference to the period, which has to outlive it.
class MachineLimits {
public:
    explicit MachineLimits(const ConsumptionPeriod &period);
    QList<ConsLimits> steps() const;
    QString relationUnit() const { return m_unit; }

private:
    QStringList ownersAt(const QString &moment) const;
    QStringList moments() const;
    void loadStates();
    void loadProducts();

    const ConsumptionPeriod &m_period;
    Relations m_relations;
    QList<Change> m_states;
    QList<Change> m_products;
    QStringList m_producing; // states
    // Set by steps(), so relationUnit() is empty until that has run. It is the unit of the last
    // step that has a relation.
    mutable QString m_unit;
};

// What the machine did, and what it made, is read only where it matters.
MachineLimits::MachineLimits(const ConsumptionPeriod &period) : m_period(period) {
    const QStringList machine{period.machine};
    addRelations(m_relations, u"CoM2"_s, 3, machine, period);
    // Asked before the next table fills the same hash, because only owners with a product in their
    // key need the products.
    const bool needsProducts = !m_relations.isEmpty();
    addRelations(m_relations, u"CoM1"_s, 2, machine, period);
    if (!m_relations.isEmpty())
        loadStates();
    if (needsProducts)
        loadProducts();
    addRelations(m_relations, u"CoMp"_s, 1, machine, period);
}

void MachineLimits::loadStates() {
    for (const QString &table : m_period.tables(u"TSTU"_s)) {
        for (const Tstu &state : Tstu::LoadPeriod(m_period.machine, m_period.from, m_period.to, table))
            m_states.append({state.StartTime(), state.Id_TU});
        requireAnswer();
    }
}

void MachineLimits::loadProducts() {
    // The product active at the start comes first, so idAt() has an entry before the first change
    // and last() below has something to compare with.
    m_products = {
        {m_period.from, modMain::GetMachineActiveProduction(m_period.machine, m_period.from).Id_Prod}};
    requireAnswer();
    for (const QString &table : m_period.tables(u"TSPR"_s)) {
        for (EdbRows rows({.table = table,
                     .fields = u"MachDate,Id_Prod"_s,
                     .where = machineRange(m_period.machine, m_period.from, m_period.to) + u" AND "_s +
                              modMain::IsOfProdType(table, modMain::GoodProduct)});
             rows; rows.next()) {
            if (rows.text("Id_Prod") != m_products.last().id)
                m_products.append({StampOf(rows.text("MachDate")), rows.text("Id_Prod")});
        }
        requireAnswer();
    }
    m_producing = columnTexts({.table = u"TiUs"_s, .fields = u"Id"_s, .where = u"TUType=0"_s});
    requireAnswer();
}

// A standard of the time usage "0" is for every production without one of its own.
QStringList MachineLimits::ownersAt(const QString &moment) const {
    const QString &machine = m_period.machine;
    const QString state = idAt(m_states, moment);
    const QString product = idAt(m_products, moment);
    // The closest owner goes first, as relationAt() takes the first that fits. IM03 making HOUS100
    // in a producing state PRO gives IM03-PRO-HOUS100, IM03-0-HOUS100, IM03-PRO and IM03.
    QStringList owners;
    if (!product.isEmpty()) {
        owners << u"%1-%2-%3"_s.arg(machine, state, product);
        if (m_producing.contains(state))
            owners << u"%1-0-%2"_s.arg(machine, product);
    }
    return owners << machine + u'-' + state << machine;
}

// From which on other limits may hold.
QStringList MachineLimits::moments() const {
    QStringList moments;
    for (const QList<Change> &changes : {m_states, m_products}) {
        for (const Change &change : changes)
            moments << change.since;
    }
    for (const Versions &versions : m_relations) {
        for (const Version &version : versions) {
            moments << version.since;
            if (version.relation.Daily == 0)
                continue;
            // A version by time of day may take over again each day. From 20240105060000 to
            // 20240107060000, one of 220000 gives three moments, and the third is removed below
            // because it is past the end.
            for (QDate day = VarnekUtiCommon::StampToDate(m_period.from).date();
                 day <= VarnekUtiCommon::StampToDate(m_period.to).date(); day = day.addDays(1))
                moments << day.toString(u"yyyyMMdd"_s) + timeOf(version.relation.Id);
        }
    }
    // The start is removed here and added once afterwards, so the first step begins exactly there.
    moments.removeIf([&](const QString &moment) { return moment <= m_period.from || moment >= m_period.to; });
    moments << m_period.from;
    std::sort(moments.begin(), moments.end());
    moments.erase(std::unique(moments.begin(), moments.end()), moments.end());
    return moments;
}

QList<ConsLimits> MachineLimits::steps() const {
    QList<ConsLimits> steps;
    // No steps at all means that the machine has no limits, which LoadConsAndLimits() tells apart
    // from a step with empty ones.
    if (m_relations.isEmpty())
        return steps;
    const Core *former = nullptr;
    for (const QString &moment : moments()) {
        const Core *relation = relationAt(m_relations, ownersAt(moment), moment);
        // A step begins only where the relation changes. The first moment gets one even without a
        // relation, although former is null then too.
        if (!steps.isEmpty() && relation == former)
            continue;
        former = relation;
        steps << (relation ? limitsOf(*relation, u"CoMp"_s, moment) : ConsLimits{.DateTime = moment});
        if (relation)
            m_unit = relation->Id_Unit;
    }
    return steps;
}

// --- What is judged by them

// What is consumed at the very moment of a change belongs to the time before.
ConsLimits limitsBefore(const QList<ConsLimits> &steps, const QString &moment) {
    // With steps at 060000 and 220000, a record of 220000 still gets the first, and one of 060000
    // gets empty limits.
    const auto next =
        std::lower_bound(steps.begin(), steps.end(), moment,
                         [](const ConsLimits &step, const QString &stamp) { return step.DateTime < stamp; });
    return next == steps.begin() ? ConsLimits() : *std::prev(next);
}

QStringList namesIn(const QList<RecordedConsumption> &records, QString RecordedConsumption::*member) {
    QStringList names;
    for (const RecordedConsumption &record : records) {
        if (!(record.*member).isEmpty())
            names << record.*member;
    }
    names.removeDuplicates();
    return names;
}

// What a unit costs is told once.
void addPerson(ConsLimits &limits, const Core &relation) {
    // A machine's maximum of 10 and a person's of 2 make 12. The values below are taken over only
    // where the machine has none.
    limits.Min += relation.ConsMin;
    limits.Max += relation.ConsMax;
    if (limits.Seconds == 0)
        limits.Seconds = qint32(relation.Seconds);
    if (limits.Cost == 0)
        limits.Cost = relation.CostMin;
    if (limits.Co2 == 0)
        limits.Co2 = relation.Co2;
}

// The limits that one record after the other had.
QList<ConsLimits> stepsOf(const QList<JudgedConsumption> &records, const QString &from) {
    QList<ConsLimits> steps;
    for (const JudgedConsumption &record : records) {
        if (record.IsPrevious)
            continue;
        ConsLimits next = record.limits;
        next.DateTime = steps.isEmpty() ? from : record.GetDate();
        // Only other bounds start a step; a change of cost alone doesn't.
        if (steps.isEmpty() || steps.last().Min != next.Min || steps.last().Max != next.Max)
            steps << next;
    }
    return steps;
}

} // namespace

QString ConsAndLimits::perUnit() const {
    const QString per = isPerPiece ? VarnekLan::TranslateText(u"UnitAbbrev"_s) : relationUnit;
    return per.isEmpty() ? QString() : u'/' + per;
}

ConsAndLimits LoadConsAndLimits(ConsumptionPeriod period) {
    const Answers answers;
    // With what was entered this very second.
    period.to = std::min(period.to, VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), 1));
    ConsAndLimits found;
    found.unit = ConsTypeSet::UnitFromCoTy(period.type);
    const QList<RecordedConsumption> recorded = ConsumptionSet::LoadByPeriod(period);

    // What was entered at the very beginning is of the time before.
    ConsumptionPeriod judged = period;
    // limitsBefore() wants a step that starts earlier than the record, so the first one is moved
    // back a second to cover a record at the very start.
    if (std::ranges::any_of(recorded, [&](const auto &one) { return one.GetDate() == period.from; }))
        judged.from = VarnekUtiCommon::StampAfter(period.from, -1);
    const MachineLimits machine(judged);
    found.limits = machine.steps();
    found.relationUnit = machine.relationUnit();
    Relations products;
    Relations persons;
    addRelations(products, u"CoMd"_s, 1, namesIn(recorded, &RecordedConsumption::Id_Prod), period);
    addRelations(persons, u"CoMe"_s, 1, namesIn(recorded, &RecordedConsumption::Id_Pers), period);
    const QString lastProduct = recorded.isEmpty() ? QString() : recorded.last().Id_Prod;
    // Where the machine has limits and a meter, its readings are judged: records of no product and no person.
    // Early in a shift the last one is of the shift before.
    const auto isReading = [](const RecordedConsumption &one) {
        return one.Id_Prod.isEmpty() && one.Id_Pers.isEmpty();
    };
    // Without a last product this is false. The record before the period is looked at too, so it
    // can be the reading that decides.
    found.isPerPiece = products.contains(lastProduct) &&
                       (found.limits.isEmpty() || std::ranges::none_of(recorded, isReading));

    ConsAssign target;
    record::loadById(period.machine + u'-' + period.type, target);
    answers.require();
    const auto setTargets = [&](ConsLimits &limits) {
        constexpr float percent = 100;
        // 0 percent is the maximum and 100 the minimum: between 10 and 20, a target of 30 gives
        // 17.
        limits.Targ1 = limits.Max + target.Target1 / percent * (limits.Min - limits.Max);
        limits.Targ2 = limits.Max + target.Target2 / percent * (limits.Min - limits.Max);
    };

    for (const RecordedConsumption &one : recorded) {
        JudgedConsumption record{one, limitsBefore(found.limits, one.GetDate())};
        const auto of = [&](const Relations &relations, const QString &owner) {
            return relationAt(relations, {owner}, record.GetDate());
        };
        if (record.IsPrevious) {
            found.records << record; // nothing of this period
            continue;
        }
        const Core *product = of(products, record.Id_Prod);
        // A product without relations of its own is judged by those of the last one.
        if (found.isPerPiece && !product)
            product = of(products, lastProduct);
        if (product) {
            // Kept because the limits may be replaced just below, while a product's cost or CO2 of
            // 0 falls back to the machine's.
            const ConsLimits ofMachine = record.limits;
            if (found.isPerPiece)
                record.limits = limitsOf(*product, u"CoMd"_s, record.GetDate());
            record.limits.Cost = product->CostMin != 0 ? product->CostMin : ofMachine.Cost;
            record.limits.Co2 = product->Co2 != 0 ? product->Co2 : ofMachine.Co2;
        } else if (const Core *relation = of(persons, record.Id_Pers)) {
            addPerson(record.limits, *relation);
            if (found.relationUnit.isEmpty())
                found.relationUnit = relation->Id_Unit;
        }
        // Has to follow the person's share, which moves both bounds.
        setTargets(record.limits);
        const int seconds = found.isPerPiece || record.limits.IsDefault() ? 0 : record.limits.Seconds;
        if (seconds != 0 && record.LngTimeElapse != 0) {
            // 6 consumed in 1800 seconds, with limits for 3600, is a rate of 12; a first target of
            // 17 allows 8.5 in that time.
            record.ConsRate = float(double(record.Cons) * seconds / record.LngTimeElapse);
            record.target = double(record.limits.Targ1) * record.LngTimeElapse / seconds;
        } else if (found.isPerPiece && record.pieces != 0) {
            record.target = record.limits.Targ1 * record.pieces;
        }
        // This asks whether there is a target, so one of 0 counts as well. With limits for neither
        // a time nor a piece, the quantity itself is compared.
        record.isRateKnown = record.target || (seconds == 0 && !found.isPerPiece);
        found.records << record;
    }
    // Only now, as the loop above still looked up the machine's steps.
    if (found.isPerPiece)
        found.limits = stepsOf(found.records, period.from);
    for (ConsLimits &step : found.limits)
        setTargets(step);
    return found;
}

int ConsColorRole(const JudgedConsumption &record) {
    const ConsLimits &limits = record.limits;
    constexpr double rounding = 1e-6; // of rate and limit
    const auto isAbove = [&](double limit) { return record.ConsRate > limit * (1 + rounding); };
    // The second target is asked first, so a rate above both is red. With targets of 17 and 19, 18
    // is yellow and 17 is still green.
    return limits.IsDefault() || !record.isRateKnown ? modCommon::BUTTON
           : isAbove(limits.Targ2)                   ? modCommon::RED
           : isAbove(limits.Targ1)                   ? modCommon::YELLOW
                                                     : modCommon::GREEN;
}

} // namespace modCons
