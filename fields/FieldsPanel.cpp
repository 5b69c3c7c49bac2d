/*
 * Shows one field at a time out of a set that the panels share. A window binds the panel, prepares
 * its fields and refreshes; from there ShowField first has the typed value checked, then moves on
 * and calls draw, which picks box, list or button by the field's type. Since there is just one
 * current set, takeTurn swaps it whenever another panel goes to work, and it must run before
 * fields are prepared. While the program itself fills the controls, m_isFilling is set.
 */
#include "fields/FieldsPanel.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "data/fields/Comv.h"
#include "data/fields/fieldTexts.h"

#include <QEvent>
#include <QFontMetricsF>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace {

// Decimals of a number and the length of a date are no limits for what is typed.
int longestEntry(const Field &field) {
    // The condition covers both sides of the ||: numbers and dates give 0, which stands for no
    // limit.
    return field.FType == NumberValue || modFields::isDateType(field.FType) ? 0 : field.MaxLength;
}

} // namespace

// --- The controls

layout::Item fieldsPanel(FieldsPanel &panel, int arrows) {
    using namespace layout;
    // With the arrows below, the counter button joins their row; otherwise it stands right beside
    // the box, and placeBox shares out the room between the two.
    const bool areBelow = arrows == ArrowsBelow;
    const auto command = [&](TarskButton *&button, const char *name, int icon) {
        return layout::button(button, name, icon, areBelow ? stretch : 44).key({});
    };
    const auto scrolling = [&](TarskButton *&button, const char *name, int icon,
                               void (FieldsPanel::*scroll)()) {
        return command(button, name, icon).with([&panel, scroll](ui::Widget &made) {
            QObject::connect(&made, &ui::Widget::clicked, &panel, scroll);
        });
    };
    const Item left = scrolling(panel.cmdLeft, "cmdLeft", IC_Move_Previous, &FieldsPanel::ScrollFieldsLeft);
    const Item right = scrolling(panel.cmdRight, "cmdRight", IC_Move_Next, &FieldsPanel::ScrollFieldsRight);
    const Item next =
        command(panel.cmdAutoincrement, "cmdAutoincrement", IC_Add_Doc)
            .hidden()
            .with([&panel](ui::Widget &made) {
                QObject::connect(&made, &ui::Widget::clicked, &panel, &FieldsPanel::AutoIncrementFieldValue);
                // The layout may move or resize this button at any time, and the box's width
                // depends on it; see eventFilter.
                made.installEventFilter(&panel);
            });
    const Item titles = row({label(panel.lblFDesc, "lblFDesc").key({}),
                             label(panel.lblV, "lblV", 48).key({}).with([](ui::Widget &made) {
                                 static_cast<ui::Label &>(made).setAlignment(ui::TextRight);
                             })});
    const Item box = text(panel.txtF, "txtF").with([&panel](ui::Widget &) { panel.connectBox(); });
    const Item action = layout::button(panel.cmdF, "cmdF").key({}).hidden().with([&panel](ui::Widget &made) {
        QObject::connect(&made, &ui::Widget::clicked, &panel, &FieldsPanel::buttonPressed);
    });
    if (areBelow)
        return column({titles, layers({box, action}), row({left, next, right})}).spacing(4);
    if (arrows == ArrowsBehind)
        return column({titles, row({layers({row({box, next}).spacing(2), action}), left, right}).spacing(4)})
            .spacing(4);
    return row({Item(left).height(stretch),
                column({titles, layers({row({box, next}).spacing(2), action})}).spacing(4),
                Item(right).height(stretch)});
}

layout::Item fieldsList(FieldsPanel &panel) {
    return layout::list(panel.lstF, "lstF").hidden().with([&panel](ui::Widget &) { panel.connectList(); });
}

FieldsPanel::FieldsPanel(ui::Form *form) : QObject(form) {
    connect(form, &ui::Form::activated, this, &FieldsPanel::takeTurn);
    connect(form, &ui::Form::resized, this, &FieldsPanel::placeBox);
}

// The program works on one set at a time.
void FieldsPanel::takeTurn() {
    // Shared by all panels. As a QPointer it becomes null when its panel is destroyed, so no state
    // is written into a dead one.
    static QPointer<FieldsPanel> atWork;
    if (atWork == this)
        return;
    // The order matters: the current state is first stored with the panel that leaves, then this
    // panel's own is put back. With panels A and B: when B takes over, A keeps its set; when A's
    // window is activated again, B keeps its own and A's returns. A panel that has kept nothing
    // finds the other's set until its window prepares fields.
    if (atWork)
        atWork->m_kept = modFields::fieldsState();
    atWork = this;
    if (m_kept)
        modFields::fieldsState() = *std::exchange(m_kept, std::nullopt);
}

