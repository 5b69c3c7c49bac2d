/*
 * Builds the window from which the configuration screens are opened, together with buttons for
 * password, login, options, synchronising and leaving. One table gives each screen its text key,
 * icon, needed role and opening function, and the position in that table, counted from 1, is the
 * number by which the layout, the clicks and the search by name refer to it. The constructor first
 * lays out the controls and then connects them. Rights are applied before the window is shown and
 * again each time it is activated, so that the buttons follow the current person.
 */
#include "config/frmConf.h"
#include "app/frmMain.h"
#include "app/frmSplash.h"
#include "app/frmSync.h"
#include "app/loginWays.h"
#include "app/questions.h"
#include "app/screens.h"
#include "config/changePassword.h"
#include "config/frmConfCalc.h"
#include "config/frmConfDevices.h"
#include "config/frmConfEvents.h"
#include "config/frmConfLines.h"
#include "config/frmConfMTP.h"
#include "config/frmConfMaPr.h"
#include "config/frmConfMachines.h"
#include "config/frmConfPeri.h"
#include "config/frmConfPersonnel.h"
#include "config/frmConfProducts.h"
#include "config/frmConfRoutes.h"
#include "config/frmConfSPC.h"
#include "config/frmConfSPCDataSource.h"
#include "config/frmConfSPCIssues.h"
#include "config/frmConfShifts.h"
#include "config/frmConfTeams.h"
#include "config/frmConfTimeUsages.h"
#include "config/frmConfUnitsM.h"
#include "config/frmConfWizard.h"
#include "consumption/frmConfConsIssues.h"
#include "consumption/frmConfConsTypes.h"
#include "consumption/frmConfCurrency.h"
#include "controls/button/Balloon.h"
#include "core/db/EDB.h"
#include "core/system/OptionState.h"
#include "core/ui/formSize.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "data/people/session.h"
#include "inspections/frmConfAutoCont.h"

using namespace Qt::StringLiterals;

namespace {

using Screen = frmConf::Screen;

// Gives each configuration window a plain function of the same type, so that the table can hold
// its address. The window itself is asked for only when the function is called.
template <typename Configuration>
void show(ui::Form *returnTo) {
    the<Configuration>().ShowIt(returnTo);
}

// The order is binding: describe() names the screens by position, counted from 1, so 9 is
// "Processes". A line put in the middle would shift the later numbers on the cards; a new one
// belongs at the end and also needs its number on a card.
constexpr Screen screenList[] = {
    {"MachTrace2", IC_Devices, Pers::Administrator, &show<frmConfDevices>},
    {"UnitMeas", IC_Ruler, Pers::Administrator, &show<frmConfUnitsM>},
    {"ConfCurrencyTypes", IC_Money, Pers::ConfiguresConsumption, &show<frmConfCurrency>},
    {"ConsConfTypes", IC_Consumption, Pers::ConfiguresConsumption, &show<frmConfConsTypes>},
    {"Personnel", IC_Person, Pers::Administrator, &show<frmConfPersonnel>},
    {"Shifts", IC_Shifts, Pers::Administrator, &show<frmConfShifts>},
    {"Teams", IC_Users, Pers::Administrator, &show<frmConfTeams>},
    {"CalcsTypes", IC_Calculator, Pers::Administrator, &show<frmConfCalc>},
    {"Processes", IC_Process, Pers::Administrator, &show<frmConfMachines>},
    {"Areas", IC_Tree, Pers::Administrator, &show<frmConfLines>},
    {"ConfConsIssues", IC_Sche_Issues, Pers::ConfiguresConsumption, &show<frmConfConsIssues>},
    {"cmdProducts", IC_Stock, Pers::Administrator, &show<frmConfProducts>},
    {"TIUS", IC_Status, Pers::Administrator, &show<frmConfTimeUsages>},
    {"MPRelations", IC_Relations, Pers::Administrator, &show<frmConfMaPr>},
    {"MEPRelations", IC_Objectives, Pers::Administrator, &show<frmConfMTP>},
    {"Intervals", IC_Clock, Pers::Administrator, &show<frmConfPeri>},
    {"cmdAutocontrol", IC_Autocontrol, Pers::Administrator, &show<frmConfAutoCont>},
    {"Events", IC_Registry, Pers::Administrator, &show<frmConfEvents>},
    {"Routes", IC_Routes, Pers::Administrator, &show<frmConfRoutes>},
    {"MeasDisp", IC_Database, Pers::ConfiguresSpc, &show<frmConfSPCDataSource>},
    {"PPMRelation", IC_Quality, Pers::ConfiguresSpc, &show<frmConfSPC>},
    {"SPCi", IC_Sche_Issues, Pers::ConfiguresSpc, &show<frmConfSPCIssues>},
};

// The one test for both the buttons and the search by name, so that the two can't disagree.
bool mayOpen(const Screen &screen) {
    return CurrentPerson().HasRole(screen.role);
}

constexpr std::pair<const char *, const char *> tips[] = {
    {"tINIcmbConfigure", "HowToConfigure.html"},  {"tINIcmdConfOptions", "HowTo_GeneralOptions.html"},
    {"tINIcmdChangePass", "HowToConfigure.html"}, {"tINIcmdConfWizard", "HowToConfigure.html"},
    {"tINIcmdExit", "terminatingtarskz9.html"},   {"tINIcmdSSO", "terminatingtarskz9.html"},
};

} // namespace

