#include "platform/ui/ListBox.h"
#include "platform/ui/TextBox.h"
#include "platform/ui/fonts.h"

#include <QFontMetrics>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QWheelEvent>

namespace ui {

ListBox::ListBox(QWidget *parent) : Widget(parent), m_bar(Qt::Vertical, this) {
    setFocusPolicy(Qt::StrongFocus);
    setFontSize(11.25);
    m_bar.hide();
    connect(&m_bar, &QScrollBar::valueChanged, this, qOverload<>(&QWidget::update));
}

void ListBox::addItem(const QString &text, int index) {
    if (index < 0 || index > listCount())
        index = listCount();
    m_items.insert(index, {text});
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

void ListBox::setList(int index, const QString &text) {
    if (index < 0 || index >= listCount())
        return;
    m_items[index].text = text;
    update();
}

int ListBox::indexOf(const QString &text) const {
    const auto found =
        std::find_if(m_items.begin(), m_items.end(), [&](const Item &item) { return item.text == text; });
    return found == m_items.end() ? -1 : int(found - m_items.begin());
}

void ListBox::setListIndex(int index) {
    if (index < -1 || index >= listCount() || index == m_current)
        return;
    m_current = m_told = index;
    ensureVisible(index);
    update();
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
    return m_multiSelect ? m_items.value(index).selected : index >= 0 && index == m_current;
}

void ListBox::setSelected(int index, bool on) {
    if (index < 0 || index >= listCount())
        return;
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

void ListBox::ensureVisible(int index) {
    if (index < 0)
        return;
    if (index < topIndex())
        setTopIndex(index);
    else if (index >= topIndex() + visibleRows())
        setTopIndex(index - visibleRows() + 1);
}

void ListBox::updateBar() {
    const int rows = visibleRows();
    m_bar.setRange(0, std::max(0, listCount() - rows));
    m_bar.setPageStep(rows);
    m_bar.setVisible(listCount() > rows);
    const int wide = std::min(m_bar.sizeHint().width(), width() / 4);
    m_bar.setGeometry(width() - wide - 2, 2, wide, height() - 4);
    update();
}

int ListBox::rowAt(double y) const {
    const int row = topIndex() + int(y - 2) / rowHeight();
    return y >= 2 && row < listCount() ? row : -1;
}

void ListBox::drag(double y) {
    if (!m_dragging && std::abs(y - m_pressedAt) < fingerPlay)
        return;
    m_dragging = true;
    setTopIndex(m_topAtPress + int((m_pressedAt - y) / rowHeight()));
}

// The entry is current before anyone hears of the release.
bool ListBox::event(QEvent *event) {
    if (!isEnabled())
        return Widget::event(event);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        m_pressedAt = static_cast<QMouseEvent *>(event)->position().y();
        m_topAtPress = topIndex();
        m_dragging = false;
        break;
    case QEvent::MouseMove:
        if (static_cast<QMouseEvent *>(event)->buttons() & Qt::LeftButton)
            drag(static_cast<QMouseEvent *>(event)->position().y());
        break;
    case QEvent::MouseButtonRelease:
        if (static_cast<QMouseEvent *>(event)->button() != Qt::LeftButton)
            break;
        m_under = m_dragging ? -1 : rowAt(static_cast<QMouseEvent *>(event)->position().y());
        if (m_under >= 0)
            choose(m_under);
        break;
    default:
        break;
    }
    return Widget::event(event);
}

void ListBox::choose(int index) {
    if (m_multiSelect)
        m_items[index].selected = !m_items[index].selected;
    m_current = index;
    update();
}

void ListBox::press() {
    if (m_under < 0)
        return;
    const QPointer<ListBox> alive(this);
    if (std::exchange(m_told, m_current) != m_current)
        emit changed();
    if (alive)
        emit clicked();
    if (alive)
        emit picked();
}

void ListBox::refreshLook() {
    m_bar.setColors(backPaint(), forePaint());
    updateBar();
}

void ListBox::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    updateBar();
}

void ListBox::wheelEvent(QWheelEvent *event) {
    m_bar.setValue(m_bar.value() - m_wheel.take(*event));
    event->accept();
}

void ListBox::keyPressEvent(QKeyEvent *event) {
    const int last = listCount() - 1;
    const auto moveTo = [&](int index) {
        if (last >= 0)
            setListIndex(std::clamp(index, 0, last));
    };
    switch (event->key()) {
    case Qt::Key_Up:
        return moveTo(m_current - 1);
    case Qt::Key_Down:
        return moveTo(m_current + 1);
    case Qt::Key_PageUp:
        return moveTo(m_current - visibleRows());
    case Qt::Key_PageDown:
        return moveTo(m_current + visibleRows());
    case Qt::Key_Home:
        return moveTo(0);
    case Qt::Key_End:
        return moveTo(last);
    case Qt::Key_Space:
        if (m_multiSelect && m_current >= 0) {
            choose(m_current);
            emit clicked();
        }
        return;
    default:
        break;
    }
    const QString typed = event->text().trimmed();
    for (int step = 1; !typed.isEmpty() && step <= listCount(); ++step) {
        const int index = (m_current + step + listCount()) % listCount();
        if (m_items.at(index).text.startsWith(typed, Qt::CaseInsensitive))
            return setListIndex(index);
    }
}

void ListBox::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    drawEntryFrame(painter, rect(), backPaint(), hasFocus());
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.setClipRect(rect().adjusted(2, 2, -2, -2));
    const int high = rowHeight();
    const int right = m_bar.isHidden() ? width() - 2 : m_bar.x();
    for (int row = topIndex(), y = 2; row < listCount() && y < height(); ++row, y += high) {
        const QRect box(2, y, right - 2, high);
        const bool marked = isSelected(row);
        if (marked)
            painter.fillRect(box, look().accent);
        const QColor face = marked ? look().accent : backPaint();
        QRect textBox = box.adjusted(int(em() / 2), 0, -4, 0);
        if (m_multiSelect) {
            const QRect tick(box.x() + 6, box.center().y() - high / 3, high * 2 / 3, high * 2 / 3);
            fonts::drawGlyph(painter, tick, QChar(marked ? 0xF135 : 0xF131),
                             marked ? contrastTo(face) : forePaint());
            textBox.setLeft(tick.right() + int(em() / 2));
            if (row == m_current && hasFocus()) {
                painter.setPen(QPen(marked ? contrastTo(face) : accentOn(face), 2));
                painter.setBrush(Qt::NoBrush);
                painter.drawRect(box.adjusted(2, 2, -2, -2));
            }
        }
        painter.setFont(font());
        painter.setPen(inkFor(marked ? contrastTo(face) : forePaint(), face));
        painter.drawText(
            textBox, Qt::AlignVCenter | Qt::AlignLeft,
            painter.fontMetrics().elidedText(m_items.at(row).text, Qt::ElideRight, textBox.width()));
    }
}

} // namespace ui
