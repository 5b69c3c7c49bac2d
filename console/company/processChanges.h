// Renaming, copying and deleting a process in the whole database of the company whose turn it is: everywhere
// or nowhere. With years of history that takes minutes: it needs a session whose patience lasts so long.
#pragma once
#include <QString>
#include <functional>

namespace modCommon {

using Progress = std::function<void(int step, int of)>;

bool RenameProcess(const QString &former, const QString &now, const Progress &progress, QString &error);

// A new process with the configuration of another one. It comes last among the machines, has its id as its
// description, and stands in one more area when that is not empty.
bool CopyProcess(const QString &SourceId, const QString &NewId, const QString &AreaId, QString &ErrorText);

// As it is stored; nothing when there is none.
QString storedId(const QString &table, const QString &id);
// Why no process may be called so; empty for a good one.
QString refusalOfProcessId(const QString &id);
// Whether another process than the own one has it.
QString refusalOfUsedId(const QString &id, const QString &own = {});

// Terminals that work on copies get the tables anew, and what they still record under a former id goes to the
// present one. A process that is new has no former id, one that is gone no present one. Within the
// transaction; throws when they can't be told.
void tellTerminals(const QString &former, const QString &now);

} // namespace modCommon

namespace modCentralWin {

bool DeleteRows(const QString &process, QString &error);

} // namespace modCentralWin
