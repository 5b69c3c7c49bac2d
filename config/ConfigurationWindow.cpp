/*
 * Runs a window that edits a list of records: the list, entries for one record, and commands to
 * insert, modify, delete, move and save. buildFrame lays the window out and connects its controls;
 * after that each edit by the user leads to showNextStep, which derives the state of the buttons
 * from isEdited, hasChanges and canAccept. The list sits in either m_flex or m_list, and the row
 * methods hide the difference by counting records from 0. m_shownRow is the record behind the
 * entries, negative for a new one, and m_isFilling marks texts set by code so that they don't
 * count as typing. Accept asks its questions, settles with others, stores and only then leaves.
 */
#include "config/ConfigurationWindow.h"
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/recordChanges.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/secondPress.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr double rowHeight = 68; // an entry with its label, or a command
constexpr double leftPart = 656; // as in the windows that record

layout::Item tall(layout::Item button) {
    return button.height(layout::stretch);
}

} // namespace

// --- The frame

ConfigurationWindow::Item ConfigurationWindow::records(const char *grid) {
    return layout::withBars(layout::grid(m_flex, grid), scrVert, scrHoriz);
}

// Puts the list in m_list with its captions in m_titles. m_flex is left alone, and a null m_flex
// is what tells grid, chosenRow, chooseRow and fitColumns to use this kind.
ConfigurationWindow::Item ConfigurationWindow::records(const char *titles, const char *grid) {
    return layout::withBars(layout::titledGrid(m_titles, titles, m_list, grid), scrVert, scrHoriz);
}

// Takes the frame by value because its entries are rearranged on the way: rows below is a
// reference into this copy. The connecting comes last, since it goes through the controls of the
// window.
void ConfigurationWindow::buildFrame(Frame frame) {
    using namespace layout;
    m_title = frame.title;
    Items head{label(lblTitle, "lblTitle", frame.owner.empty() ? stretch : 300)
                   .key(frame.title)
                   .height(48)
                   .letters(18, QFont::DemiBold)};
    head.insert(head.end(), frame.owner.begin(), frame.owner.end());
    head.push_back(headerIcons(frame.helpPage));

    Items first{tall(button(cmdInsert, "cmdInsert", IC_Insert, stretch))};
    if (frame.hasOrder)
        first.push_back(row({tall(button(cmdUpdateOrder, 0, "cmdUpdateOrder", IC_Up, stretch).key({})),
                             tall(button(cmdUpdateOrder, 1, "cmdUpdateOrder", IC_Down, stretch).key({}))})
                            .width(stretch));
    const Item second = row({tall(button(cmdModify, "cmdModify", IC_Modify, stretch)),
                             tall(button(cmdDelete, "cmdDelete", IC_Delete, stretch))});
    const Item commands = column({row(first).height(rowHeight), Item(second).height(rowHeight)});

    // A page button shares the row of the first entry, so a frame with such a button needs at
    // least one entry.
    Items &rows = frame.entries;
    if (!frame.pageButton.empty())
        rows.front() = row({rows.front().width(stretch), unlabelled(frame.pageButton.front())});
    for (Item &entries : rows)
        entries.height(rowHeight);
    Item body = space();
    if (frame.beside.empty()) {
        // With nothing beside the list, the last two entries stand next to the two rows of
        // commands. Of five entries, three stay full width below the list and two go left of the
        // commands; a single entry goes there alone, and with none the left part is empty.
        const auto low = rows.end() - std::min<std::ptrdiff_t>(2, std::ssize(rows));
        Item last = row({column({low, rows.end()}).width(leftPart).height(stretch), commands});
        // The items are copied into last before this, as erasing makes low invalid.
        rows.erase(low, rows.end());
        rows.push_back(last.spacing(16).height(2 * rowHeight + gap));
        body = column({frame.records, column(rows)}).spacing(12);
    } else {
        body = row({column({frame.records, column(rows)}).spacing(12).width(leftPart),
                    column({column(frame.beside).spacing(12).height(stretch), commands})});
        body.spacing(16);
    }

    Items foot{tall(button(cmdCancel, "cmdCancel", IC_Close, 96)), space(8)};
    foot.insert(foot.end(), frame.others.begin(), frame.others.end());
    // Starts disabled; showNextStep enables it once canAccept agrees.
    const Item accept = tall(button(cmdAccept, "cmdAccept", IC_Accept, stretch)).disabled();
    build(column({row(head).height(48), body.height(stretch),
                  row({row(foot).width(leftPart), accept}).spacing(16).height(rowHeight)})
              .spacing(12));
    connectCommands();
}

