/*
 * Carries what the three recording windows have in common: their strips of buttons, opening for a
 * machine and period, turning typed times into stamps, and marking lists that have become old. A
 * window lays out its strips first and then calls finishLook, which connects the controls made
 * there. open checks role, shift and machine before it takes over the new state, on which the time
 * methods then work: StrId_Process, StrDateTime and StrDateTimeLimit. Changes from elsewhere set
 * BolRefreshPending and colour the header; the list is read again by a click there, by F5 or at
 * the next opening.
 */
#include "production/RecordingWindow.h"

#include "app/frmEnterNumber.h"
#include "app/periodEntries.h"
#include "app/recordLinks.h"
#include "controls/button/Balloon.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/Visited.h"
#include "core/ui/checkedRows.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/fields/FieldSet.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/people/responsible.h"
#include "data/recordTexts.h"
#include "data/recordValues.h"
#include "production/frmTSSelect.h"

using namespace Qt::StringLiterals;

namespace {

struct PageLook {
    int icon;
    const char16_t *key;
    const char16_t *title; // of its window
};
constexpr std::array<PageLook, 3> looks{{{IC_Results, u"Results", u"ImputProd"},
                                         {IC_Status, u"cmdTimeSheets", u"ImputTimes"},
                                         {IC_Consumption, u"Consumption", u"ImputCons"}}};

// The roles of the three windows follow each other.
constexpr int firstRole = 1;
constexpr int secondsOfDay = 24 * 3600;

// A typed time on the day of a stamp.
QString onDayOf(const QString &stamp, const QString &time) {
    constexpr int dateLength = 8;
    return stamp.left(dateLength) + modMain::DateToTimeKey(time);
}

bool mayOpen(RecordingWindow::Page page) {
    return CurrentPerson().HasRole(firstRole + page);
}

} // namespace

layout::Item strips(layout::Item head, layout::Item pages, layout::Item list, layout::Item panel,
                    layout::Item tools) {
    using namespace layout;
    return column({std::move(head), column({std::move(pages), std::move(list)}), panel.height(144),
                   tools.height(68)})
        .spacing(12);
}

RecordingWindow::PageWindow &RecordingWindow::window(Page page) {
    // Handed out by reference so that a window can be entered here. open hides the button of a
    // page without an entry; showPage relies on that and calls the entry untested.
    static std::array<PageWindow, looks.size()> windows;
    return windows[page];
}

RecordingWindow::RecordingWindow(const QString &name, Page page) : Window(name), m_page(page) {
    connect(&plantChanges(), &PlantChanges::changed, this,
            [this](PlantChanges::Kind kind, const QString &machine, const QString &stamp) {
                constexpr std::array kinds{PlantChanges::Production, PlantChanges::TimeUsage,
                                           PlantChanges::Consumption};
                if (isOwn(stamp))
                    return;
                if (kind == kinds[m_page])
                    RefreshMng(machine, stamp);
                else if (m_reasons && kind == PlantChanges::ConsumptionIssues)
                    markOld(m_reasons, machine, stamp);
            });
    constexpr int second = 1000;
    m_clock = new ui::Timer(this, u"tmrClock"_s, second, false);
    connect(m_clock, &ui::Timer::ticked, this, &RecordingWindow::followClock);
    // What the missed changes were isn't known, so the window's own machine and start stand in for
    // them and the list is marked as old.
    connect(&plantChanges(), &PlantChanges::missed, this, [this] { RefreshMng(StrId_Process, StrDateTime); });
}

// --- The strips

layout::Item RecordingWindow::head(ui::Label *&text, const char *name, const QString &helpPage) {
    using namespace layout;
    return row({
                   button(cmdEdit, "cmdEdit", IC_Sche_Periods, 48)
                       .height(48)
                       .key({})
                       .tip(u"SelectRequired"_s),
                   column({
                              label(lblMachine, "lblMachine", 28).key({}).letters(18, QFont::DemiBold),
                              row({label(lblDateTime, "lblDateTime", 248).key({}),
                                   label(text, name).key({}).with([this](ui::Widget &made) {
                                       m_thirdText = static_cast<ui::Label *>(&made);
                                   })}),
                          })
                       .spacing(0),
                   headerIcons(helpPage),
               })
        .spacing(12);
}

