/*
 * Keeps records in SQLite files with one table, "records", and offers a cursor, changes,
 * transactions and the replacement of whole files. open() checks the file's mark and loads the
 * columns and sort order from which later methods build their statements. select() sets the
 * cursor, and text(), update() and remove() work on its current record while m_onRecord holds.
 * Changes to records go mostly through writeRecord() or evaluate(), which bind values by the type
 * of the column. The connection and its kept statements live in Handles and end with close().
 */
#include "platform/recordstore.h"

#include "platform/paths.h"
#include "platform/plainDigits.h"
#include "platform/serverfunctions.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// The header of every record file names its type and its creator at these places.
constexpr int typeMark = 0x44415441; // "DATA", byte 60: the number that SQLite leaves to its users
constexpr int creatorPlace = 64;     // SQLite only asks whether this number is 0
constexpr char creatorMark[] = "DTpo";

struct TypeName {
    const char *name;
    const char *declaration; // the first word is the name; the whole makes SQLite store the right kind
    bool text;
};
// INT, REAL and TEXT decide the affinity of the column in SQLite. readColumns() takes the first
// word back out of the file, so it must stay equal to the name.
constexpr TypeName typeNames[] = {
    {"String", "String TEXT COLLATE GENERAL_CI NOT NULL DEFAULT ''", true},
    {"Date", "Date TEXT COLLATE GENERAL_CI NOT NULL DEFAULT ''", true},
    {"Long", "Long INT NOT NULL DEFAULT 0", false},
    {"Integer", "Integer INT NOT NULL DEFAULT 0", false},
    {"Byte", "Byte INT NOT NULL DEFAULT 0", false},
    {"Single", "Single REAL NOT NULL DEFAULT 0", false},
    {"Double", "Double REAL NOT NULL DEFAULT 0", false},
};

const TypeName *findType(QStringView name) {
    for (const TypeName &type : typeNames) {
        if (name.compare(QLatin1String(type.name), Qt::CaseInsensitive) == 0)
            return &type;
    }
    return nullptr;
}

QString quoted(const QString &name) {
    return u'"' + QString(name).replace(u'"', u"\"\""_s) + u'"';
}

// The statement that makes the one table; empty when the schema names an unknown type.
QString tableStatement(const QString &schema) {
    QStringList columns;
    for (const QString &column : schema.split(u',')) {
        const QString trimmed = column.trimmed();
        // The last blank divides the name from the type, so a name may hold blanks: "Serial No
        // Long" is the column "Serial No" of type Long. A comma always ends a column.
        const qsizetype blank = trimmed.lastIndexOf(u' ');
        const TypeName *type = findType(QStringView(trimmed).mid(blank + 1));
        if (blank < 1 || !type)
            return {};
        columns << quoted(trimmed.left(blank)) + u' ' + QLatin1String(type->declaration);
    }
    return u"CREATE TABLE records ("_s + columns.join(u',') + u')';
}

bool bindText(sqlite3_stmt *statement, int place, const QString &text) {
    const QByteArray utf8 = text.toUtf8();
    return sqlite3_bind_text(statement, place, utf8.constData(), int(utf8.size()), SQLITE_TRANSIENT) ==
           SQLITE_OK;
}

// False when the text is no value of the column's type.
bool bindValue(sqlite3_stmt *statement, int place, const RecordFile::Column &column, const QString &text) {
    if (column.isText())
        return bindText(statement, place, text);
    // An empty text means 0, since the number columns do not admit NULL.
    if (text.isEmpty())
        return sqlite3_bind_int64(statement, place, 0) == SQLITE_OK;
    bool good = false;
    // Whole numbers are tried first because a double holds integers exactly only up to 2^53.
    const qint64 whole = text.toLongLong(&good);
    if (good)
        return sqlite3_bind_int64(statement, place, whole) == SQLITE_OK;
    // A comma is taken for a decimal point too: "2,5" gives 2.5. "1.234,5" ends up with two points
    // and is refused, as are inf and nan.
    double number = QString(text).replace(u',', u'.').toDouble(&good);
    if (!good || !std::isfinite(number))
        return false;
    // A Single is rounded to the precision of a float before it is stored. For the whole-number
    // columns the default rounding takes ties to the even side, so 2.5 becomes 2 and 3.5 becomes
    // 4.
    if (column.type == "Single"_L1)
        number = double(float(number));
    else if (column.type != "Double"_L1)
        number = std::nearbyint(number);
    return sqlite3_bind_double(statement, place, number) == SQLITE_OK;
}

