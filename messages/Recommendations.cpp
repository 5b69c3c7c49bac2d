/*
 * Compares how long a stop or the change to a product took on a machine with the last time, and
 * tells the user when it was shorter or longer or is still going on. plugIn() hooks the two entry
 * points into the code that records stops and products, so it has to run before any advice
 * appears. Both run inside trapped(), gather the past durations in an Earlier, turn the latest
 * into a Recommendation and add the trend. tell() then stores the text in place of the previous
 * one and shows it, using the caller's list of kinds to avoid repeated windows.
 */
#include "messages/Recommendations.h"
#include "app/frmMessage.h"
#include "core/common/PLMC.h"
#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/ui/forms.h"
#include "data/machine/Mtbf.h"
#include "data/machine/Tius.h"
#include "data/order/Prod.h"
#include "data/realTime.h"
#include "data/record/Regi.h"
#include "data/record/Tspr.h"
#include "data/record/presentStamp.h"
#include "data/record/productionRegistration.h"
#include "data/recordChanges.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using modCommon::SecondsToMinSecText;
using VarnekUtiCommon::SecondsBetween;
using VarnekUtiCommon::StampOf;
using VarnekUtiCommon::StampToDate;

namespace {

// The same stop or product on the machine in the last months, by time.
struct Earlier {
    // Dates and values run in step, one pair for each past occurrence. Those that took no time are
    // part of the series and so weigh in the trend, but they don't set last. If last is still 0,
    // there is nothing to compare with.
    PLMC::Series durations;
    double last = 0; // the latest that took any time

