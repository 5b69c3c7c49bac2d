// A month to choose a day from.
#pragma once
#include "platform/ui/Widget.h"

#include <QDate>

namespace ui {

class MonthView : public Widget {
    Q_OBJECT
    Q_PROPERTY(QDate value READ value WRITE setValue)
    Q_PROPERTY(int titleBackColor READ titleBackColor WRITE setTitleBackColor)
    Q_PROPERTY(int titleForeColor READ titleForeColor WRITE setTitleForeColor)
    Q_PROPERTY(int monthBackColor READ backColor WRITE setBackColor)
    Q_PROPERTY(int trailingForeColor READ trailingForeColor WRITE setTrailingForeColor)

public:
    explicit MonthView(QWidget *parent = nullptr);

    QDate value() const { return m_value; }
    // Shows its month; raises nothing.
    void setValue(const QDate &date);
    int titleBackColor() const { return m_titleBack; }
    void setTitleBackColor(int color) { assign(m_titleBack, color); }
    int titleForeColor() const { return m_titleFore; }
    void setTitleForeColor(int color) { assign(m_titleFore, color); }
    // Days of the months before and after.
    int trailingForeColor() const { return m_trailing; }
    void setTrailingForeColor(int color) { assign(m_trailing, color); }
    // The day at a cell of the month, from 0 to 41.
    QDate dayAt(int cell) const;
    QRectF cellBox(int cell) const;

signals:
    void dayClicked(const QDate &day);

protected:
    void press() override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    // The title has a button of its height for a year and a month back, and the same forwards.
    QRectF titleButton(int number) const;
    double titleHeight() const { return height() / 8.0; }
    void turn(int months);
    void paintTitle(QPainter &painter) const;

    QDate m_value;
    QDate m_month; // its first day
    int m_titleBack = 0xDCDCDC;
    int m_titleFore = 0;
    int m_trailing = 0xA0A0A0;
    WheelSteps m_wheel;
};

} // namespace ui
