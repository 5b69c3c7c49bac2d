// Starts, pauses, prefinishes, ends and cancels the marked orders. What is wrong with one of them before the
// first change stops all; later only that order is left out.
#include "app/frmEnterNumber.h"
#include "app/orderSteps.h"
#include "app/screens.h"
#include "comm/VarnekCom.h"
#include "comm/modInterfaceClient.h"
#include "comm/trace.h"
#include "core/common/Regional.h"
#include "core/db/VarnekLogWin.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/grids.h"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "data/machine/productStandards.h"
#include "data/order/Prod.h"
#include "data/order/orderStatus.h"
#include "data/order/productionDump.h"
#include "data/people/Pers.h"
#include "data/people/checkIn.h"
#include "data/record/Tstu.h"
#include "data/record/erpLedger.h"
#include "data/record/materialFields.h"
#include "data/record/presentStamp.h"
#include "data/record/timeUsageAt.h"
#include "data/record/tsio.h"
#include "data/recordChanges.h"
#include "scheduling/frmViewSchedule.h"
#include "scheduling/newProduct.h"
#include "scheduling/orderChanges.h"
#include "scheduling/orderStates.h"
#include "scheduling/periodProduction.h"

using namespace Qt::StringLiterals;
using namespace modScheOperations;
using VarnekUtiCommon::GetNowStamp;

class frmViewSchedule::StatusChange {
public:
    StatusChange(frmViewSchedule &window, int status, const QString &caption)
        : m_window(window), m_status(status), m_caption(caption.toLower()) {}

    void run();
    const QStringList &changed() const { return m_changed; } // ids

private:
    struct Changing {
        sche order; // as it is now, not as the list shows it
        QString machine;
        bool isOwn = true; // of the person's machine
        std::optional<modMain::PersonsInOut> checkIn;
        QStringList stopping;    // orders that stop for it, as the person was asked
        QStringList stopped;     // those that have done so
        QString dueDate;         // stamp
        bool beginsAnew = false; // a recurring order that is complete
        Mach settings;
        bool tellsErp = false;
        QString stamp;          // of its change
        QString counted;        // until then the machine's own counts are recorded
        int standardResult = 0; // as modMain::CreateProductionRecord told
    };

    bool isClockTrusted() const;
    bool check(int row);
    bool askNextDueDate(Changing &one) const;
    bool mayStartTogether() const;
    bool isStillSame(const Changing &one) const;

    void change(Changing &one);
    bool isConfirmed(Changing &one) const;
    bool isMeant(const Changing &one) const;
    QString otherMachine(const Changing &one) const;
    struct StartNames {
        QString starting;
        QStringList stopping;
    };
    static StartNames namesOf(const sche &order, const QList<OtherOrder> &stopping);
    StatusAnswer ask(const Changing &one) const;
    void takeCounts(const Changing &one) const;
    void cancel(const Changing &one);
    bool prepare(Changing &one);
    void tellRefusal(const Changing &one, const StatusAnswer &answer) const;

    bool askAboutOthers(const Changing &one, const StatusAnswer &answer,
                        modGUI_Uti::StopAnswers &answers) const;
    bool stopOthers(Changing &one, const modGUI_Uti::StopAnswers &answers);
    bool findStandard(Changing &one) const;
    bool begin(Changing &one, const modGUI_Uti::StopAnswers *others);
    void tellNotStarted(const Changing &one, const QString &reason) const;

    bool finish(Changing &one, NextAction action);
    bool recordStop(Changing &one);
    void tellResponsibles(const Changing &one) const;
    void tellDifference(const Changing &one) const;

    void notify(const Changing &one, const QList<modFieldsGen::FinishAnswer> &answers,
                const LaunchedTasks &tasks);
    bool addOwnOutput(const Changing &one);
    void changeToGroup(const Changing &one);
    void trace(const Changing &one, int step, const QString &value = {}) const;
    static QString word(bool on) { return on ? u"True"_s : u"False"_s; }

    frmViewSchedule &m_window;
    const int m_status;
    const QString m_caption;
    std::vector<Changing> m_orders;
    QStringList m_machines;
    QStringList m_changed;
    QHash<QString, int> m_started;   // orders by machine
    QList<modIO::Material> m_inputs; // of all that started together
    QList<modIO::Material> m_outputs;
    double m_target = 0;
    bool m_isStopped = false; // no further orders
    bool m_hasLaunched = false;
};

