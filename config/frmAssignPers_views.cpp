// What the lists and boards show, by machine, area or person.
#include "comm/trace.h"
#include "config/frmAssignPers.h"
#include "core/common/Pieces.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/lists.h"
#include "data/area/links.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/people/rights.h"

using namespace Qt::StringLiterals;

namespace {

// Everything before the first hyphen is the id: "M12-Press" gives "M12", and an entry without a
// hyphen comes back whole. An id that contains a hyphen itself would be cut short.
QString idOf(const QString &entry) {
    return entry.section(u'-', 0, 0);
}

} // namespace

// --- The arrangement

void frmAssignPers::SetView(View view) {
    // Only the arrangement changes here. m_subject and m_assigned keep what they held until
    // UpdateForm runs.
    m_view = view;
    showControls();
}

// The choice is stored on each call, "1" for areas and "0" otherwise, even if it is the one
// already in force.
void frmAssignPers::SetManagement(Management management) {
    m_management = management;
    VarnecPDB::PdbSetValue(u"Opti"_s, u"AssignPersPOA"_s, management == Areas ? u"1"_s : u"0"_s);
    showControls();
}

// The view is asked first: by person, the management plays no part. The result also tells
// showBoard in which list the chosen entry shows the plan instead of the present state.
CardBox *frmAssignPers::board() const {
    return m_view == ByPerson ? cmbPerson : m_management == Areas ? cmbArea : cmbProcess;
}

// The other side of board(): persons are offered for a place, places for a person.
CardBox *frmAssignPers::available() const {
    return m_view == ByProcess ? lstPersonnel : m_management == Areas ? lstAreas : lstProcesses;
}

// Only the areas of a person have a list of their own. The other cases share lstAssigned, which
// therefore holds persons at one time and machines at another.
CardBox *frmAssignPers::assigned() const {
    return m_view == ByPerson && m_management == Areas ? lstAssignedAreas : lstAssigned;
}

// Everything that follows from view, management and purpose.
void frmAssignPers::showControls() {
    const bool byPerson = m_view == ByPerson;
    const bool byAreas = m_management == Areas;
    // Just one of these three stays visible, and none for a task, since a task isn't chosen here.
    for (CardBox *list : {cmbProcess, cmbArea, cmbPerson})
        list->setVisible(!isOfTask() && list == board());
    for (CardBox *list : {lstPersonnel, lstProcesses, lstAreas})
        list->setVisible(list == available());
    for (CardBox *list : {lstAssigned, lstAssignedAreas})
        list->setVisible(list == assigned());
    cmbTeam->setVisible(!byPerson);
    cmbAreaFilter->setVisible(byPerson);
    txtId_Mach->setVisible(isOfTask());
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{lblTeamAssigned, cmbId_TeamAssigned})
        control->setVisible(!byPerson && !isOfTask());
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{lblByProcess, lblByPerson, lblProcMng,
                                                                   lblAreaMng, txtInOutPct, lblInOutPercent})
        control->setVisible(!isOfTask());

    const auto caption = [](ui::Label *label, const QString &key) {
        label->setCaption(VarnekLan::TranslateText(key));
    };
    // The task is asked about first, because view and management keep their values while the
    // window serves a task and would give the wrong caption.
    caption(lblId, isOfTask() ? u"lblTask"_s
                   : byPerson ? u"lblPerson"_s
                   : byAreas  ? u"lblLine"_s
                              : u"lblMach"_s);
    caption(lblOrigin, !byPerson ? u"lblAvailablePersons"_s
                       : byAreas ? u"lblAvailableAreas"_s
                                 : u"lblAvailableProcesses"_s);
    caption(lblGroupFilter, byPerson ? u"lblLine"_s : u"lblTeam"_s);

    // All four are set each time, so that of each pair exactly one is chosen.
    for (const auto &[button, isChosen] : {std::pair{lblByProcess, !byPerson},
                                           {lblByPerson, byPerson},
                                           {lblProcMng, !byAreas},
                                           {lblAreaMng, byAreas}}) {
        button->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
        modGUI_Uti::SetContrastForeColor(button);
        button->setChosen(isChosen);
    }
    // Who answers for a task takes the place of the machines.
    arrange(layout::layers({isOfTask() ? layout::at(320, 218, 656, 370, layout::placed(lstAssigned))
                                       : layout::at(808, 164, 168, 424, layout::placed(lstAssigned))}));
    // It comes last because the kind of lstAssigned depends on the view and the purpose just
    // shown.
    EnableDisableOperation();
}

