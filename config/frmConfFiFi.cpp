#include "config/frmConfFiFi.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/gridBars.h"
#include "data/fields/FieldSet.h"
#include "data/recordChanges.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

const QString topLevel = u"*"_s;

} // namespace

frmConfFiFi::frmConfFiFi() : ConfigurationWindow(u"frmConfFiFi"_s) {
    using namespace layout;
    buildFrame({
        .title = u"FieldRelations"_s,
        .helpPage = u"conffields.html"_s,
        .records = tree(treRelations, "treRelations"),
        .entries = {field(label(lblField, "lblField"), combo(cmbField, "cmbField")),
                    field(label(lblValue, "lblValue"), text(txtVal, "txtVal"))},
    });
    m_entries.text(txtVal, &FieldRelation::Val, "lblValue");
    connect(treRelations, &ui::Tree::nodeClicked, this, [this] { showChosen(); });
}

// --- Opening

void frmConfFiFi::ShowIt(ui::Form *returnTo, const QString &definitions) {
    m_definitions = definitions;
    m_table = definitions == u"CAuF" ? u"FiFA"_s : u"FiFP"_s;
    ConfigurationWindow::ShowIt(returnTo);
}

bool frmConfFiFi::readRecords() {
    const ScopedValue filling(m_isFilling, true);
    cmbField->clear();
    m_variables.clear();
    m_descriptions.clear();
    {
        const modFields::KeepFieldSet kept;
        modFields::LoadAllFieldDefs(m_definitions, modFields::AllKinds, true);
        for (const Field &field : modFields::fields()) {
            m_variables << field.Var;
            m_descriptions.insert(field.Var, field.Desc);
            cmbField->addItem(field.Var + u'-' + field.Desc);
        }
    }
    cmbField->setListIndex(0);
    txtVal->setText({});
    m_settled = typed();
    const bool isKnown = BuildRelationTree();
    m_hasChanges = false;
    showNextStep();
    return isKnown;
}

// A relation waits until its parent is there. Only when all others wait, a parent that no relation brings
// becomes part of the top level; or any, where relations lead in a circle.
bool frmConfFiFi::BuildRelationTree() {
    treRelations->clear();
    FiFi stored;
    stored.LoadToCache(m_table);
    const bool isKnown = wasAnswered();
    const auto keyOf = [](const QString &variable, const QString &value) { return variable + u'\t' + value; };
    QHash<QString, ui::TreeNode *> nodes; // the first of each value
    const auto add = [&](ui::TreeNode *parent, const QString &variable, const QString &value) {
        ui::TreeNode *node = AddNodeSorted(parent, {variable, value});
        if (const QString key = keyOf(variable, value); !nodes.contains(key))
            nodes.insert(key, node);
    };
    m_stored = stored.cache();
    QList<FieldRelation> waiting = m_stored;
    while (!waiting.isEmpty()) {
        const qsizetype before = waiting.size();
        waiting.removeIf([&](const FieldRelation &relation) {
            ui::TreeNode *parent = nodes.value(keyOf(relation.Var_Parent, relation.Val_Parent));
            if (!parent && relation.Var_Parent != topLevel)
                return false;
            add(parent, relation.Var, relation.Val);
            return true;
        });
        if (waiting.isEmpty() || waiting.size() < before)
            continue;
        QSet<QString> coming;
        for (const FieldRelation &relation : std::as_const(waiting))
            coming.insert(keyOf(relation.Var, relation.Val));
        const auto isMissing = [&](const FieldRelation &relation) {
            return !coming.contains(keyOf(relation.Var_Parent, relation.Val_Parent));
        };
        const auto missing = std::find_if(waiting.cbegin(), waiting.cend(), isMissing);
        const FieldRelation &first = missing == waiting.cend() ? waiting.constFirst() : *missing;
        add(nullptr, first.Var_Parent, first.Val_Parent);
    }
    return isKnown;
}

// --- Nodes

