/*
 * Keeps the way back through the forms a user has visited, and shows what becomes of it when a
 * form is visited twice, replaced or destroyed. HistoryAdd puts a form at the end, BackName and
 * BackFrm look at the last one, and BackGo shows it and takes it off.
 */
#include "core/ui/Visited.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Visited, LeadsBackThroughTheForms) {
    ui::Form main(u"frmMain"_s), a(u"frmA"_s), b(u"frmB"_s), c(u"frmC"_s), d(u"frmD"_s);
    main.load();
    Visited history;
    // A form opened from itself is reported with true and leaves no entry.
    EXPECT_TRUE(history.HistoryAdd(&a, &a));
    EXPECT_EQ(history.BackFrm(), nullptr);
    for (ui::Form *form : {&a, &b, &c, &b})
        EXPECT_FALSE(history.HistoryAdd(&d, form));

    b.showModeless();
    // Hides the last form but keeps its entry, so BackGo can still show it.
    history.BackHide();
    EXPECT_FALSE(b.isVisible());
    history.BackGo();
    EXPECT_TRUE(b.isVisible());
    EXPECT_EQ(history.BackName(), u"frmC"_s) << "the second visit of B took the place of the first";

    // The history is now A, C. D becomes the last entry, and removing C leaves it so.
    history.HistoryReplace(&d);
    history.BackRemove(&c);
    EXPECT_EQ(history.BackName(), u"frmD"_s);
    history.HistoryClear(false);
    EXPECT_EQ(history.BackName(), QString());
    EXPECT_FALSE(main.isVisible());
    // With no entry left, the way back leads to the main form, which until now was loaded but not
    // shown.
    history.BackGo();
    EXPECT_TRUE(main.isVisible());
}

TEST(Visited, SkipsFormsThatAreGone) {
    ui::Form a(u"frmA"_s), d(u"frmD"_s);
    auto gone = std::make_unique<ui::Form>(u"frmB"_s);
    Visited history;
    history.HistoryAdd(&d, &a);
    history.HistoryAdd(&d, gone.get());
    gone.reset();
    // The entry of the destroyed form still holds its place: D takes that one, and A before it
    // stays.
    history.HistoryReplace(&d);
    EXPECT_EQ(history.BackName(), u"frmD"_s);
    history.BackGo();
    EXPECT_EQ(history.BackName(), u"frmA"_s) << "only the form that is gone was replaced";

    gone = std::make_unique<ui::Form>(u"frmB"_s);
    history.HistoryAdd(&d, gone.get());
    gone.reset();
    // Passes over the form that is gone and shows the one before it.
    history.BackGo();
    EXPECT_TRUE(a.isVisible());
}
