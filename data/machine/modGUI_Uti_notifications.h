// What waits at machines and in areas, by kind, and the colours that tell how urgent it is.
#pragma once
#include <QList>
#include <QString>
#include <array>

namespace modGUI_Uti {

// Schedule, production, time usage, consumption, autocontrol, quality: everywhere in this order.
constexpr int notificationKinds = 6;
inline constexpr char notificationLetters[] = "SRTCAQ"; // in the keys of icons
using NotificationColours = std::array<int, notificationKinds>;
// The most urgent colour of each kind over the machines of this terminal; 0 where nothing waits.
NotificationColours GetDeviceNotificationColours();

// The colour roles in the state of a machine or of an area, which have the same fields.
struct NotificationRoles {
    int schedule = 0;
    int production = 0;
    std::array<int, 3> timeUsage{}; // by level of responsibility
    std::array<int, 3> consumption{};
    int autocontrol = 0;
    std::array<int, 2> quality{};

    NotificationRoles() = default;
    template <typename State>
    explicit NotificationRoles(const State &state)
        : schedule(state.Sch_Col),
          production(state.Pro_Col), timeUsage{state.Ti0_Col, state.Ti1_Col, state.Ti2_Col},
          consumption{state.Co0_Col, state.Co1_Col, state.Co2_Col},
          autocontrol(state.Aut_Col), quality{state.SPC0_Col, state.SPC1_Col} {}
};
// What the current person sees of it: a colour role for each kind, 0 for none.
std::array<int, notificationKinds> shownNotifications(const NotificationRoles &roles);
// The same as icon keys: "N", the kind's letter and the colour's.
QStringList notificationBadges(const NotificationRoles &roles);

QString ColourLetter(int colour);
QString ColourIndexLetter(int role);

} // namespace modGUI_Uti
