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
    m_process.setProcessEnvironment(environment);
    m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    m_process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); }); // a test may crash
    start();
}

void StationProgram::start() {
    edb().execute(u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','PortBase',?)"_s, {m_port});
    m_process.start(QCoreApplication::applicationDirPath() + u"/station"_s,
                    m_arguments + QStringList{u"--http=%1"_s.arg(m_httpPort)});
    QString output;
    static const QRegularExpression ready(u"terminals (\\d+), http (\\d+)\\n"_s);
    while (!ready.match(output).hasMatch()) {
        if (!m_process.waitForReadyRead(20'000))
            throw std::runtime_error("The station does not start: " + output.toStdString());
        output += QString::fromUtf8(m_process.readAllStandardOutput());
    }
    m_port = ready.match(output).captured(1).toInt();
    m_httpPort = ready.match(output).captured(2).toInt();
}

void StationProgram::kill() {
    m_process.kill();
    m_process.waitForFinished();
}
