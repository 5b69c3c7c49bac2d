#include "core/db/EDB.h"
#include "core/db/sessionParts.h"
#include "core/db/transactionEnd.h"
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
    if (const QString now = paths::clientPlace(); name.isEmpty() || folder != now) {
        folder = now;
        const QByteArray place = (program + folder).toUtf8();
        const QByteArray digest = QCryptographicHash::hash(place, QCryptographicHash::Sha256).toHex();
        name = u"LastTransaction "_s + QString::fromLatin1(digest.first(12));
    }
    return name;
}

QString newMark(const TransactionMark &mark) {
    return u"z9conf.Val='"_s + QString::number(mark.number) + u'\'';
}

// No row fits when another number than the one before it stands there.
QString formerMark(const TransactionMark &mark) {
    return u"z9conf.Id_Devi="_s + sqlText(mark.device) + u" AND z9conf.Var="_s + sqlText(mark.writer) +
           u" AND z9conf.Val='"_s + QString::number(mark.number - 1) + u'\'';
}

QString markStatement(const TransactionMark &mark) {
    return u"UPDATE z9conf SET "_s + newMark(mark) + u" WHERE "_s + formerMark(mark);
}

// An update writes its mark along, in half the time that a transaction takes; no row is changed when either
// is missing. Empty for other statements.
QString updateWithMark(const QString &statement, const TransactionMark &mark) {
    const qsizetype assignments = statement.indexOf(u" SET "_s);
    if (!statement.startsWith("UPDATE "_L1) || assignments < 0 || statement.startsWith("UPDATE z9conf "_L1))
        return {};
    return u"UPDATE z9conf STRAIGHT_JOIN"_s + statement.sliced(6, assignments - 6) + u" ON "_s +
           formerMark(mark) + u" SET "_s + newMark(mark) + u',' + statement.sliced(assignments + 5);
}

} // namespace

void EDB::BeginTrans() {
    if (m_depth == 0) {
        transactionEnd::begin();
        if (const QString reason = refusalOfChanges(); !reason.isEmpty())
            throw RunTimeError(readOnlyServer, reason);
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
            throw RunTimeError(odbc::Error::ConnectionLost, noConnection().text);
        m_doom = {};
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
    odbc::Error error = m_doom;
    if (!error && !m_onlyOffline && !writeMark()) {
        error = m_write->lastError();
        transactionEnd::note(error);
    }
    if (!error && m_follower.beforeCommit && !m_follower.beforeCommit(m_mark, error.text))
        error = {-1, error.text.isEmpty() ? u"The commit was refused"_s : error.text};
    if (error) {
        finishRollback();
        throw RunTimeError(error.number, error.text);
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
    // As a rule the row still has the number that this program left there, and nothing has to be read.
    if (const auto next = nextMark()) {
        m_mark = *next;
        const qint64 changed = m_write->execute(markStatement(m_mark));
        if (changed != 0)
            return changed == 1;
    }
    m_mark = {program().device.CurrentDeviceId, writerName(), 0};
    const auto number = m_write->query(
        u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES (%1,%2,'1') ON DUPLICATE KEY UPDATE Val=Val+1 RETURNING Val"_s
            .arg(sqlText(m_mark.device), sqlText(m_mark.writer)));
    if (!number || number->rowCount() != 1)
        return false;
    m_mark.number = number->utf8(0, 0).toLongLong();
    return true;
}

std::optional<TransactionMark> EDB::nextMark() const {
    const TransactionMark &last = m_committedMark;
    TransactionMark next{program().device.CurrentDeviceId, writerName(), last.number + 1};
    if (last.number == 0 || last.device != next.device || last.writer != next.writer)
        return {};
    return next;
}

// The mark comes first: as long as the server is at it, the row is locked. After a failure nobody knows which
// number stands there.
qint64 EDB::executeMarked(const QString &statement, const TransactionMark &mark, QString *error) {
    qint64 changed = 0;
    if (const QString update = updateWithMark(statement, mark); !update.isEmpty())
        changed = execute(update, {}, error);
    if (changed == 0)
        changed = execute(u"BEGIN NOT ATOMIC START TRANSACTION;"_s + markStatement(mark) +
                              u";IF ROW_COUNT()=1 THEN "_s + statement +
                              u";COMMIT;ELSE SIGNAL SQLSTATE '45000';END IF;END"_s,
                          {}, error);
    if (changed >= 0) {
        m_committedMark = mark;
        return changed - 1;
    }
    m_committedMark = {};
    if (!m_writeError.connectionLost() && !m_write->rollBack())
        m_lastWritten = 0;
    return changed;
}

// Returns only when the server has committed all the same. Taking a commit for a failure would make people
// enter everything once more.
void EDB::settleFailedCommit(int mostAttempts) {
    const odbc::Error failure = m_write->lastError();
    std::optional<bool> committed = false;
    if (failure.connectionLost()) {
        m_write.reset();
        m_depth = 0;
        m_committedMark = {};
        m_nextAttempt = 0;
        committed = hasCommitted(m_mark, mostAttempts);
    }
    if (committed.value_or(false))
        return;
    if (committed) {
        transactionEnd::note(failure);
        finishRollback();
        throw RunTimeError(failure.number, failure.text);
    }
    if (m_follower.undecided)
        m_follower.undecided();
    throw RunTimeError(failure.number, VarnekLan::TranslateText(u"SavedOrNotUnknown"_s));
}

std::optional<bool> EDB::hasCommitted(const TransactionMark &mark, int attempts) {
    for (;; m_nextAttempt = 0) {
        const std::optional<bool> answer = askFor(mark);
        if (answer || --attempts <= 0)
            return answer;
        QThread::sleep(1);
    }
}

std::optional<bool> EDB::askFor(const TransactionMark &mark) {
    // Nobody can tell any more. A message too many only repeats what others know.
    if (m_onlyOffline)
        return true;
    const bool isRow = !mark.addedRow.isEmpty();
    // A nought before a smaller number leaves its value, but a change that arrives late no longer fits to it.
    const QString question =
        isRow ? u"SELECT 1 FROM %1 LOCK IN SHARE MODE"_s.arg(mark.addedRow)
              : u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES (%1,%2,'0') ON DUPLICATE KEY UPDATE "
                "Val=IF(Val<%3,CONCAT('0',Val),Val) RETURNING Val"_s.arg(
                    sqlText(mark.device), sqlText(mark.writer), QString::number(mark.number));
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
        doom({-1, u"HY000 A part of the transaction was rolled back"_s, u"HY000"_s});
        return;
    }
    finishRollback();
}

// From here on the transaction can only roll back.
void EDB::doom(const odbc::Error &reason) {
    if (!m_doom)
        m_doom = reason;
}

void EDB::RollbackTo(const QString &savepoint) {
    if (!m_doom.endsTransaction())
        m_doom = {};
    QString error;
    if (execute(u"ROLLBACK TO SAVEPOINT "_s + savepoint, {}, &error) < 0)
        throw RunTimeError(m_writeError.number, error);
}

void EDB::finishRollback() {
    copyTransaction::rollBack();
    // A server that can't be told has rolled back by itself.
    if (!m_onlyOffline && m_write && !m_write->rollBack())
        m_lastWritten = 0;
    m_depth = 0;
    m_doom = {};
    if (m_follower.rolledBack)
        m_follower.rolledBack();
}
