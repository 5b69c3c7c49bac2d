// "No row" and "could not ask" are two answers.
#pragma once
#include "core/db/EDB.h"
#include "core/system/RunTimeError.h"

// Was there an answer to the latest selection or query at all?
inline bool wasAnswered() {
    return edb().GetLastError(0) == EDB::Success;
}

// After one whose empty answer would permit, delete or be remembered: throws when there was none.
inline void requireAnswer() {
    if (const int error = edb().GetLastError(0); error != EDB::Success)
        throw RunTimeError(error, QStringLiteral("No answer from the database"));
}

// For who asks several things, also through functions that go on without an answer: has each question had one
// since this began?
class Answers {
public:
    bool areAll() const { return edb().unanswered().count == m_before; }
    void require() const {
        if (!areAll())
            throw RunTimeError(edb().unanswered().error, QStringLiteral("No answer from the database"));
    }

private:
    const qint64 m_before = edb().unanswered().count;
};

// The rows of a complete statement; throws when there was no answer.
inline std::shared_ptr<const odbc::ResultSet> answerTo(const QString &statement,
                                                       const QVariantList &values = {}) {
    auto rows = edb().query(statement, values);
    if (!rows)
        throw RunTimeError(edb().GetLastError(0), QStringLiteral("No answer from the database"));
    return rows;
}
