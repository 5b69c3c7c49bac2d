// Makes and checks the terminal's record files: options, the company's folder, copies of shared tables.
#pragma once
#include "platform/recordstore.h"

#include <QHash>
#include <QStringList>

namespace modDatabases {

// Options (modDatabases.cpp)

// Gives the options of the company (or of the installation) the keys that they lack, with their defaults.
// Values that are there stay. Throws when the file can't be opened.
void CheckOptions(bool ofCompany);
// Takes the company's options over into the program's state; without their file the defaults, so that nothing
// of another company stays.
void LoadOptions();
// Takes over and stores what the central station has sent, each value at its place (core/system/options.h).
void StoreSentOptions(const QStringList &fields);
// Stores options that were changed on this terminal and takes them over, all or none. False when the file
// can't be written.
bool StoreOptions(const QHash<QString, QString> &values);
// Makes the company's own folder and gives it the texts of the common one. False with an error text.
bool CreateLocalDirectory(const QString &companyId, QString &error);
// Two databases may have the same company, such as an example and the plant. What waits in the folder for the
// one steps aside while the other is open. False with an error text.
bool KeepApart(const QString &companyId, const QString &database, QString &error);

// Copies of shared tables, for terminals that work without the server (modDatabases_tables.cpp). A copy has
// the columns of the shared table in their order, because inserts carry their values by position.

// "Id String, Order Integer, ..."; empty for an unknown table.
QString LocalSchema(const QString &table);
std::vector<RecordFile::Column> LocalColumns(const QString &table);
// How many characters the column holds, by place or name; 0 when it holds no text, or one of any length.
int TextLength(const QString &table, qsizetype column);
int TextLength(const QString &table, const QString &column);
// What the open company's database lacks of its tables, as "z9tspr.Id_Sync": an earlier version has made it,
// and nobody has brought it up to date. Throws when there is no answer.
QStringList MissingColumns();
// What makes a row the same row.
QStringList LocalKeys(const QString &table);
// The tables that terminals with copies have copies of, and the condition of the rows that belong there: the
// installation's passwords stay with the server.
QStringList CopiedTables();
QString CopiedRows(const QString &table);
// With true fetches the copies that this terminal lacks from the shared database, or has damaged or in the
// form of an earlier version; the others stay, since messages keep them up to date. With false removes them
// all. False when a copy could not be fetched.
bool KeepCopies(bool keep);
// Where the copy of a table stands that a statement names ("z9mach").
QString CopyPath(const QString &table);
// The order of the shared table.
bool SetLocalSortOrder(RecordFile &file, const QString &table);
// A new empty copy in place of an old one; an unknown table creates nothing.
bool CreateLocalTable(RecordFile &file, const QString &table);
// For reading and writing. A damaged copy is made anew, one with other columns is brought up to date; false
// when there is none.
bool OpenLocalTable(RecordFile &file, const QString &table);
// Gives an open copy the columns that it should have, and keeps its rows.
bool RebuildLocalTable(RecordFile &file, const QString &table);

} // namespace modDatabases
