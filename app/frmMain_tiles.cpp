// The way through the plant: twelve tiles with the areas or machines of a level, and the trail above them.
#include "app/areaDialogs.h"
#include "app/areaTree.h"
#include "app/frmMain.h"
#include "core/common/modCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/modTooltips.h"
#include "data/people/Pers.h"
#include "data/people/rights.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

// --- Tiles

void frmMain::tilePressed(int tile) {
    // An empty tile has no item: onTile gives null, and the press does nothing. What the walk
    // holds decides the rest: a machine is opened by its id, an area is entered by its tile.
    const PlantWalk::Item *item = m_walk.onTile(tile);
    if (!item)
        return;
    if (m_walk.areMachines())
        SelectProcess(item->id);
    else
        SelectTile(tile);
}

void frmMain::SelectTile(int tile) {
    const PlantWalk::Item *item = m_walk.onTile(tile);
    if (!item)
        return;
    // The trail has to move first: openLevel paints and reads whatever level the walk stands on by
    // then.
    AddBreadcrumb(item->id, item->name);
    openLevel();
}

// The tiles of before would lead elsewhere.
void frmMain::openLevel() {
    FlushInput();
    PaintSelectionButtons({});
    RefreshView(false, true, {});
}

void frmMain::SelectProcess(const QString &machine) {
    // A reading of the plant that is still under way would otherwise bring its level after the
    // machine was chosen.
    m_plantReader.cancel();
    const auto &items = m_walk.items();
    // Only a level of machines can give a match, so an area with the same id is not mistaken for
    // one. From the tree there is none either, since treeNodePressed has emptied the items;
    // showKnown gets null then.
    const auto known = std::find_if(items.begin(), items.end(), [&](const PlantWalk::Item &item) {
        return m_walk.areMachines() && item.id == machine;
    });
    SetSelectedProcess(machine);
    HideChoices(false);
    modTooltips::MarkTooltipShown(name(), u"tINIshaRemark"_s);
    showKnown(known == items.end() ? nullptr : &*known);
    FlushInput();
    ShowProcessPanel(true);
    ShowMainView();
    RefreshProcessPanel(false);
}

// With all set, both tiles and tree go; otherwise only the kind in use by m_choices, so a caller
// who switches has to call this before changing it.
void frmMain::HideChoices(bool all) {
    if (all || m_choices == AsTiles) {
        for (const MachineTile *tile : cmdSelect)
            ShowSelectionButton(tile->index(), nullptr);
    }
    if (all || m_choices == AsTree)
        hideOrShow(treMain, false);
    // Forward stays off until EnablePaging decides anew. The way back is left as it is.
    cmdNext->setEnabled(false);
    m_emptyArea.reset();
    lblNothingHere->hide();
}

void frmMain::FlushInput() {
    ClearAreaPicture();
    ui::tellContentReplaced();
}

// The area's id is kept, not a mere flag, so the label does not follow the user into another area.
void frmMain::noteEmpty(bool isEmpty) {
    m_emptyArea = isEmpty ? std::optional(m_walk.areaId()) : std::nullopt;
}

void frmMain::PaintSelectionButtons(const QString &machine) {
    // With nothing noted the optional is empty and equals no id, not even an empty one, so the
    // label is hidden.
    lblNothingHere->setVisible(m_emptyArea == m_walk.areaId());
    if (m_choices == AsTree) {
        treMain->setVisible(true);
        SelectTreeNode(m_walk.areaId(), machine);
        EnablePaging();
        return;
    }
    treMain->setVisible(false);
    // Every tile is gone through, also those without an item, which hides what a fuller page left
    // behind.
    for (const MachineTile *tile : cmdSelect)
        ShowSelectionButton(tile->index(), m_walk.onTile(tile->index()));
    EnablePaging();
}

// The keys of what is gone go to the window: Qt would give them to the next control, which may log off.
void frmMain::hideOrShow(ui::Widget *choice, bool show) {
    // To be asked before hiding, because a hidden control has lost the focus already.
    if (!show && choice->hasFocus())
        setFocus();
    choice->setVisible(show);
}

void frmMain::ShowSelectionButton(int i, const PlantWalk::Item *item) {
    MachineTile *tile = cmdSelect(i);
    // Without an item the old caption and colours stay on the tile, which is hidden below anyway.
    if (item) {
        tile->setCaption(item->caption);
        tile->setBackColor(modGUI_Uti::PresentStateColor(item->color));
        tile->setUnexplained(item->isUnexplained);
        tile->setPicture(pictureOf(item->id, item->image));
    }
    hideOrShow(tile, item != nullptr);
    // The empty array holds zeros, and role 0 means no sign: a tile without an item loses all its
    // signs through the same loop.
    const auto roles = item ? modGUI_Uti::shownNotifications(item->state) : std::array<int, signKinds>{};
    for (size_t kind = 0; kind < roles.size(); ++kind) {
        TarskButton *sign = m_signs[kind](i);
        if (roles[kind] != 0)
            sign->setBackColor(modCommon::PresentColor(roles[kind]));
        hideOrShow(sign, roles[kind] != 0);
    }
}

