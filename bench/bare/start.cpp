// What any Qt program with a browser, video and a database does before its first window stands there.
#include "core/db/EDB.h"
#include "core/system/DatabaseSettings.h"
#include "core/system/ProgramState.h"
#include "platform/paths.h"
#include "platform/ui/Form.h"

#include <QApplication>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

int main(int argc, char **argv) {
    QApplication application(argc, argv);
    ui::startUp();
    readDatabaseSettings(paths::clientFolder() + u"/database.ini"_s, program().account);
    odbc::Connection connection;
    const DatabaseAccount &account = program().account;
    const bool isOpen = connection.open(databaseTarget(account.host, account.port, u"0000000001"_s));
    QWidget window;
    QFormLayout entries(&window);
    for (const QString &label : {u"Company:"_s, u"User:"_s, u"Password:"_s})
        entries.addRow(label, new QLineEdit);
    entries.addRow(new QPushButton(u"Log in"_s));
    window.show();
    QApplication::processEvents();
    std::_Exit(isOpen ? 0 : 1);
}
