#include "core/localstore/scratchCopies.h"

#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"

using namespace Qt::StringLiterals;

namespace scratchCopies {
namespace {

struct Scratch {
    QString path;
    QString place; // of the copy
};

QHash<QString, Scratch> files; // by lower-case table code

} // namespace

bool make(const QString &table) {
    if (files.contains(table.toLower()))
        return true;
    RecordFile copy;
    if (!modDatabases::OpenLocalTable(copy, table)) // brings an old form up to date
        return true;
    const QString place = copy.path();
    copy.close();
    const QString scratch = place + u".scratch"_s;
    RecordFile::removeFile(scratch); // a program that ended inside a transaction left it
    if (!QFile::copy(place, scratch))
        return false;
    files.insert(table.toLower(), {scratch, place});
    return true;
}

QString path(const QString &table) {
    return files.isEmpty() ? QString() : files.value(table.toLower()).path;
}

void commit() {
    for (const Scratch &file : std::exchange(files, {})) {
        if (!RecordFile::replaceFile(file.path, file.place))
            qWarning().noquote() << "Not taken over:" << file.path;
    }
}

void rollBack() {
    for (const Scratch &file : std::exchange(files, {}))
        RecordFile::removeFile(file.path);
}

} // namespace scratchCopies
