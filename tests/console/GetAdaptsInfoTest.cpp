/*
 * Puts prepared answers in place of the system's two steps, the look whether there are adapters
 * and the fetching of the list, and checks what ListAdapters() makes of them. A first step that
 * finds some leads on to the second, one that finds none empties the list, and other codes end in
 * a RunTimeError whose number and text tell the step and the cause. The replacement is global, so
 * it is taken back at the end.
 */
#include "console/server/GetAdaptsInfo.h"
#include "platform/RunTimeError.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace GetAdaptsInfo;

TEST(GetAdaptsInfo, TellsNoneFromNoAnswer) {
    // The second numbers, 7 for the look and 8 for the list, return in the texts as system error 7
    // and 8 and so show which step failed. The list holds two adapters, one of them without an
    // address.
    const auto answerWith = [](int look, int list) {
        use([=](Step step) {
            return step == Look ? Answer{look, 7} : Answer{list, 8, {{.address = u"10.0.0.5"_s}, {}}};
        });
    };
    // Starts with five entries, so a size of 2 proves that the list is replaced and not added to.
    QList<identity::Adapter> adapters(5);
    answerWith(ThereAreSome, Done);
    EXPECT_EQ(ListAdapters(adapters), 2);
    EXPECT_EQ(adapters.size(), 2);
    EXPECT_TRUE(IsLocalAddress(u"10.0.0.5"_s));
    EXPECT_FALSE(IsLocalAddress(u"localhost"_s));
    EXPECT_FALSE(IsLocalAddress(QString())) << "an adapter without address";
    answerWith(ThereIsNone, Done);
    EXPECT_EQ(ListAdapters(adapters), 0);
    EXPECT_FALSE(IsLocalAddress(u"10.0.0.5"_s));

    struct Case {
        int look;
        int list;
        quint32 number;
        const char *description;
    };
    // Rows with 111 pass the look and fail at the list; in the others the look itself fails, and
    // their 0 for the list plays no part.
    const Case cases[] = {{0, 0, 0x8004B700, "Early Success: internal error"},
                          {50, 0, 0x8004B710, "is not supported by this OS"},
                          {87, 0, 0x8004B720, "Bad Parameters: internal error"},
                          {5, 0, 0x8004B770, "system error 7"},
                          {111, 50, 0x8004B730, "Late Failure: is not supported by this OS"},
                          {111, 87, 0x8004B740, "Late Failure, Bad Parameters: internal error"},
                          {111, 111, 0x8004B750, "Late Failure: buffer overflow"},
                          {111, 232, 0x8004B760, "Late Failure: system error 8"}};
    for (const Case &one : cases) {
        answerWith(one.look, one.list);
        try {
            ListAdapters(adapters);
            ADD_FAILURE() << one.description;
        } catch (const RunTimeError &error) {
            EXPECT_EQ(quint32(error.number()), one.number);
            EXPECT_EQ(error.description(), u"GetAdaptersInfo "_s + QLatin1StringView(one.description));
        }
        // The loopback address counts as local even while the query fails.
        EXPECT_TRUE(IsLocalAddress(u"127.0.0.1"_s));
    }
    EXPECT_EQ(adapters.size(), 2) << "a failure leaves the list alone";
    // An empty function brings back the real query, which must agree with identity::adapters().
    use({});
    EXPECT_EQ(ListAdapters(adapters), identity::adapters().size());
}
