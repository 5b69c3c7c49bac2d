// The periods in which an order had a status: they take the place of the list and can be corrected.
#include "app/gridColors.h"
#include "app/periodEntries.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "data/machine/Mach.h"
#include "data/order/orderHistory.h"
#include "data/order/orderStatus.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/record/erpLedger.h"
#include "data/record/orderQuantities.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "data/stationNotices.h"
#include "scheduling/frmViewSchedule.h"
#include "scheduling/orderStates.h"
#include "scheduling/periodProduction.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::GetNowStamp;

namespace {

// Positions, from 0, in the sixteen columns that showPeriods sets up; a column added or moved
// there shifts these. SelectedColumn holds "1" for the chosen period and "0" for the others, which
// is where selectedPeriod finds it.
enum Column { WarningColumn = 0, StatusCodeColumn = 4, StatusColumn = 5, SelectedColumn = 15 };

void tellNotUpdated(const QString &what, const QString &error) {
    record::tellRefused(VarnekLan::TranslateText(what), error);
}

void tellOverlap(const orderHistory::Overlap &other) {
    VarnekLan::ShowMessage(u"OrderPeriodOverlap_04"_s, modMain::DateWithMidnight(other.since), other.orderId);
}

// The order began, or ended, with that period: it does so now.
bool moveStart(const Scst &period, const sche &order, const QString &start, QString &error) {
    // The period's own record comes first. False with a text in error makes the surrounding
    // transaction fail, so period and order change together or not at all.
    if (!Scst::Update(period.Id, ChangeRecord::update(u"Scst"_s).set(u"Created"_s, start), &error))
        return false;
    const auto follow = [&](const QString &column) {
        return sche::UpdateFields(order.Id, ChangeRecord::update(u"Sche"_s).set(column, start), &error);
    };
    // Started follows only where it was empty or equal to the old start. With Started 08:00,
    // moving the period of 08:00 to 07:30 moves it too; moving a later one of 10:00 leaves it.
    if (period.Status == Scst::Working && (order.Started.isEmpty() || order.Started == period.Created))
        return follow(u"Started"_s);
    // From Paused upwards Ended follows if it was the period's old start. Where nothing has to
    // follow, that counts as success.
    return period.Status < Scst::Paused || order.Ended != period.Created || follow(u"Ended"_s);
}

} // namespace

void frmViewSchedule::Disabled::disable(const QList<ui::Widget *> &controls) {
    // The former state is noted before the control is disabled, so one that was disabled already
    // stays so after restore.
    for (ui::Widget *control : controls) {
        m_former.append({control, control->enabled()});
        control->setEnabled(false);
    }
}

