/*
 * Lets the user tick areas in a tree and stores the ticks in one of three ways, which m_choice
 * decides: a machine goes into areas, an area goes below others, or the content of an area goes
 * into another one. ShowIt keeps the choice, fills the tree without the unsuitable areas and ticks
 * the assigned ones. accept turns the ticks into a modMain::Choice and runs the matching method in
 * a transaction. A failure shows its error and leaves the window open; success refreshes the
 * cached lists and the main window.
 */
#include "app/frmAssignAreas.h"
#include "app/areaDialogs.h"
#include "app/areaTree.h"
#include "app/frmMain.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/ui/formSize.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/Line.h"
#include "data/area/links.h"
#include "data/area/peli.h"
#include "data/area/plantTree.h"
#include "data/listCaches.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "data/recordChanges.h"
#include "data/usersOf.h"

using namespace Qt::StringLiterals;

namespace {

// Stands as the parent of an area that lies below no other. It is no area itself, so granting
// access and updating types skip it.
const QString topLevel = u"*"_s;

// An area below itself would be a circle.
QStringList withAllBelow(const QString &area) {
    // The list is also the queue: children are appended while the loop walks it. A with children B
    // and C, and D below B, gives A, B, C, D. Skipping what is already there ends the loop even if
    // the stored links run in a circle.
    QStringList found{area};
    for (qsizetype i = 0; i < found.size(); ++i) {
        for (const QString &child : LiLi::AllChildren(found[i])) {
            if (!found.contains(child, Qt::CaseInsensitive))
                found << child;
        }
    }
    return found;
}

} // namespace

frmAssignAreas::frmAssignAreas() : Window(u"frmAssignAreas"_s) {
    describe();
    connect(treMain, &ui::Tree::nodeChecked, this, &frmAssignAreas::checked);
    connect(cmdAccept, &TarskButton::clicked, this, &frmAssignAreas::accept);
    connect(cmdCancel, &TarskButton::clicked, this, [this] { goBack(); });
}

void frmAssignAreas::plugIn() {
    screens().assignToAreas = [](ui::Form *returnTo, const Screens::AreaChoice &choice) {
        the<frmAssignAreas>().ShowIt(returnTo, choice);
        return true;
    };
}

void frmAssignAreas::describe() {
    using namespace layout;
    build(
        column({row({label(lblTitle, "lblTitle").key(u"AssignArea"_s).height(48).letters(18, QFont::DemiBold),
                     headerIcons(u"confevents.html"_s)})
                    .height(48),
                label(lblDescription, "lblDescription").key({}).height(28), tree(treMain, "treMain"),
                row({button(cmdCancel, "cmdCancel", IC_Close, 96).height(stretch), space(),
                     button(cmdAccept, "cmdAccept", IC_Accept, 304).height(stretch)})
                    .height(68)})
            .spacing(12));
    iml1 = new ui::ImageList(this);
    iml1->setName(u"iml1"_s);
    treMain->setImageList(iml1);
    treMain->setCheckBoxes(true);
}

// --- Opening

void frmAssignAreas::ShowIt(ui::Form *returnTo, const Screens::AreaChoice &choice) {
    const ui::WaitCursor wait(this);
    // Set before question() and unsuitable() are called, as both read it. accept works from it
    // too.
    m_choice = choice;
    // An empty machine means that an area, or what it holds, is moved.
    const QString title =
        VarnekLan::TranslateText(choice.machine.isEmpty() ? u"mnuAreaMove"_s : u"AssignArea"_s);
    setCaption(modGUI_Uti::WindowCaption(title));
    lblTitle->setCaption(title);
    lblDescription->setCaption(question());
    treMain->clear();
    // Only an area moved as a whole, or moved content made of areas, asks for lines or empty
    // areas. A machine, or moved content made of machines, doesn't.
    modGUI_Uti::FillAreaTree(
        treMain, iml1,
        {.showMachines = false,
         .hideNoArea = true,
         .onlyLinesOrEmptyAreas = choice.machine.isEmpty() &&
                                  (!choice.onlyContents || Line::GetTypeById(choice.area) == Line::OfAreas),
         .excluded = unsuitable().join(u',')},
        modGUI_Uti::ReadAreaTree({}, program().person.Id, program().device.CurrentDeviceId));
    modGUI_Uti::ExpandAllNodes(treMain);
    // Nodes count from 1. An area in several places has several nodes with the same tag, and each
    // gets its tick.
    for (int i = 1; i <= treMain->count(); ++i) {
        ui::TreeNode *node = treMain->item(i);
        node->setChecked(choice.assigned.contains(node->tag(), Qt::CaseInsensitive));
    }
    openFrom(returnTo);
}

