// Ways between windows, second arrangements, and windows whose size somebody changes.
#include "core/ui/Window.h"
#include "core/system/ProgramState.h"
#include "core/ui/Visited.h"
#include "core/ui/formSize.h"
#include "core/ui/inputBlock.h"
#include "platform/ui/ListGrid.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

#include <QScreen>
#include <QTest>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// A window designed for 800 x 600 with header icons, two entries, a line and a grid under its
// titles. The build call hands the controls it makes to the pointers below, and stack() and
// enlarge() arrange some of them anew.
class TestWindow : public Window {
public:
    explicit TestWindow(const QString &name, const QString &tag = {}) : Window(name) {
        using namespace layout;
        build(column({
                  row({space(), headerIcons(u"x.html"_s)}).height(44),
                  row({text(txtFirst, "txtFirst", 200), text(txtSecond, "txtSecond")}),
                  line(linEnd, "linEnd", 1),
                  withBars(titledGrid(grtAll, "grtAll", grdAll, "grdAll"), scrVert, scrHoriz, 0),
              }),
              {800, 600}, 0);
        setTag(tag); // with one it keeps its border
        load();
    }
    // Controls stand 8 apart, so the second entry begins at 52 + 8 = 60 and, being 44 high, puts
    // the first one at 60 + 44 + 8 = 112. The line and the grids are not named and keep their
    // places.
    void stack() {
        using namespace layout;
        arrange(column({space(52), placed(txtSecond), placed(txtFirst).width(400)}), 0);
    }

    // Without spacing the list begins right below its titles. The bars are not named here but have
    // to follow the grid all the same.
    void enlarge() {
        using namespace layout;
        arrange(column({placed(grtAll), placed(grdAll)}).spacing(0), 0);
    }

    ui::TextBox *txtFirst = nullptr, *txtSecond = nullptr;
    ui::Line *linEnd = nullptr;
    ui::TitleGrid *grtAll = nullptr;
    ui::ListGrid *grdAll = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert, scrHoriz;
};

} // namespace

class WindowTest : public testing::Test {
protected:
    WindowTest() {
        useTexts();
        // Setting 5 is 1024 x 768, the size that the tests below start from unless they choose
        // another.
        program().device.Resize = 5;
    }
    ~WindowTest() override {
        // The history belongs to the whole program and would otherwise keep entries for windows of
        // a finished test. With false it does not bring up the main window.
        visited().HistoryClear(false);
        resetProgram();
    }
    // Scaling reads the setting from the program's state, so that has to be written first.
    static void resize(int setting, Window &window) {
        program().device.Resize = setting;
        modGUI_Uti::ScaleFormControls(&window);
    }
};

TEST_F(WindowTest, LeadsBackToWhoOpenedIt) {
    ui::Form main(u"frmMain"_s);
    main.showModeless();
    TestWindow orders(u"frmOrders"_s), pageA(u"frmPageA"_s), pageB(u"frmPageB"_s);
    orders.openFrom(&main);
    EXPECT_FALSE(main.visible());
    pageA.openFrom(&orders);
    // With true the new page takes the place of the one it was opened from: its way back leads to
    // orders, not to pageA.
    pageB.openFrom(&pageA, true); // a page beside it
    // Opening a window from itself must neither hide it nor add a step to the way back.
    pageB.openFrom(&pageB);       // asked for once more
    EXPECT_TRUE(pageB.visible());
    EXPECT_FALSE(pageA.visible());
    // Closing by the frame has to lead back just as goBack() does, or the user would be left
    // without a window.
    pageB.close(); // by its frame
    EXPECT_TRUE(orders.visible());
    EXPECT_FALSE(pageB.visible());
    orders.goBack();
    EXPECT_TRUE(main.visible());
    // Without an opener the way back ends at the main window.
    orders.openFrom(nullptr);
    orders.goBack();
    EXPECT_TRUE(main.visible());
}

TEST_F(WindowTest, KeepsASecondArrangementWhenItIsScaled) {
    TestWindow window(u"frmTest"_s);
    resize(21, window);
    window.stack();
    // The factors are 2.4 and 1.8, so the second entry begins at 108 and is 79 high, and the first
    // is 960 wide.
    const double h = 1920 / 800.0, v = 1080 / 600.0;
    EXPECT_EQ(window.txtSecond->geometry(), QRect(0, qRound(60 * v), 1920, qRound(44 * v)));
    EXPECT_EQ(window.txtFirst->width(), qRound(400 * h));
    resize(5, window);
    // 112 * 1.28 gives 143. The place comes from the second arrangement as designed, not from the
    // layout that build() made.
    EXPECT_EQ(window.txtFirst->top(), qRound(112 * 768 / 600.0));
    // Both ends must be rounded alike, or the line would slant.
    EXPECT_EQ(window.linEnd->y1(), window.linEnd->y2()) << "what was not arranged stays";
}

