/*
 * Shows a window in front of its owner and holds the caller in an event loop of its own until the
 * window unloads, and paints a picture instead of the usual background once there is one.
 */
#include "console/ConsoleWindow.h"

#include "core/ui/colors.h"
#include "core/ui/splash.h"

#include <QEventLoop>
#include <QPainter>

namespace console {

ConsoleWindow::ConsoleWindow(const QString &name) : ui::Form(name) {
    connect(this, &ui::Form::loaded, this, [this] { modGUI_Uti::ApplyFormColors(this, 0); });
}

void ConsoleWindow::showModal(QWidget *owner) {
    load();
    setParent(owner, windowFlags());
    setWindowModality(Qt::ApplicationModal);
    QEventLoop closed;
    connect(this, &ui::Form::unloading, &closed, &QEventLoop::quit);
    showModeless();
    closed.exec();
}

void ConsoleWindow::showPicture() {
    // Made for the inner size of this moment; a later change of size needs another call.
    m_picture = splash::background({innerWidth(), innerHeight()});
}

void ConsoleWindow::paintEvent(QPaintEvent *event) {
    if (m_picture.isNull())
        ui::Form::paintEvent(event);
    else
        QPainter(this).drawPixmap(0, 0, m_picture);
}

bool hasKeys(const QWidget &control) {
    // Asks the window, which remembers its focus even while another one is active.
    const QWidget *current = control.window()->focusWidget();
    return current && (current == &control || control.isAncestorOf(current));
}

void SelectTextOnFocus(ui::TextBox *box) {
    QObject::connect(box, &ui::Widget::gotFocus, box, [box] {
        box->setSelStart(0);
        box->setSelLength(int(box->text().size()));
    });
}

} // namespace console
