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

// The rows of a complete statement; throws when there was no answer.
inline std::shared_ptr<const odbc::ResultSet> answerTo(const QString &statement,
                                                       const QVariantList &values = {}) {
    auto rows = edb().query(statement, values);
    if (!rows)
        throw RunTimeError(edb().GetLastError(0), QStringLiteral("No answer from the database"));
    return rows;
}
