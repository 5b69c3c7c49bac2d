#include "updater/releases.h"

#include "platform/elevation.h"
#include "platform/paths.h"

#include <QDir>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace updater {

static bool hasPrefix(const QString &name, const QString &application) {
    return name.startsWith(u"Z9UPD_%1_"_s.arg(application), Qt::CaseInsensitive) && paths::isSafeName(name);
}

bool isRelease(const QString &name, const QString &application) {
    return name.size() == application.size() + 19 && hasPrefix(name, application) && !name.endsWith(underWay);
}

bool isReleaseUnderWay(const QString &name, const QString &application) {
    return name.endsWith(underWay) && hasPrefix(name, application);
}

bool noteUnderWay(const QString &folder, const QString &release, const QByteArray &commands) {
    const elevation::PersonsRights rights;
    return paths::write(folder + u'/' + release + underWay, commands);
}

void removeMark(const QString &folder, const QString &name) {
    const elevation::PersonsRights rights;
    QFile::remove(folder + u'/' + name);
}

bool recordRelease(const QString &folder, const QString &application, const QString &release) {
    const elevation::PersonsRights rights;
    const QDir dir(folder);
    if (std::rename(QFile::encodeName(dir.filePath(release + underWay)).constData(),
                    QFile::encodeName(dir.filePath(release)).constData()) != 0)
        return false;
    for (const QString &name : dir.entryList(QDir::Files)) {
        if (name != release && isRelease(name, application))
            QFile::remove(dir.filePath(name));
    }
    return true;
}

} // namespace updater
