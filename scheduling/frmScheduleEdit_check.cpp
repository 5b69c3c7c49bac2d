// Checks the entries of the order dialog before anything is kept, in the order in which they are told.
#include "comm/CommPort.h"
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"
#include "data/order/Prod.h"
#include "data/order/Scst.h"
#include "data/record/activeProduction.h"
#include "platform/regional.h"
#include "scheduling/frmScheduleEdit.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace {

// Stands in for a time that was left blank, so that a date alone is enough.
const QString midnight = u"00:00:00"_s;

bool isDate(const ui::TextBox *box) {
    return IsValidValue(box->text(), DateValue);
}
bool isTime(const ui::TextBox *box) {
    return IsValidValue(box->text(), TimeWithSecondsValue);
}
bool isBlank(const ui::TextBox *box) {
    return box->text().trimmed().isEmpty();
}
// Called only once the date beside it has been accepted, so a refused date leaves its time as it
// was typed.
void completeTime(ui::TextBox *box) {
    if (isBlank(box))
        box->setText(midnight);
}
// Date and time are joined by a space and read in the local form. What can't be read gives an
// invalid moment instead of an error, which is why order() asks for hasStart and hasEnd before it
// compares.
QDateTime momentOf(const ui::TextBox *date, const ui::TextBox *time) {
    return localform::toDate(date->text() + u' ' + time->text()).value_or(QDateTime());
}

} // namespace

// Each check tells the person what is wrong, and leads to the entry. False: stop.
class frmScheduleEdit::Check {
public:
    // The position in the status list is used as the Scst value itself, so the list must keep that
    // order. It is read only here: a Check serves for one run, and ValidateOrder() makes a new one
    // each time.
    explicit Check(frmScheduleEdit &form) : f(form), m_status(form.cmbStatus->listIndex()) {}
    bool run() {
        // Stops at the first refusal, so one fault is told at a time. The order matters: planned()
        // renews the estimate from which due() may fill the due date, and order() compares moments
        // whose blank times the four checks before it have completed. What a check wrote into a
        // box stays there even if a later one refuses.
        return texts() && planned() && due() && started() && ended() && order() && numbers() && rest();
    }

private:
    // The page is turned first, so that the control is visible when it gets the focus. The result
    // is false in every case, which lets a check end in "fine || refuse(...)".
    bool refuse(ui::Widget *control, const QString &key, const QString &first = {},
                const QString &second = {}) {
        if (f.m_firstPage.contains(control))
            f.ShowPage(0);
        else if (f.m_secondPage.contains(control))
            f.ShowPage(1);
        modGUI_Uti::SafeSetFocus(control);
        VarnekLan::ShowMessage(key, first, second);
        return false;
    }
    bool refuseType(ui::Widget *control, int type) {
        return refuse(control, u"VALTYPE"_s, modMain::valueTypeName(type));
    }
    // Blank text passes here; where an entry is required, that is asked separately. Square
    // brackets are let through in the comment and in txtWBS, but not in the reference, the order
    // id or the operation.
    bool mayHold(ui::TextBox *box, bool allowSquareBrackets) {
        if (isBlank(box) || !CommPort::ForbiddenChars(box->text(), allowSquareBrackets))
            return true;
        return refuse(box, u"22"_s, VarnekLan::TranslateText(u"CodOrDescrition"_s),
                      u' ' + VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                          CommPort::ForbiddenChars_String());
    }
    // Cancelled orders need no dates.
    bool hasStatusAbove(int status) const { return m_status > status && m_status != Scst::Cancelled; }

    bool texts() {
        if (f.m_line.isEmpty())
            return refuseMissing(f.cmbLine);
        // What runs would be worked on at one machine and belong to another.
        if (f.m_mode == Change && f.m_order.Status == Scst::Working && f.m_machine != f.m_order.Id_Mach())
            return refuse(f.cmbMachine, u"WODontResc"_s, Scst::StatusText(Scst::Working));
        // Replaced before the check for forbidden characters, so that the check sees the text as
        // it will stay in the box.
        f.txtComment->setText(ChangeRecord::withApostrophes(f.txtComment->text()));
        return mayHold(f.txtComment, true) && mayHold(f.txtRef, false);
    }

    bool planned() {
        modGUI_Uti::ScheduleInputs inputs = f.typedInputs();
        if (const auto fault = modGUI_Uti::ValidateScheduleInputs(inputs)) {
            f.ShowInputError(*fault);
            return false;
        }
        completeTime(f.txtTime);
        // Needs the completed time, and must come before due(), which looks at the estimated
        // finish.
        f.estimateAgain(false);
        return true;
    }

