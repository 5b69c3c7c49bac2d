// The area that is shown: its tiles, its picture with what is drawn on it, and the charts of a machine.
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"
#include "core/ui/colors.h"
#include "data/area/plantTree.h"
#include "data/machine/Tius.h"
#include "data/people/session.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

// The worst that its machines do, beside the colour that tells it, too.
QString stateInWords(const Line &area) {
    const int color = modGUI_Uti::PresentStateColor(area.VisColor);
    for (int type = Tius::Production; type < Tius::Title; ++type) {
        if (modCommon::PresentColor(modCommon::TimeUseTypeColorRole(type)) == color)
            return Tius::TimeUsageDecodeType(type);
    }
    return Tius::GetDescription(unjustified);
}

} // namespace

// From the server's web API. While that is away, and on terminals that work on copies, from the tables.
modGUI_Uti::AreaTree frmMain::readPlant(const modGUI_Uti::AreaTreeQuestion &question) {
    constexpr int pause = 60; // a server that is silent must not hold up every refresh
    struct Silence {
        QString server;
        qint64 since = 0;
    };
    static sides::Own<Silence> silence;
    const QString &server = program().company.CurrentAPIHostClient;
    const bool isSilent = silence->server == server && clockwork::secondsSince(silence->since) < pause;
    if (!edb().BolOnlyOffline() && !server.isEmpty() && !isSilent) {
        QString error;
        modGUI_Uti::AreaTree plant;
        const bool hasSession =
            !program().person.SessionHash.isEmpty() || modGUI_Uti::OpenUserApiSession(error);
        if (hasSession && modGUI_Uti::RequestAreaTree(question, plant, error))
            return plant;
        if (!error.isEmpty()) { // else the session is still being made
            *silence = {server, clockwork::tickCount()};
            qWarning().noquote() << "Web API:" << error;
        }
    }
    return modGUI_Uti::ReadAreaTree(question, program().person.Id, program().device.CurrentDeviceId);
}

void frmMain::LoadAreaView(std::function<void()> then) {
    const ShownPeriod period = shownPeriod();
    m_plantReader.ask(
        [question = modGUI_Uti::AreaTreeQuestion{.area = m_walk.areaToAsk(),
                                                 .period = period.choice,
                                                 .type = period.indicator,
                                                 .recursive = false}] { return readPlant(question); },
        [this, then](const modGUI_Uti::AreaTree &plant) {
            FillSelectionItems(plant);
            takePicture(plant);
            m_loadedAt = clockwork::tickCount();
            then();
        });
}

void frmMain::FillSelectionItems(const modGUI_Uti::AreaTree &plant) {
    m_pictures.retryMissing();
    const QString area = m_walk.areaToAsk();
    const bool isPresent = shownPeriod().choice == ShownPeriod::Present;
    QList<PlantWalk::Item> areas, machines;
    for (const auto &child : plant.children) {
        const bool isKnown =
            child.isMachine() ? plant.machines.contains(child.id) : plant.areas.contains(child.id);
        if (child.parentPath.section(u'|', -1) != area || !isKnown)
            continue; // what is left of a deleted one has nothing to show
        if (!child.isMachine()) {
            const Line line = plant.areas.value(child.id);
            areas.append(
                {.id = line.Id,
                 .name = line.Desc,
                 .caption = (isPresent ? line.Id + u'-' + line.Desc + u"\r\n"_s + stateInWords(line)
                                       : line.VisLabel),
                 .color = line.VisColor,
                 .isUnexplained = isPresent && line.VisColor == modCommon::PresentColor(modCommon::WHITE),
                 .state = line.State});
            continue;
        }
        const Mach machine = plant.machines.value(child.id);
        // What is not productive has no figures of a period.
        const bool hasFigures = isPresent || (machine.ProcessType & 1) == 0;
        machines.append({.id = machine.Id,
                         .name = machine.Desc,
                         .caption = machine.VisLabel,
                         .image = machine.Img,
                         .color = hasFigures ? machine.VisColor : modCommon::PresentColor(modCommon::BUTTON),
                         .isUnexplained = machine.State.Id_TU == unjustified,
                         .state = hasFigures ? SignalRoles(machine.State) : SignalRoles()});
    }
    const bool isPlain = areas.isEmpty();
    m_walk.setItems(isPlain ? machines : areas, isPlain);
    showAddButton();
}

void frmMain::ShowMciError(const QString &reason) {
    if (!reason.isEmpty())
        the<frmMessage>().ShowMessage(u"79"_s, {reason}, {.seconds = 3, .wait = true, .holdsCaller = false});
}

// --- Its picture

void frmMain::takePicture(const modGUI_Uti::AreaTree &plant) {
    if (m_showsMachine)
        return;
    const Line area = plant.areas.value(m_walk.areaToAsk());
    m_picture->load(area, m_walk.items(), modGUI_Uti::ProcessesOfArea(area.Id, plant));
    // What waits in an area makes the buttons of the screens blink, as for a machine.
    setWaiting(m_walk.areMachines() ? SignalRoles(area.State) : SignalRoles());
    ArmFlashTimer();
}

bool frmMain::PictureHasObjects() const {
    return m_picture->isShown();
}

void frmMain::ClearAreaPicture() {
    m_picture->clear();
}

// A sign above or below a machine leads to the screen that deals with what waits.
void frmMain::picturePressed(double x, double y) {
    const GraphObject *object = m_picture->objectAt(x, y);
    if (!object)
        return;
    const ui::WaitCursor wait(this);
    const QString id = object->Id.section(u'-', 1, 1);
    const int sign = object->alertAt(x, y);
    const auto &items = m_walk.items();
    const auto item =
        std::find_if(items.begin(), items.end(), [&](const PlantWalk::Item &one) { return one.id == id; });
    if (object->ObjType == GraphObject::ProductionLine) {
        AddBreadcrumb(id, item == items.end() ? id : item->name);
        openLevel();
    } else if (sign >= 0) {
        openScreen(Screen(sign), id, item == items.end() ? SignalRoles() : item->state);
    } else {
        SelectProcess(id);
    }
}

// The player's reason would come back with every turn of the video.
void frmMain::tellVideoError(const QString &reason) {
    if (!std::exchange(m_hasToldVideoError, true))
        ShowMciError(reason);
}

// --- The chart of a machine

void frmMain::askForPath() {
    constexpr int fresh = 59; // seconds
    if (!m_showsMachine || !picPath->visible() || m_machine.isEmpty() ||
        m_path.age().value_or(fresh + 1) <= fresh)
        return;
    m_path.Request({.process = m_machine,
                    .from = m_from,
                    .to = m_to,
                    .view = GetGridType().view,
                    .consumptionType = cmbConsType->visible() ? m_consumptionType : QString(),
                    .period = cmbPeriod->listIndex() - 1});
}

void frmMain::resetPath() {
    m_path.Reset();
}

bool frmMain::isPathComing() const {
    return m_path.ProcessingStill();
}
