/*
 * Edits the work shifts and checks them in two ways. Before saving, the typed times are compared
 * with each other and with the stored ones, which may raise questions. On demand, a search asks
 * for each machine which shift holds at a moment, jumps to that shift's end and asks again, until
 * it meets a gap or passes the end of the period. Both rely on times kept as five-character texts,
 * which mayStore brings about. Storing also moves or deletes rows that refer to a shift, and
 * renews the planned calendar when times differ.
 */
#include "config/frmConfShifts.h"
#include "app/frmMessage.h"
#include "app/questions.h"
#include "config/frmConfExcep.h"
#include "core/ui/gridBars.h"
#include "data/machine/Mach.h"
#include "data/machine/plannedCalendar.h"
#include "data/people/Pers.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int minutesOfDay = 24 * 60;

// An end that isn't after the start is on the next day.
int minutesOf(const Shif &shift) {
    // From 22:00 to 06:00 secsTo gives -57600, so -960 minutes, and a day added makes 480. Equal
    // times give 0 and count as a whole day of 1440.
    const QTime start = QTime::fromString(shift.TimeStart, u"hh:mm"_s);
    const QTime end = QTime::fromString(shift.TimeEnd, u"hh:mm"_s);
    const int minutes = start.secsTo(end) / 60;
    return minutes > 0 ? minutes : minutes + minutesOfDay;
}

// Does each begin when the one before ends, and do they fill a day?
bool fillDay(QList<Renamable<Shif>> shifts) {
    // The list is a copy, so sorting leaves the records in their own order. Texts sort like times
    // only because both have leading zeros.
    std::ranges::sort(shifts, {}, &Shif::TimeStart);
    int minutes = 0;
    for (qsizetype i = 0; i < shifts.size(); ++i) {
        // The first shift is compared with the last one, which closes the circle over midnight.
        // With 06:00-14:00, 14:00-22:00 and 22:00-06:00, the first start meets the last end.
        if (shifts[i].TimeStart != shifts[i == 0 ? shifts.size() - 1 : i - 1].TimeEnd)
            return false;
        minutes += minutesOf(shifts[i]);
    }
    // The chain alone isn't enough: two shifts that both run from 06:00 to 06:00 follow each other
    // but add up to 2880. An empty list gives 0 and so doesn't fill a day.
    return minutes == minutesOfDay;
}

// Until when the machine has the shift that it has at the moment; not valid without one, and centuries away.
QDateTime shiftEnd(const QString &machine, const QDateTime &moment) {
    // An end that isn't later than the moment is refused too, because findGap continues from the
    // end and would otherwise stand still.
    const Shif::Period period = Shif::PeriodAt(machine, moment);
    return wasAnswered() && !period.shift.isEmpty() && period.end > moment ? period.end : QDateTime();
}

} // namespace

// The records are ordered by code and not by time, which is why fillDay sorts for itself.
frmConfShifts::frmConfShifts()
    : ConfigurationOf(u"frmConfShifts"_s,
                      {.record = "EShift",
                       .columns = {"grtShifts",
                                   {{"6AL", &Shif::Id},
                                    {"30AL", &Shif::Desc},
                                    {"6AL", &Shif::TimeStart},
                                    {"6AL", &Shif::TimeEnd},
                                    {"8AL", &Shif::Id_Resp}}},
                       .isBefore = [](const Shift &a, const Shift &b) { return a.Id < b.Id; }}) {
    using namespace layout;
    buildFrame({
        .title = u"Shifts"_s,
        .helpPage = u"confshifts.html"_s,
        .records = records("mshShifts"),
        .entries = {row({field(label(lblShift, "lblShift"), text(txtId, "txtId")).width(112),
                         field(label(lblDesc, "lblDesc"), text(txtDescription, "txtDescription"))}),
                    row({field(label(lblStart, "lblStart"), text(txtTimeStart, "txtTimeStart")).width(112),
                         field(label(lblEnd, "lblEnd"), text(txtTimeEnd, "txtTimeEnd")).width(112),
                         field(label(lblResponsible, "lblResponsible"),
                               combo(cmbResponsible, "cmbResponsible"))})},
        .others = {more(cmdExceptions, "cmdExceptions", IC_Calendar, 152),
                   more(cmdShiftsCheck, "cmdShiftsCheck", IC_Check, 184)},
    });
    txtId->setMaxLength(5);
    txtDescription->setMaxLength(30);
    const EntryRule time{.type = VarnekUtiCommon::TimeValue, .mandatory = true};
    m_entries.text(txtId, &Shif::Id, "ShiftCode", {.mandatory = true, .isId = true})
        .text(txtDescription, &Shif::Desc, "lblDescKeyb", neededText)
        .text(txtTimeStart, &Shif::TimeStart, "FromHour", time)
        .text(txtTimeEnd, &Shif::TimeEnd, "ToHour", time)
        .code(cmbResponsible, &Shif::Id_Resp);
    connect(cmdExceptions, &TarskButton::clicked, this, &frmConfShifts::openExceptions);
    connect(cmdShiftsCheck, &TarskButton::clicked, this, &frmConfShifts::checkTime);
}

