/*
 * Collects tables in the folder "Incoming" and puts them in place of the local copies in two
 * steps: finish() renames the folder to "Incoming.whole", then resume() moves its files one by
 * one. The folder's name thus tells how far things got. While a Target lives, the shared target
 * leads VarnecPDB::PdbPath into the growing folder.
 */
#include "core/localstore/incomingCopies.h"

#include "core/localstore/VarnecPDB.h"
#include "core/localstore/copyTransaction.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace incomingCopies {
namespace {

QString target;

QString growing() {
    return VarnecPDB::PdbFolder() + u"/Incoming"_s;
}
QString begun() {
    return growing() + u"/begun"_s;
}
QString whole() {
    return VarnecPDB::PdbFolder() + u"/Incoming.whole"_s;
}

} // namespace

void begin(const QString &stamp) {
    resume();
    QDir(growing()).removeRecursively();
    QDir().mkpath(growing());
    QFile file(begun());
    if (!file.open(QIODevice::WriteOnly) || file.write(stamp.toUtf8()) < 0)
        qWarning().noquote() << file.fileName() << file.errorString();
}

void finish(const QString &stamp) {
    // A finished folder that still waits must go first, or the rename below would meet its name.
    resume();
    QFile file(begun());
    if (!file.open(QIODevice::ReadOnly) || stamp < QString::fromUtf8(file.readAll()))
        return;
    file.close();
    // In one step: after a power cut the tables are all taken over, or none.
    if (QDir().rename(growing(), whole()))
        resume();
}

void resume() {
    QDir folder(whole());
    if (!folder.exists())
        return;
    for (const QString &name : folder.entryList({u"*.pdb"_s}, QDir::Files)) {
        RecordFile file; // opening it undoes a change that was cut off
        const bool isGood = file.open(folder.filePath(name), RecordFile::ReadWrite);
        file.close();
        // A table that fails is noted as incomplete, because the folder is removed all the same.
        if (!isGood || !RecordFile::replaceFile(folder.filePath(name), VarnecPDB::PdbFolder() + u'/' + name))
            program().link.incompleteCopies << QFileInfo(name).baseName().mid(2);
    }
    folder.removeRecursively();
    VarnecPDB::ForgetAllLookups();
}

bool has(const QString &table) {
    return QFile::exists(growing() + u'/' + QFileInfo(VarnecPDB::PdbPath(table)).fileName());
}

Target::Target(const QString &table, bool empties) {
    if (!QFile::exists(growing()) || modDatabases::LocalSchema(table).isEmpty())
        return;
    const QString copy = VarnecPDB::PdbPath(table);
    target = growing();
    const QString place = VarnecPDB::PdbPath(table);
    if (empties || QFile::exists(place))
        return;
    // The copy is made from the file on disk, so gathered changes have to be in it first.
    if (copyTransaction::isGathering())
        copyTransaction::commit();
    // Grows under another name, so that a copy cut off halfway is not taken for the table.
    const QString unfinished = place + u".part"_s;
    QFile::remove(unfinished);
    if (!QFile::copy(copy, unfinished) || !RecordFile::replaceFile(unfinished, place))
        target.clear(); // no such copy, or no room for another
}

Target::~Target() {
    target.clear();
}

QString folder() {
    return target;
}

} // namespace incomingCopies
