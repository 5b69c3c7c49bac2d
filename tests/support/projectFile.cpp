#include "tests/support/projectFile.h"

using namespace Qt::StringLiterals;

// Only this file knows the folders: all others are the same in every work tree, for the compiler's cache.
QString projectFile(const QString &path) {
    return QStringLiteral(TARSK_SOURCE_DIR "/") + path;
}

QString databaseScript(const QString &name) {
    return QStringLiteral(TARSK_SCHEMA_DIR "/") + name;
}
