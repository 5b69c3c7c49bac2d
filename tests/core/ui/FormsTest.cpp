// Skin, size, place and texts of a window, as every window gets them when it is loaded.
#include "core/ui/forms.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "core/ui/Layout.h"
#include "core/ui/VarnekLan_forms.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Label.h"
#include "platform/ui/Menu.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/Shape.h"
#include "platform/ui/TextBox.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace layout;

// Expected colours come from the theme table itself, so the tests check which role a control gets
// and not the colour values.
static int role(int scheme, int number) {
    return modCommon::GetThemeColor(scheme, number);
}

// Builds one window with controls of several prefixes. One text box lies inside a picture box, so
// work on the whole window has to reach nested controls too.
class FormsTest : public testing::Test {
protected:
    void SetUp() override {
        useTexts();
        m_form.setTag(u"x"_s);
        build(&m_form, column({
                           row({label(lblUser, "lblUser", 160), text(txtUser, "txtUser")}),
                           check(chkActive, "chkActive"),
                           row({picture(graIcon, "graIcon", 44), shape(shaBar, "shaBar")}).height(44),
                           inside(picture(picPanel, "picPanel"), column({text(txtInner, "txtInner")})),
                       }));
        // The controls must exist by now, because loading is what gives them their skin, size and
        // texts.
        m_form.load();
    }
    void TearDown() override {
        // The window goes first, while the program state it was loaded with still stands.
        m_form.unload();
        resetProgram();
    }

    ui::Form m_form{u"frmTest"_s};
    // Filled in by build. The controls belong to the window or to picPanel, so the fixture deletes
    // none of them.
    ui::Label *lblUser = nullptr;
    ui::TextBox *txtUser = nullptr;
    ui::TextBox *txtInner = nullptr;
    ui::CheckBox *chkActive = nullptr;
    ui::PictureBox *graIcon = nullptr;
    ui::PictureBox *picPanel = nullptr;
    ui::Shape *shaBar = nullptr;
};

TEST_F(FormsTest, PaintsByPrefixAndKeepsStateColours) {
    // Role 7 of scheme 1 is set although another scheme is in use: a state colour must be
    // recognised from either one. Both controls then move to role 7 of the new scheme, while the
    // untouched txtInner gets the usual role 21.
    shaBar->setBackColor(role(1, 7));
    txtUser->setBackColor(role(0, 7));
    // A colour set by hand stays as it is when the scheme changes.
    txtUser->setForeColor(123);
    modGUI_Uti::ChangeTheme(2);
    EXPECT_EQ(m_form.backColor(), role(2, 14));
    EXPECT_EQ(lblUser->foreColor(), role(2, 27));
    EXPECT_EQ(txtInner->backColor(), role(2, 21));
    EXPECT_EQ(txtUser->backColor(), role(2, 7));
    EXPECT_EQ(txtUser->foreColor(), 123);
    EXPECT_EQ(shaBar->backColor(), role(2, 7));
    // A light scheme has a light window.
    modGUI_Uti::ChangeTheme(4);
    EXPECT_EQ(m_form.backColor(), role(4, 0));
}

// Counts the pictures that a window sends to the screen.
class FrameCounter : public QObject {
public:
    int frames = 0;
    bool eventFilter(QObject *, QEvent *event) override {
        // Qt sends UpdateRequest to a window when it is to be repainted; the comparison adds one
        // or zero.
        frames += event->type() == QEvent::UpdateRequest;
        // False lets the event go on to the window, which still has to paint.
        return false;
    }
};

TEST_F(FormsTest, ANewSchemeComesInOnePicture) {
    m_form.showModeless();
    // Lets the first painting of the window pass before the counter is installed, otherwise it
    // would be counted as well.
    QCoreApplication::processEvents();
    FrameCounter counter;
    m_form.installEventFilter(&counter);
    modGUI_Uti::ChangeTheme(2);
    EXPECT_EQ(counter.frames, 0) << "not while half of the controls have the old colours";
    EXPECT_TRUE(hand::waitUntil([&] { return counter.frames > 0; }));
    // One more round, so that a second painting that is still waiting would show up in the count.
    QCoreApplication::processEvents();
    EXPECT_EQ(counter.frames, 1);
}

