/*
 * Lets the user pick a line, a machine and a week and draws the states found for them, cut to a
 * range of hours. ShowIt fills the choices and calls refresh; refresh reads the states into
 * m_states, and draw turns them into calendar items, again on each scroll without reading. Each
 * item carries the index of its state, by which selectState finds it after a click; inserting and
 * deleting work from this selection. A timer asks the station for its progress while the window is
 * open, and showProgress reads the week again once the plan is done.
 */
#include "scheduling/frmCalendarTS.h"
#include "app/choices.h"
#include "app/frmCalendar.h"
#include "app/screens.h"
#include "comm/VarnekCom.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/VarnekDev_messages.h"
#include "data/machine/Devi.h"
#include "data/machine/Mach.h"
#include "data/machine/plannedCalendar.h"
#include "data/people/Shif.h"
#include "data/record/Tstu.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int hoursOfDay = 24;
constexpr int daysOfWeek = 7;

QString clockText(int hour) {
    return QString::number(hour).rightJustified(2, u'0') + u":00"_s;
}

// Characters 8 to 11 of a stamp are hour and minute, so 143000 after the date gives 14:30.
QString timeText(const QString &stamp) {
    return stamp.mid(8, 2) + u':' + stamp.mid(10, 2);
}
// The end of a day belongs to it.
QString endText(const QString &stamp) {
    // Midnight carries the date of the next day and would read as 00:00, before the start.
    return stamp.endsWith("000000"_L1) ? u"23:59"_s : timeText(stamp);
}

} // namespace

frmCalendarTS::frmCalendarTS() : Window(u"frmCalendarTS"_s) {
    // The pointers to the controls are null until describe has built them, so connecting comes
    // second.
    describe();
    connectControls();
}

void frmCalendarTS::plugIn() {
    screens().showShiftPlan = [](const ShowRequest &request, const QString &line) {
        the<frmCalendarTS>().ShowIt(request, line);
    };
    VarnekDev::windows.showCalendarProgress = [](int percent) {
        if (auto *window = dynamic_cast<frmCalendarTS *>(ui::findForm(u"frmCalendarTS"_s)))
            window->showProgress(percent);
    };
}

void frmCalendarTS::describe() {
    using namespace layout;
    const auto tall = [](Item button) { return button.height(stretch); };
    const auto low = [](Item button) { return column({space(), button}); };
    build(column({
                     row({label(lblTitle, "lblTitle", stretch)
                              .key(u"CalendarTS"_s)
                              .height(48)
                              .letters(18, QFont::DemiBold),
                          headerIcons(u"calendarts.html"_s)})
                         .height(48),
                     row({
                             low(check(chkPlan, "chkPlan")).width(136),
                             field(label(lblLine, "lblLine"), combo(cmbLine, "cmbLine")),
                             field(label(lblProcess, "lblProcess").key(u"lblMach"_s),
                                   combo(cmbProcess, "cmbProcess")),
                             low(button(cmdWeekPrev, "cmdWeekPrev", IC_Move_Previous, 44).key({})).width(44),
                             field(label(lblDateFrom, "lblDateFrom").key(u"lblWeekName"_s),
                                   text(txtDateFrom, "txtDateFrom"))
                                 .width(128),
                             low(button(cmdWeekNext, "cmdWeekNext", IC_Move_Next, 44).key({})).width(44),
                             tall(button(cmdSearch, "cmdSearch", IC_Search, 120)),
                         })
                         .height(68),
                     row({widget(calCalendar, "calCalendar").width(stretch).height(stretch),
                          verticalBar(scrVert, "scrVert").height(stretch)})
                         .height(stretch),
                     label(lblStatusDetail, "lblStatusDetail").height(36).key({}).hidden(),
                     row({
                             tall(button(cmdCancel, "cmdCancel", IC_Close, 112)).key(u"cmdClose"_s),
                             space(8),
                             tall(button(cmdAutoCalendarLaunch, "cmdAutoCalendarLaunch", IC_Calendar, 208))
                                 .key(u"AutoCalendarProgress"_s),
                             label(lblAutoCalendarProgress, "lblAutoCalendarProgress", stretch).key({}),
                             tall(button(cmdInsert, "cmdInsert", IC_Insert, 144)),
                             tall(button(cmdDelete, "cmdDelete", IC_Delete, 144)),
                         })
                         .height(68),
                 })
              .spacing(12));
    lblStatusDetail->setFilled(true);
    scrVert->setVisible(true);
    scrVert->setLargeChange(8);
    // Off until ShowIt; close switches it off again, so the station is not asked for a closed
    // window.
    tmrAutoCalendarProgressUpdate.setEnabled(false);
    tmrAutoCalendarProgressUpdate.setInterval(5000);
}

