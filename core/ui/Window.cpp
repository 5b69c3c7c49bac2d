/*
 * Gives windows their common behaviour: look and texts on loading, the way back on opening and
 * closing, and the icons of the header. openFrom hides the opener and notes it in the history,
 * goBack returns to the newest entry, and m_leadsBack tells the close box whether to go back or
 * just to hide. Resizing, moving and activating a window lead to the scaling functions of
 * modGUI_Uti, while clicks on header icons reach the program through the shared headerActions().
 */
#include "core/ui/Window.h"

#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/ShownTexts.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/Visited.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"
#include "core/ui/forms.h"
#include "core/ui/gridBars.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/TextBox.h"

#include <QApplication>

using namespace Qt::StringLiterals;

Window::Window(const QString &name) : ui::Form(name) {
    // Scaling comes before placing, because a window is centred by its final size.
    connect(this, &ui::Form::loaded, this, [this] {
        modGUI_Uti::ApplyFormColors(this, program().device.Theme);
        modGUI_Uti::ScaleFormControls(this);
        modGUI_Uti::PlaceForm(this);
        VarnekLan::TranslateForm(this);
        if (auto *help = find<TarskButton>(u"graHelp"_s))
            help->setVisible(!help->tag().isEmpty() && !program().device.HideHelp);
    });
    connect(this, &ui::Form::queryUnload, this, [this](bool &cancel, int mode) {
        // Other ways of unloading pass uncancelled, so the program can still unload its windows at
        // its end.
        if (mode != ui::ClosedByBox)
            return;
        cancel = true;
        closeBoxPressed();
    });
}

void Window::build(layout::Item content, QSizeF designedSize, double margin) {
    layout::build(this, std::move(content), designedSize, margin);
}

// A list whose entries are all empty counts as one without choices.
static bool hasChoices(const ui::ComboBox &list) {
    for (int i = 0; i < list.listCount(); ++i) {
        if (!list.list(i).isEmpty())
            return true;
    }
    return false;
}

// The reasons are tried in order: a list without choices, then a text that is not accepted, else
// an empty entry. Blanks are trimmed, so "  " counts as empty.
static QString reasonFor(const ui::Widget *entry) {
    const auto *list = qobject_cast<const ui::ComboBox *>(entry);
    if (list && !hasChoices(*list))
        return VarnekLan::TranslateText(u"NothingToChoose"_s);
    const auto *box = qobject_cast<const ui::TextBox *>(entry);
    const QString typed = box ? box->text().trimmed() : QString();
    return typed.isEmpty() ? VarnekLan::TranslateText(u"NOTEMPTY"_s)
                           : VarnekLan::GetMessageText(u"NotToChoose"_s, typed);
}

// The constant false lets a check end with `return refuseMissing(entry);`.
bool Window::refuseMissing(ui::Widget *entry) {
    modGUI_Uti::SafeSetFocus(entry);
    const QString name = layout::nameOf(*entry);
    if (name.isEmpty())
        VarnekLan::ShowMessage(u"NOTEMPTY"_s);
    else
        VarnekLan::ShowMessage(u"22"_s, name, reasonFor(entry));
    return false;
}

// The policy must equal TabFocus exactly, which is what headerIcons gives to icons with an action.
// Controls that also take the focus by a click do not match.
static bool isHeaderIcon(const QWidget *control) {
    return control->focusPolicy() == Qt::TabFocus && control->objectName().startsWith("gra"_L1);
}

// Who types begins with the entries, not with the help.
void Window::focusFirstEntry() {
    // The focus chain is a ring, so coming back to the window ends the search and leaves the focus
    // as it was. isVisibleTo also accepts controls whose window is only about to appear.
    for (QWidget *next = nextInFocusChain(); next != this; next = next->nextInFocusChain()) {
        if (next->focusPolicy() & Qt::TabFocus && !isHeaderIcon(next) && next->isVisibleTo(this) &&
            next->isEnabled())
            return next->setFocus();
    }
}

bool Window::hasTyped() const {
    return std::ranges::any_of(findChildren<ui::TextBox *>(), [](const ui::TextBox *box) {
        return box->visible() && ShownTexts::isTyped(box);
    });
}

bool Window::mayDropTyped() const {
    // The question is asked only when something has been typed; an answer other than Yes keeps the
    // person here.
    return !hasTyped() || VarnekLan::ShowMessage(u"6"_s) == VarnekLan::Yes;
}

