// The periods in which an order had a status: they take the place of the list and can be corrected.
#include "app/gridColors.h"
#include "app/periodEntries.h"
#include "comm/VarnekCom.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "data/machine/Mach.h"
#include "data/order/orderOfPieces.h"
#include "data/order/orderStatus.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/record/erpLedger.h"
#include "data/recordTexts.h"
#include "scheduling/frmViewSchedule.h"
#include "scheduling/orderStates.h"
#include "scheduling/periodProduction.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::GetNowStamp;

namespace {

enum Column { WarningColumn = 0, StatusCodeColumn = 4, StatusColumn = 5, SelectedColumn = 15 };

void tellNotUpdated(const QString &what, const QString &error) {
    const QString reason = VarnekLan::plainReason(error);
    VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                           VarnekLan::TranslateText(what).toLower() +
                               (reason.isEmpty() ? QString() : u" (error: "_s + reason + u')'));
}

// The machine worked on another order then. The key tells it.
bool hadOtherOrder(const QString &machine, const QString &stamp, const QString &order,
                   const std::function<void(const QString &orderId)> &tell, bool *hadThisOne = nullptr) {
    const QList<orderOfPieces::Found> working = orderOfPieces::workingAt(machine, stamp);
    const bool hadThis = std::any_of(working.begin(), working.end(),
                                     [&](const orderOfPieces::Found &one) { return one.Id == order; });
    if (hadThisOne)
        *hadThisOne = hadThis;
    if (hadThis || working.isEmpty())
        return false;
    tell(working.first().OrderId);
    return true;
}

auto tellOverlap(const QString &stamp) {
    return [stamp](const QString &orderId) {
        VarnekLan::ShowMessage(u"OrderPeriodOverlap_04"_s, modMain::DateWithMidnight(stamp), orderId);
    };
}

} // namespace

void frmViewSchedule::Disabled::disable(const QList<ui::Widget *> &controls) {
    for (ui::Widget *control : controls) {
        m_former.append({control, control->enabled()});
        control->setEnabled(false);
    }
}

void frmViewSchedule::Disabled::restore() {
    for (const auto &[control, enabled] : std::exchange(m_former, {}))
        control->setEnabled(enabled);
}

// --- Opening and closing

void frmViewSchedule::openPeriods() {
    const int row = singleRowOrTell();
    if (row < 0)
        return;
    const ui::WaitCursor wait(this);
    enlarge(false); // the entries are needed
    ShownPeriods shown{.order = m_orders.order(row),
                       .periods = {},
                       .others = {},
                       .status = cmbStatus->listIndex(),
                       .date = txtDateFrom->text(),
                       .time = txtTimeFrom->text(),
                       .filter = txtFilter->text().trimmed()};
    QList<ui::Widget *> others{lblLine,        cmbLine,     lblMach,        cmbMachine,  lblTo,
                               txtDateTo,      txtTimeTo,   lblFilter,      txtFilter,   cmdSearch,
                               chkMultiselect, cmdViewType, cmdGraphExpand, cmdIO,       cmdNewLink,
                               cmdEditResults, cmdEdit,     cmdAssign,      cmdViewOrder};
    for (TarskButton *button : statusButtons())
        others << button;
    const bool mayCorrect = modMain::UserHasLineRole(Pers::SchedulesAreas, shown.order.Id_Line);
    if (!mayCorrect)
        others << QList<ui::Widget *>{lblSince, txtDateFrom, txtTimeFrom, cmdScheUpdQT};
    shown.others.disable(others);
    colourStatusButtons();
    m_periods = std::move(shown);
    bindFields();

    cmdInsert->setEnabled(mayCorrect);
    cmdSchePeriods->setIcon(IC_Back);
    cmdScheUpdQT->setIcon(IC_Save);
    cmdScheUpdQT->setCaption({});
    lblSince->setCaption(VarnekLan::TranslateText(u"Created"_s));
    lblFilter->setCaption(VarnekLan::TranslateText(u"lblOrder"_s));
    txtTimeFrom->setMaxLength(8);
    txtDateFrom->setText({});
    txtTimeFrom->setText({});
    txtFilter->setText(m_periods->order.OrderId);
    LoadPeriodsGrid();
    showControls();
}

void frmViewSchedule::closePeriods() {
    const ui::WaitCursor wait(this);
    ShownPeriods shown = *std::exchange(m_periods, std::nullopt);
    shown.others.restore();
    bindFields();
    cmdInsert->setEnabled(false);
    cmdSchePeriods->setIcon(IC_Sche_Periods);
    cmdScheUpdQT->setIcon(IC_None);
    cmdScheUpdQT->setCaption(VarnekLan::TranslateText(u"cmdScheUpdQT"_s));
    lblSince->setCaption(VarnekLan::TranslateText(u"lblSince"_s));
    lblFilter->setCaption(VarnekLan::TranslateText(u"lblFilter"_s));
    cmbStatus->setListIndex(shown.status);
    txtDateFrom->setText(shown.date);
    txtTimeFrom->setText(shown.time);
    txtTimeFrom->setMaxLength(5);
    txtFilter->setText(shown.filter);
    showControls();
    ApplySelection();
    if (shown.haveChanged)
        Search();
}

