// The machine's settings for reaching the database: the file database.ini in the client folder, one
// "name=value" a line, readable by its owner only because it holds the password.
#pragma once
#include "core/system/ProgramState.h"

// Takes over what the file names; the rest keeps its value. False when the file cannot be read.
bool readDatabaseSettings(const QString &file, DatabaseAccount &account);
