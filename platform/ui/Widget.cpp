/*
 * Turns Qt's input into signals with plain codes, and keeps the geometry, colours and font of a
 * control. Events of the control itself come through event, those of an embedded widget through
 * eventFilter, and both lead to forward, which tells the handlers before Qt acts. A press is
 * remembered there until its release, which decides whether the control was pressed. Keys go to
 * the form first if it asks for them, then to the control, and either may swallow them. A handler
 * may delete the control, hence the QPointer checks before it is used again.
 */
#include "platform/ui/Widget.h"
#include "platform/clock.h"
#include "platform/ui/Form.h"
#include "platform/ui/afterHandler.h"
#include "platform/ui/fonts.h"
#include "platform/ui/secondPress.h"
#include "platform/ui/touches.h"

#include <QFocusEvent>
#include <QFontMetricsF>
#include <QKeyEvent>
#include <QMetaMethod>
#include <QMouseEvent>
#include <QPainter>
#include <QTouchEvent>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace ui {

int keyCode(const QKeyEvent &event) {
    static const QHash<int, int> codes{
        {Qt::Key_Backspace, KeyBackspace}, {Qt::Key_Tab, KeyTab},     {Qt::Key_Backtab, KeyTab},
        {Qt::Key_Return, KeyEnter},        {Qt::Key_Enter, KeyEnter}, {Qt::Key_Escape, KeyEscape},
        {Qt::Key_PageUp, KeyPageUp},       {Qt::Key_End, KeyEnd},     {Qt::Key_PageDown, KeyPageDown},
        {Qt::Key_Home, KeyHome},           {Qt::Key_Left, KeyLeft},   {Qt::Key_Up, KeyUp},
        {Qt::Key_Right, KeyRight},         {Qt::Key_Down, KeyDown},   {Qt::Key_Insert, KeyInsert},
        {Qt::Key_Delete, KeyDelete},
    };
    const int key = event.key();
    // Qt numbers these keys without gaps, so F5 becomes 112 + 4 = 116.
    if (key >= Qt::Key_F1 && key <= Qt::Key_F16)
        return KeyF1 + key - Qt::Key_F1;
    // Qt's values for these keys are the character codes already: A is 65.
    if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z) ||
        key == Qt::Key_Space)
        return key;
    return codes.value(key);
}

int shiftState(Qt::KeyboardModifiers modifiers) {
    return (modifiers.testFlag(Qt::ShiftModifier) ? ShiftKey : 0) |
           (modifiers.testFlag(Qt::ControlModifier) ? CtrlKey : 0) |
           (modifiers.testFlag(Qt::AltModifier) ? AltKey : 0);
}

int mouseButton(Qt::MouseButton button) {
    return button == Qt::LeftButton     ? LeftButton
           : button == Qt::RightButton  ? RightButton
           : button == Qt::MiddleButton ? MiddleButton
                                        : 0;
}

std::optional<int> rowForKey(const QKeyEvent &event, int row, int page, int first, int last) {
    // std::clamp needs first <= last, so callers must not come with an empty range. PageUp from
    // row 2 with a page of 10 and first 0 leads to 0.
    const auto kept = [=](int wanted) { return std::clamp(wanted, first, last); };
    switch (event.key()) {
    case Qt::Key_Up:
        return kept(row - 1);
    case Qt::Key_Down:
        return kept(row + 1);
    case Qt::Key_PageUp:
        return kept(row - page);
    case Qt::Key_PageDown:
        return kept(row + page);
    case Qt::Key_Home:
        return first;
    case Qt::Key_End:
        return last;
    default:
        return {};
    }
}

void FingerScroll::begin(double y, int topRow) {
    m_begin = y;
    m_topRow = topRow;
    m_hasMoved = false;
}

std::optional<int> FingerScroll::topAt(double y, int rowHeight) {
    // Once moved, the finger counts as moving even when it comes back to where it began. The
    // smaller of fingerPlay() and a row's height is enough.
    m_hasMoved = m_hasMoved || std::abs(m_begin - y) >= std::min<double>(fingerPlay(), rowHeight);
    // The cast cuts towards zero: 45 pixels upwards with rows of 20 add 2 to the first top row.
    // The result is not kept within the list; that is left to the caller.
    return m_hasMoved ? std::optional(m_topRow + int((m_begin - y) / rowHeight)) : std::nullopt;
}

int WheelSteps::take(const QWheelEvent &event) {
    // With 3 steps a notch m_size is 40: two turns of 30 give no step, then one, and 20 stay for
    // the next call. Division cuts towards zero, so turning the other way adds up alike.
    m_rest += event.angleDelta().y();
    const int steps = m_rest / m_size;
    m_rest -= steps * m_size;
    return steps;
}

