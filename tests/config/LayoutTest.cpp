/*
 * Draws, moves and deletes the elements of an area's layout by sending mouse and key signals to
 * the window, and reads the saved rows back. Positions are given as fractions, which the fixture
 * turns into pixels for the clicks, so the tests do not depend on the size of the canvas. open()
 * has to come before any click, because it finds the canvas. Changes are made in the window first
 * and reach the tables with cmdAccept, which lets the tests put the work of others in between.
 * Where images are concerned, a local HttpServer answers and its requests are counted.
 */
#include "config/frmConfGraphLines.h"
#include "config/frmConfLines.h"
#include "data/area/Line.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/HttpServer.h"

#include <QBuffer>
#include <QFileDialog>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

class LayoutTest : public ConfigurationTest {
protected:
    // Starts without elements and without images. With no image the fractions refer to the whole
    // canvas, so a click at 0.25 can be compared directly with a saved 0.25.
    LayoutTest() {
        database().run(u"DELETE FROM z9grli"_s);
        database().run(u"UPDATE z9line SET Img='',ImgWidth=0,ImgHeight=0"_s);
        window.load();
    }
    void open(const QString &area = u"ASSY"_s) {
        // The callback counts how often the window reports that it has stored something.
        window.ShowIt(nullptr, {.ids = {area}, .stored = [this] { ++stored; }});
        canvas = &hand::control<ui::PictureBox>(window, u"picMain"_s);
    }
    // In fractions of the canvas.
    void touch(double x, double y) {
        emit canvas->mousePressed(ui::LeftButton, 0, std::round(x * canvas->width()),
                                  std::round(y * canvas->height()));
    }
    // An element is drawn by two separate clicks, not by dragging. The tool is the index of its
    // lblButton.
    void draw(int tool, const QPointF &from, const QPointF &to) {
        press(window, u"lblButton"_s, tool);
        touch(from.x(), from.y());
        touch(to.x(), to.y());
    }
    QString text(const QString &box) { return hand::control<ui::TextBox>(window, box).text(); }
    // Also checks that the window closes, and shows the last message if it does not. The messages
    // are dropped afterwards, so later checks see only new ones.
    void save() {
        press(window, u"cmdAccept"_s);
        EXPECT_FALSE(window.visible()) << lastTold().toStdString();
        told.clear();
    }
    // The tests pick elements by their index, which holds only because of this order: machines
    // come before texts, and texts before lines.
    static QList<GrLi> drawn() {
        return record::load<GrLi>({.table = u"GrLi"_s, .orderBy = u"ObjType,Id"_s});
    }

    frmConfGraphLines window;
    // Null until open() has been called.
    ui::PictureBox *canvas = nullptr;
    int stored = 0;
};

// What is drawn here stands at the same place in the main window.
TEST_F(LayoutTest, DrawsMachinesLinesAndTexts) {
    open();
    // Drawn from the lower right to the upper left. The corners of a machine are put in order, so
    // 0.25 is expected on the left and 0.5 at the bottom, while the line below keeps its ends as
    // they were clicked.
    draw(0, {0.5, 0.5}, {0.25, 0.25});
    draw(1, {0.9, 0.8}, {0.1, 0.6});
    press(window, u"lblButton"_s, 3);
    // The answer has to be ready before the click, because the click asks for the text.
    willType({u"Parts store"_s});
    touch(0.6, 0.1);
    willType({u"No|way"_s});
    touch(0.6, 0.9);
    EXPECT_TRUE(lastTold().contains(u"|"_s));
    // A machine stands there once.
    draw(0, {0.6, 0.6}, {0.7, 0.7});
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"REPE"_s, VarnekLan::TranslateText(u"AMachineLine"_s)));
    save();
    EXPECT_EQ(stored, 1);

    const QList<GrLi> elements = drawn();
    // The text with the bar and the second machine were both refused, so three of the five
    // attempts are left.
    ASSERT_EQ(elements.size(), 3);
    // The rectangle is not normalized: left() is the first point's X and bottom() the second
    // point's Y, even if the first lies further right. That is how the direction of the line can
    // be checked.
    const auto corners = [&](int element) {
        GraphObject object;
        object.setCoords(elements[element].Coords);
        return QRectF(QPointF(object.Coord(0)->X, object.Coord(0)->Y),
                      QPointF(object.Coord(1)->X, object.Coord(1)->Y));
    };
    // Clicks are rounded to whole pixels, so a saved fraction can differ slightly from the one
    // given.
    constexpr double pixel = 0.005;
    EXPECT_EQ(elements[0].Id, u"ASSY-AS01");
    EXPECT_NEAR(corners(0).left(), 0.25, pixel);
    EXPECT_NEAR(corners(0).bottom(), 0.5, pixel);
    EXPECT_EQ(elements[1].Text, u"Parts store");
    EXPECT_NEAR(corners(2).left(), 0.9, pixel) << "a line keeps its direction";
    EXPECT_NEAR(corners(2).bottom(), 0.6, pixel);
}

