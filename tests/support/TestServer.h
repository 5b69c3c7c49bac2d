// Real database servers for tests, on a RAM disk.
#pragma once
#include <QString>
#include <QTemporaryDir>
#include <csignal>

// Runs a program to its end and gives its output. A failure throws std::runtime_error.
QString runProgram(const QString &program, const QStringList &arguments, const QByteArray &input = {});

class TestServer {
public:
    // The server that all test programs of this user share. It is started when it does not run and goes on
    // running; TARSK_TEST_SERVER names another folder for it.
    static TestServer &shared();

    // A server of the test's own, with the user and password of the shared one: a recovery server, or a main
    // server that the test can end. Takes about a second. Durable: with the settings of a real installation.
    // Followed: another server can copy what it records.
    enum Kind { Fast, Durable, Followed };
    explicit TestServer(Kind kind = Fast);
    ~TestServer();
    TestServer(const TestServer &) = delete;
    TestServer &operator=(const TestServer &) = delete;

    QString folder() const { return m_folder; }
    int port() const { return m_port; }
    QString user() const { return QStringLiteral("tarsk"); }
    QString password() const { return m_password; }

    void start(); // after stop() or kill(), on the same port
    void stop();
    void kill(); // as a power cut would
    // Keeps its connections and says nothing any more, as behind a pulled cable.
    void halt() const;
    void goOn() const { signal(SIGCONT); }

    // Runs statements and gives their rows: a line each, fields apart by tabs, "NULL" for a null. An error
    // throws std::runtime_error.
    QString run(const QString &statements, const QString &schema = {}) const;

private:
    explicit TestServer(const QString &folder);
    struct Client;
    int processId() const;
    void signal(int number) const;

    Kind m_kind = Fast;
    std::unique_ptr<QTemporaryDir> m_own;
    QString m_folder;
    QString m_password;
    int m_port = 0;
    mutable std::unique_ptr<Client>
        m_client; // starting a program for each statement takes half of a test's time
};
