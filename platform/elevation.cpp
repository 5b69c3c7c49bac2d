#include "platform/elevation.h"

#include <QFileInfo>
#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

using namespace Qt::StringLiterals;

namespace elevation {
namespace {

// Null when this program has only the rights of its own user.
const passwd *person() {
    bool isAsked = false;
    const int id = qEnvironmentVariableIntValue("PKEXEC_UID", &isAsked);
    return isAsked && ::geteuid() == 0 ? ::getpwuid(uid_t(id)) : nullptr;
}

bool isInGroup(const passwd &user, gid_t group) {
    int count = 0;
    ::getgrouplist(user.pw_name, user.pw_gid, nullptr, &count);
    std::vector<gid_t> groups(static_cast<size_t>(std::max(count, 1)));
    ::getgrouplist(user.pw_name, user.pw_gid, groups.data(), &count);
    return std::find(groups.begin(), groups.end(), group) != groups.end();
}

} // namespace

bool mayWrite(const QString &folder) {
    if (!QFileInfo(folder).isWritable())
        return false;
    const passwd *user = person();
    if (!user || user->pw_uid == 0)
        return true;
    struct stat info {};
    if (::stat(QFile::encodeName(folder).constData(), &info) != 0)
        return false;
    const mode_t needed = info.st_uid == user->pw_uid     ? S_IWUSR
                          : isInGroup(*user, info.st_gid) ? S_IWGRP
                                                          : S_IWOTH;
    return (info.st_mode & needed) != 0;
}

QStringList asPerson(const QStringList &command) {
    const passwd *user = person();
    if (!user)
        return command;
    const QString name = QFile::decodeName(user->pw_name);
    return QStringList{u"setpriv"_s,
                       u"--reuid=%1"_s.arg(user->pw_uid),
                       u"--regid=%1"_s.arg(user->pw_gid),
                       u"--init-groups"_s,
                       u"env"_s,
                       u"HOME="_s + QFile::decodeName(user->pw_dir),
                       u"USER="_s + name,
                       u"LOGNAME="_s + name} +
           command;
}

} // namespace elevation
