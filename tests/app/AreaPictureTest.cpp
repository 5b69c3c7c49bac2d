#include "app/AreaPicture.h"

#include "core/common/modCommon.h"
#include "data/machine/Mach.h"
#include "tests/support/LocalFolder.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(AreaPictureTest, FramesAreasThatStandUnexplained) {
    const LocalFolder folder;
    ui::PictureBox boxes[4], video;
    ui::ControlArray<ui::PictureBox> pictures;
    for (int kind = 0; kind < 4; ++kind) {
        boxes[kind].resize(400, 300);
        pictures.insert(kind, &boxes[kind]);
    }
    ui::Timer timer(&video, u"tmrVideo"_s, 1000, false);
    AreaPicture picture(pictures, &video, &timer);
    for (const GraphObject::Form form : {GraphObject::Rectangle, GraphObject::Tile}) {
        Line hall;
        hall.Id = u"HALL"_s;
        hall.Graphic.GrLi = {{.Id = u"HALL-MOULD"_s,
                              .ObjType = GraphObject::ProductionLine,
                              .GraType = quint8(form),
                              .Coords = u"0.1,0.1;0.9,0.9"_s}};
        for (const bool isUnexplained : {true, false}) {
            picture.load(hall, {{.id = u"MOULD"_s, .isUnexplained = isUnexplained}}, {});
            EXPECT_EQ(boxes[0].pixel(41, 150) == modCommon::PresentColor(modCommon::RED), isUnexplained)
                << form;
        }
    }
}
