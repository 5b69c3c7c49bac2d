// Whatever load or fault there is between terminals and the station: no change is lost, doubled or overtaken.
#include "platform/recordstore.h"
#include "tests/station/FaultyLine.h"
#include "tests/support/Fleet.h"
#include "tests/support/StationProgram.h"
#include "tests/support/waitUntil.h"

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

TEST_F(DeliveryTest, SurvivesBrokenLinesKilledProgramsAndClocksSetBack) {
    constexpr int speed = 100;
    constexpr int changes = 300;
    Fleet fleet(database(), 2);
    StationProgram station;
    FaultyLine line(station.port());
    // The fixed seed draws the same numbers in each run, but timing still decides which bytes they
    // meet.
    QRandomGenerator random(4711);
    int faults = 0, cuts = 0, untilFault = 3;
    line.disturb = [&](QByteArray &bytes, FaultyLine::Direction) {
        // Faults end as soon as one terminal has made all its changes, so that what is still
        // waiting can get through before the time limit.
        const bool isNearEnd = std::any_of(fleet.terminals().begin(), fleet.terminals().end(),
                                           [](const auto &one) { return one->hasMadeAll(); });
        if (isNearEnd || --untilFault > 0)
            return FaultyLine::Passes;
        // The bounds give 1 to 11. With 1 the very next bytes are hit, with 11 ten pieces pass
        // first.
        untilFault = random.bounded(1, 12);
        enum Fault { CutFrame, Garbage, SilentLine, KillTerminal, KillStation };
        // The kinds take turns instead of being drawn, so the ten faults demanded at the end mean
        // at least two of each kind.
        switch (Fault(faults++ % 5)) {
        case CutFrame: // at one byte after the other
            // The first cut leaves one byte, the second two, and so on. For 40 bytes the 40th cut
            // leaves none.
            bytes.truncate(++cuts % bytes.size());
            return FaultyLine::BreaksOff;
        case Garbage:
            for (char &byte : bytes)
                byte = char(random.bounded(256));
            break;
        case SilentLine:
            line.hold();
            // 30 seconds divided by the speed of 100 make 300 ms of silence.
            QTimer::singleShot(30'000 / speed, &line, [&line] { line.release(); });
            break;
        case KillTerminal:
            fleet.terminals()[size_t(random.bounded(2))]->kill();
            break;
        case KillStation:
            // The restart waits for the event loop, so that the station isn't replaced while this
            // callback is still handling its bytes.
            QTimer::singleShot(0, &line, [&station] {
                station.kill();
                station.start();
            });
        }
        return FaultyLine::Passes;
    };
    // The terminals get the port of the line, not of the station, so that their traffic runs
    // through disturb.
    fleet.start(line.port(), {.changes = changes, .everyMs = 20, .speed = speed, .setbackSeconds = 3600});
    EXPECT_TRUE(fleet.waitUntilAllIsSent(60));
    EXPECT_GE(faults, 10);
    EXPECT_EQ(fleet.faults(), QStringList());
}

// Terminals on copies are killed while they write and while the station hands them whole tables.
TEST_F(DeliveryTest, CopiesAreAlwaysWholeAndEndAsTheDatabase) {
    constexpr int machines = 60;
    Fleet fleet(database(), 2);
    // The machines must be there before the terminals start, because a copy is judged by their
    // number, 60. arg() fills in only %1 and leaves the percent sign in 'T0%' alone.
    database().run(
        u"UPDATE z9devi SET KI=1 WHERE Id LIKE 'T0%';"
        "INSERT INTO z9mach (Id,`Order`) SELECT CONCAT('M',seq),seq FROM seq_1_to_%1"_s.arg(machines));
    const StationProgram station;
    fleet.start(station.port(), {.changes = 120, .everyMs = 20, .speed = 20, .onCopies = true});

    const auto fileOf = [](const TerminalProgram &terminal, const QString &table) {
        return terminal.folder() + u"/PDBS/Z9%1.pdb"_s.arg(table);
    };
    // A file that cannot be opened gives an empty list, which counts as a hole when machines are
    // looked at. Rows are sorted because only their content matters, not their place in the file.
    const auto copyOf = [&](const TerminalProgram &terminal, const QString &table) {
        QStringList rows;
        RecordFile file;
        if (file.open(fileOf(terminal, table), RecordFile::Read)) {
            for (file.first(); !file.atEnd(); file.next())
                rows << file.text(0) + u'\t' + file.text(1);
        }
        rows.sort();
        return rows;
    };
    QRandomGenerator random(4711);
    int rounds = 0, kills = 0, looks = 0, holes = 0;
    QTimer trouble;
    QObject::connect(&trouble, &QTimer::timeout, [&] {
        TerminalProgram &terminal = *fleet.terminals()[size_t(random.bounded(2))];
        // Before the first copy has arrived there is no file, and that is no hole.
        if (QFile::exists(fileOf(terminal, u"Mach"_s))) {
            ++looks;
            holes += copyOf(terminal, u"Mach"_s).size() != machines;
        }
        if (terminal.hasMadeAll())
            return;
        const int group = random.bounded(2) == 0 ? 5 : 14; // machines, units
        // A new order for whole tables goes out only while fewer than 50 rows other than 'COPY'
        // wait, so the backlog stays bounded. The condition also holds while looks is still 0.
        if (looks % 25 == 0 &&
            database().run(u"SELECT COUNT(*) FROM z9sybu WHERE `To`<>'COPY'"_s).toInt() < 50)
            database().run(u"INSERT INTO z9msgs (Id_Dest,Subject) VALUES "
                           "('CENTRAL','[SW]|T00,T01|%1|19000101|29990101|0|0|1')"_s.arg(group));
        // At 50 ms a round, a kill comes about every 300 ms.
        if (++rounds % 6 == 0) {
            terminal.kill();
            ++kills;
        }
    });
    trouble.start(50);
    EXPECT_TRUE(fleet.waitUntilAllIsSent(60));
    // No kill may fall into the comparison below.
    trouble.stop();
    EXPECT_GE(kills, 5);
    // Without enough looks, zero holes would prove nothing.
    EXPECT_GE(looks, 20);
    EXPECT_EQ(holes, 0) << "of " << looks;
    EXPECT_EQ(fleet.faults(), QStringList());

    // The expected rows are read only after the queue has drained, as waiting entries could still
    // change the table.
    EXPECT_TRUE(waitUntil(
        [] { return database().run(u"SELECT 1 FROM z9sybu WHERE `To`<>'COPY' LIMIT 1"_s).isEmpty(); }));
    QStringList expected =
        database().run(u"SELECT Id,`Order` FROM z9unit"_s).split(u'\n', Qt::SkipEmptyParts);
    expected.sort();
    for (const auto &terminal : fleet.terminals()) {
        // The result is dropped on purpose: the check below reads the copy once more and shows
        // both lists if they differ.
        waitUntil([&] { return copyOf(*terminal, u"Unit"_s) == expected; }, 5000);
        EXPECT_EQ(copyOf(*terminal, u"Unit"_s), expected);
    }
}
