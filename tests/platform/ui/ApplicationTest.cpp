/*
 * Throws errors from event handlers and checks that the program goes on. From keys and timers an
 * error reaches ui::tellFailedEvent as text, while a direct call of unload passes it on to its
 * caller. That hook is shared by the whole program and refers to variables of the test, so it is
 * emptied at the end.
 */
#include "platform/ui/Application.h"
#include "platform/RunTimeError.h"
#include "platform/ui/Form.h"
#include "platform/ui/Timer.h"
#include "tests/support/ui/Hand.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Application, GoesOnAfterAnErrorInAnEvent) {
    ui::Form form(u"frmTest"_s);
    form.setKeyPreview(true);
    QObject::connect(&form, &ui::Form::keyPressed,
                     [](int &, int) { throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s); });
    form.showModeless();

    QStringList told;
    ui::tellFailedEvent = [&](const QString &error) {
        told.append(error);
        hand::key(form, Qt::Key_A); // fails again while the first error is shown
    };
    hand::key(form, Qt::Key_A);
    // The key pressed inside the hook failed as well but wasn't told, or this would go on without
    // end. The next key is told again.
    EXPECT_EQ(told, QStringList{u"6-Overflow"_s});
    hand::key(form, Qt::Key_A);
    EXPECT_EQ(told.size(), 2);
    ui::tellFailedEvent = {};
}

TEST(Application, ATimerGoesOnAfterAnError) {
    ui::Timer timer(nullptr, u"tmrTest"_s, 1, true);
    int ticks = 0, failures = 0;
    ui::tellFailedEvent = [&](const QString &) { ++failures; };
    QObject::connect(&timer, &ui::Timer::ticked, [&] {
        if (++ticks == 1)
            throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    });
    EXPECT_TRUE(hand::waitUntil([&] { return ticks > 1; }));
    EXPECT_EQ(failures, 1);
    ui::tellFailedEvent = {};
}

// It asks whether to save, and the database is away.
TEST(Application, AWindowCanBeClosedAfterAnError) {
    ui::Form form(u"frmTest"_s);
    form.showModeless();
    int asked = 0;
    QObject::connect(&form, &ui::Form::queryUnload, [&] {
        if (++asked == 1)
            throw RunTimeError(RunTimeError::Overflow, u"Overflow"_s);
    });
    // The failed attempt must leave the form able to ask again, which the second call does.
    EXPECT_THROW(form.unload(0), RunTimeError);
    EXPECT_TRUE(form.unload(0));
    EXPECT_EQ(asked, 2);
}
