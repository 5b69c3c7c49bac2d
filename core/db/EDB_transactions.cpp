#include "core/db/EDB.h"
#include "core/localstore/copyTransaction.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"

#include <QThread>

using namespace Qt::StringLiterals;

constexpr int lockWaitExpired = 1205; // the server's number

void EDB::BeginTrans() {
    if (m_depth == 0) {
        // A connection that proves lost is replaced once.
        bool begun = m_onlyOffline;
        for (int attempt = 0; attempt < 2 && !begun && prepareWriting(); ++attempt) {
            begun = m_write->begin();
            m_lastWritten = begun ? clockwork::tickCount() : 0;
        }
        if (!begun)
            throw RunTimeError(odbc::Error::ConnectionLost, noConnectionText());
        m_doom.clear();
        m_addedRow.clear();
        m_tablesWithGaps.clear();
    }
    ++m_depth;
}

void EDB::CommitTrans() {
    if (m_depth == 0)
        return;
    if (m_depth > 1) {
        --m_depth;
        return;
    }
    QString error = m_doom;
    if (error.isEmpty() && m_follower.beforeCommit && !m_follower.beforeCommit(error) && error.isEmpty())
        error = u"The commit was refused"_s;
    int number = -1;
    if (error.isEmpty() && !m_onlyOffline && !m_write->commit()) {
        const odbc::Error failure = m_write->lastError();
        if (!failure.connectionLost() || !hasCommitted()) {
            number = failure.number;
            error = failure.text;
        }
    }
    if (!error.isEmpty()) {
        finishRollback();
        throw RunTimeError(number, error);
    }
    m_depth = 0;
    copyTransaction::commit();
    if (m_follower.committed)
        m_follower.committed();
}

void EDB::noteAddedRow(const QString &table, const QString &condition) {
    if (inTransaction() && !condition.isEmpty() && !m_tablesWithGaps.contains(table))
        m_addedRow = u"SELECT 1 FROM %1 WHERE %2 LOCK IN SHARE MODE"_s.arg(table, condition);
}

void EDB::noteRemovedRows(const QString &table) {
    if (inTransaction())
        m_tablesWithGaps.insert(table);
}

// After a lost answer. Taking a commit for a failure would make the user enter everything once more.
bool EDB::hasCommitted() {
    constexpr int mostAttempts = 3;
    QString ignored;
    bool forceUpdate = false;
    bool connected = false;
    for (int attempt = 0; attempt < mostAttempts && !m_addedRow.isEmpty() && !connected; ++attempt) {
        if (attempt > 0)
            QThread::sleep(1);
        connected = ConnectToWrite(m_server, m_port, m_companyId, false, forceUpdate, ignored);
    }
    // While the former session is still at it, the row is locked and the question waits.
    for (int waited = 0; connected && waited <= longestPause + m_timeout; waited += std::max(1, m_timeout)) {
        if (const auto row = m_write->query(m_addedRow))
            return row->rowCount() > 0;
        connected = m_write->lastError().native == lockWaitExpired;
    }
    return false;
}

void EDB::RollbackTrans() {
    if (m_depth == 0)
        return;
    if (m_depth > 1) {
        --m_depth;
        doom(u"HY000 A part of the transaction was rolled back"_s);
        return;
    }
    finishRollback();
}

// From here on the transaction can only roll back.
void EDB::doom(const QString &reason) {
    if (m_doom.isEmpty())
        m_doom = reason;
}

void EDB::finishRollback() {
    copyTransaction::rollBack();
    // A server that can't be told has rolled back by itself.
    if (!m_onlyOffline && m_write && !m_write->rollBack())
        m_lastWritten = 0;
    m_depth = 0;
    m_doom.clear();
    if (m_follower.rolledBack)
        m_follower.rolledBack();
}
