// Filters by neighbours and by frequencies.
#include "console/vision/imaging/MSGrphFilter.h"
#include "console/vision/imaging/cFFT.h"
#include "console/vision/imaging/cFilter.h"
#include "console/vision/imaging/mApiByPointer.h"
#include "platform/registry.h"
#include "platform/ui/hls.h"
#include "tests/console/vision/testPictures.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace console;

namespace {

// Lines of weights from below, then what they are divided by.
QString textOf(const cFilter &filter) {
    const int half = filter.kernel().half();
    QStringList lines;
    for (int y = -half; y <= half; ++y) {
        QStringList line;
        for (int x = -half; x <= half; ++x)
            line << QString::number(filter.kernel()(x, y));
        lines << line.join(u' ');
    }
    return lines.join(u", "_s) + u" / "_s + QString::number(filter.Divisor());
}

// Grey with a white pixel in the middle.
ImageBits spot(int size) {
    ImageBits picture = grey(size, size, 90);
    std::fill_n(picture.pixel(size / 2, size / 2), 3, 255);
    return picture;
}

} // namespace

TEST(FiltersTest, KernelsHaveTheirWeights) {
    const struct {
        int kernel;
        bool reverse;
        const char *expected;
    } cases[] = {
        {cFilter::Uniform, false, "1 1 1, 1 1 1, 1 1 1 / 9"},
        {cFilter::Uniform, true, "-1 -1 -1, -1 17 -1, -1 -1 -1 / 9"},
        {cFilter::Disk, false, "0 1 0, 1 2 1, 0 1 0 / 6"},
        {cFilter::Gaussian, false, "0 1 0, 1 3 1, 0 1 0 / 7"},
        {cFilter::Cone, false, "0 0 0, 0 3 0, 0 0 0 / 3"},
        {cFilter::Pyramid, false, "0 0 0, 0 3 0, 0 0 0 / 3"},
        {cFilter::InverseSquare, false, "3 6 3, 6 6000 6, 3 6 3 / 6036"},
        {cFilter::Exponential, false, "1 1 1, 1 2 1, 1 1 1 / 10"},
        {cFilter::OwnWeights, false, "1 4 7, 2 5 8, 3 6 9 / 45"},
    };
    for (const auto &[kernel, reverse, expected] : cases) {
        cFilter filter;
        filter.PrepareKernel(kernel, reverse, {1, 2, 3, 4, 5, 6, 7, 8, 9});
        EXPECT_EQ(textOf(filter), QString::fromLatin1(expected)) << kernel;
    }
    cFilter filter;
    EXPECT_EQ(errorOf([&] { filter.PrepareKernel(13, false); }), RunTimeError::SubscriptOutOfRange);
    filter.PrepareKernel(cFilter::OwnWeights, false, {1, 2, 3, 4, 5});
    EXPECT_EQ(textOf(filter), u"1 4 5, 2 5 5, 3 5 5 / 35"_s);
    filter.PrepareKernel(cFilter::OwnWeights, false, QList<double>(9, 0));
    EXPECT_EQ(filter.Divisor(), 1);
    filter.PrepareWideGaussian(false);
    EXPECT_EQ(textOf(filter), u"1 2 1, 2 2 2, 1 2 1 / 14"_s);
    filter.setKernelSize(5);
    filter.PrepareWideGaussian(false);
    EXPECT_EQ(textOf(filter), u"1 1 1 1 1, 1 2 2 2 1, 1 2 2 2 1, 1 2 2 2 1, 1 1 1 1 1 / 34"_s);
}

