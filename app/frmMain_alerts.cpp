// What blinks and what the notice line tells: a stop that is to be expected, or values out of control.
#include "app/alertMenus.h"
#include "app/frmMain.h"
#include "app/tickerText.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/forms.h"
#include "data/people/Pers.h"
#include "data/quality/Spca.h"
#include "data/record/Envi.h"
#include "data/recordChanges.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

// The signs of an area lead into it, those of a machine to the screen that deals with what waits.
void frmMain::signPressed(Screen screen, int tile) {
    // The tile may hold nothing by the time its sign is pressed, and then the press is dropped.
    const PlantWalk::Item *item = m_walk.onTile(tile);
    if (!item)
        return;
    // For a machine, its state goes along as what waits there, so the screen can open on it.
    if (m_walk.areMachines())
        openScreen(screen, item->id, item->state);
    else
        SelectTile(tile);
}

// --- The notice line

void frmMain::noticePressed() {
    // Without a forecast id the line belongs to an SPC alert. Forgetting m_alertShown makes
    // showSpcAlert treat that alert as new when it is next found, so its machine comes to the
    // front again.
    if (m_forecastId.isEmpty()) {
        m_alertShown.clear();
        RefreshAlertButtons();
        return;
    }
    // While the question is open, this flag also makes CheckSpcAlert drop an alert that arrives,
    // so the window behind doesn't change.
    const ScopedValue asking(m_skipActivation, true);
    if (VarnekLan::ShowMessage(u"MarkAsViewed"_s) != VarnekLan::Yes)
        return;
    // If the mark can't be stored, the forecast id and the notice stay, and the person can press
    // again.
    if (!Envi::MarkAsViewed(m_forecastId, program().person.Id))
        return record::tellRefused(u"Envi"_s);
    HideAlertLabel();
    ShowProcessLabels(m_showsMachine && !m_isEnlarged); // what the notice has covered
}

void frmMain::HideAlertLabel() {
    m_forecastId.clear();
    showNotice({});
    lblAlertNotification->setVisible(false);
}

// The same text goes on moving.
void frmMain::showNotice(QString text) {
    // A new text starts at its first letter, because the old position could lie beyond its end.
    // The text comes by value, as blinkNotice passes in m_noticeText itself.
    if (std::exchange(m_noticeText, text) != text)
        m_noticeStart = 0;
    const WidthOf widthOf = [this](const QString &part) { return lblAlertNotification->textWidth(part); };
    lblAlertNotification->setCaption(
        tickerText(text, m_noticeStart, lblAlertNotification->captionBox().width(), widthOf));
}

void frmMain::ShowFailureForecast(const FailureForecast &forecast) {
    if (forecast.id.isEmpty()) {
        HideAlertLabel();
        return;
    }
    const auto text = [](const char *key) { return VarnekLan::TranslateText(QString::fromLatin1(key)); };
    // This id is what noticePressed goes by: while it is set, a press asks whether to mark the
    // forecast as viewed.
    m_forecastId = forecast.id;
    // All parts are filled in by one call, so a percent sign in a description is not taken for a
    // place to fill. A probability of 0.826 is shown as 83 %.
    showNotice(u"<!> %1 %2 (%3 %4%): %5-%6"_s.arg(
        text("FailureBeforeThan"), localform::shortTime(forecast.time), text("Probable"),
        QString::number(qRound(forecast.probability * 100)), forecast.timeUsage, forecast.description));
}

// --- Values out of control