void FieldsPanel::BindFieldsPanel() {
    // Comes first, so that the fields which the window prepares next don't overwrite another
    // panel's set.
    takeTurn();
    lstF->hide();
    SetFieldsPanelEnabled(true, true);
}

void FieldsPanel::SetFieldsPanelEnabled(bool edit, bool arrows) {
    m_mayEdit = edit;
    m_mayScroll = arrows;
    applyEnabled();
}

// The box stays enabled, so that lists and counters can write into it; it takes no keys.
void FieldsPanel::applyEnabled() {
    cmdLeft->setEnabled(m_mayScroll);
    cmdRight->setEnabled(m_mayScroll);
    cmdAutoincrement->setEnabled(m_mayEdit);
    cmdF->setEnabled(m_mayEdit);
    const Field *field = currentField();
    // Choice fields are locked against typing even when they may be edited: their value comes from
    // the list.
    txtF->setLocked(!canEdit() || !field || field->isChoice());
}

bool FieldsPanel::canEdit() const {
    const Field *field = currentField();
    return m_mayEdit && field && (m_ignoresLocks || field->Locked == 0);
}

// Null when the set is empty or has become shorter than m_current. The pointer leads into the
// shared set, so don't keep it across a call that may change or swap the set.
Field *FieldsPanel::currentField() const {
    FieldSet &set = modFields::fields();
    return m_current < set.size() ? &set[m_current] : nullptr;
}

// --- The set

void FieldsPanel::RefreshFieldsPanel(const QString &machine, bool ignoresLocks, bool firstEmpty) {
    // Both members must be set before ShowField, because drawing filters the choices by machine
    // and the locks decide what may be edited.
    m_machine = machine;
    m_ignoresLocks = ignoresLocks;
    if (modFields::fields().isEmpty()) {
        ClearFieldsPanel();
        ShowFieldsPanel(false);
        return;
    }
    ShowField(firstEmpty ? firstEmptyField() : m_current);
    ShowFieldsPanel(true);
}

int FieldsPanel::firstEmptyField() const {
    const FieldSet &set = modFields::fields();
    const auto empty = std::ranges::find_if_not(set, &Field::hasValue);
    return empty == set.end() ? 0 : int(empty - set.begin());
}

void FieldsPanel::PrepareEmptyFieldValues(const QString &machine) {
    FieldSet &set = modFields::fields();
    // Values are cleared only if no field of the whole set has a text. A single one is enough to
    // keep them all.
    const bool hasNoValues =
        std::all_of(set.begin(), set.end(), [](const Field &field) { return field.ValueTexts.isEmpty(); });
    for (Field &field : set) {
        if (hasNoValues)
            field.Values.clear();
        if (field.FType == AutoNumberValue) { // a part of it may be another field's value
            field.FType = TextValue;
            field.MaxLength = 0;
        }
    }
    RefreshFieldsPanel(machine, true, true);
}

// Touches no control: the old field stays visible until the panel is refreshed or cleared. The -1
// says that the box holds no field.
void FieldsPanel::ResetFieldSet() {
    modFields::ClearFieldSet();
    m_edited = -1;
    m_current = 0;
    m_isModified = false;
}

void FieldsPanel::ClearFieldsPanel() {
    const ScopedValue filling(m_isFilling, true);
    txtF->setText({});
    lblFDesc->setCaption({});
    m_edited = -1;
    m_isModified = false;
}

void FieldsPanel::ShowFieldsPanel(bool visible) {
    lblV->setVisible(visible);
    // Relies on draw having set the button's visibility, so show the panel after ShowField. For
    // true only the labels are handled here; draw has shown the rest.
    lblFDesc->setVisible(visible && !cmdF->visible());
    if (visible)
        return;
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{txtF, lstF, cmdLeft, cmdRight, cmdAutoincrement, cmdF})
        control->hide();
}

void FieldsPanel::ShowField(int index) {
    const int last = int(modFields::fields().size()) - 1;
    // The check runs even when the set is empty. Afterwards the index is clamped: with five
    // fields, 5 becomes 4 and -1 becomes 0, so scrolling stops at the ends.
    if (ValidateFieldValue() || last < 0)
        return;
    m_current = std::clamp(index, 0, last);
    draw();
}

// Focus and selection follow even if ShowField stayed where it was; a refused value is then
// selected and can be typed over.
void FieldsPanel::EnterField(int index) {
    ShowField(index);
    txtF->setFocus();
    VarnekUti::SelectAllText(txtF);
}

// --- The title

void FieldsPanel::letTitleOpen() {
    // Call this once, after the controls are made: with a second connection, the same press would
    // open the title and close it again. A title that fits its label doesn't react.
    connect(lblFDesc, &ui::Widget::clicked, this, [this] {
        const double wide = QFontMetricsF(lblFDesc->font()).horizontalAdvance(lblFDesc->caption());
        m_isTitleOpen ? closeTitle() : wide > lblFDesc->width() ? openTitle() : void();
    });
    connect(txtF, &ui::Widget::gotFocus, this, &FieldsPanel::closeTitle);
}

