/*
 * Checks how PlantWalk turns pages within a level, goes down and up between levels, and keeps each
 * level's page on the way.
 */
#include "app/PlantWalk.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

static QList<PlantWalk::Item> numbered(int count) {
    QList<PlantWalk::Item> items;
    for (int i = 0; i < count; ++i)
        items.append({.id = QString::number(i)});
    return items;
}

TEST(PlantWalk, KeepsThePageOfEachLevel) {
    PlantWalk walk;
    EXPECT_FALSE(walk.leave());
    walk.begin(u"0000000001"_s);
    EXPECT_EQ(walk.areaToAsk(), QString());
    walk.setItems(numbered(25), false);
    // Twelve items fill a page, so 25 make pages starting at 0, 12 and 24. Two turns succeed, the
    // third fails, and only tile 0 is filled.
    EXPECT_TRUE(walk.nextPage() && walk.nextPage());
    EXPECT_FALSE(walk.nextPage());
    EXPECT_EQ(walk.onTile(0)->id, u"24"_s);
    EXPECT_EQ(walk.onTile(1), nullptr);

    walk.enterNamed(u"A1-Line 3-B: 82%\r\nmore"_s);
    EXPECT_EQ(walk.caption(1), u" A1-Line 3-B "_s);
    EXPECT_TRUE(walk.items().isEmpty()) << "they belong to the level above";
    walk.setItems(numbered(12), true);
    EXPECT_FALSE(walk.hasNextPage());

    EXPECT_TRUE(walk.leave());
    // With one item fewer, the remembered start of 24 lies past the end, so the walk falls back to
    // 12.
    walk.setItems(numbered(24), false);
    EXPECT_EQ(walk.first(), 12) << "the last page that is left";
    EXPECT_TRUE(walk.previousPage());
    EXPECT_FALSE(walk.previousPage());

    walk.follow({u"A7-Press"_s, u"A1-Hall"_s});
    EXPECT_EQ(walk.areaId(), u"A7"_s);
    walk.cutBehind(0);
    EXPECT_FALSE(walk.isBelowTop());
}