// Moving is barred in one case only: no task, and a plan box that is both enabled and ticked. A
// box that is ticked but disabled doesn't bar it.
bool frmAssignPers::mayMove() const {
    return isOfTask() || !chkPlan->enabled() || !chkPlan->isTicked();
}

void frmAssignPers::EnableDisableOperation() {
    const bool mayMove = this->mayMove();
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{cmdInsert, cmdDelete, txtInOutPct, lblInOutPercent})
        control->setEnabled(mayMove);
    // Unlike in mayMove, it doesn't matter here whether the box is enabled. Ticked and disabled,
    // it shows the due date and still lets persons be moved.
    const bool isPlan = chkPlan->isTicked() && !isOfTask();
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{lblDateTime(1), txtDueDate, txtDueTime})
        control->setVisible(isPlan);
    cmbId_TeamAssigned->setEnabled(txtDate->enabled() && !isPlan); // teams have no plan
    for (CardBox *list : {cmbProcess, cmbArea, cmbPerson, lstAssigned, lstAssignedAreas})
        list->setPlanned(isPlan);
    // Without the right to move, the lists get 0 in place of the icon, so that they offer no more
    // than the disabled buttons do.
    const int in = mayMove ? IC_Insert : 0;
    const int out = mayMove ? IC_Close : 0;
    lstPersonnel->setKind(CardBox::People, 2, in);
    lstProcesses->setKind(CardBox::Places, 2, in);
    lstAreas->setKind(CardBox::Places, 2, in);
    // This list changes between places and persons, so its kind has to be set again whenever the
    // view changes.
    lstAssigned->setKind(m_view == ByPerson ? CardBox::Places : CardBox::People, isOfTask() ? 3 : 1, out);
    lstAssignedAreas->setKind(CardBox::Places, 1, out);
}

// --- Who is there

void frmAssignPers::UpdateForm() {
    const VarnekCom::ProcedureTrace trace(u"UpdateForm"_s);
    // The flag is up for the whole method, and so also while the methods called below fill their
    // lists.
    const ScopedValue updating(BolUpdating, true);
    // While the window follows the present, the moment is renewed before m_subject takes it over.
    // Otherwise m_stamp stays as it was set.
    if (m_isNow) {
        m_stamp = moment();
        setMoment();
    }
    // The reading methods below take moment, plan and machines from m_subject, so it has to be
    // complete before readAssigned.
    m_subject = {.view = m_view, .management = m_management, .stamp = m_stamp, .plan = chkPlan->isTicked()};
    m_subject.id = m_view == ByPerson ? m_person : m_management == Areas ? m_area : m_machine;
    // By person, the machines stay empty. They also do with no machine chosen, because splitting
    // an empty text would give a list with one empty id rather than an empty list. "M1,M2" gives
    // two machines.
    if (m_view == ByProcess && m_management == Areas)
        m_subject.machines = m_machinesOfAreas.value(m_area);
    else if (m_view == ByProcess && !m_machine.isEmpty())
        m_subject.machines = m_machine.split(u',');
    // showAssigned chooses the former text again after filling the list. The choice is dropped
    // first, so that it isn't carried over to another subject.
    assigned()->setListIndex(-1);
    readAssigned();
    // Taken right after the reading that it is about, but reported only at the end, when the lists
    // have been filled.
    const bool isKnown = wasAnswered();
    // Both end in showTicks, which compares with m_assigned, so neither may run before
    // readAssigned.
    m_view == ByPerson ? LoadProcesses() : MyLoadPersons();
    showAssigned();
    if (!isOfTask())
        readBoard();
    if (!isKnown)
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
}

