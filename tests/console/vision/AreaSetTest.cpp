// Detection areas: the list, the mouse, and what they find in a picture.
#include "console/vision/imaging/mGDI.h"
#include "tests/console/vision/testPictures.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace console;

namespace {

// All three cover the same rectangle, given from its far corner to its near one: 300 / 400 and 225
// / 300 are 0.75, 100 / 400 and 75 / 300 are 0.25. The last two ids differ only in case, so a
// comparison that ignores case would pick the wrong area.
AreaSet threeAreas() {
    AreaSet areas;
    for (const QString &id : {u"20240301080000AAB"_s, u"it's 2"_s, u"IT'S 2"_s})
        modGraphWin::AddArea(areas, {.Id = id, .x1 = 300, .y1 = 225, .x2 = 100, .y2 = 75}, QSize(400, 300));
    return areas;
}

// White, with these pixels black. Places count from the top left.
ImageBits picture(int width, int height, const QList<QPoint> &dark) {
    // The reference is made from the shared picture, so that is filled first and emptied at the
    // end, to leave nothing for the next test.
    SharedImageBits = ImageBits(width, height);
    std::ranges::fill(SharedImageBits.bytes(), 255);
    for (const QPoint at : dark)
        std::fill_n(SharedImageBits.pixel(at.x(), height - 1 - at.y()), 3, 0);
    ImageBits reference;
    mGDI::SizeLikeSharedImage(reference);
    mGDI::CopyFirstChannel(reference, width, height);
    SharedImageBits = {};
    return reference;
}

} // namespace

TEST(AreaSetTest, KeepsFractionsInOrderAndFindsWhatIsSelected) {
    AreaSet areas = threeAreas();
    const DetectionArea &first = areas[0];
    EXPECT_EQ(QList({first.x1, first.y1, first.x2, first.y2}), QList({0.25, 0.25, 0.75, 0.75}));
    EXPECT_EQ(modGraphWin::SelectedAreaIndex(areas), -1);
    modGraphWin::SelectArea(areas, u"IT'S 2"_s);
    EXPECT_EQ(modGraphWin::SelectedAreaIndex(areas), 2);
    // The selection belongs to the area and not to its place, so index 2 becomes 1 when the one
    // before it goes. Removing an unknown id changes nothing.
    modGraphWin::RemoveArea(areas, u"it's 2"_s);
    modGraphWin::RemoveArea(areas, u"none"_s);
    ASSERT_EQ(areas.size(), 2);
    EXPECT_EQ(modGraphWin::SelectedAreaIndex(areas), 1);
    modGraphWin::SelectArea(areas, u"none"_s);
    EXPECT_EQ(modGraphWin::SelectedAreaIndex(areas), -1);

    // The height of 0 has to fail before the area is added, so the list still has two entries.
    EXPECT_EQ(errorOf([&] { modGraphWin::AddArea(areas, {.x2 = 5}, QSize(400, 0)); }),
              RunTimeError::DivisionByZero);
    EXPECT_EQ(areas.size(), 2);
    // Without a size the numbers are fractions already. They are not scaled, but the corners are
    // still put in order.
    modGraphWin::AddArea(areas, {.x1 = 0.5, .y1 = 0.0004, .x2 = 0.1, .y2 = 0.0002});
    EXPECT_EQ(areas[2].x1, 0.1);
    EXPECT_EQ(areas[2].y1, 0.0002);
    modGraphWin::ClearAreas(areas);
    EXPECT_EQ(modGraphWin::SelectedAreaIndex(areas), -1);
}

TEST(AreaSetTest, ThePointFindsTheFirstRectangleWithoutItsFarEdges) {
    AreaSet areas = threeAreas();
    // This type is passed over by the search and by the drawing, so although it comes first, the
    // second area is the one found.
    areas[0].ObjType = 1;
    ui::PictureBox box;
    box.resize(400, 300);
    const QString none;
    // The rectangle runs from 100 to 300 and from 75 to 225. The near edges belong to it and the
    // far ones don't: 299, 224 is the last point inside.
    for (const auto &[at, id] : {std::pair(QPoint(100, 75), areas[1].Id),
                                 {QPoint(299, 224), areas[1].Id},
                                 {QPoint(99, 75), none},
                                 {QPoint(300, 100), none},
                                 {QPoint(150, 225), none}})
        EXPECT_EQ(modGraphWin::AreaAtPoint(areas, box, at.x(), at.y()), id) << at.x() << ", " << at.y();

    // The box stays white, as the only area given is of the type that isn't drawn.
    modGraphWin::DrawAreas({areas[0]}, box);
    EXPECT_EQ(box.pixel(100, 100), 0xFFFFFF);
    modGraphWin::DrawAreas(areas, box);
    // The frame does include the far edges, where the search above finds nothing.
    for (const QPoint edge : {QPoint(100, 100), QPoint(300, 100), QPoint(200, 75), QPoint(200, 225)})
        EXPECT_EQ(box.pixel(edge.x(), edge.y()), 0xFF0000);
    areas[2].Selected = true;
    modGraphWin::DrawAreas(areas, box);
    EXPECT_EQ(box.pixel(100, 100), 0x4D4DFF);
    // Drawing clears the box first, so an empty list removes the old frames.
    modGraphWin::DrawAreas({}, box);
    EXPECT_EQ(box.pixel(100, 100), 0xFFFFFF);
}