TEST_F(FormsTest, ContrastFollowsTheEye) {
    EXPECT_EQ(modGUI_Uti::ColorLuminance(0xFFFFFF), 255);
    // Colours hold blue in the high byte and red in the low one. Green weighs about 0.715, so 255
    // * 0.715 gives 182, and blue about 0.072, which gives 18 for 0xFF0000.
    EXPECT_EQ(modGUI_Uti::ColorLuminance(0x00FF00), 182);
    EXPECT_EQ(modGUI_Uti::ColorLuminance(0xFF0000), 18);
    shaBar->setBackColor(0x00FF00);
    modGUI_Uti::SetContrastForeColor(shaBar);
    EXPECT_EQ(shaBar->foreColor(), role(0, 9));
}

TEST_F(FormsTest, IndicatorsTellOfTheLinkToTheCentralStation) {
    // A child of the window, which deletes it.
    auto *indicator = new TarskButton(&m_form);
    indicator->setName(u"graTransmitt"_s);
    LinkState &link = program().link;
    link.Integration = 1;
    link.IntegrationURL = u"http://erp"_s;
    link.ERPBlock = true;
    struct Case {
        const char *what;
        bool connected, packetsWaiting;
        int secondsSinceLoss;
        QString blockedFrom;
        int role, icon;
        bool alert;
    };
    // The cases run in this order on one button, so the last one also proves that the alert is
    // taken back. A block that starts in 2999 is not in force yet, one from 2024 is, and it turns
    // a working link to role 9. A loss of 3 seconds only warns, one of 7 seconds raises the alert.
    // Once the link is up, the time of the loss no longer counts.
    const Case cases[] = {
        {"up", true, false, 99, u"29990101000000"_s, 4, IC_Connected, false},
        {"sending, but not to the ERP system", true, true, 99, u"20240101000000"_s, 9, IC_Connect, false},
        {"just lost", false, true, 3, {}, 9, IC_Connect, false},
        {"down", false, true, 7, {}, 7, IC_Connect, true},
        {"up again", true, false, 7, {}, 4, IC_Connected, false},
    };
    for (const Case &c : cases) {
        link.connected = c.connected;
        link.packetsWaiting = c.packetsWaiting;
        // Counted back from now for each case, so the time that earlier cases took does not
        // matter.
        link.lostAt = Regional::SafeNow().addSecs(-c.secondsSinceLoss);
        link.ERPBlockDateTime = c.blockedFrom;
        modGUI_Uti::UpdateStatusIcons(&m_form);
        EXPECT_EQ(indicator->foreColor(), role(0, c.role)) << c.what;
        EXPECT_EQ(indicator->icon(), c.icon) << c.what;
        EXPECT_EQ(indicator->alert(), c.alert) << c.what;
    }
    modGUI_Uti::ChangeTheme(2);
    EXPECT_EQ(indicator->foreColor(), role(2, 4));
    // The call asks for scheme 0, yet the indicator must keep the colour of the scheme that the
    // program uses.
    modGUI_Uti::ApplyFormColors(&m_form, 0); // as windows do that keep their day colours
    EXPECT_EQ(indicator->foreColor(), role(2, 4));
}

TEST_F(FormsTest, AWindowOffTheScreenComesBack) {
    struct Notice : PopUpWindow {
        Notice() : PopUpWindow(u"frmNotice"_s) {}
    } notice;
    notice.showModeless();
    // The fixture's window is loaded but not shown yet, so the notice is the only window this test
    // has on the screen.
    EXPECT_FALSE(modGUI_Uti::RecoverHiddenForm()) << "a notice is no window to work with";
    m_form.showModeless();
    // Far beyond the edge of a usual desktop, also one with several screens.
    m_form.move(-40000, -40000);
    EXPECT_TRUE(modGUI_Uti::RecoverHiddenForm());
    EXPECT_TRUE(m_form.screen()->geometry().contains(m_form.pos()));
}

