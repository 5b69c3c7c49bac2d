/*
 * Keeps a list of texts with one current index, and can lay a line edit over it for free typing.
 * Choices from the open list go to choose(), which stores the index, fills the line edit and
 * raises `changed` and then `clicked`; keys and code get there through setListIndex(), which drops
 * an index that is current already. Typing bypasses choose(): it looks up the matching item and
 * raises `changed` alone. The list that drops down is built for each opening and destroyed on
 * closing, so it works on a copy of the items.
 */
#include "platform/ui/ComboBox.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/fonts.h"

#include <QFrame>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QScreen>

namespace ui {

ComboBox::ComboBox(QWidget *parent) : Widget(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setFontSize(12);
}

void ComboBox::addItem(const QString &text, int index) {
    if (index < 0 || index > listCount())
        index = listCount();
    m_items.insert(index, text);
    // The selection stays with its text: with item 2 selected, an insertion at 1 makes it 3. An
    // index of -1 is below every place and stays.
    if (m_current >= index)
        ++m_current;
}

void ComboBox::clear() {
    m_items.clear();
    m_current = -1;
    if (m_typed)
        m_typed->clear();
    update();
}

void ComboBox::setList(int index, const QString &text) {
    if (index < 0 || index >= listCount())
        return;
    m_items[index] = text;
    update();
}

void ComboBox::setListIndex(int index) {
    // Here -1 is a valid request and takes the selection away.
    if (index < -1 || index >= listCount() || index == m_current)
        return;
    choose(index);
}

// The user may also choose the item that is selected already.
void ComboBox::choose(int index) {
    const bool isAnother = std::exchange(m_current, index) != index;
    // setText() does not raise textEdited, so the handler connected in setEditable() isn't run and
    // `changed` goes out once.
    if (m_typed)
        m_typed->setText(list(m_current));
    update();
    // A slot of `changed` may delete this box; the pointer then turns null and `clicked` is left
    // out.
    const QPointer<ComboBox> alive(this);
    if (isAnother)
        emit changed();
    if (alive)
        emit clicked();
}

QString ComboBox::text() const {
    return m_typed ? m_typed->text() : list(m_current);
}

void ComboBox::setText(const QString &text) {
    // Of equal texts the first is taken: in A, B, A with the last one selected, setting "A" moves
    // the selection to 0. A text that is not in the list is ignored without free typing; with it,
    // it raises `changed` but no `clicked`.
    const int index = int(m_items.indexOf(text));
    if (index >= 0)
        setListIndex(index);
    else if (m_typed && m_typed->text() != text) {
        m_current = -1;
        m_typed->setText(text);
        emit changed();
    }
}

void ComboBox::setEditable(bool on) {
    if (on == (m_typed != nullptr))
        return;
    if (!on) {
        setFocusProxy(nullptr);
        // The member is null before the line edit is destroyed, so whatever runs during the
        // deletion sees a box without one.
        delete std::exchange(m_typed, nullptr);
        return;
    }
    m_typed = new QLineEdit(list(m_current), this);
    m_typed->setFrame(false);
    embed(m_typed);
    connect(m_typed, &QLineEdit::textEdited, this, [this](const QString &text) {
        // A typed text that equals an item selects it; any other leaves -1.
        m_current = int(m_items.indexOf(text));
        emit changed();
    });
    refreshLook();
    m_typed->setGeometry(rect().adjusted(6, 2, -arrowBox().width(), -2));
}

ListBox *ComboBox::openList() const {
    // A closed popup may live on until the event loop deletes it, hence the test for visibility.
    return m_popup && m_popup->isVisible() ? m_popup->findChild<ListBox *>() : nullptr;
}

// Below the box, above it where there is more room.
QRect ComboBox::placeOfList(int rowHeight) const {
    // Twenty rows of 30 pixels want 364, as at most 12 are shown at once. With 200 pixels below
    // and 500 above, the list goes above in full height. With 300 below and 250 above it stays
    // below and is cut to 300. One row is kept even where there is less room.
    const int wanted = std::min(listCount(), 12) * rowHeight + 4;
    const QRect desk = screen()->availableGeometry();
    const QPoint below = mapToGlobal(QPoint(0, height()));
    const int roomBelow = desk.bottom() - below.y();
    const int roomAbove = below.y() - height() - desk.top();
    const bool under = roomBelow >= wanted || roomBelow >= roomAbove;
    const int high = std::min(wanted, std::max(under ? roomBelow : roomAbove, rowHeight + 4));
    return {below.x(), under ? below.y() : below.y() - height() - high, width(), high};
}

void ComboBox::showList() {
    if (m_locked || m_items.isEmpty() || openList())
        return;
    auto *popup = new QFrame(this, Qt::Popup);
    popup->setAttribute(Qt::WA_DeleteOnClose);
    popup->setAttribute(
        Qt::WA_NoMouseReplay); // a press on the box closes the list, it does not open it again
    m_popup = popup;
    auto *list = new ListBox(popup);
    list->setBackColor(fromQColor(look().window)); // the box may show the state of what is chosen
    list->setForeColor(fromQColor(look().text));
    list->setFontTo(fontName(), fontSize());
    // Rows are at least as high as the box, so a box made large for fingers gets a list to match.
    list->setRowHeight(std::max(height(), list->rowHeight()));
    list->addItems(m_items);

    popup->setGeometry(placeOfList(list->rowHeight()));
    list->setGeometry(popup->rect());
    {
        // Marking the current item is no choice, so the list's signals are held back meanwhile.
        const QSignalBlocker silent(list);
        list->setListIndex(m_current);
    }
    // The items may be others by now: what stands in the open list is what people choose.
    const auto take = [this, list] {
        // Row and text are read before hideList(), which disposes of the list. If B was picked in
        // row 1 but has moved to 2 since, the texts differ and the search finds 2. If B is gone,
        // the result is -1 and nothing is chosen.
        const int shownAt = list->listIndex();
        const QString text = list->text();
        hideList();
        const int index = this->list(shownAt) == text ? shownAt : int(m_items.indexOf(text));
        if (index >= 0 && index < listCount())
            choose(index);
    };
    connect(list, &ListBox::picked, this, take);
    // Enter without a selected row just closes the list, as do Escape and Tab.
    connect(list, &ListBox::keyPressed, this, [this, list, take](int &code) {
        if (code == KeyEnter && list->listIndex() >= 0)
            take();
        else if (code == KeyEscape || code == KeyEnter || code == KeyTab)
            hideList();
    });
    // paintEvent() draws the frame differently while the list is open, so its end needs a repaint.
    connect(popup, &QObject::destroyed, this, qOverload<>(&QWidget::update));
    popup->show();
    list->setFocus(Qt::PopupFocusReason);
}

void ComboBox::hideList() {
    if (m_popup)
        m_popup->close();
}

void ComboBox::press() {
    showList();
}

void ComboBox::refreshLook() {
    if (m_typed) {
        QPalette colors = m_typed->palette();
        // The line edit lies on the painted box and must let its face show through.
        colors.setColor(QPalette::Base, Qt::transparent);
        colors.setColor(QPalette::Text, valueInk());
        m_typed->setPalette(colors);
    }
    update();
}

QRect ComboBox::arrowBox() const {
    // A box of 200 by 30 with an em of 16 gets 30 pixels, the smallest of 30, 66 and 36. The third
    // of the width keeps room for the text in narrow boxes.
    const int wide = std::min({height(), width() / 3, int(2.25 * em())});
    return {width() - wide, 0, wide, height()};
}

void ComboBox::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    if (m_typed)
        m_typed->setGeometry(rect().adjusted(6, 2, -arrowBox().width(), -2));
}

