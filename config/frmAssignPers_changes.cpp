// Choosing, putting in, taking out, and saving.
#include "config/frmAssignPers.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/area/links.h"
#include "data/people/Pers.h"
#include "data/people/crewChange.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

namespace {

// Gives the one change record of a machine, appending it at the first call. The reference points
// into changes.machines and a later append can move that list, so callers use it at once and ask
// again for the next step.
modMain::CrewChange &changeOf(const QString &machine, modMain::CrewChanges &changes) {
    const auto known = std::ranges::find(changes.machines, machine, &modMain::CrewChange::machine);
    return known != changes.machines.end() ? *known
                                           : changes.machines.emplaceBack(modMain::CrewChange{machine});
}

// A machine may be in several areas where the person is placed.
void place(const QString &person, float share, modMain::CrewChange &change) {
    // Being placed wins over being gone, so the removals of a machine have to be entered before
    // its placements.
    change.gone.removeAll(person);
    // persons and shares belong together by index. If M1 lies in two areas placed with 0.5 and
    // then 1, the person stays in once and the later share, 1, counts.
    if (const qsizetype known = change.placed.persons.indexOf(person); known >= 0) {
        change.placed.shares[known] = share;
        return;
    }
    change.placed.persons << person;
    change.placed.shares << share;
}

} // namespace

// --- Another place, person or moment

void frmAssignPers::chosen(CardBox *box, QString &known) {
    // SelectCodeItem below works on the same box; without this test a change made by the program
    // would be taken for a choice.
    if (BolUpdating)
        return;
    const ScopedValue updating(BolUpdating, true);
    const QString wanted = box->text().section(u'-', 0, 0);
    // The save has to come before known changes and the lists are read for the new choice. If it
    // fails, known keeps the former id.
    if (AskSavePending()) {
        const ui::WaitCursor wait(this);
        known = wanted;
        UpdateForm();
    }
    // Reached in both cases: after a failed save the box is led back to the former entry.
    VarnekUti::SelectCodeItem(known, box, false);
}

// What is unsaved belongs to the former state. Only a plan can be about what is to come.
void frmAssignPers::planTicked() {
    const ScopedValue updating(BolUpdating, true);
    // After a failed save the tick returns to the state the lists were read for, so that tick and
    // lists still agree.
    if (!AskSavePending()) {
        chkPlan->setValue(m_subject.plan ? ui::CheckTicked : ui::CheckClear);
        return EnableDisableOperation();
    }
    // A future moment is only allowed for a plan, so taking the tick away goes back to now. A past
    // moment stays, and an m_isNow that is already true is kept.
    m_isNow |= !chkPlan->isTicked() && m_stamp > VarnekUtiCommon::GetNowStamp();
    UpdateForm();
    EnableDisableOperation();
}

// Until somebody types another one it is always now.
QString frmAssignPers::moment() const {
    // Asked anew at each call while m_isNow holds, so a save can carry a later stamp than the one
    // the lists were read with.
    return m_isNow ? modMain::PresentStamp(m_machines) : m_stamp;
}

// Writes the last accepted stamp into both entries, which also undoes a typed moment that was
// refused.
void frmAssignPers::setMoment() {
    const ScopedValue updating(BolUpdating, true);
    txtDate->setText(Regional::ToDateStd(m_stamp, true));
    txtTime->setText(VarnekUtiCommon::StampToTimeText(m_stamp));
}

// Stamps are digits of fixed width from year to second, so comparing them as text compares them in
// time.
QString frmAssignPers::typedMoment() const {
    const QString typed = txtDate->text() + u' ' + txtTime->text();
    return VarnekUtiCommon::IsValidValue(typed, VarnekUtiCommon::DateTimeWithSecondsValue)
               ? Regional::StdDateToYYYYMMDDhhmmss(typed)
               : QString();
}

QString frmAssignPers::typedEnd() const {
    // A date without a time lasts through the last second of that day. A time without a date stays
    // invalid and gives an empty stamp.
    const QString time = txtDueTime->text().trimmed().isEmpty() ? u"23:59:59"_s : txtDueTime->text();
    const QString typed = txtDueDate->text() + u' ' + time;
    return VarnekUtiCommon::IsValidValue(typed, VarnekUtiCommon::DateTimeWithSecondsValue)
               ? Regional::StdDateToYYYYMMDDhhmmss(typed)
               : QString();
}

