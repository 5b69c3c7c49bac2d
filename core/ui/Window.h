// Base of the program's windows. A window describes its controls in its constructor (see Layout.h); colours,
// size, place and texts follow when it is loaded, before its own handlers of `loaded` run.
#pragma once
#include "core/ui/Layout.h"
#include "platform/ui/Form.h"

// The program's one window of a class, made on first use: the<frmMessage>().ShowMessage(...).
template <typename T>
T &the() {
    static QPointer<T> window;
    if (!window) {
        window = new T;
        window->load();
    }
    return *window;
}

// What a window for a machine and a time is told when another one opens it: the first argument of its ShowIt.
struct ShowRequest {
    QString machine; // empty: the person chooses one
    QString from;    // stamps; empty: the present shift
    QString to;
    bool refresh = false; // read again what the window has shown before
    ui::Form *returnTo = nullptr;
    bool show = true;
    bool ignoreHistory = false; // the window takes the place of `returnTo`, as pages do
    bool wasPresent = false;    // the shift was the present one when a page showed it first
};

// Whoever chooses another machine or time for a window tells it here. False: it did not open.
class ShowsMachine {
public:
    virtual ~ShowsMachine() = default;
    virtual bool ShowIt(const ShowRequest &request) = 0;
};

class Window : public ui::Form {
    Q_OBJECT
public:
    // Shows the window in place of the one that opened it.
    void openFrom(ui::Form *returnTo, bool ignoreHistory = false);
    // Back to the window that this one was opened from, or to the main window.
    void goBack();

signals:
    // It shows something else from now on. Whoever asks the person for the former gives up.
    void opensAnew(const ui::Form *window);

protected:
    explicit Window(const QString &name);

    void build(layout::Item content, QSizeF designedSize = {1024, 768}, double margin = layout::border);

    // The icons at the top right: help, the person's open message, link, database, and the clock while the
    // program works. Without a help page, or on terminals without help, the first one is hidden.
    layout::Item headerIcons(const QString &helpPage = {});

    // For an entry that is empty, or holds what can't be chosen: tells so by the name above it, and puts the
    // focus there. Always false.
    static bool refuseMissing(ui::Widget *entry);

    // Moves controls to the places of another arrangement.
    void arrange(layout::Item content, double margin = layout::border);

    // The user pressed the close box. Windows stay loaded with their state.
    virtual void closeBoxPressed() { m_leadsBack ? goBack() : hide(); }

    // Something stands in the entries that nobody has stored. Only those in sight count.
    virtual bool hasTyped() const;
    // Whoever leaves them is asked. False: he stays.
    bool mayDropTyped() const;

    // When it appears with the focus nowhere.
    virtual void focusFirstEntry();

    bool event(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    bool m_leadsBack = false;
};

// A small window over another one: a notice, a menu, the calendar. A thin line sets it apart, and its
// frmParent has the keyboard again when it goes.
class PopUpWindow : public Window {
    Q_OBJECT
public:
    void setVisible(bool visible) override;
    bool isPopUp() const override { return true; }

protected:
    using Window::Window;
    void paintEvent(QPaintEvent *event) override;
};

// The window that somebody works in; nullptr when a small one over it is active.
ui::Form *activeScreen();

// What the icons of the header do; the program puts it in at its start.
struct HeaderActions {
    std::function<void(const QString &helpPage)> showHelp;
    std::function<void(ui::Form *owner)> showPendingLog;
    std::function<void()> openConnection;
};
HeaderActions &headerActions();