bool TypedSearch::add(const QString &typed, int current) {
    constexpr qint64 pause = 1000; // milliseconds
    if (typed.trimmed().isEmpty() || !typed.at(0).isPrint())
        return false;
    const qint64 now = clockwork::tickCount();
    // The time is renewed at each character, so the pause counts from the last one and not from
    // the start of the word. m_former changes only when a new search begins.
    if (now - std::exchange(m_lastKey, now) > pause) {
        m_text.clear();
        m_former = current;
    }
    m_text += typed;
    return true;
}

// A command that is disabled while it works has the keys again afterwards, unless somebody has gone on with
// them. Those that are disabled with it only hand them on.
struct LostKeys {
    QPointer<Widget> by;
    QPointer<QWidget> wentTo;
    QPointer<Widget> last;
};
static LostKeys lostKeys;

static void loseKeys(Widget *control) {
    // A control that got the keys from the one before belongs to the same chain, so by stays the
    // first. When A is disabled and hands them to B, and B is disabled and hands them to C, by is
    // A, last is B and wentTo is C.
    if (!lostKeys.by || lostKeys.wentTo != control)
        lostKeys.by = control;
    lostKeys.last = control;
}

static void returnKeys(Widget *control) {
    QWidget *present = control->window()->focusWidget();
    if (!control->isEnabled()) {
        // Qt moves the focus before it sends EnabledChange, so present is already the widget that
        // took over.
        if (lostKeys.last == control)
            lostKeys.wentTo = present;
    } else if (lostKeys.by == control) {
        // The record is emptied whatever the outcome, so one loss gives the keys back once at
        // most.
        const QWidget *taker = std::exchange(lostKeys, {}).wentTo;
        // Somebody may be typing in a field that takes text, so such a field keeps the keys.
        const bool takesText = present && present->testAttribute(Qt::WA_InputMethodEnabled);
        if (present == taker && !takesText)
            control->setFocus();
    }
}

Widget::Widget(QWidget *parent) : QWidget(parent), Control(this) {
    // A control that joins a window already on the screen stays hidden until it is shown.
    m_visible = parent && !parent->isVisible();
    // Otherwise Qt would pass a press on to the control around this one, which would tell of it
    // too.
    setAttribute(Qt::WA_NoMousePropagation);
    m_fontName = u"Tahoma"_s;
    m_fontSize = 9.75;
    applyFont();
}

void Widget::setLeft(double left) {
    move(rounded(left), y());
}
void Widget::setTop(double top) {
    move(x(), rounded(top));
}
void Widget::setWidth(double width) {
    resize(std::max(0, rounded(width)), QWidget::height());
}
void Widget::setHeight(double height) {
    resize(QWidget::width(), std::max(0, rounded(height)));
}

void Widget::moveTo(double left, double top, double width, double height) {
    // By its edges: neighbours then meet, and never overlap by a pixel.
    const int x = rounded(left);
    const int y = rounded(top);
    // With left 0.6 and width 10.6 the edges are 1 and 11, so the width is 10 and a neighbour at
    // 11.2 begins at 11. Rounding the width alone would give 11 and overlap it.
    setGeometry(x, y, std::max(0, rounded(left + width) - x), std::max(0, rounded(top + height) - y));
}

void Widget::setToolTipText(const QString &text) {
    Control::setToolTipText(text);
    setToolTip(text);
}

void Widget::setVisible(bool visible) {
    // Set first, because showing sends events at once, and their handlers may ask visible(). It
    // holds what was asked for, even while a parent is hidden.
    m_visible = visible;
    QWidget::setVisible(visible);
}

void Widget::setBackColor(int color) {
    if (std::exchange(m_backColor, color) != color)
        refreshLook();
}

void Widget::setForeColor(int color) {
    if (std::exchange(m_foreColor, color) != color)
        refreshLook();
}

void Widget::setFontName(const QString &name) {
    setFontTo(name, m_fontSize);
}
void Widget::setFontSize(double size) {
    setFontTo(m_fontName, size);
}

void Widget::setFontTo(const QString &name, double size) {
    if (name == m_fontName && size == m_fontSize)
        return;
    m_fontName = name;
    m_fontSize = size;
    applyFont();
}

void Widget::setFontWeight(int weight) {
    m_fontWeight = weight;
    applyFont();
}

void Widget::applyFont() {
    // A font that differs makes Qt send FontChange, and changeEvent then calls refreshLook.
    QWidget::setFont(fonts::font(m_fontName, m_fontSize, m_fontWeight));
}

