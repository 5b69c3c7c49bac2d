// The main function of every test program with windows.
#include "platform/process.h"
#include "platform/ui/Application.h"
#include "platform/ui/Form.h"
#include "tests/support/midShift.h"

#include <QFileInfo>
#include <QProcess>
#include <gtest/gtest.h>

// The offscreen platform has no window manager and says so at every turn; presses on disabled controls are
// part of the tests.
static void printMessage(QtMsgType, const QMessageLogContext &, const QString &text) {
    if (!text.startsWith(QLatin1String("This plugin does not support")) &&
        !text.endsWith(QLatin1String("not accepted by receiving widget")))
        fprintf(stderr, "%s\n", qPrintable(text));
}

// Our own programs would outlive the test and hold its output open; one that starts itself anew would even
// run all tests again, and so on for ever.
static bool startProgram(const QString &program, const QStringList &arguments) {
    return QFileInfo(program).absolutePath() == QCoreApplication::applicationDirPath() ||
           QProcess::startDetached(program, arguments);
}

// For builds with memory checks: the browser part of Qt frees some of its own objects by another type.
extern "C" const char *__asan_default_options() {
    return "new_delete_type_mismatch=0:detect_leaks=0";
}

int main(int argc, char **argv) {
    beginInMidShift();
    process::setStarter(startProgram);
    qInstallMessageHandler(printMessage);
    ui::Application app(argc, argv);
    ui::startUp();
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
