// Whatever load or fault there is between terminals and the station: no change is lost, doubled or overtaken.
#include "tests/station/FaultyLine.h"
#include "tests/support/Fleet.h"
#include "tests/support/StationProgram.h"

#include <QRandomGenerator>
#include <QTimer>

using namespace Qt::StringLiterals;

class DeliveryTest : public DatabaseTest {};

TEST_F(DeliveryTest, TakesTenChangesASecondFromEachOfFiveTerminals) {
    constexpr int changes = 50;
    Fleet fleet(database(), 5);
    const StationProgram station;
    fleet.start(station.port(), {.changes = changes});
    EXPECT_TRUE(fleet.waitUntilAllIsSent(30));
    for (const auto &terminal : fleet.terminals())
        EXPECT_EQ(terminal->taken().size(), changes);
    EXPECT_EQ(fleet.faults(), QStringList());
}

TEST_F(DeliveryTest, SurvivesBrokenLinesAndKilledPrograms) {
    constexpr int speed = 100;
    constexpr int changes = 300;
    Fleet fleet(database(), 2);
    StationProgram station;
    FaultyLine line(station.port());
    QRandomGenerator random(4711);
    int faults = 0, cuts = 0, untilFault = 3;
    line.disturb = [&](QByteArray &bytes, FaultyLine::Direction) {
        const bool isNearEnd = std::any_of(fleet.terminals().begin(), fleet.terminals().end(),
                                           [](const auto &one) { return one->hasMadeAll(); });
        if (isNearEnd || --untilFault > 0)
            return FaultyLine::Passes;
        untilFault = random.bounded(1, 12);
        enum Fault { CutFrame, Garbage, SilentLine, KillTerminal, KillStation };
        switch (Fault(faults++ % 5)) {
        case CutFrame: // at one byte after the other
            bytes.truncate(++cuts % bytes.size());
            return FaultyLine::BreaksOff;
        case Garbage:
            for (char &byte : bytes)
                byte = char(random.bounded(256));
            break;
        case SilentLine:
            line.hold();
            QTimer::singleShot(30'000 / speed, &line, [&line] { line.release(); });
            break;
        case KillTerminal:
            fleet.terminals()[size_t(random.bounded(2))]->kill();
            break;
        case KillStation:
            QTimer::singleShot(0, &line, [&station] {
                station.kill();
                station.start();
            });
        }
        return FaultyLine::Passes;
    };
    fleet.start(line.port(), {.changes = changes, .everyMs = 20, .speed = speed});
    EXPECT_TRUE(fleet.waitUntilAllIsSent(60));
    EXPECT_GE(faults, 10);
    EXPECT_EQ(fleet.faults(), QStringList());
}
