/*
 * Shows short notices and a progress bar in one window that is used again and again. The
 * constructor builds the controls and keeps their designed places; each way of showing then moves,
 * sizes or hides the same controls from those measures, centres the window and ends in showNow.
 * ShowProgress only changes the length of the bar, so a notice with a bar or ShowProgress_Prepare
 * has to come before it. OK, the keys and the timer all close through MessageClose, which also
 * clears away a menu of options. Other folders call in through the table of functions that plugIn
 * fills.
 */
#include "app/frmMessage.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/wait.h"
#include "core/ui/formSize.h"
#include "core/ui/inputBlock.h"
#include "core/ui/lists.h"
#include "data/machine/Devi.h"

#include <QFontMetrics>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {
// Both measures are used again in fitToText to take off an unused row, so layout and calculation
// have to share them.
constexpr double margin = 16;
constexpr double rowHeight = 52;
} // namespace

frmMessage::frmMessage() : PopUpWindow(u"frmMessage"_s) {
    using namespace layout;
    // The arrows lie over the bar, and the first option button over the text. Each way of showing
    // must hide what it does not use.
    build(
        column({
                   row({
                           layers({
                               row({button(cmdLess, "cmdLess", IC_Up, rowHeight).key({}).height(rowHeight),
                                    button(cmdMore, "cmdMore", IC_Down, rowHeight).key({}).height(rowHeight),
                                    space()}),
                               shape(shaProgressFrame, "shaProgressFrame"),
                               shape(shaProgress, "shaProgress"),
                           }),
                           button(cmdOk, "cmdOk", IC_Accept, 128).height(rowHeight),
                       })
                       .height(rowHeight),
                   layers({
                              label(lblMessage, "lblMessage").key({}),
                              button(cmdOption, 0, "cmdOption").key({}).height(rowHeight).hidden(),
                          })
                       .height(stretch),
               })
            .spacing(margin),
        {440, 232}, margin);
    lblMessage->setFontSize(12);
    lblMessage->setAlignment(ui::TextCentre);
    // Taken before anything is moved; later placing starts from these values and not from the last
    // state, so changes do not add up.
    m_frame = shaProgressFrame->geometry();
    m_label = lblMessage->geometry();
    m_heightWithText = innerHeight();
    // The same edge above and below: a top of 16 and a height of 52 give 84.
    m_heightOfRow = 2 * m_frame.top() + m_frame.height();

    tmrUnload = new ui::Timer(this, u"tmrUnload"_s, 0, false);
    tmrLabels = new ui::Timer(this, u"tmrLabels"_s, 250, false);

    setKeyPreview(true);
    connect(this, &ui::Form::loaded, this,
            [this] { shaProgress->setBackColor(modCommon::PresentColor(modCommon::GREEN)); });
    connect(this, &ui::Widget::keyPressed, this, [this](int &code) {
        const ui::Control *active = activeControl(); // options and arrows are pressed by their own keys
        const int command = VarnekUti::KeyCodeToCommand(code);
        // With another button active, Enter belongs to that button. Escape works only while OK is
        // visible, so it cannot end a notice that offers no OK.
        const bool confirms = command == VarnekUti::CommandEnter && (!active || active == cmdOk);
        const bool leaves = command == VarnekUti::CommandEscape && cmdOk->visible();
        if (!confirms && !leaves)
            return;
        // The code comes by reference; zero marks the key as used.
        code = 0;
        MessageClose();
    });
    connect(cmdOk, &TarskButton::clicked, this, &frmMessage::MessageClose);
    connect(tmrUnload, &ui::Timer::ticked, this, &frmMessage::MessageClose);
    // Only the first button is connected here. The others are connected when optionButton makes
    // them.
    connect(cmdOption(0), &TarskButton::clicked, this, [this] { press(0); });
    connect(cmdMore, &TarskButton::clicked, this, [this] { turnPage(true); });
    connect(cmdLess, &TarskButton::clicked, this, [this] { turnPage(false); });
    connect(tmrLabels, &ui::Timer::ticked, this, &frmMessage::captionsScroll);
}

void frmMessage::plugIn() {
    messageWindow() = {
        .showNotice =
            [](const QString &text, int seconds) {
                the<frmMessage>().ShowMessageText(
                    text, {.seconds = seconds, .holdsCaller = false, .icon = IC_Accept});
            },
        .showNoticeWithBar =
            [](const QString &text) {
                the<frmMessage>().ShowMessageText(text, {.showProgress = true, .icon = IC_Accept});
            },
        .prepareProgress = [] { the<frmMessage>().ShowProgress_Prepare(); },
        .showProgress = [](double part) { the<frmMessage>().ShowProgress(part); },
        .hide = [] { the<frmMessage>().hide(); },
        .blockInput = ui::blockInput,
    };
    hideMessageWindow = messageWindow().hide;
}

void frmMessage::ShowMessage(const QString &key, const QStringList &arguments, Notice notice) {
    if (notice.icon == IC_None)
        notice.icon = IC_Accept;
    ShowMessageText(VarnekLan::filledMessage(key, arguments), notice);
}