void frmCalendarTS::connectControls() {
    const auto command = [this](TarskButton *button, auto action) {
        connect(button, &TarskButton::clicked, this, action);
    };
    command(cmdCancel, [this] { close(); });
    command(cmdSearch, [this] { refresh(); });
    command(cmdWeekPrev, [this] { moveWeek(-1); });
    command(cmdWeekNext, [this] { moveWeek(1); });
    command(cmdInsert, [this] { chooseState(); });
    command(cmdDelete, [this] { deleteSelected(); });
    command(cmdAutoCalendarLaunch, [] {
        if (VarnekLan::ShowMessage(u"AskAutoCalendar"_s, QString::number(program().options->RealTimeDays)) ==
            VarnekLan::Yes)
            plannedCalendar::renew();
    });
    connect(&tmrAutoCalendarProgressUpdate, &ui::Timer::ticked, this,
            [] { VarnekCom::SendDirectMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[AR]"_s); });
    // A new line changes only the list of machines; the calendar keeps its states until the next
    // refresh.
    connect(cmbLine, &ui::Widget::clicked, this, &frmCalendarTS::fillMachines);
    // Ticking does not read either, so the calendar may still show recorded states while the box
    // says planned; enableCommands allows for this.
    connect(chkPlan, &ui::Widget::clicked, this, &frmCalendarTS::enableCommands);
    connect(calCalendar, &TarskCalendarControl::itemClicked, this, &frmCalendarTS::selectState);
    connect(scrVert, &ui::ScrollBar::changed, this, &frmCalendarTS::draw);
    connect(scrVert, &ui::ScrollBar::scrolled, this, &frmCalendarTS::draw);
    connect(this, &ui::Form::activated, this, &ui::Form::hookWheel);
    connect(this, &ui::Form::deactivated, this, &ui::Form::unhookWheel);
    connect(this, &ui::Form::mouseWheel, this, &frmCalendarTS::turnWheel);

    connect(txtDateFrom, &ui::Widget::gotFocus, this, [this] { VarnekUti::SelectAllText(txtDateFrom); });
    connect(txtDateFrom, &ui::TextBox::changed, this,
            [this] { FieldFormat::OnChange(*txtDateFrom, VarnekUtiCommon::DateValue); });
    connect(txtDateFrom, &ui::Widget::keyPressed, this,
            [this](int &code) { FieldFormat::OnKeyDown(txtDateFrom, code); });
    connect(txtDateFrom, &ui::Widget::mouseReleased, this,
            [this] { modGUI_Uti::PickDateForControl(txtDateFrom); });
}

// --- Opening and closing

void frmCalendarTS::ShowIt(const ShowRequest &request, const QString &line) {
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"CalendarTS"_s)));
    calCalendar->setLocale(QLocale(program().language.CurrentLanguage)); // names of days
    // The line must be set before fillMachines, which reads it, and the machine afterwards,
    // because fillMachines selects the first entry. An unknown id has index -1 and becomes 0, the
    // entry for all.
    m_lines = modGUI_Uti::FillLinesCombo(cmbLine, false, true);
    cmbLine->setListIndex(std::max(0, int(m_lines.indexOf(line))));
    fillMachines();
    cmbProcess->setListIndex(std::max(0, int(m_machines.indexOf(request.machine))));
    const QString from = request.from.isEmpty() ? VarnekUtiCommon::GetNowStamp() : request.from;
    txtDateFrom->setText(Regional::ToDateStd(from, true));
    chkPlan->setValue(ui::CheckTicked);
    tmrAutoCalendarProgressUpdate.setEnabled(true);
    openFrom(request.returnTo);
    refresh();
    // Last, since only refresh works out the first hour of the shift and the range of the bar.
    scrVert->setValue(m_shiftStart);
}

