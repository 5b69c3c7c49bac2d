// The pixels of a picture as a bitmap holds them: lines from the bottom upwards, in each of them blue, green
// and red of one pixel after the other, and up to three bytes that fill the line up to a multiple of 4.
#pragma once
#include <QImage>
#include <vector>

namespace console {

class ImageBits {
public:
    ImageBits() = default;
    // All bytes are 0. Throws for a size that no picture has.
    ImageBits(int width, int height);
    explicit ImageBits(const QImage &picture);

    QImage toImage() const;

    bool isEmpty() const { return m_bytes.empty(); }
    int width() const { return m_width; } // in pixels
    int height() const { return m_height; }
    int lineBytes() const { return m_lineBytes; }
    // Most operations work on these: all pixels that lie wholly inside a line. With a width of 3, 7, 11 ...
    // the bytes that fill up the line look like one more.
    int wholePixels() const { return m_lineBytes / 3; }

    uchar *line(int y) { return m_bytes.data() + size_t(y) * size_t(m_lineBytes); }
    const uchar *line(int y) const { return m_bytes.data() + size_t(y) * size_t(m_lineBytes); }
    uchar *pixel(int x, int y) { return line(y) + 3 * x; }
    const uchar *pixel(int x, int y) const { return line(y) + 3 * x; }
    // Line after line.
    std::vector<uchar> &bytes() { return m_bytes; }
    const std::vector<uchar> &bytes() const { return m_bytes; }

    bool operator==(const ImageBits &) const = default;

private:
    std::vector<uchar> m_bytes;
    int m_width = 0;
    int m_height = 0;
    int m_lineBytes = 0;
};

} // namespace console