// Once the level has been read: the roles there may have to be asked for.
void frmMain::showAddButton() {
    cmdAddProcArea->setVisible(!m_showsMachine &&
                               modMain::UserHasLineRole(Pers::Administrator, m_walk.areaToAsk()));
}

void frmMain::EnablePaging() {
    // Back closes a machine, turns a page or leaves an area, so it is off only on the first page
    // of the top level. Forward only turns pages, which the tree does not have.
    cmdPrev->setEnabled(m_showsMachine || m_walk.isBelowTop() || m_walk.hasPreviousPage());
    cmdNext->setEnabled(!m_showsMachine && m_choices == AsTiles && m_walk.hasNextPage());
}

// Null while it is on its way.
QPixmap frmMain::pictureOf(const QString &machine, const QString &extension) {
    const QPixmap *picture = extension.isEmpty()
                                 ? nullptr
                                 : m_pictures.find(modCommon::JoinKeyParts(u"Mach"_s, machine, extension));
    return picture ? *picture : QPixmap();
}

void frmMain::showPictures() {
    for (int tile = 0; tile < PlantWalk::pageSize; ++tile) {
        // A picture may arrive after its tile was painted; only tiles with an item are given
        // theirs, the hidden ones are passed over.
        if (const PlantWalk::Item *item = m_walk.onTile(tile))
            cmdSelect(tile)->setPicture(pictureOf(item->id, item->image));
    }
    showPicture();
}

// --- Pages and levels

void frmMain::previousLevel() {
    // One step at a time: first out of the machine, then back through the pages, then up a level.
    // From the second page of an area it takes two presses to leave it.
    if (m_showsMachine) {
        // The machine just left stays the chosen one, so that the tree marks it again.
        m_chosenKey = m_machine;
        ResetScreenButtons();
        PaintSelectionButtons(m_chosenKey);
        if (m_choices == AsTree)
            treMain->setFocus();
        RefreshView(false, false, m_chosenKey);
    } else if (m_walk.hasPreviousPage() && m_choices == AsTiles) {
        previousPage();
    } else if (m_walk.leave()) {
        m_chosenKey.clear();
        ShowBreadcrumbs();
        PaintSelectionButtons({});
        RefreshView(false, false, {});
    }
    EnablePaging();
}

void frmMain::LeaveMachines(const QStringList &gone) {
    if (m_showsMachine && gone.contains(m_machine))
        previousLevel();
}

void frmMain::nextPage() {
    // The walk holds the items of all pages, so turning one needs a repaint but no reading. At the
    // last page nothing happens.
    if (m_walk.nextPage())
        PaintSelectionButtons({});
}

void frmMain::previousPage() {
    if (m_walk.previousPage())
        PaintSelectionButtons({});
}

// --- The trail

void frmMain::AddBreadcrumb(const QString &id, const QString &caption) {
    m_walk.enter(id, caption);
    ShowBreadcrumbs();
}

void frmMain::SetBreadcrumbs(const QStringList &names) {
    // The names come from treeNodePressed with the innermost area first and the top one last.
    m_walk.follow(names);
    ShowBreadcrumbs();
}

void frmMain::CutBreadcrumbs(int level) {
    if (m_showsMachine)
        ResetScreenButtons();
    m_walk.cutBehind(level);
    ShowBreadcrumbs();
    PaintSelectionButtons({});
    RefreshView(false, false, {});
}

void frmMain::breadcrumbPressed(int level) {
    m_chosenKey.clear();
    if (m_choices == AsTree) {
        // All branches are forgotten, then SelectTreeNode opens just the way to the pressed level.
        // This comes before the cut, while the trail is still whole.
        m_openTreeKeys.clear();
        m_treeKey.clear();
        if (level < 1)
            modGUI_Uti::ExpandNodesByText(treMain, {});
        else
            SelectTreeNode(m_walk.crumbs().value(level).id, {});
    }
    CutBreadcrumbs(level);
}

