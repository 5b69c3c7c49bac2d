/*
 * Sets up the time sheet window, offers it to other screens and controls what an opening shows.
 * The constructor lays out the controls and connects them, while plugIn() fills the hooks through
 * which other windows reach it. ShowIt() opens the requested machine and period, renews heading
 * and list if they are out of date, and can go straight on to the choice of a state. Two flags
 * steer the buttons: m_isEditing swaps the frequent ones for the entries of one period, and
 * m_isChanging blocks a second change while one is running.
 */
#include "production/frmTimeSheet.h"

#include "app/recordLinks.h"
#include "app/screens.h"
#include "comm/modInterfaceClient.h"
#include "comm/trace.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/RunTimeError.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Macs.h"
#include "data/people/Pers.h"
#include "data/people/responsible.h"
#include "data/record/Subs.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

// describe() has to come first: until it has run, the list, the buttons and tmrFlash are still
// null, and the following calls pass them on or connect to them.
frmTimeSheet::frmTimeSheet() : RecordingWindow(u"frmTimeSheet"_s, TimeSheetPage) {
    describe();
    finishLook(mshTimeUsages);
    connectControls();
    connectEntries();
}

void frmTimeSheet::plugIn() {
    window(TimeSheetPage) = []() -> RecordingWindow & { return the<frmTimeSheet>(); };
    screens().showTimeSheet = [](const ShowRequest &request) { return the<frmTimeSheet>().ShowIt(request); };
    screens().enterTimeUsage = [](const ShowRequest &request, int filter) {
        // Only the filter for production opens as NewState; any other filter, Tius::All included,
        // counts as MachineStops. Both make ShowIt() go on to chooseState().
        return the<frmTimeSheet>().ShowIt(request, filter == Tius::Production ? NewState : MachineStops,
                                          filter);
    };
    const auto open = [](const QString &id, ui::Form *owner, int) -> ui::Form * {
        auto &window = the<frmTimeSheet>();
        return window.ShowIn(id, owner) ? &window : nullptr;
    };
    screens().openRecord[u"TSTU"_s] = {Pers::RecordsTimeUsages, open};
    // The stop that somebody has waited for.
    screens().openRecord[u"SUBS"_s] = {
        Pers::RecordsTimeUsages, [open](const QString &id, ui::Form *owner, int callerKind) {
            // The id names a subscription, not a period, so the period is looked up by the machine
            // and the moment that the subscription holds. If it can't be loaded, open() gets the
            // id of an unfilled Tstu.
            Subs subscription;
            Tstu stop;
            if (record::loadById(id, subscription))
                stop.GetStatusByTime(subscription.Id_Mach, subscription.Occurred);
            return open(stop.Id, owner, callerKind);
        }};
}

void frmTimeSheet::describe() {
    using namespace layout;
    const Item often = row({
        button(cmdTUJust, "cmdTUJust", IC_Edit_Doc, 320).height(stretch).letters(24),
        button(cmdTUNew, "cmdTUNew", IC_Add_Doc, 160).height(stretch).letters(18),
        button(cmdNextFAI, "cmdNextFAI", IC_Down, 160).height(stretch).letters(18),
        space(0),
        column({
                   button(cmdDivide, "cmdDivide", IC_Routes, stretch),
                   button(cmdCalendarTSShow, "cmdCalendarTSShow", IC_Calendar, stretch),
               })
            .width(stretch),
    });

    const Item state = row({
        text(txtTimeUsageId, "txtTimeUsageId", 160),
        button(cmdTimeUsage, "cmdTimeUsage", IC_None, stretch).key({}),
    });
    const Item times = layers({
        at(-4, 20, 664, 52, shape(shaSelect, "shaSelect").hidden()), // a ring around the entries
        row({
            field(label(lblStartTime, "lblStartTime").key(u"FromHour"_s), text(txtStartTime, "txtStartTime")),
            field(label(lblEndTime, "lblEndTime").key(u"ToHour"_s), text(txtEndTime, "txtEndTime")),
        }),
    });
    const Item entries = column({
        field(label(lblTimeUsage, "lblTimeUsage").key(u"TimeUsage"_s), state),
        Item(times).height(68),
    });

    // The frequent buttons and the entries share one place as layers. SetEditPanel() has to hide
    // one set whenever it shows the other, or they would cover each other.
    build(strips(head(lblId_TUnext, "lblId_TUnext", u"statuswindow.html"_s), pages(),
                 list(mshTimeUsages, "mshTimeUsages"), layers({often, panel(entries)}),
                 tools(button(cmdEditTU, "cmdEditTU", IC_Move_Last, 96))));
    tmrFlash = new ui::Timer(this, u"tmrFlash"_s, 500, false);
}

