// The one object through which every class reads the company's database and through which statements are
// written to it. Two connections reach the server: one reads, one writes.
#pragma once
#include "platform/odbc.h"

#include <QStringList>
#include <functional>

// What a selection asks for. Only the table is needed:
//     edb().OpenDatabase(db, {.table = "Unit", .where = "Id=" + sqlText(id)})
// In fields, conditions and order lists, table names may stand in any letter case ("Z9Mach.Id"), and columns
// whose names are SQL words (Order, Desc, Group, ...) need no backquotes. Values go in through sqlText.
struct EdbQuery {
    QString table; // four-letter code; the table is "z9" and the code in lower case
    QString fields = QStringLiteral("*");
    QString where = {}; // without the word WHERE
    QString join1 = {}; // code of a second table
    QString whereJoin1 = {};
    QString join2 = {};
    QString whereJoin2 = {};
    QString orderBy = {}; // empty: the table's own order
    int limit = 0;        // 0: all rows
    int baseline = 0;     // 0: the live table; n: its copy "_" + (n - 1)
    int baseline1 = 0;
    int baseline2 = 0;
    // Where to stand first: the row whose column `field` equals prefix + suffix (see dbMoveFirst).
    QString prefix = {};
    QString suffix = {};
    QString field = {};
    int condition = 0; // 1: the last row or the nearest before, 2: the first or the nearest after
    int mode = 1;      // 1: read
};

// What each transaction writes last: a number that tells afterwards, also in the next run of the program,
// whether the server committed it. An insertion on its own writes none: its row tells.
struct TransactionMark {
    QString device;
    QString writer; // one program on one computer; it makes one transaction after the other
    qint64 number = 0;
    QString addedRow = {}; // table and condition
};

class EDB {
public:
    // Codes of GetLastError; all others are the database's own numbers.
    enum ErrorCode { Success = 0, RecordNotFound = -32, SelectionEmpty = -33, UnknownColumn = -37 };

    EDB();
    ~EDB();

    // --- Connections (EDB.cpp)
    // Opens both connections; changes to the recovery server when the main one keeps silent. Selections that
    // are open stay readable.
    void InitializeWin(const QString &server, int port, const QString &companyId, QString &version,
                       int &build, bool &forceUpdate, QString &error);
    void TerminateWin();
    // For whoever reads beside the windows: one connection, which stays until another server is asked for.
    // False when there is none.
    bool ConnectToRead(const QString &server, int port, const QString &companyId);
    bool isRefused() const { return m_isRefused; } // that server answers, but doesn't accept the account
    // For who is about to leave a main server that does not answer: one that only restarts is back in some
    // seconds, and changing servers splits the plant's data. Waits a second and tells the user. False: it was
    // long enough.
    bool waitsForMainServer(const QString &server);
    bool ConnectToWrite(const QString &server, int port, const QString &companyId, bool justRequestRecovery,
                        bool &forceUpdate, QString &error);
    int CentralReadBasePort(const QString &companyId, QString &error);

    odbc::Connection *ConRead() { return m_read.get(); }
    odbc::Connection *ConWrite() { return m_write.get(); }

    // Both take a complete statement as the server reads it: sqlTable(code) for the tables, backquotes around
    // columns that are SQL words, "?" for each value.
    // Runs it on the write connection. Rows changed, or -1 and the error's text. After a lost connection the
    // next call connects anew; inside a transaction everything fails until its end. While there is no read
    // connection either, only InitializeWin helps.
    qint64 execute(const QString &statement, const QVariantList &values = {}, QString *error = nullptr);
    const odbc::Error &writeError() const { return m_writeError; } // of the last execute
    // Asks on the connection that sees this moment's rows: the write one inside a transaction. Nothing comes
    // back when the question could not be asked; GetLastError(0) tells why. A transaction can only roll back
    // then, unless the table is missing: a database may still have to be brought up to date.
    std::shared_ptr<const odbc::ResultSet> query(const QString &statement, const QVariantList &values = {});

    // Questions that had no answer so far, and the error of the latest one. class Answers compares them.
    struct Unanswered {
        qint64 count = 0;
        int error = Success;
    };
    const Unanswered &unanswered() const { return m_unanswered; }

    // How long the server may keep silent. Then the connections are given up, and whoever asked or wrote
    // gets no answer: tell them. For programs with windows; others wait for a minute and connect anew.
    void setPatience(int seconds, std::function<void()> tell) {
        m_patience = seconds;
        m_tellSilence = std::move(tell);
    }
    int patience() const { return m_patience; }

    bool BolOnline() const { return m_online; }
    // True: every question is answered from this terminal's local copies, and no server is asked any more.
    bool BolOnlyOffline() const { return m_onlyOffline; }
    void setBolOnlyOffline(bool value);
    bool BolIgnoreHist() const { return m_ignoreHistory; }
    void setBolIgnoreHist(bool value) { m_ignoreHistory = value; }
    int LngTimeOut() const { return m_timeout; }
    void setLngTimeOut(int seconds) { m_timeout = seconds; }

