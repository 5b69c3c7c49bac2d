// The fields of an order, as when a planner goes through a list, against two bare queries for the same rows;
// and formulas over all of them.
#include "bench/measure.h"
#include "data/fields/fieldCalculations.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

int main(int argc, char **argv) {
    constexpr int fieldCount = 20;
    constexpr int repetitions = 100;
    QCoreApplication app(argc, argv);
    const ScratchDatabase database;
    database.open();
    database.run(
        u"INSERT INTO z9prof (Id,Id2,`Order`,Var) SELECT CONCAT(p.seq,'-',f.seq),CONCAT('P',p.seq),f.seq,"
        "CONCAT('V',f.seq) FROM seq_1_to_500 p JOIN seq_1_to_%1 f;"
        "INSERT INTO z9prfi (Id,MachDate,Id2,Id_Field,Val) SELECT CONCAT(o.seq,'-',f.seq),'M120240101000000',"
        "CONCAT('O',o.seq),CONCAT(o.seq MOD 500 + 1,'-',f.seq),f.seq FROM seq_1_to_5000 o JOIN seq_1_to_%1 f"_s
            .arg(fieldCount));

    QStringList variables;
    for (int i = 1; i <= fieldCount; ++i)
        variables << u'V' + QString::number(i);
    const modFields::Calculation sum{.variables = variables.join(u','),
                                     .formula = u'"' + variables.join(u"\"+\""_s) + u'"'};
    bool good = true;
    const auto readFields = [&](int order) {
        modFields::PrepareOwnerFields(
            {.owner = u'P' + QString::number(order % 500 + 1), .record = u'O' + QString::number(order)});
        good &= modFields::fields().size() == fieldCount && modFields::fields().last().hasValue();
    };
    const auto readBare = [&](int order) {
        const auto definitions = edb().ConRead()->query(
            u"SELECT * FROM z9prof WHERE Id2='P%1' ORDER BY `Order`"_s.arg(order % 500 + 1));
        const auto values = edb().ConRead()->query(
            u"SELECT * FROM z9prfi v JOIN z9prof d ON d.Id=v.Id_Field WHERE v.Id2='O%1'"_s.arg(order));
        good &= definitions && values && values->rowCount() == fieldCount;
    };
    bool reached = bench::compare(
        "fields of 100 orders", 1.5, 9,
        [&] {
            for (int order = 1; order <= repetitions; ++order)
                readFields(order);
        },
        [&] {
            for (int order = 1; order <= repetitions; ++order)
                readBare(order);
        });
    readFields(1);
    reached &= bench::compare(
        "100 formulas over 20 fields", 0.2, 9,
        [&] {
            for (int i = 0; i < repetitions; ++i) {
                modFields::FoundCycle cycle;
                good &= modFields::CalculateFieldValues(sum, cycle) == fieldCount * (fieldCount + 1) / 2;
            }
        },
        [&] {
            for (int order = 1; order <= repetitions; ++order)
                readBare(order);
        });
    if (!good)
        std::puts("A question had no answer");
    return good && reached ? 0 : 1;
}
