// The panel of the machine that is shown: what it does, for which order, and who is there. What is known of
// it stands there at once; the figures follow as soon as they are read.
#include "app/frmEnterNumber.h"
#include "app/frmMain.h"
#include "app/goodFromOrder.h"
#include "comm/VarnekCom.h"
#include "core/common/Pieces.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/colors.h"
#include "core/ui/gridFonts.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Tius.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/quality/MeasSet.h"
#include "data/quality/Spca.h"
#include "data/record/Regi.h"
#include "data/record/Tstu.h"
#include "data/record/presentStamp.h"
#include "data/recordChanges.h"
#include "data/stationNotices.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;

// --- Showing and hiding

void frmMain::ShowProcessPanel(bool show) {
    // Other methods go by this flag: without it showStatus draws nothing and checkStatus asks
    // nothing.
    m_showsMachine = show;
    for (ui::Widget *control : std::initializer_list<ui::Widget *>{shaMachine, shaRemark, imgProcess,
                                                                   cmbMachId, cmdInOut, cmbGrdType, lblInfo})
        control->setVisible(show);
    ShowProcessLabels(show && !m_isEnlarged);
    // These are only hidden here. When the panel opens, they wait for what is known of the machine
    // or for the chosen view; showSwitch, for one, decides about cmdOnOff.
    if (!show) {
        for (ui::Widget *control :
             std::initializer_list<ui::Widget *>{cmdURL, cmdOnOff, picPath, grdData, AFWidget, wbrMain,
                                                 cmbConsType, lstMeasure, cmdMeasureMore, cmdDataToGraph})
            control->setVisible(false);
        hideDashboard();
        setFocus(); // Enter opens the first tile again
    }
    cmdAddProcArea->setVisible(false); // until the level has been read
    EnablePaging();
}

void frmMain::ShowProcessLabels(bool show) {
    for (ui::Label *label : {lblMachTU, lblOpers, lblOperators, lblTimeUsage, lblMachOp, lblTeam, lblProduc,
                             lblProduct, lblPN, lblPNActual})
        label->setVisible(show);
    // An empty caption stands for no notice, so captions must be set before this method runs. A
    // notice takes precedence over the awaited pieces, and the two are never visible together.
    const bool hasNotice = !lblAlertNotification->caption().isEmpty();
    lblAlertNotification->setVisible(show && hasNotice);
    const bool awaitsPieces = !hasNotice && !lblNotifyNeedProducts->caption().isEmpty();
    lblNotifyNeedProducts->setVisible(show && awaitsPieces);
    cmdGoToAlert->setVisible(show && m_showsSpcAlert);
    // The alert can be followed by anybody, but overridden only by those responsible for SPC.
    cmdOverRideAlerts->setVisible(show && m_showsSpcAlert && CurrentPerson().HasRole(Pers::SpcResponsible));
    // With either notice the state must end where the notices begin: from 100 to 300 there is room
    // for 200. A figure of 50 leaves 150 for the words.
    const int room = hasNotice || awaitsPieces ? lblAlertNotification->left() - lblTimeUsage->left()
                                               : lblTimeUsage->width();
    // Only the words of the state are shortened; the figure is added whole, because its width was
    // taken off before.
    lblTimeUsage->setCaption(modMain::FitTextToWidth(lblTimeUsage, m_state, lblTimeUsage->fontName(),
                                                     lblTimeUsage->fontSize(),
                                                     room - lblTimeUsage->textWidth(m_stateFigure)) +
                             m_stateFigure);
}

// The words on the band must be readable on every colour.
void frmMain::showBand(int stateColor, bool isUnexplained) {
    const int color = modGUI_Uti::PresentStateColor(stateColor);
    shaRemark->setBackColor(color);
    shaRemark->setBorderColor(isUnexplained ? modCommon::PresentColor(modCommon::RED) : -1);
    cmbMachId->setBackColor(color);
    // Taken from the colour as it is presented, not from the raw state colour, since the contrast
    // has to fit what is painted.
    const int ink = ui::fromQColor(ui::contrastTo(ui::toQColor(color)));
    for (ui::Widget *text :
         std::initializer_list<ui::Widget *>{lblMachTU, lblTimeUsage, lblNotifyNeedProducts, cmbMachId})
        text->setForeColor(ink);
    // Must come before showPicture, which fills the picture with this background.
    imgProcess->setBackColor(color);
    showPicture();
}

