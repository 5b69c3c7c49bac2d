// Remembers whether the server has ended the latest transaction by itself: because of others' transactions,
// or since the connection broke before the commit. Then nothing of it has happened, and it may go well now.
#pragma once
#include "platform/odbc.h"

namespace transactionEnd {

// EDB tells them.
void begin();
void note(const odbc::Error &error); // whatever it is
// Has it failed for that reason, and not too often? Then a moment passes first: two that have met would
// meet again.
bool mayTryAgain(int attempts);

} // namespace transactionEnd
