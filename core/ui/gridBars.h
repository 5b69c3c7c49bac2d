// Focus, the scroll bars that stand beside grids, and selections of lists.
#pragma once
#include "controls/button/TarskButton.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/ListGrid.h"
#include "platform/ui/ScrollBar.h"

namespace modGUI_Uti {

// Gives the focus when that is possible; data grids never get it this way. False when nothing was asked for.
bool SafeSetFocus(ui::Widget *control);

// Shows the bars that the grid needs and hides the others; the grid gives them room and takes it back. The
// title grid follows the width. A control in the corner between the bars keeps the vertical one visible.
// Everything but the grid may be nullptr.
void SyncGridScrollBars(ui::ListGrid *grid, ui::TitleGrid *titles, ui::ScrollBar *horizontal,
                        ui::ScrollBar *vertical, ui::Widget *corner = nullptr);
// Before a connected grid gets another place: its bars come back when it stands there.
void ReleaseBars(ui::GridBase *grid);
void SyncFlexGridScrollBars(ui::FlexGrid *grid, ui::ScrollBar *horizontal, ui::ScrollBar *vertical);
// Grid, titles and bars follow each other from then on; the bars come and go by themselves, also with the
// grid.
void ConnectGridBars(ui::GridBase *grid, ui::TitleGrid *titles, ui::ScrollBar *horizontal,
                     ui::ScrollBar *vertical, ui::Widget *corner = nullptr);
// One bar alone. Calling twice changes the grid once.
void ShowHorizontalBar(ui::GridBase *grid, ui::ScrollBar *horizontal, ui::ScrollBar *vertical, bool show);
void ShowVerticalBar(ui::GridBase *grid, ui::TitleGrid *titles, ui::ScrollBar *vertical,
                     ui::ScrollBar *horizontal, bool show);

// The whole row, at the top; nothing when there is no such row.
void SelectGridRow(ui::FlexGrid *grid, int row);
QList<QStringList> GridToArray(const ui::GridBase *grid);
// The characters of column 0 are marks.
void SymbolFontFirstColumn(ui::FlexGrid *grid);

// A label opens from its height to so many rows of it, or closes again.
void SetHeightByRows(ui::Widget *control, int height, int rows);

// The first ones, at least one when any is selected.
QStringList SelectedListTexts(const ui::ListBox *list, int maximum);
// Keeps the latest selections. The caller holds a stamp for each item, which tells when it was selected.
void LimitListSelection(ui::ListBox *list, int maximum, QStringList &stamps);
// A list that takes the place of one entry at rest, as high as the control beside it. Open it reaches over
// what is above or below, up to an edge, as far as it has entries.
void PlaceFoldingList(ui::ListBox *list, TarskButton *more, const ui::Widget *beside, int edge, bool isOpen);
bool SelectListItemByText(const QString &text, ui::ListBox *list, bool exact);

} // namespace modGUI_Uti
