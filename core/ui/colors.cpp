/*
 * Paints forms by a table that maps a prefix of the control's name and a property to a colour
 * role, one for light and one for dark schemes. ApplyFormColors goes through the controls of a
 * form and hands them to paintControl, which spares backgrounds that show a state and only moves
 * them to the present scheme. ChangeTheme does this for the loaded forms, except two that stay as
 * by day. The present scheme in program().device.Theme is shared by these steps and must be set
 * before they run.
 */
#include "controls/button/colors.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "core/ui/colors.h"
#include "core/ui/forms.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

namespace {

constexpr int stateRoles[] = {4, 6, 7}; // good, warning, fault
constexpr int darkText = 9;
constexpr int lightText = 0;

// Colour roles by day and by night.
struct Paint {
    // Compared with the beginning of the control's name; upper and lower case matter.
    QLatin1StringView prefix;
    const char *property;
    // Roles, not colours: GetThemeColor turns them into the colour of a scheme.
    int day;
    int night;
};

// Rows are applied from top to bottom, and a control gets those that fit its prefix. For "cmd"
// BackColor must stand before ForeColor, because the text of a tarskButton is chosen by its
// background. Example: a "txt" control gets text role 9 on role 0 by day, and 0 on 21 by night.
constexpr Paint paints[] = {
    {"lbl"_L1, "StrokeColor", 11, 9},        {"lbl"_L1, "ForeColor", 27, 27},
    {"cal"_L1, "DayBarBackColor", 22, 13},   {"cal"_L1, "HourScaleBackColor", 22, 13},
    {"cal"_L1, "TitleBackColor", 22, 13},    {"cal"_L1, "TitleForeColor", 9, 0},
    {"cal"_L1, "DayBarForeColor", 9, 0},     {"cal"_L1, "HourScaleForeColor", 9, 0},
    {"gra"_L1, "BackColor", 10, 12},         {"gra"_L1, "StrokeColor", 11, 9},
    {"sha"_L1, "BackColor", 28, 28},         {"rbu"_L1, "BackColor", 0, 13},
    {"rbu"_L1, "ForeColor", 27, 27},         {"cmd"_L1, "BackColor", 10, 12},
    {"cmd"_L1, "StrokeColor", 11, 9},        {"cmd"_L1, "ForeColor", 9, 0},
    {"chk"_L1, "ForeColor", 9, 0},           {"chk"_L1, "BackColor", 0, 21},
    {"cmb"_L1, "ForeColor", 9, 0},           {"cmb"_L1, "BackColor", 0, 21},
    {"txt"_L1, "ForeColor", 9, 0},           {"txt"_L1, "BackColor", 0, 21},
    {"dtp"_L1, "ForeColor", 9, 0},           {"dtp"_L1, "BackColor", 0, 21},
    {"lst"_L1, "ForeColor", 9, 0},           {"lst"_L1, "BackColor", 0, 21},
    {"grt"_L1, "BackColor", 22, 22},         {"grt"_L1, "ForeColor", 9, 0},
    {"grd"_L1, "BackColor", 0, 13},          {"grd"_L1, "GridColor", 26, 26},
    {"grd"_L1, "ForeColor", 9, 0},           {"msh"_L1, "BackColor", 23, 23},
    {"msh"_L1, "BackColorFixed", 22, 22},    {"msh"_L1, "ForeColorFixed", 24, 24},
    {"msh"_L1, "BackColorBkg", 25, 25},      {"msh"_L1, "GridColor", 26, 26},
    {"msh"_L1, "GridColorFixed", 9, 9},      {"msh"_L1, "ForeColor", 9, 0},
    {"pic"_L1, "BackColor", 21, 21},         {"scr"_L1, "BackColor", 28, 28},
    {"scr"_L1, "ForeColor", 9, 0},           {"afd"_L1, "TitleBackColor", 11, 22},
    {"afd"_L1, "TitleForeColor", 9, 0},      {"afd"_L1, "MonthBackColor", 0, 12},
    {"afd"_L1, "TrailingForeColor", 11, 20}, {"afd"_L1, "ForeColor", 9, 0},
    {"cal"_L1, "BackColor", 0, 13},          {"cal"_L1, "SelectorColor", 8, 8},
    {"g2a"_L1, "BackColor", 0, 13},          {"g2a"_L1, "ForeColor", 9, 0},
    {"g2a"_L1, "BackColorFixed", 22, 22},    {"g2a"_L1, "BackColorBkg", 28, 28},
    {"g2a"_L1, "AlertColor", 7, 7},          {"lin"_L1, "BorderColor", 11, 12},
    {"tre"_L1, "BackColor", 0, 13},          {"tre"_L1, "ForeColor", 9, 0},
    {"opt"_L1, "BackColor", 0, 13},          {"opt"_L1, "ForeColor", 27, 27},
    {"Frame"_L1, "BackColor", 0, 14},        {"Frame"_L1, "ForeColor", 27, 27},
    {"lst"_L1, "BackColorFixed", 22, 22},    {"lst"_L1, "ForeColorFixed", 24, 24},
    {"lst"_L1, "BackColorBkg", 25, 25},      {"lst"_L1, "GridColor", 26, 26},
    {"lst"_L1, "GridColorFixed", 9, 9},
};

// What a control that shows a state keeps: entries all their colours, shapes and buttons their background.
bool keepsStateColor(const QString &name, const QString &property) {
    static const QStringList entries{u"chk"_s, u"cmb"_s, u"txt"_s, u"lst"_s};
    static const QStringList faces{u"sha"_s, u"cmd"_s, u"lbl"_s};
    const QString prefix = name.left(3);
    // While a state is shown, a "txt" control keeps both its text and its background, whereas a
    // "cmd" control keeps the background and gets its ForeColor anew.
    return entries.contains(prefix) || (faces.contains(prefix) && property == "BackColor"_L1);
}

// Other prefixes are not even tested, so a grid whose background happens to equal a state colour
// is painted like its neighbours.
bool mayShowState(const QString &name) {
    return keepsStateColor(name, u"BackColor"_s);
}

void paintControl(ui::Control *control, int scheme) {
    const QString name = control->name();
    // Has to come before the loop, which would overwrite the background and with it the state. A
    // background that counts as a state has the present scheme's colour afterwards.
    const bool showsState = mayShowState(name) && RemapStatusBackColor(control, true);
    for (const Paint &paint : paints) {
        if (!name.startsWith(paint.prefix))
            continue;
        const QString property = QLatin1StringView(paint.property);
        if (showsState && keepsStateColor(name, property))
            continue;
        // The table's role is not used here: dark or light text follows from the background the
        // button has now, which may be that of a state.
        if (property == "ForeColor"_L1 && control->className() == "tarskButton"_L1)
            SetContrastForeColor(control);
        else
            ui::setByName(
                *control, property,
                modCommon::GetThemeColor(scheme, modCommon::IsDarkScheme(scheme) ? paint.night : paint.day));
    }
}

// What belongs to no single control: selected rows, the focus, menus and message boxes.
void paintSharedLook(int scheme) {
    const auto color = [scheme](int role) { return ui::toQColor(modCommon::GetThemeColor(scheme, role)); };
    const bool day = !modCommon::IsDarkScheme(scheme);
    const ui::Look look{color(8), color(day ? 0 : 13), color(day ? darkText : lightText),
                        color(day ? 10 : 12)};
    // Runs for each form that is painted, but the look is the same for all of them, so it is set
    // only when it differs.
    if (look != ui::look())
        ui::setLook(look);
}

} // namespace

