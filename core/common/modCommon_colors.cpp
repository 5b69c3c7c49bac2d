// The colours of each scheme and the roles of states.
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include <array>

using namespace Qt::StringLiterals;

namespace modCommon {
namespace {

constexpr int rgb(int red, int green, int blue) {
    return red + 256 * green + 65536 * blue;
}
constexpr int grey(int level) {
    return rgb(level, level, level);
}

enum Palette { Soft, Full, Pastel };

struct Scheme {
    Palette palette;
    bool isDark;
    int grey;
};
constexpr std::array<Scheme, colorSchemes> schemes = {{{Soft, false, grey(220)},
                                                       {Full, false, grey(190)},
                                                       {Soft, true, grey(220)},
                                                       {Full, true, grey(190)},
                                                       {Pastel, false, grey(190)},
                                                       {Pastel, true, grey(220)}}};

constexpr int schemeGrey = -1; // the grey of the scheme

// Roles 0 to 20: soft, full and pastel colours.
constexpr std::array<std::array<int, 3>, 21> roleColors = {{
    {grey(255), grey(255), grey(255)},
    {rgb(255, 166, 77), rgb(255, 127, 0), rgb(255, 204, 153)},
    {rgb(255, 215, 77), rgb(255, 167, 40), rgb(255, 230, 153)},
    {rgb(200, 255, 200), rgb(200, 255, 200), rgb(230, 255, 153)},
    {rgb(147, 239, 68), rgb(0, 255, 0), rgb(179, 255, 153)},
    {rgb(41, 156, 58), rgb(41, 156, 58), rgb(153, 255, 153)},
    {rgb(255, 255, 77), rgb(255, 255, 0), rgb(255, 255, 153)},
    {rgb(255, 77, 77), rgb(255, 0, 0), rgb(255, 153, 153)},
    {rgb(0, 120, 215), rgb(0, 120, 215), rgb(153, 230, 255)},
    {grey(0), grey(0), grey(0)},
    {grey(238), grey(238), grey(238)},
    {schemeGrey, schemeGrey, schemeGrey},
    {grey(96), grey(96), grey(96)},
    {grey(50), grey(50), grey(50)},
    {grey(22), grey(22), grey(22)},
    {grey(0), grey(0), grey(0)},
    {rgb(165, 194, 38), rgb(165, 194, 38), rgb(165, 194, 38)},
    {grey(245), grey(245), grey(245)},
    {rgb(111, 0, 255), rgb(111, 0, 255), rgb(204, 153, 255)},
    {rgb(143, 0, 255), rgb(143, 0, 255), rgb(179, 153, 255)},
    {grey(127), grey(127), grey(127)},
}};

// Roles 21 to 28: in light and in dark schemes.
constexpr std::array<std::array<int, 2>, 8> surfaceColors = {{{grey(238), grey(96)},
                                                              {schemeGrey, grey(96)},
                                                              {grey(255), grey(96)},
                                                              {grey(0), grey(255)},
                                                              {grey(255), grey(50)},
                                                              {schemeGrey, grey(0)},
                                                              {grey(0), grey(255)},
                                                              {grey(238), grey(50)}}};

template <size_t Size>
int roleOf(const std::array<ColorRole, Size> &roles, int state, int otherwise) {
    return state >= 0 && state < int(Size) ? int(roles[state]) : otherwise;
}

} // namespace

int GetThemeColor(int scheme, int role, bool noBackground) {
    const int roleCount = int(roleColors.size() + surfaceColors.size());
    if (scheme < 0 || scheme >= int(schemes.size()) || role < 0 || role >= roleCount)
        return 0;
    if (noBackground && role == WHITE)
        return 0;
    const Scheme &colors = schemes[scheme];
    const int color = role < int(roleColors.size()) ? roleColors[role][colors.palette]
                                                    : surfaceColors[role - roleColors.size()][colors.isDark];
    return color == schemeGrey ? colors.grey : color;
}

int PresentColor(int role) {
    return GetThemeColor(program().device.Theme, role);
}

bool IsDarkScheme(int scheme) {
    return scheme >= 0 && scheme < int(schemes.size()) && schemes[scheme].isDark;
}

int SchemeWith(int scheme, bool isDark) {
    const Scheme &given = schemes[size_t(std::clamp(scheme, 0, colorSchemes - 1))];
    const auto wanted = std::ranges::find_if(
        schemes, [&](const Scheme &one) { return one.palette == given.palette && one.isDark == isDark; });
    return int(wanted - schemes.begin());
}

int TimeUseTypeColorRole(int timeUseType) {
    return roleOf(std::array{GREEN, YELLOW, LIGHT_ORANGE, RED, GREY_MID}, timeUseType, WHITE);
}

int ScheduleStateColorRole(int state, bool isMarked) {
    const ColorRole second = isMarked ? BLUE : WHITE;
    return roleOf(std::array{GREY, second, GREEN, YELLOW, LIGHT_ORANGE, ORANGE, RED}, state, WHITE);
}

int ProductStateColorRole(int state) {
    return roleOf(std::array{GREEN, RED, YELLOW}, state, BUTTON);
}

QString StateCodeToText(int timeUseType) {
    static const QStringList texts = {u"PRO"_s, u"IDL"_s, u"DEP"_s, u"FAI"_s, u"UNS"_s};
    return texts.value(timeUseType);
}

QString FailureCodeText(int index) {
    return QStringList{u"0"_s, StateCodeToText(3)}.value(index);
}

bool IsFailureCodeText(const QString &text) {
    return text == FailureCodeText(0) || text == FailureCodeText(1);
}

} // namespace modCommon
