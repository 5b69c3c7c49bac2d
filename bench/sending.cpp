// Sending changes of shared data against their bare statements, database and packets both in memory.
#include "bench/measure.h"
#include "comm/VarnekCom.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

namespace {

// Sends 1000 changes a round through VarnekCom against the same kind of change as ready SQL on a
// connection of its own, each in its own transaction. A record function turns a running number
// into a change, and compare feeds both sides from it. It runs once for new rows and once for
// changed ones.
constexpr int changes = 1000;
constexpr int rounds = 9;

ChangeRecord productionRecord(int number) {
    const QString id = u"20240101080000"_s + QString::number(number);
    return ChangeRecord::insert(u"TSPR"_s)
        .key(id)
        .key(u"M1"_s + id)
        .value(u"PN-1"_s)
        .key(u"PRODUCT"_s)
        .value(12.5);
}

// A changed number of a row that is there.
ChangeRecord updateRecord(int number) {
    // Goes round the rows 1 to 1000: number 999 meets row 1000, number 1000 meets row 1. The
    // number is also the new QT, so a row gets another value each time it is met.
    return ChangeRecord::update(u"TSPR"_s)
        .set(u"QT"_s, number)
        .where(u"Id"_s, u"20240101080000"_s + QString::number(number % changes + 1));
}

using Record = ChangeRecord (*)(int number);

bool compare(const char *name, double goal, Record record, odbc::Connection &bare) {
    int number = 0;
    bool good = true;
    const auto send = [&] {
        for (int change = 0; change < changes; ++change)
            good &= VarnekCom::SendChange(u"Change"_s, record(++number));
    };
    QStringList statements;
    // The bare side may run 37 times, once to warm up and up to 36 times counted, so 37000
    // statements are made ahead and building them is not timed. They use up the numbers 1 to
    // 37000; sending goes on from 37001.
    for (int change = 0; change < changes * (bench::longerForMisses * rounds + 1); ++change) {
        const QStringList fields = record(++number).text().split(u'\t');
        statements.emplaceBack();
        modCommon::BuildChangeSql(bare, sqlTable(fields[0]), fields[1], fields[2], fields[3], false,
                                  statements.last());
    }
    const auto execute = [&] {
        for (int change = 0; change < changes; ++change)
            good &= bare.begin() && bare.execute(statements.takeFirst()) == 1 && bare.commit();
    };
    const bool reached = bench::compare(name, goal, rounds, send, execute);
    if (!good)
        std::puts("A change failed");
    return good && reached;
}

} // namespace

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    const ScratchDatabase database;
    const LocalFolder packets;
    database.open();
    program().device.CurrentDeviceId = u"PC1"_s;
    odbc::Connection bare;
    const CompanyState &company = program().company;
    if (!bare.open(databaseTarget(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId)))
        return 2;
    // Has to come before the updates: the warm-up of its bare side inserts the rows 1 to 1000 that
    // they change.
    const bool insertions = compare("send 1,000 new rows", 1.2, productionRecord, bare);
    const bool updates = compare("send 1,000 changed rows", 1.5, updateRecord, bare);
    return insertions && updates ? 0 : 1;
}
