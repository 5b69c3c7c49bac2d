/*
 * Writes a small film byte by byte, plays it in a picture box and reads the colour in the middle
 * to tell where playback stands. The film is built from the inside out: pictures become chunks,
 * chunks become lists, and the lists make up the file. The player works on its own time, so the
 * test waits for a colour or for the failure signal, each with a limit.
 */
#include "platform/ui/VideoPlayer.h"

#include "tests/support/ui/Hand.h"

#include <QBuffer>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Copies the bytes as they lie in memory. The file format wants the lowest byte first, so this
// fits little-endian machines.
QByteArray number(quint32 value) {
    return QByteArray(reinterpret_cast<const char *>(&value), sizeof value);
}
// The size counts the content alone. Content of odd length gets a zero byte after it, because
// chunks start at even positions: 5 bytes are stored as 6 but recorded as 5.
QByteArray chunk(const QByteArray &name, QByteArray content) {
    const QByteArray size = number(quint32(content.size()));
    return name + size + content + QByteArray(content.size() % 2, '\0');
}
QByteArray list(const QByteArray &kind, const QByteArray &content) {
    return chunk("LIST", kind + content);
}

// Pictures of one colour, four a second, as a film of pictures.
QByteArray film(const QList<QColor> &colors) {
    constexpr quint32 width = 64, height = 48, rate = 4;
    const quint32 count = quint32(colors.size());
    QByteArray frames;
    for (const QColor &color : colors) {
        QImage image(width, height, QImage::Format_RGB32);
        image.fill(color);
        QBuffer jpeg;
        jpeg.open(QIODevice::WriteOnly);
        image.save(&jpeg, "JPG", 95);
        frames += chunk("00dc", jpeg.data());
    }
    const QByteArray none = number(0);
    // The first value is the time of one picture in microseconds: 1,000,000 / 4 = 250,000. The
    // fields have fixed places, so the unused ones must be written as zeros.
    const QByteArray main = number(1'000'000 / rate) + none + none + none + number(count) + none + number(1) +
                            none + number(width) + number(height) + none + none + none + none;
    const QByteArray stream = "vidsMJPG" + none + none + none + number(1) + number(rate) + none +
                              number(count) + none + number(~0U) + none + none + none;
    // Two 16-bit fields share one number here: 1 plane in the lower half and 24 bits per pixel in
    // the upper.
    const QByteArray format = number(40) + number(width) + number(height) + number(1 | 24 << 16) + "MJPG" +
                              number(width * height * 3) + none + none + none + none;
    return chunk("RIFF", "AVI " +
                             list("hdrl", chunk("avih", main) +
                                              list("strl", chunk("strh", stream) + chunk("strf", format))) +
                             list("movi", frames));
}

} // namespace

TEST(VideoPlayerTest, PlaysFromWhereTheStateIs) {
    QTemporaryDir folder;
    QFile file(folder.filePath(u"run.avi"_s));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // At four a second this is 4 seconds of red and then 4 of blue. Starting at 5 means picture
    // 20, a blue one, with 3 seconds left. Red can then appear only when the film starts over.
    file.write(film(QList<QColor>(16, Qt::red) + QList<QColor>(16, Qt::blue)));
    file.close();
    ui::PictureBox place;
    place.resize(400, 300);
    ui::VideoPlayer player(&place);
    QSignalSpy failed(&player, &ui::VideoPlayer::failed);
    const auto color = [&] { return ui::toQColor(place.pixel(200, 150)); };
    player.play(file.fileName(), 5);
    // White is the empty box before the first picture. A failure ends the wait as well, so the
    // next check can report it without waiting for the limit.
    ASSERT_TRUE(hand::waitUntil([&] { return color() != QColor(Qt::white) || !failed.isEmpty(); }, 15'000));
    EXPECT_TRUE(failed.isEmpty());
    EXPECT_GT(color().blue(), 200) << "it began at the beginning";
    EXPECT_TRUE(hand::waitUntil([&] { return color().red() > 200 && color().blue() < 60; }, 15'000))
        << "it does not begin again";

    player.play(folder.filePath(u"none.avi"_s), 0);
    EXPECT_TRUE(hand::waitUntil([&] { return !failed.isEmpty(); }, 15'000));
}