TEST(FiltersTest, SizesThatDoNotFitAreCorrected) {
    cFilter filter;
    for (const auto &[size, kept] : {std::pair(4, 5), {0, 1}, {-4, -3}, {7, 7}}) {
        filter.setKernelSize(size);
        EXPECT_EQ(filter.KernelSize(), kept);
    }
    filter.setFilterPower(0);
    EXPECT_EQ(filter.FilterPower(), 1);
    for (const int kernel : {cFilter::Gaussian, cFilter::NarrowGaussian}) {
        filter.setKernelSize(9);
        filter.PrepareKernel(kernel, false);
        EXPECT_EQ(filter.KernelSize(), 7);
    }
    filter.setKernelSize(1);
    for (const int kernel : {cFilter::Pyramid, cFilter::Airy, cFilter::Sinc})
        EXPECT_EQ(errorOf([&] { filter.PrepareKernel(kernel, false); }), RunTimeError::Overflow);
    filter.setKernelSize(-3);
    EXPECT_EQ(errorOf([&] { filter.PrepareKernel(cFilter::Uniform, false); }),
              RunTimeError::SubscriptOutOfRange);
    filter.setKernelSize(3);
    filter.setGaussian_SD(1e-30F);
    EXPECT_EQ(errorOf([&] { filter.PrepareKernel(cFilter::Exponential, false); }),
              RunTimeError::SubscriptOutOfRange);
}

TEST(FiltersTest, PixelsAreJudgedByTheirNeighbours) {
    for (const int size : {3, 5}) { // the larger one changes the luminance alone
        cFilter filter;
        filter.setKernelSize(size);
        ImageBits picture = grey(12, 9, 90);
        filter.Convolve(picture, cFilter::Uniform);
        filter.DeConvolve(picture, cFilter::Uniform);
        filter.RankFilter(picture, cFilter::Minimum);
        for (const uchar byte : picture.bytes())
            EXPECT_NEAR(byte, 90, size == 3 ? 0 : 2);
        picture = spot(13);
        filter.Convolve(picture, cFilter::Uniform);
        EXPECT_NEAR(picture.pixel(6, 6)[0], 90 + 165 / (size * size), size == 3 ? 0 : 2);
        picture = spot(13);
        filter.RankFilter(picture, cFilter::Maximum);
        EXPECT_EQ(picture.pixel(7, 7)[1], 255);
        EXPECT_NEAR(picture.pixel(6, 9)[1], 90, 1);
        picture = spot(13);
        filter.RankFilter(picture, cFilter::Minimum);
        EXPECT_NEAR(picture.pixel(6, 6)[1], 90, 1);
    }
    // Columns whose neighbours would lie outside stay: of five, those in the middle change.
    cFilter filter;
    ImageBits picture = grey(5, 3, 90);
    filter.RankFilter(picture, 4);
    EXPECT_EQ(QList<int>({picture.pixel(0, 1)[0], picture.pixel(1, 1)[0], picture.pixel(3, 1)[0],
                          picture.pixel(4, 1)[0], picture.pixel(1, 0)[0]}),
              QList<int>({90, 255, 255, 90, 90}));
    const ImageBits before = picture;
    filter.Convolve(picture, 17);
    filter.EdgeDetection(picture, 12, 0, true);
    EXPECT_EQ(picture, before);
}

TEST(FiltersTest, EdgesStandOnTheirGround) {
    const struct {
        int edge;
        int direction;
        const char *kernel;
    } cases[] = {{13, 0, "1 1 -1, 1 -2 -1, 1 1 -1 / 1"},
                 {14, 5, "0 1 1, -1 0 1, -1 -1 0 / 1"},
                 {15, 0, "1 -2 -1, 1 0 -1, 1 2 -1 / 1"},
                 {15, 1, "1 1 1, -2 0 2, -1 -1 -1 / 1"},
                 {16, 1, "1 1 1, 0 0 0, -1 -1 -1 / 1"}};
    for (const auto &[edge, direction, kernel] : cases) {
        cFilter filter;
        filter.setKernelSize(9);
        for (const bool onGrey : {true, false}) {
            ImageBits picture = grey(8, 8, 77);
            filter.EdgeDetection(picture, edge, direction, onGrey);
            EXPECT_EQ(picture.pixel(3, 3)[2], onGrey ? 128 : 0);
        }
        EXPECT_EQ(textOf(filter), QString::fromLatin1(kernel));
        EXPECT_EQ(filter.KernelSize(), 3);
    }
    cFilter filter;
    ImageBits picture = grey(8, 8, 77);
    EXPECT_EQ(errorOf([&] { filter.EdgeDetection(picture, 13, 8, true); }),
              RunTimeError::SubscriptOutOfRange);
    filter.Convolve(picture, cFilter::Uniform); // a failed search leaves nothing behind
    EXPECT_EQ(picture, grey(8, 8, 77));
}