TEST_F(LayoutTest, MovesWhatIsChosenAndNothingElse) {
    // 0.1001 is chosen so that it hardly falls on a whole pixel, which would show if coordinates
    // were rounded just by being chosen.
    database().run(u"INSERT INTO z9grli (Id,Id_Line,ObjType,GraType,Coords) VALUES "
                   "('ASSY-AS01','ASSY',0,4,'0.1001,0.1001;0.3001,0.3001'),"
                   "('ASSY-AS02','ASSY',0,4,'0.5,0.1;0.7,0.3')"_s);
    open();
    touch(0.2, 0.2);
    const int left = text(u"txtX"_s).toInt();
    // Rounding to a whole pixel moves the value by half a pixel at most, and the rest is for the
    // arithmetic.
    EXPECT_NEAR(left, 0.1001 * canvas->width(), 0.51);
    int code = ui::KeyRight;
    emit window.keyPressed(code, 0);
    EXPECT_EQ(text(u"txtX"_s).toInt(), left + 1);
    write(window, u"txtW"_s, u"50"_s);
    emit canvas->painted(); // the keypad was in front
    EXPECT_EQ(text(u"txtW"_s), u"50"_s);
    touch(0.6, 0.2); // takes over what was typed, and chooses the other one
    touch(0.6, 0.2);
    EXPECT_EQ(text(u"txtW"_s).toInt(), ui::rounded(0.2 * canvas->width()));
    save();
    const QList<GrLi> elements = drawn();
    // Compared as text: the second machine was chosen but not changed, so its coordinates must not
    // have gone through pixels and back.
    EXPECT_EQ(elements[1].Coords, u"0.5,0.1;0.7,0.3");
    GraphObject moved;
    moved.setCoords(elements[0].Coords);
    EXPECT_EQ(ui::rounded(moved.Coord(0)->X * canvas->width()), left + 1);
    EXPECT_EQ(ui::rounded((moved.Coord(1)->X - moved.Coord(0)->X) * canvas->width()), 50);
}

