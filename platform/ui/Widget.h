// Base of all controls that can be seen: geometry in pixels, colours, font, and the events of mouse and keys.
#pragma once
#include "platform/ui/Control.h"
#include "platform/ui/colors.h"

#include <QFont>
#include <QWidget>

class QKeyEvent;
class QMouseEvent;
class QWheelEvent;

namespace ui {

enum MouseButton { LeftButton = 1, RightButton = 2, MiddleButton = 4 };
enum ShiftState { ShiftKey = 1, CtrlKey = 2, AltKey = 4 };
enum KeyCode {
    KeyBackspace = 8,
    KeyTab = 9,
    KeyEnter = 13,
    KeyEscape = 27,
    KeyPageUp = 33,
    KeyPageDown = 34,
    KeyEnd = 35,
    KeyHome = 36,
    KeyLeft = 37,
    KeyUp = 38,
    KeyRight = 39,
    KeyDown = 40,
    KeyInsert = 45,
    KeyDelete = 46,
    KeyF1 = 112
};

// Halves go to the even neighbour.
inline int rounded(double value) {
    return int(std::nearbyint(value));
}

// The codes above; letters and digits have the code of the upper-case character, others 0.
int keyCode(const QKeyEvent &event);
int shiftState(Qt::KeyboardModifiers modifiers);
int mouseButton(Qt::MouseButton button);

// Where a key that moves through rows leads to; nothing for other keys.
std::optional<int> rowForKey(const QKeyEvent &event, int row, int page, int first, int last);

// A finger that moves pulls the rows along, one that stays presses.
class FingerScroll {
public:
    void begin(double y, int topRow);
    // The row that is at the top now; nothing while the finger stays.
    std::optional<int> topAt(double y, int rowHeight);
    bool hasMoved() const { return m_hasMoved; }

private:
    double m_begin = 0;
    int m_topRow = 0;
    bool m_hasMoved = false;
};

// Counts the steps of the wheel. Touch pads send parts of one, which add up.
class WheelSteps {
public:
    explicit WheelSteps(int perNotch = 1) : m_size(120 / perNotch) {}
    // Whole steps since the last call, positive away from the user.
    int take(const QWheelEvent &event);

private:
    int m_size;
    int m_rest = 0;
};
constexpr int rowsPerNotch = 3;

// Finds the entry that begins with what was typed in quick succession.
class TypedSearch {
public:
    // -1 when none begins so; nothing when the key typed no character.
    template <typename Box>
    std::optional<int> find(const QString &typed, const Box &box) {
        if (!add(typed, box.listIndex()))
            return {};
        // The same letter after a pause leads to the next one.
        const int first = m_text.size() == 1 ? 1 : 0;
        for (int step = first; step < box.listCount() + first; ++step) {
            const int index = (std::max(box.listIndex(), -first) + step) % box.listCount();
            if (box.list(index).startsWith(m_text, Qt::CaseInsensitive))
                return index;
        }
        return -1;
    }
    // The entry that was current before.
    int former() const { return m_former; }

private:
    bool add(const QString &typed, int current);

    QString m_text;
    qint64 m_lastKey = 0;
    int m_former = -1;
};

class Widget : public QWidget, public Control {
    Q_OBJECT
    Q_PROPERTY(QString name READ name)
    Q_PROPERTY(int index READ index WRITE setIndex)
    Q_PROPERTY(QString tag READ tag WRITE setTag)
    Q_PROPERTY(QString toolTipText READ toolTipText WRITE setToolTipText)
    Q_PROPERTY(double left READ left WRITE setLeft)
    Q_PROPERTY(double top READ top WRITE setTop)
    Q_PROPERTY(double width READ width WRITE setWidth)
    Q_PROPERTY(double height READ height WRITE setHeight)
    Q_PROPERTY(bool visible READ visible WRITE setVisible)
    Q_PROPERTY(bool enabled READ enabled WRITE setEnabled)
    Q_PROPERTY(int backColor READ backColor WRITE setBackColor)
    Q_PROPERTY(int foreColor READ foreColor WRITE setForeColor)
    Q_PROPERTY(QString fontName READ fontName WRITE setFontName)
    Q_PROPERTY(double fontSize READ fontSize WRITE setFontSize)
    Q_PROPERTY(int fontWeight READ fontWeight WRITE setFontWeight)
    Q_PROPERTY(QFont font READ font WRITE copyFont)

public:
    explicit Widget(QWidget *parent = nullptr);