// In the production window the time sheet is the next page and consumption the one before, and so on round.
TarskButton *&RecordingWindow::pageButton(Page page) {
    if (page == m_page)
        return cmdPage;
    // Adding the size keeps the difference from going below zero. From page 2, page 0 gives (0 + 3
    // - 2) % 3 = 1, the next one; page 1 gives 2, the one before.
    return (page + looks.size() - m_page) % looks.size() == 1 ? cmdNext : cmdPrev;
}

layout::Item RecordingWindow::pages(layout::Item atEnd) {
    std::vector<layout::Item> buttons;
    for (const Page page : {ProductionPage, TimeSheetPage, ConsumptionPage}) {
        TarskButton *&button = pageButton(page);
        const char *name = &button == &cmdPage ? "cmdPage" : &button == &cmdNext ? "cmdNext" : "cmdPrev";
        buttons.push_back(
            layout::button(button, name, looks[page].icon, 176).key(QString::fromUtf16(looks[page].key)));
    }
    buttons.push_back(layout::space());
    buttons.push_back(std::move(atEnd));
    return layout::row(std::move(buttons));
}

layout::Item RecordingWindow::panel(layout::Item entries) {
    using namespace layout;
    const Item commands = column({
        button(cmdInsert, "cmdInsert", IC_Insert, stretch),
        row({
                button(cmdModify, "cmdModify", IC_Modify, stretch).height(stretch),
                button(cmdDelete, "cmdDelete", IC_Delete, stretch).height(stretch),
            })
            .height(stretch),
    });
    return row({entries.width(656), commands}).spacing(16);
}

layout::Item RecordingWindow::tools(layout::Item edit, std::vector<layout::Item> others, layout::Item atEnd) {
    using namespace layout;
    std::vector<Item> items{button(cmdClose, "cmdClose", IC_Close, 112), space(8), std::move(edit),
                            button(cmdNewLink, "cmdNewLink", IC_Message, 100)};
    std::ranges::move(others, std::back_inserter(items));
    items.push_back(button(cmdURL, "cmdURL", IC_Link, 80).hidden());
    for (Item &item : items)
        item.height(stretch);
    items.push_back(space());
    items.push_back(button(graRecommendation, "graRecommendation", IC_None, 68).height(68).hidden());
    items.push_back(std::move(atEnd));
    return row(std::move(items));
}

// Needs the strips to be laid out already, since it uses cmdPage, the openers and the page
// buttons. A window without a list of reasons passes null, and that list is skipped.
void RecordingWindow::finishLook(ui::FlexGrid *records, ui::FlexGrid *reasons) {
    m_records = m_used = records;
    m_reasons = reasons;
    cmdPage->setChosen(true);
    cmdPage->setFocusPolicy(Qt::NoFocus);
    ui::addBalloon(this);

    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, &RecordingWindow::keyDown);
    for (ui::Widget *opener :
         std::initializer_list<ui::Widget *>{cmdEdit, lblMachine, lblDateTime, m_thirdText})
        connect(opener, &ui::Widget::clicked, this, [this] {
            if (mayDropTyped())
                chooseMachine(false);
        });
    for (const Page page : {ProductionPage, TimeSheetPage, ConsumptionPage}) {
        if (page != m_page)
            connect(pageButton(page), &TarskButton::clicked, this, [this, page] { showPage(page); });
    }
    connect(cmdClose, &TarskButton::clicked, this, [this] {
        const ui::WaitCursor wait(this);
        if (mayDropTyped())
            goBack();
    });
    for (ui::FlexGrid *list : {m_records, m_reasons}) {
        if (!list)
            continue;
        // The click doesn't tell the shift state, so it is kept from the press that comes before.
        connect(list, &ui::Widget::mousePressed, this, [this](int, int shift) { m_shift = shift; });
        connect(list, &ui::Widget::clicked, this, [this, list] {
            m_used = list;
            // Row 0 is the header, which markOld colours: a click there reads the list again, but
            // only while it is old.
            if (list->mouseRow() == 0 && BolRefreshPending)
                reload();
            else if (list->mouseRow() > 0)
                pressRow(list->mouseRow(), list->mouseCol(), m_shift);
        });
        modGUI_Uti::chooseByKeys(list, [this, list](int row) {
            m_used = list;
            pressRow(row, noCell, 0);
        });
    }
}

