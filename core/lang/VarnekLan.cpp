/*
 * Finds texts for people by their keys, fills them and shows them. Both filledMessage and
 * showFilledMessage go through findFilled, which looks up text and style, puts technical reasons
 * among the arguments into plain words and then sets them in for the placeholders. Lookups turn
 * the key into upper case, so the loaded table has to hold its keys that way.
 */
#include "core/lang/VarnekLan.h"
#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/system/sides.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace VarnekLan {

// While this is empty, showFilledMessage answers by itself.
MessageBox messageBox;

namespace {
constexpr int informationIcon = 64;
constexpr int buttonsMask = 0x0F;

// With nobody there to ask: No, Cancel, or OK where there is no choice.
int answerWithoutWindow(const QString &text, int style) {
    qWarning().noquote() << text;
    // The low four bits choose the buttons: style 36 is 32 + 4, so 4 remains and the answer is No.
    // An unknown message has style 64, which leaves 0 and gives Ok.
    switch (style & buttonsMask) {
    case 0:
        return Ok;
    case 1:
    case 3:
        return Cancel;
    default:
        return No;
    }
}
} // namespace

// For an unknown key, text and style keep what the caller had in them.
bool FindMessage(const QString &key, QString &text, int &style) {
    const auto &texts = program().language.texts;
    const auto found = texts.constFind(key.toUpper());
    if (found == texts.cend())
        return false;
    text = found->text;
    style = found->style;
    return true;
}

QString TranslateText(const QString &key) {
    // An unknown key gives an empty text, which plainReason relies on.
    return program().language.texts.value(key.toUpper()).text;
}

QString helpAddress(const QString &page) {
    const QString &present = program().language.CurrentLanguage;
    const QString language = present == "es"_L1 ? present : u"en"_s;
    return program().company.WebServerUrl + u"/tarskZ9/help/"_s + language + u'/' + page;
}

// What the driver, the database classes and run-time errors say in English, each with the key that tells it
// to people.
static const QList<std::pair<QRegularExpression, QString>> &internalReasons() {
    // Driver texts may run over several lines; the match has to reach the end of the last one.
    static const auto throughTheEnd = QRegularExpression::DotMatchesEverythingOption;
    // The order counts, as the first match wins: "08S01 [ma-" fits the second pattern as well, but
    // a lost connection must not be told as a refusal.
    static const QList<std::pair<QRegularExpression, QString>> reasons{
        {QRegularExpression(u"(-?\\d+-)?\\b(08S01 |08\\w{3} \\[(ma-|MySQL)|No answer from the database).*$"_s,
                            throughTheEnd),
         u"DatabaseAway"_s},
        {QRegularExpression(u"(-?\\d+-)?\\b([0-9A-Z]{5} \\[(ma-|MySQL)|HY000 |The commit was refused).*$"_s,
                            throughTheEnd),
         u"DatabaseRefuses"_s},
        {QRegularExpression(
             u"(Interface: Could not send |Error trying to access: |Error in \\w+ToInterface:).*$"_s,
             throughTheEnd),
         u"ErpAway"_s},
        {QRegularExpression(u"(Error in DeleteFile:|Unspected status ).*$"_s, throughTheEnd),
         u"WebServerAway"_s},
        {QRegularExpression(u"(429-)?tarskZ9Fields is not installed$"_s), u"FieldAddOnMissing"_s},
        {QRegularExpression(
             u"\\b(5-Invalid procedure call or argument|6-Overflow|9-Subscript out of range|"
             "11-Division by zero|13-Type mismatch|380-Invalid property value)( \\(procedure .*)?$"_s),
         u"UnexpectedError"_s}};
    return reasons;
}

// What stands before the match stays: of "Saving: 12-08S01 No connection to the database" the part
// from 12 on gives way to the text of DatabaseAway.
QString plainReason(const QString &reason) {
    static const QRegularExpression procedure(
        u"Error \\(in \\w+\\) (-?\\d+-)?|^Error in Field\\w+ in line \\d+:|"
        " \\(procedure [\\w.]+ in line: \\d+\\)$"_s);
    QString plain = reason;
    for (const auto &[pattern, key] : internalReasons()) {
        const QRegularExpressionMatch found = pattern.match(plain);
        if (!found.hasMatch())
            continue;
        if (const QString text = TranslateText(key); !text.isEmpty()) // the texts may not be there yet
            plain.replace(found.capturedStart(), found.capturedLength(), text);
        // Ends the search even if the text was missing; otherwise a later, wider pattern could
        // give the wrong reason.
        break;
    }
    plain.remove(procedure);
    // People no longer see the technical wording, so the log keeps it.
    if (plain != reason)
        qWarning().noquote() << reason;
    return plain;
}

QString FillPlaceholders(const QString &text, const QStringList &arguments) {
    if (arguments.isEmpty())
        return text;
    QString filled;
    for (qsizetype i = 0; i < text.size(); ++i) {
        // Placeholders are @1 to @5; "@12" is the first argument followed by a 2, and another @ is
        // copied as it stands. The walk goes over the text alone, so an @2 inside an argument
        // isn't filled again.
        const int number = text[i] == u'@' && i + 1 < text.size() ? text[i + 1].unicode() - u'0' : 0;
        if (number < 1 || number > 5) {
            filled += text[i];
            continue;
        }
        // A number beyond the arguments gives nothing: @3 with two of them disappears.
        filled += arguments.value(number - 1);
        ++i;
    }
    return filled;
}

static QString findFilled(const QString &key, const QStringList &arguments, int &style) {
    QString text;
    if (FindMessage(key, text, style) && !text.isEmpty()) { // an empty one would pass for "no error"
        QStringList shown = arguments;
        // Done before filling, since the patterns reach to the end of a reason and would swallow
        // the rest of the message.
        std::transform(shown.begin(), shown.end(), shown.begin(), &plainReason);
        return FillPlaceholders(text, shown);
    }
    style = informationIcon;
    return key + u": Message unknown."_s;
}

QString filledMessage(const QString &key, const QStringList &arguments) {
    int style = 0;
    return findFilled(key, arguments, style);
}

int showFilledMessage(const QString &key, const QStringList &arguments) {
    Q_ASSERT_X(!edb().inTransaction(), "VarnekLan", "A message box would keep a transaction open");
    int style = 0;
    const QString text = findFilled(key, arguments, style);
    const ScopedValue open(program().language.MessageBoxOpen, true);
    // The reader gets the answer for nobody there, even when a message box is set.
    return messageBox && !sides::isReader() ? messageBox(text, style) : answerWithoutWindow(text, style);
}

} // namespace VarnekLan
