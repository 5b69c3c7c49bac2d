/*
 * Checks a reader that answers questions apart from the window: ask() returns at once, and the
 * answer reaches the callback while waitUntil() lets events run. The tests collect answers in a
 * list and compare its size and order, which shows dropped answers as well as those that came. Two
 * tests start servers of their own, because stopping or halting one would disturb the shared
 * server. Remembered lookups have to be forgotten before a question really goes to the server.
 */
#include "core/db/ScreenReader.h"

#include "core/db/EDB.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/waitUntil.h"

using namespace Qt::StringLiterals;

class ScreenReaderTest : public DatabaseTest {
protected:
    static QString unitOf(const QString &id) {
        return VarnecPDB::LookupFieldValue(u"TiUs"_s, u"Id="_s + id, u"Desc_en"_s);
    }
    // The id is captured by value because the question runs after this method has returned.
    void ask(const QString &id) {
        m_reader.ask([id] { return unitOf(id); }, [this](const QString &text) { m_shown << text; });
    }
    ScreenReader m_reader;
    QStringList m_shown;
};

TEST_F(ScreenReaderTest, ShowsOnlyTheAnswerToTheLatestQuestion) {
    database().run(u"INSERT INTO z9tius (Id,Desc_en) VALUES ('A','first'),('B','second')"_s);
    ask(u"A"_s);
    ask(u"B"_s);
    EXPECT_TRUE(m_shown.isEmpty()) << "the window goes on meanwhile";
    ASSERT_TRUE(waitUntil([&] { return !m_shown.isEmpty(); }));

    // What the reader remembers follows this terminal's changes.
    database().run(u"UPDATE z9tius SET Desc_en='changed' WHERE Id='B'"_s);
    // Without this the second question about B could be answered with the remembered text.
    VarnecPDB::ForgetLookups(u"TiUs"_s);
    ask(u"B"_s);
    ASSERT_TRUE(waitUntil([&] { return m_shown.size() == 2; }));
    EXPECT_EQ(m_shown, QStringList({u"second"_s, u"changed"_s}));

    {
        // The reader goes out of scope with its question still open, and its callback must not run
        // after that. The next question gives a stray answer time to show up.
        ScreenReader gone;
        gone.ask([] { return 0; }, [this](int) { m_shown << u"gone"_s; });
    }
    ask(u"A"_s);
    ASSERT_TRUE(waitUntil([&] { return m_shown.size() == 3; }));
    EXPECT_EQ(m_shown.last(), u"first"_s);
}

TEST_F(ScreenReaderTest, TellsTheAgeOfWhatCanNotBeReadAgain) {
    useTexts();
    TestServer server;
    const ScratchDatabase own(server);
    own.open();
    own.run(u"INSERT INTO z9tius (Id,Desc_en) VALUES ('A','first')"_s);
    QStringList ages;
    QObject::connect(&m_reader, &ScreenReader::ageChanged, [&](const QString &text) { ages << text; });
    ask(u"A"_s);
    ASSERT_TRUE(waitUntil([&] { return m_shown.size() == 1; }));
    // An answer that came from the server leaves the age alone.
    EXPECT_EQ(ages, QStringList());

    server.stop();
    VarnecPDB::ForgetLookups(u"TiUs"_s);
    ask(u"A"_s);
    ASSERT_TRUE(waitUntil([&] { return ages.size() == 1; }));
    EXPECT_TRUE(ages[0].startsWith(u"Not updated since "_s)) << ages[0].toStdString();
    EXPECT_FALSE(m_reader.isRefused());
    server.start();
    ASSERT_TRUE(waitUntil([&] { return m_shown.size() == 2; })) << "nobody has to ask again";
    // The empty text takes the notice away again. The default "none" keeps a missing second signal
    // from passing as an empty one.
    EXPECT_EQ(ages.value(1, u"none"_s), QString());

    // The restart ends the open connections, so the reader has to log in anew and meets the wrong
    // password. That is a refusal, while the stopped server above was not.
    const ScopedValue changed(program().account.password, u"former"_s);
    server.stop();
    server.start();
    VarnecPDB::ForgetLookups(u"TiUs"_s);
    ask(u"A"_s);
    ASSERT_TRUE(waitUntil([&] { return ages.size() == 3; }));
    EXPECT_TRUE(m_reader.isRefused());
}

TEST_F(ScreenReaderTest, ASilentServerHoldsNobodyUpForLong) {
    constexpr int patience = 2;
    int told = 0;
    edb().setPatience(patience, [&] { ++told; });
    TestServer server;
    const ScratchDatabase own(server);
    // A plain query reports the failure by its result, a transaction by throwing. Both must
    // respect the same patience.
    const std::function<void()> ways[] = {
        [] { EXPECT_FALSE(edb().query(u"SELECT 1"_s)); },
        [] { EXPECT_THROW(DbTransaction(), RunTimeError); },
    };
    for (const auto &ask : ways) {
        own.open();
        // The connection has to work before the server is halted, otherwise the test would measure
        // connecting and not waiting for an answer.
        ASSERT_GE(edb().execute(u"DELETE FROM z9unit"_s), 0);
        server.halt();
        told = 0;
        const qint64 start = clockwork::tickCount();
        ask();
        EXPECT_FALSE(edb().query(u"SELECT 1"_s)) << "the next one is not tried";
        // The limit of 2 * 2 = 4 seconds covers both calls together.
        EXPECT_LE(clockwork::secondsSince(start), 2 * patience);
        EXPECT_EQ(told, 1);
        EXPECT_FALSE(edb().BolOnline());
        server.goOn();
    }
    // Also drops the callback, which refers to a local variable of this test.
    edb().setPatience(60, {});
}
