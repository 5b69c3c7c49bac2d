#include "core/ui/grids.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "platform/ui/fonts.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

namespace VarnekUti {

namespace {

constexpr int flexCentre = 4;
constexpr int listCentre = 2;

int firstDataRow(const ui::GridBase *grid) {
    return qobject_cast<const ui::FlexGrid *>(grid) ? 1 : 0;
}

// What a cell needs beside its text.
int marginsOf(const ui::GridBase *grid) {
    return 2 * grid->cellMargin();
}

int widthOf(const ui::GridBase *grid, const QString &text) {
    return int(std::ceil(grid->textWidth(text))) + marginsOf(grid);
}

// An entry of a column specification.
struct ColumnPlan {
    int width = 0;
    QChar alignment;

    int flexAlignment() const { return alignment == u'R' ? 7 : alignment == u'C' ? flexCentre : 1; }
    int listAlignment(int other) const {
        return alignment == u'L' ? 0 : alignment == u'R' ? 1 : alignment == u'C' ? listCentre : other;
    }
};

QList<ColumnPlan> planColumns(const ui::GridBase *grid, const QString &specification) {
    QList<ColumnPlan> columns;
    const QStringList entries = specification.split(u',');
    for (const QString &entry : entries) {
        bool isNumber = false;
        const int count = entry.chopped(std::min<qsizetype>(2, entry.size())).toInt(&isNumber);
        if (!isNumber)
            throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
        const QChar sample = entry[entry.size() - 2] == u'A' ? u'W' : u'1';
        columns.append({count > 0 ? widthOf(grid, QString(count, sample)) : 0, entry.back()});
    }
    return columns;
}

void layOutFlexColumns(ui::FlexGrid *grid, const QString &specification,
                       const std::function<QString(int)> &caption) {
    const ui::RedrawOff quiet(*grid);
    const QList<ColumnPlan> columns = planColumns(grid, specification);
    grid->setCols(int(columns.size()));
    grid->setFixedRows(0);
    grid->setRows(1);
    for (int column = 0; column < columns.size(); ++column) {
        grid->setCellText(0, column, caption(column));
        grid->setFixedAlignment(column, flexCentre);
        grid->setColWidth(column, columns[column].width);
        grid->setColAlignment(column, columns[column].flexAlignment());
    }
}

// Both grids get the same columns; the title grid one row of captions.
QList<ColumnPlan> layOutTitledColumns(ui::ListGrid *grid, const QString &specification, ui::TitleGrid *titles,
                                      const QStringList &captions) {
    const QList<ColumnPlan> columns = planColumns(grid, specification);
    for (ui::ListGrid *each : {grid, static_cast<ui::ListGrid *>(titles)}) {
        each->setCols(int(columns.size()));
        for (int column = 0; column < columns.size(); ++column)
            each->setColWidth(column, columns[column].width);
    }
    for (int column = 0; column < columns.size(); ++column)
        titles->setColAlignment(column, listCentre);
    titles->setRows(0);
    titles->addItem(captions.join(u'\t'));
    return columns;
}

// Captions are a little stronger than the data.
int captionWidth(const ui::GridBase *grid, int column) {
    const QFont font = fonts::font(grid->fontName(), grid->fontSize(), QFont::Medium);
    return int(std::ceil(fonts::measure(grid->cellText(0, column), font).width())) + marginsOf(grid);
}

// The first row of the titles, which may be those of the grid itself, has the captions.
void fitColumns(ui::GridBase *grid, ui::GridBase *titles, const QList<int> &leaveAlone) {
    QList<int> columns;
    QList<int> widths(grid->cols(), widthOf(grid, u"M"_s));
    for (int column = 0; column < grid->cols(); ++column) {
        if (grid->colWidth(column) == 0 || leaveAlone.contains(column))
            continue;
        columns << column;
        widths[column] = std::max(widths[column], captionWidth(titles, column));
    }
    const QFontMetricsF metrics(grid->font());
    for (int row = firstDataRow(grid); row < grid->rows(); ++row) {
        for (const int column : std::as_const(columns)) {
            const QString text = grid->shownText(row, column);
            const int around = marginsOf(grid) + grid->markWidth(row, column);
            // Short texts are not measured: none of their letters is wide enough to matter.
            if (double(text.size()) * metrics.maxWidth() > widths[column] - around)
                widths[column] =
                    std::max(widths[column], int(std::ceil(metrics.horizontalAdvance(text))) + around);
        }
    }
    for (const int column : std::as_const(columns)) {
        grid->setColWidth(column, widths[column]);
        titles->setColWidth(column, widths[column]);
    }
}

void shrinkToFit(ui::FlexGrid *grid, int column) {
    double total = 0;
    for (int each = 0; each < grid->cols(); ++each)
        total += grid->colWidth(each);
    const double excess = total - 0.95 * grid->width();
    if (excess > 0 && grid->colWidth(column) > excess)
        grid->setColWidth(column, grid->colWidth(column) - excess);
}

void fixCaptionRow(ui::GridBase *grid) {
    if (auto *flex = qobject_cast<ui::FlexGrid *>(grid); flex && flex->rows() > 1)
        flex->setFixedRows(1);
}

// Does the new row go before this one?
bool comesBefore(const NewRow &row, const QString &other) {
    return (row.sortKind == SortTexts && other >= row.sortValue) ||
           (row.sortKind == SortNumbers && other.toInt() >= row.sortValue.toInt());
}

} // namespace

int MostRows(const ui::GridBase *grid) {
    if (qobject_cast<const ui::FlexGrid *>(grid))
        return 32767;
    return qobject_cast<const ui::DrawGrid *>(grid) ? 1600 : 2900;
}

void TellLimit(const ui::GridBase *grid) {
    VarnekLan::ShowMessage(u"Max_Rec"_s, QString::number(MostRows(grid)));
}

void SetupGridHeaderRow(ui::FlexGrid *grid, const QString &columns, const QString &captions) {
    SetupGridColumns(grid, columns, captions);
    grid->setBackColorFixed(modCommon::PresentColor(modCommon::TITLE));
}

void SetupGridColumns(ui::FlexGrid *grid, const QString &columns, const QString &captions, int sharedFirst,
                      int sharedLast) {
    const QStringList texts = captions.split(u',');
    layOutFlexColumns(grid, columns, [&](int column) {
        if (sharedFirst == 0 || column < sharedFirst)
            return texts.value(column);
        return texts.value(column <= sharedLast ? sharedFirst : column - (sharedLast - sharedFirst));
    });
}

void SetupHeaderAndGridColumns(ui::ListGrid *grid, const QString &columns, ui::TitleGrid *titles,
                               const QString &captions) {
    const QList<ColumnPlan> plans = layOutTitledColumns(grid, columns, titles, captions.split(u','));
    for (int column = 0; column < plans.size(); ++column)
        grid->setColAlignment(column, plans[column].listAlignment(grid->colAlignment(column)));
}

QList<int> SetupOwnerDrawGridColumns(ui::DrawGrid *grid, const QString &columns, ui::TitleGrid *titles,
                                     const QString &captions, bool ascending) {
    QStringList texts = captions.split(u',');
    bool isSorted = false;
    const int sorted = titles->tag().toInt(&isSorted);
    if (isSorted && ascending && sorted >= 0 && sorted < texts.size())
        texts[sorted] += u" ^"_s;
    QList<int> alignments;
    const QList<ColumnPlan> plans = layOutTitledColumns(grid, columns, titles, texts);
    for (const ColumnPlan &plan : plans)
        alignments.append(plan.width == 0 ? 0 : plan.listAlignment(1));
    return alignments;
}

void AutoFitGridColumns(ui::FlexGrid *grid, const QList<int> &leaveAlone, int columnToShrink) {
    const ui::RedrawOff quiet(*grid);
    fitColumns(grid, grid, leaveAlone);
    if (columnToShrink >= 1)
        shrinkToFit(grid, columnToShrink);
}

void AutoFitTitledGridColumns(ui::ListGrid *grid, ui::TitleGrid *titles, const QList<int> &leaveAlone) {
    const ui::RedrawOff quiet(*grid);
    fitColumns(grid, titles, leaveAlone);
}

void FillGridFromRows(const QStringList &rows, ui::GridBase *grid) {
    const int most = MostRows(grid);
    grid->addItems(rows.size() > most ? rows.first(most) : rows);
    fixCaptionRow(grid);
    if (rows.size() > most)
        TellLimit(grid);
}

// Events go on meanwhile and may change the caller's list, so the rows come as a copy.
void FillGridFromRowsWithProgress(ui::Form *form, const QStringList rows, ui::FlexGrid *grid) {
    constexpr int rowsAtOnce = 1000;
    if (rows.size() <= rowsAtOnce) {
        FillGridFromRows(rows, grid);
        return;
    }
    const QPointer<ui::Form> window(form);
    const QPointer<ui::FlexGrid> target(grid);
    const QPointer<QWidget> focus(form->focusWidget()); // a disabled form loses it
    const qsizetype count = std::min<qsizetype>(rows.size(), MostRows(grid));
    {
        Progress progress;
        const ui::RedrawOff quiet(*grid);
        form->setEnabled(false);
        const auto enableAgain = qScopeGuard([&] {
            if (window)
                window->setEnabled(true);
        });
        for (qsizetype first = 0; target && first < count; first += rowsAtOnce) {
            target->addItems(rows.sliced(first, std::min<qsizetype>(rowsAtOnce, count - first)));
            progress.show(double(first) / double(count));
            QCoreApplication::processEvents();
        }
    }
    if (!window || !target)
        return;
    window->bringToFront();
    if (focus)
        focus->setFocus();
    fixCaptionRow(target);
    if (rows.size() > count)
        TellLimit(target);
}

bool RowsMatchOnColumns(const QStringList &cellsA, const QStringList &cellsB, const QList<int> &columns) {
    return std::all_of(columns.begin(), columns.end(),
                       [&](int column) { return cellsA.value(column) == cellsB.value(column); });
}

bool TellUnanswered(const QStringList &rows) {
    const bool failed = rows.isEmpty() && !wasAnswered();
    if (failed)
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    return failed;
}

int FindGridInsertRow(const ui::GridBase *grid, const NewRow &row) {
    int position = grid->rows();
    if (row.atEnd)
        return position;
    for (int i = firstDataRow(grid); i < grid->rows(); ++i) {
        if (!row.repeatsAllowed && grid->cellText(i, row.keyColumn) == row.key) {
            VarnekLan::ShowMessage(u"REPE"_s, row.name);
            return -1;
        }
        if (position == grid->rows() && comesBefore(row, grid->cellText(i, row.sortColumn)))
            position = i;
        if (position < grid->rows() && row.repeatsAllowed)
            break;
    }
    return position;
}

void KeepGridRowInView(ui::GridBase *grid) {
    ui::afterPress(grid, [grid] {
        const int top = grid->topRow();
        if (grid->row() == top && top > firstDataRow(grid))
            grid->setTopRow(top - 1);
        else if (grid->row() < grid->rows() - 1 && !grid->isRowVisible(grid->row() + 1))
            grid->setTopRow(top + 1);
    });
}

void RenumberGridRows(ui::GridBase *grid, int numberColumn, int markColumn) {
    const ui::RedrawOff quiet(*grid);
    for (int row = firstDataRow(grid); row < grid->rows(); ++row) {
        const QString number = u"%1"_s.arg(row, 5, 10, QChar(u'0'));
        if (grid->cellText(row, numberColumn) == number)
            continue;
        grid->setCellText(row, numberColumn, number);
        grid->setCellText(row, markColumn, u"Y"_s);
    }
}

} // namespace VarnekUti
