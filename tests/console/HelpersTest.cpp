// Lists of machines, recipients of mail, folders and counters.
#include "console/company/machineLists.h"
#include "console/counterDifference.h"
#include "console/server/folders.h"
#include "platform/clock.h"
#include "tests/console/ConsoleTest.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

class MachineListsTest : public ConsoleTest {
protected:
    // Order and id disagree on purpose, and C is the one machine that is not productive. O'N has a
    // quote in the id and no address; JO is assigned to no machine.
    MachineListsTest() {
        database().run(u"INSERT INTO z9mach (Id,`Order`,ProcessType) VALUES ('B',1,0),('A',2,2),('C',3,1);"
                       "INSERT INTO z9pers (Id,Email01) VALUES "
                       "('ANA','ana@example.com'),('O\\'N',''),('JO','jo@example');"
                       "INSERT INTO z9pema VALUES ('ANA','A'),('ANA','C'),('O\\'N','A')"_s);
    }
    // The entry put in beforehand must be gone afterwards: the list is replaced, not extended.
    static QStringList machines(const QString &person, bool onlyProductive) {
        QStringList list{u"former"_s};
        modCentralWin::BuildMachinesQuery(person, list, onlyProductive);
        return list;
    }
};

TEST_F(MachineListsTest, TellWhoseMachinesTheyAreAndWhoGetsMail) {
    const auto session = sessionOf(database());
    // The functions below are given no database; the turn makes this session the one they work
    // with, so it must last as long as the calls.
    const Session::Turn turn(*session);
    EXPECT_EQ(machines({}, false), QStringList({u"B"_s, u"A"_s, u"C"_s}));
    EXPECT_EQ(machines({}, true), QStringList({u"B"_s, u"A"_s}));
    // ANA has A and C, and C falls out as not productive.
    EXPECT_EQ(machines(u"ANA"_s, true), QStringList{u"A"_s});

    // In the first case nothing is filtered: O'N has no address and goes together with the name
    // Nobody, ana is found in spite of the small letters, and the two recipients without names
    // leave empty places, hence X;;. For A, JO is dropped as not assigned, while the plain address
    // b@c stays. For B nobody is left.
    const struct {
        QString process, recipients, names, addresses, keptNames;
    } cases[] = {
        {{}, u"x@y;O'N;ana;z.example"_s, u"X;Nobody"_s, u"x@y;ana@example.com;z.example"_s, u"X;;"_s},
        {u"A"_s, u"ANA;JO;b@c"_s, u"Ana;Jo;Bo"_s, u"ana@example.com;b@c"_s, u"Ana;Bo"_s},
        {u"B"_s, u"ANA"_s, u"Ana"_s, {}, {}}};
    for (const auto &[process, recipients, names, addresses, keptNames] : cases) {
        // Both texts are changed in place, so the constant case is copied first.
        QString to = recipients, called = names;
        modCentralWin::EmailFromIdAndFilterByProcess(process, to, called);
        EXPECT_EQ(to, addresses);
        EXPECT_EQ(called, keptNames);
    }
}

// The clock is frozen, so the age of an entry depends only on the steps: at 299 seconds the old
// answer still holds although the row is deleted, at 300 the database is asked again. The look at
// 299 seconds does not prolong the entry.
TEST_F(MachineListsTest, AreRememberedForFiveMinutes) {
    const auto session = sessionOf(database());
    const Session::Turn turn(*session);
    clockwork::freezeAt(QDateTime(QDate(2024, 3, 1), QTime(9, 30), Qt::UTC));
    EXPECT_TRUE(modCentralWin::PersProcFromCacheOrCache(u"ANA"_s, u"A"_s));
    database().run(u"DELETE FROM z9pema"_s);
    clockwork::step(299'000);
    EXPECT_TRUE(modCentralWin::PersProcFromCacheOrCache(u"ANA"_s, u"A"_s));
    clockwork::step(1'000);
    EXPECT_FALSE(modCentralWin::PersProcFromCacheOrCache(u"ANA"_s, u"A"_s));
    clockwork::unfreeze();
}

TEST(Folders, AreMadeWithThoseAboveThem) {
    const QTemporaryDir place;
    // Mixes both separators; the backslash has to count as one too, so three levels are made and
    // none has it in its name.
    const QString folder = place.path() + u"/a\\b c/d"_s;
    QString error;
    // Without the second argument set, the function only looks and creates nothing.
    EXPECT_FALSE(modCentralWin::DirectoryExist(folder, false, error));
    EXPECT_TRUE(modCentralWin::DirectoryExist(folder, true, error)) << error.toStdString();
    EXPECT_TRUE(QFileInfo(place.path() + u"/a/b c/d"_s).isDir());
    ASSERT_TRUE(QFile(place.path() + u"/file"_s).open(QIODevice::WriteOnly));
    EXPECT_FALSE(modCentralWin::DirectoryExist(place.path() + u"/file/x"_s, true, error));
    // The message names the level that stands in the way, here the plain file, and not the whole
    // path that was asked for.
    EXPECT_TRUE(error.startsWith(u"Error in line 70 creating directory %1/file ("_s.arg(place.path())))
        << error.toStdString();
}

// Behind the modulus the count goes on: from modulus - 10 to 5 makes 10 + 5 = 15. A former value
// of 7 can't belong to a modulus of 3, so the counter is taken as restarted and 5 counts, or 0 if
// the last argument is set. The final line expects the tiny remainder of 0.20000000004 to be
// rounded away.
TEST(CounterDifference, CountsOnBehindTheModulus) {
    constexpr double modulus = 4294967296;
    EXPECT_EQ(modCentralWin::CounterDifference(7, 5, modulus, false), 2);
    EXPECT_EQ(modCentralWin::CounterDifference(5, modulus - 10, modulus, false), 15);
    EXPECT_EQ(modCentralWin::CounterDifference(5, 7, 3, false), 5);
    EXPECT_EQ(modCentralWin::CounterDifference(5, 7, 3, true), 0);
    EXPECT_DOUBLE_EQ(modCentralWin::CounterDifference(0.30000000004, 0.1, modulus, false), 0.2);
}
