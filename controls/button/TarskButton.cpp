/*
 * Draws a push button and turns mouse and key presses into signals, after a short time in which
 * the press can be seen. Setters of the saved settings pass through mayChange(), where a host can
 * refuse; those that affect the layout end in layOut(), which drops the stored caption font and
 * tightness until they are needed again. Colours go through updateFace(), which keeps the fill in
 * m_fill and picks black or white for the text. A press runs from beginPress() over endPress() and
 * a timer to tellRelease(), with m_isDown, m_pressed and m_releasing telling how far it has come.
 */
#include "controls/button/TarskButton.h"
#include "controls/button/CaptionFit.h"
#include "controls/button/colors.h"
#include "platform/clock.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/afterHandler.h"
#include "platform/ui/fonts.h"
#include "platform/ui/secondPress.h"

#include <QFileInfo>
#include <QFontMetricsF>
#include <QKeyEvent>
#include <QMetaMethod>
#include <QMouseEvent>
#include <QPainter>
#include <QTextOption>

using namespace Qt::StringLiterals;

namespace {

constexpr int PressedLook = 150; // milliseconds that a press can be seen at least
constexpr int longPress = 1000;  // counts as one of the right button
constexpr double CornerRadius = 6;
constexpr double FadedInk = 0.38;
constexpr int markGap = 6; // between the square of a state and its name

// Saved and read in this order, each with its default.
const TarskButton::Properties settings{
    {u"Caption"_s, QString()},
    {u"AutoSize"_s, false},
    {u"MultiLine"_s, true},
    {u"BackColor"_s, ui::ButtonFace},
    {u"StrokeColor"_s, ui::ButtonFace},
    {u"Icon"_s, 0},
    {u"Enabled"_s, true},
    {u"Alignment"_s, 0},
    {u"FontName"_s, u"Tahoma"_s},
    {u"FontSize"_s, 8},
    {u"FontStyle"_s, 0},
    {u"Squared"_s, false},
    {u"Clickable"_s, true},
    {u"Position"_s, 0},
    {u"FontResize"_s, false},
    {u"ForeColor"_s, 0},
    {u"Image"_s, QString()},
};

} // namespace

TarskButton::TarskButton(QWidget *parent) : ui::Widget(parent) {
    setAttribute(Qt::WA_AcceptTouchEvents);
    setFocusPolicy(Qt::StrongFocus);
    setFontSize(11.25);
    setFontWeight(QFont::Medium);
    setBackColor(ui::ButtonFace);
}

// Settings

bool TarskButton::mayChange(const char *name) {
    // The answer comes back through the reference while the signal is sent, so a host must be
    // connected directly; without one the change is allowed.
    bool allowed = true;
    emit propertyChanging(QLatin1String(name), allowed);
    return allowed;
}

// Setting the same value again tells nobody. propertyChanged goes out with the new member in
// place, but before the caller has called layOut() or update().
template <typename T>
bool TarskButton::change(const char *name, T &member, const T &value) {
    if (member == value || !mayChange(name))
        return false;
    member = value;
    emit propertyChanged(QLatin1String(name));
    return true;
}

void TarskButton::setCaption(const QString &caption) {
    if (change("Caption", m_caption, caption))
        layOut();
}

void TarskButton::setMultiLine(bool on) {
    if (change("MultiLine", m_multiLine, on))
        layOut();
}

void TarskButton::setIcon(int icon) {
    if (change("Icon", m_icon, icon))
        layOut();
}

int TarskButton::alignment() const {
    return m_alignment ? m_alignment : isMarked() ? IC_Left : IC_Center;
}

void TarskButton::setAlignment(int alignment) {
    if (change("Alignment", m_alignment, alignment))
        update();
}

// The base class keeps the colour, so change() has no member to work on and its steps are done by
// hand, as for the fore colour and the font.
void TarskButton::setBackColor(int color) {
    if (color == backColor() || !mayChange("BackColor"))
        return;
    ui::Widget::setBackColor(color);
    emit propertyChanged(u"BackColor"_s);
}

void TarskButton::setStrokeColor(int color) {
    if (change("StrokeColor", m_strokeColor, color))
        update();
}

