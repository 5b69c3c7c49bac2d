// The way to the other screens, switching the machine, and checking in.
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/recordLinks.h"
#include "app/reportPages.h"
#include "app/screens.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/lists.h"
#include "data/machine/Devi.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Tius.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/people/Shif.h"
#include "data/people/Tspe.h"
#include "data/people/checkIn.h"
#include "data/people/session.h"
#include "data/record/Tstu.h"
#include "data/record/presentStamp.h"
#include "data/record/tstc.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int everyTimeUsage = 8; // kinds of time usages that the time sheet offers
constexpr int onlyProduction = Tius::Production;

} // namespace

TarskButton *frmMain::screenButton(Screen screen) const {
    return std::array{cmdViewSchedule, cmdProducts,    cmdTimeSheets,
                      cmdConsumptions, cmdAutocontrol, cmdSPCCapture}[size_t(screen)];
}

void frmMain::FrmMainButtonsStatus() {
    const Pers &person = CurrentPerson();
    cmdViewSchedule->setEnabled(person.HasRole(Pers::SeesOrders));
    cmdProducts->setEnabled(person.HasRole(Pers::RecordsProduction));
    cmdTimeSheets->setEnabled(person.HasRole(Pers::RecordsTimeUsages));
    cmdConsumptions->setEnabled(person.HasRole(Pers::SeesConsumption));
    cmdAutocontrol->setEnabled(person.HasRole(Pers::Inspects));
    cmdSPCCapture->setEnabled(person.HasRole(Pers::Inspects) || person.HasRole(Pers::SeesMeasures));
    cmdRegistry->setEnabled(person.HasRole(Pers::ReadsRegister));
    cmdReports->setEnabled(person.HasRole(Pers::OpensReports));
}

// Back to the plant, and nothing blinks any more.
void frmMain::ResetScreenButtons() {
    m_machineReader.cancel();
    m_viewReader.cancel();
    m_machine.clear();
    m_status = {};
    setWaiting({});
    ShowProcessPanel(false);
    cmbType->setVisible(cmbPeriod->listIndex() > ShownPeriod::Present); // some views have hidden it
}

// --- Opening a screen

// Without a machine on the screen: the person's own, else the first one where something of that kind waits.
QString frmMain::TargetProcess(Screen screen) const {
    if (!m_machine.isEmpty())
        return m_machine;
    if (const QString &own = CurrentPerson().Id_Proc; !own.isEmpty())
        return own;
    const auto &items = m_walk.items();
    const auto first = std::find_if(items.begin(), items.end(), [&](const PlantWalk::Item &item) {
        return modGUI_Uti::shownNotifications(item.state)[size_t(screen)] != 0;
    });
    return m_walk.areMachines() && first != items.end() ? first->id : QString();
}

void frmMain::screenPressed(Screen screen) {
    if (screen != OrdersScreen || !m_machine.isEmpty() || !m_walk.areMachines())
        return openScreen(screen, TargetProcess(screen), m_waiting);
    if (!m_walk.isBelowTop()) // those of the whole plant
        return openScreen(screen, {}, m_waiting);
    // An area may work on orders as a whole.
    const QString area = m_walk.areaId();
    const bool isScheduled =
        VarnecPDB::LookupFieldValue(u"Line"_s, u"Id="_s + area, u"Scheduled"_s).toInt() != 0;
    openScreen(screen, isScheduled ? QString() : TargetProcess(screen), m_waiting,
               isScheduled ? area : QString());
}

void frmMain::openScreen(Screen screen, const QString &machine, const SignalRoles &waiting,
                         const QString &area) {
    if (!screenButton(screen)->enabled()) { // a machine's sign leads here, too
        VarnekLan::ShowMessage(u"NeedRole"_s);
        return;
    }
    const ui::WaitCursor wait(this);
    if (tellDatabaseAway())
        return;
    ShowRequest request{.machine = machine, .refresh = true, .returnTo = this};
    const auto shiftAt = [&](const QString &stamp) {
        const Shif::Period shift = Shif::PeriodAt(machine, VarnekUtiCommon::StampToDate(stamp));
        request.from = shift.from();
        request.to = shift.to();
    };
    const QString now = VarnekUtiCommon::GetNowStamp();
    switch (screen) {
    case OrdersScreen:
        SetGraphPeriod();
        request.from = m_from;
        request.to = m_to;
        screens().showOrders(request, area);
        break;
    case ProductionScreen:
        shiftAt(now);
        screens().showProduction(request, {});
        break;
    case TimeSheetScreen:
        // The shift of the first stop without a cause.
        if (waiting.Ti0_Col != 0 && StrDemoDateTime.isEmpty()) {
            shiftAt(now);
            const QString stop = Tstu::MachFindFirstFAI(machine, request.from, now);
            stop.isEmpty() ? (request.from = request.to = QString(), void())
                           : shiftAt(VarnekUtiCommon::StampOf(stop));
        }
        if (request.machine.isEmpty())
            request.machine = CurrentPerson().Id_Proc;
        screens().showTimeSheet(request);
        break;
    case ConsumptionScreen:
        if (waiting.Co0_Col != 0) {
            shiftAt(now);
            const QString issue = tstc::MachFindFirstFAI(machine, request.from);
            issue.isEmpty() ? (request.from = request.to = QString(), void())
                            : shiftAt(VarnekUtiCommon::StampOf(issue));
        }
        screens().showConsumption(request);
        break;
    case InspectionScreen:
        screens().showInspections({.machine = machine, .ofOwnTeam = true, .returnTo = this});
        break;
    case SpcScreen:
        SetGraphPeriod();
        request.from = m_from;
        screens().showMeasures(request);
        break;
    }
}