class Statement {
public:
    // A statement that cannot be prepared stays null, so callers test the object before they step
    // it; SQLite's message remains with the connection. The object has to go before the connection
    // is closed.
    Statement(sqlite3 *database, const QString &text) {
        const QByteArray utf8 = text.toUtf8();
        sqlite3_prepare_v2(database, utf8.constData(), int(utf8.size()), &m_statement, nullptr);
    }
    ~Statement() { sqlite3_finalize(m_statement); }
    Statement(const Statement &) = delete;
    Statement &operator=(const Statement &) = delete;
    explicit operator bool() const { return m_statement; }
    operator sqlite3_stmt *() const { return m_statement; }

private:
    sqlite3_stmt *m_statement = nullptr;
};

QString columnText(sqlite3_stmt *statement, int column) {
    const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(statement, column));
    return QString::fromUtf8(text, sqlite3_column_bytes(statement, column));
}

// Reads back what create() declared: the type "String TEXT" gives "String", and a type of one word
// is taken whole, as left(-1) returns everything. An absent table gives an empty list, which
// readSchema() takes for a foreign file.
std::vector<RecordFile::Column> readColumns(sqlite3 *database, const QString &file) {
    std::vector<RecordFile::Column> columns;
    Statement table(database, u"PRAGMA "_s + file + u".table_info(records)"_s);
    while (table && sqlite3_step(table) == SQLITE_ROW) {
        const QString type = columnText(table, 2);
        columns.push_back({columnText(table, 1), type.left(type.indexOf(u' '))});
    }
    return columns;
}

// For main and three columns this gives INSERT INTO main.records VALUES (?,?,?). The rowid is not
// named, so SQLite chooses it, normally one above the highest.
QString insertionText(const QString &file, size_t columns) {
    const QStringList marks(qsizetype(columns), u"?"_s);
    return u"INSERT INTO "_s + file + u".records VALUES ("_s + marks.join(u',') + u')';
}

// The place comes behind the columns' values.
QString replacementText(const QString &file, const std::vector<RecordFile::Column> &columns) {
    QStringList sets;
    for (const RecordFile::Column &column : columns)
        sets << quoted(column.name) + u"=?"_s;
    // One arg() call fills both places in a single pass, so a column name that contains %1 is left
    // alone.
    return u"UPDATE %1.records SET %2 WHERE rowid=?"_s.arg(file, sets.join(u','));
}

// Empty when the record was written; else why not.
QString writeRecord(sqlite3 *database, sqlite3_stmt *statement,
                    const std::vector<RecordFile::Column> &columns, const QStringList &values) {
    if (!statement)
        return QString::fromUtf8(sqlite3_errmsg(database));
    if (values.size() > qsizetype(columns.size()))
        return u"more values than columns"_s;
    // Missing values at the end are written as empty text or 0. All places are bound anew for each
    // record, so a kept statement carries nothing over from the one before.
    for (size_t index = 0; index < columns.size(); ++index) {
        const QString value = values.value(qsizetype(index));
        if (!bindValue(statement, int(index) + 1, columns[index], value))
            return u"bad value for "_s + columns[index].name + u": "_s + value;
    }
    const bool done = sqlite3_step(statement) == SQLITE_DONE;
    // The message is fetched before the reset, which ends the statement's hold on the file and
    // makes it ready for the next record.
    const QString error = done ? QString() : QString::fromUtf8(sqlite3_errmsg(database));
    sqlite3_reset(statement);
    return error;
}

