// The commands of the document that change much at once.
#include "console/document/frmDocument.h"
#include "console/document/settings.h"
#include "core/system/upload.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"
#include "tests/console/ConsoleTest.h"
#include "tests/support/StationProgram.h"

using namespace Qt::StringLiterals;
using namespace console;
using settings::at;

// Each test starts with machines M1 and M2, the line HALL and two monitor messages. The
// constructor fills the database, and open() comes separately because the rename test has to set
// up its picture before a document exists. After that enter() fills the boxes, press() works a
// button with its expected answers, and SQL or the status bar shows the result.
class ProcessToolsTest : public ConsoleTest {
protected:
    ProcessToolsTest() {
        // Seven is the highest order set here. The test that copies M2 expects 8 for the new
        // machine, the next free number after it.
        company.run(u"INSERT INTO z9mach SET Id='M1',Img='png',`Order`=7;"
                    "INSERT INTO z9mach SET Id='M2';INSERT INTO z9line SET Id='HALL';"
                    "INSERT INTO z9msgs (Subject) VALUES ('[RU]'),('[GS]')"_s);
    }
    void open() {
        document = std::make_unique<frmDocument>(sessionOf(company));
        document->showModeless();
    }
    void enter(const QString &former, const QString &now, const QString &area = {}) {
        EXPECT_TRUE(at<ui::TextBox>(*document, "txtServer(9)").enabled());
        at<ui::TextBox>(*document, "txtServer(9)").setText(former);
        at<ui::TextBox>(*document, "txtServer(10)").setText(now);
        at<ui::TextBox>(*document, "txtServer(23)").setText(area);
    }
    // With the answers to the questions that follow.
    void press(const char *button, const QStringList &answers) {
        // Emptying the list first makes messages[0] the first message of this press, not one left
        // from an earlier press.
        messages.clear();
        // The first answer goes separately from the rest, so the list must hold at least one.
        willPress(answers.first(), answers.sliced(1));
        auto &pressed = at<TarskButton>(*document, button);
        EXPECT_TRUE(pressed.enabled());
        emit pressed.clicked();
        // One message per answer: a question too many fails here just like one that never came.
        EXPECT_EQ(messages.size(), answers.size());
    }
    QString machines() const {
        // GROUP_CONCAT with its own ORDER BY gives one line such as M1,M2, whatever order the rows
        // are stored in.
        return company.run(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9mach"_s).trimmed();
    }
    QString status() const { return at<ui::Label>(*document, "staBar").caption(); }

    ScratchDatabase company;
    // Declared after the database, so the document is destroyed before the database it works on.
    std::unique_ptr<frmDocument> document;
};

TEST_F(ProcessToolsTest, RenameTakesThePictureAlong) {
    company.open();
    const StationProgram station({u"--only=http"_s});
    const QString address = u"http://127.0.0.1:%1"_s.arg(station.httpPort());
    // The station's port is known only while it runs, so its address is put into the directory and
    // into the program's state before the upload.
    company.run(u"UPDATE %1.comp SET Subdomain='%2'"_s.arg(company.directorySchema(), address));
    program().company.WebServerUrl = address;
    const QString file = paths::clientFolder() + u"/machine.png"_s;
    ASSERT_TRUE(paths::write(file, "picture"));
    QString reply;
    // The picture's name is made of the machine's Id and Img: M1 and png give Mach_M1_png. After
    // the rename it has to be found as Mach_PRESS_png.
    ASSERT_TRUE(modMain::UploadFile(file, u"Mach_M1_png"_s, reply)) << reply.toStdString();
    edb().TerminateWin();
    open();
    // Typed in small letters on purpose. The question repeats m1 as typed but shows PRESS, and the
    // status bar gives the stored spelling M1.
    enter(u"m1"_s, u"press"_s);
    press("cmdRenameProcessId", {u"No"_s});
    EXPECT_EQ(machines(), u"M1,M2"_s);
    press("cmdRenameProcessId", {u"Yes"_s});
    EXPECT_TRUE(messages[0].startsWith(
        u"WARNING: Process id m1 will be changed to PRESS. Please be sure that process "
        "id PRESS has not been used yet.\n\nPlease perform a full backup"_s))
        << messages[0].toStdString();
    EXPECT_EQ(machines(), u"M2,PRESS"_s);
    EXPECT_EQ(status(), u"Process M1 has the id PRESS now."_s);
    EXPECT_FALSE(modMain::DownloadImage(u"Mach_PRESS_png"_s).isEmpty());
    // The boxes still hold m1 and press. M1 is gone by now, so the same question is followed by an
    // error, which needs a second answer.
    press("cmdRenameProcessId", {u"Yes"_s, u"OK"_s});
    EXPECT_EQ(messages[1], u"Operation was aborted. Error: Process id m1 was not found."_s);
    // With a slash in the new id the rename itself succeeds, but the pictures stay behind and the
    // status bar has to say so.
    enter(u"press"_s, u"hall/1"_s);
    press("cmdRenameProcessId", {u"Yes"_s});
    EXPECT_EQ(status(), u"Process PRESS has the id HALL/1 now. Its pictures could not be copied."_s);
}

TEST_F(ProcessToolsTest, CopyAndDeleteAskFirstAndTellWhatFailed) {
    open();
    // With the former id empty, both buttons report it at once without asking anything, hence one
    // OK for each.
    enter({}, u"M3"_s);
    press("cmdProcessCopyAndPaste", {u"OK"_s});
    EXPECT_EQ(messages[0], u"Current and new process id must not be empty."_s);
    press("cmdProcessDelete", {u"OK"_s});
    EXPECT_EQ(messages[0], u"Actual process id must not be empty."_s);
    // The third box names the line that takes the copy: its Alg becomes "M3", with the quotes as
    // part of the stored value.
    enter(u"M2"_s, u"m3"_s, u"HALL"_s);
    press("cmdProcessCopyAndPaste", {u"Yes"_s});
    EXPECT_EQ(company.run(u"SELECT `Order` FROM z9mach WHERE Id='M3'"_s).trimmed(), u"8"_s);
    EXPECT_EQ(company.run(u"SELECT Alg FROM z9line"_s).trimmed(), u"\"M3\""_s);
    EXPECT_EQ(status(), u"Process M2 was copied to M3."_s);
    // The same copy again: M3 exists now, which is found out after the question was answered with
    // Yes.
    press("cmdProcessCopyAndPaste", {u"Yes"_s, u"OK"_s});
    EXPECT_EQ(messages[1], u"Copy and paste of process was aborted. Error: Process id M3 is used already."_s);
    // Deleting takes its id from the first box, which still holds M2, so the copy M3 stays.
    press("cmdProcessDelete", {u"Yes"_s});
    EXPECT_EQ(machines(), u"M1,M3"_s);
    press("cmdProcessDelete", {u"Yes"_s, u"OK"_s});
    EXPECT_EQ(messages[1], u"Deletion of process was aborted. Error: Process id M2 was not found."_s);
}

TEST_F(ProcessToolsTest, TheQueueOfTheMonitorsGoesAfterTwoWarnings) {
    open();
    // The date in the warnings, in the final message and in the log comes from this caption.
    at<ui::Label>(*document, "lblGeneric(30)").setCaption(u"01/03/2024"_s);
    const QString count = u"SELECT COUNT(*) FROM z9msgs"_s;
    // Yes to the first warning and No to the second: nothing may be deleted yet, so both rows of
    // the fixture are still counted.
    press("cmdRecovery(2)", {u"Yes"_s, u"No"_s, u"OK"_s});
    EXPECT_EQ(messages[2], u"Operation was cancelled"_s);
    EXPECT_EQ(company.run(count).trimmed(), u"2"_s);
    press("cmdRecovery(2)", {u"Yes"_s, u"Yes"_s, u"OK"_s});
    EXPECT_TRUE(messages[1].startsWith("WARNING (2/2): All messages"_L1) &&
                messages[1].contains("monitorization data since 01/03/2024 will be lost"_L1))
        << messages[1].toStdString();
    const QString done = u"All messages from Monitor to Central since 01/03/2024 have been deleted"_s;
    EXPECT_EQ(messages[2], done + u'.');
    EXPECT_EQ(company.run(count).trimmed(), u"0"_s);
    // The log row repeats the message without its full stop and adds the user. The columns of a
    // row come separated by a tab.
    EXPECT_EQ(company.run(u"SELECT Type,Text FROM z9logs"_s).trimmed(),
              u"3\t%1 by user %2."_s.arg(done, document->session().account.user));
}
