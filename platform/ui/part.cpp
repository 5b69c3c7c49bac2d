/*
 * Loads a library from the program's own directory and returns the address of its makePart, or
 * null with the reason in error.
 */
#include "platform/parts/part.h"

#include <QLibrary>

void *parts::load(const char *part, QString &error) {
    // The library stays loaded when this object goes, so the address remains valid.
    QLibrary file(QCoreApplication::applicationDirPath() + u'/' + QLatin1String(part));
    const auto maker = reinterpret_cast<void *>(file.resolve("makePart"));
    if (!maker) {
        error = file.errorString();
        qWarning().noquote() << error;
    }
    return maker;
}