void frmMain::openRegister() {
    const ui::WaitCursor wait(this);
    if (tellDatabaseAway())
        return;
    SetGraphPeriod(); // the shift may have changed since somebody was here
    screens().showRegister({.machine = m_machine, .from = m_from, .to = m_to, .returnTo = this});
}

void frmMain::openConfiguration() {
    screens().showConfiguration(this);
}

void frmMain::openAreaChoice(const Screens::AreaChoice &choice) {
    screens().assignToAreas(this, choice);
}

// The address holds the password: it must reach neither a log nor a message. After a log-in with a badge
// nobody knows one; an empty one would count as a wrong one.
void frmMain::openReports() {
    const PersonState &person = program().person;
    const QString login = modGUI_Uti::IsPasswordKnown()
                              ? modGUI_Uti::ReportLogin(person.Id, person.SessionPassword)
                              : modGUI_Uti::ReportLogin({}, {});
    const QString page = program().company.WebServerUrl + u"/tarskZ9/client/index.php"_s;
    const ui::WaitCursor wait(this);
    if (!process::openDocument(page + u'?' + login))
        VarnekLan::ShowMessage(u"CannotOpenAddress"_s, page);
}

void frmMain::showMachineLinks() {
    modMain::ShowRecordLinks(u"Mach"_s, m_machine, cmdURL);
}

// --- Keys

void frmMain::keyDown(int &code) {
    switch (VarnekUti::KeyCodeToCommand(code)) {
    case VarnekUti::CommandF5:
        RefreshMe();
        break;
    case VarnekUti::CommandLeft:
        if (!m_showsMachine && m_choices == AsTiles && m_walk.hasPreviousPage())
            previousPage();
        else
            return;
        break;
    case VarnekUti::CommandF3:
        if (cmdTimeSheets->enabled())
            screenPressed(TimeSheetScreen);
        break;
    case VarnekUti::CommandEnter:
        // A button or list that has the focus takes it.
        if (m_showsMachine || m_choices != AsTiles || activeControl())
            return;
        tilePressed(0);
        break;
    case VarnekUti::CommandF2:
        if (cmdRegistry->enabled())
            openRegister();
        break;
    case VarnekUti::CommandF1:
        modMain::ShowHelp(find<TarskButton>(u"graHelp"_s)->tag());
        break;
    default:
        return;
    }
    code = 0;
}

// --- Switching the machine on and off

// With a kind of state: goes on to choose a new one. It begins now, whatever period the window shows.
void frmMain::openTimeSheet(std::optional<int> newState) {
    const Shif::Period present = Shif::PresentPeriod(m_machine);
    const ShowRequest request{
        .machine = m_machine, .from = present.from(), .to = present.to(), .refresh = true, .returnTo = this};
    if (newState)
        screens().enterTimeUsage(request, *newState);
    else
        screens().showTimeSheet(request);
}

void frmMain::showSwitched(bool on) {
    ui::tellContentReplaced(); // a second press would switch it back
    m_isOn = on;
    cmdOnOff->setBackColor(
        modCommon::PresentColor(on ? modCommon::TimeUseTypeColorRole(0) : modCommon::BUTTON));
}