QString replaceRecord(sqlite3 *database, sqlite3_stmt *statement,
                      const std::vector<RecordFile::Column> &columns, int place, const QStringList &values) {
    // The place stands behind the last column: with 3 columns it is parameter 4, and writeRecord()
    // sets 1 to 3. A rowid that no record has changes nothing and is not an error.
    sqlite3_bind_int(statement, int(columns.size()) + 1, place);
    return writeRecord(database, statement, columns, values);
}

// The bytes of an empty file with this table; made once a schema, since packets are created often.
QByteArray emptyFile(const QString &tableText) {
    static QHash<QString, QByteArray> images;
    QByteArray &image = images[tableText];
    if (!image.isEmpty())
        return image;
    sqlite3 *database = nullptr;
    sqlite3_open(":memory:", &database);
    serverfunctions::addCollation(database);
    // auto_vacuum has to be set before the first table exists. Mode 2 also makes the number at
    // creatorPlace non-zero, and the mark that is put there afterwards keeps it so.
    const QByteArray statements =
        "PRAGMA auto_vacuum=2;PRAGMA user_version=" + QByteArray::number(typeMark) + ";" + tableText.toUtf8();
    if (sqlite3_exec(database, statements.constData(), nullptr, nullptr, nullptr) == SQLITE_OK) {
        sqlite3_int64 size = 0;
        if (unsigned char *bytes = sqlite3_serialize(database, "main", &size, 0)) {
            image = QByteArray(reinterpret_cast<const char *>(bytes), size);
            image.replace(creatorPlace, 4, creatorMark, 4);
            sqlite3_free(bytes);
        }
    }
    sqlite3_close(database);
    return image;
}

} // namespace

struct RecordFile::Handles {
    sqlite3 *database = nullptr;
    sqlite3_stmt *cursor = nullptr;
    sqlite3_stmt *insertion = nullptr;
    sqlite3_stmt *replacement = nullptr;
    sqlite3_stmt *beginning = nullptr;
    sqlite3_stmt *commitment = nullptr;
    dev_t device = 0;
    ino_t node = 0;

    void endCursor() {
        sqlite3_finalize(cursor);
        cursor = nullptr;
    }
    // SQLite refuses to close a connection that still has statements, so they are finalized first.
    // Finalizing a null one does nothing.
    ~Handles() {
        endCursor();
        sqlite3_finalize(insertion);
        sqlite3_finalize(replacement);
        sqlite3_finalize(beginning);
        sqlite3_finalize(commitment);
        sqlite3_close(database);
    }
};

bool RecordFile::Column::isText() const {
    return type == "String"_L1 || type == "Date"_L1;
}

RecordFile::RecordFile() = default;
RecordFile::~RecordFile() = default;
RecordFile::RecordFile(RecordFile &&) noexcept = default;
RecordFile &RecordFile::operator=(RecordFile &&) noexcept = default;

bool RecordFile::fail(const QString &what) {
    // The given text wins. Without one SQLite's message is taken, which has to happen before
    // another call on the connection replaces it.
    m_error = !what.isEmpty()                    ? what
              : m_handles && m_handles->database ? QString::fromUtf8(sqlite3_errmsg(m_handles->database))
                                                 : u"not open"_s;
    return false;
}

int RecordFile::refuse(const QString &what) {
    fail(what);
    return -1;
}

bool RecordFile::run(const QString &statement) {
    if (!m_handles)
        return fail();
    const int result =
        sqlite3_exec(m_handles->database, statement.toUtf8().constData(), nullptr, nullptr, nullptr);
    return result == SQLITE_OK || fail();
}

