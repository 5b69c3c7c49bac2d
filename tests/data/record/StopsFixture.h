// Periods of machines on 6 May 2024; it is noon, and person A is logged on.
#pragma once
#include "core/system/ProgramState.h"
#include "data/record/Tstu.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"

class StopsFixture : public DatabaseTest {
protected:
    StopsFixture() {
        program().device.CurrentDeviceId = QStringLiteral("T1");
        program().person.Id = QStringLiteral("A");
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
        database().run(QStringLiteral("INSERT INTO z9tius (Id,TUType,TUClass,MaxTime,Id_TUNext) VALUES "
                                      "('RUN',0,1,0,''),('SET',0,2,0,''),"
                                      "('FAI',3,7,0,''),('IDL',1,8,0,''),('BRK',1,14,30,'PR<'),('CLN',1,6,30,"
                                      "'IDL'),('HOL',4,15,0,'')"));
    }
    ~StopsFixture() override { clockwork::unfreeze(); }

    // A time of day is on that day; with a day in front ("040800") on that day of May.
    static QString stamp(const QString &time) {
        return time.isEmpty()
                   ? QString()
                   : QStringLiteral("202405") +
                         time.rightJustified(6, u' ').replace(QStringLiteral("  "), QStringLiteral("06")) +
                         QStringLiteral("00");
    }
    // Each: machine, start, time usage, end or "-", author (A). The ids are P1, P2, ...
    void add(const QStringList &periods, const QString &table = QStringLiteral("z9tstu")) {
        for (const QString &period : periods) {
            const QStringList f = period.split(u' ');
            const QString end = f[3] == u"-" ? QString() : stamp(f[3]);
            database().run(QStringLiteral("INSERT INTO %1 (Id,MachDate,Id_TU,EndTime,Secs,Id_Author) VALUES "
                                          "('P%2','%3%4','%5','%6',%7,'%8')")
                               .arg(table, QString::number(++m_periods), f[0], stamp(f[1]), f[2], end)
                               .arg(end.isEmpty() ? 0 : VarnekUtiCommon::SecondsBetween(stamp(f[1]), end))
                               .arg(f.value(4, QStringLiteral("A"))));
        }
    }
    // "0800 RUN 1000, 1000 FAI -": in the order of their starts.
    static QString periodsOf(const QString &machine, const QString &table = QStringLiteral("z9tstu")) {
        return database()
            .run(QStringLiteral("SELECT CONCAT_WS(' ',SUBSTR(RIGHT(MachDate,6),1,4),Id_TU,"
                                "IF(EndTime='','-',SUBSTR(RIGHT(EndTime,6),1,4))) FROM %1 WHERE "
                                "LEFT(MachDate,CHAR_LENGTH(MachDate)-14)='%2' ORDER BY MachDate,Id")
                     .arg(table, machine))
            .trimmed()
            .replace(u'\n', QStringLiteral(", "));
    }

private:
    int m_periods = 0;
};