void Window::arrange(layout::Item content, double margin) {
    layout::arrange(this, std::move(content), margin);
}

void Window::openFrom(ui::Form *returnTo, bool ignoreHistory) {
    // Shown before the opener is hidden, so that one of the two stays in sight.
    showModeless();
    if (returnTo && returnTo != this) {
        // With ignoreHistory the opener is not noted, yet m_leadsBack is set below: the close box
        // then leads to the entry that was already the newest.
        if (!ignoreHistory)
            visited().HistoryAdd(this, returnTo);
        returnTo->hide();
        m_leadsBack = true;
    }
    emit opensAnew(this); // then nothing leads back to a question that is given up
}

void Window::goBack() {
    if (visited().BackFrm() == this) // nothing leads back to where one is
        visited().BackRemove(this);
    // BackGo also takes the entry out, so the next goBack leads one step further.
    visited().BackGo();
    m_leadsBack = false;
    hide();
}

bool Window::event(QEvent *event) {
    if (event->type() == QEvent::WindowActivate || event->type() == QEvent::Move)
        modGUI_Uti::KeepWithinScreen(this);
    else if (event->type() == QEvent::Show && (!focusWidget() || isHeaderIcon(focusWidget())))
        focusFirstEntry(); // also when the keys had to leave a control that was disabled meanwhile
    return ui::Form::event(event);
}

void Window::resizeEvent(QResizeEvent *event) {
    // The controls are scaled first, so that handlers told by the base class find them in their
    // new places.
    modGUI_Uti::FollowWindowSize(this);
    ui::Form::resizeEvent(event); // tells whoever has more to do
}

layout::Item Window::headerIcons(const QString &helpPage) {
    const auto icon = [this](const char *name, int number, std::function<void(TarskButton *)> action) {
        // Captured by value, since the layout may make the button after headerIcons has returned.
        return layout::Item(name, layout::usual, [=, this](QWidget *parent) {
            auto *made = new TarskButton(parent);
            made->setIcon(number);
            made->setFocusPolicy(Qt::TabFocus); // a press leaves the keys to the entries of the window
            // A press makes the sign black or white.
            connect(made, &ui::Widget::mouseReleased, this, [this] { modGUI_Uti::UpdateStatusIcons(this); });
            // Without an action NoFocus replaces the TabFocus set above, so the Tab key passes the
            // icon by.
            if (action)
                connect(made, &TarskButton::clicked, this, [=] { action(made); });
            else // only shows a state
                made->setFocusPolicy(Qt::NoFocus);
            return made;
        });
    };
    // The action is looked up at the click, so windows may be built before the program has put its
    // actions in; until then a click does nothing.
    const auto showHelp = [](TarskButton *help) {
        if (headerActions().showHelp)
            headerActions().showHelp(help->tag());
    };
    const auto showPendingLog = [this](TarskButton *) {
        if (headerActions().showPendingLog)
            headerActions().showPendingLog(this);
    };
    const auto openConnection = [](TarskButton *) {
        if (headerActions().openConnection && !program().link.connected)
            headerActions().openConnection();
    };
    return layout::row({icon("graSandClock", IC_SandClock, {}).hidden(),
                        icon("graHelp", IC_Help, showHelp).key(helpPage).tip(u"graHelp"_s),
                        icon("graDatabase", IC_Database, {}),
                        icon("graTransmitt", IC_Connected, openConnection).tip(u"graTransmitt"_s),
                        icon("graAlert", IC_Message, showPendingLog).tip(u"graAlert"_s)});
}

// First the keyboard, then the window: without a window manager nobody gives it back afterwards.
void PopUpWindow::setVisible(bool visible) {
    // Only an active pop-up hands the keyboard back; hiding one in the background must not pull
    // its parent to the front.
    if (!visible && isActiveWindow() && frmParent() && frmParent()->visible())
        frmParent()->activateWindow();
    Window::setVisible(visible);
}

void PopUpWindow::paintEvent(QPaintEvent *event) {
    // The base paints first, or it would cover the edge.
    Window::paintEvent(event);
    ui::paintWindowEdge(this, backPaint());
}

// Also nullptr when no window of the program is active, or when the active one is not a ui::Form.
ui::Form *activeScreen() {
    QWidget *active = QApplication::activeWindow();
    return qobject_cast<PopUpWindow *>(active) ? nullptr : qobject_cast<ui::Form *>(active);
}

HeaderActions &headerActions() {
    static HeaderActions actions;
    return actions;
}