// Without a picture of its own the machine has the sign of all machines.
void frmMain::showPicture() {
    const auto tile =
        std::ranges::find(m_walk.items(), m_machine, &PlantWalk::Item::id); // known before the rest
    // The iterator may be read only if it was found, and only tiles of machines count, as on other
    // levels the items are areas.
    const bool hasTile = m_walk.areMachines() && tile != m_walk.items().end();
    // The tile's image serves until the status has arrived; after a change of machine m_status is
    // empty at first.
    const QPixmap photo = pictureOf(m_machine, hasTile ? tile->image : m_status.machine.Img);
    QPixmap picture(imgProcess->size());
    picture.fill(imgProcess->backPaint());
    QPainter painter(&picture);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    if (photo.isNull()) {
        // A picture 100 wide keeps 8 free on each side, so the sign gets 84.
        const double margin = picture.width() * 0.08;
        fonts::drawIcon(painter, QRectF(picture.rect()).adjusted(margin, margin, -margin, -margin),
                        IC_Process, ui::contrastTo(imgProcess->backPaint()));
    } else {
        // The photo keeps its proportions and is centred: 400 by 200 in a square of 100 becomes
        // 100 by 50, with 25 free above and below.
        const QSize size = photo.size().scaled(picture.size(), Qt::KeepAspectRatio);
        painter.drawPixmap(
            QRect(QPoint((picture.width() - size.width()) / 2, (picture.height() - size.height()) / 2), size),
            photo);
    }
    // The painter must let go of the picture before it is handed on.
    painter.end();
    imgProcess->setPicture(picture);
}

// --- Period and machine

ShownPeriod frmMain::shownPeriod() const {
    // Without a selection the list index is -1, which counts as the first entry. A demo time is
    // passed on only with its full 14 characters.
    return {.choice = std::max(0, cmbPeriod->listIndex()),
            .id = cmbPeriod->text(),
            .indicator = std::max(0, cmbType->listIndex()),
            .demoTime = StrDemoDateTime.size() == 14 ? StrDemoDateTime : QString()};
}

void frmMain::SetGraphPeriod() {
    // The limits depend on the machine, so it must be set before. showStatus later replaces both
    // by those of the status and goes by the difference.
    const ShownPeriod::Stamps period = shownPeriod().stamps(m_machine);
    m_from = period.from;
    m_to = period.to;
}

void frmMain::SetSelectedProcess(const QString &machine) {
    // Stores the new machine and compares it with the former one in a single step. For the same
    // machine only the kinds of view are filled again.
    if (std::exchange(m_machine, machine) != machine) {
        m_measures = {};
        m_measureChart = {}; // nobody presses the former one's samples
        m_consumption = {};
        lstMeasure->clear();
        // An empty status and product keep the former machine's values from being shown for the
        // new one and from counting as unchanged in showStatus.
        m_status = {};
        m_product.clear();
        m_isIn = false;
        cmdInOut->setBackColor(modCommon::PresentColor(modCommon::BUTTON));
        setWaiting({});
        if (!m_showsSpcAlert) // which names its machine
            HideAlertLabel();
        resetPath();
        // The view from before an alert is used once: the exchange empties it, and without one the
        // chosen view stays.
        m_chosenView = std::exchange(m_viewBeforeAlert, {}).value_or(m_chosenView);
    }
    FillGridTypes();
}

