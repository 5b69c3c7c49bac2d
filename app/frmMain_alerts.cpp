// What blinks and what the notice line tells: a stop that is to be expected, or values out of control.
#include "app/alertMenus.h"
#include "app/frmMain.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/forms.h"
#include "data/people/Pers.h"
#include "data/record/Envi.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

// The signs of an area lead into it, those of a machine to the screen that deals with what waits.
void frmMain::signPressed(Screen screen, int tile) {
    const PlantWalk::Item *item = m_walk.onTile(tile);
    if (!item)
        return;
    if (m_walk.areMachines())
        openScreen(screen, item->id, item->state);
    else
        SelectTile(tile);
}

void frmMain::noticePressed() {
    if (m_forecastId.isEmpty()) {
        RefreshAlertButtons();
        return;
    }
    const ScopedValue asking(m_skipActivation, true);
    if (VarnekLan::ShowMessage(u"MarkAsViewed"_s) != VarnekLan::Yes)
        return;
    if (Envi::MarkAsViewed(m_forecastId, program().person.Id))
        HideAlertLabel();
}

void frmMain::HideAlertLabel() {
    m_forecastId.clear();
    m_noticeText.clear();
    lblAlertNotification->setCaption({});
    lblAlertNotification->setVisible(false);
}

void frmMain::ShowFailureForecast(const FailureForecast &forecast) {
    if (forecast.id.isEmpty()) {
        HideAlertLabel();
        return;
    }
    const auto text = [](const char *key) { return VarnekLan::TranslateText(QString::fromLatin1(key)); };
    m_forecastId = forecast.id;
    m_noticeText = u"<!> %1 %2 (%3 %4%): %5-%6"_s.arg(
        text("FailureBeforeThan"), localform::shortTime(forecast.time), text("Probable"),
        QString::number(qRound(forecast.probability * 100)), forecast.timeUsage, forecast.description);
    lblAlertNotification->setCaption(m_noticeText);
}

void frmMain::AlertActivate() {
    BolAlertVisible = true;
    if (!tmrFlash->enabled())
        tmrFlash->setEnabled(true);
}

void frmMain::BlinkAlertIcon(ui::Form *form, bool blink) {
    if (auto *icon = form ? form->find<TarskButton>(u"graAlert"_s) : nullptr)
        icon->setIcon(blink && icon->icon() != IC_None ? int(IC_None) : int(IC_Message));
}

// Twice a second, until nothing is left to show.
void frmMain::flash() {
    const auto waiting = modGUI_Uti::shownNotifications(m_waiting);
    const int quiet = modCommon::PresentColor(buttonRole);
    bool isAnythingWaiting = false;
    for (int kind = 0; kind < signKinds; ++kind) {
        TarskButton *button = screenButton(Screen(kind));
        const int role = waiting[size_t(kind)];
        isAnythingWaiting |= role != 0;
        const bool lights = role != 0 && button->enabled() && button->backColor() == quiet;
        button->setBackColor(lights ? modCommon::PresentColor(role) : quiet);
    }
    if (BolAlertVisible)
        BlinkAlertIcon(activeScreen(), true);
    else if (!isAnythingWaiting && program().link.connected && lblAlertNotification->caption().isEmpty())
        tmrFlash->setEnabled(false);
}

void frmMain::manageAlerts() {
    modMain::ShowAlertsManage(m_machine);
}
void frmMain::overrideAlerts() {
    modMain::ShowAlertsOverRide([this](const QString &until) { StrAlertsIgnoreUntil = until; });
}
void frmMain::CheckSpcAlert() {}
void frmMain::endSpcAlert() {
    m_showsSpcAlert = false;
}
