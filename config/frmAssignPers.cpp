/*
 * Assigns persons to machines or areas, seen from the place or from the person, from a chosen
 * moment on. ShowIt() takes over the Opening, fills the lists, chooses place and person, and
 * enables what the roles allow. BolUpdating is set meanwhile, so that the handlers don't take the
 * filling for input. Pending changes are stored by Apply or Accept through SaveChanges(); changing
 * the page or closing asks about them first. m_view and m_management say which of the views is
 * shown.
 */
#include "config/frmAssignPers.h"
#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "app/screens.h"
#include "comm/trace.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/PlantChanges.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/formSize.h"
#include "core/ui/lists.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/PeMa.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "data/people/Team.h"

using namespace Qt::StringLiterals;

namespace {

QStringList idsOf(const QStringList &entries) {
    QStringList ids;
    for (const QString &entry : entries)
        ids << entry.section(u'-', 0, 0);
    return ids;
}

} // namespace

frmAssignPers::frmAssignPers() : Window(u"frmAssignPers"_s) {
    describe();
    connectControls();
    connectMoment();
}

void frmAssignPers::plugIn() {
    // Others open this window through the function that is stored here, so plugIn() must have run
    // before they call it.
    screens().assignPersons = [](const ShowRequest &request, const QString &area, bool plan) {
        the<frmAssignPers>().ShowIt(request.returnTo, {.purpose = plan ? Opening::Planning : Opening::ClockIn,
                                                       .area = area,
                                                       .machine = request.machine,
                                                       .from = request.from,
                                                       .to = request.to});
        return true;
    };
}

void frmAssignPers::describe() {
    using namespace layout;
    const auto page = [](TarskButton *&button, const char *name) {
        return layout::button(button, name, IC_None, 108)
            .height(44)
            .letters(9.75, QFont::Medium)
            .with([](ui::Widget &made) { made.setFocusPolicy(Qt::NoFocus); });
    };
    const auto unlabelled = [](Item item) { return column({space(), std::move(item)}); };
    const auto tall = [](Item item) { return item.height(stretch); };

    const Item head =
        row({label(lblTitle, "lblTitle").key(u"AssignPers"_s).height(48).letters(18, QFont::DemiBold),
             row({page(lblByProcess, "lblByProcess"), page(lblByPerson, "lblByPerson"), space(8),
                  page(lblProcMng, "lblProcMng"), page(lblAreaMng, "lblAreaMng")})
                 .spacing(4),
             space(8), headerIcons(u"AssignPers.html"_s)});
    const Item available = column({
        row({column({layers({label(lblGroupFilter, "lblGroupFilter").key(u"lblTeam"_s),
                             label(lblTeam, "lblTeam").hidden()})
                         .height(20),
                     layers({combo(cmbTeam, "cmbTeam"), combo(cmbAreaFilter, "cmbAreaFilter").hidden()})
                         .height(44)})
                 .spacing(4),
             field(label(lblFilter, "lblFilter"), text(txtFilter, "txtFilter")).width(120)})
            .height(68),
        label(lblOrigin, "lblOrigin", 20).key(u"lblAvailablePersons"_s),
        layers({widget(lstPersonnel, "lstPersonnel"), widget(lstProcesses, "lstProcesses").hidden(),
                widget(lstAreas, "lstAreas").hidden()}),
    });
    const Item moment = row({
        field(label(lblDateTime, 0, "lblDateTime").key(u"lblSince"_s), text(txtDate, "txtDate")).width(116),
        unlabelled(text(txtTime, "txtTime")).width(96),
        unlabelled(check(chkPlan, "chkPlan")).width(176),
        field(label(lblDateTime, 1, "lblDateTime").key(u"lblTo"_s).hidden(),
              text(txtDueDate, "txtDueDate").hidden())
            .width(116),
        unlabelled(text(txtDueTime, "txtDueTime").hidden()).width(96),
        space(),
    });
    const Item board = column({
        label(lblId, "lblId", 20).key(u"lblMach"_s),
        layers({column({text(txtId_Mach, "txtId_Mach").hidden(), space()}),
                widget(cmbProcess, "cmbProcess").height(stretch),
                widget(cmbArea, "cmbArea").height(stretch).hidden(),
                widget(cmbPerson, "cmbPerson").height(stretch).hidden()})
            .height(stretch),
    });
    const Item assigned = column({
        label(lblDestination, "lblDestination", 20).key({}),
        layers({widget(lstAssigned, "lstAssigned"), widget(lstAssignedAreas, "lstAssignedAreas").hidden()}),
        button(cmdDelete, "cmdDelete", IC_Logout, 44).key(u"cmdTakeOut"_s),
    });
    const Item share =
        column({space(),
                row({text(txtInOutPct, "txtInOutPct"),
                     label(lblInOutPercent, "lblInOutPercent", 16).key({}).height(44).letters(12)})
                    .spacing(4)
                    .height(44),
                space()});
    const Item foot =
        row({
                row({tall(button(cmdClose, "cmdClose", IC_Close, 96)), space(), Item(share).width(80),
                     tall(button(cmdInsert, "cmdInsert", IC_Insert, 88))})
                    .width(304),
                row({tall(button(cmdApply, "cmdApply", IC_Save, stretch)),
                     tall(button(cmdAccept, "cmdAccept", IC_Accept, stretch))}),
                field(label(lblTeamAssigned, "lblTeamAssigned"),
                      combo(cmbId_TeamAssigned, "cmbId_TeamAssigned"))
                    .width(168),
            })
            .spacing(16);
    // The parts above are constants; Item(...) makes a copy whose size can be set here.
    build(
        column({Item(head).height(48),
                row({Item(available).width(304),
                     column({Item(moment).height(68), row({board, Item(assigned).width(168)}).spacing(16)})})
                    .spacing(16)
                    .height(stretch),
                Item(foot).height(68)})
            .spacing(12));
    // The layout fills the pointers to the controls, so everything that uses them comes after
    // build().
    lblInOutPercent->setCaption(u"%"_s);
    txtId_Mach->setEnabled(false);
    for (CardBox *list : {lstPersonnel, lstProcesses, lstAreas, lstAssigned, lstAssignedAreas})
        list->setCardHeight(38, 48); // two dozen persons without scrolling
    lstPersonnel->setFadesPlaced(true);
}

