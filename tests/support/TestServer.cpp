/*
 * Controls database servers through tools/dbserver and sends them statements through the client
 * library. start() passes the folder and the options to the tool, then reads the password and the
 * port from files in that folder. The shared server outlives the program, whereas a server of the
 * test's own is killed with its object. run() goes through Client, which keeps one connection and
 * renews it when it no longer works.
 */
#include "tests/support/TestServer.h"
#include "tests/support/projectFile.h"

#include <QDir>
#include <QProcess>
#include <mariadb/mysql.h>
#include <mutex>
#include <stdexcept>
#include <unistd.h>

using namespace Qt::StringLiterals;

QString runProgram(const QString &program, const QStringList &arguments, const QByteArray &input) {
    QProcess process;
    process.start(program, arguments);
    process.write(input);
    // A program that reads its input to the end would not finish otherwise.
    process.closeWriteChannel();
    // A program that cannot be started, takes more than two minutes, crashes or returns anything
    // but 0 counts as failed. Its error output goes into the exception.
    if (!process.waitForFinished(120'000) || process.exitStatus() != QProcess::NormalExit ||
        process.exitCode() != 0)
        throw std::runtime_error((program + u": "_s + process.errorString() + u' ').toStdString() +
                                 process.readAllStandardError().toStdString());
    return QString::fromUtf8(process.readAllStandardOutput());
}

namespace {

void serverTool(const QStringList &arguments) {
    runProgram(projectFile(u"tools/dbserver"_s), arguments);
}

QByteArray readFile(const QString &path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error("cannot read " + path.toStdString());
    return file.readAll();
}

QString sharedFolder() {
    // An unset variable and an empty one mean the same. The user's number keeps the folders of
    // several users apart: user 1000 gets /dev/shm/tarsk-test-1000.
    const QString folder = qEnvironmentVariable("TARSK_TEST_SERVER");
    return folder.isEmpty() ? u"/dev/shm/tarsk-test-%1"_s.arg(getuid()) : folder;
}

} // namespace

TestServer &TestServer::shared() {
    static TestServer server(sharedFolder());
    return server;
}

TestServer::TestServer(const QString &folder) : m_folder(folder), m_client(std::make_unique<Client>()) {
    start();
}

// Below the shared one: who ends that one finds it there, also after a crash.
TestServer::TestServer(Kind kind)
    : m_kind(kind), m_own(std::make_unique<QTemporaryDir>(shared().folder() + u"/own-XXXXXX"_s)),
      m_folder(m_own->path()), m_client(std::make_unique<Client>()) {
    // The password has to be in the file before start(), which hands the folder to the tool and
    // reads the password back from there.
    QFile account(m_folder + u"/account"_s);
    if (!account.open(QIODevice::WriteOnly))
        throw std::runtime_error("cannot write into " + m_folder.toStdString());
    account.write(shared().password().toUtf8());
    account.close();
    start();
}

TestServer::~TestServer() {
    // m_own is null for the shared server, which other test programs may still be using.
    if (m_own)
        kill();
}

// Durable gets neither option, Fast gets --ram, and Followed gets both --ram and --log.
void TestServer::start() {
    QStringList task{u"start"_s, m_folder};
    if (m_kind != Durable)
        task << u"--ram"_s;
    if (m_kind == Followed)
        task << u"--log"_s;
    serverTool(task);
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
    // Read afresh for each call, because a restarted server is another process.
    return readFile(m_folder + u"/server.pid"_s).toInt();
}

void TestServer::signal(int number) const {
    ::kill(processId(), number);
}

// A thread may still answer a question while the others stand already.
void TestServer::halt() const {
    // The signal is sent at once, but the threads stop one by one. So the loop below waits until
    // the state of each listed thread is "T".
    signal(SIGSTOP);
    const QDir threads(u"/proc/%1/task"_s.arg(processId()));
    const auto stands = [&](const QString &thread) {
        QFile file(threads.filePath(thread + u"/stat"_s));
        // The state is the letter after the name in parentheses, as in "4711 (name) T 1". The name
        // may contain a parenthesis itself, so the last one counts.
        const QByteArray state = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        return state.isEmpty() || state.mid(state.lastIndexOf(')') + 2, 1) == "T"; // empty: it has ended
    };
    const QStringList ids = threads.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    while (!std::all_of(ids.begin(), ids.end(), stands))
        usleep(100);
}

// A connection that the server keeps between two calls, reset for each as if it were new.
struct TestServer::Client {
    ~Client() { close(); }
    // The pointer is null afterwards, so a second close does no harm and the next run() connects
    // anew.
    void close() { mysql_close(std::exchange(m_connection, nullptr)); }

    QString run(const TestServer &server, const QString &statements, const QString &schema) {
        // A connection can serve one thread at a time, so the lock is held until all results are
        // read.
        const std::lock_guard lock(m_mutex);
        // The reset fails when the server has gone or was restarted since the last call. A new
        // connection is made then, so run() works again after kill() and start().
        if (!m_connection || mysql_reset_connection(m_connection) != 0)
            connect(server);
        if (!schema.isEmpty())
            check(mysql_select_db(m_connection, schema.toUtf8().constData()));
        const QByteArray text = statements.toUtf8();
        check(mysql_real_query(m_connection, text.constData(), text.size()));
        QByteArray rows;
        // mysql_next_result gives 0 for a further result, -1 after the last one and more than 0
        // for an error. So a failure in the second of two statements throws too, although the
        // first has succeeded.
        for (int more = 0; more == 0; more = mysql_next_result(m_connection), check(more > 0)) {
            // No result set means either a statement without rows, such as an UPDATE, or an error;
            // mysql_errno tells them apart.
            if (const std::unique_ptr<MYSQL_RES, void (*)(MYSQL_RES *)> result{
                    mysql_store_result(m_connection), mysql_free_result})
                append(rows, result.get());
            else
                check(mysql_errno(m_connection) != 0);
        }
        return QString::fromUtf8(rows);
    }

private:
    void connect(const TestServer &server) {
        close();
        m_connection = mysql_init(nullptr);
        mysql_options(m_connection, MYSQL_SET_CHARSET_NAME, "utf8mb4");
        // The flag allows several statements in one text. The numeric address makes the library
        // use TCP and the port; "localhost" would mean a Unix socket.
        check(!mysql_real_connect(m_connection, "127.0.0.1", server.user().toUtf8().constData(),
                                  server.password().toUtf8().constData(), nullptr, unsigned(server.port()),
                                  nullptr, CLIENT_MULTI_STATEMENTS));
    }
    void check(bool failed) {
        if (!failed)
            return;
        // The text belongs to the connection and has to be copied before close().
        const std::string text = mysql_error(m_connection);
        close();
        throw std::runtime_error(text);
    }
    static void append(QByteArray &rows, MYSQL_RES *result) {
        const unsigned columns = mysql_num_fields(result);
        while (const MYSQL_ROW row = mysql_fetch_row(result)) {
            // A value may contain zero bytes, so its length comes from the library. A row of "a"
            // and a null becomes "a", a tab, "NULL" and a line break.
            const unsigned long *lengths = mysql_fetch_lengths(result);
            for (unsigned column = 0; column < columns; ++column)
                rows.append(row[column] ? QByteArray(row[column], qsizetype(lengths[column])) : "NULL"_ba)
                    .append(column + 1 < columns ? '\t' : '\n');
        }
    }

    std::mutex m_mutex;
    MYSQL *m_connection = nullptr;
};

QString TestServer::run(const QString &statements, const QString &schema) const {
    return m_client->run(*this, statements, schema);
}
