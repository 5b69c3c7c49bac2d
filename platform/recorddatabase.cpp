/*
 * Answers SELECT statements from record files by attaching each file it needs to one in-memory
 * SQLite connection. query() has the statement translated, lets attach() make the named tables
 * reachable as temporary views, and then read() runs the text and gathers the rows. m_tables
 * mirrors what is attached, in order of use, so files stay attached between queries until they are
 * replaced or their place is needed. A failing step leaves its reason in m_error, which query()
 * clears at the start.
 */
#include "platform/recorddatabase.h"

#include "platform/paths.h"
#include "platform/plainDigits.h"
#include "platform/recorddialect.h"
#include "platform/serverfunctions.h"

#include <algorithm>
#include <sqlite3.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int busyTimeout = 3000; // milliseconds that another program may hold a file
constexpr int noSuchTable = 1146; // the server's number

// Type codes of the columns, as the driver gives them.
constexpr int wholeNumber = 4;
constexpr int realNumber = 8;
constexpr int text = 12;

// The declared type comes from the record file: "Long INT" gives wholeNumber and "Single REAL"
// gives realNumber. An expression such as COUNT(*) has no declared type; SQLite then returns null,
// which makes an empty view and so the text code.
int columnType(sqlite3_stmt *statement, int column) {
    const QByteArrayView declared = sqlite3_column_decltype(statement, column);
    return declared.contains("INT") ? wholeNumber : declared.contains("REAL") ? realNumber : text;
}

bool bindValue(sqlite3_stmt *statement, int place, const QVariant &value) {
    switch (value.typeId()) {
    case QMetaType::Bool:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        return sqlite3_bind_int64(statement, place, value.toLongLong()) == SQLITE_OK;
    case QMetaType::Float:
    case QMetaType::Double:
        return sqlite3_bind_double(statement, place, value.toDouble()) == SQLITE_OK;
    default:
        const QByteArray utf8 = value.toString().toUtf8();
        // SQLITE_TRANSIENT makes SQLite copy the bytes, since utf8 is gone before the statement
        // runs.
        return sqlite3_bind_text(statement, place, utf8.constData(), int(utf8.size()), SQLITE_TRANSIENT) ==
               SQLITE_OK;
    }
}

struct Finalizer {
    void operator()(sqlite3_stmt *statement) const { sqlite3_finalize(statement); }
};
using Statement = std::unique_ptr<sqlite3_stmt, Finalizer>;

Statement prepare(sqlite3 *database, const QString &text) {
    const QByteArray utf8 = text.toUtf8();
    sqlite3_stmt *statement = nullptr;
    sqlite3_prepare_v2(database, utf8.constData(), int(utf8.size()), &statement, nullptr);
    return Statement(statement);
}

} // namespace

struct RecordDatabase::Table {
    QString name;
    QString path;
    dev_t device = 0;
    ino_t node = 0;

    // The "of " in front keeps the attached file apart from its view, which bears the plain table
    // name.
    QString schema() const { return u"\"of "_s + name + u'"'; }
    // Another file may have taken the place of the one that is attached.
    bool isSameFile(const Table &other) const {
        // A file renamed into place keeps the path but has another inode, so the path alone is not
        // enough.
        return path == other.path && device == other.device && node == other.node;
    }
};

RecordDatabase::RecordDatabase(FindFile findFile) : m_findFile(std::move(findFile)) {
    // It shares the files with transactions of this program, and sees what they have changed.
    sqlite3_open_v2(":memory:", &m_database,
                    SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_SHAREDCACHE, nullptr);
    sqlite3_busy_timeout(m_database, busyTimeout);
    // Collations and functions belong to a connection, not to a file, so they have to be
    // registered before a statement uses them.
    serverfunctions::addCollation(m_database);
    serverfunctions::addFunctions(m_database);
    run(u"PRAGMA temp_store=MEMORY"_s);
    run(u"PRAGMA read_uncommitted=1"_s);
}

RecordDatabase::~RecordDatabase() {
    sqlite3_close(m_database);
}

bool RecordDatabase::fail(int number, const QString &text) {
    m_error = {number, u"HY000 "_s + text, u"HY000"_s, number};
    return false;
}

bool RecordDatabase::fail() {
    return fail(sqlite3_errcode(m_database), QString::fromUtf8(sqlite3_errmsg(m_database)));
}

bool RecordDatabase::run(const QString &statement, const QString &value) {
    const Statement prepared = prepare(m_database, statement);
    const bool ready = prepared && (value.isEmpty() || bindValue(prepared.get(), 1, value));
    const int result = ready ? sqlite3_step(prepared.get()) : SQLITE_ERROR;
    return result == SQLITE_DONE || result == SQLITE_ROW || fail();
}

