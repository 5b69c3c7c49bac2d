// The one small window for short notices, progress and menus of options. Every folder reaches it through
// core/lang/MessageWindow.h, windows directly: the<frmMessage>().ShowMessage(u"SavingChanges"_s);
#pragma once
#include "core/ui/Window.h"
#include "platform/ui/Label.h"
#include "platform/ui/Shape.h"
#include "platform/ui/Timer.h"

// How a notice is shown.
struct Notice {
    int seconds = 0; // then it closes, and the call returns; 0: it stays and the call returns at once
    bool showProgress = false;
    bool wait = false;       // without OK
    bool letEvents = true;   // off: everything stands still for the seconds
    bool holdsCaller = true; // off: the call returns at once, whatever the seconds
    int icon = IC_None;      // on OK
};

class frmMessage : public PopUpWindow {
    Q_OBJECT
public:
    frmMessage();

    // From now on notices and progress of all folders appear here. Once at the start of the program.
    static void plugIn();

    // The text of a key with its places filled; OK has its usual icon unless another is given.
    void ShowMessage(const QString &key, const QStringList &arguments = {}, Notice notice = {});
    // Nothing appears while a message box waits for its answer.
    void ShowMessageText(const QString &text, const Notice &notice = {});

    // An empty bar alone, or over the text of the last notice. Hiding the window ends it.
    void ShowProgress_Prepare(bool withText = false);
    void ShowProgress(double part); // 0 to 1

    // --- Menus of options (frmMessage_options.cpp)
    struct Option {
        QString action;
        QString caption;
        int icon = IC_None;
    };
    // What a pressed option does. True closes the menu.
    using Choice = std::function<bool(const Option &option)>;
    // Opens under the control, or over the main window without one.
    void ShowOptions(const QList<Option> &options, ui::Widget *anchor, const Choice &choose);

    void MessageClose();

protected:
    void closeBoxPressed() override { MessageClose(); }

private:
    void rememberParent();
    void putTopRowBack();
    void placeRow(int top);
    void fitToText(bool withRow);
    void showNow();

    void optionsClear();
    void placeUnder(const ui::Widget *anchor);
    int lastSlotWithRoom(const QWidget *owner) const;
    int lastSlotOfScreen() const;
    void optionsLayout(int lastSlot);
    TarskButton *optionButton(int slot);
    void removeOptionButtons(int fromSlot);
    void keepOnScreen();
    void turnPage(bool forwards);
    void captionsScroll();
    void press(int slot);

    int lastOption() const { return int(m_options.size()) - 1; }

    TarskButton *cmdLess = nullptr;
    TarskButton *cmdMore = nullptr;
    TarskButton *cmdOk = nullptr;
    ui::Shape *shaProgressFrame = nullptr;
    ui::Shape *shaProgress = nullptr;
    ui::Label *lblMessage = nullptr;
    ui::ControlArray<TarskButton> cmdOption;
    ui::Timer *tmrUnload = nullptr;
    ui::Timer *tmrLabels = nullptr;

    // As designed.
    int m_heightWithText = 0;
    int m_heightOfRow = 0;
    QRect m_frame;
    QRect m_label;

    QList<Option> m_options;
    Choice m_choose;
    int m_firstOption = 0;    // the one on the first button
    int m_lastSlot = -1;      // the last button with room; -1 when all options fit
    QList<int> m_pagesBefore; // their first options
};
