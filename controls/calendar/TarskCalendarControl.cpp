/*
 * Lays appointments out as boxes in a grid of days and visible hours, paints them and reports
 * clicks on them. Changes of items, hours, dates, size or font end in redraw, which fills m_boxes
 * by key through place and widen. Painting and the mouse only read these boxes, so both agree on
 * where an item stands. Until Init has run, m_boxes stays empty and just the background is
 * painted. Each redraw also drops the selection.
 */
#include "controls/calendar/TarskCalendarControl.h"
#include "platform/RunTimeError.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "platform/ui/fonts.h"

#include <QLocale>
#include <QMouseEvent>
#include <QPainter>
#include <QTextOption>

using namespace Qt::StringLiterals;

namespace {

constexpr double titleHeight = 25, dayTitleHeight = 24; // at the designed size

// Minutes on one scale across days, so that items of different days never seem to overlap. Present
// dates give more than 3 billion, too much for 32 bits.
qint64 minuteOf(const Appointment &item, const HourMinute &time) {
    return item.Day.toJulianDay() * 24 * 60 + time.Hour * 60 + time.Minutes;
}

// Touching ends don't overlap.
bool overlapInTime(const Appointment &a, const Appointment &b) {
    // 08:00-09:00 and 09:00-10:00 are apart because both comparisons are strict.
    return minuteOf(a, a.InitialHour) < minuteOf(b, b.FinalHour) &&
           minuteOf(b, b.InitialHour) < minuteOf(a, a.FinalHour);
}

bool overlap(const QRectF &a, const QRectF &b) {
    // Edges that should meet can differ by a rounding error; without this slack, neighbours would
    // push each other away.
    constexpr double touch = 0.01;
    return a.left() < b.right() - touch && b.left() < a.right() - touch && a.top() < b.bottom() - touch &&
           b.top() < a.bottom() - touch;
}

} // namespace

TarskCalendarControl::TarskCalendarControl(QWidget *parent)
    : Widget(parent), m_now(clockwork::localNow()), m_titleFont(fonts::font(u"Tahoma"_s, 10, QFont::Bold)),
      m_daysFont(m_titleFont) {}

void TarskCalendarControl::setItems(const ColAppointment &items) {
    // The items keep the order they come in; only Init sorts them.
    m_items = items;
    redraw();
}

void TarskCalendarControl::Init(const QString &visibleHourRanges, const QString &dateRange,
                                const QString &title) {
    setVisibleHourRanges(visibleHourRanges);
    // A bad range throws here, with the new hours already set but the items not yet sorted and the
    // calendar not switched on.
    setDateRange(dateRange);
    if (!title.isEmpty())
        setTitle(title);
    // Before the redraw, since the order of the items settles ties in the layout and what is
    // painted on top.
    m_items.sortByStart();
    m_isInitialised = true;
    redraw();
}

void TarskCalendarControl::Disinitiate() {
    m_isInitialised = false;
    redraw();
}

void TarskCalendarControl::setVisibleHourRanges(const QString &ranges) {
    m_hoursText = ranges;
    m_hours.clear();
    for (const HourRange &range : HourRange::listFromString(ranges)) {
        // Whole hours, with the last one included and the minutes ignored:
        // "06:00-13:59,15:00-18:59" gives 6 to 13 and 15 to 18, twelve rows without 14. A range
        // that ends before it starts gives none.
        for (int hour = range.InitialHour.Hour; hour <= range.FinalHour.Hour; ++hour)
            m_hours << hour;
    }
    redraw();
}

// The dates may hold "-" themselves: it is the middle one that parts them.
void TarskCalendarControl::setDateRange(const QString &range) {
    // "2027-03-01-2027-03-07" has six parts, three for each date; "01/03/2027-07/03/2027" has two.
    const QStringList parts = range.split(u'-');
    const qsizetype half = parts.size() / 2;
    const auto first = localform::toDate(parts.mid(0, half).join(u'-'));
    const auto last = localform::toDate(parts.mid(half).join(u'-'));
    // An odd number of parts has no middle "-". This stands before the first assignment, so a bad
    // text leaves the old range.
    if (parts.size() % 2 != 0 || !first || !last)
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    m_datesText = range;
    m_firstDay = first->date();
    m_lastDay = last->date();
    redraw();
}

// Places

double TarskCalendarControl::hourScaleWidth() const {
    // The sample text stands for the hour captions, with 14 designed pixels to spare.
    return std::ceil(textWidth(u"23:58"_s) + 14 * unit());
}

