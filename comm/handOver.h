// Hands the terminal's copies of shared tables to another terminal or to the central station, and sums up
// what it holds. Periods run from one time stamp until before another; without a start they hold everything.
#pragma once
#include "platform/recordstore.h"

#include <QStringList>
#include <functional>

namespace modMain {

// The tables of an entry of the synchronisation window, in the order of sending; none for an unknown entry.
QStringList SynchronizedTables(int group);

// Sends the tables as messages. The receiver's records of the period are replaced; with clearWhole also those
// of tables that are sent whole. noNotices leaves out start and end; askChecksums ends with a request to
// compare. The user is told what went wrong. It may take long: the caller shows the wait cursor.
void SynchronizeTables(const QString &destination, int group, const QString &from, const QString &to,
                       bool noNotices, bool askChecksums, bool clearWhole);
// The synchronisation window, while it is in front, shows how far the sending is.
extern std::function<void(int sent, int total)> synchronisationProgress;

int CountRecordsInRange(const QString &table, RecordFile &file, const QString &from, const QString &to);

// Sums of shared tables, by which the central station finds out what a terminal lacks
// (handOver_checksums.cpp).

// Recorded data are summed up by time slots.
struct SumSlots {
    int days = 0; // from the beginning on
    int minutes = 0;
};
struct SumField {
    QStringList tables;
    QList<int> sums;
    QString text() const;
};
// The sums of one table, one for each pair of neighbouring stamps.
using TableSums = std::function<QList<int>(const QString &table, const QStringList &stamps)>;
// In the order of the terminal's reply. Throws when there can't be slots of that length.
QList<SumField> SyncSums(const QString &from, const QString &to, const SumSlots &wanted,
                         const TableSums &sumsOf);

// What the central station compares its own tables with: the person, the version, the sums and their total.
QString GetSyncChecksums(const QString &from, const QString &to);
// The message that asks the central station for what differs; it sends everything when the sums are too long
// for a message.
QString UpdateRequest(const QString &from, const QString &to);
// Asks the central station for what a terminal with local copies lacks of the last days. False elsewhere.
bool RequestOfflineUpdate();
// Asks it for all that this terminal should have copies of, however old.
bool RequestAllCopies();

} // namespace modMain
