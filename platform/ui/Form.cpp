#include "platform/ui/Form.h"
#include "platform/ui/Menu.h"
#include "platform/ui/afterHandler.h"
#include "platform/ui/fonts.h"
#include "platform/ui/secondPress.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDeadlineTimer>
#include <QPainter>
#include <QThread>
#include <QWheelEvent>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace ui {

namespace {

QList<Form *> &loadedForms() {
    static QList<Form *> forms;
    return forms;
}

// Hands the wheel to the hooked form and lets the event go on.
class WheelHook : public QObject {
public:
    QPointer<Form> form;

    bool eventFilter(QObject *watched, QEvent *event) override {
        if (event->type() != QEvent::Wheel || !form || !watched->isWidgetType())
            return false;
        // The event also visits the parents of the widget below the pointer; that one counts.
        const auto &wheel = *static_cast<QWheelEvent *>(event);
        QWidget *below = form->childAt(form->mapFromGlobal(wheel.globalPosition()).toPoint());
        if (watched != (below ? below : form))
            return false;
        if (const int notches = m_steps.take(wheel))
            emit form->mouseWheel(notches * 120);
        return false;
    }

private:
    WheelSteps m_steps;
};

WheelHook &wheelHook() {
    static auto *hook = [] {
        auto *made = new WheelHook;
        made->setParent(qApp);
        qApp->installEventFilter(made);
        return made;
    }();
    return *hook;
}

// A window that was hidden still counts as exposed until the system has told of both changes.
class ExposureWatch : public QObject {
public:
    bool isExposed = false;

    bool eventFilter(QObject *watched, QEvent *event) override {
        if (event->type() == QEvent::Expose)
            isExposed = static_cast<QWindow *>(watched)->isExposed();
        return false;
    }
};

// Nothing that a person does is handled meanwhile. A busy window manager puts a frame around it after it
// could be seen for the first time, which clears it once more.
void waitUntilExposed(QWindow *window) {
    constexpr int longest = 1000, untilFramed = 30; // milliseconds
    ExposureWatch watch;
    window->installEventFilter(&watch);
    for (QDeadlineTimer limit(longest); !limit.hasExpired(); QThread::msleep(1)) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents |
                                        QEventLoop::ExcludeSocketNotifiers);
        if (std::exchange(watch.isExposed, false))
            limit.setRemainingTime(untilFramed);
    }
}

} // namespace

Form::Form(const QString &name, QWidget *parent) : Widget(parent) {
    setWindowFlag(Qt::Window);
    setName(name);
    setVisible(false);
    setAutoFillBackground(false);
    setAttribute(Qt::WA_OpaquePaintEvent);
}

Form::~Form() {
    loadedForms().removeOne(this);
    // Controls lose the focus now, and the window whose handlers would hear of it is gone already.
    const auto all = findChildren<QObject *>();
    for (QObject *control : all)
        control->blockSignals(true);
}

void Form::setWidth(double width) {
    resize(rounded(width) - (this->width() - innerWidth()), innerHeight());
}
void Form::setHeight(double height) {
    resize(innerWidth(), rounded(height) - (this->height() - innerHeight()));
}

void Form::moveTo(double left, double top, double width, double height) {
    move(rounded(left), rounded(top));
    setWidth(width);
    setHeight(height);
}

void Form::setInnerSize(double width, double height) {
    resize(rounded(width), rounded(height));
}

int Form::windowStateCode() const {
    return isMinimized() ? WindowMinimised : isMaximized() ? WindowMaximised : WindowNormal;
}

void Form::setBorderStyle(int style) {
    if (std::exchange(m_borderStyle, style) == style)
        return;
    Qt::WindowFlags flags = style == BorderTool ? Qt::Tool : Qt::Window;
    flags.setFlag(Qt::FramelessWindowHint, style == BorderNone);
    const bool shown = visible();
    setWindowFlags(flags); // hides the window
    if (shown)
        show();
    m_hasNewBorder = shown;
}

void Form::setMousePointer(int pointer) {
    m_mousePointer = pointer;
    if (pointer == PointerHourglass)
        setCursor(Qt::WaitCursor);
    else if (pointer == PointerQuestion)
        setCursor(Qt::WhatsThisCursor);
    else
        unsetCursor();
}

QList<Control *> Form::controls() const {
    QList<Control *> found;
    const auto objects = findChildren<QObject *>();
    for (QObject *object : objects) {
        if (object->objectName().isEmpty())
            continue;
        if (auto *control = dynamic_cast<Control *>(object); control && control->form() == this)
            found.append(control);
    }
    std::sort(found.begin(), found.end(), [](auto *a, auto *b) { return a->serial() < b->serial(); });
    return found;
}

Control *Form::control(const QString &name, int index) const {
    const auto objects = findChildren<QObject *>(name);
    for (QObject *object : objects) {
        auto *control = dynamic_cast<Control *>(object);
        if (control && (index < 0 || control->index() == index))
            return control;
    }
    return nullptr;
}

Control *Form::activeControl() const {
    for (QWidget *widget = focusWidget(); widget && widget != this; widget = widget->parentWidget()) {
        auto *control = dynamic_cast<Control *>(widget);
        if (control && !control->name().isEmpty())
            return control;
    }
    return nullptr;
}

