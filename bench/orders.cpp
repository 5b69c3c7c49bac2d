// Lists of open orders on 500 machines as planners see them, against reading the bare rows.
#include "bench/measure.h"
#include "core/system/ProgramState.h"
#include "data/order/ScheSet.h"
#include "data/people/Pers.h"
#include "tests/support/ScratchDatabase.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

// Times the list of open orders, loaded for a person who is assigned all 500 machines, against
// reading the rows of z9sche as they are. That person becomes the current one before the first
// list is loaded. Two comparisons use the same database, which grows from 5000 to 20000 orders in
// between, and each side checks that it got them all. The exit code is 0 when nothing was missing
// and both goals are reached.
int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    const ScratchDatabase database;
    database.open();
    database.run(
        u"INSERT INTO z9pers (Id,Roles) VALUES ('ANA',4294967296);"
        "INSERT INTO z9mach (Id,`Order`,`Desc`) SELECT CONCAT('M',seq),seq,'Machine' FROM seq_1_to_500;"
        "INSERT INTO z9pema (Id_Pers,Id_Mach) SELECT 'ANA',Id FROM z9mach;"
        "INSERT INTO z9prod (Id,Desc_en) SELECT CONCAT('P',seq),'Product' FROM seq_1_to_200"_s);
    Pers person;
    bool good = person.LoadById(u"ANA"_s), reached = true;
    SetCurrentPerson(person);

    int orderCount = 0;
    // The calendars of all machines take as long for few orders as for many.
    for (const auto &[name, count, goal] : {std::tuple("list of 5000 open orders", 5000, 12),
                                            std::tuple("list of 20000 open orders", 20000, 6)}) {
        // The second pass adds only 5001 to 20000. O7 goes to M8 with product P8, quantity 7 of 14
        // and status 2. The status runs from 1 to 3, and all three must count as active for the
        // list to be whole. Each link joins an order to the next, so the last one names an order
        // beyond the end.
        database.run(u"INSERT INTO z9sche "
                     "(Id,MachDate,OrderId,Id_Prod,QT,Target,CycleT,CycleQ,Status,Created,DueDate) SELECT "
                     "CONCAT('O',seq),CONCAT('M',1+seq MOD 500,20240101000000+seq),CONCAT('A-',seq),"
                     "CONCAT('P',1+seq MOD 200),seq,2*seq,10,1,1+seq MOD 3,'20240101000000','20240201000000' "
                     "FROM seq_%1_to_%2;"
                     "INSERT INTO z9scsc SELECT CONCAT('O',seq+1),CONCAT('O',seq),1 FROM seq_%1_to_%2"_s.arg(
                         QString::number(orderCount + 1), QString::number(count)));
        orderCount = count;
        reached &= bench::compare(
            name, goal, 9,
            [&] {
                sche::GridRows list;
                ScheSet::Load({.activeOnly = true, .withPredecessors = true}, sche::ColDueDate, list);
                good &= list.sorted().size() == orderCount;
            },
            [&] {
                const auto rows = edb().ConRead()->query(u"SELECT * FROM z9sche ORDER BY MachDate,Id"_s);
                good &= rows && rows->rowCount() == orderCount;
            });
    }
    if (!good)
        std::puts("The list was not whole");
    return good && reached ? 0 : 1;
}
