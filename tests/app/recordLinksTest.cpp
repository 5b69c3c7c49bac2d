/*
 * Checks how modMain turns a link or a record into a screen, offers the messages about a record,
 * fills a list of documents and judges a period. No real record screen opens: the fixture replaces
 * the open function of each registered table with one that notes the table and the id and hands
 * back one shared form. A test sets the rights of the current person, calls modMain, and then
 * compares the result with that note and with the collected message texts. Screens and person are
 * global state, so the fixture sets both before a test begins.
 */
#include "app/recordLinks.h"
#include "app/frmCommunicate.h"
#include "app/frmMessage.h"
#include "app/screens.h"
#include "tests/app/ProgramTest.h"

#include <QFileDialog>

using namespace Qt::StringLiterals;

class RecordLinksTest : public ProgramTest {
protected:
    // Each open function gets its own copy of the table name, because it runs long after the loop
    // variable has gone. The id "gone" stands for a record that its screen cannot show and yields
    // no form.
    RecordLinksTest() {
        for (auto [table, entry] : screens().openRecord.asKeyValueRange()) {
            entry.open = [this, name = table](const QString &id, ui::Form *, int) -> ui::Form * {
                opened << name + u' ' + id;
                return id == "gone"_L1 ? nullptr : &screen;
            };
        }
        // Roles are bit positions and << binds tighter than |, so this mask has two bits set. They
        // are the ones that the TSPR and REGI links of the first test need.
        logOn(1 << Pers::ReadsRegister | 1 << Pers::RecordsProduction);
    }
    // The open functions hold a pointer to this fixture and must not outlive it in the global
    // table.
    ~RecordLinksTest() override { screens() = {}; }
    static void logOn(qint64 roles) {
        Pers person;
        person.Id = u"ANA"_s;
        person.Roles = roles;
        SetCurrentPerson(person);
    }
    // Takes the note away as it reads it. A second call with no opening in between therefore gives
    // an empty string, which is how the tests prove that nothing was opened.
    QString lastOpened() { return opened.isEmpty() ? QString() : opened.takeLast(); }

    ui::Form owner{u"frmOwner"_s};
    ui::Form screen{u"frmScreen"_s};
    QStringList opened;
    ShownMessages messages;
};

TEST_F(RecordLinksTest, OpensWhatALinkNames) {
    struct Case {
        QString link;
        bool opens;
        QString record;
    };
    // Four letters of a known table after the star choose the screen, in either case, and the rest
    // is the id: "*tspr20260101M1" becomes TSPR and 20260101M1. Without a table name the whole
    // text is an id in REGI, with or without the star. An empty link fails before any screen is
    // asked, while "gone" reaches its screen and fails there.
    for (const Case &each : {Case{{}, false, {}},
                             {u"*tspr20260101M1"_s, true, u"TSPR 20260101M1"_s},
                             {u"*20260101"_s, true, u"REGI 20260101"_s},
                             {u"20260101"_s, true, u"REGI 20260101"_s},
                             {u"*TSPRgone"_s, false, u"TSPR gone"_s}}) {
        EXPECT_EQ(modMain::OpenLink(each.link, &owner), each.opens) << each.link.toStdString();
        EXPECT_EQ(lastOpened(), each.record);
    }
    EXPECT_TRUE(screen.visible());
    EXPECT_TRUE(messages.texts.isEmpty());
    // An unknown table is the one case here that tells the user something. The cursor check after
    // it covers the failed calls as well: none may leave an override cursor behind.
    EXPECT_FALSE(modMain::OpenLink(u"*NONE1"_s, &owner));
    EXPECT_EQ(messages.texts, QStringList(u"This link cannot be opened."_s));
    EXPECT_EQ(QApplication::overrideCursor(), nullptr);
}

TEST_F(RecordLinksTest, LeadNobodyWhereTheScreensButtonsDoNot) {
    const std::pair<const char *, int> screensOf[] = {
        {"SCHE", Pers::SeesOrders},      {"TSPR", Pers::RecordsProduction}, {"TSTU", Pers::RecordsTimeUsages},
        {"TSCO", Pers::SeesConsumption}, {"CTRL", Pers::Inspects},          {"SPCD", Pers::SeesMeasures},
        {"REGI", Pers::ReadsRegister}};
    for (const auto &[table, role] : screensOf) {
        const QString link = u'*' + QString::fromLatin1(table) + u'1';
        // First every role except the needed one, then that one alone, so a check of the wrong bit
        // fails in one of the two halves. The 1 is widened before the shift because the mask has
        // 64 bits.
        logOn(~(qint64(1) << role));
        EXPECT_FALSE(modMain::OpenLink(link, &owner)) << table;
        EXPECT_EQ(lastOpened(), QString());
        logOn(qint64(1) << role);
        EXPECT_TRUE(modMain::OpenLink(link, &owner)) << table;
        EXPECT_EQ(lastOpened(), link.mid(1, 4) + u" 1"_s);
    }
    // One refusal for each of the seven tables; the permitted openings add no message.
    EXPECT_EQ(messages.texts, QStringList(7, VarnekLan::GetMessageText(u"NeedRole"_s)));
}