// --- The list

void frmViewSchedule::LoadPeriodsGrid(const QString &selected) {
    const QString columns = u"1AL,0AL,0AL,10AL,0NR,5AL,8NR,8NR,8NR,10AL,10AL,10AL,10AL,2AL,0AL,0AL"_s;
    const QStringList rows =
        Scst::LoadById(m_periods->order.Id, m_periods->order.Id_Prod, &m_periods->periods);
    {
        const ui::RedrawOff quiet(*mshSchePeriods);
        mshSchePeriods->clear();
        VarnekUti::SetupGridHeaderRow(mshSchePeriods, columns, VarnekLan::TranslateText(u"grtSchePeriods"_s));
        VarnekUti::FillGridFromRows(rows, mshSchePeriods);
    }
    const QList<Scst> &periods = m_periods->periods;
    const auto wanted = std::find_if(periods.begin(), periods.end(),
                                     [&](const Scst &period) { return period.Id == selected; });
    markPeriod(wanted == periods.end() ? -1 : int(wanted - periods.begin()));
    VarnekUti::AutoFitGridColumns(mshSchePeriods, {WarningColumn}, 0); // with the marks of the states
}

void frmViewSchedule::markPeriod(int period) {
    for (int row = 1; row < mshSchePeriods->rows(); ++row)
        mshSchePeriods->setCellText(row, SelectedColumn, row == period + 1 ? u"1"_s : u"0"_s);
    mshSchePeriods->setRow(period + 1);
    cmdEditResults->setEnabled(period >= 0 && m_periods->periods[period].Status == Scst::Working);
    modMain::ColourSchedulePeriodsGrid(mshSchePeriods, period + 1,
                                       {.name = StatusColumn,
                                        .status = StatusCodeColumn,
                                        .selected = SelectedColumn,
                                        .warning = WarningColumn});
}

int frmViewSchedule::selectedPeriod() const {
    for (int row = mshSchePeriods->rows() - 1; row > 0; --row) {
        if (mshSchePeriods->cellText(row, SelectedColumn) == u"1")
            return row - 1;
    }
    return -1;
}

void frmViewSchedule::periodClicked() {
    if (!m_periods)
        return;
    const int row = mshSchePeriods->mouseRow();
    if (row == 0)
        return LoadPeriodsGrid();
    if (row < 0 || row > m_periods->periods.size())
        return;
    const Scst period = m_periods->periods[row - 1];
    markPeriod(row - 1);
    modMain::SetDateControlValue(modMain::DateWithMidnight(period.Created), txtDateFrom, txtTimeFrom, true);
    orderStates::choose(cmbStatus, period.Status == Scst::Draft ? int(orderStates::Pending) : period.Status);
    if (period.IFlag != 0)
        repairPeriod(period,
                     row < m_periods->periods.size() ? m_periods->periods[row].Created : GetNowStamp());
}

// Other terminals start and stop the order while somebody looks at its periods.
bool frmViewSchedule::arePeriodsAsShown() const {
    const QList<Scst> &shown = m_periods->periods;
    const QList<Scst> now =
        record::load<Scst>({.table = u"Scst"_s, .where = u"Id2="_s + sqlText(m_periods->order.Id)});
    requireAnswer();
    return std::equal(
        shown.begin(), shown.end(), now.begin(), now.end(), [](const Scst &one, const Scst &other) {
            const auto essence = [](const Scst &period) {
                return std::tie(period.Id, period.Created, period.Status, period.Id_Mach, period.IFlag);
            };
            return essence(one) == essence(other);
        });
}

bool frmViewSchedule::refusesOldPeriods() {
    if (arePeriodsAsShown())
        return false;
    VarnekLan::ShowMessage(u"UpdateTableRequired"_s);
    m_periods->order.GetRecordById(m_periods->order.Id);
    m_periods->haveChanged = true;
    LoadPeriodsGrid();
    return true;
}

// For what follows in the transaction: the order can't change any more.
bool frmViewSchedule::holdPeriods(QString &error) const {
    sche order;
    const bool isHeld = order.LockRecordById(m_periods->order.Id) && arePeriodsAsShown();
    if (!isHeld)
        error = VarnekLan::GetMessageText(modScheOperations::KeyOfChange());
    return isHeld;
}

