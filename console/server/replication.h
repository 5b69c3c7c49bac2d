// Database servers that follow each other.
#pragma once
#include "console/server/ServerConnection.h"

namespace console {

// Accounts and the settings of the recovery differ between the servers: what follows doesn't travel with the
// log.
void keepFromLog(ServerConnection &server);

// How far a server has come with the changes of the one that it follows.
class SlaveState {
public:
    explicit SlaveState(ServerConnection &server);

    bool isSlave() const { return m_row->rowCount() > 0; }
    QString text(const char *column) const; // "" where this server has no such column
    // "YES", "NO" or "CONNECTING"
    QString receives() const { return text("Slave_IO_Running").toUpper(); }
    QString applies() const { return text("Slave_SQL_Running").toUpper(); }
    bool runs() const {
        return receives() == QLatin1StringView("YES") && applies() == QLatin1StringView("YES");
    }
    bool hasAppliedAll() const; // of what it has received
    // It has nothing to do before it receives more: of a transaction there may be a part only.
    bool isIdle() const;
    QString failure() const; // why it doesn't run; "" when it has said nothing

private:
    std::shared_ptr<const odbc::ResultSet> m_row;
    bool m_hasBusyWorkers;
};

// Looks again and again until it is so, for so many seconds at most.
bool waitFor(int seconds, const std::function<bool()> &isSo);

} // namespace console
