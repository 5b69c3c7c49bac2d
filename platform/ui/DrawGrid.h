// A list grid whose cells the program paints. The grid keeps the picture, so a painter may leave out a cell
// that looks as before.
#pragma once
#include "platform/ui/ListGrid.h"
#include "platform/ui/Surface.h"

#include <QPixmap>

namespace ui {

class DrawGrid : public ListGrid {
    Q_OBJECT

public:
    explicit DrawGrid(QWidget *parent = nullptr);

    // Asks for every visible cell now, not when the program next comes to rest.
    void drawCells();

signals:
    // For each visible cell, in pixels of the surface. Comes outside paint events.
    void drawCell(ui::Surface &surface, int row, int col, int left, int top, int width, int height,
                  bool selected);
    // After the last cell.
    void cellsDrawn();

protected:
    void contentsChanged() override;
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QPixmap m_picture;
    bool m_asked = false;
};

} // namespace ui