void ConfigurationWindow::connectCommands() {
    connect(cmdInsert, &TarskButton::clicked, this, [this] { insertRecord(); });
    // The row is tested again at the press, so modifyRecord and deleteRecord can count on a chosen
    // record.
    connect(cmdModify, &TarskButton::clicked, this, [this] {
        if (chosenRow() >= 0)
            modifyRecord();
    });
    connect(cmdDelete, &TarskButton::clicked, this, [this] {
        if (chosenRow() >= 0)
            deleteRecord();
    });
    // The buttons exist only in a frame with hasOrder, hence the test for null. Index 0 moves the
    // record by -1, towards the top, and index 1 by +1.
    for (const int index : {0, 1}) {
        if (auto *button = find<TarskButton>(u"cmdUpdateOrder"_s, index))
            connect(button, &TarskButton::clicked, this, [this, index] { moveRecord(index == 0 ? -1 : 1); });
    }
    connect(cmdAccept, &TarskButton::clicked, this, [this] { accept(); });
    connect(cmdCancel, &TarskButton::clicked, this, [this] { cancel(); });

    if (grid())
        connectGrid();
    // Runs for code that fills the entries as well, so it stays quiet while m_isFilling is set.
    const auto edited = [this] {
        if (!m_isFilling)
            showNextStep();
    };
    for (ui::Control *control : controls()) {
        if (auto *box = dynamic_cast<ui::TextBox *>(control))
            connect(box, &ui::TextBox::changed, this, edited);
        else if (auto *combo = dynamic_cast<ui::ComboBox *>(control))
            connect(combo, &ui::Widget::clicked, this, edited);
        else if (auto *check = dynamic_cast<ui::CheckBox *>(control))
            connect(check, &ui::Widget::clicked, this, edited);
    }
}

void ConfigurationWindow::connectGrid() {
    // Serves both the change of row and the click, because a click on the row already chosen
    // changes no row. Such a click still calls showChosen if the entries were edited; with nothing
    // edited it does nothing. The caption row of a flex grid counts as -1 and is ignored.
    const auto choose = [this] {
        const bool isShown = chosenRow() == m_shownRow && !isEdited();
        if (chosenRow() < 0 || isShown)
            return;
        // The next record comes into view, too.
        ui::afterPress(grid(), [list = grid()] {
            list->ensureRowVisible(std::min(list->row() + 1, list->rows() - 1));
            // The chosen row comes second so that it wins if both don't fit. On the last row the
            // minimum yields that row itself.
            list->ensureRowVisible(list->row());
        });
        showChosen();
    };
    if (m_flex)
        connect(m_flex, &ui::FlexGrid::selChanged, this, choose);
    else
        connect(m_list, &ui::ListGrid::rowChanged, this, choose);
    connect(grid(), &ui::Widget::clicked, this, choose);
}

// At most one button becomes the default. Edited entries point to Insert for a new record or
// Modify for a shown one; without them it is Accept, if there is something to accept. Focus has to
// move before the buttons are disabled, and the tag has to be set before the caption is translated
// from it.
void ConfigurationWindow::showNextStep() {
    const bool hasNew = isEdited();
    const bool isChanged = hasChanges();
    // The focus of a button that turns grey would go on to Cancel.
    if (grid() && chosenRow() < 0 && (activeControl() == cmdModify || activeControl() == cmdDelete))
        grid()->setFocus();
    cmdInsert->setDefault(hasNew && m_shownRow < 0);
    cmdModify->setDefault(hasNew && m_shownRow >= 0);
    cmdModify->setEnabled(chosenRow() >= 0);
    cmdDelete->setEnabled(chosenRow() >= 0);
    cmdAccept->setDefault(canAccept() && !hasNew);
    cmdAccept->setEnabled(canAccept());
    // With nothing to lose it is just the way out.
    cmdCancel->setTag(isChanged ? u"cmdCancel"_s : u"cmdClose"_s);
    cmdCancel->setCaption(VarnekLan::TranslateText(cmdCancel->tag()));
}

// --- Opening, saving, leaving

