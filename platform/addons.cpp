/*
 * Looks for optional libraries beside the program and fetches functions from them by name.
 */
#include "platform/addons.h"

#include "platform/paths.h"
#include <QLibrary>

using namespace Qt::StringLiterals;

namespace addons {

QString find(const QString &name) {
    // A name that isSafeName refuses gives the same empty answer as a missing file.
    if (!paths::isSafeName(name))
        return {};
    const QString path = paths::programFolder() + u'/' + name + u".so"_s;
    return QFile::exists(path) ? path : QString();
}

QFunctionPointer resolve(const QString &path, const char *function, QString &error) {
    QLibrary library(path);
    const QFunctionPointer found = library.resolve(function);
    if (!found)
        error = library.errorString();
    return found;
}

} // namespace addons
