// A list in which several rows can be marked: these are highlighted, not the current one.
#pragma once
#include "platform/ui/FlexGrid.h"

class MarkedGrid : public ui::FlexGrid {
public:
    using FlexGrid::FlexGrid;
    // Rows with "1" in that column. A grid beside the list has the same ones.
    void showMarks(const ui::FlexGrid *list, int column) {
        m_list = list;
        m_column = column;
    }
    // One that was looked for is highlighted, too, until it is another one's turn; 0: none.
    void showFound(int row) {
        m_found = row;
        update();
    }

protected:
    bool isRowMarked(int row) const override {
        return m_list && row > 0 && (row == m_found || m_list->cellText(row, m_column) == QLatin1String("1"));
    }

private:
    const ui::FlexGrid *m_list = nullptr;
    int m_column = 0;
    int m_found = 0;
};
