// Opens files, programs and addresses, and looks for running programs.
#pragma once
#include <QString>

namespace VarnekProcWin {

// Starts a program, or opens a document or an address with the program that the desktop has for it.
// Operation "runas" asks for an administrator's rights. Throws a RunTimeError that names the file and the
// reason.
bool ShellExecuteFile(const QString &file, const QString &parameters = {}, const QString &directory = {},
                      const QString &operation = QStringLiteral("open"));
// The same for an address, with the error text as the answer; empty when it was opened.
QString OpenAddress(const QString &address);

// Does ShellExecuteFile find that program? "osk.exe" is the first of the usual on-screen
// keyboards that is installed.
bool isInstalled(const QString &program);

// Takes a new list of all processes; the entries count from 1.
int ListProcesses();
QString ProcessExeName(int entry);
qint64 ProcessId(int entry);
// The first program of this installation whose name begins so; 0 when there is none.
qint64 FindProcessId(const QString &nameBeginning);
bool IsProcessRunning(qint64 id, const QString &nameBeginning);
bool IsOtherInstanceRunning(qint64 id, const QString &nameBeginning);
// Asks it to end, and a second later ends it. False when it is still there then.
bool KillProcess(qint64 id);
// The same for the first one of that name; false when none runs.
bool KillProcessByName(const QString &nameBeginning);
// A program of this installation, as process::findOther has it. Without a match foundId stays as it was.
bool FindOtherProcess(qint64 excludedId, const QString &nameBeginning, qint64 &foundId);

} // namespace VarnekProcWin
