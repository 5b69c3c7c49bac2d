/*
 * Derives from a machine's recorded failures how often each cause strikes and how long it lasts,
 * and from the mean gap which one is due next. causesOf gathers the periods into one Cause for
 * each time usage, once for all products together and once for the product being made. writeCauses
 * replaces the machine's rows with the result, while forecast needs only the part for all
 * products. tick goes through the machines in small portions with a transaction for each; foresee
 * makes the forecast alone and leaves the rows of z9mtbf as they are.
 */
#include "station/FailureCauses.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/machine/Tius.h"
#include "data/record/Tstu.h"
#include "platform/clock.h"
#include "station/Settings.h"
#include "station/database.h"
#include "station/machineFigures.h"
#include "station/machineStates.h"

#include <map>

using namespace Qt::StringLiterals;

namespace {

struct Cause {
    int count = 0;
    qint64 secondsBetween = 0; // from the end of one to the next
    qint64 secondsStanding = 0;
    QDateTime last;
    QDateTime lastEnd;

    // An order that starts meanwhile, or a person, may have parted the failure.
    bool goesOnAt(const QDateTime &start) const { return count > 0 && lastEnd == start; }
    // Wants the periods in order of time. One that starts exactly where the last ended prolongs
    // that failure: 10:00 to 10:20 and 10:20 to 10:30 give a count of 1, 1800 seconds of standing
    // and 10:00 as last. The first failure has none before it, so its sinceLast is ignored.
    void add(const QDateTime &start, const QDateTime &end, qint64 sinceLast) {
        if (!goesOnAt(start)) {
            if (count++ > 0)
                secondsBetween += sinceLast;
            last = start;
        }
        secondsStanding += clockwork::secondsBetween(start, end);
        lastEnd = end;
    }
    // Three failures have two gaps between them, hence one less than the count.
    double meanBetween() const { return modCommon::SafeDivide(double(secondsBetween), count - 1); }
};
using Causes = std::map<QString, Cause>; // by time usage

// Which product the machine made when. A record tells what was made until then.
class ProductTimes {
public:
    explicit ProductTimes(const QList<machineFigures::Record> &records) {
        for (const auto &record : records) {
            if (record.isGood)
                m_runs.append({record.when, record.product});
        }
    }
    // Takes the first run that ends at or after the moment, so the runs must be in order of time.
    // Past the last run the machine is taken to go on with the same product; without any good
    // record the answer is empty.
    QString at(const QDateTime &moment) const {
        const auto run =
            std::find_if(m_runs.begin(), m_runs.end(), [&](const auto &one) { return one.first >= moment; });
        return run != m_runs.end() ? run->second : m_runs.isEmpty() ? QString() : m_runs.last().second;
    }
    // Each run reaches from the end of the one before to its own end. With A until 10:00 and B
    // until 11:00, the time from 09:30 to 10:30 holds 1800 seconds of A: the first run adds them,
    // the second moves begin past the end and finishes the loop.
    qint64 seconds(const QString &product, const QDateTime &from, const QDateTime &to) const {
        qint64 seconds = 0;
        QDateTime begin = from;
        for (const auto &[end, made] : m_runs) {
            if (end <= begin)
                continue;
            if (made == product)
                seconds += clockwork::secondsBetween(begin, std::min(end, to));
            begin = end;
            if (begin >= to)
                return seconds;
        }
        // Only reached when the runs end before the time does; the rest then belongs to the last
        // product.
        return seconds + (at(to) == product ? clockwork::secondsBetween(begin, to) : 0);
    }

private:
    QList<std::pair<QDateTime, QString>> m_runs; // until when
};

// By product; the empty one stands for all.
std::map<QString, Causes> causesOf(const QString &machine, const QHash<QString, int> &types,
                                   const QDateTime &now) {
    const int minutes = settings().number(u"CalcMTBFLimit"_s);
    const QString from = VarnekUtiCommon::DateToStamp(now.addSecs(-60 * qint64(minutes)));
    const ProductTimes products(machineFigures::records(machine, from));
    std::map<QString, Causes> causes;
    for (const Tstu &period : machineFigures::periods(machine, from, VarnekUtiCommon::DateToStamp(now))) {
        // A time usage that types doesn't know counts as a failure, too.
        if (types.value(period.Id_TU, Tius::Failure) != Tius::Failure)
            continue;
        const QDateTime start = VarnekUtiCommon::StampToDate(period.StartTime());
        const QDateTime end = period.EndTime.isEmpty() ? now : VarnekUtiCommon::StampToDate(period.EndTime);
        Cause &cause = causes[{}][period.Id_TU];
        cause.add(start, end, clockwork::secondsBetween(cause.lastEnd, start));
        // Asks for the start of the whole failure, which add has just settled: a later part of it
        // goes to the same product as the first, even if the product changed meanwhile.
        if (const QString product = products.at(cause.last); !product.isEmpty()) {
            Cause &own = causes[product][period.Id_TU];
            // For a product, only the time in which it was made counts as the gap, not what the
            // machine spent on others.
            own.add(start, end, own.count > 0 ? products.seconds(product, own.lastEnd, start) : 0);
        }
    }
    return causes;
}

void writeCauses(const QString &machine, const std::map<QString, Causes> &causes, const QString &stamp) {
    // The hyphen closes the machine's name; without it, M1 would take the rows of M12 along.
    const QString own = keyBegins(machine + u'-');
    database::execute(u"DELETE FROM z9mtbf WHERE "_s + own);
    QStringList rows;
    QVariantList values;
    for (const auto &[product, ofProduct] : causes) {
        for (const auto &[timeUsage, cause] : ofProduct) {
            rows << u"(?,?,?,?,?,?)"_s;
            values << machine + u'-' + timeUsage + u'-' + product << cause.secondsBetween << cause.count
                   << cause.secondsStanding << VarnekUtiCommon::DateToStamp(cause.last) << stamp;
        }
    }
    if (!rows.isEmpty())
        database::execute(u"REPLACE INTO z9mtbf (Id,MTBFSecs,MTBFCount,MTTRSecs,Last,Upd) VALUES "_s +
                              rows.join(u','),
                          values);
}

// One forecast at a time, of the failure that is due first.
void forecast(const QString &machine, const Causes &causes, const QDateTime &now) {
    const int minutes = settings().number(u"EnviPredictionsAreValidFor"_s);
    const QDateTime end = now.addSecs(60 * qint64(minutes));
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    // A forecast whose time is still to come keeps another from being made.
    const auto open = database::query(u"SELECT 1 FROM z9envi WHERE "_s + machineRange(machine, stamp));
    if (open->rowCount() > 0)
        return;
    QString expected;
    QDateTime when = end;
    for (const auto &[timeUsage, cause] : causes) {
        const QDateTime next = cause.last.addSecs(qint64(cause.meanBetween()));
        // One failure alone has no gap to reckon with. As when moves forward to each hit, the
        // earliest remains: at 12:00 with 120 minutes of validity, a last failure at 10:00 and a
        // mean of three hours give 13:00, and after that only something earlier is taken.
        if (cause.count < 2 || timeUsage == machineStates::unjustified || next <= now || next >= when)
            continue;
        expected = timeUsage;
        when = next;
    }
    if (expected.isEmpty())
        return;
    // The chance of at least one failure within the validity when failures come at random at a
    // constant rate: 120 minutes and a mean of 10800 seconds give 1 - exp(-7200 / 10800), about
    // 0.49.
    const double probability = 1 - std::exp(-60.0 * minutes / causes.at(expected).meanBetween());
    database::write(ChangeRecord::insert(u"Envi"_s)
                        .key(database::newId())
                        .key(machine + VarnekUtiCommon::DateToStamp(when))
                        .key(expected)
                        .value(stamp)
                        .value(probability)
                        .value(0)
                        .value(1));
}

} // namespace