void TarskButton::setForeColor(int color) {
    if (color == foreColor() || !mayChange("ForeColor"))
        return;
    ui::Widget::setForeColor(color);
    emit propertyChanged(u"ForeColor"_s);
}

void TarskButton::setFontName(const QString &name) {
    const QString font = name.isEmpty() ? u"MS Sans Serif"_s : name;
    if (font == fontName() || !mayChange("FontName"))
        return;
    ui::Widget::setFontName(font);
    emit propertyChanged(u"FontName"_s);
}

void TarskButton::setFontSize(double size) {
    const double points = size > 0 ? size : 8;
    if (points == fontSize() || !mayChange("FontSize"))
        return;
    ui::Widget::setFontSize(points);
    emit propertyChanged(u"FontSize"_s);
}

void TarskButton::setFontStyle(int style) {
    change("FontStyle", m_fontStyle, style);
}

void TarskButton::setFontResize(bool on) {
    if (change("FontResize", m_fontResize, on))
        layOut();
}

void TarskButton::setSquared(bool on) {
    if (change("Squared", m_squared, on))
        layOut();
}

void TarskButton::setClickable(bool on) {
    change("Clickable", m_clickable, on);
}
void TarskButton::setPosition(int slot) {
    change("Position", m_position, slot);
}

void TarskButton::setAutoSize(bool on) {
    if (change("AutoSize", m_autoSize, on))
        layOut();
}

void TarskButton::setImage(const QString &file) {
    if (!change("Image", m_image, file))
        return;
    // hasPicture() goes by the file name as well, so a file that gives no pixmap still keeps its
    // room beside the caption.
    m_picture = file.isEmpty() ? QPixmap() : ui::loadPixmap(file);
    layOut();
}

// Asks no host and leaves m_image alone, so such a picture is not among the saved settings.
void TarskButton::setPicture(const QPixmap &picture) {
    if (picture.cacheKey() == m_picture.cacheKey())
        return;
    m_picture = picture;
    layOut();
}

TarskButton::Properties TarskButton::savedProperties() const {
    Properties all = settings;
    for (auto &[name, value] : all) {
        if (name == "Alignment"_L1)
            value = m_alignment; // not what follows from the content
        else
            ui::getByName(*this, name, value);
    }
    return all;
}

void TarskButton::readProperties(const QVariantMap &entries) {
    // BackColor has to stand before ForeColor in the list, because a new fill overwrites the
    // colour of the text. The default of 0 would be black even on a dark face, so a missing
    // ForeColor is chosen by contrast instead.
    for (const auto &[name, usual] : settings)
        ui::setByName(*this, name, entries.value(name, usual));
    if (!entries.contains(u"ForeColor"_s))
        writeInContrast();
}

void TarskButton::copySettings(const TarskButton &other) {
    const Properties all = other.savedProperties();
    for (const auto &[name, value] : all)
        ui::setByName(*this, name, value);
    // The weight is not among the named settings and would be lost.
    setFontWeight(other.fontWeight());
}

// Layout

// Buttons higher than 60 pixels at the designed size have the icon above the caption, narrow ones sooner.
bool TarskButton::isStacked() const {
    // With 15 pixels to the em, a button 50 high passes the first test (45) and is narrow below a
    // width of 135.
    const bool isNarrow = height() > 3 * em() && width() < 2.7 * height();
    return (height() > 4 * em() || isNarrow) && m_icon != IC_None && showsCaption() && !m_autoSize;
}

// A caption of two lines on a low button makes the icon smaller.
bool TarskButton::isTight() const {
    if (!m_isTight) {
        // What the large icon leaves in captionBox(): at a height of 80, 80 - 8 - 40 - 4 = 28. If
        // the caption isn't whole there even in narrow letters at three quarters of its size (7.5
        // points at least), iconBox() cuts the icon to a third of the height. These numbers must
        // change together with those of the two boxes.
        const int room = height() - height() / 10 - height() / 2 - 4;
        const double size = std::max(captionfit::smallestSize, fontSize() * 0.75);
        m_isTight =
            !captionfit::isWhole(m_caption, captionfit::narrowFont(size, fontWeight()), width() - 8, room);
    }
    return *m_isTight;
}

