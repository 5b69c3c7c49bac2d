// The plant as a tree, and the menu of its areas and machines.
#include "app/areaTree.h"
#include "app/frmMain.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "data/area/LiMa.h"
#include "data/area/plantTree.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"

using namespace Qt::StringLiterals;

namespace {

// As long as it stays, only texts and icons change.
QStringList shapeOf(const modGUI_Uti::AreaTree &plant) {
    QStringList shape;
    // One entry a node, such as "A|B|C" for C below "A|B". The order counts too: nodes that change
    // places make another shape.
    for (const auto &child : plant.children)
        shape << child.parentPath + u'|' + child.id;
    return shape;
}

} // namespace

void frmMain::LoadTree(const QString &key) {
    // Taken here, beside the window's own controls, and handed to the reading as a copy.
    const ShownPeriod period = shownPeriod();
    m_plantReader.ask(
        [question = modGUI_Uti::AreaTreeQuestion{.period = period.choice, .type = period.indicator}] {
            return readPlant(question);
        },
        [this, key](const modGUI_Uti::AreaTree &plant) {
            // Meanwhile the user may have gone to the tiles or opened a machine; the answer is
            // dropped then.
            if (m_choices == AsTree && !m_showsMachine) {
                fillTree(plant);
                // Before the painting, which reads this note to show or hide the label for an
                // empty area.
                noteEmpty(plant.children.isEmpty());
                PaintSelectionButtons(key);
                showAddButton();
            }
        });
}

void frmMain::fillTree(const modGUI_Uti::AreaTree &plant) {
    const QStringList shape = shapeOf(plant);
    // The new shape is stored and compared with the former one in a single step. Only a difference
    // clears the tree; otherwise its nodes stay and are filled again.
    if (std::exchange(m_treeShape, shape) != shape)
        treMain->clear();
    modGUI_Uti::FillAreaTree(treMain, iml1, {.expanded = m_openTreeKeys}, plant);
    // At the top there is no chosen area that could have moved.
    if (m_walk.isBelowTop() && !modGUI_Uti::FindTreeNode(treMain, m_treeKey))
        followMovedNode();
    ReselectTreeNode();
}

// What was chosen, or an area above it, stands elsewhere now: the trail leads there.
void frmMain::followMovedNode() {
    // The last part of the key names the node itself: of "A|B|C" it is "C". The parts before it
    // are the path, which is what changes when it moves.
    const QString segment = m_treeKey.section(u'|', -1);
    for (int number = 1; number <= treMain->count(); ++number) {
        const ui::TreeNode *node = treMain->item(number);
        if (node->key().section(u'|', -1) != segment)
            continue;
        // Only the nodes above are opened; the found one stays as it was.
        for (const ui::TreeNode *above = node->parent(); above; above = above->parent())
            keepOpen(above, true);
        // The first match ends the search. Without one, the key and the trail stay as they are.
        return treeNodePressed(node);
    }
}

// The machine's node below that area, when it stands in several.
void frmMain::SelectTreeNode(const QString &area, const QString &machine) {
    const ui::TreeNode *wanted = nullptr;
    // The top level is no node of its own id that must be searched for: the first node of the tree
    // is taken.
    const bool isTop = machine.isEmpty() && area == m_walk.crumbs().value(0).id;
    for (int number = 1; number <= treMain->count() && !wanted; ++number) {
        const ui::TreeNode *node = treMain->item(number);
        const QString &id = machine.isEmpty() ? area : machine;
        // For a machine in areas A and B with B wanted, only the node whose parent is B counts. At
        // the top of the trail any of its nodes will do.
        const bool isThere =
            machine.isEmpty() || !m_walk.isBelowTop() || (node->parent() && node->parent()->tag() == area);
        if (isTop || (modGUI_Uti::IsMachineNode(node) == !machine.isEmpty() && node->tag() == id && isThere))
            wanted = node;
    }
    // When nothing fits, the former key stays and its node is marked again.
    if (wanted) {
        m_treeKey = wanted->key();
        for (const ui::TreeNode *node = wanted; node; node = node->parent())
            keepOpen(node, true);
    }
    ReselectTreeNode();
}

void frmMain::ReselectTreeNode() {
    // The key is kept instead of the node, because clearing the tree does away with its nodes.
    if (ui::TreeNode *node = modGUI_Uti::FindTreeNode(treMain, m_treeKey)) {
        node->setSelected(true);
        node->ensureVisible();
    }
}

void frmMain::keepOpen(const ui::TreeNode *node, bool open) {
    // The list is kept sorted, so one search tells both whether the key is there and where it
    // belongs: "B" goes between "A" and "C". Whoever else adds keys has to keep that order.
    const auto place = std::lower_bound(m_openTreeKeys.begin(), m_openTreeKeys.end(), node->key());
    const bool isKnown = place != m_openTreeKeys.end() && *place == node->key();
    if (open && !isKnown)
        m_openTreeKeys.insert(place, node->key());
    else if (!open && isKnown)
        m_openTreeKeys.erase(place);
}

