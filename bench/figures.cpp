// How long terminals wait for the central station while it computes the figures of 40 machines, which have
// recorded every quarter of an hour for three months.
#include "bench/measure.h"
#include "platform/clock.h"
#include "station/Indicators.h"
#include "station/Settings.h"
#include "tests/support/ScratchDatabase.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    constexpr double limit = 400; // ms
    const ScratchDatabase database;
    const LocalFolder folder;
    database.open();
    clockwork::freezeAt(QDateTime({2024, 10, 27}, {15, 20}, Qt::UTC));
    database.run(
        u"INSERT INTO z9tius (Id,TUType) VALUES ('PRO',0),('FAI',3);INSERT INTO z9prod (Id) VALUES ('A');"
        "INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('DAY','06:00','18:00');"
        "INSERT INTO z9peri (Id,Min,Id_Shift) VALUES ('MONTH',43200,'DAY'),('YEAR',525600,'DAY');"
        "INSERT INTO z9mach (Id,CycleT,CycleQ) SELECT CONCAT('M',seq),10,1 FROM seq_1_to_40;"
        "INSERT INTO z9macs (Id) SELECT Id FROM z9mach;INSERT INTO z9oees (Id) SELECT Id FROM z9mach;"
        "INSERT INTO z9mtb2 (Id) SELECT Id FROM z9mach;INSERT INTO z9oces (Id) SELECT Id FROM z9mach;"
        "CREATE TEMPORARY TABLE time SELECT seq Quarter,DATE_FORMAT('2024-10-27 15:15' - INTERVAL seq*15 "
        "MINUTE,'%Y%m%d%H%i%s') Stamp FROM seq_1_to_8600;"
        "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) SELECT CONCAT(Id,'-',Quarter),CONCAT(Id,Stamp),'A',90 "
        "FROM z9mach JOIN time;"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) SELECT CONCAT(Id,'-',Quarter),CONCAT(Id,Stamp),"
        "IF(Quarter%8=0,'PRO','FAI'),COALESCE(LAG(Stamp) OVER (PARTITION BY Id ORDER BY Quarter),'') FROM "
        "z9mach "
        "JOIN time WHERE Quarter%4=0"_s);
    settings().read();
    Indicators indicators;
    const auto next = [&](qint64 minutes) {
        clockwork::step(minutes * 60'000);
        indicators.tick(Mach::LoadWithStates());
    };
    bool isReached = bench::within("figures of 40 machines", limit, 10, [&] { next(5); });
    int number = 0;
    isReached &= bench::within("after a new product", limit, 10, [&] {
        database.run(u"INSERT INTO z9prod (Id) VALUES ('NEW%1')"_s.arg(++number));
        next(5);
    });
    isReached &= bench::within("on the next day", 3 * limit, 3, [&] { next(24 * 60); });
    return isReached ? 0 : 1;
}
