/*
 * Walks through the tips of a window and checks which balloon is seen, with which bubble and in
 * which order. The fixture builds a form with three buttons in different corners, and activate()
 * registers a tip for each and starts the walk. The tips module keeps its state for the whole
 * program, so it is reset before each test. Its ways out, storing a change and opening a help
 * page, are replaced by functions that write into lists the tests can read.
 */
#include "controls/button/Balloon.h"
#include "controls/button/TarskButton.h"
#include "controls/button/TransPictureBox.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/Window.h"
#include "core/ui/modTooltips.h"
#include "platform/ui/Label.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

// The window of the self-inspection tasks with three of its controls.
class TooltipsTest : public testing::Test {
protected:
    // Resets what an earlier test may have left, both the switch and the tips already seen, before
    // the form is built.
    TooltipsTest() {
        useTexts();
        modTooltips::setTooltipsOff(false);
        modTooltips::ResetTooltips();
        // Stands in for the real sending and reports success, so a stored setting can be read as
        // text.
        modTooltips::sendChange = [this](const QString &, const ChangeRecord &change) {
            changes << change.text();
            return true;
        };
        headerActions().showHelp = [this](const QString &page) { opened << VarnekLan::helpAddress(page); };
        program().person.Id = u"ana"_s;
        form.setBackColor(0xFFFFFF);
        form.setInnerSize(1024, 768);
        panel = new ui::Widget(&form);
        // The panel ends at the right edge, 800 + 224 = 1024. Its button therefore lies at 900, 24
        // of the form, the top right corner, and hides along with the panel.
        panel->setGeometry(800, 0, 224, 300);
        place(form, u"cmbStatus"_s, {24, 24, 200, 44});
        place(*panel, u"cmdSearch"_s, {100, 24, 100, 44});
        place(form, u"cmdRep"_s, {900, 700, 100, 44});
        parts = ui::addBalloon(&form);
        form.showModeless();
    }
    // Both hooks hold a pointer to this fixture and must be emptied before it is gone.
    ~TooltipsTest() override {
        modTooltips::sendChange = {};
        headerActions() = {};
        resetProgram();
    }

    void place(ui::Widget &container, const QString &name, const QRect &box) {
        auto *button = new TarskButton(&container);
        button->setName(name);
        button->setGeometry(box);
        button->setCaption(name);
    }
    void activate() {
        modTooltips::BindTooltipControls(&form);
        // A key is "tINI" and the name of the control. The first key comes again at the end, and
        // the walk must still show that tip once only.
        for (const auto &key : {u"tINIcmbStatus"_s, u"tINIcmdSearch"_s, u"tINIcmdRep"_s, u"tINIcmbStatus"_s})
            modTooltips::FindFormTooltip(&form, key, u"AutoctrlWindow.html"_s);
        modTooltips::ResumeTooltips(&form);
    }
    // The balloon's text, and which bubble is seen.
    QString shown() const {
        // Gives for example "4 Choose the status...". A second visible bubble would add its digit
        // in front and break the comparison, and a hidden label gives an empty text whatever the
        // bubbles do.
        QString clouds;
        for (size_t i = 0; i < 4; ++i)
            clouds += parts.clouds[i]->visible() ? QString::number(i + 1) : QString();
        return parts.label->visible() ? clouds + u' ' + parts.label->caption() : QString();
    }

    ui::Form form{u"frmAutoCont"_s};
    ui::Widget *panel = nullptr;
    ui::Balloon parts;
    QStringList changes, opened;
};