void frmMain::treeNodePressed(const ui::TreeNode *node) {
    m_treeKey = node->key();
    QStringList names;
    const bool isMachine = modGUI_Uti::IsMachineNode(node);
    m_chosenKey = isMachine ? node->tag() : QString();
    // A machine is no level of the trail, so its names begin with the area above it.
    for (const ui::TreeNode *area = isMachine ? node->parent() : node; area; area = area->parent())
        names << area->text();
    SetBreadcrumbs(names);
    // The tiles of before stood in another area.
    const QString area = m_walk.areaToAsk();
    const bool holdsMachines =
        isMachine ||
        VarnecPDB::LookupFieldValue(u"Line"_s, u"Id="_s + area, u"eType"_s).toInt() == Line::OfMachines;
    // The items are emptied, but the walk still has to know the kind of level: addToArea asks it
    // whether to add a machine or an area.
    m_walk.setItems({}, area == QLatin1String(modGUI_Uti::NoArea) || holdsMachines);
    EnablePaging();
    showAddButton();
}

void frmMain::treeNodeOpened(const ui::TreeNode *node) {
    // Areas only unfold; opening one does not leave the tree.
    if (modGUI_Uti::IsMachineNode(node))
        SelectProcess(node->tag());
}

// The menu is that of the node below the pointer, which is marked; beside them, that of the window.
void frmMain::treeReleased(int button, double x, double y) {
    if (button != ui::RightButton)
        return;
    ui::TreeNode *node = treMain->nodeAt(x, y);
    if (!node)
        return RightClickWindow();
    node->setSelected(true);
    // The trail must stand at this node before the menu is asked for, since the rights on a
    // machine are checked in the area of the walk.
    treeNodePressed(node);
    RightClickTarget(node->tag(), modGUI_Uti::IsMachineNode(node));
}

// --- The menu of an area or machine

void frmMain::ShowTreeMenu(const QString &id, bool isArea) {
    // A second request while the menu is open is ignored.
    if (m_isMenuOpen || id == QLatin1String(modGUI_Uti::NoArea)) // which is none
        return;
    const ScopedValue open(m_isMenuOpen, true);
    m_menuTarget = id;
    m_menuTargetIsArea = isArea;
    const QSet<QString> offered = isArea ? areaActions(id) : machineActions(id);
    for (ui::MenuEntry *entry : mnuRoot->entries()) {
        // Separators have no action and keep their state.
        if (entry->caption() != "-"_L1)
            entry->setEnabled(offered.contains(entry->name()));
    }
    const auto name = [this](const QString &entry, const QString &key) {
        find<ui::MenuEntry>(entry)->setCaption(VarnekLan::TranslateText(key));
    };
    Line area;
    // The record is loaded for areas only; for a machine this stays false.
    const bool isArchived = isArea && area.LoadRecord(id) && area.Archived != 0;
    name(u"mnuAreaArchive"_s, isArchived ? u"mnuAreaUnarchive"_s : u"mnuAreaArchive"_s);
    name(u"mnuProcessAssign"_s, isArea ? u"mnuProcessAssign"_s : u"mnuProcessAssignToAreas"_s);
    popupMenu(mnuRoot);
}

// An area holds either areas or machines. The top one is the company: it stays as it is.
QSet<QString> frmMain::areaActions(const QString &id) const {
    QSet<QString> offered;
    Line area;
    const bool isKnown = !id.isEmpty() && area.LoadRecord(id);
    // Also machines of others make it a line.
    const bool holdsMachines =
        isKnown && area.eType == Line::OfMachines && !(LiMa::LoadByLine(id).isEmpty() && wasAnswered());
    // No machines found counts only if the database did answer. When it keeps silent, a line of
    // machines is taken as filled, and no area is offered below it.
    if (!holdsMachines)
        offered << u"mnuAreaCreate"_s;
    if (id.isEmpty() || id == program().company.CurrentCompanyId)
        return offered;
    // A line of machines that is still empty gets both entries, a filled one only this, an area of
    // areas only the creation.
    if (!isKnown || area.eType != Line::OfAreas)
        offered << u"mnuProcessAssign"_s;
    offered += {u"mnuAreaRename"_s, u"mnuAreaMove"_s, u"mnuAreaArchive"_s, u"mnuAreaDelete"_s};
    if (modMain::UserHasLineRole(Pers::Administrator, id))
        offered << u"mnuAssignRoles"_s;
    if (CurrentPerson().HasRole(Pers::Administrator))
        offered += {u"mnuAssignDevices"_s, u"mnuAssignResources"_s};
    // A setting that is missing or no number reads as 0, and the entry is not offered.
    if (VarnecPDB::PdbGetValue(u"Opti"_s, u"AllowUsersSelfRegistration"_s).toInt() != 0)
        offered << u"mnuPersonInvite"_s;
    return offered;
}

// Much is left to the one person whose own machine it is.
QSet<QString> frmMain::machineActions(const QString &id) const {
    const Pers &person = CurrentPerson();
    const bool isAdministrator = person.HasRole(Pers::Administrator);
    const bool isOwn = person.Id_Proc == id;
    const qsizetype owners = Pers().CheckUserProcessRelation(id).size();
    // With two owners, an administrator is not offered the operation time, but each owner still is
    // through isOwn.
    const bool isOfOne = isAdministrator && owners == 1;
    // The right is asked for the area the walk stands in, not for the machine, which may stand in
    // several.
    const bool administersArea = modMain::UserHasLineRole(Pers::Administrator, m_walk.areaId());
    QSet<QString> offered;
    if (administersArea)
        offered << u"mnuProcessAssign"_s;
    if (isAdministrator)
        offered += {u"mnuAssignDevices"_s, u"mnuAssignResources"_s};
    if (administersArea && owners > 0)
        offered << u"mnuAssignRoles"_s; // of its owners, in the area
    if (isOfOne || isOwn)
        offered << u"mnuOperationTime"_s;
    return offered;
}
