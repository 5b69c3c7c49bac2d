/*
 * Lets a person pick one entry from pages of 20 tiles, narrowed by a filter and nested in levels.
 * A list is built into the present level, ShowIt opens the dialog over the asking window, and
 * choose either opens a group as the next level or hands the id to the Chooser's callbacks. Each
 * level keeps all its choices and, apart from them, the indexes that pass the filter; tiles, keys
 * and page buttons work on those indexes through choiceAt and drawPage. finish, cancel and giveUp
 * are the ways out, and they empty m_chooser so that a closed dialog holds no caller.
 */
#include "app/frmSelect.h"
#include "app/frmMain.h"
#include "core/common/Pieces.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/ui/Visited.h"
#include "core/ui/formSize.h"
#include "core/ui/lists.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

frmSelect::frmSelect() : Window(u"frmSelect"_s) {
    describe();
    connectControls();
}

void frmSelect::describe() {
    using namespace layout;
    const auto tall = [](Item button) { return button.height(stretch); };

    const Item title =
        column({label(lblGroup, "lblGroup", 28).key({}), label(lblMachine, "lblMachine").key({})});
    const Item head = row({Item(title).spacing(0), headerIcons()});
    const Item filter = row({
        label(lblFilter, "lblFilter", 56).height(44),
        text(txtSel, "txtSel", 320).height(stretch),
        tall(button(cmdFilter, "cmdFilter", IC_Search, 68)).key({}),
        tall(button(cmdAll, "cmdAll", IC_Tiles, 128)),
        space(),
        tall(button(cmdNew, "cmdNew", IC_Insert)).key(u"cmdTUNew"_s).hidden(),
    });
    // The delete mark stands in the lower right corner of its choice.
    const auto choice = [&](int i) {
        const Item mark = button(cmdDel, i, "cmdDel", IC_Delete, 44).key({}).hidden();
        return inside(layout::control(cmdSelect, i, "cmdSelect").key({}).hidden(),
                      column({space(), row({space(), mark})}))
            .width(stretch)
            .height(stretch);
    };
    const auto choices = [&](int i) {
        // Row i takes five slots in sequence: row 2 has 10 to 14. With 20 tiles there are rows 0
        // to 3.
        return row({array(columns * i, columns * i + columns - 1, choice)}).height(stretch);
    };
    // Both layers fill the same area, which is why drawPage can take the geometry of lblNothing as
    // the room for the tiles.
    const Item place = layers({
        label(lblNothing, "lblNothing").key(u"NoData"_s).hidden(),
        column({array(0, tiles / columns - 1, choices)}),
    });
    const Item foot = row({
        tall(button(cmdCancel, "cmdCancel", IC_Close, 112)), space(8),
        tall(button(cmdBack, "cmdBack", IC_Back, 160)).key(u"cmdPaused2"_s).hidden(),
        tall(button(cmdForward, "cmdForward", IC_Forward, 68)).key({}).hidden(), space(),
        tall(button(cmdPrev, "cmdPrev", IC_Move_Previous, 136)).key({}).hidden(),
        label(lblPage, "lblPage", 88).height(44).key({}),
        tall(button(cmdNext, "cmdNext", IC_Move_Next, 136)).key({}).hidden(),
        space(188), // the keypad's OK stands here, and gloves press twice
    });
    build(column({Item(head).height(48), Item(filter).height(52), Item(place).height(stretch),
                  Item(foot).height(68)})
              .spacing(12));

    lblGroup->setFontSize(18);
    lblGroup->setFontWeight(QFont::DemiBold);
    for (ui::Label *text : {lblPage, lblNothing}) {
        text->setFontSize(13.5);
        text->setAlignment(ui::TextCentre);
    }
    mnu = new ui::Menu(this, u"mnu"_s);
    mnuMove = new ui::Menu(mnu, u"mnuMove"_s);
    mnuMoveLeft = mnuMove->addEntry(u"mnuMoveLeft"_s);
    mnuMoveRight = mnuMove->addEntry(u"mnuMoveRight"_s);
}

