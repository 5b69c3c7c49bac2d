// After each step of a random day orders, materials and consumption agree with what was recorded, and the
// central station counts the same.
#include "tests/production/RandomDay.h"

class RandomDayTest : public RandomDay {
protected:
    RandomDayTest() : RandomDay(3) {
        rows(u"INSERT INTO z9comd (Id,ConsMin,IO) VALUES ('BOX100-POWER-20240101000000',0.5,0),"
             "('BOX150-POWER-20240101000000',0.25,0)"_s);
    }
    QString faults() const {
        return orderFaults() +
               rows(u"SELECT 'material',r.Id,r.Id_Prod,r.QT,GROUP_CONCAT(t.Id_Prod,t.QT) FROM z9tspr r LEFT "
                    "JOIN z9tsio t ON t.Id2=r.Id WHERE r.MachDate BETWEEN 'PK01%1' AND 'PK019' AND r.Id_Prod "
                    "LIKE 'BOX%' GROUP BY "
                    "r.Id HAVING COUNT(t.Id)<>1 OR MAX(ABS(t.QT-r.QT))>1e-6 OR "
                    "MAX(t.MachDate)<>MAX(r.MachDate) "
                    "OR MAX(t.Id_Prod)<>REPLACE(r.Id_Prod,'BOX','PUMP')"_s.arg(began)) +
               rows(u"SELECT 'power',r.Id,r.Id_Prod,r.QT,SUM(c.Cons) m FROM z9tspr r JOIN z9tsco c ON "
                    "c.Link=CONCAT('TSPR',r.Id) GROUP BY r.Id HAVING "
                    "ABS(m-r.QT*IF(r.Id_Prod='BOX100',0.5,0.25))>1e-4"_s);
    }
};

TEST_F(RandomDayTest, AllSumsAgreeAfterEachStep) {
    QStringList done;
    for (int step = 0; step < 60 && !HasFailure(); ++step) {
        clockwork::step((1 + below(200)) * 1000);
        done << work({QString::number(1 + below(20))});
        EXPECT_EQ(faults() + countedAnew(), QString())
            << done.join(u' ').toStdString() << told.join(u'|').toStdString();
    }
    EXPECT_GT(ownRecords().count(u'\n'), 5);
}