TEST_F(TooltipsTest, WalksThroughTheTipsOfAWindowOnce) {
    panel->hide();
    activate();
    EXPECT_TRUE(shown().startsWith(u"4 Choose the status"_s)) << shown().toStdString();
    hand::shot(form, u"tooltip"_s);
    modTooltips::ShowNextTooltip();
    EXPECT_TRUE(shown().startsWith(u"2 "_s)) << "what stands on a hidden panel is passed over";
    // The button ends at 744 of 768, so a balloon placed below it would leave the form.
    EXPECT_LE(parts.balloon->top() + parts.balloon->height(), form.innerHeight());
    hand::shot(form, u"tooltip-lower"_s);
    modTooltips::ShowNextTooltip();
    EXPECT_EQ(shown(), QString());

    panel->show();
    // The other two tips have been seen, so only that of the panel's button is left.
    activate();
    EXPECT_TRUE(shown().startsWith(u"1 "_s)) << "and has its turn at the next activation";
    // Resuming without asking for the next tip keeps the present one.
    modTooltips::ResumeTooltips(&form);
    EXPECT_TRUE(shown().startsWith(u"1 "_s));
    panel->hide();
    modTooltips::ResumeTooltips(&form);
    EXPECT_EQ(shown(), QString()) << "it goes with what it explains";
    panel->show();
    // The tip counts as seen although it vanished with its panel, so nothing remains to be shown.
    activate();
    EXPECT_EQ(shown(), QString());
}

TEST_F(TooltipsTest, PassesOverAGreyButtonUntilItWorks) {
    ui::Widget &status = *form.find<TarskButton>(u"cmbStatus"_s);
    status.setEnabled(false);
    activate();
    // With the status button disabled, the next key in the order of activate() has its turn, the
    // button on the panel.
    EXPECT_TRUE(shown().startsWith(u"1 "_s)) << shown().toStdString();
    status.setEnabled(true);
    // Takes the present tip away first; the status button, passed over but not marked as seen,
    // then comes before the one at the bottom.
    modTooltips::HideTooltip();
    activate();
    EXPECT_TRUE(shown().startsWith(u"4 Choose the status"_s)) << shown().toStdString();
}

TEST_F(TooltipsTest, IsDarkAtNight) {
    // Has to be set before activate(), as the balloon gets its colours when it is shown.
    program().device.Theme = 2;
    activate();
    hand::shot(form, u"tooltip-night"_s);
    // Reads a pixel near the upper edge of the painted balloon. Lightness runs from 0 to 255, so
    // paper below 100 and letters above 200 make a dark balloon with bright text.
    const QColor paper = parts.balloon->grab().toImage().pixelColor(20, 6);
    EXPECT_LT(paper.lightness(), 100);
    EXPECT_GT(ui::toQColor(parts.label->foreColor()).lightness(), 200);
}

TEST_F(TooltipsTest, StoresThatTheUserWantsNoTips) {
    activate();
    ShownMessages messages;
    // One answer for each question, in this order: 6 is Yes, 7 is No.
    messages.answers = {6, 7};
    modTooltips::DisableTooltips(true);
    EXPECT_EQ(shown(), QString());
    EXPECT_TRUE(changes.isEmpty()) << "Yes brings them back at the next log-on";
    // After Yes nothing is stored, yet the tips stay off when the window is activated again.
    activate();
    EXPECT_EQ(shown(), QString());
    modTooltips::DisableTooltips(true);
    modTooltips::EnableTooltips();
    // The No stored the 0 and EnableTooltips the 1, both for the person set in the fixture.
    EXPECT_THAT(changes, ElementsAre(u"Pers\tUO\tTooltips=0\tId=ana"_s, u"Pers\tUO\tTooltips=1\tId=ana"_s));
}

TEST_F(TooltipsTest, OpensTheTipsPageInALanguageThatHasOne) {
    program().company.WebServerUrl = u"http://server"_s;
    // The address expected below has "en" in it: a language without a tips page falls back to
    // English.
    program().language.CurrentLanguage = u"de"_s;
    activate();
    hand::click(*parts.help);
    // Waits for the hook instead of expecting it to have run as soon as the click returns.
    EXPECT_TRUE(hand::waitUntil([&] { return !opened.isEmpty(); }));
    EXPECT_THAT(opened, ElementsAre(u"http://server/tarskZ9/help/en/AutoctrlWindow.html"_s));
}