void FailureCauses::foresee(const QString &machine, const QDateTime &moment) {
    const std::map<QString, Causes> causes = causesOf(machine, machineStates::types(), moment);
    if (const auto all = causes.find({}); all != causes.end())
        forecast(machine, all->second, moment);
}

void FailureCauses::tick() {
    constexpr int minuteMs = 60'000;
    constexpr int atOnce = 3;
    // A new round begins only when the last one is through, however long that took.
    if (m_left.isEmpty() && m_round.hasPassed(settings().number(u"CalcMTBFEvery"_s) * minuteMs))
        m_left = columnTexts({.table = u"Mach"_s, .fields = u"Id"_s});
    if (m_left.isEmpty())
        return;
    const QDateTime moment = Regional::SafeNow();
    const QHash<QString, int> types = machineStates::types();
    for (int count = 0; count < atOnce && !m_left.isEmpty(); ++count) {
        const QString machine = m_left.takeFirst(); // when it is refused, the others don't wait for it
        std::map<QString, Causes> causes = causesOf(machine, types, moment);
        DbTransaction transaction;
        writeCauses(machine, causes, VarnekUtiCommon::DateToStamp(moment));
        // Without failures the index adds an empty entry, in which forecast finds nothing to
        // expect. It comes after writeCauses, which has no use for it.
        if (settings().isOn(u"Envision"_s))
            forecast(machine, causes[{}], moment);
        transaction.commit();
    }
}
