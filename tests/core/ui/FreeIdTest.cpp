/*
 * Tests GetNextFreeId on a scratch table: it fills the smallest gap, goes on with letters after 9
 * and gives an empty string after TerminateWin.
 */
#include "core/db/EDB.h"
#include "core/ui/display.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class FreeIdTest : public DatabaseTest {};

TEST_F(FreeIdTest, TakesTheSmallestFreeNumber) {
    const auto next = [](const QStringList &added = {}) {
        return VarnekUti::GetNextFreeId(u"Mach"_s, u"Id"_s, added);
    };
    database().run(u"DELETE FROM z9mach"_s);
    EXPECT_EQ(next(), u"1"_s);
    database().run(u"INSERT INTO z9mach (Id) VALUES ('1'),('2'),('4'),('007')"_s);
    EXPECT_EQ(next(), u"3"_s);
    // Rows not stored yet count by the key before their tab: 3 is taken here, 4 in the table.
    EXPECT_EQ(next({u"3\tNew press"_s}), u"5"_s);
    // The database takes "a" and "A" for the same key.
    database().run(u"INSERT INTO z9mach (Id) VALUES ('3'),('5'),('6'),('7'),('8'),('9'),('a')"_s);
    EXPECT_EQ(next(), u"B"_s);
    edb().TerminateWin();
    EXPECT_EQ(next(), QString());
}
