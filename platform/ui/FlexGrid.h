// The grid of most lists: a caption row above the data, colours and fonts for single cells, a selection of
// several rows.
#pragma once
#include "platform/ui/GridBase.h"

namespace ui {

// Row 0 is the caption row, data begin at row 1, "nothing selected" is row 0.
class FlexGrid : public GridBase {
    Q_OBJECT
    Q_PROPERTY(int fixedRows READ fixedRows WRITE setFixedRows)
    Q_PROPERTY(int rowSel READ rowSel WRITE setRowSel)
    Q_PROPERTY(int colSel READ colSel WRITE setColSel)
    Q_PROPERTY(int rowHeightMin READ rowHeightMin WRITE setRowHeightMin)
    Q_PROPERTY(int backColorFixed READ backColorFixed WRITE setBackColorFixed)
    Q_PROPERTY(int foreColorFixed READ foreColorFixed WRITE setForeColorFixed)
    Q_PROPERTY(int backColorBkg READ backColorBkg WRITE setBackColorBkg)
    Q_PROPERTY(int gridColorFixed READ gridColorFixed WRITE setGridColorFixed)
    Q_PROPERTY(int cellBackColor READ cellBackColor WRITE setCellBackColor)
    Q_PROPERTY(int cellForeColor READ cellForeColor WRITE setCellForeColor)
    Q_PROPERTY(QString cellFontName READ cellFontName WRITE setCellFontName)
    Q_PROPERTY(double cellFontSize READ cellFontSize WRITE setCellFontSize)

public:
    explicit FlexGrid(QWidget *parent = nullptr);

    // 0 or 1; 1 needs two rows.
    int fixedRows() const { return m_fixedRows; }
    void setFixedRows(int rows);

    // Setting the row or column sets the far corner of the selection back to it.
    void setRow(int row) override;
    void setCol(int col) override;
    int rowSel() const { return m_row > 0 && isRow(m_row + m_rowsMore) ? m_row + m_rowsMore : m_row; }
    void setRowSel(int row);
    // By pulling the mouse; else a press means one row.
    void letTakeRows() { m_takesRows = true; }
    int colSel() const { return m_colSel; }
    void setColSel(int col);

    // 1 left, 4 centre, 7 right.
    int colAlignment(int col) const;
    void setColAlignment(int col, int alignment);
    int fixedAlignment(int col) const;
    void setFixedAlignment(int col, int alignment);

    // Of the current cell.
    int cellBackColor() const;
    void setCellBackColor(int color);
    int cellForeColor() const;
    void setCellForeColor(int color);
    QString cellFontName() const;
    void setCellFontName(const QString &name);
    double cellFontSize() const;
    void setCellFontSize(double size);
    // The same for any cell; -1: as the row.
    void setCellColors(int row, int col, int back, int fore);
    void setCellFont(int row, int col, const QString &name, double size);
    // A small square of this colour before the text: a state that is told by its name, too.
    void setCellMark(int row, int col, int color);

    int rowHeightMin() const { return m_rowHeightMin; }
    void setRowHeightMin(int pixels);
    int backColorFixed() const { return m_backFixed; }
    void setBackColorFixed(int color) { assign(m_backFixed, color); }
    int foreColorFixed() const { return m_foreFixed; }
    void setForeColorFixed(int color) { assign(m_foreFixed, color); }
    // Outside the cells.
    int backColorBkg() const { return m_backOutside; }
    void setBackColorBkg(int color);
    int gridColorFixed() const { return m_gridFixed; }
    void setGridColorFixed(int color) { assign(m_gridFixed, color); }

signals:
    // By the user.
    void selChanged();

protected:
    int headHeight() const override { return rows() > 0 ? rowHeight(0) : 0; }
    Align alignmentOf(int row, int col) const override;
    bool isRowMarked(int row) const override;
    void paintHead(QPainter &painter) const override;
    void userMoved(int row, int col) override;
    bool pullTo(int row) override;
    void refreshLook() override;

private:
    void select(int row, int col, int otherRow);
    bool hasCurrentCell() const { return isRow(m_row) && isColumn(m_col); }

    int m_fixedRows = 0;
    int m_rowsMore = 0; // from the current row to the far corner
    int m_colSel = 0;
    bool m_takesRows = false;
    int m_rowHeightMin = 0;
    int m_backFixed = 0xDCDCDC;
    int m_foreFixed = 0;
    int m_backOutside = 0xFFFFFF;
    int m_gridFixed = 0;
};

} // namespace ui
