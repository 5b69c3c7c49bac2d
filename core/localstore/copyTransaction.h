// Local copies that stay open while several changes are made in them, on a terminal that works off-line. All
// questions of this program see the changes at once; after a power cut in between they are gone.
#pragma once
#include "platform/recordstore.h"

namespace copyTransaction {

// The copy of a table. Nothing when there is none, or when it can't be changed: then there is an error text.
RecordFile *open(const QString &table, QString &error);
bool isOpen(const QString &file);
// The end of a database transaction, or whenever something else is going to happen to the copies.
void commit();
void rollBack();

// While it lives, changes that others made are written together: each one alone waits for the disk.
class Gathering {
public:
    Gathering();
    ~Gathering();
    Gathering(const Gathering &) = delete;
    Gathering &operator=(const Gathering &) = delete;
};
bool isGathering();

} // namespace copyTransaction