// m_stored keeps what was read; m_assigned starts as its copy and is what the lists, ticks and
// teams are built from. A team is read only for places without a plan; in the other cases
// m_storedTeam is empty.
void frmAssignPers::readAssigned() {
    m_stored = isOfTask() ? responsibles() : m_view == ByPerson ? placesOfPerson() : personsThere();
    m_assigned = m_stored;
    m_storedTeam = m_view == ByProcess && !isOfTask() && !m_subject.plan
                       ? Tste::TeamOfMachines(m_subject.machines, m_subject.stamp)
                       : QString();
}

// Each task keeps its own persons in m_responsibles, while the list shows their union. With P1 and
// P2 on one task and P2 and P3 on another, three entries come out.
QList<frmAssignPers::Entry> frmAssignPers::responsibles() {
    QStringList persons;
    m_responsibles.clear();
    for (const QString &task : std::as_const(m_opening.tasks))
        persons += m_responsibles[task] = links::secondsOf({u"CAuP"_s, u"Id_Task"_s, u"Id_Pers"_s}, task);
    persons.removeDuplicates();
    QList<Entry> entries;
    // Texts and ids are paired by position below, so the call that turns ids into names must keep
    // their number and order.
    QStringList texts = persons;
    CurrentPerson().AddNameAndLastNameToList(texts);
    for (qsizetype i = 0; i < persons.size(); ++i)
        entries << Entry{persons[i], texts[i]};
    return entries;
}

// In an area only who is on all of its machines. Who can't be seen is left alone.
QList<frmAssignPers::Entry> frmAssignPers::personsThere() const {
    // Without areas there must be exactly one machine. For none or for several chosen together the
    // list stays empty.
    if (m_management == Processes && m_subject.machines.size() != 1)
        return {};
    Tspe sheet;
    sheet.Plan = m_subject.plan;
    QMap<QString, Entry> everywhere;
    // The first machine fills the map, and each further one removes whom it lacks. Say M1 has P1
    // at 1 and P2 at 0.5, and M2 has only P1 at 0.5: P2 goes, and P1 stays with the share 1 of the
    // first machine, marked as mixed.
    for (qsizetype i = 0; i < m_subject.machines.size(); ++i) {
        QStringList persons;
        QList<float> shares;
        sheet.ProcessActPersonsWithInOutPct(m_subject.machines[i], m_subject.stamp, persons, shares);
        for (qsizetype one = 0; i == 0 && one < persons.size(); ++one)
            everywhere.insert(persons[one], {.id = persons[one], .share = shares[one]});
        // keys() returns a list of its own, so entries can be removed from the map inside the
        // loop.
        for (const QString &person : everywhere.keys()) {
            const qsizetype at = persons.indexOf(person);
            if (at < 0)
                everywhere.remove(person);
            else if (everywhere[person].share != shares[at])
                everywhere[person].isMixed = true;
        }
    }
    // The keys come in the order in which the map is walked below, so the number of entries
    // collected so far is the index of the next text.
    QStringList texts = everywhere.keys();
    CurrentPerson().AddNameAndLastNameToList(texts);
    QList<Entry> entries;
    for (Entry entry : std::as_const(everywhere)) {
        entry.text = texts[entries.size()];
        entries << entry;
    }
    // This can't move into the loop above: leaving out an entry there would shift the index and
    // give those after it the wrong names.
    entries.removeIf([](const Entry &entry) { return !entry.text.contains(u'-'); });
    return entries;
}

