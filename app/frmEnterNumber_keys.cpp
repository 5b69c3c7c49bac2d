// The keys of the keypad, which of them a type of value has, and the physical keyboard.
#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "core/lang/VarnekLan.h"
#include "core/system/VarnekProcWin.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/lists.h"
#include "core/ui/typedValues.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

namespace {

// Values that are written as a whole don't get separators while they change.
struct Unformatted {
    // The guard has to live until the text is written, because entryChanged() calls
    // FieldFormat::OnChange during the change. The destructor turns formatting back on when the
    // block is left.
    Unformatted() { FieldFormat::FormatDisable(true); }
    ~Unformatted() { FieldFormat::FormatDisable(false); }
};

const QString systemKeyboard = u"osk.exe"_s;

// These groups decide which keys a type shows. Types in dates and datesWithTime also get the
// calendar from the type key, while those in times don't.
const QList<int> dates{DateValue, DateFromTodayValue};
const QList<int> datesWithTime{DateTimeValue, DateTimeFromNowValue, DateTimeWithSecondsValue,
                               DateTimeWithSecondsFromNowValue};
const QList<int> times{TimeValue, TimeFromNowValue, TimeWithSecondsValue, TimeWithSecondsFromNowValue};
const QList<int> texts{TextValue, FreeTextValue, PairListValue, EMailValue};

// A group is one of the lists above or a list written on the spot, as in {dates, datesWithTime,
// {AutoNumberValue}}. Double braces around values make one such group.
bool isOneOf(int type, std::initializer_list<QList<int>> groups) {
    return std::any_of(groups.begin(), groups.end(),
                       [type](const QList<int> &group) { return group.contains(type); });
}

// Expects an item made by layout::button, because the callback casts its widget to TarskButton.
layout::Item keyItem(layout::Item item, const QString &caption) {
    return item.key({}).height(layout::stretch).with([caption](ui::Widget &key) {
        static_cast<TarskButton &>(key).setCaption(caption);
        key.setFontSize(21);
        // The entry keeps the focus, and with it caret and selection.
        key.setFocusPolicy(Qt::NoFocus);
    });
}

} // namespace

// --- The keys

layout::Item frmEnterNumber::key(TarskButton *&button, const char *name, const QString &text) {
    // A blank would be invisible as a caption, so the key shows a sign for it while connectKey()
    // still gets the blank itself.
    return keyItem(layout::button(button, name, IC_None, layout::stretch), text == u' ' ? u"␣"_s : text)
        .with([=, this](ui::Widget &key) { connectKey(static_cast<TarskButton *>(&key), text); });
}

// Two handlers share each key, and m_use.picksKey decides which of them acts, so one press never
// both types and picks.
void frmEnterNumber::connectKey(TarskButton *button, const QString &text) {
    connect(button, &TarskButton::pressBegan, this, [=, this] {
        if (m_use.picksKey)
            return;
        // The caption is read at the moment of the press, so relabelling a key in
        // labelLetterKeys() also changes what it types. The blank is the exception, as its caption
        // is only a sign.
        FieldFormat::InsertChar(*txtText, text == u' ' ? text : button->caption());
        txtText->setFocus();
    });
    connect(button, &TarskButton::clicked, this, [=, this] {
        // Uses the character the key was made with, not the caption, so shift has no influence on
        // what is picked.
        if (m_use.picksKey)
            pickKey(text.toUpper());
    });
}

