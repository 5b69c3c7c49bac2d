// How long a terminal waits for the central station, message after message, while 500 machines work.
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"
#include "tests/station/TerminalWire.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"

#include <QCoreApplication>
#include <QElapsedTimer>

using namespace Qt::StringLiterals;

namespace {

// Each machine has recorded every ten minutes for a week.
void fill(const ScratchDatabase &database) {
    // 1000 stamps ten minutes apart reach back 10,000 minutes, just under seven days, and 500
    // machines make 500,000 rows in z9tspr and as many in z9tstu. Number 1 is the newest stamp, so
    // LAG takes the next newer one: state 2 ends when state 1 starts, and state 1 gets an empty
    // EndTime because nothing follows it. Even numbers are PRO, odd ones IDL. The seq_ tables are
    // MariaDB's sequence engine.
    database.run(
        u"INSERT INTO z9devi (Id) VALUES ('T1');INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('IDL',1);"
        "INSERT INTO z9prod (Id) VALUES ('A');INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES "
        "('DAY','06:00','18:00');INSERT INTO z9peri (Id,Min,Id_Shift) VALUES ('WEEK',10080,'DAY');"
        "INSERT INTO z9mach (Id,CycleT,CycleQ) SELECT CONCAT('M',seq),10,1 FROM seq_1_to_500;"
        "INSERT INTO z9macs (Id) SELECT Id FROM z9mach;INSERT INTO z9oees (Id) SELECT Id FROM z9mach;"
        "CREATE TEMPORARY TABLE time SELECT seq Number,DATE_FORMAT('%1' - INTERVAL seq*10 "
        "MINUTE,'%Y%m%d%H%i%s') Stamp FROM seq_1_to_1000;"
        "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) SELECT CONCAT(Id,'-',Number),CONCAT(Id,Stamp),'A',60 "
        "FROM z9mach JOIN time;"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) SELECT CONCAT(Id,'-',Number),CONCAT(Id,Stamp),"
        "IF(Number%2=0,'PRO','IDL'),COALESCE(LAG(Stamp) OVER (PARTITION BY Id ORDER BY Number),'') FROM "
        "z9mach JOIN time"_s.replace(u"%1"_s, VarnekUtiCommon::GetNowStamp()));
}

} // namespace

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    constexpr int seconds = 60, firstSeconds = 30; // in which the station gets to know the machines
    constexpr double goal = 20, longestGoal = 400; // ms
    const ScratchDatabase database;
    const LocalFolder folder;
    database.open();
    // The history is in the tables before the station program starts.
    fill(database);
    const StationProgram station;
    TerminalWire terminal(station.port(), u"T1"_s);

    QElapsedTimer time;
    time.start();
    double sum = 0, longest = 0;
    int messages = 0;
    while (time.elapsed() < 1000 * (firstSeconds + seconds)) {
        const QString stamp = VarnekUtiCommon::GetNowStampMs();
        QElapsedTimer wait;
        wait.start();
        // Counted messages go round the machines: 0 goes to M1, 499 to M500, and 500 % 500 + 1 is
        // M1 again. The first 14 characters of the stamp leave out its milliseconds.
        terminal.direct(stamp, u"CENTRAL"_s, u"[SR]|0|M%1|%2"_s.arg(messages % 500 + 1).arg(stamp.left(14)));
        // From nanoseconds, since elapsed() gives whole milliseconds only.
        const double waited = double(wait.nsecsElapsed()) / 1e6;
        // Asked after the exchange, so a message sent just before the 30 seconds are over and
        // finished after them counts.
        if (time.elapsed() < 1000 * firstSeconds)
            continue;
        ++messages;
        sum += waited;
        longest = std::max(longest, waited);
    }
    // Without a counted message this is 0.0 / 0, which is not a number; the comparison below is
    // then false and the goal counts as missed.
    const double average = sum / messages;
    const bool isReached = average <= goal && longest <= longestGoal;
    // The average is shown as a part of its goal: 5 ms of 20 ms print as 0.25 against 1.00. The
    // longest wait does not enter that ratio but can still miss the goal alone.
    std::printf("%-32s %5.2f  goal %.2f  %s  (%.1f ms, at most %.0f ms of %.0f ms)\n",
                "message beside 500 machines", average / goal, 1.0, isReached ? "reached" : "MISSED", average,
                longest, longestGoal);
    return isReached ? 0 : 1;
}
