/*
 * Lays a line edit over a cell of the list, reads its text back as a date, a number or plain text,
 * and writes the result into the chart. editCell opens the editor, eventFilter takes its keys and
 * its loss of focus, endEdit writes the value and closeEditor only takes the editor away. A set
 * m_editor means that an edit is running, and m_editedRow and m_editedColumn tell where. Columns
 * that show a bar's start, end or duration are written through moveByUser, so they can be undone
 * like a drag.
 */
#include "platform/clock.h"
#include "platform/regional.h"
#include "platform/ui/GanttChartParts.h"
#include "platform/ui/Label.h"
#include "platform/ui/MonthView.h"
#include "platform/ui/TimePicker.h"

#include <QFrame>
#include <QKeyEvent>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

// The editor opens with this form and a click in the month box writes it, so typedValue has one
// form to read from both.
QString typedForm(const QDateTime &when) {
    return localform::shortDate(when) + u' ' + localform::shortTime(when);
}

} // namespace

// A column bound to the start asks for a movable bar, any other bound column for a resizable one;
// a column bound to nothing needs only an editor of its own.
bool GanttChart::mayEdit(int row, int col) const {
    if (!m_editable || !barOf(row) || col < 0 || col >= columnCount())
        return false;
    const Column &column = m_columns[size_t(col)];
    return column.editor != NoEditor &&
           (column.shows == NoValue || mayChange(row, column.shows == BarStart ? BarMovable : BarResizable));
}

// Returns true only when the editor stands open. An edit still running elsewhere is written first.
bool GanttChart::editCell(int row, int col) {
    endEdit();
    if (!mayEdit(row, col))
        return false;
    bool cancel = false;
    emit beforeCellEdit(row, col, cancel);
    // A handler can refuse through cancel, but it can also change the rows or the bar, so the
    // right to edit is asked for again.
    if (cancel || !mayEdit(row, col))
        return false;
    ensureRowVisible(row);
    if (col < m_leftColumn)
        scrollList(col - m_leftColumn);
    // cellBox is empty while the column lies outside the visible part of the list. The list moves
    // on column by column until the cell shows, and lastLeftColumn ends the loop if it never does.
    while (cellBox(row, col).isEmpty() && m_leftColumn < lastLeftColumn())
        scrollList(1);
    m_editedRow = row;
    m_editedColumn = col;
    const QVariant value = cell(row, col);
    const CellKind kind = m_columns[size_t(col)].kind;
    // Days are shown with two decimals, so 2.3333 opens as 2.33. The rounded text is not written
    // back unless the user changes it, because endEdit looks at isModified.
    m_editor =
        new QLineEdit(kind == MomentCell ? typedForm(value.toDateTime())
                      : kind == DaysCell ? localform::numberText(std::round(value.toDouble() * 100) / 100)
                                         : value.toString(),
                      this);
    m_editor->setFont(font());
    m_editor->setFrame(false);
    QPalette colors = m_editor->palette();
    colors.setColor(QPalette::Base, mix(look().accent, backPaint(), 0.12));
    colors.setColor(QPalette::Text, forePaint());
    m_editor->setPalette(colors);
    QRect box = cellBox(row, col).toAlignedRect().adjusted(0, 0, -1, -1);
    // A long text widens the editor past its cell; it never gets narrower than the cell.
    box.setWidth(std::max(box.width(), rounded(textWidth(m_editor->text()) + 20 * unit())));
    m_editor->setGeometry(box);
    // Installed before the editor gets the focus, so eventFilter sees its keys and the loss of
    // focus from the start.
    m_editor->installEventFilter(this);
    m_editor->selectAll();
    m_editor->show();
    m_editor->setFocus();
    // Comes last because the month box is placed by the position and size of the editor.
    if (m_columns[size_t(col)].editor == DateEditor)
        openMonth();
    return true;
}

