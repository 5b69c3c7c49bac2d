// A program that has got an administrator's rights still works for somebody: who has asked for them.
#pragma once
#include <QStringList>
#include <sys/types.h>
#include <vector>

namespace elevation {

// As long as it lives, this program touches files with nothing but that person's rights: what lies in their
// folder may be a link to anywhere. Without an administrator's rights it changes nothing.
class PersonsRights {
public:
    PersonsRights();
    ~PersonsRights();
    PersonsRights(const PersonsRights &) = delete;
    PersonsRights &operator=(const PersonsRights &) = delete;

private:
    bool m_isPerson = false;
    std::vector<gid_t> m_formerGroups;
};

// May that person make files there? Without such rights: may this program?
bool mayWrite(const QString &folder);
// The command that runs another one with nothing but that person's rights. Without such rights it stays as it
// is.
QStringList asPerson(const QStringList &command);

} // namespace elevation