void Widget::copyFont(const QFont &font) {
    m_fontName = font.family() == "Roboto Condensed"_L1 ? u"AFPalmHR"_s : u"Tahoma"_s;
    // 16 pixels read back as 12 for Tahoma and as 22 for the other font. The font must be sized in
    // pixels, since pixelSize() is -1 for one sized in points.
    m_fontSize = m_fontName == "Tahoma"_L1 ? font.pixelSize() * 0.75 : font.pixelSize() * 22 / 16.0;
    m_fontWeight = font.weight();
    QWidget::setFont(font);
}

double Widget::textWidth(const QString &text) const {
    return QFontMetricsF(font()).horizontalAdvance(text);
}

double Widget::textHeight(const QString &text) const {
    // An empty text still has the height of one line.
    return QFontMetricsF(font()).height() * double(text.count(u'\n') + 1);
}

QColor Widget::inkFor(const QColor &color, const QColor &behind) const {
    return enabled() ? color : mix(color, behind, 0.38);
}

QColor Widget::valueInk() const {
    return enabled() ? forePaint() : paleOn(forePaint(), backPaint());
}

void Widget::paintEntryFrame(QPainter &painter, bool focused) const {
    const QColor face = backPaint();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(face);
    painter.setPen(focused ? QPen(accentOn(face), 2) : QPen(outlineOf(face), 1));
    // Half the pen's width, as the line is drawn centred on its path and would otherwise be cut
    // off at the widget's edge.
    const double inset = focused ? 1 : 0.5;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), 4, 4);
}

void Widget::embed(QWidget *inner) {
    inner->installEventFilter(this);
    // The first inner widget that can have the focus gets it; later ones don't replace it.
    if (inner->focusPolicy() != Qt::NoFocus && !focusProxy())
        setFocusProxy(inner);
}

bool Widget::eventFilter(QObject *watched, QEvent *event) {
    const QPointer<Widget> alive(this);
    // True also when a handler has deleted this control, because the watched widget inside it is
    // then gone too.
    return forward(event, static_cast<QWidget *>(watched)) || !alive;
}

bool Widget::event(QEvent *event) {
    const auto type = event->type();
    const bool key = type == QEvent::KeyPress || type == QEvent::KeyRelease;
    // What the widget inside left over was told already, and goes no further up.
    if (key && focusProxy() && focusProxy()->parentWidget() == this) {
        event->accept();
        return true;
    }
    if (type == QEvent::TouchBegin || type == QEvent::TouchUpdate || type == QEvent::TouchEnd ||
        type == QEvent::TouchCancel) {
        pressByTouch(*this, *static_cast<QTouchEvent *>(event));
        return true;
    }
    const QPointer<Widget> alive(this);
    if (forward(event, this) || !alive)
        return true;
    const bool result = QWidget::event(event);
    // Comes after QWidget::event, whose default handlers ignore what they don't use. An ignored
    // key would go up to the parent and be told there again. The wheel is left out, so something
    // around the control can still scroll.
    if (key || (event->isPointerEvent() && type != QEvent::Wheel && isEnabled()))
        event->accept();
    return result;
}

void Widget::changeEvent(QEvent *event) {
    QWidget::changeEvent(event);
    if (event->type() == QEvent::EnabledChange || event->type() == QEvent::FontChange)
        refreshLook();
    if (event->type() == QEvent::EnabledChange)
        returnKeys(this);
}

