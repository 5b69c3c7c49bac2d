// What the locate window finds among a million productions of 500 machines, against the bare statement.
#include "bench/measure.h"
#include "core/db/EDB.h"
#include "core/db/keyRange.h"
#include "data/record/periodRows.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int machines = 500;
constexpr int rounds = 9;

void fill(const ScratchDatabase &database) {
    database.run(
        u"INSERT INTO z9prod (Id,Desc_en) VALUES ('P','Product');"
        "INSERT INTO z9prof (Id,Var,`Desc`) VALUES ('F','LOT','Lot');"
        "INSERT INTO z9tste (Id,MachDate,Id_Team,`InOut`) SELECT "
        "CONCAT('T',seq),CONCAT('M',seq,'20230601060000'),'A',1 "
        "FROM seq_1_to_%1;"
        "INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN,Qt) SELECT STRAIGHT_JOIN CONCAT('M',m.seq,'-',t.seq),"
        "CONCAT('M',m.seq,DATE_FORMAT('2023-01-01'+INTERVAL t.seq*4 HOUR,'%Y%m%d%H%i%S')),'P',t.seq,1 "
        "FROM seq_1_to_%1 m JOIN seq_1_to_2000 t;"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) SELECT CONCAT('V',Id),Id,'F',CONCAT('L-',PN) FROM z9tspr "
        "WHERE MachDate LIKE 'M7%'"_s.arg(machines));
}

} // namespace

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    const ScratchDatabase database;
    const LocalFolder packets;
    database.open();
    fill(database);
    odbc::Connection &bare = *edb().ConRead();
    const QString from = u"20230601000000"_s, to = u"20230608000000"_s;
    QStringList all;
    for (int number = 1; number <= machines; ++number)
        all << u'M' + QString::number(number);

    bool good = true;
    const auto find = [&](const QStringList &where, const modMain::ProductionFilter &filter, int expected) {
        QStringList rows;
        modMain::LoadProductionRows(
            {.machine = where.join(u','), .from = from, .to = to, .withMachine = true}, filter, rows);
        good &= rows.size() == expected;
    };
    const auto ask = [&](const QStringList &where, const QString &also) {
        good &= bool(bare.query(u"SELECT * FROM z9tspr WHERE "_s + machineRanges(where, from, to) + also));
    };
    bool reached = bench::compare(
        "productions of 500 machines", 2, rounds, [&] { find(all, {}, 42 * machines); },
        [&] { ask(all, {}); });
    reached &= bench::compare(
        "one order on 500 machines", 2, rounds, [&] { find(all, {.orderNumber = u"910"_s}, machines); },
        [&] { ask(all, u" AND LOCATE('910',PN)>0"_s); });
    reached &= bench::compare(
        "productions with one lot", 6, rounds,
        [&] {
            find({u"M7"_s}, {.fields = {{u"LOT"_s, u"910"_s}}}, 1);
        },
        [&] { ask({u"M7"_s}, {}); });
    if (!good)
        std::puts("A question had a wrong answer");
    return reached && good ? 0 : 1;
}
