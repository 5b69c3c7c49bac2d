// The tree of areas and machines: the way to a machine's orders, and what is done with a whole area.
#include "app/areaDialogs.h"
#include "app/areaTree.h"
#include "app/choices.h"
#include "app/frmEnterNumber.h"
#include "app/frmMain.h"
#include "comm/VarnekCom.h"
#include "comm/modInterfaceClient.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "data/listCaches.h"
#include "data/people/Pers.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/plantActions.h"

using namespace Qt::StringLiterals;
using VarnekLan::TranslateText;

namespace {

// Joins a message key and an action's number: "AreaActionConfirm" and 2 give "AreaActionConfirm2".
// The values of TreeAction are therefore part of the message keys, and renumbering them would
// fetch other texts.
QString numbered(const char *key, int number) {
    return QLatin1StringView(key) + QString::number(number);
}

// The area in which a machine's node stands, or the area's own.
QString areaOf(const ui::TreeNode *node) {
    // A machine's tag is its own id, so the area has to come from the parent. A machine node
    // without a parent gives an empty string.
    if (!modGUI_Uti::IsMachineNode(node))
        return node->tag();
    return node->parent() ? node->parent()->tag() : QString();
}

// Offers the numbers 1 to 10 and gives the one chosen, or nothing when the planner cancels or
// leaves no usable number.
std::optional<int> askBaseline() {
    constexpr int baselines = 10;
    QStringList numbers;
    for (int number = 1; number <= baselines; ++number)
        numbers << QString::number(number);
    const QString text = TranslateText(u"SelectBaseline"_s);
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = text, .title = text, .type = VarnekUtiCommon::ChoiceValue, .values = numbers});
    // The text comes first, and the first listed value counts only when the text is empty. With
    // neither, value(0) is an empty string, toInt makes 0 of it, and 0 counts as no answer.
    const int chosen = (answer.text.isEmpty() ? answer.values.value(0) : answer.text).toInt();
    return answer.cancelled || chosen == 0 ? std::nullopt : std::optional(chosen);
}

// Who has only some of the machines has "..." behind the name, and gets the others when ticked.
std::optional<modMain::Choice> askPersons(const plantActions::Scope &scope, const QString &prompt) {
    // Splits the people into those who have all machines of the scope and those who have some;
    // only the first group starts ticked.
    const plantActions::Persons present = plantActions::personsOf(scope);
    const QStringList ids = CurrentPerson().LoadId_ByRole(Pers::IdentifiesAtTerminals);
    // Starts as a copy of the ids and is then changed in place. The loop below and the way back
    // from names to ids both rely on names[i] belonging to ids[i].
    QStringList names = ids;
    CurrentPerson().AddNameAndLastNameToList(names);
    QStringList chosen;
    for (qsizetype i = 0; i < ids.size(); ++i) {
        if (present.all.contains(ids[i]))
            chosen << names[i];
        else if (present.some.contains(ids[i]))
            names[i] += u"..."_s;
    }
    const EntryAnswer answer =
        the<frmEnterNumber>().InputForm({.prompt = prompt,
                                         .title = TranslateText(u"AuthorizePersonnel"_s),
                                         .type = VarnekUtiCommon::MultipleChoiceValue,
                                         .values = names,
                                         .chosen = chosen});
    if (answer.cancelled)
        return {};
    // Only people with all the machines count as having them before. Somebody with "..." who is
    // ticked thus stands in chosen but not in before, like a newcomer.
    modMain::Choice persons{.offered = ids, .before = present.all, .chosen = {}};
    // Finds the id by the position of the offered text, "..." included, so names must stay as it
    // was shown. A text that isn't found gives an empty id.
    for (const QString &name : answer.values)
        persons.chosen << ids.value(names.indexOf(name));
    return persons;
}

} // namespace