QRect TarskButton::iconBox() const {
    const int high = height();
    if (m_icon != IC_None) {
        if (isStacked())
            return isTight() ? QRect(0, high / 16, width(), high / 3)
                             : QRect(0, high / 10, width(), high / 2);
        return {showsCaption() ? 0 : (width() - high) / 2, 0, high, high};
    }
    if (!hasPicture())
        return {};
    const int margin = high < 16 ? 0 : high < 32 ? 4 : 8;
    return {margin, margin, high - 2 * margin, high - 2 * margin};
}

QRect TarskButton::captionBox() const {
    if (!showsCaption())
        return {};
    const int wide = width();
    const int high = height();
    if (isStacked()) {
        const int top = iconBox().bottom() + 1;
        return {4, top, wide - 8, high - top - 4};
    }
    int left = isMarked() ? high + 4 : 4;
    int room = wide - left;
    if (m_multiLine && !m_autoSize && isMarked()) {
        // Tight buttons give up their margins first.
        const int margin = high == 16 ? 0 : high == 24 ? 4 : 8;
        // At 100 by 32 the margin is 8: the caption starts at 40 and has 52, which leaves 8 at the
        // right. A button of that height no wider than 48 has no margins.
        left = wide > high + 2 * margin ? high + margin : high;
        room = wide > high + 2 * margin ? wide - high - 2 * margin : wide - high;
    } else if (m_multiLine && !m_autoSize) {
        left = wide > 8 ? 4 : 0;
        room = wide - 2 * left;
    }
    if (showsStateMark()) {
        left += markSize() + markGap;
        room -= markSize() + markGap;
    }
    return {left, 0, std::max(0, room), high};
}

void TarskButton::layOut() {
    int wide = width();
    // Squared wins over AutoSize, whose 8 extra pixels are margins of 4 at either side of the
    // caption.
    if (m_squared)
        wide = height();
    else if (m_autoSize)
        wide = int(std::ceil(QFontMetricsF(font()).horizontalAdvance(m_caption))) + 8 +
               (isMarked() ? height() : 0);
    if (wide != width())
        return setWidth(wide); // comes back here
    // Both depend on the size and settings that may just have changed; a setter that skips this
    // leaves the caption in its old font.
    m_fontFits = false;
    m_isTight.reset();
    update();
}

// Found when it is first needed: a button gets many settings before it is shown.
const QFont &TarskButton::captionFont() {
    if (std::exchange(m_fontFits, true))
        return m_captionFont;
    const QRect box = captionBox();
    if (m_fontResize) {
        const double size = captionfit::fittingSize(m_caption, fontName(), fontSize(), fontWeight(),
                                                    box.width(), box.height());
        return m_captionFont = fonts::font(fontName(), size, fontWeight());
    }
    // Below an icon a smaller size does, as long as it can be read.
    const double wanted = isStacked() ? std::max(fontSize() * 0.87, std::min(fontSize(), 9.0)) : fontSize();
    // Below an icon 11.25 points become about 9.8 and 9.5 become 9; sizes up to 9 stay as they
    // are.
    return m_captionFont = captionfit::readableFont(m_caption, fontName(), wanted, fontWeight(), box.width(),
                                                    box.height());
}

void TarskButton::resizeEvent(QResizeEvent *event) {
    ui::Widget::resizeEvent(event);
    // Takes away the look of a press, not the press: m_isDown stays, and a release still counts.
    m_pressed = false;
    updateFace();
    layOut();
}

void TarskButton::refreshLook() {
    updateFace();
    layOut();
}

QColor TarskButton::face() const {
    return ui::toQColor(m_fill);
}

void TarskButton::setChosen(bool on) {
    m_isChosen = on;
    updateFace();
}

void TarskButton::updateFace() {
    const int plain = m_isChosen ? ui::fromQColor(ui::look().accent) : backColor();
    const int fill = BlendColors(plain, 0, m_pressed ? 192 : 255);
    // Goes on only with a new fill: a fore colour set by hand holds until the face changes, which
    // a press can bring about too.
    if (std::exchange(m_fill, fill) == fill)
        return;
    writeInContrast();
}

void TarskButton::writeInContrast() {
    // Calls the base class, so no host is asked or told. From a luminance of 128 the text is
    // black, below that white.
    ui::Widget::setForeColor(ColorLuminance(m_fill) >= 128 ? 0 : 0xFFFFFF);
    update();
}

