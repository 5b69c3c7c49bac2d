/*
 * Draws plant elements on an off-screen canvas and checks where they lie, what colour they have
 * and which of them a press finds. The fixture's tests load records into a Graph, have it drawn,
 * then read pixels or ask for the element at a point, so a drawing comes before a press. Other
 * tests set up a GraphObject by hand or call the parsing and geometry helpers directly. The canvas
 * is 400 by 300, so 0.1 is 40 pixels across and 30 down.
 */
#include "graphics/Graph.h"

#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mach.h"
#include "data/people/Pers.h"
#include "tests/support/print.h"
#include "tests/support/ui/Hand.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Expected colours take the same way through PresentColor as machineAt's, so a pixel is compared
// with what is shown and not with the bare colour number.
int role(int number) {
    return modCommon::PresentColor(number);
}

Mach machineAt(const QString &id, int colorRole) {
    Mach machine;
    machine.Id = id;
    machine.VisLabel = id + u"-Press\r\nBolt\r\n"_s;
    machine.VisColor = role(colorRole);
    return machine;
}

// m_graph keeps the address of m_canvas, so the canvas has to be declared first: it is built
// before the graph and destroyed after it.
class GraphTest : public testing::Test {
protected:
    // The reset comes first, as it would otherwise undo the person's machines. M1 and M3 decide
    // which records the loading tests get back.
    void SetUp() override {
        resetProgram();
        program().person.Processes = u"M1,M3"_s;
        m_canvas.resize(400, 300);
        m_canvas.setFontSize(8);
        m_graph.SngFontSize = 8;
    }
    GrLi record(const QString &id, int type, int form, const QString &coords) {
        return {
            .Id = id, .Id_Line = u"L1"_s, .ObjType = quint8(type), .GraType = quint8(form), .Coords = coords};
    }

    ui::PictureBox m_canvas;
    Graph m_graph{&m_canvas};
};

} // namespace

// Blanks within a number are dropped, so "0. 25" is 0.25. What can't be read counts as 0, also
// "inf" and the hexadecimal form, and a third number or a unit behind the value is ignored.
TEST(GraphPointTest, Texts) {
    GraphPoint point;
    for (const auto &[text, x, y] :
         std::initializer_list<std::tuple<QString, double, double>>{{u"0.5,0.25"_s, 0.5, 0.25},
                                                                    {u" 0.5 ,\t0. 25"_s, 0.5, 0.25},
                                                                    {u"abc,0.25,7"_s, 0, 0.25},
                                                                    {u"inf,0x10"_s, 0, 0},
                                                                    {u"1e-3px,-.5"_s, 0.001, -0.5}}) {
        point.FromString(text);
        EXPECT_EQ(point, (GraphPoint{x, y})) << text.toStdString();
    }
    // Neither number has a short decimal form, so the text needs enough digits to give the same
    // point again.
    const GraphPoint odd{1.0 / 3, 1e-7};
    point.FromString(odd.ToString());
    EXPECT_EQ(point, odd);
    EXPECT_EQ((GraphPoint{0.35, 0.1}.ToString()), u"0.35,0.1");
    // X is stored before the missing Y is noticed. Whoever catches the error holds a point that is
    // half new: X is 5, Y still 1e-7.
    EXPECT_THROW(point.FromString(u"5"_s), RunTimeError);
    EXPECT_EQ(point, (GraphPoint{5, odd.Y}));
}

TEST_F(GraphTest, ImageIsFittedIntoItsPlace) {
    struct Case {
        int width, height;
        QRectF drawn;
    };
    // The smaller of the two ratios counts and the rest is shared by both sides. 100 by 50 could
    // grow 4 times in width and 6 times in height: it becomes 400 by 200, with 50 left above and
    // below.
    for (const Case &c : {Case{100, 50, {0, 50, 400, 200}}, Case{50, 100, {125, 0, 150, 300}},
                          Case{800, 300, {0, 75, 400, 150}}, Case{0, 300, {7, 7, 7, 7}}}) {
        // The sevens show whether the area was touched: with a width of 0 there is no ratio, and
        // the area has to stay as it was.
        GraphArea area{7, 7, 7, 7};
        Graph::CalcScaleAndOffSet(c.width, c.height, 400, 300, area);
        EXPECT_EQ(QRectF(area.OffSetWidth, area.OffSetHeight, area.ScaleWidth, area.ScaleHeight), c.drawn)
            << c.width;
    }
}