// Those of the area; any other machine alone.
void frmMain::FillMachineCombo() {
    // Stays set until the method ends, so it also covers the selection made in the last line.
    const ScopedValue filling(m_isFilling, true);
    cmbMachId->clear();
    if (m_walk.areMachines() && !m_walk.items().isEmpty()) {
        for (const PlantWalk::Item &machine : m_walk.items())
            cmbMachId->addItem(machine.id + u'-' + machine.name);
    } else {
        // Without an area to ask for, the machines of all areas are listed.
        const QString area = m_walk.areaToAsk();
        cmbMachId->addItems(
            Mach::LoadFiltered(area, {.addDescription = true, .ignoreLineAndLoadAll = area.isEmpty()}));
    }
    // Selecting is tried first. Only if the machine is not in the list does the list give way to
    // this one entry.
    if (m_machine.isEmpty() || VarnekUti::SelectCodeItem(m_machine, cmbMachId, false))
        return;
    cmbMachId->clear();
    cmbMachId->addItem(m_machine + u'-' +
                       VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + m_machine, u"Desc"_s));
    cmbMachId->setListIndex(0);
}

// --- What it does now

// What the tile told already; it is right until the figures are there.
void frmMain::showKnown(const PlantWalk::Item *item) {
    // These captions still belong to the machine shown before; they stay empty until showStatus
    // fills them.
    for (ui::Label *label : {lblProduct, lblPNActual, lblOperators, lblTeam, lblNotifyNeedProducts})
        label->setCaption({});
    m_state = m_stateFigure = QString();
    // Whether there is a switch or a link is known only from the status.
    cmdOnOff->setVisible(false);
    cmdURL->setVisible(false);
    FillMachineCombo();
    if (item) {
        setWaiting(item->state);
        // Of a period the tile tells a figure instead. Only tiles count the minutes of a state.
        const QString state = item->caption.section(u"\r\n"_s, -1);
        // Cuts off the minutes: a last line of Running (12) becomes Running. Without a bracket the
        // position is -1, and left then returns the whole text.
        if (shownPeriod().choice == ShownPeriod::Present)
            m_state = state.left(state.lastIndexOf(u" ("_s));
    }
    // Without a tile nothing is known of the state, and the band stays grey.
    showBand(item ? item->color : modCommon::PresentColor(modCommon::GREY_MID), item && item->isUnexplained);
}

// The status tells the period of the figures, which goes on while nobody is here.
void frmMain::RefreshProcessPanel(bool withFigures) {
    // Machine and period are copied into the question, so a change of selection during the reading
    // does not alter what is read.
    m_machineReader.ask(
        [machine = m_machine, period = shownPeriod()] { return readMachineStatus(machine, period); },
        [this, withFigures](const MachineStatus &status) { showStatus(status, withFigures); });
}

void frmMain::showStatus(const MachineStatus &status, bool withFigures) {
    if (status.isGone) // somebody has deleted it, or given it another id
        return LeaveMachines({m_machine});
    // These comparisons need the former values and must stay before the assignments below, after
    // which nothing would differ any more.
    const bool isOtherProduct = m_product != status.product;
    const bool isOtherPeriod = m_from != status.period.from;
    const bool isOtherEnd = m_to != status.period.to; // some periods go on until now
    const bool hasOtherViews = m_status.dashboards != status.dashboards;
    m_status = status;
    m_from = status.period.from;
    m_to = status.period.to;
    m_product = status.product;
    setWaiting(status.machine.State); // nothing blinks for a machine that is gone
    m_loadedAt = clockwork::tickCount();
    // If the panel was closed during the reading, the status is still kept, but nothing is drawn.
    if (!m_showsMachine)
        return;
    const Mach &machine = status.machine;
    cmdURL->setVisible(machine.Url.contains(u'=')); // a link and its caption
    // Without a state the panel keeps what showKnown put there.
    if (status.hasState) {
        showWork();
        showPresence();
        showSwitch();
        // While an SPC alert is shown, the forecast is left out.
        if (!m_showsSpcAlert)
            ShowFailureForecast(status.forecast);
    }
    modTooltips::FindFormTooltip(this, u"tINIcmdInOut"_s, u"MainWindow.html"_s);
    modTooltips::ResumeTooltips(this);
    // Sets the caption by which ShowProcessLabels decides about visibility; the other way round
    // the label would follow the former status.
    showNextPiece();
    ShowProcessLabels(!m_isEnlarged);
    // Noted before the views are filled again, since other dashboards can change which one is
    // chosen.
    const int view = GetGridType().view;
    if (hasOtherViews)
        FillGridTypes();
    // Does as little as will do. Another start or another view builds the main view anew; another
    // end, requested figures or another product in a grid read only the figures; another product
    // beside the list of measures reads just those, unless that reader is busy already.
    if (isOtherPeriod || GetGridType().view != view)
        ShowMainView();
    else if (withFigures || isOtherEnd || (isOtherProduct && GetGridType().mode == AsGrid))
        refreshFigures(); // or they were read before end and product were known
    else if (isOtherProduct && lstMeasure->visible() && !m_viewReader.isAsking())
        ShowMeasures();
    // Questions come when the answer of the reader has been shown.
    QTimer::singleShot(0, this, &frmMain::checkStatus);
    // Comes after the captions and m_waiting are set, as both decide whether the timer is needed.
    ArmFlashTimer();
}

