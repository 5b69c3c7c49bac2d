/*
 * Finds, opens, lists and deletes the record files, and reads and writes options as pairs of key
 * and value in them. Nearly everything goes through PdbPath, which picks the folder by table and
 * by the open company. Reading an option uses a file that stays open, while writing one opens the
 * file afresh for that single change.
 */
#include "core/localstore/VarnecPDB.h"

#include "core/lang/VarnekLan.h"
#include "core/localstore/copyTransaction.h"
#include "core/localstore/incomingCopies.h"
#include "core/system/ProgramState.h"
#include "core/system/sides.h"
#include "platform/paths.h"

#include <map>

using namespace Qt::StringLiterals;

namespace VarnecPDB {
namespace {

constexpr auto filePrefix = "Z9"_L1;
constexpr auto extension = ".pdb"_L1;
constexpr auto installationOptions = "Opt0"_L1;

QString commonFolder() {
    return paths::clientPlace() + u"/PDBS"_s;
}

// Options are read often, and opening a file takes far longer than finding a value: they stay open.
RecordFile *openOptions(const QString &table) {
    struct Options {
        QString place;
        RecordFile file;
    };
    static sides::Own<std::map<QString, Options>> known;
    Options &options = (*known)[table];
    const QString place = PdbPath(table);
    // Another company gives the same table another path, and a file may have been replaced; in
    // both cases it is opened again.
    if (options.place == place && options.file.isStillThere())
        return &options.file;
    options.place = place;
    return options.file.open(place, RecordFile::Read) ? &options.file : nullptr;
}

} // namespace

QString PdbFolder() {
    const QString &company = program().company.LocalFolder;
    // The company's name becomes part of a path, so one that isSafeName refuses leads to the
    // common folder.
    const QString folder = paths::isSafeName(company) ? commonFolder() + u'/' + company : commonFolder();
    paths::makePrivateFolder(folder);
    return folder;
}

QString PdbPath(const QString &table) {
    // While incomingCopies names a folder, it goes before both others, for the installation's
    // options too. Otherwise "Opti" leads to "Z9Opti.pdb" in the company's folder.
    QString folder = incomingCopies::folder();
    if (folder.isEmpty())
        folder = table.compare(installationOptions, Qt::CaseInsensitive) == 0 ? commonFolder() : PdbFolder();
    return folder + u'/' + filePrefix + table + extension;
}

bool OpenPdbTable(RecordFile &file, const QString &table, bool showError, RecordFile::Mode mode) {
    const QString path = PdbPath(table);
    // Sharing has to be set before the file is opened, for a path on which a copy transaction is
    // already open.
    if (copyTransaction::isOpen(path))
        file.share();
    if (file.open(path, mode))
        return true;
    if (showError)
        VarnekLan::ShowMessage(u"12"_s, table, VarnekLan::TranslateText(u"open"_s));
    return false;
}

bool CreatePdbTable(RecordFile &file, const QString &table, const QString &schema) {
    const QString path = PdbPath(table);
    return paths::makePrivateFolder(QFileInfo(path).path()) && file.create(path, schema);
}

bool DeletePdbFile(const QString &table) {
    return RecordFile::removeFile(PdbPath(table));
}

bool DeletePdbDatabase(const QString &file) {
    // The name already begins with "Z9" here, so PdbPath, which would put it in front again, can't
    // be used.
    return paths::isSafeName(file) && RecordFile::removeFile(PdbFolder() + u'/' + file + extension);
}

QStringList ListPdbFiles(const QString &prefix, bool firstOnly) {
    QStringList files;
    // Sorted by name, so that firstOnly gives the first in that order.
    for (const QString &name : QDir(PdbFolder()).entryList(QDir::Files, QDir::Name)) {
        if (!name.startsWith(prefix, Qt::CaseInsensitive) || !name.endsWith(extension, Qt::CaseInsensitive))
            continue;
        files << name.chopped(extension.size());
        if (firstOnly)
            break;
    }
    return files;
}

QStringList ListPdbTables(const QString &prefix, bool firstOnly) {
    QStringList tables;
    // The prefix "Lang" finds "Z9Lang_en.pdb" and gives "Lang_en".
    for (const QString &file : ListPdbFiles(filePrefix + prefix, firstOnly))
        tables << file.mid(filePrefix.size());
    return tables;
}

QString PdbGetValue(const QString &table, const QString &key, const QString &defaultValue) {
    RecordFile *file = openOptions(table);
    if (!file)
        return defaultValue;
    // Taken before the loop, which moves the file away from the record that was found.
    const QString value = PdbLookupValue(*file, key);
    while (file->next()) // only behind the last record others may write
        ;
    return value;
}

void PdbSetValue(const QString &table, const QString &key, const QString &value) {
    RecordFile file;
    // The file that openOptions keeps is open for reading only, so a change needs one of its own.
    if (OpenPdbTable(file, table, false, RecordFile::ReadWrite))
        PdbStoreValue(file, key, value);
}

QString PdbLookupValue(RecordFile &file, const QString &key) {
    // Column 0 holds the key and column 1 the value. An unknown key and an empty value look the
    // same to the caller.
    return file.find(0, key) ? file.text(1) : QString();
}

void PdbStoreValue(RecordFile &file, const QString &key, const QString &value) {
    if (file.find(0, key) && file.text(1) == value)
        return; // a write waits for the disk
    // This changes records that exist and adds none; a negative result means that it failed.
    if (file.updateWhere({{u"Content"_s, value}}, {{u"Id"_s, u"="_s, key}}) < 0)
        qWarning().noquote() << file.path() << file.error();
}

void DeleteLocalDatabases() {
    // The list is complete before the first file goes, so deleting doesn't disturb the walk.
    for (const QString &table : ListPdbTables({})) {
        const bool texts = table.startsWith("Lang"_L1, Qt::CaseInsensitive);
        const bool messages = table.startsWith(u'A') || table.compare("Buff"_L1, Qt::CaseInsensitive) == 0;
        if (!texts && !messages)
            DeletePdbFile(table);
    }
}

void DeleteOptionsFile() {
    DeletePdbFile(installationOptions);
}

} // namespace VarnecPDB