TEST_F(WindowTest, BarsOfAGridNeedNothingElse) {
    TestWindow window(u"frmTest"_s);
    window.showModeless();
    // The cast gives both pointers one type, which the list in braces needs. Titles and list get
    // the same columns, since they scroll together.
    for (ui::ListGrid *grid : {window.grdAll, static_cast<ui::ListGrid *>(window.grtAll)}) {
        grid->setCols(2);
        grid->setColWidth(0, 1000);
    }
    // A hundred rows call for the vertical bar, as the wide column does for the horizontal one.
    window.grdAll->addItems(QStringList(100, u"x"_s));
    // Lets waiting events run first, then checks that both bars are seen or both are not, that
    // titles and list are equally wide, and that the list stops short of the window's edge just
    // when a bar needs the room.
    const auto settled = [&](bool needed) {
        QCoreApplication::processEvents();
        const int right = window.grdAll->left() + window.grdAll->width();
        return window.scrVert(0)->visible() == needed && window.scrHoriz(0)->visible() == needed &&
               window.grtAll->width() == window.grdAll->width() && (right < window.innerWidth()) == needed;
    };
    EXPECT_TRUE(settled(true));
    // One step of the bar is one column, and the titles have to move along.
    window.scrHoriz(0)->setValue(1);
    EXPECT_EQ(window.grtAll->leftCol(), 1);
    resize(4, window);
    EXPECT_TRUE(settled(true)) << "also on another screen";
    window.enlarge();
    EXPECT_TRUE(settled(true)) << "in another arrangement";
    EXPECT_EQ(window.grtAll->top(), 0);
    // The bars close the arrangement at the bottom and on the right, with no gap and nothing cut
    // off.
    EXPECT_EQ(window.scrHoriz(0)->top() + window.scrHoriz(0)->height(), window.innerHeight());
    EXPECT_EQ(window.scrVert(0)->left() + window.scrVert(0)->width(), window.innerWidth());
    // With no rows and narrow columns neither bar is needed, and the list takes back their room.
    window.grdAll->clear();
    for (ui::ListGrid *grid : {window.grdAll, static_cast<ui::ListGrid *>(window.grtAll)})
        grid->setColWidth(0, 100);
    EXPECT_TRUE(settled(false));
}

TEST_F(WindowTest, FollowsWhoeverChangesItsSize) {
    TestWindow window(u"frmTest"_s);
    window.showModeless();
    const double fontSize = window.txtFirst->fontSize();
    const QRect grid = window.grdAll->geometry();
    int told = 0;
    QObject::connect(&window, &ui::Form::resized, &window, [&] { ++told; });
    // Twice the designed size, so the entry designed 200 wide becomes 400.
    window.resize(1600, 1200);
    EXPECT_EQ(window.txtFirst->width(), 400);
    EXPECT_GT(window.txtFirst->fontSize(), fontSize);
    // Titles and list are rounded separately, which must not open a gap between them or let them
    // overlap.
    EXPECT_EQ(window.grdAll->top(), window.grtAll->top() + window.grtAll->height());
    EXPECT_GT(told, 0);
    // Back at the first size the grid must match exactly: sizes are worked out from the design, so
    // rounding does not add up from one change to the next.
    window.resize(1024, 768);
    EXPECT_EQ(window.grdAll->geometry(), grid);
}

TEST_F(WindowTest, GivesUpWhatItsTitleBarTakes) {
    // With 0 the window takes the room that the screen has available.
    program().device.Resize = 0;
    TestWindow window(u"frmTest"_s, u"frmTest"_s);
    window.showModeless();
    // The size of the frame is only known once the window system has shown the window.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const QSize screen = window.screen()->availableGeometry().size();
    EXPECT_GT(window.width(), window.innerWidth()) << "the platform of the tests draws frames, too";
    // The outer size fills the screen, so the frame is taken from the inside, and the contents are
    // scaled to what remains.
    EXPECT_EQ(QSize(window.width(), window.height()), screen);
    EXPECT_EQ(window.txtSecond->left() + window.txtSecond->width(), window.innerWidth());
}

TEST_F(WindowTest, AsDesignedLooksTheSameLoadedOrChangedTo) {
    // Set before the window is made, because its constructor already loads and scales it.
    program().device.Resize = 1;
    TestWindow loaded(u"frmLoaded"_s);
    program().device.Resize = 21;
    TestWindow changed(u"frmChanged"_s, u"x"_s);
    // Goes through a size without a border, so the change to 1 has to bring the border back as
    // well as the sizes.
    resize(2, changed);
    EXPECT_EQ(changed.borderStyle(), ui::BorderNone);
    resize(1, changed);
    EXPECT_EQ(changed.borderStyle(), ui::BorderFixed);
    for (const char *name : {"txtFirst", "grtAll", "grdAll"}) {
        const auto *a = loaded.find<ui::Widget>(QLatin1String(name));
        const auto *b = changed.find<ui::Widget>(QLatin1String(name));
        EXPECT_EQ(a->geometry(), b->geometry()) << name;
        EXPECT_EQ(a->font(), b->font()) << name;
    }
    // The row height is no part of the geometry or the font and has to be compared on its own.
    EXPECT_EQ(loaded.grdAll->defaultRowHeight(), changed.grdAll->defaultRowHeight());
    EXPECT_EQ(loaded.innerWidth(), 800);
}

