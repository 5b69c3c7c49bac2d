// What the keypad checks before it hands a value over. A refused one stays in the entry, with one message.
#include "app/frmEnterNumber.h"
#include "comm/CommPort.h"
#include "core/common/Regional.h"
#include "core/common/capitals.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "core/ui/forms.h"
#include "core/ui/typedValues.h"
#include "data/fields/fieldChecks.h"
#include "platform/clock.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

// Runs the checks in order, hands the value to the box and ends the use. If a check fails or an
// error is thrown on the way, the use is not accepted and the keypad stays open with the text.
void frmEnterNumber::enter() {
    if (!cmdEnter->enabled())
        return; // a second press while the first is being handled
    cmdEnter->setEnabled(false);
    // Restores the key on every way out, also after an exception.
    const auto enable = qScopeGuard([this] { cmdEnter->setEnabled(true); });
    // An unchanged text is accepted without checks, so a value that was already in the box does
    // not block the user. checkUnchanged makes it count as new.
    const bool isNew = txtText->text() != m_use.initialText || m_use.checkUnchanged;
    try {
        if (!tellMissing() && (!isNew || choosesFromList() || mayAccept())) {
            if (isNew)
                handOver();
            m_use.accepted = true;
            // An accepted number is simply dropped from the use, whereas cancel passes it through
            // releaseNumber.
            m_use.number = {};
            endUse();
        }
    } catch (const RunTimeError &error) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(error.what()));
    }
}

// Tells the user when a value that must be there is not.
bool frmEnterNumber::tellMissing() const {
    const bool isAnyTicked =
        std::any_of(m_choices.begin(), m_choices.end(), [](const Choice &choice) { return choice.ticked; });
    // Blanks alone count as empty. In a list either a selected row or a tick is enough.
    const bool isEmpty =
        choosesFromList() ? lstSelect->listIndex() < 0 && !isAnyTicked : txtText->text().trimmed().isEmpty();
    if (!m_use.mandatory || !isEmpty)
        return false;
    // The caption may hold a beginning above the prompt; from "Order 12", a line break and
    // "Quantity:" the message gets "Quantity".
    QString name = lblDescription->caption().section(u'\n', -1).trimmed(); // without what it is entered for
    if (name.endsWith(u':'))
        name.chop(1);
    VarnekLan::ShowMessage(u"22"_s, name, VarnekLan::TranslateText(u"NOTEMPTY"_s));
    return true;
}

bool frmEnterNumber::mayAccept() {
    // Changes the text before mayHold looks at it, so the check sees what will be handed over.
    if (m_use.type == FreeTextValue)
        txtText->setText(ChangeRecord::withApostrophes(txtText->text()));
    if (!mayHold())
        return false;
    const bool isFree = m_use.type == TextValue || m_use.type == FreeTextValue;
    // An empty text gets here only if it may be missing, and then there is no type to check. The
    // order of the two checks matters: mayBeValue rewrites the entry in its stored form, which
    // mayBeNumber then reads.
    if (!txtText->text().isEmpty() && !isFree && !(mayBeValue() && mayBeNumber()))
        return false;
    // Before a log-in a password may have got into another entry.
    if (txtText->passwordChar().isEmpty() && !program().person.Id.isEmpty())
        remember(txtText->text());
    return true;
}

bool frmEnterNumber::mayHold() {
    const QString text = txtText->text();
    const bool isOfField = !m_use.variable.isEmpty(); // which takes the same beside its record
    // The general characters are forbidden only while frmMain is loaded; the rule for ids holds
    // without it. A pair list is exempt from the first test but not from the second.
    const bool isForbidden = m_use.type != PairListValue && modGUI_Uti::IsFormLoaded(u"frmMain"_s) &&
                             (isOfField ? ChangeRecord::hasSeparator(text) : CommPort::ForbiddenChars(text));
    if (isForbidden || (m_use.isId && modCommon::HasInvalidNameChars(text))) {
        // The text is left unselected, so the next key does not wipe out an entry in which one
        // character is wrong.
        refuse(false);
        VarnekLan::ShowMessage(u"22"_s, VarnekLan::TranslateText(u"CodOrDescrition"_s),
                               isForbidden ? VarnekLan::TranslateText(u"IncorrectCharacter"_s) +
                                                 CommPort::ForbiddenChars_String()
                                           : VarnekLan::TranslateText(u"CharactersForCertainIds"_s));
        return false;
    }
    if (m_use.isId)
        writeEntry(inCapitals(text));
    return true;
}

bool frmEnterNumber::mayBeValue() {
    // A time from now on is checked as any other time.
    const int checked = m_use.type == TimeFromNowValue              ? TimeValue
                        : m_use.type == TimeWithSecondsFromNowValue ? TimeWithSecondsValue
                                                                    : m_use.type;
    const QString text = txtText->text();
    const bool isValid = m_use.type == AutoNumberValue
                             ? text == m_use.number.text || modFields::IsCounterText(m_use.variable, text)
                             : IsValidValue(text, checked);
    if (isValid) {
        writeEntry(stored(text));
        return true;
    }
    refuse();
    modMain::GetValueTypeText(m_use.type);
    return false;
}