void ComboBox::wheelEvent(QWheelEvent *event) {
    // An ignored event goes on to the parent, so turning the wheel over the box does not change
    // its value.
    event->ignore();
}

void ComboBox::keyPressEvent(QKeyEvent *event) {
    if (m_locked)
        return;
    // Steps outside the list do nothing: Up on the first item does not deselect it, and Down
    // without a selection goes to item 0.
    const auto step = [this](int index) {
        if (index >= 0 && index < listCount())
            setListIndex(index);
    };
    switch (event->key()) {
    case Qt::Key_Up:
        return step(m_current - 1);
    case Qt::Key_Down:
        return event->modifiers() & Qt::AltModifier ? showList() : step(m_current + 1);
    case Qt::Key_Home:
        return step(0);
    case Qt::Key_End:
        return step(listCount() - 1);
    case Qt::Key_Space:
    case Qt::Key_F4:
        return showList();
    default:
        break;
    }
    // A hit is selected at once and raises the same signals as an arrow key.
    if (const auto index = m_search.find(event->text(), *this))
        setListIndex(*index >= 0 ? *index : m_search.former());
}

void ComboBox::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    paintEntryFrame(painter, hasFocus() || (m_typed && m_typed->hasFocus()) || openList());
    const QColor ink = inkFor(forePaint(), backPaint());
    const QRect arrow = arrowBox();
    if (!m_locked) {
        const int size = std::min({int(1.5 * em()), arrow.width(), arrow.height()});
        QRect sign(0, 0, size, size);
        sign.moveCenter(arrow.center());
        fonts::drawGlyph(painter, sign, fonts::ArrowDown, mix(ink, backPaint(), 0.7));
    }
    // The line edit draws the text itself; drawing it here as well would show it twice.
    if (m_typed)
        return;
    const int margin = int(std::min(em() / 2, height() / 4.0));
    const QRect box(margin, 0, arrow.left() - margin, height());
    painter.setFont(font());
    painter.setPen(valueInk());
    painter.drawText(box, Qt::AlignVCenter | Qt::AlignLeft,
                     painter.fontMetrics().elidedText(text(), Qt::ElideRight, box.width()));
}

} // namespace ui