// One button a level. When the trail is longer than its room, the first ones show their id alone.
void frmMain::ShowBreadcrumbs() {
    const int gap = cmdBreadcrumbs(0)->height() / 11;
    const int levels = int(m_walk.crumbs().size());
    // From the highest button down to those still needed; button 0 always stays. With buttons up
    // to 4 and 3 levels, 4 and 3 go, 1 and 2 are used again.
    for (int level = cmdBreadcrumbs.upperBound(); level > 0 && level >= levels; --level)
        delete cmdBreadcrumbs.remove(level);
    const TarskButton *home = cmdBreadcrumbs(0);
    int width = 0;
    for (int level = 1; level < levels; ++level) {
        if (!cmdBreadcrumbs.contains(level))
            addCrumbButton(level);
        // The caption comes before the width is read, as the button sizes itself by its text.
        cmdBreadcrumbs(level)->setCaption(m_walk.caption(level));
        width += cmdBreadcrumbs(level)->width() + gap;
    }
    const int end = find<TarskButton>(u"graSandClock"_s)->left();
    int left = home->left() + home->width() + gap;
    for (int level = 1; level < levels; ++level) {
        TarskButton *crumb = cmdBreadcrumbs(level);
        // Here width is the room for this crumb and those after it. With gap 4, left 50, end 200
        // and crumbs of 100 and 80, it is 188: 238 is too far, so the first shows its id. If that
        // takes 30, left becomes 84 and width 84; 168 fits, and the second keeps its name.
        if (left + width > end) {
            width -= crumb->width();
            crumb->setCaption(u' ' + m_walk.crumbs()[level].id + u' ');
            width += crumb->width();
        }
        crumb->setLeft(left);
        left += crumb->width() + gap;
        width -= crumb->width() + gap;
    }
}

void frmMain::addCrumbButton(int level) {
    const TarskButton *home = cmdBreadcrumbs(0);
    auto *crumb = new TarskButton(this);
    crumb->copySettings(*home);
    crumb->setIcon(IC_None);
    crumb->setSquared(false);
    crumb->setAutoSize(true);
    crumb->setFocusPolicy(Qt::TabFocus);
    crumb->moveTo(home->left(), home->top(), home->width(), home->height());
    cmdBreadcrumbs.insert(level, crumb);
    crumb->setName(home->name());
    // The button before it must exist already, which holds because ShowBreadcrumbs adds them in
    // rising order.
    setTabOrder(cmdBreadcrumbs(level - 1), crumb);
    connect(
        crumb, &TarskButton::clicked, this, [this, level] { breadcrumbPressed(level); },
        Qt::QueuedConnection); // which deletes the buttons behind it
    crumb->setVisible(true);
}

// --- Tiles or tree

void frmMain::switchChoices() {
    // Before m_choices changes, as it hides the kind in use.
    HideChoices(false);
    if (m_choices == AsTree) {
        m_choices = AsTiles;
    } else {
        m_choices = AsTree;
        FlushInput();
        treMain->clear(); // what it has shown may be long ago
        if (!m_showsMachine)
            setWaiting({});
    }
    cmdTreeView->setIcon(m_choices == AsTiles ? IC_Tree : IC_Tiles);
    VarnecPDB::PdbSetValue(u"Opti"_s, u"ChoicesType"_s, QString::number(m_choices));
    // With a machine open only the setting changes; previousLevel paints the new kind on the way
    // back.
    if (!m_showsMachine)
        PaintSelectionButtons({});
    RefreshView(false, true, {});
}

void frmMain::addToArea() {
    const ScopedValue asking(m_skipActivation, true);
    const QString area = m_walk.areaToAsk(); // machines stand in areas, not in the company itself
    // Only below the top and on a level of machines is a machine chosen; everywhere else a new
    // area is created.
    const bool isAdded = m_walk.isBelowTop() && m_walk.areMachines() ? modGUI_Uti::ChooseProcessForArea(area)
                                                                     : modGUI_Uti::CreateArea(area);
    if (isAdded)
        readAgain();
}

// --- The menu of an area or machine

void frmMain::RightClickTarget(const QString &id, bool isMachine) {
    const bool mayChange = isMachine ? modMain::UserHasLineRole(Pers::Administrator, m_walk.areaId()) ||
                                           id == CurrentPerson().Id_Proc
                                     : modMain::UserHasLineRole(Pers::Administrator, id);
    // An empty id would equal the Id_Proc of a person who has none, so it must be ruled out here.
    if (mayChange && !id.isEmpty())
        ShowTreeMenu(id, !isMachine);
}

void frmMain::RightClickWindow() {
    const QString area = m_walk.areaId();
    if (!area.isEmpty() && modMain::UserHasLineRole(Pers::Administrator, area))
        ShowTreeMenu(area, true);
}