bool frmViewSchedule::ScheSetStatus(int status, const QString &caption) {
    if (m_isBusy)
        return false;
    StatusChange change(*this, status, caption);
    const int shown = orderStates::chosen(cmbStatus);
    {
        const ScopedValue busy(m_isBusy, true);
        const ui::WaitCursor wait(this);
        m_orders.grid()->setFocus(); // it would go on to the fields
        for (TarskButton *button : statusButtons())
            button->setEnabled(false);
        try {
            change.run();
        } catch (const RunTimeError &failure) {
            tellNoAnswer(failure);
        }
        const ScopedValue own(m_tellsItself, true);
        for (const QString &order : change.changed())
            emit plantChanges().changed(PlantChanges::Orders, sche::GetMachById(order), GetNowStamp());
    }
    const QStringList &changed = change.changed();
    const bool staysInList =
        shown == orderStates::All || (shown == orderStates::Pending && status <= Scst::Paused);
    if (changed.size() == 1 && m_orders.markedRows().size() == 1 && !staysInList) {
        RemoveOrderRow(changed.first());
        SelectionCeased();
    } else if (!changed.isEmpty()) {
        ViewRefresh();
    }
    ApplySelection();
    return !changed.isEmpty();
}

void frmViewSchedule::StatusChange::run() {
    if (!isClockTrusted())
        return;
    for (const int row : m_window.m_orders.markedRows()) {
        if (!check(row))
            return;
    }
    if (!mayStartTogether())
        return;
    for (Changing &one : m_orders) {
        if (one.order.Status != m_status)
            change(one);
        if (m_isStopped)
            return;
    }
}

// --- Before the first change

// Every change is stamped with it.
bool frmViewSchedule::StatusChange::isClockTrusted() const {
    constexpr int mostDays = 7;
    const QDateTime opened = program().link.lastOpened;
    return !opened.isValid() || opened.secsTo(Regional::SafeNow()) <= mostDays * 24 * 3600 ||
           VarnekLan::ShowMessage(u"DateTimeIncorrectAsNotConnected"_s) != VarnekLan::No;
}

bool frmViewSchedule::StatusChange::check(int row) {
    const sche &shown = m_window.m_orders.order(row);
    const Pers &person = CurrentPerson();
    Changing one;
    if (!one.order.GetRecordById(shown.Id) || one.order.Status != shown.Status ||
        one.order.Id_Mach() != shown.Id_Mach()) {
        VarnekLan::ShowMessage(KeyOfChange());
        return false;
    }
    one.machine = one.order.Id_Mach();
    one.dueDate = one.order.DueDate;
    if (!one.machine.isEmpty()) {
        if (!m_machines.contains(one.machine))
            m_machines << one.machine;
        if (m_status != Scst::Cancelled && // it is no work on the machine
            Pers::CheckIfUserMustBeIn(one.machine, person.Id, person.Roles)) {
            const auto asked = std::ranges::find(m_orders, one.machine, &Changing::machine);
            one.checkIn =
                asked == m_orders.end() ? modGUI_Uti::CheckIfIn_GUI(one.machine, person.Id) : asked->checkIn;
            if (!one.checkIn)
                return false;
        } else if (!person.Id_Proc.isEmpty() && person.Id_Proc != one.machine) {
            if (VarnekLan::ShowMessage(u"WorkOrderNotInMyProcessWarn"_s, one.order.OrderId) != VarnekLan::Yes)
                return false;
            one.isOwn = false;
        }
        if (m_status == Scst::Working)
            trace(one, 10, word(true));
        one.beginsAnew = m_status == Scst::Working && one.order.Recurring != 0 && one.order.isComplete();
        if (one.beginsAnew && one.order.DueDateCalc == 0 && !askNextDueDate(one))
            return false;
    }
    m_orders.push_back(one);
    return true;
}