// --- What the controls do

void frmAssignPers::connectControls() {
    const auto pressed = [this](ui::Widget *control, auto action) {
        connect(control, &ui::Widget::clicked, this, action);
    };
    // What the four page buttons have in common: whoever doesn't settle the pending changes stays
    // on the page. The flag holds to the end of the handler, so neither show() nor UpdateForm()
    // sets off the handlers of the lists.
    const auto page = [&](TarskButton *button, auto show) {
        pressed(button, [this, show] {
            if (!AskSavePending())
                return;
            const ui::WaitCursor wait(this);
            const ScopedValue updating(BolUpdating, true);
            // Emptied under the flag, otherwise the changed handler of the filter would load a
            // list for the view that is about to go.
            txtFilter->setText({});
            show();
            UpdateForm();
            board()->setFocus();
        });
    };
    const auto choose = [this](View view) {
        // cmbPerson is enabled only for those who assign others. Their choice is remembered for
        // the next opening; the rest start by person anyway.
        if (cmbPerson->enabled())
            m_chosenView = view;
        SetView(view);
    };
    page(lblByProcess, [choose] { choose(ByProcess); });
    page(lblByPerson, [choose] { choose(ByPerson); });
    page(lblProcMng, [this] { SetManagement(Processes); });
    page(lblAreaMng, [this] { SetManagement(Areas); });
    pressed(cmbProcess, [this] { chosen(cmbProcess, m_machine); });
    pressed(cmbArea, [this] { chosen(cmbArea, m_area); });
    pressed(cmbPerson, [this] { chosen(cmbPerson, m_person); });
    pressed(cmbTeam, [this] {
        if (!BolUpdating)
            MyLoadPersons();
    });
    pressed(cmbAreaFilter, [this] {
        if (!BolUpdating)
            LoadProcesses();
    });
    pressed(cmbId_TeamAssigned, [this] {
        if (!BolUpdating)
            setPending(true);
    });
    modGUI_Uti::ConnectEntry(txtFilter, u"lblFilter"_s, {.type = VarnekUtiCommon::FreeTextValue});
    connect(txtFilter, &ui::TextBox::changed, this, [this] {
        // Seen from a person the places are on offer, so the filter narrows these; otherwise it
        // narrows the persons.
        if (!BolUpdating)
            m_view == ByPerson ? LoadProcesses() : MyLoadPersons();
    });

    modGUI_Uti::ConnectEntry(txtInOutPct, u"AssignmentPercentage"_s, {.type = VarnekUtiCommon::NumberValue});
    connect(txtInOutPct, &ui::TextBox::changed, this, [this] {
        // Takes only what somebody typed. The share that a press on an assigned entry writes into
        // the box comes under the flag and leaves m_typedShare as it was.
        if (!BolUpdating)
            m_typedShare = txtInOutPct->text();
    });
    pressed(cmdInsert, [this] { insert(); });
    pressed(cmdDelete, [this] { remove(); });
    for (CardBox *list : {lstPersonnel, lstProcesses, lstAreas})
        connect(list, &ui::Widget::doubleClicked, this, [this] {
            // A double click must not do what the disabled button refuses.
            if (cmdInsert->enabled())
                insert();
        });
    for (CardBox *list : {lstAssigned, lstAssignedAreas}) {
        // Whoever puts the same one in again keeps the share.
        pressed(list, [this, list] {
            // m_assigned has the same order as the list. With nothing chosen the index finds no
            // entry, and the empty id ends the handler.
            const Entry entry = m_assigned.value(list->listIndex());
            if (BolUpdating || isOfTask() || entry.id.isEmpty() || entry.isMixed)
                return;
            const ScopedValue updating(BolUpdating, true);
            // The share is stored as a fraction: 0.5 shows as 50.
            txtInOutPct->setText(VarnekUtiCommon::FieldToText(entry.share * 100));
        });
        connect(list, &ui::Widget::doubleClicked, this, [this] {
            if (cmdDelete->enabled())
                remove();
        });
    }
    pressed(cmdApply, [this] {
        // When saving fails the window stays as it is, with the changes still pending.
        if (!SaveChanges())
            return;
        UpdateForm();
        board()->setFocus(); // the next place
    });
    pressed(cmdAccept, [this] {
        if (SaveChanges())
            goBack();
    });
    pressed(cmdClose, [this] { close(); });
    const auto follow = [this] {
        if (visible() && !isOfTask())
            readBoard();
    };
    // A missed change is treated like one that arrived: the board is read again as a whole. A
    // window that is hidden or opened for tasks doesn't follow.
    connect(&plantChanges(), &PlantChanges::changed, this, follow);
    connect(&plantChanges(), &PlantChanges::missed, this, follow);
}

