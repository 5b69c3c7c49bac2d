// What the list shows, the entries above it, and the keys.
#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "app/linkMenus.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/colors.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/machine/Mach.h"
#include "platform/ui/ListBox.h"
#include "scheduling/frmViewSchedule.h"
#include "scheduling/orderStates.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace {

// Handles the entries above the order list: it fills the line and machine choices, turns the date
// and time boxes into the window's bounds, checks them and routes the keys. Choosing a line
// rebuilds the machine list and then settles the machine. Changed entries do not load the list by
// themselves; a search or refresh does that. RefreshMng compares incoming stamps with the same
// bounds and only marks the list as out of date. Boxes that hold no readable moment count as an
// open bound, so ValidateDateBoxes is the place where wrong input is reported.
std::optional<QDateTime> momentOf(const ui::TextBox *date, const ui::TextBox *time) {
    if (date->text().trimmed().isEmpty())
        return {};
    try {
        return ParseDateText(date->text().trimmed() + u' ' + time->text().trimmed(), true);
    } catch (const RunTimeError &) {
        return {};
    }
}

// A false result means that the box has the focus and the person has been told, so callers only
// pass the false on.
bool mayUse(ui::TextBox *box, int type) {
    if (IsValidValue(box->text(), type))
        return true;
    modGUI_Uti::SafeSetFocus(box);
    modMain::GetValueTypeText(type);
    return false;
}

bool mayUseOrOmit(ui::TextBox *box, int type) {
    return box->text().isEmpty() || mayUse(box, type);
}

// A date without a time means midnight at the start of that day.
void completeTime(ui::TextBox *box) {
    if (box->text().trimmed().isEmpty())
        box->setText(u"00:00"_s);
}

} // namespace

void frmViewSchedule::connectEntries() {
    // An empty list knows nothing of other machines and times.
    for (ui::Widget *choice : std::initializer_list<ui::Widget *>{cmbLine, cmbMachine, cmbStatus})
        connect(choice, &ui::Widget::clicked, this, &frmViewSchedule::tellToSearch);
    for (ui::TextBox *box : {txtDateFrom, txtTimeFrom, txtDateTo, txtTimeTo, txtFilter})
        connect(box, &ui::TextBox::changed, this, &frmViewSchedule::tellToSearch);
    // lineChosen and reassignTo set list entries from code; m_isFilling lets other filling go by
    // without setting off a choice.
    connect(cmbLine, &ui::Widget::clicked, this, [this] {
        if (!m_isFilling)
            lineChosen();
    });
    connect(cmbMachine, &ui::Widget::clicked, this, [this] {
        if (!m_isFilling)
            machineChosen();
    });
    connect(cmbStatus, &ui::Widget::clicked, this, [this] {
        orderStates::showColour(cmbStatus, cmbLine);
        showControls();
    });
    connect(chkCurrentShift, &ui::Widget::clicked, this, [this] { m_orders.grid()->drawCells(); });
    connect(chkMultiselect, &ui::Widget::clicked, this, [this] {
        if (!chkMultiselect->isTicked())
            modGUI_Uti::ClearGanttSelection(m_selection, true);
        ApplySelection();
    });
    // The button drops m_linked before searching, whereas Enter in keyDown calls Search directly
    // and keeps it.
    connect(cmdSearch, &ui::Widget::clicked, this, [this] {
        m_linked.clear();
        Search();
    });
    connect(lblRefresh, &ui::Widget::clicked, this, &frmViewSchedule::ViewRefresh);

    // The type may change while the window is open.
    const auto entry = [this](ui::TextBox *box, const QString &name, const std::function<int()> &type) {
        // Captured by copy, because the arguments of entry are gone when the box is used. type is
        // called anew at each event, so the keyboard and the format follow its present answer.
        connect(box, &ui::Widget::clicked, this, [=] {
            if (type() == DateValue)
                modGUI_Uti::PickDateForControl(box);
            else
                modGUI_Uti::ShowInputKeyboard(box,
                                              {.type = type(), .fieldName = VarnekLan::TranslateText(name)});
        });
        connect(box, &ui::TextBox::changed, this, [=] { FieldFormat::OnChange(*box, type()); });
        connect(box, &ui::Widget::gotFocus, this, [=] { VarnekUti::SelectAllText(box); });
    };
    const auto day = [] { return int(DateValue); };
    entry(txtDateFrom, {}, day);
    entry(txtDateTo, {}, day);
    // With the period list open the box holds the start of a period, which ValidateDateBoxes
    // checks with seconds.
    entry(txtTimeFrom, u"FromHour"_s, [this] { return int(m_periods ? TimeWithSecondsValue : TimeValue); });
    entry(txtTimeTo, u"ToHour"_s, [] { return int(TimeValue); });
    entry(txtFilter, u"lblFilter"_s, [] { return int(FreeTextValue); });
    connect(txtFilter, &ui::TextBox::changed, this, [this] { m_hasFilter = !txtFilter->text().isEmpty(); });

    // Lets the window see the keys before the active control does; keyDown relies on this.
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, &frmViewSchedule::keyDown);
}

