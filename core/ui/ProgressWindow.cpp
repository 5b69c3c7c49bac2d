#include "core/ui/ProgressWindow.h"

ProgressWindow &progressWindow() {
    static ProgressWindow window;
    return window;
}

Progress::Progress() {
    if (progressWindow().prepare)
        progressWindow().prepare();
}

Progress::~Progress() {
    if (progressWindow().hide)
        progressWindow().hide();
}

void Progress::show(double part) {
    if (progressWindow().show)
        progressWindow().show(part);
}
