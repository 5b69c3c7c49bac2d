#include "core/db/NamedLock.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class NamedLockTest : public DatabaseTest {};

// Inside a transaction the program speaks over its other connection, as another terminal would.
TEST_F(NamedLockTest, IsHeldByOneAtATime) {
    {
        const NamedLock first(u"counter"_s);
        EXPECT_TRUE(bool(first));
        const DbTransaction other;
        EXPECT_FALSE(bool(NamedLock(u"counter"_s, 0)));
        EXPECT_TRUE(bool(NamedLock(u"another"_s, 0)));
    }
    const DbTransaction other;
    EXPECT_TRUE(bool(NamedLock(u"counter"_s, 0)));
}