// The form in which the program keeps a value of the type.
QString frmEnterNumber::stored(const QString &text) const {
    // Evaluated only by the types that need a date. The empty date stands in where the text cannot
    // be read as one.
    const auto date = [&text] { return localform::toDate(text).value_or(clockwork::emptyDate()); };
    switch (m_use.type) {
    case NumberValue:
        return localform::numberText(Regional::CSafeDbl(text));
    case DateValue:
    case DateFromTodayValue:
        return localform::shortDate(date());
    case TimeValue:
    case TimeFromNowValue:
        return localform::shortTime(date());
    case TimeWithSecondsValue:
    case TimeWithSecondsFromNowValue:
        return DateToTimeText(date());
    case IpAddressValue:
    case MacAddressValue:
        return RemoveLineBreaks(text);
    // Digits stay as typed, so 007 keeps its zeros, which the way through a number in NumberValue
    // would lose. Dates with a time are not rewritten either.
    default:
        return text;
    }
}

bool frmEnterNumber::mayBeNumber() {
    const QString text = txtText->text();
    const double number = Regional::CSafeDbl(text);
    // Equal limits switch the test off, as with the default 0 and 0. Both ends are allowed: from 0
    // to 100, the value 100 passes and 100.5 is refused.
    if (m_use.maxNumber != m_use.minNumber && (number < m_use.minNumber || number > m_use.maxNumber)) {
        refuse();
        VarnekLan::ShowMessage(u"77"_s, localform::numberText(m_use.minNumber),
                               localform::numberText(m_use.maxNumber));
        return false;
    }
    const bool hasConditions =
        !m_use.valueList.isEmpty() && (m_use.type == NumberValue || m_use.type == DigitsValue);
    QStringList conditions;
    // The call also fills the list of conditions for the message, where two of them, a and b,
    // appear as "[a] OR [b]".
    if (hasConditions &&
        !modFields::CheckValueConditions(m_use.variable, m_use.valueList, text, conditions)) {
        refuse();
        VarnekLan::ShowMessage(u"NumberOutOfRange"_s, u'[' + conditions.join(u"] OR ["_s) + u']');
        return false;
    }
    // Conditions apply to number types only, and those cannot be past, so nothing is skipped here.
    if (hasConditions || !isPast())
        return true;
    refuse();
    VarnekLan::ShowMessage(u"NowDateTimeMustBeNowOrFuture"_s);
    return false;
}

// Today counts as now, and so does the minute that typing takes.
bool frmEnterNumber::isPast() const {
    const QDateTime now = Regional::SafeNow();
    // A text that cannot be read as a date counts as now and therefore not as past.
    const QDateTime entered = localform::toDate(txtText->text()).value_or(now);
    switch (m_use.type) {
    case DateFromTodayValue:
        return entered.date() < now.date();
    case DateTimeFromNowValue:
    case DateTimeWithSecondsFromNowValue:
        // With 10:00 entered, 10:00:45 is 45 seconds later and passes; at 10:01:01 it is 61 and
        // past.
        return entered.secsTo(now) > 60;
    default:
        return false;
    }
}

void frmEnterNumber::refuse(bool selectText) {
    // With the text selected, the next key replaces the refused value.
    selectText ? selectEntry() : txtText->setFocus();
}

// Gives the value to the box and, for operations beyond WriteValue, to its window if that takes
// entries. Without a target, as after InputForm, nothing happens here, since the caller gets the
// value from answer.
void frmEnterNumber::handOver() {
    if (!m_use.target)
        return;
    const int operation = m_use.operation;
    if (operation == SelectSPCIssue)
        writeEntry(inCapitals(txtText->text()));
    // Read after the change to capitals, so that box and window get the same text.
    const QString text = txtText->text();
    if (operation != CheckTimeUsage)
        ui::setByName(*m_use.target, u"Value"_s, text);
    ui::Form *owner = m_use.target->form();
    auto *receiver = dynamic_cast<TakesEntries *>(owner);
    if (operation == WriteValue || !receiver)
        return;
    // The keypad is still visible during entryTaken, so a window that calls ShowIt from there gets
    // nothing. The accepted callback comes after the keypad is hidden and can ask for the next
    // value.
    const ui::WaitCursor wait(this);
    // These two still decide what their window shows.
    const bool hearsFirst = operation == CheckTimeUsage || operation == SelectSPCIssue;
    if (hearsFirst)
        receiver->entryTaken(operation, text);
    // For the other operations the window is shown before it hears of the value, so what it opens
    // then comes after it.
    if (operation != ProductToLocate && operation != PageOfProducts)
        owner->showModeless();
    if (!hearsFirst)
        receiver->entryTaken(operation, text);
}
