/*
 * Passes a test's database account, port and record folder to a program that it starts.
 * shareCompany() puts them into one environment variable before the start, and openSharedCompany()
 * takes them out in the new process, fills the program's state and connects from it.
 */
#include "tests/support/OtherProgram.h"

#include "core/db/EDB.h"
#include "core/db/companyDatabase.h"
#include "core/system/ProgramState.h"
#include "platform/paths.h"

#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

constexpr auto variable = "TARSK_SHARED_COMPANY"; // not on the command line: it holds a password

} // namespace

void shareCompany(QProcess &process, const QString &folder) {
    const DatabaseAccount &account = program().account;
    // The process gets this environment instead of its parent's, so it starts as a copy of that.
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // One value on each line, in the order in which openSharedCompany() counts them from 0 to 4; a
    // new one belongs at the end of both.
    environment.insert(QLatin1String(variable),
                       QStringList{account.user, account.password, account.directorySchema,
                                   QString::number(program().company.CurrentDBPort),
                                   folder.isEmpty() ? paths::clientFolder() : folder}
                           .join(u'\n'));
    process.setProcessEnvironment(environment);
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
}

void connectToCompany() {
    const QString error = openCompanyDatabase(edb());
    if (!error.isEmpty())
        throw std::runtime_error(error.toStdString());
}

void openSharedCompany(const QString &device) {
    const QStringList settings = qEnvironmentVariable(variable).split(u'\n');
    DatabaseAccount &account = program().account;
    account.user = settings.value(0);
    account.password = settings.value(1);
    account.directorySchema = settings.value(2);
    CompanyState &company = program().company;
    company.CurrentCompanyId = u"0000000001"_s;
    company.CurrentDBIP = u"127.0.0.1"_s;
    company.CurrentDBPort = account.port = settings.value(3).toInt();
    program().device.CurrentDeviceId = device;
    // The state must be complete before connectToCompany(), which takes the company from there.
    paths::setClientFolder(settings.value(4));
    connectToCompany();
}
