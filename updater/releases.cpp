#include "updater/releases.h"

#include "platform/elevation.h"
#include "platform/paths.h"

#include <QDir>
#include <cstdio>
#include <optional>
#include <unistd.h>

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

QString markFolder(const QString &programFolder) {
    const bool mayWrite = ::eaccess(QFile::encodeName(programFolder).constData(), W_OK) == 0;
    return mayWrite ? programFolder : paths::recordFolder();
}

// What lies in a person's folder may be a link to anywhere.
class OwnersRights {
public:
    explicit OwnersRights(const QString &folder) {
        if (elevation::mayWrite(folder))
            m_person.emplace();
    }

private:
    std::optional<elevation::PersonsRights> m_person;
};

bool noteUnderWay(const QString &folder, const QString &release, const QByteArray &commands) {
    const OwnersRights rights(folder);
    return paths::write(folder + u'/' + release + underWay, commands);
}

void removeMark(const QString &folder, const QString &name) {
    const OwnersRights rights(folder);
    QFile::remove(folder + u'/' + name);
}

bool recordRelease(const QString &folder, const QString &application, const QString &release) {
    const OwnersRights rights(folder);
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
