// Hours, minutes and, if wanted, seconds, each between two buttons.
#pragma once
#include "platform/ui/Widget.h"

#include <QTime>

namespace ui {

class TimePicker : public Widget {
    Q_OBJECT
    Q_PROPERTY(QTime value READ value WRITE setValue)
    Q_PROPERTY(QString customFormat READ customFormat WRITE setCustomFormat)

public:
    // Starts at 00:00 with hours and minutes.
    explicit TimePicker(QWidget *parent = nullptr);

    QTime value() const { return m_value; }
    // Raises nothing.
    void setValue(const QTime &time);
    // "HH:mm" or "HH:mm:ss".
    QString customFormat() const { return m_format; }
    // At most two colons: the limits are known for three parts.
    void setCustomFormat(const QString &format);
    QString text() const { return m_value.toString(m_format); }

    // Buttons and digits of a part: 0 hours, 1 minutes, 2 seconds.
    QRectF laterBox(int part) const;
    QRectF earlierBox(int part) const;

signals:
    // After input by the user that altered the time; setValue does not raise it.
    void changed();

protected:
    void press() override;
    void paintEvent(QPaintEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    // One more than the colons: "HH:mm" has 2 parts, "HH:mm:ss" has 3.
    int parts() const { return m_format.count(u':') + 1; }
    QRectF partBox(int part) const;
    void step(int part, int by);
    void typeDigit(int digit);
    void change(int part, int value);
    int partValue(int part) const;

    // Set explicitly, because a default QTime is invalid.
    QTime m_value{0, 0};
    QString m_format;
    // The part that keys and wheel change, from 0 to parts() - 1.
    int m_active = 0;
    // One digit of the active part is in and a second may still follow.
    bool m_typing = false;
    WheelSteps m_wheel;
};

} // namespace ui