void frmAssignPers::momentTyped() {
    const ScopedValue updating(BolUpdating, true);
    if (txtDate->text().isEmpty()) {
        VarnekLan::ShowMessage(u"NOTEMPTY"_s);
        setMoment();
        return;
    }
    const QString typed = typedMoment();
    // An incomplete entry is left alone so that typing can go on. Typing the known stamp again
    // changes nothing, not even m_isNow.
    if (typed.isEmpty() || typed == m_stamp)
        return;
    if (!chkPlan->isTicked() && typed > VarnekUtiCommon::GetNowStamp()) {
        setMoment();
        VarnekLan::ShowMessage(u"TimeNotGreaterNow"_s);
        return;
    }
    // The typed text stays here for correction, while m_stamp keeps the accepted moment.
    if (!datesAgree())
        return;
    // Has to run before m_stamp and m_isNow change: saveCrews takes its stamp from moment() and
    // would otherwise book the old changes at the new time.
    if (!AskSavePending()) {
        setMoment();
        return;
    }
    const ui::WaitCursor wait(this);
    m_stamp = typed;
    m_isNow = false;
    UpdateForm();
}

// While somebody types, "02/01/2" is on the way to another year.
bool frmAssignPers::datesAgree() {
    // Gives the eight digits of the day, or nothing unless the date turns back into exactly the
    // typed text. A short year that is read as a full one fails this test.
    const auto day = [](const ui::TextBox *box) {
        const bool isDate = VarnekUtiCommon::IsValidValue(box->text(), VarnekUtiCommon::DateValue);
        const QString stamp = isDate ? Regional::StdDateToYYYYMMDDhhmmss(box->text()) : QString();
        return isDate && Regional::ToDateStd(stamp, true) == box->text() ? stamp.left(8) : QString();
    };
    // Only days are compared, so the same day passes here; checkEnd compares the times when a plan
    // is saved. An incomplete begin is empty, sorts before every day and passes too.
    if (!txtDueDate->visible() || day(txtDueDate).isEmpty() || day(txtDate) <= day(txtDueDate))
        return true;
    modGUI_Uti::SafeSetFocus(txtDate);
    VarnekLan::ShowMessage(u"DatesGreater"_s);
    return false;
}

// Without one a plan is for good.
bool frmAssignPers::checkEnd(const QString &begin) {
    const QString end = typedEnd();
    const bool isForGood = (txtDueDate->text() + txtDueTime->text()).trimmed().isEmpty();
    // The end must be later than the begin, not equal to it. An unreadable end is empty and never
    // greater, so it goes on to the messages below.
    if (isForGood || end > begin)
        return true;
    modGUI_Uti::SafeSetFocus(txtDueDate);
    if (end.isEmpty())
        modMain::GetValueTypeText(VarnekUtiCommon::DateTimeWithSecondsValue);
    else
        VarnekLan::ShowMessage(u"DatesGreater"_s);
    return false;
}

// --- Putting in and taking out

bool frmAssignPers::CheckInputs(bool needShare) {
    if (isOfTask())
        return true;
    // A disabled entry passes whatever it contains. The first invalid one gets the focus and ends
    // the chain below, so only one is complained about at a time.
    const auto isValid = [](ui::TextBox *box, int type) {
        if (!box->enabled() || VarnekUtiCommon::IsValidValue(box->text(), type))
            return true;
        modGUI_Uti::SafeSetFocus(box);
        modMain::GetValueTypeText(type);
        return false;
    };
    if (!isValid(txtDate, VarnekUtiCommon::DateValue) ||
        !isValid(txtTime, VarnekUtiCommon::TimeWithSecondsValue) || !datesAgree() ||
        !isValid(txtInOutPct, VarnekUtiCommon::NumberValue))
        return false;
    // Taking somebody out needs no share above 0, but an enabled share entry must still hold a
    // number.
    if (!needShare || Regional::CSafeSng(txtInOutPct->text()) > 0)
        return true;
    modGUI_Uti::SafeSetFocus(txtInOutPct);
    VarnekLan::ShowMessage(u"NumberMustBeGreaterThan"_s, u"0"_s);
    return false;
}

// Whoever works in an area works on all of its machines.
bool frmAssignPers::CheckAreaAssignable(const QString &person, const QString &area) const {
    // An area without machines is refused with a message, one with a single machine needs no role,
    // and from two machines on the person's role decides.
    const qsizetype machines = m_machinesOfAreas.value(area).size();
    if (machines == 0)
        VarnekLan::ShowMessage(u"NeedProcess"_s);
    return machines == 1 || (machines > 1 && mayHaveSeveral(person));
}

bool frmAssignPers::mayHaveSeveral(const QString &person) const {
    Pers record;
    if (record.LoadById(person) && record.HasRole(Pers::WorksOnSeveralMachines))
        return true;
    // A load that failed for want of an answer looks like a missing role, so this is asked first.
    // If the answer came but Id is empty, the refusal is silent.
    if (!wasAnswered())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    else if (!record.Id.isEmpty())
        VarnekLan::ShowMessage(
            u"NeedRoleUser"_s, person,
            VarnekLan::TranslateText(u"ROLE"_s + QString::number(Pers::WorksOnSeveralMachines)));
    return false;
}