TEST_F(LayoutTest, WhatThisPersonDoesNotSeeStays) {
    database().run(u"INSERT INTO z9grli (Id,Id_Line,ObjType,GraType,Coords) VALUES "
                   "('ASSY-AS01','ASSY',0,4,'0.1,0.1;0.3,0.3'),('ASSY-AS02','ASSY',0,4,'0.5,0.1;0.7,0.3'),"
                   "('ASSY-AS03','ASSY',0,4,'0.5,0.5;0.7,0.7')"_s);
    // AS02 belongs to none of this person's processes, so it is hidden from the window and has to
    // survive the saving.
    program().person.Processes = u"AS01,AS03"_s;
    open();
    // Tool 2 draws a frame that chooses what lies within it. AS01 reaches from 0.1 to 0.3 and lies
    // inside, so cmdDelete removes it.
    draw(2, {0.05, 0.05}, {0.4, 0.4});
    press(window, u"cmdDelete"_s);
    // Somebody else draws meanwhile, and changes one that this person changes, too.
    database().run(u"INSERT INTO z9grli (Id,Id_Line,ObjType,GraType,Text,Coords) VALUES "
                   "('NEW','ASSY',2,0,'Exit','0.5,0.9;0.7,0.95')"_s);
    database().run(u"UPDATE z9grli SET TextMiddleShow=1 WHERE Id='ASSY-AS03'"_s);
    touch(0.6, 0.6);
    int code = ui::KeyDown;
    emit window.keyPressed(code, 0);
    // After the No to the last question the window stays open and nothing is written: all four
    // rows are still there, AS01 among them.
    answers = {VarnekLan::Yes, VarnekLan::No};
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"ChangedMeanwhile"_s, u"ASSY"_s));
    EXPECT_EQ(drawn().size(), 4);
    save();
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9grli"_s), u"ASSY-AS02,ASSY-AS03,NEW"_s);
}

TEST_F(LayoutTest, TheBackgroundIsThatOfTheArea) {
    database().run(u"UPDATE z9line SET DriverIP='10.0.0.7' WHERE Id='ASSY'"_s);
    open();
    auto &sources = hand::control<ui::ComboBox>(window, u"cmbBackground"_s);
    // The area's own address is an entry of its own. Once the demo has been stored instead, that
    // entry is gone and three are left.
    EXPECT_EQ(sources.listCount(), 4);
    EXPECT_EQ(sources.text(), u"10.0.0.7");
    sources.setListIndex(2);
    save();
    EXPECT_EQ(rows(u"SELECT DriverIP FROM z9line WHERE Id='ASSY'"_s), u"<VIDEO_DEMO>"_s);
    open();
    EXPECT_EQ(sources.listCount(), 3);
    sources.setListIndex(0);
    save();
    EXPECT_EQ(rows(u"SELECT DriverIP FROM z9line WHERE Id='ASSY'"_s), QString());
}

