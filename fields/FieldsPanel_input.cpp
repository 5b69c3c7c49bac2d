// What people do with the box and the list of the fields panel.
#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "app/frmMessage.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "data/fields/fieldNumbers.h"
#include "data/fields/fieldTexts.h"
#include "data/fields/fieldsAddOn.h"
#include "fields/FieldsPanel.h"

#include <QApplication>

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

void FieldsPanel::connectBox() {
    connect(txtF, &ui::TextBox::changed, this, &FieldsPanel::modify);
    connect(txtF, &ui::Widget::mouseReleased, this, &FieldsPanel::boxPressed);
    connect(txtF, &ui::Widget::gotFocus, this, [this] { VarnekUti::SelectAllText(txtF); });
    connect(txtF, &ui::Widget::lostFocus, this, &FieldsPanel::leave);
    // The key code comes by reference and is set to 0 before accept() runs, so nobody who reads it
    // after this handler still finds Enter in it.
    connect(txtF, &ui::Widget::keyPressed, this, [this](int &code, int) {
        if (VarnekUti::KeyCodeToCommand(code) != VarnekUti::CommandEnter)
            return;
        code = 0;
        accept();
    });
}

// By Enter, or the keypad's OK.
void FieldsPanel::accept() {
    // True means stay here: the text was refused, or it emptied other fields and the panel has
    // moved to the first of them. Going on would lead the user away from what must be corrected.
    if (ValidateFieldValue())
        return;
    // From field 2 this enters field 3 when the box leads on, else field 2 again.
    EnterField(m_current + (leadsOn(txtF) ? 1 : 0));
    emit left();
}

void FieldsPanel::connectList() {
    connect(lstF, &ui::ListBox::picked, this, &FieldsPanel::listPicked);
    connect(lstF, &ui::Widget::lostFocus, this, &FieldsPanel::leave);
}

void FieldsPanel::modify() {
    // Texts that the panel itself writes arrive here through the same signal as typed ones.
    // m_isFilling is held during such writing; without it, merely showing a field would mark it as
    // modified.
    if (m_isFilling)
        return;
    m_isModified = true;
    emit changed();
}

// A default becomes a value when somebody begins to enter one, not when the field is looked at. A search has
// none.
void FieldsPanel::offerDefault() {
    Field *field = currentField();
    // Counters, buttons and choices don't get their default here.
    const bool keepsSomethingElse =
        field && (field->FType == AutoNumberValue || field->FType == ButtonValue || field->isChoice());
    if (!field || keepsSomethingElse || m_ignoresLocks || !txtF->text().isEmpty())
        return;
    // The first choice that is left for this machine comes before the field's own Values, which
    // serve only when the filter returns no texts.
    const QString value = modFields::FilterFieldChoices(m_current, m_machine).texts.value(0, field->Values);
    if (value.isEmpty())
        return;
    // When the conversion for storing yields nothing, the raw default is kept, so the field
    // doesn't stay empty although it has one.
    const QString stored = modFields::storedText(value, field->FType);
    // The default goes straight into the field and m_isModified isn't set, so ValidateFieldValue()
    // doesn't take the box for something typed. The changed() below still reports it.
    field->ValueTexts = {stored.isEmpty() ? value : stored};
    {
        const ScopedValue filling(m_isFilling, true);
        txtF->setText(modFields::shownText(*field, field->firstValue()));
    }
    emit changed();
}

// Dates open the calendar, choices their list, everything else the keypad.
void FieldsPanel::boxPressed() {
    if (!canEdit())
        return;
    // This comes before the type is looked at, so that calendar and keypad open on a box that
    // already holds the default.
    offerDefault();
    const Field *field = currentField();
    const int type = field->FType;
    if (modFields::isDateType(type)) {
        // DateTimeValue and DateTimeFromNowValue ask for hours and minutes, DateValue and
        // DateFromTodayValue for the day alone; the date types that remain ask for seconds, too.
        const bool withMinutes = type == DateTimeValue || type == DateTimeFromNowValue;
        const bool isDayAlone = type == DateValue || type == DateFromTodayValue;
        modGUI_Uti::PickDateForControl(txtF, isDayAlone    ? frmCalendar::NoTime
                                             : withMinutes ? frmCalendar::HoursAndMinutes
                                                           : frmCalendar::WithSeconds);
    } else if (txtF->locked()) {
        toggleList();
    } else {
        // OK on the keypad ends in accept(), the same way as Enter, so both check and move on
        // alike.
        modGUI_Uti::ShowInputKeyboard(txtF,
                                      {.type = type,
                                       .fieldName = field->Desc,
                                       .variable = field->Var,
                                       .accepted = [this] { accept(); }},
                                      true);
    }
}

