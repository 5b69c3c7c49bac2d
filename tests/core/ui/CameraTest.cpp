/*
 * Tests live view and snapshots of modCamera with press.png, a file that the capture list offers
 * as one more driver. The fixture counts the drivers before it writes the file, so number is the
 * index of the picture and the last one in the list. Both tests open that index with
 * StartWebcamCapture before they ask for a picture.
 */
#include "core/ui/modCamera.h"

#include "platform/paths.h"
#include "tests/support/LocalFolder.h"

#include <QDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// A picture file stands in for a camera.
class CameraTest : public testing::Test {
protected:
    CameraTest() : number(int(modCamera::ListCaptureDrivers().size())) { show(Qt::red); }
    // Writes over the same file each time, so a second call changes what the camera sees without
    // adding a driver.
    static void show(const QColor &color) {
        QDir().mkpath(paths::clientFolder() + u"/cameras"_s);
        QPixmap picture(64, 48);
        picture.fill(color);
        ASSERT_TRUE(picture.save(paths::clientFolder() + u"/cameras/press.png"_s));
    }
    // A null picture gives an invalid colour, which equals neither red nor blue, so a failed
    // snapshot also fails the comparison.
    static QColor colorOf(const QPixmap &picture) {
        return picture.isNull() ? QColor() : picture.toImage().pixelColor(5, 5);
    }

    // Must stay the first member: it then exists before number counts the drivers and is destroyed
    // after the camera.
    LocalFolder folder;
    int number;
    ui::PictureBox place;
    ui::Camera camera;
};

} // namespace

TEST_F(CameraTest, ShowsAndStoresWhatItSeesNow) {
    ASSERT_EQ(modCamera::ListCaptureDrivers().size(), number + 1);
    EXPECT_EQ(modCamera::ListCaptureDrivers().last(), u"press.png");
    ui::Timer timer;
    // One past the last index must fail and leave the camera unconnected.
    EXPECT_FALSE(modCamera::StartWebcamCapture(camera, number + 1, &place, &timer, 25));
    EXPECT_FALSE(camera.isConnected());
    ASSERT_TRUE(modCamera::StartWebcamCapture(camera, number, &place, &timer, 25));
    // 25 pictures a second make 1000 / 25 = 40 milliseconds.
    EXPECT_EQ(timer.interval(), 40);
    place.resize(100, 100);
    modCamera::GrabFrame(camera, &place);
    EXPECT_EQ(place.pixel(50, 50), ui::fromQColor(Qt::red));

    const QString file = paths::clientFolder() + u"/seen.png"_s;
    EXPECT_EQ(colorOf(modCamera::TakeSnapshot(camera, file)), QColor(Qt::red));
    // The camera is still open here, since the snapshot without a timer did not end it. The next
    // one must see the new blue and not a kept red frame.
    show(Qt::blue);
    EXPECT_EQ(colorOf(modCamera::TakeSnapshot(camera, file, &timer)), QColor(Qt::blue));
    EXPECT_EQ(colorOf(ui::loadPixmap(file)), QColor(Qt::blue));
    EXPECT_FALSE(camera.isConnected());
    // Without a camera nothing is taken for its picture.
    EXPECT_TRUE(modCamera::TakeSnapshot(camera, file).isNull());
}

TEST_F(CameraTest, AFormerPictureIsNotTakenForANewOne) {
    const QString file = paths::clientFolder() + u"/seen.none"_s; // no kind of picture
    // The target already holds a readable picture, and its suffix names no format to save in. The
    // result must be null, not this old content.
    ASSERT_TRUE(QFile::copy(paths::clientFolder() + u"/cameras/press.png"_s, file));
    ASSERT_TRUE(modCamera::StartWebcamCapture(camera, number, &place));
    EXPECT_TRUE(modCamera::TakeSnapshot(camera, file).isNull());
}