bool RecordFile::open(const QString &path, Mode mode) {
    close();
    m_damaged = false;
    m_path = paths::toOpen(path);
    m_mode = mode;
    const QByteArray name = QFile::encodeName(m_path);
    struct stat info {};
    const bool isThere = ::stat(name.constData(), &info) == 0;
    m_missing = !isThere && errno == ENOENT;
    if (!isThere)
        return fail(u"no file "_s + m_path);
    m_handles = std::make_unique<Handles>();
    m_handles->device = info.st_dev;
    m_handles->node = info.st_ino;
    // Also for reading: a file that a power cut left half-written is put right when it is opened.
    // One thread works with all files: no call needs a lock.
    const int flags =
        SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX | (m_isShared ? SQLITE_OPEN_SHAREDCACHE : 0);
    // SQLITE_OPEN_CREATE is not among the flags, so no file is made here. Even a failed open
    // leaves a handle that has to be closed, and Handles sees to that.
    int result = sqlite3_open_v2(name.constData(), &m_handles->database, flags, nullptr);
    if (result == SQLITE_OK) {
        sqlite3_busy_timeout(m_handles->database, m_patience);
        if (m_isShared)
            run(u"PRAGMA read_uncommitted=1"_s);
        serverfunctions::addCollation(m_handles->database);
        // Also the end of a change must be on the disk: a power cut soon after it would undo it.
        if (readSchema() && run(u"PRAGMA synchronous=EXTRA"_s))
            return true;
        result = sqlite3_errcode(m_handles->database);
    } else {
        fail();
    }
    // SQLITE_OK here means that SQLite had no objection but readSchema() did, so the file is no
    // record file. One that is only busy is not called damaged.
    m_damaged = result == SQLITE_NOTADB || result == SQLITE_CORRUPT || result == SQLITE_OK;
    m_handles.reset();
    return false;
}

bool RecordFile::readSchema() {
    {
        Statement version(m_handles->database, u"PRAGMA user_version"_s);
        if (!version || sqlite3_step(version) != SQLITE_ROW)
            return fail();
        if (sqlite3_column_int(version, 0) != typeMark)
            return fail(u"no record file"_s);
    }
    m_columns = readColumns(m_handles->database, u"main"_s);
    if (m_columns.empty())
        return fail(u"no record file"_s);
    // The columns of the index "sorted" are the stored sort order; without that index no rows come
    // and only rowid remains. With an index on A and B, m_order becomes "A","B",rowid, where rowid
    // settles the order of records with equal values.
    Statement order(m_handles->database, u"PRAGMA index_info(sorted)"_s);
    while (order && sqlite3_step(order) == SQLITE_ROW)
        m_order += quoted(columnText(order, 2)) + u',';
    m_order += u"rowid"_s;
    return true;
}

bool RecordFile::create(const QString &path, const QString &schema) {
    close();
    const QString place = paths::toOpen(path);
    const QString table = tableStatement(schema);
    const QByteArray image = table.isEmpty() ? QByteArray() : emptyFile(table);
    if (image.isEmpty())
        return fail(u"bad schema "_s + schema);
    // The old file goes only after the image is ready, so a bad schema leaves it untouched.
    removeFile(place);
    QFile file(place);
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner))
        return fail(file.errorString());
    const bool written = file.write(image) == image.size() && file.flush();
    if (!written) {
        const QString reason = file.errorString();
        file.remove();
        return fail(reason);
    }
    // Closing any descriptor of a file drops the process's POSIX locks on it, so this one is
    // closed before SQLite opens the file.
    file.close();
    return open(place, ReadWrite);
}

void RecordFile::close() {
    m_isNew = false;
    // Closing the connection rolls back a transaction that was not committed.
    m_handles.reset();
    m_columns.clear();
    m_order.clear();
    m_onRecord = false;
}

bool RecordFile::isOpen() const {
    return m_handles != nullptr;
}

bool RecordFile::claim() {
    // In this mode SQLite no longer gives up its locks at the end of a transaction. It takes them
    // at the next access, not by this call.
    return run(u"PRAGMA locking_mode=EXCLUSIVE"_s);
}

// False after another file was renamed to the path, though the open connection still reads the old
// one.
bool RecordFile::isStillThere() const {
    struct stat info {};
    return m_handles && ::stat(QFile::encodeName(m_path).constData(), &info) == 0 &&
           info.st_dev == m_handles->device && info.st_ino == m_handles->node;
}

int RecordFile::columnIndex(QStringView name) const {
    for (size_t index = 0; index < m_columns.size(); ++index) {
        if (name.compare(m_columns[index].name, Qt::CaseInsensitive) == 0)
            return int(index);
    }
    return -1;
}