// --- The list

// A press on the box ends a choice of several.
void FieldsPanel::toggleList() {
    if (lstF->visible())
        return takeChoice();
    lstF->setRowHeight(txtF->height()); // gloves press there, too
    lstF->show();
    lstF->bringToFront();
}

void FieldsPanel::listPicked() {
    const Field *field = currentField();
    // The field may have gone or been locked while its list was open. The list then closes without
    // taking anything.
    if (!field || !canEdit()) {
        lstF->hide();
        return;
    }
    // This must come before takeChoice(): showChoice() stores the selection only while
    // m_isModified is set.
    modify();
    // With several values allowed the list stays open and the picks gather, until the box is
    // pressed or the focus goes elsewhere.
    if (field->FType != MultipleChoiceValue)
        takeChoice();
}

// Who hears that the list was left finds the value there.
void FieldsPanel::takeChoice() {
    // Storing comes first because setFocus() takes the focus from the list, which calls leave()
    // and may emit left(). The list is still visible then, but leave() finds the focus in the box
    // and doesn't store a second time.
    showChoice();
    txtF->setFocus(); // else it would wander to whatever comes next in the window
    lstF->hide();
}

void FieldsPanel::showChoice() {
    if (const Field *field = currentField()) {
        const ScopedValue filling(m_isFilling, true);
        // m_isModified isn't reset here. ValidateFieldValue() thus still has its turn later and
        // looks for values of other fields that this choice rules out.
        if (m_isModified) // who only looked at the list changes nothing
            modFields::SetFieldValues(m_current, chosenTexts(*field));
        showChosen(*field);
    }
}

// The list closes with a press anywhere else.
void FieldsPanel::leave() {
    // No widget has the focus when another application is in front. The list stays open then, and
    // only a move to another widget of this program closes it.
    const QWidget *next = QApplication::focusWidget();
    const auto isIn = [&](const QWidget *control) { return control == next || control->isAncestorOf(next); };
    if (lstF->visible() && next && !isIn(txtF) && !isIn(lstF)) {
        showChoice();
        lstF->hide();
    }
    if (!the<frmEnterNumber>().visible()) // who types there is still at the box
        emit left();
}

// --- Checks

// What the list doesn't hold any more can't be taken away there.
QStringList FieldsPanel::chosenTexts(const Field &field) const {
    // Without a picked row the stored value stays, even one that the list no longer offers.
    if (field.FType == ChoiceValue)
        return lstF->listIndex() < 0 ? field.ValueTexts : QStringList(m_choices.value(lstF->listIndex()));
    // Starts from the stored texts and drops those the list offers, since its rows decide about
    // them. With A and X stored, A and B offered and B selected, A is dropped, X stays and B is
    // added: X, B.
    QStringList chosen = field.ValueTexts;
    chosen.removeIf([this](const QString &text) {
        return text.isEmpty() || m_choices.contains(text, Qt::CaseInsensitive);
    });
    for (int row = 0; row < lstF->listCount(); ++row) {
        if (lstF->isSelected(row))
            chosen << m_choices.value(row);
    }
    return chosen;
}

QStringList FieldsPanel::typedTexts(const Field &field) const {
    return field.isChoice() ? chosenTexts(field)
                            : QStringList(modFields::storedText(txtF->text(), field.FType));
}