// The buttons have to exist before they can be connected, hence this order.
frmConf::frmConf() : Window(u"frmConf"_s) {
    describe();
    connectCommands();
}

// Other code can open the window through this entry without knowing the class. The form is asked
// for only when the entry is called, not when it is set.
void frmConf::plugIn() {
    screens().showConfiguration = [](ui::Form *returnTo) {
        the<frmConf>().ShowIt(returnTo);
        return true;
    };
}

void frmConf::describe() {
    using namespace layout;
    constexpr double line = 52;
    const auto wide = [](Item item) { return item.height(stretch).width(stretch); };
    // Its lines keep their places: what the person may not configure is faded.
    const auto card = [&](int index, const char *key, const std::vector<int> &numbers,
                          std::vector<Item> others = {}) {
        std::vector<Item> lines{row({label(lblGroup, index, "lblGroup")
                                         .key(QString::fromLatin1(key))
                                         .letters(12, QFont::DemiBold)})
                                    .margins(8, 0)
                                    .height(32)};
        for (const int number : numbers) {
            // Numbers start at 1 and the table at 0. The same number becomes the index of the
            // button, from which clicks and rights find the screen again.
            const Screen &screen = screenList[number - 1];
            lines.push_back(button(cmdScreen, number, "cmdScreen", screen.icon, line)
                                .key(QString::fromLatin1(screen.name)));
        }
        // Buttons that aren't in the table follow after the screens. The card "ConfStart" consists
        // only of such buttons.
        std::ranges::move(others, std::back_inserter(lines));
        // The heading is in the list too but is covered by the 56, hence the minus one. Five
        // screens give 56 + 54 * 5 = 326. It has to be worked out before the lines are moved away
        // below.
        const double height = 56 + (line + 2) * double(lines.size() - 1);
        return layers(
                   {shape(shaGroup, index, "shaGroup"), column(std::move(lines)).spacing(2).margins(8, 11)})
            .height(height);
    };
    const auto cards = [&](Item upper, Item lower) {
        return wide(column({std::move(upper), std::move(lower)}).spacing(16));
    };
    // Three columns of two cards each. The index of a card picks its frame and heading, and each
    // of the 22 screens stands on exactly one card.
    const Item themes =
        row({cards(card(0, "ConfPlant", {9, 10, 13, 1, 18}), card(3, "ConfConsumption", {4, 3, 11})),
             cards(card(1, "ConfPeople", {5, 7, 6, 16}), card(4, "ConfQuality", {17, 21, 20, 22})),
             cards(card(2, "ConfProducts", {12, 15, 14, 19, 2, 8}),
                   card(5, "ConfStart", {},
                        {button(cmdConfigure, "cmdConfigure", IC_Search, line)
                             .key(u"ClickToConfigure"_s)
                             .tip(u"tINIcmbConfigure.frmConf"_s),
                         button(cmdConfWizard, "cmdConfWizard", IC_Wizard, line)}))})
            .spacing(16);
    // Lies in the same place as the cards and starts hidden; applyRights shows either this text or
    // the cards.
    const Item nothing = column(
        {space(), label(lblStatus, "lblStatus", 40).key(u"ConfNothing"_s).letters(15).hidden(), space()});

    const Item foot = row({wide(button(cmdClose, "cmdClose", IC_Close)).width(96), space(8),
                           wide(button(cmdChangePass, "cmdChangePass", IC_Password)).width(148),
                           wide(button(cmdSSO, "cmdSSO", IC_Login)).width(152), space(8),
                           wide(button(cmdConfOptions, "cmdConfOptions", IC_Configure)),
                           wide(button(cmdSync, "cmdSync", IC_Refresh)), space(8),
                           wide(button(cmdAbout, "cmdAbout", IC_Information)),
                           wide(button(cmdExit, "cmdExit", IC_On_Off))});
    const Item title =
        label(lblTitle, "lblTitle").height(48).key(u"Configuration"_s).letters(18, QFont::DemiBold);
    build(column({row({title, headerIcons(u"HowToConfigure.html"_s)}).height(48),
                  layers({themes, nothing}).height(stretch), Item(foot).height(68)})
              .spacing(12));

    lblStatus->setAlignment(ui::TextCentre);
    for (ui::Shape *back : shaGroup)
        back->setCornerRadius(10);
    // With TabFocus the buttons can be reached from the keyboard, but a click doesn't take the
    // focus to them.
    const auto flat = [](TarskButton *button) {
        button->setFlat(true);
        button->setFocusPolicy(Qt::TabFocus);
    };
    for (TarskButton *each : cmdScreen)
        flat(each);
    flat(cmdConfigure);
    flat(cmdConfWizard);
    ui::addBalloon(this);
}

