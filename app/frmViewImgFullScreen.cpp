/*
 * Covers the screen with one picture and hides it again at a click or a key. ShowIt fetches the
 * file and hands it to showPicture, which draws through the graph that the constructor has tied to
 * the picture box.
 */
#include "app/frmViewImgFullScreen.h"
#include "core/system/upload.h"

#include <QScreen>

using namespace Qt::StringLiterals;

frmViewImgFullScreen::frmViewImgFullScreen() : ui::Form(u"frmViewImgFullScreen"_s) {
    setBorderStyle(ui::BorderNone);
    picImg = new ui::PictureBox(this);
    picImg->setName(u"picImg"_s);
    m_graph.Canvas = picImg;
    m_graph.SngFontSize = picImg->fontSize();
    connect(picImg, &ui::Widget::clicked, this, &QWidget::hide);
    connect(this, &ui::Widget::keyPressed, this, &QWidget::hide);
}

void frmViewImgFullScreen::ShowIt(const QString &storedName, int width, int height) {
    const ui::WaitCursor wait(this);
    // Without a file the form stays as it was.
    if (const QString file = modMain::DownloadImage(storedName); !file.isEmpty())
        showPicture(ui::loadPixmap(file), width, height);
}

void frmViewImgFullScreen::showPicture(const QPixmap &picture, int width, int height) {
    // The form is sized first, because the picture box takes over its rectangle.
    setGeometry(screen()->geometry());
    picImg->setGeometry(rect());
    m_graph.GraphClear();
    m_graph.drawImage(picture, width, height);
    showModeless();
}
