// What people do with the marked tasks: answer, start, move, approve and delete them.
#include "app/frmMessage.h"
#include "app/linkMenus.h"
#include "app/loginWays.h"
#include "app/questions.h"
#include "app/recordLinks.h"
#include "comm/trace.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/grids.h"
#include "data/machine/Tius.h"
#include "data/order/orderOfPieces.h"
#include "data/people/Pers.h"
#include "data/record/Tstu.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "inspections/frmAutoCont.h"
#include "platform/ui/secondPress.h"
#include "production/frmTimeSheet.h"
#include "production/onePiece.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

void trace(const char *procedure, const ListedTask &row, const QString &what) {
    VarnekCom::SendTrace(QString::fromLatin1(procedure), u"Task "_s + row.task->Id + u' ' + what);
}

// Goes by itself, and nobody waits for it.
void tell(const QString &key) {
    the<frmMessage>().ShowMessageText(VarnekLan::TranslateText(key), {.seconds = 2, .holdsCaller = false});
}

modMain::LinkIds linkIdsOf(const ListedTask &row) {
    return {.record = row.control.Id, .machine = row.machine(), .product = {}};
}

// Only a status that differs from the present one counts as an answer. Setting the same one again
// needs no identity or closing time and is not recorded as answered.
bool answers(const ListedTask &row, int status) {
    return row.control.Status != status;
}

// Also false when no state is found for the present time of the machine.
bool isInState(const QString &machine, const QString &timeUsage) {
    Tstu present;
    return present.GetStatusByTime(machine, modMain::PresentStamp(machine)) && present.Id_TU == timeUsage;
}

} // namespace

// --- All marked tasks

void frmAutoCont::changeMarked(Change change) {
    // The common way for answers, starts, moves and approvals. Checks on the whole selection come
    // first, so a failure there changes nothing. The checks on single rows run inside the loop, so
    // the rows before a refused one stay changed.
    const QList<int> rows = markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    // The order matters: a change that is still running blocks a second one, and a typed value
    // must be accepted before any question about the tasks is asked.
    if (m_isChanging || !takeTypedValue() || !mayChangeAll(rows) || !mayTakeAnswers(rows, change))
        return;
    // Tasks left from an earlier request must not get their answer when somebody identifies
    // himself for this one.
    m_waiting.clear();
    QStringList waiting;
    Changed changed;
    {
        // The flag falls back at the end of this block, before settle, which may read the list
        // anew or step on.
        const ScopedValue changing(m_isChanging, true);
        std::optional<Progress> progress;
        if (rows.size() > 1)
            progress.emplace(VarnekLan::TranslateText(u"Updating"_s));
        for (const int row : rows) {
            trace("RowsModifyMultiple", listed(row), u"line 10"_s);
            updateUrgency(row);
            if (!mayChange(listed(row), change) || !mayAnswer(row, change)) {
                changed.isRefused = true;
                break;
            }
            // These tasks are only collected; RowsChange stores them once the person is known. The
            // others of the same run are stored at once for the person of the program. A task
            // whose status would not change is not held back.
            if (change.setsStatus() && answers(listed(row), change.status) &&
                listed(row).task->hasProc(Caut::AsksIdentity)) {
                waiting << listed(row).control.Id;
                continue;
            }
            if (!RowChange(row, program().person.Id, change, changed)) {
                changed.isRefused = true;
                break;
            }
            // The third of four rows gives 3 / 4 = 0.75. Rows that wait for a person skip this
            // step.
            if (progress)
                progress->show(double(rows.indexOf(row) + 1) / double(rows.size()));
        }
    }
    // Needed after a refusal as well, because earlier rows may have been stored and must be shown.
    settle(change, changed);
    // After a refusal nobody is asked who answers, and the collected tasks stay as they were.
    if (changed.isRefused || waiting.isEmpty())
        return;
    m_waiting = waiting; // only now: a list that is read anew forgets them
    m_waitingChange = change;
    modGUI_Uti::AuthenticateTaskResponsible(change.closed, change.newDue, change.status);
}

