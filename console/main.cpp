// The program for who administrates the servers.
#include "comm/warnings.h"
#include "console/frmMain.h"
#include "console/frmSplash.h"
#include "console/installation.h"
#include "core/system/DatabaseSettings.h"
#include "platform/paths.h"
#include "platform/ui/Application.h"
#include "platform/ui/Dialogs.h"

using namespace Qt::StringLiterals;

// How databases are reached and called here. Its account is that of the terminals: the console's users have
// their own.
static void readInstallation() {
    DatabaseAccount installed;
    readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, installed);
    program().account.driver = installed.driver;
    program().account.directorySchema = installed.directorySchema;
    program().company.WebServerUrl = u"http://"_s + installed.host;
}

int main(int argc, char **argv) {
    // Wayland gives windows no positions.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    QCoreApplication::setApplicationName(u"tarsk Z9 Console"_s); // also in the log
    ui::Application app(argc, argv);
    ui::startUp();
    readInstallation();
    VarnekCom::logWarnings();
    ui::tellFailedEvent = [](const QString &error) {
        qWarning().noquote() << error;
        ui::messageBox(error, ui::StopIcon);
    };
    console::frmSplash splash;
    splash.showAtOnce();
    console::runDatabaseScript();
    // Blanks part them, wherever the shell saw arguments: two in a row leave an entry out.
    const QStringList entries = QCoreApplication::arguments().mid(1).join(u' ').split(u' ');
    console::frmMain window({entries.value(0), entries.value(1), entries.value(2), entries.value(3)});
    window.showModeless();
    window.OpenServer();
    splash.unload();
    return QApplication::exec();
}
