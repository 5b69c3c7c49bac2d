// Reading through the database access class against the bare driver with block fetch.
#include "bench/measure.h"
#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "tests/support/ScratchDatabase.h"

#include <QCoreApplication>
#include <array>
#include <sql.h>
#include <sqlext.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int rows = 100'000;
constexpr std::array columnNames{"MachDate", "Id", "Id_TU", "EndTime", "Secs"};

// The driver as a C program would use it: five columns bound, 256 rows a call.
class BareDriver {
public:
    explicit BareDriver(const odbc::Target &target) {
        SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &m_environment);
        SQLSetEnvAttr(m_environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
        SQLAllocHandle(SQL_HANDLE_DBC, m_environment, &m_connection);
        QByteArray text = u"driver={%1};server=%2;database=%3;uid=%4;pwd=%5;Port=%6;CHARSET=utf8mb4"_s
                              .arg(target.driver, target.server, target.database, target.user,
                                   target.password, QString::number(target.port))
                              .toUtf8();
        SQLDriverConnect(m_connection, nullptr, reinterpret_cast<SQLCHAR *>(text.data()), SQL_NTS, nullptr, 0,
                         nullptr, SQL_DRIVER_NOPROMPT);
    }
    ~BareDriver() {
        SQLDisconnect(m_connection);
        SQLFreeHandle(SQL_HANDLE_DBC, m_connection);
        SQLFreeHandle(SQL_HANDLE_ENV, m_environment);
    }
    BareDriver(const BareDriver &) = delete;
    BareDriver &operator=(const BareDriver &) = delete;

    // The number of characters read, so that both sides can be seen to do the same.
    qint64 read(QByteArray statement) {
        SQLHSTMT handle = SQL_NULL_HSTMT;
        SQLAllocHandle(SQL_HANDLE_STMT, m_connection, &handle);
        SQLExecDirect(handle, reinterpret_cast<SQLCHAR *>(statement.data()), SQL_NTS);
        SQLULEN fetched = 0;
        SQLSetStmtAttr(handle, SQL_ATTR_ROW_ARRAY_SIZE, SQLPOINTER(block), 0);
        SQLSetStmtAttr(handle, SQL_ATTR_ROWS_FETCHED_PTR, &fetched, 0);
        for (size_t i = 0; i < columnNames.size(); ++i)
            SQLBindCol(handle, SQLUSMALLINT(i + 1), SQL_C_CHAR, m_cells[i], width, m_lengths[i]);
        qint64 characters = 0;
        while (SQL_SUCCEEDED(SQLFetch(handle))) {
            for (const auto &lengths : m_lengths) {
                for (SQLULEN row = 0; row < fetched; ++row)
                    characters += lengths[row];
            }
        }
        SQLFreeHandle(SQL_HANDLE_STMT, handle);
        return characters;
    }

private:
    static constexpr int block = 256;
    static constexpr int width = 201;
    SQLHENV m_environment = SQL_NULL_HENV;
    SQLHDBC m_connection = SQL_NULL_HDBC;
    char m_cells[columnNames.size()][block * width];
    SQLLEN m_lengths[columnNames.size()][block];
};

qint64 readSelection(const EdbQuery &query) {
    qint64 characters = 0;
    for (EdbRows row(query); row; row.next()) {
        for (const char *name : columnNames)
            characters += row.text(name).size();
    }
    return characters;
}

} // namespace

int main(int argc, char **argv) {
    QCoreApplication app(argc, argv);
    const ScratchDatabase database;
    database.open();
    database.run(
        u"INSERT INTO z9tstu (MachDate,Id,Id_TU,EndTime,Secs) SELECT CONCAT('M1',20240101000000+seq),"
        "CONCAT(20240101000000+seq,'AABPC1'),'RUN',20240101000060+seq,seq FROM seq_1_to_%1"_s.arg(rows));
    const CompanyState &company = program().company;
    BareDriver driver(databaseTarget(company.CurrentDBIP, company.CurrentDBPort, company.CurrentCompanyId));
    const EdbQuery query{.table = u"TSTU"_s, .fields = u"MachDate,Id,Id_TU,EndTime,Secs"_s};
    const QByteArray statement =
        "SELECT MachDate,Id,Id_TU,EndTime,Secs FROM z9tstu ORDER BY z9tstu.MachDate,z9tstu.Id";
    if (readSelection(query) != driver.read(statement)) {
        std::puts("The two ways of reading differ");
        return 2;
    }
    const bool reached = bench::compare(
        "read 100,000 rows", 1.2, 9, [&] { readSelection(query); }, [&] { driver.read(statement); });
    return reached ? 0 : 1;
}