void frmAssignPers::connectMoment() {
    for (ui::TextBox *box : {txtDate, txtDueDate}) {
        connect(box, &ui::Widget::gotFocus, this, [box] { VarnekUti::SelectAllText(box); });
        connect(box, &ui::Widget::mouseReleased, this, [box] { modGUI_Uti::PickDateForControl(box); });
    }
    for (ui::TextBox *box : {txtTime, txtDueTime})
        modGUI_Uti::ConnectEntry(box, u"lblTime"_s, {.type = VarnekUtiCommon::TimeWithSecondsValue});
    for (ui::TextBox *box : {txtDate, txtTime, txtDueDate, txtDueTime}) {
        const bool isDate = box == txtDate || box == txtDueDate;
        // The key goes to FieldFormat before the text changes, and the changed handler below then
        // works on the result.
        connect(box, &ui::Widget::keyPressed, this, [box](int &code) { FieldFormat::OnKeyDown(box, code); });
        connect(box, &ui::TextBox::changed, this, [this, box, isDate] {
            // setMoment() and ShowIt() write into these boxes too, and that must not count as a
            // moment somebody typed.
            if (BolUpdating)
                return;
            FieldFormat::OnChange(*box, isDate ? VarnekUtiCommon::DateValue
                                               : VarnekUtiCommon::TimeWithSecondsValue);
            // A later end may make a beginning right that was refused before.
            if (box == txtDate || box == txtTime || datesAgree())
                momentTyped();
        });
    }
    connect(chkPlan, &ui::Widget::clicked, this, [this] {
        if (!BolUpdating)
            planTicked();
    });
}

// --- Opening and closing

