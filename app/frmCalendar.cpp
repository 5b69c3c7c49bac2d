/*
 * Opens a calendar at a date box and writes the chosen day into the box's Value, with a time if
 * one is asked for. open keeps the box, its selection and the kind of time, and then shows the
 * window. takeDay and the reset button end in write, which closes the calendar and changes the
 * box; giveBack closes it and restores the selection. While the calendar is open, it filters the
 * events of the whole application, so that clicks and Escape in the window behind close it too.
 */
#include "app/frmCalendar.h"
#include "core/common/Regional.h"
#include "core/system/ProgramState.h"
#include "platform/regional.h"
#include "platform/ui/TextBox.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

// placeAt adds it to the edge of the last button to get the window's size, so it must be the
// margin that build gets.
constexpr double margin = 12;

} // namespace

frmCalendar::frmCalendar() : PopUpWindow(u"frmCalendar"_s) {
    using namespace layout;
    build(column({
                     row({
                             layout::control(afdDate, "afdDate", 336).height(352),
                             column({label(lblTime, "lblTime"), layout::control(dtpTime, "dtpTime", stretch)})
                                 .height(352),
                         })
                         .spacing(2 * margin),
                     row({button(cmdReset, "cmdReset", IC_Delete, 164),
                          button(cmdCancel, "cmdCancel", IC_Close, 164)}),
                 })
              .spacing(margin),
          {572, 432}, margin);
    dtpTime->setFontSize(18);
    setKeyPreview(true);
    connect(afdDate, &ui::MonthView::dayClicked, this, &frmCalendar::takeDay);
    connect(cmdReset, &TarskButton::clicked, this, [this] { write({}); });
    connect(cmdCancel, &TarskButton::clicked, this, &frmCalendar::giveBack);
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) {
        // Digits and backspace go to the box, except in the time control, where they set the time.
        // The code is cleared only for keys handled here.
        const bool isTyping = (code >= '0' && code <= '9') || code == ui::KeyBackspace;
        if (code == ui::KeyEscape)
            giveBack();
        else if (isTyping && activeControl() != dtpTime)
            typeIntoBox(code);
        else
            return;
        code = 0;
    });
    m_opening.setDuration(120);
}

void frmCalendar::open(ui::Widget *dateBox, TimePart time, bool above) {
    setFrmParent(dateBox->form());
    // Stays until hideEvent. Opening the calendar again while it is visible doesn't double the
    // filter, as Qt keeps an object only once in the list.
    qApp->installEventFilter(this);
    afdDate->setLocale(QLocale(program().language.CurrentLanguage)); // names of months and days
    m_dateBox = dateBox;
    if (auto *text = qobject_cast<ui::TextBox *>(dateBox)) {
        if (time == NoTime)
            VarnekUti::SelectAllText(text); // who types writes another date, not into this one
        // Read after SelectAllText, so that without a time part giveBack restores the full
        // selection.
        m_selection = {text->selStart(), text->selLength()};
    }
    m_time = time;
    // Has to come before placeAt, which measures from cmdCancel, and showTime moves that button.
    showTime();
    readBox();
    const QRect place = placeAt(dateBox, above);
    dropOpen(place, above);
    afdDate->setFocus();
}

// The calendar goes with the window that it belongs to, and when somebody goes on working there.
bool frmCalendar::eventFilter(QObject *watched, QEvent *event) {
    // When the window of the box hides, the calendar goes without touching the box. A click in
    // that window closes it through giveBack and still reaches its target, because only Escape
    // makes the filter return true.
    if (watched == frmParent() && event->type() == QEvent::Hide)
        hide();
    else if (event->type() == QEvent::MouseButtonPress && watched->isWidgetType() &&
             static_cast<QWidget *>(watched)->window() == frmParent())
        giveBack();
    // The window behind may have kept the keyboard. It would close instead.
    if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent *>(event)->key() != Qt::Key_Escape)
        return false;
    giveBack();
    return true;
}

void frmCalendar::hideEvent(QHideEvent *event) {
    // write, giveBack and the filter close the calendar with hide, which leads here, so the filter
    // is taken off in one place.
    qApp->removeEventFilter(this);
    PopUpWindow::hideEvent(event);
}

void frmCalendar::showTime() {
    const bool isShown = m_time != NoTime;
    lblTime->setVisible(isShown);
    dtpTime->setVisible(isShown);
    dtpTime->setCustomFormat(m_time == WithSeconds ? u"HH:mm:ss"_s : u"HH:mm"_s);
    // The buttons share the width.
    const ui::Widget *last = isShown ? static_cast<ui::Widget *>(dtpTime) : afdDate;
    // In Qt right() is the last pixel inside, hence the 1. With cmdReset at 12, an edge at 348 and
    // a gap of 8, each button gets (348 - 12 - 8) / 2 = 164.
    const int right = last->geometry().right() + 1;
    const int width = (right - cmdReset->x() - int(layout::gap)) / 2;
    cmdReset->setWidth(width);
    cmdCancel->setGeometry(right - width, cmdCancel->y(), width, cmdCancel->height());
}

// What the box has; today and now where it has nothing.
void frmCalendar::readBox() {
    const QString value = ui::getByName(*m_dateBox, u"Value"_s).toString();
    const auto typed = localform::toDate(value);
    const QDateTime now = Regional::SafeNow();
    // A date counts only if the text has a slash, and its time only if there is a space as well. A
    // date alone sets the day and takes the time from the clock.
    const bool hasDate = typed && value.contains(u'/');
    afdDate->setValue(hasDate ? typed->date() : now.date());
    dtpTime->setValue(hasDate && value.contains(u' ') ? typed->time() : now.time());
}

