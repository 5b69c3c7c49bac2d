#include "platform/elevation.h"

#include <QFile>
#include <cerrno>
#include <cstring>
#include <grp.h>
#include <pwd.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace elevation {
namespace {

// Null when this program has only the rights of its own user.
const passwd *person() {
    bool isAsked = false;
    const int id = qEnvironmentVariableIntValue("PKEXEC_UID", &isAsked);
    return isAsked && ::geteuid() == 0 ? ::getpwuid(uid_t(id)) : nullptr;
}

// Going on with the wrong rights would be worse than ending.
void require(bool isDone) {
    if (!isDone)
        qFatal("The rights of this program can't be changed: %s", std::strerror(errno));
}

} // namespace

PersonsRights::PersonsRights() {
    const passwd *user = person();
    if (!user)
        return;
    m_isPerson = true;
    m_formerGroups.resize(size_t(std::max(0, ::getgroups(0, nullptr))));
    require(::getgroups(int(m_formerGroups.size()), m_formerGroups.data()) >= 0);
    const uid_t id = user->pw_uid;
    const gid_t group = user->pw_gid;
    require(::initgroups(user->pw_name, group) == 0 && ::setegid(group) == 0 && ::seteuid(id) == 0);
}

PersonsRights::~PersonsRights() {
    if (m_isPerson)
        require(::seteuid(0) == 0 && ::setegid(::getgid()) == 0 &&
                ::setgroups(m_formerGroups.size(), m_formerGroups.data()) == 0);
}

bool mayWrite(const QString &folder) {
    const PersonsRights rights;
    return ::eaccess(QFile::encodeName(folder).constData(), W_OK) == 0;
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
