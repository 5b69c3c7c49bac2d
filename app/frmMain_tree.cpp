// The plant as a tree, and the menu of its areas and machines.
#include "app/areaTree.h"
#include "app/frmMain.h"
#include "data/area/plantTree.h"

using namespace Qt::StringLiterals;

namespace {

// As long as it stays, only texts and icons change.
QStringList shapeOf(const modGUI_Uti::AreaTree &plant) {
    QStringList shape;
    for (const auto &child : plant.children)
        shape << child.parentPath + u'|' + child.id;
    return shape;
}

} // namespace

void frmMain::LoadTree(const QString &key) {
    const ShownPeriod period = shownPeriod();
    m_plantReader.ask(
        [question = modGUI_Uti::AreaTreeQuestion{.period = period.choice, .type = period.indicator}] {
            return readPlant(question);
        },
        [this, key](const modGUI_Uti::AreaTree &plant) {
            if (m_choices == AsTree && !m_showsMachine) {
                fillTree(plant);
                PaintSelectionButtons(key);
            }
        });
}

void frmMain::fillTree(const modGUI_Uti::AreaTree &plant) {
    const QStringList shape = shapeOf(plant);
    if (std::exchange(m_treeShape, shape) != shape)
        treMain->clear();
    modGUI_Uti::FillAreaTree(treMain, iml1, {.expanded = m_openTreeKeys}, plant);
    ReselectTreeNode();
}

// The machine's node below that area, when it stands in several.
void frmMain::SelectTreeNode(const QString &area, const QString &machine) {
    const ui::TreeNode *wanted = nullptr;
    const bool isTop = machine.isEmpty() && area == m_walk.crumbs().value(0).id;
    for (int number = 1; number <= treMain->count() && !wanted; ++number) {
        const ui::TreeNode *node = treMain->item(number);
        const QString &id = machine.isEmpty() ? area : machine;
        const bool isThere =
            machine.isEmpty() || !m_walk.isBelowTop() || (node->parent() && node->parent()->tag() == area);
        if (isTop || (modGUI_Uti::IsMachineNode(node) == !machine.isEmpty() && node->tag() == id && isThere))
            wanted = node;
    }
    if (wanted) {
        m_treeKey = wanted->key();
        for (const ui::TreeNode *node = wanted; node; node = node->parent())
            keepOpen(node, true);
    }
    ReselectTreeNode();
}

void frmMain::ReselectTreeNode() {
    if (ui::TreeNode *node = modGUI_Uti::FindTreeNode(treMain, m_treeKey)) {
        node->setSelected(true);
        node->ensureVisible();
    }
}

void frmMain::keepOpen(const ui::TreeNode *node, bool open) {
    const auto place = std::lower_bound(m_openTreeKeys.begin(), m_openTreeKeys.end(), node->key());
    const bool isKnown = place != m_openTreeKeys.end() && *place == node->key();
    if (open && !isKnown)
        m_openTreeKeys.insert(place, node->key());
    else if (!open && isKnown)
        m_openTreeKeys.erase(place);
}

void frmMain::treeNodePressed(ui::TreeNode *node) {
    m_treeKey = node->key();
    QStringList names;
    const bool isMachine = modGUI_Uti::IsMachineNode(node);
    for (const ui::TreeNode *area = isMachine ? node->parent() : node; area; area = area->parent())
        names << area->text();
    SetBreadcrumbs(names);
    if (isMachine)
        SelectProcess(node->tag());
}

void frmMain::treeReleased(int button) {
    if (const ui::TreeNode *node = treMain->selectedItem(); node && button == ui::RightButton)
        RightClickTarget(node->tag(), modGUI_Uti::IsMachineNode(node));
}

void frmMain::ShowTreeMenu(const QString &id, bool isArea) {
    m_menuTarget = id;
    m_menuTargetIsArea = isArea;
    popupMenu(mnuRoot);
}
