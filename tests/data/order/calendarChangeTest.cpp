/*
 * Moves the start of a work period through modScheOperations::changeCalendar and checks what that
 * does to two orders on M1, their due dates and the planned check-outs. The test writes orders,
 * calendar and attendance straight to the tables, delays the period and then restores it, so the
 * second result shows that the first change is fully reversed.
 */
#include "data/order/calendarChange.h"
#include "platform/clock.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;

using CalendarChangeTest = OrderPlant;

// A new break delays the first of two orders beyond the start of the second, and is deleted again. Only the
// first one's due date is calculated.
TEST_F(CalendarChangeTest, WhoComesForTheNextOrderStays) {
    clockwork::freezeAt({{2024, 5, 2}, {7, 0}, Qt::UTC});
    add(u"A"_s, u"M120240503080000"_s, u"A-10"_s, Scst::Scheduled);
    add(u"B"_s, u"M120240503120000"_s, u"B-10"_s, Scst::Scheduled);
    database().run(
        u"UPDATE z9sche SET EstiDateTime=IF(Id='A','20240503120000','20240503160000'),DueDateCalc=Id='A',"
        "DueDate='20240503123000';"
        "INSERT INTO z9tius (Id,TUType,TUClass) VALUES ('PRO',0,1);"
        "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime) VALUES "
        "('1','M120240503060000','PRO','20240503100000'),"
        "('2','M120240503100000','PRO','20240503220000');"
        "INSERT INTO z9tspf (Id,MachDate,Id_Pers,`InOut`) VALUES ('1','M120240503080000','EVA',1),"
        "('2','M120240503120000','EVA',0),('3','M120240503120000','EVA',1),('4','M120240503160000','EVA',0),"
        "('5','M120240503080000','BEN',1),('6','M120240503120000','BEN',0)"_s);
    const auto beginsAt = [](const QString &time) {
        EXPECT_TRUE(modScheOperations::changeCalendar(u"M1"_s, [&] {
            database().run(u"UPDATE z9tstf SET MachDate='M120240503%1' WHERE Id='2'"_s.arg(time));
            return true;
        }));
        return database()
            .run(u"SELECT RIGHT(EstiDateTime,6),RIGHT(DueDate,6) FROM z9sche ORDER BY Id;"
                 "SELECT RIGHT(MachDate,6) FROM z9tspf WHERE `InOut`=0 ORDER BY Id"_s)
            .simplified();
    };
    // The hour lost from 10:00 moves A's end from 12:00 to 13:00 and its due date from 12:30 to
    // 13:30, while B keeps 16:00 and 12:30. BEN's check-out follows A to 13:00; EVA's stays at
    // 12:00, when she checks in for B.
    EXPECT_EQ(beginsAt(u"110000"_s), u"130000 133000 160000 123000 120000 160000 130000"_s);
    EXPECT_EQ(beginsAt(u"100000"_s), u"120000 123000 160000 123000 120000 160000 120000"_s);
    clockwork::unfreeze();
}
