/*
 * Holds a scroll bar that paints itself in given colours, and a widget around it that tells
 * programs about changes. SlimBar takes the places of its parts from a fixed Qt style but draws
 * them on its own. ScrollBar turns Qt's signals into two: scrolled while the handle is dragged,
 * and changed once a new value has settled.
 */
#include "platform/ui/ScrollBar.h"
#include "platform/ui/fonts.h"

#include <QPainter>
#include <QStyle>
#include <QStyleFactory>
#include <QStyleOptionSlider>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

// One geometry of arrows and handle on every desktop.
QStyle *barStyle() {
    // Shared by all bars and made on first use, which must come after the application object
    // exists. setStyle takes no ownership, so the application owns it.
    static QStyle *style = [] {
        QStyle *made = QStyleFactory::create(u"Fusion"_s);
        made->setParent(qApp);
        return made;
    }();
    return style;
}

} // namespace

SlimBar::SlimBar(Qt::Orientation orientation, QWidget *parent) : QScrollBar(orientation, parent) {
    setStyle(barStyle());
    setContextMenuPolicy(Qt::NoContextMenu);
}

void SlimBar::setColors(const QColor &back, const QColor &fore) {
    m_back = back;
    m_fore = fore;
    update();
}

// Wide enough for a finger, and wider in larger windows.
QSize SlimBar::sizeHint() const {
    // A font of 20 pixels gives 32, one of 12 stays at 24. A font sized in points has a pixelSize
    // of -1 and gets 24 too.
    const int wide = std::max(24, int(1.6 * font().pixelSize()));
    return orientation() == Qt::Vertical ? QSize(wide, 3 * wide) : QSize(3 * wide, wide);
}

void SlimBar::changeEvent(QEvent *event) {
    QScrollBar::changeEvent(event);
    // sizeHint depends on the font, so layouts have to ask again.
    if (event->type() == QEvent::FontChange)
        updateGeometry();
}

void SlimBar::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), mix(m_back, m_fore, 0.95));
    QStyleOptionSlider option;
    initStyleOption(&option);
    const auto part = [&](QStyle::SubControl control) {
        return style()->subControlRect(QStyle::CC_ScrollBar, &option, control, this);
    };
    const bool upright = orientation() == Qt::Vertical;
    const QColor ink = mix(m_fore, m_back, isEnabled() && minimum() < maximum() ? 0.62 : 0.25);
    // Limited to half the length, so that the two arrows of a very short bar don't overlap.
    const double arrow = std::min(upright ? width() : height(), (upright ? height() : width()) / 2);
    const auto drawArrow = [&](const QRectF &box, QChar sign) {
        QRectF square(0, 0, arrow, arrow);
        square.moveCenter(box.center());
        fonts::drawGlyph(painter, square, sign, ink);
    };
    drawArrow(part(QStyle::SC_ScrollBarSubLine), upright ? fonts::ArrowUp : fonts::ArrowLeft);
    drawArrow(part(QStyle::SC_ScrollBarAddLine), upright ? fonts::ArrowDown : fonts::ArrowRight);
    if (minimum() >= maximum())
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(mix(m_fore, m_back, isSliderDown() ? 0.6 : 0.35));
    // A bar 24 wide leaves 4 on both sides, so the handle is 16 wide and its ends are half circles
    // of radius 8.
    const int margin = std::min(width(), height()) / 5;
    const QRectF handle = QRectF(part(QStyle::SC_ScrollBarSlider))
                              .adjusted(upright ? margin : 1, upright ? 1 : margin, upright ? -margin : -1,
                                        upright ? -1 : -margin);
    const double radius = std::min(handle.width(), handle.height()) / 2;
    painter.drawRoundedRect(handle, radius, radius);
}

ScrollBar::ScrollBar(Qt::Orientation orientation, QWidget *parent)
    : Widget(parent), m_bar(orientation, this) {
    m_bar.setRange(0, 100);
    setBackColor(0xF5F5F5);
    embed(&m_bar);
    connect(&m_bar, &QScrollBar::sliderMoved, this, &ScrollBar::scrolled);
    // The value also changes during a drag; that is held back until the handle is released.
    connect(&m_bar, &QScrollBar::valueChanged, this, [this] {
        if (!m_bar.isSliderDown())
            tell();
    });
    connect(&m_bar, &QScrollBar::sliderReleased, this, &ScrollBar::tell);
}

void ScrollBar::tell() {
    // m_told is the value last reported. A drag from 10 to 40 and back to 10 therefore emits
    // nothing here.
    if (std::exchange(m_told, value()) != value())
        emit changed();
}

void ScrollBar::setMin(int min) {
    // A min above the max takes the max along: 150 on a range of 0 to 100 gives 150 to 150.
    m_bar.setRange(min, std::max(min, max()));
}
void ScrollBar::setMax(int max) {
    // Lowers the min where needed, as setRange alone would raise a max that is below the min.
    // Either setter can move the value and so emit changed.
    m_bar.setRange(std::min(min(), max), max);
}

void ScrollBar::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    m_bar.setGeometry(rect());
}

void ScrollBar::refreshLook() {
    m_bar.setColors(backPaint(), contrastTo(backPaint()));
}

} // namespace ui
