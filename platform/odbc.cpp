#include "platform/odbc.h"

#include <QCoreApplication>
#include <algorithm>
#include <atomic>
#include <cstring>
#include <future>
#include <sql.h>
#include <sqlext.h>

using namespace Qt::StringLiterals;

static_assert(sizeof(SQLWCHAR) == sizeof(char16_t), "texts reach the driver as UTF-16");

namespace odbc {

namespace {

// Rows that one call of the driver brings: as many as stay in the processor's cache until they are taken
// over.
constexpr int mostBlockRows = 256;
constexpr int fewestBlockRows = 16;
constexpr size_t blockBytes = 192 * 1024;
// Bytes a cell may have in a block; longer ones are fetched on their own.
constexpr size_t widestBoundCell = 2048;

bool good(SQLRETURN result) {
    return SQL_SUCCEEDED(result);
}

// A text for the driver. It believes of each letter whose code ends with D8 to DB (Ø, Ú, 付) that another one
// belongs to it, and therefore reads on behind the end: blanks stand there, which mean nothing. Nulls would
// end its copy early, and it writes behind that one.
class WideText {
public:
    explicit WideText(const QString &text) : m_text(text), m_length(text.size()) {
        const auto mistaken =
            std::count_if(text.begin(), text.end(), [](QChar c) { return (c.unicode() & 0xFC) == 0xD8; });
        if (mistaken > 0)
            m_text += QString(mistaken, u' ');
    }
    SQLWCHAR *data() const { return reinterpret_cast<SQLWCHAR *>(const_cast<ushort *>(m_text.utf16())); }
    SQLINTEGER length() const { return SQLINTEGER(m_length); }

private:
    QString m_text;
    qsizetype m_length;
};

// In braces where the text would end the value or begin a quoted one.
QString connectionValue(const QString &value) {
    const bool plain = std::none_of(value.begin(), value.end(), [](QChar c) {
        return c == u';' || c == u'{' || c == u'}' || c == u'=' || c.isSpace();
    });
    if (plain)
        return value;
    return u'{' + QString(value).replace(u'}', u"}}"_s) + u'}';
}

// A text that the driver would read only in part leads somewhere else.
bool canConnect(const Target &target) {
    constexpr qsizetype longest = 1024;
    const auto isPlain = [](const QString &text) {
        return text.size() <= longest && std::none_of(text.begin(), text.end(), [](QChar c) {
                   return c.category() == QChar::Other_Control;
               });
    };
    return isPlain(target.driver) && isPlain(target.server) && isPlain(target.database) &&
           isPlain(target.user) && isPlain(target.password);
}

// Which ways to log in a server may ask for: the client library has the usual one, and this folder adds one
// that never shows the password. In the library's own folder one sends it in the clear to whoever asks.
QString safeLogins() {
    return QCoreApplication::applicationDirPath() + u"/logins"_s;
}

// The keys stand in capitals, or a Turkish system doesn't know them: there i is no small I.
QString connectionText(const Target &target) {
    // The client library takes "localhost" for a local socket and ignores the port.
    const QString server =
        target.server.compare(u"localhost"_s, Qt::CaseInsensitive) == 0 ? u"127.0.0.1"_s : target.server;
    QStringList parts{u"DRIVER={"_s + QString(target.driver).replace(u'}', u"}}"_s) + u'}',
                      u"SERVER="_s + connectionValue(server)};
    if (!target.database.isEmpty())
        parts << u"DATABASE="_s + connectionValue(target.database);
    parts << u"UID="_s + connectionValue(target.user) << u"PWD="_s + connectionValue(target.password)
          << u"OPTION=0"_s << u"PORT="_s + QString::number(target.port) << u"CHARSET=utf8mb4"_s
          << u"PLUGIN_DIR="_s + connectionValue(safeLogins())
          << u"CONN_TIMEOUT="_s + QString::number(target.loginTimeout);
    if (target.replyTimeout > 0)
        parts << u"READ_TIMEOUT="_s + QString::number(target.replyTimeout)
              << u"WRITE_TIMEOUT="_s + QString::number(target.replyTimeout);
    return parts.join(u';'); // a last ";" makes the driver refuse the whole text
}

// The server's and the client library's own numbers for "gone".
bool meansLostConnection(const QString &state, int native) {
    static constexpr int lost[] = {1053, 1927, 2002, 2003, 2006, 2013, 2055, 4031};
    return state.startsWith(u"08"_s) || std::find(std::begin(lost), std::end(lost), native) != std::end(lost);
}

Error diagnosis(SQLSMALLINT kind, SQLHANDLE handle) {
    Error error;
    SQLWCHAR state[6] = {};
    SQLWCHAR text[1024] = {};
    SQLINTEGER native = 0;
    SQLSMALLINT length = 0;
    if (!good(SQLGetDiagRecW(kind, handle, 1, state, &native, text, std::size(text), &length))) {
        error.number = -1;
        error.state = u"HY000"_s;
        error.text = u"HY000 Unknown database error"_s;
        return error;
    }
    error.native = native;
    error.state = QString::fromUtf16(reinterpret_cast<char16_t *>(state));
    const bool lost = meansLostConnection(error.state, native);
    if (lost)
        error.state = u"08S01"_s;
    error.number = lost ? Error::ConnectionLost : native ? native : -1;
    error.text = error.state + u' ' + QString::fromUtf16(reinterpret_cast<char16_t *>(text));
    return error;
}

// One column of a block: a buffer a row, filled by the driver.
struct BlockColumn {
    SQLSMALLINT cType = SQL_C_CHAR;
    size_t width = 0;
    // Not set to 0: of a wide column a small answer then touches a few pages only.
    std::unique_ptr<char[]> buffer;
    std::vector<SQLLEN> lengths;

