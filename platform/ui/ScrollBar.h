// A free-standing scroll bar, and the bar that lists and long texts have inside.
#pragma once
#include "platform/ui/Widget.h"

#include <QScrollBar>

namespace ui {

// Draws itself in the colours of the control that it serves.
class SlimBar : public QScrollBar {
public:
    explicit SlimBar(Qt::Orientation orientation, QWidget *parent = nullptr);
    void setColors(const QColor &back, const QColor &fore);
    QSize sizeHint() const override;

protected:
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QColor m_back = QColor(245, 245, 245);
    QColor m_fore = Qt::black;
};

class ScrollBar : public Widget {
    Q_OBJECT
    Q_PROPERTY(int min READ min WRITE setMin)
    Q_PROPERTY(int max READ max WRITE setMax)
    Q_PROPERTY(int value READ value WRITE setValue)
    Q_PROPERTY(int smallChange READ smallChange WRITE setSmallChange)
    Q_PROPERTY(int largeChange READ largeChange WRITE setLargeChange)

public:
    explicit ScrollBar(Qt::Orientation orientation = Qt::Vertical, QWidget *parent = nullptr);

    int min() const { return m_bar.minimum(); }
    void setMin(int min);
    int max() const { return m_bar.maximum(); }
    void setMax(int max);
    int value() const { return m_bar.value(); }
    // Kept between min and max.
    void setValue(int value) { m_bar.setValue(value); }
    int smallChange() const { return m_bar.singleStep(); }
    void setSmallChange(int step) { m_bar.setSingleStep(step); }
    int largeChange() const { return m_bar.pageStep(); }
    void setLargeChange(int step) { m_bar.setPageStep(step); }
    Qt::Orientation orientation() const { return m_bar.orientation(); }

signals:
    // The value has settled, by code too.
    void changed();
    // While the handle is dragged.
    void scrolled();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void refreshLook() override;

private:
    void tell();

    SlimBar m_bar;
    int m_told = 0;
};

} // namespace ui