bool frmViewSchedule::StatusChange::askNextDueDate(Changing &one) const {
    constexpr int longest = 100;
    QString comment = one.order.Comment;
    if (comment.size() > longest)
        comment = comment.left(longest) + u"... "_s;
    else
        comment += comment.endsWith(u'.') ? u""_s : u". "_s;
    const QString title = VarnekLan::GetMessageText(u"ColGanttDueDate"_s);
    const EntryAnswer answer =
        the<frmEnterNumber>().InputForm({.prompt = VarnekLan::GetMessageText(u"ColGanttOrderId"_s) + u": "_s +
                                                   one.order.OrderId + u'-' + comment + title,
                                         .title = title,
                                         .type = VarnekUtiCommon::DateTimeWithSecondsFromNowValue});
    if (answer.cancelled || answer.text.trimmed().isEmpty())
        return false;
    one.dueDate = VarnekUtiCommon::DateToStamp(VarnekUtiCommon::ParseDateText(answer.text, true));
    return true;
}

// Several orders of a machine are made as one product, which groups theirs.
bool frmViewSchedule::StatusChange::mayStartTogether() const {
    if (m_status != Scst::Working || m_orders.size() < 2)
        return true;
    const QString now = GetNowStamp();
    for (const QString &machine : m_machines) {
        if (Prod::GetGrouper(machine, u"0"_s, now).isEmpty()) {
            VarnekLan::ShowMessage(u"NeedGrouper"_s);
            return false;
        }
        if (VarnekLan::ShowMessage(u"ScheMult"_s, QString::number(m_orders.size())) == VarnekLan::No)
            return false;
    }
    return true;
}

// Questions take their time, and there are other terminals.
bool frmViewSchedule::StatusChange::isStillSame(const Changing &one) const {
    sche now;
    if (now.GetRecordById(one.order.Id) && now.Status == one.order.Status && now.Id_Mach() == one.machine)
        return true;
    VarnekLan::ShowMessage(KeyOfChange());
    return false;
}

// --- One order after the other

// Does the start stop orders that the person was not asked about?
static bool stopsOthers(const StatusAnswer &answer, const QStringList &asked) {
    const auto isNew = [&](const OtherOrder &order) { return !asked.contains(order.id); };
    return answer.result == StatusCheck::Allowed && answer.action == NextAction::StartAfterStop &&
           (std::ranges::any_of(answer.working, isNew) || std::ranges::any_of(answer.predecessors, isNew));
}

// Parts of an order have the same number: what each is to make tells them apart.
frmViewSchedule::StatusChange::StartNames
frmViewSchedule::StatusChange::namesOf(const sche &order, const QList<OtherOrder> &stopping) {
    QStringList numbers{order.OrderId};
    for (const OtherOrder &other : stopping)
        numbers << other.orderId;
    const auto isShared = [&](const QString &number) { return numbers.count(number) > 1; };
    StartNames names;
    names.starting = order.OrderId + u" ("_s + order.Id_Prod;
    if (isShared(order.OrderId))
        names.starting += u": "_s + quantityText(order.Id_Prod, order.Target);
    names.starting += u')';
    for (const OtherOrder &other : stopping)
        names.stopping << (isShared(other.orderId)
                               ? u"%1 (%2)"_s.arg(other.orderId, quantityText(other.product, other.target))
                               : other.orderId);
    return names;
}

void frmViewSchedule::StatusChange::change(Changing &one) {
    m_hasLaunched = false;
    if (!isConfirmed(one) || !isStillSame(one))
        return;
    one.stamp = modMain::PresentStamp(one.machine);
    if (m_status == Scst::Cancelled)
        return cancel(one);
    if (!prepare(one))
        return;
    trace(one, 40);
    StatusAnswer answer = ask(one);
    while (stopsOthers(answer, one.stopping)) { // they have started since the question
        if (!isConfirmed(one) || !isStillSame(one))
            return;
        one.stamp = modMain::PresentStamp(one.machine);
        answer = ask(one);
    }
    if (answer.result != StatusCheck::Allowed)
        return tellRefusal(one, answer);
    one.counted = GetNowStamp();
    trace(one, 45);
    bool isDone = false;
    modGUI_Uti::StopAnswers others;
    switch (answer.action) {
    case NextAction::Start:
        isDone = findStandard(one) && begin(one, nullptr);
        break;
    case NextAction::StartAfterStop: // nothing stops for what can't start
        isDone = findStandard(one) && askAboutOthers(one, answer, others) && begin(one, &others);
        break;
    default:
        isDone = finish(one, answer.action);
    }
    if (!isDone)
        return;
    if (m_status == Scst::Working)
        changeToGroup(one);
    if (m_hasLaunched)
        showNewInspections(one.machine, &m_window);
}