void frmConf::connectCommands() {
    // The number is copied when connecting, so each button keeps its own.
    for (TarskButton *each : cmdScreen)
        connect(each, &TarskButton::clicked, this, [this, number = each->index()] { open(number, this); });
    // Takes methods as well as lambdas. With the form as context, the connections end when it is
    // destroyed.
    const auto pressed = [this](TarskButton *button, auto action) {
        connect(button, &TarskButton::clicked, this, action);
    };
    pressed(cmdConfigure, &frmConf::findByName);
    pressed(cmdConfWizard, [this] { the<frmConfWizard>().ShowIt(this); });
    pressed(cmdClose, [this] {
        modTooltips::HideTooltip();
        goBack();
    });
    // Disabled while the password is being changed, so that a second click can't start it again.
    pressed(cmdChangePass, [this] {
        cmdChangePass->setEnabled(false);
        changePassword();
        cmdChangePass->setEnabled(true);
    });
    pressed(cmdSSO, &frmConf::switchSingleSignOn);
    pressed(cmdConfOptions, [this] { screens().showTerminalOptions(this); });
    pressed(cmdSync, &frmConf::openSync);
    pressed(cmdAbout, [] { the<frmSplash>().ShowAbout(); });
    pressed(cmdExit, &frmConf::exitProgram);
    connect(this, &ui::Form::activated, this, &frmConf::activate);
}

// --- Opening

void frmConf::ShowIt(ui::Form *returnTo) {
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"Configuration"_s)));
    // Done before opening, so that the window doesn't first appear with the rights of an earlier
    // person.
    applyRights();
    openFrom(returnTo);
}

