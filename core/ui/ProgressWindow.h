// The window that shows how far a long task is. The message window plugs itself in; without one nothing
// shows.
#pragma once
#include <functional>

struct ProgressWindow {
    std::function<void()> prepare;
    std::function<void(double part)> show; // 0 to 1
    std::function<void()> hide;
};
ProgressWindow &progressWindow();

// Open as long as it lives.
class Progress {
public:
    Progress();
    ~Progress();
    Progress(const Progress &) = delete;
    Progress &operator=(const Progress &) = delete;
    void show(double part);
};
