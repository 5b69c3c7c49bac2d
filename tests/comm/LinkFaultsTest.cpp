// Whatever happens to the terminal, the station or the line between them: no change is lost or doubled.
#include "tests/comm/StationSide.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/TerminalProgram.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

// Lets a real terminal process send changes to a station in this process while the line between
// them is spoiled at every turn. The station hands passing bytes to disturb, which counts them
// down to the next fault and takes the kinds of fault in rotation. Once the terminal has made all
// its changes no new fault begins, so the rest can get through. The test then compares three
// lists: what the terminal noted as taken, what the database holds and what the station received.
class LinkFaultsTest : public DatabaseTest {
protected:
    static constexpr int allChanges = 350;
    static constexpr int speed = 100; // of the terminal's clock: its time-outs take some tenths of a second

    LinkFaultsTest() {
        station.disturb = [this](QByteArray &bytes, StationSide::Direction direction) {
            disturb(bytes, direction);
        };
    }

    void disturb(QByteArray &bytes, StationSide::Direction direction) {
        if (isHolding)
            held.append({std::exchange(bytes, {}), direction});
        // The countdown stands still during a silence. Starting at 3, it lets two calls pass and
        // strikes at the third.
        if (isHolding || terminal.hasMadeAll() || --untilFault > 0)
            return;
        untilFault = random.bounded(1, 15);
        switch (Fault(faults++ % 5)) {
        case CutFrame:
            // The new length is below the old one, so at least the last byte is missing.
            bytes.truncate(random.bounded(bytes.size()));
            return station.breakOff();
        case Garbage:
            if (direction == StationSide::ToTerminal) {
                for (char &byte : bytes)
                    byte = char(random.bounded(256));
            }
            return;
        case SilentLine:
            isHolding = true;
            heldSession = station.session();
            held.append({std::exchange(bytes, {}), direction});
            // 30'000 / 100 makes 300 ms of real time for 30 seconds on the terminal's clock.
            QTimer::singleShot(30'000 / speed, &station, [this] { releaseLine(); });
            return;
        case KillTerminal:
            return terminal.kill();
        case KillStation:
            station.breakOff();
            station.stopListening();
            QTimer::singleShot(random.bounded(30'000) / speed, &station, [this] { station.listenAgain(); });
        }
    }
    // What was sent arrives in the end, unless the connection was given up.
    void releaseLine() {
        isHolding = false;
        for (const auto &[bytes, direction] : std::exchange(held, {})) {
            // Bytes of a session that has ended are dropped here, as they would be with a closed
            // connection.
            if (station.session() == heldSession)
                direction == StationSide::ToStation ? station.take(bytes) : station.sendBytes(bytes);
        }
    }

    enum Fault { CutFrame, Garbage, SilentLine, KillTerminal, KillStation };
    int faults = 0;
    int untilFault = 3;
    QRandomGenerator random{4711};
    bool isHolding = false;
    int heldSession = 0;
    QList<std::pair<QByteArray, StationSide::Direction>> held;

    // The station has to be declared before the terminal, which needs its port when it is
    // constructed.
    StationSide station;
    TerminalProgram terminal{
        u"T01"_s, station.port(), {.changes = allChanges, .everyMs = 20, .speed = speed}};
};

TEST_F(LinkFaultsTest, EveryChangeArrivesOnceAndInOrder) {
    QTimer patience;
    patience.setSingleShot(true);
    patience.start(100'000);
    // The time-out of patience is itself an event, so the wait cannot block for good when nothing
    // else happens.
    while (!terminal.isDone() && patience.isActive())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // Fifteen faults are three full rounds of the five kinds.
    EXPECT_GE(faults, 15);

    // An exchange that broke off is repeated; a repeated message is the same in everything.
    QStringList arrived = station.received().filter(u"/New Unit T01-"_s);
    arrived.removeDuplicates();
    QList<int> numbers;
    for (const QString &message : arrived)
        numbers.append(message.section(u'/', 2, 2).right(6).toInt());
    EXPECT_TRUE(std::is_sorted(numbers.begin(), numbers.end()));
    // Exact repeats are gone by now, so two equal numbers side by side are two different texts for
    // one change.
    EXPECT_EQ(std::adjacent_find(numbers.begin(), numbers.end()), numbers.end()) << "one came in two forms";

    const QString rows = database().run(u"SELECT `Order` FROM z9unit ORDER BY `Order`"_s);
    QList<int> stored;
    for (const QString &row : rows.split(u'\n', Qt::SkipEmptyParts))
        stored.append(row.toInt());
    const QList<int> &taken = terminal.taken();
    // Each start of the terminal may cost two changes that it did not note as taken: with 10
    // starts, 330 are enough.
    EXPECT_GE(taken.size(), allChanges - 2 * terminal.starts());
    // std::includes needs both ranges sorted, so this also relies on taken being in rising order.
    EXPECT_TRUE(std::includes(stored.begin(), stored.end(), taken.begin(), taken.end()));
    EXPECT_TRUE(std::includes(numbers.begin(), numbers.end(), stored.begin(), stored.end()));
}
