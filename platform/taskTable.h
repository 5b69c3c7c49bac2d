// Programs that this computer starts every minute for the own user: timers of systemd, and lines of cron's
// table. A missing one is gone.
#pragma once
#include <QStringList>

namespace services::tasks {

bool addTimer(const QString &task, const QString &program, const QStringList &arguments);
bool removeTimer(const QString &task);

bool addLine(const QString &task, const QString &program, const QStringList &arguments);
bool removeLine(const QString &task);

// The exit code of a tool that answers soon; -1 when it doesn't, or is missing. Its answer is what it
// complains about when it fails.
int run(const QString &tool, const QStringList &arguments, QByteArray *answer = nullptr,
        const QByteArray &input = {});

} // namespace services::tasks
