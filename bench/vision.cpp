// What the console does with each picture of a camera, at the camera's full size: load, make it black and
// white and judge the detection areas.
#include "bench/measure.h"
#include "console/vision/imaging/cPictureEx.h"

#include <QApplication>
#include <QPainter>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using namespace console;

int main(int argc, char **argv) {
    // Has to stand before the application is constructed, because Qt chooses its platform plugin
    // there; offscreen needs no display.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    constexpr QSize size(640, 480);
    QImage scene(size, QImage::Format_RGB32);
    QPainter painter(&scene);
    // Runs from white in the top left corner to black in the bottom right one, so the picture
    // holds every brightness between for the conversion to divide.
    QLinearGradient wall(QPointF(), QPointF(640, 480));
    wall.setColorAt(0, Qt::white);
    wall.setColorAt(1, Qt::black);
    painter.fillRect(scene.rect(), wall);
    painter.end();
    const QTemporaryDir folder;
    // The format passed to save() wins over the ending: the file holds JPEG data under a .bmp
    // name.
    QString file = folder.filePath(u"_1tmp.bmp"_s);
    scene.save(file, "JPG");

    ui::PictureBox box;
    cPictureEx picture;
    picture.setBoundPictureBox(&box);
    const AreaSet areas(4, {.x2 = 1, .y2 = 1, .Threshold = 1, .AndOr = true});
    bool pulse = true;
    const bool isFast = bench::within("judge a picture of 640 x 480", 20, 25, [&] {
        ImageBits reference;
        picture.LoadFromFile(file);
        picture.ResizeImage(size.width(), size.height());
        picture.ProcessImage(cPictureEx::BlackWhite);
        mGDI::SizeLikeSharedImage(reference);
        mGDI::CopyFirstChannel(reference, size.width(), size.height());
        // One run in which the areas do not hold is enough: pulse stays false, the && skips later
        // evaluations, and the program returns 1.
        pulse = pulse && mGDI::EvaluateAreas(areas, reference, size.width(), size.height());
    });
    if (!pulse)
        std::puts("The areas do not hold.");
    return isFast && pulse ? 0 : 1;
}