void frmSchedule::connectTree() {
    connect(treMain, &ui::Tree::nodeClicked, this, &frmSchedule::chooseArea);
    connect(treMain, &ui::Tree::nodeOpened, this, &frmSchedule::showMachine);
    connect(treMain, &ui::Tree::expanded, this, [this](const ui::TreeNode *node) {
        // Keys are kept in upper case, sorted and without duplicates. fillTree hands them over as
        // the nodes to expand, so a refilled tree opens where the old one was open.
        const QString key = node->key().toUpper();
        if (!m_openNodes.contains(key))
            m_openNodes.insert(std::lower_bound(m_openNodes.begin(), m_openNodes.end(), key), key);
    });
    // Needs the same upper case as the insertion, or the key would stay in m_openNodes and the
    // node would count as open.
    connect(treMain, &ui::Tree::collapsed, this,
            [this](const ui::TreeNode *node) { m_openNodes.removeAll(node->key().toUpper()); });
    connect(treMain, &ui::Widget::mouseReleased, this, [this](int button, int, double x, double y) {
        if (button != ui::RightButton)
            return;
        // Beside the nodes nodeAt gives none; the selection then stays, and the menu is for the
        // node marked before.
        if (ui::TreeNode *node = treMain->nodeAt(x, y)) {
            treMain->setSelectedItem(node);
            chooseArea(node); // new orders go into what is marked
        }
        // Comes before the popup, so that the entries fit the node that has just been marked.
        EnableTreeMenu(treMain->selectedItem());
        mnuRoot->popup(treMain->mapToGlobal(QPointF(x, y)).toPoint());
    });
    treMain->setHoldIsRightButton(true);
    const QList<ui::MenuEntry *> entries = mnuRoot->entries();
    // An action's value less one is the position of its entry in mnuRoot; here and in
    // EnableTreeMenu the enumeration and the menu must keep the same order. The action is captured
    // by value because the loop variable is gone when the entry is clicked.
    for (const TreeAction action : {DeleteNode, AuthorizePersons, CreateBaseline, Synchronize})
        connect(entries[action - 1], &ui::MenuEntry::clicked, this,
                [this, action] { RunTreeAction(action); });
}

void frmSchedule::fillTree() {
    // A tree that has nodes is left as it is; to show a changed plant it must be cleared first, as
    // readPlantAgain does.
    if (treMain->count() == 0)
        modGUI_Uti::FillAreaTree(treMain, iml1, {.hideNoArea = true, .expanded = m_openNodes});
    EnableTreeMenu(treMain->selectedItem());
}

// Areas or machines are others now.
void frmSchedule::readPlantAgain() {
    // Areas and machines are read anew before the choice of areas is refilled. The tree is only
    // emptied here; the caller has to call fillTree afterwards.
    modGUI_Uti::ReadAreasAgain({});
    modMain::ClearMachineListCache({});
    treMain->clear();
    // Copied so that the choice can be put back by id, whatever the refilling does to the member.
    // An area that is gone gives -1, which becomes position 0.
    const QString line = m_line;
    m_lines = modGUI_Uti::FillLinesCombo(cmbLine, false, true);
    cmbLine->setListIndex(std::max(0, int(m_lines.indexOf(line))));
    chooseLine();
}

void frmSchedule::EnableTreeMenu(const ui::TreeNode *node) {
    const QList<ui::MenuEntry *> entries = mnuRoot->entries();
    for (const TreeAction action : {DeleteNode, AuthorizePersons, CreateBaseline})
        entries[action - 1]->setEnabled(node != nullptr);
    const bool hasErp = modInterfaceClient::isSwitchedOn(modInterfaceClient::Schedules);
    // Only a node at the top of the tree can be synchronized, and only with the interface for
    // schedules switched on. The test for a node must stand before the question for its parent.
    entries[Synchronize - 1]->setEnabled(hasErp && node && !node->parent());
}

// It becomes the filter.
void frmSchedule::chooseArea(const ui::TreeNode *node) {
    // An area that isn't among the choices gives -1 and leaves the filter alone, as does a machine
    // node.
    const qsizetype line = m_lines.indexOf(areaOf(node));
    if (!modGUI_Uti::IsMachineNode(node) && line >= 0)
        cmbLine->setListIndex(int(line));
}

void frmSchedule::showMachine(const ui::TreeNode *node) {
    // The kind of node is tested first, so that opening an area never asks about pending changes.
    // If these can't be settled, the view stays where it is.
    if (!modGUI_Uti::IsMachineNode(node) || !ApplyPendingChanges(DropsDeclined))
        return;
    const QString machine = node->tag();
    // The area is set before the machine's position is looked up, so that a list of machines that
    // follows the area is already the new one.
    cmbLine->setListIndex(std::max(0, int(m_lines.indexOf(areaOf(node)))));
    cmbMachine->setListIndex(std::max(0, int(m_machines.indexOf(machine))));
    ShowView(m_mainView);
    ViewRefresh();
}