    // --- Selections (EDB_selections.cpp)
    // True when there is at least one row (with a prefix or suffix: one that fits); only then is a selection
    // open and must be closed.
    // Selection numbers are negative and stay valid until their own EDBClose.
    bool OpenDatabase(int &db, const EdbQuery &query);
    void EDBClose(int db);
    bool dbMoveFirst(int db, const QString &prefix, const QString &suffix, const QString &field,
                     int condition, bool exact);
    static QString DbOrderFields(const QString &table);
    bool Eof(int db);
    bool Bof(int db);
    int NumRecords(int db);
    void MoveFirst(int db);
    void MoveLast(int db);
    void MoveNext(int db);
    void MovePrev(int db);
    bool GotoIndex(int db, int index);
    int CurrentIndex(int db);
    // The column's text in the current row; a null and an unknown column give "" (the latter sets the error).
    QString GetFieldByName(int db, QAnyStringView field);
    QString GetFieldNames(int db); // joined by tabs
    const odbc::ResultSet *Res(int db);
    int GetLastError(int db) const;
    void LetLastError(int db, int error);

    // --- Lookups (EDB_lookups.cpp)
    // False and 0 are also the answers when the question could not be asked: then GetLastError(0) is not
    // Success.
    void FindRecordByField(int db, int column, const QString &value);
    void FindRecordByFieldName(int db, const QString &field, const QString &value);
    bool ExistsRecordById(const QString &table, const QString &id,
                          const QString &type = QStringLiteral("string"));
    void DeleteRecord(int db);
    bool SaveImage(const QString &fileName, const QString &table, const QString &where,
                   const QString &column);
    int CheckOne(const QString &table);
    bool TableIsNotEmpty(const QString &table);
    bool CheckIfInRel(const QString &table, const QString &checkField, const QString &showField,
                      const QString &id, int keyPart, const QString &separator, QString &message);
    bool BaselineCopyTo(const QString &table, const QString &idField, const QString &idValue, int baseline,
                        QString &result);

    // --- Transactions (EDB_transactions.cpp); prefer the guard DbTransaction
    // They nest: only the outermost begin and commit reach the server; any rollback, and any question without
    // an answer, dooms the whole.
    void BeginTrans();
    void CommitTrans();
    void RollbackTrans();
    // Undoes what came after the savepoint, also what has doomed the transaction since, unless the server has
    // ended it. Throws when it is refused.
    void RollbackTo(const QString &savepoint);
    bool inTransaction() const { return m_depth > 0; }

    // Who keeps something beside the database that must come and go with a transaction (the message sender's
    // packets). beforeCommit answers false with an error text to refuse the commit, which then rolls back.
    // rolledBack may follow a beforeCommit that succeeded, when the server refused: what it wrote must go.
    // undecided: the server was lost during the commit. What beforeCommit wrote stays until hasCommitted can
    // tell; connected is a good moment to ask, beforeBegin the last one: after a rollback the next
    // transaction gets the same number.
    struct TransactionFollower {
        std::function<void()> connected; // to write
        std::function<void()> beforeBegin;
        std::function<bool(const TransactionMark &mark, QString &error)> beforeCommit;
        std::function<void()> committed;
        std::function<void()> rolledBack;
        std::function<void()> undecided;
    };
    void setTransactionFollower(TransactionFollower follower) { m_follower = std::move(follower); }

    // Nothing: the server can't be asked now. After a "no" it stays so, whatever is still on its way.
    std::optional<bool> hasCommitted(const TransactionMark &mark, int attempts = 1);
    // The mark that the next transaction will leave. Nothing: that takes a question.
    std::optional<TransactionMark> nextMark() const;
    // One statement as a transaction of its own: begin, mark, change and commit in a single question. An
    // error that is signalled tells that another number stands there; nothing was done then.
    qint64 executeMarked(const QString &statement, const TransactionMark &mark, QString *error = nullptr);
    // Stands the connection to write? Connects anew where it can.
    bool canWrite() { return prepareWriting(); }

    // What changing to the recovery server needs from the folders above; the start-up plugs it in.
    struct RecoveryServices {
        // Fills RecoveryServerIP and RecoveryServerPort of the company from this terminal's options.
        std::function<void()> readAddress;
        // Looks the company up in the recovery server's directory; when it is there, that server becomes the
        // company's main server, also for the next start.
        std::function<void(const QString &companyId)> makeMainServer;
    };
    void setRecoveryServices(RecoveryServices services) { m_recovery = std::move(services); }

private:
    // Seconds after which the server gives up a transaction from which nothing more comes: the link of a
    // terminal may break without a word, and others wait for its rows.
    static constexpr int longestPause = 20;

    struct Slot {
        bool open = false;
        std::shared_ptr<const odbc::ResultSet> result;
        QString table; // its code
        int baseline = 0;
        int position = 0; // -1: before the first row; rowCount: after the last
        int error = Success;
    };

