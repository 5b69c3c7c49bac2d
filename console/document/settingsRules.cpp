#include "console/document/settingsRules.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/common/leadingNumber.h"
#include "core/common/modCommon.h"
#include "core/system/options.h"
#include "platform/regional.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Form.h"
#include "platform/ui/TextBox.h"

using namespace Qt::StringLiterals;

namespace console::settings {

using enum Telling;

namespace {

// The entry that a rule is about, and what the others hold.
class Entry {
public:
    Entry(ui::Form *form, const char *control) : m_form(*form), m_box(at<ui::TextBox>(m_form, control)) {}

    QString text() const { return m_box.text(); }
    QString trimmed() const { return m_box.text().trimmed(); }
    bool isEnabled() const { return m_box.enabled(); }
    void correct(const QString &text) {
        if (m_box.text() != text)
            m_box.setText(text);
    }
    QString textOf(const char *control) const { return textIn(m_form, control); }
    bool isTicked(const char *control) const {
        return at<ui::CheckBox>(m_form, control).value() != ui::CheckClear;
    }

private:
    ui::Form &m_form;
    ui::TextBox &m_box;
};

// Nothing to tell: the rule holds.
using Test = std::function<QString(Entry &entry)>;

struct Rule {
    const char *control;
    Test test;
    Telling telling = Warning;
    const char *onlyWith = ""; // a box that is ticked
};

bool isDigits(const QString &text) {
    return VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::DigitsValue);
}

QString twoDigitHour(const QString &time) {
    return time.rightJustified(5, u'0');
}

Test must(bool (*holds)(const QString &text), const char *message) {
    return [=](Entry &entry) { return holds(entry.text()) ? QString() : QString::fromUtf8(message); };
}

Test corrected(QString (*correction)(const QString &text)) {
    return [=](Entry &entry) {
        entry.correct(correction(entry.text()));
        return QString();
    };
}

const Test aNumber = must(isDigits, "Field must be a number.");
const Test aPercentage = must(
    [](const QString &text) { return VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::NumberValue); },
    "Field must be a percentage.");
const Test upToHundred = must(
    [](const QString &text) {
        const double number = localform::toNumber(text).value_or(-1);
        return number >= 0 && number <= 100;
    },
    "Number must be between 0 and 100.");
const Test aTime = must([](const QString &text) { return VarnekUtiCommon::IsValidTimeText(text, false); },
                        "Field must be a time in hh:mm format.");
const Test beforeTheLastHalfHour = must([](const QString &text) { return twoDigitHour(text) <= "23:30"_L1; },
                                        "Time can not be later than 23:30.");
const Test withTwoDigitHour = corrected(twoDigitHour);
const Test noComma = must([](const QString &text) { return !text.contains(u','); },
                          "Emails can not contain the character ','.");

Test filled(const char *message) {
    return [=](Entry &entry) { return entry.trimmed().isEmpty() ? QString::fromUtf8(message) : QString(); };
}

Test aDate(const char *message) {
    return must([](const QString &text) { return localform::toDate(text).has_value(); }, message);
}

// A whole number that programs can use. Where nothing is entered, they take their standard.
constexpr int usualRoom = 32767;
constexpr int wideRoom = 999'999'999;
constexpr int highestPort = 65535;
Test within(int lowest, int highest = usualRoom,
            const char *tooLow = "Values lower than %1 are not allowed.") {
    return [=](Entry &entry) {
        bool isWhole = false;
        const qint64 number = entry.trimmed().toLongLong(&isWhole);
        return entry.trimmed().isEmpty() ? QString()
               : !isWhole                ? u"Field must be a number."_s
               : number < lowest         ? QString::fromUtf8(tooLow).replace(u"%1"_s, QString::number(lowest))
               : number > highest        ? u"Values higher than %1 are not allowed."_s.arg(highest)
                                         : QString();
    };
}

// The supervisor restarts what keeps silent: it has to wait longer than every task pauses.
Test longerThan(const char *other, const QString &what, int factor = 1) {
    return [=](Entry &entry) {
        const qint64 pause = factor * qint64(leadingNumber(entry.textOf(other)));
        return leadingNumber(entry.text()) > pause ? QString()
                                                   : u"Value must be higher than the "_s + what.arg(pause);
    };
}

Test longerThanMinutes(const char *other, const QString &calculation,
                       const QString &page = u"Calculations"_s) {
    return longerThan(other, u"%1 update every, which is %3 (in seconds, %2 tab)."_s.arg(calculation, page),
                      60);
}

