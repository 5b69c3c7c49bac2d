// A page of the web server in a window: for looking only. Nothing of it stays on the disk, since addresses
// hold passwords. The browser itself is made with the first page; most terminals never show one.
#pragma once
#include "platform/ui/Widget.h"

class PageView;

namespace ui {

class WebBrowser : public Widget {
    Q_OBJECT
public:
    explicit WebBrowser(QWidget *parent = nullptr);
    ~WebBrowser() override;

    // Also keeps the address as the tag. Never write it into a log or a message.
    void navigate(const QString &address);
    bool busy() const { return m_isBusy; }
    void stop();
    // Forgets the page, its address and its cookies.
    void clear();

signals:
    void documentComplete(bool loaded);
    // A click or key goes to the window in place of the page.
    void pageClicked();
    void pageKeyPressed();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    bool makePage();

    std::unique_ptr<PageView> m_page;
    bool m_isBusy = false;
};

} // namespace ui
