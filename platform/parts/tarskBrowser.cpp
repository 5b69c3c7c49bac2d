#include "platform/parts/PageView.h"
#include "platform/parts/part.h"

#include <QWebEngineCookieStore>
#include <QWebEngineProfile>
#include <QWebEngineView>

namespace {

class WebPage : public PageView {
public:
    WebPage() {
        m_profile.setHttpCacheType(QWebEngineProfile::NoCache);
        m_view = std::make_unique<QWebEngineView>();
        m_view->setPage(new QWebEnginePage(&m_profile, m_view.get()));
        m_view->setContextMenuPolicy(Qt::NoContextMenu);
        QObject::connect(m_view.get(), &QWebEngineView::loadStarted, [this] { started(); });
        QObject::connect(m_view.get(), &QWebEngineView::loadFinished,
                         [this](bool loaded) { finished(loaded); });
    }

    QWidget *widget() override { return m_view.get(); }
    void open(const QString &address) override { m_view->setUrl(QUrl(address)); }
    void stop() override { m_view->stop(); }

private:
    QWebEngineProfile m_profile; // without a name: nothing is stored
    std::unique_ptr<QWebEngineView> m_view;
};

} // namespace

PART_MAKER(PageView) {
    return new WebPage;
}