void frmAssignPers::ShowIt(ui::Form *returnTo, const Opening &opening) {
    const VarnekCom::ProcedureTrace trace(u"ShowIt"_s);
    const ui::WaitCursor wait(this);
    {
        // The flag covers the inner block alone: when openFrom() shows the window, it has its
        // former value again and the handlers react to the user.
        const ScopedValue updating(BolUpdating, true);
        setPending(false);
        m_opening = opening;
        setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"AssignPers"_s)));
        m_stamp = opening.from;
        // An opening without a beginning means now. m_stamp and m_isNow are set before moment() is
        // asked, and its answer replaces the empty stamp.
        m_isNow = opening.from.isEmpty();
        m_stamp = moment();
        setMoment();
        txtDueDate->setText(opening.to.isEmpty() ? QString() : Regional::ToDateStd(opening.to, true));
        txtDueTime->setText(opening.to.isEmpty() ? QString() : VarnekUtiCommon::StampToTimeText(opening.to));
        txtFilter->setText({});
        m_typedShare = u"100"_s;
        m_ownTeams.clear();
        m_present.clear();
        txtId_Mach->setText(opening.tasks.join(u','));
        // What somebody else has chosen would hide the machine, or who is there.
        const bool isAnother = std::exchange(m_user, program().person.Id) != program().person.Id;
        // The exchange has already remembered the new person, so this happens once for each change
        // of user. The same person finds the last view again.
        if (isAnother) {
            m_chosenView = ByProcess;
            chkPlan->setValue(ui::CheckClear);
        }
        if (opening.purpose == Opening::Planning)
            chkPlan->setValue(ui::CheckTicked);
        // The order matters: places are chosen from filled lists, choosePersons() settles m_view
        // and enableByRoles() settles m_management, and only then are the controls shown.
        fillLists();
        choosePlaces();
        choosePersons();
        enableByRoles();
        showControls();
        UpdateForm();
    }
    openFrom(returnTo);
}

void frmAssignPers::fillLists() {
    const auto fill = [](auto *list, const QStringList &items) {
        list->clear();
        list->addItems(items);
    };
    const QString all = VarnekLan::TranslateText(u"All"_s);
    m_teams = Team::Load();
    // The word for all comes first, so that index 0 stands for no filter by team.
    fill(cmbTeam, {all});
    VarnekUti::FillListFromRows(m_teams, cmbTeam);
    cmbTeam->setListIndex(0);

    m_persons = CurrentPerson().LoadId_NameAndLastName(true);
    m_names.clear();
    for (const QString &person : std::as_const(m_persons))
        m_names.insert(person.section(u'-', 0, 0), person.section(u'-', 1));
    m_machinesOf = PeMa::MachinesByPerson();
    const QStringList machines =
        Mach::LoadFiltered({}, {.addDescription = true, .inDepth = true, .ignoreLineAndLoadAll = true});
    m_machines = idsOf(machines);
    fill(cmbProcess, machines);
    fill(lstProcesses, machines);

    fill(cmbArea, {});
    VarnekUti::FillListFromRows(CurrentPerson().LineSet, cmbArea);
    fill(lstAreas, {});
    fill(cmbAreaFilter, {all});
    for (int i = 0; i < cmbArea->listCount(); ++i) {
        // An area has the same index in lstAreas as in cmbArea, but one more in cmbAreaFilter,
        // where the word for all is at 0: area 2 is at 3 there.
        lstAreas->addItem(cmbArea->list(i));
        cmbAreaFilter->addItem(cmbArea->list(i));
    }
    // Needs both m_machines and the entries of cmbArea, so it can't come earlier.
    readAreas();
    cmbAreaFilter->setListIndex(0);

    // Up to four places get two columns, more get three.
    const auto columnsFor = [](int places) { return places <= 4 ? 2 : 3; };
    cmbProcess->setKind(CardBox::Places, columnsFor(cmbProcess->listCount()));
    cmbArea->setKind(CardBox::Places, columnsFor(cmbArea->listCount()));
}

