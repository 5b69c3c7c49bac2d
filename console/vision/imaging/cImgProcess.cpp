/*
 * Changes the colours of a picture or moves its pixels, one effect to a method. Brightness,
 * contrast and gamma go through change, which looks up each byte in a table built once and sends
 * no signals. The other effects hand run a step that takes one column or stripe through all lines,
 * so progress follows the columns. BathRoom and ReduceColors build a second picture and put it in
 * place at the end; the others work in place. On an empty picture BlackWhite returns, while the
 * others throw.
 */
#include "console/vision/imaging/cImgProcess.h"
#include "console/vision/imaging/mHLS_RGB.h"
#include "console/vision/imaging/mMath.h"
#include "console/vision/imaging/mPalette.h"

#include <QRandomGenerator>
#include <cmath>

using namespace Qt::StringLiterals;

namespace console {
namespace {

// One number of the three bytes, and back.
int valueOf(const uchar *pixel) {
    return pixel[0] | pixel[1] << 8 | pixel[2] << 16;
}

// Bits above the lowest 24 are dropped; Negative relies on that.
void setValue(uchar *pixel, int value) {
    for (int i = 0; i < 3; ++i)
        pixel[i] = uchar(value >> 8 * i);
}

void addTo(uchar &byte, int amount) {
    byte = mMath::ClampByte(byte + amount);
}

} // namespace

// What a pixel is lighter or darker than its new colour goes on to its neighbours to the right and above.
// Those to the left have been judged already and get nothing.
void cImgProcess::BlackWhite(ImageBits &picture) {
    if (picture.isEmpty())
        return;
    // Taken before GrayScale, so that the time at the end includes it. GrayScale sends a round of
    // signals of its own first.
    const qint64 start = clockwork::tickCount();
    GrayScale(picture);
    const int lines = picture.height();
    const int lastByte = 3 * picture.wholePixels() - 3;
    // The element behind the last line catches what the top line passes on upwards; it is not
    // judged.
    std::vector<uchar> column(size_t(lines) + 1), next(size_t(lines) + 1);
    const auto read = [&picture, lines](int x, std::vector<uchar> &to) {
        for (int y = 0; y < lines; ++y)
            to[size_t(y)] = picture.line(y)[x];
    };
    read(0, next);
    run(
        allPixels(picture, 15),
        [&](int x) {
            // The column read ahead has already received its share from the left, so it is swapped
            // in and not read again. At the last column next keeps old values that are no longer
            // used.
            std::swap(column, next);
            if (x < lastByte)
                read(x + 3, next);
            for (int y = 0; y < lines; ++y) {
                const int grey = column[size_t(y)];
                const bool isWhite = grey > 128;
                // Grey 100 turns black and passes on 43 to the right, 6 to the right and up, and
                // 31 up. Grey 200 turns white, and its -73 gives -31, -4 and -22. Black from 16
                // down passes on nothing.
                const int error = isWhite ? 127 - grey : grey > 16 ? grey : 0;
                std::fill_n(picture.line(y) + x, 3, isWhite ? 255 : 0);
                addTo(next[size_t(y)], error * 7 / 16);
                addTo(next[size_t(y) + 1], error / 16);
                if (x > 0)
                    addTo(column[size_t(y) + 1], error * 5 / 16);
            }
        },
        [] {}, start);
}

// Blue and red have changed places in the usual weights; stored thresholds count on it.
void cImgProcess::GrayScale(ImageBits &picture) {
    demandPicture(picture);
    run({(picture.lineBytes() - 1) / 3, 0, picture.wholePixels() - 1, 1, 15}, [&picture](int x) {
        for (int y = 0; y < picture.height(); ++y) {
            uchar *pixel = picture.pixel(x, y);
            // The weights add up to 1000, so a pixel that is grey already keeps its value.
            const int sum = 222 * pixel[0] + 707 * pixel[1] + 71 * pixel[2];
            // Halves go to the even neighbour.
            const int whole = sum / 1000, rest = sum % 1000;
            std::fill_n(pixel, 3, uchar(whole + (rest > 500 || (rest == 500 && whole % 2 == 1))));
        }
    });
}

void cImgProcess::Colourise(ImageBits &picture, float hue) {
    demandPicture(picture);
    run(allPixels(picture, 15), [&picture, hue](int x) {
        for (int y = 0; y < picture.height(); ++y) {
            uchar *pixel = picture.line(y) + x;
            mHLS_RGB::Hls color = mHLS_RGB::RGBToHLS({pixel[2], pixel[1], pixel[0]});
            // Without saturation a pixel would stay grey under any hue.
            if (color.hue == 0)
                color.saturation = 0.5;
            const mHLS_RGB::Rgb result = mHLS_RGB::HLSToRGB({hue, color.lightness, color.saturation});
            pixel[2] = mMath::ToByte(result.red);
            pixel[1] = mMath::ToByte(result.green);
            pixel[0] = mMath::ToByte(result.blue);
        }
    });
}

template <typename Formula>
cImgProcess::Strengths cImgProcess::strengths(Formula formula) {
    Strengths table;
    for (int amount = 0; amount <= 100; ++amount) {
        for (int byte = 0; byte <= 255; ++byte)
            table[size_t(amount)][size_t(byte)] = mMath::ClampByte(mMath::ToLong(formula(amount, byte)));
    }
    return table;
}

void cImgProcess::change(ImageBits &picture, const Strengths &table, int amount, int channel) {
    demandPicture(picture);
    if (amount < 0 || amount > 100 || channel > 3)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    const auto &bytes = table[size_t(amount)];
    // Channel 1 is red in byte 2, channel 2 green in byte 1 and channel 3 blue in byte 0; 0 takes
    // all bytes.
    const int first = channel == 0 ? 0 : 3 - channel, step = channel == 0 ? 1 : 3;
    for (int y = 0; y < picture.height(); ++y) {
        uchar *line = picture.line(y);
        for (int x = first; x < picture.lineBytes(); x += step)
            line[x] = bytes[line[x]];
    }
}

void cImgProcess::ChangeBrightness(ImageBits &picture, int amount, int channel) {
    // 50 changes nothing, 0 takes away 127 and 100 adds 127.
    static const Strengths table =
        strengths([](int strength, int byte) { return strength * 127 / 50.0 + byte - 127; });
    change(picture, table, amount, channel);
}

void cImgProcess::ChangeContrast(ImageBits &picture, int amount, int channel) {
    // 127 stays put and a strength of 50 changes nothing. At 100 the distance from 127 grows 51
    // times: 130 gives 280, cut to 255. Subtracting from 101 keeps the divisor at 1 or more.
    static const Strengths table = strengths([](int strength, int byte) {
        return (byte - 127) * (strength - 50) / double(101 - strength) + byte;
    });
    change(picture, table, amount, channel);
}

void cImgProcess::ChangeGamma(ImageBits &picture, int amount, int channel) {
    static const Strengths table = strengths([](int strength, int byte) {
        // The exponent falls from 10 at strength 0 over 1 at 50 to 0.1 at 100, where 64 becomes
        // 222. The bytes 0 and 255 stay at any strength.
        const auto gamma = float(std::pow(10, (50 - strength) / 50.0));
        return std::pow(byte / 255.0, gamma) * 255;
    });
    change(picture, table, amount, channel);
}

// Stripes of four pixels, each moved by another distance from 16 pixels to the left to 12 to the right.
void cImgProcess::BathRoom(ImageBits &picture) {
    demandPicture(picture);
    constexpr int edge = 48, stripe = 12;
    const int lastByte = picture.lineBytes() - 1;
    ImageBits out = picture;
    run(
        {lastByte, edge, lastByte - edge, stripe, 45},
        [&](int x) {
            // As x is a multiple of 12, x % 96 - 48 runs from -48 to 36 bytes: the stripe at 84
            // comes from 120, the one at 96 from 48. The edge of 48 bytes on both sides keeps the
            // reading inside the line.
            for (int y = 0; y < picture.height(); ++y)
                std::copy_n(picture.line(y) + x + x % 96 - edge, stripe, out.line(y) + x);
        },
        [&] { picture = std::move(out); });
}

void cImgProcess::AddNoise(ImageBits &picture, int percent) {
    demandPicture(picture);
    const int range = int(qint64(percent) * 128 / 100);
    QRandomGenerator &random = *QRandomGenerator::global();
    run(allPixels(picture, 45), [&](int x) {
        for (int y = 0; y < picture.height(); ++y) {
            if (random.generateDouble() * 100 <= percent)
                continue;
            // Half the range goes each way: 50 percent makes a range of 64, so a byte moves by -32
            // to 32. Each byte has its own draw, which tints grey pixels.
            for (uchar *byte = picture.line(y) + x, *end = byte + 3; byte < end; ++byte)
                *byte = mMath::ClampByte(mMath::ToLong(random.generateDouble() * range + *byte - range / 2));
        }
    });
}

void cImgProcess::Fade(ImageBits &picture, int amount) {
    demandPicture(picture);
    const int lastByte = picture.lineBytes() - 1;
    run({lastByte, 0, lastByte, 1, 45}, [&](int x) {
        for (int y = 0; y < picture.height(); ++y) {
            uchar &byte = picture.line(y)[x];
            // An amount of 51 turns 200 into 200 * 204 / 255 = 160. Negative amounts brighten, up
            // to 255.
            byte = mMath::ToByte(int(std::min<qint64>(byte * (255 - qint64(amount)) / 255, 255)));
        }
    });
}

// In each pair of lines the larger value sinks.
void cImgProcess::Melt(ImageBits &picture) {
    demandPicture(picture);
    run(allPixels(picture, 45), [&picture](int x) {
        // The pairs are fixed, 0 with 1 and 2 with 3, so a second call changes nothing more. A
        // last line without a partner stays.
        for (int y = 0; y + 1 < picture.height(); y += 2) {
            uchar *lower = picture.line(y) + x, *upper = picture.line(y + 1) + x;
            if (valueOf(upper) > valueOf(lower))
                std::swap_ranges(lower, lower + 3, upper);
        }
    });
}

void cImgProcess::Negative(ImageBits &picture) {
    demandPicture(picture);
    run(allPixels(picture, 45), [&picture](int x) {
        for (int y = 0; y < picture.height(); ++y)
            setValue(picture.line(y) + x, ~valueOf(picture.line(y) + x));
    });
}

// Each pixel against the one two to the right and two up, on mid-grey.
void cImgProcess::Relief(ImageBits &picture) {
    demandPicture(picture);
    constexpr int grey = 0x808080, white = 0xFFFFFF;
    Pass pass = allPixels(picture, 45);
    // Keeps the partner at x + 6 inside the line.
    pass.last -= 6;
    run(pass, [&](int x) {
        for (int y = 0; y + 2 < picture.height(); ++y) {
            uchar *pixel = picture.line(y) + x;
            // The partner comes later in both loops, so it still has its old value although the
            // picture changes in place. The two are subtracted as 24-bit numbers, so bytes borrow
            // from each other. Equal pixels give 0x808080.
            const int difference = valueOf(pixel) - valueOf(picture.line(y + 2) + x + 6);
            setValue(pixel, std::clamp(difference + grey, 0, white));
        }
    });
}

void cImgProcess::ReduceColors(ImageBits &picture, bool diffuseError) {
    demandPicture(picture);
    const int lastByte = picture.lineBytes() - 1, lastLine = picture.height() - 1;
    ImageBits out(picture.width(), picture.height());
    // Errors are added to picture itself, which serves as working space until out replaces it. An
    // error of -28 with weight 7 takes away 12.
    const auto spread = [&picture](int x, int y, const std::array<int, 3> &errors, int weight) {
        for (size_t i = 0; i < 3; ++i)
            addTo(picture.line(y)[size_t(x) + i], errors[i] * weight / 16);
    };
    const auto reduce = [&](int x, int y) {
        const uchar *from = picture.line(y) + x;
        uchar *to = out.line(y) + x;
        // NearestPaletteIndex counts from 1, the table from 0.
        const auto &color =
            mPalette::PaletteTable[size_t(mPalette::NearestPaletteIndex(from[2], from[1], from[0]) - 1)];
        to[2] = uchar(color.red);
        to[1] = uchar(color.green);
        to[0] = uchar(color.blue);
        const std::array errors{from[0] - to[0], from[1] - to[1], from[2] - to[2]};
        // The last two pixels of a line and the whole top line pass on nothing, so the places
        // written below exist.
        if (!diffuseError || std::abs(errors[0]) + std::abs(errors[1]) + std::abs(errors[2]) <= 3 ||
            x >= lastByte - 6 || y >= lastLine)
            return;
        spread(x + 3, y, errors, 7);
        if (x - 3 > 0)
            spread(x - 3, y + 1, errors, 2);
        if (x > 0)
            spread(x, y + 1, errors, 4);
        if (x + 3 < lastByte - 3)
            spread(x + 3, y + 1, errors, 1);
    };
    run(
        allPixels(picture, 1),
        [&](int x) {
            for (int y = 0; y <= lastLine; ++y)
                reduce(x, y);
        },
        [&] { picture = std::move(out); });
}

} // namespace console
