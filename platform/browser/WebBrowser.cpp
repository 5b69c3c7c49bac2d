#include "platform/browser/WebBrowser.h"

#include <QChildEvent>
#include <QWebEngineCookieStore>
#include <QWebEngineProfile>
#include <QWebEngineView>

namespace ui {

WebBrowser::WebBrowser(QWidget *parent) : Widget(parent) {}

WebBrowser::~WebBrowser() {
    delete m_view; // before its profile
}

void WebBrowser::makeView() {
    m_profile = std::make_unique<QWebEngineProfile>(); // without a name: nothing is stored
    m_profile->setHttpCacheType(QWebEngineProfile::NoCache);
    m_view = new QWebEngineView(this);
    m_view->setPage(new QWebEnginePage(m_profile.get(), m_view));
    m_view->setContextMenuPolicy(Qt::NoContextMenu);
    m_view->setGeometry(rect());
    // The widget that takes the input is made with the first page.
    m_view->installEventFilter(this);
    connect(m_view, &QWebEngineView::loadStarted, this, [this] { m_isBusy = true; });
    connect(m_view, &QWebEngineView::loadFinished, this, [this](bool loaded) {
        m_isBusy = false;
        emit documentComplete(loaded);
    });
    m_view->show();
}

void WebBrowser::navigate(const QString &address) {
    setTag(address);
    if (!m_view)
        makeView();
    m_view->setUrl(QUrl(address));
}

void WebBrowser::stop() {
    if (m_view)
        m_view->stop();
}

void WebBrowser::clear() {
    setTag({});
    m_isBusy = false;
    delete m_view;
    m_profile.reset();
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
    if (m_view)
        m_view->setGeometry(rect());
}

} // namespace ui