void frmSelect::connectControls() {
    // The handlers are tied to slots, not to choices. What a slot stands for is looked up at the
    // moment of the press, so they hold for each page and level.
    for (int slot = 0; slot < tiles; ++slot) {
        connect(cmdSelect(slot), &TarskButton::clicked, this, [this, slot] { choose(slot); });
        connect(cmdSelect(slot), &ui::Widget::mouseReleased, this, [this, slot](int button) {
            if (button == 2)
                openMoveMenu(slot);
        });
        connect(cmdDel(slot), &TarskButton::clicked, this, [this, slot] { removeChoice(slot); });
    }
    // Both entries hand over the slot of the later of two neighbours: with tag 3, left passes 3
    // and right passes 4.
    connect(mnuMoveLeft, &ui::MenuEntry::clicked, this, [this] { moveState(mnuMove->tag().toInt()); });
    connect(mnuMoveRight, &ui::MenuEntry::clicked, this, [this] { moveState(mnuMove->tag().toInt() + 1); });
    connect(cmdFilter, &TarskButton::clicked, this, &frmSelect::cmdFilter_Click);
    connect(cmdAll, &TarskButton::clicked, this, [this] {
        txtSel->setText({});
        cmdFilter_Click();
    });
    connect(cmdNew, &TarskButton::clicked, this, &frmSelect::createChoice);
    connect(cmdCancel, &TarskButton::clicked, this, &frmSelect::cancel);
    connect(cmdBack, &TarskButton::clicked, this, [this] { goToLevel(m_level - 1); });
    connect(cmdForward, &TarskButton::clicked, this, [this] { goToLevel(m_level + 1); });
    connect(cmdPrev, &TarskButton::clicked, this, [this] { turnPage(-tiles); });
    connect(cmdNext, &TarskButton::clicked, this, [this] { turnPage(tiles); });
    connect(txtSel, &ui::Widget::gotFocus, this, [this] { VarnekUti::SelectAllText(txtSel); });
    connect(txtSel, &ui::Widget::mouseReleased, this, [this] {
        modGUI_Uti::ShowInputKeyboard(txtSel, {.operation = FilterSelection,
                                               .type = VarnekUtiCommon::FreeTextValue,
                                               .fieldName = VarnekLan::TranslateText(u"lblFilter"_s)});
    });
    connect(this, &ui::Form::activated, this, &frmSelect::drawPage); // the colours may have changed
    connect(this, &ui::Form::resized, this, &frmSelect::drawPage);
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, &frmSelect::keyDown);
}

// --- Lists

void frmSelect::ClearHistory() {
    // One level always remains, since level() indexes the list without a check.
    m_levels = {{.title = VarnekLan::TranslateText(u"Select"_s)}};
    m_level = 0;
    m_kind = OwnList;
}

void frmSelect::ClearChoices() {
    level().choices.clear();
    level().shown.clear();
    level().pageStart = 0;
}

void frmSelect::AddToChoices(const Choice &choice) {
    // shown holds indexes into choices, so the size is read before the choice is appended: the
    // first one gets 0. A new choice counts as passing the filter.
    level().shown.append(level().choices.size());
    level().choices.append(choice);
}

void frmSelect::SaveState(int number) {
    level().number = number;
}

void frmSelect::begin(Kind kind, const QString &titleKey) {
    ClearHistory();
    // ClearHistory sets the kind back to OwnList, so it has to run before this.
    m_kind = kind;
    level().title = VarnekLan::TranslateText(titleKey);
    // fillProducts may have put a longer text here for an earlier list.
    lblNothing->setCaption(VarnekLan::TranslateText(u"NoData"_s));
}

// An empty level behind the present one; what lay there before is gone.
void frmSelect::StoreHistory(const QString &title, const QString &group) {
    // The levels ahead go first. With four levels already there, the new one makes five and the
    // oldest drops out, so m_level stays at 3.
    m_levels.resize(m_level + 1);
    m_levels.append({.title = title, .group = group, .number = level().number + 1});
    if (m_levels.size() > levels)
        m_levels.removeFirst();
    m_level = int(m_levels.size()) - 1;
}