    const char *cell(int row) const { return buffer.get() + size_t(row) * width; }
    // Texts need room for their end mark.
    size_t room() const { return cType == SQL_C_CHAR ? width - 1 : width; }
    bool whole(int row) const {
        return lengths[row] == SQL_NULL_DATA || (lengths[row] >= 0 && size_t(lengths[row]) <= room());
    }
};

bool isBinary(int type) {
    return type == SQL_BINARY || type == SQL_VARBINARY || type == SQL_LONGVARBINARY;
}

// Values that a statement's "?" stand for, kept while it runs.
class Parameters {
public:
    SQLRETURN bind(SQLHSTMT statement, const QVariantList &values) {
        m_texts.resize(size_t(values.size()));
        m_numbers.resize(size_t(values.size()));
        m_reals.resize(size_t(values.size()));
        m_lengths.resize(size_t(values.size()));
        SQLRETURN result = SQL_SUCCESS;
        for (int i = 0; i < values.size() && good(result); ++i)
            result = bindOne(statement, i, values[i]);
        return result;
    }

private:
    SQLRETURN bindOne(SQLHSTMT statement, int i, const QVariant &value) {
        const auto place = SQLUSMALLINT(i + 1);
        SQLLEN &length = m_lengths[i];
        if (value.isNull() && value.typeId() != QMetaType::QString &&
            value.typeId() != QMetaType::QByteArray) {
            length = SQL_NULL_DATA;
            return SQLBindParameter(statement, place, SQL_PARAM_INPUT, SQL_C_CHAR, SQL_VARCHAR, 1, 0, nullptr,
                                    0, &length);
        }
        switch (value.typeId()) {
        case QMetaType::Bool:
        case QMetaType::Int:
        case QMetaType::UInt:
        case QMetaType::LongLong:
        case QMetaType::ULongLong:
            m_numbers[i] = value.toLongLong();
            return SQLBindParameter(statement, place, SQL_PARAM_INPUT, SQL_C_SBIGINT, SQL_BIGINT, 0, 0,
                                    &m_numbers[i], 0, nullptr);
        case QMetaType::Float:
        case QMetaType::Double:
            m_reals[i] = value.toDouble();
            return SQLBindParameter(statement, place, SQL_PARAM_INPUT, SQL_C_DOUBLE, SQL_DOUBLE, 0, 0,
                                    &m_reals[i], 0, nullptr);
        case QMetaType::QByteArray:
            m_texts[i] = value.toByteArray();
            return bindBytes(statement, place, i, SQL_C_BINARY, SQL_LONGVARBINARY);
        default:
            m_texts[i] = value.toString().toUtf8();
            return bindBytes(statement, place, i, SQL_C_CHAR, SQL_VARCHAR);
        }
    }

    SQLRETURN bindBytes(SQLHSTMT statement, SQLUSMALLINT place, int i, SQLSMALLINT cType,
                        SQLSMALLINT sqlType) {
        m_lengths[i] = m_texts[i].size();
        return SQLBindParameter(statement, place, SQL_PARAM_INPUT, cType, sqlType,
                                SQLULEN(std::max<qsizetype>(1, m_texts[i].size())), 0, m_texts[i].data(),
                                m_texts[i].size(), &m_lengths[i]);
    }