// The person has M1 and M3, the terminal M3 and M4, so just M3 is common to both. A supervisor
// isn't bound to the terminal and gets two, which fits his own M1 and M3. The empty machine list
// removes nothing while the second argument is true; with false, a machine that isn't in the list
// loses its element.
TEST_F(GraphTest, WhoSupervisesSeesMachinesOfOtherTerminals) {
    program().device.Processes = u"M3,M4"_s;
    Line line;
    line.Graphic.GrLi = {record(u"L1-M1"_s, 0, 4, u"0,0;1,1"_s), record(u"L1-M3"_s, 0, 4, u"0,0;1,1"_s),
                         record(u"L1-M4"_s, 0, 4, u"0,0;1,1"_s)};
    m_graph.GraphLoadCollection(line, true, 0, {});
    EXPECT_EQ(m_graph.GraphCollection().size(), 1u);
    program().person.Roles = 1 << Pers::Supervisor;
    m_graph.GraphLoadCollection(line, true, 0, {});
    EXPECT_EQ(m_graph.GraphCollection().size(), 2u);
    m_graph.GraphLoadCollection(line, false, 0, {machineAt(u"M3"_s, modCommon::GREEN)});
    EXPECT_EQ(m_graph.GraphCollection().size(), 1u) << "the other one has left the area";
}

