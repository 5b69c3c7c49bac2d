#include "core/db/EDB.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

void EDB::BeginTrans() {
    if (m_depth == 0) {
        // A connection that proves lost is replaced once.
        bool begun = false;
        for (int attempt = 0; attempt < 2 && !begun && prepareWriting(); ++attempt) {
            begun = m_write->begin();
            m_lastWritten = begun ? clockwork::tickCount() : 0;
        }
        if (!begun)
            throw RunTimeError(odbc::Error::ConnectionLost, noConnectionText());
        m_doom.clear();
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
    if (error.isEmpty() && !m_write->commit()) {
        number = m_write->lastError().number;
        error = m_write->lastError().text;
    }
    if (!error.isEmpty()) {
        finishRollback();
        throw RunTimeError(number, error);
    }
    m_depth = 0;
    if (m_follower.committed)
        m_follower.committed();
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
    // A server that can't be told has rolled back by itself.
    if (m_write && !m_write->rollBack())
        m_lastWritten = 0;
    m_depth = 0;
    m_doom.clear();
    if (m_follower.rolledBack)
        m_follower.rolledBack();
}
