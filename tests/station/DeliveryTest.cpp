// Whatever load or fault there is between terminals and the station: no change is lost, doubled or overtaken.
#include "tests/station/FaultyLine.h"
#include "tests/station/StationProgram.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/TerminalProgram.h"

#include <QRandomGenerator>
#include <QTimer>

using namespace Qt::StringLiterals;

class DeliveryTest : public DatabaseTest {
protected:
    // COPY never connects: everything that the station passes on to it stays in its queue, in order.
    void addTerminals(int count) {
        database().run(u"INSERT INTO z9devi (Id,KI) VALUES ('COPY',1)"_s);
        for (int number = 0; number < count; ++number) {
            names << u"T%1"_s.arg(number);
            database().run(u"INSERT INTO z9devi (Id) VALUES ('%1')"_s.arg(names.last()));
        }
    }
    void start(int port, const TerminalProgram::Work &work) {
        for (const QString &name : names)
            terminals.push_back(std::make_unique<TerminalProgram>(name, port, work));
    }
    bool waitUntilAllIsSent(int seconds) {
        QTimer patience;
        patience.setSingleShot(true);
        patience.start(seconds * 1000);
        const auto isDone = [](const auto &terminal) { return terminal->isDone(); };
        while (!std::all_of(terminals.begin(), terminals.end(), isDone) && patience.isActive())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        return patience.isActive();
    }
    void expectEverythingOnceAndInOrder() {
        const auto rows = [](const QString &question) {
            return database().run(question).split(u'\n', Qt::SkipEmptyParts);
        };
        for (size_t i = 0; i < terminals.size(); ++i) {
            const QStringList stored =
                rows(u"SELECT Id FROM z9unit WHERE Id LIKE '%1-%' ORDER BY Id"_s.arg(names[i]));
            const QStringList passedOn =
                rows(u"SELECT SUBSTR(Content,10) FROM z9sybu WHERE `To`='COPY' AND Content "
                     "LIKE 'New Unit %1-%' ORDER BY Id"_s.arg(names[i]));
            EXPECT_GE(stored.size(), terminals[i]->taken().size());
            const auto wrong = std::adjacent_find(passedOn.begin(), passedOn.end(), std::greater_equal<>());
            EXPECT_EQ(wrong, passedOn.end()) << wrong->toStdString() << " came too late or twice";
            // A terminal that dies while it writes a change may leave the message alone.
            EXPECT_TRUE(std::includes(passedOn.begin(), passedOn.end(), stored.begin(), stored.end()));
            EXPECT_LT(passedOn.size() - stored.size(), terminals[i]->starts());
        }
    }

    QStringList names;
    std::vector<std::unique_ptr<TerminalProgram>> terminals;
};

TEST_F(DeliveryTest, TakesTenChangesASecondFromEachOfFiveTerminals) {
    constexpr int changes = 50;
    addTerminals(5);
    const StationProgram station;
    start(station.port(), {.changes = changes});
    EXPECT_TRUE(waitUntilAllIsSent(30));
    for (const auto &terminal : terminals)
        EXPECT_EQ(terminal->taken().size(), changes);
    expectEverythingOnceAndInOrder();
}

TEST_F(DeliveryTest, SurvivesBrokenLinesAndKilledPrograms) {
    constexpr int speed = 100;
    constexpr int changes = 300;
    addTerminals(2);
    StationProgram station;
    FaultyLine line(station.port());
    QRandomGenerator random(4711);
    int faults = 0, cuts = 0, untilFault = 3;
    line.disturb = [&](QByteArray &bytes, FaultyLine::Direction) {
        const bool isNearEnd = std::any_of(terminals.begin(), terminals.end(),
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
            terminals[size_t(random.bounded(2))]->kill();
            break;
        case KillStation:
            QTimer::singleShot(0, &line, [&station] {
                station.kill();
                station.start();
            });
        }
        return FaultyLine::Passes;
    };
    start(line.port(), {.changes = changes, .everyMs = 20, .speed = speed});
    EXPECT_TRUE(waitUntilAllIsSent(60));
    EXPECT_GE(faults, 10);
    expectEverythingOnceAndInOrder();
}
