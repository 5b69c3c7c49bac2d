// Base of lists and trees: rows of one height, and a bar beside them when there are more than fit.
#pragma once
#include "platform/ui/ScrollBar.h"

namespace ui {

class RowBox : public Widget {
public:
    virtual int rowHeight() const = 0;
    void ensureVisible(int row);
    bool meansBoth(QPointF first, QPointF second) const override;

protected:
    explicit RowBox(QWidget *parent);

    virtual int rowCount() const = 0;
    int visibleRows() const { return std::max(1, (height() - 4) / rowHeight()); }
    int topRow() const { return m_bar.value(); }
    void setTopRow(int row) { m_bar.setValue(row); }
    int rowAt(double y) const; // -1 outside
    virtual int entryAt(QPointF at) const { return rowAt(at.y()); }
    // What an entry still is when the rows are filled again.
    virtual QString nameOf(int entry) const = 0;
    // Where the last press was. -1 after a pull, or when another one stands there by now: nobody has read it.
    int pressedEntry() const;
    int rowsRight() const { return m_bar.isHidden() ? width() - 2 : m_bar.x(); }
    // After a change of the rows' number or height.
    void updateBar();
    // Since the last press, which then chooses nothing.
    bool wasPulled() const { return m_finger.hasMoved(); }

    bool event(QEvent *event) override;
    void refreshLook() override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    SlimBar m_bar;
    WheelSteps m_wheel{rowsPerNotch};
    FingerScroll m_finger;
    QString m_pressedName;
};

} // namespace ui
