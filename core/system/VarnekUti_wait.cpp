#include "core/system/VarnekUti_wait.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QThread>
#include <QTimer>

namespace VarnekUti {

void WaitSeconds(double seconds, bool letEvents) {
    const auto milliseconds = qRound64(seconds * 1000);
    if (!letEvents) {
        QThread::msleep(milliseconds);
        return;
    }
    QEventLoop loop;
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, &loop, &QEventLoop::quit);
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

} // namespace VarnekUti
