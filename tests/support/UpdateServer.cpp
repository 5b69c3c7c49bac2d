/*
 * Runs updateServer.py as a child process on a temporary folder and reads its port from the first
 * line it prints. For Tls, a self-signed certificate is made with openssl beforehand and passed as
 * a further argument. put() writes straight into the served folder, without a word to the process.
 */
#include "tests/support/UpdateServer.h"

#include "tests/support/TestServer.h"
#include "tests/support/projectFile.h"

#include <QDir>
#include <csignal>
#include <stdexcept>
#include <sys/prctl.h>

using namespace Qt::StringLiterals;

UpdateServer::UpdateServer(Kind kind) {
    QDir(m_folder.path()).mkdir(u"files"_s);
    QStringList arguments{projectFile(u"tests/support/updateServer.py"_s), m_folder.filePath(u"files"_s)};
    if (kind == Tls) {
        const QString key = m_folder.filePath(u"key.pem"_s);
        // -nodes leaves the key without a password, so nobody is asked for one. Clients that
        // connect to an address compare it with subjectAltName.
        runProgram(u"openssl"_s,
                   {u"req"_s, u"-x509"_s, u"-newkey"_s, u"rsa:2048"_s, u"-nodes"_s, u"-days"_s, u"2"_s,
                    u"-subj"_s, u"/CN=127.0.0.1"_s, u"-addext"_s, u"subjectAltName=IP:127.0.0.1"_s,
                    u"-keyout"_s, key, u"-out"_s, certificate()});
        QFile keyFile(key), file(certificate());
        // Puts the key behind the certificate, so that one file carries both.
        if (keyFile.open(QIODevice::ReadOnly) && file.open(QIODevice::Append))
            file.write(keyFile.readAll());
        arguments.append(certificate());
    }
    m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    m_process.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    m_process.start(u"/usr/bin/python3"_s, arguments); // Debian's own has the packages
    while (!m_process.canReadLine()) {
        if (!m_process.waitForReadyRead(20'000))
            throw std::runtime_error("The update server does not start");
    }
    m_port = m_process.readLine().trimmed().toInt();
}

UpdateServer::~UpdateServer() {
    stop();
}

void UpdateServer::stop() {
    m_process.kill();
    m_process.waitForFinished();
}

// A stopped process can still be killed, so stop() and the destructor work afterwards.
void UpdateServer::keepSilent() {
    ::kill(pid_t(m_process.processId()), SIGSTOP);
}

void UpdateServer::put(const QString &name, const QByteArray &content) const {
    // The name may contain folders: "a/b.txt" first makes files/a.
    QDir().mkpath(QFileInfo(filePath(name)).path());
    QFile file(filePath(name));
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
        throw std::runtime_error("cannot write " + name.toStdString());
}
