#include "tests/support/TestServer.h"

#include <QDir>
#include <QProcess>
#include <stdexcept>
#include <unistd.h>

using namespace Qt::StringLiterals;

QString runProgram(const QString &program, const QStringList &arguments, const QByteArray &input) {
    QProcess process;
    process.start(program, arguments);
    process.write(input);
    process.closeWriteChannel();
    if (!process.waitForFinished(120'000) || process.exitStatus() != QProcess::NormalExit ||
        process.exitCode() != 0)
        throw std::runtime_error((program + u": "_s + process.errorString() + u' ').toStdString() +
                                 process.readAllStandardError().toStdString());
    return QString::fromUtf8(process.readAllStandardOutput());
}

namespace {

void serverTool(const QStringList &arguments) {
    runProgram(QStringLiteral(TARSK_SOURCE_DIR "/tools/dbserver"), arguments);
}

QByteArray readFile(const QString &path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error("cannot read " + path.toStdString());
    return file.readAll();
}

QString sharedFolder() {
    const QString folder = qEnvironmentVariable("TARSK_TEST_SERVER");
    return folder.isEmpty() ? u"/dev/shm/tarsk-test-%1"_s.arg(getuid()) : folder;
}

} // namespace

TestServer &TestServer::shared() {
    static TestServer server(sharedFolder());
    return server;
}

TestServer::TestServer(const QString &folder) : m_folder(folder) {
    start();
}

// Beside the shared one, where there is room for it.
TestServer::TestServer(Kind kind)
    : m_kind(kind),
      m_own(std::make_unique<QTemporaryDir>(QFileInfo(sharedFolder()).path() + u"/tarsk-own-XXXXXX"_s)),
      m_folder(m_own->path()) {
    QFile account(m_folder + u"/account"_s);
    if (!account.open(QIODevice::WriteOnly))
        throw std::runtime_error("cannot write into " + m_folder.toStdString());
    account.write(shared().password().toUtf8());
    account.close();
    start();
}

TestServer::~TestServer() {
    if (m_own)
        kill();
}

void TestServer::start() {
    serverTool(m_kind == Fast ? QStringList{u"start"_s, m_folder, u"--ram"_s}
                              : QStringList{u"start"_s, m_folder});
    m_password = QString::fromUtf8(readFile(m_folder + u"/account"_s));
    m_port = readFile(m_folder + u"/port"_s).toInt();
}

void TestServer::stop() {
    serverTool({u"stop"_s, m_folder});
}

void TestServer::kill() {
    serverTool({u"kill"_s, m_folder});
}

int TestServer::processId() const {
    return readFile(m_folder + u"/server.pid"_s).toInt();
}

void TestServer::signal(int number) const {
    ::kill(processId(), number);
}

// A thread may still answer a question while the others stand already.
void TestServer::halt() const {
    signal(SIGSTOP);
    const QDir threads(u"/proc/%1/task"_s.arg(processId()));
    const auto stands = [&](const QString &thread) {
        QFile file(threads.filePath(thread + u"/stat"_s));
        const QByteArray state = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        return state.isEmpty() || state.mid(state.lastIndexOf(')') + 2, 1) == "T"; // empty: it has ended
    };
    const QStringList ids = threads.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    while (!std::all_of(ids.begin(), ids.end(), stands))
        usleep(100);
}

QString TestServer::run(const QString &statements, const QString &schema) const {
    QStringList arguments{u"--no-defaults"_s, u"--skip-column-names"_s, u"--default-character-set=utf8mb4"_s,
                          u"--socket="_s + m_folder + u"/socket"_s};
    if (!schema.isEmpty())
        arguments += u"--database="_s + schema;
    return runProgram(u"mariadb"_s, arguments, statements.toUtf8());
}