void frmMain::showWork() {
    // P7 and Bolt give P7-Bolt, P7 without a name gives P7, and without an id nothing is shown,
    // even if there is a name.
    const auto joined = [](const QString &id, const QString &name) {
        return id.isEmpty() ? QString() : name.isEmpty() ? id : id + u'-' + name;
    };
    lblProduct->setCaption(joined(m_status.product, m_status.productName));
    const Mach::OrderInfo &order = m_status.order;
    lblPNActual->setCaption(order.label2.isEmpty() ? order.label1 : order.label1 + u"\r\n"_s + order.label2);
    lblPNActual->setToolTipText(order.toolTip);
    // Of a period the colour tells a figure.
    const QString value = shownPeriod().choice == ShownPeriod::Present
                              ? QString()
                              : m_status.machine.VisLabel.section(u"\r\n"_s, -1);
    // The last line of the label, behind the name of the chosen indicator. For the present it
    // stays empty, and ShowProcessLabels then adds nothing to the state.
    m_stateFigure = value.isEmpty() ? value : u"  ·  "_s + cmbType->text() + u' ' + value;
    m_state = joined(m_status.machine.State.Id_TU, m_status.timeUsageName);
    // A state equal to unjustified gives the band its red border.
    showBand(m_status.machine.VisColor, m_status.machine.State.Id_TU == unjustified);
}

void frmMain::showPresence() {
    lblOperators->setCaption(m_status.operators);
    lblOperators->setToolTipText(m_status.operators);
    lblTeam->setCaption(m_status.team);
    // Goes by the person logged on to this program, not by whether anybody is there; the button is
    // green only for that person.
    m_isIn = m_status.isPresent(program().person.Id);
    cmdInOut->setBackColor(modCommon::PresentColor(m_isIn ? modCommon::GREEN : modCommon::BUTTON));
}

void frmMain::showSwitch() {
    // Bits 6 and 7; either is enough. A value of 64 shows the switch, one of 63 does not.
    constexpr int manualBits = 0b1100'0000;
    const bool hasSwitch = (m_status.machine.Man & manualBits) != 0;
    cmdOnOff->setVisible(hasSwitch);
    if (!hasSwitch)
        return;
    // What was read before the last press was recorded would make the next one only repeat it.
    const Macs &state = m_status.machine.State;
    const std::optional<bool> switched = Tstu::SwitchedSince(m_machine, state.Id_TUSince);
    // A press since the start of the read state outweighs that state. Switched on gives the colour
    // of production; switched off leaves hasColor false, so the button is neutral and m_isOn
    // false, although the type says production. Without a press the type that was read counts.
    const int type = switched ? int(Tius::Production) : m_status.timeUsageType;
    // Without a press there is a colour as soon as there is a state.
    const bool hasColor = switched.value_or(!state.Id_TU.isEmpty());
    m_isOn = hasColor && type == Tius::Production;
    const int role = hasColor ? modCommon::TimeUseTypeColorRole(type) : int(modCommon::BUTTON);
    cmdOnOff->setBackColor(modCommon::PresentColor(role));
    modTooltips::FindFormTooltip(this, u"tINIcmdOnOff"_s, u"MainWindow.html"_s);
}

