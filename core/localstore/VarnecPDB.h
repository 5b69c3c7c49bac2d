// The terminal's record files: options, outgoing messages, texts and copies of shared tables, one file a
// table.
#pragma once
#include "platform/recordstore.h"

#include <QStringList>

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

} // namespace VarnecPDB
