#include "platform/browser/WebBrowser.h"

#include "platform/parts/PageView.h"
#include "platform/parts/part.h"

#include <QChildEvent>
#include <QOpenGLContext>

extern Q_GUI_EXPORT void qt_gl_set_global_share_context(QOpenGLContext *context);

namespace ui {

// The browser draws with what all windows share. Qt makes that at the start of a program that asks for it,
// and every start would take half a second longer.
static void shareGraphics() {
    if (QOpenGLContext::globalShareContext())
        return;
    auto *context = new QOpenGLContext;
    context->create();
    qt_gl_set_global_share_context(context);
    qAddPostRoutine([] {
        delete QOpenGLContext::globalShareContext();
        qt_gl_set_global_share_context(nullptr);
    });
    // Qt warns that it comes late; nothing has looked at it before.
    const auto log = qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    qInstallMessageHandler(log);
}

WebBrowser::WebBrowser(QWidget *parent) : Widget(parent) {}

WebBrowser::~WebBrowser() = default;

bool WebBrowser::makePage() {
    shareGraphics();
    QString error;
    m_page = parts::make<PageView>(error);
    if (!m_page)
        return false;
    m_page->started = [this] { m_isBusy = true; };
    m_page->finished = [this](bool loaded) {
        m_isBusy = false;
        emit documentComplete(loaded);
    };
    QWidget *view = m_page->widget();
    view->setParent(this);
    view->setGeometry(rect());
    // The widget that takes the input is made with the first page.
    view->installEventFilter(this);
    view->show();
    return true;
}

void WebBrowser::navigate(const QString &address) {
    setTag(address);
    if (m_page || makePage())
        m_page->open(address);
    else
        QMetaObject::invokeMethod(
            this, [this] { emit documentComplete(false); }, Qt::QueuedConnection);
}

void WebBrowser::stop() {
    if (m_page)
        m_page->stop();
}

void WebBrowser::clear() {
    setTag({});
    m_isBusy = false;
    m_page.reset();
}

bool WebBrowser::eventFilter(QObject *watched, QEvent *event) {
    switch (event->type()) {
    case QEvent::ChildAdded:
        static_cast<QChildEvent *>(event)->child()->installEventFilter(this);
        return false;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::ContextMenu:
        return true;
    case QEvent::MouseButtonRelease:
        emit pageClicked();
        return true;
    case QEvent::KeyPress:
        emit pageKeyPressed();
        return true;
    default:
        return Widget::eventFilter(watched, event);
    }
}

void WebBrowser::resizeEvent(QResizeEvent *event) {
    Widget::resizeEvent(event);
    if (m_page)
        m_page->widget()->setGeometry(rect());
}

} // namespace ui
