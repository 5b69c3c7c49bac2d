/*
 * Builds the modal dialogs: questions, a single line of input and the choice of a file. Each is
 * made on the stack above windowBelow(), enlarged by grown(), styled from the colours of look(),
 * and run with a UsersTurn alive. The result comes back as a plain value, or in m_fileName for
 * files. Captions of questions and input come from one shared ButtonTexts, so setButtonTexts() has
 * to run before the first dialog that should show them.
 */
#include "platform/ui/Dialogs.h"
#include "platform/ui/Form.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/colors.h"
#include "platform/ui/fonts.h"

#include <QApplication>
#include <QFileDialog>
#include <QGridLayout>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

constexpr int SignSize = 48;

ButtonTexts &buttonTexts() {
    static ButtonTexts texts;
    return texts;
}

QString titleOr(const QString &title) {
    return title.isEmpty() ? QApplication::applicationDisplayName() : title;
}

// None is active for a moment when another question has just gone.
QWidget *windowBelow() {
    if (QWidget *active = QApplication::activeWindow())
        return active;
    // value(0) is null when no screen is visible; the dialog then has no parent.
    Form *screen = visibleScreens().value(0);
    return screen && !screen->isMinimized() ? screen : nullptr;
}

// Pixels of a question: it is as large as the window below it.
int grown(int designed) {
    const auto *below = qobject_cast<const Form *>(windowBelow());
    // Sizes grow but never shrink: 112 becomes 168 at a growth of 1.5 and stays 112 at 0.8. When
    // the window below is no Form, for example another dialog, the factor is 1.
    return rounded(designed * std::max(1.0, below ? below->growth() : 1));
}

// Terminals without a window manager give windows no frame.
template <typename Dialog>
struct Edged : Dialog {
    using Dialog::Dialog;

protected:
    void paintEvent(QPaintEvent *event) override {
        // The dialog paints first, or it would cover the edge.
        Dialog::paintEvent(event);
        paintWindowEdge(this, look().window);
    }
};

void makeTouchable(QPushButton *button) {
    if (button)
        button->setMinimumSize(grown(112), grown(44));
}

// The sign beside the text; its shape tells the kind as well as its colour.
QPixmap signOf(int style) {
    struct Sign {
        int style;
        ushort glyph;
        QColor color;
    };
    const Sign signs[] = {{StopIcon, 0xF029, QColor(214, 40, 40)},
                          {QuestionIcon, 0xF2D7, look().accent},
                          {ExclamationIcon, 0xF026, QColor(232, 126, 4)},
                          {InformationIcon, 0xF2FC, look().accent}};
    for (const Sign &sign : signs) {
        // The style packs several choices into one number: bits 4 to 6 hold the sign, and
        // messageBox() takes the buttons from the lowest four. Of 0x24, 0x20 is compared here and
        // 4 is left for the buttons. Without a match the picture is null and the box has no sign.
        if (sign.style != (style & 0x70))
            continue;
        QPixmap picture(grown(SignSize), grown(SignSize));
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        fonts::drawGlyph(painter, picture.rect(), QChar(sign.glyph), sign.color);
        return picture;
    }
    return {};
}

// Buttons as in the windows.
QString dialogStyle() {
    const QColor face = mix(look().window, look().text, 0.93);
    // The places are filled by number, not by where they stand in the text, so %6 takes the sixth
    // argument. qt_msgbox_label is the name Qt gives the text of a message box. The rule names
    // QPlainTextEdit as well, so that a text keeps its size when letScroll() replaces the label.
    return uR"(QWidget { font-size: %6px; }
               QLabel#qt_msgbox_label, QPlainTextEdit { font-size: %7px; }
               QPushButton { background: %1; color: %2; border: 1px solid %3; border-radius: 6px; padding: 0 16px; }
               QPushButton:pressed { background: %4; }
               QPushButton:default, QPushButton:focus { border: 2px solid %5; })"_s.arg(
        face.name(), look().text.name(), outlineOf(face).name(), mix(face, Qt::black, 0.75).name(),
        accentOn(face).name(), QString::number(grown(QFontInfo(QApplication::font()).pixelSize())),
        QString::number(grown(16)));
}

