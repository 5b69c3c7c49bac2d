// The small window for notices and progress. The program's windows put theirs in here, so that every folder
// can use it; without one, notices go to the log.
#pragma once
#include <QString>
#include <functional>

struct MessageWindow {
    std::function<void(const QString &text, int seconds)> showNotice; // 0 seconds: until it is closed
    std::function<void(const QString &text)> showNoticeWithBar;       // until it is closed
    std::function<void()> prepareProgress;
    std::function<void(double part)> showProgress; // 0 to 1
    std::function<void()> hide;
};
MessageWindow &messageWindow();

// Text of VarnekLan::GetMessageText.
void showNotice(const QString &text, int seconds = 0);

// Shows the progress as long as it lives.
class Progress {
public:
    Progress();
    ~Progress();
    Progress(const Progress &) = delete;
    Progress &operator=(const Progress &) = delete;
    void show(double part);
};