void FieldsPanel::openTitle() {
    constexpr int rows = 3;
    m_isTitleOpen = true;
    // The counter label keeps the height of one row, so it serves as the measure here and for
    // going back in closeTitle.
    modGUI_Uti::SetHeightByRows(lblFDesc, lblV->height(), rows);
}

void FieldsPanel::closeTitle() {
    if (!std::exchange(m_isTitleOpen, false))
        return;
    lblFDesc->setHeight(lblV->height());
    lblFDesc->setCovering(false);
}

// --- Drawing

void FieldsPanel::draw() {
    // Needs a current field; ShowField sees to that. The flag marks the changes below as the
    // program's own.
    const ScopedValue filling(m_isFilling, true);
    Field &field = *currentField();
    const int last = int(modFields::fields().size()) - 1;
    const modFields::FieldChoices choices = modFields::FilterFieldChoices(m_current, m_machine);
    const bool isButton = field.FType == ButtonValue;

    lstF->hide();
    closeTitle();
    lblFDesc->setCaption(field.Desc + u':');
    lblFDesc->setVisible(!isButton);
    cmdF->setCaption(field.Desc);
    cmdF->setVisible(isButton);
    cmdAutoincrement->setVisible(field.FType == AutoNumberValue);
    txtF->setVisible(!isButton);
    txtF->setMaxLength(longestEntry(field));
    if (field.isChoice()) {
        drawChoices(field, choices);
    } else if (!isButton) {
        txtF->setText(modFields::shownText(field, field.firstValue()));
    }
    lblV->setCaption(u"(%1/%2)"_s.arg(m_current + 1).arg(last + 1));
    cmdLeft->setVisible(m_current > 0);
    cmdRight->setVisible(m_current < last);
    // Locks belong to the field, and the box's width depends on whether the counter button is
    // visible, so both are worked out anew after the switch.
    applyEnabled();
    placeBox();
    // From here on the box belongs to this field of this set; the serial tells sets apart where
    // the index alone would be the same.
    m_edited = m_current;
    m_serial = modFields::fieldsState().serial;
}

void FieldsPanel::drawChoices(const Field &field, const modFields::FieldChoices &choices) {
    const bool choosesSeveral = field.FType == MultipleChoiceValue;
    // m_choices holds the values, shown holds what the rows display. Both must keep the same order
    // and length, which is why the empty row goes into both.
    m_choices = choices.valueList.isEmpty() ? choices.texts : Comv::Load(choices.valueList);
    QStringList shown = choices.valueList.isEmpty() ? choices.shownTexts() : m_choices;
    if (!choosesSeveral && (field.Mandat > 1 || m_ignoresLocks)) {
        m_choices.prepend({});
        shown.prepend({});
    }
    lstF->clear();
    lstF->setMultiSelect(choosesSeveral);
    lstF->addItems(shown);
    showChosen(field);
    for (int row = 0; row < lstF->listCount(); ++row) {
        // Compares with the value, not with the displayed text. A single choice ends at its first
        // match, a multiple one selects every match.
        if (!field.ValueTexts.contains(m_choices[row], Qt::CaseInsensitive))
            continue;
        lstF->setListIndex(row);
        lstF->setSelected(row, true);
        if (!choosesSeveral)
            return;
    }
}

// Several values are joined, "A" and "B" to "A;B". An input field with Stock whose value is no
// longer among the choices shows it with the number 0 added. Needs m_choices filled for this
// field.
void FieldsPanel::showChosen(const Field &field) {
    const QString value = field.ValueTexts.join(u';');
    const bool isSoldOut = !value.isEmpty() && !m_choices.contains(value, Qt::CaseInsensitive) &&
                           field.Stock != 0 && modFields::fieldOwner().OwnerIO == modFields::InputFields;
    txtF->setText(isSoldOut ? modFields::AppendBracketNumber(value, 0) : value);
}

// Without the button of counters the box takes its room.
void FieldsPanel::placeBox() {
    // Different tops mean that the button is in the row of arrows, where it takes no room from the
    // box.
    const bool isBeside = cmdAutoincrement->top() == txtF->top();
    if (!isBeside)
        return;
    // With the box at 0 and a button 44 wide at 240, the box gets 238 beside the visible button,
    // leaving the gap of 2, and 284 without it.
    const int end = cmdAutoincrement->visible() ? cmdAutoincrement->left() - 2
                                                : cmdAutoincrement->left() + cmdAutoincrement->width();
    txtF->setWidth(end - txtF->left());
}

bool FieldsPanel::eventFilter(QObject *, QEvent *event) {
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize)
        placeBox();
    // False lets the button handle its event as usual; the filter only watches.
    return false;
}