QList<Renamable<Shif>> frmConfShifts::readAll() {
    cmbResponsible->clear();
    cmbResponsible->addItems(CurrentPerson().LoadId_NameAndLastName(true));
    return ConfigurationOf::readAll();
}

Renamable<Shif> frmConfShifts::newRecord() const {
    // The proposal lasts 1439 minutes and its end doesn't meet its start, so stored alone it
    // raises the question about incorrect shifts.
    Shift shift;
    shift.TimeStart = u"00:00"_s;
    shift.TimeEnd = u"23:59"_s;
    return shift;
}

bool frmConfShifts::mayStore(Shift &typed, const Shift *) const {
    // The record is changed in place before the checks: 7:30 becomes 07:30. Unpadded, it would
    // sort after 14:00, and otherTimes would take it for another time than 07:30.
    takeInCapitals(typed);
    // They are compared as texts.
    for (QString *time : {&typed.TimeStart, &typed.TimeEnd})
        *time = time->rightJustified(5, u'0');
    return checkCharacters(txtDescription, u"lblDescKeyb"_s) &&
           (!typed.Id_Resp.isEmpty() || refuseMissing(cmbResponsible));
}

QString frmConfShifts::usersOf(const Shift &shift) const {
    for (const auto &[table, name] : {std::pair{u"Team"_s, u"Teams"_s}, {u"Peri"_s, u"Intervals"_s}}) {
        const QStringList users =
            columnTexts({.table = table, .fields = u"Id"_s, .where = u"Id_Shift="_s + sqlText(shift.Id)});
        // An empty list may also mean that the database gave no answer, so this is settled before
        // the shift counts as unused.
        requireAnswer();
        if (!users.isEmpty())
            return VarnekLan::TranslateText(name) + u' ' + users.join(u',');
    }
    // Empty means that nothing uses the shift. Otherwise the first table with a hit is named, and
    // the second isn't asked any more.
    return {};
}

// --- Saving

QStringList frmConfShifts::saveQuestions() const {
    // Both questions can come together. Shifts that are only added leave the former times empty
    // and don't raise the second one.
    QStringList questions;
    if (!fillDay(list()))
        questions << u"IncorrectShifts"_s;
    // Nobody keeps the former ones.
    if (const auto [before, now] = otherTimes(changes()); !before.isEmpty() && before != now)
        questions << u"ShiftTimesHoldAtOnce"_s;
    // The general questions of the base class are asked only when there is none of these.
    return questions.isEmpty() ? ConfigurationOf::saveQuestions() : questions;
}

// Those that go and those that come, whatever the shifts are called.
std::pair<QStringList, QStringList> frmConfShifts::otherTimes(const Changes &changes) {
    // A shift becomes one text such as 06:0014:00, without its code. A new code or description
    // therefore gives the same text on both sides and counts as no change of times.
    QStringList before, now;
    const auto add = [](QStringList &times, const Shift &shift) { times << shift.TimeStart + shift.TimeEnd; };
    for (const Shift &gone : changes.removed)
        add(before, gone);
    for (const Shift &added : changes.added)
        add(now, added);
    for (const Change &change : changes.changed) {
        add(before, change.former);
        add(now, change.now);
    }
    // Sorted, the two lists can be compared whatever the order in which the changes were
    // collected.
    before.sort();
    now.sort();
    return {before, now};
}

// Machines are planned to work in the shifts.
bool frmConfShifts::store(const Changes &changes, QString &reason) {
    // The calendar is renewed after the shifts are stored, so that it can build on the new times,
    // and only if times differ. A failure of either step makes the whole result false.
    const auto [before, now] = otherTimes(changes);
    return ConfigurationOf::store(changes, reason) && (before == now || plannedCalendar::renew(&reason));
}

// What belongs to the former code goes on with the new one.
bool frmConfShifts::insert(const Shift &added, QString *reason) {
    // A shift with a new code is inserted as a new row first, then the rows of the three tables
    // are moved to it. The first failure ends the moving.
    return ConfigurationOf::insert(added, reason) &&
           (!added.isRenamed() ||
            std::ranges::all_of(
                std::initializer_list<QString>{u"Shie"_s, u"Team"_s, u"Peri"_s},
                [&](const QString &table) { return moveLinks(table, u"Id_Shift"_s, added, reason); }));
}