void frmViewSchedule::tellToSearch() {
    m_orders.grid()->setEmptyText(VarnekLan::TranslateText(u"PressSearch"_s));
}

// --- Area, machine and period

void frmViewSchedule::lineChosen() {
    // value() gives an empty line for an index outside the list, and an empty line loads the
    // machines of all lines.
    m_line = m_lines.value(cmbLine->listIndex());
    QStringList known, descriptions;
    Mach::GetIdDesc(known, descriptions);
    // The leading empty entry stands for all machines. m_machines and the texts must stay in step,
    // since machineChosen uses the list index directly.
    m_machines =
        QStringList{QString()} +
        Mach::LoadFiltered(
            m_line, {.inDepth = true, .ignoreLineAndLoadAll = m_line.isEmpty(), .onlyProductive = true});
    QStringList texts{VarnekLan::TranslateText(u"All"_s)};
    for (const QString &machine : m_machines.sliced(1))
        texts << machine + u'-' + descriptions.value(known.indexOf(machine));
    // Keeps the machine chosen before if the new line has it; otherwise indexOf gives -1, which
    // becomes 0, the entry for all.
    const int chosen = std::max(0, int(m_machines.indexOf(m_machine)));
    cmbMachine->clear();
    cmbMachine->addItems(texts);
    cmbMachine->setListIndex(chosen);
    machineChosen();
}

void frmViewSchedule::machineChosen() {
    m_machine = m_machines.value(cmbMachine->listIndex());
    showControls();
}

QString frmViewSchedule::WindowStartStamp() const {
    // Without a readable date the window reaches back to 1900, and WindowEndStamp likewise goes on
    // to 2999, so comparisons need no special case.
    return DateToStamp(momentOf(txtDateFrom, txtTimeFrom).value_or(QDateTime({1900, 1, 1}, {}, Qt::UTC)));
}

QString frmViewSchedule::WindowEndStamp() const {
    return DateToStamp(momentOf(txtDateTo, txtTimeTo).value_or(QDateTime({2999, 1, 1}, {}, Qt::UTC)));
}

// What works now is pending whatever period is shown, also when the shift has ended meanwhile.
void frmViewSchedule::RefreshMng(const QString &machine, const QString &stamp) {
    constexpr int otherClocks = 60; // may be ahead
    const bool isOfNow = orderStates::chosen(cmbStatus) == orderStates::Pending &&
                         stamp <= StampAfter(GetNowStamp(), otherClocks);
    // Stamps are compared as texts, which works because they sort by time. With an end of 14:00
    // and Pending chosen, a notice of 14:05 fails the end test but still counts through isOfNow;
    // the start bound holds in both cases.
    const bool isShown = (m_machine.isEmpty() || m_machine == machine) && WindowStartStamp() <= stamp &&
                         (stamp < WindowEndStamp() || isOfNow);
    if (!isShown || m_isRefreshing || m_tellsItself)
        return;
    m_isOutOfDate = true;
    showControls();
}