    bool due() {
        if (f.txtDueDateDate->text().isEmpty()) {
            // An empty due date is accepted only if it is to be calculated and there is an
            // estimated finish to calculate it from. What CalcDueDate() fills in then goes through
            // the same checks as a typed date.
            if (!f.chkDueDateCalc->isTicked() || f.lblEstimatedFinishDate->caption().isEmpty())
                return refuseMissing(f.txtDueDateDate);
            f.CalcDueDate(false);
        }
        if (!isDate(f.txtDueDateDate))
            return refuseType(f.txtDueDateDate, DateValue);
        completeTime(f.txtDueDateTime);
        return isTime(f.txtDueDateTime) || refuseType(f.txtDueDateTime, TimeWithSecondsValue);
    }

    bool started() {
        if (f.txtStartedDate->text().isEmpty()) {
            // A time without its date would mean nothing, so it is cleared even if the order is
            // then refused.
            f.txtStartedTime->setText({});
            return !hasStatusAbove(Scst::Scheduled) || refuse(f.txtStartedDate, u"OrderNeedStart"_s);
        }
        // The first two entries are the start; a changed end doesn't count here.
        const bool isOther = f.startAndEnd().mid(0, 2) != f.m_shownStartAndEnd.mid(0, 2);
        if (isOther && m_status <= Scst::Scheduled) // its machine would have worked on it since then
            return refuse(f.cmbStatus, u"OrderNeedStart"_s);
        if (!isDate(f.txtStartedDate))
            return refuseType(f.txtStartedDate, DateValue);
        completeTime(f.txtStartedTime);
        return isTime(f.txtStartedTime) || refuseType(f.txtStartedTime, TimeWithSecondsValue);
    }

    bool ended() {
        if (f.txtEndedDate->text().isEmpty()) {
            f.txtEndedTime->setText({});
            return !hasStatusAbove(Scst::Working) || refuseMissing(f.txtEndedDate);
        }
        if (!isDate(f.txtEndedDate))
            return refuseType(f.txtEndedDate, DateValue);
        // One that was paused and is planned again keeps the end that it had.
        const bool isAsItWas =
            f.m_mode == Change && m_status == f.m_order.Status && f.startAndEnd() == f.m_shownStartAndEnd;
        // An end belongs to a status beyond Working. Up to there it passes only if status, start
        // and end are all as they were at opening.
        if (m_status <= Scst::Working && !isAsItWas)
            return refuse(f.txtEndedDate, u"OrderNeedOtherStatusForEndDateTime"_s);
        completeTime(f.txtEndedTime);
        return isTime(f.txtEndedTime) || refuseType(f.txtEndedTime, TimeWithSecondsValue);
    }

    bool order() {
        const QDateTime now = Regional::SafeNow();
        const bool hasStart = !f.txtStartedDate->text().isEmpty();
        const bool hasEnd = !f.txtEndedDate->text().isEmpty();
        const QDateTime start = momentOf(f.txtStartedDate, f.txtStartedTime);
        const QDateTime end = momentOf(f.txtEndedDate, f.txtEndedTime);
        if (hasStart && start > now)
            return refuse(f.txtStartedDate, u"FuturDateTimeNotAllowed"_s);
        if (hasEnd && end > now)
            return refuse(f.txtEndedDate, u"FuturDateTimeNotAllowed"_s);
        const QDateTime due = momentOf(f.txtDueDateDate, f.txtDueDateTime);
        const bool isAsPlanned = f.m_mode == Change && f.plannedStart() == f.m_order.PlannedDate() &&
                                 DateToStamp(due) == f.m_order.DueDate; // perhaps by the program: it is late
        // With a planned start at 08:00 and a due date on the same day without a time, due() has
        // put in 00:00:00, which is earlier, so the order is refused. A calculated due date is not
        // compared, nor is a pair that the change leaves alone.
        if (!f.chkDueDateCalc->isTicked() && !isAsPlanned && due < momentOf(f.txtDate, f.txtTime))
            return refuse(f.txtDate, u"DateCompare"_s);
        if (hasStart && hasEnd && end < start)
            return refuse(f.txtStartedDate, u"DateCompare"_s);
        if (isBlank(f.txtOrderId))
            return refuseMissing(f.txtOrderId);
        f.txtOrderId->setText(inCapitals(f.txtOrderId->text()));
        return mayHold(f.txtOrderId, false) && mayHold(f.txtOperation, false) && links() && product();
    }

    bool links() {
        if (f.txtURL->text().isEmpty())
            return true;
        QString fault;
        // The text isn't empty here, so an empty result means that it could not be read, and fault
        // tells why.
        const QString list = modCommon::EscapePairNames(f.txtURL->text(), &fault);
        if (list.isEmpty())
            return refuse(f.txtURL, u"FieldSyntaxError"_s, u"URL: "_s + fault);
        f.txtURL->setText(list);
        return true;
    }

