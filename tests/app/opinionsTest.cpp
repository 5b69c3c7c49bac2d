/*
 * Checks how an opinion on a record is shown and how comments on alerts are collected from
 * operators. The badge is chosen from rows of a register table. The other tests act as the
 * operator, through timers that fire while the keypad is open. The keypad is one shared window, so
 * a question or notice that comes while somebody uses it has to wait.
 */
#include "app/opinions.h"
#include "app/frmEnterNumber.h"
#include "app/frmMessage.h"
#include "data/VarnekDev_messages.h"
#include "tests/app/ProgramTest.h"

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
    // TSTUy has level 1 and TSTUz has no entry; neither may leave the badge of TSTUx on show.
    for (const QString &link : {u"TSTUy"_s, u"TSTUz"_s}) {
        modGUI_Uti::ShowLevelBadge(&badge, link);
        EXPECT_FALSE(badge.visible());
    }
}

class AlertCommentTest : public ProgramTest {};

TEST_F(AlertCommentTest, AsksUntilTheOperatorHasSaidSomething) {
    auto &keypad = the<frmEnterNumber>();
    ShownMessages messages;
    const ui::WaitCursor busy;
    const auto enter = [&] {
        EXPECT_FALSE(QApplication::overrideCursor()) << "the operator may work";
        emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
    };
    // The outer timer closes the first keypad without a comment. It queues the inner one
    // beforehand, so that this fires when the question comes back and types the comment.
    QTimer::singleShot(0, &keypad, [&] {
        QTimer::singleShot(0, &keypad, [&] {
            hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(u"Tool isn't sharp"_s);
            enter();
        });
        keypad.close();
    });
    modGUI_Uti::RegisterAlertComment(u"M1"_s, u"M1-Length"_s, u"Above the limit"_s, 10, u"SPCD1"_s);
    EXPECT_TRUE(QApplication::overrideCursor());
    // The straight apostrophe that was typed is stored as a curved one.
    EXPECT_EQ(registerEntries(10), u"M1-Length: Tool isn’t sharp"_s);
    EXPECT_EQ(messages.texts.size(), 1) << "who left it was told that it is needed";
}

TEST_F(AlertCommentTest, WaitsForWhoeverUsesTheKeypad) {
    auto &keypad = the<frmEnterNumber>();
    ui::Form owner;
    ui::TextBox box(&owner);
    owner.showModeless();
    keypad.ShowIt(&box, {});
    ASSERT_TRUE(keypad.visible());
    modGUI_Uti::RegisterAlertComment(u"M1"_s, u"M1-Length"_s, u"Above the limit"_s, 10, u"SPCD1"_s);
    EXPECT_EQ(registerEntries(10), QString()) << "not without the comment";
    // Closing the keypad frees it for the waiting question; the inner timer then types into that
    // one.
    QTimer::singleShot(0, &keypad, [&] {
        keypad.close();
        QTimer::singleShot(0, &keypad, [&] {
            hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(u"Tool is worn"_s);
            emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
        });
    });
    EXPECT_TRUE(hand::waitUntil([] { return registerEntries(10) == u"M1-Length: Tool is worn"_s; }));
}

// The notice would take the keyboard.
TEST_F(AlertCommentTest, WhoeverTypesHearsAfterwardsThatAnOrderHasEnded) {
    auto &keypad = the<frmEnterNumber>();
    ui::Form owner;
    ui::TextBox box(&owner);
    box.setName(u"txtQ"_s);
    owner.showModeless();
    keypad.ShowIt(&box, {});
    EXPECT_TRUE(VarnekDev::HandleReceivedMessage({u"1"_s, u"CENTRAL"_s, u"[XE]|A-10|50|0|0"_s, {}}));
    // Closing the keypad is not enough: while this flag is set the notice is still held back, and
    // it appears once the flag is cleared.
    program().language.MessageBoxOpen = true; // a question about what was typed
    keypad.close();
    EXPECT_FALSE(hand::waitUntil([] { return the<frmMessage>().visible(); }, 100));
    program().language.MessageBoxOpen = false;
    EXPECT_TRUE(hand::waitUntil([] { return the<frmMessage>().visible(); }));
    EXPECT_TRUE(hand::waitUntil([&] { return owner.isActiveWindow(); })) << "or goes on typing in the box";
}