// The central station counts the order's periods anew, and the ERP system gets the new times.
void frmViewSchedule::tellOrderChanged() {
    m_periods->haveChanged = true;
    sche &order = m_periods->order;
    order.GetRecordById(order.Id);
    order.AskToCount();
    erpLedger::tellStatus(order.Id, order.Status, true);
}

// --- New and moved periods

bool frmViewSchedule::InsertPeriod() {
    if (refusesOldPeriods())
        return false;
    const QString start = WindowStartStamp();
    const int status = orderStates::chosen(cmbStatus);
    const QList<Scst> &periods = m_periods->periods;
    qsizetype next = 1;
    while (next < periods.size() && !(periods[next].Created > start && periods[next - 1].Created < start &&
                                      periods[next - 1].Status >= Scst::Working))
        ++next;
    if (next >= periods.size()) {
        VarnekLan::ShowMessage(u"OrderPeriodOverlap_05"_s);
        return false;
    }
    const Scst &after = periods[next];
    const Scst &before = periods[next - 1];
    if (status == before.Status || status == after.Status) {
        VarnekLan::ShowMessage(u"OrderPeriodStatus_02"_s);
        return false;
    }
    if (status == Scst::Working && hadOtherOrder(after.Id_Mach, start, after.Id2, tellOverlap(start)))
        return false;
    Scst period{.Id2 = after.Id2,
                .Id_Mach = after.Id_Mach,
                .Status = quint8(status),
                .Id_Author = program().person.Id,
                .Created = start,
                .DueDate = before.DueDate};
    QString error;
    if (!runInTransaction([&] { return holdPeriods(error) && period.Insert(&error); }, &error)) {
        VarnekLan::ShowMessage(u"79"_s, error);
        return false;
    }
    tellOrderChanged();
    LoadPeriodsGrid();
    return true;
}

bool frmViewSchedule::MovePeriodStart() {
    const int selected = selectedPeriod();
    if (selected < 0 || refusesOldPeriods())
        return false;
    const Scst period = m_periods->periods[selected];
    const QString start = WindowStartStamp();
    if (period.Created != start && !(mayStartAt(selected, start) && writeStart(selected, start)))
        return false;
    recalculateAround(selected, start);
    tellOrderChanged();
    LoadPeriodsGrid(period.Id);
    return true;
}

bool frmViewSchedule::mayStartAt(int selected, const QString &start) const {
    const QList<Scst> &periods = m_periods->periods;
    const Scst &period = periods[selected];
    if (selected + 1 < periods.size() && periods[selected + 1].Created <= start) {
        VarnekLan::ShowMessage(u"OrderPeriodOverlap_01"_s);
        return false;
    }
    if (selected > 0 && periods[selected - 1].Created >= start) {
        VarnekLan::ShowMessage(u"OrderPeriodOverlap_02"_s);
        return false;
    }
    bool hadThisOne = false;
    if (hadOtherOrder(period.Id_Mach, start, period.Id2, tellOverlap(start), &hadThisOne))
        return false;
    return !hadThisOne || VarnekLan::ShowMessage(u"OrderPeriodOverlap_03"_s) == VarnekLan::Yes;
}

// The order's own start and end follow its first working and its last period.
bool frmViewSchedule::writeStart(int selected, const QString &start) {
    const QList<Scst> &periods = m_periods->periods;
    const Scst &period = periods[selected];
    const bool isFirstWork = period.Status == Scst::Working &&
                             std::all_of(periods.begin(), periods.begin() + selected,
                                         [](const Scst &before) { return before.Status == Scst::Scheduled; });
    const bool isEnd = selected + 1 == periods.size() && period.Status >= Scst::Paused;
    QString failed, error;
    const auto step = [&](bool isDone, const QString &what) {
        if (!isDone)
            failed = what;
        return isDone;
    };
    const bool isWritten = runInTransaction(
        [&] {
            const auto writeToOrder = [&](const QString &column) {
                return step(sche::UpdateFields(period.Id2, ChangeRecord::update(u"Sche"_s).set(column, start),
                                               &error),
                            u"Schedule"_s);
            };
            return step(holdPeriods(error), u"Schedule Status"_s) &&
                   step(Scst::Update(period.Id, ChangeRecord::update(u"Scst"_s).set(u"Created"_s, start),
                                     &error),
                        u"Schedule Status"_s) &&
                   (!isFirstWork || writeToOrder(u"Started"_s)) && (!isEnd || writeToOrder(u"Ended"_s));
        },
        &error);
    if (!isWritten) {
        tellNotUpdated(failed.isEmpty() ? u"Schedule Status"_s : failed, error);
        LoadPeriodsGrid(period.Id);
    } else if (isFirstWork) {
        m_periods->order.Started = start;
    }
    return isWritten;
}

