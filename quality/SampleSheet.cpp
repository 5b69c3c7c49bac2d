/*
 * Keeps measured values in a grid, judges them against the limits of their measures and turns them
 * into records. The cells lie in one list, row after row; a measure with smaller samples has
 * closed cells, which has() tells apart. Values come in by insert or show, nextEmpty leads to the
 * next gap, and nextQuestion is asked until nothing is left to explain. Then records can run; it
 * needs a complete sheet, because it reads the value of each open cell without a test.
 */
#include "quality/SampleSheet.h"

#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/quality/Spci.h"
#include "data/quality/modSPCCommon.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int singlePrecision = 7; // digits

int decimalsOf(float number) {
    const QString text = localform::numberText(number, singlePrecision);
    const qsizetype symbol = text.indexOf(localform::decimalSymbol());
    return symbol < 0 ? 0 : int(text.size() - symbol - 1);
}

QString newId() {
    return modCommon::MakeUniqueName(program().device.CurrentDeviceId);
}

} // namespace

// With a resolution of 0.01 the value 2.5 becomes 2.50, while 2.125 keeps its three decimals.
// Reading the short text back drops the digits that a float carries beyond it; a text with an
// exponent is not read back.
QString measuredText(const Meas &measure, float value) {
    const QString shortest = localform::numberText(value, singlePrecision);
    return localform::fixedText(shortest.contains(u'E') ? value : *localform::toNumber(shortest),
                                std::max(decimalsOf(measure.Res), decimalsOf(value)));
}

QString countedText(const Meas &measure, float figure, float value) {
    constexpr int fewest = 3;
    return localform::fixedText(figure,
                                std::max(fewest, std::max(decimalsOf(measure.Res), decimalsOf(value)) + 1));
}

SampleSheet::SampleSheet(const QList<Column> &columns, int samples) : m_columns(columns) {
    for (const Column &column : columns)
        m_sampleSize = std::max<int>(m_sampleSize, column.measure.SizeSb);
    // Sizes 5 and 3 with two samples give ten rows, of which the second column uses rows 0 to 2
    // and 5 to 7.
    m_rows = m_sampleSize * samples;
    m_cells.resize(m_rows * cols());
}

int SampleSheet::countUntil(Place place) const {
    int count = 0;
    for (int row = 0; row <= place.row; ++row)
        count += has({row, place.col});
    return count;
}

void SampleSheet::show(const QList<CapturedValue> &stored) {
    for (int row = 0; row < stored.size(); ++row) {
        const CapturedValue &value = stored[row];
        at({row, 0}) = {.value = value.value.Value,
                        .isMarked = !value.value.Id_Issue.isEmpty(),
                        .issue = value.value.Id_Issue,
                        .comment = value.comment,
                        .stored = value};
    }
}

QString SampleSheet::textAt(Place place) const {
    const Cell &cell = at(place);
    if (!cell.value)
        return {};
    return measuredText(measure(place.col), *cell.value) + (cell.isMarked ? u"*"_s : QString());
}

// With a new value the average is judged anew, too, whose mark the first cell has.
void SampleSheet::insert(Place place, float value) {
    if (at(place).value == value)
        return;
    at(place).value = value;
    const Meas &limits = measure(place.col);
    // Taken before the loop, which overwrites the mark of row 0. While an open cell of the column
    // is empty, isAverageOut says false and a mark for the average falls.
    const bool isAverageMarked = at({0, place.col}).isMarked && isAverageOut(place.col);
    for (const int row : {0, place.row}) {
        Cell &cell = at({row, place.col});
        if (!cell.value)
            continue;
        cell.isMarked = limits.isOutOfControl(*cell.value) || (row == 0 && isAverageMarked);
        if (!cell.isMarked)
            cell.issue.clear();
    }
}

void SampleSheet::judgeBy(Meas version) {
    const auto column = std::ranges::find(m_columns, version.Id_Meas(),
                                          [](const Column &column) { return column.measure.Id_Meas(); });
    if (column == m_columns.end())
        return;
    // Rows and closed cells were laid out for the old sample size, so a new one would no longer
    // fit m_rows and has().
    version.SizeSb = column->measure.SizeSb; // as the sheet was begun
    column->measure = version;
    for (int row = 0; row < m_rows; ++row) {
        Cell &cell = at({row, int(column - m_columns.begin())});
        // Stored values keep the mark they came with. A new one with an issue stays marked even if
        // the new limits allow it.
        if (cell.value && cell.stored.former.Id.isEmpty())
            cell.isMarked = !cell.issue.isEmpty() || version.isOutOfControl(*cell.value);
    }
}

SampleSheet::Place SampleSheet::nextEmpty(bool columnByColumn) const {
    for (int i = 0; i < m_rows * cols(); ++i) {
        // With three rows and two columns, step 4 is row 1 of column 1 by columns, and row 2 of
        // column 0 by rows.
        const Place place = columnByColumn ? Place{i % m_rows, i / m_rows} : Place{i / cols(), i % cols()};
        if (has(place) && !at(place).value)
            return place;
    }
    return {};
}

bool SampleSheet::isAverageOut(int col) const {
    QList<float> values;
    for (int row = 0; row < m_rows; ++row) {
        if (!has({row, col}))
            continue;
        if (!at({row, col}).value)
            return false; // nobody knows yet
        values << *at({row, col}).value;
    }
    return !values.isEmpty() &&
           measure(col).isOutOfControl(modSPCCommon::averageOf(values.constData(), int(values.size())));
}

SampleSheet::Question SampleSheet::nextQuestion() {
    for (int col = 0; col < cols(); ++col) {
        for (int row = 0; row < m_rows; ++row) {
            const Cell &cell = at({row, col});
            if (cell.isMarked && Spci::GetType(cell.issue) != Spci::Normal)
                return {Question::Value, {row, col}};
        }
        // An issue of the first value explains the average, too.
        Cell &first = at({0, col});
        if (first.issue.isEmpty() && isAverageOut(col)) {
            // insert relies on this mark to know that the average was in question when a value is
            // corrected.
            first.isMarked = true;
            return {Question::Average, {0, col}};
        }
    }
    return {};
}

QList<CapturedValue> SampleSheet::records(const Spcd &capture, const QString &stamp) const {
    QList<CapturedValue> all;
    for (int col = 0; col < cols(); ++col) {
        QString subGroup;
        for (int row = 0; row < m_rows; ++row) {
            if (!has({row, col}))
                continue;
            const Cell &cell = at({row, col});
            CapturedValue next = cell.stored;
            if (!next.former.Id.isEmpty()) {
                subGroup = next.former.SubGroup; // for those that are added to it
            } else {
                // New values get one group for each sample: with samples of 5 another begins at
                // rows 0 and 5. A new value after stored ones joins theirs until the next sample
                // begins.
                if (subGroup.isEmpty() || row % m_sampleSize == 0)
                    subGroup = newId();
                next.value = capture;
                next.value.Id = newId();
                // Measure and moment complete the key that frmLocateSPC::ShowIn splits at the
                // hyphens into five parts.
                next.value.Id2 = QStringList{capture.Id2, measure(col).Id_Meas(), stamp}.join(u'-');
                next.value.SubGroup = subGroup;
            }
            next.value.Value = *cell.value;
            next.value.Id_Issue = cell.issue;
            next.comment = cell.comment;
            all.append(next);
        }
    }
    return all;
}
