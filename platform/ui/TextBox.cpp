/*
 * Wraps either a QLineEdit or a QPlainTextEdit behind one interface and swaps them when multiLine
 * changes. Settings are kept in members as well as in the editor, so that a new editor can be
 * given them again. Text is held inside with LF and handed out with CR LF. Edits pass through the
 * limit in cutTyped and then onTextChanged, which raises changed only if the text differs from the
 * one last told. The event filter keeps selection and caret over changes of focus and window.
 */
#include "platform/ui/TextBox.h"
#include "platform/ui/ScrollBar.h"

#include <QFocusEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPlainTextEdit>
#include <QProxyStyle>
#include <QRegularExpression>
#include <QTextBlock>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

// The pair goes first: with single CRs replaced before it, one CR LF would become two line ends.
QString withPlainEnds(QString text) {
    return text.replace("\r\n"_L1, "\n"_L1).replace(u'\r', u'\n');
}
// Expects text with LF only; a CR LF in it would come out as CR CR LF.
QString withOuterEnds(QString text) {
    return text.replace(u'\n', "\r\n"_L1);
}

Qt::Alignment qtAlignment(int alignment) {
    return alignment == TextRight    ? Qt::AlignRight
           : alignment == TextCentre ? Qt::AlignHCenter
                                     : Qt::AlignLeft;
}

constexpr int CursorWidth = 2;
// Name of a property on the line itself, so the mark goes when the line is deleted.
constexpr char leftWhileTyping[] = "leftWhileTyping";

// Passwords show as small dots: the usual ones are as large as letters.
class EntryStyle : public QProxyStyle {
public:
    // QWidget::setStyle takes no ownership, so the application owns the style; it must exist
    // before the first box is made.
    EntryStyle() : QProxyStyle(u"Fusion"_s) { setParent(qApp); }
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *data) const override {
        return hint == SH_LineEdit_PasswordCharacter ? 0x2022
                                                     : QProxyStyle::styleHint(hint, option, widget, data);
    }
    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override {
        return metric == PM_TextCursorWidth ? CursorWidth : QProxyStyle::pixelMetric(metric, option, widget);
    }
};

QStyle *entryStyle() {
    static auto *style = new EntryStyle;
    return style;
}

} // namespace

TextBox::TextBox(QWidget *parent) : Widget(parent) {
    makeLine();
    setFontSize(12);
}

void TextBox::makeLine() {
    m_line = new QLineEdit(this);
    m_line->setStyle(entryStyle());
    m_line->setFrame(false);
    m_line->setContextMenuPolicy(Qt::NoContextMenu);
    embed(m_line);
    // textEdited comes before textChanged, so m_lengthBefore still holds the length before this
    // edit. setText does not raise it, which is why text set by code may exceed the limit.
    connect(m_line, &QLineEdit::textEdited, this, [this] {
        m_isToBeReplaced = false;
        joinPastedCells();
        // Net growth, measured after the cells are joined: 5 characters and 4 pasted at the end
        // give 4, and the caret at 9 puts their start at 5.
        const int added = int(m_line->text().size()) - m_lengthBefore;
        if (added > 0)
            cutTyped(m_line->cursorPosition() - added, added);
    });
    connect(m_line, &QLineEdit::textChanged, this, &TextBox::onTextChanged);
}