TEST_F(RecordLinksTest, OffersTheMessagesAboutARecordAndANewOne) {
    // Link joins table and id, so this row belongs to the record 1 of TSTU and not to the record 2
    // that is asked for at the end.
    database().run(u"INSERT INTO z9regi (Id,Link,Subject) VALUES ('7','TSTU1','Worn tool')"_s);
    owner.showModeless();
    // Presses one of the offered buttons and returns its caption with whatever was opened. Nothing
    // follows the colon when the button leads to no record.
    const auto choose = [this](int option) {
        modMain::ShowLinkedRegisters(u"*"_s, {.table = u"TSTU"_s, .id = u"1"_s}, &owner, nullptr);
        auto &button = hand::control<TarskButton>(the<frmMessage>(), u"cmdOption"_s, option);
        const QString caption = button.caption();
        emit button.clicked();
        return caption + u": "_s + lastOpened();
    };
    auto &writing = the<frmCommunicate>();
    EXPECT_EQ(choose(0), u"New comment: "_s);
    EXPECT_TRUE(writing.visible());
    writing.close();
    EXPECT_TRUE(owner.visible());
    EXPECT_EQ(choose(1), u"Worn tool: REGI 7"_s);
    // No message exists about this record, so there is nothing to choose from and the window for
    // writing comes up at once.
    modMain::ShowLinkedRegisters({}, {.table = u"TSTU"_s, .id = u"2"_s}, &owner, nullptr);
    EXPECT_TRUE(writing.visible());
    EXPECT_EQ(lastOpened(), QString());
}

TEST_F(RecordLinksTest, TakesADocumentIntoTheList) {
    const QTemporaryDir folder;
    ui::TextBox list(&owner);
    ui::FileDialog dialog;
    dialog.setInitDir(folder.path());
    // Creates the file, places the cursor in the list and lets the dialog pick that file. The
    // folder is replaced by a dot in the result, since its path differs from run to run.
    const auto choose = [&](const QString &text, int cursor, const QString &name) {
        const QString file = folder.filePath(name);
        paths::write(file, "x");
        list.setText(text);
        list.setSelStart(cursor);
        // Has to be queued before the call below, which does not return while its modal dialog is
        // open. The timer fires inside the event loop of that dialog.
        QTimer::singleShot(0, &list, [file] {
            if (auto *window = qobject_cast<QFileDialog *>(QApplication::activeModalWidget())) {
                window->selectFile(file);
                // The qualified call goes to the public function of QDialog and passes by the
                // override in QFileDialog, which is protected.
                window->QDialog::done(QDialog::Accepted);
            }
        });
        modMain::SelectDocumentURL(&list, &dialog);
        // When no dialog came up, the timer is still pending. It runs out here without finding a
        // window, instead of acting in the next call.
        QCoreApplication::processEvents();
        return list.text().replace(folder.path(), u"."_s);
    };
    EXPECT_EQ(choose({}, 0, u"README"_s), u"./README=Document"_s);
    EXPECT_EQ(choose(u"a=A"_s, 3, u"b"_s), u"a=A,./b=Document"_s);
    // Position 6 lies in the entry "x=1=B". Its title is what follows the last equals sign, so B
    // stays and the path "x=1" is replaced. At the end of the text, as in the case before, a new
    // entry is appended with the title Document.
    EXPECT_EQ(choose(u"a=A,x=1=B,c=C"_s, 6, u"b"_s), u"a=A,./b=B,c=C"_s);
    EXPECT_TRUE(messages.texts.isEmpty());
    // The entry under the cursor has no equals sign, so the list stays as it is and a message is
    // shown. The comma in the next file name leads to the same result.
    EXPECT_EQ(choose(u"a=A,loose,c=C"_s, 6, u"b"_s), u"a=A,loose,c=C"_s);
    EXPECT_EQ(choose(u"a=A"_s, 3, u"b,c"_s), u"a=A"_s) << "would be two entries";
    EXPECT_EQ(messages.texts.size(), 2);
}

TEST_F(RecordLinksTest, ChecksPeriods) {
    ui::Shape shape(&owner);
    shape.setBackColor(123);
    // ValidatePeriod returns true when the period is wrong, hence the name of this helper.
    const auto isInvalid = [&](const QString &start, const QString &end, bool quiet, bool skipStart = false) {
        return modMain::ValidatePeriod({.start = start,
                                        .end = end,
                                        .windowStart = u"20260105060000"_s,
                                        .windowEnd = u"20260105140000"_s,
                                        .quiet = quiet,
                                        .skipStart = skipStart},
                                       &shape);
    };
    const QString early = u"20260105050000"_s, first = u"20260105070000"_s, last = u"20260105080000"_s;
    // The quiet round has to come first, because the messages add up: none after it, then one for
    // each of the two wrong periods. 05:00 lies before the window that starts at 06:00 and passes
    // only with skipStart.
    for (const bool quiet : {true, false}) {
        EXPECT_FALSE(isInvalid(first, last, quiet));
        EXPECT_FALSE(isInvalid(first, {}, quiet));
        EXPECT_FALSE(isInvalid(early, last, quiet, true));
        EXPECT_TRUE(isInvalid(last, first, quiet));
        EXPECT_TRUE(isInvalid(early, {}, quiet));
        EXPECT_EQ(messages.texts.size(), quiet ? 0 : 2);
    }
    // The colour set at the start must be back, whatever the checks did to the shape meanwhile.
    EXPECT_EQ(shape.backColor(), 123);
}