void RecordingWindow::pressRow(int row, int col, int shift) {
    m_used == m_reasons ? reasonPressed(row) : rowPressed(row, col, shift);
}

// --- Opening

std::optional<RecordingWindow::Opened> RecordingWindow::open(ShowRequest request) {
    if (request.show &&
        !mayOpen(m_page)) { // else another window enters something that belongs to its own work
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return {};
    }
    for (const Page page : {ProductionPage, TimeSheetPage, ConsumptionPage}) {
        if (page != m_page)
            pageButton(page)->setVisible(mayOpen(page) && window(page));
    }
    if (request.machine.isEmpty()) {
        if (request.returnTo && !request.ignoreHistory)
            visited().HistoryAdd(this, request.returnTo);
        if (request.returnTo)
            request.returnTo->hide();
        chooseMachine(true);
        return {};
    }
    // May change from and to of the request, so the comparison with the shown period has to come
    // after it.
    const bool isShiftKnown = modMain::GetShiftPeriod(request.machine, request.from, request.to);
    const QString viewer = program().person.Id + u' ' + program().language.CurrentLanguage;
    Opened opened;
    opened.otherMachine = viewer != m_viewer || request.machine != StrId_Process;
    opened.isOutOfDate = opened.otherMachine || request.refresh || BolRefreshPending ||
                         request.from != StrDateTime || request.to != StrDateTimeLimit;
    // Until here nothing of the window's machine or period has been replaced, so after a failure
    // the former ones stay as they are. The machine is read only if something is out of date.
    if (!isShiftKnown || (opened.isOutOfDate && !readMachine(request.machine))) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return {};
    }

    emit opensAnew(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(QString::fromUtf16(looks[m_page].title))));
    m_viewer = viewer;
    StrId_Process = request.machine;
    StrDateTime = request.from;
    StrDateTimeLimit = request.to;
    // wasPresent lets a window opened from another one stay with the present, even if the shift
    // has ended in between.
    BolCurrentPeriod = request.wasPresent || isCurrentPeriod();
    modMain::SetPeriodCaption(StrDateTime, StrDateTimeLimit, lblDateTime);
    return opened;
}

// Its settings decide what may be changed: without an answer the former ones stay.
bool RecordingWindow::readMachine(const QString &id) {
    Mach machine;
    machine.GetRecord(id);
    if (!wasAnswered())
        return false;
    m_machine = machine;
    lblMachine->setCaption(id + u'-' + machine.Desc);
    return true;
}

bool RecordingWindow::isReportedToErp() const {
    return Mach::IsLinkedWithErp(m_machine.Id);
}

bool RecordingWindow::isCurrentPeriod() const {
    const QString now = VarnekUtiCommon::GetNowStamp();
    return StrDateTime <= now && now < StrDateTimeLimit;
}

bool RecordingWindow::showPresent() {
    return isCurrentPeriod() ||
           ShowIt({.machine = StrId_Process, .refresh = true, .show = false, .ignoreHistory = true});
}

// A typed time means its latest occurrence that isn't in the future: at 06:10, 23:50 is that of
// yesterday. It comes back only if the window followed the present and the period is over by then.
// With a period up to 06:00, a typed 06:05 is returned and 05:50 gives an empty text.
QString RecordingWindow::momentBehind(const QString &time) const {
    const QString now = VarnekUtiCommon::GetNowStamp();
    QString latest = time.isEmpty() ? now : onDayOf(now, time);
    if (latest > now)
        latest = VarnekUtiCommon::StampAfter(latest, -secondsOfDay);
    return BolCurrentPeriod && latest >= StrDateTimeLimit ? latest : QString();
}

// A time that isn't behind the shown period needs nothing. Otherwise the present shift is opened
// inside keepTyped, so that filling the window doesn't cost what was typed; prepare runs there
// too, even if the opening failed.
bool RecordingWindow::followShift(const QString &time, ShownTexts entries,
                                  const std::function<void()> &prepare) {
    if (momentBehind(time).isEmpty())
        return true;
    bool follows = false;
    entries.keepTyped([&] {
        follows = showPresent();
        prepare();
    });
    return follows;
}