void frmCalendarTS::close() {
    calCalendar->Disinitiate();
    // Cleared before enableCommands, which disables Delete when nothing is selected.
    m_selected = -1;
    lblStatusDetail->setVisible(false);
    enableCommands();
    tmrAutoCalendarProgressUpdate.setEnabled(false);
    unhookWheel();
    goBack();
}

void frmCalendarTS::fillMachines() {
    cmbProcess->clear();
    cmbProcess->addItem(VarnekLan::TranslateText(u"All"_s));
    for (const QString &machine : Mach::LoadFiltered(line(), {.addDescription = true, .inDepth = true}))
        cmbProcess->addItem(machine);
    // Must match the entries of the combo box one by one, as machine() takes the id at the chosen
    // index. The empty id in front stands for all, and machines() leaves it out.
    m_machines = QStringList{QString()} + Mach::LoadFiltered(line(), {.inDepth = true});
    cmbProcess->setListIndex(0);
}

// --- The week

// Nobody needs to type today.
bool frmCalendarTS::checkDate(bool isSilent) {
    if (txtDateFrom->text().trimmed().isEmpty())
        txtDateFrom->setText(Regional::ToDateStd(VarnekUtiCommon::GetNowStamp(), true));
    if (VarnekUtiCommon::IsValidValue(txtDateFrom->text(), VarnekUtiCommon::DateValue))
        return true;
    // If silent, an invalid date only makes the caller stop; the week shown stays as it is.
    if (!isSilent) {
        modGUI_Uti::SafeSetFocus(txtDateFrom);
        modMain::GetValueTypeText(VarnekUtiCommon::DateValue);
    }
    return false;
}

void frmCalendarTS::refresh(bool isSilent) {
    const ui::WaitCursor wait(this);
    if (!checkDate(isSilent))
        return;
    try {
        const QDate day =
            VarnekUtiCommon::StampToDate(Regional::StdDateToYYYYMMDDhhmmss(txtDateFrom->text())).date();
        m_firstDay = weekOfStates::firstDay(day, CurrentDevice().FDOW);
        // Kept from the moment of reading, because the box can be ticked or cleared later without
        // a new read.
        m_isPlan = chkPlan->isTicked();
        m_states = weekOfStates::read(QLatin1StringView(m_isPlan ? Tstu::Planned : Tstu::Recorded),
                                      machines(), m_firstDay);
        const Shif::Period present = Shif::PresentPeriod(machine());
        const bool beganToday = present.start.date() == Regional::SafeNow().date();
        // A shift from 06:00 to 14:00 that began today gives start 6 and 8 hours. One that began
        // yesterday starts the view at 0. Without a shift, or with one shorter than an hour, the
        // whole day is shown.
        m_shiftStart = beganToday ? present.start.time().hour() : 0;
        const int hours = int(present.start.secsTo(present.end) / 3600);
        m_shiftHours = present.shift.isEmpty() || hours <= 0 ? hoursOfDay : std::min(hours, hoursOfDay);
        // With 8 hours the bar ends at 24 - 1 - 8 = 15, where draw shows the hours 15 to 23; with
        // 24 it stays at 0.
        scrVert->setMax(std::max(0, hoursOfDay - 1 - m_shiftHours));
        draw();
    } catch (const RunTimeError &error) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(error.what()));
    }
}

