// A terminal in a program of its own (support/terminal), working in the test's company with its own folder.
#pragma once
#include "tests/support/LocalFolder.h"

#include <QList>
#include <QProcess>
#include <QTemporaryDir>

class TerminalProgram {
public:
    struct Work {
        int changes = 0;
        int everyMs = 100;
        // More than 1: its clock runs faster, and its time-outs pass sooner.
        int speed = 1;
        bool onCopies = false;  // off-line
        int setbackSeconds = 0; // of a fast clock, every 50 changes
    };
    // Starts it, and again whenever it was killed.
    TerminalProgram(QString name, int stationPort, Work work);
    ~TerminalProgram();
    TerminalProgram(const TerminalProgram &) = delete;
    TerminalProgram &operator=(const TerminalProgram &) = delete;

    void kill() { m_process.kill(); }

    // Numbers of the changes that were accepted. The next one after a kill is left out: nobody knows about
    // it.
    const QList<int> &taken() const { return m_taken; }
    int starts() const { return m_starts; }
    const QStringList &received() const { return m_received; } // messages
    QString folder() const { return m_folder.path(); }
    bool hasMadeAll() const { return std::max(last() + 2, m_first) >= m_work.changes; }
    // All changes are made, and the central station has them.
    bool isDone() const { return m_isSent && hasMadeAll(); }

private:
    void start();
    void readReports();
    int last() const { return m_taken.isEmpty() ? -1 : m_taken.last(); }

    QString m_name;
    int m_port;
    Work m_work;
    QTemporaryDir m_folder{LocalFolder::place()};
    QProcess m_process;
    QList<int> m_taken;
    QStringList m_received;
    int m_starts = 0;
    int m_first = 0; // number of this start
    bool m_isSent = false;
};
