// Brings this installation up to date.
#include "platform/paths.h"
#include "platform/ui/Application.h"
#include "updater/UpdateRun.h"
#include "updater/frmSplash.h"

int main(int argc, char **argv) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    ui::Application app(argc, argv);
    ui::startUp();
    const QStringList words = QApplication::arguments().mid(1);
    if (words.isEmpty())
        return EXIT_SUCCESS;
    updater::frmSplash window;
    updater::Run run(paths::programFolder(), &window);
    QObject::connect(&window, &updater::frmSplash::cancelled, &window,
                     [&run] { run.CancelRequested = true; });
    const updater::Settings settings = updater::Settings::read(paths::programFolder());
    return updater::UpdateRun(run, settings, words).Main() ? EXIT_SUCCESS : EXIT_FAILURE;
}
