// A list of records under captions, which can be pulled wider and sort the rows when they are pressed.
// Whoever shows the records keeps them, and says what stands in a cell when it is painted:
//
//     lstLog->setColumns({{.caption = "PID", .width = 46, .text = [this](int i) { return m_rows[i].pidText();
//     },
//                          .isBefore = [this](int a, int b) { return m_rows[a].pid < m_rows[b].pid; }},
//                          ...});
//     lstLog->showRecords(int(m_rows.size()));
#pragma once
#include "platform/ui/FlexGrid.h"

#include <functional>

namespace ui {

class ListView : public FlexGrid {
    Q_OBJECT

public:
    struct Column {
        QString caption;
        int width = 80; // 0 hides it
        std::function<QString(int record)> text;
        std::function<bool(int record, int other)> isBefore = {}; // without it the texts decide
        bool isNumber = false;                                    // stands at the right
    };
    // -1: as the others.
    struct Look {
        int ink = -1;
        int mark = -1; // a small square of this colour before the text
    };

    explicit ListView(QWidget *parent = nullptr);

    void setColumns(std::vector<Column> columns);
    void setLook(std::function<Look(int record, int column)> look) { m_look = std::move(look); }

    // All records may be others now. They are sorted as before; the selection is gone.
    void showRecords(int count);
    // More of them have come. They stand last until the list is sorted again, once all are there.
    void appendRecords(int count);
    int recordCount() const { return int(m_order.size()); }

    // -1: none. Selecting brings it into sight and raises nothing.
    int record() const { return recordAt(row()); }
    void selectRecord(int record);
    // Of a row of the grid, counted from 1.
    int recordAt(int row) const { return row > 0 && row < rows() ? m_order[size_t(row - 1)] : -1; }

    // -1: as they came.
    int sortColumn() const { return m_sortColumn; }
    bool sortAscending() const { return m_isAscending; }
    void sortBy(int column, bool ascending);

    QString shownText(int row, int col) const override;

protected:
    bool event(QEvent *event) override;
    void press() override;
    CellStyle cellStyle(int row, int col) const override;
    void paintHead(QPainter &painter) const override;

private:
    bool isBefore(int record, int other) const;
    void sort();
    int edgeAt(const QPointF &point) const;
    bool pullColumn(QEvent *event);

    std::vector<Column> m_listColumns;
    std::function<Look(int record, int column)> m_look;
    std::vector<int> m_order; // the records of the rows
    int m_sortColumn = -1;
    bool m_isAscending = true;
    int m_pulled = -1; // the column whose right edge follows the pointer
};

} // namespace ui
