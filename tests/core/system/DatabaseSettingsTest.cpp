/*
 * Checks that lines of name=value fill an account: spaces around a value are dropped, only the
 * first "=" splits, unknown names are passed over, and a name that the file lacks keeps its
 * default, here directorySchema.
 */
#include "core/system/DatabaseSettings.h"

#include <QTemporaryFile>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(DatabaseSettings, TakesOverWhatTheFileNames) {
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write("host = db.plant\r\nport=3307\npassword=a=b;\"c\"\nunknown=1\n\n");
    file.flush();
    DatabaseAccount account;
    EXPECT_TRUE(readDatabaseSettings(file.fileName(), account));
    EXPECT_EQ(account.host, u"db.plant"_s);
    EXPECT_EQ(account.port, 3307);
    EXPECT_EQ(account.password, u"a=b;\"c\""_s);
    EXPECT_EQ(account.directorySchema, u"tarskz9"_s);
    EXPECT_FALSE(readDatabaseSettings(file.fileName() + u"x"_s, account));
}
