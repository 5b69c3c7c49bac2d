// Pictures between files, picture boxes and their pixels.
#include "console/vision/imaging/cPictureEx.h"
#include "tests/console/vision/testPictures.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace console;

namespace {

// Each pixel has a colour of its own.
QImage colourful(int width, int height) {
    // The image starts uninitialised, so both loops must reach the whole area. Red holds x and
    // green holds y, which lets a test read a pixel's origin from its colour as long as width and
    // height stay within 256.
    QImage picture(width, height, QImage::Format_RGB32);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            picture.setPixel(x, y, qRgb(x, y, 200));
    }
    return picture;
}

class PictureTest : public testing::Test {
protected:
    // Loading and editing go through the global SharedImageBits, while the box shows the result;
    // the tests below compare the two.
    PictureTest() { picture.setBoundPictureBox(&box); }

    QTemporaryDir folder;
    // Declared before the picture that is bound to it, so the box is destroyed after it.
    ui::PictureBox box;
    cPictureEx picture;
};

} // namespace

TEST_F(PictureTest, PixelsLieFromTheBottomUpwards) {
    // Three bytes per pixel, rounded up to a multiple of four: 3 pixels take 9 bytes and so 12,
    // while 640 take 1920 and need no filling.
    for (const auto &[width, bytes] : {std::pair(1, 4), {2, 8}, {3, 12}, {4, 12}, {5, 16}, {640, 1920}})
        EXPECT_EQ(mGDI::ScanLineBytes(width), bytes);
    ImageBits bits;
    // Without a picture in the box there is nothing to read, and the bits that stay empty can't be
    // drawn either.
    EXPECT_FALSE(mGDI::GetImageBits(box, bits));
    EXPECT_FALSE(mGDI::SetImageBits(box, bits));
    box.setPicture(QPixmap::fromImage(colourful(7, 5)));
    ASSERT_TRUE(mGDI::GetImageBits(box, bits));
    EXPECT_EQ(bits.width(), 7);
    EXPECT_EQ(bits.lineBytes(), 24);
    // Row 0 of the bits is the lowest one, y = 4 in the image. The bytes run blue, green, red,
    // hence 200, 4, 6.
    const uchar *bottom = bits.pixel(6, 0);
    EXPECT_EQ(QList<int>({bottom[0], bottom[1], bottom[2]}), QList<int>({200, 4, 6}));
    EXPECT_EQ(bits.toImage(), colourful(7, 5).convertToFormat(QImage::Format_BGR888));

    // The box is now larger than the 7 by 5 bits, so column 7 is the first one beside them and
    // keeps the white ground. A box colour has red in its lowest byte, the reverse of the bits.
    box.resize(20, 20);
    box.setPicture({});
    mGDI::SetImageBits(box, bits);
    EXPECT_EQ(box.pixel(6, 4), 6 | 4 << 8 | 200 << 16);
    EXPECT_EQ(box.pixel(7, 4), 0xFFFFFF);
    EXPECT_EQ(mGDI::TranslateColor(ui::ButtonFace), 0xEEEEEE);
    // Values that are no colour, and a system colour of an unknown index, give -1.
    EXPECT_EQ(mGDI::TranslateColor(0x01000000), -1);
    EXPECT_EQ(mGDI::TranslateColor(ui::systemColor(0xF0)), -1);
}