StatusAnswer frmViewSchedule::StatusChange::ask(const Changing &one) const {
    return CheckStatusChange({.status = m_status,
                              .machine = one.machine,
                              .order = one.order.Id,
                              .orderId = one.order.OrderId,
                              .currentStatus = one.order.Status,
                              .start = one.order.Started,
                              .stamp = one.stamp,
                              .skipStateCheck = program().options.AllowOnWithFAIs,
                              .requestDump = m_orders.size() == 1,
                              .person = program().person.Id,
                              .dueDate = one.dueDate,
                              .startKind = CurrentPerson().ScheduleAtStart,
                              .showProgress = true});
}

// While people answered questions the machine has gone on for the order that works.
void frmViewSchedule::StatusChange::takeCounts(const Changing &one) const {
    constexpr int moment = 2; // seconds
    if (m_orders.size() == 1 && VarnekUtiCommon::SecondsBetween(one.counted, GetNowStamp()) > moment)
        WaitForProductionDump(one.machine, true);
}

bool frmViewSchedule::StatusChange::isConfirmed(Changing &one) const {
    if (m_status == Scst::Paused)
        return true;
    if (m_status == Scst::Cancelled)
        return VarnekLan::ShowMessage(u"CancelOrderConfirm"_s, one.order.OrderId + otherMachine(one)) ==
               VarnekLan::Yes;
    if (m_status != Scst::Working) // few people can take it back
        return isMeant(one);
    // The orders that have just started with it have no results yet, and need none.
    const bool startsWithOthers = m_started.value(one.machine) > 0;
    const sche &order = one.order;
    const QList<OtherOrder> stopping =
        m_orders.size() > 1 ? QList<OtherOrder>() : StoppedByStart(one.machine, order.Id, order.OrderId);
    one.stopping.clear();
    for (const OtherOrder &other : stopping)
        one.stopping << other.id;
    StartNames names = namesOf(order, stopping);
    names.starting += otherMachine(one);
    const bool confirmed = startsWithOthers || modGUI_Uti::ConfirmOrderStart(
                                                   &m_window, one.machine, Mach::IsLinkedWithErp(one.machine),
                                                   one.isOwn, names.starting, names.stopping);
    trace(one, 20, word(confirmed));
    return confirmed;
}

bool frmViewSchedule::StatusChange::isMeant(const Changing &one) const {
    const QString figures = quantityText(one.order.Id_Prod, one.order.Qt) + u" / "_s +
                            quantityText(one.order.Id_Prod, one.order.Target);
    return VarnekLan::ShowMessage(u"ActionOrderConfirm"_s, m_caption,
                                  u"%1 (%2)%3"_s.arg(one.order.OrderId, figures, otherMachine(one))) !=
           VarnekLan::No;
}

// Until the next search the list is a former machine's: questions name that.
QString frmViewSchedule::StatusChange::otherMachine(const Changing &one) const {
    return m_window.m_machine.isEmpty() || m_window.m_machine == one.machine ? QString()
                                                                             : u", "_s + one.machine;
}

void frmViewSchedule::StatusChange::cancel(const Changing &one) {
    QString error;
    if (!SetScheduleStatus(one.order.Id, m_status, one.machine, one.stamp, one.dueDate, &error,
                           one.order.Status)) {
        VarnekLan::ShowMessage(u"79"_s, error);
        return;
    }
    m_changed << one.order.Id;
    if (Mach::IsLinkedWithErp(one.machine))
        erpLedger::tellStatus(one.order.Id, m_status, false);
    if (!one.machine.isEmpty())
        orderChanges::tellStation(one.machine + one.stamp);
    trace(one, 30, word(true));
}

static void tellNoMachine(const QString &machine) {
    if (!VarnekUti::TellUnanswered({}))
        VarnekLan::ShowMessage(u"NOTMACHINE"_s, machine);
}

