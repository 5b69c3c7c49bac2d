/*
 * Runs the station as a child process with a settings folder of its own. The constructor writes
 * the account of the test's database into database.ini, points the child to that folder through
 * its environment and starts it. start() then waits until the child names its two ports on
 * standard output. end() asks the station to finish through a row in the database, while kill()
 * forces it. The database must be open before an object is made, since both the account and edb()
 * are used at once.
 */
#include "tests/support/StationProgram.h"

#include "core/db/EDB.h"
#include "core/system/ProgramState.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <csignal>
#include <sys/prctl.h>

using namespace Qt::StringLiterals;

StationProgram::StationProgram(QStringList arguments) : m_arguments(std::move(arguments)) {
    const DatabaseAccount &account = program().account;
    const QString folder = m_settings.path() + u"/tarsk/tarskZ9/Client"_s;
    QDir().mkpath(folder);
    QFile file(folder + u"/database.ini"_s);
    if (!file.open(QIODevice::WriteOnly))
        throw std::runtime_error("No settings for the station");
    file.write(u"port=%1\nuser=%2\npassword=%3\ndirectorySchema=%4\n"_s
                   .arg(QString::number(program().company.CurrentDBPort), account.user, account.password,
                        account.directorySchema)
                   .toUtf8());
    file.close();
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"XDG_DATA_HOME"_s, m_settings.path());
    environment.insert(u"TARSK_SETTINGS"_s, m_settings.path());
    m_process.setProcessEnvironment(environment);
    m_process.setStandardErrorFile(m_settings.filePath(u"errors"_s));
    // The setting survives the exec, so the kernel kills the station when the thread that started
    // it ends.
    m_process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); }); // a test may crash
    start();
}

void StationProgram::start() {
    // 0 at the first start; later the port that the station reported then, so that it gets the
    // same one again. --http does this for the other port.
    edb().execute(u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','PortBase',?)"_s, {m_port});
    m_process.start(QCoreApplication::applicationDirPath() + u"/station"_s,
                    m_arguments + QStringList{u"--http=%1"_s.arg(m_httpPort)});
    QString output;
    static const QRegularExpression ready(u"terminals (\\d+), http (\\d+)\\n"_s);
    // Output may arrive in pieces. The line break in the pattern keeps a number that is cut in
    // half from matching: "terminals 4100, http 80" waits for the rest.
    while (!ready.match(output).hasMatch()) {
        // The 20 seconds begin anew with each piece of output. The wait also fails when the
        // process ends, hence the look at its state.
        if (!m_process.waitForReadyRead(20'000)) {
            const QString end = m_process.state() == QProcess::NotRunning
                                    ? u"it has ended with "_s + QString::number(m_process.exitCode())
                                    : u"it says nothing more"_s;
            throw std::runtime_error(
                u"The station does not start: %1. %2 %3"_s.arg(end, output, errors()).toStdString());
        }
        output += QString::fromUtf8(m_process.readAllStandardOutput());
    }
    m_port = ready.match(output).captured(1).toInt();
    m_httpPort = ready.match(output).captured(2).toInt();
}

QString StationProgram::errors() const {
    QFile file(m_settings.filePath(u"errors"_s));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

bool StationProgram::end() {
    edb().execute(u"UPDATE z9stat SET ReqEnd=1 WHERE PID=?"_s, {m_process.processId()});
    return m_process.waitForFinished(10'000) && m_process.exitStatus() == QProcess::NormalExit;
}

void StationProgram::kill() {
    m_process.kill();
    m_process.waitForFinished();
    fputs(qPrintable(errors()), stderr);
}