void frmViewSchedule::Disabled::restore() {
    // Emptying the list first makes a second restore harmless.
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
    sche order;
    // The row in the list may be older than the database, so the order is read anew; one that
    // can't be read opens nothing.
    if (!order.GetRecordById(m_orders.order(row).Id)) {
        VarnekLan::ShowMessage(modScheOperations::KeyOfChange());
        return;
    }
    // What the user had entered for the list is kept here, because the same boxes now serve the
    // periods. closePeriods puts it back.
    ShownPeriods shown{.order = order,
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
    // Without the role for this line the periods can be looked at, but start and saving are
    // disabled too.
    if (!mayCorrect)
        others << QList<ui::Widget *>{lblSince, txtDateFrom, txtTimeFrom, cmdScheUpdQT};
    shown.others.disable(others);
    colourStatusButtons();
    // From here on ViewRefresh and ApplySelection leave the list alone. LoadPeriodsGrid and
    // showControls below depend on this being set.
    m_periods = std::move(shown);
    bindFields();

    cmdInsert->setEnabled(mayCorrect);
    cmdSchePeriods->setIcon(IC_Back);
    cmdScheUpdQT->setIcon(IC_Save);
    cmdScheUpdQT->setCaption({});
    lblSince->setCaption(VarnekLan::TranslateText(u"Created"_s));
    lblFilter->setCaption(VarnekLan::TranslateText(u"lblOrder"_s));
    // Eight characters hold a time with seconds, as periods need it; closePeriods goes back to
    // five, for hours and minutes.
    txtTimeFrom->setMaxLength(8);
    txtDateFrom->setText({});
    txtTimeFrom->setText({});
    LoadPeriodsGrid();
    showControls();
}

void frmViewSchedule::closePeriods() {
    const ui::WaitCursor wait(this);
    // Only to be called with periods open. m_periods is emptied first because ApplySelection and
    // Search do nothing while it is set, and showControls would keep the periods in view.
    ShownPeriods shown = *std::exchange(m_periods, std::nullopt);
    // Before ApplySelection, which then sets the commands for the present selection over these
    // older states.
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
    // Last, since the search uses the dates, status and filter text just put back.
    if (shown.haveChanged)
        Search();
}

// --- The list

void frmViewSchedule::LoadPeriodsGrid(const QString &selected) {
    txtFilter->setText(m_periods->order.OrderId);
    // One call fills the periods and returns the texts of their rows. Both must keep the same
    // order, as the table finds a period by its row.
    showPeriods(Scst::LoadById(m_periods->order.Id, m_periods->order.Id_Prod, &m_periods->periods), selected);
}

void frmViewSchedule::showPeriods(const QStringList &rows, const QString &selected) {
    const QString columns = u"1AL,0AL,0AL,10AL,0NR,5AL,8NR,8NR,8NR,10AL,10AL,10AL,10AL,2AL,0AL,0AL"_s;
    {
        const ui::RedrawOff quiet(*mshSchePeriods);
        mshSchePeriods->clear();
        VarnekUti::SetupGridHeaderRow(mshSchePeriods, columns, VarnekLan::TranslateText(u"grtSchePeriods"_s));
        VarnekUti::FillGridFromRows(rows, mshSchePeriods);
    }
    const QList<Scst> &periods = m_periods->periods;
    // The chosen period is found by its Id because its place may have changed. If it is gone, none
    // is chosen.
    const auto wanted = std::find_if(periods.begin(), periods.end(),
                                     [&](const Scst &period) { return period.Id == selected; });
    markPeriod(wanted == periods.end() ? -1 : int(wanted - periods.begin()));
    VarnekUti::AutoFitGridColumns(mshSchePeriods, {WarningColumn}, 0); // with the marks of the states
}

// Row 0 is the heading, so period 2 stands in row 3. With -1 no row gets the "1" and the grid goes
// to its heading.
void frmViewSchedule::markPeriod(int period) {
    for (int row = 1; row < mshSchePeriods->rows(); ++row)
        mshSchePeriods->setCellText(row, SelectedColumn, row == period + 1 ? u"1"_s : u"0"_s);
    mshSchePeriods->setRow(period + 1);
    // Results belong to working periods only, so this button is enabled here although openPeriods
    // disabled it.
    cmdEditResults->setEnabled(period >= 0 && m_periods->periods[period].Status == Scst::Working);
    modMain::ColourSchedulePeriodsGrid(mshSchePeriods, period + 1,
                                       {.name = StatusColumn,
                                        .status = StatusCodeColumn,
                                        .selected = SelectedColumn,
                                        .warning = WarningColumn});
}

// Goes by the marks and not by the grid's current row. The heading is left out, and -1 means that
// none is chosen.
int frmViewSchedule::selectedPeriod() const {
    for (int row = mshSchePeriods->rows() - 1; row > 0; --row) {
        if (mshSchePeriods->cellText(row, SelectedColumn) == u"1")
            return row - 1;
    }
    return -1;
}

void frmViewSchedule::choosePeriod(int row) {
    if (!m_periods || row < 1 || row > m_periods->periods.size())
        return;
    const Scst &period = m_periods->periods[row - 1];
    markPeriod(row - 1);
    // The entries take over start and status, as the base for a new or moved period.
    modMain::SetDateControlValue(modMain::DateWithMidnight(period.Created), txtDateFrom, txtTimeFrom, true);
    orderStates::choose(cmbStatus, period.Status == Scst::Draft ? int(orderStates::Pending) : period.Status);
}

// Keys pass by what needs a repair; only a press asks about it.
void frmViewSchedule::periodClicked() {
    // A press on the heading reads the table again and drops the choice; one outside the rows does
    // nothing.
    const int row = mshSchePeriods->mouseRow();
    if (!m_periods || row < 0 || row > m_periods->periods.size())
        return;
    if (row == 0)
        return LoadPeriodsGrid();
    // Chosen before any question, so that the user sees which period the repair is about.
    choosePeriod(row);
    if (m_periods->periods[row - 1].IFlag != 0)
        repairPeriod(row - 1);
}

// Compares number, order, Id, start, status and machine. Quantities are left out on purpose: a new
// count alone isn't a change that refuses a correction.
static bool areSamePeriods(const QList<Scst> &shown, const QList<Scst> &now) {
    const auto essence = [](const Scst &period) {
        return std::tie(period.Id, period.Created, period.Status, period.Id_Mach);
    };
    return std::ranges::equal(
        shown, now, [&](const Scst &one, const Scst &other) { return essence(one) == essence(other); });
}

// The central station has counted the order's pieces anew.
void frmViewSchedule::followQuantities() {
    struct Counted {
        QList<Scst> periods;
        QStringList rows;
    };
    // The question takes copies of the ids, because the answer comes later: by then the periods
    // may be closed or belong to another order.
    m_reader.ask(
        [id = m_periods->order.Id, product = m_periods->order.Id_Prod] {
            Counted counted;
            counted.rows = Scst::LoadById(id, product, &counted.periods);
            return counted;
        },
        [this](const Counted &counted) {
            if (!m_periods || !areSamePeriods(m_periods->periods, counted.periods))
                return; // whoever changes them is told
            // Read before showPeriods clears the table that holds the mark.
            const int selected = selectedPeriod();
            showPeriods(counted.rows, selected < 0 ? QString() : m_periods->periods[selected].Id);
        });
}

// Other terminals start and stop the order while somebody looks at its periods, and planners change it.
bool frmViewSchedule::arePeriodsAsShown(const sche &order) const {
    // Of the order itself only number, product, start and end count; other changed fields don't
    // refuse a correction.
    const auto essenceOf = [](const sche &one) {
        return std::tie(one.OrderId, one.Id_Prod, one.Started, one.Ended);
    };
    if (essenceOf(order) != essenceOf(m_periods->order))
        return false;
    const QList<Scst> now =
        record::load<Scst>({.table = u"Scst"_s, .where = u"Id2="_s + sqlText(m_periods->order.Id)});
    requireAnswer();
    return areSamePeriods(m_periods->periods, now);
}

bool frmViewSchedule::refusesOldPeriods() {
    sche order;
    // An order that can't be read counts as changed. This check comes early, before the user is
    // asked anything; holdPeriods repeats it inside the transaction, where it decides.
    if (order.GetRecordById(m_periods->order.Id) && arePeriodsAsShown(order))
        return false;
    VarnekLan::ShowMessage(modScheOperations::KeyOfChange());
    // The list behind is out of date as well, so closing has to read it again.
    m_periods->haveChanged = true;
    readPeriods();
    return true;
}

void frmViewSchedule::readPeriods(const QString &selected) {
    // The order goes first: the table is loaded with its fields.
    m_periods->order.GetRecordById(m_periods->order.Id);
    LoadPeriodsGrid(selected);
}

// For what follows in the transaction: the order can't change any more.
bool frmViewSchedule::holdPeriods(QString &error) const {
    sche order;
    // Locked first and compared afterwards; the other way round, somebody could change the order
    // in between. The lock only helps inside a transaction, so this is the first step of each
    // write.
    const bool isHeld = order.LockRecordById(m_periods->order.Id) && arePeriodsAsShown(order);
    if (!isHeld)
        error = VarnekLan::GetMessageText(modScheOperations::KeyOfChange());
    return isHeld;
}

// The central station counts the order's periods anew, and the ERP system gets the new times.
void frmViewSchedule::tellOrderChanged() {
    // Callers read the order again beforehand, because its new status is what the ERP system is
    // told.
    m_periods->haveChanged = true;
    const sche &order = m_periods->order;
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
    // Looks for two neighbours with the new start strictly between them, the earlier one at least
    // Working. With periods at 08:00 (working) and 10:00, a start of 09:00 gives next = 1. A start
    // at 08:00 sharp, before the first period or after the last finds no pair and is refused.
    // Stamps are compared as text.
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
    // Two neighbours of the same status would be one period cut in two.
    if (status == before.Status || status == after.Status) {
        VarnekLan::ShowMessage(u"OrderPeriodStatus_02"_s);
        return false;
    }
    // Order and machine come from the period that follows, the due date from the one before.
    Scst period{.Id2 = after.Id2,
                .Id_Mach = after.Id_Mach,
                .Status = quint8(status),
                .Id_Author = program().person.Id,
                .Created = start,
                .DueDate = before.DueDate};
    QString error;
    std::optional<orderHistory::Overlap> other;
    // The steps stop at the first that fails, and the transaction with them. The period is cut off
    // where the next one starts, hence the count between start and after.Created.
    const auto write = [&] {
        return holdPeriods(error) && period.Insert(&error) &&
               orderQuantities::countLater(m_periods->order.OrderId, after.Id_Mach, start, after.Created);
    };
    if (!runInTransaction([&] { return orderHistory::correct(after.Id2, write, other); }, &error)) {
        // An overlap with another order leaves table and entries as they are, for another try.
        // After other failures the periods are read again.
        if (other) {
            tellOverlap(*other);
            return false;
        }
        VarnekLan::ShowMessage(u"79"_s, error);
        readPeriods();
        return false;
    }
    readPeriods();
    tellOrderChanged();
    return true;
}

bool frmViewSchedule::MovePeriodStart() {
    const int selected = selectedPeriod();
    if (selected < 0 || refusesOldPeriods())
        return false;
    // Copies, and the former extent with them: readPeriods below replaces the list they come from.
    const Scst period = m_periods->periods[selected];
    const OrderPeriod former = productionOf(selected);
    const QString start = WindowStartStamp();
    // With an unchanged start nothing is asked or written, but the work is still recalculated
    // below.
    if (period.Created != start && !(mayStartAt(selected, start) && writeStart(selected, start)))
        return false;
    readPeriods(period.Id);
    // The period is looked up again, as its place may differ after reading.
    if (const int moved = selectedPeriod(); moved >= 0)
        recalculate(workGained(moved, period.Created));
    if (period.Status == Scst::Working)
        moveStartRecord(former, start);
    tellOrderChanged();
    return true;
}

bool frmViewSchedule::mayStartAt(int selected, const QString &start) const {
    const QList<Scst> &periods = m_periods->periods;
    const Scst &period = periods[selected];
    // The start has to stay strictly between its neighbours' starts. For the middle one of 08:00,
    // 10:00 and 12:00, both 08:00 and 12:00 are refused.
    if (selected + 1 < periods.size() && periods[selected + 1].Created <= start) {
        VarnekLan::ShowMessage(u"OrderPeriodOverlap_01"_s);
        return false;
    }
    if (selected > 0 && periods[selected - 1].Created >= start) {
        VarnekLan::ShowMessage(u"OrderPeriodOverlap_02"_s);
        return false;
    }
    // The period that loses time: a later start shortens the moved one, an earlier start the one
    // before. Moving 10:00 to 10:30 takes from the period itself, moving it to 09:30 from its
    // predecessor. The first period moved earlier takes from none. The question is asked only if
    // work is lost.
    const Scst *then = start > period.Created ? &period : selected > 0 ? &periods[selected - 1] : nullptr;
    if (then && then->Status == Scst::Working &&
        VarnekLan::ShowMessage(u"OrderPeriodOverlap_03"_s) != VarnekLan::Yes)
        return false;
    return mayLosePieces(m_periods->order, periods, selected, start);
}

bool frmViewSchedule::writeStart(int selected, const QString &start) {
    // A copy, so that the old start and the Id outlast what readPeriods does after a failure.
    const Scst period = m_periods->periods[selected];
    QString error;
    std::optional<orderHistory::Overlap> other;
    const auto write = [&] {
        return holdPeriods(error) && moveStart(period, m_periods->order, start, error) &&
               orderQuantities::countLater(m_periods->order.OrderId, period.Id_Mach, period.Created, start);
    };
    // The write runs inside orderHistory::correct, which reports a clash with another order in
    // other; the messages below differ by that.
    if (runInTransaction([&] { return orderHistory::correct(period.Id2, write, other); }, &error))
        return true;
    if (other) {
        tellOverlap(*other);
        return false;
    }
    tellNotUpdated(u"Schedule Status"_s, error);
    readPeriods(period.Id);
    return false;
}

OrderPeriod frmViewSchedule::productionOf(int period) const {
    const QList<Scst> &periods = m_periods->periods;
    // A period has no end of its own: it lasts until the next one starts, and the last one until
    // now.
    return {.machine = periods[period].Id_Mach,
            .from = periods[period].Created,
            .to = period + 1 < periods.size() ? periods[period + 1].Created : GetNowStamp(),
            .orderId = m_periods->order.OrderId,
            .product = m_periods->order.Id_Prod,
            .order = m_periods->order.Id};
}

// What the order has gained by another start; with the same one, all of its work around that.
QList<OrderPeriod> frmViewSchedule::workGained(int selected, const QString &former) const {
    const QList<Scst> &periods = m_periods->periods;
    const QString start = periods[selected].Created;
    QList<OrderPeriod> gained;
    // Only the moved period and the one before can gain. Each is cut to the time between old and
    // new start. With 08:00 and 10:00 moved to 09:30, the first shrinks to nothing and the second
    // gives 09:30 to 10:00. Moved to 10:30 instead, the first gives 10:00 to 10:30. Empty
    // stretches and periods without work are dropped.
    for (int i = std::max(0, selected - 1); i <= selected; ++i) {
        OrderPeriod work = productionOf(i);
        if (start != former) {
            work.from = std::max(work.from, std::min(start, former));
            work.to = std::min(work.to, std::max(start, former));
        }
        if (periods[i].Status == Scst::Working && work.from < work.to)
            gained << work;
    }
    return gained;
}

void frmViewSchedule::recalculate(const QList<OrderPeriod> &work) {
    if (work.isEmpty() || !mayBook(work, m_periods->order.OrderId))
        return;
    const ui::WaitCursor wait(this);
    // Each stretch has its own transaction: one that fails is told and doesn't undo the others.
    for (const OrderPeriod &booked : work) {
        QString error;
        if (!runInTransaction([&] { return holdPeriods(error) && bookToOrder(booked, error); }, &error))
            tellNotUpdated(u"Results"_s, error);
    }
}

// --- Repair of what the central station has found

namespace {

// Bits of IFlag.
enum Fault { ProducedBefore = 0, StartedElsewhen = 1, ForeignProduction = 2, NotReassigned = 3 };

bool isYes(const QString &key, const QString &first, const QString &second = {}) {
    return VarnekLan::ShowMessage(key, first, second) == VarnekLan::Yes;
}

} // namespace

void frmViewSchedule::repairPeriod(int selected) {
    if (refusesOldPeriods())
        return;
    // Copies, because the questions and both attempts below work with the state that was checked.
    const Scst period = m_periods->periods[selected];
    const sche order = m_periods->order;
    if (!modMain::UserHasLineRole(Pers::SchedulesAreas, order.Id_Line)) {
        VarnekLan::ShowMessage(u"scst_integrity_04"_s, order.OrderId);
        return;
    }
    const auto has = [&](Fault fault) { return VarnekUtiCommon::IsBitSet(period.IFlag, fault); };
    const QString when = modMain::DateWithMidnight(period.IDateTime);
    // Each question is asked only if its bit is set: an IFlag of 5 has bits 0 and 2, so the first
    // and third are asked. All come before the transaction, so no lock waits for an answer.
    bool booksBefore = has(ProducedBefore) && isYes(u"scst_integrity_00"_s, when, order.OrderId);
    bool movesStart = has(StartedElsewhen) && isYes(u"scst_integrity_01"_s, order.OrderId, when);
    const bool cancels = has(ForeignProduction) && isYes(u"scst_integrity_02"_s, order.OrderId);
    // Cancelling foreign production always includes booking the period to this order.
    const bool books = (has(NotReassigned) && isYes(u"scst_integrity_03"_s, order.OrderId)) || cancels;
    if (!booksBefore && !movesStart && !books)
        return;

    const ui::WaitCursor wait(this);
    const OrderPeriod whole = productionOf(selected);
    // The stretch before the recorded start. With IDateTime 07:40 and Created 08:00 it is 07:40 to
    // 08:00, while whole begins at 08:00.
    OrderPeriod before = whole;
    before.from = period.IDateTime;
    before.to = period.Created;
    QString failed, error;
    // Done outside the transaction, so a rollback can't take it back; tellOthersAgain makes up for
    // it if the repair fails. A refusal here is shown, but the repair goes on.
    const bool isReported = cancels && Mach::IsLinkedWithErp(period.Id_Mach);
    if (isReported && !cancelOthersAtErp(whole, error))
        VarnekLan::ShowMessage(u"79"_s, error);
    // Remembers which part failed. The chain below stops there, so the name fits the text in
    // error.
    const auto step = [&](bool isDone, const QString &what) {
        if (!isDone)
            failed = what;
        return isDone;
    };
    // The lock comes first. Booking the earlier stretch moves the start too, even if only that
    // question was answered with yes, since the pieces need a period to lie in.
    const auto write = [&] {
        return step(holdPeriods(error), u"Schedule Status"_s) &&
               (!booksBefore || step(bookToOrder(before, error), u"Results"_s)) &&
               (!(booksBefore || movesStart) ||
                step(Scst::AdvanceStarting(period.Id, order.Id, period.IDateTime, order.Started, error) &&
                         moveStart(period, order, period.IDateTime, error) &&
                         orderQuantities::countLater(order.OrderId, period.Id_Mach, period.Created,
                                                     period.IDateTime),
                     u"Started date"_s)) &&
               (!books || step(bookToOrder(whole, error), u"Results"_s)) &&
               stationNotices::orderWasCorrected({period.Id_Mach, order.Id}, order.Status);
    };
    std::optional<orderHistory::Overlap> other;
    // The flags are captured by reference, so a second call leaves out what has been switched off
    // meanwhile.
    const auto repair = [&] {
        return runInTransaction([&] { return orderHistory::correct(order.Id, write, other); }, &error);
    };
    bool isDone = repair();
    if (other) { // the start stays
        VarnekLan::ShowMessage(u"StartTimeHadOtherOrder"_s, other->orderId);
        booksBefore = movesStart = false;
        // A cancellation reported to the ERP system implies books, so this exit leaves none of
        // those behind.
        if (!books)
            return;
        isDone = repair();
    }
    if (!isDone) {
        if (isReported)
            tellOthersAgain(whole);
        tellNotUpdated(failed.isEmpty() ? u"Schedule Status"_s : failed, error);
        return;
    }
    // Only after the transaction has succeeded, and only if the start did move.
    if (booksBefore || movesStart)
        moveStartRecord(whole, period.IDateTime);
    // Before closing, because closePeriods reads the list again only if this is set.
    m_periods->haveChanged = true;
    closePeriods();
}
