// Draws buttons by day and by night; with TARSK_SHOTS set the pictures can be looked at.
#include "controls/button/TarskButton.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ButtonLook, ByDayAndNight) {
    for (const bool night : {false, true}) {
        ui::Form form(u"frmButtons"_s);
        form.setBackColor(night ? 0x161616 : 0xFFFFFF);
        // The form is the parent of each button and deletes it, so the returned pointers are only
        // for further settings.
        const auto make = [&](const QRect &box, const QString &caption, int icon) {
            auto *button = new TarskButton(&form);
            button->setGeometry(box);
            button->setBackColor(night ? 0x606060 : 0xEEEEEE);
            button->setStrokeColor(night ? 0 : 0xDCDCDC);
            button->setCaption(caption);
            button->setIcon(icon);
            return button;
        };
        make({16, 16, 168, 44}, u"Connection"_s, IC_Connect);
        make({200, 16, 168, 44}, u"Log in"_s, IC_Login)->setFocus();
        make({384, 16, 168, 44}, u"Not allowed now"_s, IC_Save)->setEnabled(false);
        make({568, 16, 168, 44}, u"Save and close the window"_s, IC_None);
        // Replaces the face colour that make has chosen, by day and by night alike.
        make({16, 264, 200, 44}, u"Pump housing"_s, IC_None)->setBackColor(0x44EF93);
        make({232, 264, 120, 44}, u"A line of a menu"_s, IC_Copy)->setFlat(true);
        // Icons and captions are paired by index, so both lists need the six entries that the loop
        // reads.
        const int icons[] = {IC_Schedule, IC_Results, IC_Status, IC_Consumption, IC_Autocontrol, IC_Graphic};
        const QString captions[] = {u"Orders"_s, u"Production"_s, u"Time sheet"_s,
                                    u"Energy"_s, u"Tasks"_s,      u"SPC"_s};
        for (int i = 0; i < 6; ++i) {
            // Large buttons are 80 wide in steps of 88, which leaves gaps of 8. Index 3, the
            // energy button, is disabled.
            make({16 + 88 * i, 76, 80, 88}, captions[i], icons[i])->setEnabled(i != 3);
            make({16 + 56 * i, 180, 48, 48}, {}, icons[i]);
            make({16 + 36 * i, 240, 28, 24}, {}, icons[i]);
            // Three digits to a row: i = 4 gives column 1 and row 1, so the 5 stands at (480,
            // 244).
            auto *digit =
                make({400 + 80 * (i % 3), 180 + 64 * (i / 3), 72, 56}, QString::number(i + 1), IC_None);
            digit->setFontResize(true);
        }
        form.resize(760, 320);
        form.showModeless();
        hand::shot(form, night ? u"buttons-night"_s : u"buttons-day"_s);
        // The point (128, 80) lies 24 pixels into the second large button, which starts at 104,
        // and 4 below its top. There the plain face colour must show, free of stroke, icon and
        // caption.
        EXPECT_EQ(form.grab().toImage().pixelColor(40 + 88, 80),
                  QColor(ui::toQColor(night ? 0x606060 : 0xEEEEEE)));
    }
}