TEST_F(PictureTest, ASnapshotBecomesBlackAndWhiteAtItsSize) {
    // A network camera's picture is stored under a name of another kind.
    QString file = folder.filePath(u"_7tmp.bmp"_s);
    // The explicit format overrides the suffix, so loading works only if the content decides and
    // not the name.
    ASSERT_TRUE(colourful(64, 48).save(file, "PNG"));
    ASSERT_EQ(picture.LoadFromFile(file), 0);
    EXPECT_EQ(SharedImageBits.width(), 64);
    picture.ResizeImage(16, 12);
    // Chosen, not mixed.
    const uchar *corner = SharedImageBits.pixel(15, 0);
    // Each target pixel takes one source pixel from its block of 4 by 4: 15 * 4 + 2 = 62 for red,
    // 11 * 4 + 2 = 46 for green.
    EXPECT_EQ(QList<int>({corner[0], corner[1], corner[2]}), QList<int>({200, 46, 62}));
    picture.ProcessImage(cPictureEx::BlackWhite);
    EXPECT_EQ(SharedImageBits.width(), 16);
    EXPECT_EQ(box.width(), 16);
    EXPECT_EQ(box.height(), 12);
    int dark = 0;
    for (int y = 0; y < 12; ++y) {
        for (int x = 0; x < 16; ++x) {
            const int shown = box.pixel(x, y);
            EXPECT_TRUE(shown == 0 || shown == 0xFFFFFF);
            // The box counts rows from the top and the bits from the bottom, so y meets 11 - y.
            EXPECT_EQ(shown & 0xFF, SharedImageBits.pixel(x, 11 - y)[1]);
            dark += shown == 0;
        }
    }
    // Dots spread in proportion to a mean grey near 63 leave about three quarters of the 192
    // pixels black, some 144. A fixed threshold at half would blacken all 192 and break the upper
    // bound.
    EXPECT_GT(dark, 100); // grey 44 to 82 of 255
    EXPECT_LT(dark, 170);
}

TEST_F(PictureTest, WhatCannotBeLoadedLeavesThePicture) {
    QString file = folder.filePath(u"lamp.JPEG"_s);
    ASSERT_TRUE(colourful(8, 8).save(file, "JPG"));
    ASSERT_EQ(picture.LoadFromFile(file), 0);
    EXPECT_EQ(picture.fileType(), 2);
    const ImageBits before = SharedImageBits;
    QString missing = folder.filePath(u"none.gif"_s), half = folder.filePath(u"half.bmp"_s);
    QFile page(half);
    ASSERT_TRUE(page.open(QIODevice::WriteOnly));
    page.write("<html>401</html>");
    // Closing writes out the buffered text; the file then exists but holds no picture, unlike the
    // missing one.
    page.close();
    // Failures come back as numbers instead of exceptions, and both the bits and the box keep the
    // former picture.
    EXPECT_EQ(picture.LoadFromFile(missing), 53);
    EXPECT_EQ(picture.LoadFromFile(half), 481);
    EXPECT_EQ(SharedImageBits, before);
    EXPECT_FALSE(box.picture().isNull());

    QString stored = folder.filePath(u"lamp.gif"_s);
    // Saving under another suffix also changes the file type that the object reports, here from 2
    // to 1.
    EXPECT_EQ(picture.SaveToFile(stored), 0);
    EXPECT_EQ(picture.fileType(), 1);
    EXPECT_EQ(QImage(stored).size(), QSize(8, 8));
    QString nowhere = folder.filePath(u"none/lamp.bmp"_s);
    EXPECT_NE(picture.SaveToFile(nowhere), 0);
}

TEST_F(PictureTest, ChangesAreShownBeforeTheyAreMade) {
    box.resize(8, 8);
    picture.setPicture(QPixmap::fromImage(colourful(8, 8)));
    const ImageBits before = SharedImageBits;
    // Balance only changes what the box shows. It starts from the stored bits, so the second call
    // replaces the effect of the first: red rises from 2 to 129, green 3 and blue 200 stay.
    picture.Balance(cPictureEx::Brightness, 100, 3);
    picture.Balance(cPictureEx::Brightness, 100, 1); // from the same pixels again
    EXPECT_EQ(box.pixel(2, 3), 129 | 3 << 8 | 200 << 16);
    EXPECT_EQ(SharedImageBits, before);
    // False drops the preview and shows the stored pixels again; true below makes it the picture.
    picture.UpdateChanges(false);
    EXPECT_EQ(box.pixel(2, 3), 2 | 3 << 8 | 200 << 16);
    picture.Balance(cPictureEx::Brightness, 100, 1);
    picture.UpdateChanges(true);
    EXPECT_EQ(box.picture().toImage().pixelColor(2, 3), QColor(129, 3, 200));
}

