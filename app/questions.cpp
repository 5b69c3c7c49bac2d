/*
 * Turns short questions to the user into one kind of call. The ask functions and choose describe
 * their entry in an EntryQuestion, and ask adds the translated texts, runs the keypad and turns a
 * cancelled entry into nothing. provePassword builds on askPassword and remembers wrong guesses
 * for as long as the program runs.
 */
#include "app/questions.h"
#include "app/frmEnterNumber.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/people/WrongLogins.h"
#include "data/record/Regi.h"

#include <map>

using namespace Qt::StringLiterals;

namespace questions {
namespace {

std::optional<QString> ask(const QString &key, EntryQuestion question, const QString &titleKey = {}) {
    question.title = VarnekLan::TranslateText(titleKey.isEmpty() ? key : titleKey);
    // The caller's prompt goes behind the translated text, which is why askText starts its extra
    // text with a line break.
    question.prompt = VarnekLan::TranslateText(key) + question.prompt;
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(question);
    // An empty text is still an answer; only leaving gives nothing.
    return answer.cancelled ? std::nullopt : std::optional(answer.text);
}

} // namespace

std::optional<QString> askText(const QString &key, const QString &proposal, int longest,
                               const QString &extraText) {
    return ask(key, {.prompt = extraText.isEmpty() ? QString() : u"\r\n"_s + extraText,
                     .type = VarnekUtiCommon::TextValue,
                     .maxLength = longest,
                     .proposal = proposal});
}

std::optional<QString> askNumber(const QString &key, const QString &proposal, int longest,
                                 const QString &titleKey) {
    return ask(key, {.type = VarnekUtiCommon::DigitsValue, .maxLength = longest, .proposal = proposal},
               titleKey);
}

std::optional<QDateTime> askDateTime(const QString &key, const QDateTime &proposal, const QString &titleKey) {
    // The first 16 characters reach to the minutes, so seconds are not proposed.
    constexpr int toMinutes = 16;
    const auto answer =
        ask(key,
            {.type = VarnekUtiCommon::DateTimeValue,
             .mandatory = true,
             .proposal = Regional::ToDateStd(VarnekUtiCommon::DateToStamp(proposal)).left(toMinutes)},
            titleKey);
    if (!answer || answer->isEmpty())
        return std::nullopt;
    return VarnekUtiCommon::StampToDate(Regional::StdDateToYYYYMMDDhhmmss(*answer));
}

bool askComment(QString &comment) {
    const auto typed =
        ask(u"Comment"_s,
            {.type = VarnekUtiCommon::FreeTextValue, .mandatory = true, .maxLength = Regi::longestMessage});
    comment = typed.value_or(QString()).trimmed();
    return typed.has_value();
}

std::optional<QString> askPassword(const QString &key) {
    return ask(key, {.type = VarnekUtiCommon::TextValue, .maxLength = 255, .passwordChar = u"*"_s});
}

Proof provePassword(const QString &key, const std::function<std::optional<bool>(const QString &)> &isRight) {
    const QString &person = program().person.Id;
    static std::map<std::pair<QString, QString>, WrongLogins> guesses;
    // The first use makes a fresh entry for this key and person. A std::map never moves its
    // entries, so the reference stays good while the keypad is open.
    WrongLogins &own = guesses[{key, person}];
    if (own.secondsLeft() == 0) {
        const auto typed = askPassword(key);
        const auto answer = typed ? isRight(*typed) : std::nullopt;
        // Leaving and a check that can't be made now both end here, and neither counts as a guess.
        if (!answer)
            return Proof::None;
        if (*answer) {
            own = {};
            return Proof::Given;
        }
        if (own.add() > 0)
            WrongLogins::entry(person, program().device.CurrentDeviceId).Insert();
    }
    // Reached after a wrong guess, and also while the waiting time runs, when no password is asked
    // for at all.
    VarnekLan::ShowMessage(u"79"_s, own.text());
    return Proof::Wrong;
}

std::optional<QString> choose(const QString &key, const QStringList &choices, const QString &titleKey) {
    return ask(key, {.type = VarnekUtiCommon::ChoiceValue, .values = choices}, titleKey);
}

} // namespace questions