// The line drops its selection when it loses the focus. A window that comes back finds it again, and the
// caret where somebody was typing: what selects the text of an entered box would give it up to the next key.
bool TextBox::eventFilter(QObject *watched, QEvent *event) {
    // The reason may be read only after the type is checked, as the cast holds for focus events
    // alone.
    const bool isWithWindow = (event->type() == QEvent::FocusOut || event->type() == QEvent::FocusIn) &&
                              static_cast<QFocusEvent *>(event)->reason() == Qt::ActiveWindowFocusReason;
    // The filter runs before the line handles the event, so the selection is still there to be
    // kept.
    if (watched == m_line && event->type() == QEvent::FocusOut) {
        m_keptStart = selStart();
        m_keptLength = selLength();
        m_line->setProperty(leftWhileTyping, isWithWindow && m_line->isModified() && m_keptLength == 0);
    } else if (watched == m_line && event->type() == QEvent::FocusIn && m_keptLength > 0 &&
               static_cast<QFocusEvent *>(event)->reason() == Qt::ActiveWindowFocusReason) {
        m_line->setSelection(m_keptStart, m_keptLength);
    }
    // Focus by mouse comes before its press, so a flag set by the focus must survive here; the
    // request of selectAtNextPress is used up and added to it.
    if (watched == m_line && event->type() == QEvent::MouseButtonPress)
        m_selectsAll |= std::exchange(m_isToBeReplaced, false);
    // What the press that brought the focus would take away again.
    const bool isRelease = watched == m_line && event->type() == QEvent::MouseButtonRelease;
    // The flag is cleared at each release, but a selection dragged meanwhile is left as it is.
    if (isRelease && std::exchange(m_selectsAll, false) && !m_line->hasSelectedText())
        m_line->selectAll();
    // Who slides off marks a text or has changed his mind: he wants no keypad.
    if (isRelease && !rect().contains(m_line->mapTo(this, static_cast<QMouseEvent *>(event)->pos())))
        return false;
    const bool goesOn = watched == m_line && event->type() == QEvent::FocusIn && isWithWindow &&
                        m_line->isModified() && m_line->property(leftWhileTyping).toBool();
    const int caret = goesOn ? m_line->cursorPosition() : 0;
    // Handling the event may run code that deletes this box; members are touched afterwards only
    // if it still lives.
    const QPointer<TextBox> alive(this);
    const bool isHandled = Widget::eventFilter(watched, event);
    if (alive && goesOn)
        m_line->setCursorPosition(caret);
    // Noted after the base class had its turn, which may have selected the text. The press that
    // follows would drop that selection, and the release brings it back. An empty box has no
    // selection and sets nothing.
    if (alive && watched == m_line && event->type() == QEvent::FocusIn)
        m_selectsAll = static_cast<QFocusEvent *>(event)->reason() == Qt::MouseFocusReason &&
                       m_line->hasSelectedText() && m_line->selectedText().size() == m_line->text().size();
    return isHandled;
}

void TextBox::makeLines() {
    m_lines = new QPlainTextEdit(this);
    m_lines->setFrameStyle(QFrame::NoFrame);
    m_lines->setContextMenuPolicy(Qt::NoContextMenu);
    // Tab leaves the box instead of being typed into the text.
    m_lines->setTabChangesFocus(true);
    m_lines->setCursorWidth(CursorWidth);
    m_lines->document()->setDocumentMargin(0);
    // The scroll area takes ownership of the bars. refreshLook casts them to SlimBar without a
    // check, so no other kind may be put here.
    m_lines->setVerticalScrollBar(new SlimBar(Qt::Vertical));
    m_lines->setHorizontalScrollBar(new SlimBar(Qt::Horizontal));
    embed(m_lines);
    // Mouse events of a scroll area arrive at its viewport, so the filter is needed there.
    m_lines->viewport()->installEventFilter(this);
    // The document reports changes by code and by hand alike; m_byCode exempts those of setText
    // and setSelText from the limit.
    connect(m_lines->document(), &QTextDocument::contentsChange, this, [this](int position, int, int added) {
        if (!m_byCode)
            cutTyped(position, added);
    });
    connect(m_lines, &QPlainTextEdit::textChanged, this, &TextBox::onTextChanged);
}

void TextBox::setMultiLine(bool on) {
    if (on == multiLine())
        return;
    // Has to be read before the editor that holds it is deleted.
    const QString text = this->text();
    setFocusProxy(nullptr);
    // The member is null before the destructor runs, so events raised by the deletion no longer
    // match m_line in the filter.
    delete std::exchange(m_line, nullptr);
    delete std::exchange(m_lines, nullptr);
    on ? makeLines() : makeLine();
    {
        // Blocks only the signals of the box. Those of the inner editor still reach onTextChanged,
        // which keeps m_told and m_lengthBefore right.
        const QSignalBlocker silent(this);
        setText(text);
    }
    // The new editor starts with Qt's defaults, so each stored setting is applied again; a further
    // setting needs its line here too.
    setLocked(m_locked);
    setWordWrap(m_wordWrap);
    setScrollBars(m_bars);
    setAlignment(m_alignment);
    setPasswordChar(m_passwordChar);
    setPlaceholder(m_placeholder);
    refreshLook();
    placeInner();
    // A child made after its parent was shown stays hidden until it is shown itself.
    if (QWidget *inner = focusProxy(); isVisible())
        inner->show();
}