// As on a calculator; what else a type needs stands beside the zero and at the right.
layout::Item frmEnterNumber::numericPad() {
    using namespace layout;
    // Makes the keys first to last, and each digit is also its index in cmdNumber.
    const auto digits = [this](int first, int last) {
        return array(first, last, [this](int digit) {
            const QString text = QString::number(digit);
            return keyItem(layout::button(cmdNumber, digit, "cmdNumber", IC_None, stretch), text)
                .with([=, this](ui::Widget &key) { connectKey(static_cast<TarskButton *>(&key), text); });
        });
    };
    // Comma, colon and dot share one place beside the zero. That works because showNumericKeys()
    // shows at most one of them: the comma for numbers, the colon for times, dates with time and
    // MAC addresses, the dot for plain text and IP addresses.
    return column({
        row({space(), digits(7, 9), space()}).height(stretch),
        row({space(), digits(4, 6), key(cmdMinus, "cmdMinus", u"-"_s)}).height(stretch),
        row({space(), digits(1, 3), key(cmdEqual, "cmdEqual", u"="_s)}).height(stretch),
        row({space(), key(cmdSlash, "cmdSlash", u"/"_s), digits(0, 0),
             layers({key(cmdComma, "cmdComma", localform::decimalSymbol()),
                     key(cmdTwoPoints, "cmdTwoPoints", u":"_s), key(cmdDot, "cmdDot", u"."_s)})
                 .width(stretch),
             key(cmdNumSp, "cmdNumSp", u" "_s)})
            .height(stretch),
    });
}

layout::Item frmEnterNumber::letterKeys() {
    using namespace layout;
    // The index is the distance from 'a', so "q" gets 16. labelLetterKeys() computes the caption
    // back from it, whatever the order of the keys on screen.
    const auto letters = [this](const char *line) {
        std::vector<Item> keys;
        for (const char *letter = line; *letter; ++letter) {
            const QString text{QLatin1Char(*letter)};
            keys.push_back(
                keyItem(layout::button(cmdAlpha, *letter - 'a', "cmdAlpha", IC_None, stretch), text)
                    .with(
                        [=, this](ui::Widget &key) { connectKey(static_cast<TarskButton *>(&key), text); }));
        }
        return Item(Item::Kind::Group, std::move(keys));
    };
    // Each row adds up to ten key widths, so the columns keep their size: half a key at both ends
    // of the nine letters, and a blank key of eight between two single ones.
    return column({
        row({letters("qwertyuiop")}).height(stretch),
        row({space(0.5 * stretch), letters("asdfghjkl"), space(0.5 * stretch)}).height(stretch),
        row({keyItem(layout::button(cmdShift, "cmdShift", IC_Up, stretch), {}), letters("zxcvbnm"),
             key(cmdAlphaCom, "cmdAlphaCom", u","_s), key(cmdAlphaDot, "cmdAlphaDot", u"."_s)})
            .height(stretch),
        row({key(cmdQuestion, "cmdQuestion", u"?"_s),
             key(cmdAlphaSp, "cmdAlphaSp", u" "_s).width(8 * stretch),
             key(cmdAlphaUnd, "cmdAlphaUnd", u"-"_s)})
            .height(stretch),
    });
}

// Needs the finished layout, since it uses the buttons themselves.
void frmEnterNumber::connectKeys() {
    // Like the character keys, these leave the focus in the entry. cmdEnter and cmdCancel are not
    // among them, which is why keyDown() asks whether a button has the focus.
    for (TarskButton *button : {cmdDelete, cmdType, cmdWinKeyb, cmdFilter, cmdGridUp, cmdGridDown})
        button->setFocusPolicy(Qt::NoFocus);
    // Shift works as a lock: typing a letter doesn't release it, only the next press of this key.
    connect(cmdShift, &TarskButton::pressBegan, this, [this] {
        m_isShifted = !m_isShifted;
        labelLetterKeys();
    });
    connect(cmdDelete, &TarskButton::pressBegan, this, &frmEnterNumber::deleteBackwards);
    connect(cmdType, &TarskButton::clicked, this, &frmEnterNumber::pressTypeKey);
    connect(cmdWinKeyb, &TarskButton::clicked, this, [this] {
        openScreenKeyboard();
        txtText->setFocus();
    });
    connect(cmdEnter, &TarskButton::clicked, this, &frmEnterNumber::enter);
    connect(cmdCancel, &TarskButton::clicked, this, &frmEnterNumber::cancel);
    connect(cmdFilter, &TarskButton::clicked, this, [this] { m_isFiltering ? endFilter() : startFilter(); });
    connect(cmdGridUp, &TarskButton::clicked, this, [this] { turnPage(false); });
    connect(cmdGridDown, &TarskButton::clicked, this, [this] { turnPage(true); });
    connect(txtText, &ui::TextBox::changed, this, &frmEnterNumber::entryChanged);
    connect(lstLookUp, &ui::ListBox::picked, this, &frmEnterNumber::takeFromLookup);
    connect(this, &ui::Widget::keyPressed, this, &frmEnterNumber::keyDown);
    connect(this, &ui::Widget::keyTyped, this, &frmEnterNumber::typedCharacter);
}