// The second half of changeMarked, for the tasks that waited. Only the person is taken from the
// call; status and times come from m_waitingChange, which was kept with the list.
void frmAutoCont::RowsChange(const QString &person, bool, const QString &, const QString &, int) {
    const ui::WaitCursor wait(this);
    Changed changed;
    {
        const ScopedValue changing(m_isChanging, true);
        // The list is emptied before the first task is stored, so a second call finds nothing to
        // answer twice.
        for (const QString &id : std::exchange(m_waiting, {})) {
            // Rows may have moved since the question, so each task is looked up by its id; one
            // that is no longer listed is passed over.
            if (const int row = rowOf(id); row > 0 && !RowChange(row, person, m_waitingChange, changed)) {
                changed.isRefused = true;
                break;
            }
        }
    }
    settle(m_waitingChange, changed);
}

// Nobody changes what has gone to history.
bool frmAutoCont::mayChangeAll(const QList<int> &rows) const {
    // One archived task among the marked ones stops the change for all of them.
    const bool isAnyOld = std::ranges::any_of(rows, [this](int row) { return m_tasks[row - 1].isOld; });
    if (isAnyOld)
        VarnekLan::ShowMessage(u"RecordArchived"_s);
    return !isAnyOld;
}

// Whoever starts, moves or answers an answered task takes it from who has answered and approved. What was
// answered just now is corrected without a word.
bool frmAutoCont::mayTakeAnswers(const QList<int> &rows, const Change &change) {
    QStringList answered;
    for (const int row : rows) {
        const ListedTask &task = listed(row);
        const Ctrl &control = task.control;
        // An answer goes without the question if the status stays the same, the person may not
        // enter it anyway, or the last change here gave it. Start and Move have no such exception,
        // and an approval never asks.
        const bool stays =
            change.kind == Change::Answer &&
            (!answers(task, change.status) || !mayEnter(task) || m_justAnswered.contains(control.Id));
        if (change.kind == Change::Approve || stays || !control.IsAnswered())
            continue;
        // Who answered and also approved is named once: with A as Id_Perf and "A,B" in Approvs,
        // the line begins "A, B: ".
        QStringList persons = QStringList(control.Id_Perf) + control.Approvs.split(u',', Qt::SkipEmptyParts);
        persons.removeDuplicates();
        answered << persons.join(u", "_s) + u": "_s + nameOf(row);
    }
    // One question covers all these tasks, and anything but Yes leaves the whole selection
    // unchanged.
    return answered.isEmpty() ||
           VarnekLan::ShowMessage(u"AnswersWouldGo"_s, VarnekLan::FirstNames(answered)) == VarnekLan::Yes;
}

// May the person do this to the task? What is still to be known of the change is asked once for all.
bool frmAutoCont::mayChange(const ListedTask &row, Change &change) {
    const QString &team = row.task->Id_Team;
    // The teams are compared as whole entries of the comma list, so team 1 is not found in
    // "11,12".
    if (!team.isEmpty() && row.task->hasProc(Caut::OnlyForTeam) && !m_userTeams.split(u',').contains(team)) {
        VarnekLan::ShowMessage(u"TaskRestricted"_s,
                               team + u'-' +
                                   VarnecPDB::LookupFieldValue(u"Team"_s, u"Id="_s + team, u"Desc"_s));
        return false;
    }
    if (change.kind == Change::Approve && !row.control.IsAnswered()) {
        VarnekLan::ShowMessage(u"NotAnsweredYet"_s);
        return false;
    }
    const bool isAnswered = change.setsStatus() && answers(row, change.status);
    // Open tasks pass here, and so do moves and approvals of closed ones. What remains are closed
    // tasks that get another status or are started.
    if (!row.isClosed() || !(isAnswered || change.kind == Change::Start))
        return true;
    if (!mayEnter(row)) {
        VarnekLan::ShowMessage(u"AutoCtrlNotSt"_s);
        return false;
    }
    // The time is asked only for a new answer other than Pending. It is kept in the change, so
    // with five closed tasks marked the first one asks and the other four use the same time.
    return !isAnswered || change.status == Ctrl::Pending || !change.closed.isEmpty() ||
           askClosingTime(change);
}

