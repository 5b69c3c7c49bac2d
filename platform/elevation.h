// A program that has got an administrator's rights still works for somebody: who has asked for them.
#pragma once
#include <QStringList>

namespace elevation {

// May that person make files there? Without such rights: may this program?
bool mayWrite(const QString &folder);
// The command that runs another one with nothing but that person's rights. Without such rights it stays as it
// is.
QStringList asPerson(const QStringList &command);

} // namespace elevation
