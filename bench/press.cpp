// How soon a press is answered: against one frame of the screen.
#include "app/frmEnterNumber.h"
#include "bench/measure.h"
#include "tests/support/Texts.h"

#include <QApplication>
#include <QMouseEvent>
#include <QThread>

using namespace Qt::StringLiterals;

namespace {

// Compares opening the number keypad and pressing one of its keys with a sleep as long as one
// frame. bench::compare runs the bare side first, so that side also undoes the step: close comes
// before each open and release before each press. The keys are pressed by mouse events sent from
// here to the middle of the button, without a screen.
void send(QWidget &widget, QEvent::Type type, Qt::MouseButtons buttons) {
    const QPointF at = widget.rect().center();
    QMouseEvent event(type, at, widget.mapToGlobal(at), Qt::LeftButton, buttons, Qt::NoModifier);
    QCoreApplication::sendEvent(&widget, &event);
}

} // namespace

int main(int argc, char **argv) {
    // Must come before QApplication, which chooses its platform when it is made.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ui::startUp();
    useTexts();
    ui::Form owner(u"frmOwner"_s);
    ui::TextBox box(&owner);
    owner.showModeless();
    auto &keypad = the<frmEnterNumber>();
    // In whole numbers this is 16666 microseconds.
    const auto frame = [] { QThread::usleep(1'000'000 / 60); };

    const auto open = [&] {
        keypad.ShowIt(&box, {.fieldName = u"Comment"_s});
        QCoreApplication::processEvents();
    };
    const auto close = [&] {
        keypad.close();
        QCoreApplication::processEvents();
        frame();
    };
    bool reached = bench::compare("open the keypad", 1, 21, open, close);

    open();
    auto &key = *keypad.find<TarskButton>(u"cmdAlpha"_s, 0);
    const auto press = [&] {
        send(key, QEvent::MouseButtonPress, Qt::LeftButton);
        QCoreApplication::processEvents();
    };
    const auto release = [&] {
        // No button is held any more after a release, hence NoButton beside the LeftButton that
        // changed.
        send(key, QEvent::MouseButtonRelease, Qt::NoButton);
        frame();
    };
    reached &= bench::compare("press a key of the keypad", 1, 21, press, release);
    return reached ? 0 : 1;
}
