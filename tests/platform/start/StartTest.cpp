// What a program does first, again and again: it has a main function of its own.
#include "platform/paths.h"

#include <QCoreApplication>
#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using namespace Qt::StringLiterals;

// As connections do that are opened side by side.
TEST(Start, ThreadsMayAskAtOnceWhereTheProgramIs) {
    char name[] = "test";
    char *arguments[] = {name, nullptr};
    int count = 1;
    for (int start = 0; start < 3'000; ++start) {
        const QCoreApplication app(count, arguments);
        std::atomic<int> waiting = 2;
        QString places[2];
        const auto ask = [&](QString &place) {
            for (--waiting; waiting > 0;) { // at the same moment, within nanoseconds
            }
            place = paths::programFolder() + u"/logins"_s;
        };
        std::thread other(ask, std::ref(places[1]));
        ask(places[0]);
        other.join();
        ASSERT_EQ(places[0], places[1]);
    }
}

int main(int argc, char **argv) {
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
