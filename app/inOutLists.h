// Who clocked in and out on a machine in a period, as rows behind those of a grid.
#pragma once
#include "app/gridCells.h"
#include "platform/ui/FlexGrid.h"

namespace modMain {

// For the main window's data grid; `colors` becomes those of all its cells.
void FillTeamInOutGrid(ui::DrawGrid *grid, const QString &machine, const QString &from, const QString &to,
                       CellColorTable &colors);
void FillPersonInOutGrid(ui::DrawGrid *grid, const QString &machine, const QString &from, const QString &to,
                         CellColorTable &colors);

void FillTeamInOutList(ui::FlexGrid *grid, const QString &machine, const QString &from, const QString &to);
void FillPersonInOutList(ui::FlexGrid *grid, const QString &machine, const QString &from, const QString &to);

} // namespace modMain