TEST_F(FormsTest, ScalesFromTheDesignEachTime) {
    program().device.Resize = 1;
    modGUI_Uti::ScaleFormControls(&m_form);
    // The next scaling must not start from this width. It goes back to the design, where the box
    // is 808 wide.
    txtUser->setWidth(100); // as a grid gives room to its scroll bar
    program().device.Resize = 21;
    modGUI_Uti::ScaleFormControls(&m_form);
    EXPECT_EQ(QSize(m_form.innerWidth(), m_form.innerHeight()), QSize(1920, 1080));
    // The design measures 1024 x 768, so the factors are 1.875 across and 1.40625 down. The left
    // edge 192 becomes 360 and the height 44 becomes 62. The picture stays square although the
    // factors differ, and the font follows the height.
    const double h = 1920 / 1024.0;
    const double v = 1080 / 768.0;
    EXPECT_EQ(txtUser->left(), qRound(192 * h));
    EXPECT_EQ(txtUser->height(), qRound(44 * v));
    EXPECT_EQ(graIcon->width(), graIcon->height());
    EXPECT_DOUBLE_EQ(txtUser->fontSize(), 12 * v);

    // Another size in between must leave no trace: number 5 brings back the places of the design
    // exactly, without rounding errors that add up. The left edge is margin 24 + label 160 + gap 8
    // = 192.
    program().device.Resize = 4;
    modGUI_Uti::ScaleFormControls(&m_form);
    program().device.Resize = 5;
    modGUI_Uti::ScaleFormControls(&m_form);
    EXPECT_EQ(txtUser->geometry(), QRect(192, 24, 808, 44));
    EXPECT_DOUBLE_EQ(txtUser->fontSize(), 12);
}

TEST_F(FormsTest, TranslatesAgainInAnotherLanguage) {
    // The tip holds a text key at first and is then replaced by its text. The second translation
    // still needs the key, so it has to be remembered apart from the tip.
    txtUser->setToolTipText(u"lblName"_s);
    VarnekLan::TranslateForm(&m_form);
    EXPECT_EQ(lblUser->caption(), u"User:"_s);
    EXPECT_EQ(txtUser->toolTipText(), u"Name:"_s);
    useTexts(u"es"_s);
    VarnekLan::TranslateForm(&m_form);
    EXPECT_EQ(lblUser->caption(), u"Usuario:"_s);
    EXPECT_EQ(txtUser->toolTipText(), u"Nombre:"_s);
}

TEST_F(FormsTest, EntriesOfMenuArraysHaveTheirTextInTheTag) {
    ui::Menu menu(&m_form, u"mnu"_s);
    ui::MenuEntry *first = menu.addEntry(u"mnuList"_s, {}, 0),
                  *second = menu.addEntry(u"mnuList"_s, u"x"_s, 1);
    // Both entries share the name mnuList, so the name can't choose a text. The second one has no
    // tag and keeps its caption.
    first->setTag(u"lblName"_s);
    VarnekLan::TranslateForm(&m_form);
    EXPECT_EQ(first->caption(), u"Name:"_s);
    EXPECT_EQ(second->caption(), u"x"_s);
}

TEST_F(FormsTest, ACheckBoxShowsWhatFitsBesideItsMark) {
    useTexts();
    chkActive->setTag(u"lblCompany"_s);
    const QString text = u"Company:"_s;
    // The width that the mark and its gaps take away from the caption.
    const int mark = chkActive->width() - chkActive->captionBox().width();
    for (const int missing : {0, 4}) {
        // With nothing missing, one pixel is to spare. With 4 missing the room is 3 pixels below
        // the rounded width of the text, so the caption must be cut.
        chkActive->setWidth(mark + std::ceil(chkActive->textWidth(text)) + 1 - missing);
        VarnekLan::TranslateForm(&m_form);
        EXPECT_EQ(chkActive->caption() == text, missing == 0) << qPrintable(chkActive->caption());
        EXPECT_LE(chkActive->textWidth(chkActive->caption()), chkActive->captionBox().width());
    }
}

TEST_F(FormsTest, CutsCaptionsThatDoNotFit) {
    lblUser->setWidth(30);
    VarnekLan::TranslateForm(&m_form);
    // The cut falls before the colon, which stays at the end behind the dot of the abbreviation.
    EXPECT_TRUE(lblUser->caption().endsWith(u".:"_s)) << qPrintable(lblUser->caption());
    EXPECT_LE(lblUser->textWidth(lblUser->caption()), 30);
}