void ApplyFormColors(ui::Form *form, int scheme) {
    // Held back until the end, so that the form does not appear half painted.
    form->setUpdatesEnabled(false);
    if (scheme == program().device.Theme) // a window may keep its day colours at night
        paintSharedLook(scheme);
    form->setBackColor(modCommon::GetThemeColor(scheme, modCommon::IsDarkScheme(scheme) ? 14 : 0));
    const auto controls = form->controls();
    for (ui::Control *control : controls)
        paintControl(control, scheme);
    UpdateStatusIcons(form); // a new face has made them black or white
    form->setUpdatesEnabled(true);
}

void ChangeTheme(int scheme) {
    static const QStringList alwaysByDay{u"frmConfWhoAmI0"_s, u"frmSplash"_s};
    // Set before the forms are painted: the shared look, state colours and contrast texts all go
    // by this setting, not by the argument alone.
    program().device.Theme = scheme;
    const auto forms = ui::forms();
    for (ui::Form *form : forms) {
        if (!alwaysByDay.contains(form->name()))
            ApplyFormColors(form, scheme);
    }
}

bool RemapStatusBackColor(ui::Control *control, bool remap) {
    QVariant background;
    // A control without a BackColor shows no state.
    if (!ui::getByName(*control, u"BackColor"_s, background))
        return false;
    const int present = program().device.Theme;
    // The colour alone tells the state, so it is sought in every scheme. Example: a background
    // with the warning colour, role 6, of scheme 0 becomes role 6 of scheme 2 when that is the
    // present one.
    for (int scheme = 0; scheme < modCommon::colorSchemes; ++scheme) {
        for (const int role : stateRoles) {
            if (modCommon::GetThemeColor(scheme, role) != background.toInt())
                continue;
            // A colour found in the present scheme needs no change; without remap the function
            // merely answers.
            if (remap && scheme != present)
                ui::setByName(*control, u"BackColor"_s, modCommon::GetThemeColor(present, role));
            return true;
        }
    }
    return false;
}

int PresentStateColor(int color) {
    using namespace modCommon;
    // The order decides when two roles share a colour: the role that stands earlier wins,
    // whichever scheme it was found in.
    for (const int role : {GREEN, RED, YELLOW, LIGHT_ORANGE, ORANGE, GREY_MID}) {
        for (int scheme = 0; scheme < colorSchemes; ++scheme) {
            if (GetThemeColor(scheme, role) == color)
                return PresentColor(role);
        }
    }
    return color;
}

int ColorLuminance(int color) {
    // The leading :: calls the global function; without it this one would call itself without end.
    return ::ColorLuminance(color);
}

void SetContrastForeColor(ui::Control *control) {
    const int background = ui::getByName(*control, u"BackColor"_s).toInt();
    // A luminance of 128 or more gives role 9, 127 or less gives role 0; both are taken from the
    // present scheme.
    const int role = ColorLuminance(background) > 127 ? darkText : lightText;
    ui::setByName(*control, u"ForeColor"_s, modCommon::PresentColor(role));
}

} // namespace modGUI_Uti