bool Widget::forward(QEvent *event, QWidget *from) {
    switch (event->type()) {
    case QEvent::MouseButtonDblClick:
        if (!from->isEnabled())
            return false;
        // With a listener the second press sets no m_pressed, so its release does not call
        // press(): two quick presses give one press() and one doubleClicked. Without a listener
        // they give two calls of press().
        if (hearsDoublePresses()) {
            if (static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton)
                emit doubleClicked();
            return false;
        }
        [[fallthrough]]; // nobody tells two quick presses from two presses
    case QEvent::MouseButtonPress: {
        if (!from->isEnabled())
            return false;
        auto *mouse = static_cast<QMouseEvent *>(event);
        m_pressed = mouse->button() == Qt::LeftButton;
        m_pressedAt = from->mapTo(this, mouse->position());
        m_pressTime = mouse->timestamp();
        m_hasStayed = m_pressed;
        emit mousePressed(mouseButton(mouse->button()), shiftState(mouse->modifiers()), m_pressedAt.x(),
                          m_pressedAt.y());
        return false;
    }
    case QEvent::MouseButtonRelease: {
        if (!from->isEnabled())
            return false;
        auto *mouse = static_cast<QMouseEvent *>(event);
        forwardRelease(mouse, from->mapTo(this, mouse->position()));
        return false;
    }
    case QEvent::MouseMove: {
        auto *mouse = static_cast<QMouseEvent *>(event);
        const QPointF at = from->mapTo(this, mouse->position());
        // Once false it stays so until the next press, even if the finger returns.
        m_hasStayed =
            m_hasStayed && (at - m_pressedAt).manhattanLength() < em(); // no finger keeps quite still
        // Qt's bits for left, right and middle are 1, 2 and 4, the same as in MouseButton; the
        // mask drops further buttons.
        emit mouseMoved(int(mouse->buttons() & 7), shiftState(mouse->modifiers()), at.x(), at.y());
        return false;
    }
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        // A key sent again by forwardKey passes untold and goes straight to the widget.
        return !m_replaying && from->isEnabled() && forwardKey(static_cast<QKeyEvent *>(event), from);
    case QEvent::FocusIn:
    case QEvent::FocusOut:
        update();
        // Losing the focus while disabled means that disabling took it, not the user. Only then
        // may returnKeys give it back.
        if (event->type() == QEvent::FocusOut && !from->isEnabled())
            loseKeys(this);
        // A menu or list that opens over the control only borrows the focus.
        if (static_cast<QFocusEvent *>(event)->reason() != Qt::PopupFocusReason)
            event->type() == QEvent::FocusIn ? emit gotFocus() : emit lostFocus();
        return false;
    default:
        return false;
    }
}

bool Widget::hearsDoublePresses() const {
    return isSignalConnected(QMetaMethod::fromSignal(&Widget::doubleClicked));
}

void Widget::forwardRelease(QMouseEvent *event, QPointF at) {
    const QPointer<Widget> alive(this);
    constexpr quint64 longPress = 1000; // milliseconds, as on buttons
    // Both are cleared before any signal, so a handler that lets further events in cannot have the
    // same press counted twice.
    const bool pressed = std::exchange(m_pressed, false);
    const bool hasStayed = std::exchange(m_hasStayed, false);
    // With the setting on, a left press of 1200 ms that stayed in place is released as RightButton
    // and does not call press(). Its mousePressed has already gone out with LeftButton.
    const bool isHeld = m_holdIsRight && hasStayed && event->button() == Qt::LeftButton &&
                        event->timestamp() - m_pressTime > longPress;
    m_wasHeld = isHeld;
    emit mouseReleased(isHeld ? RightButton : mouseButton(event->button()), shiftState(event->modifiers()),
                       at.x(), at.y());
    if (alive && pressed && !isHeld && event->button() == Qt::LeftButton && rect().contains(at.toPoint()))
        press();
}

bool Widget::forwardKey(QKeyEvent *event, QWidget *from) {
    const QPointer<Widget> alive(this);
    Form *owner = form();
    // An open list of a box takes its keys alone: Enter chooses there, and accepts nothing else.
    const bool preview = owner && owner != this && owner->keyPreview() && window() == owner->window();
    const int shift = shiftState(event->modifiers());
    // The form hears of it first, if it wants to. False when a handler has swallowed the key.
    const auto tell = [&](auto signal, int &code, auto... state) {
        // Some keys have the code 0 from the start. Only a change from another value to 0 counts
        // as swallowed, so these still go on to keyTyped.
        const int given = code;
        if (preview)
            emit(owner->*signal)(code, state...);
        if (alive && (code || !given))
            emit(this->*signal)(code, state...);
        return alive && (code || !given);
    };
    int code = keyCode(*event);
    if (event->type() == QEvent::KeyRelease) // a key that is held is released once
        return !event->isAutoRepeat() && !tell(&Widget::keyReleased, code, shift);
    // Another code than 0 set by the form reaches the control's handlers, but Qt still works with
    // the original event.
    if (!tell(&Widget::keyPressed, code, shift))
        return true;

    if (event->text().isEmpty())
        return false;
    const int typed = event->text().at(0).unicode();
    int character = typed;
    if (!tell(&Widget::keyTyped, character))
        return true;
    if (character == typed)
        return false;
    const auto end = afterHandler(this, [this] { m_replaying = false; });
    // Without this the changed character would come back through forward and be told a second
    // time.
    m_replaying = true;
    // Carries no key, only the text: if a handler turns 97 into 65, the widget gets "A" in place
    // of "a".
    QKeyEvent changed(QEvent::KeyPress, 0, event->modifiers(), QString(QChar(character)));
    QCoreApplication::sendEvent(from, &changed);
    // The original event ends here; otherwise the widget would take both characters.
    return true;
}

} // namespace ui
