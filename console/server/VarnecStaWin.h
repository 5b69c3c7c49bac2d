// The tasks that run on the server, as the table Stat lists them: asking one to end, and whether it may be
// started. Process ids mean something on their own computer only. All of it works for the company whose turn
// it is.
#pragma once
#include <QString>

namespace VarnecStaWin {

// This computer, as the table names it.
QString GetHostName();
// A row of this computer. False: the server refused.
bool DeleteStatRow(const QString &name, qint64 pid);
// The program ends by itself when it sees this. Throws when the server refuses.
void RequestProcessEnd(qint64 pid, const QString &host = GetHostName());

// True: no other run of the task with these parameters is alive, so that one may be started. Rows whose
// program has gone are removed; a program that has given no sign of life for too long is ended, which takes
// some seconds, and with `kill` any other, too. Nothing of another computer is touched. Throws when there is
// no answer.
bool StatusTaskNotRunning(const QString &name, const QString &parameters = {}, bool kill = false);

} // namespace VarnecStaWin
