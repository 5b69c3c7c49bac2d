// Services as files of systemd describe them.
#pragma once
#include "platform/services.h"

namespace services {

// Without its ending. Other characters than letters and digits are written as ":2f": a name never leads out
// of its folder.
QString unitName(const QString &name);

QByteArray unitText(const Service &service);
Service readUnit(const QString &name, const QByteArray &text);

// A program with its arguments, as such a file has it.
QString commandLine(const QString &program, const QStringList &arguments);

} // namespace services