    std::vector<QByteArray> m_texts;
    std::vector<qint64> m_numbers;
    std::vector<double> m_reals;
    std::vector<SQLLEN> m_lengths;
};

// The ODBC 3 codes of dates and times as callers store and compare them.
int oldTypeCode(int type) {
    return type >= SQL_TYPE_DATE && type <= SQL_TYPE_TIMESTAMP ? type - SQL_TYPE_DATE + SQL_DATE : type;
}

} // namespace

bool isNumberType(int type) {
    return (type >= SQL_BIT && type <= SQL_BIGINT) || (type >= SQL_NUMERIC && type <= SQL_DOUBLE);
}

// --- Results

ResultSet::ResultSet() {
    static std::atomic<quint64> last = 0;
    m_serial = ++last;
}

void ResultSet::addColumn(const QString &name, int type) {
    const bool first = columnIndex(name) < 0;
    m_columns.push_back({name, type});
    m_keys.push_back({name.toUtf8(), first});
}

int ResultSet::columnIndex(QAnyStringView name) const {
    const int count = columnCount();
    const auto spelled = [&](int column) {
        return name.visit([&](auto view) {
            if constexpr (std::is_same_v<decltype(view), QStringView>)
                return view == QStringView(m_columns[column].name);
            else
                return view.size() == m_keys[column].utf8.size() &&
                       std::memcmp(view.data(), m_keys[column].utf8.constData(), size_t(view.size())) == 0;
        });
    };
    // Rows are read column after column, so the next one is the best guess.
    for (const int guess : {m_lastFound + 1 < count ? m_lastFound + 1 : 0, m_lastFound}) {
        if (guess < count && m_keys[guess].first && spelled(guess))
            return m_lastFound = guess;
    }
    for (int column = 0; column < count; ++column) {
        if (QAnyStringView::compare(name, m_columns[column].name, Qt::CaseInsensitive) == 0)
            return m_lastFound = column;
    }
    return -1;
}

QByteArrayView ResultSet::utf8(int row, int column) const {
    const size_t index = cell(row, column);
    const quint64 begin = index == 0 ? 0 : m_ends[index - 1] & ~nullBit;
    return QByteArrayView(m_bytes.data() + begin, qsizetype((m_ends[index] & ~nullBit) - begin));
}

QStringList ResultSet::texts(int column) const {
    QStringList texts;
    texts.reserve(m_rows);
    for (int row = 0; row < m_rows; ++row)
        texts << text(row, column);
    return texts;
}

// To grow step by step would copy everything again and again.
void ResultSet::reserve(qint64 rows) {
    constexpr double margin = 1.1; // later rows may be longer than the first ones
    if (rows <= m_rows || m_rows == 0)
        return;
    m_ends.reserve(size_t(rows) * m_columns.size());
    m_bytes.reserve(size_t(double(m_bytes.size()) / m_rows * double(rows) * margin));
}

void ResultSet::insertCells(const std::vector<LongCell> &cells) {
    std::vector<char> bytes;
    auto copied = m_bytes.cbegin();
    quint64 added = 0;
    auto next = cells.begin();
    for (size_t i = next->index; i < m_ends.size(); ++i) {
        if (next != cells.end() && next->index == i) {
            const auto place = m_bytes.cbegin() + qptrdiff(m_ends[i]);
            bytes.insert(bytes.end(), copied, place);
            bytes.insert(bytes.end(), next->text.cbegin(), next->text.cend());
            copied = place;
            added += quint64(next->text.size());
            ++next;
        }
        m_ends[i] += added;
    }
    bytes.insert(bytes.end(), copied, m_bytes.cend());
    m_bytes = std::move(bytes);
}

// --- Connections

namespace {

// The driver manager notes where its files are when it first needs them. Threads that begin at the same
// moment could find no driver there, and it remembers such an answer for twenty seconds: the first
// environment is made alone, and stays.
void prepareDriverManager() {
    static std::once_flag prepared;
    std::call_once(prepared, [] {
        static SQLHENV environment = SQL_NULL_HENV;
        SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &environment);
        SQLSetEnvAttr(environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
        SQLCHAR name[256], attributes[1024];
        SQLSMALLINT nameLength, attributesLength;
        for (SQLUSMALLINT next = SQL_FETCH_FIRST;
             good(SQLDrivers(environment, next, name, sizeof name, &nameLength, attributes, sizeof attributes,
                             &attributesLength));)
            next = SQL_FETCH_NEXT;
    });
}

} // namespace

struct Connection::Handles {
    SQLHENV environment = SQL_NULL_HENV;
    SQLHDBC connection = SQL_NULL_HDBC;
    bool open = false;

