#include "core/lang/MessageWindow.h"

MessageWindow &messageWindow() {
    static MessageWindow window;
    return window;
}

void showNotice(const QString &text, int seconds) {
    if (messageWindow().showNotice)
        messageWindow().showNotice(text, seconds);
    else
        qInfo().noquote() << text;
}

Progress::Progress() {
    if (messageWindow().prepareProgress)
        messageWindow().prepareProgress();
}

Progress::~Progress() {
    if (messageWindow().hide)
        messageWindow().hide();
}

void Progress::show(double part) {
    if (messageWindow().showProgress)
        messageWindow().showProgress(part);
}