// Cells copied from a spreadsheet bring tabs and line ends, which nobody sees in an entry of one line.
void TextBox::joinPastedCells() {
    static const QRegularExpression breaks(u"[\\r\\n\\t]+"_s);
    const QString text = m_line->text();
    // If the text last told had breaks already, code put them there and they stay.
    if (!text.contains(breaks) || m_told.contains(breaks))
        return;
    // A run of breaks becomes one blank, and those at the ends vanish: tab, A, tab, tab, B, CR LF
    // gives "A B".
    const auto join = [](const QString &cells) { return cells.split(breaks, Qt::SkipEmptyParts).join(u' '); };
    // The part before the caret is joined on its own and its length taken: "A", CR LF, "B" with
    // the caret at 4 moves it to 3.
    const int caret = int(join(text.left(m_line->cursorPosition())).size());
    const QSignalBlocker quiet(m_line); // the change is told once
    m_line->setText(join(text));
    m_line->setCursorPosition(caret);
}

// What was typed or pasted beyond the limit goes again; a longer text that code has set stays.
void TextBox::cutTyped(int position, int added) {
    // A QTextDocument counts one closing paragraph mark that is not part of the text.
    const int length = m_line ? int(m_line->text().size()) : m_lines->document()->characterCount() - 1;
    // The old length counts if it is above the limit: with limit 10 and 12 characters set by code,
    // one more typed is excess 1, and the 12 stay.
    const int excess = length - std::max(m_maxLength, m_lengthBefore);
    if (m_maxLength <= 0 || excess <= 0)
        return;
    // The end of what was added goes, not the text behind it. Limit 10, 8 characters, 5 inserted
    // at 3: excess is 3, from is 5, and the first two inserted characters remain.
    const int from = position + std::max(0, added - excess);
    if (m_line) {
        m_line->setText(m_line->text().remove(from, excess));
        m_line->setCursorPosition(from);
        return;
    }
    // The document must not change inside its own notice of a change.
    QMetaObject::invokeMethod(
        this,
        [this, from, excess] {
            // By the time the queued call runs, setMultiLine may have deleted the editor.
            if (!m_lines)
                return;
            QTextCursor cursor(m_lines->document());
            cursor.setPosition(from);
            // The document may have become shorter since, so the end is held within it.
            cursor.setPosition(std::min(from + excess, m_lines->document()->characterCount() - 1),
                               QTextCursor::KeepAnchor);
            cursor.removeSelectedText();
        },
        Qt::QueuedConnection);
}

void TextBox::onTextChanged() {
    // A kept selection belongs to the old text and must not be laid over the new one.
    m_keptLength = 0;
    const QString now = text();
    m_lengthBefore = m_line ? int(m_line->text().size()) : m_lines->document()->characterCount() - 1;
    // cutTyped changes the line within its own edit, so this runs twice for one key; the second
    // time the text is already told.
    if (std::exchange(m_told, now) != now)
        emit changed();
}

QString TextBox::text() const {
    return withOuterEnds(m_line ? m_line->text() : m_lines->toPlainText());
}

void TextBox::setText(const QString &text) {
    const QString plain = withPlainEnds(text);
    m_byCode = true;
    // An equal text is not set again, which leaves caret and selection where they are.
    if (m_line && m_line->text() != plain) {
        m_line->setText(plain);
        m_line->setCursorPosition(0);
    } else if (m_lines && m_lines->toPlainText() != plain) {
        m_lines->setPlainText(plain);
    }
    m_byCode = false;
}

int TextBox::selStart() const {
    // Without a selection QLineEdit gives -1 as its start, so the caret stands in.
    if (m_line)
        return m_line->hasSelectedText() ? m_line->selectionStart() : m_line->cursorPosition();
    return m_lines->textCursor().selectionStart();
}

void TextBox::setSelStart(int position) {
    m_keptLength = 0;
    if (m_line) {
        m_line->setProperty(leftWhileTyping, false); // what is selected from here on stays
        m_line->deselect();
        m_line->setCursorPosition(position);
        return;
    }
    QTextCursor cursor = m_lines->textCursor();
    // QTextCursor refuses a position out of range, so it is brought to the nearest valid one.
    cursor.setPosition(std::clamp(position, 0, m_lines->document()->characterCount() - 1));
    m_lines->setTextCursor(cursor);
}

int TextBox::selLength() const {
    if (m_line)
        return int(m_line->selectedText().size());
    const QTextCursor cursor = m_lines->textCursor();
    return cursor.selectionEnd() - cursor.selectionStart();
}

