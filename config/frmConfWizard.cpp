#include "config/frmConfWizard.h"
#include "app/frmMain.h"
#include "app/screens.h"
#include "config/frmConf.h"
#include "config/modConfWizard.h"
#include "core/localstore/VarnecPDB.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"

using namespace Qt::StringLiterals;

namespace {

const QString options = u"Opti"_s;
const QString skip = u"SkipConfWizard"_s;

struct Step {
    int screen; // its number in frmConf
    const char *table;
    bool isNeeded = true; // a plant can work without it
    int least = 1;        // records
};
constexpr Step steps[] = {{1, "Devi"},          {2, "Unit"},  {3, "Curr", false},  {4, "CoTy", false},
                          {5, "Pers", true, 2}, {6, "Shif"},  {7, "Team"},         {8, "Calc"},
                          {9, "Mach"},          {10, "Line"}, {11, "CoMi", false}, {12, "Prod"},
                          {13, "TiUs"},         {15, "MTP1"}, {16, "Peri"}};

} // namespace

frmConfWizard::frmConfWizard() : Window(u"frmConfWizard"_s) {
    describe();
    for (TarskButton *button : lblCheckConf) {
        const int screen = steps[button->index()].screen;
        const auto open = [this, screen] { frmConf::open(screen, this); };
        connect(button, &TarskButton::clicked, this, open);
        connect(chkCheckConf(button->index()), &ui::Widget::mouseReleased, this, open);
    }
    connect(cmdExit, &TarskButton::clicked, this, &frmConfWizard::exit);
}

void frmConfWizard::plugIn() {
    screens().showConfigurationWizard = [](ui::Form *returnTo) { the<frmConfWizard>().ShowIt(returnTo); };
    screens().isConfigurationNeeded = &modConfWizard::WizardNeededAtLogin;
}

void frmConfWizard::describe() {
    using namespace layout;
    const auto step = [&](int index) {
        return row({check(chkCheckConf, index, "chkCheckConf", 40).key({}).with([](ui::Widget &made) {
                        made.setFocusPolicy(Qt::NoFocus);
                        static_cast<ui::CheckBox &>(made).setLocked(true);
                    }),
                    button(lblCheckConf, index, "lblCheckConf", frmConf::screen(steps[index].screen).icon,
                           stretch)
                        .key({})
                        .height(stretch)
                        .letters(12.75, QFont::Medium)})
            .spacing(0)
            .width(stretch);
    };
    const auto line = [&](int first) {
        return row({array(first, first + 2, step)}).spacing(16).height(stretch);
    };
    build(column({
                     row({label(lblTitle, "lblTitle")
                              .key(u"frmConfWizard"_s)
                              .height(48)
                              .letters(18, QFont::DemiBold),
                          headerIcons(u"HowToConfigure.html"_s)})
                         .height(48),
                     label(lblClicOnItem, "lblClicOnItem", 28).letters(12),
                     column({line(0), line(3), line(6), line(9), line(12)}).height(stretch),
                     row({button(cmdExit, "cmdExit", IC_Close, 96).key(u"cmdClose"_s).height(stretch),
                          space(16), column({space(), check(chkDontShowMore, "chkDontShowMore"), space()})})
                         .height(68),
                 })
              .spacing(12));
}

void frmConfWizard::ShowIt(ui::Form *returnTo) {
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"frmConfWizard"_s)));
    chkDontShowMore->setValue(VarnecPDB::PdbGetValue(options, skip) == u"1" ? ui::CheckTicked
                                                                            : ui::CheckClear);
    m_leadsToMain = returnTo && returnTo == frmMain::ifLoaded();
    openFrom(returnTo);
}

// Also when somebody comes back from a screen.
void frmConfWizard::setVisible(bool visible) {
    if (visible && !isVisible())
        RefreshItems();
    Window::setVisible(visible);
}

// The keyboard begins with the first step that is still needed.
void frmConfWizard::RefreshItems() {
    TarskButton *next = nullptr;
    for (TarskButton *button : lblCheckConf) {
        const Step &step = steps[button->index()];
        const int records = modConfWizard::Records(QLatin1StringView(step.table));
        const bool isDone = records >= step.least;
        const QString state = isDone         ? u"Configured"_s
                              : records == 0 ? u"ConfiguredNot"_s
                                             : u"ConfiguredOnly1"_s;
        button->setCaption(VarnekLan::TranslateText(QLatin1StringView(frmConf::screen(step.screen).name)) +
                           u": "_s + VarnekLan::TranslateText(state));
        chkCheckConf(button->index())->setValue(isDone ? ui::CheckTicked : ui::CheckClear);
        button->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
        modGUI_Uti::SetContrastForeColor(button);
        if (!isDone && !next && step.isNeeded)
            next = button;
    }
    (next ? next : cmdExit)->setFocus();
}

void frmConfWizard::exit() {
    VarnecPDB::PdbSetValue(options, skip, chkDontShowMore->isTicked() ? u"1"_s : u"0"_s);
    if (m_leadsToMain && chkDontShowMore->isTicked())
        VarnekLan::ShowMessage(u"BackToWiz"_s);
    goBack();
}
