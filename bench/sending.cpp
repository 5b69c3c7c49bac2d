// Sending changes of shared data against their bare statements, database and packets both in memory.
#include "bench/measure.h"
#include "comm/VarnekCom.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

namespace {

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

    int number = 0;
    bool good = true;
    const auto send = [&] {
        for (int change = 0; change < changes; ++change)
            good &= VarnekCom::SendChange(u"New TSPR"_s, productionRecord(++number));
    };
    QStringList statements;
    for (int change = 0; change < changes * (rounds + 1); ++change) {
        const QStringList record = productionRecord(++number).text().split(u'\t');
        statements.emplaceBack();
        modCommon::BuildChangeSql(bare, sqlTable(record[0]), record[1], record[2], record[3], false,
                                  statements.last());
    }
    const auto execute = [&] {
        for (int change = 0; change < changes; ++change)
            good &= bare.begin() && bare.execute(statements.takeLast()) == 1 && bare.commit();
    };
    const bool reached = bench::compare("send 1,000 changes", 2, rounds, send, execute);
    if (!good)
        std::puts("A change failed");
    return good && reached ? 0 : 1;
}