double TarskCalendarControl::gridTop() const {
    // A whole pixel, shared by the grid, the clipping and the heads, so that they meet without a
    // seam.
    return std::round((titleHeight + dayTitleHeight) * unit());
}

double TarskCalendarControl::hourHeight() const {
    // 0 without rows, to avoid a division by zero, and never negative when the heads need more
    // height than there is.
    return m_hours.isEmpty() ? 0 : std::max(0.0, (QWidget::height() - gridTop()) / double(m_hours.size()));
}

double TarskCalendarControl::dayWidth() const {
    return VisibleDays() == 0 ? 0 : std::max(0.0, (QWidget::width() - hourScaleWidth()) / VisibleDays());
}

// Nothing is selected afterwards.
void TarskCalendarControl::redraw() {
    m_boxes.clear();
    m_selected.clear();
    update();
    if (!m_isInitialised)
        return;
    // The longest ones first, and of two equal ones the later.
    QList<const Appointment *> byDuration;
    // Prepending turns the order round, and the stable sort keeps it that way among equal
    // durations. The pointers lead into m_items, which must not change until the loops are done.
    for (const Appointment &item : m_items)
        byDuration.prepend(&item);
    std::ranges::stable_sort(byDuration, std::greater(),
                             [](const Appointment *item) { return item->Duration(); });
    QList<Placed> placed;
    for (const Appointment *item : std::as_const(byDuration)) {
        // An item without a place gets no box, so it is neither painted nor found by the mouse.
        if (const auto box = place(*item, placed))
            placed << *box;
    }
    // Widening compares with the narrow places, so the result doesn't depend on which box is
    // widened first.
    const QList<Placed> narrow = placed;
    for (Placed &item : placed) {
        widen(item, narrow);
        m_boxes.insert(item.key, item.box);
    }
}

std::optional<TarskCalendarControl::Placed> TarskCalendarControl::place(const Appointment &item,
                                                                        const QList<Placed> &placed) const {
    const qint64 day = m_firstDay.daysTo(item.Day);
    // Only the starting hour decides: an item that begins in a hidden hour has no box, even if it
    // lasts into a visible one.
    const qsizetype row = m_hours.indexOf(item.InitialHour.Hour);
    if (day < 0 || day >= VisibleDays() || row < 0)
        return {};
    // Counts the overlapping items, also those without a box. With two others, a day 120 wide
    // gives this one a width of 40.
    const auto others = std::ranges::count_if(m_items, [&](const Appointment &other) {
        return other.Key != item.Key && overlapInTime(item, other);
    });
    const double columnLeft = hourScaleWidth() + double(day) * dayWidth();
    const double columnRight = columnLeft + dayWidth();
    const double high = hourHeight();
    // With rows from 6 o'clock, each 40 high, 08:30-10:00 begins 2 * 40 + 20 = 100 below the
    // grid's top and is 90 * 40 / 60 = 60 high. The height follows the duration alone, so hidden
    // hours in between are not taken off.
    QRectF box(columnLeft, gridTop() + double(row) * high + item.InitialHour.Minutes * high / 60,
               dayWidth() / double(others + 1), item.Duration() * high / 60);
    // To the right of what stands there already, as long as there is room.
    for (auto taken = placed.begin(); taken != placed.end() && box.right() <= columnRight + 0.01;) {
        if (overlap(box, taken->box)) {
            box.moveLeft(taken->box.right());
            // Begins again, as the moved box may now hit one that was passed before. It moves only
            // to the right, so the loop ends at the edge of the day at the latest.
            taken = placed.begin();
        } else {
            ++taken;
        }
    }
    // No room was left: it goes back inside the day, where it may cover others.
    if (box.right() > columnRight)
        box.moveRight(columnRight);
    return Placed{item.Key, box};
}

// Up to the edge of the day when nothing is in the way.
void TarskCalendarControl::widen(Placed &item, const QList<Placed> &placed) const {
    // The centre tells the day, since the edges can lie right on the border of two columns. With a
    // scale of 50 and days of 100, a centre at 175 gives day 1 and a right edge at 250.
    const double day = std::floor((item.box.center().x() - hourScaleWidth()) / dayWidth());
    QRectF wide = item.box;
    wide.setRight(hourScaleWidth() + (day + 1) * dayWidth());
    // All or nothing: a box that can't reach the edge of the day keeps its narrow width.
    const bool isFree = std::ranges::none_of(
        placed, [&](const Placed &other) { return other.key != item.key && overlap(wide, other.box); });
    if (isFree)
        item.box = wide;
}