// A stop may outlast the shift it began in, so while the window follows the present its end may
// lie after the period, up to now.
QString RecordingWindow::latestEndOfStop() const {
    return BolCurrentPeriod ? std::max(StrDateTimeLimit, VarnekUtiCommon::GetNowStamp()) : StrDateTimeLimit;
}

// Exactly 24 hours still count as one day, because each time of day then occurs once.
bool RecordingWindow::hasSeveralDays() const {
    return VarnekUtiCommon::SecondsBetween(StrDateTime, StrDateTimeLimit) > secondsOfDay;
}

// Takes the day on which the time lies closest to moment. For a moment of 23:50 and a typed 00:10,
// the same day is 85,200 seconds off, more than half a day, so the next day is tried, where it is
// 20 minutes away. That day is taken only if it lies within the period.
QString RecordingWindow::nearestTime(const QString &time, const QString &moment) const {
    const QString sameDay = onDayOf(moment, time);
    const int distance = VarnekUtiCommon::SecondsBetween(moment, sameDay);
    if (std::abs(distance) <= secondsOfDay / 2)
        return sameDay;
    const QString nearer = VarnekUtiCommon::StampAfter(sameDay, distance > 0 ? -secondsOfDay : secondsOfDay);
    return Shif::Holds(StrDateTime, StrDateTimeLimit, nearer) ? nearer : sameDay;
}

// Within one day the time alone decides. In a longer period the stamp of a record gives the day;
// without one, the search starts at now or the end of the period, whichever is earlier.
QString RecordingWindow::stampOfTime(const QString &time, const QString &record) const {
    if (!hasSeveralDays())
        return modMain::TimeOfDayToStamp(StrDateTime, StrDateTimeLimit, time);
    if (!record.isEmpty())
        return nearestTime(time, record);
    const QString now = VarnekUtiCommon::GetNowStamp();
    QString stamp = onDayOf(std::min(now, StrDateTimeLimit), time);
    // Goes back day by day: at 10:00 on the 5th, a typed 14:00 becomes that of the 4th. Reaching
    // or passing the start ends the loop, so the result can lie before it.
    while (stamp > StrDateTime && (stamp > now || stamp >= StrDateTimeLimit))
        stamp = VarnekUtiCommon::StampAfter(stamp, -secondsOfDay);
    return stamp;
}

QString RecordingWindow::endOfTime(const QString &time, const QString &start, const QString &record) const {
    using namespace VarnekUtiCommon;
    if (time.trimmed().isEmpty())
        return {};
    if (!hasSeveralDays()) {
        const QString stamp = stampOfTime(time, {});
        const QString nextDay = StampAfter(stamp, secondsOfDay);
        return stamp < start && nextDay <= StrDateTimeLimit ? nextDay : stamp;
    }
    const QString from = std::max(start, StrDateTime);
    // The first such time from the start on: after a start at 22:00 on the 5th, 03:00 means the
    // 6th.
    const QString sameDay = onDayOf(from, time);
    const QString first = sameDay < from ? StampAfter(sameDay, secondsOfDay) : sameDay;
    // If the record's stamp is more than a day after the start, the typed time stays near it: with
    // Monday 08:00 and Wednesday 10:00, a typed 10:30 means Wednesday, not Monday.
    const bool lastsDays = !record.isEmpty() && SecondsBetween(start, record) > secondsOfDay;
    return lastsDays ? std::max(first, nearestTime(time, record)) : first;
}

// An empty stamp means now and lets the clock go on with the box; any other stops it. Remembering
// the text keeps it from counting as typed, and m_shownNow lets followClock see whether somebody
// has changed it.
void RecordingWindow::showMoment(ui::TextBox *time, const QString &stamp) {
    const ScopedValue filling(BolFilling, true);
    const bool isNow = stamp.isEmpty();
    const bool isSelected = time->selLength() > 0; // somebody is about to type over it
    time->setText(VarnekUtiCommon::StampToTimeText(isNow ? VarnekUtiCommon::GetNowStamp() : stamp));
    if (isSelected)
        VarnekUti::SelectAllText(time);
    ShownTexts::remember(time);
    m_nowBox = time;
    m_shownNow = time->text();
    m_clock->setEnabled(isNow);
}

