// Paints the cells of owner-drawn grids. Connect a painter to ui::DrawGrid::drawCell.
#pragma once
#include "platform/ui/DrawGrid.h"

class spcDraw;
struct MeasureView;
namespace modCons {
struct ConsGraph;
}

namespace modMain {

// What drawCell hands out.
struct Cell {
    const ui::DrawGrid *grid = nullptr;
    ui::Surface &surface;
    int row = 0;
    int col = 0;
    int left = 0;
    int top = 0;
    int width = 0;
    int height = 0;
};
struct CellColors {
    int back = 0;
    int fore = 0;
    int mark = -1; // of a small square before the text; -1: none
};
int headColor(const ui::DrawGrid &grid); // behind titles
// The one way in which all of them paint. Alignments are those of SetupOwnerDrawGridColumns; a column beyond
// the list has no text.
void paintCell(const Cell &cell, const CellColors &colors, const QList<int> &alignments);

// --- Lists of measured values, movements and stock
void PaintCellMarkColumn(const Cell &cell, const QList<int> &alignments, int markColumn); // "1": chosen
struct LinkMark {
    bool selected = false;
    bool strong = false;
    int linkColumn = 0;
};
void PaintCellLinkMark(const Cell &cell, const LinkMark &mark, const QList<int> &alignments);
void PaintCellLastColumn(const Cell &cell, bool selected, const QList<int> &alignments);

// --- Lists of work orders: a stripe in the colour of the status, the row in a tint of it
struct OrderCell {
    int alertColumn = -1;    // a text there raises an alert at the quantity
    bool outOfShift = false; // dimmed
};
void PaintScheduleGridCell(const Cell &cell, const OrderCell &order, const QList<int> &alignments);

// --- The main window's data grid
using CellColorTable = QList<QList<CellColors>>; // by row and column
struct DataView {
    enum Graph { // as the main window's views
        OeeFigures = 6,
        ControlChart,
        Histogram,
        Failures,
        FailuresOfProduct,
        PersonsInOut,
        TeamsInOut
    };
    int graph = Failures;
    int chart = 0; // the choice within it
    QString from;
    QString to;
    QString machine;
    bool operator==(const DataView &) const = default;
};
// Paints each cell of a view once: not again until another cell, another view, or force. Whoever fills the
// grid anew forces.
class DataGridPainter {
public:
    void PaintDataGridCell(const Cell &cell, const DataView &view, const CellColorTable &colors, bool force);

private:
    struct Painted {
        int row = -1;
        int col = -1;
        QRect place;
        DataView view;
        bool operator==(const Painted &) const = default;
    };
    bool isPainted(const Cell &cell, const DataView &view, bool force);
    Painted m_last;
};
// A chart of measured values in place of a table: the control chart, else the histogram of the first measure.
void GridMainPaintGraph(const Cell &cell, int graph, const MeasureView &measures, spcDraw &chart);
// What the machine consumed.
void GridMainPaintGraph(const Cell &cell, const modCons::ConsGraph &consumption);

} // namespace modMain
