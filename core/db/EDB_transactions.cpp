#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/copyTransaction.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "platform/clock.h"
#include "platform/identity.h"
#include "platform/paths.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QThread>

using namespace Qt::StringLiterals;

constexpr int lockWaitExpired = 1205; // the server's number

namespace {

QString writerName() {
    static const QString program = identity::accountId() + QCoreApplication::applicationName();
    static QString folder, name;
    if (const QString now = paths::clientFolder(); name.isEmpty() || folder != now) {
        folder = now;
        const QByteArray place = (program + folder).toUtf8();
        const QByteArray digest = QCryptographicHash::hash(place, QCryptographicHash::Sha256).toHex();
        name = u"LastTransaction "_s + QString::fromLatin1(digest.first(12));
    }
    return name;
}

} // namespace

void EDB::BeginTrans() {
    if (m_depth == 0) {
        // A connection that proves lost is replaced once.
        bool begun = m_onlyOffline;
        const qint64 start = clockwork::tickCount();
        for (int attempt = 0; attempt < 2 && !begun && !wasSilent(start) && prepareWriting(); ++attempt) {
            if (m_follower.beforeBegin)
                m_follower.beforeBegin();
            begun = m_write && m_write->begin();
            m_lastWritten = begun ? clockwork::tickCount() : 0;
        }
        if (!begun && wasSilent(start))
            giveUp();
        if (!begun)
            throw RunTimeError(odbc::Error::ConnectionLost, noConnectionText());
        m_doom.clear();
        m_mark = {};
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
    if (error.isEmpty() && !m_onlyOffline && !writeMark())
        error = m_write->lastError().text;
    if (error.isEmpty() && m_follower.beforeCommit && !m_follower.beforeCommit(m_mark, error) &&
        error.isEmpty())
        error = u"The commit was refused"_s;
    if (!error.isEmpty()) {
        finishRollback();
        throw RunTimeError(-1, error);
    }
    const qint64 start = clockwork::tickCount();
    if (!m_onlyOffline && !m_write->commit())
        settleFailedCommit(wasSilent(start) ? 1 : 3);
    m_depth = 0;
    m_committedMark = m_mark;
    copyTransaction::commit();
    if (m_follower.committed)
        m_follower.committed();
}

// Beside the settings of the device. Comes last: from here on the row is locked, and who asks for it waits
// for the end of the transaction.
bool EDB::writeMark() {
    const TransactionMark &last = m_committedMark;
    m_mark = {program().device.CurrentDeviceId, writerName(), 0};
    // As a rule the row still has the number that this program left there, and nothing has to be read.
    if (last.number > 0 && last.device == m_mark.device && last.writer == m_mark.writer) {
        m_mark.number = last.number + 1;
        const qint64 changed =
            m_write->execute(u"UPDATE z9conf SET Val='%3' WHERE Id_Devi=%1 AND Var=%2 AND Val='%4'"_s.arg(
                sqlText(m_mark.device), sqlText(m_mark.writer), QString::number(m_mark.number),
                QString::number(last.number)));
        if (changed != 0)
            return changed == 1;
    }
    const auto number = m_write->query(
        u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES (%1,%2,'1') ON DUPLICATE KEY UPDATE Val=Val+1 RETURNING Val"_s
            .arg(sqlText(m_mark.device), sqlText(m_mark.writer)));
    if (!number || number->rowCount() != 1)
        return false;
    m_mark.number = number->utf8(0, 0).toLongLong();
    return true;
}

// Returns only when the server has committed all the same. Taking a commit for a failure would make people
// enter everything once more.
void EDB::settleFailedCommit(int mostAttempts) {
    const odbc::Error failure = m_write->lastError();
    std::optional<bool> committed = false;
    if (failure.connectionLost()) {
        m_write.reset();
        m_depth = 0;
        committed.reset();
        for (int attempt = 0; attempt < mostAttempts && !committed; ++attempt) {
            if (attempt > 0)
                QThread::sleep(1);
            m_nextAttempt = 0;
            committed = hasCommitted(m_mark);
        }
    }
    if (committed.value_or(false))
        return;
    if (committed) {
        finishRollback();
        throw RunTimeError(failure.number, failure.text);
    }
    if (m_follower.undecided)
        m_follower.undecided();
    throw RunTimeError(failure.number, VarnekLan::TranslateText(u"SavedOrNotUnknown"_s));
}

std::optional<bool> EDB::hasCommitted(const TransactionMark &mark) {
    // Nobody can tell any more. A message too many only repeats what others know.
    if (m_onlyOffline)
        return true;
    const bool isRow = !mark.addedRow.isEmpty();
    const QString question =
        isRow ? u"SELECT 1 FROM %1 LOCK IN SHARE MODE"_s.arg(mark.addedRow)
              : u"SELECT Val FROM z9conf WHERE Id_Devi=%1 AND Var=%2 LOCK IN SHARE MODE"_s.arg(
                    sqlText(mark.device), sqlText(mark.writer));
    // While the former session is still at it, the row is locked and the question waits.
    const int patience = longestPause + m_timeout;
    for (int waited = 0; waited <= patience && prepareWriting(); waited += std::max(1, m_timeout)) {
        if (const auto row = m_write->query(question))
            return row->rowCount() > 0 && (isRow || row->utf8(0, 0).toLongLong() >= mark.number);
        if (m_write->lastError().native == lockWaitExpired)
            continue;
        m_lastWritten = 0;
        break;
    }
    return {};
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
