#include "station/FailureCauses.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/machine/Tius.h"
#include "data/record/Tstu.h"
#include "station/Settings.h"
#include "station/database.h"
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

    double meanBetween() const { return modCommon::SafeDivide(double(secondsBetween), count - 1); }
};
using Causes = std::map<QString, Cause>; // by time usage

Causes causesOf(const QString &machine, const QHash<QString, int> &types, const QDateTime &now) {
    const int minutes = settings().number(u"CalcMTBFLimit"_s);
    Causes causes;
    for (const Tstu &period :
         Tstu::LoadPeriod(machine, VarnekUtiCommon::DateToStamp(now.addSecs(-60 * qint64(minutes))),
                          VarnekUtiCommon::DateToStamp(now))) {
        if (types.value(period.Id_TU) != Tius::Failure)
            continue;
        const QDateTime start = VarnekUtiCommon::StampToDate(period.StartTime());
        const QDateTime end = period.EndTime.isEmpty() ? now : VarnekUtiCommon::StampToDate(period.EndTime);
        Cause &cause = causes[period.Id_TU];
        if (cause.count++ > 0)
            cause.secondsBetween += cause.lastEnd.secsTo(start);
        cause.secondsStanding += start.secsTo(end);
        cause.last = start;
        cause.lastEnd = end;
    }
    return causes;
}

// The last part of the key is a product; an empty one stands for all.
void writeCauses(const QString &machine, const Causes &causes, const QString &stamp) {
    const QString own = keyBegins(machine + u'-');
    database::execute(u"DELETE FROM z9mtbf WHERE "_s + own);
    for (const auto &[timeUsage, cause] : causes)
        database::execute(
            u"INSERT INTO z9mtbf (Id,MTBFSecs,MTBFCount,MTTRSecs,Last,Upd) VALUES (?,?,?,?,?,?)"_s,
            {machine + u'-' + timeUsage + u'-', cause.secondsBetween, cause.count, cause.secondsStanding,
             VarnekUtiCommon::DateToStamp(cause.last), stamp});
}

// One forecast at a time, of the failure that is due first.
void forecast(const QString &machine, const Causes &causes, const QDateTime &now) {
    const int minutes = settings().number(u"EnviPredictionsAreValidFor"_s);
    const QDateTime end = now.addSecs(60 * qint64(minutes));
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    const auto open = database::query(u"SELECT 1 FROM z9envi WHERE "_s + machineRange(machine, stamp));
    if (open->rowCount() > 0)
        return;
    QString expected;
    QDateTime when = end;
    for (const auto &[timeUsage, cause] : causes) {
        const QDateTime next = cause.last.addSecs(qint64(cause.meanBetween()));
        if (cause.count < 2 || timeUsage == machineStates::unjustified || next <= now || next >= when)
            continue;
        expected = timeUsage;
        when = next;
    }
    if (expected.isEmpty())
        return;
    const double probability = 1 - std::exp(-60.0 * minutes / causes.at(expected).meanBetween());
    database::write(ChangeRecord::insert(u"Envi"_s)
                        .key(modCommon::MakeUniqueName(u"CENTRAL"_s))
                        .key(machine + VarnekUtiCommon::DateToStamp(when))
                        .key(expected)
                        .value(stamp)
                        .value(probability)
                        .value(0)
                        .value(1));
}

} // namespace

void FailureCauses::tick() {
    constexpr int minuteMs = 60'000;
    constexpr qsizetype atOnce = 3;
    if (m_left.isEmpty() && m_round.hasPassed(settings().number(u"CalcMTBFEvery"_s) * minuteMs)) {
        m_left = columnTexts({.table = u"Mach"_s, .fields = u"Id"_s});
    }
    if (m_left.isEmpty())
        return;
    const QDateTime moment = Regional::SafeNow();
    const QHash<QString, int> types = machineStates::types();
    for (const QString &machine : m_left.mid(0, atOnce)) {
        const Causes causes = causesOf(machine, types, moment);
        DbTransaction transaction;
        writeCauses(machine, causes, VarnekUtiCommon::DateToStamp(moment));
        if (settings().isOn(u"Envision"_s))
            forecast(machine, causes, moment);
        transaction.commit();
    }
    m_left = m_left.mid(atOnce);
}
