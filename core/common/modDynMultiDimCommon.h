// Whether a record's field values pass the search that a person typed.
#pragma once
#include <QStringList>

namespace modDynMultiDimCommon {

// Row i is the list of texts of one field.
using ListRows = QList<QStringList>;

inline void AddListRow(ListRows &rows) {
    rows.append(QStringList());
}
inline void EraseRowList(QStringList &row) { // the row stays
    row.clear();
}
inline void ClearListRows(ListRows &rows) {
    rows.clear();
}

// The filter is a text that some value must contain, in any case, or the word NN: some value must be there.
// With a key only the field whose row key equals it counts, and of that its first value.
bool RowsMatchFilter(const QString &filter, const QString &key, const ListRows &fieldTexts,
                     const QStringList &rowKeys, const ListRows &rowValues);

} // namespace modDynMultiDimCommon
