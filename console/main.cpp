// The program for who administrates the servers.
//     tarskZ9_Console [HOST:PORT [COMPANY [USER [PASSWORD]]]]
//     tarskZ9_Console --new-company NAME      makes one without a window, where "Create" has been used
#include "comm/warnings.h"
#include "console/company/newCompanyCommand.h"
#include "console/frmMain.h"
#include "console/frmSplash.h"
#include "console/installation.h"
#include "core/system/DatabaseSettings.h"
#include "platform/paths.h"
#include "platform/services.h"
#include "platform/ui/Application.h"
#include "platform/ui/Dialogs.h"

#include <iostream>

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

static int makeCompany(int argc, char **argv) {
    const QCoreApplication app(argc, argv);
    readInstallation();
    services::use(services::inMemory());
    bool isMade = false;
    const QString text = console::NewCompanyCommand(QCoreApplication::arguments().value(2), isMade);
    (isMade ? std::cout : std::cerr) << text.toStdString() << std::endl;
    return isMade ? 0 : 1;
}

int main(int argc, char **argv) {
    // Wayland gives windows no positions.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    QCoreApplication::setApplicationName(u"tarsk Z9 Console"_s); // also in the log
    if (argc > 1 && qstrcmp(argv[1], "--new-company") == 0)
        return makeCompany(argc, argv);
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