// False, and the person knows why: the machine must not start now. `joins`: the person comes to it first.
bool frmMain::mayStart(const Mach &machine, const QString &now, bool joins) {
    if (float(Tspe().NumOpers(machine.Id, now) + int(joins)) < machine.MinOpers) {
        VarnekLan::ShowMessage(u"MinOp"_s, QString::number(machine.MinOpers));
        return false;
    }
    bool mayStart = true;
    if (machine.LimProdToSche != 0 && !sche().ProcessHasOrderInStatus(machine.Id, Scst::Working)) {
        VarnekLan::ShowMessage(u"RestricProdToSche"_s);
        mayStart = false;
    }
    Tstu stop;
    if (program().options->AllowOnWithFAIs || !stop.LastTUIsFAI(machine.Id))
        return mayStart;
    const QDateTime since = VarnekUtiCommon::StampToDate(VarnekUtiCommon::StampOf(stop.MachDate));
    if (!machine.isShortStop(since.secsTo(Regional::SafeNow()))) {
        VarnekLan::ShowMessage(u"FAINotJustified"_s);
        if (VarnecPDB::PdbGetValue(u"Opti"_s, u"MacroTU"_s) != "0"_L1)
            openTimeSheet();
        mayStart = false;
    }
    showSwitched(false);
    return mayStart;
}

// Reads it. The window leaves one that has gone.
bool frmMain::mayWorkAt(Mach &machine) {
    if (tellDatabaseAway())
        return false;
    const bool isThere = machine.GetRecord(m_machine);
    if (!isThere)
        RefreshProcessPanel(false);
    return isThere;
}

void frmMain::switchMachine() {
    const ui::WaitCursor wait(this);
    const Pers &person = CurrentPerson();
    Mach machine;
    if (!mayWorkAt(machine))
        return;
    std::optional<modMain::PersonsInOut> checkIn;
    if (Pers::CheckIfUserMustBeIn(m_machine, person.Id, person.Roles)) {
        const ScopedValue asking(m_skipActivation, true);
        checkIn = modGUI_Uti::CheckIfIn_GUI(m_machine, person.Id);
        if (!checkIn)
            return;
    }
    const QString now = modMain::PresentStamp(m_machine);
    const bool on = !m_isOn;
    if (on && !mayStart(machine, now, checkIn.has_value()))
        return;
    QString error;
    if (checkIn && !modMain::ApplyPersonsInOut(*checkIn, now, error)) {
        if (!error.isEmpty())
            VarnekLan::ShowMessage(u"79"_s, error);
        return;
    }
    // What the central station hears later would be missing here until then, and the next press do it again.
    const bool isHeard = program().link.isHeard;
    if (!on) {
        if (!program().options->AllowOnWithFAIs || !isHeard)
            openTimeSheet(everyTimeUsage);
        else if (!Tstu::SendSwitched(m_machine, false, now))
            return;
        showSwitched(false);
        return;
    }
    // Of several ways to work, who records states chooses one; for others the central station takes the
    // usual.
    const bool hasTimeSheet = person.HasRole(Pers::RecordsTimeUsages);
    if (!isHeard || (hasTimeSheet && Mtp1::LoadIds(m_machine, Tius::Production).size() > 1))
        return openTimeSheet(onlyProduction);
    if (!Tstu::SendSwitched(m_machine, true, now))
        return;
    showSwitched(true);
    if (hasTimeSheet && !program().options->AllowOnWithFAIs && Tstu().LastTUIsFAI(m_machine))
        openTimeSheet();
}

// --- Checking in and out

void frmMain::checkInOrOut() {
    const ui::WaitCursor wait(this);
    Mach machine;
    if (!mayWorkAt(machine))
        return;
    const Pers &person = CurrentPerson();
    const ScopedValue asking(m_skipActivation, true);
    if (person.HasRole(Pers::ExceedsOperatorLimit) || program().options->AllowInOutByArea) {
        screens().assignPersons({.machine = m_machine, .returnTo = this}, m_walk.areaToAsk(), false);
        return;
    }
    // The button tells nothing until the figures are there.
    const bool isIn = m_status.hasState ? m_isIn
                                        : Tspe()
                                              .ProcessActPersons(m_machine, modMain::PresentStamp(m_machine))
                                              .split(u',')
                                              .contains(person.Id);
    modGUI_Uti::InOutDecision decision;
    bool limitConfirmed = false;
    if (!modGUI_Uti::MakeUserInOut_GUI(
            {.machine = m_machine, .person = person.Id, .share = isIn ? 0.0F : 1.0F}, decision,
            limitConfirmed))
        return;
    QString error;
    if (!modMain::ApplyPersonsInOut(decision, modMain::PresentStamp(m_machine), error)) {
        if (!error.isEmpty())
            VarnekLan::ShowMessage(u"79"_s, error);
        return;
    }
    ui::tellContentReplaced(); // a second press would take the person out again
    RefreshView(false, true, {});
}