// Pressing

bool TarskButton::event(QEvent *event) {
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        // The second press of a double click comes here like any other; beginPress() decides
        // whether it counts.
        beginPress(static_cast<QMouseEvent *>(event)->timestamp());
        event->accept();
        return true;
    case QEvent::MouseButtonRelease: {
        const auto *mouse = static_cast<QMouseEvent *>(event);
        endPress(mouse->timestamp(), ui::mouseButton(mouse->button()), ui::shiftState(mouse->modifiers()),
                 mouse->position());
        event->accept();
        return true;
    }
    default:
        return ui::Widget::event(event);
    }
}

// Keys that the window has taken for itself don't come here.
void TarskButton::keyPressEvent(QKeyEvent *event) {
    static const QList<int> pressing{Qt::Key_Space, Qt::Key_Return, Qt::Key_Enter};
    if (!pressing.contains(event->key()) || event->isAutoRepeat())
        return;
    // Keys that a program has made have no time.
    const quint64 time = event->timestamp() ? event->timestamp() : ui::inputTime();
    // Press and release come together, with the same time and in the middle: never a long press
    // and never one that slid off.
    beginPress(time);
    endPress(time, ui::LeftButton, 0, QPointF(rect().center()));
}

bool TarskButton::isPressedInSeries() const {
    static const QList<int> steps{IC_Up, IC_Down, IC_Move_Previous, IC_Move_Next};
    // Connecting pressBegan also lifts the block on presses that waited, so a listener gets quick
    // ones too.
    return steps.contains(m_icon) || isSignalConnected(QMetaMethod::fromSignal(&TarskButton::pressBegan));
}

// A finger that trembles presses again while the first press is still seen: that is no second click.
void TarskButton::beginPress(quint64 time) {
    // If a press at 1000 started a command that ended at 1400, a press stamped 1200 has waited in
    // the queue and is dropped, while one of 1450 counts.
    const bool hasWaited = time >= m_pressTime && time < m_doneTime; // until its command had ended
    if (!m_clickable || !isEnabled() || (hasWaited && !isPressedInSeries()))
        return;
    // While an earlier release is still being told, m_isDown stays false, so this press gives
    // pressBegan but no click.
    if (!m_releasing) {
        m_isDown = m_pressed = true;
        m_wasVisible = isVisible();
        m_pressTicks = clockwork::tickCount();
        m_pressTime = time;
        updateFace();
    }
    emit pressBegan();
}

// The pressed look stays for a moment before anything happens; a handler may then close the window.
void TarskButton::endPress(quint64 time, int button, int shift, QPointF at) {
    // Clears m_isDown even if the release is then ignored; a release without a begun press does
    // nothing.
    if (!std::exchange(m_isDown, false) || !m_clickable || !isEnabled())
        return;
    if (!rect().contains(at.toPoint())) { // who slides off has changed his mind
        m_pressed = false;
        return updateFace();
    }
    m_releasing = true;
    // Compares the stamps of the events, so a late delivery doesn't lengthen a press; exactly 1000
    // is still short.
    m_wasHeld = time - m_pressTime > longPress;
    // A press seen for 40 milliseconds waits 110 more. If a resize took the look away, the whole
    // 150 are waited.
    const qint64 shown = m_pressed ? clockwork::tickCount() - m_pressTicks : 0;
    const int wait = int(std::clamp<qint64>(PressedLook - shown, 0, PressedLook));
    // Even a wait of 0 goes through the timer, so handlers run after the input event is done. With
    // the button as context, nothing is told once it is destroyed.
    QTimer::singleShot(wait, this, [=, this] { tellRelease(button, shift, at); });
}

void TarskButton::tellRelease(int button, int shift, QPointF at) {
    // A handler of mouseReleased may delete the button; clicked must then not be sent.
    const QPointer<TarskButton> alive(this);
    const auto end = ui::afterHandler(this, [this] {
        m_releasing = false;
        m_doneTime = ui::inputTime();
    });
    m_pressed = false;
    updateFace();
    const bool isGone = m_wasVisible && !isVisible(); // and with it what it meant
    if (m_clickable && isEnabled() && !isGone) {
        // A long press is reported as one of the right button and gives no clicked; the middle
        // button counts as the left.
        const bool left = button != ui::RightButton && !m_wasHeld;
        emit mouseReleased(left ? ui::LeftButton : ui::RightButton, shift, at.x(), at.y());
        if (alive && left)
            emit clicked();
    }
}