// The machine, and who works on it.
bool frmViewSchedule::StatusChange::prepare(Changing &one) {
    if (!one.settings.GetRecord(one.machine) || !Macs().GetRecordById(one.machine)) {
        tellNoMachine(one.machine);
        return false;
    }
    one.tellsErp = Mach::IsLinkedWithErp(one.machine);
    QString error;
    if (!one.checkIn || modMain::ApplyPersonsInOut(*one.checkIn, one.stamp, error))
        return true;
    if (!error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
    return false;
}

void frmViewSchedule::StatusChange::tellRefusal(const Changing &one, const StatusAnswer &answer) const {
    switch (answer.result) {
    case StatusCheck::LinksForbidStart:
        VarnekLan::ShowMessage(u"ScheCantStartBeforePred"_s, one.order.OrderId);
        break;
    case StatusCheck::TooFewOperators:
        VarnekLan::ShowMessage(u"MinOp"_s, VarnekUtiCommon::FieldToText(answer.minimumOperators));
        break;
    case StatusCheck::StopSinceStart:
    case StatusCheck::StopNow:
        modGUI_Uti::CheckFaiJustified(&m_window, answer.stopStart, one.machine);
        break;
    case StatusCheck::LinksForbidEnd:
        VarnekLan::ShowMessage(u"ScheCantFinish"_s, one.order.OrderId);
        break;
    case StatusCheck::NotWritten:
        if (!answer.error.isEmpty()) {
            VarnekLan::ShowMessage(u"79"_s, answer.error);
            break;
        }
        [[fallthrough]];
    case StatusCheck::NoMachine:
        record::tellRefused(VarnekLan::TranslateText(u"Schedule"_s));
        break;
    case StatusCheck::Allowed:
        break;
    }
}

// --- Start

// Orders that work on the machine stop first.
bool frmViewSchedule::StatusChange::askAboutOthers(const Changing &one, const StatusAnswer &answer,
                                                   modGUI_Uti::StopAnswers &answers) const {
    trace(one, 100);
    const auto listed = [](const QList<OtherOrder> &orders) {
        QList<modGUI_Uti::StoppingOrder> list;
        for (const OtherOrder &order : orders)
            list.append({order.id, order.status, order.product, order.orderId});
        return list;
    };
    const modGUI_Uti::StopQuestion question{
        .returnTo = &m_window,
        .stamp = one.stamp,
        .machine = one.machine,
        .checkFaults = !one.settings.hasMonitor() && one.settings.LimProdToSche != 0,
        .timeUsage = modMain::GetMachineTimeUsageAt(one.machine, one.stamp, Tius::Production),
        .orders = listed(answer.working),
        .others = listed(answer.predecessors)};
    return modGUI_Uti::StopOrdersWithAutocontrols(question, answers);
}

bool frmViewSchedule::StatusChange::stopOthers(Changing &one, const modGUI_Uti::StopAnswers &answers) {
    const StatusChanges changes{.machine = one.machine,
                                .stamp = modMain::PresentStamp(one.machine),
                                .person = program().person.Id,
                                .orders = answers.orders,
                                .dependents = answers.others,
                                .answers = answers.fields,
                                .onlyStatus = one.tellsErp,
                                .tellErp = one.tellsErp};
    for (;;) {
        trace(one, 110);
        QString error;
        const ApplyResult result = ApplyStatusChanges(changes, m_hasLaunched, error);
        if (result == ApplyResult::Done || result == ApplyResult::ErpRefused) {
            for (const NewStatus &other : answers.orders + answers.others)
                one.stopped << other.order;
            m_changed << one.stopped;
        }
        if (result == ApplyResult::Done) {
            trace(one, 120);
            return true;
        }
        if (result == ApplyResult::FieldsNotStored) {
            VarnekLan::ShowMessage(u"CouldNotFinishFields"_s, error);
            return false;
        }
        if (result != ApplyResult::NothingReported) {
            tellNotStarted(one, error);
            return false;
        }
        const auto unreported = std::ranges::find_if(answers.orders, [](const NewStatus &other) {
            return other.status == Scst::Ended && !CheckZeroNotified(other.order).isEmpty();
        });
        sche ending;
        if (unreported != answers.orders.end())
            ending.GetRecordById(unreported->order);
        if (VarnekLan::ShowMessage(u"ZeroNotifiedNotFinish"_s, ending.OrderId, error) != VarnekLan::Yes) {
            VarnekLogWin::WriteLogRecord(VarnekLogWin::VeryHighDetail, u"ScheSetStatus"_s,
                                         program().person.Id + u"Operation cancelled by the user "_s);
            return false;
        }
    }
}

// Others may have stopped for this order: it must be clear that none works.
void frmViewSchedule::StatusChange::tellNotStarted(const Changing &one, const QString &reason) const {
    QStringList stopped;
    for (const QString &id : one.stopped) {
        if (sche other; other.GetRecordById(id))
            stopped << other.OrderId;
    }
    VarnekLan::ShowMessage(stopped.isEmpty() ? u"OrderNotStarted"_s : u"OrderNotStartedOthersStopped"_s,
                           one.order.OrderId, VarnekLan::plainReason(reason), stopped.join(u", "_s));
}

// Can the machine make the product?
bool frmViewSchedule::StatusChange::findStandard(Changing &one) const {
    const sche &order = one.order;
    const modMain::StandardResult standard =
        modMain::CreateProductionRecord({.machine = one.machine,
                                         .product = order.Id_Prod,
                                         .dateTime = one.stamp,
                                         .allowCreate = true,
                                         .allowFromStandard = program().options.GenAutoMTP != 0});
    one.standardResult = standard.code;
    if (standard.code == modMain::StandardResult::MayNotUseTimeUsage)
        VarnekLan::ShowMessage(u"ProductHasNoStandard"_s, order.Id_Prod, one.machine);
    else if (!standard)
        VarnekLan::ShowMessage(
            u"79"_s, u"Result is not available (1). Error: %1-%2"_s.arg(standard.code).arg(standard.error));
    return bool(standard);
}

// others: those that stop for it, once all is answered.
bool frmViewSchedule::StatusChange::begin(Changing &one, const modGUI_Uti::StopAnswers *others) {
    const sche &order = one.order;
    one.stamp = modMain::PresentStamp(one.machine);
    if (!others)
        trace(one, 50, word(true));
    bool hasStopped = false;
    const auto stop = [&] {
        takeCounts(one);
        hasStopped = others && isStillSame(one) && stopOthers(one, *others);
        if (hasStopped)
            trace(one, 130);
        return hasStopped || !others;
    };

    OrderStart start{.machine = one.machine,
                     .order = order.Id,
                     .author = program().person.Id,
                     .dueDate = one.dueDate,
                     .resetQuantity = one.beginsAnew,
                     .worksAlone = m_orders.size() == 1,
                     .seen = one.order.Status};
    QString refusal;
    const auto startWith = [&](const QString &stamp, QString &error) {
        start.start = stamp;
        refusal.clear();
        const bool isStarted = UpdateWorkingOrderStatus(start, &error) == StartResult::Started;
        if (!isStarted)
            refusal = error;
        return isStarted;
    };
    const std::optional<StoredProduction> made =
        m_window.ChangeProductForOrder(order, one.beginsAnew, one.tellsErp, stop, startWith);
    if (!made) {
        if (hasStopped || !refusal.isEmpty())
            tellNotStarted(one, refusal);
        m_isStopped |= !refusal.isEmpty();
        return false;
    }
    m_hasLaunched |= made->hasLaunched;
    trace(one, others ? 140 : 60, others ? QString() : word(true));
    m_changed << order.Id;
    ++m_started[one.machine];
    trace(one, others ? 150 : 70);
    trace(one, others ? 160 : 80, QString::number(one.standardResult));
    notify(one, {}, {});
    if (!others)
        trace(one, 90, u"0"_s);
    return true;
}

// --- Pause, prefinish and end

bool frmViewSchedule::StatusChange::finish(Changing &one, NextAction action) {
    const modGUI_Uti::StopQuestion question{
        .returnTo = &m_window,
        .stamp = one.stamp,
        .machine = one.machine,
        .checkFaults = !one.settings.hasMonitor() && one.settings.LimProdToSche != 0,
        .timeUsage = modMain::GetMachineTimeUsageAt(one.machine, one.stamp, modMain::AnyTimeUsage)};
    const modGUI_Uti::StoppingOrder stopping{one.order.Id, m_status, one.order.Id_Prod, one.order.OrderId};
    modGUI_Uti::StopAnswers answers;
    if (action == NextAction::FinishWorking) {
        trace(one, 170, u"3"_s);
        if (!modGUI_Uti::SetNotWorkingStatusAfterFields(question, stopping, answers))
            return false;
        takeCounts(one);
        one.stamp = modMain::PresentStamp(one.machine);
    } else {
        m_changed << one.order.Id; // it has its status already
    }
    if (!recordStop(one))
        return false;
    trace(one, 180);
    QString error;
    if (action == NextAction::FinishWorking) {
        if (!ScheUpdateQuantityAndStatus(one.machine, one.order.Id, m_status, one.stamp, program().person.Id,
                                         one.dueDate, &error, one.order.Status)) {
            VarnekLan::ShowMessage(u"79"_s, error);
            return false;
        }
        m_changed << one.order.Id;
    }
    if (m_status != Scst::Paused)
        tellResponsibles(one);
    tellDifference(one);
    trace(one, 190);
    LaunchedTasks tasks;
    modGUI_Uti::AskStopTasks(question, stopping, tasks, modGUI_Uti::LeftTask::IsSkipped);
    notify(one, answers.fields, tasks);
    return true;
}

// A machine without a monitor goes on until somebody says that it stands. It doesn't when it works on another
// order, or didn't work on this one. False: the order goes on.
bool frmViewSchedule::StatusChange::recordStop(Changing &one) {
    const QString &person = program().person.Id;
    const QList<sche> working = sche::ProcessHasOrdersInStatus(one.machine, Scst::Working);
    const bool hasOthers = std::any_of(working.begin(), working.end(),
                                       [&](const sche &order) { return order.Id != one.order.Id; });
    if (one.order.Status != Scst::Working || hasOthers)
        return true;
    if (one.settings.hasMonitor()) {
        const bool tellsStates = VarnekUtiCommon::IsBitSet(program().options.ERPMessages,
                                                           modInterfaceClient::TimeUsagePerformance);
        const QString state = modMain::GetMachineTimeUsageAt(one.machine, one.stamp, modMain::AnyTimeUsage);
        // The machine stays in its state, but from now on no longer for the order.
        if (tellsStates && one.tellsErp && !state.isEmpty())
            Tstu::Insert(one.stamp,
                         {.machine = one.machine, .start = one.stamp, .timeUsage = state, .author = person},
                         {});
        return true;
    }
    const bool wasConfirmed = m_status != Scst::Paused;
    const bool needsTimeSheet = !program().options.AllowOnWithFAIs || !program().link.isHeard;
    // Who can't say which stop begins isn't asked for it.
    if (needsTimeSheet && !CurrentPerson().HasRole(Pers::RecordsTimeUsages)) {
        const bool isSure = wasConfirmed || isMeant(one);
        one.stamp = modMain::PresentStamp(one.machine);
        return isSure;
    }
    const QString state = modMain::GetMachineTimeUsageAt(one.machine, one.stamp, modMain::AnyTimeUsage);
    const bool stands = !state.isEmpty() && Tius::GetType(state) != Tius::Production;
    if (stands && wasConfirmed && program().options.AllowOnWithFAIs)
        return true;
    const int answer = VarnekLan::ShowMessage(u"MachineSwithOff"_s, one.machine + u'-' + one.settings.Desc);
    one.stamp = modMain::PresentStamp(one.machine); // others may have recorded pieces meanwhile
    if (answer != VarnekLan::Yes)
        return answer == VarnekLan::No;
    if (needsTimeSheet) {
        screens().enterTimeUsage({.machine = one.machine, .refresh = true, .returnTo = &m_window}, Tius::All);
        return true;
    }
    bool wasWarned = false;
    const QStringList message{u"[OS]"_s, one.machine, u"0"_s, one.stamp, u"1"_s, person};
    m_isStopped = !VarnekCom::SendToCentralOrWarn(one.stamp, message.join(u'|'), {}, wasWarned);
    return !m_isStopped;
}

void frmViewSchedule::StatusChange::tellResponsibles(const Changing &one) const {
    const QString &person = program().person.Id;
    QStringList receivers;
    if (!Pers::ResponsiblesActive(one.machine, one.order.Id_Line, person, Pers::SchedulesAreas, receivers))
        return;
    sche::SendMessageOnScheduledChange(
        {.sender = person,
         .machine = one.machine,
         .order = one.order.Id,
         .orderId = one.order.OrderId,
         .comment = one.order.Comment,
         .receivers = receivers,
         .type = m_status == Scst::Prefinished ? sche::HasPrefinished : sche::HasEnded,
         .previousStatus = one.order.Status,
         .newStatus = m_status});
}

// The author hears of a quantity that is far from the target.
void frmViewSchedule::StatusChange::tellDifference(const Changing &one) const {
    constexpr int ofQuantities = 4;
    if (!VarnekUtiCommon::IsBitSet(Mach::GetNotify(one.machine).value_or(0), ofQuantities))
        return;
    sche now = one.order; // the machine has just recorded what it made
    now.GetRecordById(one.order.Id);
    const double tolerance = now.Target * one.settings.ExcessOrDefect / 100;
    const bool isExcess = now.Qt > now.Target + tolerance;
    if (!isExcess && now.Qt >= now.Target - tolerance)
        return;
    NotifyExternal(one.stamp, one.machine, one.order.Id_Author,
                   VarnekLan::GetMessageText(isExcess ? u"NotifScheExcess"_s : u"NotifScheDefect"_s,
                                             one.machine, one.order.OrderId));
}

// --- What follows

void frmViewSchedule::StatusChange::notify(const Changing &one,
                                           const QList<modFieldsGen::FinishAnswer> &answers,
                                           const LaunchedTasks &tasks) {
    const NotifyResult result = NotifyStatusChange({.machine = one.machine,
                                                    .order = one.order.Id,
                                                    .orderId = one.order.OrderId,
                                                    .status = m_status,
                                                    .stamp = one.stamp,
                                                    .answers = answers,
                                                    .tasks = tasks},
                                                   m_hasLaunched);
    if (result != NotifyResult::Done)
        record::tellRefused(u"ScheSetStatus2(%1)"_s.arg(int(result)));
}

// The group brings out what the order makes, also where its plan doesn't say so.
bool frmViewSchedule::StatusChange::addOwnOutput(const Changing &one) {
    const auto isOwn = [&](const modIO::Material &output) {
        return output.Id2 == one.order.Id && output.Id_Prod == one.order.Id_Prod;
    };
    if (std::any_of(m_outputs.begin(), m_outputs.end(), isOwn))
        return true;
    modIO::Material own;
    own.Id2 = one.order.Id;
    own.IO = tsio::Output;
    own.Id_Prod = one.order.Id_Prod;
    own.Ref = one.order.Ref;
    own.Target = one.order.Target;
    double weight = 0;
    if (!modMain::GetProductWeightAndEquiv(one.machine, own.Id_Prod, {}, weight, own.unit.equivalence))
        return VarnekLan::ShowMessage(u"DatabaseAway"_s), false;
    m_outputs << own;
    return true;
}

// Orders that started together are one product from now on.
void frmViewSchedule::StatusChange::changeToGroup(const Changing &one) {
    const QString &language = program().person.Lang;
    if (!tsio::Load(one.order.Id, m_inputs, m_outputs, {.append = true, .reference = one.order.Ref}))
        return VarnekLan::ShowMessage(u"DatabaseAway"_s), void();
    if (!addOwnOutput(one))
        return;
    m_target += one.order.Target;
    if (m_started.value(one.machine) < 2)
        return;
    Prod grouper;
    if (!grouper.GetRecord(Prod::GetGrouper(one.machine, u"0"_s, one.stamp)))
        return;
    trace(one, 200, grouper.Id);
    const auto wrapped = [this](const QList<modIO::Material> &planned) {
        QList<IORecordWithFieldValues> materials;
        for (modIO::Material material : planned) {
            material.pieces = m_target; // a piece of the group is one of any of its orders
            materials.append({.IORecord = material, .FieldValues = {}});
        }
        return materials;
    };
    const std::optional<StoredProduction> made =
        recordNewProduct(one.settings, grouper.Id,
                         {.link = one.order.Id,
                          .title = grouper.DescByLang(language),
                          .isNewProduct = true,
                          .isGrouper = true,
                          .keepsOrder = true,
                          .waitsForCounts = true,
                          .quantityWasReset = one.beginsAnew,
                          .materialSource = modGUI_Uti::MaterialQuestion::Given,
                          .inputs = wrapped(m_inputs),
                          .outputs = wrapped(m_outputs)});
    if (made)
        m_hasLaunched |= made->hasLaunched;
    trace(one, 210, word(made.has_value()));
}

// The central log shows how far a change came.
void frmViewSchedule::StatusChange::trace(const Changing &one, int step, const QString &value) const {
    QStringList fields{one.machine, one.order.OrderId, QString::number(step)};
    if (!value.isEmpty())
        fields << value;
    VarnekCom::SendTrace(u"ScheSetStatus"_s, ChangeRecord::withBlanks(fields.join(u';')));
}