int RecordFile::count() {
    if (!m_handles)
        return 0;
    Statement statement(m_handles->database, u"SELECT count(*) FROM records"_s);
    return statement && sqlite3_step(statement) == SQLITE_ROW ? sqlite3_column_int(statement, 0) : 0;
}

bool RecordFile::select(const QString &where, int column, const QString &value) {
    m_onRecord = false;
    if (!m_handles)
        return fail();
    m_handles->endCursor();
    // The rowid comes behind the columns, where currentRow() looks for it. The condition holds one
    // "?" when a column is given; -1 means that there is no value to bind.
    const QByteArray text =
        QString(u"SELECT *,rowid FROM records "_s + where + u" ORDER BY "_s + m_order).toUtf8();
    if (sqlite3_prepare_v2(m_handles->database, text.constData(), int(text.size()), &m_handles->cursor,
                           nullptr) != SQLITE_OK)
        return fail();
    if (column >= 0 && !bindValue(m_handles->cursor, 1, m_columns[size_t(column)], value))
        return fail(u"bad value "_s + value);
    return next();
}

bool RecordFile::first() {
    return select({}, -1, {});
}

bool RecordFile::find(int column, const QString &value) {
    if (column < 0 || column >= int(m_columns.size())) {
        m_onRecord = false;
        return fail(u"unknown column"_s);
    }
    return select(u"WHERE "_s + quoted(m_columns[size_t(column)].name) + u"=?"_s, column, value);
}

bool RecordFile::next() {
    m_onRecord = false;
    if (!m_handles || !m_handles->cursor)
        return false;
    const int result = sqlite3_step(m_handles->cursor);
    m_onRecord = result == SQLITE_ROW;
    if (m_onRecord)
        return true;
    if (result != SQLITE_DONE)
        fail();
    m_handles->endCursor(); // an open one would keep other programs from writing
    return false;
}

QString RecordFile::text(int column) const {
    if (!m_onRecord || column < 0 || column >= int(m_columns.size()))
        return {};
    if (sqlite3_column_type(m_handles->cursor, column) != SQLITE_FLOAT)
        return columnText(m_handles->cursor, column);
    const double number = sqlite3_column_double(m_handles->cursor, column);
    // A Single goes back to float first: 0.1 is stored as about 0.100000001490116, and the digits
    // after the 1 exist only in the wider type.
    return QString::fromLatin1(m_columns[size_t(column)].type == "Single"_L1 ? plainDigits(float(number))
                                                                             : plainDigits(number));
}

QString RecordFile::text(QStringView column) const {
    return text(columnIndex(column));
}

bool RecordFile::append(const QStringList &values) {
    if (!m_handles || m_mode != ReadWrite)
        return fail(u"not open for writing"_s);
    if (!m_handles->insertion) {
        const QByteArray text = insertionText(u"main"_s, m_columns.size()).toUtf8();
        sqlite3_prepare_v2(m_handles->database, text.constData(), int(text.size()), &m_handles->insertion,
                           nullptr);
    }
    const QString error = writeRecord(m_handles->database, m_handles->insertion, m_columns, values);
    return error.isEmpty() || fail(error);
}

namespace {

// What a condition compares, in the words that the shared database uses for the same operations.
QString conditionText(const QString &column, const QString &operation) {
    if (operation == "(RG)"_L1)
        return u"substr("_s + column + u",-14)>=?"_s;
    if (operation == "(RL)"_L1)
        return u"substr("_s + column + u",-14)<=?"_s;
    if (operation == "(R8)"_L1)
        return u"substr("_s + column + u",9)<=?"_s;
    // The added dash makes instr() find one every time: "AB-12" gives position 3 and so "AB", and
    // "AB" gives 3 as well and so "AB". The collation is named because the result of substr() has
    // none of its own.
    if (operation == "(S1)"_L1)
        return u"substr("_s + column + u",1,instr("_s + column + u"||'-','-')-1)=? COLLATE GENERAL_CI"_s;
    // Only these operators reach the text of the statement; an unknown one gives an empty text,
    // which evaluate() refuses.
    for (const auto known : {"="_L1, "<="_L1, ">="_L1, "<"_L1, ">"_L1}) {
        if (operation == known)
            return column + operation + u'?';
    }
    return {};
}

} // namespace

