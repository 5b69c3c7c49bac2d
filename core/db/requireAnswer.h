// "No row" and "could not ask" are two answers.
#pragma once
#include "core/db/EDB.h"
#include "core/system/RunTimeError.h"

// After a selection or query whose empty answer would permit, delete or be remembered: throws when there was
// no answer at all.
inline void requireAnswer() {
    if (const int error = edb().GetLastError(0); error != EDB::Success)
        throw RunTimeError(error, QStringLiteral("No answer from the database"));
}
