/*
 * Loads in and out records of teams or persons on a machine into a grid and marks the first cell
 * of each data row with a colour. The public functions differ in the loader and in the kind of
 * grid; one of the two `fill` overloads does the rest. Row 0 counts as the heading and gets no
 * mark. For a DrawGrid the colours go into the caller's table, for a FlexGrid into the grid
 * itself.
 */
#include "app/inOutLists.h"

#include "core/common/modCommon.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"

using namespace Qt::StringLiterals;
using modCommon::PresentColor;

namespace modMain {
namespace {

// Only the exact text "IN" is green; any other, "in" and an empty cell included, is yellow.
int markOf(const QString &inOrOut) {
    return PresentColor(inOrOut == u"IN" ? modCommon::GREEN : modCommon::YELLOW);
}

QStringList teamRows(const QString &machine, const QString &from, const QString &to) {
    QStringList rows;
    Tste::Load(machine, from, to, rows);
    return rows;
}
QStringList personRows(const QString &machine, const QString &from, const QString &to) {
    QStringList rows;
    Tspe().Load(machine, from, to, rows);
    return rows;
}

void fill(ui::DrawGrid *grid, const QStringList &rows, CellColorTable &colors) {
    const ui::RedrawOff quiet(*grid);
    grid->addItems(rows);
    colors.clear();
    for (int row = 0; row < grid->rows(); ++row) {
        // Sized by the grid's own rows and columns, not by `rows`, so that the table fits whatever
        // the grid holds after the adding.
        colors << QList<CellColors>(grid->cols(),
                                    {row == 0 ? headColor(*grid) : grid->backColor(), grid->foreColor()});
        // Without columns the row's list is empty, and index 0 would lie outside it.
        if (row > 0 && grid->cols() > 0)
            colors[row][0].mark = markOf(grid->cellText(row, 0));
    }
}

void fill(ui::FlexGrid *grid, const QStringList &rows) {
    const ui::RedrawOff quiet(*grid);
    grid->addItems(rows);
    if (grid->rows() > 1)
        grid->setFixedRows(1);
    for (int row = 1; row < grid->rows(); ++row)
        grid->setCellMark(row, 0, markOf(grid->cellText(row, 0)));
}

} // namespace

void FillTeamInOutGrid(ui::DrawGrid *grid, const QString &machine, const QString &from, const QString &to,
                       CellColorTable &colors) {
    fill(grid, teamRows(machine, from, to), colors);
}

void FillPersonInOutGrid(ui::DrawGrid *grid, const QString &machine, const QString &from, const QString &to,
                         CellColorTable &colors) {
    fill(grid, personRows(machine, from, to), colors);
}

void FillTeamInOutList(ui::FlexGrid *grid, const QString &machine, const QString &from, const QString &to) {
    fill(grid, teamRows(machine, from, to));
}

void FillPersonInOutList(ui::FlexGrid *grid, const QString &machine, const QString &from, const QString &to) {
    fill(grid, personRows(machine, from, to));
}

} // namespace modMain