frmConfFiFi::FieldValue frmConfFiFi::valueOf(const ui::TreeNode *node) {
    return {node->tag().section(u'\t', 0, 0), node->tag().section(u'\t', 1)};
}

// Below a parent in the order of their texts; at the top level behind the others.
ui::TreeNode *frmConfFiFi::AddNodeSorted(ui::TreeNode *parent, const FieldValue &value) {
    const QString caption =
        value.variable + u'-' + m_descriptions.value(value.variable) + u": "_s + value.value;
    const QString key = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    ui::TreeNode *node = nullptr;
    if (!parent) {
        node = treRelations->add(treRelations->item(1), ui::Tree::Last, key, caption);
    } else {
        const auto &brothers = parent->childNodes();
        const auto next = std::find_if(brothers.begin(), brothers.end(), [&](const ui::TreeNode *brother) {
            return brother->text() > caption;
        });
        node = next == brothers.end() ? treRelations->add(parent, ui::Tree::Child, key, caption)
                                      : treRelations->add(*next, ui::Tree::Previous, key, caption);
        parent->setExpanded(true);
    }
    node->setTag(value.variable + u'\t' + value.value);
    return node;
}

void frmConfFiFi::copyBelow(const ui::TreeNode *from, ui::TreeNode *to) {
    for (const ui::TreeNode *child : from->childNodes()) {
        const auto &known = to->childNodes();
        const auto same = std::ranges::find(known, child->tag(), &ui::TreeNode::tag);
        copyBelow(child, same == known.end() ? AddNodeSorted(to, valueOf(child)) : *same);
    }
}

// What a value allows counts wherever that value stands, but is shown below the first of them: before that
// one goes, another takes it over.
void frmConfFiFi::leaveToOthers(const ui::TreeNode *leaving, const ui::TreeNode *branch) {
    const auto isInBranch = [&](const ui::TreeNode *node) {
        while (node && node != branch)
            node = node->parent();
        return node != nullptr;
    };
    for (int i = 1; i <= treRelations->count(); ++i) {
        ui::TreeNode *other = treRelations->item(i);
        if (other->tag() == leaving->tag() && !isInBranch(other))
            return copyBelow(leaving, other);
    }
    for (const ui::TreeNode *child : leaving->childNodes())
        leaveToOthers(child, branch);
}

QList<frmConfFiFi::Placed> frmConfFiFi::relations() const {
    QList<Placed> all;
    for (int i = 1; i <= treRelations->count(); ++i) {
        ui::TreeNode *node = treRelations->item(i);
        const FieldValue own = valueOf(node);
        const FieldValue parent = node->parent() ? valueOf(node->parent()) : FieldValue{topLevel, topLevel};
        all.append({node, {parent.variable, parent.value, own.variable, own.value}});
    }
    return all;
}

// --- The entries

frmConfFiFi::FieldValue frmConfFiFi::typed() const {
    return {m_variables.value(cmbField->listIndex()), txtVal->text()};
}

void frmConfFiFi::showChosen() {
    const ui::TreeNode *node = treRelations->selectedItem();
    if (!node)
        return;
    const ScopedValue filling(m_isFilling, true);
    const FieldValue value = valueOf(node);
    cmbField->setListIndex(int(m_variables.indexOf(value.variable)));
    txtVal->setText(value.value);
    m_settled = typed();
    showNextStep();
}

bool frmConfFiFi::isEdited() const {
    const bool isNew = !treRelations->selectedItem();
    return typed() != m_settled && !(isNew && txtVal->text().isEmpty());
}

bool frmConfFiFi::CheckInput() const {
    if (cmbField->listIndex() < 0)
        return refuseMissing(cmbField);
    for (const QChar character : u":*%"_s) { // "*" is the top level, "%" any value
        if (txtVal->text().contains(character))
            return refuse(txtVal, u"CodOrDescrition"_s,
                          u" %1 '%2'."_s.arg(VarnekLan::TranslateText(u"CharacterNotAllowed"_s), character));
    }
    return checkSeparators(m_entries);
}

