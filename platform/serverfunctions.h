// Teaches SQLite how the shared database compares texts (utf8mb4_general_ci: neither letter case nor accents
// count) and the functions that our statements use there.
#pragma once
#include <QByteArrayView>

struct sqlite3;

namespace serverfunctions {

// The name of the comparison in statements and schemas.
constexpr char collation[] = "GENERAL_CI";

int compare(QByteArrayView left, QByteArrayView right);

// Every connection to a record file needs the comparison, since indexes are sorted by it.
bool addCollation(sqlite3 *database);
bool addFunctions(sqlite3 *database);

} // namespace serverfunctions
