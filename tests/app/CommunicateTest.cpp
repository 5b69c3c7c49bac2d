/*
 * Opens the message window as another screen would, fills it in through its named controls and
 * reads back what was stored. A request goes in with ShowNew; the text and a press on a button
 * turn it into a row of z9regi, which lastEntry fetches for comparison. The caller, the window and
 * the collected messages are shared by the steps of a test, so later steps rely on the drafts,
 * counts and visible windows that earlier ones left.
 */
#include "app/frmCommunicate.h"
#include "core/ui/Visited.h"
#include "platform/ui/TextBox.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

namespace {

class CommunicateTest : public ProgramTest {
protected:
    CommunicateTest() {
        database().fillWithExamplePlant();
        EXPECT_TRUE(openCompany());
        Pers person;
        person.LoadById(u"ADMIN"_s);
        SetCurrentPerson(person);
        caller.showModeless();
        window.load();
    }
    void write(const QString &text) { hand::control<ui::TextBox>(window, u"txtMessage"_s).setText(text); }
    // Emits the signal directly, which would work on a disabled button too; that is why the tests
    // ask isEnabled separately.
    void press(const QString &name) { emit hand::control<TarskButton>(window, name).clicked(); }
    bool isEnabled(const QString &name) { return hand::control(window, name).enabled(); }
    // Gives the newest row as one tab-separated line; Id decides between rows of the same Created.
    // Seconds are cut off, so 20260105101500 reads 202601051015.
    static QString lastEntry() {
        return database()
            .run(u"SELECT Subject,DestinationType,Destination,Id_Mach,Link,PopUp,LEFT(DateTime,12) FROM "
                 u"z9regi "
                 "ORDER BY Created DESC,Id DESC LIMIT 1"_s)
            .trimmed();
    }

    // Declared before the window, so destroyed after it: the window is handed a pointer to this
    // form.
    ui::Form caller{u"frmCaller"_s};
    frmCommunicate window;
    ShownMessages messages;
};

} // namespace

TEST_F(CommunicateTest, SendsAMessageToAPersonOrATerminal) {
    window.ShowNew({.returnTo = &caller, .dateTime = u"20260105101500"_s, .machine = u"IM03"_s});
    EXPECT_FALSE(caller.visible());
    EXPECT_FALSE(isEnabled(u"cmdSave"_s));
    write(u"Mould leaks"_s);
    EXPECT_TRUE(isEnabled(u"cmdSave"_s));
    EXPECT_FALSE(isEnabled(u"cmdNew"_s)); // to nobody yet
    auto &destination = hand::control<ui::ComboBox>(window, u"cmbDestination"_s);
    ASSERT_GT(destination.listCount(), 1);
    destination.setListIndex(1);
    EXPECT_TRUE(isEnabled(u"cmdNew"_s));
    // An entry reads as key, hyphen and more; the part before the first hyphen is what the row
    // stores as Destination.
    const QString person = destination.list(1).section(u'-', 0, 0);

    for (const char *wrong : {"a > b", "[x", "one|two"}) {
        write(QString::fromLatin1(wrong));
        press(u"cmdNew"_s);
        EXPECT_TRUE(window.visible()) << wrong;
    }
    EXPECT_EQ(messages.texts.size(), 3);
    write(u"Mould leaks"_s);
    press(u"cmdNew"_s);
    EXPECT_EQ(lastEntry(), u"Mould leaks\t0\t"_s + person + u"\tIM03\t\t1\t202601051015"_s);
    EXPECT_FALSE(window.visible());
    EXPECT_TRUE(caller.visible());

    // Who has left reads nothing.
    database().run(u"UPDATE z9pers SET Expire='20200101000000' WHERE Id="_s + sqlText(person));
    window.ShowNew({.text = u"To a terminal"_s});
    EXPECT_FALSE(destination.list(1).startsWith(person + u'-'));
    hand::control<ui::OptionButton>(window, u"rbuDestinationType"_s, 1).setValue(true);
    destination.setListIndex(destination.listCount() - 1);
    press(u"cmdSave"_s);
    EXPECT_TRUE(lastEntry().startsWith(u"To a terminal\t1\t"_s + destination.text() + u'\t'));
}

