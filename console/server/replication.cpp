#include "console/server/replication.h"

#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace console {

void keepFromLog(ServerConnection &server) {
    server.execute(u"SET SESSION sql_log_bin=0"_s);
}

SlaveState::SlaveState(ServerConnection &server)
    : m_row(server.query(u"SHOW SLAVE STATUS"_s)),
      m_hasBusyWorkers(server.value(u"SELECT COUNT(*) FROM information_schema.PROCESSLIST WHERE "
                                    "COMMAND='Slave_worker' AND STATE NOT LIKE 'Waiting for work%'"_s) !=
                       "0"_L1) {}

QString SlaveState::text(const char *column) const {
    const int index = m_row->columnIndex(QLatin1StringView(column));
    return isSlave() && index >= 0 ? m_row->text(0, index) : QString();
}

bool SlaveState::hasAppliedAll() const {
    return text("Master_Log_File") == text("Relay_Master_Log_File") &&
           text("Read_Master_Log_Pos") == text("Exec_Master_Log_Pos");
}

bool SlaveState::isIdle() const {
    return hasAppliedAll() || (!m_hasBusyWorkers &&
                               text("Slave_SQL_Running_State").startsWith("Slave has read all relay log"_L1));
}

QString SlaveState::failure() const {
    for (const auto &[number, reason] :
         {std::pair{"Last_SQL_Errno", "Last_SQL_Error"}, std::pair{"Last_IO_Errno", "Last_IO_Error"}}) {
        if (text(number).toInt() != 0)
            return text(number) + u'-' + text(reason);
    }
    return {};
}

bool waitFor(int seconds, const std::function<bool()> &isSo) {
    constexpr int pause = 100; // milliseconds
    for (const qint64 start = clockwork::tickCount(); !isSo(); clockwork::sleep(pause)) {
        if (clockwork::secondsSince(start) >= seconds)
            return false;
    }
    return true;
}

} // namespace console