    Handles() {
        prepareDriverManager();
        SQLAllocHandle(SQL_HANDLE_ENV, SQL_NULL_HANDLE, &environment);
        SQLSetEnvAttr(environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
        SQLAllocHandle(SQL_HANDLE_DBC, environment, &connection);
    }
    ~Handles() {
        if (open)
            SQLDisconnect(connection);
        SQLFreeHandle(SQL_HANDLE_DBC, connection);
        SQLFreeHandle(SQL_HANDLE_ENV, environment);
    }
};

// One statement from its text to its result.
class Connection::Statement {
public:
    explicit Statement(Connection &owner) : m_owner(owner) {
        if (!owner.isOpen()) {
            owner.m_error = {Error::ConnectionLost, u"08S01 Connection not open"_s, u"08S01"_s, 0};
            return;
        }
        if (!good(SQLAllocHandle(SQL_HANDLE_STMT, owner.m_handles->connection, &m_handle))) {
            owner.m_error = diagnosis(SQL_HANDLE_DBC, owner.m_handles->connection);
            m_handle = SQL_NULL_HSTMT;
            return;
        }
        // Braces in texts are the user's, no marks of the driver's own language.
        SQLSetStmtAttr(m_handle, SQL_ATTR_NOSCAN, SQLPOINTER(SQL_NOSCAN_ON), 0);
        // The client keeps the rows, so that long cells can be fetched after the others.
        SQLSetStmtAttr(m_handle, SQL_ATTR_CURSOR_TYPE, SQLPOINTER(SQL_CURSOR_STATIC), 0);
    }
    ~Statement() {
        if (m_handle)
            SQLFreeHandle(SQL_HANDLE_STMT, m_handle);
    }

    bool run(const QString &text, const QVariantList &values) {
        if (!m_handle)
            return false;
        const WideText wide(text);
        // With its values bound before, a statement takes one question, not two. The driver counts on as many
        // as there are places for them.
        if (values.isEmpty() || text.count(u'?') == values.size())
            return accept(m_parameters.bind(m_handle, values)) &&
                   accept(SQLExecDirectW(m_handle, wide.data(), wide.length()));
        return accept(SQLPrepareW(m_handle, wide.data(), wide.length())) &&
               accept(m_parameters.bind(m_handle, values)) && accept(SQLExecute(m_handle));
    }

    qint64 changedRows() {
        SQLLEN rows = 0;
        return accept(SQLRowCount(m_handle, &rows)) ? std::max<qint64>(0, rows) : -1;
    }

    std::shared_ptr<const ResultSet> fetch() {
        auto result = std::make_shared<ResultSet>();
        if (!describe(*result))
            return {};
        if (m_columns.empty())
            return result;
        SQLULEN rows = 0;
        SQLSetStmtAttr(m_handle, SQL_ATTR_ROW_ARRAY_SIZE, SQLPOINTER(intptr_t(m_blockRows)), 0);
        SQLSetStmtAttr(m_handle, SQL_ATTR_ROWS_FETCHED_PTR, &rows, 0);
        SQLLEN allRows = 0; // the client has them already
        SQLRowCount(m_handle, &allRows);
        for (;;) {
            const SQLRETURN fetched = SQLFetch(m_handle);
            if (fetched == SQL_NO_DATA)
                break;
            if (!accept(fetched))
                return {};
            append(*result, int(rows));
            if (result->m_rows == int(rows))
                result->reserve(allRows);
        }
        if (!m_longCells.empty() && !fetchLongCells(*result))
            return {};
        return result;
    }

private:
    // "No data" is the answer to a change that touched no row.
    bool accept(SQLRETURN result) {
        if (good(result) || result == SQL_NO_DATA)
            return true;
        m_owner.m_error = diagnosis(SQL_HANDLE_STMT, m_handle);
        return false;
    }