TEST_F(CommunicateTest, MarksTheRecordThatTheCommentIsAbout) {
    const QString order = database().run(u"SELECT Id FROM z9sche LIMIT 1"_s).trimmed();
    QString marked;
    const NewMessage comment{.returnTo = &caller,
                             .table = u"Sche"_s,
                             .record = order,
                             .text = u"Customer waits"_s,
                             .stored = [&](const QString &link) { marked = link; }};
    window.ShowNew(comment);
    press(u"cmdSave"_s);
    EXPECT_TRUE(marked.startsWith(u"Regi"_s));
    // The link goes both ways: the record holds the key of the message, and the message holds Sche
    // followed by the key of the record.
    EXPECT_EQ(database().run(u"SELECT Link FROM z9sche WHERE Id='%1'"_s.arg(order)).trimmed(), marked);
    EXPECT_TRUE(lastEntry().contains(u"\tSche"_s + order + u'\t'));

    database().run(u"INSERT INTO z9ctrl_h (Id) VALUES ('OLD')"_s);
    window.ShowNew({.table = u"Ctrl"_s, .record = u"OLD"_s, .text = u"Nobody looked"_s});
    press(u"cmdSave"_s);
    EXPECT_TRUE(database().run(u"SELECT Link FROM z9ctrl_h"_s).startsWith(u"Regi"_s));

    // When the mark is refused, the message is there and nobody is left without a window.
    database().run(u"ALTER TABLE z9sche ADD CONSTRAINT closed CHECK (Link='%1' OR Link='')"_s.arg(marked));
    // The constraint admits the mark already set, since existing rows must satisfy it as well, but
    // not the new one that this second comment brings.
    window.ShowNew(comment);
    press(u"cmdSave"_s);
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_TRUE(caller.visible());
    EXPECT_FALSE(window.visible());
    database().run(u"ALTER TABLE z9sche DROP CONSTRAINT closed"_s);
}

TEST_F(CommunicateTest, WhoAddsToAMessageKeepsIt) {
    window.ShowNew({.text = u"Mould leaks"_s});
    hand::type(hand::control<ui::TextBox>(window, u"txtMessage"_s), u" again"_s);
    press(u"cmdSave"_s);
    EXPECT_TRUE(lastEntry().startsWith(u"Mould leaks again\t"_s)) << lastEntry().toStdString();
}

TEST_F(CommunicateTest, GoesOnWithWhatWasBegunBeforeAnotherMessage) {
    window.ShowNew({.returnTo = &caller, .machine = u"IM03"_s});
    write(u"Mould leaks"_s);
    // A typed > or [ is refused, as the first test shows, but in a text handed over they are
    // replaced: [ ] become ( ), > becomes › and ' becomes ’.
    window.ShowNew({.text = u"This stop took 1'38'' [IM03 > IM04]"_s}); // forwarded from the messages above
    press(u"cmdSave"_s);
    EXPECT_TRUE(lastEntry().startsWith(u"This stop took 1’38’’ (IM03 › IM04)\t"_s))
        << lastEntry().toStdString();
    EXPECT_EQ(hand::control<ui::TextBox>(window, u"txtMessage"_s).text(), u"Mould leaks"_s);
    EXPECT_TRUE(window.visible());

    ui::Form viewer{u"frmViewer"_s};
    visited().HistoryAdd(&viewer, &window); // the register was opened from here
    window.hide();
    window.ShowNew({.returnTo = &viewer});
    press(u"cmdCancel"_s);
    EXPECT_TRUE(viewer.visible());
    visited().BackGo();
    press(u"cmdSave"_s);
    // Machine and return form still come from the first ShowNew, although one message was saved
    // and another cancelled in between.
    EXPECT_TRUE(lastEntry().contains(u"\tIM03\t"_s));
    EXPECT_TRUE(caller.visible());
    EXPECT_FALSE(window.visible());
}
