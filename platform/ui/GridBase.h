// Common base of the grids: rows of texts, of which only the visible ones are split and painted. Grids
// have no scroll bars of their own.
#pragma once
#include "platform/ui/Widget.h"

namespace ui {

class GridBase : public Widget {
    Q_OBJECT
    Q_PROPERTY(int rows READ rows WRITE setRows)
    Q_PROPERTY(int cols READ cols WRITE setCols)
    Q_PROPERTY(int row READ row WRITE setRow)
    Q_PROPERTY(int col READ col WRITE setCol)
    Q_PROPERTY(int topRow READ topRow WRITE setTopRow)
    Q_PROPERTY(int leftCol READ leftCol WRITE setLeftCol)
    Q_PROPERTY(bool redraw READ redraw WRITE setRedraw)
    Q_PROPERTY(int gridColor READ gridColor WRITE setGridColor)

public:
    int rows() const { return int(m_rows.size()); }
    // Fewer rows cut at the end; rows added this way are empty.
    void setRows(int rows);
    int cols() const { return int(m_columns.size()); }
    void setCols(int cols);

    // The current cell. Setting it raises nothing.
    int row() const { return m_row; }
    virtual void setRow(int row);
    int col() const { return m_col; }
    virtual void setCol(int col);

    // Empty outside the grid.
    QString cellText(int row, int col) const;
    void setCellText(int row, int col, const QString &text);
    // The cells of a row joined by TAB.
    QString rowText(int row) const;
    // Cells are split at TAB; missing ones are empty, extra ones are dropped. Without an index at the end.
    void addItem(const QString &text, int index = -1);
    void addItems(const QStringList &rows);
    void removeItem(int index);
    // Removes all data; captions stay.
    void clear();

    // The cells of a column keep their codes 0, 1, 2 ... and show these words; "✓" is drawn as a sign.
    void setColWords(int col, const QStringList &words);
    virtual QString shownText(int row, int col) const;

    // What a mark before the text takes of the cell's width.
    int markWidth(int row, int col) const;
    // 0 hides the column.
    int colWidth(int col) const { return isColumn(col) ? m_columns[size_t(col)].width : 0; }
    void setColWidth(int col, double width);
    int rowHeight(int row) const;
    bool hasOwnRowHeight() const { return m_defaultHeight > 0; } // all its rows; else they follow the font
    // 0 hides the row, -1 gives it the height of all again.
    void setRowHeight(int row, double height);
    // Between a cell's edge and its text.
    int cellMargin() const { return int(em() * 3 / 8); }
    // Wholly visible.
    bool isRowVisible(int row) const;
    int visibleRows() const;
    // Left and top edge in the grid; for what is laid over a cell.
    int colLeft(int col) const;
    int rowTop(int row) const;
    QRect cellRect(int row, int col) const;

    // Kept so that no empty space follows the last row or column.
    int topRow() const;
    void setTopRow(int row);
    int leftCol() const;
    void setLeftCol(int col);
    void ensureRowVisible(int row);
    // How far it can be scrolled.
    int lastTopRow() const;
    int lastLeftCol() const;
    int meanColWidth() const;

    // The cell where the last press began; -1 outside.
    int mouseRow() const { return m_mouseRow; }
    int mouseCol() const { return m_mouseCol; }
    // The last input came from the keyboard.
    bool isMovedByKeys() const { return m_isMovedByKeys; }

    // Off: no painting and no events; on: one repaint.
    bool redraw() const { return m_redraw; }
    void setRedraw(bool on);

    // Stands in the middle while there is no row.
    const QString &emptyText() const { return m_emptyText; }
    void setEmptyText(const QString &text) { assign(m_emptyText, text); }

    int gridColor() const { return m_gridColor; }
    void setGridColor(int color) { assign(m_gridColor, color); }

    bool meansBoth(QPointF first, QPointF second) const override;

    void setVisible(bool visible) override;

signals:
    void scrolled();
    // Rows, columns or the room for them are others, so that bars may be needed or not.
    void extentChanged();

protected:
    GridBase(int firstRow, int noRow, QWidget *parent);

    enum Align { AlignLeft, AlignCentre, AlignRight };
    struct CellStyle {
        int back = Unset;
        int fore = Unset;
        int mark = Unset; // a small square before the text
        quint16 font = 0; // position in m_fonts, 0 for the grid's own
        static constexpr int Unset = -1;
    };
    struct CellFont {
        QString name;
        double size;
        QFont font;
    };
    struct Column {
        int width = 64;
        int alignment = -1;
        int fixedAlignment = -1;
        QStringList words;
    };