// Whoever goes to one place may leave another for it, but not go to two at once.
bool frmAssignPers::goesElsewhere(const QString &place) const {
    // With M1 stored, adding M2 is a move and passes. Adding M3 as well finds M2, which is also
    // new, and the role is needed. Places that were stored do not count.
    return m_view == ByPerson && !has(m_stored, place) &&
           std::ranges::any_of(
               m_assigned, [&](const Entry &entry) { return entry.id != place && !has(m_stored, entry.id); });
}

// Who is there already gets the present share.
void frmAssignPers::insert() {
    if (!CheckInputs(true))
        return;
    Entry entry{.text = available()->text()};
    if (entry.text.isEmpty()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    entry.id = entry.text.section(u'-', 0, 0);
    // 50 percent becomes 0.5. Responsible persons of a task have no share of their own and get 1.
    entry.share = isOfTask() ? 1 : Regional::CSafeSng(txtInOutPct->text()) / 100;
    // The mark takes part in the comparison of entries, so somebody put in again with the same
    // share still differs from the stored entry and is saved with the typed end.
    entry.getsEnd = m_subject.plan;
    // Person and area change sides with the view: by person the subject is the person and the
    // entry the area, otherwise the reverse.
    if (m_management == Areas && !CheckAreaAssignable(m_view == ByPerson ? m_subject.id : entry.id,
                                                      m_view == ByPerson ? entry.id : m_subject.id))
        return;
    if (goesElsewhere(entry.id) && !mayHaveSeveral(m_subject.id))
        return;
    // An id stands in the list only once. The whole entry is replaced, so isMixed is cleared along
    // with the old share.
    const auto known = std::ranges::find(m_assigned, entry.id, &Entry::id);
    if (known != m_assigned.end())
        *known = entry;
    else if (m_view == ByPerson && m_management == Processes)
        m_assigned << entry;
    else
        m_assigned.insert(std::ranges::upper_bound(m_assigned, entry.text, {}, &Entry::text), entry);
    setPending(true);
    showAssigned();
}

void frmAssignPers::remove() {
    // The row number is used as the index into m_assigned, so the list shown must keep the same
    // order.
    const int at = assigned()->listIndex();
    if (at < 0) {
        if (m_view == ByProcess)
            VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    if (!CheckInputs(false))
        return;
    m_assigned.removeAt(at);
    setPending(true);
    showAssigned();
    ui::tellContentReplaced(); // the next one stands under the finger
}

// --- Saving

void frmAssignPers::setPending(bool on) {
    // The enabled buttons are themselves the record of unsaved changes: isPending reads cmdApply,
    // so enabling it for another reason would make the window ask for a save.
    for (TarskButton *button : {cmdApply, cmdAccept})
        button->setEnabled(on);
    cmdApply->setDefault(on);
}

bool frmAssignPers::isPending() const {
    return cmdApply->enabled();
}

// True: nothing is unsaved any more.
bool frmAssignPers::AskSavePending() {
    // Only Yes saves, and only a failed save gives false. With another answer the mark is cleared
    // but m_assigned is left as it is, so the caller has to read the lists again.
    if (isPending() && VarnekLan::ShowMessage(u"7"_s) == VarnekLan::Yes)
        return SaveChanges();
    setPending(false);
    return true;
}

bool frmAssignPers::SaveChanges() {
    const ui::WaitCursor wait(this);
    const ScopedValue updating(BolUpdating, true);
    // A single machine must be chosen here, since changePlace would give every machine of the
    // subject the same persons. Areas may have several.
    if (!isOfTask() && m_subject.view == ByProcess && m_subject.management == Processes &&
        m_subject.machines.size() != 1) {
        return refuseMissing(cmbProcess);
    }
    QString error;
    // False with an empty error brings no further message; checkEnd, for one, has already told its
    // own.
    const bool isSaved = isOfTask() ? SaveTaskResponsibles(error) : saveCrews(error);
    // The mark goes only after success, so a failed save can be tried again with the same entries.
    if (isSaved) {
        setPending(false);
        txtFilter->setText({}); // the next one is looked for among all
    } else if (!error.isEmpty() && !wasAnswered())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    else if (!error.isEmpty())
        record::tellRefused(VarnekLan::TranslateText(u"AssignPers"_s), error);
    return isSaved;
}

// For what the lists were read for, and only what was changed in them.
bool frmAssignPers::saveCrews(QString &error) {
    QList<Entry> placed = m_assigned;
    // Entries equal in all fields drop out. Stored A 1 and B 0.5, now A 1, B 1 and C 1: B and C
    // are placed, nobody is gone.
    placed.removeIf([this](const Entry &entry) { return m_stored.contains(entry); });
    QStringList gone;
    for (const Entry &entry : std::as_const(m_stored)) {
        if (!has(m_assigned, entry.id))
            gone << entry.id;
    }
    // The moment is taken once, so the end is checked against the same stamp that is saved.
    modMain::CrewChanges changes{.stamp = moment(), .plan = m_subject.plan};
    if (changes.plan && !checkEnd(changes.stamp))
        return false;
    changes.until = changes.plan ? typedEnd() : QString();
    m_subject.view == ByProcess ? changePlace(placed, gone, changes) : changePerson(placed, gone, changes);
    changes.ownTeams = m_ownTeams;
    const bool isSaved = modMain::ChangeCrews(changes, error);
    // Taken back after a failed save too, so that teams already asked for are not asked for again.
    m_ownTeams = changes.ownTeams;
    return isSaved;
}

void frmAssignPers::changePlace(const QList<Entry> &placed, const QStringList &gone,
                                modMain::CrewChanges &changes) const {
    for (const QString &machine : m_subject.machines) {
        // Every machine of the area gets the same removals and placements, even if only one
        // person's share was changed.
        changeOf(machine, changes).gone = gone;
        for (const Entry &entry : placed)
            place(entry.id, entry.share, changeOf(machine, changes));
    }
    changes.person = program().person.Id;
    changes.line = m_subject.management == Areas ? m_subject.id : QString();
    const QString team = cmbId_TeamAssigned->text().section(u'-', 0, 0);
    // An empty team is passed on only if nobody is placed and the first row is chosen. With
    // persons placed and no team chosen, the team is left unset.
    if (!team.isEmpty() || (placed.isEmpty() && cmbId_TeamAssigned->listIndex() == 0))
        changes.team = team;
}

void frmAssignPers::changePerson(const QList<Entry> &placed, const QStringList &gone,
                                 modMain::CrewChanges &changes) const {
    const auto machinesOf = [this](const QString &id) {
        return m_subject.management == Areas ? m_machinesOfAreas.value(id) : QStringList(id);
    };
    for (const QString &id : gone) {
        const QStringList machines = machinesOf(id);
        // An area that covers only a part of this one keeps its machines. One that has them all goes, too.
        QStringList kept;
        // If area A with machines 1 and 2 goes and B with only 2 stays, kept holds 2 and the
        // person leaves 1. If B has 1, 2 and 3, it protects nothing and both are left.
        for (const Entry &entry : m_assigned) {
            const QStringList others = machinesOf(entry.id);
            if (std::ranges::any_of(machines, [&](const QString &one) { return !others.contains(one); }))
                kept += others;
        }
        for (const QString &machine : machines) {
            if (!kept.contains(machine))
                changeOf(machine, changes).gone = QStringList(m_subject.id);
        }
    }
    // Runs after the removals because place() takes the person out of gone again. In the other
    // order the assignment above would mark a newly placed person as gone.
    for (const Entry &entry : placed) {
        for (const QString &machine : machinesOf(entry.id))
            place(m_subject.id, entry.share, changeOf(machine, changes));
    }
    changes.person = m_subject.id;
    // Only a single placed area can be named as the line; with two or more there is no one answer
    // and it stays unset.
    if (m_subject.management == Areas && placed.size() == 1)
        changes.line = placed.first().id;
}

// All tasks get the same persons; whom somebody else has taken away meanwhile stays away. Those of a task
// that was deleted would wait for the next one with its code.
bool frmAssignPers::SaveTaskResponsibles(QString &error) {
    const links::Table responsible{u"CAuP"_s, u"Id_Task"_s, u"Id_Pers"_s};
    QStringList wanted;
    for (const Entry &entry : std::as_const(m_assigned))
        wanted << entry.id;
    return runInTransaction(
        [&] {
            // FOR UPDATE locks the tasks found until the transaction ends, so none of them can be
            // deleted while its persons are written.
            const auto present = edb().query(u"SELECT Id FROM %1 WHERE Id IN (%2) FOR UPDATE"_s.arg(
                sqlTable(u"CAut"_s), sqlTextList(m_opening.tasks)));
            requireAnswer();
            const QStringList tasks = present->texts(0);
            if (tasks.isEmpty())
                error = VarnekLan::GetMessageText(u"ChangedElsewhere"_s);
            // The test for empty is needed because all_of is true for an empty list, and a save
            // for deleted tasks would count as done. If only some are deleted, the others are
            // saved.
            return !tasks.isEmpty() && std::ranges::all_of(tasks, [&](const QString &task) {
                return links::change(responsible, task, m_responsibles.value(task), wanted, &error);
            });
        },
        &error);
}
