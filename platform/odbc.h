// A thin layer over unixODBC. Every result is read whole into memory by block fetch, so that callers walk
// in any direction, ask further questions while one result is open, and go on after a reconnect.
#pragma once
#include <QByteArray>
#include <QHash>
#include <QString>
#include <QVariant>
#include <memory>
#include <optional>
#include <vector>

class RecordDatabase;

namespace odbc {

// Where and as whom to connect. An empty database connects to none.
struct Target {
    QString driver;
    QString server;
    int port = 0;
    QString database;
    QString user;
    QString password;
    int loginTimeout = 5; // seconds
    int replyTimeout = 0; // seconds of silence after which the server counts as lost; 0: wait on

    bool operator==(const Target &) const = default;
};

struct Error {
    int number = 0; // 0: none; 40002: the connection is lost; else the server's own number
    QString text;   // begins with the SQLSTATE: "08S01 ..." link lost, "23000 ..." constraint
    QString state;
    int native = 0; // the server's own number; 1062: duplicate key

    explicit operator bool() const { return number != 0; }
    bool connectionLost() const { return number == ConnectionLost; }
    bool duplicateKey() const { return native == 1062; }
    bool signalled() const { return native == 1644; } // by the statement itself
    // Two transactions waited for each other's rows, and the server has ended this one.
    bool deadlock() const { return native == 1213; }
    // The server has rolled back by itself.
    bool endsTransaction() const { return connectionLost() || deadlock(); }

    static constexpr int ConnectionLost = 40002;
};

// A cell that is fetched after the others because of its length.
struct LongCell {
    size_t index; // counted row after row
    QByteArray text;
};

// A result in memory. Cells are UTF-8 texts as the server wrote them, one after the other.
class ResultSet {
public:
    ResultSet();
    // A number that no other result of this run has: readers keep column positions by it.
    quint64 serial() const { return m_serial; }

    struct Column {
        QString name;
        int type = 0; // ODBC type code
    };

    int rowCount() const { return m_rows; }
    int columnCount() const { return int(m_columns.size()); }
    const QString &columnName(int column) const { return m_columns[column].name; }
    int columnType(int column) const { return m_columns[column].type; }
    // Without regard to case; -1 when there is none.
    int columnIndex(QAnyStringView name) const;

    bool isNull(int row, int column) const { return m_ends[cell(row, column)] & nullBit; }
    QByteArrayView utf8(int row, int column) const;
    QString text(int row, int column) const { return QString::fromUtf8(utf8(row, column)); }
    QStringList texts(int column) const; // of all rows

private:
    friend class Connection;
    friend class ::RecordDatabase;
    static constexpr quint64 nullBit = quint64(1) << 63;
    struct Key {
        QByteArray utf8;
        bool first; // no column before it has the same name
    };
    void addColumn(const QString &name, int type);
    void addCell(const char *bytes, size_t length) {
        m_bytes.insert(m_bytes.end(), bytes, bytes + length);
        m_ends.push_back(m_bytes.size());
    }
    void addNull() { m_ends.push_back(m_bytes.size() | nullBit); }
    void reserve(qint64 rows); // once some are there
    void insertCells(const std::vector<LongCell> &cells);
    size_t cell(int row, int column) const { return size_t(row) * m_columns.size() + size_t(column); }

    quint64 m_serial;
    std::vector<Column> m_columns;
    std::vector<Key> m_keys;
    mutable int m_lastFound = 0;
    int m_rows = 0;
    std::vector<char> m_bytes;   // all cells, row after row
    std::vector<quint64> m_ends; // where each cell ends in m_bytes; the top bit marks a null
};

// Do columns of that ODBC type hold numbers?
bool isNumberType(int type);

struct ColumnInfo {
    QString name;
    int type = 0; // ODBC 2 type code: dates and times are 9, 10, 11
    bool key = false;
};

class Connection;

// Begins to connect while the program is busy with other things. The first Connection that opens the same
// target meanwhile gets what came of it.
class ConnectionAhead {
public:
    explicit ConnectionAhead(const Target &target);
    ~ConnectionAhead();
    ConnectionAhead(const ConnectionAhead &) = delete;
    ConnectionAhead &operator=(const ConnectionAhead &) = delete;
};

class Connection {
public:
    Connection();
    ~Connection();
    Connection(const Connection &) = delete;
    Connection &operator=(const Connection &) = delete;

    bool open(const Target &target);
    void close();
    bool isOpen() const;

    // Bound values stand for the "?" of the statement. Nothing comes back on failure: see lastError().
    std::shared_ptr<const ResultSet> query(const QString &statement, const QVariantList &values = {});
    // Rows changed, or -1 on failure.
    qint64 execute(const QString &statement, const QVariantList &values = {});

    bool begin();
    bool commit();
    bool rollBack();

    void setLockTimeout(int seconds); // how long a statement waits for rows that others hold
    // In physical order; empty when there is no such table. Asked once a connection.
    const std::vector<ColumnInfo> &columns(const QString &table);
    const Error &lastError() const { return m_error; }

private:
    struct Handles;
    class Statement;
    bool connect(const Target &target);
    bool tryToConnect(const Target &target);
    friend class ConnectionAhead;
    std::unique_ptr<Handles> m_handles;
    QHash<QString, std::vector<ColumnInfo>> m_tableColumns;
    Error m_error;
};

} // namespace odbc