void frmSchedule::synchronize(const ui::TreeNode *node) {
    const ui::WaitCursor wait(this);
    QString schedule, error;
    if (modInterfaceClient::GetProductionSchedule(node->tag(), true, schedule, error))
        VarnekLan::ShowMessage(u"SynchronizationCompleted"_s);
    else
        VarnekLan::ShowMessage(u"SynchronizationError"_s, error);
}

void frmSchedule::RunTreeAction(TreeAction action) {
    const ui::TreeNode *node = treMain->selectedItem();
    if (!node)
        return;
    // Leaves before the baseline and runOn: it needs neither a confirmation nor a new reading of
    // the tree.
    if (action == Synchronize) {
        synchronize(node);
        return;
    }
    // The baseline now chosen goes into the confirmation text of the other actions; for
    // CreateBaseline the answer replaces it and is the target of the copy.
    int baseline = cmbBaseline->listIndex();
    if (action == CreateBaseline) {
        const auto chosen = askBaseline();
        if (!chosen)
            return;
        baseline = *chosen;
    }
    QString error;
    if (!runOn(node, action, baseline, error) && !error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
}

// False without an error: the planner left, or was told why not.
bool frmSchedule::runOn(const ui::TreeNode *node, TreeAction action, int baseline, QString &error) {
    // Checks and questions come first, then the work, then the new reading of the tree. Until the
    // work begins the planner can leave with nothing changed.
    const bool isMachine = modGUI_Uti::IsMachineNode(node);
    const QString id = node->tag();
    const plantActions::Scope scope = isMachine ? plantActions::ofMachine(id) : plantActions::ofArea(id);
    // Authorizing persons is the one action here that doesn't ask whether the planner is
    // responsible. An empty answer means that nothing stands in the way; otherwise it goes into
    // the message.
    if (action != AuthorizePersons) {
        if (const QString other = plantActions::notResponsibleFor(scope); !other.isEmpty()) {
            VarnekLan::ShowMessage(u"NotRespOfProcess"_s, other);
            return false;
        }
    }
    const QString table = isMachine ? u"Mach"_s : u"Line"_s;
    // Id and description for the questions: "M1" described as "Press" becomes "M1-Press".
    const QString name = id + u'-' + VarnecPDB::LookupFieldValue(table, u"Id="_s + id, u"Desc"_s);
    if (VarnekLan::ShowMessage(numbered(isMachine ? "ProcessActionConfirm" : "AreaActionConfirm", action),
                               QString::number(baseline), name) != VarnekLan::Yes)
        return false;
    // Filled for AuthorizePersons alone, and read only in the branch of that action; for the
    // others it stays empty.
    std::optional<modMain::Choice> persons;
    if (action == AuthorizePersons) {
        persons = askPersons(scope, VarnekLan::GetMessageText(isMachine ? u"AuthorizePersonnelProcess"_s
                                                                        : u"AuthorizePersonnelArea"_s,
                                                              name));
        if (!persons)
            return false;
    }
    // Cursor and progress last until the function returns. Both need a name: an unnamed object
    // would end at its semicolon, before the work.
    const ui::WaitCursor wait(this);
    const Progress progress(VarnekLan::GetMessageText(numbered("AreaActionProgress", action)));
    if (action == CreateBaseline)
        return plantActions::copyToBaseline(scope, baseline, error);
    // For a single machine authorize gets an empty area id and the scope alone says what is meant.
    const bool isDone = action == DeleteNode
                            ? plantActions::remove(scope, error)
                            : plantActions::authorize(isMachine ? QString() : id, scope, *persons, error);
    if (action == DeleteNode) {
        VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, u"[PC]"_s, {});
        // The main window has to leave the machines only when they were really removed; ifLoaded
        // may give none.
        if (frmMain *main = frmMain::ifLoaded(); main && isDone)
            main->LeaveMachines(scope.machines);
    }
    // The key is copied because readPlantAgain clears the tree, after which node must not be used
    // any more.
    const QString selected = node->key();
    readPlantAgain();
    fillTree();
    treMain->setSelectedItem(treMain->item(selected)); // if it is there still
    // fillTree has set the menu for the selection of that moment; it has changed since, perhaps to
    // none.
    EnableTreeMenu(treMain->selectedItem());
    return isDone;
}
