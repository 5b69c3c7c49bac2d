#include "app/frmSplash.h"
#include "core/system/ProgramState.h"
#include "tests/support/Texts.h"
#include "tests/support/print.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(frmSplash, StaysDuringTheStartAndClosesAsAboutBox) {
    useTexts();
    frmSplash window;
    auto &version = hand::control<ui::Label>(window, u"lblVersion"_s);
    const auto &result = hand::control<ui::Label>(window, u"lblResult"_s);
    window.ShowSplash();
    window.ShowStatus(u"Marking as alive"_s);
    EXPECT_EQ(result.caption(), u"Marking as alive..."_s);
    hand::click(version);
    EXPECT_TRUE(window.visible());
    window.unload();

    window.ShowAbout();
    EXPECT_EQ(result.caption(), u"Acknowledgements"_s);
    EXPECT_TRUE(hand::control(window, u"lblRegInfo"_s).visible());
    // All 31 entries, then the first one again.
    auto &timer = hand::control<ui::Timer>(window, u"tmrAcknow"_s);
    for (int i = 0; i < 31; ++i)
        emit timer.ticked();
    EXPECT_EQ(result.caption(), u"Acknowledgements"_s);
    hand::click(version);
    EXPECT_FALSE(window.visible());
    emit timer.ticked(); // nothing is left to show
    resetProgram();
}