// Beside the cell. The typed text stays what counts.
void GanttChart::openMonth() {
    // A child of the window rather than of the chart, so that the chart's borders don't cut it
    // off. Its place is therefore reckoned in window coordinates.
    auto *box = new QFrame(window());
    m_monthBox = box;
    box->setFrameShape(QFrame::Box);
    box->setAutoFillBackground(true);
    const int edge = box->frameWidth(), wide = rounded(280 * unit()), high = rounded(250 * unit()),
              timeHigh = rounded(96 * unit()), wordHigh = rounded(32 * unit());
    const QRect cell(m_editor->mapTo(window(), QPoint()), m_editor->size());
    const QSize whole(wide + 2 * edge, high + timeHigh + wordHigh + 2 * edge);
    // To the right of the cell if there is room, else to the left. In a window 1000 wide, a box of
    // 282 beside a cell from 800 to 900 would end at 1186, so it goes to 800 - 4 - 282 = 514.
    const int left = cell.right() + 4 + whole.width() <= window()->width() ? cell.right() + 4
                                                                           : cell.left() - 4 - whole.width();
    // The inner max keeps the upper limit at 0 or more when the box is higher than the window, as
    // std::clamp needs limits in order.
    const int top = std::clamp(cell.center().y() - whole.height() / 2, 0,
                               std::max(0, window()->height() - whole.height()));
    box->setGeometry({{std::max(0, left), top}, whole});
    auto *month = new MonthView(box);
    auto *time = new TimePicker(box);
    auto *today = new Label(box);
    for (Widget *control : std::initializer_list<Widget *>{month, time, today}) {
        control->setBackColor(backColor());
        control->setForeColor(foreColor());
        control->setFontSize(11.25 * unit());
        // A click here must leave the focus in the editor, for losing it would end the edit.
        control->setFocusPolicy(Qt::NoFocus);
        control->setLocale(locale());
        control->setVisible(true);
    }
    month->setTitleBackColor(m_headColor);
    month->setTitleForeColor(fromQColor(contrastTo(toQColor(m_headColor))));
    month->moveTo(edge, edge, wide, high);
    time->setCustomFormat(u"HH:mm"_s);
    time->moveTo(wide / 6.0, edge + high, wide * 2 / 3.0, timeHigh);
    today->setCaption(m_texts.today);
    today->setForeColor(fromQColor(accentOn(backPaint())));
    today->moveTo(12 * unit(), edge + high + timeHigh, wide - 24 * unit(), wordHigh);
    const QDateTime when = GanttChart::cell(m_editedRow, m_editedColumn).toDateTime();
    // Filled before the signals are connected, so that the first values don't count as a choice of
    // the user.
    month->setValue(when.date());
    time->setValue(when.time());
    // Shared by all three controls. They are deleted later than the editor is given up, hence the
    // look at m_editor.
    const auto take = [this, month, time] {
        if (!m_editor)
            return;
        m_editor->setText(typedForm(QDateTime(month->value(), time->value(), Qt::UTC)));
        // setText resets the modified mark, and without it endEdit would drop the chosen date.
        m_editor->setModified(true);
    };
    connect(month, &MonthView::dayClicked, this, take);
    connect(time, &TimePicker::changed, this, take);
    connect(today, &Label::clicked, this, [this, month, take] {
        // Only the date becomes today's; the time picked before stays.
        month->setValue(m_clock().date());
        take();
    });
    box->show();
    box->raise();
}

// What a text means in the edited cell; nothing when it can't be understood.
std::optional<QVariant> GanttChart::typedValue(const QString &text) const {
    const Column &column = m_columns[size_t(m_editedColumn)];
    const Bar *bar = barOf(m_editedRow);
    if (column.kind == MomentCell) {
        const auto when = localform::toDate(text.trimmed());
        const qint64 second = when ? toSecond(*when) : 0;
        // An unreadable date gives 0 and is refused with anything not above it. An end must also
        // lie after the start of its bar, so a bar can't be turned round.
        const bool isGood = second > 0 && (column.shows != BarEnd || (bar && second > bar->start));
        return isGood ? std::optional<QVariant>(toMoment(second)) : std::nullopt;
    }
    if (column.kind == TextCell)
        return text;
    // The unit may stand behind the number.
    const auto end = std::ranges::find_if(text, [](QChar character) { return character.isLetter(); });
    // In "3 days" the first letter is at index 2, which leaves "3 " and after trimming "3".
    // Without a letter the whole text is taken.
    const auto number = localform::toNumber(text.left(end - text.begin()).trimmed());
    const bool isGood = number && (column.shows != BarDuration || *number > 0);
    return isGood ? std::optional<QVariant>(*number) : std::nullopt;
}