TEST_F(GraphTest, TileOfMachineOnImage) {
    QTemporaryDir folder;
    QPixmap plan(100, 50);
    plan.fill(Qt::white);
    m_graph.GraphImage = folder.filePath(u"plan.png"_s);
    ASSERT_TRUE(plan.save(m_graph.GraphImage));
    Line line;
    // Of five records two remain. M3 is the person's, but it isn't among the machines given and
    // its text has one number instead of four. The tile of M1 stood fourth and has index 0
    // afterwards.
    line.Graphic.GrLi = {record(u"L1-M2"_s, 0, 4, u"0.1,0.1;0.9,0.9"_s), // not this person's
                         record(u"broken"_s, 0, 4, u"0.1,0.1;0.9,0.9"_s), record(u"L1-M3"_s, 0, 4, u"0.1"_s),
                         record(u"L1-M1"_s, 0, 2, u"0.1,0.1;0.3,0.5"_s),
                         record(u"half"_s, 9, 1, u"0.1,0.1"_s)};
    Mach machine = machineAt(u"M1"_s, modCommon::GREEN);
    machine.State.Pro_Col = modCommon::RED;
    machine.State.Ti1_Col = modCommon::YELLOW;

    m_graph.GraphLoadCollection(line, false, 1, {machine});
    m_graph.GraphDrawImage(100, 50);
    m_graph.GraphDrawCollection(true);

    ASSERT_EQ(m_graph.GraphCollection().size(), 2u);
    // The image is drawn 400 by 200 from y 50 on, so the tile reaches from 40,70 to 120,150. Its
    // edges belong to it: 120,150 is a hit, 121 is not.
    EXPECT_EQ(m_graph.GraphGetObjectId(50, 80), u"L1-M1");
    EXPECT_EQ(m_graph.GraphGetObjectId(120, 150), u"L1-M1");
    EXPECT_EQ(m_graph.GraphGetObjectId(50, 60), u"");
    EXPECT_EQ(m_graph.GraphGetObjectId(121, 80), u"");
    // What waits stands above the tile; the level of responsibility chooses the colour.
    const GraphObject &tile = m_graph.GraphObj(0);
    // The strip above has three places, each a third of the tile's 80 pixels. Pixels 69 and 96 lie
    // just inside the second and the third one; the first is empty and answers with -1.
    EXPECT_EQ(m_canvas.pixel(69, 73), role(modCommon::RED));
    EXPECT_EQ(m_canvas.pixel(96, 73), role(modCommon::YELLOW));
    EXPECT_EQ(tile.alertAt(50, 73), -1);
    EXPECT_EQ(tile.alertAt(80, 73), 1);
    EXPECT_EQ(tile.alertAt(110, 73), 2);
    EXPECT_EQ(tile.alertAt(80, 110), -1);
    // The strip is one line of text high, so a little further down the tile has the machine's own
    // colour.
    EXPECT_EQ(m_canvas.pixel(42, 70 + int(m_canvas.textHeight(u"0"_s)) + 3), role(modCommon::GREEN));

    EXPECT_EQ(m_canvas.pixel(40, 110), role(modCommon::GREEN));

    // Nobody has said why it stands.
    machine.State.Id_TU = u"FAI"_s;
    machine.VisColor = role(modCommon::WHITE);
    // The list holds a copy of the machine, so its new state reaches the tile with another
    // loading. The tile is white now, and the red one pixel inside its left side is its frame.
    m_graph.GraphLoadCollection(line, false, 1, {machine});
    m_graph.GraphDrawCollection(true);
    EXPECT_EQ(m_canvas.pixel(41, 110), role(modCommon::RED));

    // The next area has no image: its elements fill the whole canvas.
    m_graph.GraphImage.clear();
    m_graph.GraphClear();
    m_graph.GraphDrawCollection(true);
    // Without an image 0.1 of the height is y 30 instead of 70, so this point is a hit only if the
    // former area is gone. The elements themselves outlive GraphClear.
    EXPECT_EQ(m_graph.GraphGetObjectId(50, 31), u"L1-M1");

    // Its texts need more room than a flat box has: what is seen can be pressed.
    m_graph.GraphObj(0).setCoords(u"0.1,0.1;0.3,0.12"_s);
    m_graph.GraphDrawCollection(true);
    EXPECT_EQ(m_graph.GraphGetObjectId(50, 30 + 3 * m_canvas.textHeight(u"0"_s)), u"L1-M1");
    EXPECT_EQ(m_graph.GraphGetObjectId(50, 30 + 5 * m_canvas.textHeight(u"0"_s)), u"");
}

TEST_F(GraphTest, ElementsOfTheEditor) {
    m_graph.GraphDrawCollection(false);
    for (const char *id : {"A", "B", "A"}) {
        GraphObject object;
        object.Id = QString::fromLatin1(id);
        object.setCoords(u"40,30;80,60"_s);
        m_graph.GraphAddObject(object, Graph::Pixels);
    }
    // Pixels are stored as parts of the area: 40 of 400 and 30 of 300 are both 0.1.
    EXPECT_EQ(m_graph.GraphObj(0).Coords(), u"0.1,0.1;0.2,0.2");
    EXPECT_EQ(m_graph.GraphSelObject(u"B"_s), &m_graph.GraphObj(1));
    EXPECT_EQ(m_graph.GraphSelGetIndex(), 1);
    // An Id that occurs twice gives an element, but no index, since it could mean either of them.
    // One that is unknown gives neither.
    EXPECT_NE(m_graph.GraphSelObject(u"A"_s), nullptr);
    EXPECT_EQ(m_graph.GraphSelGetIndex(), -1);
    EXPECT_EQ(m_graph.GraphSelObject(u"C"_s), nullptr);
    EXPECT_EQ(m_graph.GraphSelGetIndex(), -1);
    m_graph.GraphDrawCollection(false);
    // The rectangle has to enclose the whole element, edges included; one pixel less on the left
    // is too little.
    EXPECT_TRUE(m_graph.GraphObj(0).SelectByRect(40, 30, 80, 60));
    EXPECT_FALSE(m_graph.GraphObj(0).SelectByRect(41, 30, 80, 60));
    // An unknown Id changes nothing. Of the two elements named A the first one goes, so B moves up
    // to index 0.
    m_graph.GraphDelObject(u"C"_s);
    m_graph.GraphDelObject(u"A"_s);
    EXPECT_EQ(m_graph.GraphCollection().size(), 2u);
    EXPECT_EQ(m_graph.GraphObj(0).Id, u"B");
    EXPECT_THROW(m_graph.GraphObj(2), RunTimeError);
}