TEST(AreaSetTest, TheValueIsTheSumOfTheDarkPlaces) {
    const AreaSet whole{{.x2 = 1, .y2 = 1}};
    const auto valueIn = [](const AreaSet &areas, int width, int height, const QList<QPoint> &dark) {
        return mGDI::AreaValue(areas, 0, picture(width, height, dark), width, height);
    };
    // A dark pixel counts as column * height + line from the top: 10 * 240 + 20 = 2420. A dark
    // place further right therefore weighs more.
    EXPECT_EQ(valueIn(whole, 320, 240, {{10, 20}}), 2420);
    // The first column adds only its line, 3, and the last pixel of the picture still counts.
    EXPECT_EQ(valueIn(whole, 320, 240, {{10, 20}, {0, 3}, {319, 239}}), 2420 + 3 + 319 * 240 + 239);
    for (const int narrow : {1, 2, 3, 5, 7}) // lines with and without bytes that fill them up
        EXPECT_EQ(valueIn(whole, narrow, 10, {{narrow - 1, 4}}), (narrow - 1) * 10 + 4) << narrow;
    // From column 12.5, which is 12, to 36.5, which is 36.
    const AreaSet part{{.x1 = 0.125, .x2 = 0.375, .y2 = 0.5}};
    // Lines end in the same way: 0.5 * 10 - 1 = 4 is the last one, so 12, 5 is left out. What
    // counts is 12, 4 with 124 and 36, 0 with 360.
    EXPECT_EQ(valueIn(part, 100, 10, {{11, 1}, {12, 4}, {36, 0}, {37, 0}, {12, 5}}), 12 * 10 + 4 + 360);
    // The first column would be 50 and the last 49, so the range is empty and the sum 0.
    EXPECT_EQ(valueIn({{.x1 = 0.5, .x2 = 0.5, .y2 = 1}}, 100, 10, {{49, 5}, {50, 5}}), 0);

    const ImageBits reference = picture(100, 10, {});
    // Each one leaves the picture on a different side, and has to be refused before a byte outside
    // the buffer is read.
    for (const DetectionArea &outside : {DetectionArea{.x1 = -0.1, .x2 = 1, .y2 = 1},
                                         {.x2 = 1.1, .y2 = 1},
                                         {.y1 = -0.2, .x2 = 1, .y2 = 1},
                                         {.x2 = 1, .y2 = 1.2}})
        EXPECT_EQ(errorOf([&] { mGDI::AreaValue({outside}, 0, reference, 100, 10); }),
                  RunTimeError::SubscriptOutOfRange);
    // The size passed in is checked against the picture too: 200 columns don't fit into one of
    // 100.
    EXPECT_EQ(errorOf([&] { mGDI::AreaValue(whole, 0, reference, 200, 10); }),
              RunTimeError::SubscriptOutOfRange);
    EXPECT_EQ(errorOf([&] { mGDI::AreaValue(whole, 0, {}, 100, 10); }), RunTimeError::SubscriptOutOfRange);
}

TEST(AreaSetTest, RequiredAreasHoldStrictlyAndOthersAtTheThreshold) {
    // The one dark pixel gives 0 * 100 + 50 = 50 for the left half.
    const ImageBits reference = picture(100, 100, {{0, 50}}); // left half 50, right half 0
    // isBelow asks for a value under the threshold, otherwise it has to be over it.
    const auto area = [](bool isRight, bool isBelow, double threshold, bool isRequired) {
        return DetectionArea{.x1 = isRight ? 0.5 : 0,
                             .x2 = isRight ? 1 : 0.5,
                             .y2 = 1,
                             .LowGreat = isBelow,
                             .Threshold = threshold,
                             .AndOr = isRequired};
    };
    // A required area needs a true difference: 0 below 0 fails, 0 below 0.0004 holds, 50 above 50
    // fails. Another one is content with equality. A required area that fails ends the search
    // without a pulse, and another that holds ends it with one. If neither happens, a required
    // area that held is enough, as in the last case. No areas give no pulse.
    const struct {
        AreaSet areas;
        bool pulse;
    } cases[] = {
        {{}, false},
        {{area(true, true, 1, true)}, true},
        {{area(true, true, 0, true)}, false},
        {{area(true, true, 0.0004, true)}, true},
        {{area(true, true, 0, false)}, true},
        {{area(false, false, 50, true)}, false},
        {{area(false, false, 49.9, true)}, true},
        {{area(false, false, 50, false)}, true},
        {{area(false, false, 51, false)}, false},
        // The first that decides ends the search.
        {{area(false, false, 50, false), area(true, true, 0, true)}, true},
        {{area(true, true, 0, true), area(false, false, 50, false)}, false},
        {{area(true, true, 1, true), area(false, false, 51, false)}, true},
    };
    for (const auto &[areas, pulse] : cases)
        EXPECT_EQ(mGDI::EvaluateAreas(areas, reference, 100, 100), pulse) << &areas - &cases[0].areas;
}