// From then on the next one is counted.
bool frmAutoCont::askClosingTime(Change &change) {
    const auto closed = questions::askDateTime(u"ClosedDate"_s, Regional::SafeNow());
    // Cancelling counts as a refusal, like a time in the future: changeMarked stops at this row,
    // and closed stays empty.
    if (!closed)
        return false;
    if (*closed > Regional::SafeNow()) {
        VarnekLan::ShowMessage(u"FuturDateTimeNotAllowed"_s);
        return false;
    }
    change.closed = VarnekUtiCommon::DateToStamp(*closed);
    return true;
}

// Are the values there that the answer needs? A missing one is shown. Who approves has none to add, whatever
// the definition asks for since.
bool frmAutoCont::mayAnswer(int row, const Change &change) {
    const bool starts = change.kind == Change::Start;
    // Taking an answer back needs no values. A start is checked even with status Pending, as a
    // final check.
    if (!change.setsStatus() || (change.status == Ctrl::Pending && !starts))
        return true;
    // The check looks at what the panel holds, so the panel must first show the fields of this
    // very task.
    if (m_fieldsOf != listed(row).control.Id)
        showFields(row);
    if (!m_fields.HasEmptyMandatoryFieldForStage({.status = change.status, .isFinalCheck = starts}))
        return true;
    // The row becomes the current one, so that the person is at the task whose value is missing.
    mshAuto->setRow(row);
    return false;
}

// --- One task

bool frmAutoCont::RowChange(int row, const QString &person, const Change &change, Changed &changed) {
    ListedTask &task = listed(row);
    trace("RowChange", task, u"line 10"_s);
    if (m_fieldsOf != task.control.Id)
        showFields(row);
    const QString now = modMain::PresentStamp(task.machine());
    // This and wasApproved must be read before Store: afterwards the task has its new status, and
    // the comparison would say that nothing was answered.
    const bool isAnswered = change.setsStatus() && answers(task, change.status);
    const bool wasApproved = task.control.IsApprovedBy(person);
    // Store gets the change as a function and applies it to the record. A start with a new status
    // does two things, first the answer and then the beginning.
    const auto apply = [&](Ctrl &control) {
        if (isAnswered)
            control.Answer(quint8(change.status), now, person, change.closed);
        if (change.kind == Change::Start)
            control.Begin(now, person);
        if (change.kind == Change::Move)
            control.MoveTo(change.newDue);
        if (change.kind == Change::Approve)
            control.Approve(person);
    };
    const int former = task.control.Status;
    const QString id = task.control.Id; // none is left when somebody has deleted it
    const Ctrl::Stored stored = task.control.Store(apply);
    if (stored == Ctrl::Stored::Refused) {
        record::tellRefused(VarnekLan::TranslateText(u"Control"_s));
        return change.kind == Change::Approve; // the others may be approved all the same
    }
    // The id goes to settle, which shows the task as it is now. Unlike a refusal, this also ends a
    // run of approvals.
    if (stored == Ctrl::Stored::ChangedElsewhere) {
        VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
        changed.elsewhere = id;
        return false;
    }
    ++changed.rows;
    // Ends up in m_justAnswered, which lets mayTakeAnswers pass a correction without a question.
    if (isAnswered)
        changed.answered << id;
    // The role depends on the due date, so it is worked out after the move is stored and before
    // the row is painted.
    if (change.kind == Change::Move)
        task.colorRole = TaskUrgency(m_userTeams).roleOf(task.control, *task.task);
    showRow(row);
    if (change.kind == Change::Start)
        tell(u"Started"_s);
    if (change.kind == Change::Approve && !wasApproved)
        tell(u"Approved"_s);
    // The consequences run only when the status has really changed. If they fail, the result is
    // false although the task itself is stored and counted in rows; the caller then stops, but the
    // answer stays.
    const bool isDone = task.control.Status == former || follow(task, former, changed);
    trace("RowChange", task, u"line 50"_s);
    return isDone;
}

