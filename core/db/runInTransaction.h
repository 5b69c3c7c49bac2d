// Several changes as one: all of them or none.
#pragma once
#include "core/db/EDB.h"
#include "core/system/RunTimeError.h"

// False when a step answers false, or when the server or the message sender refuses; nothing is changed then.
// Only a terminal that works on its own copies keeps the steps that were done.
template <typename Steps>
bool runInTransaction(const Steps &steps, QString *error = nullptr) {
    try {
        DbTransaction transaction;
        if (!steps())
            return false;
        transaction.commit();
        return true;
    } catch (const RunTimeError &failure) {
        if (error)
            *error = QString::fromUtf8(failure.what());
        return false;
    }
}