    bool isRow(int row) const { return row >= 0 && row < rows(); }
    bool isColumn(int col) const { return col >= 0 && col < cols(); }
    Column &column(int col) { return m_columns[size_t(col)]; }
    const Column &column(int col) const { return m_columns[size_t(col)]; }
    // What stands there when the cell has no style of its own.
    virtual CellStyle cellStyle(int row, int col) const;
    CellStyle &ownCellStyle(int row, int col);
    quint16 fontNumber(const QString &name, double size);
    const CellFont &cellFont(int number) const { return m_fonts.at(number); }

    // Height of the rows that have none of their own.
    void setDefaultRowHeight(int pixels);
    int defaultRowHeight() const;
    // Height of what stands above the scrolled rows.
    virtual int headHeight() const { return 0; }
    virtual Align alignmentOf(int row, int col) const = 0;
    virtual bool isRowMarked(int row) const { return row == m_row; }
    virtual void paintHead(QPainter &) const {}
    void paintRow(QPainter &painter, int row, int top) const;
    void paintEmptyText(QPainter &painter) const;
    // Around the grid; stronger while it has the keyboard.
    void paintFrame(QPainter &painter) const;
    void paintCellText(QPainter &painter, const QRect &box, const QString &text, Align alignment,
                       const CellStyle &style, const QColor &ink, int weight = QFont::Normal) const;
    // The user has moved to a cell, by a press or keys.
    virtual void userMoved(int row, int col) = 0;
    // The mouse is pulled from the pressed row to this one. True: it takes all between them.
    virtual bool pullTo(int) { return false; }
    // Of the last press. Right of all columns it means the row, which ends at the edge of the grid.
    int pressedCol() const { return m_mouseCol < 0 ? m_col : m_mouseCol; }
    // Since the last press, which then chooses nothing.
    bool wasPulled() const { return m_finger.hasMoved() || m_sideways.hasMoved(); }
    virtual void tellScrolled(bool vertically);
    virtual void contentsChanged() { update(); }
    QPoint cellAt(const QPointF &point) const; // x column, y row, -1 outside

    void press() override;
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

    int m_row;
    int m_col = 0;

private:
    struct Row {
        QString text;                  // as it was added, cells apart by tabs
        std::vector<QString> cells;    // in place of it once a cell has changed
        std::vector<CellStyle> styles; // empty while no cell has a style of its own
        int height = -1;
    };

    // A row that nobody has filled takes no room.
    const Row &rowAt(int row) const;
    Row &ownRow(int row);
    QString cellOf(const Row &row, int col) const;
    std::vector<QString> &ownCells(Row &row);
    int markSize() const;
    // The last press.
    bool isOnData() const { return m_mouseRow >= m_firstRow && isRow(m_mouseRow); }
    void beginPress(const QMouseEvent &mouse);
    void pull(const QMouseEvent &mouse);
    void changeExtent();
    int bodyHeight() const { return height() - headHeight(); }

    std::vector<std::unique_ptr<Row>> m_rows;
    std::vector<Column> m_columns;
    mutable const Row *m_tabsOf = nullptr; // the row whose tabs stand in m_tabs
    mutable std::vector<qsizetype> m_tabs;
    QList<CellFont> m_fonts;
    const int m_firstRow; // the first one that scrolls
    const int m_noRow;    // what `row` is when nothing is selected
    int m_top;
    int m_left = 0;
    int m_defaultHeight = 0;
    int m_gridColor = 0xDCDCDC;
    QString m_emptyText;
    int m_mouseRow = -1;
    int m_mouseCol = -1;
    WheelSteps m_wheel{rowsPerNotch};
    FingerScroll m_finger;
    FingerScroll m_sideways; // columns, each as wide as they are on average
    bool m_isMovedByKeys = false;
    bool m_hasTakenRows = false; // since the last press
    bool m_redraw = true;
    bool m_hasNewExtent = false; // since somebody was told
};

// Switches a grid's redrawing off for the length of a block.
class RedrawOff {
public:
    explicit RedrawOff(GridBase &grid) : m_grid(&grid), m_former(grid.redraw()) { grid.setRedraw(false); }
    ~RedrawOff() {
        if (m_grid)
            m_grid->setRedraw(m_former);
    }
    RedrawOff(const RedrawOff &) = delete;
    RedrawOff &operator=(const RedrawOff &) = delete;

private:
    QPointer<GridBase> m_grid;
    bool m_former;
};

} // namespace ui
