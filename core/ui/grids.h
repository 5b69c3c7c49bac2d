// Lays out, fills, orders and searches grids of every kind: flex grids with data from row 1, list and
// owner-drawn grids with data from row 0.
#pragma once
#include "platform/ui/DrawGrid.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Form.h"
#include "platform/ui/ListGrid.h"

namespace VarnekUti {

// --- Columns. The specification has an entry for each column, such as "4AL,0AL,5NR": how many sample
// characters wide (0 hides), A for letters or N for digits, L, R or C for the alignment. Captions are a comma
// list, too.

void SetupGridHeaderRow(ui::FlexGrid *grid, const QString &columns, const QString &captions);
// Columns sharedFirst to sharedLast have one caption; 0 for none.
void SetupGridColumns(ui::FlexGrid *grid, const QString &columns, const QString &captions,
                      int sharedFirst = 0, int sharedLast = 0);
void SetupHeaderAndGridColumns(ui::ListGrid *grid, const QString &columns, ui::TitleGrid *titles,
                               const QString &captions);
// Gives the alignments (0 left, 1 right, 2 centre) to the painter of the cells. The title of the sorted
// column, the one in the tag of the title grid, is marked when the order is ascending.
QList<int> SetupOwnerDrawGridColumns(ui::DrawGrid *grid, const QString &columns, ui::TitleGrid *titles,
                                     const QString &captions, bool ascending);

// As wide as the widest text; hidden columns and those to leave alone stay. When the whole is wider than the
// grid, the column to shrink gives way (0: none).
void AutoFitGridColumns(ui::FlexGrid *grid, const QList<int> &leaveAlone, int columnToShrink);
void AutoFitTitledGridColumns(ui::ListGrid *grid, ui::TitleGrid *titles, const QList<int> &leaveAlone);

// --- Rows. Cells are separated by tabs.

// Adds the rows, up to the most that this kind of grid takes; the user is told when there are more.
void FillGridFromRows(const QStringList &rows, ui::GridBase *grid);
inline constexpr auto &FillListFromArray = FillGridFromRows; // the established name for list grids
// For lists whose newest records stand last: of more than the grid takes the first ones go, and the user is
// told.
void TellLimit(const ui::GridBase *grid);
int MostRows(const ui::GridBase *grid);
template <typename Record>
void LeaveLast(QList<Record> &records, const ui::GridBase *grid) {
    const int most = MostRows(grid);
    if (records.size() <= most)
        return;
    records = records.last(most);
    TellLimit(grid);
}
// The same with the form disabled and its progress shown.
void FillGridFromRowsWithProgress(ui::Form *form, QStringList rows, ui::FlexGrid *grid);
// No rows may also mean that the database did not answer: true, and the user was told. Right after reading.
bool TellUnanswered(const QStringList &rows);
bool RowsMatchOnColumns(const QStringList &cellsA, const QStringList &cellsB, const QList<int> &columns);

enum SortKind { SortNumbers = 1, SortTexts = 4 };
struct NewRow {
    int keyColumn = 0;
    QString key;
    QString name; // of the kind of record, for the message that it is there already
    int sortColumn = 0;
    QString sortValue;
    int sortKind = SortTexts; // other kinds: at the end
    bool repeatsAllowed = false;
    bool atEnd = false;
};
// Where a new row keeps the order of the grid; -1 after telling the user that its key is there already.
int FindGridInsertRow(const ui::GridBase *grid, const NewRow &row);
inline constexpr auto &FindListGridInsertRow = FindGridInsertRow;

// After the current row has moved by one: the next row on that side comes into view.
void KeepGridRowInView(ui::GridBase *grid);

// Numbers the rows anew, with five digits, and marks those that changed with "Y".
void RenumberGridRows(ui::GridBase *grid, int numberColumn, int markColumn);

} // namespace VarnekUti
