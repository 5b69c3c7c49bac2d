/*
 * Finds, colours, hides, locks and unloads loaded windows, and supplies a few texts and line
 * counts for them. UpdateStatusIcons takes the link state from program() and the database state
 * from edb() and writes them to the icons as colour, alert and picture. No copy of these states is
 * kept here, so an icon changes at the next call. Listing, hiding and unloading walk over
 * ui::forms(), while RecoverHiddenForm deals with the first visible screen and leaves the placing
 * to formSize.
 */
#include "core/ui/forms.h"
#include "controls/button/CaptionFit.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/earlyTexts.h"
#include "core/localstore/ServerOptions.h"
#include "core/system/ProgramState.h"
#include "core/ui/formSize.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {

namespace {

enum StateRole { Neutral = 9, Good = 4, Fault = 7 };
enum LinkIcon { PacketsWaiting = 12, Connected = 22 };

// A form without this icon is passed over. Alert is written for the other roles too, which ends
// the alert once a fault is over.
void showState(ui::Form *form, const QString &indicator, StateRole role) {
    ui::Control *found = form->control(indicator);
    if (!found)
        return;
    ui::setByName(*found, u"ForeColor"_s, modCommon::PresentColor(role));
    ui::setByName(*found, u"Alert"_s, role == Fault);
}

// Nothing goes to the ERP system at present, because it is closed for entries.
bool isERPClosed() {
    const LinkState &link = program().link;
    return link.Integration != 0 && !link.IntegrationURL.isEmpty() && isERPBlocked();
}

// A loss shows as Fault only after more than five seconds: lost at 12:00:00, the icon keeps its
// last colour at 12:00:05 and changes at 12:00:06. The picture is set while connected and stays as
// it was after a loss.
void showLink(ui::Form *form) {
    constexpr int secondsUntilFault = 5;
    const LinkState &link = program().link;
    if (link.connected) {
        showState(form, u"graTransmitt"_s, isERPClosed() ? Neutral : Good);
        if (ui::Control *icon = form->control(u"graTransmitt"_s))
            ui::setByName(*icon, u"Icon"_s, link.packetsWaiting ? PacketsWaiting : Connected);
    } else if (link.lostAt.secsTo(Regional::SafeNow()) > secondsUntilFault) {
        showState(form, u"graTransmitt"_s, Fault);
    }
}

// The main window tells of a lost link by flashing.
void startFlashing() {
    if (const ui::Form *main = GetLoadedForm(u"frmMain"_s)) {
        ui::Control *timer = main->control(u"tmrFlash"_s);
        if (timer && !timer->enabled())
            ui::setByName(*timer, u"Enabled"_s, true);
    }
}

bool isOffScreen(const ui::Form *form) {
    constexpr int farOut = -32767;
    // -32768, -32768 is off the screen; -32768, 100 is not, since both edges must lie beyond the
    // limit.
    return form->left() < farOut && form->top() < farOut;
}

} // namespace

void UpdateStatusIcons(ui::Form *form) {
    if (!program().link.connected)
        startFlashing();
    // Also of windows that a notice or a question covers.
    const auto forms = form ? QList{form} : ui::forms();
    for (ui::Form *shown : forms) {
        // A form that was passed in is updated even while hidden.
        if (shown != form && !shown->visible())
            continue;
        showLink(shown);
        showState(shown, u"graDatabase"_s, edb().BolOnline() ? Good : Fault);
    }
}

int LevelIconNumber(int level) {
    static const QHash<int, int> icons{{20, 84}, {21, 85}, {22, 86}, {25, 94}, {26, 40}, {27, 83}};
    return icons.value(level);
}

ui::Form *GetLoadedForm(const QString &name) {
    return ui::findForm(name);
}

bool IsFormLoaded(const QString &name) {
    return GetLoadedForm(name) != nullptr;
}

QStringList VisibleFormNames() {
    QStringList names;
    const auto forms = ui::forms();
    for (const ui::Form *form : forms) {
        if (form->visible())
            names.append(form->name());
    }
    return names;
}

bool RecoverHiddenForm() {
    ui::Form *found = ui::visibleScreens().value(0);
    if (!found)
        return false;
    if (!isOffScreen(found))
        return true;
    ui::Form *main = GetLoadedForm(u"frmMain"_s);
    // The main window comes first: a form centred over it would otherwise follow it off the
    // screen.
    if (main && isOffScreen(main))
        CenterFormOnScreen(main);
    CenterOnForm(found, main && main != found ? main->name() : QString());
    return true;
}

void HideFormsExcept(const QString &name) {
    const auto forms = ui::forms();
    for (ui::Form *form : forms) {
        if (form->visible() && form->name() != name)
            form->hide();
    }
}

void UnloadAllForms() {
    const auto forms = ui::forms();
    for (ui::Form *form : forms)
        form->unload(ui::ClosedByProgramEnd);
}

void SetControlsEnabled(ui::Form *form, bool enabled, const QStringList &except) {
    const auto controls = form->controls();
    for (ui::Control *control : controls) {
        const QString name = control->name();
        if (except.contains(name) || name.startsWith("gra"_L1))
            continue;
        // Locked is the reverse of Enabled: with `enabled` false, txtName gets Locked = true and
        // cmdOk gets Enabled = false. The Enabled state of a text box isn't touched.
        if (name.startsWith("txt"_L1))
            ui::setByName(*control, u"Locked"_s, !enabled);
        else
            ui::setByName(*control, u"Enabled"_s, enabled);
    }
}

int TextLinesForWidth(const ui::Form *form, const QString &text, int width) {
    return captionfit::linesOfText(text, QFontMetricsF(form->font()), width);
}

int TextLineCount(const ui::Form *form, const QString &text, int width) {
    return text.isEmpty() ? 0 : captionfit::countWrappedLines(text, form->font(), width);
}

QStringList FillResizeList() {
    QStringList texts;
    for (int setting = 0; setting <= 255; setting = setting == 0 ? 3 : setting + 1) {
        const QString text = VarnekLan::TranslateText(u"%1Resize"_s.arg(setting, 2, 10, QChar(u'0')));
        // Settings 1 and 2 are left out, so the keys run 00Resize, 03Resize, 04Resize. The first
        // missing text ends the list; passing over it would shift later entries away from their
        // settings.
        if (text.isEmpty())
            break;
        texts.append(text);
    }
    return texts;
}

UpdateTexts UpdateNeededTexts() {
    using VarnekLan::textOr;
    return {textOr(u"UpdateAppIsNeeded"_s, u"This application needs to be updated."_s),
            textOr(u"ClickHereToProceed"_s, u"Please click here to proceed."_s)};
}

} // namespace modGUI_Uti