void frmEnterNumber::pickKey(const QString &character) {
    // Taken out of m_use before endUse() closes this use. The QPointer becomes null if the widget
    // is destroyed in the meantime, and then nothing is written.
    const QPointer<ui::Widget> target = m_use.target;
    m_use.accepted = true;
    endUse();
    if (target)
        ui::setByName(*target, u"Value"_s, character);
}

// --- Layouts

void frmEnterNumber::chooseKeyboard() {
    // Asked before the comparison with EMailValue below, so that a text type gets letters wherever
    // it stands in the order of the types.
    if (m_use.picksKey || isOneOf(m_use.type, {texts}))
        m_keyboard = Letters;
    else if (choosesFromList() || m_use.type == ButtonValue)
        m_keyboard = NoKeys;
    else if (m_use.type < EMailValue)
        m_keyboard = NumericPad;
    else if (m_keyboard == NoKeys) // others keep what was shown last
        m_keyboard = Letters;
}

// Has to be called after each change of m_keyboard, or of m_isFiltering, for the keys to follow.
// NoKeys hides both sets as well as the type key.
void frmEnterNumber::applyKeyboard() {
    showNumericKeys(m_keyboard == NumericPad);
    showLetterKeys(m_keyboard == Letters);
    showTypeKey();
    // These types get their value from the calendar or a counter, so the system's keyboard isn't
    // offered for them.
    const bool isChosen = isOneOf(m_use.type, {dates, datesWithTime, {AutoNumberValue}});
    cmdWinKeyb->setVisible(m_keyboard != NoKeys && !isChosen && !m_isFiltering &&
                           VarnekProcWin::isInstalled(systemKeyboard));
}

void frmEnterNumber::showNumericKeys(bool show) {
    // A counter's number is drawn with the type key and not typed, so it has no digits.
    for (TarskButton *digit : cmdNumber)
        digit->setVisible(show && m_use.type != AutoNumberValue);
    const int type = m_use.type;
    const bool isText = isOneOf(type, {{TextValue, IpAddressValue}}) && !m_use.picksKey;
    cmdSlash->setVisible(show && (isText || isOneOf(type, {dates, datesWithTime})));
    cmdTwoPoints->setVisible(
        show && (isOneOf(type, {times, datesWithTime}) || (type == MacAddressValue && !m_use.picksKey)));
    cmdDot->setVisible(show && isText);
    cmdEqual->setVisible(show && (isText || (type == PairListValue && !m_use.picksKey)));
    const bool isNumber = type == NumberValue && !m_use.picksKey;
    cmdComma->setVisible(show && isNumber);
    // Text types start with letters but can reach this pad through the type key, so it has signs
    // for them too.
    cmdMinus->setVisible(show && (isNumber || (isOneOf(type, {texts}) && !m_use.picksKey)));
    cmdNumSp->setVisible(show && isOneOf(type, {texts, datesWithTime}) && !m_use.picksKey);
}