QList<frmAssignPers::Entry> frmAssignPers::placesOfPerson() const {
    Tspe sheet;
    sheet.Plan = m_subject.plan;
    QList<float> shares;
    const QStringList machines = sheet.PersonActProcesses(m_person, m_subject.stamp, m_machines, shares);
    QList<Entry> entries;
    // For a machine that the person isn't on, indexOf gives -1 and value then gives a share of 0.
    const auto shareOn = [&](const QString &machine) { return shares.value(machines.indexOf(machine)); };
    if (m_management == Processes) {
        // Walking through the full list keeps its order and texts. A machine that isn't in
        // cmbProcess is left out, even if the person is on it.
        for (int i = 0; i < cmbProcess->listCount(); ++i) {
            const QString id = idOf(cmbProcess->list(i));
            if (machines.contains(id))
                entries << Entry{id, cmbProcess->list(i), shareOn(id)};
        }
        return entries;
    }
    for (int i = 0; i < cmbArea->listCount(); ++i) {
        Entry entry{idOf(cmbArea->list(i)), cmbArea->list(i)};
        const QStringList inArea = m_machinesOfAreas.value(entry.id);
        // An area counts only if the person is on all of its machines. Without the first test an
        // area with no machines would pass too, as all_of is true for an empty list.
        if (inArea.isEmpty() ||
            !std::ranges::all_of(inArea, [&](const QString &machine) { return machines.contains(machine); }))
            continue;
        entry.share = shareOn(inArea.first());
        // The share shown is that of the first machine. With shares of 1, 1 and 0.5 the entry
        // carries 1 and is marked as mixed, so that shareText shows no number.
        entry.isMixed = std::ranges::any_of(
            inArea, [&](const QString &machine) { return shareOn(machine) != entry.share; });
        if (entry.share > 0)
            entries << entry;
    }
    return entries;
}

bool frmAssignPers::has(const QList<Entry> &entries, const QString &id) {
    return std::ranges::find(entries, id, &Entry::id) != entries.end();
}

// A share is a fraction of one: 0.5 is formatted as 50 per cent. Mixed shares have no single
// number and get a tilde instead.
QString frmAssignPers::shareText(const Entry &entry) {
    if (entry.isMixed)
        return u"[~%]"_s;
    return u'[' + Regional::SafeFormatNumber(double(entry.share) * 100, 2, {.groupDigits = true}) + u"%]"_s;
}

void frmAssignPers::showAssigned() {
    const ScopedValue updating(BolUpdating, true);
    CardBox *list = assigned();
    // clear() would lose the choice, so its text is kept and set again below.
    const QString chosen = list->text();
    list->clear();
    for (const Entry &entry : std::as_const(m_assigned)) {
        list->addItem(entry.text);
        list->setDetail(entry.id, isOfTask() ? QString() : shareText(entry));
    }
    list->setText(chosen);
    // With nothing chosen, the field goes back to the share that was typed, rather than keeping
    // that of an entry that has gone.
    if (list->listIndex() < 0)
        txtInOutPct->setText(m_typedShare);
    const QString title = m_view == ByProcess     ? m_subject.id
                          : m_management == Areas ? VarnekLan::TranslateText(u"lblLines"_s)
                                                  : VarnekLan::TranslateText(u"lblProcesses"_s);
    lblDestination->setCaption(isOfTask() ? QString() : title);
    LoadTeams();
    showTicks();
}

// Since it goes on to showBoard, one call brings both the ticks and the board in line with
// m_assigned.
void frmAssignPers::showTicks() {
    CardBox *list = available();
    for (int i = 0; i < list->listCount(); ++i) {
        const QString id = idOf(list->list(i));
        list->setTicked(id, has(m_assigned, id));
    }
    showBoard();
}

// --- Who or what can be put there