void frmSelect::ShowIt(const Chooser &chooser, const Opening &opening) {
    // showProducts passes m_chooser itself, so the copy is taken before the member is written.
    const Chooser asking = chooser; // may be the present one
    m_chooser = asking;
    // choose compares this number to notice that the dialog was opened again while a callback ran.
    ++m_use;
    // The connection outlasts this opening, and UniqueConnection keeps a window that asks
    // repeatedly from being connected twice. giveUp sorts out windows that no longer ask.
    if (auto *window = qobject_cast<Window *>(m_chooser.window))
        connect(window, &Window::opensAnew, this, &frmSelect::giveUp, Qt::UniqueConnection);
    m_option = opening.option;
    m_machine = opening.machine;
    txtSel->setText(opening.filter);
    // An empty filter skips the pass, and shown stays as the list was built.
    if (!opening.filter.isEmpty())
        filterChoices(opening.onlyByPrefix);
    // The single choice is taken before the dialog appears. choose reads m_option and m_chooser,
    // so both must be set by now.
    if (opening.takeOnlyOne && level().shown.size() == 1) {
        level().pageStart = 0;
        return choose(0);
    }
    QString machine = m_machine;
    if (!machine.isEmpty())
        machine += u'-' + VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + m_machine, u"Desc"_s);
    lblMachine->setCaption(opening.subject.isEmpty() ? machine : machine + u" · "_s + opening.subject);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"Select"_s)));
    m_keyPosition = 0;
    drawPage();
    if (const frmMain *main = frmMain::ifLoaded(); main && main->visible() && !visible())
        move(main->pos());
    showModeless();
    // The asking window is hidden only after the dialog is up; finish shows it again.
    if (m_chooser.window && m_chooser.window != this)
        m_chooser.window->hide();
    txtSel->setFocus();
}

void frmSelect::giveUp(const ui::Form *window) {
    // Windows that asked earlier are still connected; only the present one may end the dialog.
    if (m_chooser.window != window)
        return;
    emit opensAnew(this); // it may have asked on the keypad
    // With m_chooser emptied first, finish finds no caller and does not bring the window back. The
    // answer of leave is ignored, as the window is already opening for something else.
    const Chooser left = std::exchange(m_chooser, {});
    ++m_use;
    if (left.leave)
        left.leave(m_option);
    finish();
}

// --- Filter and page

// One of the words is enough.
bool frmSelect::isFound(const QStringList &names, bool onlyByPrefix) const {
    const QStringList words = txtSel->text().split(u' ');
    return std::ranges::any_of(
        names, [&](const QString &name) { return Pieces::StrIncludesWords(name, onlyByPrefix, words); });
}

void frmSelect::filterChoices(bool onlyByPrefix) {
    // Only the indexes are rebuilt, so a wider filter can bring back what an earlier one left out.
    Level &shown = level();
    shown.shown.clear();
    shown.pageStart = 0;
    for (qsizetype i = 0; i < shown.choices.size(); ++i) {
        const Choice &choice = shown.choices[i];
        // The detail of a group is taken apart into its names, so that a prefix can match the
        // start of each, not just of the first.
        if (isFound(QStringList{choice.description, choice.id} + choice.detail.split(u" · "_s), onlyByPrefix))
            shown.shown.append(i);
    }
}

void frmSelect::cmdFilter_Click() {
    const ui::WaitCursor wait(this);
    filterChoices(false);
    drawPage();
    txtSel->setFocus();
}

void frmSelect::entryTaken(int operation, const QString &) {
    // The text itself is not needed, since isFound reads txtSel. Answers to other operations are
    // ignored.
    if (operation == FilterSelection)
        cmdFilter_Click();
}

