/*
 * Loads plans of an area into an AreaPicture and checks the result by the colour of a pixel and by
 * the object found at a point. The fixture's boxes measure 400 by 300, which turns the fractions
 * in Coords into the pixels that the tests ask for.
 */
#include "app/AreaPicture.h"

#include "core/common/modCommon.h"
#include "data/machine/Mach.h"
#include "tests/support/LocalFolder.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class AreaPictureTest : public testing::Test {
protected:
    AreaPictureTest() {
        for (int kind = 0; kind < 4; ++kind) {
            boxes[kind].resize(400, 300);
            pictures.insert(kind, &boxes[kind]);
        }
    }
    // Members are built in this order and destroyed in reverse: the picture comes last because it
    // takes the boxes and the timer.
    const LocalFolder folder;
    ui::PictureBox boxes[4], video;
    ui::ControlArray<ui::PictureBox> pictures;
    ui::Timer timer{&video, u"tmrVideo"_s, 1000, false};
    AreaPicture picture{pictures, &video, &timer};
};

TEST_F(AreaPictureTest, FramesAreasThatStandUnexplained) {
    for (const GraphObject::Form form : {GraphObject::Rectangle, GraphObject::Tile}) {
        Line hall;
        hall.Id = u"HALL"_s;
        hall.Graphic.GrLi = {{.Id = u"HALL-MOULD"_s,
                              .ObjType = GraphObject::ProductionLine,
                              .GraType = quint8(form),
                              .Coords = u"0.1,0.1;0.9,0.9"_s}};
        for (const bool isUnexplained : {true, false}) {
            picture.load(hall, {{.id = u"MOULD"_s, .isUnexplained = isUnexplained}}, {});
            // The left edge lies at 0.1 * 400 = 40, so x = 41 is just inside it, and y = 150 is
            // halfway down. The second round loads the same picture again, so the frame has to
            // disappear.
            EXPECT_EQ(boxes[0].pixel(41, 150) == modCommon::PresentColor(modCommon::RED), isUnexplained)
                << form;
        }
    }
}

// What has come into the area since its plan was drawn.
TEST_F(AreaPictureTest, WhatHasNoPlaceYetStandsAtTheLowerEdge) {
    program().person.Processes = u"M1,M2,M3"_s;
    Line hall;
    hall.Id = u"HALL"_s;
    const auto load = [&] {
        QList<Mach> machines;
        for (const char *id : {"M1", "M2", "M3"}) {
            machines.emplaceBack().Id = QString::fromLatin1(id);
            machines.last().VisLabel = machines.last().Id;
        }
        picture.load(hall, {{.id = u"M1"_s}, {.id = u"M2"_s}, {.id = u"M3"_s}}, machines);
    };
    load();
    EXPECT_FALSE(picture.isShown()) << "nobody has drawn a plan";

    // Beside a large one they are narrower.
    for (const QString &place : {u"0.05,0.6;0.35,0.95"_s, u"0.05,0.1;0.55,0.95"_s}) {
        // The drawn tile ends at x = 140 in the first round and at 220 in the second, which leaves
        // 260 and then 180 pixels for the other two.
        hall.Graphic.GrLi = {{.Id = u"HALL-M1"_s, .GraType = GraphObject::Tile, .Coords = place}};
        load();
        ASSERT_TRUE(picture.isShown());
        QStringList seen; // along the lower edge
        for (int x = 0; x < 400; ++x) {
            const GraphObject *object = picture.objectAt(x, 270);
            // Neighbouring pixels of one object count once; an object that appeared again after
            // another would be listed twice and fail the comparison.
            if (object && !seen.endsWith(object->Id))
                seen << object->Id;
        }
        EXPECT_EQ(seen, QStringList({u"HALL-M1"_s, u"HALL-M2"_s, u"HALL-M3"_s})) << place.toStdString();
    }
    resetProgram();
}
