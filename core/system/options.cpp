#include "core/system/options.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/OptionState.h"

using namespace Qt::StringLiterals;

namespace {

// --- Readers take a stored text over into the program's state.

OptionState &part(ProgramState &state, OptionState *) {
    return *state.options;
}
LinkState &part(ProgramState &state, LinkState *) {
    return state.link;
}
CompanyState &part(ProgramState &state, CompanyState *) {
    return state.company;
}

template <typename State, typename Value>
void assign(ProgramState &state, Value State::*member, const QString &text) {
    Value &value = part(state, static_cast<State *>(nullptr)).*member;
    if constexpr (std::is_same_v<Value, QString>)
        value = text;
    else if constexpr (std::is_same_v<Value, bool>)
        value = Regional::CSafeDbl(text) != 0;
    else if constexpr (std::is_same_v<Value, double>)
        value = Regional::CSafeDbl(text);
    else
        value = Regional::CSafeLng(Regional::CSafeDbl(text));
}

template <auto member>
void into(ProgramState &state, const QString &text) {
    assign(state, member, text);
}

// 0 and nothing stand for the default.
template <auto member, int standard>
void orDefault(ProgramState &state, const QString &text) {
    assign(state, member, Regional::CSafeDbl(text) == 0 ? QString::number(standard) : text);
}

// 0 is a value of its own here.
void realTimeDays(ProgramState &state, const QString &text) {
    state.options->RealTimeDays = text.trimmed().isEmpty() ? 90 : Regional::CSafeLng(text);
}

template <QDateTime LinkState::*member>
void moment(ProgramState &state, const QString &stamp) {
    if (!stamp.isEmpty())
        state.link.*member = VarnekUtiCommon::StampToDate(stamp);
}

// A terminal that waited longer would show a lost connection too late.
void connectionTimeOut(ProgramState &state, const QString &text) {
    constexpr int longest = 30;
    const int seconds = Regional::CSafeLng(text);
    state.options->ConnectionTimeOut = seconds > longest ? 1 : seconds;
}

void exactlyOne(ProgramState &state, const QString &text) {
    state.options->ERPIgnoreErrors = Regional::CSafeDbl(text) == 1;
}

// In the order in which the central station sends them, then the terminal's own.
constexpr Option options[] = {
    {"UpdMax", "1", 1, into<&OptionState::UpdMax>, Option::WholeNumber},
    {"DivMin", "480", 2, into<&OptionState::DivMin>, Option::WholeNumber},
    {"MonProd", "900", 3, orDefault<&OptionState::MonProd, 900>, Option::WholeNumber},
    {"AutoInsBadProd", "0", 4},
    {"DumpOItoPN", "0", 5},
    {"AllowPause", "0", 6, into<&OptionState::AllowPause>},
    {"Integration", "0", 7, into<&LinkState::Integration>, Option::AsSent, "ERPInterfaceActive"},
    {"IntegrationURL", "", 8, into<&LinkState::IntegrationURL>, Option::AsSent, "ERPInterfaceURLForClients"},
    {"ForceInOut", "0", 9, into<&OptionState::ForceInOut>},
    {"NotifyNeedProducts", "0", 10},
    {"MacroTU", "1", 11},
    {"RealTimeDays", "90", 22, realTimeDays},
    {"GenAutoMTP", "0", 23, into<&OptionState::GenAutoMTP>},
    {"ERPBlock", "0", 24, into<&LinkState::ERPBlock>},
    {"ERPBlockDateTime", "", 25, into<&LinkState::ERPBlockDateTime>},
    {"AllowOnWithFAIs", "1", 27, into<&OptionState::AllowOnWithFAIs>},
    {"RequireOrderOnResults", "0", 28, into<&OptionState::RequireOrderOnResults>},
    {"RequireProductChangeBeforeInsert", "1", 29, into<&OptionState::RequireProductChangeBeforeInsert>},
    {"RequireGoodFromOrder", "0", 30, into<&OptionState::RequireGoodFromOrder>},
    {"RequestTimeForBadResults", "0", 31, into<&OptionState::RequestTimeForBadResults>},
    {"ERPCharReplaceFrom", "", 32, into<&OptionState::ERPCharReplaceFrom>},
    {"ERPCharReplaceTo", "", 33, into<&OptionState::ERPCharReplaceTo>},
    {"ERPNotifyOnlyLastOper", "0", 34, into<&OptionState::ERPNotifyOnlyLastOper>},
    {"SetQtToZero", "0", 35, into<&OptionState::SetQtToZero>},
    {"AllowInOutByArea", "1", 36, into<&OptionState::AllowInOutByArea>},
    {"AllowSSO", "1", 37, into<&OptionState::AllowSSO>},
    {"LimitProd", "0", 38, into<&OptionState::LimitProd>},
    {"LimitProdBelow", "0", 39, into<&OptionState::LimitProdBelow>},
    {"LimitProdAbove", "0", 40, into<&OptionState::LimitProdAbove>},
    {"InterfaceMaxCycleT", "0", 41},
    {"ERPMessages", "0", 42, into<&OptionState::ERPMessages>},
    {"RecoveryIP", "", RecoveryIP, into<&CompanyState::RecoveryServerIP>},
    {"RecoveryPort", "", RecoveryPort, into<&CompanyState::RecoveryServerPort>, Option::WholeNumber},
    {"ReportsCacheUserName", "ZREPORTS_CACHE", 45},
    {"ReportsCachePassword", "", 46, into<&OptionState::ReportsCachePassword>, Option::InMemoryOnly},
    {"MonCheckStatusEv", "10000", 47, nullptr, Option::Number},
    {"ExternalHelpURL", "", ExternalHelpURL, nullptr, Option::Address},
    {"Community", "1", 49, nullptr, Option::Number},
    {"Recommendations", "7", 50, into<&OptionState::Recommendations>, Option::InMemoryOnly,
     "RecommendationsOptions"},
    {"RemoteApps", "0", RemoteApps},
    {"AllowUsersSelfRegistration", "0", 52},
    {"DumpProdOnStop", "1", 53},
    {"ERPIgnoreErrors", "0", 54, exactlyOne},
    {"SchedulingEstimationMethod", "1", 55, into<&OptionState::SchedulingEstimationMethod>},

    {"DeviceName", "INIT"},
    {"CommType", "2", 0, into<&OptionState::CommType>},
    {"CheckMessagesEvery", "2000", 0, into<&OptionState::CheckMessagesEvery>},
    {"PortCheckTimeOut", "15", 0, into<&OptionState::PortCheckTimeOut>},
    {"MsgBunch", "2048"},
    {"MaxWait", "2", 0, into<&OptionState::MaxWait>},
    {"ConnectionTimeOut", "15", 0, connectionTimeOut},
    {"FreqConn", "0", 0, into<&OptionState::FreqConn>},
    {"LocalPassword", ""},
    {"PTPFilter", "0"},
    {"SkipConfWizard", "0"},
    {"AssignPersPOA", "0"},
    {"ChoicesType", "0"},
    {"ChoicesExpanded", "0"},
    {"AutocontrolInForm", "0"},
    {"PeriodShownInMain", ""},
    {"ChoicesOf", ""},
    {"Pas_Last", ""},
    {"Resize", ""},
    {"SchedullingTimeUnit", "2"},
    {"SchedullingUnitScale", "4096"},
    {"Theme", ""},
    {"CommPortOpenedLast", "", 0, moment<&LinkState::lastOpened>},
    {"ERPSilentUntil", "", 0, moment<&LinkState::erpSilentUntil>},
};

} // namespace

std::span<const Option> companyOptions() {
    return options;
}
