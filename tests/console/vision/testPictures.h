// Small pictures whose bytes are known.
#pragma once
#include "console/vision/imaging/ImageBits.h"
#include "platform/RunTimeError.h"

#include <QList>
#include <functional>

using Pixel = QList<int>; // blue, green, red

// All pixels the same.
inline console::ImageBits plain(int width, int height, const Pixel &color) {
    console::ImageBits picture(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            std::ranges::copy(color, picture.pixel(x, y));
    }
    return picture;
}

inline console::ImageBits grey(int width, int height, int value) {
    return plain(width, height, {value, value, value});
}

// Bytes without any order.
inline console::ImageBits mixed(int width, int height) {
    console::ImageBits picture(width, height);
    for (int y = 0, i = 0; y < height; ++y) {
        for (int byte = 0; byte < 3 * width; ++byte, ++i)
            picture.line(y)[byte] = uchar(i * i * 7 + i * 13 + i / 5);
    }
    return picture;
}

// The number of the run-time error that it throws, 0 without one.
inline int errorOf(const std::function<void()> &action) {
    try {
        action();
    } catch (const RunTimeError &error) {
        return error.number();
    }
    return 0;
}
