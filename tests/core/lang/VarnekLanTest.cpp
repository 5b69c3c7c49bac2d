/*
 * Checks how message texts are looked up, filled, shown and cut down to what a user can
 * understand. The fixture puts two texts into the program state, so that the simple lookups need
 * no file, and resets the state afterwards. ShownMessages stands in for the message box: it
 * records text and style and hands out prepared answers.
 */
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "tests/support/Texts.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class VarnekLanTest : public testing::Test {
protected:
    void SetUp() override {
        // The keys are stored in upper case while the tests ask for "ask" and "Range". The number
        // beside each text is the style that ShowMessage passes on to the box.
        program().language.texts = {{u"RANGE"_s, {u"Value @1 of @2."_s, 64}}, {u"ASK"_s, {u"Go on?"_s, 36}}};
    }
    void TearDown() override { resetProgram(); }
};

TEST_F(VarnekLanTest, FindsKeysInAnyCase) {
    EXPECT_EQ(VarnekLan::TranslateText(u"ask"_s), u"Go on?"_s);
    EXPECT_EQ(VarnekLan::TranslateText(u"nothing"_s), QString());
    EXPECT_EQ(VarnekLan::GetMessageText(u"XYZ"_s, u"5"_s), u"XYZ: Message unknown."_s);
}

TEST_F(VarnekLanTest, FillsEachPlaceholderByItsNumber) {
    struct {
        QString text;
        QStringList arguments;
        QString filled;
    } const cases[] = {
        {u"Value @1 of @2."_s, {u"5"_s, u"9"_s}, u"Value 5 of 9."_s},
        {u"@2 before @1"_s, {u"a"_s, u"b"_s}, u"b before a"_s},
        {u"Mail to @1, copy to @2"_s,
         {u"ana@2plant.example"_s, u"@1"_s},
         u"Mail to ana@2plant.example, copy to @1"_s},
        {u"@1-@2-@3"_s, {u"A"_s, QString(), u"C"_s}, u"A--C"_s},
        {u"@1 and @2"_s, {u"A"_s}, u"A and "_s},
        {u"Value @1 of @2."_s, {}, u"Value @1 of @2."_s},
        {u"info@plant, @7, @"_s, {u"A"_s}, u"info@plant, @7, @"_s},
    };
    for (const auto &c : cases)
        EXPECT_EQ(VarnekLan::FillPlaceholders(c.text, c.arguments), c.filled);
}

TEST_F(VarnekLanTest, ShowsMessagesWithTheirStyleAndAnswersWithTheButton) {
    ShownMessages shown;
    // Only one answer is prepared, for the first box; the next one comes back with Ok.
    shown.answers = {VarnekLan::No};
    EXPECT_EQ(VarnekLan::ShowMessage(u"Ask"_s), VarnekLan::No);
    EXPECT_EQ(VarnekLan::ShowMessage(u"Range"_s, u"5"_s, u"9"_s), VarnekLan::Ok);
    VarnekLan::ShowMessage(u"XYZ"_s);
    EXPECT_EQ(shown.texts, QStringList({u"Go on?"_s, u"Value 5 of 9."_s, u"XYZ: Message unknown."_s}));
    EXPECT_EQ(shown.styles, QList<int>({36, 64, 64}));
    EXPECT_FALSE(program().language.MessageBoxOpen);
}

TEST_F(VarnekLanTest, KeepsToItselfWhatTheDatabaseSaysAboutItself) {
    // The expected texts are looked up too, so they have to be loaded first; otherwise the table
    // below would be filled with empty strings.
    useTexts();
    const QString away = VarnekLan::TranslateText(u"DatabaseAway"_s);
    const QString refuses = VarnekLan::TranslateText(u"DatabaseRefuses"_s);
    struct {
        QString reason;
        QString plain;
    } const cases[] = {
        {u"08S01 [ma-3.1.15]Can't connect to server on 'x' (115)"_s, away},
        {u"Error (in SendMessage) 40002-08S01 No connection to the database"_s, away},
        {u"No servers. 2013-08S01 [ma-3.1.15][10.11]Lost connection"_s, u"No servers. "_s + away},
        {u"Error (in SendMessage) 1406-22001 [ma-3.1.15][10.11]Data too long\nfor column"_s, refuses},
        {u"40002-No answer from the database"_s, away},
        {u"HY000 A part of the transaction was rolled back"_s, refuses},
        {u"13-Type mismatch"_s, VarnekLan::TranslateText(u"UnexpectedError"_s)},
        {u"Error in DeleteFile:12029-Connection refused"_s, VarnekLan::TranslateText(u"WebServerAway"_s)},
        {u"Machine M1 is in use. (procedure ScheSet.Load in line: 385)"_s, u"Machine M1 is in use."_s},
        {u"Machine 6-Overflow tank, order 08123 [4]"_s, u"Machine 6-Overflow tank, order 08123 [4]"_s},
    };
    // The codes decide: 08S01 or 40002 gives the text for a database that is away, 22001 or HY000
    // the one for a refusal. A sentence before the code stays, as "No servers. " does, and a
    // trailing procedure note is cut off. The tank message has numbers and brackets like an error
    // but must pass unchanged.
    for (const auto &c : cases)
        EXPECT_EQ(VarnekLan::plainReason(c.reason), c.plain) << c.reason.toStdString();
}
