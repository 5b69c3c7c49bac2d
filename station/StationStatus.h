// The station and its terminals in the list of running programs (table Stat), which the console shows.
#pragma once
#include "station/ProgramRow.h"

#include <QStringList>

class StationStatus {
public:
    // Replaces what an earlier run on this computer left.
    void begin();
    // False when somebody has asked the station to end.
    bool isWanted() const { return m_program.isWanted(); }
    void renew() { m_program.renew(); }

    void connectionChanged(const QString &terminal, int port, bool isConnected);
    void noteProgram(const QString &terminal, const QString &text);
    void notePerson(const QString &terminal, const QString &person);
    // What a terminal holds of the shared tables: version and sums in the order of its reply.
    void noteCopies(const QString &terminal, const QString &from, const QString &to, const QStringList &sums);

private:
    ProgramRow m_program{QStringLiteral("Srv"), QStringLiteral("CENTRAL")};
};