// Persons who may work on all machines that it is about.
void frmAssignPers::MyLoadPersons() {
    const VarnekCom::ProcedureTrace trace(u"MyLoadPersons"_s);
    const ScopedValue updating(BolUpdating, true);
    const QString filter = txtFilter->text();
    // For a task the machines come from the opening and not from m_subject. There may be none;
    // then all_of below is true and no person is left out on their account.
    QStringList machines = m_subject.machines;
    if (isOfTask())
        machines = m_opening.machine.split(u',', Qt::SkipEmptyParts);
    // Index 0 stands for no filter, so the teams are shifted by one: index 3 reads m_teams[2]. The
    // fourth field between tabs holds the ids of the members, separated by commas.
    const int team = cmbTeam->listIndex();
    const QStringList members =
        team > 0 ? m_teams.value(team - 1).section(u'\t', 3, 3).split(u',') : QStringList();
    lstPersonnel->clear();
    for (const QString &person : std::as_const(m_persons)) {
        const QStringList own = m_machinesOf.value(idOf(person));
        const bool mayWorkThere =
            std::ranges::all_of(machines, [&](const QString &machine) { return own.contains(machine); });
        // All three conditions must hold: the right machines, the chosen team and the words of the
        // filter.
        if (mayWorkThere && (team <= 0 || members.contains(idOf(person))) &&
            Pieces::StrIncludesWords(person, false, {filter}))
            lstPersonnel->addItem(person);
    }
    VarnekUti::SelectCodeItem(CurrentPerson().Id, lstPersonnel, false);
    showTicks();
}

// Where the window was opened from is chosen: people mostly come to work there.
void frmAssignPers::LoadProcesses() {
    const ScopedValue updating(BolUpdating, true);
    const QString filter = txtFilter->text();
    // With the first entry or nothing chosen the area stays empty, which lets everything through.
    const QString area = cmbAreaFilter->listIndex() > 0 ? idOf(cmbAreaFilter->text()) : QString();
    // Copies from the full lists of the board, so cmbProcess and cmbArea must have been filled
    // before.
    const auto fill = [&](CardBox *list, const CardBox *all, const auto &isIn) {
        list->clear();
        for (int i = 0; i < all->listCount(); ++i) {
            if ((area.isEmpty() || isIn(idOf(all->list(i)))) &&
                Pieces::StrIncludesWords(all->list(i), false, {filter}))
                list->addItem(all->list(i));
        }
    };
    fill(lstProcesses, cmbProcess,
         [&](const QString &machine) { return m_machinesOfAreas.value(area).contains(machine); });
    // Machines are filtered by belonging to the area, but areas by being it, so with a filter at
    // most the chosen one remains.
    fill(lstAreas, cmbArea, [&](const QString &id) { return id == area; });
    VarnekUti::SelectCodeItem(m_machine, lstProcesses, false);
    VarnekUti::SelectCodeItem(m_area, lstAreas, false);
    showTicks();
}

// Those of the persons there; all while nobody is. What somebody has chosen stays chosen.
void frmAssignPers::LoadTeams() {
    const ScopedValue updating(BolUpdating, true);
    constexpr int noTeam = 0;
    // While changes are pending, the index from before the refill counts: above 0 a team was
    // chosen, 0 means deliberately none. At -1, and without pending changes, the stored team is
    // taken.
    const int former = isPending() ? cmbId_TeamAssigned->listIndex() : -1;
    const QString chosen = former < 0 ? m_storedTeam : idOf(cmbId_TeamAssigned->text());
    cmbId_TeamAssigned->clear();
    cmbId_TeamAssigned->addItem({});
    for (const QString &team : std::as_const(m_teams)) {
        const QStringList members = team.section(u'\t', 3, 3).split(u',');
        const bool hasMember = std::ranges::any_of(
            m_assigned, [&](const Entry &entry) { return members.contains(entry.id, Qt::CaseInsensitive); });
        // Id and name are joined by a hyphen so that idOf can get the id back from the chosen
        // text.
        if (m_assigned.isEmpty() || hasMember)
            cmbId_TeamAssigned->addItem(team.section(u'\t', 0, 0) + u'-' + team.section(u'\t', 1, 1));
    }
    VarnekUti::SelectCodeItem(chosen, cmbId_TeamAssigned, false);
    // The empty line has no id to look for, so it is chosen by its position. Otherwise a
    // deliberate choice of no team could be lost in the refill.
    if (former == noTeam)
        cmbId_TeamAssigned->setListIndex(noTeam);
}