bool frmConfShifts::remove(const Shift &gone, QString *reason) {
    // The shift's rows in the exceptions table go first; if that fails, the shift itself stays.
    return VarnekCom::SendChange(u"Del Shie"_s, ChangeRecord::remove(u"Shie"_s).where(u"Id_Shift"_s, gone.Id),
                                 reason) &&
           ConfigurationOf::remove(gone, reason);
}

// --- More about shifts

void frmConfShifts::openExceptions() {
    if (const Shift *shift = chosenAndStored())
        the<frmConfExcep>().ShowIt(this, {.kind = frmConfExcep::Opening::Shift,
                                          .owners = {shift->Id},
                                          .name = shift->Id + u'-' + shift->Desc});
}

void frmConfShifts::checkTime() {
    // The search asks by machine and moment and knows nothing of what is typed here, so changes
    // must be stored first.
    if (hasChanges() && !save())
        return;
    const QDateTime now = Regional::SafeNow();
    // The second question comes only after an answer to the first; cancelling either one ends the
    // check.
    const auto from = questions::askDateTime(u"FromDate"_s, now);
    const auto to = from ? questions::askDateTime(u"ToDate"_s, now.addDays(1), u"FromDate"_s) : std::nullopt;
    if (!to)
        return;
    // The length in whole minutes has to stay below the largest int, which allows for some 4000
    // years.
    if (from->secsTo(*to) / 60 >= std::numeric_limits<int>::max() - 1) {
        VarnekLan::ShowMessage(u"ShorterPeriod"_s);
        return;
    }
    // findGap lets events through while it runs, so an enabled button could start a second search
    // inside the first.
    cmdShiftsCheck->setEnabled(false);
    findGap(*from, *to);
    cmdShiftsCheck->setEnabled(true);
}

// Who closes the notice stops the search.
void frmConfShifts::findGap(const QDateTime &from, const QDateTime &to) {
    auto &notice = the<frmMessage>();
    const auto text = [](const QDateTime &moment) {
        return Regional::ToDateStd(VarnekUtiCommon::DateToStamp(moment));
    };
    const QList<Mach> machines = record::load<Mach>({.table = u"Mach"_s, .orderBy = u"z9mach.Order,Id"_s});
    // At least 1, because the progress is divided by it and both moments may be the same.
    const double period = std::max<double>(1, double(from.secsTo(to)));
    QElapsedTimer sinceShown;
    for (qsizetype i = 0; i < machines.size(); ++i) {
        const QString machine = machines[i].Id + u'-' + machines[i].Desc;
        // The end of one shift is the next moment to ask about. A machine with a shift until 14:00
        // is asked again at 14:00, and the end of the period itself must be covered too.
        for (QDateTime moment = from, end; moment <= to; moment = end) {
            constexpr int everyMs = 200;
            // Showing the notice and handling events at each step would slow the search, so both
            // wait for 200 ms to pass. The timer isn't valid at first, which makes the first step
            // show the notice.
            if (!sinceShown.isValid() || sinceShown.hasExpired(everyMs)) {
                // Before the first showing the notice isn't visible yet, and that mustn't count as
                // closed.
                if (sinceShown.isValid() && (!notice.visible() || !visible()))
                    return;
                notice.ShowMessage(u"ValidatingShifts"_s, {machine, text(moment)}, {.showProgress = true});
                // Each machine has an equal part: halfway through the second of four gives (1 +
                // 0.5) / 4 = 0.375.
                notice.ShowProgress((double(i) + double(from.secsTo(moment)) / period) /
                                    double(machines.size()));
                QCoreApplication::processEvents();
                sinceShown.start();
            }
            end = shiftEnd(machines[i].Id, moment);
            if (end.isValid())
                continue;
            // An invalid end has two causes: without an answer it says nothing about the shifts,
            // so the database is reported instead of a gap.
            const bool isKnown = wasAnswered();
            notice.hide();
            isKnown ? VarnekLan::ShowMessage(u"ShiftProblem"_s, machine, text(moment))
                    : VarnekLan::ShowMessage(u"DatabaseAway"_s);
            return;
        }
    }
    constexpr int seconds = 5;
    // If the start is after the end, no moment was asked about and nothing is confirmed.
    if (from <= to)
        notice.ShowMessage(u"ShiftsWithoutGap"_s, {}, {.seconds = seconds, .holdsCaller = false});
}
