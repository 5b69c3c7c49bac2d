/*
 * Keeps the alerts for repeated measures in step with what the machines produce. From the machines
 * come the measures that apply, then their latest samples; with these the open alerts are closed
 * or kept, and a measure that is due without one gets a new alert. What stays unanswered too long
 * is named in the live row of its machine. One moment, taken at the start, serves the whole run,
 * so its comparisons agree with each other.
 */
#include "station/dueMeasures.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/machine/Tius.h"
#include "data/people/ShiftsAt.h"
#include "data/quality/MeasSet.h"
#include "data/quality/Spca.h"
#include "data/quality/Spcd.h"
#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

// Meas.Events
enum Event { OfProduct = 1, OfOrder, OfBoth, OfField };
// Stands in for the interval where a measure has none, so that isLate has something to take a
// fifth of.
constexpr int minutesAfterEvent = 10;

// Points into the caller's list of machines, which has to stay alive and unchanged as long as the
// measures are used.
struct DueMeasure {
    const Mach *machine;
    Meas measure;
    QString lastSample = {}; // when it was taken; empty: none yet
    QString lastMoment = {}; // to which the latest values belong

    QString name() const { return measure.Id.section(u'-', 0, 2); }
    // Machine M and measure P-G-W give M-P-G-W-. The dash at the end closes the last part, so W is
    // not mistaken for the beginning of W2.
    QString key() const { return machine->Id + u'-' + name() + u'-'; }
    int minutes() const { return measure.Every > 0 ? measure.Every : minutesAfterEvent; }
    // The empty last element yields the same dash at the end as in key().
    bool isOf(const Spca &alert) const {
        return key() ==
               QStringList{alert.Id_Proc, alert.Id_Prod, alert.Id_Prog, alert.Id_Meas, {}}.join(u'-');
    }
};

// What is measured again and again on the machines that produce, in programs that are active. A measure may
// have moved to another machine since.
QList<DueMeasure> measuresOf(const QList<Mach> &machines, const QString &now) {
    QHash<QString, const Mach *> producing; // by machine and product
    QStringList products;
    for (const Mach &machine : machines) {
        if (machine.State.TUTypeCurrent != Tius::Production || machine.State.Id_Prod.isEmpty())
            continue;
        // Upper case here and in the lookup below lets ids meet that differ in case alone.
        producing.insert((machine.Id + u'-' + machine.State.Id_Prod).toUpper(), &machine);
        products << machine.State.Id_Prod;
    }
    QList<DueMeasure> measures;
    if (products.isEmpty())
        return measures;
    // For P-G-W, product P has to be in production and program P-G must not have status 0.
    const QList<Meas> versions = record::load<Meas>(
        {.table = u"Meas"_s,
         .where = u"SUBSTRING_INDEX(Id,'-',1) IN (%1) AND SUBSTRING_INDEX(Id,'-',2) NOT IN "
                  "(SELECT Id FROM z9prpg WHERE Status=0)"_s.arg(sqlTextList(products))});
    requireAnswer();
    for (const Meas &measure : MeasSet::InForce(versions, now)) {
        const Mach *machine =
            producing.value((measure.Id_Mach + u'-' + measure.Id.section(u'-', 0, 0)).toUpper());
        // With neither interval nor event there is nothing that would make it due again. The
        // lookup yields null when the measure belongs to a machine that doesn't make this product
        // now.
        if (machine && (measure.Every > 0 || measure.Events != 0))
            measures.append({machine, measure});
    }
    return measures;
}

// Values of a lot belong to its moment, whenever they are taken; that is what their ids begin with.
void readLastSamples(QList<DueMeasure> &measures, const QString &now) {
    // Needs at least one measure, or there would be no statement to send. Each part carries the
    // index of its measure, because those without a sample return no row and the rows could not be
    // counted off.
    QStringList questions;
    for (qsizetype i = 0; i < measures.size(); ++i)
        questions << u"(SELECT %1,RIGHT(Id2,14),LEFT(Id,14) FROM z9spcd WHERE "_s.arg(i) +
                         machineUntil(measures[i].key(), now, u"Id2"_s) +
                         u" ORDER BY Id2 DESC,SubGroup DESC,Id DESC LIMIT 1)"_s;
    const auto found = database::query(questions.join(u" UNION ALL "_s));
    for (int row = 0; row < found->rowCount(); ++row) {
        const QString taken = found->text(row, 2);
        // An id that doesn't begin with digits tells no time; then the moment alone counts.
        const bool isStamp = std::ranges::all_of(taken, [](QChar letter) { return letter.isDigit(); });
        DueMeasure &measure = measures[found->text(row, 0).toInt()];
        measure.lastMoment = found->text(row, 1);
        // The later one holds: a lot of 10:00 measured at 10:20 was sampled at 10:20. Stamps of
        // equal length compare as text like times.
        measure.lastSample = std::max(measure.lastMoment, isStamp ? taken : QString());
    }
}

// Of what the machine makes now? The values of a lot belong to its latest record.
bool isOfPresent(const DueMeasure &due) {
    const Macs &state = due.machine->State;
    // A sample at the very stamp of a new product or order counts for it. For a field, the moment
    // has to be later than the stamp of the second value that is returned. Without a known event
    // the interval alone decides.
    switch (due.measure.Events) {
    case OfProduct:
        return due.lastSample >= state.Id_ProdSince;
    case OfOrder:
        return due.lastSample >= state.PNSince;
    case OfBoth:
        return due.lastSample >= std::max(state.Id_ProdSince, state.PNSince);
    case OfField:
        return due.lastMoment >
               Meas::GetFieldValues(due.measure.FieldVar, state.Id_Prod, state.Id).value(1).stamp;
    default:
        return true;
    }
}

