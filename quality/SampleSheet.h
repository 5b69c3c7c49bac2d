// The values that somebody enters together: a column for each measure, a row for each value. The measure with
// the largest samples decides how many rows there are; where another one needs less, cells stay closed.
#pragma once
#include "data/quality/Meas.h"
#include "data/quality/capturedValues.h"

class SampleSheet {
public:
    struct Cell {
        std::optional<float> value;
        bool isMarked = false; // it needs an issue
        QString issue;
        QString comment;
        CapturedValue stored; // without an id the value is new
    };
    struct Place {
        int row = -1;
        int col = -1;
        bool operator==(const Place &) const = default;
    };
    struct Column {
        Meas measure;
        QString unit;
    };

    SampleSheet() = default;
    SampleSheet(const QList<Column> &columns, int samples);
    // With one column: the values that are stored already.
    void show(const QList<CapturedValue> &stored);

    int rows() const { return m_rows; }
    int cols() const { return int(m_columns.size()); }
    int sampleSize() const { return m_sampleSize; } // the largest
    const QList<Column> &columns() const { return m_columns; }
    const Meas &measure(int col) const { return m_columns[col].measure; }
    // Is there such a cell, and does it need a value?
    bool has(Place place) const {
        return place.row >= 0 && place.row < m_rows && place.col >= 0 && place.col < cols() &&
               place.row % m_sampleSize < measure(place.col).SizeSb;
    }
    // How many values the measure needs up to and including a row.
    int countUntil(Place place) const;
    Cell &at(Place place) { return m_cells[place.row * cols() + place.col]; }
    const Cell &at(Place place) const { return m_cells[place.row * cols() + place.col]; }
    QString textAt(Place place) const;

    void insert(Place place, float value);
    // Other limits may hold by now: new values are judged anew.
    void judgeBy(Meas version);
    // The first cell without a value; none when the sheet is complete.
    Place nextEmpty(bool columnByColumn) const;
    bool isComplete() const { return m_rows > 0 && cols() > 0 && !has(nextEmpty(false)); }

    // What has to be explained before the values can be stored.
    struct Question {
        enum Kind { None, Value, Average } kind = None;
        Place place = {};
    };
    // A column whose average is out of control gets its first value marked.
    Question nextQuestion();

    // The records to store; `capture` has what all have in common, and its Id2 the machine, product and
    // program, without an end.
    QList<CapturedValue> records(const Spcd &capture, const QString &stamp) const;

private:
    bool isAverageOut(int col) const; // of the control limits

    QList<Column> m_columns;
    QList<Cell> m_cells;
    int m_rows = 0;
    int m_sampleSize = 0;
};

// With as many decimals as the measure is read with, and never less than it has.
QString measuredText(const Meas &measure, float value);
// What is counted from several values, one of which is given: with one decimal more than they have.
QString countedText(const Meas &measure, float figure, float value);
