// The browser behind ui::WebBrowser, in a part of its own.
#pragma once
#include <QString>
#include <functional>

class QWidget;

class PageView {
public:
    static constexpr char part[] = "tarskBrowser";
    virtual ~PageView() = default;

    virtual QWidget *widget() = 0;
    virtual void open(const QString &address) = 0;
    virtual void stop() = 0;

    std::function<void()> started;
    std::function<void(bool loaded)> finished;
};