// What an answer sets off: a piece, the machine's state, the links of the task.
bool frmAutoCont::follow(const ListedTask &row, int former, Changed &changed) {
    const Caut &task = *row.task;
    const int status = row.control.Status;
    bool isDone = true;
    if (status == Ctrl::Done && task.hasProc(Caut::RecordsUnit)) {
        const StoredProduction piece = recordOnePiece(row.machine());
        // Added with "or", so that a later piece without a launch does not wipe out the need to
        // reload from an earlier one.
        changed.mustReload |= piece.hasLaunched;
        // A piece that was not stored makes the result false at the end, but the links and the
        // machine's state are still dealt with.
        isDone = piece.isStored;
    }
    // A piece recorded with the former answer is not taken back here; the person is only told.
    if (former == Ctrl::Done && task.hasProc(Caut::RecordsUnit))
        VarnekLan::ShowMessage(u"PieceStays"_s, row.machine());
    // The bits can be combined: URLPopUp 3 opens the links for both answers, 2 only for remarks
    // and 1 only for not OK.
    constexpr int atRemarks = 2, atNotOk = 1; // bits
    if ((status == Ctrl::Marked2 && (task.URLPopUp & atRemarks)) ||
        (status == Ctrl::Marked3 && (task.URLPopUp & atNotOk)))
        OpenTaskLinks(row);
    // Remarks and Pending bring no state of their own, so the name stays empty and setState is not
    // called.
    const QString timeUsage = status == Ctrl::Done      ? task.Id_TU_TS0
                              : status == Ctrl::Marked3 ? task.Id_TU_TS1
                                                        : QString();
    // When a not OK answer is replaced by one without a state, the machine is not switched back.
    // The message comes only if it is still in the state that belongs to not OK.
    if (!timeUsage.isEmpty())
        setState(row.machine(), timeUsage, changed);
    else if (former == Ctrl::Marked3 && !task.Id_TU_TS1.isEmpty() && isInState(row.machine(), task.Id_TU_TS1))
        VarnekLan::ShowMessage(u"MachineKeepsState"_s, row.machine(), Tius::GetDescription(task.Id_TU_TS1));
    return isDone;
}

// The time sheet knows who may enter the state and what must be said about it; it stays hidden.
void frmAutoCont::setState(const QString &machine, const QString &timeUsage, Changed &changed) {
    // A state that the machine has already is not entered a second time.
    if (isInState(machine, timeUsage))
        return;
    auto &sheet = the<frmTimeSheet>();
    // The sheet must first be on this machine; if it cannot be opened for it, the state stays as
    // it is.
    if (sheet.ShowIt(
            {.machine = machine, .refresh = true, .returnTo = this, .show = false, .ignoreHistory = true}))
        sheet.SelectTUAndProceed(timeUsage, frmTimeSheet::InsertPeriod, {.showInspections = false},
                                 changed.mustReload);
}

void frmAutoCont::settle(const Change &change, const Changed &changed) {
    // A run that stored nothing keeps the former list. An approval or a move that was stored
    // replaces it with an empty one, and from then on corrections are asked about again.
    if (changed.rows > 0)
        m_justAnswered = changed.answered;
    // A second press would take the answer back.
    const auto tell = qScopeGuard([&] { changed.rows > 0 ? ui::tellContentReplaced() : void(); });
    if (change.kind == Change::Start && changed.rows > 0) {
        if (m_fields.IsFieldsPanelVisible()) {
            // Scales type there, also while the notice lies over the window.
            m_fields.EnterField(m_fields.firstEmptyField());
            activateWindow();
        }
        cmdStart->setEnabled(false); // until a task is chosen: the first moment counts
    }
    // From here the first case that fits ends the method: a task changed elsewhere, a list to be
    // read anew, a step to the next task. Only if none fits is the present view refreshed.
    if (!changed.elsewhere.isEmpty())
        return showAgain(changed.elsewhere);
    if (changed.mustReload)
        return search();
    // Taking an answer back steps on too, since it is an answer with status Pending.
    const bool stepsOn = change.kind == Change::Answer && m_view != ListView && changed.rows > 0;
    // On the last task, row 12 of 12, there is nowhere to go: the cards are refreshed and the
    // first entry gets the focus again.
    if (stepsOn && !changed.isRefused && currentRow() < m_tasks.size())
        return stepTo(currentRow() + 1);
    if (changed.rows > 1 && !changed.isRefused)
        ResetListMarks();
    // After a refusal the fields are left alone, because the panel may be showing the very value
    // that is missing.
    if (currentRow() > 0 && !changed.isRefused) {
        if (m_fieldsOf != listed(currentRow()).control.Id)
            showFields(currentRow());
        ShowTaskDetails(true);
    }
    FillTaskCards();
    PaintGrids();
    fitRows();
    if (stepsOn && !changed.isRefused)
        focusFirstEntry();
}