void RecordingWindow::followClock() {
    const bool showsRecord = m_records->row() > 0; // which may have begun just now
    // This stops the clock until showMoment starts it again. While somebody is in the box with
    // nothing selected, the update below is just left out for this tick.
    if (showsRecord || m_nowBox->text() != m_shownNow)
        return m_clock->setEnabled(false);
    const bool isTyping = m_nowBox == activeControl() && m_nowBox->selLength() == 0;
    if (visible() && !isTyping)
        showMoment(m_nowBox);
}

std::optional<QString> RecordingWindow::askDivision(const QString &start, const QString &end,
                                                    ui::Shape *shape) const {
    using namespace VarnekUtiCommon;
    constexpr int timeLength = 8;
    const QString title = VarnekLan::TranslateText(u"ToHour"_s);
    const QString last = std::min(end.isEmpty() ? GetNowStamp() : end, StrDateTimeLimit);
    const QString first = std::max(start, StrDateTime);
    const QString prompt = u"%1 (%2 - %3)"_s.arg(title, StampToTimeText(first), StampToTimeText(last));
    while (true) {
        const EntryAnswer answer = the<frmEnterNumber>().InputForm(
            {.prompt = prompt, .title = title, .type = TimeWithSecondsValue, .maxLength = timeLength});
        if (answer.cancelled)
            return {};
        const QString stamp = endOfTime(answer.text, start);
        // The first check wants the end of the first part to lie between start and last; the
        // second wants the same moment, as the beginning of the other part, at least a second
        // after start. The question comes again until the answer fits or is cancelled.
        const bool isWrong =
            stamp.isEmpty() ||
            modMain::ValidatePeriod({.start = start,
                                     .end = stamp,
                                     .windowStart = StrDateTime,
                                     .windowEnd = last,
                                     .skipStart = true},
                                    shape) ||
            // both parts last
            modMain::ValidatePeriod({.start = stamp, .windowStart = StampAfter(start, 1), .windowEnd = last},
                                    shape);
        if (!isWrong)
            return stamp;
    }
}

// Up to a week after the last opening of the link nothing is asked. Later, or if no valid time is
// known, the user decides, and any answer but No lets the work go on.
bool RecordingWindow::clockIsTrusted() {
    constexpr qint64 week = 10'080; // minutes
    const auto minutes = [](const QDateTime &when) { return when.toSecsSinceEpoch() / 60; };
    const QDateTime opened = program().link.lastOpened;
    return (opened.isValid() && minutes(Regional::SafeNow()) - minutes(opened) <= week) ||
           VarnekLan::ShowMessage(u"DateTimeIncorrectAsNotConnected"_s) != VarnekLan::No;
}

void RecordingWindow::chooseMachine(bool returnToMain) {
    the<frmTSSelect>().ShowIt({.machine = StrId_Process, .from = StrDateTime, .returnTo = this},
                              returnToMain);
}

void RecordingWindow::showPage(Page page) {
    if (!mayDropTyped())
        return;
    const ui::WaitCursor wait(this);
    window(page)().ShowIt({.machine = StrId_Process,
                           .from = StrDateTime,
                           .to = StrDateTimeLimit,
                           .refresh = true,
                           .returnTo = this,
                           .ignoreHistory = true,
                           .wasPresent = BolCurrentPeriod});
}

bool RecordingWindow::ShowIn(const QString &id, ui::Form *returnTo) {
    if (!mayOpen(m_page)) {
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return false;
    }
    const QString machDate = modMain::GetFieldValueById(id, tableCode(), u"Id"_s, u"MachDate"_s);
    const QString machine = VarnekUtiCommon::WithoutStamp(machDate);
    const QString stamp = VarnekUtiCommon::StampOf(machDate);
    const auto isOutside = [&](const ShowRequest &request) {
        return stamp < request.from || stamp >= request.to;
    };
    const auto isShown = [&] {
        if (machine.isEmpty() ||
            !Mach::LoadFiltered({}, {.inDepth = true}).contains(machine, Qt::CaseInsensitive))
            return false;
        ShowRequest request = {
            .machine = machine, .from = StrDateTime, .to = StrDateTimeLimit, .refresh = true, .show = false};
        // The shown period is kept if it holds the record; otherwise the shift around its stamp is
        // taken. The test comes once more below, since GetShiftPeriod may have put another period
        // in its place.
        if (isOutside(request)) {
            const Shif::Period shift = Shif::PeriodAt(machine, VarnekUtiCommon::StampToDate(stamp));
            request.from = shift.from();
            request.to = shift.to();
        }
        modMain::GetShiftPeriod(machine, request.from, request.to); // not everybody may look at others
        if (isOutside(request))
            return false;
        prepareFor(id);
        return ShowIt(request) && selectRecord(id);
    };
    // An unknown id, a machine that isn't among the loaded ones and a failed opening all end in
    // the same message; openFrom is called only once the record is selected.
    if (!isShown()) {
        modMain::TellLinkNotFound();
        return false;
    }
    openFrom(returnTo);
    return true;
}

