#include "console/server/folders.h"

#include "core/system/RunTimeError.h"
#include "platform/paths.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <filesystem>

using namespace Qt::StringLiterals;

static bool isFolder(const QString &path) {
    return QFileInfo(paths::toOpen(path)).isDir();
}

bool modCentralWin::DirectoryExist(const QString &path, bool create, QString &error) {
    if (!isFolder(path) && create)
        DirsCreate(path, error);
    return isFolder(path);
}

void modCentralWin::DirsCreate(const QString &path, QString &error) {
    enum Step { First = 40, Further = 70 };
    error.clear();
    Step step = First;
    for (qsizetype end = 1; end <= path.size(); ++end) {
        const bool isEnd = end == path.size() || path[end] == u'/' || path[end] == u'\\';
        const QString folder = path.left(end);
        if (!isEnd || folder.endsWith(u'/') || folder.endsWith(u'\\') || isFolder(folder)) {
            step = isEnd ? Further : step;
            continue;
        }
        std::error_code reason;
        std::filesystem::create_directory(paths::toOpen(folder).toStdString(), reason);
        if (!isFolder(folder)) {
            constexpr int bytesOfCharacter = 2;
            error = u"Error in line %1 creating directory %2 (%3): %4,%5,DirsCreate-%6"_s.arg(
                QString::number(step), folder, QString::number(folder.size() * bytesOfCharacter),
                QString::number(RunTimeError::PathAccess), QCoreApplication::applicationName(),
                QString::fromStdString(reason.message()));
            return;
        }
        step = Further;
    }
}
