// The main program of a terminal.
#include "app/StartWindow.h"
#include "app/frmLanguageSel.h"
#include "app/frmMessage.h"
#include "core/system/DatabaseSettings.h"
#include "core/ui/VarnekLan_forms.h"
#include "platform/odbc.h"
#include "platform/paths.h"

using namespace Qt::StringLiterals;

// The names of the companies in the central directory, or why it cannot be read.
static QString describeDirectory() {
    const DatabaseAccount &account = program().account;
    odbc::Connection connection;
    if (!connection.open({account.driver, account.host, account.port, account.directorySchema, account.user,
                          account.password}))
        return connection.lastError().text;
    const auto companies = connection.query(u"SELECT Name FROM comp ORDER BY Name"_s);
    if (!companies)
        return connection.lastError().text;
    QStringList names;
    for (int row = 0; row < companies->rowCount(); ++row)
        names += companies->text(row, 0);
    return names.join(u", "_s);
}

int main(int argc, char **argv) {
    // Wayland gives neither window positions nor "always on top".
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") && !qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    QApplication app(argc, argv);
    VarnekLan::useMessageBoxes();
    frmMessage::plugIn();
    VarnekLan::chooseLanguage = &frmLanguageSel::choose;
    readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, program().account);

    StartWindow window;
    window.show();
    window.showStatus(describeDirectory());
    return QApplication::exec();
}
