// What moves pixels: lenses, turns, sizes and blocks.
#include "console/vision/imaging/cImgProcess.h"
#include "console/vision/imaging/mGDI.h"
#include "console/vision/imaging/mMath.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace console {

void cImgProcess::Pixelize(ImageBits &picture, int size) {
    demandPicture(picture);
    if (size == 0)
        size = 3;
    const int lastColumn = (picture.lineBytes() - 1) / 3 - size, lastLine = picture.height() - 1 - size;
    if (size < 0)
        return;
    const auto fill = [&](int left, int bottom) {
        // The colour is that of the block's last column.
        std::array<int, 3> sums{};
        for (int y = bottom; y < bottom + size; ++y) {
            for (size_t i = 0; i < 3; ++i)
                sums[i] += picture.pixel(left + size - 1, y)[i];
        }
        for (int y = bottom; y < bottom + size; ++y) {
            for (int x = left; x < left + size; ++x) {
                for (size_t i = 0; i < 3; ++i)
                    picture.pixel(x, y)[i] = uchar(mMath::ToLong(double(sums[i]) / size));
            }
        }
    };
    run({lastColumn, 0, lastColumn, size, 45}, [&](int x) {
        for (int y = 0; y <= lastLine; y += size)
            fill(x, y);
    });
}

template <typename Lens>
void cImgProcess::warp(ImageBits &picture, float radius, int background, Lens lens) {
    const int columns = (picture.lineBytes() - 1) / 3, lastLine = picture.height() - 1;
    const double middleX = columns / 2.0, middleY = lastLine / 2.0;
    if (background < 0)
        background = mGDI::TranslateColor(background);
    ImageBits out(picture.width(), picture.height());
    const auto draw = [&](int x, int y) {
        uchar *to = out.pixel(x, y);
        const int dx = mMath::ToLong(middleX - x), dy = mMath::ToLong(middleY - y);
        const auto distance = float(std::sqrt(double(dx * dx + dy * dy)));
        if (!(distance < radius)) {
            for (int i = 0; i < 3; ++i)
                to[i] = uchar(background >> 8 * i);
            return;
        }
        const auto [sourceDistance, angle] = lens(distance, float(mMath::PolarAngle(dy, dx)));
        const int sourceX = mMath::ToLong(middleX - double(sourceDistance) * std::cos(double(angle)));
        const int sourceY = mMath::ToLong(middleY - double(sourceDistance) * std::sin(double(angle)));
        std::copy_n(picture.pixel(std::clamp(sourceX, 0, picture.wholePixels() - 1),
                                  std::clamp(sourceY, 0, lastLine)),
                    3, to);
    };
    run(
        {columns, 0, picture.wholePixels() - 1, 1, 15},
        [&](int x) {
            for (int y = 0; y <= lastLine; ++y)
                draw(x, y);
        },
        [&] { picture = std::move(out); });
}

// Half the diagonal.
static double wholeRadius(const ImageBits &picture) {
    return std::hypot((picture.lineBytes() - 1) / 3, picture.height() - 1) / 2;
}

void cImgProcess::Caricature(ImageBits &picture, int radius, int background) {
    demandPicture(picture);
    const auto reach = float(radius == 0 ? mMath::ToLong(wholeRadius(picture)) : radius);
    warp(picture, reach, background, [reach](float distance, float angle) {
        return std::pair(float(std::sqrt(double(distance) * double(reach))), angle);
    });
}

void cImgProcess::FishEye(ImageBits &picture, int radius, int background) {
    demandPicture(picture);
    const auto reach = float(radius == 0 ? mMath::ToLong(wholeRadius(picture)) : radius);
    warp(picture, reach, background,
         [reach](float distance, float angle) { return std::pair(distance * distance / reach, angle); });
}

void cImgProcess::Swirle(ImageBits &picture, float twist, float radius, int background) {
    demandPicture(picture);
    const float turn = twist == 0 ? 100 : twist;
    warp(picture, radius == 0 ? float(wholeRadius(picture)) : radius, background,
         [turn](float distance, float angle) { return std::pair(distance, angle + distance / turn); });
}

void cImgProcess::Flip(ImageBits &picture, int direction) {
    demandPicture(picture);
    if (direction == FlipVertical) {
        for (int lower = 0, upper = picture.height() - 1; lower < upper; ++lower, --upper)
            std::swap_ranges(picture.line(lower), picture.line(lower) + picture.lineBytes(),
                             picture.line(upper));
        return;
    }
    for (int y = 0; y < picture.height(); ++y) {
        for (int left = 0, right = picture.width() - 1; left < right; ++left, --right)
            std::swap_ranges(picture.pixel(left, y), picture.pixel(left, y) + 3, picture.pixel(right, y));
    }
}

void cImgProcess::Rotate(ImageBits &picture, int direction) {
    demandPicture(picture);
    const int width = picture.width(), height = picture.height();
    ImageBits out(height, width);
    const auto finish = [&] { picture = std::move(out); };
    if (direction == CounterClockwise) {
        run(
            {height, 0, height - 1, 1, 15},
            [&](int y) {
                for (int x = 0; x < width; ++x)
                    std::copy_n(picture.pixel(x, y), 3, out.pixel(height - 1 - y, x));
            },
            finish);
        return;
    }
    run(
        {width, 0, width - 1, 1, 15},
        [&](int line) {
            for (int x = 0; x < height; ++x)
                std::copy_n(picture.pixel(width - 1 - line, x), 3, out.pixel(x, line));
        },
        finish);
}

void cImgProcess::Resample(ImageBits &picture, int width, int height) {
    demandPicture(picture);
    if (width == 0 || height == 0)
        throw RunTimeError(RunTimeError::DivisionByZero, u"Division by zero"_s);
    if (picture.height() < 2)
        throw RunTimeError(RunTimeError::SubscriptOutOfRange, u"Subscript out of range"_s);
    ImageBits out(width, height);
    const auto scaleX = float((picture.lineBytes() - 1) / 3.0 / width);
    const auto scaleY = float(double(picture.height() - 1) / height);
    const int lastColumn = picture.wholePixels() - 1;
    const auto mixed = [](double weight, int first, int second) {
        return mMath::ToLong((1 - weight) * first + weight * second);
    };
    const auto mixLine = [&](int y) {
        const double fromY = double(scaleY) * y;
        const int lower = std::min(int(fromY), picture.height() - 2);
        for (int x = 0; x < width; ++x) {
            const double fromX = double(scaleX) * x;
            const int left = std::min(int(fromX), lastColumn), right = std::min(left + 1, lastColumn);
            for (int i = 0; i < 3; ++i) {
                const auto atLine = [&](int column) {
                    return mixed(fromY - lower, picture.pixel(column, lower)[i],
                                 picture.pixel(column, lower + 1)[i]);
                };
                out.pixel(x, y)[i] = mMath::ClampByte(mixed(fromX - int(fromX), atLine(left), atLine(right)));
            }
        }
    };
    run({height, 0, height - 1, 1, 15}, mixLine, [&] { picture = std::move(out); });
}

} // namespace console
