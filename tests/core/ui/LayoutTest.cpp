/*
 * Tests the description language for windows: build creates the controls, fills the given pointers
 * and shares the given size among rows, columns and layers. The expected places follow from that
 * size, the margin given last, gaps of 8 and usual heights such as 44 for a text box.
 */
#include "core/ui/Layout.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Form.h"
#include "platform/ui/Label.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace layout;

class LayoutTest : public testing::Test {
protected:
    // Index -1 stands for a control outside an array. An unknown name gives an empty rectangle, so
    // the comparison fails instead of the test crashing.
    QRect place(const char *name, int index = -1) const {
        const auto *control = dynamic_cast<ui::Widget *>(m_form.control(QString::fromLatin1(name), index));
        return control ? control->geometry() : QRect();
    }

    ui::Form m_form{u"frmTest"_s};
    ui::Label *lblUser = nullptr;
    ui::TextBox *txtUser = nullptr;
    ui::ListBox *lstAll = nullptr;
    ui::PictureBox *picPanel = nullptr;
    ui::ControlArray<ui::CheckBox> chkDay;
};

TEST_F(LayoutTest, RowsAndColumnsShareTheRoom) {
    build(&m_form,
          column({
              row({label(lblUser, "lblUser", 160), text(txtUser, "txtUser")}),
              list(lstAll, "lstAll"),
              row({space(), array(0, 2, [&](int day) { return check(chkDay, day, "chkDay", 100); })}),
          }),
          {800, 600}, 20);
    EXPECT_EQ(m_form.innerWidth(), 800);
    // The label stands in the middle of the row.
    EXPECT_EQ(place("lblUser"), QRect(20, 32, 160, 20));
    // Of 800 - 2 * 20 = 760 pixels the label takes 160 and the gap 8, which leaves 592.
    EXPECT_EQ(place("txtUser"), QRect(188, 20, 592, 44));
    // The list gets what the other rows leave: 560 - 2 * 44 - 2 * 8 = 456.
    EXPECT_EQ(place("lstAll"), QRect(20, 72, 760, 456));
    // The space takes the spare width and pushes the three boxes to the right: 780 - 3 * 100 - 2 *
    // 8 = 464.
    EXPECT_EQ(place("chkDay", 0), QRect(464, 536, 100, 44));
    EXPECT_EQ(place("chkDay", 2), QRect(680, 536, 100, 44));
    // Made in the order of the description, with the key of the caption.
    EXPECT_EQ(m_form.controls().first()->name(), u"lblUser"_s);
    EXPECT_EQ(lblUser->tag(), u"lblUser"_s);
    EXPECT_EQ(txtUser->tag(), QString());
}

TEST_F(LayoutTest, ContainersLayersAndFixedPlaces) {
    build(&m_form,
          row({
              inside(picture(picPanel, "picPanel", 300), column({text(txtUser, "txtUser")}).margins(10)),
              layers({list(lstAll, "lstAll").hidden(),
                      at(5, 6, 70, 80, label(lblUser, "lblUser").key(u"lblName"_s))}),
          }),
          {620, 100}, 0);
    EXPECT_EQ(place("picPanel"), QRect(0, 0, 300, 100));
    EXPECT_EQ(txtUser->parentWidget(), picPanel);
    // Counted from the corner of picPanel: its own margins of 10 leave 300 - 20 = 280.
    EXPECT_EQ(place("txtUser"), QRect(10, 10, 280, 44));
    // The layers share one area, 620 - 300 - 8 = 312 wide, and a hidden control is placed in it as
    // well.
    EXPECT_EQ(place("lstAll"), QRect(308, 0, 312, 100));
    EXPECT_FALSE(lstAll->visible());
    // Fixed places count from the corner of their layer: 308 + 5 = 313.
    EXPECT_EQ(place("lblUser"), QRect(313, 6, 70, 80));
    EXPECT_EQ(lblUser->tag(), u"lblName"_s);
}
