#include "app/frmViewImgFullScreen.h"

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
    setGeometry(screen()->geometry());
    picImg->setGeometry(rect());
    m_graph.GraphClear();
    if (!m_graph.DownloadFile(storedName))
        return;
    m_graph.GraphDrawImage(width, height);
    showModeless();
}
