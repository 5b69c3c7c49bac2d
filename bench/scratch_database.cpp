// Making the databases of a test program against as many tables of one column: what the size of the schema
// and our way of creating it add.
#include "bench/measure.h"
#include "tests/support/ScratchDatabase.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    TestServer &server = TestServer::shared();
    const int tables = server.run(u"SHOW TABLES"_s, ScratchDatabase().companySchema()).count(u'\n');
    QString plain = u"CREATE DATABASE plain; USE plain;"_s;
    for (int table = 0; table < tables; ++table)
        plain += u"CREATE TABLE t%1 (Id VARCHAR(50) PRIMARY KEY);"_s.arg(table);
    plain += u"DROP DATABASE plain"_s;
    return bench::compare(
               "create a scratch database", 3, 9, [] { ScratchDatabase(); }, [&] { server.run(plain); })
               ? 0
               : 1;
}
