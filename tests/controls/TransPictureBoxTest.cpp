#include "controls/button/TransPictureBox.h"
#include "platform/RunTimeError.h"

#include <QPainter>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Magenta, with a green square in the middle.
QPixmap picture() {
    QPixmap picture(10, 10);
    picture.fill(Qt::magenta);
    QPainter(&picture).fillRect(3, 3, 4, 4, Qt::green);
    return picture;
}

} // namespace

TEST(TransPictureBox, IsThereOnlyWhereThePictureIs) {
    struct Case {
        int style;
        QSize size;
        QPoint solid, open;
    };
    const Case cases[] = {
        {TransPictureBox::Natural, {10, 10}, {5, 5}, {1, 1}},
        {TransPictureBox::Repeat, {25, 25}, {24, 15}, {21, 21}},
        {TransPictureBox::Stretch, {25, 25}, {12, 12}, {2, 2}},
    };
    for (const Case &c : cases) {
        QWidget window;
        TransPictureBox box(&window);
        box.resize(25, 25);
        box.setStyle(c.style);
        box.setPictureFile(picture());
        EXPECT_EQ(box.size(), c.size) << c.style;
        EXPECT_EQ(box.transparentColor(), 0xFF00FF);
        EXPECT_TRUE(box.mask().contains(c.solid)) << c.style;
        EXPECT_FALSE(box.mask().contains(c.open)) << c.style;
        box.setPictureFile({});
        EXPECT_TRUE(box.mask().isEmpty());
        EXPECT_EQ(window.childAt(5, 5), nullptr) << "the window behind gets the presses";
        EXPECT_EQ(box.transparentColor(), 0);
    }
}

TEST(TransPictureBox, RefusesAnUnknownStyle) {
    TransPictureBox box;
    try {
        box.setStyle(3);
        FAIL() << "no error";
    } catch (const RunTimeError &error) {
        EXPECT_EQ(error.number(), 380);
    }
    EXPECT_EQ(box.style(), TransPictureBox::Repeat);
}

TEST(TransPictureBox, KeepsItsSizeThroughSavingAndWithoutEntries) {
    TransPictureBox box, copy;
    box.resize(40, 30);
    QVariantMap entries;
    for (const auto &[name, value] : box.savedProperties())
        entries.insert(name, value);
    copy.readProperties(entries);
    EXPECT_EQ(copy.size(), QSize(40, 30));
    copy.readProperties({});
    EXPECT_EQ(copy.size(), QSize(40, 30));
}