void Form::load() {
    if (std::exchange(m_loaded, true))
        return;
    auto &forms = loadedForms();
    const auto next =
        std::find_if(forms.begin(), forms.end(), [this](Form *other) { return other->serial() > serial(); });
    forms.insert(next, this);
    emit loaded();
}

void Form::showModeless() {
    load();
    if (isMinimized())
        showNormal();
    show();
    raise();
    activateWindow();
    // A form that was hidden a moment ago still has the keyboard, and the system won't tell of it again.
    if (QGuiApplication::focusWindow() == windowHandle())
        QApplication::setActiveWindow(this);
}

void Form::showAtOnce() {
    const bool wasShown = isVisible() && !std::exchange(m_hasNewBorder, false);
    showModeless();
    if (wasShown)
        repaint();
    else
        waitUntilExposed(windowHandle()); // paints it
}

bool Form::unload(int mode) {
    if (!mayUnload(mode))
        return false;
    unloadUnasked();
    return true;
}

// Whoever closed the form while it asks would leave the answer to a form that is gone. A handler that has
// refused may still unload it by itself.
bool Form::mayUnload(int mode) {
    if (!m_loaded)
        return true;
    if (m_isRefused && !*m_isRefused)
        return false;
    bool isRefused = false;
    const bool *former = std::exchange(m_isRefused, &isRefused);
    const auto end = afterHandler(this, [this, former] { m_isRefused = former; });
    emit queryUnload(isRefused, mode);
    return !isRefused;
}

void Form::unloadUnasked() {
    if (!m_loaded)
        return;
    emit unloading();
    m_loaded = false;
    loadedForms().removeOne(this);
    hide();
}

void Form::popupMenu(Menu *menu) {
    menu->popup(QCursor::pos());
}

void Form::hookWheel() {
    wheelHook().form = this;
}

void Form::unhookWheel() {
    if (wheelHook().form == this)
        wheelHook().form = nullptr;
}

// The system may tell that a form has the keys when it is hidden again. Qt gives them to the next control
// then, since it sees none of them.
static void keepFocusOfHidden(Form *form) {
    QMetaObject::invokeMethod(
        form,
        [form, focus = QPointer(form->focusWidget())] {
            if (focus && !form->isVisible())
                focus->setFocus();
        },
        Qt::QueuedConnection);
}

bool Form::event(QEvent *event) {
    if (event->type() == QEvent::WindowActivate) {
        emit activated();
        if (!isVisible())
            keepFocusOfHidden(this);
    } else if (event->type() == QEvent::WindowDeactivate) {
        emit deactivated();
    }
    return Widget::event(event);
}

void Form::closeEvent(QCloseEvent *event) {
    event->setAccepted(unload(ClosedByBox));
}

void Form::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    emit resized();
}

void Form::paintEvent(QPaintEvent *event) {
    QPainter(this).fillRect(event->rect(), backPaint());
}

QList<Form *> forms() {
    return loadedForms();
}

QList<Form *> visibleScreens() {
    QList<Form *> screens = loadedForms();
    screens.removeIf([](const Form *form) { return !form->visible() || form->isPopUp(); });
    return screens;
}

Form *findForm(const QString &name) {
    for (Form *form : std::as_const(loadedForms())) {
        if (form->name() == name)
            return form;
    }
    return nullptr;
}

void setWaitCursor(Form *form, bool on) {
    if (on != (QApplication::overrideCursor() != nullptr))
        on ? QApplication::setOverrideCursor(Qt::WaitCursor) : QApplication::restoreOverrideCursor();
    if (form && form->frmParent() && form->isPopUp())
        form = form->frmParent();
    if (!form)
        return;
    form->setMousePointer(on ? PointerHourglass : PointerDefault);
    if (auto *clock = form->find<Widget>(u"graSandClock"_s)) {
        clock->setVisible(on);
        if (on) {
            clock->bringToFront();
            clock->repaintNow();
        }
    }
}

// What stands for the program in frames and task bars.
static QIcon programIcon() {
    constexpr int plant = 64;
    QPixmap picture(128, 128);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    fonts::drawIcon(painter, picture.rect(), plant, look().accent);
    painter.end();
    return picture;
}

UsersTurn::UsersTurn() : m_wasWaiting(QApplication::overrideCursor() != nullptr) {
    for (Form *form : forms()) {
        if (form->mousePointer() != PointerHourglass)
            continue;
        m_waiting << form;
        setWaitCursor(form, false);
    }
    setWaitCursor(nullptr, false);
}

UsersTurn::~UsersTurn() {
    for (const QPointer<Form> &form : std::as_const(m_waiting))
        setWaitCursor(form, true);
    setWaitCursor(nullptr, m_wasWaiting);
}

void startUp() {
    QApplication::setQuitOnLastWindowClosed(false);
    QApplication::setWindowIcon(programIcon());
    QApplication::setFont(fonts::font(u"Tahoma"_s, 11.25));
    setLook(look());
    ignoreSecondPresses();
}

} // namespace ui
