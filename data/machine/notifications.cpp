/*
 * Reduces the states of machines and areas to one colour role for each kind of notification, 0 for
 * nothing. For the terminal, GetDeviceNotificationColours folds the roles of its machines into one
 * row and turns them into colours at the end; readAgain has this done through a ScreenReader and
 * keeps the last answer. For a person, shownNotifications picks levels by the roles held, and
 * notificationBadges makes icon keys of them. The letters come from roleLetters, which
 * ColourLetter searches the other way round, from a finished colour.
 */
#include "data/machine/notifications.h"

#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/machine/Macs.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

struct RoleLetter {
    int role;
    char letter;
};
constexpr RoleLetter roleLetters[] = {{modCommon::GREEN, 'G'},
                                      {modCommon::RED, 'R'},
                                      {modCommon::YELLOW, 'Y'},
                                      {modCommon::GREY_MID, 'E'},
                                      {modCommon::LIGHT_ORANGE, 'O'}};

// What one machine adds to the terminal's notifications. Grey and orange times are no news there.
std::array<int, notificationKinds> rolesForTerminal(const Macs &state) {
    const auto urgent = [](int role) {
        return role == modCommon::RED || role == modCommon::YELLOW || role == modCommon::GREEN ? role : 0;
    };
    // The order is that of the kinds, because the fold pairs entries by position. Quality becomes
    // red or nothing, whatever role SPC0_Col holds.
    return {state.Sch_Col,         state.Pro_Col, urgent(state.Ti0_Col),
            urgent(state.Co0_Col), state.Aut_Col, state.SPC0_Col != 0 ? int(modCommon::RED) : 0};
}

// Red stays, yellow gives way to red only, any other colour to the next one.
int moreUrgent(int known, int role) {
    // A role of 0 changes nothing, so a machine without news cannot clear what another one
    // brought: yellow followed by 0, green and red stays yellow until the red.
    const bool gives = known != modCommon::RED && (known != modCommon::YELLOW || role == modCommon::RED);
    return role != 0 && gives ? role : known;
}

// Who answers for more sees the higher levels.
int levelFor(const std::array<int, 3> &levels) {
    const Pers &person = CurrentPerson();
    if (!person.HasRole(Pers::WorksOutsideShift))
        return levels[0];
    // A supervisor falls back to the middle level while the highest is 0: {red, yellow, 0} shows
    // yellow.
    return levels[2] != 0 && person.HasRole(Pers::Supervisor) ? levels[2] : levels[1];
}

} // namespace

NotificationColours GetDeviceNotificationColours() {
    std::array<int, notificationKinds> roles{};
    const auto machines = Macs::getDevice_Colours();
    for (const Macs &machine : machines) {
        const auto added = rolesForTerminal(machine);
        std::transform(roles.begin(), roles.end(), added.begin(), roles.begin(), moreUrgent);
    }
    NotificationColours colours{};
    // 0 bypasses PresentColor so that it still means that nothing waits.
    std::transform(roles.begin(), roles.end(), colours.begin(),
                   [](int role) { return role == 0 ? 0 : modCommon::PresentColor(role); });
    return colours;
}

void DeviceNotifications::readAgain() {
    // Without a company the colours are emptied at once. While a question is still out, a further
    // call asks nothing and the old colours stay.
    if (program().company.CurrentCompanyId.isEmpty())
        m_colours = {};
    else if (!m_reader.isAsking())
        m_reader.ask(GetDeviceNotificationColours,
                     [this](const NotificationColours &colours) { m_colours = colours; });
}

std::array<int, notificationKinds> shownNotifications(const SignalRoles &state) {
    return {state.Sch_Col,
            state.Pro_Col,
            levelFor({state.Ti0_Col, state.Ti1_Col, state.Ti2_Col}),
            levelFor({state.Co0_Col, state.Co1_Col, state.Co2_Col}),
            state.Aut_Col,
            CurrentPerson().HasRole(Pers::QualitySupervisor) ? state.SPC1_Col : state.SPC0_Col};
}

QStringList notificationBadges(const SignalRoles &state) {
    const auto shown = shownNotifications(state);
    QStringList badges;
    for (int kind = 0; kind < notificationKinds; ++kind) {
        // A yellow time usage gives "NTY"; a kind with 0 gets no badge.
        if (const int role = shown[size_t(kind)])
            badges << u'N' + QString(QLatin1Char(notificationLetters[kind])) + ColourIndexLetter(role);
    }
    return badges;
}

// The server takes the scheme from the terminal's settings; another one may have been chosen here.
QString ColourLetter(int colour) {
    using modCommon::colorSchemes;
    // The search begins with the present scheme and wraps round: with 3 schemes and 2 as the
    // present one the order is 2, 0, 1.
    const int present = program().device.Theme;
    for (int scheme = 0; scheme < colorSchemes; ++scheme) {
        for (const auto &[role, letter] : roleLetters) {
            if (modCommon::GetThemeColor((present + scheme) % colorSchemes, role) == colour)
                return QChar(QLatin1Char(letter));
        }
    }
    return u"R"_s;
}

QString ColourIndexLetter(int index) {
    for (const auto &[role, letter] : roleLetters) {
        if (role == index)
            return QChar(QLatin1Char(letter));
    }
    return u"R"_s;
}

} // namespace modGUI_Uti
