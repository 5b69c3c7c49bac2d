// Pictures by camera: which cameras there are, what one of them sees now, and a picture of it as a file.
//     ui::Camera camera;
//     if (modCamera::StartWebcamCapture(camera, 0, picVideo, tmrCapture, 25)) // each tick: GrabFrame
//         ...
//     const QPixmap picture = modCamera::TakeSnapshot(camera, file, tmrCapture);
#pragma once
#include "platform/ui/Camera.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Timer.h"

namespace modCamera {

// At most nine; the number of a camera is its place.
QStringList ListCaptureDrivers();

// Connects it, at the size of the place that shows it. With a timer, each tick is to show the next picture.
// False when it can't be connected.
bool StartWebcamCapture(ui::Camera &camera, int driver, const ui::PictureBox *place,
                        ui::Timer *timer = nullptr, int framesPerSecond = 1);
// Shows what it sees now.
void GrabFrame(const ui::Camera &camera, ui::PictureBox *place);
void StopCapture(ui::Camera &camera, ui::Timer *timer = nullptr);
// False when none was connected.
bool DisconnectCaptureDriver(ui::Camera &camera);
// Drivers have no window of their own for their settings here: False, as for one that refuses.
bool ShowVideoSourceDialog(const ui::Camera &camera);

// What it sees now, stored in the file. A camera that has just been connected gets some seconds for its first
// picture. With a timer it is disconnected afterwards. An empty picture when there is none or it can't be
// stored.
QPixmap TakeSnapshot(ui::Camera &camera, const QString &file, const ui::Timer *timer = nullptr);

} // namespace modCamera
