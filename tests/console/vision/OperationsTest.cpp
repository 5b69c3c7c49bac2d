// What is done with colours and shapes of a picture. Small pictures with known bytes.
#include "console/vision/imaging/cHistogram.h"
#include "console/vision/imaging/cImgProcess.h"
#include "console/vision/imaging/mMath.h"
#include "console/vision/imaging/mPalette.h"
#include "tests/console/vision/testPictures.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace console;

namespace {

// Each pixel tells its place.
ImageBits numbered(int width, int height) {
    ImageBits picture(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            std::ranges::copy(Pixel{x, y, 7}, picture.pixel(x, y));
    }
    return picture;
}

Pixel at(const ImageBits &picture, int x, int y) {
    const uchar *pixel = picture.pixel(x, y);
    return {pixel[0], pixel[1], pixel[2]};
}

// The first channel, line by line from the bottom.
QStringList lines(const ImageBits &picture) {
    QStringList texts;
    for (int y = 0; y < picture.height(); ++y) {
        QStringList line;
        for (int x = 0; x < picture.width(); ++x)
            line << QString::number(picture.pixel(x, y)[0]);
        texts << line.join(u' ');
    }
    return texts;
}

} // namespace

TEST(OperationsTest, GreyWeighsTheChannelsAsStoredThresholdsExpect) {
    for (const auto &[color, expected] : {std::pair(Pixel{255, 0, 0}, 57),
                                          {Pixel{0, 0, 255}, 18},
                                          {Pixel{0, 255, 0}, 180},
                                          {Pixel{255, 255, 255}, 255},
                                          {Pixel{0, 0, 500 / 71}, 0},
                                          {Pixel{2, 0, 1}, 1},
                                          {Pixel{25, 50, 1}, 41}}) {
        ImageBits picture = plain(3, 2, color);
        cImgProcess().GrayScale(picture);
        EXPECT_EQ(at(picture, 2, 1), Pixel(3, expected)) << color[0];
    }
}

TEST(OperationsTest, BlackAndWhiteHandsTheErrorOn) {
    const auto blackWhite = [](ImageBits picture) {
        cImgProcess().BlackWhite(picture);
        return lines(picture);
    };
    // 128 is black and hands 128 on: 56 to the right, 40 up (not in the first column), 8 aside. So 184 is
    // white and takes 57 away; the next one is 128 - 24.
    EXPECT_EQ(blackWhite(grey(4, 1, 128)), QStringList(u"0 255 0 255"_s));
    EXPECT_EQ(blackWhite(grey(3, 3, 128)), QStringList({u"0 255 0"_s, u"0 255 255"_s, u"0 255 0"_s}));
    EXPECT_EQ(blackWhite(grey(3, 3, 16)), QStringList(3, u"0 0 0"_s)); // nothing of so little
    EXPECT_EQ(blackWhite(grey(2, 2, 255)), QStringList(2, u"255 255"_s));
    EXPECT_EQ(blackWhite(ImageBits()), QStringList());
    // The sum of all bytes by their places, from a calculation of its own.
    for (const auto &[width, height, sum] : {std::tuple(13, 9, 724434), {7, 5, 370935}, {40, 33, 810264}}) {
        int found = 0;
        for (const QString &line : blackWhite(mixed(width, height))) {
            for (const QString &byte : line.split(u' ')) {
                for (int i = 0; i < 3; ++i)
                    found = (found * 31 + byte.toInt()) % 1000003;
            }
        }
        EXPECT_EQ(found, sum) << width;
    }
}

TEST(OperationsTest, TellsHowFarItIs) {
    cImgProcess process;
    QStringList told;
    QObject::connect(&process, &PictureWork::ProgressInit, [&](int max) { told << u"0-%1"_s.arg(max); });
    QObject::connect(&process, &PictureWork::ProgressChanged,
                     [&](int value) { told << QString::number(value); });
    QObject::connect(&process, &PictureWork::ProgressEnd, [&] { told << u"end"_s; });
    ImageBits picture = grey(16, 2, 100); // lines of 48 bytes
    process.BlackWhite(picture);
    EXPECT_EQ(told.join(u' '), u"0-15 0 15 end 0-47 0 15 30 45 end"_s);
    told.clear();
    process.Negative(picture);
    EXPECT_EQ(told.join(u' '), u"0-47 0 45 end"_s);
}