// --- Commands

void frmConfFiFi::treeChanged(ui::TreeNode *chosen) {
    m_hasChanges = true;
    m_settled = typed();
    treRelations->setSelectedItem(chosen);
    if (chosen)
        chosen->ensureVisible();
    if (HasDuplicateNodes())
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"TheNode"_s));
    showNextStep();
}

// Below the chosen node, which stays chosen for the next value.
void frmConfFiFi::insertRecord() {
    ui::TreeNode *parent = treRelations->selectedItem();
    if (!CheckInput())
        return;
    AddNodeSorted(parent, typed())->ensureVisible();
    treeChanged(parent);
}

void frmConfFiFi::modifyRecord() {
    ui::TreeNode *former = treRelations->selectedItem();
    if (!CheckInput())
        return;
    ui::TreeNode *node = AddNodeSorted(former->parent(), typed());
    copyBelow(former, node);
    leaveToOthers(former, former);
    treRelations->remove(former);
    treeChanged(node);
}

void frmConfFiFi::deleteRecord() {
    ui::TreeNode *gone = treRelations->selectedItem();
    leaveToOthers(gone, gone);
    treRelations->remove(gone);
    treeChanged(nullptr);
}

// The first node that is there twice, or equals its parent, gets chosen.
bool frmConfFiFi::HasDuplicateNodes() {
    FiFi known;
    for (const Placed &placed : relations()) {
        if (!known.Duplicated(placed.relation))
            continue;
        treRelations->setSelectedItem(placed.node);
        placed.node->ensureVisible();
        return true;
    }
    return false;
}

void frmConfFiFi::accept() {
    if (HasDuplicateNodes())
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"TheNode"_s));
    else
        ConfigurationWindow::accept();
}

// What is in the tree, with what others have added meanwhile and without what they have deleted.
QList<FieldRelation> frmConfFiFi::withChangesOfOthers() const {
    FiFi present;
    present.LoadToCache(m_table);
    requireAnswer();
    const auto keyOf = [](const FieldRelation &relation) {
        return QStringList{relation.Var_Parent, relation.Val_Parent, relation.Var, relation.Val};
    };
    const auto keysOf = [&](const QList<FieldRelation> &relations) {
        QSet<QStringList> keys;
        for (const FieldRelation &relation : relations)
            keys << keyOf(relation);
        return keys;
    };
    const QSet<QStringList> read = keysOf(m_stored);
    const QSet<QStringList> others = keysOf(present.cache());
    QList<FieldRelation> all;
    for (const Placed &placed : relations()) {
        if (const QStringList key = keyOf(placed.relation); others.contains(key) || !read.contains(key))
            all << placed.relation;
    }
    const QSet<QStringList> own = keysOf(all);
    for (const FieldRelation &relation : present.cache()) {
        if (const QStringList key = keyOf(relation); !read.contains(key) && !own.contains(key))
            all << relation;
    }
    return all;
}

// The table is written anew as a whole.
bool frmConfFiFi::storeRecords(QString &reason) {
    QString failure;
    const bool isStored = runInTransaction(
        [&] {
            const QList<FieldRelation> all = withChangesOfOthers();
            return VarnekCom::SendChange(u"D "_s + m_table, ChangeRecord::remove(m_table).wholeTable(),
                                         &reason) &&
                   std::all_of(all.begin(), all.end(), [&](const FieldRelation &relation) {
                       ChangeRecord change = ChangeRecord::insert(m_table);
                       record::addValues(change, relation);
                       return VarnekCom::SendChange(u"I %1 %2"_s.arg(m_table, relation.Var), change, &reason);
                   });
        },
        &failure);
    m_hasChanges = m_hasChanges && !isStored;
    if (reason.isEmpty())
        reason = failure;
    return isStored;
}
