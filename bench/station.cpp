// A whole plant on one station: 50 terminals, each with ten changes a second for a minute. Everything has to
// arrive once and in order, and not much later than it was made.
#include "tests/support/Fleet.h"
#include "tests/support/StationProgram.h"

#include <QCoreApplication>
#include <QElapsedTimer>

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    constexpr int terminals = 50, seconds = 60, changesASecond = 10;
    constexpr double goal = 1.25;
    const ScratchDatabase database;
    const LocalFolder folder;
    database.open();
    Fleet fleet(database, terminals);
    const StationProgram station;

    QElapsedTimer time;
    time.start();
    fleet.start(station.port(), {.changes = seconds * changesASecond, .everyMs = 1000 / changesASecond});
    const bool isSent = fleet.waitUntilAllIsSent(3 * seconds);
    const double ratio = double(time.elapsed()) / 1000 / seconds;
    const QStringList faults = fleet.faults();
    std::printf("%-32s %5.2f  goal %.2f  %s  (%d changes, %d terminals with faults)\n",
                "50 terminals for a minute", ratio, goal, ratio <= goal ? "reached" : "MISSED",
                terminals * seconds * changesASecond, int(faults.size()));
    for (const QString &fault : faults)
        std::puts(qPrintable(fault));
    return isSent && faults.isEmpty() && ratio <= goal ? 0 : 1;
}
