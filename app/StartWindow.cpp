/*
 * Paints a small frameless window with its title, the build text and a status line, and closes on
 * a click or a key press. A status passed to showStatus is kept until paintEvent draws it.
 */
#include "app/StartWindow.h"

#include "core/common/modCommon.h"
#include "platform/ui/fonts.h"

#include <QScreen>

using namespace Qt::StringLiterals;

StartWindow::StartWindow() {
    setWindowTitle(u"tarsk Z9"_s);
    setWindowFlag(Qt::FramelessWindowHint);
    setFixedSize(560, 280);
    // rect() must already have the fixed size: its centre, (279, 139), is taken off the screen's
    // centre to find the top left corner.
    move(screen()->availableGeometry().center() - rect().center());
}

void StartWindow::showStatus(const QString &text) {
    m_status = text;
    // Only asks for a repaint; the text appears once events are processed.
    update();
}

void StartWindow::paintEvent(QPaintEvent *) {
    const QColor face(0x1f, 0x2a, 0x37), accent(0x2f, 0x80, 0xc8);
    QPainter painter(this);
    painter.fillRect(rect(), face);
    painter.fillRect(0, 0, 8, height(), accent);
    painter.setPen(Qt::white);
    painter.setFont(fonts::font(u"Tahoma"_s, 30, QFont::DemiBold));
    painter.drawText(QRect(40, 60, 480, 60), Qt::AlignLeft | Qt::AlignVCenter, windowTitle());
    painter.setPen(QColor(0xb8, 0xc4, 0xd0));
    painter.setFont(fonts::font(u"Tahoma"_s, 11));
    painter.drawText(QRect(40, 120, 480, 30), Qt::AlignLeft | Qt::AlignVCenter,
                     u"v"_s + modCommon::GetBuildText());
    painter.drawText(QRect(40, 190, 480, 60), Qt::AlignLeft | Qt::AlignBottom | Qt::TextWordWrap, m_status);
}

void StartWindow::mousePressEvent(QMouseEvent *) {
    close();
}

void StartWindow::keyPressEvent(QKeyEvent *) {
    close();
}
