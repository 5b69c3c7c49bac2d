/*
 * Stores two opinions and checks for which record the badge appears.
 */
#include "app/modGUI_Uti_records.h"
#include "platform/ui/Form.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class LevelBadgeTest : public DatabaseTest {};

TEST_F(LevelBadgeTest, ShowsTheLatestOpinionOnARecord) {
    database().run(u"INSERT INTO z9regi (Id,Level,Link,Created) VALUES ('1',21,'TSTUx','20240101100000'),"
                   "('2',1,'TSTUy','20240101100000')"_s);
    ui::Form form;
    TarskButton badge(&form);
    modGUI_Uti::ShowLevelBadge(&badge, u"TSTUx"_s);
    EXPECT_TRUE(badge.visible());
    EXPECT_EQ(badge.icon(), IC_Congratulation);
    // TSTUy has a row, but with level 1, and TSTUz has none; both must leave the badge hidden,
    // although it was visible before.
    for (const QString &link : {u"TSTUy"_s, u"TSTUz"_s}) {
        modGUI_Uti::ShowLevelBadge(&badge, link);
        EXPECT_FALSE(badge.visible());
    }
}