// Painting

void TarskButton::paintAlert(QPainter &painter, const QRect &glyph) const {
    const double size = glyph.width() * 0.6;
    const QRectF sign(glyph.right() - size * 0.6, glyph.bottom() - size * 0.7, size, size);
    painter.setPen(Qt::NoPen);
    painter.setBrush(face());
    painter.drawEllipse(sign.adjusted(-1, -1, 1, 1)); // sets it apart from the icon
    fonts::drawGlyph(painter, sign, QChar(0xF028), ui::contrastTo(face()));
}

bool TarskButton::showsStateMark() const {
    return !isMarked() && showsCaption() && ui::tellsState(backPaint());
}

void TarskButton::paintStateMark(QPainter &painter, const QColor &ink) {
    const QRect box = captionBox();
    // A wrapped caption can be longer than the box; cut to its width, it leaves nothing free and
    // the square stands at the left. With 60 of 100 pixels used, a centred text starts 20 in and
    // the square ends 6 before that.
    const double text =
        std::min<double>(QFontMetricsF(captionFont()).horizontalAdvance(m_caption), box.width());
    const double free = box.width() - text;
    const double before = alignment() == IC_Center ? free / 2 : alignment() == IC_Right ? free : 0;
    const int size = markSize();
    ui::paintStateMark(
        painter, QRectF(std::floor(box.left() + before) - markGap - size, (height() - size) / 2, size, size),
        face(), ink);
}

void TarskButton::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor plain = m_pressed ? ui::mix(ui::look().button, Qt::black, 0.75) : ui::look().button;
    // The square carries the state's colour, so the face behind the text is that of an ordinary
    // button.
    const QColor fill = showsStateMark() ? plain : face();
    const bool focused = showsFocus();
    painter.setPen(focused ? QPen(ui::accentOn(fill), 2) : QPen(ui::toQColor(m_strokeColor), 1));
    painter.setBrush(fill);
    // Half the pen's width, so that the outline lies wholly inside the widget.
    const double inset = focused ? 1 : 0.5;
    const double radius = std::min(CornerRadius, height() / 4.0);
    if (!m_isFlat || m_pressed || focused)
        painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), radius, radius);

    // A state's colour may be near that of the face.
    const QColor clear =
        showsStateMark() || m_isChosen ? ui::contrastTo(fill) : ui::clearOn(forePaint(), fill);
    const QColor ink = enabled() ? clear : ui::mix(clear, fill, FadedInk);
    const QRect box = iconBox();
    if (m_icon != IC_None) {
        const int room = std::min({box.width(), box.height(), width()});
        // When not stacked, a room of 40 gives 22; one of 24 gives 16 rather than 13, and one of
        // 16 gives 14.
        const int size = isStacked() ? room * 4 / 5 : std::max(room * 11 / 20, std::min(room - 2, 16));
        QRect glyph(0, 0, size, size);
        glyph.moveCenter(box.center());
        fonts::drawIcon(painter, glyph, m_icon, ink);
        if (m_alert)
            paintAlert(painter, glyph);
    } else if (!m_picture.isNull()) {
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.setOpacity(enabled() ? 1 : FadedInk);
        painter.drawPixmap(box, m_picture);
        painter.setOpacity(1);
    }
    if (!showsCaption())
        return;
    if (showsStateMark())
        paintStateMark(painter, ink);
    painter.setFont(captionFont());
    painter.setPen(ink);
    const bool centred = isStacked() || alignment() == IC_Center;
    QTextOption option(Qt::AlignVCenter | (centred                   ? Qt::AlignHCenter
                                           : alignment() == IC_Right ? Qt::AlignRight
                                                                     : Qt::AlignLeft));
    // Breaks inside a word only where it doesn't fit a line of its own.
    option.setWrapMode(m_multiLine ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::NoWrap);
    painter.drawText(QRectF(captionBox()), m_caption, option);
}