// Elements are fractions of the image, wherever it stands on the screen.
TEST_F(LayoutTest, TheImageCarriesTheElements) {
    // Declared before the server, whose answers refer to it, and therefore destroyed after it.
    QByteArray plan;
    QBuffer buffer(&plan);
    QImage image(100, 50, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(buffer.open(QIODevice::WriteOnly) && image.save(&buffer, "PNG"));
    const HttpServer server([&](const QByteArray &) { return HttpServer::answer(200, "OK", plan); });
    program().company.WebServerUrl = server.address().chopped(1);
    database().run(u"UPDATE z9line SET Img='png',ImgWidth=100,ImgHeight=50 WHERE Id='ASSY'"_s);
    open();
    EXPECT_EQ(ui::toQColor(canvas->pixel(canvas->width() / 2, canvas->height() / 2)), QColor(Qt::red));
    // The image is twice as wide as high and fills the width, centred from top to bottom. On a
    // canvas of 800 by 600 it is 400 high, a fraction of 0.667, so its upper edge lies at 0.5 -
    // 0.333 = 0.167. A click there must be saved as 0, and one in the middle as 0.5.
    const double height = canvas->width() / 2.0 / canvas->height();
    draw(0, {0, 0.5 - height / 2}, {0.5, 0.5});
    const auto deletions = [&] {
        const QByteArrayList requests = server.requests();
        return std::ranges::count_if(requests,
                                     [](const auto &one) { return one.contains("delete&filename"); });
    };
    auto &name = hand::control<ui::TextBox>(window, u"txtBackImg"_s);
    // The name can be cleared but not replaced: another text jumps back to "png".
    name.setText(u"other"_s);
    EXPECT_EQ(name.text(), u"png");
    name.setText({});
    emit name.lostFocus();
    EXPECT_EQ(deletions(), 0) << "who cancels has lost it";
    save();
    EXPECT_EQ(deletions(), 1);
    // An empty name and two zeros, glued together.
    EXPECT_EQ(rows(u"SELECT CONCAT(Img,ImgWidth,ImgHeight) FROM z9line WHERE Id='ASSY'"_s), u"00"_s);
    GraphObject machine;
    machine.setCoords(drawn().value(0).Coords);
    constexpr double pixel = 0.005;
    EXPECT_NEAR(machine.Coord(0)->Y, 0, pixel);
    EXPECT_NEAR(machine.Coord(1)->Y, 0.5, pixel);
}

TEST_F(LayoutTest, ABoxIsNeverFlat) {
    open();
    // Both clicks have the same height, which would give a box without any. The second is passed
    // over, and the click at 0.4, 0.4 completes the machine.
    draw(0, {0.2, 0.2}, {0.4, 0.2}); // the other corner is still to come
    touch(0.4, 0.4);
    // An empty width is not taken as 0, so the machine keeps its 0.2.
    write(window, u"txtW"_s, {});
    save();
    GraphObject machine;
    machine.setCoords(drawn().value(0).Coords);
    constexpr double pixel = 0.005;
    ASSERT_TRUE(machine.Coord(1));
    EXPECT_NEAR(machine.Coord(1)->X - machine.Coord(0)->X, 0.2, pixel);
    EXPECT_NEAR(machine.Coord(1)->Y - machine.Coord(0)->Y, 0.2, pixel);
}

// It has the name of the former one: whoever leaves without saving keeps that, and so does a full server.
TEST_F(LayoutTest, ANewImageIsSentWithTheLayout) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"plan.bmp"_s);
    QImage image(40, 30, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(path));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray former = file.readAll();
    // The server's function holds a reference to this, so assigning another reply further down
    // changes what later uploads get.
    QByteArray reply = "[5]Disk full";
    const HttpServer server([&](const QByteArray &request) {
        return HttpServer::answer(200, "OK", request.startsWith("POST") ? reply : former);
    });
    const auto sent = [&] {
        const QByteArrayList requests = server.requests();
        return std::ranges::count_if(requests, [](const auto &one) { return one.startsWith("POST"); });
    };
    const auto upload = [&] {
        open();
        // The timer is set before the button is pressed, because press() does not return while the
        // dialog is open. It fires within the dialog's own event loop.
        QTimer::singleShot(0, [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            dialog->selectFile(path);
            // Named in full so that the version of QDialog runs and not the one of QFileDialog,
            // which is called through the virtual function otherwise.
            dialog->QDialog::done(QDialog::Accepted);
        });
        press(window, u"cmdUpload"_s);
    };
    const auto size = [] {
        return rows(u"SELECT CONCAT(ImgWidth,'x',ImgHeight) FROM z9line WHERE Id='ASSY'"_s);
    };
    program().company.WebServerUrl = server.address().chopped(1);
    // The stored size differs from the 40 by 30 of the new image, so the table shows whether the
    // new one was taken over.
    database().run(u"UPDATE z9line SET Img='bmp',ImgWidth=100,ImgHeight=50 WHERE Id='ASSY'"_s);
    upload();
    press(window, u"cmdCancel"_s);
    EXPECT_FALSE(window.visible());
    EXPECT_EQ(sent(), 0);

    upload();
    // The server refuses with "[5]", so the window stays open after one request. The next save
    // goes through without sending the image again, and the size remains 100x50: the count reaches
    // 2 only with the upload after that.
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_EQ(sent(), 1);
    save();
    EXPECT_EQ(size(), u"100x50"_s);

    reply = "[0]";
    upload();
    save();
    EXPECT_EQ(sent(), 2);
    EXPECT_EQ(size(), u"40x30"_s);
}
