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
    std::function<void(bool isBlocked)> blockInput; // presses are lost, and no window closes
};
MessageWindow &messageWindow();

// Text of VarnekLan::GetMessageText.
void showNotice(const QString &text, int seconds = 0);

// Shows the progress as long as it lives.
class Progress {
public:
    Progress();
    explicit Progress(const QString &text); // above the bar
    ~Progress();
    Progress(const Progress &) = delete;
    Progress &operator=(const Progress &) = delete;
    void show(double part);
};

// While it lives, windows go on but take no press: for a wait in the middle of an operation.
class InputBlock {
public:
    InputBlock();
    ~InputBlock();
    InputBlock(const InputBlock &) = delete;
    InputBlock &operator=(const InputBlock &) = delete;
};
