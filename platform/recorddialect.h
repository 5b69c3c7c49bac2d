// Turns a SELECT in the words of the shared database into one that SQLite understands.
#pragma once
#include <QStringList>

namespace recorddialect {

struct Selection {
    QString text;
    QStringList tables; // those that it names, in lower case
};
Selection translated(const QString &statement);

} // namespace recorddialect