// The first thing that is wrong gets the focus, and the person is told.
bool frmViewSchedule::ValidateDateBoxes(DateCheck purpose) {
    // A new period and a moved start need a complete moment, so their date is compulsory; a search
    // may leave each box empty.
    const bool isMoment = purpose != OfSearch;
    if (isMoment && !mayUse(txtDateFrom, DateValue))
        return false;
    if (!txtDateFrom->text().isEmpty()) {
        if (!mayUse(txtDateFrom, DateValue))
            return false;
        completeTime(txtTimeFrom);
        const auto start = momentOf(txtDateFrom, txtTimeFrom);
        // An unreadable time gives no start here and passes on to the type check of the time box
        // below.
        if (purpose == OfMovedStart && start && *start > Regional::SafeNow()) {
            modGUI_Uti::SafeSetFocus(txtDateFrom);
            VarnekLan::ShowMessage(u"FuturDateTimeNotAllowed"_s);
            return false;
        }
    }
    if (isMoment) {
        if (!mayUse(txtTimeFrom, TimeWithSecondsValue))
            return false;
    } else {
        if (!mayUseOrOmit(txtTimeFrom, TimeValue) || !mayUseOrOmit(txtDateTo, DateValue))
            return false;
        // An end date alone becomes 00:00 of that day. As the end is exclusive in RefreshMng, an
        // end on the 5th without a time leaves the 5th itself out.
        if (!txtDateTo->text().isEmpty())
            completeTime(txtTimeTo);
        if (!mayUseOrOmit(txtTimeTo, TimeValue))
            return false;
    }
    const int state = orderStates::chosen(cmbStatus);
    if (purpose == OfNewPeriod && state != Scst::Working && state != Scst::Paused) {
        modGUI_Uti::SafeSetFocus(cmbStatus);
        VarnekLan::ShowMessage(u"OrderPeriodStatus_01"_s);
        return false;
    }
    return true;
}

// --- Keys

void frmViewSchedule::keyDown(int &code) {
    ui::Control *active = activeControl();
    FieldFormat::OnKeyDown(active, code);
    QObject *object = active ? active->object() : nullptr;
    const bool types = qobject_cast<ui::TextBox *>(object);
    const int command = VarnekUti::KeyCodeToCommand(code);
    const bool isForAll = command == VarnekUti::CommandF1 || command == VarnekUti::CommandF5;
    // F1 and F5 work everywhere. The other keys are left alone while the period list is open or a
    // list has the focus.
    if (!isForAll &&
        (m_periods || qobject_cast<ui::ComboBox *>(object) || qobject_cast<ui::ListBox *>(object)))
        return; // which know these keys themselves
    switch (command) {
    case VarnekUti::CommandF5:
        ViewRefresh();
        break;
    case VarnekUti::CommandLeft:
    case VarnekUti::CommandRight:
        // In a text box these keys belong to the caret, and without the fields panel there is
        // nothing to scroll.
        if (types || !m_fields.IsFieldsPanelVisible())
            return;
        command == VarnekUti::CommandLeft ? m_fields.ScrollFieldsLeft() : m_fields.ScrollFieldsRight();
        break;
    case VarnekUti::CommandEnter:
        // Enter searches only from a text box and with a filter entered; otherwise the key goes on
        // to the control.
        if (!types || !m_hasFilter)
            return;
        Search();
        break;
    case VarnekUti::CommandUp:
    case VarnekUti::CommandDown:
        if (object == m_orders.grid())
            return; // which also knows Shift
        moveSelection(command == VarnekUti::CommandUp ? -1 : 1);
        break;
    case VarnekUti::CommandF1:
        modMain::ShowHelp(u"viewschedule.html"_s);
        break;
    default:
        return;
    }
    // Zero marks the key as used up. The returns above skip this line on purpose, so that the
    // active control still gets the key.
    code = 0;
}