// What was made on both sides of the new start belongs to the order as far as it worked.
void frmViewSchedule::recalculateAround(int selected, const QString &start) {
    const QList<Scst> &periods = m_periods->periods;
    const sche &order = m_periods->order;
    if (VarnekLan::ShowMessage(u"scst_integrity_02"_s, order.OrderId) != VarnekLan::Yes)
        return;
    const ui::WaitCursor wait(this);
    const auto book = [&](const Scst &period, const QString &from, const QString &to) {
        if (period.Status != Scst::Working)
            return;
        QString error;
        const OrderPeriod booked{period.Id_Mach, from, to, order.OrderId, order.Id_Prod};
        if (!runInTransaction([&] { return bookToOrder(booked, error); }, &error))
            tellNotUpdated(u"Results"_s, error);
    };
    if (selected > 0)
        book(periods[selected - 1], periods[selected - 1].Created, start);
    book(periods[selected], start,
         selected + 1 < periods.size() ? periods[selected + 1].Created : GetNowStamp());
}

// --- Repair of what the central station has found

namespace {

// Bits of IFlag.
enum Fault { ProducedBefore = 0, StartedElsewhen = 1, ForeignProduction = 2, NotReassigned = 3 };

bool moveStart(const Scst &period, const sche &order, QString &error) {
    const QString &start = period.IDateTime;
    if (!Scst::Update(period.Id, ChangeRecord::update(u"Scst"_s).set(u"Created"_s, start), &error))
        return false;
    if (!order.Started.isEmpty() && start >= order.Started)
        return true;
    return Scst::AdvanceStarting(period.Id, order.Id, start, order.Started, error) &&
           sche::UpdateFields(order.Id, ChangeRecord::update(u"Sche"_s).set(u"Started"_s, start), &error);
}

bool isYes(const QString &key, const QString &first, const QString &second = {}) {
    return VarnekLan::ShowMessage(key, first, second) == VarnekLan::Yes;
}

} // namespace

void frmViewSchedule::repairPeriod(const Scst &period, const QString &end) {
    if (refusesOldPeriods())
        return;
    const sche order = m_periods->order;
    if (!modMain::UserHasLineRole(Pers::SchedulesAreas, order.Id_Line)) {
        VarnekLan::ShowMessage(u"scst_integrity_04"_s, order.OrderId);
        return;
    }
    const auto has = [&](Fault fault) { return VarnekUtiCommon::IsBitSet(period.IFlag, fault); };
    const QString when = modMain::DateWithMidnight(period.IDateTime);
    bool booksBefore = has(ProducedBefore) && isYes(u"scst_integrity_00"_s, when, order.OrderId);
    bool movesStart = has(StartedElsewhen) && isYes(u"scst_integrity_01"_s, order.OrderId, when);
    const auto tellOther = [](const QString &orderId) {
        VarnekLan::ShowMessage(u"StartTimeHadOtherOrder"_s, orderId);
    };
    if ((booksBefore || movesStart) && hadOtherOrder(period.Id_Mach, period.IDateTime, order.Id, tellOther))
        booksBefore = movesStart = false;
    const bool cancels = has(ForeignProduction) && isYes(u"scst_integrity_02"_s, order.OrderId);
    const bool books = (has(NotReassigned) && isYes(u"scst_integrity_03"_s, order.OrderId)) || cancels;
    if (!booksBefore && !movesStart && !books)
        return;

    const ui::WaitCursor wait(this);
    const OrderPeriod whole{period.Id_Mach, period.Created, end, order.OrderId, order.Id_Prod};
    const OrderPeriod before{period.Id_Mach, period.IDateTime, period.Created, order.OrderId, order.Id_Prod};
    QString failed, error;
    if (cancels && Mach::IsLinkedWithErp(period.Id_Mach) && !cancelOthersAtErp(whole, error))
        VarnekLan::ShowMessage(u"79"_s, error);
    const auto step = [&](bool isDone, const QString &what) {
        if (!isDone)
            failed = what;
        return isDone;
    };
    const bool isDone = runInTransaction(
        [&] {
            const QString now = GetNowStamp();
            const QStringList message{
                u"[SU]"_s,           period.Id_Mach, order.Id, QString::number(order.Status),
                program().person.Id, u"1"_s,         now};
            return step(holdPeriods(error), u"Schedule Status"_s) &&
                   (!booksBefore || step(bookToOrder(before, error), u"Results"_s)) &&
                   (!(booksBefore || movesStart) ||
                    step(moveStart(period, order, error), u"Started date"_s)) &&
                   (!books || step(bookToOrder(whole, error), u"Results"_s)) &&
                   VarnekCom::SendToCentral(now, message.join(u'|'));
        },
        &error);
    if (!isDone) {
        tellNotUpdated(failed.isEmpty() ? u"Schedule Status"_s : failed, error);
        return;
    }
    m_periods->haveChanged = true;
    closePeriods();
}
