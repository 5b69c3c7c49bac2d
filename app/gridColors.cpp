/*
 * Colours the rows of grids that hold their own texts, by the values in given columns. Each grid
 * has a rule for one row, which colourRows applies to all rows below the title while redrawing is
 * off. A rule colours the whole row first and then sets marks and single cells, since ColourRow
 * would overwrite them. The colour of a text follows from its ground through writtenOn.
 */
#include "app/gridColors.h"

#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/system/ProgramState.h"
#include "platform/ui/fonts.h"

using namespace Qt::StringLiterals;
using modCommon::PresentColor;

namespace modMain {
namespace {

// Handed to the grid where a cell gets no colour of its own.
constexpr int asTheRow = -1;

// An empty text or one that is not a number counts as zero, so as not set.
bool isSet(const ui::FlexGrid *grid, int row, int column) {
    return grid->cellText(row, column).toDouble() != 0;
}

// Links stand in column 0 as signs.
void showLink(ui::FlexGrid *grid, int row, int column) {
    // Only the font is changed: the letter that already stands in column 0 then appears as a sign.
    if (!grid->cellText(row, column).isEmpty())
        grid->setCellFont(row, 0, u"Wingdings"_s, 8);
}

// Colours each row of data; the grid is painted once, and never stays frozen.
template <typename Rule>
void colourRows(ui::FlexGrid *grid, const Rule &colourRow) {
    // Holds until the function is left, so the fixed row is also set before the grid is redrawn.
    const ui::RedrawOff quiet(*grid);
    for (int row = 1; row < grid->rows(); ++row)
        colourRow(row);
    // A grid with nothing but its title is left alone.
    if (grid->rows() > 1)
        grid->setFixedRows(1);
}

} // namespace

CellColors writtenOn(int back) {
    return {back, ui::fromQColor(ui::contrastTo(ui::toQColor(back)))};
}

CellColors rowColors(bool isChosen) {
    return isChosen ? writtenOn(PresentColor(modCommon::BLUE)) : CellColors{asTheRow, asTheRow};
}

// A row that is not chosen is written too, which takes away the colour of an earlier choice.
void ColourRow(ui::FlexGrid *grid, int row, bool isChosen) {
    const CellColors colors = rowColors(isChosen);
    for (int column = 0; column < grid->cols(); ++column)
        grid->setCellColors(row, column, colors.back, colors.fore);
}

void ColourProductionGrid(ui::FlexGrid *grid, int currentRow, const ProductionColumns &columns) {
    colourRows(grid, [&](int row) {
        ColourRow(grid, row, isSet(grid, row, columns.selected));
        showLink(grid, row, columns.link);
        const bool isPaused = grid->cellText(row, columns.paused).toInt() == 1;
        const int type = grid->cellText(row, columns.type).toInt();
        // A pause hides the kind of product: the mark is then light grey whatever the type says.
        grid->setCellMark(
            row, columns.name,
            PresentColor(isPaused ? int(modCommon::GREY_LIGHT) : modCommon::ProductStateColorRole(type)));
        if (grid->cellText(row, columns.sync).startsWith(u'*'))
            grid->setCellColors(row, 0, PresentColor(modCommon::GREY), asTheRow);
        // A negative column means that nothing has to be filled in. The red goes over the colour
        // of the row, so a gap shows in chosen rows as well.
        if (columns.mustBeFilled >= 0 && grid->cellText(row, columns.mustBeFilled).isEmpty())
            grid->setCellColors(row, columns.mustBeFilled, PresentColor(modCommon::RED), asTheRow);
    });
    if (currentRow != grid->row())
        grid->setRow(currentRow);
}

void ColourSchedulePeriodsGrid(ui::FlexGrid *grid, int currentRow, const OrderPeriodColumns &columns) {
    colourRows(grid, [&](int row) {
        ColourRow(grid, row, isSet(grid, row, columns.selected));
        const int status = grid->cellText(row, columns.status).toInt();
        grid->setCellMark(row, columns.name, PresentColor(modCommon::ScheduleStateColorRole(status, false)));
        const CellColors warning = writtenOn(PresentColor(modCommon::RED));
        // Only column 0 turns red; the rest of the row still shows whether it is chosen.
        if (!grid->cellText(row, columns.warning).isEmpty())
            grid->setCellColors(row, 0, warning.back, warning.fore);
    });
    if (currentRow != grid->row())
        grid->setRow(currentRow);
}

void ColourTimeUsageGrid(ui::FlexGrid *grid, const TimeUsageColumns &columns) {
    colourRows(grid, [&](int row) {
        ColourRow(grid, row, false);
        showLink(grid, row, columns.link);
        const QString type = grid->cellText(row, columns.type);
        const bool isUnjustified = grid->cellText(row, columns.timeUsage) == unjustified;
        // Without this test an empty type would be read as 0 and get that type's colour.
        if (isUnjustified || !type.isEmpty())
            grid->setCellMark(row, columns.timeUsage,
                              PresentColor(isUnjustified ? int(modCommon::RED)
                                                         : modCommon::TimeUseTypeColorRole(type.toInt())));
        if (!isUnjustified)
            return;
        // Here the text turns red and the ground stays, in the column of the time usage and the
        // one after it.
        for (const int column : {columns.timeUsage, columns.timeUsage + 1})
            grid->setCellColors(row, column, asTheRow, PresentColor(modCommon::RED));
    });
}

void ColourAutocontrolGrid(ui::FlexGrid *grid, const InspectionColumns &columns) {
    colourRows(grid, [&](int row) {
        ColourRow(grid, row, grid->cellText(row, columns.selected) == u"1");
        showLink(grid, row, columns.link);
        // Only the ground colour is used, as the mark has no text on it.
        grid->setCellMark(row, columns.name,
                          AutocontrolStateColours(grid->cellText(row, columns.state).toInt(),
                                                  grid->cellText(row, columns.colour).toInt())
                              .back);
    });
}

void ColourJudgedRows(ui::FlexGrid *grid, int name, int link, const QList<int> &colors) {
    colourRows(grid, [&](int row) {
        ColourRow(grid, row, false);
        showLink(grid, row, link);
        // The list has no entry for the title, so row 1 takes the first colour. A row beyond its
        // end gets 0.
        grid->setCellMark(row, name, colors.value(row - 1));
    });
}

CellColors AutocontrolStateColours(int state, int urgency) {
    // The state is the index: 2 gives yellow and 6 dark grey. States outside the list, such as 7
    // or -1, get light grey.
    static constexpr int roles[] = {modCommon::GREY_LIGHT, modCommon::GREEN,        modCommon::YELLOW,
                                    modCommon::RED,        modCommon::LIGHT_ORANGE, modCommon::ORANGE,
                                    modCommon::GREY_DARK};
    // In state 0 the second argument is used directly as a colour, not as a role to look up.
    if (state == 0)
        return writtenOn(urgency);
    const bool isKnown = state > 0 && state < int(std::size(roles));
    return writtenOn(PresentColor(isKnown ? roles[state] : int(modCommon::GREY_LIGHT)));
}

void ColourListedRows(ui::FlexGrid *grid, const QList<int> &rows) {
    // Rows that are not listed lose their colour, so the list must name all chosen rows, counted
    // from 1 below the title.
    colourRows(grid, [&](int row) { ColourRow(grid, row, rows.contains(row)); });
}

void ColourCheckedRows(ui::FlexGrid *grid, int column) {
    colourRows(grid, [&](int row) { ColourCheckedRow(grid, row, column); });
}

// Can be called alone when a single row changes. Only the exact text 1 counts, unlike in isSet,
// where any number other than zero does.
void ColourCheckedRow(ui::FlexGrid *grid, int row, int column) {
    ColourRow(grid, row, grid->cellText(row, column) == u"1");
}

int MeasureTextHeight(const QString &text, const QString &fontName, double fontSize) {
    // Rounded up so that the text is not cut off: 13.2 gives 14.
    return int(std::ceil(fonts::measure(text, fonts::font(fontName, fontSize)).height()));
}

} // namespace modMain
