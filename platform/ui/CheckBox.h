// Boxes to tick and options of which one is on.
#pragma once
#include "platform/ui/Widget.h"

namespace ui {

enum CheckValue { CheckClear = 0, CheckTicked = 1, CheckGrey = 2 };

// A mark with its caption behind it. The whole control answers a press.
class MarkedCaption : public Widget {
    Q_OBJECT
    Q_PROPERTY(QString caption READ caption WRITE setCaption)

public:
    QString caption() const { return m_caption; }
    void setCaption(const QString &caption) { assign(m_caption, caption); }
    // Beside the mark.
    QRect captionBox() const;

protected:
    explicit MarkedCaption(QWidget *parent);
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

    // Written in black or white, the caption is read on the window; the mark has a face of its own.
    QColor ink() const { return inkFor(forePaint(), backPaint()); }
    virtual bool isOn() const = 0;
    // Pen and brush are those of its outline and face.
    virtual void paintMark(QPainter &painter, const QRect &box) const = 0;

private:
    QRect markBox() const;

    QString m_caption;
};

class CheckBox : public MarkedCaption {
    Q_OBJECT
    Q_PROPERTY(int value READ value WRITE setValue)
    Q_PROPERTY(bool locked READ locked WRITE setLocked)

public:
    explicit CheckBox(QWidget *parent = nullptr) : MarkedCaption(parent) {}

    int value() const { return m_value; }
    // Raises `clicked` when the value really changes.
    void setValue(int value);
    bool isTicked() const { return m_value == CheckTicked; }
    bool locked() const { return m_locked; }
    void setLocked(bool on) { m_locked = on; }

protected:
    void press() override;
    bool isOn() const override { return isTicked(); }
    void paintMark(QPainter &painter, const QRect &box) const override;

private:
    int m_value = CheckClear;
    bool m_locked = false;
};

// One of the options of an array, or of those without an index on the same parent, is on.
class OptionButton : public MarkedCaption {
    Q_OBJECT
    Q_PROPERTY(bool value READ value WRITE setValue)

public:
    explicit OptionButton(QWidget *parent = nullptr) : MarkedCaption(parent) {}

    bool value() const { return m_value; }
    // Raises `clicked` when it really changes to on.
    void setValue(bool on);

protected:
    void press() override { setValue(true); }
    bool isOn() const override { return m_value; }
    void paintMark(QPainter &painter, const QRect &box) const override;

private:
    bool isGroupedWith(const OptionButton &other) const;

    bool m_value = false;
};

} // namespace ui