    void checkAndConnect(const QString &server, int port, const QString &companyId, QString &version,
                         int &build, bool &forceUpdate, QString &error);
    bool useToWrite(std::unique_ptr<odbc::Connection> connection, const odbc::Target &target, QString &error);
    void closeConnections();
    bool reconnect();
    bool wasSilent(qint64 start) const; // so long that a further attempt would hold the window up again
    void giveUp();
    void logRecoveryRequest(odbc::Connection &connection);
    bool prepareWriting();
    std::shared_ptr<const odbc::ResultSet> ask(const QString &statement, const QVariantList &values,
                                               bool overWriteConnection);
    QString firstColumn(const QString &table);
    void doom(const odbc::Error &reason);
    void finishRollback();
    bool writeMark();
    std::optional<bool> askFor(const TransactionMark &mark);
    void settleFailedCommit(int mostAttempts);
    static odbc::Error noConnection() {
        return {odbc::Error::ConnectionLost, QStringLiteral("08S01 No connection to the database"),
                QStringLiteral("08S01"), 0};
    }
    Slot *slot(int db);
    int takeSlot();

    std::unique_ptr<odbc::Connection> m_read;
    std::unique_ptr<odbc::Connection> m_write;
    std::unique_ptr<RecordDatabase> m_copies;
    // Where m_read leads to; a new write connection must never lead elsewhere.
    QString m_server;
    int m_port = 0;
    QString m_companyId;
    std::vector<Slot>
        m_slots; // slot k has the number -k; slot 0 collects errors of calls without a selection
    odbc::Error m_writeError;
    qint64 m_lastWritten = 0; // tick count; 0: the connection must be looked at before it is used
    qint64 m_awaySince = 0;   // tick count of the first failure to reach the main server; 0: none
    qint64 m_nextAttempt = 0; // no attempt to connect for writing before this tick count
    RecoveryServices m_recovery;
    TransactionFollower m_follower;
    int m_depth = 0;
    TransactionMark m_mark; // of the latest transaction
    TransactionMark m_committedMark;
    odbc::Error m_doom; // why the transaction can only roll back; none while it can commit
    int m_timeout = 5;
    int m_patience = 60; // seconds
    std::function<void()> m_tellSilence;
    bool m_online = false;
    bool m_onlyReads = false;
    bool m_isRefused = false;
    Unanswered m_unanswered;
    bool m_onlyOffline = false;
    bool m_ignoreHistory = false;
};

// The program's one database object; those who read beside the windows have one of their own.
EDB &edb();

// Where and as whom to reach a company's database; without a company the central directory.
odbc::Target databaseTarget(const QString &server, int port, const QString &companyId);

// The real name of a table: "Mach" is z9mach, its first baseline z9mach_0.
QString sqlTable(const QString &code, int baseline = 0);

// A column's name in backquotes.
QString sqlColumn(const QString &name);

// A value as an SQL text literal, quotes included.
QString sqlText(QStringView value);
// 'a','b','c' for an IN condition; '' for an empty list, which matches no id.
QString sqlTextList(const QStringList &values);

// Walks the rows of one selection and closes it:
//     for (EdbRows rows({.table = "Unit"}); rows; rows.next())
//         list << rows.text("Id");
class EdbRows {
public:
    explicit EdbRows(const EdbQuery &query) : m_open(edb().OpenDatabase(m_db, query)) {}
    ~EdbRows() {
        if (m_open)
            edb().EDBClose(m_db);
    }
    EdbRows(const EdbRows &) = delete;
    EdbRows &operator=(const EdbRows &) = delete;

    // Stands on a row?
    explicit operator bool() const { return m_open && !edb().Eof(m_db); }
    void next() { edb().MoveNext(m_db); }
    // True when the question could not be asked at all: not the same answer as "no row".
    bool failed() const { return !m_open && edb().GetLastError(0) != EDB::Success; }

    int number() const { return m_db; }
    int count() const { return m_open ? edb().NumRecords(m_db) : 0; }
    QString text(QAnyStringView column) const { return edb().GetFieldByName(m_db, column); }
    int integer(QAnyStringView column) const { return int(text(column).toDouble()); }
    qint64 bits(QAnyStringView column) const { return text(column).toLongLong(); }
    double real(QAnyStringView column) const { return text(column).toDouble(); }

private:
    int m_db = 0;
    bool m_open = false;
};

// The texts of one column.
QStringList columnTexts(const EdbQuery &query, QAnyStringView column = "Id");

// A transaction that rolls back unless it is committed. No message box, wait or event loop may run inside.
class DbTransaction {
public:
    DbTransaction() { edb().BeginTrans(); }
    ~DbTransaction() {
        if (!m_ended)
            edb().RollbackTrans();
    }
    DbTransaction(const DbTransaction &) = delete;
    DbTransaction &operator=(const DbTransaction &) = delete;
    // Throws RunTimeError when the server or the follower refused; everything is rolled back then.
    void commit() {
        m_ended = true;
        edb().CommitTrans();
    }

private:
    bool m_ended = false;
};