QString restartTime(Entry &entry) {
    if (leadingNumber(entry.text()) == 0)
        entry.correct(u"3601"_s);
    return aNumber(entry);
}

QString restartTimeInRange(Entry &entry) {
    const double seconds = leadingNumber(entry.text());
    return seconds < 60 || seconds > 999999 ? u"Value must be between 60 and 999999."_s : QString();
}

QString restartOfOpcServer(Entry &entry) {
    const auto patience = qint64(leadingNumber(entry.textOf("txtDriverTimeOut")));
    if (entry.textOf("txtRstProc(1)").isEmpty() || double(patience) >= leadingNumber(entry.text()))
        return {};
    return u"OPC Server software will not be restarted as the timeout, which is %1, of the Monitor tab is "
           u"lower "
           "than this field."_s.arg(patience);
}

// Both characters, or none. The entry that has to change gets the keys.
bool isPairOfCharacters(const Entry &entry) {
    const qsizetype from = entry.textOf("txtERPInterface(10)").size();
    const qsizetype to = entry.textOf("txtERPInterface(11)").size();
    return from == to && from <= 1;
}
const auto twoCharacters = u"Both fields must contain only one charater or mut be empty."_s;

QString replacedCharacter(Entry &entry) {
    return isPairOfCharacters(entry) || entry.text().size() == 1 ? QString() : twoCharacters;
}

QString replacingCharacter(Entry &entry) {
    return isPairOfCharacters(entry) ? QString() : twoCharacters;
}

QString helpList(Entry &entry) {
    if (entry.text().isEmpty())
        return {};
    QString offending;
    const QString list = modCommon::EscapePairNames(entry.trimmed(), &offending);
    entry.correct(list.isEmpty() ? entry.trimmed() : list);
    return list.isEmpty() ? u"Wrong syntax in: "_s + offending : QString();
}

