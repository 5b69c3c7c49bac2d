/*
 * Keeps a list of texts with one current entry and, in multi-select mode, a tick for each entry,
 * and paints the rows from topIndex() down. Whatever adds or removes entries also corrects
 * m_current, so that it stays on its entry or becomes -1, and then calls updateBar(). The pointer
 * comes in through press(), which changes the state by choose() and raises the signals itself;
 * keys and callers mostly go through setListIndex(), which does both. Only press() emits picked().
 */
#include "platform/ui/ListBox.h"
#include "platform/ui/fonts.h"

#include <QFontMetrics>
#include <QKeyEvent>
#include <QPainter>

namespace ui {

ListBox::ListBox(QWidget *parent) : RowBox(parent) {
    setFontSize(11.25);
}

void ListBox::addItem(const QString &text, int index) {
    if (index < 0 || index > listCount())
        index = listCount();
    m_items.insert(index, {text});
    // The current entry moves down with its neighbours: with 2 as current, an insert at 2 makes it
    // 3, and an insert at 3 leaves it alone. With none current (-1) this is never true.
    if (m_current >= index)
        ++m_current;
    updateBar();
}

void ListBox::addItems(const QStringList &texts) {
    m_items.reserve(m_items.size() + texts.size());
    for (const QString &text : texts)
        m_items.append({text});
    updateBar();
}

void ListBox::removeItem(int index) {
    if (index < 0 || index >= listCount())
        return;
    m_items.removeAt(index);
    // Removing the current entry leaves none current, and no signal tells of it. Removing an
    // earlier one only renumbers.
    if (m_current == index)
        m_current = -1;
    else if (m_current > index)
        --m_current;
    updateBar();
}

void ListBox::clear() {
    m_items.clear();
    m_current = -1;
    updateBar();
}

int ListBox::indexOf(const QString &text) const {
    const auto found =
        std::find_if(m_items.begin(), m_items.end(), [&](const Item &item) { return item.text == text; });
    return found == m_items.end() ? -1 : int(found - m_items.begin());
}

void ListBox::setListIndex(int index) {
    if (index < -1 || index >= listCount() || index == m_current)
        return;
    m_current = index;
    ensureVisible(index);
    update();
    // A slot of changed() may delete this box; the pointer is null then, and clicked() is not
    // raised on a dead object.
    const QPointer<ListBox> alive(this);
    emit changed();
    if (alive)
        emit clicked();
}

void ListBox::setText(const QString &text) {
    if (const int index = indexOf(text); index >= 0)
        setListIndex(index);
}

bool ListBox::isSelected(int index) const {
    // An index outside the list gives a default item, thus unselected. The test for index >= 0
    // keeps -1 from counting as selected while nothing is current.
    return m_multiSelect ? m_items.value(index).selected : index >= 0 && index == m_current;
}

void ListBox::setSelected(int index, bool on) {
    if (index < 0 || index >= listCount())
        return;
    // With 3 as current, deselecting 3 passes -1, while deselecting 5 passes 3 again, which
    // setListIndex() ignores.
    if (!m_multiSelect)
        return setListIndex(on ? index : m_current == index ? -1 : m_current);
    m_items[index].selected = on;
    update();
}

int ListBox::rowHeight() const {
    return m_rowHeight ? m_rowHeight : QFontMetrics(font()).height() * 3 / 2;
}

void ListBox::setRowHeight(int pixels) {
    m_rowHeight = pixels;
    updateBar();
}

// Raises nothing and does not check the index, so callers must pass a valid one; the signals are
// theirs.
void ListBox::choose(int index) {
    if (m_multiSelect)
        m_items[index].selected = !m_items[index].selected;
    m_current = index;
    update();
}

void ListBox::press() {
    const int index = pressedEntry();
    if (index < 0)
        return;
    const QPointer<ListBox> alive(this);
    // Compared before choose() overwrites m_current.
    const bool isOther = index != m_current;
    choose(index);
    if (isOther)
        emit changed();
    if (alive)
        emit clicked();
    if (alive)
        emit picked();
}

void ListBox::keyPressEvent(QKeyEvent *event) {
    if (listCount() == 0)
        return;
    if (const auto row = rowForKey(*event, m_current, visibleRows(), 0, listCount() - 1)) {
        // Moving by keys raises signals only when the row really changes, and leaves the ticks of
        // a multi-select list as they are. Space is kept out of the search below because it flips
        // the tick of the current entry.
        setListIndex(*row);
    } else if (event->key() != Qt::Key_Space) {
        // Without a match nothing is selected: a badge that nobody has must not choose a person.
        if (const auto index = m_search.find(event->text(), *this))
            setListIndex(*index);
    } else if (m_multiSelect && m_current >= 0) {
        choose(m_current);
        emit clicked();
    }
}

// A long text takes two smaller lines when they hold it; otherwise its end is cut.
void ListBox::paintText(QPainter &painter, const QRect &box, const QString &text) const {
    constexpr int flags = Qt::AlignVCenter | Qt::AlignLeft;
    QFont smaller = font();
    // Two fifths of the height for each line: a box 40 high allows at most 16 pixels. Never below
    // 1, since Qt refuses a pixel size of 0.
    smaller.setPixelSize(std::max(1, std::min(int(em() * 0.8), box.height() * 2 / 5)));
    // Practically without a lower end, so that the measured height is what the wrapped text needs.
    // A word too long to wrap makes the width exceed the box, and the text is cut instead.
    const QRect room(0, 0, box.width(), 0xFFFF);
    const QRect lines = QFontMetrics(smaller).boundingRect(room, Qt::TextWordWrap, text);
    const bool isLong = QFontMetrics(font()).horizontalAdvance(text) > box.width();
    if (isLong && lines.width() <= box.width() && lines.height() <= box.height() + 2) {
        painter.setFont(smaller);
        painter.drawText(box, flags | Qt::TextWordWrap, text);
        return;
    }
    painter.setFont(font());
    painter.drawText(box, flags, painter.fontMetrics().elidedText(text, Qt::ElideRight, box.width()));
}

void ListBox::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    paintEntryFrame(painter, hasFocus());
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.setClipRect(rect().adjusted(2, 2, -2, -2));
    const int high = rowHeight();
    const int right = rowsRight();
    // Rows start inside the frame of 2 pixels; the last one may stand out at the bottom, where the
    // clip cuts it.
    for (int row = topIndex(), y = 2; row < listCount() && y < height(); ++row, y += high) {
        const QRect box(2, y, right - 2, high);
        // With multi-select the tick tells what is selected, so no row is filled; the current one
        // gets an outline while the list has the focus.
        const bool marked = isSelected(row) && !m_multiSelect;
        if (marked)
            painter.fillRect(box, look().accent);
        const QColor face = marked ? look().accent : backPaint();
        QRect textBox = box.adjusted(int(em() / 2), 0, -4, 0);
        if (m_multiSelect) {
            // Two thirds of the row, centred in height: a row of 30 gives a square of 20 that
            // begins 10 above the middle.
            const QRect tick(box.x() + 6, box.center().y() - high / 3, high * 2 / 3, high * 2 / 3);
            fonts::drawGlyph(painter, tick, isSelected(row) ? fonts::TickedBox : fonts::EmptyBox,
                             isSelected(row) ? accentOn(face) : forePaint());
            textBox.setLeft(tick.right() + int(em() / 2));
            if (row == m_current && hasFocus()) {
                painter.setPen(QPen(marked ? contrastTo(face) : accentOn(face), 2));
                painter.setBrush(Qt::NoBrush);
                painter.drawRect(box.adjusted(2, 2, -2, -2));
            }
        }
        painter.setPen(inkFor(marked ? contrastTo(face) : forePaint(), face));
        paintText(painter, textBox, m_items.at(row).text);
    }
}

} // namespace ui
