// What is so as soon as a program has begun. It has a main function of its own: nobody may have asked before.
#include "platform/paths.h"

#include <gtest/gtest.h>
#include <private/qcoreapplication_p.h>

using namespace Qt::StringLiterals;

// Connections that are opened side by side all ask for it, and Qt can't find it for two at a time.
TEST(Start, KnowsItsFolderBeforeThereAreThreads) {
    char name[] = "test";
    char *arguments[] = {name, nullptr};
    int count = 1;
    const QCoreApplication app(count, arguments);
    EXPECT_TRUE(QCoreApplicationPrivate::cachedApplicationFilePath) << "the first ones would look for it";
    EXPECT_EQ(paths::programFolder(), QFileInfo(u"/proc/self/exe"_s).canonicalPath());
}

int main(int argc, char **argv) {
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