// Rows and buttons for a finger; the dialog itself knows only the mouse.
QString fileDialogStyle() {
    // arg() binds to the second text only, as the first is filled already. Each call fills the
    // lowest number that is left, wherever it occurs, so the last one sets all places of %3.
    return dialogStyle() + uR"(QPushButton { min-width: %1px; min-height: %2px; }
                               QToolButton { min-width: %3px; min-height: %3px; }
                               QLineEdit, QComboBox { min-height: %3px; }
                               QListView::item, QTreeView::item { min-height: %3px; })"_s.arg(grown(112))
                               .arg(grown(40))
                               .arg(grown(36));
}

// "Pictures|*.bmp;*.jpg" becomes "Pictures (*.bmp *.jpg)". All files are meant by "*.*", also those without a
// point.
QStringList nameFilters(const QString &filter) {
    const QStringList parts = filter.split(u'|');
    QStringList filters;
    // Names and patterns come in pairs; a last name without a pattern is dropped.
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2)
        filters << u"%1 (%2)"_s.arg(parts.at(i),
                                    QString(parts.at(i + 1)).replace(u"*.*"_s, u"*"_s).replace(u';', u' '));
    return filters;
}

// A text that the screen has no room for scrolls, and leaves the buttons in sight.
void letScroll(QMessageBox &box, QLabel *label) {
    constexpr int usualWidth = 500, edges = 40;
    const QSize screen = box.screen()->availableSize();
    // On a screen 768 high a text may take 460 pixels before it has to scroll.
    const int most = screen.height() * 6 / 10;
    label->setWordWrap(true);
    if (label->heightForWidth(usualWidth) <= most)
        return;
    // Message boxes leave 480 pixels of a large screen free, and are never wider than 1000.
    const int width = std::clamp(screen.width() - 640, 440, 840);
    auto *lines = new QPlainTextEdit(label->text(), &box);
    QPalette colours = label->palette(); // it stays text, and is no entry
    colours.setColor(QPalette::Base, colours.color(QPalette::Window));
    colours.setColor(QPalette::Text, colours.color(QPalette::WindowText));
    lines->setPalette(colours);
    lines->setReadOnly(true);
    lines->setFrameStyle(QFrame::NoFrame);
    lines->setTabChangesFocus(true);
    auto *bar = new SlimBar(Qt::Vertical);
    bar->setColors(look().window, look().text);
    lines->setVerticalScrollBar(bar);
    lines->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    lines->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // The text wraps in less than the full width because of margins and bar, so its height is
    // measured for the narrower width.
    lines->setFixedSize(width, std::min(most, label->heightForWidth(width - edges) + edges));
    box.layout()->replaceWidget(label, lines);
    // replaceWidget() takes the label out of the layout only. It is still a child of the box and
    // would show over the new text.
    label->hide();
}

} // namespace

void setButtonTexts(const ButtonTexts &texts) {
    buttonTexts() = texts;
}