bool isDue(const DueMeasure &due, const QString &now) {
    // A missing sample or a new event makes it due at once, whatever the interval says.
    if (due.lastSample.isEmpty() || !isOfPresent(due))
        return true;
    const int every = due.measure.Every;
    // With 30 and a sample at 08:00 it is not due before 08:30, and then only if the production
    // reaches 30 as well. A machine that has hardly produced is not asked. The production is
    // looked up last, when the time has passed.
    return every > 0 && VarnekUtiCommon::SecondsBetween(due.lastSample, now) >= 60 * every &&
           Spcd::GetProduction(due.key(), now, due.machine->Id, every) >= every;
}

void close(const Spca &alert) {
    database::write(ChangeRecord::update(u"SPCa"_s).set(u"Done"_s, 1).where(u"Id"_s, alert.Id));
}

// The alert bears the moment of this run, so it cannot be late at once. It is returned for renew
// to treat like one that was loaded.
Spca askFor(const DueMeasure &due, const QString &now) {
    const Spca alert{.Id = modCommon::MakeUniqueName(u"CENTRAL"_s),
                     .DateTime = now,
                     .Type = Spca::ToJustify,
                     .Id_Proc = due.machine->Id,
                     .Id_Prod = due.measure.Id.section(u'-', 0, 0),
                     .Id_Prog = due.measure.Id_Prog(),
                     .Id_Meas = due.measure.Id_Meas(),
                     .Viewed = 1}; // it is no finding
    database::write(record::insertion(alert));
    return alert;
}

// The machine makes the product, but the measure is no longer taken there.
bool isObsolete(const Spca &alert, const QList<Mach> &machines, const QList<DueMeasure> &measures) {
    // While the machine stands still or makes something else, the alert is left alone here, since
    // its measure is missing from the list for that reason.
    const auto machine = std::ranges::find(machines, alert.Id_Proc, &Mach::Id);
    return alert.Type == Spca::ToJustify && machine != machines.end() &&
           machine->State.TUTypeCurrent == Tius::Production && machine->State.Id_Prod == alert.Id_Prod &&
           std::ranges::none_of(measures, [&](const DueMeasure &due) { return due.isOf(alert); });
}

// A fifth of the interval is left to take it in.
bool isLate(const DueMeasure &due, const Spca &alert, const QString &now) {
    // A fifth of a minute in seconds. An interval of 60 minutes gives 720 seconds, an event 120.
    constexpr int minuteFifth = 12;
    return alert.Type == Spca::ToJustify && alert.Params.isEmpty() &&
           VarnekUtiCommon::SecondsBetween(alert.DateTime, now) >= minuteFifth * due.minutes();
}

} // namespace

void dueMeasures::renew(const QList<Mach> &machines) {
    const QDateTime moment = Regional::SafeNow();
    const QString now = VarnekUtiCommon::DateToStamp(moment);
    const ShiftsAt shifts(moment);
    QList<DueMeasure> measures = measuresOf(machines, now);
    QHash<QString, QString> late; // by machine
    const QList<Spca> open =
        record::load<Spca>({.table = u"SPCa"_s, .where = u"Done=0"_s, .orderBy = u"DateTime,Id"_s});
    requireAnswer(); // or they would be asked for twice
    // Closing doesn't take an alert out of this list. An obsolete one belongs to none of the
    // measures, though, so the loop below doesn't close it again.
    for (const Spca &alert : open) {
        if (isObsolete(alert, machines, measures))
            close(alert);
    }
    if (!measures.isEmpty()) {
        readLastSamples(measures, now);
        for (const DueMeasure &due : std::as_const(measures)) {
            std::optional<Spca> asked;
            // The alerts come oldest first. The first that still holds is kept, and further ones
            // for the same measure are closed as duplicates. A sample later than the alert has
            // answered it: asked at 10:00, taken at 10:05.
            for (const Spca &alert : open) {
                if (!due.isOf(alert))
                    continue;
                // An alert from the future would look unanswered and could not become late until
                // the clock had caught up with it.
                const bool isOfWrongClock = alert.Type == Spca::ToJustify && alert.DateTime > now;
                // Each shift is asked anew.
                if (alert.DateTime < due.lastSample || asked || isOfWrongClock ||
                    alert.DateTime < shifts.periodOf(alert.Id_Proc).from())
                    close(alert);
                else
                    asked = alert;
            }
            if (!asked && isDue(due, now))
                asked = askFor(due, now);
            // The row has room for one name, so the first late measure of a machine is the one
            // that shows.
            if (asked && isLate(due, *asked, now) && !late.contains(due.machine->Id))
                late.insert(due.machine->Id, due.name());
        }
    }
    // Machines without a late measure are gone through too: their empty text clears what an
    // earlier run has put there.
    for (const Mach &machine : machines) {
        Macs row = machine.State;
        row.SPCReq = late.value(machine.Id);
        if (!row.Id.isEmpty())
            database::writeLiveRow(machine.State, row, u"Id"_s, machine.Id);
    }
}
