#include "core/ui/modCamera.h"
#include "core/ui/inputBlock.h"
#include "platform/paths.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>

namespace modCamera {

namespace {

void waitForPicture(ui::Camera &camera) {
    constexpr int patience = 5000;
    if (!camera.isConnected() || !camera.picture().isNull())
        return;
    QEventLoop loop;
    QObject::connect(&camera, &ui::Camera::seen, &loop, &QEventLoop::quit);
    QObject::connect(&camera, &ui::Camera::failed, &loop, &QEventLoop::quit);
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, &loop, &QEventLoop::quit);
    QTimer::singleShot(patience, &loop, &QEventLoop::quit);
    ui::blockInput(true);
    loop.exec();
    ui::blockInput(false);
}

} // namespace

QStringList ListCaptureDrivers() {
    constexpr int most = 9;
    return ui::Camera::names().mid(0, most);
}

bool StartWebcamCapture(ui::Camera &camera, int driver, const ui::PictureBox *place, ui::Timer *timer,
                        int framesPerSecond) {
    if (!camera.connectTo(driver, place ? place->size() : QSize()))
        return false;
    if (timer) {
        constexpr double second = 1000;
        timer->setInterval(ui::rounded(second / std::max(1, framesPerSecond)));
        timer->setEnabled(true);
    }
    return true;
}

void GrabFrame(const ui::Camera &camera, ui::PictureBox *place) {
    if (const QImage seen = camera.picture(); !seen.isNull())
        place->drawPicture(QPixmap::fromImage(seen), {}, QRectF(place->rect()));
}

void StopCapture(ui::Camera &camera, ui::Timer *timer) {
    camera.close();
    if (timer)
        timer->setEnabled(false);
}

bool DisconnectCaptureDriver(ui::Camera &camera) {
    const bool wasConnected = camera.isConnected();
    camera.close();
    return wasConnected;
}

bool ShowVideoSourceDialog(const ui::Camera & /*camera*/) {
    return false;
}

QPixmap TakeSnapshot(ui::Camera &camera, const QString &file, const ui::Timer *timer) {
    waitForPicture(camera);
    const QImage seen = camera.picture();
    if (timer)
        camera.close();
    const QByteArray format = file.section(u'.', -1).toLatin1();
    QByteArray content;
    QBuffer buffer(&content);
    const bool isStored = !seen.isNull() && buffer.open(QIODevice::WriteOnly) &&
                          seen.save(&buffer, format.constData()) && paths::write(file, content);
    return isStored ? ui::loadPixmap(file) : QPixmap();
}

} // namespace modCamera
