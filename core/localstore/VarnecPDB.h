// The terminal's record files: options, outgoing messages, texts and copies of shared tables, one file a
// table.
#pragma once
#include "core/system/sides.h"
#include "platform/recordstore.h"

#include <QStringList>

#include <memory>

struct TransactionMark;

namespace VarnecPDB {

// Files and options (VarnecPDB.cpp)

// The folder of the record files: the open company's own one, or the common one.
QString PdbFolder();
// Where the file of a table stands. The installation's options are always in the common folder.
QString PdbPath(const QString &table);

// With showError the user is told when the file can't be opened.
bool OpenPdbTable(RecordFile &file, const QString &table, bool showError, RecordFile::Mode mode);
// A new empty file in place of an old one; the schema reads "Id String, Content String".
bool CreatePdbTable(RecordFile &file, const QString &table, const QString &schema);
bool DeletePdbFile(const QString &table);
// Files have the names of their tables behind "Z9"; both without the ending.
bool DeletePdbDatabase(const QString &file);
QStringList ListPdbFiles(const QString &prefix, bool firstOnly = false);
// Tables whose names begin with the prefix; all of them for an empty one.
QStringList ListPdbTables(const QString &prefix, bool firstOnly = false);

// The value of an option. The default stands in for a missing file only: a key that the file doesn't have
// reads as empty.
QString PdbGetValue(const QString &table, const QString &key, const QString &defaultValue = {});
// Only keys that the file has are stored: they come from the check of the options at start-up.
void PdbSetValue(const QString &table, const QString &key, const QString &value);
QString PdbLookupValue(RecordFile &file, const QString &key);
void PdbStoreValue(RecordFile &file, const QString &key, const QString &value);

// Deletes what can be fetched again: neither texts nor messages that wait to be sent.
void DeleteLocalDatabases();
void DeleteOptionsFile();

// Changes (VarnecPDB_changes.cpp)

enum ApplyResult {
    Applied = 0,
    Malformed = -1,
    Failed = -2,      // refused by the database, or no such row in the local copy
    NoLocalFile = -3, // there is no copy of that table
    NoDatabase = -4,  // the server can't be reached
};
// Carries out a change record: table code, operation, values and condition, joined by tabs. This terminal's
// own changes go into the shared database, others' were written there by their senders. A terminal that keeps
// local copies writes those only.
// mark: of the transaction that an own change is on its own; NoDatabase then means that it may have been
// made.
ApplyResult ApplyChange(const QString &change, bool fromThisDevice, QString *error = nullptr,
                        const TransactionMark *mark = nullptr);
bool IsChangeRecord(const QString &change); // four fields
// The length of the first column that is too short for its text; 0 when all have room. The server would cut
// the text without a word, and an id that was cut is another one's.
int ExceededLength(const QString &change);

// Lookups (VarnecPDB_lookups.cpp)

// One field of the row that the condition ("Id=M1") picks; empty when there is none. Values of configuration
// tables are remembered until the table changes; refresh asks anew.
QString LookupFieldValue(const QString &table, const QString &condition, const QString &field,
                         bool refresh = false);
void ForgetLookups(const QString &table);
// Another number after every change of the table that this terminal makes or learns of, with each question
// while a transaction that has changed it may be undone, with each minute, and with each second in which
// nobody could tell of changes.
quint64 ChangesOf(const QString &table);
// As if every table had changed: the next person may work for another company.
void ForgetAllLookups();
class Watch {
public:
    explicit Watch(const QStringList &tables) : m_tables(tables) {}
    bool haveChanged(); // since the last question

private:
    QStringList m_tables;
    sides::Own<quint64> m_seen;
};
// Something made from shared tables, kept until one of them changes:
//     static VarnecPDB::Kept<QHash<QString, int>> types({u"TiUs"_s});
//     const auto known = types.now();
//     return known->value(id);
template <typename Content>
class Kept {
public:
    // Stays whole for whoever has it, while the next question may begin anew. So it is taken once and has a
    // name: what two questions give doesn't belong together.
    class Now {
    public:
        explicit Now(std::shared_ptr<Content> content) : m_content(std::move(content)) {}
        Content &operator*() const & { return *m_content; }
        Content *operator->() const & { return m_content.get(); }
        Content &operator*() const && = delete;
        Content *operator->() const && = delete;

    private:
        std::shared_ptr<Content> m_content;
    };

    explicit Kept(const QStringList &tables) : m_tables(tables) {}
    Now now() {
        if (m_tables.haveChanged() || !*m_content)
            *m_content = std::make_shared<Content>();
        return Now(*m_content);
    }

private:
    Watch m_tables;
    sides::Own<std::shared_ptr<Content>> m_content;
};
// Sums up the local copy, of the records from one stamp until before another where the table has stamps:
// equal copies have equal sums.
int TableChecksum(const QString &table, const QString &from, const QString &to);
// One sum for each pair of neighbouring stamps, in one walk through the copy.
QList<int> TableChecksums(const QString &table, const QStringList &stamps);

} // namespace VarnecPDB