bool RecordDatabase::detach(size_t index) {
    const Table table = m_tables[index];
    m_tables.erase(m_tables.begin() + qsizetype(index));
    // The view goes first because it refers to the attached file. IF EXISTS covers a file that was
    // attached but whose view could not be made.
    return run(u"DROP VIEW IF EXISTS temp."_s + table.name) && run(u"DETACH "_s + table.schema());
}

bool RecordDatabase::attach(const QString &name, const QStringList &needed) {
    Table table{name, paths::toOpen(m_findFile(name))};
    struct stat info {};
    if (::stat(QFile::encodeName(table.path).constData(), &info) != 0)
        return fail(noSuchTable, u"No local copy of "_s + name);
    table.device = info.st_dev;
    table.node = info.st_ino;
    const auto known = std::find_if(m_tables.begin(), m_tables.end(),
                                    [&](const Table &attached) { return attached.name == name; });
    if (known != m_tables.end()) {
        if (known->isSameFile(table)) {
            // Moves the entry to the end as the one used last: a, b, c becomes b, c, a when a is
            // asked for.
            std::rotate(known, known + 1, m_tables.end());
            return true;
        }
        if (!detach(size_t(known - m_tables.begin())))
            return false;
    }
    const auto room = size_t(sqlite3_limit(m_database, SQLITE_LIMIT_ATTACHED, -1));
    // Makes room from the front, where the tables unused for longest stand, but spares those that
    // the present statement needs. With a limit of 10 and 10 attached, one detachment leaves 9 and
    // ends the loop.
    for (size_t index = 0; m_tables.size() >= room && index < m_tables.size(); ++index) {
        if (!needed.contains(m_tables[index].name) && !detach(index))
            return false;
    }
    if (!run(u"ATTACH ? AS "_s + table.schema(), table.path))
        return false;
    m_tables.push_back(table);
    // Only a temporary view may refer to a table of another attached file. SQLite also looks into
    // temp first, so the plain table name in a statement finds this view.
    return run(u"CREATE TEMP VIEW "_s + name + u" AS SELECT * FROM "_s + table.schema() + u".records"_s);
}

std::shared_ptr<const odbc::ResultSet> RecordDatabase::query(const QString &statement,
                                                             const QVariantList &values) {
    m_error = {};
    const recorddialect::Selection selection = recorddialect::translated(statement);
    const bool ready = std::all_of(selection.tables.begin(), selection.tables.end(),
                                   [&](const QString &table) { return attach(table, selection.tables); });
    auto result = ready ? read(selection.text, values) : nullptr;
    if (!result)
        qWarning().noquote() << "Not answered from local copies:" << m_error.text;
    return result;
}

std::shared_ptr<const odbc::ResultSet> RecordDatabase::read(const QString &text, const QVariantList &values) {
    const Statement statement = prepare(m_database, text);
    bool good = bool(statement);
    for (int i = 0; good && i < values.size(); ++i)
        good = bindValue(statement.get(), i + 1, values[i]);
    auto result = std::make_shared<odbc::ResultSet>();
    const int columns = good ? sqlite3_column_count(statement.get()) : 0;
    for (int column = 0; column < columns; ++column)
        result->addColumn(QString::fromUtf8(sqlite3_column_name(statement.get(), column)),
                          columnType(statement.get(), column));
    int step = good ? sqlite3_step(statement.get()) : SQLITE_ERROR;
    for (; step == SQLITE_ROW; step = sqlite3_step(statement.get())) {
        for (int column = 0; column < columns; ++column) {
            const int type = sqlite3_column_type(statement.get(), column);
            if (type == SQLITE_NULL) {
                result->addNull();
            } else if (type == SQLITE_FLOAT) {
                const QByteArray digits = plainDigits(sqlite3_column_double(statement.get(), column));
                result->addCell(digits.constData(), size_t(digits.size()));
            } else {
                // The text is fetched before its length: the fetch may convert a number, and only
                // then is the byte count right.
                const auto *bytes =
                    reinterpret_cast<const char *>(sqlite3_column_text(statement.get(), column));
                result->addCell(bytes, size_t(sqlite3_column_bytes(statement.get(), column)));
            }
        }
        ++result->m_rows;
    }
    if (step == SQLITE_DONE)
        return result;
    // Rows read before an error are dropped: a result is handed out whole or not at all.
    fail();
    return nullptr;
}