void frmMain::showNextPiece() {
    const Mach &machine = m_status.machine;
    // The operation time may come from the machine or from the standard; one of them is enough,
    // but a longest cycle is needed in either case.
    const bool hasCycle =
        machine.MaxCycleT != 0 && (machine.OperationTime != 0 || m_status.standardOperationTime != 0);
    // A machine without a cycle still shows the next piece if its order has an id. In both cases
    // the stamp must be there.
    const bool isKnown = (hasCycle || !m_status.order.withoutOrderId) && !machine.State.NextPiece.isEmpty();
    const QDateTime next = VarnekUtiCommon::StampToDate(machine.State.NextPiece);
    // The empty caption is the sign for ShowProcessLabels that no piece is awaited.
    lblNotifyNeedProducts->setCaption(isKnown
                                          ? VarnekLan::TranslateText(u"NextResults"_s) + u' ' +
                                                localform::shortDate(next) + u' ' + localform::shortTime(next)
                                          : QString());
}

// Something must blink or move.
void frmMain::ArmFlashTimer() {
    // One role for each kind of notification, with 0 where nothing waits; a single other value is
    // enough.
    const auto waiting = modGUI_Uti::shownNotifications(m_waiting);
    const bool isAnythingWaiting =
        std::any_of(waiting.begin(), waiting.end(), [](int role) { return role != 0; });
    // Only switches the timer on; one that runs already is left alone, and nothing here stops it.
    if (!tmrFlash->enabled() &&
        (isAnythingWaiting || isPathComing() || !lblAlertNotification->caption().isEmpty()))
        tmrFlash->setEnabled(true);
}

// --- What the operator has to answer

// At most once a minute for a machine.
void frmMain::checkStatus() {
    constexpr int pause = 60;
    // Only one machine is remembered, so after a change of machine the question may come at once.
    const bool isAskedAlready = m_askedFor == m_machine && clockwork::secondsSince(m_askedAt) < pause;
    // Leaving here does not use up the pause, because the time is noted only below. A question
    // held back by another window or an open dialog can thus come with the next status.
    if (!m_showsMachine || activeScreen() != this || m_skipActivation || isAskedAlready)
        return;
    m_askedFor = m_machine;
    m_askedAt = clockwork::tickCount();
    const Pers &person = CurrentPerson();
    const Macs &state = m_status.machine.State;
    // Red in either of the two SPC colours is enough.
    const bool lacksMeasures = state.SPC0_Col == modCommon::RED || state.SPC1_Col == modCommon::RED;
    const QStringList own = Mach::LoadFiltered({}, {.ignoreLineAndLoadAll = true});
    // Those responsible for SPC and supervisors are not asked for a reason.
    if (lacksMeasures && !person.HasRole(Pers::SpcResponsible) && !person.HasRole(Pers::Supervisor) &&
        own.contains(m_machine))
        CheckSpcDataRequired(m_machine, m_product);

    if (state.GQT_Col != 0)
        CheckGoodQuantityOrder();
}