namespace {

// Empty for kinds that are dealt with elsewhere.
QString noticeOf(const Spca &alert) {
    const QString tendency = Spca::tendencyText(alert.Type);
    switch (alert.Type) {
    case 1:
    case 2:
        return VarnekLan::TranslateText(u"AvgOutOfCtrlShort"_s);
    case Spca::LotRejected:
        return VarnekLan::GetMessageText(u"SPCAlert1Reject"_s, alert.Params);
    case Spca::SamplesMissing:
        return VarnekLan::GetMessageText(u"SPCAlert1InsufSamp"_s, alert.missingSamples(),
                                         alert.lotWithMissing());
    default:
        return tendency.isEmpty() ? QString() : VarnekLan::GetMessageText(u"SPCAlert1Short"_s, tendency);
    }
}

// The first one that this person can do something about.
Spca firstAlert() {
    // With no machines the list in the query would be empty, which is not valid SQL. The empty
    // alert returned instead makes CheckSpcAlert end the display.
    const QStringList own = Mach::LoadFiltered({}, {.ignoreLineAndLoadAll = true});
    if (own.isEmpty())
        return {};
    // The oldest unviewed alert comes first, with the id deciding between equal times. Repeated
    // checks thus find the same one until it is viewed, which the comparison with m_alertShown
    // relies on.
    return record::load<Spca>(
               {.table = u"SPCa"_s,
                .fields = u"z9spca.*"_s,
                .where = u"z9spca.Viewed=0 AND z9spca.Type BETWEEN 1 AND %1"_s.arg(int(Spca::SamplesMissing)),
                .join1 = u"Mach"_s,
                .whereJoin1 = u"z9spca.Id_Proc=z9mach.Id AND z9mach.Trace=2 AND z9mach.Id IN ("_s +
                              sqlTextList(own) + u')',
                .orderBy = u"z9spca.DateTime,z9spca.Id"_s,
                .limit = 1})
        .value(0);
}

} // namespace

void frmMain::CheckSpcAlert() {
    // The answer comes later, so the active screen is looked at then and not when asking. An alert
    // passed over here stays unviewed and is found by a later check.
    m_spcReader.ask(&firstAlert, [this](const Spca &alert) {
        if (alert.Id.isEmpty())
            endSpcAlert();
        else if (activeScreen() == this && !m_skipActivation) // nobody is torn from what they do elsewhere
            showSpcAlert(alert);
    });
}

// With the chart of its measure.
void frmMain::showSpcAlert(const Spca &alert) {
    m_showsSpcAlert = true;
    m_forecastId.clear();
    m_alertMachine = alert.Id_Proc;
    showNotice(u"<!> SPC: %1: %2"_s.arg(alert.Id_Proc, noticeOf(alert))); // perhaps beside another machine
    // Who has gone on to another machine is not brought back with every refresh; a press on the notice does
    // it.
    if (std::exchange(m_alertShown, alert.Id) == alert.Id) {
        // The alert is already known: only the notice and its blinking are renewed, while machine,
        // view and measure stay as the person left them.
        ShowProcessLabels(m_showsMachine && !m_isEnlarged);
        ArmFlashTimer();
        return;
    }
    if (m_isEnlarged)
        ToggleChoicesExpanded(true);
    // The closing hyphen keeps measures apart: "7-1-" is not the beginning of "7-12-".
    const QString measure = alert.Id_Prog + u'-' + alert.Id_Meas + u'-';
    const bool isOtherMeasure = std::exchange(m_alertMeasure, measure) != measure;
    if (isOtherMeasure) { // which is chosen when the list is filled
        m_measures.chosen.clear();
        lstMeasure->clear();
    }
    const bool isOtherView = m_views.contains(int(SpcChart)) && GetGridType().view != SpcChart;
    // Taken before m_chosenView is overwritten. If an earlier alert has already changed the view,
    // the one remembered then is kept, so a series of alerts still leads back to the person's own
    // choice.
    const int formerView = m_viewBeforeAlert.value_or(m_chosenView);
    if (isOtherView) {
        // Marks the new list index as set by the program, not chosen by the person.
        const ScopedValue filling(m_isFilling, true);
        m_chosenView = FindGridTypeIndex(SpcChart);
        cmbGrdType->setListIndex(m_chosenView);
    }
    if (!m_showsMachine || m_machine != alert.Id_Proc)
        SelectProcess(alert.Id_Proc);
    else if (isOtherView || (isOtherMeasure && lstMeasure->visible()))
        ShowMainView();
    if (isOtherView)
        m_viewBeforeAlert = formerView;
    ShowProcessLabels(true);
    ArmFlashTimer();
}