// With the machines of two levels below, as other lists.
void frmAssignPers::readAreas() {
    const auto machines = LiMa::Machines();
    const auto below = LiLi::Children();
    m_machinesOfAreas.clear();
    for (int i = 0; i < cmbArea->listCount(); ++i) {
        const QString area = cmbArea->list(i).section(u'-', 0, 0);
        QStringList areas{area};
        for (int level = 0; level < 2; ++level) {
            // Goes through a copy, because the list grows inside the loop. With A above B above C
            // above D, the first round gives A,B and the second adds B again and C; D is too deep.
            // The repeated B does no harm, since the machines are collected in a set.
            for (const QString &parent : QStringList(areas))
                areas << below.value(parent.toUpper());
        }
        QSet<QString> inside;
        for (const QString &one : std::as_const(areas)) {
            for (const LiMa &relation : machines.value(one.toUpper()))
                inside << relation.Id_Mach;
        }
        // Filtering m_machines keeps its order and leaves out machines that the list doesn't have.
        // An area without machines still gets an entry, an empty one.
        std::ranges::copy_if(m_machines, std::back_inserter(m_machinesOfAreas[area]),
                             [&](const QString &machine) { return inside.contains(machine); });
    }
}

// The first one, when none is wanted.
void frmAssignPers::choosePlaces() {
    const auto choose = [](CardBox *list, const QString &wanted, QString &known) {
        // The wanted id is kept even if the list doesn't have it. Only an empty wish takes the
        // first entry and reads the id from its text.
        known = wanted;
        VarnekUti::SelectCodeItem(wanted, list, false);
        if (!wanted.isEmpty())
            return;
        list->setListIndex(0);
        known = list->text().section(u'-', 0, 0);
    };
    choose(cmbProcess, m_opening.machine, m_machine);
    choose(cmbArea, m_opening.area, m_area);
    // A wanted area that isn't in the list gives way to the first one. For machines there is no
    // such step: m_machine keeps the wanted id.
    if (cmbArea->listIndex() < 0) {
        cmbArea->setListIndex(0);
        m_area = cmbArea->text().section(u'-', 0, 0);
    }
}

// Who may not assign others sees only where they are themselves.
void frmAssignPers::choosePersons() {
    const Pers &person = CurrentPerson();
    const bool assignsOthers = person.HasRole(Pers::ExceedsOperatorLimit);
    cmbPerson->clear();
    // The single entry has the same form as those of m_persons, id and name with a hyphen between,
    // because the id is cut out at the hyphen.
    cmbPerson->addItems(assignsOthers ? m_persons : QStringList(person.Id + u'-' + person.PublicName()));
    cmbPerson->setKind(CardBox::People, 3);
    VarnekUti::SelectCodeItem(person.Id, cmbPerson, false);
    m_person = person.Id;
    // Tasks come first: they are always seen by process, whatever the role. Then those who assign
    // others get their last view, and the rest see themselves.
    m_view = isOfTask() ? ByProcess : assignsOthers ? m_chosenView : ByPerson;
}

void frmAssignPers::enableByRoles() {
    const Pers &person = CurrentPerson();
    const bool hasAreas = program().options->AllowInOutByArea;
    // Starting with areas takes both the option that allows them and the stored setting 1. For
    // tasks it is machines in any case.
    const bool byAreas = hasAreas && VarnecPDB::PdbGetValue(u"Opti"_s, u"AssignPersPOA"_s) == u"1";
    m_management = byAreas && !isOfTask() ? Areas : Processes;
    const bool assignsOthers = person.HasRole(Pers::ExceedsOperatorLimit);
    lblByProcess->setEnabled(assignsOthers);
    cmbPerson->setEnabled(assignsOthers);
    // Depends on a role of its own: somebody may assign others and still not have this page.
    lblByPerson->setEnabled(person.HasRole(Pers::WorksOnSeveralMachines));
    lblAreaMng->setEnabled(hasAreas);
    const bool choosesMoment = person.HasRole(Pers::WorksOutsideShift) && !isOfTask();
    for (ui::TextBox *entry : {txtDate, txtTime})
        entry->setEnabled(choosesMoment);
    // An opening for planning has ticked the mark already, and it stays locked so that nobody
    // turns the plan into a clock-in.
    chkPlan->setEnabled(m_opening.purpose == Opening::ClockIn);
}

void frmAssignPers::close() {
    // Asks only when something is pending, and any answer but Yes keeps the window open with its
    // changes.
    if (isPending() && VarnekLan::ShowMessage(u"6"_s) != VarnekLan::Yes)
        return;
    setPending(false);
    goBack();
}