TEST(FiltersTest, LuminanceIsAWholeNumber) {
    const struct {
        int color;
        ui::Hls expected;
    } cases[] = {{0x0000FF, {0, 120, 240}},  {0x00FF00, {80, 120, 240}}, {0xFF0000, {160, 120, 240}},
                 {0x808080, {160, 120, 0}},  {0xFFFFFF, {160, 240, 0}},  {0, {160, 0, 0}},
                 {0xFF00FF, {200, 120, 240}}};
    for (const auto &[color, expected] : cases) {
        const ui::Hls hls = ui::toHls(color);
        EXPECT_EQ(hls.hue, expected.hue) << color;
        EXPECT_EQ(hls.luminance, expected.luminance);
        EXPECT_EQ(hls.saturation, expected.saturation);
        if (color != 0x808080) // 127
            EXPECT_EQ(ui::fromHls(hls), color);
    }
    EXPECT_EQ(ui::fromHls({0, 900, 100}), 0xFFFFFF);
    EXPECT_EQ(ui::fromHls({0, -5, 100}), 0);
}

TEST(FiltersTest, FourierThereAndBack) {
    using mMath::Complex;
    const auto transformed = [](std::vector<Complex> data, bool inverse = false) {
        EXPECT_TRUE(mMath::FFT1D(int(data.size()), data, inverse));
        return data;
    };
    const auto expectNear = [](const std::vector<Complex> &data, const std::vector<Complex> &expected) {
        for (size_t i = 0; i < expected.size(); ++i)
            EXPECT_LT(std::abs(data[i] - expected[i]), 1e-9) << i;
    };
    expectNear(transformed({1, 0, 0, 0}), {1, 1, 1, 1});
    expectNear(transformed({1, 1, 1, 1}), {4, 0, 0, 0});
    expectNear(transformed({0, 1, 0, 0}), {1, {0, 1}, -1, {0, -1}});
    const std::vector<Complex> samples{3, 0.0004, 7, -2, 5, 5, {1, 2}, 9};
    expectNear(transformed(transformed(samples), true), samples);

    std::vector<Complex> six(6, 1);
    EXPECT_FALSE(mMath::FFT1D(6, six, false));
    EXPECT_EQ(six, std::vector<Complex>(6));
    EXPECT_TRUE(mMath::IsPowerOfTwo(1024));
    for (const int number : {0, 1, 6, -4})
        EXPECT_FALSE(mMath::IsPowerOfTwo(number));
    EXPECT_EQ(mMath::NumberOfBitsNeeded(1024), 10);
    EXPECT_EQ(mMath::ReverseBits(1, 3), 4);
    EXPECT_EQ(mMath::ReverseBits(6, 3), 3);
}