int RecordFile::evaluate(const QString &statement, const QList<Assignment> &values,
                         const QList<Condition> &conditions, qint64 onlyRow) {
    if (!m_handles)
        return refuse();
    QStringList sets;
    QStringList wheres;
    if (onlyRow >= 0)
        wheres << u"rowid="_s + QString::number(onlyRow);
    // Keeps the values in the order in which their "?" stand in the text: first the assignments,
    // then the conditions. onlyRow goes into the text as a number and takes no place.
    std::vector<std::pair<Column, QString>> bound;
    for (const Assignment &assignment : values) {
        const int index = columnIndex(assignment.column);
        if (index < 0)
            return refuse(u"unknown column "_s + assignment.column);
        sets << quoted(m_columns[size_t(index)].name) + u"=?"_s;
        bound.emplace_back(m_columns[size_t(index)], assignment.value);
    }
    for (const Condition &condition : conditions) {
        const int index = columnIndex(condition.column);
        const QString text =
            index < 0 ? QString() : conditionText(quoted(m_columns[size_t(index)].name), condition.operation);
        if (text.isEmpty())
            return refuse(u"unknown condition "_s + condition.column + condition.operation);
        wheres << text;
        // Operations in brackets look at a part of the text, so their value is bound as text even
        // when the column holds numbers.
        const bool onPart = condition.operation.startsWith(u'(');
        bound.emplace_back(onPart ? Column{condition.column, u"String"_s} : m_columns[size_t(index)],
                           condition.value);
    }
    const QString where = wheres.isEmpty() ? QString() : u" WHERE "_s + wheres.join(u" AND "_s);
    Statement prepared(m_handles->database, statement + sets.join(u',') + where);
    if (!prepared)
        return refuse();
    int place = 0;
    for (const auto &[column, value] : bound) {
        if (!bindValue(prepared, ++place, column, value))
            return refuse(u"bad value for "_s + column.name + u": "_s + value);
    }
    const int result = sqlite3_step(prepared);
    // A count comes as a row, while a change ends with DONE and answers with the number of records
    // changed. So 0 is a success without a match, and -1 is a failure.
    if (result == SQLITE_ROW)
        return sqlite3_column_int(prepared, 0);
    return result == SQLITE_DONE ? sqlite3_changes(m_handles->database) : refuse();
}

int RecordFile::updateWhere(const QList<Assignment> &values, const QList<Condition> &conditions) {
    if (m_mode != ReadWrite || values.isEmpty())
        return refuse(u"nothing to set, or not open for writing"_s);
    // Without conditions there is no WHERE, and every record is changed.
    return evaluate(u"UPDATE records SET "_s, values, conditions);
}

int RecordFile::removeWhere(const QList<Condition> &conditions) {
    return m_mode == ReadWrite ? evaluate(u"DELETE FROM records"_s, {}, conditions)
                               : refuse(u"not open for writing"_s);
}

int RecordFile::countWhere(const QList<Condition> &conditions) {
    return evaluate(u"SELECT count(*) FROM records"_s, {}, conditions);
}

bool RecordFile::update(const QList<Assignment> &values) {
    if (m_mode != ReadWrite || !m_onRecord || values.isEmpty())
        return fail(u"nothing to set, or not open for writing"_s);
    return evaluate(u"UPDATE records SET "_s, values, {}, currentRow()) == 1;
}

bool RecordFile::replace(int place, const QStringList &values) {
    if (!m_handles || m_mode != ReadWrite)
        return fail(u"not open for writing"_s);
    if (!m_handles->replacement) {
        const QByteArray text = replacementText(u"main"_s, m_columns).toUtf8();
        sqlite3_prepare_v2(m_handles->database, text.constData(), int(text.size()), &m_handles->replacement,
                           nullptr);
    }
    const QString error =
        replaceRecord(m_handles->database, m_handles->replacement, m_columns, place, values);
    return error.isEmpty() || fail(error);
}