TEST_F(PictureTest, TurnsResizesAndCutsItsBox) {
    box.resize(32, 24);
    picture.setPicture(QPixmap::fromImage(colourful(32, 24)));
    picture.ProcessImage(cPictureEx::Rotate, 0, 0, cImgProcess::Clockwise);
    EXPECT_EQ(box.size(), QSize(24, 32));
    EXPECT_EQ(SharedImageBits.width(), 24);
    EXPECT_EQ(box.pixel(23, 0), 0xC80000); // the former top left corner
    // The cut part moves to the top left corner, so column 23 lands at 23 - 20 = 3. The bits keep
    // their width of 24, and the rest turns white.
    picture.Crop(20, 0, 4, 2);
    EXPECT_EQ(SharedImageBits.width(), 24);
    EXPECT_EQ(box.pixel(3, 0), 0xC80000);
    EXPECT_EQ(box.pixel(4, 0), 0xFFFFFF);
    picture.setUseResampling(true);
    picture.ResizeImage(12, 16);
    EXPECT_EQ(box.picture().size(), QSize(12, 16));
    EXPECT_EQ(SharedImageBits.height(), 16);

    // The area is set before the picture and must outlast setPicture. It covers columns 1 to 3 and
    // rows 1 to 2, ends included; the pixels at (4, 2) and (1, 3) lie just outside.
    picture.SetSelectedArea(1, 1, 3, 2);
    picture.setPicture(QPixmap::fromImage(colourful(12, 16)));
    picture.ProcessImage(cPictureEx::Negative);
    EXPECT_EQ(box.pixel(1, 1), 254 | 254 << 8 | 55 << 16);
    EXPECT_EQ(box.pixel(3, 2), 252 | 253 << 8 | 55 << 16);
    EXPECT_EQ(box.pixel(4, 2), 4 | 2 << 8 | 200 << 16);
    EXPECT_EQ(box.pixel(1, 3), 1 | 3 << 8 | 200 << 16);
    // This temporary object is bound and destroyed within the one statement, and the shared bits
    // are empty afterwards.
    cPictureEx().setBoundPictureBox(&box);
    EXPECT_TRUE(SharedImageBits.isEmpty());
}

TEST_F(PictureTest, TheBoxShowsWhatAnyOperationLeaves) {
    const QPixmap unordered = QPixmap::fromImage(mixed(40, 13).toImage());
    QList<int> ended;
    QObject::connect(&picture, &PictureWork::ProgressEnd, [&](int time) { ended << time; });
    for (int operation = 0; operation <= 18; ++operation) {
        // An operation may change the size of the box, so each round starts again from the same
        // size and picture.
        box.resize(40, 13);
        picture.setPicture(unordered);
        const ImageBits before = SharedImageBits;
        ended.clear();
        picture.ProcessImage(operation, 2, 1, 1);
        EXPECT_EQ(box.picture().toImage().convertToFormat(QImage::Format_BGR888), SharedImageBits.toImage())
            << operation;
        // Operations 4 and 18 leave the pixels alone and report no end. Flip changes them but
        // reports none either.
        const bool isNone = operation == 4 || operation == 18;
        EXPECT_EQ(SharedImageBits == before, isNone) << operation;
        EXPECT_EQ(ended.isEmpty(), isNone || operation == cPictureEx::Flip);
    }
    for (int filter = 0; filter <= 10; ++filter) {
        box.resize(40, 13);
        picture.setPicture(unordered);
        const ImageBits before = SharedImageBits;
        picture.ApplyFilter(filter, 3, 1, 1);
        EXPECT_EQ(SharedImageBits == before, filter == 10) << filter;
        // Row 5 from the top is row 13 - 1 - 5 = 7 from the bottom, and the low byte of a box
        // colour is red, byte 2 of the bits.
        EXPECT_EQ(box.pixel(10, 5) & 0xFF, SharedImageBits.pixel(10, 7)[2]);
    }
}
