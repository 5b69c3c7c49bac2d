/*
 * Completes dates and times while they are typed, by holding the text of a box against a form such
 * as "dd/mm/yyyy". OnChange gets the form for the type from formOf and the new text from
 * completed, and writes to the box only when something differs. OnChange and OnKeyDown write while
 * isDisabled is set, because their own change to the box would otherwise be formatted again.
 */
#include "core/ui/FieldFormat.h"

#include "core/common/ChangeRecord.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ScopeGuard.h"

using namespace Qt::StringLiterals;

namespace FieldFormat {
namespace {

// One flag for every box, so code that sets it for one stops the formatting of the others too.
bool isDisabled = false;

// The typed form of a type, with a letter for each digit; empty when its boxes aren't formatted.
QStringView formOf(int type) {
    using namespace VarnekUtiCommon;
    switch (type) {
    case DateValue:
    case DateFromTodayValue:
        return u"dd/mm/yyyy";
    case DateTimeValue:
    case DateTimeFromNowValue:
        return u"dd/mm/yyyy hh:mm";
    case DateTimeWithSecondsValue:
    case DateTimeWithSecondsFromNowValue:
        return u"dd/mm/yyyy hh:mm:ss";
    case TimeValue:
        return u"hh:mm";
    case TimeWithSecondsValue:
        return u"hh:mm:ss";
    default:
        return {};
    }
}

bool isSeparator(QChar character) {
    return character == u'/' || character == u':' || character == u' ';
}

// People also type separators, and not always those of the form.
bool isTypedSeparator(QChar character) {
    return isSeparator(character) || character == u'.' || character == u'-';
}

// Only the positions of separators count, not which ones they are: "12:03" follows "dd/mm/yyyy" as
// "12/03" does. The size is tested first, since std::equal would read past the end of a shorter
// form.
bool follows(QStringView text, QStringView form) {
    return text.size() <= form.size() &&
           std::equal(text.begin(), text.end(), form.begin(),
                      [](QChar a, QChar b) { return isSeparator(a) == isSeparator(b); });
}

// The typed text with the separator that comes next, or before a digit that stands in its place. One that was
// typed behind it goes again; one behind a single digit makes two digits of it.
QString completed(QString text, QStringView form) {
    qsizetype last = text.size() - 1;
    if (last < 1 || form.isEmpty())
        return text;
    // A digit stands where the separator belongs: "12/034" becomes "12/03/4".
    if (last < form.size() && isSeparator(form[last]) && text[last].isDigit() &&
        follows(QStringView(text).first(last), form)) {
        text.insert(last, form[last]);
        ++last;
    }
    if (isTypedSeparator(text[last])) {
        // The separator was already put in, and the person typed one as well: "12//" goes back to
        // "12/".
        if (isSeparator(text[last - 1]))
            return text.chopped(1);
        if (last > 1 && !isSeparator(text[last - 2]))
            return text;
        // A single digit stands before the typed separator: "5." becomes "05/", and "12/3-"
        // becomes "12/03/". Where the form has no separator after the two digits, as in the year,
        // the text stays as typed.
        const QString twoDigits = text.first(last - 1) + u'0' + text[last - 1];
        const bool isNext = twoDigits.size() < form.size() && isSeparator(form[twoDigits.size()]);
        return isNext && follows(twoDigits, form) ? twoDigits + form[twoDigits.size()] : text;
    }
    const bool isNext = text.size() < form.size() && isSeparator(form[text.size()]);
    return isNext && follows(text, form) ? text + form[text.size()] : text;
}

void writeToEnd(ui::TextBox &box, const QString &text) {
    box.setText(text);
    box.setSelStart(int(text.size()));
}

// Few type seconds: they are there, and the next digit takes their place.
void proposeSeconds(ui::TextBox &box, const QString &text) {
    // "12:30:" becomes "12:30:00" with the zeros selected.
    const QString seconds = u"00"_s;
    box.setText(text + seconds);
    box.setSelStart(int(text.size()));
    box.setSelLength(int(seconds.size()));
}

} // namespace

void FormatDisable(bool on) {
    isDisabled = on;
}

void OnChange(ui::TextBox &box, int type) {
    if (isDisabled)
        return;
    const ScopedValue guard(isDisabled, true);
    const QString typed = box.text();
    QString text = typed;
    text.remove(QChar(ui::KeyEscape));
    if (type == VarnekUtiCommon::FreeTextValue)
        text = ChangeRecord::withApostrophes(text);
    const QStringView form = formOf(type);
    if (const QString formatted = completed(text, form); formatted != text) {
        // Seconds are proposed only when the text has just grown to its last separator. When a
        // doubled separator was taken away the text got shorter, and the person is about to type
        // the seconds.
        const bool lacksSeconds = form.endsWith(u":ss") && formatted.size() == form.size() - 2;
        lacksSeconds &&formatted.size() > text.size() ? proposeSeconds(box, formatted)
                                                      : writeToEnd(box, formatted);
    } else if (text != typed) {
        // Free text ends up here when it was changed, since without a form completed returns it as
        // it is. The caret stays where it was, but not beyond a text that has become shorter.
        const int caret = box.selStart();
        box.setText(text);
        box.setSelStart(std::min(caret, int(text.size())));
    }
}

void OnKeyDown(ui::Control *activeControl, int &keyCode) {
    auto *box = dynamic_cast<ui::TextBox *>(activeControl);
    if (!box || keyCode != ui::KeyBackspace || !box->name().startsWith(u"txt"_s))
        return;
    const QString text = box->text();
    const bool isCaretAtEnd = box->selLength() == 0 && SafeSelStart(*box) == text.size();
    if (text.size() <= 2 || !isSeparator(text.back()) || !isCaretAtEnd)
        return;
    const ScopedValue guard(isDisabled, true); // or it would come again
    writeToEnd(*box, text.chopped(1));
    keyCode = 0;
}

// The box counts a line end as one step of the caret, the text as two characters: in "a\r\nb"
// caret 2 gives index 3. The walk stops at the end of the text.
int SafeSelStart(const ui::TextBox &box) {
    const QString text = box.text();
    qsizetype index = 0;
    for (int caret = box.selStart(); caret > 0 && index < text.size(); --caret)
        index += QStringView(text).mid(index, 2) == u"\r\n" ? 2 : 1;
    return int(index);
}

void InsertChar(ui::TextBox &box, const QString &text) {
    // A maxLength of 0 means no limit here. A full box still takes the text when something is
    // selected, because that makes room.
    const bool isFull = box.maxLength() > 0 && box.text().size() >= box.maxLength();
    if (isFull && box.selLength() == 0)
        return;
    box.setSelText(text);
}

} // namespace FieldFormat
