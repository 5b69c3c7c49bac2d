// The document window: its status bar, its logs and its end, and whom its settings reach.
#include "comm/VarnekDev.h"
#include "console/document/SettingsPages.h"
#include "console/document/frmDocument.h"
#include "core/localstore/modDatabases.h"
#include "core/system/OptionState.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/TextBox.h"
#include "tests/console/ConsoleTest.h"
#include "tests/station/TerminalWire.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/StationProgram.h"

using namespace Qt::StringLiterals;
using namespace console;
using settings::at;

// The document is held by pointer, so a test can prepare the database before open() builds it. As
// a member of the derived class it is destroyed before the parts of ConsoleTest.
class DocumentTest : public ConsoleTest {
protected:
    DocumentTest() {
        database().run(u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','ClientInfo_Name','ACME'),"
                       "('CENTRAL','MoniRemotePass','x'),('CENTRAL','BigDataReadySince','01/02/2024')"_s);
    }
    void open() {
        document = std::make_unique<frmDocument>(sessionOf(database()));
        document->showModeless();
    }
    std::unique_ptr<frmDocument> document;
};

// There are two reasons to ask, unsaved changes and reports that would no longer be sent. The
// changes are asked about first, and a No ends the matter there.
TEST_F(DocumentTest, ClosingAsksForWhatWouldBeLost) {
    open();
    for (const char *box : {"chkBehav(13)", "chkBehav(34)"}) {
        willPress(u"OK"_s); // a reminder
        at<ui::CheckBox>(*document, box).setValue(ui::CheckTicked);
    }
    // Drops the reminders, so that the final comparison holds nothing but questions about closing.
    messages.clear();
    const QString changes = u"Changes will be lost. Are you sure?"_s;
    const QString cache = u"If you close this window, reports will not be automatically cached and sent by "
                          "email. Are you sure?"_s;
    willPress(u"No"_s);
    EXPECT_FALSE(document->unload());
    EXPECT_EQ(messages, QStringList{changes});
    // Takes away the first reason, so the next try gets to the question about the reports.
    document->MarkUnchanged();
    willPress(u"No"_s);
    EXPECT_FALSE(document->unload());
    // Refused without a question: the list at the end has two entries for the cache, one for the
    // No and one for the Yes, and none for this call.
    document->perform([&] { EXPECT_FALSE(document->unload()) << "in the middle of a command"; });
    willPress(u"Yes"_s);
    EXPECT_TRUE(document->unload());
    EXPECT_EQ(messages, (QStringList{changes, cache, cache}));
}

TEST_F(DocumentTest, ClearsTheLogOnceItIsConfirmed) {
    database().run(u"INSERT INTO z9logs (Text) VALUES ('old')"_s);
    open();
    // SUBSTRING_INDEX with -1 keeps what follows the last dot of Proc, so the expected row does
    // not depend on what stands before it.
    const QString log = u"SELECT Type,SUBSTRING_INDEX(Proc,'.',-1),Text FROM z9logs"_s;
    willPress(u"No"_s);
    document->ClearLog();
    EXPECT_EQ(database().run(u"SELECT Text FROM z9logs"_s), u"old\n"_s);
    willPress(u"Yes"_s);
    document->ClearLog();
    const QString text = u"Logs were deleted by user "_s + document->session().account.user;
    // Exactly one row is left: the deletion is logged after the table is emptied, otherwise its
    // own entry would be gone too.
    EXPECT_EQ(database().run(log), u"2\tClearLog\t%1\n"_s.arg(text));
    willPress(u"OK"_s);
    // A double click on the status bar shows the latest log text in a message.
    emit at(*document, "staBar").doubleClicked();
    EXPECT_EQ(messages.last(), text);
}

// The terminal is connected all the time.
TEST_F(DocumentTest, AChangedOptionReachesTheTerminals) {
    const LocalFolder folder;
    modDatabases::CheckOptions(true);
    database().run(u"INSERT INTO z9devi (Id) VALUES ('T01')"_s);
    database().open();
    const StationProgram station;
    edb().TerminateWin();
    TerminalWire terminal(station.port(), u"T01"_s);
    // Takes the frame from its tilde up to the closing bracket, which chopped(1) removes. A frame
    // without a tilde breaks the precondition of sliced().
    const auto takeOptions = [](const QString &frame) {
        VarnekDev::StoreDeviceOptions(frame.sliced(frame.indexOf(u'~')).chopped(1));
    };
    takeOptions(terminal.greeting);
    EXPECT_EQ(program().options->DivMin, 480);
    open();
    at<ui::TextBox>(*document, "txtDivMin").setText(u"600"_s);
    at<ui::CheckBox>(*document, "chkNotifyEvent(4)").setValue(ui::CheckTicked);
    // Entered with a decimal comma; a number this small must survive the way through text and
    // back.
    at<ui::TextBox>(*document, "txtLimitProdBelow").setText(u"0,0004"_s);
    willPress(u"Yes"_s);
    EXPECT_TRUE(document->settingsPages().SaveSettings());
    // Waits for the frame that saving sends over the existing connection; the terminal does not
    // ask for it.
    takeOptions(terminal.readUntil(u"]"_s));
    EXPECT_EQ(program().options->DivMin, 600);
    // The option is a float, so it is compared with the tolerance of that type.
    EXPECT_FLOAT_EQ(program().options->LimitProdBelow, 0.0004F);
}