// True means that the caller must not go on: either the text was refused and is still in the box,
// or it was stored and has emptied other fields. False also covers the case that there was nothing
// to check.
bool FieldsPanel::ValidateFieldValue(bool *wasModified) {
    // Read before anything below resets the flag, so the caller learns whether there was an edit
    // at all.
    if (wasModified)
        *wasModified = m_isModified;
    FieldSet &set = modFields::fields();
    // m_edited is a mere index. If the set has been replaced since, the serial differs and the
    // same index could mean another field, so the edit is dropped instead of being stored there.
    const bool isOfThisSet =
        m_serial == modFields::fieldsState().serial && m_edited >= 0 && m_edited < set.size();
    if (!m_isModified || !isOfThisSet) {
        m_isModified = false;
        return false;
    }
    // The message and setFocus() can move the focus and so lead back here before the first call
    // has ended. The inner call reports the refusal without a second message.
    if (m_isRefusing)
        return true;
    const Field &field = set[m_edited];
    const ScopedValue refusing(m_isRefusing, true);
    // On a refusal m_isModified stays set, so the next attempt checks the text again.
    if (const auto tellWhy = objectionTo(field, txtF->text())) {
        tellWhy();
        txtF->setFocus();
        VarnekUti::SelectAllText(txtF);
        return true;
    }
    // The value must be stored before the check that follows, which asks what the field's new
    // value rules out.
    modFields::SetFieldValues(m_edited, typedTexts(field));
    m_isModified = false;
    return tellRuledOutValues();
}

// The silent counterpart of ValidateFieldValue(): the objection is only tested, not called, so no
// message appears and the focus stays where it is.
void FieldsPanel::TakeOrForget() {
    FieldSet &set = modFields::fields();
    const bool isOfThisSet =
        m_serial == modFields::fieldsState().serial && m_edited >= 0 && m_edited < set.size();
    // The flag is cleared whatever follows, so a refused text is forgotten. The set is tested
    // before m_edited is used as an index into it.
    if (!std::exchange(m_isModified, false) || !isOfThisSet || objectionTo(set[m_edited], txtF->text()))
        return;
    const QStringList former = set[m_edited].ValueTexts;
    modFields::SetFieldValues(m_edited, typedTexts(set[m_edited]));
    // Whether a value rules out others shows only once it is stored. If it does, the former one is
    // put back rather than emptying fields without a word.
    if (!modFields::RuledOut(m_edited).isEmpty())
        modFields::SetFieldValues(m_edited, former);
}

bool FieldsPanel::hasTyped() const {
    return IsFieldsPanelVisible() && (m_isModified || !modFields::enteredAnswers().isEmpty());
}

std::optional<FieldAnswers> FieldsPanel::typedFor(const QString &owner) {
    // Three results: empty answers when the panel is hidden or shows another owner's fields, no
    // value when the user must correct something first, else the answers entered.
    if (!IsFieldsPanelVisible() || modFields::fieldOwner().DefOwnerKey != owner)
        return FieldAnswers();
    return ValidateFieldValue() ? std::nullopt : std::optional(modFields::enteredAnswers());
}

// What the new value doesn't allow any more must be entered again: the first one is shown, and the user told
// of each.
bool FieldsPanel::tellRuledOutValues() {
    const QList<int> ruledOut = modFields::RuledOut(m_edited);
    if (ruledOut.isEmpty())
        return false;
    QList<std::pair<QString, QString>> former;
    // All are emptied before the first message, so the panel is drawn in its final state while the
    // user reads. Descriptions and values are copied because the fields lose them here.
    for (const int index : ruledOut) {
        Field &field = modFields::fields()[index];
        former.append({field.Desc, field.ValueTexts.join(u';')});
        field.ValueTexts = {QString()};
    }
    m_current = ruledOut.first();
    draw();
    for (const auto &[description, value] : std::as_const(former))
        VarnekLan::ShowMessage(u"FieldValueNotAllowed"_s, description, value);
    return true;
}

