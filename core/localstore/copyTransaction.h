// Local copies that stay open while several changes are made in them, on a terminal that works off-line. All
// questions of this program see the changes at once; after a power cut in between they are gone.
#pragma once
#include "platform/recordstore.h"

namespace copyTransaction {

// The copy of a table. Nothing when there is none, or when it can't be changed: then there is an error text.
RecordFile *open(const QString &table, QString &error);
bool isOpen(const QString &file);
void commit();
void rollBack();

// While it lives, changes are written together: each one alone waits for the disk. Nothing may wait for the
// user meanwhile.
class Gathering {
public:
    Gathering();
    ~Gathering();
    Gathering(const Gathering &) = delete;
    Gathering &operator=(const Gathering &) = delete;
};
bool isGathering();
// Writes what was gathered; what follows is written at once.
void stopGathering();

} // namespace copyTransaction
