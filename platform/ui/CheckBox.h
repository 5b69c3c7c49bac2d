// Boxes to tick and options of which one is on. The whole control answers a press.
#pragma once
#include "platform/ui/Widget.h"

namespace ui {

enum CheckValue { CheckClear = 0, CheckTicked = 1, CheckGrey = 2 };

class CheckBox : public Widget {
    Q_OBJECT
    Q_PROPERTY(int value READ value WRITE setValue)
    Q_PROPERTY(QString caption READ caption WRITE setCaption)
    Q_PROPERTY(bool locked READ locked WRITE setLocked)

public:
    explicit CheckBox(QWidget *parent = nullptr);

    int value() const { return m_value; }
    // Raises `clicked` when the value really changes.
    void setValue(int value);
    bool isTicked() const { return m_value == CheckTicked; }
    QString caption() const { return m_caption; }
    void setCaption(const QString &caption);
    bool locked() const { return m_locked; }
    void setLocked(bool on) { m_locked = on; }

protected:
    void press() override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QString m_caption;
    int m_value = CheckClear;
    bool m_locked = false;
};

// One of the options of an array, or of those without an index on the same parent, is on.
class OptionButton : public Widget {
    Q_OBJECT
    Q_PROPERTY(bool value READ value WRITE setValue)
    Q_PROPERTY(QString caption READ caption WRITE setCaption)

public:
    explicit OptionButton(QWidget *parent = nullptr);

    bool value() const { return m_value; }
    // Raises `clicked` when it really changes to on.
    void setValue(bool on);
    QString caption() const { return m_caption; }
    void setCaption(const QString &caption);

protected:
    void press() override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    bool isGroupedWith(const OptionButton &other) const;

    QString m_caption;
    bool m_value = false;
};

} // namespace ui
