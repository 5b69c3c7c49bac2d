// The plain grid, rows from 0, and the title grid that stands above it.
#pragma once
#include "platform/ui/GridBase.h"

namespace ui {

// -1 as row or column means none.
class ListGrid : public GridBase {
    Q_OBJECT
    Q_PROPERTY(int defaultRowHeight READ defaultRowHeight WRITE setDefaultRowHeight)

public:
    explicit ListGrid(QWidget *parent = nullptr);

    // 0 left, 1 right, 2 centre.
    int colAlignment(int col) const;
    void setColAlignment(int col, int alignment);
    using GridBase::defaultRowHeight;
    using GridBase::setDefaultRowHeight;
    // From the font service.
    void setFontHandle(const QFont &font) { copyFont(font); }

signals:
    void rowChanged();
    void scrolledHoriz();
    void scrolledVert();

protected:
    Align alignmentOf(int row, int col) const override;
    void userMoved(int row, int col) override;
    void tellScrolled(bool vertically) override;
    void refreshLook() override;
};

// One row of captions; its tag holds the sorted column.
class TitleGrid : public ListGrid {
    Q_OBJECT

public:
    explicit TitleGrid(QWidget *parent = nullptr);

signals:
    void clicked(int col);

protected:
    Align alignmentOf(int row, int col) const override;
    bool isRowMarked(int) const override { return false; }
    void userMoved(int, int) override {}
    void press() override;
    void paintEvent(QPaintEvent *event) override;
};

} // namespace ui