    bool product() {
        if (f.txtProduct->text().isEmpty() || !f.m_isProductKnown)
            return refuseMissing(f.txtProduct);
        return !isMadeAsAnother() || refuse(f.txtProduct, u"WODontChangeProduct"_s);
    }
    // The machine would go on with the former one. Whoever names what it makes corrects the order.
    bool isMadeAsAnother() const {
        // Case is ignored, so retyping the same product in small letters is no change.
        const auto isOther = [&](const QString &product) {
            return product.compare(f.txtProduct->text(), Qt::CaseInsensitive) != 0;
        };
        // If the running order says P-1 and P-2 is typed, it is refused, unless the machine's
        // active production is P-2 already. The machine is asked last, only when the other
        // conditions hold.
        return f.m_mode == Change && f.m_order.Status == Scst::Working && isOther(f.m_order.Id_Prod) &&
               isOther(modMain::GetMachineActiveProduction(f.m_machine, GetNowStamp()).Id_Prod);
    }

    bool numbers() {
        for (const Measure *measure :
             {&f.m_cycleQuantity, &f.m_target, &f.m_setupTime, &f.m_quantity, &f.m_cycleTime}) {
            if (!measure->isNumber())
                return refuseType(measure->box, NumberValue);
        }
        // Zero passes as a number, but no due date is calculated from a cycle that takes no time.
        if (f.chkDueDateCalc->isTicked() && f.m_cycleTime.in(f.unitSeconds()) == 0)
            return refuseType(f.txtCycleT, NumberValue);
        return f.m_teardownTime.isNumber() || refuseType(f.txtTeardownTime, NumberValue);
    }

    bool rest() {
        if (!mayHold(f.txtWBS, true))
            return false;
        Prod made;
        if (f.chkRecurring->isTicked() && (!made.GetRecord(f.txtProduct->text()) || made.Recurring == 0))
            return refuse(f.txtProduct, u"SelectRecurringResult"_s);
        if (!IsValidValue(f.txtDuration->text(), NumberValue))
            return refuseType(f.txtDuration, NumberValue);
        if (Regional::CSafeDbl(f.txtDuration->text()) == 0 && !takeStandard())
            return false;
        // Working can't be chosen here. An order that has this status already passes only while
        // the list is disabled.
        return !f.cmbStatus->enabled() || m_status != Scst::Working ||
               refuse(f.cmbStatus, u"WorkOrdersCannotStartOrStop"_s, f.txtOrderId->text());
    }

    // A short order looks like none in hours.
    bool takeStandard() {
        // In seconds, and only to see whether there is any work: the cycle quantity is not divided
        // out, so this is no duration. A cycle of 0.5 seconds for a target of 2 gives 1 second,
        // about 0.0003 hours, which three decimals show as zero although the order is complete.
        const double work = f.m_cycleTime.in(f.unitSeconds()) * f.m_target.in(f.share()) +
                            f.m_setupTime.in(f.unitSeconds()) + f.m_teardownTime.in(f.unitSeconds());
        if (work > 0 && f.m_cycleQuantity.in(f.share()) > 0)
            return true;
        if (VarnekLan::ShowMessage(u"DurationRecommended"_s) != VarnekLan::Yes)
            return false;
        // The standard times go in first, because the estimate is made from them. Any answer but
        // Yes has stopped the checks before this.
        f.ApplyTimeUsageStandard();
        f.RefreshEstimate(false);
        return true;
    }

    frmScheduleEdit &f;
    int m_status;
};

bool frmScheduleEdit::ValidateOrder() {
    return Check(*this).run();
}

// What the steps of a route need.
bool frmScheduleEdit::CheckRequiredInput() {
    // Asks for less than ValidateOrder(): status, start, end and product are not looked at. The
    // due date must stand there already, even if it is to be calculated.
    modGUI_Uti::ScheduleInputs inputs = typedInputs();
    const auto refuse = [](ui::TextBox *box, const QString &key, const QString &type = {}) {
        modGUI_Uti::SafeSetFocus(box);
        VarnekLan::ShowMessage(key, type);
        return false;
    };
    if (const auto fault = modGUI_Uti::ValidateScheduleInputs(inputs)) {
        ShowInputError(*fault);
        return false;
    }
    if (txtDueDateDate->text().isEmpty())
        return refuseMissing(txtDueDateDate);
    if (!isDate(txtDueDateDate))
        return refuse(txtDueDateDate, u"VALTYPE"_s, modMain::valueTypeName(DateValue));
    completeTime(txtDueDateTime);
    if (isBlank(txtOrderId))
        return refuseMissing(txtOrderId);
    txtOrderId->setText(inCapitals(txtOrderId->text()));
    return true;
}

void frmScheduleEdit::ShowInputError(const modGUI_Uti::InputFault &fault) {
    // fault.box is the position in this table, so the order must match the numbers that
    // ValidateScheduleInputs() gives. Position 0 has no box.
    ui::TextBox *const boxes[] = {nullptr,         txtStartedDate, txtQT,     txtTarget, txtSetupTime,
                                  txtTeardownTime, txtCycleT,      txtCycleQ, txtTime,   txtDate};
    modMain::GetValueTypeText(fault.type);
    ui::TextBox *box = boxes[fault.box];
    if (m_secondPage.contains(box))
        ShowPage(1);
    modGUI_Uti::SafeSetFocus(box);
}
