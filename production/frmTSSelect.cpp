/*
 * Asks for a machine, a date and a time and turns them into the shift that another window then
 * shows. ShowIt fills the entries, and their change handlers lead to validateSelection, which
 * decides whether cmdClose can be pressed. accept() looks up the shift at the chosen moment and
 * hands its bounds to the previous window, if that one can show a machine. locate() passes the
 * same choice to the search instead, and there a missing or invalid entry is no obstacle.
 */
#include "production/frmTSSelect.h"

#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "app/screens.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/Visited.h"
#include "core/ui/colors.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "data/machine/Devi.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int missing = modCommon::RED;

// The keypad and people may leave seconds out.
bool isTimeOfDay(const QString &text) {
    return VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::TimeValue);
}

} // namespace

frmTSSelect::frmTSSelect() : Window(u"frmTSSelect"_s) {
    using namespace layout;
    const auto large = [](Item entry) { return entry.height(72).letters(18); };

    Item title = column({
        label(lblSelect, "lblSelect", 28).key(u"SelectRequired"_s).letters(18, QFont::DemiBold),
        label(lblUser, "lblUser").key({}),
    });
    Item moment = row({
        field(label(lblDate, "lblDate").key(u"Date"_s), large(text(txtDate, "txtDate"))),
        field(label(lblTime, "lblTime"), large(text(txtStartTime, "txtStartTime"))).width(176),
        field(label(lblWeekName, "lblWeekName"), large(label(lblWeek, "lblWeek").key({}))).width(88),
    });
    Item question = column({
        field(label(lblMach, "lblMach"), large(combo(cmbMachine, "cmbMachine"))),
        moment.spacing(16),
        button(cmdClose, "cmdClose", IC_Accept, 112).key(u"cmdAccept"_s).letters(18),
    });
    Item page = layers({shape(shaPage, "shaPage"), question.spacing(32).margins(40)});
    build(column({
        row({title.spacing(0), headerIcons()}).height(48),
        space(),
        row({space(), page.width(720), space()}).height(448),
        space(),
        row({
                button(cmdCancel, "cmdCancel", IC_Close, 112).height(stretch),
                space(8),
                button(cmdLocate, "cmdLocate", IC_Search_Doc, 160).height(stretch),
            })
            .height(68),
    }));
    shaPage->setFilled(false);
    shaPage->setCornerRadius(10);
    cmdClose->setDefault(true);
    setKeyPreview(true);

    // Enter accepts from any entry, but not while a button has the focus, so that Enter on Cancel
    // or Locate doesn't accept as well.
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) {
        FieldFormat::OnKeyDown(activeControl(), code);
        if (code == ui::KeyEscape)
            cancel();
        else if (code == ui::KeyEnter && cmdClose->enabled() && !dynamic_cast<TarskButton *>(activeControl()))
            accept();
    });
    connect(cmbMachine, &ui::Widget::clicked, this, &frmTSSelect::machineChanged);
    connect(txtDate, &ui::TextBox::changed, this, &frmTSSelect::dateChanged);
    connect(txtDate, &ui::Widget::mouseReleased, this, [this] { modGUI_Uti::PickDateForControl(txtDate); });
    connect(txtStartTime, &ui::TextBox::changed, this, &frmTSSelect::timeChanged);
    connect(txtStartTime, &ui::Widget::mouseReleased, this, [this] {
        modGUI_Uti::ShowInputKeyboard(txtStartTime, {.type = VarnekUtiCommon::TimeValue,
                                                     .fieldName = VarnekLan::TranslateText(u"FromHour"_s)});
    });
    // The whole text is selected on entry, so that typing replaces the old value.
    for (ui::TextBox *box : {txtDate, txtStartTime})
        connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });
    connect(cmdClose, &TarskButton::clicked, this, &frmTSSelect::accept);
    connect(cmdCancel, &TarskButton::clicked, this, &frmTSSelect::cancel);
    connect(cmdLocate, &TarskButton::clicked, this, &frmTSSelect::locate);
}

void frmTSSelect::ShowIt(const ShowRequest &request, bool returnToMain) {
    const ui::WaitCursor wait(this);
    m_returnToMain = returnToMain;
    fillSelection(request.machine, request.from);
    openFrom(request.returnTo);
    modGUI_Uti::SafeSetFocus(cmbMachine); // else Enter does what the last person did
    // With focus, so that a missing date or time takes the cursor from the machine list.
    validateSelection(true);
}

// Who may not look at other times gets the present shift, whatever was proposed.
void frmTSSelect::fillSelection(const QString &machine, const QString &stamp) {
    const bool isFree = CurrentPerson().HasRole(Pers::WorksOutsideShift);
    // The same condition locks the entries and the search, since either would lead to other times.
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{txtDate, txtStartTime, cmdLocate})
        control->setEnabled(isFree);
    if (isFree && !stamp.isEmpty()) {
        showDateTime(VarnekUtiCommon::StampToDate(stamp));
    } else {
        showDateTime(Shif::PresentPeriod(machine).start);
    }
    lblUser->setCaption(program().person.Id);
    fillMachines(machine);
}

void frmTSSelect::showDateTime(const QDateTime &moment) {
    txtDate->setText(localform::shortDate(moment));
    txtStartTime->setText(localform::shortTime(moment));
}