void frmMessage::ShowMessageText(const QString &text, const Notice &notice) {
    // Left before anything is changed, and without waiting for the seconds.
    if (program().language.MessageBoxOpen)
        return;
    // The last use may have been a menu or a wide bar, so their traces are removed first.
    cmdLess->hide();
    cmdMore->hide();
    removeOptionButtons(0);
    putTopRowBack();
    rememberParent();
    lblMessage->setCaption(text);
    lblMessage->show();
    cmdOk->setIcon(notice.icon);
    // Without events a press on OK could not be handled, so it is not offered.
    cmdOk->setVisible(notice.letEvents && !notice.wait);
    fitToText(cmdOk->visible() || notice.showProgress);

    // With 0 seconds the timer is switched off, or the countdown of an earlier notice would close
    // this one.
    tmrUnload->setInterval(notice.seconds * 1000);
    tmrUnload->setEnabled(notice.seconds > 0);
    // A bar that is on the screen already keeps its length.
    if (notice.showProgress && !shaProgress->isVisible())
        shaProgress->setWidth(0);
    shaProgressFrame->setVisible(notice.showProgress);
    shaProgress->setVisible(notice.showProgress);

    modGUI_Uti::CenterOnForm(this);
    showNow();
    // The timer closes the window; this wait only holds the caller for the same time.
    if (notice.seconds > 0 && notice.holdsCaller)
        VarnekUti::WaitSeconds(notice.seconds, notice.letEvents);
}

void frmMessage::ShowProgress_Prepare(bool withText) {
    rememberParent();
    // A countdown left from a notice would otherwise close the window in the middle of the work.
    tmrUnload->setEnabled(false);
    cmdLess->hide();
    cmdMore->hide();
    cmdOk->hide();
    removeOptionButtons(0);
    setCaption({});
    setBorderStyle(ui::BorderNone);
    lblMessage->setVisible(withText);
    if (withText) {
        fitToText(true);
    } else {
        // The row may still stand under an earlier text.
        placeRow(m_frame.top());
        setInnerSize(innerWidth(), m_heightOfRow);
    }
    // The bar also takes the room of the hidden OK. QRect::right() is the last pixel inside, hence
    // the 1: with OK ending at pixel 423 and the frame at 16, the width is 408. putTopRowBack
    // undoes this.
    shaProgressFrame->setWidth(cmdOk->geometry().right() + 1 - m_frame.x());
    shaProgress->setWidth(0);
    shaProgressFrame->show();
    shaProgress->show();
    modGUI_Uti::CenterOnForm(this);
    showNow();
}

void frmMessage::ShowProgress(double part) {
    // Parts outside 0 to 1 are cut off. Half of a frame of 408 gives 204; steps too small to move
    // the bar by a pixel end at the next check.
    const int width = ui::rounded(shaProgressFrame->width() * std::clamp(part, 0.0, 1.0));
    if (width == shaProgress->width())
        return;
    bringToFront();
    shaProgress->setWidth(width);
    // repaint draws at once, so the bar moves even when the caller does not return to the event
    // loop.
    repaint(shaProgressFrame->geometry());
}

void frmMessage::MessageClose() {
    removeOptionButtons(1);
    tmrUnload->setEnabled(false);
    optionsClear();
    hide();
    setFrmParent(nullptr);
}

// The window that the notice belongs to: wait cursors go there, and afterwards the keyboard.
void frmMessage::rememberParent() {
    // Without an active window the owner stays as it was.
    if (ui::Form *screen = activeScreen())
        setFrmParent(screen);
}

void frmMessage::putTopRowBack() {
    setCaption({});
    setBorderStyle(ui::BorderTool);
    // At the designed width the bar is left alone, so a second notice can go on with its length. A
    // length measured on the wide frame means nothing here and starts from 0.
    if (shaProgressFrame->width() == m_frame.width())
        return;
    shaProgressFrame->setWidth(m_frame.width());
    shaProgress->setWidth(0);
}

// Bar and buttons stand under a text, but over a menu.
void frmMessage::placeRow(int top) {
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{cmdLess, cmdMore, shaProgressFrame, shaProgress, cmdOk})
        control->setTop(top);
}

// The text stands in the middle of its room; the window grows for one that is longer than most.
void frmMessage::fitToText(bool withRow) {
    const QRect widest(0, 0, m_label.width(), 0xFFFF);
    const int needed = QFontMetrics(lblMessage->font())
                           .boundingRect(widest, Qt::TextWordWrap, lblMessage->caption())
                           .height();
    // With a label of 100 and a text of 40, the room stays 100 and the text starts 30 lower. A
    // text of 160 makes the window 60 higher.
    const int room = std::max(m_label.height(), needed);
    lblMessage->setGeometry(m_label.x(), m_frame.top() + (room - needed) / 2, m_label.width(), needed);
    placeRow(m_frame.top() + room + int(margin));
    // Without OK or bar the window is 52 + 16 = 68 lower.
    const double rowPart = withRow ? 0 : rowHeight + margin;
    setInnerSize(innerWidth(), m_heightWithText + room - m_label.height() - rowPart);
}

void frmMessage::showNow() {
    // It stays over its window while somebody goes on there. The desktop has to know before it opens.
    const ui::Form *owner = frmParent();
    // A window tied to a hidden or minimized owner may stay hidden with it, so then it stands
    // alone.
    const bool isSeen = owner && owner->visible() && !owner->isMinimized();
    // winId() makes the native window; before that windowHandle() can be null.
    winId();
    windowHandle()->setTransientParent(isSeen ? owner->windowHandle() : nullptr);
    // Events must not run inside a transaction.
    edb().inTransaction() ? showModeless() : showAtOnce();
}
