// Record files: one small table a file, which a terminal keeps on its own disk (options, texts, copies of
// shared tables, outgoing messages). Each change is on the disk when the call returns, or not made at all.
//
//     RecordFile file;
//     if (file.open(path, RecordFile::Read)) {
//         for (file.first(); !file.atEnd(); file.next())
//             list << file.text(0);
//     }
#pragma once
#include <QString>
#include <QStringList>
#include <memory>
#include <vector>

class RecordFile {
public:
    enum Mode { Read = 1, ReadWrite = 3 };

    struct Column {
        QString name;
        QString type; // String, Long, Integer, Byte, Single, Double or Date
        bool isText() const;
    };
    // Operations are those of change records: = <= >= < > (RG) (RL) (R8) (S1).
    struct Condition {
        QString column;
        QString operation;
        QString value;
    };
    struct Assignment {
        QString column;
        QString value;
    };

    RecordFile();
    ~RecordFile();
    RecordFile(RecordFile &&) noexcept;
    RecordFile &operator=(RecordFile &&) noexcept;

    // How long to wait for another program that is at the file; counts from the next open().
    void setPatience(int milliseconds) { m_patience = milliseconds; }
    // From the next open() on it takes part in what this program does at the file: it sees changes that are
    // not committed yet.
    void share() { m_isShared = true; }
    // False when there is no such file, or when it can't be read.
    bool open(const QString &path, Mode mode);
    // A new empty file in place of an old one. The schema reads "Id String, Msg String, Type Integer".
    bool create(const QString &path, const QString &schema);
    void close();
    bool isOpen() const;
    const QString &path() const { return m_path; }
    // Shuts others out, this program's further openings too, until it is closed. Changes then cost far less.
    bool claim();
    // False after somebody deleted or replaced the file that is open here.
    bool isStillThere() const;

    // Why the last call failed.
    const QString &error() const { return m_error; }
    // The last open failed because the content is no record file (any more), not because it can't be reached.
    bool isDamaged() const { return m_damaged; }
    // The last open failed, and a new file does no harm: there is none, or a damaged one. A file that can't
    // be reached just now keeps its records.
    bool mayBeReplaced() const { return m_damaged || m_missing; }

    const std::vector<Column> &columns() const { return m_columns; }
    int columnIndex(QStringView name) const; // without regard to case; -1 when there is none
    int count();

    // --- Reading, in sort order (without one, in the order of adding)
    bool first();
    bool next();
    bool atEnd() const { return !m_onRecord; }
    // Stands on the first record with that value; next() goes on to the next one that has it.
    bool find(int column, const QString &value);
    QString text(int column) const; // numbers in plain digits with a point
    QString text(QStringView column) const;

    // --- Writing. Numbers may have a comma or a point; an empty text stands for 0.
    bool append(const QStringList &values);             // values that are missing at the end are empty
    bool update(const QList<Assignment> &values);       // the current record
    bool replace(int place, const QStringList &values); // of the record that was added as that one, from 1
    bool remove();                                      // the current record; then stands on the next one
    bool removeLast(int count);                         // of those added last
    // How many records were hit; -1 on failure, and then none is changed. No condition: all.
    int updateWhere(const QList<Assignment> &values, const QList<Condition> &conditions);
    int removeWhere(const QList<Condition> &conditions);
    int countWhere(const QList<Condition> &conditions);

    // Several changes as one: all or none, and faster by far than one at a time. Once within another.
    bool begin();
    // For the first records of a file that create() has just made: waits for the disk once, not four times. A
    // power cut before the commit may damage the file.
    bool beginNew();
    bool commit();
    void rollBack();

    // Kept with the file; no columns: order of adding.
    bool setSortOrder(const QStringList &columns);
    // Makes finding by this column fast in long files.
    bool addIndex(const QString &column);

    // Adds records to several files (eleven at most) as one change, also when the power fails half-way.
    struct Addition {
        QString path;
        std::vector<QStringList> records;
        int place = 0; // of a record that gets new values; 0: none
        QStringList values = {};
    };
    static bool appendTogether(const std::vector<Addition> &additions, QString *error);

    static bool removeFile(const QString &path);
    // Puts a finished file in the place of another in one step. Both must be closed.
    static bool replaceFile(const QString &newFile, const QString &place);

private:
    struct Handles;

    bool fail(const QString &what = {});  // false
    int refuse(const QString &what = {}); // -1
    bool run(const QString &statement);
    bool readSchema();
    int evaluate(const QString &statement, const QList<Assignment> &values,
                 const QList<Condition> &conditions, qint64 onlyRow = -1);
    qint64 currentRow() const;
    bool select(const QString &where, int column, const QString &value);

    std::unique_ptr<Handles> m_handles;
    std::vector<Column> m_columns;
    QString m_path;
    QString m_order;
    QString m_error;
    Mode m_mode = Read;
    int m_patience = 3000;
    bool m_isShared = false;
    bool m_isInner = false; // begin() within a begin()
    bool m_isNew = false;   // from beginNew() to the commit
    bool m_damaged = false;
    bool m_missing = false;
    bool m_onRecord = false;
};