void TextBox::setSelLength(int length) {
    const int start = selStart();
    if (m_line) {
        m_line->setSelection(start, length);
        // Without the focus the selection is also stored, for eventFilter to set again when the
        // window becomes active.
        if (!m_line->hasFocus()) { // a message may still stand before the window
            m_keptStart = start;
            m_keptLength = length;
            m_line->setProperty(leftWhileTyping, false);
        }
        return;
    }
    QTextCursor cursor = m_lines->textCursor();
    cursor.setPosition(start);
    // A length that is too long ends at the text's end, a negative one selects nothing: 10
    // characters, start 7 and length 20 select 7 to 10.
    cursor.setPosition(std::clamp(start + length, start, m_lines->document()->characterCount() - 1),
                       QTextCursor::KeepAnchor);
    m_lines->setTextCursor(cursor);
}

QString TextBox::selText() const {
    if (m_line)
        return withOuterEnds(m_line->selectedText());
    // QTextCursor separates paragraphs with U+2029 instead of a line feed.
    return withOuterEnds(m_lines->textCursor().selectedText().replace(QChar::ParagraphSeparator, u'\n'));
}

void TextBox::setSelText(const QString &text) {
    m_byCode = true;
    // Both editors replace the selection, or insert at the caret if there is none.
    if (m_line)
        m_line->insert(withPlainEnds(text));
    else
        m_lines->insertPlainText(withPlainEnds(text));
    m_byCode = false;
}

void TextBox::setLocked(bool on) {
    m_locked = on;
    if (m_line) {
        m_line->setReadOnly(on);
        return;
    }
    m_lines->setReadOnly(on);
    // setReadOnly sets these flags itself and leaves out the keyboard, so they must be set after
    // it.
    if (on)
        m_lines->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
}

void TextBox::setPasswordChar(const QString &character) {
    // Only whether it is empty counts; the sign shown comes from EntryStyle. With several lines it
    // is merely stored.
    m_passwordChar = character;
    if (m_line)
        m_line->setEchoMode(character.isEmpty() ? QLineEdit::Normal : QLineEdit::Password);
}

void TextBox::setWordWrap(bool on) {
    m_wordWrap = on;
    if (m_lines)
        m_lines->setLineWrapMode(on ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
}

void TextBox::setScrollBars(int bars) {
    m_bars = bars;
    if (!m_lines)
        return;
    // The values are bits: 3 allows both bars, and an allowed bar shows only when the text needs
    // it.
    m_lines->setVerticalScrollBarPolicy(bars & VerticalBar ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff);
    m_lines->setHorizontalScrollBarPolicy(bars & HorizontalBar ? Qt::ScrollBarAsNeeded
                                                               : Qt::ScrollBarAlwaysOff);
}

void TextBox::setAlignment(int alignment) {
    m_alignment = alignment;
    if (m_line)
        m_line->setAlignment(qtAlignment(alignment) | Qt::AlignVCenter);
}

void TextBox::setPlaceholder(const QString &text) {
    m_placeholder = text;
    if (m_line)
        m_line->setPlaceholderText(text);
    else
        m_lines->setPlaceholderText(text);
}

void TextBox::refreshLook() {
    QWidget *inner = m_line ? static_cast<QWidget *>(m_line) : m_lines;
    // While setMultiLine swaps the editors there may be neither.
    if (!inner)
        return;
    QPalette colors = inner->palette();
    const QColor ink = valueInk();
    // The line lets the frame painted by paintEvent show through; the larger editor fills its own
    // ground.
    colors.setColor(QPalette::Base, m_line ? QColor(Qt::transparent) : backPaint());
    colors.setColor(QPalette::Text, ink);
    colors.setColor(QPalette::PlaceholderText, mix(forePaint(), backPaint(), 0.5));
    colors.setColor(QPalette::Highlight, look().accent);
    colors.setColor(QPalette::HighlightedText, contrastTo(look().accent));
    inner->setPalette(colors);
    if (m_lines) {
        static_cast<SlimBar *>(m_lines->verticalScrollBar())->setColors(backPaint(), forePaint());
        static_cast<SlimBar *>(m_lines->horizontalScrollBar())->setColors(backPaint(), forePaint());
    }
    update();
}

void TextBox::placeInner() {
    // Low boxes keep room for the letters rather than for the margin.
    const int side = int(std::min(em() / 2, height() / 5.0));
    if (m_line)
        m_line->setGeometry(rect().adjusted(side - 2, 2, -side + 2, -2));
    else
        m_lines->setGeometry(rect().adjusted(side, side, -3, -3));
}

void TextBox::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    placeInner();
}

void TextBox::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    paintEntryFrame(painter, focusProxy() && focusProxy()->hasFocus());
}

} // namespace ui
