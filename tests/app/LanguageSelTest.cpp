/*
 * Steps down a list of two languages and checks which one the window hands back.
 */
#include "app/frmLanguageSel.h"
#include "tests/support/print.h"
#include "tests/support/ui/Hand.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(frmLanguageSel, HandsBackTheLanguageThatIsShown) {
    frmLanguageSel form({{u"Z9Lang_en"_s, u"English"_s, u"1.0"_s}, {u"Z9LANG_DE"_s, u"Deutsch"_s, u"1.0"_s}});
    form.showModeless();
    auto &shown = hand::control<ui::Label>(form, u"lblLanguage"_s);
    auto &down = hand::control<TarskButton>(form, u"cmdDown"_s);
    EXPECT_EQ(shown.caption(), u"English-1.0"_s);
    hand::click(down);
    ASSERT_TRUE(hand::waitUntil([&] { return shown.caption() == u"Deutsch-1.0"_s; }));
    EXPECT_FALSE(down.enabled());
    // The close box counts as OK.
    form.close();
    // Z9LANG_DE comes back as de, without its prefix and in small letters; Deutsch was shown when
    // the form was closed.
    EXPECT_EQ(form.StrLanSelected, u"de"_s);
}