bool isCompanyName(const QString &text) {
    return std::ranges::all_of(text, [](QChar c) {
        return (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') || c == u' ' || c == u'_';
    });
}

bool isPort(const QString &text) {
    return VarnekUtiCommon::IsValidValue(text.trimmed(), VarnekUtiCommon::PortValue);
}

// What terminals would get without one of its characters. Where nobody can enter anything, there is nothing
// to mend.
QString sendable(Entry &entry) {
    for (const QChar character : entry.text()) {
        if (unsendable.contains(character) && entry.isEnabled())
            return u"Terminals can not receive the character '%1'."_s.arg(character);
    }
    return {};
}

QString sendableAddress(Entry &entry) {
    return entry.text().contains(u'~') || entry.text().contains(u']') ? sendable(entry) : QString();
}

std::vector<Rule> rulesOfSentOptions() {
    std::vector<Rule> found;
    forEach([&](const Option &option, const Group &) {
        for (const ::Option &sent : companyOptions()) {
            const bool isText = QLatin1StringView(option.control).startsWith("txt"_L1);
            if (isText && sent.place > 0 &&
                QLatin1StringView(option.key) == QLatin1StringView(sent.settingName()))
                found.push_back(
                    {option.control, sent.form == ::Option::Address ? sendableAddress : sendable});
        }
    });
    return found;
}

const std::vector<Rule> &ownRules() {
    static const std::vector<Rule> all{
        {"txtClientInfo(0)", filled("Company name field is mandatory.")},
        {"txtClientInfo(0)", corrected([](const QString &text) { return text.toUpper(); })},
        {"txtClientInfo(0)",
         must(isCompanyName, "Company name can only contain numbers, letters and spaces.")},
        {"txtMaxPorts", within(1, usualRoom, "Values lower 1 are not allowed.")},
        {"txtMsgBunch", within(0, wideRoom)},
        {"txtMaxWait", within(0)},
        {"txtPortBase", within(0, highestPort)}, // 0: any free ones
        {"txtDivMin", aNumber},
        {"txtDivMin", within(480)},
        {"txtUpdWhen", within(0)},
        {"txtUpdMax", within(0)},
        {"txtPort(0)", within(1, highestPort)},
        {"txtMonCheckStatusEv", aNumber},
        {"txtMonCheckSignalsEv", aNumber},
        {"txtMonProd(0)", aNumber},
        {"txtMonProd(0)", within(0, 28800)},
        {"txtMonProd(1)", aNumber},
        {"txtMonProd(1)", within(0, 28800)},
        {"txtMonProd(2)", aNumber},
        {"txtMonProd(2)", within(0, 28800)},
        {"txtMonProd(3)", aNumber},
        {"txtMonProd(3)", within(0, 28800)},
        {"txtMonProd(1)", within(60)},
        {"txtMonProd(4)", within(0, wideRoom)},
        {"txtMonProd(11)", within(0)},
        {"txtTeamNextRot", aDate("Next rotation must be a valid date & time (dd/mm/yyyy hh:mm:ss).")},
        {"txtTeamRotEvery", within(1), Warning, "chkGeneric(2)"},
        {"txtAlertsUpdateEvery", must([](const QString &text) { return leadingNumber(text) > 0; },
                                      "Alerts update must be higher than 0.")},
        {"txtAlertsUpdateEvery", within(1)},

        {"txtCalcOEEEvery", within(1), Warning, "chkGeneric(3)"},
        {"txtCalcOEEDelay", within(0, wideRoom)},
        {"txtCalcOCEEvery", within(1), Warning, "chkGeneric(4)"},
        {"txtCalcOCEDelay", within(0, wideRoom)},
        {"txtCalcMTBFEvery", within(1), Warning, "chkGeneric(7)"},
        {"txtCalcMTBFDelay", within(0, wideRoom)},
        {"txtCalcMTBFLimit", within(1, wideRoom)},
        {"txtCalcSPCLimitsEvery", within(1), Warning, "chkGeneric(8)"},
        {"txtCalcSPCLimitsDelay", within(0, wideRoom)},
        {"txtCalcSPCLimitsData", within(1), Warning, "chkGeneric(8)"},
        {"txtEnvisionEvery", within(1), Warning, "chkGeneric(5)"},
        {"txtEnvisionDelay", within(0, wideRoom), Warning, "chkGeneric(5)"},
        {"txtEnvisionLimit", within(1), Warning, "chkGeneric(5)"},
        {"txtServer(34)", within(0, 100), Warning, "chkGeneric(5)"},
        {"txtServer(35)", within(0, 100), Warning, "chkGeneric(5)"},
        {"txtServer(36)", within(1), Warning, "chkGeneric(5)"},
        {"txtServer(37)", within(1, wideRoom), Warning, "chkGeneric(5)"},

        {"txtRstProc(0)", restartTime},
        {"txtDriverTimeOut", aNumber},
        {"txtRstProc(0)", restartTimeInRange},
        {"txtRstProc(0)", restartOfOpcServer},
        {"txtRstProc(0)",
         longerThan("txtMonProd(1)", u"Generate consumption records every, which is %1 (Monitor tab)."_s)},
        {"txtRstProc(0)",
         longerThan("txtAlertsUpdateEvery", u"Update alerts every, which is %1 (Notifications tab)."_s)},
        {"txtRstProc(0)", longerThanMinutes("txtCalcOEEEvery", u"OEE"_s), Warning, "chkGeneric(3)"},
        {"txtRstProc(0)", longerThanMinutes("txtCalcOCEEvery", u"OCE"_s), Warning, "chkGeneric(4)"},
        {"txtRstProc(0)", longerThanMinutes("txtCalcMTBFEvery", u"MTBF"_s), Warning, "chkGeneric(7)"},
        {"txtRstProc(0)", longerThanMinutes("txtEnvisionEvery", u"failure prediction"_s, u"AI"_s), Warning,
         "chkGeneric(5)"},
        {"txtDbOptimizationAt(3)", aTime, BeforePage, "chkGeneric(5)"},
        {"txtDbOptimizationAt(3)", withTwoDigitHour, BeforePage, "chkGeneric(5)"},
        {"txtRstProc(0)", longerThanMinutes("txtCalcSPCLimitsEvery", u"SPC Control Limits"_s), Warning,
         "chkGeneric(8)"},

        {"txtLogDays", aNumber},
        {"txtLogDays", within(1)},
        {"txtRealTimeDays", aNumber},
        {"txtRealTimeDays", within(30)},
        {"txtDBPort", aNumber},
        {"txtDBPort", must([](const QString &text) { return leadingNumber(text) >= 1; },
                           "Values lower than 1 are not allowed.")},
        {"txtDBPort", must(isPort, "Values higher than 65535 are not allowed.")},
        {"txtNotifyTUMin", aNumber},
        {"txtLimitProdBelow", aPercentage},
        {"txtLimitProdAbove", aPercentage},
        {"txtLimitProdBelow", upToHundred, BeforePage},
        {"txtLimitProdAbove", upToHundred, BeforePage},
        {"txtDbOptimizationAt(0)", aTime, BeforePage},
        {"txtDbOptimizationAt(0)", withTwoDigitHour},
        {"txtDbOptimizationAt(0)", beforeTheLastHalfHour, BeforePage},
        {"txtDbOptimizationAt(1)", aTime, BeforePage},
        {"txtDbOptimizationAt(1)", beforeTheLastHalfHour, BeforePage},
        {"txtNotifyAt", aTime, BeforePage},
        {"txtNotifyAt", beforeTheLastHalfHour, BeforePage},

        {"txtServer(2)", filled("Field is mandatory."), Warning, "chkBehav(13)"},
        {"txtPort(1)", filled("Field is mandatory."), Warning, "chkBehav(13)"},
        {"txtPort(1)", within(1, highestPort)},
        {"txtServer(6)", within(1, highestPort), Warning, "chkNotOp(0)"},
        {"txtServer(7)", within(1, highestPort)},
        {"txtServer(12)", within(0, 9)},
        {"txtDays(0)", within(0), Warning, "chkBehav(13)"},
        {"txtERPInterface(7)",
         must(
             [](const QString &text) {
                 return text.trimmed().isEmpty() ||
                        VarnekUtiCommon::IsValidValue(text, VarnekUtiCommon::DateTimeWithSecondsValue);
             },
             "Field must be a valid date time in format DD/MM/YYYY hh:mm:ss"),
         Stop},
        {"txtERPInterface(8)", aNumber},
        {"txtERPInterface(9)", aNumber},
        {"txtERPInterface(14)", must(isDigits, "Field must be a integer number.")},
        {"txtERPInterface(14)",
         corrected([](const QString &text) { return leadingNumber(text) == 0 ? u"1"_s : text; })},
        {"txtERPInterface(10)", replacedCharacter},
        {"txtERPInterface(11)", replacingCharacter},
        {"txtMoniRemotePass", filled("Monitorization remote password is mandatory.")},
        {"txtServer(8)", aNumber},
        {"txtServer(8)",
         must([](const QString &text) { return leadingNumber(text) <= std::numeric_limits<int>::max(); },
              "Session lifetime can not be higher than 2147483647 seconds.")},
        {"txtServer(15)", noComma},
        {"txtServer(17)", noComma},
        {"txtServer(19)", noComma},
        {"txtNotEmailFrom", noComma},
        {"txtNotEmailCc", noComma},

        {"txtERPInterface(12)", filled("Field must not be empty"), Stop, "chkERPInterface(2)"},
        {"txtERPInterface(13)", filled("Field must not be empty"), Stop, "chkERPInterface(3)"},
        {"txtServer(28)", helpList, Stop},
        {"txtRecovery(0)", filled("Host name is mandatory."), Warning, "chkRecoveryActive"},
        {"txtRecovery(1)",
         must(
             [](const QString &text) {
                 return VarnekUtiCommon::IsValidValue(text.trimmed(), VarnekUtiCommon::IpAddressValue);
             },
             "Host IP is mandatory and must have a valid IP address."),
         Warning, "chkRecoveryActive"},
        {"txtRecovery(2)", must(isPort, "Host port is mandatory and must be between 0 and 65535."), Warning,
         "chkRecoveryActive"},
        {"txtServer(31)",
         must([](const QString &text) { return leadingNumber(text) > 0; }, "Field must be greater than 0."),
         Stop},
        {"txtEnviVeriStart(1)", aDate("Date and time must be valid."), Stop},
        {"txtDbOptimizationAt(2)", aTime, BeforePage, "chkDbOptimize(20)"},
        {"txtDbOptimizationAt(2)", withTwoDigitHour, BeforePage, "chkDbOptimize(20)"},
    };
    return all;
}

std::vector<Rule> allRules() {
    std::vector<Rule> all = ownRules();
    std::ranges::copy(rulesOfSentOptions(), std::back_inserter(all));
    return all;
}

} // namespace

std::optional<Fault> firstFault(ui::Form *form, const std::function<bool(const QString &control)> &isReady) {
    static const std::vector<Rule> rules = allRules();
    for (const Rule &rule : rules) {
        Entry entry(form, rule.control);
        if (!isReady(QString::fromLatin1(rule.control)) || (*rule.onlyWith && !entry.isTicked(rule.onlyWith)))
            continue;
        if (const QString message = rule.test(entry); !message.isEmpty())
            return Fault{placeOf(QLatin1StringView(rule.control)), message, rule.telling};
    }
    return {};
}

} // namespace console::settings
