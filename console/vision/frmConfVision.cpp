/*
 * Lets the user pick a capture camera of this computer by its place in a list, and keeps one
 * camera object connected while the preview runs. The list is filled first, then the stored place
 * is chosen in it. Opening the preview connects the camera with the entered capture size, and
 * closing it disconnects. The button for the driver's own settings follows that connection.
 */
#include "console/vision/frmConfVision.h"

#include "console/vision/frmSnapShot.h"
#include "core/system/RunTimeError.h"
#include "core/ui/modCamera.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

namespace console {

frmConfVision::frmConfVision(std::shared_ptr<ServerSession> session, int monitor)
    : VisionSource(u"frmConfVision"_s, std::move(session), monitor) {
    using namespace layout;
    build(u"Configure Vision"_s, {316, 464},
          {worded(label(lblDrivers, "lblDrivers"), u"Driver:"_s).height(18),
           list(lstDrivers, "lstDrivers").letters(letters).height(122),
           row({space(), command(button(cmdSelSource, "cmdSelSource"), u"Select source"_s, 120)})});
    // There is no connection yet; startCamera enables it once there is one.
    cmdSelSource->setEnabled(false);
    connect(lstDrivers, &ui::ListBox::changed, this, &VisionSource::MarkChanged);
    connect(cmdSelSource, &TarskButton::clicked, this, &frmConfVision::selectSource);
}

bool frmConfVision::findSources() {
    const QStringList cameras = modCamera::ListCaptureDrivers();
    lstDrivers->addItems(cameras);
    lstDrivers->setListIndex(0);
    if (cameras.isEmpty())
        ui::messageBox(u"No capture hardware detected."_s, ui::StopIcon);
    return !cameras.isEmpty();
}

// One that is no more leaves the first.
void frmConfVision::showSource(const QString &stored) {
    bool isPlace = false;
    const int place = stored.toInt(&isPlace);
    if (!isPlace) // an address, from when the monitor had a camera in the network
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    // A stored "-1", which source() gives when nothing is chosen, becomes 0.
    lstDrivers->setListIndex(std::max(0, place));
}

bool frmConfVision::mayUseSource() {
    return lstDrivers->listIndex() >= 0 || refuse(lstDrivers, u"A valid capture driver must be selected."_s);
}

SnapShot *frmConfVision::makePreview(const Visi &entered) {
    return new frmSnapShot(*this, entered, m_camera);
}

bool frmConfVision::startCamera(const Visi &entered) {
    const bool isConnected =
        m_camera.connectTo(lstDrivers->listIndex(), {entered.CapWidth, entered.CapHeight});
    cmdSelSource->setEnabled(isConnected);
    if (!isConnected)
        ui::messageBox(u"Could not connect to driver."_s, ui::StopIcon);
    return isConnected;
}

// Disconnects before the base class does its part, and disables the button, since its dialog needs
// a connected camera.
void frmConfVision::WindowDestroyed() {
    modCamera::DisconnectCaptureDriver(m_camera);
    cmdSelSource->setEnabled(false);
    VisionSource::WindowDestroyed();
}

void frmConfVision::selectSource() {
    if (!preview())
        return;
    // No pictures are taken while the driver's dialog is open.
    preview()->pause(true);
    if (!modCamera::ShowVideoSourceDialog(m_camera))
        ui::messageBox(u"This capture driver has no window for its settings."_s, ui::InformationIcon);
    // Asked again, as the preview may have been closed in the meantime.
    if (preview())
        preview()->pause(false);
}

} // namespace console
