// Fonts and row heights for the size of this terminal's screen, and free numbers for new records.
#pragma once
#include <QString>
#include <QStringList>

namespace VarnekUti {

// For texts of the usual and of the large size; the sizes are those of the "AF" fonts (see
// platform/ui/fonts.h).
QString GetScreenFontName();
int GetScreenFontSize();
QString GetLargeFontName();
int GetLargeFontSize();
// Of owner-drawn grids.
QString GetGridFontName();
int GetGridFontSize();
// Of all grids, in pixels.
int GetDefaultRowHeight();

// The smallest number, in base 36, that no row of the table has as its id, nor any of the rows that the
// caller has added (id, tab, other cells). Empty when the table could not be read.
QString GetNextFreeId(const QString &table, const QString &field, const QStringList &addedRows);

} // namespace VarnekUti