void frmSelect::drawPage() {
    Level &page = level();
    const int count = int(page.shown.size());
    // A page start outside the list falls back to the first page, which also covers an empty
    // result. Callers may therefore change pageStart without checking it.
    if (page.pageStart < 0 || page.pageStart >= count)
        page.pageStart = 0;
    // This is the number of all choices, not of those that pass the filter, so narrowing the list
    // does not change it.
    placeChoices(cmdSelect, lblNothing->geometry(), int(page.choices.size()));
    for (int slot = 0; slot < tiles; ++slot)
        drawTile(slot, choiceAt(slot));
    lblNothing->setVisible(count == 0);
    lblGroup->setCaption(path());
    cmdNew->setVisible(mayConfigure());
    cmdNext->setVisible(page.pageStart + tiles < count);
    cmdPrev->setVisible(page.pageStart >= tiles);
    // With 45 choices and pageStart 20 this reads 2 / 3. Subtracting 1 first keeps 40 choices at
    // two pages.
    lblPage->setCaption(count > tiles
                            ? u"%1 / %2"_s.arg(page.pageStart / tiles + 1).arg((count - 1) / tiles + 1)
                            : QString());
    cmdBack->setVisible(m_level > 0);
    cmdForward->setVisible(m_level + 1 < m_levels.size());
}

// The groups that lead here; at the top what is chosen.
QString frmSelect::path() const {
    QStringList titles;
    // The top title appears only at the top itself. On level 2 the path holds the titles of levels
    // 1 and 2.
    for (int i = std::min(1, m_level); i <= m_level; ++i)
        titles << m_levels[i].title;
    return titles.join(u" › "_s);
}

void frmSelect::drawTile(int slot, const Choice *choice) {
    ChoiceTile *tile = cmdSelect(slot);
    tile->setVisible(choice);
    if (!choice)
        return tile->setCaption({});
    const bool isGroup = choice->colorRole == modCommon::WHITE;
    tile->setBackColor(modCommon::PresentColor(choice->colorRole));
    tile->setCaption(choice->description);
    tile->setDetail(isGroup ? choice->detail : choice->id);
    TarskButton *mark = cmdDel(slot);
    mark->setVisible(mayConfigure() && choice->mayBeRemoved);
    mark->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
    // The edge takes the colour of the background and so does not stand out.
    mark->setStrokeColor(mark->backColor());
    mark->setForeColor(modCommon::PresentColor(modCommon::GREY_MID)); // twenty marks, quieter than the names
}

const frmSelect::Choice *frmSelect::choiceAt(int slot) {
    const Level &page = level();
    const qsizetype place = page.pageStart + slot;
    // Slot 3 on a page that starts at 20 is shown[23], and that entry is the index into choices.
    // Past the end there is no choice. The pointer leads into the level's list, so whoever changes
    // the levels must copy the choice first.
    return slot >= 0 && place < page.shown.size() ? &page.choices[page.shown[place]] : nullptr;
}

// The machine's setting has one bit for products and one for states.
bool frmSelect::mayConfigure() const {
    // Setting 3 allows both, 2 only states. A list of another window never matches, so it gets
    // neither the new button nor delete marks.
    return (m_kind == ProductList && m_products.allowConf & 1) ||
           (m_kind == StateList && m_states.allowConf & 2);
}

// The setting may have changed since the list was opened. False: the person was told.
bool frmSelect::mayStillConfigure() {
    const QString &machine = m_kind == ProductList ? m_products.machine : m_states.machine;
    int &allowed = m_kind == ProductList ? m_products.allowConf : m_states.allowConf;
    // The mask can only take rights away: 3 with a present setting of 1 leaves 1, and a lookup
    // that gives no number leaves 0. Since allowed is a reference, drawPage sees the new value and
    // hides the buttons.
    allowed &= VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + machine, u"AllowConf"_s, true).toInt();
    if (mayConfigure())
        return true;
    VarnekLan::ShowMessage(u"NeedRole"_s);
    drawPage();
    return false;
}

void frmSelect::turnPage(int tilesOn) {
    // drawPage corrects a start outside the list. goToLevel passes 0 simply to redraw and to put
    // the key position back on the first tile.
    level().pageStart += tilesOn;
    drawPage();
    m_keyPosition = 0;
}

void frmSelect::goToLevel(int newLevel) {
    m_level = newLevel;
    turnPage(0);
    ui::tellContentReplaced(); // nobody has read it yet
}