// Tells the user why the text is refused; none: it is right.
std::function<void()> FieldsPanel::objectionTo(const Field &field, const QString &text) {
    // An empty text isn't refused here; HasEmptyMandatoryFieldForStage() looks after fields that
    // must be filled.
    if (field.isChoice() || text.isEmpty())
        return {};
    QStringList conditions;
    const bool isNumber = field.FType == NumberValue || field.FType == DigitsValue;
    const bool isValid = field.FType == AutoNumberValue ? modFields::IsCounterText(field.Var, text)
                                                        : IsValidValue(text, field.FType);
    // The lambdas capture copies, so they don't depend on the field when they are called.
    if (!isValid)
        return [type = field.FType] { modMain::GetValueTypeText(type); };
    // The range is tested only after the type, so the conditions meet a text that is a number.
    // Conditions a and b are shown as [a] OR [b].
    if (isNumber && !modFields::CheckValueConditions(field.Var, field.Id_Comb, text, conditions))
        return [conditions] {
            VarnekLan::ShowMessage(u"NumberOutOfRange"_s, u'[' + conditions.join(u"] OR ["_s) + u']');
        };
    if (field.FType != PairListValue && ChangeRecord::hasSeparator(text))
        return [description = field.Desc] {
            VarnekLan::ShowMessage(u"22"_s, description,
                                   VarnekLan::TranslateText(u"IncorrectCharacter"_s) + u"~ # |"_s);
        };
    return {};
}

bool FieldsPanel::HasEmptyMandatoryFieldForStage(const modFields::Stage &stage) {
    // Fields that couldn't be read can't be judged. If reading fails again the answer is true,
    // which holds the caller back as an empty field would.
    if (modFields::fieldsState().isUnread) {
        if (!modFields::ReadMissingFields()) {
            VarnekLan::ShowMessage(u"DatabaseAway"_s);
            return true;
        }
        // The set has just changed, so the panel is drawn anew before one of its fields is shown.
        RefreshFieldsPanel(m_machine, m_ignoresLocks);
    }
    const FieldSet &set = modFields::fields();
    for (int i = 0; i < set.size(); ++i) {
        if (!modFields::isMandatoryAt(set[i], stage) || !modFields::isLeftEmpty(set[i]))
            continue;
        ShowField(i);
        offerDefault(); // who accepts again takes it
        txtF->setFocus();
        VarnekLan::ShowMessage(u"22"_s, set[i].Desc, VarnekLan::TranslateText(u"NOTEMPTY"_s));
        return true;
    }
    return false;
}

bool FieldsPanel::BringsBackMandatoryValue(const modFields::Stage &stage) {
    const FieldSet &set = modFields::fields();
    const auto emptied = std::ranges::find_if(set, [&](const Field &field) {
        // Only fields the user has changed count: one that was already empty when loaded has no
        // value to bring back.
        return field.isChanged() && modFields::isMandatoryAt(field, stage) && modFields::isLeftEmpty(field);
    });
    if (emptied == set.end())
        return false;
    // A copy, because SetFieldValues() changes the very field that emptied points to, while its
    // loaded texts and description are still needed.
    const Field former = *emptied;
    m_current = int(emptied - set.begin());
    modFields::SetFieldValues(m_current, former.LoadedTexts);
    draw();
    VarnekLan::ShowMessage(u"22"_s, former.Desc, VarnekLan::TranslateText(u"NOTEMPTY"_s));
    return true;
}

// --- What the program fills in

void FieldsPanel::AutoIncrementFieldValue() {
    const Field *field = currentField();
    if (!field)
        return;
    const QString next = modFields::GetNextAutoIncrementValue(field->Var).text;
    // Written without m_isFilling, so the number counts as an edit and passes through
    // ValidateFieldValue() like typed text. Without a next number the box keeps its text.
    if (!next.isEmpty())
        txtF->setText(next);
}

bool FieldsPanel::RunFieldButton(const QString &machine, const QString &shiftDateTime,
                                 const QString &values) {
    const Field *field = currentField();
    if (!field)
        return false;
    QString text;
    // The text comes back through the last argument, and the result decides its form: a message
    // when the button wasn't answered, a note of five seconds when it was. An empty text shows
    // nothing.
    const bool isAnswered = modFieldsGen::FieldButtonClick(machine, shiftDateTime,
                                                           values.isEmpty() ? field->Values : values, text);
    if (!isAnswered && !text.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, text);
    else if (!text.isEmpty())
        the<frmMessage>().ShowMessageText(text, {.seconds = 5});
    return isAnswered;
}