TEST(OperationsTest, StrengthsChangeTheirChannel) {
    using Change = void (cImgProcess::*)(ImageBits &, int, int);
    const struct {
        Change change;
        int amount;
        int before;
        int after;
    } cases[] = {
        {&cImgProcess::ChangeBrightness, 50, 77, 77}, {&cImgProcess::ChangeBrightness, 100, 100, 227},
        {&cImgProcess::ChangeBrightness, 0, 127, 0},  {&cImgProcess::ChangeBrightness, 0, 200, 73},
        {&cImgProcess::ChangeContrast, 50, 3, 3},     {&cImgProcess::ChangeContrast, 100, 124, 0},
        {&cImgProcess::ChangeContrast, 100, 126, 76}, {&cImgProcess::ChangeContrast, 100, 129, 229},
        {&cImgProcess::ChangeContrast, 0, 0, 63},     {&cImgProcess::ChangeContrast, 0, 255, 192},
        {&cImgProcess::ChangeGamma, 50, 200, 200},    {&cImgProcess::ChangeGamma, 100, 10, 184},
    };
    for (const auto &[change, amount, before, after] : cases) {
        ImageBits picture = grey(2, 1, before);
        (cImgProcess().*change)(picture, amount, 0);
        EXPECT_EQ(at(picture, 1, 0), Pixel(3, after)) << amount << " of " << before;
        picture = grey(2, 1, before);
        (cImgProcess().*change)(picture, amount, 1);
        EXPECT_EQ(at(picture, 1, 0), Pixel({before, before, after}));
        const ImageBits unchanged = picture;
        EXPECT_EQ(errorOf([&] { (cImgProcess().*change)(picture, 101, 0); }), 9);
        EXPECT_EQ(picture, unchanged);
    }
}

TEST(OperationsTest, SimpleOperationsGiveKnownPixels) {
    cImgProcess process;
    ImageBits picture = plain(5, 4, {1, 2, 200});
    process.Negative(picture);
    EXPECT_EQ(at(picture, 4, 3), Pixel({254, 253, 55}));
    process.Fade(picture, 0);
    EXPECT_EQ(at(picture, 4, 3), Pixel({254, 253, 55}));
    process.Fade(picture, 100);
    EXPECT_EQ(at(picture, 4, 3), Pixel({154, 153, 33}));
    process.Fade(picture, -1000);
    EXPECT_EQ(at(picture, 4, 3), Pixel({255, 255, 162}));
    EXPECT_EQ(errorOf([&] { process.Fade(picture, 1000); }), RunTimeError::Overflow);

    picture = grey(5, 4, 90);
    process.Relief(picture);
    EXPECT_EQ(at(picture, 2, 1), Pixel(3, 128));
    EXPECT_EQ(at(picture, 3, 1), Pixel(3, 90)); // without a partner
    EXPECT_EQ(at(picture, 2, 2), Pixel(3, 90));

    picture = numbered(2, 5);
    process.Melt(picture);
    EXPECT_EQ(at(picture, 1, 0), Pixel({1, 1, 7}));
    EXPECT_EQ(at(picture, 1, 1), Pixel({1, 0, 7}));
    EXPECT_EQ(at(picture, 1, 4), Pixel({1, 4, 7}));

    picture = grey(4, 1, 100);
    process.Colourise(picture, 2);
    EXPECT_EQ(at(picture, 0, 0), Pixel({50, 150, 50}));

    const ImageBits before = picture = numbered(60, 2);
    process.BathRoom(picture);
    EXPECT_EQ(at(picture, 15, 1), at(before, 15, 1));
    EXPECT_EQ(at(picture, 16, 1), at(before, 16, 1)); // 48 + 48 - 48
    EXPECT_EQ(at(picture, 20, 1), at(before, 24, 1)); // 60 + 60 - 48
    EXPECT_EQ(at(picture, 32, 1), at(before, 16, 1)); // 96 + 0 - 48
    process.AddNoise(picture, 100);
    process.AddNoise(picture, 0);
    EXPECT_EQ(at(picture, 32, 1), at(before, 16, 1));
    picture = grey(50, 50, 128);
    process.AddNoise(picture, 20); // 25 values around it
    const auto [lowest, highest] = std::ranges::minmax(picture.bytes());
    EXPECT_GE(highest - lowest, 15);
    EXPECT_LE(highest, 141);
}