// An alert is three numbers with bars between them, and tabs part the alerts. Six have room: the
// seventh throws, but those before it are already stored, as the sixth one shows. A later call
// replaces them, so the first place is empty then.
TEST(GraphObjectTest, AlertTexts) {
    GraphObject tile;
    EXPECT_THROW(tile.AddAlerts(0, u"1|2"_s), RunTimeError);
    EXPECT_THROW(tile.AddAlerts(0, u"1|2|x"_s), RunTimeError);
    EXPECT_THROW(tile.AddAlerts(0, u"1|2|3\t1|2|3\t1|2|3\t1|2|3\t1|2|3\t1|2|3\t1|2|3"_s), RunTimeError);
    EXPECT_EQ(tile.Alert(5).Color(2), 3);
    tile.AddAlerts(2, u"1|2|0"_s);
    EXPECT_TRUE(tile.Alert(0).isEmpty());
    EXPECT_THROW(tile.Alert(0).Color(3), RunTimeError);
}

// The numbers are both ends of a line, x before y. The last pair has the same slope, so there is
// no point to return.
TEST(GraphLinesTest, Intersect) {
    EXPECT_EQ(Graph::GraphLinesIntersect({0, 5, 10, 5}, {4, 0, 4, 9}), QPointF(4, 5));
    EXPECT_EQ(Graph::GraphLinesIntersect({0, 0, 4, 4}, {0, 4, 4, 0}), QPointF(2, 2));
    EXPECT_EQ(Graph::GraphLinesIntersect({0, 0, 4, 4}, {1, 0, 5, 4}), std::nullopt);
}

// From top to bottom there are one line for the first three signs, three lines of text and one
// line for the next signs. So 3.5 lines down is still text, and 4.5 lines down is the fourth sign
// with index 3, although the box itself is just 6 pixels high.
TEST_F(GraphTest, SignsOfAFlatTileStandBelowItsTexts) {
    GraphObject tile;
    tile.Canvas = &m_canvas;
    tile.Area = {400, 300, 0, 0};
    tile.FontSize = 8;
    tile.TextTop = u"Press\r\nBolt\r\n12:00"_s;
    tile.setCoords(u"0.1,0.1;0.4,0.12"_s);
    tile.AddAlerts(0, u"0|0|0\t0|0|0\t0|0|0\t255|255|255"_s);
    tile.DrawTile();
    const double line = m_canvas.textHeight(u"0"_s);
    EXPECT_EQ(tile.alertAt(50, 30 + 3.5 * line), -1) << "the last line of text";
    EXPECT_EQ(tile.alertAt(50, 30 + 4.5 * line), 3);
    EXPECT_TRUE(tile.SelectByPoint(50, 30 + 4.5 * line));
}

// The tile leaves its ink as the canvas's foreground colour, so that is read after drawing instead
// of searching for letters among the pixels.
TEST_F(GraphTest, TextsCanBeReadOnTheColourOfEachState) {
    for (const auto &[state, ink] : {std::pair{modCommon::GREEN, modCommon::BLACK},
                                     {modCommon::YELLOW, modCommon::BLACK},
                                     {modCommon::LIGHT_ORANGE, modCommon::BLACK},
                                     {modCommon::RED, modCommon::WHITE}}) {
        GraphObject tile;
        tile.Canvas = &m_canvas;
        tile.Area = {400, 300, 0, 0};
        tile.FontSize = 8;
        tile.TextTop = u"Press"_s;
        tile.Colour = role(state);
        tile.setCoords(u"0.1,0.1;0.4,0.4"_s);
        tile.DrawTile();
        EXPECT_EQ(m_canvas.foreColor(), role(ink)) << state;
    }
}