void TarskCalendarControl::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    redraw();
}

void TarskCalendarControl::changeEvent(QEvent *event) {
    Widget::changeEvent(event);
    // Text widths and unit() go into the boxes, so a new font moves them.
    if (event->type() == QEvent::FontChange)
        redraw();
}

// Selecting

QString TarskCalendarControl::keyAt(QPointF point) const {
    if (point.y() < gridTop())
        return {};
    for (auto box = m_boxes.begin(); box != m_boxes.end(); ++box) {
        if (box->contains(point))
            return box.key();
    }
    return {};
}

void TarskCalendarControl::select(const QString &key) {
    // Set before the signal, so that a handler already finds the item through SelectedItem.
    m_selected = key;
    update();
    emit itemClicked(m_items.find(key));
}

void TarskCalendarControl::mousePressEvent(QMouseEvent *event) {
    m_pressed = keyAt(event->position());
    if (m_pressed.isEmpty())
        return;
    // A handler of itemClicked may delete the calendar; no member may be touched after that.
    const QPointer<TarskCalendarControl> alive(this);
    const QString key = m_pressed; // a handler may draw everything anew
    select(key);
    // Looked up again because the handler may have removed the item, which then gives nullptr.
    if (alive && event->button() == Qt::RightButton)
        emit itemRightClicked(m_items.find(key));
}

void TarskCalendarControl::mouseReleaseEvent(QMouseEvent *event) {
    // Forgotten before the signal goes out. The release counts only over the same item, and
    // selects it again in case a handler's redraw dropped the selection after the press.
    const QString key = std::exchange(m_pressed, {});
    if (!key.isEmpty() && keyAt(event->position()) == key)
        select(key);
}

void TarskCalendarControl::mouseDoubleClickEvent(QMouseEvent *event) {
    // Leaves m_pressed empty, so the release that follows a double click reports nothing more.
    const QString key = keyAt(event->position());
    if (!key.isEmpty())
        emit itemDoubleClicked(m_items.find(key));
}

// Painting

QFont TarskCalendarControl::scaled(QFont font) const {
    // Goes by the pixel size, so the font has to be given in pixels. At least 1, since Qt refuses
    // a size of 0.
    font.setPixelSize(std::max(1, ui::rounded(font.pixelSize() * unit())));
    return font;
}

void TarskCalendarControl::paintGrid(QPainter &painter) const {
    const QColor back = backPaint(), ink = ui::contrastTo(back);
    const double scale = hourScaleWidth(), top = gridTop(), high = hourHeight(), u = unit();
    const QColor scaleBack = ui::toQColor(m_hourScaleBack), scaleInk = ui::toQColor(m_hourScaleFore);
    painter.fillRect(QRectF(0, 0, scale, height()), scaleBack);
    painter.setFont(font());
    for (qsizetype row = 0; row < m_hours.size(); ++row) {
        // On whole pixels, or the thin lines would blur or change their thickness.
        const double y = std::round(top + double(row) * high);
        painter.fillRect(QRectF(scale, y, width() - scale, 1), ui::mix(ink, back, 0.16));
        painter.fillRect(QRectF(0, y, scale, 1), ui::mix(scaleInk, scaleBack, 0.25));
        // Marks at the quarters of an hour, longer at the half, that end at the right edge of the
        // scale.
        for (const auto &[part, length] : {std::pair{0.25, 3}, {0.5, 7}, {0.75, 3}})
            painter.fillRect(QRectF(scale - length * u, std::round(y + part * high), length * u, 1),
                             ui::mix(scaleInk, scaleBack, 0.5));
        painter.setPen(scaleInk);
        painter.drawText(QRectF(4 * u, y + 2 * u, scale, textHeight({}) + 2), Qt::AlignLeft | Qt::AlignTop,
                         HourMinute{quint8(m_hours[row]), 0}.ToString());
    }
    // One line more than there are days, to close the last column.
    for (int day = 0; day <= VisibleDays(); ++day)
        painter.fillRect(QRectF(std::round(scale + day * dayWidth()), 0, 1, height()),
                         ui::mix(ink, back, 0.3));
}

