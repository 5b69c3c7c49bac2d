// The real station, working on the test's company.
#pragma once
#include <QProcess>
#include <QTemporaryDir>

class StationProgram {
public:
    // Returns when it is ready. Its ports stay the same when it starts again.
    explicit StationProgram(QStringList arguments = {});
    ~StationProgram() { kill(); }

    void start();
    void kill();
    // As the console ends it. False when it crashes or takes long.
    bool end();

    int port() const { return m_port; }
    int httpPort() const { return m_httpPort; }

private:
    QString errors() const;
    QTemporaryDir m_settings;
    QStringList m_arguments;
    QProcess m_process;
    int m_port = 0;
    int m_httpPort = 0;
};