TEST(OperationsTest, TurnsAndMirrorsKeepEveryPixel) {
    cImgProcess process;
    for (const int width : {3, 4, 5, 7}) { // lines filled up by 3, 0, 1 and 3 bytes
        const ImageBits before = numbered(width, 3);
        ImageBits picture = before;
        process.Flip(picture, cImgProcess::FlipHorizontal);
        EXPECT_EQ(at(picture, 0, 2), Pixel({width - 1, 2, 7}));
        process.Flip(picture, cImgProcess::FlipVertical);
        EXPECT_EQ(at(picture, width - 1, 2), Pixel({0, 0, 7}));
        process.Flip(picture, cImgProcess::FlipVertical);
        process.Flip(picture, cImgProcess::FlipHorizontal);
        EXPECT_EQ(picture, before);
        process.Rotate(picture, cImgProcess::Clockwise);
        EXPECT_EQ(picture.width(), 3);
        EXPECT_EQ(picture.height(), width);
        EXPECT_EQ(at(picture, 2, width - 1), Pixel({0, 2, 7})); // top left goes to the top right
        process.Rotate(picture, cImgProcess::CounterClockwise);
        EXPECT_EQ(picture, before);
    }
}

TEST(OperationsTest, BlocksSizesAndLenses) {
    cImgProcess process;
    ImageBits picture = numbered(9, 8);
    process.Pixelize(picture, 0);
    // The colour of a block's last column; the top line is never part of one.
    EXPECT_EQ(lines(picture)[0], u"2 2 2 5 5 5 8 8 8"_s);
    EXPECT_EQ(at(picture, 0, 1), Pixel({2, 1, 7}));
    EXPECT_EQ(at(picture, 0, 6), Pixel({0, 6, 7}));
    const ImageBits before = picture = numbered(9, 8);
    process.Pixelize(picture, 20);
    EXPECT_EQ(picture, before);

    process.Resample(picture, 18, 16);
    EXPECT_EQ(picture.width(), 18);
    EXPECT_EQ(at(picture, 0, 0), Pixel({0, 0, 7}));
    EXPECT_EQ(at(picture, 17, 15), Pixel({9 - 1, 7, 7}));
    EXPECT_EQ(errorOf([&] { process.Resample(picture, 0, 5); }), RunTimeError::DivisionByZero);
    ImageBits line = grey(4, 1, 5);
    EXPECT_EQ(errorOf([&] { process.Resample(line, 4, 4); }), RunTimeError::SubscriptOutOfRange);

    // 21 pixels: lines of 64 bytes, the middle is pixel 10.5, line 10.
    const ImageBits round = numbered(21, 21);
    const int white = ui::systemColor(5);
    picture = round;
    process.FishEye(picture, 5, white);
    EXPECT_EQ(at(picture, 0, 0), Pixel(3, 255));
    EXPECT_EQ(at(picture, 10, 13)[1], 12); // 3 * 3 / 5 from the middle
    picture = round;
    process.Caricature(picture, 5, 0x030201);
    EXPECT_EQ(at(picture, 0, 0), Pixel({1, 2, 3}));
    EXPECT_EQ(at(picture, 10, 13)[1], 14); // the root of 15
    picture = round;
    process.Swirle(picture, 1e9F, 0, 0);
    EXPECT_EQ(at(picture, 10, 13)[1], 13);
}