QString frmAssignAreas::question() const {
    if (!m_choice.machine.isEmpty())
        return VarnekLan::GetMessageText(
            u"AssignProcessToArea"_s,
            m_choice.machine + u'-' +
                VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + m_choice.machine, u"Desc"_s));
    return VarnekLan::GetMessageText(m_choice.onlyContents ? u"AreaContentMovesTo"_s : u"AreaMovesTo"_s,
                                     m_choice.area + u'-' + Line::GetDescById(m_choice.area));
}

// Areas hold machines or areas, not both.
QStringList frmAssignAreas::unsuitable() const {
    // Neither an area nor its content can go to the area itself or to one below it, so that whole
    // branch is left out.
    QStringList areas = m_choice.area.isEmpty() ? QStringList() : withAllBelow(m_choice.area);
    const bool holdsAreas = m_choice.machine.isEmpty() && Line::GetTypeById(m_choice.area) == Line::OfAreas;
    // Areas with machines can't take areas, so the lines named in LiMa are left out when areas are
    // to be placed. Moved machines may join a line that has some already, and that case skips
    // this.
    if (m_choice.machine.isEmpty() && (holdsAreas || !m_choice.onlyContents)) // lines of others look empty
        areas += columnTexts({.table = u"LiMa"_s, .fields = u"Id_Line"_s}, "Id_Line");
    // The loop below takes onlyContents as a sign of machines. Without this return, content made
    // of areas would lose the areas of areas as targets.
    if (holdsAreas)
        return areas;
    for (const Line &area : record::load<Line>({.table = u"Line"_s})) {
        const bool takesMachines = !m_choice.machine.isEmpty() || m_choice.onlyContents;
        // Machines can't go where areas are, and assigning a single machine also needs the
        // administrator's role in the target. For an area moved as a whole neither test applies,
        // and the loop adds nothing.
        if ((takesMachines && area.eType == Line::OfAreas) ||
            (!m_choice.machine.isEmpty() && !modMain::UserHasLineRole(Pers::Administrator, area.Id)))
            areas << area.Id;
    }
    return areas;
}

// An area that stands in several places is ticked in all of them; contents go to one area only.
void frmAssignAreas::checked(const ui::TreeNode *node) {
    // With onlyContents, ticking B while A is ticked clears A. Unticking clears only the nodes of
    // the same area, so the user may end up with no tick at all.
    for (int i = 1; i <= treMain->count(); ++i) {
        ui::TreeNode *other = treMain->item(i);
        if (other->tag() == node->tag())
            other->setChecked(node->checked());
        else if (m_choice.onlyContents && node->checked())
            other->setChecked(false);
    }
}

// --- Saving

// What the user doesn't see, or others have changed meanwhile, stays as it is.
modMain::Choice frmAssignAreas::chosenAreas() const {
    // offered lists what the tree showed, ticked or not, so that an assigned area which was hidden
    // can be told from one that the user unticked.
    modMain::Choice areas{.before = m_choice.assigned};
    for (int i = 1; i <= treMain->count(); ++i) {
        const ui::TreeNode *node = treMain->item(i);
        // Nodes with the same tag carry the same tick, so the first one speaks for all.
        if (areas.offered.contains(node->tag()))
            continue; // it stands in several places
        areas.offered << node->tag();
        if (node->checked())
            areas.chosen << node->tag();
    }
    return areas;
}