void frmTimeSheet::connectControls() {
    // The action is copied into the connection, because the parameter is gone by the time somebody
    // presses the button. The wait cursor lasts until the action returns, so also during its
    // questions.
    const auto command = [this](TarskButton *button, const std::function<void()> &action) {
        connect(button, &TarskButton::clicked, this, [this, action] {
            const ui::WaitCursor wait(this);
            action();
        });
    };
    command(cmdTUJust, [this] { justify(); });
    command(cmdTUNew, [this] { startNew(); });
    command(cmdNextFAI, [this] { showNextFailure(); });
    command(cmdDivide, [this] { divide(); });
    command(cmdInsert, [this] {
        bool hasLaunched = false;
        insert({}, hasLaunched);
    });
    command(cmdModify, [this] {
        bool hasLaunched = false;
        // Read before the change, while the record still tells whether the stop lacked a cause. If
        // it did, the list is asked to go on to the first stop that still lacks one.
        const Tstu *period = m_chosen.record();
        ModifyTimeUsage({.goToFirstFAI = period && period->Id_TU == unjustified}, hasLaunched);
    });
    command(cmdDelete, [this] { deleteSelected(); });
    command(cmdEditTU, [this] {
        modTooltips::HideTooltip(); // it may point to a button that goes
        if (!mayDropTyped())
            return;
        // The entries are filled just before they appear, so that they show the chosen period. On
        // the way back there is nothing to fill.
        if (!m_isEditing)
            showChosen();
        SetEditPanel(!m_isEditing);
    });
    command(cmdNewLink, [this] { showMessages(); });
    command(cmdCalendarTSShow, [this] {
        screens().showShiftPlan(
            {.machine = StrId_Process, .from = VarnekUtiCommon::GetNowStamp(), .returnTo = this}, {});
    });
    command(cmdURL, [this] {
        if (const auto period = m_chosen.needed())
            modMain::ShowRecordLinks(u"TiUs"_s, period->Id_TU, cmdURL);
    });
    // m_advised is read at the press, not when connecting, so the log belongs to the period that
    // the badge is about at that moment.
    command(graRecommendation, [this] { modMain::ShowLogForLink(this, u"TSTU"_s + m_advised); });

    connect(tmrFlash, &ui::Timer::ticked, this, &frmTimeSheet::flash);
    connect(this, &ui::Form::activated, this, &frmTimeSheet::showBalloons);
    connect(this, &ui::Form::loaded, this, [this] {
        ClearTimeUsageEntry(true);
        SetEditPanel(false);
    });
}

void frmTimeSheet::showBalloons() {
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    // The key of each text is made from the button's name: cmdDivide gives "tINIcmdDivide".
    // Renaming a button therefore loses its text unless the key is renamed too.
    for (const char *button :
         {"cmdTUNew", "cmdTUJust", "cmdDivide", "cmdRefresh", "cmdEditTU", "cmdNextFAI", "cmdNewLink"})
        modTooltips::FindFormTooltip(this, u"tINI"_s + QLatin1StringView(button), u"statuswindow.html"_s);
    modTooltips::ResumeTooltips(this);
}

// --- Opening

bool frmTimeSheet::ShowIt(const ShowRequest &request, CreateStatus create, int filter) {
    const ui::WaitCursor wait(this);
    const auto opened = open(request);
    if (!opened)
        return false;

    // Reset before a choice can begin, so that a caller who asks afterwards hears about this
    // opening and not the one before.
    BolEntryWasCancelled = false;
    BolEntryWasEntered = false;
    BolPTPFilter = VarnecPDB::PdbGetValue(u"Opti"_s, u"PTPFilter"_s, u"0"_s) != u"0";
    // Heading, list and entries are emptied before the new list is read; otherwise periods of the
    // former opening would stand under the new heading meanwhile.
    if (opened->isOutOfDate) {
        showMachine();
        emptyList();
        ClearTimeUsageEntry(true);
    }
    // Some plants always want the entries. Else each opening begins with what is needed often.
    const bool wantsEntries = VarnecPDB::PdbGetValue(u"Opti"_s, u"MacroTU"_s, u"1"_s) == u"0";
    if (wantsEntries || opened->isOutOfDate)
        SetEditPanel(wantsEntries && opened->isOutOfDate);
    enableCommands();
    if (request.show)
        openFrom(request.returnTo, request.ignoreHistory);
    // A list that is still up to date is not read again, but stops without a cause are looked for
    // at each opening.
    if (opened->isOutOfDate)
        LoadGrid({.selectFirstFAI = true});
    else
        CheckPendingFailures(false);
    showChosen();
    if (request.show)
        modGUI_Uti::SafeSetFocus(wantsEntries ? static_cast<ui::Widget *>(txtTimeUsageId) : cmdTUJust);

    BytCreateStatus = create;
    VarnekCom::SendTrace(u"ShowIt"_s,
                         u"Open select window "_s + (create == NoNewState ? u"False"_s : u"True"_s));
    // The choice comes last, when list and entries are filled. A plain ShowIt(request) passes
    // NoNewState and ends without it.
    if (create != NoNewState)
        chooseState(InsertPeriod, filter);
    return true;
}