// --- Answers

// The answer that a task has already is taken back.
void frmAutoCont::answerRow(int status) {
    const int row = currentRow();
    if (row < 1) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
    } else {
        // changeMarked works on marked rows, so the current one must be among them. Other rows
        // that are marked get the same answer.
        mshAuto->setCellText(row, MarkColumn, u"1"_s);
        // The current row decides for all marked ones: if it has status 2 and 2 is pressed, all
        // become Pending; if 3 is pressed, all become 3.
        const int now = listed(row).control.Status == status ? int(Ctrl::Pending) : status;
        trace("RowModify", listed(row), u"marked as "_s + QString::number(now));
        changeMarked({.kind = Change::Answer, .status = now});
    }
    ShowCardStatus(); // also after a refused answer
}

void frmAutoCont::answerPressed(int status) {
    if (m_isShowing)
        return;
    const ui::WaitCursor wait(this);
    answerRow(status);
}

void frmAutoCont::tickPressed(int row, int column) {
    if (row < 1 || row > m_tasks.size() || column < 1)
        return;
    const ListedTask &task = listed(row);
    // An answered task with role ORANGE can be changed here only by approvers and administrators;
    // for others the press has no effect and no message.
    const bool isLocked = task.colorRole == modCommon::ORANGE && task.control.Status != Ctrl::Pending;
    if (isLocked && !CurrentPerson().HasRole(Pers::ApprovesInspections) &&
        !CurrentPerson().HasRole(Pers::Administrator))
        return;
    const ui::WaitCursor wait(this);
    // With the multiselect box ticked, the press counts as one with the Ctrl key held. If the row
    // cannot be chosen, nothing is answered.
    if (currentRow() != row && !SelectTaskRow(row, chkMultiselect->isTicked() ? int(ui::CtrlKey) : 0))
        return;
    const ListedTask pressed = listed(row); // the list may be read anew
    trace("mshChkAuto_Click", pressed, u"clicked on "_s + QString::number(column));
    // The columns run against the status numbers: column 1 gives 3, not OK, and column 3 gives 1,
    // done.
    answerRow(4 - column);
    trace("mshChkAuto_Click", pressed, u"LINE 30"_s);
}

// --- Commands

void frmAutoCont::start() {
    const int position = cmbStatus->listIndex();
    constexpr int overdue = 5;
    // The status comes from the filter, whose first entry is no status and is refused. Position 4
    // gives status 3; position 5, the overdue ones, gives Pending.
    if (mayTakeStatus())
        changeMarked(
            {.kind = Change::Start, .status = position == overdue ? int(Ctrl::Pending) : position - 1});
}

bool frmAutoCont::mayTakeStatus() {
    if (cmbStatus->listIndex() > 0)
        return true;
    VarnekLan::ShowMessage(u"CtrlStatusNotValid"_s);
    return false;
}

// As questions name it.
QString frmAutoCont::nameOf(int row) {
    return u"%1, %2, %3"_s.arg(listed(row).task->Id, mshAuto->cellText(row, NameColumn),
                               modMain::DateWithMidnight(listed(row).due()));
}

