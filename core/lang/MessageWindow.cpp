/*
 * Hands notices, progress and the blocking of input to the functions that a window has put in.
 * Each is tested before its call, so the same code runs without a window. Progress and InputBlock
 * undo in their destructors what they began, also when an exception ends the scope.
 */
#include "core/lang/MessageWindow.h"

#include "core/system/sides.h"

MessageWindow &messageWindow() {
    static sides::Own<MessageWindow> window; // the reader has none
    return *window;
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

Progress::Progress(const QString &text) {
    if (messageWindow().showNoticeWithBar)
        messageWindow().showNoticeWithBar(text);
}

Progress::~Progress() {
    if (messageWindow().hide)
        messageWindow().hide();
}

void Progress::show(double part) {
    if (messageWindow().showProgress)
        messageWindow().showProgress(part);
}

static void blockInput(bool isBlocked) {
    if (messageWindow().blockInput)
        messageWindow().blockInput(isBlocked);
}

InputBlock::InputBlock() {
    blockInput(true);
}

// Nothing is counted here: of two nested blocks, the end of the inner one already passes false.
InputBlock::~InputBlock() {
    blockInput(false);
}