// --- Keys

bool frmSelect::pressIfVisible(TarskButton *button) {
    // The keys send the button's own signal, so they do just what a press does, and a hidden
    // button keeps its action out of reach for them, too.
    if (button->visible())
        emit button->clicked();
    return button->visible();
}

void frmSelect::moveKeyPosition(int step) {
    const int position = m_keyPosition + step;
    // A step that would leave the page or land on a hidden tile changes nothing.
    if (position >= 0 && position < tiles && cmdSelect(position)->visible())
        m_keyPosition = position;
}

// The choice that has the focus; -1: none.
int frmSelect::focusedTile() const {
    for (int tile = 0; tile < tiles; ++tile) {
        if (activeControl() == cmdSelect(tile))
            return tile;
    }
    return -1;
}

// Few choices are large, and fewer stand side by side.
int frmSelect::tilesPerRow() const {
    int count = 1;
    // Tiles stand in the same row when their top edges agree; the first hidden one ends the count.
    // It is never below 1, because goLeft and goRight divide by it.
    while (count < columns && cmdSelect(count)->visible() && cmdSelect(count)->top() == cmdSelect(0)->top())
        ++count;
    return count;
}

// At the end of a row the arrows turn the page, on the first and the last one they change the level.
void frmSelect::goLeft() {
    const int perRow = tilesPerRow();
    if (m_keyPosition % perRow > 0) {
        moveKeyPosition(-1);
    } else if (cmdPrev->visible()) {
        // In the first column the position is also the start of the row. It is kept because
        // turnPage sets the position to 0: from 10 with five per row, the previous page opens at
        // 14, the end of the same row.
        const int row = m_keyPosition;
        turnPage(-tiles);
        moveKeyPosition(row + perRow - 1);
    } else {
        pressIfVisible(cmdBack);
    }
}

void frmSelect::goRight() {
    const int lastColumn = tilesPerRow() - 1;
    const int column = m_keyPosition % (lastColumn + 1);
    if (column < lastColumn && choiceAt(m_keyPosition + 1)) {
        moveKeyPosition(1);
    } else if (column == lastColumn && cmdNext->visible()) {
        // From position 14 with five per row this is 10, so the next page goes on at the start of
        // the same row. When that page has no tile there, the position stays 0.
        const int row = m_keyPosition - lastColumn;
        turnPage(tiles);
        moveKeyPosition(row);
    } else {
        pressIfVisible(cmdForward);
    }
}

void frmSelect::keyDown(int &code) {
    using namespace VarnekUti;
    const int focused = focusedTile();
    // A focused tile overrides the remembered position, which may be out of date after a click.
    // before serves to see below whether the arrows moved it.
    const int before = m_keyPosition = focused < 0 ? m_keyPosition : focused;
    switch (KeyCodeToCommand(code)) {
    case CommandF5:
        pressIfVisible(cmdForward);
        break;
    case CommandF2:
        pressIfVisible(cmdBack);
        break;
    case CommandLeft:
        goLeft();
        break;
    case CommandRight:
        goRight();
        break;
    case CommandUp:
        moveKeyPosition(-tilesPerRow());
        break;
    case CommandDown:
        if (focused >= 0)
            moveKeyPosition(tilesPerRow());
        else if (choiceAt(m_keyPosition)) // from the filter to the choices
            cmdSelect(m_keyPosition)->setFocus();
        break;
    case CommandEnter:
        // Enter on a button or tile belongs to that control; filtering as well would do two things
        // with one press.
        if (activeControl() && activeControl() != txtSel)
            return; // pressed by its own key
        // The code is set to 0 so that the key has no further effect in the text field.
        code = 0;
        cmdFilter_Click();
        break;
    case CommandF1:
        if (headerActions().showHelp)
            headerActions().showHelp(find<TarskButton>(u"graHelp"_s)->tag());
        break;
    case CommandEscape:
        code = 0;
        cancel();
        break;
    default:
        break;
    }
    // The focus follows only when it was on a tile, so that arrows pressed in the filter do not
    // pull it out of the text.
    if (focused >= 0 && m_keyPosition != before && choiceAt(m_keyPosition))
        cmdSelect(m_keyPosition)->setFocus();
}

