#include "core/localstore/copyTransaction.h"

#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/incomingCopies.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"

using namespace Qt::StringLiterals;

namespace copyTransaction {
namespace {

std::map<QString, RecordFile> files; // by their places
bool gathering = false;

} // namespace

RecordFile *open(const QString &table, QString &error) {
    if (const auto known = files.find(VarnecPDB::PdbPath(table)); known != files.end())
        return &known->second;
    RecordFile copy;
    if (!modDatabases::OpenLocalTable(copy, table)) // brings an old form up to date
        return nullptr;
    const QString place = copy.path();
    copy.close();
    // Questions must look at the file that stands there now, or they would not share it.
    if (incomingCopies::folder().isEmpty())
        edb().query(u"SELECT 1 FROM %1 LIMIT 0"_s.arg(sqlTable(table)));
    RecordFile file;
    file.share();
    if (!file.open(place, RecordFile::ReadWrite) || !file.begin()) {
        error = file.error();
        return nullptr;
    }
    return &files.emplace(VarnecPDB::PdbPath(table), std::move(file)).first->second;
}

bool isOpen(const QString &file) {
    return files.contains(file);
}

void commit() {
    for (auto &[place, file] : std::exchange(files, {})) {
        if (file.commit())
            continue;
        // The messages count, so the changes do: the central station brings them back.
        qWarning().noquote() << "Not written:" << place << file.error();
        program().link.incompleteCopies << QFileInfo(place).baseName().mid(2);
    }
}

void rollBack() {
    for (auto &[place, file] : std::exchange(files, {}))
        file.rollBack();
}

Gathering::Gathering() {
    gathering = true;
}

Gathering::~Gathering() {
    stopGathering();
}

bool isGathering() {
    return gathering;
}

void stopGathering() {
    if (std::exchange(gathering, false))
        commit();
}

} // namespace copyTransaction
