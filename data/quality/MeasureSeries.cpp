/*
 * Fills a chart's series and answers which settings apply to each sample. load() takes the
 * versions up to the end of the period, uses the newest for unit and sample size, reads the
 * samples and then assigns messages to gaps that lasted too long. versionOf() and isOutside() work
 * on what load() has stored and ask the database nothing.
 */
#include "data/quality/MeasureSeries.h"

#include "data/quality/MeasSet.h"
#include "data/record/Regi.h"

using namespace Qt::StringLiterals;

namespace {

// When the next sample was taken, and now behind the newest one.
QString endOfGap(const QList<Spcd::Sample> &samples, qsizetype i, const QString &now) {
    // Samples run from newest to oldest, so the one taken next has the smaller index.
    return i == 0 ? now : samples[i - 1].stamp;
}

bool isLate(const QString &from, const QString &to, int every) {
    // Whole minutes are compared: with every at 60, a gap of 60 minutes 59 seconds is not late,
    // one of 61 minutes is.
    return VarnekUtiCommon::StampToDate(from).secsTo(VarnekUtiCommon::StampToDate(to)) / 60 > every;
}

} // namespace

// What is older than all of them belongs to the first.
const Meas &MeasureSeries::versionOf(const Spcd::Sample &sample) const {
    for (auto version = versions.rbegin(); version != versions.rend(); ++version) {
        if (VarnekUtiCommon::StampOf(version->Id) <= sample.stamp)
            return *version;
    }
    return versions.isEmpty() ? measure : versions.first();
}

bool MeasureSeries::isOutside(const Spcd::Sample &sample) const {
    return versionOf(sample).isOutOfControl(sample.average);
}

void MeasureSeries::load(const QString &from, const QString &to, int most) {
    versions = MeasSet::LoadVersions(product, program, code);
    // The last remaining version is then the one that holds at the end of the period. If none
    // remains, no samples are read.
    versions.removeIf([&](const Meas &version) { return VarnekUtiCommon::StampOf(version.Id) > to; });
    if (versions.isEmpty())
        return;
    measure = versions.last();
    unit = measure.Unit();
    samples = Spcd::LoadDataCount({.key = key(), .from = from, .to = to, .size = measure.SizeSb}, most);
    // One empty text for each sample, set before the early return, so that both lists can be read
    // by the same index.
    gapReasons.resize(samples.size());
    if (samples.isEmpty() || measure.Every < 1)
        return;
    const QString now = VarnekUtiCommon::GetNowStamp();
    QList<Regi> reasons = Regi::SPCNoDataJusts(machine, key(), samples.last().stamp, now);
    reasons.removeIf([length = key().size()](const Regi &message) { // D10 is not D1
        return message.Subject.size() > length && message.Subject[length].isLetterOrNumber();
    });
    for (qsizetype i = 0; i < samples.size(); ++i) {
        const QString begin = samples[i].stamp, end = endOfGap(samples, i, now);
        // The start belongs to the gap and the end doesn't, so a message at the moment of the next
        // sample counts for the gap after that one.
        const auto reason = std::find_if(reasons.begin(), reasons.end(), [&](const Regi &message) {
            return message.DateTime >= begin && message.DateTime < end;
        });
        if (reason != reasons.end() && isLate(begin, end, measure.Every))
            gapReasons[i] = reason->Id;
    }
}
