/*
 * Checks the entries of the monitor page against an ordered table of rules and gives back the
 * first one that fails. ValidateMonitor looks for a process in the list, corrects two boxes in the
 * form itself, reads the driver and the signal type, and then runs through rules(). For each rule
 * it packs the text and state of the control with those two choices into an Entry, so the small
 * tests never touch the form. upTo, whileEnabled and filledWhere build tests out of a limit,
 * another test or a condition. The order of the table matters: the range tests rely on an earlier
 * rule having refused text that isn't a number.
 */
#include "console/document/monitorRules.h"

#include "console/document/monitorWords.h"
#include "core/common/VarnekUtiCommon.h"
#include "platform/regional.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/TextBox.h"

using namespace Qt::StringLiterals;

namespace console {

using enum settings::Telling;
using settings::at;

namespace {

// What a rule is about, and the two choices that other entries depend on.
struct Entry {
    // As it stands in the control, spaces included. It is read through the property "Text", which
    // lets one test serve text boxes and combo boxes alike.
    QString text;
    // State of the control that the rule names. Only whileEnabled looks at it, so a rule without
    // that wrapper also judges a disabled control.
    bool isEnabled;
    // The code from Moni::Vendor, already translated from the place in the list, because the list
    // has an order of its own.
    int vendor;
    // The place in cmbPType as it stands. It is compared with the signal types of Moni, so that
    // list must keep the order of their numbers.
    int type;
};
using Test = std::function<bool(const Entry &entry)>;

// One row of the table. Several rules may name the same control, as those for txtMonProd(4) do:
// each checks one thing and brings its own message.
struct Rule {
    // The name under which the settings tables create the control, with the index in parentheses
    // where several share a name. A control renamed there has to be renamed here.
    const char *control;
    // True when the entry may be stored.
    Test holds;
    const char *message;
    // Handed on in the Fault unchanged. Rules that leave it out get Warning; three rules ask for
    // Stop.
    settings::Telling telling = Warning;
};

// Spaces alone count as empty. Only the copy is trimmed, so an entry that passes keeps its outer
// spaces in the form.
bool isFilled(const Entry &entry) {
    return !entry.text.trimmed().isEmpty();
}

// Checks the form of the text, not its range. Where a range matters too, a second rule for the
// same control follows with upTo or a comparison.
bool isNumber(const Entry &entry) {
    return VarnekUtiCommon::IsValidValue(entry.text, VarnekUtiCommon::NumberValue);
}

// The stricter sibling of isNumber, for counts and times, where a fraction makes no sense.
bool isDigits(const Entry &entry) {
    return VarnekUtiCommon::IsValidValue(entry.text, VarnekUtiCommon::DigitsValue);
}

// Text that can't be read counts as 0, which lies inside the range of every upTo test. "abc" would
// therefore pass upTo(59999), and only the isDigits or isNumber rule placed before it stops such
// text.
double numberIn(const Entry &entry) {
    return localform::toNumber(entry.text).value_or(0);
}

// Both ends belong to the range: upTo(99.99) accepts 0 and 99.99 but refuses 100 and -1. The limit
// is copied into the test, which outlives this call in the static table.
Test upTo(double highest) {
    return [=](const Entry &entry) { return numberIn(entry) >= 0 && numberIn(entry) <= highest; };
}

// Where nobody can enter anything there is nothing to mend.
Test whileEnabled(Test test) {
    // The inner test is moved into the new one, which then owns it. A disabled control passes
    // before the inner test is asked, so even unreadable text in it raises no fault.
    return [test = std::move(test)](const Entry &entry) { return !entry.isEnabled || test(entry); };
}

// Takes a plain function pointer, so the condition must be a lambda without captures. The
// condition sees the whole Entry and can depend on the driver or the signal type. With type
// Consumption, for example, an empty cmbConsType fails; with Production the same empty entry
// passes.
Test filledWhere(bool (*isNeeded)(const Entry &entry)) {
    return [=](const Entry &entry) { return !isNeeded(entry) || isFilled(entry); };
}

// Refuses a combination, not a text. Manual with Scrap gives false, while Manual with Production
// and any other driver with Scrap give true. The rule names cmbPType, so the fault points at the
// type and not at the driver.
bool mayBeManual(const Entry &entry) {
    constexpr int bad[] = {Moni::Scrap, Moni::Rework, Moni::ScrapPulse, Moni::ReworkPulse};
    return entry.vendor != Moni::Manual || std::ranges::find(bad, entry.type) == std::end(bad);
}

// The first failing rule wins, so the order decides which message appears when several entries are
// wrong: with an empty host and a bad delay, the host is reported. A new range rule belongs after
// the rule that checks the form of the same entry, since numberIn turns unreadable text into 0.
const std::vector<Rule> &rules() {
    // Built once, on the first call, and shared by later ones. The tests must therefore keep
    // nothing of a particular form; all that changes reaches them through the Entry.
    static const std::vector<Rule> all{
        {"txtMonHost", isFilled, "Host name is mandatory."},
        {"cmbId_Devi", isFilled, "Device name is mandatory."},
        {"cmbPType", mayBeManual,
         "Manual driver does not allow to monitor scrap or rework counters nor signals.", Stop},
        {"txtOpcServer", filledWhere([](const Entry &entry) { return entry.vendor != Moni::tarskSIM_1; }),
         "OPC Server is mandatory."},
        {"txtItem", isFilled, "Item is mandatory."},
        {"cmbConsType", filledWhere([](const Entry &entry) { return entry.type == Moni::Consumption; }),
         "Please select a valid Consumption Type.", Stop},
        {"cmbId_Mach", filledWhere([](const Entry &entry) { return needsMachine(entry.type); }),
         "Please select a process for this type of signal.", Stop},
        {"txtMinSpeed", isNumber, "Mininimum speed must be a percentage."},
        {"txtMinCycle", isNumber, "Mininimum cycle must be a percentage."},

        {"txtMonCheckStatusEv", whileEnabled(isDigits), "Check status every must be a number."},
        {"txtMonCheckStatusEv", whileEnabled(upTo(59999)), "Check status every must be between 0 and 59999."},
        {"txtMonCheckSignalsEv", whileEnabled(isDigits), "Check signals every must be a number."},
        {"txtMonProd(4)", whileEnabled(isDigits), "Update signals rate must be a number."},
        {"txtMonProd(4)", whileEnabled(upTo(59999)), "Update signals rate must be between 0 and 59999."},
        {"txtMonProd(5)", whileEnabled(isNumber), "Deadband must be a percentage."},
        {"txtMonProd(5)", whileEnabled(upTo(99.99)), "Deadband must be between 0 and 99.99"},
        {"txtDriverTimeOut", whileEnabled(isDigits), "Driver time out must be a number."},

        {"txtMinSpeed",
         whileEnabled([](const Entry &entry) { return numberIn(entry) > 0 && numberIn(entry) <= 100; }),
         "Mininimum speed % must higher than 0 and up to 100."},
        {"txtMinCycle", upTo(100), "Mininimum cycle % must be between 0 and 100."},
        {"txtResetEv", isDigits, "Reset counter On must be a number."},
        {"txtDCOM", filledWhere([](const Entry &entry) { return entry.vendor == Moni::OPCDA; }),
         "DCOM field is mandatory for OPC Generic driver."},
        {"txtMonProd(6)", isNumber, "Deadband must be a percentage."},
        {"txtMonProd(6)", upTo(100), "Deadband must be between 0 and 100."},
        {"txtMonProd(9)", isDigits, "Delay must be a number."},
        {"txtResSuff", filledWhere([](const Entry &entry) {
             return entry.type == Moni::Justify || entry.type == Moni::JustifyAlways;
         }),
         "Type the status code of the status that will be justified by this signal."},
    };
    return all;
}

// An empty entry doesn't count as a process, so a list that holds nothing but a blank line is
// treated like an empty list.
bool hasMachines(const ui::ComboBox &machines) {
    for (int place = 0; place < machines.listCount(); ++place) {
        if (!machines.list(place).isEmpty())
            return true;
    }
    return false;
}

} // namespace

// Changes the form as well as judging it: the two corrections stay in their boxes even when a rule
// then fails. An empty result means that every rule holds. Only one fault is told at a time, so
// after mending it the caller has to ask again.
std::optional<settings::Fault> ValidateMonitor(ui::Form &form) {
    // Comes before the table because without any process the other messages would lead nowhere. It
    // also returns before the corrections, so the form stays untouched in this case.
    if (!hasMachines(at<ui::ComboBox>(form, "cmbId_Mach")))
        return settings::Fault{{u"cmbId_Mach"_s},
                               u"It is mandatory to configure processes before configuring the monitor."_s,
                               Stop};
    // Trimmed in the box itself, before the rules read it, so that the text which is checked is
    // also the text which stays there.
    auto &endPoint = at<ui::TextBox>(form, "txtDCOM");
    endPoint.setText(endPoint.text().trimmed());
    // Put in capitals in the box whatever the signal type is, not only for the types that require
    // an entry here.
    auto &indication = at<ui::TextBox>(form, "txtResSuff");
    indication.setText(indication.text().toUpper());
    // The place has to go through vendorAt, since the list of drivers isn't sorted by code. A
    // place outside the list is clamped there and still gives a driver.
    const int vendor = vendorAt(at<ui::ComboBox>(form, "cmbId_Vendor").listIndex());
    const int type = at<ui::ComboBox>(form, "cmbPType").listIndex();
    // Driver and type were read once before the loop, so all rules of a run judge the same two
    // choices.
    for (const Rule &rule : rules()) {
        const ui::Widget &control = at(form, rule.control);
        // A new Entry for each rule: text and state belong to the control of that rule, while
        // vendor and type are repeated so that a test can combine them.
        const Entry entry{ui::getByName(control, u"Text"_s).toString(), control.enabled(), vendor, type};
        // Ends the search at once. Later rules may count on the earlier ones holding, which is
        // what the range tests do.
        if (!rule.holds(entry))
            return settings::Fault{settings::placeOf(QLatin1StringView(rule.control)),
                                   QString::fromUtf8(rule.message), rule.telling};
    }
    return {};
}

} // namespace console