    bool describe(ResultSet &result) {
        SQLSMALLINT count = 0;
        if (!accept(SQLNumResultCols(m_handle, &count)))
            return false;
        m_columns.resize(size_t(count));
        size_t rowWidth = 0;
        for (int i = 0; i < count; ++i) {
            SQLWCHAR name[256] = {};
            SQLSMALLINT nameLength = 0, type = 0, digits = 0, nullable = 0;
            SQLULEN size = 0;
            if (!accept(SQLDescribeColW(m_handle, SQLUSMALLINT(i + 1), name, std::size(name), &nameLength,
                                        &type, &size, &digits, &nullable)))
                return false;
            result.addColumn(QString::fromUtf16(reinterpret_cast<char16_t *>(name), nameLength), type);
            rowWidth += describeCells(m_columns[size_t(i)], type, size);
        }
        m_blockRows = int(
            std::clamp<size_t>(blockBytes / std::max<size_t>(rowWidth, 1), fewestBlockRows, mostBlockRows));
        for (int i = 0; i < count; ++i) {
            if (!bind(i))
                return false;
        }
        return true;
    }

    static size_t describeCells(BlockColumn &column, int type, SQLULEN characters) {
        column.cType = isBinary(type) ? SQL_C_BINARY : SQL_C_CHAR;
        // A number may need more room for its sign, point and exponent than its digits tell.
        return column.width = std::min<size_t>(widestBoundCell, std::max<size_t>(characters, 8) * 4 + 1);
    }

    bool bind(int index) {
        BlockColumn &column = m_columns[size_t(index)];
        column.buffer = std::make_unique_for_overwrite<char[]>(column.width * size_t(m_blockRows));
        column.lengths.resize(size_t(m_blockRows));
        return accept(SQLBindCol(m_handle, SQLUSMALLINT(index + 1), column.cType, column.buffer.get(),
                                 SQLLEN(column.width), column.lengths.data()));
    }

    void append(ResultSet &result, int rows) {
        for (int row = 0; row < rows; ++row) {
            for (const BlockColumn &column : m_columns) {
                if (column.lengths[row] == SQL_NULL_DATA) {
                    result.addNull();
                } else if (column.whole(row)) {
                    result.addCell(column.cell(row), size_t(column.lengths[row]));
                } else {
                    m_longCells.push_back({result.m_ends.size(), {}});
                    result.addCell(nullptr, 0);
                }
            }
            ++result.m_rows;
        }
    }

    // Cells that did not fit into their block: goes back to each and reads it in parts.
    bool fetchLongCells(ResultSet &result) {
        SQLFreeStmt(m_handle, SQL_UNBIND);
        SQLSetStmtAttr(m_handle, SQL_ATTR_ROW_ARRAY_SIZE, SQLPOINTER(1), 0);
        size_t current = 0;
        for (LongCell &cell : m_longCells) {
            const size_t row = cell.index / m_columns.size() + 1;
            if (row != current && !accept(SQLFetchScroll(m_handle, SQL_FETCH_ABSOLUTE, SQLLEN(row))))
                return false;
            current = row;
            if (!readInParts(cell.index % m_columns.size(), cell.text))
                return false;
        }
        result.insertCells(m_longCells);
        return true;
    }

    bool readInParts(size_t index, QByteArray &text) {
        const SQLSMALLINT cType = m_columns[index].cType;
        std::vector<char> part(1 << 16);
        const size_t room = cType == SQL_C_CHAR ? part.size() - 1 : part.size();
        for (;;) {
            SQLLEN left = 0;
            const SQLRETURN got =
                SQLGetData(m_handle, SQLUSMALLINT(index + 1), cType, part.data(), SQLLEN(part.size()), &left);
            if (got == SQL_NO_DATA)
                return true;
            if (!accept(got))
                return false;
            const bool more = left == SQL_NO_TOTAL || size_t(left) > room;
            text.append(part.data(), qsizetype(more ? room : size_t(left)));
            if (!more)
                return true;
        }
    }