bool RecordFile::remove() {
    if (m_mode != ReadWrite || !m_onRecord)
        return fail(u"no current record, or not open for writing"_s);
    if (evaluate(u"DELETE FROM records"_s, {}, {}, currentRow()) != 1)
        return false;
    // The following record becomes the current one, so a loop that removes records must not call
    // next() as well, or it would skip one. The answer is true even when no record follows.
    next();
    return true;
}

bool RecordFile::removeLast(int count) {
    return run(u"DELETE FROM records WHERE rowid IN (SELECT rowid FROM records ORDER BY rowid DESC LIMIT "_s +
               QString::number(count) + u')');
}

qint64 RecordFile::currentRow() const {
    return sqlite3_column_int64(m_handles->cursor, int(m_columns.size()));
}

namespace {

// A statement that comes with each change is read by SQLite once.
bool runKept(sqlite3 *database, sqlite3_stmt *&kept, const char *text) {
    if (!kept)
        sqlite3_prepare_v2(database, text, -1, &kept, nullptr);
    if (!kept)
        return false;
    // The result of the step is not needed, as sqlite3_reset() returns the error of the last step.
    sqlite3_step(kept);
    return sqlite3_reset(kept) == SQLITE_OK;
}

} // namespace

bool RecordFile::begin() {
    // SQLite is out of autocommit while a transaction is open. A savepoint is then made instead of
    // a second BEGIN, which SQLite would refuse.
    m_isInner = m_handles && !sqlite3_get_autocommit(m_handles->database);
    if (m_isInner || !m_handles)
        return run(u"SAVEPOINT inner_part"_s);
    // IMMEDIATE takes the write lock at once, so a busy file shows here and not in the midst of
    // the changes.
    return runKept(m_handles->database, m_handles->beginning, "BEGIN IMMEDIATE") || fail();
}

bool RecordFile::beginNew() {
    // With the journal in memory rollBack() still works, but a crash in the midst of the changes
    // can spoil the file. The mode is set before begin(), as SQLite does not change it inside a
    // transaction, and commit() turns it back.
    m_isNew = run(u"PRAGMA journal_mode=MEMORY"_s);
    return m_isNew && begin();
}

bool RecordFile::commit() {
    if (m_isInner || !m_handles ? run(u"RELEASE inner_part"_s)
                                : runKept(m_handles->database, m_handles->commitment, "COMMIT") || fail()) {
        // After an inner part the outer transaction is still open; the cleared flag makes the next
        // commit() end it.
        m_isInner = false;
        return !std::exchange(m_isNew, false) || run(u"PRAGMA journal_mode=DELETE"_s);
    }
    const QString reason = m_error;
    rollBack();
    return fail(reason);
}

void RecordFile::rollBack() {
    // SQLite ends a transaction by itself after some errors, and a ROLLBACK would then fail.
    // ROLLBACK TO keeps the savepoint, so RELEASE has to follow; the outer transaction goes on.
    if (m_handles && !sqlite3_get_autocommit(m_handles->database))
        run(m_isInner ? u"ROLLBACK TO inner_part;RELEASE inner_part"_s : u"ROLLBACK"_s);
    m_isInner = false;
}

bool RecordFile::setSortOrder(const QStringList &columns) {
    if (!m_handles || m_mode != ReadWrite)
        return fail(u"not open for writing"_s);
    QString order;
    for (const QString &column : columns) {
        const int index = columnIndex(column);
        if (index < 0)
            return fail(u"unknown column "_s + column);
        order += quoted(m_columns[size_t(index)].name) + u',';
    }
    // An open cursor would keep SQLite from dropping the index.
    m_handles->endCursor();
    m_onRecord = false;
    // chopped(1) takes off the last comma: A and B give an index on ("A","B") and the order
    // "A","B",rowid. An empty list only drops the index.
    const QString index =
        order.isEmpty() ? QString() : u"CREATE INDEX sorted ON records ("_s + order.chopped(1) + u");"_s;
    // sqlite3_exec() stops at the first failure with the transaction still open, hence the
    // rollBack(). SQLite refuses BEGIN inside a transaction, so this has no place between begin()
    // and commit().
    if (!run(u"BEGIN IMMEDIATE;DROP INDEX IF EXISTS sorted;"_s + index + u"COMMIT"_s)) {
        const QString reason = m_error;
        rollBack();
        return fail(reason);
    }
    m_order = order + u"rowid"_s;
    return true;
}