void frmAutoCont::reschedule() {
    if (markedRows().isEmpty()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    if (!mayTakeStatus())
        return;
    // Rows can be marked while none is current. Row 0 would reach before the start of the list, so
    // the first row then supplies the proposed date.
    const QDateTime due = VarnekUtiCommon::StampToDate(listed(std::max(1, currentRow())).due());
    const auto newDue = questions::askDateTime(u"RepDueDate"_s, due, u"NewDateTime"_s);
    // All marked tasks get the same new date, whatever their old ones were; cancelling moves none.
    if (newDue)
        changeMarked({.kind = Change::Move, .newDue = VarnekUtiCommon::DateToStamp(*newDue)});
}

void frmAutoCont::deleteMarked() {
    QList<int> rows = markedRows();
    if (rows.isEmpty()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    QStringList names;
    for (const int row : std::as_const(rows))
        names << nameOf(row);
    if (!mayChangeAll(rows) || !VarnekLan::ConfirmsDeletion(names))
        return;
    m_fields.ClearFieldsModified();
    // From the bottom up, since each removal shifts the rows below it: with 3 and 7 marked, 7 goes
    // first and 3 still means the same task.
    std::reverse(rows.begin(), rows.end());
    for (const int row : rows) {
        const Ctrl::Stored deleted = listed(row).control.Delete();
        if (deleted == Ctrl::Stored::ChangedElsewhere) {
            VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
            // The tasks deleted before this one stay deleted, and the rest of the selection is not
            // tried.
            return showAgain(listed(row).control.Id);
        }
        if (deleted == Ctrl::Stored::Refused) {
            record::tellRefused(u"Ctrl"_s);
            mshAuto->setRow(row); // the one before may be gone
            showFields(row);
            ShowTaskDetails(true);
            return FillTaskCards();
        }
        // The list and both grids must lose the same row together, because a row number is the
        // only link between them; the list counts from 0, the grids from 1.
        m_tasks.removeAt(row - 1);
        mshAuto->removeItem(row);
        mshChkAuto->removeItem(row);
    }
    mshAuto->setRow(0);
    showNoTask();
}

void frmAutoCont::showMessages() {
    const int row = currentRow();
    if (row < 1) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    const Ctrl &control = listed(row).control;
    // The id is kept instead of the row, which may belong to another task by the time a link is
    // chosen.
    const auto linked = [this, id = control.Id](const QString &link) {
        showLink(id, link);
        PaintGrids();
    };
    modMain::ShowLinkedRegisters(
        control.Link.isEmpty() ? QString() : u'*' + control.Link,
        {u"Ctrl"_s, control.Id, control.Created, control.Id_Perf, listed(row).machine(), linked}, this,
        cmdNewLink);
}

void frmAutoCont::showLinks() {
    if (currentRow() < 1)
        return;
    const ListedTask &row = listed(currentRow());
    constexpr bool withFields = true;
    modMain::ShowRecordLinks(u"CAut"_s, row.task->Id, cmdURL, withFields, linkIdsOf(row));
}

// Those of the task, and of its results.
void frmAutoCont::OpenTaskLinks(const ListedTask &row) {
    constexpr bool withFields = true;
    for (const QString &entry : modMain::GetRecordLinks(u"CAut"_s, row.task->Id, withFields)) {
        const auto link = modCommon::SplitKeyValue(entry);
        // An entry with a key and a value is opened by its key, any other one by its whole text
        // without outer blanks.
        modMain::OpenURL(link ? link->first : entry.trimmed(), linkIdsOf(row));
    }
}

// For the order that works at the machine of the filter.
void frmAutoCont::runFieldButton() {
    const QString machine = chosenMachine();
    // Without one machine in the filter there is no single order to run the button for.
    if (machine.isEmpty())
        return;
    if (const auto order = orderOfPieces::atWork(machine, modMain::PresentStamp(machine)))
        m_fields.RunFieldButton(machine, {}, order->OrderId.section(u'-', 0, 0));
}