    Connection &m_owner;
    SQLHSTMT m_handle = SQL_NULL_HSTMT;
    Parameters m_parameters;
    std::vector<BlockColumn> m_columns;
    int m_blockRows = mostBlockRows;
    std::vector<LongCell> m_longCells;
};

Connection::Connection() = default;
Connection::~Connection() = default;

namespace {

struct Ahead {
    Target target;
    std::future<std::unique_ptr<Connection>> connection;
};
std::mutex aheadLock;
std::optional<Ahead> ahead;

std::unique_ptr<Connection> takeAhead(const Target &target) {
    std::unique_lock lock(aheadLock);
    if (!ahead || !(ahead->target == target))
        return nullptr;
    auto connection = std::move(ahead->connection);
    ahead.reset();
    lock.unlock();
    return connection.get();
}

} // namespace

ConnectionAhead::ConnectionAhead(const Target &target) {
    const std::scoped_lock lock(aheadLock);
    ahead = Ahead{target, std::async(std::launch::async, [target] {
                      auto connection = std::make_unique<Connection>();
                      connection->connect(target);
                      return connection;
                  })};
}

ConnectionAhead::~ConnectionAhead() {
    const std::scoped_lock lock(aheadLock);
    ahead.reset();
}

bool Connection::open(const Target &target) {
    close();
    const auto made = takeAhead(target);
    if (!made)
        return connect(target);
    m_handles = std::move(made->m_handles);
    m_error = made->m_error;
    return isOpen();
}

bool Connection::connect(const Target &target) {
    m_error = {};
    if (!canConnect(target)) {
        m_error = {-1, u"28000 A character that no server, user or password may have"_s, u"28000"_s, 0};
        return false;
    }
    // Two threads that load the driver at the same moment get in each other's way: whoever failed tries again
    // alone.
    constexpr int mostAttempts = 3;
    static std::mutex loading;
    bool connected = tryToConnect(target);
    for (int attempt = 1; !connected && attempt < mostAttempts && m_error.text.contains("Can't open lib"_L1);
         ++attempt) {
        const std::scoped_lock alone(loading);
        connected = tryToConnect(target);
    }
    return connected;
}

bool Connection::tryToConnect(const Target &target) {
    m_error = {};
    auto handles = std::make_unique<Handles>();
    SQLSetConnectAttr(handles->connection, SQL_ATTR_LOGIN_TIMEOUT, SQLPOINTER(intptr_t(target.loginTimeout)),
                      0);
    const WideText text(connectionText(target));
    if (!good(SQLDriverConnectW(handles->connection, nullptr, text.data(), SQLSMALLINT(text.length()),
                                nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT))) {
        m_error = diagnosis(SQL_HANDLE_DBC, handles->connection);
        return false;
    }
    handles->open = true;
    m_handles = std::move(handles);
    return true;
}

void Connection::close() {
    m_tableColumns.clear();
    m_handles.reset();
}

bool Connection::isOpen() const {
    return m_handles != nullptr;
}

std::shared_ptr<const ResultSet> Connection::query(const QString &statement, const QVariantList &values) {
    m_error = {};
    Statement run(*this);
    return run.run(statement, values) ? run.fetch() : nullptr;
}

qint64 Connection::execute(const QString &statement, const QVariantList &values) {
    m_error = {};
    Statement run(*this);
    return run.run(statement, values) ? run.changedRows() : -1;
}

bool Connection::begin() {
    return execute(u"START TRANSACTION"_s) >= 0;
}

bool Connection::commit() {
    return execute(u"COMMIT"_s) >= 0;
}

bool Connection::rollBack() {
    return execute(u"ROLLBACK"_s) >= 0;
}

void Connection::setLockTimeout(int seconds) {
    execute(u"SET SESSION innodb_lock_wait_timeout="_s + QString::number(std::max(1, seconds)));
}

const std::vector<ColumnInfo> &Connection::columns(const QString &table) {
    static const std::vector<ColumnInfo> none;
    const auto known = m_tableColumns.constFind(table);
    if (known != m_tableColumns.constEnd())
        return *known;
    const QString name = u'`' + QString(table).replace(u'`', u"``"_s) + u'`';
    const auto result = query(u"SELECT * FROM "_s + name + u" LIMIT 0"_s);
    const auto keys = result ? query(u"SHOW KEYS FROM "_s + name + u" WHERE Key_name='PRIMARY'"_s) : nullptr;
    if (!keys)
        return none;
    std::vector<ColumnInfo> columns;
    for (int i = 0; i < result->columnCount(); ++i)
        columns.push_back({result->columnName(i), oldTypeCode(result->columnType(i)), false});
    const int nameColumn = keys->columnIndex("Column_name");
    for (int row = 0; row < keys->rowCount(); ++row) {
        const int column = result->columnIndex(keys->text(row, nameColumn));
        if (column >= 0)
            columns[column].key = true;
    }
    return *m_tableColumns.insert(table, std::move(columns));
}

} // namespace odbc
