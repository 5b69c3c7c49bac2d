// A planner with all rights in front of the windows, and the orders' plant behind them.
#pragma once
#include "data/people/Pers.h"
#include "tests/data/order/OrderPlant.h"

class PlannerTest : public OrderPlant {
protected:
    PlannerTest() {
        database().run(QStringLiteral("INSERT INTO z9pers (Id,Roles,Lang) VALUES ('ANA',4398046511103,'en');"
                                      "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('L1','M1'),('L1','M10');"
                                      "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('ANA','L1')"));
        logOn();
    }
    static void logOn() {
        Pers ana;
        ana.LoadById(QStringLiteral("ANA"));
        ana.Lines = QStringLiteral("L1");
        ana.Processes = QStringLiteral("M1,M10");
        SetCurrentPerson(ana);
    }
};
