// The main program of a terminal.
#include "app/programLife.h"
#include "comm/warnings.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/system/DatabaseSettings.h"
#include "platform/paths.h"
#include "platform/ui/Application.h"
#include "platform/ui/Form.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

int main(int argc, char **argv) {
    // Wayland gives neither window positions nor "always on top".
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    ui::Application app(argc, argv);
    const QStringList arguments = QApplication::arguments().mid(1);
    QString ignored;
    const auto terminal = modMain::TakeTerminal(modMain::GetSwitch(arguments, u"R"_s, ignored) ||
                                                modMain::GetSwitch(arguments, u"U"_s, ignored));
    if (!terminal) {
        std::puts("tarsk Z9 is running already.");
        return EXIT_SUCCESS;
    }
    // With an empty clock battery each start has the same time, and ids would repeat.
    for (int codes = QRandomGenerator::global()->bounded(26 * 26 * 26); codes > 0; --codes)
        VarnekUtiCommon::NextLetterCode();
    ui::startUp();
    readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, program().account);
    modMain::connectParts();
    VarnekCom::logWarnings();
    return modMain::Main(arguments) ? QApplication::exec() : EXIT_FAILURE;
}
