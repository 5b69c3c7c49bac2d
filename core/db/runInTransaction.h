// Several changes as one: all of them or none.
#pragma once
#include "core/db/EDB.h"
#include "core/db/transactionEnd.h"
#include "core/system/RunTimeError.h"

// False when a step answers false, or when the server or the message sender refuses; nothing is changed then.
// Only a terminal that works on its own copies keeps the steps that were done.
// The steps run again when the server has ended the transaction because of others, or was lost before the
// commit: what they keep outside must begin anew with them.
template <typename Steps>
bool runInTransaction(const Steps &steps, QString *error = nullptr) {
    for (int attempt = 1;; ++attempt) {
        try {
            DbTransaction transaction;
            if (steps()) {
                transaction.commit();
                return true;
            }
        } catch (const RunTimeError &failure) {
            if (error)
                *error = QString::fromUtf8(failure.what());
        }
        if (!transactionEnd::mayTryAgain(attempt))
            return false;
        if (error)
            error->clear();
    }
}
