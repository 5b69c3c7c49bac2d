/*
 * Paints the cells of owner-drawn grids: colours are chosen from the texts in the cell's row, then
 * the ground is filled and the text written over it. The simple lists go through paintCell, while
 * work orders and the main data grid call paintBack and paintText themselves, to add a stripe or a
 * sign or to choose the alignment. Charts use the whole cell as their paper. Only DataGridPainter
 * keeps a state between calls, the last cell that it was asked for.
 */
#include "app/gridCells.h"
#include "app/gridColors.h"
#include "app/measureView.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "graphics/consumptionGraph.h"
#include "graphics/spcDraw.h"
#include "platform/regional.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;
using modCommon::PresentColor;

namespace modMain {

namespace {

// The alignment lists hold these values as plain numbers. NoText must stay last, since paintText
// takes everything from there on as no text.
enum Alignment { Left, Right, Centre, NoText };

// The grid's own: dark at night.
CellColors plain(const Cell &cell) {
    return {cell.grid->backColor(), cell.grid->foreColor()};
}
int mixed(int first, int second, double weight) {
    return ui::fromQColor(ui::mix(ui::toQColor(first), ui::toQColor(second), weight));
}
int weakText(const CellColors &colors) {
    return ui::fromQColor(ui::paleOn(ui::toQColor(colors.fore), ui::toQColor(colors.back)));
}
CellColors chosen() {
    return writtenOn(PresentColor(modCommon::BLUE));
}
CellColors urgent() {
    return writtenOn(PresentColor(modCommon::RED));
}

// Must come before anything else in the cell, because it covers the whole of it. The reset drops
// what earlier drawing has left set on the surface.
void paintBack(const Cell &cell, int color) {
    cell.surface.reset();
    cell.surface.setFont(cell.grid->font());
    cell.surface.setBrushColor(color);
    cell.surface.fillCell();
    cell.surface.setPenColor(cell.grid->gridColor());
    // The last row of pixels inside the cell: a top of 40 and a height of 20 give 59.
    const int bottom = cell.top + cell.height - 1;
    cell.surface.drawLine(cell.left, bottom, cell.left + cell.width, bottom);
}

// Gives the width that it takes.
double paintMark(const Cell &cell, double left, const CellColors &colors) {
    if (colors.mark < 0)
        return 0;
    // In a cell 20 high the square measures 8 and starts 6 below the top. The text then moves
    // right by 8 and the margin.
    const double size = std::round(cell.height * 0.4);
    cell.surface.setBrushColor(colors.mark);
    cell.surface.setPenColor(ui::fromQColor(ui::outlineOf(ui::toQColor(colors.mark))));
    cell.surface.drawRectangle(left, cell.top + (cell.height - size) / 2, size, size);
    return size + cell.grid->cellMargin();
}

// indent: what stands at the left edge already.
void paintText(const Cell &cell, const CellColors &colors, int alignment, double indent = 0) {
    const QString text = cell.grid->shownText(cell.row, cell.col);
    const double margin = cell.grid->cellMargin();
    // The mark is painted here, ahead of the test for text, so that a cell without text still
    // shows it.
    const double start = cell.left + margin + indent + paintMark(cell, cell.left + margin + indent, colors);
    if (text.isEmpty() || alignment < Left || alignment >= NoText)
        return;
    const QSizeF size = fonts::measure(text, cell.grid->font());
    // What is left over beside the text. With a width of 100, a margin of 4 and a text of 60 it is
    // 32, so the text starts at 4, 20 or 36 for left, centre or right. For a text that is too long
    // it is negative, and the start is used instead.
    const double room = cell.left + cell.width - margin - size.width() - start;
    const double left = start + (alignment == Left ? 0 : alignment == Right ? room : room / 2);
    cell.surface.setTextColor(colors.fore);
    // What is too long shows its beginning.
    cell.surface.drawText(std::nearbyint(std::max(left, start)), cell.top + (cell.height - size.height()) / 2,
                          text);
}

// --- Work orders

// A due date that has passed, or that nobody has set.
bool isLate(const Cell &cell, int status) {
    if (cell.col != sche::ColDueDate || status < Scst::Scheduled || status > Scst::Paused)
        return false;
    // A text that cannot be read as a date counts as late, just like an empty one.
    const auto due = localform::toDate(cell.grid->cellText(cell.row, cell.col));
    return !due || *due < Regional::SafeNow();
}

// Orders that are only planned have the grid's own: white rows would dazzle at night.
int statusColor(const Cell &cell, int status) {
    const int role = modCommon::ScheduleStateColorRole(status, false);
    return role == modCommon::WHITE ? cell.grid->backColor() : PresentColor(role);
}

CellColors orderColors(const Cell &cell, const OrderCell &order, int status) {
    // A negative alert column switches the alert off.
    const bool hasAlert = order.alertColumn >= 0 && cell.col == sche::ColQt &&
                          !cell.grid->cellText(cell.row, order.alertColumn).isEmpty();
    // The order of these tests is the precedence: a warning hides the choice, and the choice hides
    // the tint of the status.
    if (hasAlert || isLate(cell, status))
        return urgent();
    // Any text other than 0 counts as chosen, an empty one included.
    if (cell.grid->cellText(cell.row, sche::ColUpdQT) != u"0")
        return chosen();
    CellColors colors = plain(cell);
    const bool isNight = ui::luminance(ui::toQColor(colors.back)) < 128;
    colors.back = mixed(statusColor(cell, status), colors.back, isNight ? 0.3 : 0.38);
    // Comes after the tint, because the weak colour is worked out against the ground on which it
    // will stand.
    if (order.outOfShift)
        colors.fore = weakText(colors);
    return colors;
}

} // namespace

int headColor(const ui::DrawGrid &grid) {
    return mixed(grid.foreColor(), grid.backColor(), 0.15);
}

void paintCell(const Cell &cell, const CellColors &colors, const QList<int> &alignments) {
    paintBack(cell, colors.back);
    paintText(cell, colors, alignments.value(cell.col, NoText));
}

void PaintCellMarkColumn(const Cell &cell, const QList<int> &alignments, int markColumn) {
    const bool isChosen = cell.grid->cellText(cell.row, markColumn) == u"1";
    paintCell(cell, isChosen ? chosen() : plain(cell), alignments);
}

void PaintCellLinkMark(const Cell &cell, const LinkMark &mark, const QList<int> &alignments) {
    CellColors colors = chosen();
    // The choice wins over everything else. Otherwise a link changes only the ground and a missing
    // strong only the text, so a row can show both.
    if (!mark.selected) {
        const bool isLinked = cell.grid->cellText(cell.row, mark.linkColumn).startsWith(u'*');
        colors = plain(cell);
        if (!mark.strong)
            colors.fore = weakText(colors);
        if (isLinked)
            colors.back = headColor(*cell.grid);
    }
    paintCell(cell, colors, alignments);
}

void PaintCellLastColumn(const Cell &cell, bool selected, const QList<int> &alignments) {
    CellColors colors = selected ? chosen() : plain(cell);
    if (!selected && cell.col != cell.grid->cols() - 1)
        colors.fore = weakText(colors);
    paintCell(cell, colors, alignments);
}

void PaintScheduleGridCell(const Cell &cell, const OrderCell &order, const QList<int> &alignments) {
    constexpr int stripe = 5;
    const int status = cell.grid->cellText(cell.row, sche::ColStatus).toInt();
    const CellColors colors = orderColors(cell, order, status);
    // Goes by the position on the screen, not by the number of the column.
    const bool isFirst = cell.left == 0;
    paintBack(cell, colors.back);
    if (isFirst) {
        // The stripe has the full colour of the status, so the status can still be seen when the
        // row is red or blue.
        const int state = statusColor(cell, status);
        cell.surface.setBrushColor(state);
        cell.surface.setPenColor(state);
        cell.surface.drawRectangle(0, cell.top, stripe, cell.height);
    }
    const double indent = isFirst ? stripe : 0;
    // In the link column a text is replaced by a sign; without one the cell is painted like the
    // others.
    if (cell.col != sche::ColLink || cell.grid->cellText(cell.row, cell.col).isEmpty())
        return paintText(cell, colors, alignments.value(cell.col, NoText), indent);
    // It has messages. What the cell holds is for who opens them.
    const double size = std::min(cell.width - indent, cell.height * 0.7);
    cell.surface.setTextColor(colors.fore);
    // Centred in what the stripe leaves free: a cell 30 wide and 20 high without a stripe has a
    // sign of 14, 8 from the left and 3 from the top.
    cell.surface.drawGlyph({cell.left + indent + (cell.width - indent - size) / 2,
                            cell.top + (cell.height - size) / 2, size, size},
                           fonts::glyph(u"Wingdings"_s, u'*'));
}

// --- The main window's data grid

bool DataGridPainter::isPainted(const Cell &cell, const DataView &view, bool force) {
    const Painted wanted{cell.row, cell.col, {cell.left, cell.top, cell.width, cell.height}, view};
    // The exchange stands first so that the cell is remembered even when force is set. Only one
    // cell is kept: going to another and back paints again.
    return wanted == std::exchange(m_last, wanted) && !force;
}

void DataGridPainter::PaintDataGridCell(const Cell &cell, const DataView &view, const CellColorTable &table,
                                        bool force) {
    if (isPainted(cell, view, force))
        return;
    CellColors colors = plain(cell);
    int alignment = Left;
    switch (view.graph) {
    case DataView::OeeFigures:
        // The first column holds names and stays left. The colours come from the table, as for the
        // two views below.
        alignment = cell.col > 0 ? Right : Left;
        [[fallthrough]];
    case DataView::PersonsInOut:
    case DataView::TeamsInOut:
        // A row or column that the table lacks keeps the grid's own colours.
        colors = table.value(cell.row).value(cell.col, colors);
        break;
    case DataView::Failures:
    case DataView::FailuresOfProduct:
        // The first row and the first column serve as titles.
        if (cell.row == 0 || cell.col == 0)
            colors.back = headColor(*cell.grid);
        alignment = cell.col >= 1 && cell.col <= 3 ? Right : Left; // number and minutes
        break;
    default:
        break;
    }
    paintBack(cell, colors.back);
    paintText(cell, colors, alignment);
}

// The paper for a chart, and its letters: charts have many numbers.
static QFont preparePaper(const Cell &cell) {
    const CellColors colors = plain(cell);
    cell.surface.reset();
    cell.surface.setBrushColor(colors.back);
    cell.surface.setTextColor(colors.fore);
    cell.surface.fillCell();
    constexpr double share = 0.85;
    QFont font = cell.grid->font();
    // The size is asked of the font in use, because a font set in points has no pixel size of its
    // own. 24 pixels become 20.
    font.setPixelSize(int(share * QFontInfo(font).pixelSize()));
    return font;
}

void GridMainPaintGraph(const Cell &cell, const modCons::ConsGraph &consumption) {
    modCons::PaintConsGraph(cell.surface, preparePaper(cell), consumption);
}

void GridMainPaintGraph(const Cell &cell, int graph, const MeasureView &measures, spcDraw &chart) {
    // Comes before the test, so that the old chart is wiped even when there are no measures yet.
    const QFont font = preparePaper(cell);
    if (measures.machine.isEmpty())
        return; // they are on their way
    if (graph == DataView::Histogram)
        chart.DrawHistogram(cell.surface, font, measures.series.value(0));
    else
        chart.DrawControl(cell.surface, font, measures.series);
}

} // namespace modMain