// As many hours as a shift has, and one more.
void frmCalendarTS::draw() {
    // The bar can signal before the first refresh, when there is no week yet.
    if (!m_firstDay.isValid())
        return;
    const int first = scrVert->value();
    // From 6 with 8 hours, last is 14, the last hour shown; the range given to visibleParts
    // therefore ends at 15.
    const int last = std::min(first + m_shiftHours, hoursOfDay - 1);
    ColAppointment items;
    for (qsizetype i = 0; i < m_states.size(); ++i) {
        const weekOfStates::State &state = m_states[i];
        const int color = modCommon::PresentColor(modCommon::TimeUseTypeColorRole(state.type));
        // One state can give several items, each cut to the hours in view, while its longer text
        // names the times of the whole part on that day.
        for (const auto &part : weekOfStates::visibleParts(state, m_firstDay, {first, last + 1})) {
            const QDate day = VarnekUtiCommon::StampToDate(part.start).date();
            const weekOfStates::Part whole = weekOfStates::partOn(day, state);
            // The key is the index of the state and the number of items so far, such as 3 5. The
            // number keeps keys apart when a state has several items, and selectState reads the
            // index.
            items.Add(day, timeText(part.start), endText(part.end), color,
                      u"%1-%2 %3 [%4](%5)"_s.arg(timeText(whole.start), endText(whole.end), state.description,
                                                 state.timeUsage, state.machines.join(u',')),
                      u"%1 %2"_s.arg(i).arg(items.Count()));
        }
    }
    calCalendar->setItems(items);
    const QString from = localform::shortDate(m_firstDay.startOfDay());
    const QString to = localform::shortDate(m_firstDay.addDays(daysOfWeek - 1).startOfDay());
    calCalendar->Init(clockText(first) + u'-' + clockText(last), from + u'-' + to,
                      u"%1 %2 %3 %4"_s.arg(VarnekLan::TranslateText(u"lblFrom"_s), from,
                                           VarnekLan::TranslateText(u"lblTo"_s).toLower(), to));
    calCalendar->setNowSafe(Regional::SafeNow());
    // The items are new, and after a refresh m_selected could point at another state, so the
    // selection ends.
    selectState(nullptr);
}

// What the station plans is read as soon as it is there, and once: reading ends a selection.
void frmCalendarTS::showProgress(int percent) {
    lblAutoCalendarProgress->setCaption(
        u"%1: %2%"_s.arg(VarnekLan::TranslateText(u"AutoCalendarProgress"_s), QString::number(percent)));
    constexpr int done = 100;
    if (percent == 0) // just ordered: the station is asked a whole interval later, when it has heard of it
        tmrAutoCalendarProgressUpdate.setEnabled(tmrAutoCalendarProgressUpdate.enabled());
    // The sequence 0, 40, 100, 100 reads once, at the first 100. m_progress starts at 100, so a
    // plan that was done before causes no read. The exchange stands first in the condition because
    // the new value must be kept even when the window is hidden.
    if (std::exchange(m_progress, percent) < done && percent == done && visible() && m_isPlan)
        refresh();
}

void frmCalendarTS::moveWeek(int weeks) {
    if (!checkDate(false))
        return;
    const QDateTime day =
        VarnekUtiCommon::StampToDate(Regional::StdDateToYYYYMMDDhhmmss(txtDateFrom->text()));
    // A multiple of seven days keeps the week day. refresh takes the date from the field, so the
    // text has to be set first.
    txtDateFrom->setText(localform::shortDate(day.addDays(daysOfWeek * weeks)));
    refresh();
}

void frmCalendarTS::turnWheel(int rotation) {
    if (rotation < 0)
        scrVert->setValue(scrVert->value() + 1);
    else if (scrVert->value() > 1)
        scrVert->setValue(scrVert->value() - 1);
}

// --- One state

void frmCalendarTS::selectState(const Appointment *item) {
    // The key 3 5 gives 3; -1 means that nothing is selected.
    m_selected = item ? item->Key.section(u' ', 0, 0).toInt() : -1;
    if (item) {
        const weekOfStates::Part whole = weekOfStates::partOn(item->Day, m_states[m_selected]);
        // askPeriod proposes these times for the next state to be entered.
        m_selectedPeriod = {whole.start, whole.end};
        lblStatusDetail->setBackColor(item->Color);
        modGUI_Uti::SetContrastForeColor(lblStatusDetail);
        lblStatusDetail->setCaption(u"%1 (%2 %3)"_s.arg(
            item->Text, QString::number(VarnekUtiCommon::SecondsBetween(whole.start, whole.end) / 60),
            VarnekLan::TranslateText(u"lblMin"_s).toLower().remove(u':')));
    }
    lblStatusDetail->setVisible(item);
    enableCommands();
}

// What was recorded is changed on the time sheet.
void frmCalendarTS::enableCommands() {
    const bool isPlan = chkPlan->isTicked();
    cmdAutoCalendarLaunch->setEnabled(isPlan);
    cmdInsert->setEnabled(isPlan);
    // The box must be ticked and the calendar must have been read as planned, or the index would
    // belong to a recorded state.
    cmdDelete->setEnabled(isPlan && m_isPlan && m_selected >= 0);
}
