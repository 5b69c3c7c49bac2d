// Puts a new updater in the place of the old one and starts it.
#include "platform/paths.h"
#include "platform/ui/Application.h"
#include "updater/executer.h"
#include "updater/frmSplash.h"

int main(int argc, char **argv) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    ui::Application app(argc, argv);
    ui::startUp();
    const QStringList words = QApplication::arguments().mid(1);
    if (words.size() < 3)
        return EXIT_SUCCESS;
    updater::frmSplashExec window;
    QObject::connect(&window, &updater::frmSplashExec::due, &app, [&] {
        updater::replaceUpdater(paths::programFolder(), words);
        QApplication::quit();
    });
    window.showModeless();
    // The old updater needs a moment to end by itself.
    QTimer::singleShot(5000, &app, [&] { updater::endUpdater(words.last().toLongLong()); });
    QTimer marks;
    QObject::connect(&marks, &QTimer::timeout, &app, [] { AliveMarker().refresh(); });
    marks.start(10'000);
    return QApplication::exec();
}