int messageBox(const QString &text, int style, const QString &title) {
    struct Button {
        int answer;
        QString caption;
        QMessageBox::ButtonRole role;
    };
    const ButtonTexts &texts = buttonTexts();
    // OK is what remains for a style that asks for none of the other sets. Cancel is appended
    // last, so it follows either OK or Yes and No.
    QList<Button> wanted{{AnswerOk, texts.ok, QMessageBox::AcceptRole}};
    const int buttons = style & 0x0F;
    if (buttons == YesNoButtons || buttons == YesNoCancelButtons)
        wanted = {{AnswerYes, texts.yes, QMessageBox::YesRole}, {AnswerNo, texts.no, QMessageBox::NoRole}};
    if (buttons == YesNoCancelButtons || buttons == OkCancelButtons)
        wanted.append({AnswerCancel, texts.cancel, QMessageBox::RejectRole});

    Edged<QMessageBox> box(QMessageBox::NoIcon, titleOr(title), text, QMessageBox::NoButton, windowBelow());
    box.setIconPixmap(signOf(style));
    box.setStyleSheet(dialogStyle());
    // Otherwise a text with angle brackets could be taken for markup and lose parts.
    box.setTextFormat(Qt::PlainText);
    box.layout()->setContentsMargins(24, 24, 24, 24);
    // The cast relies on QMessageBox laying itself out in a grid.
    static_cast<QGridLayout *>(box.layout())->setVerticalSpacing(12);
    if (auto *label = box.findChild<QLabel *>(u"qt_msgbox_label"_s)) {
        label->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
        // A short text becomes as high as the sign, so it is centred beside it.
        label->setMinimumHeight(std::max(grown(SignSize), label->sizeHint().height()));
        letScroll(box, label);
    }
    QHash<QAbstractButton *, int> answers;
    for (const Button &button : wanted) {
        QPushButton *made = box.addButton(button.caption, button.role);
        makeTouchable(made);
        answers.insert(made, button.answer);
        // Each pass overrides the one before. Escape thus means Cancel where there is one, No for
        // a plain yes-or-no question, and OK when that is the only button.
        box.setEscapeButton(made); // the last one says least
        // The count is 2 only right after the second button was added, so a lone OK never gets
        // here.
        if (answers.size() == 2 && (style & SecondIsDefault) != 0)
            box.setDefaultButton(made);
    }
    // It must exist before exec() and lasts until the function returns.
    const UsersTurn turn;
    box.exec();
    // The answer may lead to long work, during which the box would seem to stand there still.
    if (QWidget *under = box.parentWidget())
        under->repaint();
    // When no button of the list was clicked, the last answer counts, the same as for Escape.
    return answers.value(box.clickedButton(), wanted.last().answer);
}

QString inputBox(const QString &prompt, const QString &title, const QString &proposal) {
    Edged<QInputDialog> dialog(windowBelow());
    dialog.setStyleSheet(dialogStyle());
    dialog.setWindowTitle(titleOr(title));
    dialog.setLabelText(prompt);
    dialog.setTextValue(proposal);
    dialog.setOkButtonText(buttonTexts().ok);
    dialog.setCancelButtonText(buttonTexts().cancel);
    // QInputDialog builds its widgets on demand, so the search for buttons and line edit comes
    // after the texts and captions are set.
    for (QPushButton *button : dialog.findChildren<QPushButton *>()) {
        makeTouchable(button);
        button->setIcon({});
    }
    constexpr int wholeTitle = 380; // and paths are longer than their prompts
    dialog.findChild<QLineEdit *>()->setMinimumWidth(grown(wholeTitle));
    dialog.layout()->setContentsMargins(24, 24, 24, 24);
    dialog.layout()->setSpacing(12);
    const UsersTurn turn;
    // Cancel gives an empty text, which isEmpty() can't tell from an entry left empty.
    return dialog.exec() == QDialog::Accepted ? dialog.textValue() : QString();
}

void FileDialog::show(bool save) {
    Edged<QFileDialog> dialog(windowBelow());
    // The style sheet and the painted edge take effect only on Qt's own dialog, not on that of the
    // system.
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setStyleSheet(fileDialogStyle());
    // At a growth of 1.5 the dialog wants 1440 by 960; a screen with 1280 by 800 free cuts it to
    // that.
    dialog.resize(QSize(grown(960), grown(640)).boundedTo(dialog.screen()->availableSize()));
    dialog.setAcceptMode(save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setFileMode(save ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
    dialog.setNameFilters(nameFilters(m_filter));
    // Paths may come with backslashes, while Qt expects slashes.
    if (!m_initDir.isEmpty())
        dialog.setDirectory(QString(m_initDir).replace(u'\\', u'/'));
    if (!m_fileName.isEmpty())
        dialog.selectFile(QString(m_fileName).replace(u'\\', u'/'));
    // A name typed without an ending gets that of the first pattern.
    const QString pattern = m_filter.section(u'|', 1, 1).section(u';', 0, 0);
    // "Pictures|*.bmp;*.jpg" gives the ending "bmp". A pattern such as "*.*" names no ending, so
    // the typed name stays as it is.
    if (save && pattern.startsWith("*."_L1) && !pattern.endsWith(u'*'))
        dialog.setDefaultSuffix(pattern.mid(2));
    const UsersTurn turn;
    // m_fileName is proposal and result at once: cancelling empties it, and the former name is
    // lost.
    m_fileName = dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

} // namespace ui
