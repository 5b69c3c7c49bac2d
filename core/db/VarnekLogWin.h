// The technical log: rows of the table z9logs, which the console shows.
#pragma once
#include <QString>

namespace VarnekLogWin {

enum Level { VeryHighDetail = 0, HighDetail = 1, Normal = 2, Warning = 3, Error = 4 };

// Never fails for the caller. A row that the database can't take waits, one at a time, for the next one that
// it takes. Texts never hold passwords, session ids or addresses with them.
void WriteLogRecord(int level, const QString &procedure, const QString &text);

} // namespace VarnekLogWin