TEST(OperationsTest, FewColoursStandForAll) {
    mPalette::InitPalette();
    for (const auto &[color, index] : {std::pair(Pixel{0, 0, 0}, 1),
                                       {Pixel{255, 255, 255}, 125},
                                       {Pixel{100, 100, 100}, 63},
                                       {Pixel{0, 0, 255}, 5},
                                       {Pixel{0, 64, 0}, 6}})
        EXPECT_EQ(mPalette::NearestPaletteIndex(color[2], color[1], color[0]), index);
    ImageBits picture = grey(8, 8, 100);
    cImgProcess().ReduceColors(picture, false);
    EXPECT_EQ(picture, grey(8, 8, 128));
    picture = grey(8, 8, 100);
    cImgProcess().ReduceColors(picture, true);
    EXPECT_EQ(lines(picture)[0], u"128 64 128 64 128 64 128 128"_s);
}

TEST(OperationsTest, ColoursKeepTheirHueThereAndBack) {
    using namespace mHLS_RGB;
    const struct {
        Rgb color;
        Hls expected;
    } cases[] = {{{255, 0, 0}, {0, 0.5, 1}},          {{0, 255, 0}, {2, 0.5, 1}},
                 {{0, 0, 255}, {4, 0.5, 1}},          {{255, 0, 255}, {-1, 0.5, 1}},
                 {{128, 128, 128}, {0, 0.50196F, 0}}, {{10, 20, 30}, {3.5, 0.0784F, 0.5}}};
    for (const auto &[color, expected] : cases) {
        const Hls hls = RGBToHLS(color);
        EXPECT_NEAR(hls.hue, expected.hue, 1e-4);
        EXPECT_NEAR(hls.lightness, expected.lightness, 1e-4);
        EXPECT_NEAR(hls.saturation, expected.saturation, 1e-4);
        const Rgb back = HLSToRGB(hls);
        EXPECT_EQ(Pixel({back.red, back.green, back.blue}), Pixel({color.red, color.green, color.blue}));
    }
    EXPECT_EQ(HLSToRGB({3, 0.5, 0}).red, 128); // 127.5

    EXPECT_NEAR(mMath::PolarAngle(1, 0), 1.5707, 1e-4);
    EXPECT_NEAR(mMath::PolarAngle(0, -1), mMath::pi, 1e-9);
    EXPECT_NEAR(mMath::PolarAngle(-1, -1), 3.92699, 1e-5);
    EXPECT_EQ(mMath::BesselJ1(0), 0);
    EXPECT_NEAR(mMath::BesselJ1(1.8412F), 0.5819, 1e-4);
    EXPECT_EQ(errorOf([] { mMath::BesselJ1(1e30F); }), RunTimeError::Overflow);
}

TEST(OperationsTest, BrightnessIsSpreadOverTheRange) {
    cHistogram histogram;
    ImageBits picture = grey(4, 2, 128);
    histogram.EqualizeHisto(picture, cHistogram::Average);
    EXPECT_EQ(picture, grey(4, 2, 255));

    // 40 in one half, 200 in the other.
    const auto halves = [] {
        ImageBits both = grey(4, 2, 40);
        std::fill_n(both.line(1), both.lineBytes(), 200);
        return both;
    };
    picture = halves();
    histogram.EqualizeHisto(picture, cHistogram::Largest);
    EXPECT_EQ(lines(picture), QStringList({u"128 128 128 128"_s, u"255 255 255 255"_s}));
    for (const int delta : {0, 10}) {
        picture = halves();
        float factor = 1.5;
        histogram.StretchHisto(picture, delta, factor, cHistogram::Average);
        EXPECT_EQ(factor, 1);
        EXPECT_EQ(lines(picture), QStringList({u"0 0 0 0"_s, u"255 255 255 255"_s})) << delta;
    }
    picture = halves();
    float half = 0.5;
    histogram.StretchHisto(picture, 0, half, cHistogram::Blue);
    EXPECT_EQ(lines(picture)[1], u"207 207 207 207"_s); // 160 + half of 95
    picture = grey(4, 2, 0);
    histogram.StretchHisto(picture, 5, half, cHistogram::Average);
    EXPECT_EQ(picture, grey(4, 2, 0));

    // More pixels than 32 bits can count 255 times.
    picture = grey(4000, 2200, 9);
    histogram.EqualizeHisto(picture, cHistogram::Average);
    EXPECT_EQ(at(picture, 3999, 2199), Pixel(3, 255));
}
