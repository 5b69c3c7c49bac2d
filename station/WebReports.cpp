/*
 * Builds the table rows of a machine's reports. The address names the report, and a hash leads
 * from that name to the function that makes it. Each function loads the machine's record from a
 * starting moment until now, takes figures or seconds by state from it, and turns them into rows
 * with a bar.
 */
#include "station/WebReports.h"

#include "core/common/Descriptions.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "data/machine/Tius.h"
#include "data/people/Shif.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "station/WebPages.h"
#include "station/database.h"
#include "station/machineFigures.h"
#include "station/machineStates.h"

using namespace Qt::StringLiterals;
using machineFigures::Figures;

namespace {

// What was recorded of a machine from a moment until now.
class Past {
public:
    // Now is read once and kept, so that all figures from one object end at the same moment.
    Past(const QString &machine, const QDateTime &since) : m_since(since), m_now(Regional::SafeNow()) {
        Mach its;
        record::loadById(machine, its);
        m_recorded = {its, machineStates::types(), since, m_now};
    }
    Figures figures(const QDateTime &begin, const QDateTime &end) const {
        // An end in the future is moved to now: at 10:00, a day that ends at midnight is reckoned
        // until 10:00.
        return m_recorded.figures(begin, std::min(end, m_now));
    }
    Figures figures() const { return figures(m_since, m_now); }
    // Each period is cut to the time between the start and now, and one without an end runs until
    // now. With a start at 6:00, a period from 5:30 to 6:20 counts 1200 seconds. One that lies
    // wholly outside would come out negative and counts 0, though its state still gets an entry.
    QHash<QString, qint64> secondsByState() const {
        QHash<QString, qint64> seconds;
        for (const Tstu &period : m_recorded.periods) {
            const QDateTime begin = std::max(m_since, VarnekUtiCommon::StampToDate(period.StartTime()));
            const QDateTime end = period.EndTime.isEmpty()
                                      ? m_now
                                      : std::min(m_now, VarnekUtiCommon::StampToDate(period.EndTime));
            seconds[period.Id_TU] += std::max<qint64>(0, clockwork::secondsBetween(begin, end));
        }
        return seconds;
    }

private:
    QDateTime m_since;
    QDateTime m_now;
    machineFigures::Recorded m_recorded;
};

// With a bar as long as its part of the whole.
QString row(const QString &name, const QString &value, double part, int colorRole = modCommon::BLUE) {
    // Only the bar is limited; the value beside it isn't. A part of 1.2 reads as 120 percent next
    // to a full bar.
    const int percent = qRound(100 * std::clamp(part, 0.0, 1.0));
    return u"<tr>%1%2<td style='width:60%'><div style='width:%3%;height:1em;background:%4'></div></td></tr>"_s
        .arg(WebPages::cell(name), WebPages::cell(value), QString::number(percent),
             WebPages::color(modCommon::GetThemeColor(0, colorRole)));
}
QString percentRow(const QString &name, double part) {
    return row(name, Regional::SafeFormatNumber(100 * part, 1) + u" %"_s, part);
}

QString losses(const QString &machine, const QString &language) {
    const Figures figures = Past(machine, Shif::PresentPeriod(machine).start).figures();
    const auto word = [&](const QString &key) { return modCommon::LookupLangText(key, language); };
    return percentRow(word(u"lblOEE"_s), figures.oee()) +
           percentRow(word(u"Availability"_s), figures.availability) +
           percentRow(word(u"lblOEEEfic"_s), figures.performance) +
           percentRow(word(u"Quality"_s), figures.quality);
}

QString states(const QString &machine, const QString &language) {
    const QHash<QString, qint64> seconds = Past(machine, Shif::PresentPeriod(machine).start).secondsByState();
    QStringList ids = seconds.keys();
    // Longest first, by the negated seconds. The id settles ties, as the order of a hash's keys
    // isn't fixed.
    std::ranges::sort(ids, [&](const QString &one, const QString &other) {
        return std::pair(-seconds[one], one) < std::pair(-seconds[other], other);
    });
    const auto known = database::query(
        u"SELECT Id,%1,TUType FROM z9tius WHERE Id IN (%2)"_s.arg(descColumn(language), sqlTextList(ids)));
    const QStringList knownIds = known->texts(0);
    QString rows;
    for (const QString &id : std::as_const(ids)) {
        // The database gives its rows in an order of its own, so each is looked up by id. A state
        // that it doesn't know appears under its bare id, without a type.
        const int place = int(knownIds.indexOf(id));
        constexpr int minute = 60;
        // Hours and minutes, with leftover seconds dropped: 7500 seconds are 125 minutes, shown as
        // 2:05. The bar is measured against the longest state, which comes first, so 30 minutes
        // beside a longest of 60 fill half.
        rows += row(
            place < 0 ? id : known->text(place, 1),
            u"%1:%2"_s.arg(seconds[id] / minute / minute)
                .arg(seconds[id] / minute % minute, 2, 10, QChar(u'0')),
            modCommon::SafeDivide(double(seconds[id]), double(seconds[ids.first()])),
            modCommon::TimeUseTypeColorRole(place < 0 ? int(Tius::NoType) : known->text(place, 2).toInt()));
    }
    return rows;
}

// Seven rows, oldest first: the six days before today, then today until now. The language is
// unused, but the parameter must stay to fit the hash of reports.
QString lastDays(const QString &machine, const QString &) {
    constexpr int days = 7;
    // In UTC each day has 24 hours, so adding a day lands on midnight again.
    const QDateTime today(Regional::SafeNow().date(), QTime(0, 0), Qt::UTC);
    const Past past(machine, today.addDays(1 - days));
    QString rows;
    for (QDateTime day = today.addDays(1 - days); day <= today; day = day.addDays(1))
        rows += percentRow(localform::shortDate(day), past.figures(day, day.addDays(1)).oee());
    return rows;
}

} // namespace

QString WebReports::table(const QString &address, const QString &machine, const QString &language) {
    static const QHash<QString, QString (*)(const QString &, const QString &)> reports{
        {u"replosses"_s, &losses}, {u"repstatus"_s, &states}, {u"repefficiency"_s, &lastDays}};
    // Takes what stands between "&n_fich=" and the next "&": "x?a=1&n_fich=repstatus&b=2" gives
    // repstatus. Without that field the name is empty, no function is found, and the answer is
    // empty.
    const auto report = reports.value(address.section(u"&n_fich="_s, 1).section(u'&', 0, 0));
    return report ? report(machine, language) : QString();
}