void ConfigurationWindow::ShowIt(ui::Form *returnTo) {
    // The caption is set first, but the window opens only if the records could be read; otherwise
    // there is just the message.
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(m_title)));
    if (readRecords())
        openFrom(returnTo);
    else
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
}

// The questions come one at a time and the first answer other than Yes ends the saving before
// anything is stored. With no questions it goes straight on.
bool ConfigurationWindow::save() {
    const auto maySave = [](const QString &key) { return VarnekLan::ShowMessage(key) == VarnekLan::Yes; };
    return std::ranges::all_of(saveQuestions(), maySave) && saveWithoutQuestion();
}

// Returns true only if the records were stored, which is what lets accept leave the window. After
// a refusal the window stays open with its buttons brought up to date.
bool ConfigurationWindow::saveWithoutQuestion() {
    if (!settleWithOthers()) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return false;
    }
    QString reason;
    bool isStored = false;
    {
        // The block ends the wait cursor before a refusal is told.
        const ui::WaitCursor wait(this);
        isStored = storeRecords(reason);
    }
    if (!isStored)
        record::tellRefused(VarnekLan::TranslateText(m_title), reason);
    showNextStep();
    return isStored;
}

bool ConfigurationWindow::mayDropEntries() const {
    return !isEdited() || VarnekLan::ShowMessage(u"6"_s) == VarnekLan::Yes;
}

void ConfigurationWindow::accept() {
    if (mayDropEntries() && save())
        leave();
}

// Asks at most once: changed records and edited entries share the same question, and
// mayDropEntries is consulted only when there are no changes.
void ConfigurationWindow::cancel() {
    if (hasChanges() ? VarnekLan::ShowMessage(u"6"_s) == VarnekLan::Yes : mayDropEntries())
        leave();
}

void ConfigurationWindow::leave() {
    goBack();
}

// --- The list

ui::GridBase *ConfigurationWindow::grid() const {
    // The cast gives both branches a common type. The result is null when the window has no list,
    // which connectCommands and showNextStep test for.
    return m_flex ? static_cast<ui::GridBase *>(m_flex) : m_list;
}

// Row 0 of a flex grid holds the captions.
int ConfigurationWindow::chosenRow() const {
    return m_flex ? m_flex->row() - 1 : m_list->row();
}

// Takes a record number, the inverse of chosenRow: record 0 is row 1 of a flex grid. With -1 the
// flex grid goes to its caption row and the list to -1, so nothing is chosen and there is nothing
// to scroll to.
void ConfigurationWindow::chooseRow(int row) {
    grid()->setRow(m_flex ? row + 1 : row);
    if (row < 0)
        return;
    // Stretches the selection to the last column, so that the whole record is marked.
    if (m_flex)
        m_flex->setColSel(m_flex->cols() - 1);
    grid()->ensureRowVisible(grid()->row());
}

void ConfigurationWindow::fitColumns() {
    if (m_flex)
        VarnekUti::AutoFitGridColumns(m_flex, {}, 0);
    else
        VarnekUti::AutoFitTitledGridColumns(m_list, m_titles, {});
}

// --- What is wrong

bool ConfigurationWindow::refuse(ui::Widget *entry, const QString &message) {
    modGUI_Uti::SafeSetFocus(entry);
    VarnekLan::ShowMessage(message);
    return false;
}

bool ConfigurationWindow::refuse(ui::Widget *entry, const QString &name, const QString &reason) {
    modGUI_Uti::SafeSetFocus(entry);
    VarnekLan::ShowMessage(u"22"_s, VarnekLan::TranslateText(name), reason);
    return false;
}

// Stops at the first box holding a vertical bar, tab or line break. The box is revealed before
// refuse gives it the focus, for windows that set reveal.
bool ConfigurationWindow::checkSeparators(const EntryList &entries) {
    static const QRegularExpression separators(u"[|\\t\\r\\n]"_s);
    for (const EntryList::Box &entry : entries.boxes()) {
        if (!entry.box->text().contains(separators))
            continue;
        if (entries.reveal)
            entries.reveal(entry.box);
        return refuse(entry.box, QLatin1StringView(entry.name),
                      VarnekLan::TranslateText(u"IncorrectCharacter"_s) + u'|');
    }
    return true;
}