void frmAssignAreas::accept() {
    const modMain::Choice areas = chosenAreas();
    QString error;
    bool isStored = true;
    {
        const ui::WaitCursor wait(this);
        isStored = runInTransaction(
            [&] {
                // The tree may be out of date by now, so the areas to add, the moved area and the
                // machine are checked again, in the same transaction as the changes.
                if (!usersOf::areThere(u"Line"_s, areas.added() << m_choice.area, error) ||
                    !usersOf::areThere(u"Mach"_s, {m_choice.machine}, error))
                    return false;
                if (!m_choice.machine.isEmpty())
                    return AssignProcessToAreas(areas, error);
                if (!m_choice.onlyContents)
                    return MoveAreaToAreas(areas, error);
                // checked clears the other ticks for contents, so the first area is the target.
                // Without a tick nothing is changed, and the window closes as after storing.
                return areas.chosen.isEmpty() || MoveAreaContentToArea(areas.chosen.first(), error);
            },
            &error);
        if (isStored) {
            // Areas and machine lists were read before the change. They have to be renewed before
            // the main window refreshes below.
            modGUI_Uti::ReadAreasAgain({});
            modMain::ClearMachineListCache();
        }
    }
    if (!isStored) {
        VarnekLan::ShowMessage(u"79"_s, error);
        return;
    }
    goBack();
    if (frmMain *main = frmMain::ifLoaded()) {
        // Moved content is found in the target from now on, while a moved area keeps its id. If
        // content was to move but nothing was ticked, place is empty and the main window stays
        // where it is.
        const QString place = m_choice.onlyContents ? areas.chosen.value(0) : m_choice.area;
        if (!place.isEmpty())
            main->FollowArea(m_choice.area, place);
        main->RefreshMe();
    }
}

// Takes the machine out of the removed areas, then puts it into the added ones, and lets its
// orders follow last. The steps are joined by &&, so the first failure stops the rest. Links are
// compared with present, read in this transaction, and not with what the tree showed.
bool frmAssignAreas::AssignProcessToAreas(const modMain::Choice &areas, QString &error) const {
    const QString &machine = m_choice.machine;
    const links::Table relations = links::tableOf<LiMa>();
    const QStringList present = links::firstsOf(relations, machine);
    // Without an answer from the database, present would be empty too, and the machine would seem
    // to be in no area.
    requireAnswer();
    const auto change = [&](const QString &area, const auto &step) {
        // Read before the step, because the update of the types gets the machines that the area
        // held before the change.
        const QStringList machines = LiMa::LoadByLine(area);
        requireAnswer();
        if (!step(area))
            return false;
        Line::AlgAndeTypeUpdateByProcesses(area, machines); // false: there is nothing to compute
        return true;
    };
    const auto takeOut = [&](const QString &area) {
        return links::remove(relations, {area}, {machine}, &error);
    };
    // The false is the flag IsRepresent: a machine added this way doesn't become the one that
    // represents the area.
    const auto putInto = [&](const QString &area) {
        return LiMa::Create(area, machine, false, error) &&
               Line::AccessGrantToProcesses(area, machine, &error);
    };
    // FollowMachine gets the first of these, or an empty text when the user only took areas away.
    const QStringList added = areas.added();
    return std::ranges::all_of(areas.removed(),
                               [&](const QString &area) {
                                   // A link that somebody else has removed meanwhile counts as
                                   // done.
                                   return !present.contains(area, Qt::CaseInsensitive) ||
                                          change(area, takeOut);
                               }) &&
           std::ranges::all_of(added,
                               [&](const QString &area) {
                                   // The same goes for a link that somebody else has made
                                   // meanwhile.
                                   return present.contains(area, Qt::CaseInsensitive) ||
                                          change(area, putInto);
                               }) &&
           sche::FollowMachine(machine, added.value(0), &error);
}