void RecordingWindow::RefreshMng(const QString &machine, const QString &stamp) {
    markOld(m_records, machine, stamp);
}

// Reads nothing, so selection and typed text stay; it only sets the flag and colours the header.
// Changes of another machine, or from the end of the period on, are passed over.
void RecordingWindow::markOld(ui::FlexGrid *list, const QString &machine, const QString &stamp) {
    const bool isBefore = list != m_reasons && stamp < listedSince(); // reasons may reach into the period
    if (machine != StrId_Process || isBefore || stamp >= StrDateTimeLimit)
        return;
    BolRefreshPending = true;
    const int signal = modCommon::PresentColor(modCommon::YELLOW);
    for (int col = 0; col < list->cols(); ++col)
        list->setCellColors(0, col, signal, modCommon::PresentColor(modCommon::BLACK));
}

// An empty list has two meanings, no records or no answer, which wasAnswered tells apart. In the
// second case the list is marked as old again through RefreshMng, so that the user can repeat the
// reading.
bool RecordingWindow::mayShow(const QStringList &rows) {
    BolRefreshPending = false;
    if (!rows.isEmpty() || wasAnswered())
        return true;
    VarnekLan::ShowMessage(m_showsStored ? u"SavedNotShown"_s : u"DatabaseAway"_s);
    RefreshMng(StrId_Process, StrDateTime);
    return false;
}

// While show runs, mayShow words a failure as saved but not shown, so that nobody takes the record
// for lost. A RunTimeError from show ends here with the same message, and the ScopedValue puts the
// flag back in either case.
void RecordingWindow::showStored(const std::function<void()> &show) {
    const ScopedValue stored(m_showsStored, true);
    try {
        show();
    } catch (const RunTimeError &) {
        VarnekLan::ShowMessage(u"SavedNotShown"_s);
        RefreshMng(StrId_Process, StrDateTime);
    }
}

void RecordingWindow::emptyList() {
    m_records->clear();
    if (m_reasons)
        m_reasons->clear();
    graRecommendation->hide();
}

// The next opening finds an empty list and must read it, whatever it asks for.
void RecordingWindow::closeBoxPressed() {
    if (!mayDropTyped())
        return;
    emptyList();
    BolRefreshPending = true;
    modTooltips::HideTooltip();
    modFields::ClearFieldSetStack();
    goBack();
}

// --- Keys

void RecordingWindow::keyDown(int &code) {
    FieldFormat::OnKeyDown(activeControl(), code);
    switch (const VarnekUti::Command command = VarnekUti::KeyCodeToCommand(code)) {
    case VarnekUti::CommandF5: {
        const ui::WaitCursor wait(this);
        reload();
        break;
    }
    case VarnekUti::CommandUp:
    case VarnekUti::CommandDown:
        moveSelection(command == VarnekUti::CommandUp ? -1 : 1);
        // Marks the key as used up, so the arrow moves the row and nothing else.
        code = 0;
        break;
    case VarnekUti::CommandF1:
        if (headerActions().showHelp)
            headerActions().showHelp(control(u"graHelp"_s)->tag());
        break;
    default:
        commandKey(command);
    }
}

// Row 0 is the header. With that row current, a step up starts at the last row and a step down at
// row 1; beyond either end nothing happens, nor in a list with the header alone. pressRow follows,
// so the row acts as if clicked.
void RecordingWindow::moveSelection(int step) {
    const int last = m_used->rows() - 1;
    const int row = m_used->row() < 1 && step < 0 ? last : m_used->row() + step;
    if (row < 1 || row > last)
        return;
    m_used->setRow(row);
    m_used->ensureRowVisible(row);
    pressRow(row, noCell, 0);
}
