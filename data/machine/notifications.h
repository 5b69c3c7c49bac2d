// What waits at machines and in areas, by kind, and the colours that tell how urgent it is.
#pragma once
#include "core/db/ScreenReader.h"
#include "data/machine/SignalRoles.h"

#include <array>

namespace modGUI_Uti {

// Schedule, production, time usage, consumption, autocontrol, quality: everywhere in this order.
constexpr int notificationKinds = 6;
inline constexpr char notificationLetters[] = "SRTCAQ"; // in the keys of icons
using NotificationColours = std::array<int, notificationKinds>;
// The most urgent colour of each kind over the machines of this terminal; 0 where nothing waits.
NotificationColours GetDeviceNotificationColours();

// The same for who looks again and again: read beside the windows.
class DeviceNotifications {
public:
    const NotificationColours &colours() const { return m_colours; } // as they were read last
    void readAgain();

private:
    NotificationColours m_colours{};
    ScreenReader m_reader;
};

// What the current person sees of the state of a machine or an area: a colour role for each kind, 0 for none.
std::array<int, notificationKinds> shownNotifications(const SignalRoles &state);
// The same as icon keys: "N", the kind's letter and the colour's.
QStringList notificationBadges(const SignalRoles &state);

QString ColourLetter(int colour);
QString ColourIndexLetter(int role);

} // namespace modGUI_Uti