// Somebody has to say why what should have been measured was not.
void frmMain::CheckSpcDataRequired(const QString &machine, const QString &product) {
    constexpr double slack = 1.2;
    constexpr int onEvents = 10; // minutes
    const QString required = Macs::SPCReqGet(machine);
    // The parts are divided by hyphens and counted from 0: X-12-A gives the program 12 and the
    // code A.
    const QString programId = required.section(u'-', 1, 1), code = required.section(u'-', 2, 2);
    const QDateTime now = Regional::SafeNow();
    const QList<Meas> measures =
        MeasSet::LoadByProdProgForCombos(product, programId, machine, VarnekUtiCommon::DateToStamp(now));
    const auto measure = std::find_if(measures.begin(), measures.end(), [&](const Meas &one) {
        // Only the first three parts of the id are compared, so X-12-A-1 matches X-12-A.
        return one.Id.section(u'-', 0, 2) == required;
    });
    // A measure with neither an interval nor events calls for no sample, so there is nothing to
    // explain.
    if (measure == measures.end() || (measure->Every == 0 && measure->Events == 0))
        return;
    // An interval goes before events; ten minutes are assumed only where there is none.
    const int minutes = measure->Every != 0 ? measure->Every : onEvents;
    Spca alert;
    // Looks back a little further than one interval: 30 minutes make 1.2 * 30 * 60 = 2160 seconds,
    // that is 36 minutes. Measures on events look back 12.
    const bool isOpen =
        alert.SearchJust({.Type = Spca::ToJustify,
                          .Id_Proc = machine,
                          .Id_Prod = product,
                          .Id_Prog = programId,
                          .Id_Meas = code},
                         VarnekUtiCommon::DateToStamp(now.addSecs(-qint64(slack * minutes * 60))),
                         VarnekUtiCommon::DateToStamp(now)) &&
        alert.Params.isEmpty() && alert.Done == 0; // the live row may not know yet that it was taken
    if (!isOpen)
        return;
    const ScopedValue asking(m_skipActivation, true);
    QString reason;
    // An empty reason brings the question back; apart from a text only the end of the program
    // leads out of the loop.
    while (reason.isEmpty() && !program().isQuitting)
        reason = the<frmEnterNumber>()
                     .InputForm({.prompt = VarnekLan::GetMessageText(u"SPCDataRequired"_s, machine, required),
                                 .type = VarnekUtiCommon::FreeTextValue})
                     .text;
    // Empty only when the program is quitting; then the alert stays open and nothing is recorded.
    if (reason.isEmpty())
        return;
    // Charts show it where the sample is missing.
    Regi message;
    message.Level = Regi::SpcMissingData;
    message.DateTime = modMain::PresentStamp(machine);
    message.Id_Mach = machine;
    message.Subject = machine + u'-' + required + u": "_s + reason;
    message.Destination = CurrentPerson().SPCGetResp();
    // The reason and the message belong together: if the alert cannot be justified, the message is
    // not inserted, and a failure of either is told as a refusal.
    if (!runInTransaction([&] { return Spca::JustifyAlert(alert.Id, reason) && message.Insert(); }))
        record::tellRefused(u"SPCa"_s);
}

// The first answer takes the mark away before anything is recorded: it is never asked for twice.
void frmMain::CheckGoodQuantityOrder() {
    if (!CurrentPerson().HasRole(Pers::RecordsScrap))
        return;
    QString created;
    // Besides the order's id this fetches the stamp of the row that asks for the quantity; both
    // are needed below to find that row again.
    const QString id = Scst::MachNeedGoodQtSche(m_machine, &created);
    sche order;
    if (id.isEmpty() || !order.GetRecordById(id))
        return;
    const ScopedValue asking(m_skipActivation, true);
    QString periodEnd;
    bool cancelled = false;
    // On success periodEnd holds the end of the period, which the notice about the order needs.
    // Otherwise the method ends and sends no change.
    if (!modMain::RequireGoodFromOrderAndInsertBadProduction({.returnTo = this,
                                                              .stamp = created,
                                                              .order = id,
                                                              .machine = m_machine,
                                                              .product = order.Id_Prod,
                                                              .orderId = order.OrderId,
                                                              .atShiftEnd = true},
                                                             periodEnd, cancelled))
        return;
    // One stamp for the notice and the change, so that both carry the same time.
    const QString now = VarnekUtiCommon::GetNowStamp();
    // The status is passed on as it is. If this fails, the change below is not sent.
    if (!stationNotices::orderGotStatus({order.Id_Mach(), order.Id}, order.Status, periodEnd, now))
        return;
    // An order may have several rows, so the creation stamp narrows the change to the one that was
    // asked about.
    const ChangeRecord change = ChangeRecord::update(u"Scst"_s)
                                    .set(u"NeedGoodQt"_s, 0)
                                    .set(u"Id_Mod"_s, program().person.Id)
                                    .set(u"Modified"_s, now)
                                    .where(u"Id2"_s, id)
                                    .where(u"Created"_s, created);
    if (!VarnekCom::SendChange(u"Upd Scst "_s + id, change))
        record::tellRefused(u"Scst"_s);
}
