// The work orders that a screen shows.
#pragma once
#include "data/order/sche.h"

namespace ScheSet {

QString Properties(); // names of the cells 0 to 42 of a row, joined by tabs

constexpr int AnyStatus = 8;
struct Filter {
    QString machine; // empty: all that the person may see, and orders without a machine
    QString line;    // with the areas in it
    QString orderId; // with its operation or without
    QString from;    // planned start; what is in work counts as present too
    QString to;
    bool activeOnly = false; // scheduled, working or paused
    bool withDrafts = false;
    int status = AnyStatus; // where not only active ones count
    QString search;
    QString linked = {};           // an order that is there whatever its time and status
    QStringList behind = {};       // only what waits for these orders, wherever it is
    bool withPredecessors = false; // those that have not ended, whatever else is asked for
    bool allLines = true;          // else, without a line, only these
    QStringList lines;
    int baseline = 0;
    bool isArchived = false; // only what has gone to history
    bool operator==(const Filter &) const = default;
};
// Adds the rows. A fixed number of queries, however many orders there are. False: they could not be read, and
// the person was told.
bool Load(const Filter &filter, int sortColumn, sche::GridRows &list);

} // namespace ScheSet