void frmEnterNumber::showLetterKeys(bool show) {
    for (TarskButton *letter : cmdAlpha)
        letter->setVisible(show);
    // When a single key is to be picked, only the plain letters remain.
    for (TarskButton *key : {cmdAlphaCom, cmdAlphaDot, cmdAlphaUnd, cmdQuestion, cmdAlphaSp, cmdShift})
        key->setVisible(show && !m_use.picksKey);
    // Done even when the keys are hidden, so that the captions fit the shift state and the type
    // once they show.
    labelLetterKeys();
}

void frmEnterNumber::labelLetterKeys() {
    // With index 16 this gives "q", or "Q" when shifted.
    for (TarskButton *letter : cmdAlpha)
        letter->setCaption(QChar((m_isShifted ? 'A' : 'a') + letter->index()));
    cmdAlphaCom->setCaption(m_isShifted ? u";"_s : u","_s);
    cmdAlphaDot->setCaption(m_isShifted ? u":"_s : u"."_s);
    cmdAlphaUnd->setCaption(m_isShifted ? u"_"_s : u"-"_s);
    // For e-mail addresses the at sign takes this key, shifted or not.
    cmdQuestion->setCaption(m_use.type == EMailValue ? u"@"_s : m_isShifted ? u"!"_s : u"?"_s);
}

// Letters or digits; for dates the calendar, for counters the next number.
void frmEnterNumber::showTypeKey() {
    const bool isNumeric = m_keyboard == NumericPad;
    const bool picksDate = isNumeric && isOneOf(m_use.type, {dates, datesWithTime});
    const bool counts = isNumeric && m_use.type == AutoNumberValue;
    cmdType->setVisible(m_keyboard != NoKeys);
    cmdType->setIcon(picksDate ? IC_Calendar : counts ? IC_Refresh : IC_None);
    // The caption names what the key leads to: "A" on the numeric pad, "#" on the letters.
    cmdType->setCaption(picksDate || counts ? QString() : isNumeric ? u"A"_s : u"#"_s);
    // Times have neither a calendar nor a use for letters, so the key stays in its place but can't
    // be pressed.
    cmdType->setEnabled(!isOneOf(m_use.type, {times}));
}

void frmEnterNumber::pressTypeKey() {
    if (isOneOf(m_use.type, {dates, datesWithTime}))
        return openCalendar();
    if (m_use.type == AutoNumberValue) {
        // The number drawn by an earlier press goes back first, so that this entry holds no more
        // than one at a time.
        releaseNumber();
        m_use.number = modFields::GetNextAutoIncrementValue(m_use.variable);
        // When no number comes back, the entry keeps its text.
        if (!m_use.number.text.isEmpty())
            writeEntry(m_use.number.text);
        return;
    }
    m_keyboard = m_keyboard == Letters ? NumericPad : Letters;
    applyKeyboard();
    txtText->setFocus();
}

// A number that nobody takes goes back to its counter.
void frmEnterNumber::releaseNumber() {
    // The exchange empties m_use.number in the same step, so a second call can't return the same
    // number again.
    modFields::ReturnAutoIncrementValue(std::exchange(m_use.number, {}));
}

void frmEnterNumber::openCalendar() {
    // Tells the calendar how fine the time has to be: DateTimeValue asks for hours and minutes,
    // DateTimeWithSecondsValue for seconds too, and a plain date for none.
    const bool withSeconds =
        isOneOf(m_use.type, {{DateTimeWithSecondsValue, DateTimeWithSecondsFromNowValue}});
    if (isOneOf(m_use.type, {dates, datesWithTime}))
        modGUI_Uti::PickDateForControl(txtText, dates.contains(m_use.type) ? frmCalendar::NoTime
                                                : withSeconds              ? frmCalendar::WithSeconds
                                                                           : frmCalendar::HoursAndMinutes);
}

void frmEnterNumber::openScreenKeyboard() {
    if (!VarnekProcWin::isInstalled(systemKeyboard))
        return;
    // An empty answer means that there is no error to show.
    if (const QString error = VarnekProcWin::OpenAddress(systemKeyboard); !error.isEmpty())
        VarnekLan::ShowMessage(u"79"_s, error);
}