    int left() const { return x(); }
    int top() const { return y(); }
    void setLeft(double left);
    void setTop(double top);
    void setWidth(double width);
    void setHeight(double height);
    void moveTo(double left, double top, double width, double height);

    void setToolTipText(const QString &text) override;

    bool visible() const override { return m_visible; }
    void setVisible(bool visible) override;
    bool enabled() const override { return !testAttribute(Qt::WA_ForceDisabled); }

    // Reading gives exactly what was written.
    int backColor() const { return m_backColor; }
    virtual void setBackColor(int color);
    int foreColor() const { return m_foreColor; }
    virtual void setForeColor(int color);
    QColor backPaint() const { return toQColor(m_backColor); }
    QColor forePaint() const { return toQColor(m_foreColor); }

    QString fontName() const { return m_fontName; }
    virtual void setFontName(const QString &name);
    double fontSize() const { return m_fontSize; }
    virtual void setFontSize(double size);
    // 400 normal, 500 medium, 600 strong.
    int fontWeight() const { return m_fontWeight; }
    void setFontWeight(int weight);
    void setFontTo(const QString &name, double size);
    // Takes over another control's font.
    void copyFont(const QFont &font);
    // Height of its letters' box in pixels. What grows with the size of the window is counted in it.
    double em() const { return font().pixelSize(); }
    // In the control's font.
    double textWidth(const QString &text) const;
    double textHeight(const QString &text) const;

    // A press that is held at its place is one of the right button: fingers have no other.
    void setHoldIsRightButton(bool on) { m_holdIsRight = on; }
    // Whether a press that follows another one at once is meant too. Gloves press twice.
    virtual bool meansBoth(QPointF /*first*/, QPointF /*second*/) const { return true; }
    // Somebody wants to know of two such presses as one.
    bool hearsDoublePresses() const;

    void bringToFront() { raise(); }
    void repaintNow() { repaint(); }

signals:
    void clicked();
    void doubleClicked();
    void mousePressed(int button, int shift, double x, double y);
    void mouseReleased(int button, int shift, double x, double y);
    void mouseMoved(int button, int shift, double x, double y);
    // A handler that sets the code to 0 swallows the key.
    void keyPressed(int &code, int shift);
    // The typed character; a handler may change or, with 0, swallow it.
    void keyTyped(int &character);
    void keyReleased(int &code, int shift);
    void gotFocus();
    void lostFocus();

protected:
    // Takes over a setting that only the drawing shows.
    template <typename T>
    void assign(T &setting, const std::type_identity_t<T> &value) {
        if (std::exchange(setting, value) != value)
            update();
    }
    // For a Qt widget inside the control: its input counts as the control's own.
    void embed(QWidget *inner);
    // Colours or font are new.
    virtual void refreshLook() { update(); }
    // The left button was pressed and released inside.
    virtual void press() { emit clicked(); }
    // Where the last press was.
    QPointF pressedAt() const { return m_pressedAt; }
    // The last release counted as one of the right button.
    bool wasHeld() const { return m_wasHeld; }
    // The look of a control that does not answer; colours stay when only the form is disabled.
    QColor inkFor(const QColor &color, const QColor &behind) const;
    // The same for values: people read them in locked entries, too.
    QColor valueInk() const;
    // The rounded box of entries and lists; a thicker line in the accent colour shows the focus.
    void paintEntryFrame(QPainter &painter, bool focused) const;

    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    // True when a handler swallowed the event.
    bool forward(QEvent *event, QWidget *from);
    bool forwardKey(QKeyEvent *event, QWidget *from);
    void forwardRelease(QMouseEvent *event, QPointF at);
    void applyFont();

    int m_backColor = 0xFFFFFF;
    int m_foreColor = 0;
    QString m_fontName;
    double m_fontSize = 0;
    int m_fontWeight = 400;
    bool m_visible = true;
    bool m_pressed = false;
    QPointF m_pressedAt;
    quint64 m_pressTime = 0;
    bool m_hasStayed = false; // since then
    bool m_holdIsRight = false;
    bool m_wasHeld = false;
    bool m_replaying = false;
};

} // namespace ui