TEST(FiltersTest, FrequenciesAreWeakened) {
    // The second line of a picture with 5 x 4 pixels, from a plain calculation of the sums.
    const struct {
        int mode;
        int bpp;
        int function;
        bool reverse;
        QList<int> expected;
    } cases[] = {
        {cFFT::OneLine,
         4,
         cFFT::Airy,
         false,
         {201, 235, 151, 199, 190, 238, 68, 98, 199, 191, 136, 158, 64, 175, 163}},
        {cFFT::OneLine, 4, cFFT::Inverse, true, {87, 125, 0, 96, 38, 78, 0, 0, 39, 93, 0, 0, 0, 71, 2}},
        {cFFT::OneLine,
         1,
         cFFT::AirySquared,
         false,
         {162, 239, 208, 137, 193, 249, 49, 105, 160, 214, 141, 195, 122, 177, 103}},
        {cFFT::Grid,
         4,
         cFFT::Airy,
         false,
         {102, 70, 159, 110, 119, 122, 0, 44, 88, 141, 108, 65, 37, 173, 44}},
        {cFFT::Grid,
         4,
         cFFT::AirySquared,
         false,
         {101, 69, 157, 117, 126, 130, 5, 57, 102, 148, 114, 73, 35, 171, 43}},
        {cFFT::Grid, 4, cFFT::Inverse, true, {29, 0, 76, 24, 30, 38, 0, 0, 19, 55, 18, 0, 0, 91, 0}},
        {cFFT::Grid,
         1,
         cFFT::AirySquared,
         false,
         {153, 229, 196, 102, 137, 172, 79, 113, 146, 179, 84, 115, 147, 178, 82}},
    };
    for (const auto &[mode, bpp, function, reverse, expected] : cases) {
        cFFT filter;
        filter.setFFT_Mode(mode);
        filter.setBPP(bpp);
        QStringList told;
        QObject::connect(&filter, &cFFT::ProgressInit, [&](const QString &title) { told << title; });
        ImageBits picture = mixed(5, 4);
        filter.PerformFFT(picture, function, reverse);
        for (int i = 0; i < 15; ++i)
            EXPECT_NEAR(picture.line(1)[i], expected[i], 1) << mode << bpp << function << " at " << i;
        EXPECT_EQ(told.size(), bpp == 4 ? 9 : 1);
        const ImageBits before = picture;
        EXPECT_EQ(errorOf([&] { filter.PerformFFT(picture, 4, reverse); }), RunTimeError::Overflow);
        EXPECT_EQ(picture, before);
    }
}

TEST(FiltersTest, FormatsAreNamedAsRegistered) {
    const QTemporaryDir folder;
    registry::useFolder(folder.path());
    EXPECT_FALSE(MSGrphFilter().IsImportSupported());
    EXPECT_EQ(errorOf([] { MSGrphFilter().ExportFilterStr(); }), RunTimeError::SubscriptOutOfRange);
    const QString root = u"Software\\Microsoft\\Shared Tools\\Graphics Filters\\"_s;
    const auto add = [&root](const QString &kind, const QString &extensions, const QString &name) {
        const QString key = root + kind + u'\\' + extensions;
        registry::write(registry::Root::Machine, key, u"Extensions"_s, extensions);
        registry::write(registry::Root::Machine, key, u"Name"_s, name);
    };
    add(u"Import"_s, u"TIF"_s, u"TIFF filter"_s);
    add(u"Export"_s, u"gif"_s, u"GIF"_s);
    add(u"Export"_s, u"png"_s, u"PNG"_s);
    EXPECT_EQ(MSGrphFilter().ImportFilterStr(),
              u"All graphics (*.tif;*.tiff;*.jpeg)|*.tif;*.tiff;*.jpeg|TIFF filter (*.tif )|*.tif"_s);
    EXPECT_EQ(MSGrphFilter().ExportFilterStr(),
              u"Windows bitmap (*.bmp)|*.bmp|GIF (*.gif )|*.gif|PNG (*.png )|*.png"_s);
    registry::useFolder({});

    for (const auto &[file, extension] : {std::pair(u"a.gif"_s, u"gif"_s),
                                          {u"a.jpeg"_s, u"jpg"_s},
                                          {u"a.JPEG"_s, u"jpeg"_s},
                                          {u"a.BMP"_s, u"bmp"_s}})
        EXPECT_EQ(MSGrphFilter::extensionOf(file), extension);
    ui::PictureBox box;
    box.setPicture(QPixmap(4, 4));
    EXPECT_TRUE(MSGrphFilter().MsoSavePicture(folder.filePath(u"a.BMP"_s), box));
    EXPECT_FALSE(MSGrphFilter().MsoSavePicture(folder.filePath(u"a.png"_s), box));
    EXPECT_EQ(mRegistry::TrimAtNull(u"ab"_s + QChar(0) + u"c"_s), u"ab"_s);

    const auto difference = +[](int first, int second) { return first - second; };
    EXPECT_EQ(mApiByPointer::CallFunctionByPointer(quintptr(difference), 3.5, 2.5), 2);
    EXPECT_EQ(mApiByPointer::CallFunctionByPointer(0, 1), 0);
}
