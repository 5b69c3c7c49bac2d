// Terminals that all send changes to one station, and whether everything arrives.
#pragma once
#include "tests/support/ScratchDatabase.h"
#include "tests/support/TerminalProgram.h"

class Fleet {
public:
    Fleet(const ScratchDatabase &database, int terminals);

    void start(int stationPort, const TerminalProgram::Work &work);
    // False when it takes too long.
    bool waitUntilAllIsSent(int seconds) const;
    // What was lost, doubled or overtaken; empty when nothing was.
    QStringList faults() const;

    const std::vector<std::unique_ptr<TerminalProgram>> &terminals() const { return m_terminals; }

private:
    QString faultOf(const QString &name, const TerminalProgram &terminal) const;

    const ScratchDatabase &m_database;
    QStringList m_names;
    std::vector<std::unique_ptr<TerminalProgram>> m_terminals;
};