void frmMain::endSpcAlert() {
    m_spcReader.cancel();
    m_alertMeasure.clear();
    m_alertShown.clear();
    // If no SPC alert was shown, the line may hold a failure forecast, which must stay.
    if (!std::exchange(m_showsSpcAlert, false))
        return;
    HideAlertLabel();
    ShowProcessLabels(m_showsMachine && !m_isEnlarged);
}

void frmMain::manageAlerts() {
    modMain::ShowAlertsManage(m_alertMachine);
}

void frmMain::overrideAlerts() {
    modMain::ShowAlertsOverRide([this](const QString &until) { StrAlertsIgnoreUntil = until; });
}

// --- What blinks

void frmMain::AlertActivate() {
    BolAlertVisible = true;
    if (!tmrFlash->enabled())
        tmrFlash->setEnabled(true);
}

void frmMain::BlinkAlertIcon(ui::Form *form, bool blink) {
    // While blinking, the icon alternates between none and the message; otherwise the message is
    // put back. A form without this icon is left alone.
    if (auto *icon = form ? form->find<TarskButton>(u"graAlert"_s) : nullptr)
        icon->setIcon(blink && icon->icon() != IC_None ? int(IC_None) : int(IC_Message));
}

void frmMain::blinkNotice() {
    if (m_noticeText.isEmpty())
        return;
    // The check above also prevents a division by zero here. After the last letter it starts over:
    // with 10 letters, 9 is followed by 0.
    m_noticeStart = (m_noticeStart + 1) % m_noticeText.size();
    showNotice(m_noticeText);
    const int bright = modCommon::PresentColor(modCommon::YELLOW);
    const int band = shaRemark->backColor();
    // On a band that is itself yellow, white takes turns with yellow, or no blinking would be
    // seen.
    const int quiet = band == bright ? modCommon::PresentColor(modCommon::WHITE) : band;
    lblAlertNotification->setBackColor(lblAlertNotification->backColor() == bright ? quiet : bright);
    modGUI_Uti::SetContrastForeColor(lblAlertNotification);
}

// The buttons of the screens forget at once what they were alight for.
void frmMain::setWaiting(const SignalRoles &waiting) {
    const auto former = modGUI_Uti::shownNotifications(std::exchange(m_waiting, waiting));
    if (former == modGUI_Uti::shownNotifications(waiting))
        return;
    // The kind number serves directly as Screen, so both must keep the same order. Lit buttons go
    // quiet here, and flash lights those that still have a role.
    for (int kind = 0; kind < signKinds; ++kind)
        screenButton(Screen(kind))->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
}

// Twice a second, until nothing is left to show.
void frmMain::flash() {
    const auto waiting = modGUI_Uti::shownNotifications(m_waiting);
    const int quiet = modCommon::PresentColor(modCommon::BUTTON);
    bool isAnythingWaiting = false;
    for (int kind = 0; kind < signKinds; ++kind) {
        TarskButton *button = screenButton(Screen(kind));
        const int role = waiting[size_t(kind)];
        isAnythingWaiting |= role != 0;
        // Only a quiet button lights up, so each one changes at every tick. A disabled button
        // stays quiet, yet what waits there still keeps the timer running.
        const bool lights = role != 0 && button->enabled() && button->backColor() == quiet;
        button->setBackColor(lights ? modCommon::PresentColor(role) : quiet);
    }
    blinkNotice();
    // The timer stops only after the loop has set the buttons quiet, so none stays lit. A lost
    // link or a remaining notice keeps it going; setting BolAlertVisible needs AlertActivate to
    // start it again.
    if (BolAlertVisible)
        BlinkAlertIcon(activeScreen(), true);
    else if (!isAnythingWaiting && program().link.connected && lblAlertNotification->caption().isEmpty())
        tmrFlash->setEnabled(false);
}
