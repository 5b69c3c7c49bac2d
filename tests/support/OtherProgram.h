// Lets a program that a test starts work with the test's database and record files.
#pragma once
#include <QProcess>

// Hands both over in the program's environment; the folder for its record files may be another one.
void shareCompany(QProcess &program, const QString &folder = {});
// Connects edb() to the company that the program's state names. Throws when it can't.
void connectToCompany();
// In that program: opens them, as a terminal of this name.
void openSharedCompany(const QString &device);
