/*
 * Checks that a typed time of day lands on the right day of a shift, that a machine's state yields
 * the badges belonging to the roles of the current person, and that a colour gives the same letter
 * in each scheme. The badge and colour tests write to the program's shared person and theme, so
 * both end with resetProgram().
 */
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/machine/Macs.h"
#include "data/machine/notifications.h"
#include "data/people/Pers.h"
#include "data/recordTexts.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

TEST(TimeOfDayToStamp, PutsATimeOnItsDayOfTheShift) {
    const QString start = u"20260105220000"_s, end = u"20260106060000"_s;
    EXPECT_EQ(modMain::TimeOfDayToStamp(start, end, u"23:00:00"_s), u"20260105230000"_s);
    EXPECT_EQ(modMain::TimeOfDayToStamp(start, end, u"02:00:00"_s), u"20260106020000"_s);
    EXPECT_EQ(modMain::TimeOfDayToStamp(start, end, u"2:00:00"_s), u"20260106020000"_s); // as people type it
    // In the hour of the start, but before it.
    EXPECT_EQ(modMain::TimeOfDayToStamp(u"20260105063000"_s, u"20260106063000"_s, u"06:15:00"_s),
              u"20260106061500"_s);
    // The next 05:00 would come after the end at 14:00, so the time stays on the day of the start,
    // although it lies before it.
    EXPECT_EQ(modMain::TimeOfDayToStamp(u"20260105060000"_s, u"20260105140000"_s, u"05:00:00"_s),
              u"20260105050000"_s);
}

TEST(notificationBadges, ShowsWhatThePersonAnswersFor) {
    Macs state;
    state.Ti0_Col = 4;
    state.Ti1_Col = 6;
    state.Ti2_Col = 7;
    state.SPC0_Col = 20;
    state.SPC1_Col = 2;
    const auto badgesFor = [&](qint64 roles) {
        Pers person;
        person.Id = u"P"_s;
        person.Roles = roles;
        SetCurrentPerson(person);
        return modGUI_Uti::notificationBadges(state).join(u' ');
    };
    // The last letter is that of a state colour: 4 gives G, 6 gives Y, 7 gives R, 20 gives E and 2
    // gives O, as in the test of ColourLetter.
    EXPECT_EQ(badgesFor(0), u"NTG NQE"_s);
    EXPECT_EQ(badgesFor(1 << 7), u"NTY NQE"_s);
    EXPECT_EQ(badgesFor(1 << 7 | 1 << 11 | 1 << 13), u"NTR NQO"_s);
    state.Ti2_Col = 0;
    EXPECT_EQ(badgesFor(1 << 7 | 1 << 11), u"NTY NQE"_s);
    SetCurrentPerson({});
    resetProgram();
}

// The server's colours may be of another scheme than the one that was chosen on the terminal.
TEST(ColourLetter, KnowsAStateInEveryScheme) {
    for (const int own : {0, 5}) {
        program().device.Theme = own;
        for (int scheme = 0; scheme < modCommon::colorSchemes; ++scheme) {
            QString letters;
            for (const int role : {4, 7, 6, 20, 2, 9})
                letters += modGUI_Uti::ColourLetter(modCommon::GetThemeColor(scheme, role));
            EXPECT_EQ(letters, u"GRYEOR"_s) << own << ' ' << scheme;
        }
    }
    resetProgram();
}