void TarskCalendarControl::paintItem(QPainter &painter, const Appointment &item, const QRectF &box) const {
    const QColor face = ui::toQColor(item.Color);
    const double gap = 1;
    // Moved in by half the pen's width, so that the outline stays inside the box, with a gap to
    // the neighbours.
    const QRectF inner = box.adjusted(gap + 0.5, 0.5, -gap, -0.5);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ui::outlineOf(face), 1));
    painter.setBrush(face);
    painter.drawRoundedRect(inner, 3 * unit(), 3 * unit());
    painter.setPen(ui::contrastTo(face));
    painter.setFont(font());
    // A copy, because replace changes the text in place and the item keeps its backslash and n.
    QString text = item.Text;
    QTextOption option(Qt::AlignLeft);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    painter.drawText(inner.adjusted(4 * unit(), 2 * unit(), -2 * unit(), -1), text.replace("\\n"_L1, "\n"_L1),
                     option);
    // Switched off again for the straight lines that are painted after the items.
    painter.setRenderHint(QPainter::Antialiasing, false);
}

void TarskCalendarControl::paintHeads(QPainter &painter) const {
    const double scale = hourScaleWidth(), titles = std::round(titleHeight * unit()), top = gridTop();
    const QColor bar = ui::toQColor(m_dayBarBack), barInk = ui::toQColor(m_dayBarFore);
    painter.fillRect(QRectF(0, 0, scale, top), ui::toQColor(m_hourScaleBack));
    painter.fillRect(QRectF(scale, 0, width() - scale, titles), ui::toQColor(m_titleBack));
    painter.setFont(scaled(m_titleFont));
    painter.setPen(ui::toQColor(m_titleFore));
    painter.drawText(QRectF(scale, 0, width() - scale, titles), Qt::AlignCenter, m_title);
    painter.fillRect(QRectF(scale, titles, width() - scale, top - titles), bar);
    painter.setFont(scaled(m_daysFont));
    painter.setPen(barInk);
    const QFontMetricsF metrics(painter.font());
    for (int day = 0; day < VisibleDays(); ++day) {
        const QDate date = m_firstDay.addDays(day);
        const QRectF box(scale + day * dayWidth(), titles, dayWidth(), top - titles);
        // Gives "Monday, 1" in the long form and "Mon, 1" in the short one, which is taken when
        // the long one doesn't fit the column. The first letter is raised because some languages
        // write days in small letters.
        const auto caption = [&](QLocale::FormatType form) {
            QString name = locale().standaloneDayName(date.dayOfWeek(), form);
            name[0] = name.at(0).toUpper();
            return name + u", "_s + QString::number(date.day());
        };
        const QString whole = caption(QLocale::LongFormat);
        painter.drawText(box, Qt::AlignCenter,
                         metrics.horizontalAdvance(whole) < box.width() ? whole
                                                                        : caption(QLocale::ShortFormat));
        painter.fillRect(QRectF(std::round(box.left()), titles, 1, top - titles), ui::mix(barInk, bar, 0.3));
    }
    painter.fillRect(QRectF(0, top - 1, width(), 1), ui::mix(barInk, bar, 0.4));
}

void TarskCalendarControl::paintNow(QPainter &painter) const {
    // No line while the hour of m_now is hidden. At 09:30, with rows from 6 o'clock, each 40 high,
    // it stands 3.5 * 40 = 140 below the grid's top. m_now doesn't run on by itself; setNowSafe
    // moves it.
    const qsizetype row = m_hours.indexOf(m_now.time().hour());
    if (row < 0)
        return;
    const double y = gridTop() + (double(row) + m_now.time().minute() / 60.0) * hourHeight();
    painter.fillRect(QRectF(0, std::round(y), width(), 2), Qt::red);
}

void TarskCalendarControl::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), backPaint());
    if (!m_isInitialised)
        return;
    paintGrid(painter);
    painter.save();
    // Keeps the boxes, the line of now and the selector below the heads until restore lifts the
    // clipping.
    painter.setClipRect(QRectF(0, gridTop(), width(), height() - gridTop()));
    for (const Appointment &item : m_items) {
        // An item without a box yields an empty rectangle here and is passed over. Later items
        // cover earlier ones.
        if (const QRectF box = m_boxes.value(item.Key); !box.isEmpty())
            paintItem(painter, item, box);
    }
    paintNow(painter);
    // Painted after the boxes, so that no neighbour hides the frame. Without a selection the
    // rectangle is empty.
    if (const QRectF chosen = m_boxes.value(m_selected); !chosen.isEmpty()) {
        painter.setBrush(Qt::NoBrush);
        painter.setPen(QPen(ui::toQColor(m_selectorColor), m_selectorWidth));
        painter.drawRect(chosen);
    }
    painter.restore();
    // After the grid, whose hour scale and day lines begin at the very top and are covered here.
    paintHeads(painter);
    painter.setPen(ui::mix(ui::contrastTo(backPaint()), backPaint(), 0.4));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