    void add(const QString &start, double seconds) {
        durations.dates << StampToDate(start);
        durations.values << seconds;
        if (seconds != 0)
            last = seconds;
    }
};

// The kind is one of the levels in Regi. It decides whether the user wants the message, and also
// the level stored and the icon shown.
struct Recommendation {
    quint8 kind;
    QString text;
};

bool isWanted(quint8 kind) {
    // Each kind has its own bit, counted from StillRunning: that one is bit 0 with mask 1, a kind
    // two higher is bit 2 with mask 4. A kind below StillRunning would give a negative shift, so
    // none may be passed.
    return (program().options->Recommendations & (1 << (kind - Regi::StillRunning))) != 0;
}

QString percentage(double part) {
    // Takes a fraction, not a percentage: 0.125 gives 12.5, with one decimal.
    return localform::fixedText(part * 100, 1, localform::Grouping::Thousands);
}

// Gives nothing when the times are equal or the user doesn't want this kind. Going from 200 to 150
// seconds is Shorter, takes the text ending in Better and reports 25 percent. The caller must make
// sure that before isn't 0, since it is the divisor.
std::optional<Recommendation> compared(const char *what, double before, double now) {
    if (now == before)
        return std::nullopt;
    const quint8 kind = now < before ? Regi::Shorter : Regi::Longer;
    if (!isWanted(kind))
        return std::nullopt;
    const QString key = QLatin1StringView(what) + (now < before ? "Better"_L1 : "Worse"_L1);
    return Recommendation{kind, VarnekLan::GetMessageText(key, SecondsToMinSecText(int(before)),
                                                          SecondsToMinSecText(int(now)),
                                                          percentage(std::abs(now / before - 1)))};
}

// Has it become longer or shorter all the time? Not when a few very different ones would lead below nothing.
QString trend(const char *what, Earlier &earlier) {
    const auto line = PLMC::fit(1, earlier.durations);
    // Both ends of the fitted line must lie above zero, which also keeps the division below from
    // failing. A line from 100 to 130 gives 0.3, told as an increase of 30 percent together with
    // the number of occurrences.
    if (!line || std::min(line->values.first(), line->values.last()) <= 0)
        return {};
    const double change = (line->values.last() - line->values.first()) / line->values.first();
    if (change == 0)
        return {};
    const QString key = QLatin1StringView(what) + (change > 0 ? "_Inc"_L1 : "_Dec"_L1);
    return u' ' + VarnekLan::GetMessageText(key, percentage(std::abs(change)),
                                            QString::number(earlier.durations.values.size()));
}

// Starts with a space because it is appended to a message; without known times it is empty and the
// message stays as it is.
QString failureTimes(const QString &machine, const QString &timeUsage) {
    const auto times = Mtbf::TimesOf(machine, timeUsage);
    return times ? u' ' + VarnekLan::GetMessageText(u"RecTUMTBF"_s, localform::fixedText(times->between, 0),
                                                    localform::fixedText(times->repair, 0))
                 : QString();
}

// In place of what was said about the record before. It counts as seen.
void tell(const Recommendation &recommendation, const QString &link, const QString &machine,
          QList<quint8> &shown) {
    // The link names the table and the record, so each stop or product has one current message. If
    // the old one can't be deleted, that is told and the new one is still entered.
    if (!Regi::DeleteRecommendations(link))
        record::tellRefused(VarnekLan::TranslateText(u"cmdRegistry"_s).toLower());
    Regi entry{.Destination = program().person.Id,
               .DateTime = modMain::PresentStamp(machine),
               .Level = recommendation.kind,
               .Id_Author = u"CENTRAL"_s,
               .Id_Mach = machine,
               .Subject = recommendation.text,
               .Link = link,
               .Id_Pers_Viewed = program().person.Id};
    entry.Insert();
    // The entry is made each time, but the window opens only once for each kind as long as the
    // caller passes the same list.
    if (shown.contains(recommendation.kind))
        return;
    shown << recommendation.kind;
    // The window doesn't hold the caller, so recording goes on while it is shown.
    the<frmMessage>().ShowMessageText(
        recommendation.text,
        {.seconds = 20, .holdsCaller = false, .icon = modGUI_Uti::LevelIconNumber(recommendation.kind)});
}

// What starts or ends during a stop may part it, as an order does: it goes on in the next period.
bool goesOn(const Tstu &period) {
    // The key is machine and start stamp joined, so this finds a period with the same time usage
    // that begins exactly when this one ends. A gap of one second makes it a different stop.
    return bool(EdbRows({.table = u"TSTU"_s,
                         .fields = u"Id"_s,
                         .where = u"MachDate=%1 AND Id_TU=%2"_s.arg(
                             sqlText(period.Id_Process() + period.EndTime), sqlText(period.Id_TU)),
                         .limit = 1}));
}

// start: of the whole stop that the period belongs to.
Earlier stopsLike(const Tstu &period, QString &start) {
    const QString machine = period.Id_Process();
    QList<std::pair<QString, qint64>> stops; // start and seconds
    const auto endsAt = [&](const QString &moment) {
        return !stops.isEmpty() &&
               VarnekUtiCommon::StampAfter(stops.last().first, stops.last().second) == moment;
    };
    for (const Tstu &stop :
         record::load<Tstu>({.table = u"TSTU"_s,
         .fields = u"MachDate,Secs"_s,
         .where = machineRange(machine, realTime::before(period.StartTime()), period.StartTime()) +
                             u" AND Id_TU="_s + sqlText(period.Id_TU),
         .orderBy = u"MachDate"_s})) {
        // Periods that follow each other without a gap are joined: 600 seconds from 08:00 and 300
        // seconds from 08:10 become one stop of 900 seconds. The query has to be ordered by
        // MachDate, as only the last stop is checked.
        if (endsAt(stop.StartTime()))
            stops.last().second += stop.Secs;
        else
            stops.append({stop.StartTime(), stop.Secs});
    }
    // If the last stop runs right up to this period, it is the beginning of the same stop. It is
    // taken out of the history, so that the stop isn't compared with its own first part, and its
    // start becomes that of the whole.
    start = endsAt(period.StartTime()) ? stops.takeLast().first : period.StartTime();
    Earlier earlier;
    for (const auto &[begun, seconds] : std::as_const(stops))
        earlier.add(begun, double(seconds));
    return earlier;
}

void adviseOnStop(const QString &id, QList<quint8> &shown) {
    Tstu period;
    Tius timeUsage;
    // Only waiting and failures are advised on; other time usages end here without a message.
    if (!period.GetRecord(id) || !timeUsage.GetRecord(period.Id_TU) ||
        (timeUsage.TUType != Tius::Waiting && timeUsage.TUType != Tius::Failure))
        return;
    const bool isOpen = period.EndTime.isEmpty();
    QString start;
    Earlier earlier = stopsLike(period, start);
    // A stop in several parts is told once. While open, only its first part speaks; when closed,
    // only the last, after which nothing goes on. The check for last also keeps compared() from
    // dividing by 0.
    if (earlier.last == 0 || (isOpen ? start != period.StartTime() : goesOn(period)))
        return;
    // A closed stop is measured from the start of its first part. For an open one the text gives
    // the previous duration as minutes and seconds: 200 seconds becomes 3 and 20.
    std::optional<Recommendation> found;
    if (!isOpen)
        found = compared("RecTUClosed", earlier.last, SecondsBetween(start, period.EndTime));
    else if (isWanted(Regi::StillRunning))
        found = {Regi::StillRunning,
                 VarnekLan::GetMessageText(u"RecTUOpen"_s, QString::number(int(earlier.last) / 60),
                                           QString::number(int(earlier.last) % 60))};
    if (!found)
        return;
    if (timeUsage.TUType == Tius::Failure)
        found->text += failureTimes(period.Id_Process(), period.Id_TU);
    found->text += trend("RecTUTrend", earlier);
    tell(*found, u"TSTU"_s + id, period.Id_Process(), shown);
}

// How long it took each time until the machine produced.
Earlier changesTo(const QString &product, const QString &machine, const QString &start) {
    Earlier earlier;
    const QString from = realTime::before(start);
    const QStringList producing = Tstu::ProductionStarts(machine, from, realTime::after(start));
    for (const Tspr &change :
         record::load<Tspr>({.table = u"TSPR"_s,
         .fields = u"MachDate"_s,
         .where = machineRange(machine, from, start) + u" AND Paused=2 AND Id_Prod="_s + sqlText(product),
         .orderBy = u"MachDate"_s})) {
        const QString changed = StampOf(change.MachDate);
        // Finds the first production start at or after the change: for a change at 08:00 with
        // starts at 07:30 and 08:20 that is 08:20, so 1200 seconds. The search needs the starts
        // sorted by time.
        const auto produced = std::lower_bound(producing.begin(), producing.end(), changed);
        // A change that no production followed has no duration and is left out, rather than
        // counted as 0.
        if (produced != producing.end())
            earlier.add(changed, SecondsBetween(changed, *produced));
    }
    return earlier;
}

// machDate holds machine and start stamp in one text and is taken apart here. An id that isn't a
// known product gives no advice.
void adviseOnProduct(const QString &id, const QString &machDate, const QString &product,
                     QList<quint8> &shown) {
    if (!Prod().GetRecord(product))
        return;
    const QString machine = VarnekUtiCommon::WithoutStamp(machDate);
    const QString start = StampOf(machDate);
    Earlier earlier = changesTo(product, machine, start);
    // Empty as long as the machine hasn't produced since the change. Then the previous duration is
    // told as a guide, if the user wants such messages; otherwise the two durations are compared.
    const QString produced = Tstu::DateTimeToProduction(machine, start);
    std::optional<Recommendation> found;
    if (!produced.isEmpty() && earlier.last != 0)
        found = compared("RecPRChanged", earlier.last, SecondsBetween(start, produced));
    else if (produced.isEmpty() && earlier.last != 0 && isWanted(Regi::StillRunning))
        found = {Regi::StillRunning,
                 VarnekLan::GetMessageText(u"RecPRChanged"_s, SecondsToMinSecText(int(earlier.last)))};
    if (!found)
        return;
    found->text += trend("RecPRTrend", earlier);
    tell(*found, u"TSPR"_s + id, machine, shown);
}

// What was recorded is stored already: a failure here is only told.
template <typename Advise>
void trapped(const Advise &advise) {
    // With all kinds switched off, not even the queries are run.
    if (program().options->Recommendations == 0)
        return;
    // Only a RunTimeError is caught and shown; any other exception still reaches the caller.
    try {
        advise();
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
    }
}

} // namespace

// Sets the hooks through which recording a stop or a product asks for advice. The first passes its
// list by a handle that is dereferenced here, so it must not be null.
void Recommendations::plugIn() {
    Tstu::advise = [](const QString &id, const Tstu::ShownAdvice &shown) { StatusManual(id, *shown); };
    modScheOperations::reviewProduction = &ResultManual;
}

// The list belongs to the caller and is added to, so passing the same one to several calls keeps
// the windows from repeating.
void Recommendations::StatusManual(const QString &id, QList<quint8> &shown) {
    trapped([&] { adviseOnStop(id, shown); });
}

void Recommendations::ResultManual(const QString &id, const QString &machDate, const QString &product,
                                   QList<quint8> &shown) {
    trapped([&] { adviseOnProduct(id, machDate, product, shown); });
}