// Drops the typed text. endEdit reads what it needs beforehand and comes through here too, so
// editEnded is emitted after either way of ending.
void GanttChart::closeEditor() {
    if (!m_editor)
        return;
    // Cleared before anything is hidden, so that events set off by hiding find no running edit.
    QLineEdit *editor = std::exchange(m_editor, nullptr);
    const bool hadFocus = editor->hasFocus();
    editor->removeEventFilter(this);
    editor->hide();
    // Deleted later, since this can run inside an event of the editor itself.
    editor->deleteLater();
    if (m_monthBox) {
        m_monthBox->hide();
        m_monthBox->deleteLater();
    }
    // Only if the editor still had the focus; otherwise the user has gone elsewhere and it must
    // not be pulled back.
    if (hadFocus)
        setFocus();
    emit editEnded();
}

void GanttChart::endEdit() {
    if (!m_editor)
        return;
    // Place, value and modified mark are read before closeEditor, which clears m_editor and emits
    // a signal.
    const int row = m_editedRow, col = m_editedColumn;
    const std::optional<QVariant> value = typedValue(m_editor->text());
    const bool isNew = m_editor->isModified(); // the text lacks the seconds of a date
    closeEditor();
    // Looked up only now, because a handler of editEnded may have removed the row.
    const Bar *bar = barOf(row);
    if (!value || !isNew || !bar)
        return;
    const qint64 start = bar->start, end = bar->end;
    switch (m_columns[size_t(col)].shows) {
    case BarStart: {
        const qint64 typed = toSecond(value->toDateTime());
        // A new start takes the end along: a bar from 100 to 500 with 200 typed goes to 200 and
        // 600.
        moveByUser(row, typed, typed + end - start);
        break;
    }
    case BarEnd:
        moveByUser(row, start, toSecond(value->toDateTime()));
        break;
    case BarDuration:
        // Days become seconds: 1.5 gives 129600, counted from the unchanged start.
        moveByUser(row, start, start + std::llround(value->toDouble() * 86400));
        break;
    default:
        if (cell(row, col) == *value)
            return;
        setCell(row, col, *value);
    }
    emit cellEdited(row, col, *value);
}

// To the next cell of the row that can be edited.
void GanttChart::editNext(int step) {
    // Kept aside because the search and the next edit need them after this edit has ended. If no
    // column is left, col ends at -1 or columnCount(), which editCell refuses, and the edit is
    // simply over.
    const int row = m_editedRow;
    int col = m_editedColumn;
    do {
        col += step;
    } while (col >= 0 && col < columnCount() && !mayEdit(row, col));
    endEdit();
    editCell(row, col);
}

// True keeps the key from the line edit, false lets the line edit handle it as usual.
bool GanttChart::eventFilter(QObject *watched, QEvent *event) {
    if (watched != m_editor)
        return Widget::eventFilter(watched, event);
    if (event->type() == QEvent::FocusOut) {
        // The editor's own context menu takes the focus as a popup, and that must not end the
        // edit.
        if (static_cast<QFocusEvent *>(event)->reason() != Qt::PopupFocusReason)
            endEdit();
        return false;
    }
    if (event->type() != QEvent::KeyPress)
        return false;
    switch (static_cast<QKeyEvent *>(event)->key()) {
    case Qt::Key_Escape:
        closeEditor();
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (typedValue(m_editor->text())) {
            endEdit();
        } else { // it stays until it can be understood
            QPalette colors = m_editor->palette();
            colors.setColor(QPalette::Text, toQColor(m_alertColor));
            m_editor->setPalette(colors);
            m_editor->selectAll();
        }
        return true;
    case Qt::Key_Tab:
        editNext(1);
        return true;
    case Qt::Key_Backtab:
        editNext(-1);
        return true;
    default:
        return false;
    }
}

} // namespace ui