void frmConf::applyRights() {
    const Pers &person = CurrentPerson();
    const bool isAdmin = person.IsAdmin();
    // What isn't allowed stays visible but disabled; only someone who may open no screen at all
    // finds the cards gone.
    for (TarskButton *each : cmdScreen)
        each->setEnabled(mayOpen(screenList[each->index() - 1]));
    cmdConfWizard->setEnabled(isAdmin);

    // One allowed screen is enough to show all cards. With none, the text in lblStatus takes their
    // place, and the buttons for search and wizard go too.
    const bool hasAny = std::ranges::any_of(screenList, &mayOpen);
    lblStatus->setVisible(!hasAny);
    const auto showAll = [hasAny](const auto &controls) {
        for (ui::Widget *each : controls)
            each->setVisible(hasAny);
    };
    showAll(shaGroup);
    showAll(lblGroup);
    showAll(cmdScreen);
    showAll(std::initializer_list<ui::Widget *>{cmdConfigure, cmdConfWizard});

    const auto hasOneOf = [&person](std::initializer_list<Pers::Role> roles) {
        return std::ranges::any_of(roles, [&](Pers::Role role) { return person.HasRole(role); });
    };
    // Without a person logged in there is no password to change.
    cmdChangePass->setEnabled(!person.Id.isEmpty());
    cmdSSO->setEnabled(program().options->AllowSSO != 0);
    // In a plant without persons nobody has the right yet.
    cmdConfOptions->setEnabled(isAdmin || !Pers().Available());
    // Two things are needed: device.KI must be set, and the person must have at least one of the
    // four roles.
    cmdSync->setEnabled(program().device.KI && hasOneOf({Pers::Administrator, Pers::QualitySupervisor,
                                                         Pers::WorksOutsideShift, Pers::ConfiguresSpc}));
    // With AdminExits at 0 everybody may leave the program, otherwise only an administrator.
    cmdExit->setEnabled(CurrentDevice().AdminExits == 0 || isAdmin);
}

void frmConf::activate() {
    applyRights(); // the person may have changed their own
    if (ui::Form *about = ui::findForm(u"frmSplash"_s))
        about->unload();
    // With tooltips turned off it ends here, so whatever has to happen on each activation belongs
    // above this line.
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    for (const auto &[key, helpPage] : tips)
        modTooltips::FindFormTooltip(this, QString::fromLatin1(key), QString::fromLatin1(helpPage));
    modTooltips::ResumeTooltips(this);
}

// --- The screens

const Screen &frmConf::screen(int number) {
    return screenList[number - 1];
}

// returnTo is handed on to the screen, so a caller can name another window than this one to come
// back to.
void frmConf::open(int number, ui::Form *returnTo) {
    const ui::WaitCursor wait(returnTo);
    modTooltips::HideTooltip();
    screen(number).open(returnTo);
}

// For who knows the name but not the theme.
void frmConf::findByName() {
    // Names and numbers are filled side by side, so that a place in one fits the other even when
    // screens are skipped. If only 20, 21 and 22 may be opened, the second name stands for 21.
    QStringList names;
    QList<int> numbers;
    for (const Screen &screen : screenList) {
        if (!mayOpen(screen))
            continue;
        names << VarnekLan::TranslateText(QLatin1StringView(screen.name));
        // The distance from the start of the table is the index from 0; one more makes it the
        // number that open() expects.
        numbers << int(&screen - screenList) + 1;
    }
    // Nothing opens if the question is cancelled or the text isn't one of the names. If two
    // screens had the same translation, the first would open.
    if (const auto chosen = questions::choose(u"Select"_s, names); chosen && names.contains(*chosen))
        open(numbers[names.indexOf(*chosen)], this);
}

// Unlike open(), this also hides the window, after the other one has been told where to return.
void frmConf::openSync() {
    the<frmSync>().ShowIt(this);
    hide();
}

// --- The login and the program

void frmConf::switchSingleSignOn() {
    // Read once before asking, so that the question and the step that follows are about the same
    // state.
    const bool isBound = modGUI_Uti::IsPersonSSO();
    if (VarnekLan::ShowMessage(isBound ? u"SSODetach"_s : u"SSOAttach"_s) != VarnekLan::Yes)
        return;
    const ui::WaitCursor wait(this);
    isBound ? modGUI_Uti::DetachPersonSSO(false) : modGUI_Uti::UpdatePersonSSO(false);
}

void frmConf::exitProgram() {
    // Only offline with packets still waiting does the question mention them; otherwise the usual
    // one is asked.
    const bool mayWait = !edb().BolOnline() && program().link.packetsWaiting;
    const int answer = mayWait ? VarnekLan::ShowMessage(u"PacketsPending"_s)
                               : VarnekLan::ShowMessage(u"67"_s, u"tarsk Z9"_s);
    // Only No keeps the program running; any other answer goes on to leave. In switchSingleSignOn
    // it is the other way round: there only Yes acts.
    if (answer == VarnekLan::No)
        return;
    const ui::WaitCursor wait(this);
    modGUI_Uti::LeaveProgram();
}