// --- The entry

bool frmEnterNumber::isDateOrTime() const {
    return isOneOf(m_use.type, {dates, datesWithTime, times});
}

void frmEnterNumber::writeEntry(const QString &text) {
    // Must stand before setText(), because the change is handled while the text is being set.
    const Unformatted guard;
    txtText->setText(text);
    txtText->setSelStart(int(text.size()));
}

void frmEnterNumber::selectEntry() {
    txtText->setFocus();
    VarnekUti::SelectAllText(txtText);
}

// What the entry was opened with is selected; a new line follows it.
void frmEnterNumber::beginLine() {
    // Moving the caret to the end drops the selection, so the line break doesn't replace the text:
    // with "Line one" selected, the caret goes to 8. Elsewhere the break goes in at the caret.
    if (txtText->selStart() == 0 && txtText->selLength() > 0)
        txtText->setSelStart(int(txtText->text().size()));
    FieldFormat::InsertChar(*txtText, u"\r\n"_s);
}

// A separator goes as with the physical key, which keeps it from coming back.
void frmEnterNumber::deleteBackwards() {
    int code = ui::KeyBackspace;
    // OnKeyDown takes the code by reference. If it comes back as 0, the key has been dealt with
    // and nothing more may be deleted.
    if (isDateOrTime())
        FieldFormat::OnKeyDown(txtText, code);
    if (code) {
        const Unformatted guard;
        // Without a selection, the character before the caret becomes one: in "123" with the caret
        // at 3, the selection starts at 2 with length 1, and "12" remains. At the very start
        // nothing is deleted.
        if (txtText->selLength() == 0 && txtText->selStart() > 0) {
            txtText->setSelStart(txtText->selStart() - 1);
            txtText->setSelLength(1);
        }
        if (txtText->selLength() > 0)
            txtText->setSelText({});
    }
    txtText->setFocus();
}

void frmEnterNumber::entryChanged() {
    FieldFormat::OnChange(*txtText, m_use.type);
    if (m_use.replaceERPChars)
        modMain::FilterTextChars(*txtText);
    // Comes last, so that the lookup searches with the text as formatting and filtering have left
    // it.
    fillLookup();
}

// Comes before the control that has the focus. A button with the focus is pressed by its own keys.
void frmEnterNumber::keyDown(int &code) {
    // The open list of earlier entries goes first; otherwise Enter would finish the entry instead
    // of taking the chosen row.
    if (lookupKeyDown(code))
        return;
    const ui::Control *active = activeControl();
    const bool isOnButton = active && active->className() == "tarskButton"_L1;
    // For digits and capital letters the key code equals the character, so it can be handed on as
    // it is.
    if (m_use.picksKey && ((code >= '0' && code <= '9') || (code >= 'A' && code <= 'Z'))) {
        // Setting the code to 0 keeps the key from reaching the focused control as well.
        pickKey(QChar(std::exchange(code, 0)));
    } else if (code == ui::KeyEnter && !m_use.picksKey && !isOnButton) {
        code = 0;
        if (m_isFiltering) // what is chosen behind the filter is out of sight
            endFilter();
        else
            txtText->multiLine() && txtText->visible() ? beginLine() : enter();
    } else if (code == ui::KeyEscape) {
        code = 0;
        writeEntry({});
        cancel();
    } else if (isDateOrTime()) {
        FieldFormat::OnKeyDown(activeControl(), code);
    }
}

// Characters go to the entry, also from a button that has the focus.
void frmEnterNumber::typedCharacter(int &character) {
    // Blanks and control characters stay with the focused control, so a blank can still press a
    // button. When the entry has the focus it takes the character itself, and inserting it here
    // would double it.
    if (character <= ' ' || !txtText->visible() || !txtText->enabled() || activeControl() == txtText)
        return;
    FieldFormat::InsertChar(*txtText, QChar(character));
    txtText->setFocus();
    character = 0;
}