// The handlers keep a reference to all, so it must live as long as these connections. Each change
// is filed, trimmed, under the language chosen at that moment.
void ConfigurationWindow::connectDescription(ui::TextBox *box, ui::ComboBox *languages, Descriptions &all) {
    modGUI_Uti::ConnectEntry(box, u"lblDescKeyb"_s, {.type = VarnekUtiCommon::FreeTextValue});
    connect(box, &ui::TextBox::changed, this, [this, box, languages, &all] {
        if (m_isFilling)
            return;
        FieldFormat::OnChange(*box, VarnekUtiCommon::FreeTextValue);
        all.setDescription(languages->text(), box->text().trimmed());
        showNextStep();
    });
    connect(languages, &ui::Widget::clicked, this,
            [this, box, languages, &all] { showDescription(box, languages, all); });
}

void ConfigurationWindow::showDescription(ui::TextBox *box, const ui::ComboBox *languages,
                                          const Descriptions &all) {
    // Without this the change of text would be taken for typing and written back into the
    // descriptions.
    const ScopedValue filling(m_isFilling, true);
    box->setText(all.DescByLang(languages->text()));
}

// Picks the language that the others are filled from. The user's own language wins if its text is
// present and differs from the pattern; otherwise it is the language chosen in the box. If the own
// text still reads as in the shown record and another language was edited, that other one is the
// source. A new record has an empty pattern, so any own text counts as typed.
void ConfigurationWindow::fillOthers(Descriptions &typed, const ui::ComboBox *languages,
                                     const Descriptions &shown) const {
    const Descriptions pattern = m_shownRow < 0 ? Descriptions() : shown;
    const QString &own = program().person.Lang;
    const QString &text = typed.DescByLang(own);
    const bool isTyped = !text.isEmpty() && text != pattern.DescByLang(own);
    typed.fillOthers(isTyped ? own : languages->text(), pattern);
}

QList<int> ConfigurationWindow::chosenFirst(const ui::ComboBox *languages) {
    QList<int> places;
    const int count = languages->listCount();
    // Starts at the chosen language and wraps round: with three languages and index 1 the order is
    // 1, 2, 0. No choice, index -1, counts as 0, and an empty list never reaches the division.
    for (int i = 0; i < count; ++i)
        places << (std::max(languages->listIndex(), 0) + i) % count;
    return places;
}

// Only the text in the box must not be empty; the other languages are checked just for characters.
// The chosen language comes first, so its fault is reported before those out of sight. Without
// former every text is checked.
bool ConfigurationWindow::checkDescriptions(ui::TextBox *box, ui::ComboBox *languages,
                                            const Descriptions &typed, const Descriptions *former) const {
    if (box->text().trimmed().isEmpty())
        return refuseMissing(box);
    for (const int language : chosenFirst(languages)) {
        const QString name = languages->list(language);
        const QString &text = typed.DescByLang(name);
        // An unchanged text passes even with a character that is refused now, so an old record can
        // still be modified.
        if (former && text == former->DescByLang(name))
            continue;
        const bool hasHyphen = text.contains(u'-'); // lists join code and description with it
        if (!hasHyphen && !CommPort::ForbiddenChars(text))
            continue;
        // The language goes first, because the handler from connectDescription files the text
        // under whichever language is chosen.
        languages->setListIndex(language);
        box->setText(text);
        return refuse(box, u"CodOrDescrition"_s,
                      hasHyphen ? VarnekLan::TranslateText(u"CharacterNotAllowed"_s) + u" '-'."_s
                                : VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                                      CommPort::ForbiddenChars_String());
    }
    return true;
}

bool ConfigurationWindow::checkCharacters(ui::TextBox *entry, const QString &name) {
    return !CommPort::ForbiddenChars(entry->text()) ||
           refuse(entry, name,
                  VarnekLan::TranslateText(u"IncorrectCharacter"_s) + CommPort::ForbiddenChars_String());
}

// A list of 100 characters or more is shown as continuing, with dots added. A shorter one only
// loses its trailing comma: "4,7," becomes "4,7".
void ConfigurationWindow::tellUsed(const QString &record, const QString &ids, bool isRenamable) {
    constexpr int longest = 100;
    QString list = ids;
    if (list.size() >= longest)
        list += u" ..."_s;
    else if (list.endsWith(u','))
        list.chop(1);
    VarnekLan::ShowMessage(isRenamable ? u"DELUSED"_s : u"DELREFERENCE"_s, VarnekLan::TranslateText(record),
                           list);
}
