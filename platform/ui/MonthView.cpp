/*
 * Draws a month as a grid of days under a title, and lets the user page through months and pick a
 * day by mouse, wheel or keys. m_value is the chosen day, m_month the first day of the page on
 * show: setValue sets both, while turn moves only the page. Painting and press share titleButton,
 * cellBox and dayAt, so what is drawn and what answers stay in step.
 */
#include "platform/ui/MonthView.h"
#include "platform/clock.h"
#include "platform/ui/fonts.h"

#include <QKeyEvent>
#include <QLocale>
#include <QPainter>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

constexpr int Columns = 7;
constexpr int Weeks = 6;
// Indexed by the number that titleButton takes; the arrows in paintTitle must stand in the same
// order.
constexpr int turns[] = {-12, -1, 1, 12}; // months that each button of the title moves by

} // namespace

MonthView::MonthView(QWidget *parent) : Widget(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setFontSize(11.25);
    setValue(clockwork::localNow().date());
}

void MonthView::setValue(const QDate &date) {
    // Keeps m_month valid: an invalid date has month 0, for which QLocale gives an empty name, and
    // paintTitle reads the name's first letter. Key steps beyond QDate's range end here as well.
    if (!date.isValid())
        return;
    m_value = date;
    m_month = QDate(date.year(), date.month(), 1);
    update();
}

// Weeks begin on Monday.
QDate MonthView::dayAt(int cell) const {
    // dayOfWeek is 1 for Monday. When the 1st is a Wednesday (3), cell 0 lies two days before it
    // and cell 2 is the 1st. At most six cells come before the 1st, so 42 cells are enough for 31
    // days.
    return m_month.addDays(cell - (m_month.dayOfWeek() - 1));
}

QRectF MonthView::cellBox(int cell) const {
    const double wide = width() / double(Columns);
    const double high = (height() - 2 * titleHeight()) / Weeks;
    return {cell % Columns * wide, 2 * titleHeight() + cell / Columns * high, wide, high};
}

QRectF MonthView::titleButton(int number) const {
    const double size = titleHeight();
    // Two buttons stand at each edge: with a width of 280 and a size of 30 they start at 0, 30,
    // 220 and 250.
    return {number < 2 ? number * size : width() - (4 - number) * size, 0, size, size};
}

void MonthView::turn(int months) {
    const QDate month = m_month.addMonths(months);
    if (month.isValid())
        m_month = month;
    update();
}

void MonthView::press() {
    for (int number = 0; number < 4; ++number) {
        if (titleButton(number).contains(pressedAt()))
            return turn(turns[number]);
    }
    for (int cell = 0; cell < Columns * Weeks; ++cell) {
        if (cellBox(cell).contains(pressedAt())) {
            // A day of a neighbouring month also turns the page, through setValue.
            setValue(dayAt(cell));
            emit dayClicked(m_value);
            return;
        }
    }
}

void MonthView::keyPressEvent(QKeyEvent *event) {
    switch (event->key()) {
    case Qt::Key_Left:
        return setValue(m_value.addDays(-1));
    case Qt::Key_Right:
        return setValue(m_value.addDays(1));
    case Qt::Key_Up:
        return setValue(m_value.addDays(-Columns));
    case Qt::Key_Down:
        return setValue(m_value.addDays(Columns));
    case Qt::Key_PageUp:
        // addMonths shortens the day where needed: 31 March goes back to 28 or 29 February.
        return setValue(m_value.addMonths(-1));
    case Qt::Key_PageDown:
        return setValue(m_value.addMonths(1));
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        emit dayClicked(m_value);
        return;
    default:
        return;
    }
}

void MonthView::wheelEvent(QWheelEvent *event) {
    if (const int months = m_wheel.take(*event))
        turn(-months);
    // Accepted even when no month was turned, so that the wheel doesn't move a parent instead.
    event->accept();
}

void MonthView::paintTitle(QPainter &painter) const {
    const QColor back = toQColor(m_titleBack);
    const QColor ink = toQColor(m_titleFore);
    painter.fillRect(QRectF(0, 0, width(), titleHeight()), back);
    const QChar arrows[] = {QChar(0xF13D), fonts::ArrowLeft, fonts::ArrowRight, QChar(0xF13E)};
    for (int number = 0; number < 4; ++number) {
        const double inset = titleHeight() / 6;
        fonts::drawGlyph(painter, titleButton(number).adjusted(inset, inset, -inset, -inset), arrows[number],
                         mix(ink, back, 0.75));
    }
    QFont strong = font();
    strong.setWeight(QFont::DemiBold);
    painter.setFont(strong);
    painter.setPen(ink);
    QString month = locale().standaloneMonthName(m_month.month());
    month[0] = month.at(0).toUpper();
    painter.drawText(QRectF(0, 0, width(), titleHeight()), Qt::AlignCenter,
                     month + u' ' + QString::number(m_month.year()));
}

void MonthView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), backPaint());
    paintTitle(painter);
    // paintTitle leaves its bold font on the painter.
    painter.setFont(font());
    const QColor ink = forePaint();
    painter.setPen(mix(ink, backPaint(), 0.65));
    for (int column = 0; column < Columns; ++column) {
        const QRectF box(cellBox(column).left(), titleHeight(), cellBox(column).width(), titleHeight());
        painter.drawText(box, Qt::AlignCenter, locale().standaloneDayName(column + 1, QLocale::ShortFormat));
    }
    painter.setRenderHint(QPainter::Antialiasing);
    const QDate today = clockwork::localNow().date();
    for (int cell = 0; cell < Columns * Weeks; ++cell) {
        const QDate day = dayAt(cell);
        const QRectF box = cellBox(cell);
        const bool chosen = day == m_value;
        // The chosen day is filled and today only outlined; when both are the same day it is
        // filled.
        if (chosen || day == today) {
            painter.setPen(QPen(accentOn(backPaint()), 2));
            painter.setBrush(chosen ? QBrush(look().accent) : QBrush());
            painter.drawRoundedRect(box.adjusted(3, 2, -3, -2), 6, 6);
        }
        painter.setPen(chosen                           ? contrastTo(look().accent)
                       : day.month() == m_month.month() ? ink
                                                        : clearOn(toQColor(m_trailing), backPaint()));
        painter.drawText(box, Qt::AlignCenter, QString::number(day.day()));
    }
}

} // namespace ui
