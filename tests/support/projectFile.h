// The project's own files, for tests that need them.
#pragma once
#include <QString>

QString projectFile(const QString &path);    // by its path from the project's folder
QString databaseScript(const QString &name); // one that the build has made of schema/