TEST_F(WindowTest, IconsOfTheHeaderStayTogether) {
    TestWindow window(u"frmTest"_s);
    // The width grows by 1.6 and the height not at all. Icons must stay square and about 8 apart,
    // where scaling the gap with the width would give nearly 13.
    resize(7, window); // 1280 x 600
    const QStringList icons{u"graHelp"_s, u"graDatabase"_s, u"graTransmitt"_s, u"graAlert"_s};
    const ui::Widget *last = nullptr;
    for (const QString &name : icons) {
        const auto *icon = window.find<ui::Widget>(name);
        EXPECT_EQ(icon->width(), icon->height());
        // The first icon has no neighbour on its left to measure from.
        if (last) {
            EXPECT_NEAR(icon->left() - last->left() - last->width(), 8, 1) << qPrintable(name);
        }
        last = icon;
    }
    // The group keeps to the right edge, so the room gained lies in front of it.
    EXPECT_EQ(last->left() + last->width(), window.innerWidth());
}

TEST_F(WindowTest, KeysReachTheIconsAfterTheEntries) {
    TestWindow window(u"frmTest"_s);
    window.showModeless();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    EXPECT_EQ(window.activeControl(), window.txtFirst);
    QStringList reached;
    // Five stops and one more step, which shows that the round closes at the first entry. The
    // database icon is not among the stops.
    for (int tab = 0; tab < 6; ++tab) {
        hand::key(*window.focusWidget(), Qt::Key_Tab);
        reached << window.activeControl()->name();
    }
    EXPECT_EQ(reached, QStringList({u"txtSecond"_s, u"grdAll"_s, u"graHelp"_s, u"graTransmitt"_s,
                                    u"graAlert"_s, u"txtFirst"_s}));
    // A window that comes back begins with the entries again, whatever was disabled behind it.
    window.grdAll->setFocus();
    window.hide();
    // Qt moves the focus on when the control that has it is disabled, here to an icon. The next
    // line makes sure of that, since otherwise the last check would prove nothing.
    window.grdAll->setEnabled(false);
    EXPECT_EQ(window.focusWidget()->objectName(), u"graHelp"_s);
    window.showModeless();
    EXPECT_EQ(window.activeControl(), window.txtFirst);
}

TEST_F(WindowTest, TheSecondHalfOfADoublePressDoesNothingInANewWindow) {
    TestWindow first(u"frmFirst"_s), second(u"frmSecond"_s);
    first.showModeless();
    int presses = 0;
    for (TestWindow *window : {&first, &second})
        QObject::connect(window->txtFirst, &ui::Widget::clicked, window, [&, window] {
            ++presses;
            if (window == &first)
                second.openFrom(&first);
        });
    // QTest puts its clock forward by the double-click interval with each click. Taking that off
    // and adding the wanted time makes this press come so many milliseconds after the last one.
    const auto press = [](ui::Widget *box, int after) {
        QTest::lastMouseTimestamp += after - QTest::mouseDoubleClickInterval;
        hand::click(*box);
    };
    press(first.txtFirst, 500);
    EXPECT_TRUE(second.visible());
    // This press is meant for the window before, as 150 ms are too short to have seen the new one,
    // so it is dropped and not counted.
    press(second.txtFirst, 150);
    EXPECT_EQ(presses, 1) << "nobody has read the new window yet";
    // By now 450 ms have passed since the window opened. The next press follows after only 100 ms
    // and counts too, so the limit concerns new windows, not quick presses as such.
    press(second.txtFirst, 300);
    press(second.txtFirst, 100);
    EXPECT_EQ(presses, 3) << "who types quickly is not held up";
}

TEST_F(WindowTest, LosesPressesWhileAnOperationWaits) {
    TestWindow window(u"frmTest"_s);
    window.show();
    // Blocks are counted: after two calls with true, one with false still leaves the input
    // blocked.
    ui::blockInput(true);
    ui::blockInput(true);
    ui::blockInput(false);
    hand::type(*window.txtFirst, u"a"_s);
    ui::blockInput(false);
    hand::type(*window.txtFirst, u"b"_s);
    // The "a" is lost, not kept until the block ends, or the text would be "ab".
    EXPECT_EQ(window.txtFirst->text(), u"b"_s);
}
