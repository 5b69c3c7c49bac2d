// Marks the rows of lists after they were filled. A kind or state is a small square before a name; whole rows
// have a colour only when they are chosen.
#pragma once
#include "app/gridCells.h"
#include "platform/ui/FlexGrid.h"

namespace modMain {

// A colour, and letters that are read on it: pastel colours need dark ones.
CellColors writtenOn(int back);
CellColors rowColors(bool isChosen);
void ColourRow(ui::FlexGrid *grid, int row, bool isChosen);

// Columns of each list. The square stands in the column `name`; links are signs in column 0.
struct ProductionColumns {
    int name = 0;
    int type = 0;     // of product
    int selected = 0; // not 0: chosen
    int paused = 0;
    int sync = 0; // begins with "*": refused by the ERP system
    int link = 0; // not empty: column 0 holds signs
    int mustBeFilled = -1;
};
void ColourProductionGrid(ui::FlexGrid *grid, int currentRow, const ProductionColumns &columns);

struct OrderPeriodColumns {
    int name = 0;
    int status = 0;
    int selected = 0;
    int warning = 0; // not empty: column 0 is red
};
void ColourSchedulePeriodsGrid(ui::FlexGrid *grid, int currentRow, const OrderPeriodColumns &columns);

struct TimeUsageColumns {
    int timeUsage = 0;
    int type = 0;
    int end = 0;
    int link = 0;
};
void ColourTimeUsageGrid(ui::FlexGrid *grid, const TimeUsageColumns &columns);

struct InspectionColumns {
    int name = 0;
    int state = 0;
    int colour = 0; // how near it is
    int selected = 0;
    int link = 0;
};
void ColourAutocontrolGrid(ui::FlexGrid *grid, const InspectionColumns &columns);
// The colours of a state; urgency is the colour of a task to do.
CellColors AutocontrolStateColours(int state, int urgency);

// A square in each row's own colour.
void ColourJudgedRows(ui::FlexGrid *grid, int name, int link, const QList<int> &colors);

void ColourListedRows(ui::FlexGrid *grid, const QList<int> &rows);
void ColourCheckedRows(ui::FlexGrid *grid, int column); // "1": chosen
void ColourCheckedRow(ui::FlexGrid *grid, int row, int column);

int MeasureTextHeight(const QString &text, const QString &fontName, double fontSize);

} // namespace modMain
