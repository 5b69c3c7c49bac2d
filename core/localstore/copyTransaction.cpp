#include "core/localstore/copyTransaction.h"

#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace copyTransaction {
namespace {

std::map<QString, RecordFile> files; // by lower-case table code

} // namespace

RecordFile *open(const QString &table, QString &error) {
    if (const auto known = files.find(table.toLower()); known != files.end())
        return &known->second;
    RecordFile copy;
    if (!modDatabases::OpenLocalTable(copy, table)) // brings an old form up to date
        return nullptr;
    const QString place = copy.path();
    copy.close();
    // Questions must look at the file that stands there now, or they would not share it.
    edb().query(u"SELECT 1 FROM %1 LIMIT 0"_s.arg(sqlTable(table)));
    RecordFile file;
    file.share();
    if (!file.open(place, RecordFile::ReadWrite) || !file.begin()) {
        error = file.error();
        return nullptr;
    }
    return &files.emplace(table.toLower(), std::move(file)).first->second;
}

bool hasChanged(const QString &table) {
    return !files.empty() && files.contains(table.toLower());
}

void commit() {
    for (auto &[table, file] : std::exchange(files, {})) {
        if (file.commit())
            continue;
        // The messages are stored, so the changes count: the central station brings them back.
        qWarning().noquote() << "Not written:" << file.path() << file.error();
        program().link.incompleteCopies << table;
    }
}

void rollBack() {
    for (auto &[table, file] : std::exchange(files, {}))
        file.rollBack();
}

} // namespace copyTransaction