bool RecordFile::addIndex(const QString &column) {
    const int index = columnIndex(column);
    if (index < 0)
        return fail(u"unknown column "_s + column);
    const QString name = quoted(m_columns[size_t(index)].name);
    // A repeated call finds the index by its name and does nothing. It serves conditions on the
    // column but does not change the sort order, as readSchema() asks for "sorted" only.
    return run(u"CREATE INDEX IF NOT EXISTS "_s + quoted(u"by "_s + column) + u" ON records ("_s + name +
               u')');
}

bool RecordFile::appendTogether(const std::vector<Addition> &additions, QString *error) {
    RecordFile file;
    const auto failed = [&](const QString &reason) {
        file.rollBack();
        if (error)
            *error = reason;
        return false;
    };
    if (additions.empty())
        return true;
    // The first file is opened as "main" and the others are attached to its connection as file1,
    // file2 and so on. One transaction then covers them all: either every addition is written or
    // none.
    if (!file.open(additions.front().path, ReadWrite))
        return failed(file.error());
    sqlite3 *database = file.m_handles->database;
    const auto schemaName = [](size_t index) {
        return index == 0 ? u"main"_s : u"file"_s + QString::number(index);
    };
    for (size_t index = 1; index < additions.size(); ++index) {
        const QString path = paths::toOpen(additions[index].path).replace(u'\'', u"''"_s);
        if (!file.run(u"ATTACH '"_s + path + u"' AS "_s + schemaName(index)))
            return failed(file.error());
    }
    if (!file.begin())
        return failed(file.error());
    for (size_t index = 0; index < additions.size(); ++index) {
        const auto columns = readColumns(database, schemaName(index));
        Statement insertion(database, insertionText(schemaName(index), columns.size()));
        for (const QStringList &values : additions[index].records) {
            const QString reason = writeRecord(database, insertion, columns, values);
            if (!reason.isEmpty())
                return failed(reason);
        }
        // A place above 0 also replaces that record of the same file by the given values, in the
        // same transaction.
        if (const int place = additions[index].place; place > 0) {
            const Statement replacement(database, replacementText(schemaName(index), columns));
            const QString reason =
                replaceRecord(database, replacement, columns, place, additions[index].values);
            if (!reason.isEmpty())
                return failed(reason);
        }
    }
    return file.commit() || failed(file.error());
}

bool RecordFile::removeFile(const QString &path) {
    const QString place = paths::toOpen(path);
    // A rest of an interrupted change must not be taken for one of a later file of the same name.
    const bool removed = QFile::remove(place);
    QFile::remove(place + u"-journal"_s);
    return removed;
}

bool RecordFile::replaceFile(const QString &newFile, const QString &place) {
    const QString target = paths::toOpen(place);
    const QByteArray source = QFile::encodeName(newFile);
    // A power cut must find either file, and whole.
    const int file = ::open(source.constData(), O_RDWR | O_CLOEXEC);
    // The bytes must reach the disk before the rename does, or the place could name an incomplete
    // file after a power cut.
    const bool written = file >= 0 && ::fsync(file) == 0;
    if (file >= 0)
        ::close(file);
    if (!written)
        return false;
    // An old journal beside the place would be applied to the new file.
    QFile::remove(target + u"-journal"_s);
    // rename() swaps the files in one step and works only within one file system. If it fails, the
    // old file stays.
    return ::rename(source.constData(), QFile::encodeName(target).constData()) == 0;
}
