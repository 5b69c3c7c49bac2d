// Menus of the message window: a column of buttons under the control that was pressed.
#include "app/frmMessage.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "core/ui/formSize.h"

#include <QScreen>

using namespace Qt::StringLiterals;

void frmMessage::ShowOptions(const QList<Option> &options, ui::Widget *anchor, const Choice &choose) {
    anchor ? setFrmParent(anchor->form()) : rememberParent();
    tmrUnload->setEnabled(false);
    m_options = options;
    m_choose = choose;
    m_firstOption = 0;
    m_lastSlot = -1;
    m_pagesBefore.clear();
    setBorderStyle(ui::BorderNone);
    setCaption(VarnekLan::TranslateText(u"Select"_s));
    lblMessage->hide();
    shaProgress->hide();
    shaProgressFrame->hide();
    placeRow(m_frame.top());
    cmdOk->setIcon(IC_Accept);
    cmdOk->show();

    optionsLayout(lastOption()); // for the height of the whole list
    if (anchor) {
        placeUnder(anchor);
    } else {
        modGUI_Uti::CenterOnForm(this);
        keepOnScreen();
    }
    m_lastSlot = lastSlotWithRoom(frmParent());
    if (m_lastSlot >= 0)
        optionsLayout(m_lastSlot);
    keepOnScreen();
    showModeless();
}

void frmMessage::optionsClear() {
    m_options.clear();
    m_choose = {};
    tmrLabels->setEnabled(false);
}

// The left edges in line, or the right ones when the menu would leave the control's window. A menu without
// room for a single option moves up.
void frmMessage::placeUnder(const ui::Widget *anchor) {
    const QRect owner = anchor->window()->frameGeometry();
    const QRect place(anchor->mapToGlobal(QPoint(0, 0)), anchor->size());
    const bool fitsToTheRight = place.left() + width() < owner.right() + 1;
    const int below = place.bottom() + 1;
    const int withOneOption = cmdOption(0)->geometry().bottom() + m_frame.top();
    const bool hasRoom = below + withOneOption <= owner.bottom();
    move(fitsToTheRight ? place.left() : place.right() + 1 - width(),
         hasRoom ? below : std::max(owner.top(), place.top() - height()));
}

// How many options fit down to the lower edge of the window that asks for the menu.
int frmMessage::lastSlotWithRoom(const QWidget *owner) const {
    const int bottom = (owner ? owner->frameGeometry() : screen()->geometry()).bottom() + 1;
    if (m_options.isEmpty() || top() + height() <= bottom)
        return -1;
    const TarskButton *first = cmdOption(0);
    return std::max(0, (bottom - top() - first->y()) / first->height() - 1);
}

int frmMessage::lastSlotOfScreen() const {
    const TarskButton *first = cmdOption(0);
    return (screen()->geometry().height() - first->y() - m_frame.top()) / first->height() - 1;
}

void frmMessage::optionsLayout(int lastSlot) {
    tmrLabels->setEnabled(false);
    cmdLess->setVisible(m_firstOption > 0);
    cmdMore->setVisible(lastSlot < lastOption() - m_firstOption);
    removeOptionButtons(lastSlot + 1);
    const QRect first = QRect(m_label.x(), m_label.y(), m_label.width(), cmdOption(0)->height());
    for (int slot = 0; slot <= lastSlot; ++slot) {
        const Option &option = m_options[m_firstOption + slot];
        TarskButton *button = optionButton(slot);
        button->setGeometry(first.translated(0, slot * first.height()));
        button->setIcon(option.icon);
        button->setCaption(option.caption);
        button->show();
        // With pages there are many options, and each keeps to its one line.
        button->setMultiLine(m_lastSlot < 0);
        if (m_lastSlot >= 0 && button->textWidth(option.caption) > button->captionBox().width())
            tmrLabels->setEnabled(true);
    }
    const int gap = first.top() - (cmdOk->geometry().bottom() + 1);
    setInnerSize(innerWidth(), first.top() + (lastSlot + 1) * first.height() + gap);
}

TarskButton *frmMessage::optionButton(int slot) {
    if (!cmdOption.contains(slot)) {
        auto *button = new TarskButton(this);
        button->copySettings(*cmdOption(0));
        button->setName(cmdOption(0)->name());
        cmdOption.insert(slot, button);
        connect(button, &TarskButton::clicked, this, [this, slot] { press(slot); });
    }
    return cmdOption(slot);
}

// The first button stays, hidden. One of the others may be the one whose press is being handled.
void frmMessage::removeOptionButtons(int fromSlot) {
    if (fromSlot <= 0)
        cmdOption(0)->hide();
    for (int slot = cmdOption.upperBound(); slot >= std::max(1, fromSlot); --slot) {
        TarskButton *button = cmdOption.remove(slot);
        button->hide();
        button->setName({});
        button->deleteLater();
    }
}

void frmMessage::keepOnScreen() {
    const QRect room = screen()->geometry();
    move(std::max(room.left(), std::min(left(), room.right() + 1 - width())),
         std::max(room.top(), std::min(top(), room.bottom() + 1 - height())));
}

// The first page has the options with room, the second one all others that the screen can hold.
void frmMessage::turnPage(bool forwards) {
    if (forwards) {
        m_pagesBefore.append(m_firstOption);
        m_firstOption += cmdOption.count();
    } else {
        m_firstOption = m_pagesBefore.takeLast();
    }
    const int lastOfRest = std::min(lastOption() - m_firstOption, lastSlotOfScreen());
    optionsLayout(m_pagesBefore.isEmpty() ? m_lastSlot : lastOfRest);
    keepOnScreen();
}

// A caption that is too long runs to the left until its end is seen, then begins anew.
void frmMessage::captionsScroll() {
    for (int slot = 0; cmdOption.contains(slot) && m_firstOption + slot <= lastOption(); ++slot) {
        TarskButton *button = cmdOption(slot);
        const bool fits = button->textWidth(button->caption()) <= button->captionBox().width();
        button->setCaption(fits ? m_options[m_firstOption + slot].caption : button->caption().mid(1));
    }
}

void frmMessage::press(int slot) {
    const Option option = m_options.value(m_firstOption + slot);
    if (!m_choose)
        return;
    const Choice choose = m_choose; // an action may open the next menu
    bool closes = false;
    {
        const ui::WaitCursor wait(frmParent()); // an action may close this window, which then forgets it
        try {
            closes = choose(option);
        } catch (const RunTimeError &error) {
            qWarning().noquote() << "Option" << option.caption << "failed:" << error.what();
        }
    }
    if (closes)
        MessageClose();
}
