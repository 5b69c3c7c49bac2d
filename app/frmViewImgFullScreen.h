// A stored picture on the whole screen, until somebody touches it.
#pragma once
#include "graphics/Graph.h"
#include "platform/ui/Form.h"

class frmViewImgFullScreen : public ui::Form {
    Q_OBJECT
public:
    frmViewImgFullScreen();

    // By its name on the web server, with the size that is stored beside it.
    void ShowIt(const QString &storedName, int width, int height);
    void showPicture(const QPixmap &picture, int width, int height);

private:
    ui::PictureBox *picImg;
    Graph m_graph;
};