void frmTSSelect::fillMachines(const QString &machine) {
    cmbMachine->clear();
    cmbMachine->addItems({VarnekLan::TranslateText(u"CLICTOSELECT"_s)});
    cmbMachine->addItems(Mach::LoadFiltered({}, {.addDescription = true, .inDepth = true}));
    // One entry is the prompt, so a count of 2 means a single machine, which is chosen without
    // asking.
    if (cmbMachine->listCount() == 2)
        cmbMachine->setListIndex(1);
    else
        VarnekUti::ResetListSelection(cmbMachine);
    const QString &wanted = machine.isEmpty() ? CurrentPerson().Id_Proc : machine;
    // Index 0 is the prompt, therefore only a hit above it counts. A machine that isn't in the
    // list leaves the selection made above.
    if (!wanted.isEmpty() && VarnekUti::FindCodeItem(wanted, cmbMachine, false) > 0)
        VarnekUti::SelectCodeItem(wanted, cmbMachine, false);
}

// In red while something is missing, else as the other entries.
void frmTSSelect::mark(ui::TextBox *box, bool isMissing) {
    box->setBackColor(isMissing ? modCommon::PresentColor(missing) : cmbMachine->backColor());
    modGUI_Uti::SetContrastForeColor(box);
    if (isMissing)
        box->selectAtNextPress();
}

void frmTSSelect::dateChanged() {
    FieldFormat::OnChange(*txtDate, VarnekUtiCommon::DateValue);
    const auto date = localform::toDate(txtDate->text().trimmed());
    // Without a readable date the week is blanked, so that it never belongs to an earlier entry.
    lblWeek->setCaption(date ? QString::number(modCommon::GetWeekNumber(date->date(), CurrentDevice().FDOW))
                             : QString());
    mark(txtDate, !date);
    validateSelection(false);
}

void frmTSSelect::timeChanged() {
    FieldFormat::OnChange(*txtStartTime, VarnekUtiCommon::TimeValue);
    mark(txtStartTime, txtStartTime->text().isEmpty());
    validateSelection(false);
}

void frmTSSelect::machineChanged() {
    if (machine().isEmpty())
        cmbMachine->setForeColor(modCommon::PresentColor(missing));
    else
        modGUI_Uti::SetContrastForeColor(cmbMachine);
    validateSelection(true);
}

// Checks the date, then the time, and stops at the first that is wrong, so one box at a time is
// marked and focused here. The change handlers of the text boxes pass false, because moving the
// focus would disturb the person who is typing.
void frmTSSelect::validateSelection(bool focus) {
    const auto refuse = [&](ui::TextBox *box) {
        mark(box, true);
        if (focus)
            modGUI_Uti::SafeSetFocus(box);
        cmdClose->setEnabled(false);
    };
    if (!VarnekUtiCommon::IsValidValue(txtDate->text(), VarnekUtiCommon::DateValue))
        return refuse(txtDate);
    if (!isTimeOfDay(txtStartTime->text()))
        return refuse(txtStartTime);
    if (machine().isEmpty())
        cmbMachine->setForeColor(modCommon::PresentColor(missing));
    // The person's id is required too, although it can't be entered here: fillSelection sets it.
    cmdClose->setEnabled(!machine().isEmpty() && !lblUser->caption().isEmpty());
}

// The code is what stands before the first hyphen: "M12-Lathe" gives "M12". The prompt at index 0
// and no selection at all both give an empty text, which the callers take as no machine.
QString frmTSSelect::machine() const {
    return cmbMachine->listIndex() < 1 ? QString() : cmbMachine->text().section(u'-', 0, 0);
}

// Empty unless both entries are valid; accept() then does nothing, while locate() falls back to
// the present time.
std::optional<QDateTime> frmTSSelect::moment() const {
    if (!isTimeOfDay(txtStartTime->text()) ||
        !VarnekUtiCommon::IsValidValue(txtDate->text(), VarnekUtiCommon::DateValue))
        return {};
    return localform::toDate(txtDate->text() + u' ' + txtStartTime->text() + u":00"_s);
}

void frmTSSelect::accept() {
    const auto when = moment();
    if (!when || machine().isEmpty())
        return;
    const ui::WaitCursor wait(this);
    const Shif::Period shift = Shif::PeriodAt(machine(), *when);
    // An uncertain shift isn't passed on: the window stays open with its entries, and the person
    // can try again.
    if (!shift.isCertain) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return;
    }
    // Keeps the button from being pressed again while the other window loads; validateSelection
    // enables it again if that fails.
    cmdClose->setEnabled(false);
    ui::Form *caller = visited().BackFrm();
    auto *window = dynamic_cast<ShowsMachine *>(caller);
    // This window stays only if the caller could not show the machine and isn't visible either. A
    // caller that is visible is returned to even after a failure.
    if (window &&
        !window->ShowIt({.machine = machine(), .from = shift.from(), .to = shift.to(), .refresh = true}) &&
        !caller->visible()) // it may still have no machine
        return validateSelection(false);
    goBack();
}

void frmTSSelect::locate() {
    const ui::WaitCursor wait(this);
    const QDateTime now = Regional::SafeNow();
    const QDateTime when = moment().value_or(now);
    // The later of both moments ends the period, so it can't run backwards. At 10:00 a choice of
    // 08:00 gives 08:00 to 10:00, and one of 12:00 gives 12:00 to 12:00. With a machine the whole
    // shift replaces it.
    Shif::Period period{
        when, std::max(when, now), {}}; // the search starts with a period that holds something
    if (!machine().isEmpty())
        period = Shif::PeriodAt(machine(), when);
    screens().showLocate({.machine = machine(), .from = period.from(), .to = period.to(), .returnTo = this},
                         {});
    // Only hidden, as the search was given this window to return to.
    hide();
}

void frmTSSelect::cancel() {
    // Must precede goBack, which would otherwise still find the windows visited before.
    if (m_returnToMain)
        visited().HistoryClear(false);
    goBack();
}