// Writes the parents of the area anew: the added ones and those of the old ones that weren't
// removed. With P and Q before, Q removed and R added, the new parents are R and P. P's link is
// created again as well, because DeleteByLine comes first.
bool frmAssignAreas::MoveAreaToAreas(const modMain::Choice &areas, QString &error) const {
    const QStringList before = LiLi::AllParents(m_choice.area);
    requireAnswer();
    // The members of each area before the change, for the update of the types at the end. After
    // DeleteByLine they could no longer be read like this.
    const auto membersOf = LiLi::AllAreas();
    requireAnswer();
    const QStringList added = areas.added(), removed = areas.removed();
    QStringList parents = added;
    for (const QString &parent : before) {
        // The mark for the top isn't carried over, or an area that gets a parent would stay at the
        // top as well.
        if (parent != topLevel && !removed.contains(parent, Qt::CaseInsensitive) &&
            !added.contains(parent, Qt::CaseInsensitive))
            parents << parent;
    }
    // With P as the only parent and P removed, the area goes back to the top.
    if (parents.isEmpty())
        parents << topLevel;
    if (!LiLi::DeleteByLine(m_choice.area, false, &error))
        return false;
    for (const QString &parent : parents) {
        // Access is granted only below a parent that is new. For a kept one just the link is
        // written again.
        const bool isNew = parent != topLevel && !before.contains(parent, Qt::CaseInsensitive);
        if (!LiLi::Create(parent, m_choice.area) ||
            (isNew && !Line::AccessGrantToAreas(parent, m_choice.area, &error)))
            return false;
    }
    // Removed parents are included, as they have lost a member. Members are looked up under the id
    // in capitals.
    for (const QString &parent : before + added) {
        if (parent != topLevel)
            Line::AlgAndeTypeUpdateByLines(parent, membersOf.value(parent.toUpper()));
    }
    return true;
}

// With its work orders; the emptied area goes.
bool frmAssignAreas::MoveAreaContentToArea(const QString &area, QString &error) const {
    // What is needed from the source is read before Line::Delete. Each list is followed by
    // requireAnswer, so that a failed query doesn't pass for an empty area just before the source
    // is deleted.
    const QString &source = m_choice.area;
    const bool holdsAreas = Line::GetTypeById(source) == Line::OfAreas;
    const QStringList areas = holdsAreas ? LiLi::AllChildren(source) : QStringList();
    requireAnswer();
    const QList<LiMa> machines = record::load<LiMa>({.table = u"LiMa"_s,
                                                     .where = u"Id_Line="_s + sqlText(source),
                                                     .orderBy = u"IsRepresent DESC,Id_Mach"_s});
    requireAnswer();
    const QStringList former = holdsAreas ? LiLi::AllChildren(area) : LiMa::LoadByLine(area);
    requireAnswer();
    // A route through the source would lose its area, so the move is refused before anything is
    // changed.
    if (const QString routes = usersOf::routesThrough(source); !routes.isEmpty()) {
        error = usersOf::refusal(u"TheLine"_s, source, routes);
        return false;
    }
    // The rows of Sche get their new area before the old one is deleted; the other way round they
    // would still name an area that is gone. If the update fails, the delete doesn't run.
    if (!VarnekCom::SendChange(
            u"Upd Sche Id_Line "_s + source,
            ChangeRecord::update(u"Sche"_s).setKey(u"Id_Line"_s, area).where(u"Id_Line"_s, source), &error) ||
        !Line::Delete(source, error))
        return false;
    QStringList added;
    if (holdsAreas) {
        added = links::ids(Line::AddedElements(former, areas.join(u',')));
        if (!links::add(links::tableOf<LiLi>(), {area}, added, &error) ||
            !Line::AccessGrantToAreas(area, added.join(u','), &error))
            return false;
        Line::AlgAndeTypeUpdateByLines(area, former);
        return true;
    }
    for (const LiMa &machine : machines) { // an area is represented by its first one
        // A machine that stands in both areas has its link already. With 1 and 2 in the target and
        // 2 and 3 in the source, only 3 is created.
        if (former.contains(machine.Id_Mach, Qt::CaseInsensitive))
            continue;
        added << machine.Id_Mach;
        // A target that had machines keeps its own representative. Only an empty one takes over
        // the flag from the source.
        if (!LiMa::Create(area, machine.Id_Mach, machine.IsRepresent && former.isEmpty(), error))
            return false;
    }
    if (!Line::AccessGrantToProcesses(area, added.join(u','), &error))
        return false;
    // As in AssignProcessToAreas, the update gets the list from before the change, and its result
    // doesn't decide on success.
    Line::AlgAndeTypeUpdateByProcesses(area, former);
    return true;
}
