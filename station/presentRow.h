// Terminals write the shared database themselves, and their messages may come in another order than their
// changes did. Copies only end as the database when they get each row as it is now.
#pragma once
#include <QStringList>

#include <optional>

namespace presentRow {

// The change of one row, with its present values. Nothing: there is no such row to insert.
// A change of several rows, or of one that is gone, stays as it was.
std::optional<QString> instead(const QString &change);

// Insertions of the rows that are there although they fall under the deletion, or under a change after which
// none should: they came after it, or it was never committed.
QStringList leftBy(const QString &change);

} // namespace presentRow
