// Answers the statements that are written for the shared database from record files, one file a table.
#pragma once
#include "platform/odbc.h"

#include <functional>

struct sqlite3;

class RecordDatabase {
public:
    // Says where the file of a table stands; statements name it "z9mach".
    using FindFile = std::function<QString(const QString &table)>;
    explicit RecordDatabase(FindFile findFile);
    ~RecordDatabase();
    RecordDatabase(const RecordDatabase &) = delete;
    RecordDatabase &operator=(const RecordDatabase &) = delete;

    // A SELECT over ten tables at most. It sees what is on the disk at this moment. Nothing comes back on
    // failure: see lastError().
    std::shared_ptr<const odbc::ResultSet> query(const QString &statement, const QVariantList &values = {});
    const odbc::Error &lastError() const { return m_error; }

private:
    struct Table;

    bool attach(const QString &table, const QStringList &needed);
    bool detach(size_t index);
    bool run(const QString &statement, const QString &value = {});
    std::shared_ptr<const odbc::ResultSet> read(const QString &statement, const QVariantList &values);
    bool fail(int number, const QString &text); // false
    bool fail();                                // with what SQLite says

    FindFile m_findFile;
    sqlite3 *m_database = nullptr;
    std::vector<Table> m_tables; // those attached; the one used last stands last
    odbc::Error m_error;
};