// --- The board: everybody's place at a glance

void frmAssignPers::readBoard() {
    // The question works on copies and has no access to the form; only the second function, which
    // gets the answer, touches its fields.
    m_reader.ask(
        [stamp = moment(), isPlan = m_subject.plan, machines = m_machines] {
            Tspe sheet;
            sheet.Plan = isPlan;
            auto present = sheet.PersonsOfMachines(stamp, machines);
            requireAnswer();
            return present;
        },
        [this](const QHash<QString, QStringList> &present) {
            // Compared before m_present is overwritten, since afterwards the difference couldn't
            // be seen any more.
            const bool isOther = concerned(present) != concerned(m_present);
            m_present = present;
            // What somebody has changed but not saved must not be replaced by a fresh reading.
            // Then, or if nothing changed for the chosen subject, only the board is drawn.
            if (!isOther || isPending())
                return showBoard();
            m_subject.stamp = moment();
            readAssigned();
            showAssigned();
        });
}

// What it says about the place or person that is chosen.
QStringList frmAssignPers::concerned(const QHash<QString, QStringList> &present) const {
    // A flat list made for comparing. With A and B on M1 and A on M2, person A gives M1, M2, and
    // the place M1 gives M1, A, B. Order counts: the same persons in another order are taken as a
    // change.
    QStringList found;
    for (const QString &machine : m_view == ByPerson ? m_machines : m_subject.machines) {
        const QStringList persons = present.value(machine);
        if (m_view == ByProcess || persons.contains(m_person))
            found << machine << (m_view == ByProcess ? persons : QStringList());
    }
    return found;
}

void frmAssignPers::showBoard() {
    if (isOfTask())
        return;
    // The chosen place shows what is to be.
    QStringList planned;
    // Built from m_assigned, so moves that aren't saved yet show at once. A full share adds
    // nothing to the name, 0.5 adds 50 per cent, and mixed shares add a tilde.
    for (const Entry &entry : std::as_const(m_assigned))
        planned << (m_view == ByPerson ? entry.id : m_names.value(entry.id, entry.id)) +
                       (entry.isMixed ? u" ~ %"_s
                        : entry.share == 1
                            ? QString()
                            : u"  "_s + VarnekUtiCommon::FieldToText(entry.share * 100) + u" %"_s);
    // Turns m_present round, from the persons of each machine to the machines of each person, in
    // the order of m_machines.
    QHash<QString, QStringList> places; // by person
    for (const QString &machine : std::as_const(m_machines)) {
        for (const QString &person : m_present.value(machine))
            places[person] << machine;
    }
    // Whoever is on the first machine is kept only if found on all the others. With A and B on M1
    // and B and C on M2, the area shows just B.
    const auto crewOf = [&](const QStringList &machines) {
        QStringList names;
        for (const QString &person : m_present.value(machines.value(0))) {
            if (std::ranges::all_of(machines, [&](const QString &machine) {
                    return m_present.value(machine).contains(person);
                }))
                names << m_names.value(person, person);
        }
        return names;
    };
    const auto show = [&](CardBox *list, const auto &detailOf, const QString &separator) {
        for (int i = 0; i < list->listCount(); ++i) {
            const QString id = idOf(list->list(i));
            // Asking for the list as well as the id keeps the plan out of the other lists, which
            // go on showing what is present.
            const bool isChosen = list == board() && id == m_subject.id;
            list->setDetail(id, (isChosen ? planned : detailOf(id)).join(separator));
        }
    };
    const auto placesOf = [&](const QString &person) { return places.value(person); };
    show(
        cmbProcess, [&](const QString &machine) { return crewOf({machine}); }, u"\n"_s);
    show(
        cmbArea, [&](const QString &area) { return crewOf(m_machinesOfAreas.value(area)); }, u"\n"_s);
    show(cmbPerson, placesOf, u", "_s);
    show(lstPersonnel, placesOf, u", "_s);
}
