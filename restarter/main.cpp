// Sits in the task bar and brings the main program back when it hangs.
#include "platform/paths.h"
#include "platform/ui/Application.h"
#include "restarter/TaskBar.h"

#include <QLockFile>
#include <unistd.h>

int main(int argc, char **argv) {
    // Whoever started this one may wait for files that it left open here.
    ::close_range(3, ~0U, 0);
    // Wayland lets nobody place a window.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    ui::Application app(argc, argv);
    QLockFile alone(paths::clientFolder() + QStringLiteral("/Z9Restart.lock"));
    alone.setStaleLockTime(0);
    if (!alone.tryLock())
        return EXIT_SUCCESS;
    ui::startUp();
    QApplication::setQuitOnLastWindowClosed(false);
    restarter::TaskBar taskBar;
    QObject::connect(&taskBar, &restarter::TaskBar::closed, &app, &QApplication::quit);
    return QApplication::exec();
}