// --- The choice and the way out

void frmSelect::choose(int slot) {
    const Choice *pressed = choiceAt(slot);
    if (!pressed)
        return;
    const Choice choice = *pressed; // the next level may take its place
    // finish empties m_chooser and a callback may open the dialog anew, so the last steps work on
    // copies.
    const Chooser chooser = m_chooser;
    const int option = m_option;
    const ui::WaitCursor wait(this);
    if (openGroup(choice, chooser))
        return;
    const int use = m_use;
    // A refusal leaves the dialog as it is, ready for another choice.
    if (chooser.accept && !chooser.accept(choice.id, option))
        return;
    if (use == m_use) // else the window has asked for something else meanwhile
        finish();
    // finish has just shown the caller's window, which could cover a message that accept put up.
    if (ui::Form *notice = ui::findForm(u"frmMessage"_s); notice && notice->visible())
        notice->bringToFront();
    // This comes last, so that the window may open the dialog again from here without finish
    // closing it.
    if (chooser.take)
        chooser.take(choice.id, option);
}

bool frmSelect::openGroup(const Choice &choice, const Chooser &chooser) {
    // For a window's own list the callback decides whether an id is a group, whatever its colour.
    // In state lists white marks the groups.
    const bool isOwn = m_kind == OwnList && chooser.openGroup;
    if (!isOwn && !(m_kind == StateList && choice.colorRole == modCommon::WHITE))
        return false;
    // StoreHistory drops the levels ahead and perhaps the oldest, so a group with nothing behind
    // it needs the whole list back, not just the number.
    const QList<Level> before = m_levels;
    const int levelBefore = m_level;
    StoreHistory(choice.description, choice.id);
    const int number = level().number;
    if (isOwn ? chooser.openGroup(choice.id, number, m_option) : fillStates(choice.id, number)) {
        const QList<qsizetype> all = level().shown;
        // The filter text still stands there. If the group was found by its own name, its content
        // is shown in full; if it was found by a name behind it, the same words narrow the new
        // level. Should nothing pass, everything is shown.
        if (!isFound({choice.description, choice.id}, false)) // for what stands in it
            filterChoices(false);
        if (level().shown.isEmpty())
            level().shown = all;
        if (visible())
            goToLevel(m_level);
        return true;
    }
    m_levels = before;
    m_level = levelBefore;
    return false;
}

void frmSelect::finish() {
    // The chooser is emptied before the caller is shown, so that nothing started by that finds the
    // old one. The QPointer turns null if the window is deleted.
    const QPointer<ui::Form> caller = std::exchange(m_chooser, {}).window;
    m_keyPosition = 0;
    if (caller && !caller->visible())
        caller->showModeless();
    hide();
    visited().BackRemove(this);
}

void frmSelect::cancel() {
    // The copy keeps the callback alive if leave itself gives the dialog a new chooser. Without a
    // leave callback the dialog simply closes.
    const Chooser chooser = m_chooser;
    if (!chooser.leave || chooser.leave(m_option))
        finish();
}

void frmSelect::createChoice() {
    if (!mayStillConfigure())
        return;
    // mayStillConfigure lets only product and state lists through, so whatever is not a product
    // list is a state list here.
    m_kind == ProductList ? createProduct() : createState();
}

void frmSelect::removeChoice(int slot) {
    const Choice *choice = choiceAt(slot);
    if (!choice || !choice->mayBeRemoved || !mayStillConfigure())
        return;
    // The id is copied because a successful removal rebuilds the list that choice points into.
    const QString id = choice->id;
    if (VarnekLan::ShowMessage(u"DelRelProc"_s, id + u'-' + choice->description) != VarnekLan::Yes)
        return;
    const ui::WaitCursor wait(this);
    if (m_kind == StateList)
        return removeState(id);
    QString error;
    if (removeProduct(id, error))
        refreshProducts();
    else if (!error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
}