// On the other side of the box when there is no room on this one.
QRect frmCalendar::placeAt(const ui::Widget *box, bool &above) const {
    const QRect field(box->mapToGlobal(QPoint(0, 0)), box->size());
    const QRect room = box->screen()->geometry();
    // cmdCancel is the control at the lower right, so its edges give the size of the window, which
    // differs with and without the time.
    const int width = cmdCancel->geometry().right() + 1 + int(margin);
    const int height = cmdCancel->geometry().bottom() + 1 + int(margin);
    const bool fitsAbove = field.top() - height >= room.top();
    const bool fitsBelow = field.bottom() + height <= room.bottom();
    // The wished side wins unless only the other one has room. If neither has, the wish stands.
    // The result goes back to the caller, because dropOpen needs the real side.
    above = above ? fitsAbove || !fitsBelow : fitsAbove && !fitsBelow;
    const int top = above ? field.top() - height : field.bottom() + 1;
    // On a screen from 0 to 1023 a width of 572 allows 452 at most, so a box at 600 gets its
    // calendar at 452. std::max keeps the upper bound from falling below the lower one, which
    // std::clamp doesn't permit.
    const int left = std::clamp(field.left(), room.left(), std::max(room.left(), room.right() + 1 - width));
    return {left, std::clamp(top, room.top(), std::max(room.top(), room.bottom() + 1 - height)), width,
            height};
}

void frmCalendar::dropOpen(const QRect &place, bool above) {
    // An opening that still runs would go on moving the window to the former place, so it is
    // stopped and its step disconnected first.
    m_opening.stop();
    m_opening.disconnect(this);
    connect(&m_opening, &QVariantAnimation::valueChanged, this, [=, this](const QVariant &value) {
        const int height = value.toInt();
        // Above a box the lower edge stands still and the top moves up: for a place from 100 to
        // 531, a height of 100 gives a top of 432.
        setGeometry(place.x(), above ? place.bottom() + 1 - height : place.y(), place.width(), height);
    });
    m_opening.setStartValue(0);
    m_opening.setEndValue(place.height());
    setGeometry(place);
    showModeless();
    m_opening.start();
}

void frmCalendar::takeDay(const QDate &day) {
    // The pointer turns null when the box is deleted while the calendar is open.
    if (!m_dateBox)
        return hide();
    // UTC has no summer time, so each time of day exists and stays as it was picked.
    const QDateTime chosen(day, dtpTime->value(), Qt::UTC);
    const QString date = localform::shortDate(chosen);
    const QString present = ui::getByName(*m_dateBox, u"Value"_s).toString();
    if (m_time == WithSeconds)
        write(date + u' ' + localform::longTime(chosen));
    else if (m_time == HoursAndMinutes)
        write(date + u' ' + localform::shortTime(chosen));
    else if (present.contains(u' '))
        write(date + u' ' + present.section(u' ', 1, 1)); // its time stays
    else
        write(date);
}

// The box is as it was. Windows that lose the keyboard drop the selection.
void frmCalendar::giveBack() {
    // Keys, clicks and the cancel button lead here. Once the calendar is hidden, a further call
    // must not put an old selection over what the user has done since.
    if (!visible())
        return;
    hide();
    if (auto *text = qobject_cast<ui::TextBox *>(m_dateBox)) {
        text->setSelStart(m_selection.start);
        text->setSelLength(m_selection.length);
    }
}

// Who types the date does not need the calendar. The key waits until the window of the box is active again:
// boxes select their text then, and the next key would take this one's place.
void frmCalendar::typeIntoBox(int code) {
    // Restores the selection first, so that the typed key replaces it.
    giveBack();
    if (!m_dateBox)
        return;
    m_dateBox->setFocus();
    // A box may pass its focus on to an inner widget, and that one has to get the key.
    QWidget *typed = m_dateBox->focusProxy() ? m_dateBox->focusProxy() : m_dateBox.data();
    const auto type = [typed, code] {
        // For digits the character code is also Qt's key number; backspace has to be translated.
        QKeyEvent key(QEvent::KeyPress, code == ui::KeyBackspace ? int(Qt::Key_Backspace) : code,
                      Qt::NoModifier, QChar(code));
        QCoreApplication::sendEvent(typed, &key);
    };
    // Only the latest key waits. One from before is dropped.
    disconnect(m_waitingKey);
    const QWindow *window = typed->window()->windowHandle();
    if (QGuiApplication::focusWindow() == window)
        return type();
    m_waitingKey =
        connect(qApp, &QGuiApplication::focusWindowChanged, typed, [this, typed, type, window](QWindow *now) {
            // No window has the focus for a moment while it changes, so the wait goes on. The
            // first real window decides: if it isn't the one of the box, or the box lacks the
            // focus, the key is dropped.
            if (!now)
                return;
            disconnect(m_waitingKey);
            if (now == window && typed->hasFocus())
                type();
        });
}

void frmCalendar::write(const QString &text) {
    // Not giveBack, because the old selection doesn't fit the new text. The cursor goes to the end
    // instead.
    hide();
    if (!m_dateBox)
        return;
    ui::setByName(*m_dateBox, u"Value"_s, text);
    ui::setByName(*m_dateBox, u"SelStart"_s, int(text.size()));
}

void modGUI_Uti::PickDateForControl(ui::Widget *dateBox, frmCalendar::TimePart time, bool above) {
    // write doesn't look at Locked, so this has to be settled before the calendar opens.
    if (!ui::getByName(*dateBox, u"Locked"_s).toBool() && dateBox->enabled())
        the<frmCalendar>().open(dateBox, time, above);
}
