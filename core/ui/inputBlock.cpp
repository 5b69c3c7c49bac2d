#include "core/ui/inputBlock.h"

#include <QCoreApplication>
#include <QEvent>

namespace {

class Blocker : public QObject {
public:
    bool eventFilter(QObject *, QEvent *event) override {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::TouchBegin:
        case QEvent::TouchUpdate:
        case QEvent::TouchEnd:
        case QEvent::Wheel:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::Shortcut:
        case QEvent::ContextMenu:
            return true;
        case QEvent::Close: // the program itself may
            if (event->spontaneous())
                event->ignore();
            return event->spontaneous();
        default:
            return false;
        }
    }
    int blocks = 0;
};

} // namespace

void ui::blockInput(bool isBlocked) {
    static Blocker blocker;
    blocker.blocks += isBlocked ? 1 : -1;
    if (isBlocked && blocker.blocks == 1)
        qApp->installEventFilter(&blocker);
    else if (blocker.blocks == 0)
        qApp->removeEventFilter(&blocker);
}
