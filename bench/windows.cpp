// Filling a grid against the mere splitting of its texts.
#include "bench/measure.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Form.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

// With 20 columns these make 600,000 cells to fill and to read.
constexpr int rows = 30'000;
constexpr int columns = 20;

// Cells are joined by tabs, the separator that split() below cuts at; row 7 begins with "cell 0 of
// 7", a tab and "cell 1 of 7".
QStringList makeRows() {
    QStringList texts;
    for (int row = 0; row < rows; ++row) {
        QStringList cells;
        for (int column = 0; column < columns; ++column)
            cells << u"cell %1 of %2"_s.arg(column).arg(row);
        texts << cells.join(u'\t');
    }
    return texts;
}

} // namespace

int main(int argc, char **argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ui::startUp();
    const QStringList texts = makeRows();

    // As windows do it: row by row in a grid that is seen, then every cell is read once.
    const auto fill = [&] {
        // A new grid for each run, so that its construction and destruction are measured too and
        // no run finds rows of an earlier one.
        ui::FlexGrid grid;
        grid.resize(1000, 700);
        grid.setCols(columns);
        // Leaves row 0 in front of the added ones; the reading loop therefore starts at row 1.
        grid.setRows(1);
        grid.show();
        for (const QString &text : texts)
            grid.addItem(text);
        grid.repaintNow();
        qsizetype characters = 0;
        for (int row = 1; row < grid.rows(); ++row) {
            for (int column = 0; column < columns; ++column)
                characters += grid.cellText(row, column).size();
        }
        return characters;
    };
    const auto split = [&] {
        qsizetype characters = 0;
        for (const QString &text : texts) {
            const QStringList cells = text.split(u'\t');
            for (const QString &cell : cells)
                characters += cell.size();
        }
        return characters;
    };
    // Both sums leave out the tabs, so they agree only if the grid gives back as many characters
    // as went in. This is checked once before anything is measured.
    if (fill() != split()) {
        std::puts("The grid does not hold what was filled in.");
        return 1;
    }
    return bench::compare("fill a grid with 30,000 rows", 1.0, 15, fill, split) ? 0 : 1;
}
