// A window. It stays loaded with its state while hidden; closing is normally refused by its handler,
// which hides it instead.
#pragma once
#include "platform/ui/Widget.h"

#include <QIcon>

namespace ui {

class Menu;

enum WindowStateCode { WindowNormal = 0, WindowMinimised = 1, WindowMaximised = 2 };
enum CloseMode { ClosedByBox = 0, ClosedByCode = 1, ClosedByProgramEnd = 2 };
enum BorderStyle { BorderNone = 0, BorderFixed = 1, BorderSizable = 2, BorderDialog = 3, BorderTool = 4 };
enum MousePointer { PointerDefault = 0, PointerHourglass = 11, PointerQuestion = 14 };

class Form : public Widget {
    Q_OBJECT
    Q_PROPERTY(QString caption READ caption WRITE setCaption)
    Q_PROPERTY(double left READ left WRITE setLeft)
    Q_PROPERTY(double top READ top WRITE setTop)
    Q_PROPERTY(double width READ width WRITE setWidth)
    Q_PROPERTY(double height READ height WRITE setHeight)
    Q_PROPERTY(double scaleWidth READ innerWidth)
    Q_PROPERTY(double scaleHeight READ innerHeight)
    Q_PROPERTY(int borderStyle READ borderStyle WRITE setBorderStyle)
    Q_PROPERTY(int mousePointer READ mousePointer WRITE setMousePointer)

public:
    explicit Form(const QString &name = {}, QWidget *parent = nullptr);
    ~Form() override;

    QString caption() const { return windowTitle(); }
    void setCaption(const QString &caption) { setWindowTitle(caption); }
    void setIcon(const QIcon &icon) { setWindowIcon(icon); }

    // The outer frame; the inner sizes are those of the area that controls stand on.
    int left() const { return frameGeometry().x(); }
    int top() const { return frameGeometry().y(); }
    int width() const { return frameGeometry().width(); }
    int height() const { return frameGeometry().height(); }
    void setWidth(double width);
    void setHeight(double height);
    void moveTo(double left, double top, double width, double height);
    int innerWidth() const { return QWidget::width(); }
    int innerHeight() const { return QWidget::height(); }
    void setInnerSize(double width, double height);
    // How many times larger than designed its controls are; questions over it grow with it.
    double growth() const { return m_growth; }
    void setGrowth(double growth) { m_growth = growth; }

    int windowStateCode() const;
    int borderStyle() const { return m_borderStyle; }
    void setBorderStyle(int style);
    int mousePointer() const { return m_mousePointer; }
    void setMousePointer(int pointer);

    // Every named control in the order in which they were made, nested ones and menu entries too.
    QList<Control *> controls() const;
    // nullptr when there is none; the index tells elements of an array apart.
    Control *control(const QString &name, int index = -1) const;
    template <typename T>
    T *find(const QString &name, int index = -1) const {
        return dynamic_cast<T *>(control(name, index));
    }
    Control *activeControl() const;
    // On: the form gets a key before the control that has the focus.
    bool keyPreview() const { return m_keyPreview; }
    void setKeyPreview(bool on) { m_keyPreview = on; }

    // A small one over another, such as a notice or the calendar?
    virtual bool isPopUp() const { return false; }
    // The form that this one was opened for; wait cursors of pop-ups go there.
    Form *frmParent() const { return m_frmParent; }
    void setFrmParent(Form *form) { m_frmParent = form; }

    // Raises `loaded` once, without showing the form.
    void load();
    void showModeless();
    // The same for callers that go on without letting events run: the form is on the screen afterwards.
    void showAtOnce();
    // Asks queryUnload first; False when a handler refused, or is still asking.
    bool unload(int mode = ClosedByCode);
    // Both halves, for windows that close together or not at all.
    bool mayUnload(int mode = ClosedByCode);
    void unloadUnasked();
    // Opens at the pointer and returns after the chosen entry's handler has ended.
    void popupMenu(Menu *menu);

    // Only one form gets the wheel at a time.
    void hookWheel();
    void unhookWheel();

signals:
    void loaded();
    void activated();
    void deactivated();
    void resized();
    void queryUnload(bool &cancel, int mode);
    void unloading();
    // 120 a notch, positive away from the user.
    void mouseWheel(int rotation);

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    double m_growth = 1;
    int m_borderStyle = BorderFixed;
    int m_mousePointer = PointerDefault;
    bool m_keyPreview = false;
    bool m_loaded = false;
    bool m_hasNewBorder = false;       // the system may not have shown it yet
    const bool *m_isRefused = nullptr; // what the handler of queryUnload has answered so far, while it works
    QPointer<Form> m_frmParent;
};

// Loaded forms in the order in which they were made, visible or not.
QList<Form *> forms();
QList<Form *> visibleScreens(); // without pop-ups
// By exact name; nullptr when it is not loaded.
Form *findForm(const QString &name);

// The hourglass is a switch, not a stack: one call switches it off again, however often it was set.
// The form's `graSandClock` shows and hides with it.
void setWaitCursor(Form *form, bool on);

class WaitCursor {
public:
    explicit WaitCursor(Form *form = nullptr) : m_form(form) { setWaitCursor(form, true); }
    ~WaitCursor() { setWaitCursor(m_form, false); }
    WaitCursor(const WaitCursor &) = delete;
    WaitCursor &operator=(const WaitCursor &) = delete;

private:
    QPointer<Form> m_form;
};

// No hourglass as long as the program waits for an answer.
class UsersTurn {
public:
    UsersTurn();
    ~UsersTurn();
    UsersTurn(const UsersTurn &) = delete;
    UsersTurn &operator=(const UsersTurn &) = delete;

private:
    bool m_wasWaiting;
    QList<QPointer<Form>> m_waiting;
};

// To be called once after the application object is made.
void startUp();

} // namespace ui