void frmTimeSheet::showMachine() {
    BolErpSync =
        isReportedToErp() && modInterfaceClient::isSwitchedOn(modInterfaceClient::TimeUsagePerformance);
    // The sixteen entries follow the numbers of Column in the header, from 0: entry 11 is
    // IdColumn, entry 15 SyncColumn. Whoever adds or moves a column has to change both.
    VarnekUti::SetupGridHeaderRow(mshTimeUsages,
                                  u"1AL,3AL,20AL,0AC,5AL,5AL,9NR,8AL,12AL,8AL,12AL,0NL,0NL,0NL,0NL,0AL"_s,
                                  VarnekLan::TranslateText(u"grtTimeUsages3"_s));
    ShowNextTimeUsage();
}

void frmTimeSheet::ShowNextTimeUsage() {
    Macs state;
    // The planned state is shown while its limit is empty or not yet past. Stamps compare as text:
    // a limit at 12:00:00 still counts at 12:00:00 and no longer at 12:00:01.
    const bool isPending = state.GetRecordById(StrId_Process) && !state.Id_TUnext.isEmpty() &&
                           (state.Id_TUlimit.isEmpty() || state.Id_TUlimit >= VarnekUtiCommon::GetNowStamp());
    lblId_TUnext->setCaption(
        isPending ? u"-> "_s + state.Id_TUnext + u'-' + Tius::GetDescription(state.Id_TUnext) : QString());
}

void frmTimeSheet::SetEditPanel(bool edits) {
    m_isEditing = edits;
    cmdEditTU->setIcon(edits ? IC_Move_First : IC_Move_Last);
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{
             lblTimeUsage, txtTimeUsageId, cmdTimeUsage, lblStartTime, txtStartTime, lblEndTime, txtEndTime,
             cmdInsert, cmdModify, cmdDelete})
        control->setVisible(edits);
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{cmdTUJust, cmdTUNew, cmdNextFAI, cmdDivide})
        control->setVisible(!edits);
    cmdCalendarTSShow->setVisible(!edits);
}

void frmTimeSheet::enableCommands() {
    for (TarskButton *button : {cmdTUJust, cmdDivide, cmdInsert, cmdModify, cmdDelete})
        button->setEnabled(!m_isChanging);
    // A new state can start only in the current period, so this button needs more than the others.
    // exclusively() calls this method before and after a change.
    cmdTUNew->setEnabled(!m_isChanging && BolCurrentPeriod);
}

// --- Keys and other windows

void frmTimeSheet::commandKey(int command) {
    if (dynamic_cast<ui::TextBox *>(activeControl())) // there the arrows move the cursor
        return;
    // The first visible column stays between 0 and cols() - 1; at either edge the key does
    // nothing.
    const int left = mshTimeUsages->leftCol();
    if (command == VarnekUti::CommandLeft && left > 0)
        mshTimeUsages->setLeftCol(left - 1);
    else if (command == VarnekUti::CommandRight && left < mshTimeUsages->cols() - 1)
        mshTimeUsages->setLeftCol(left + 1);
}

void frmTimeSheet::showMessages() {
    const auto period = m_chosen.needed();
    if (!period)
        return;
    // The responsible person is the one at the start of the period, not the one of today. The list
    // is read again through the callback, since the messages may alter what it shows.
    modMain::ShowLinkedRegisters(modMain::LikePattern(period->Link),
                                 {u"TSTU"_s, period->Id, period->StartTime(),
                                  modMain::GetMachineResponsible(StrId_Process, period->StartTime()),
                                  StrId_Process, [this](const QString &) { reload(); }},
                                 this, cmdNewLink);
}
