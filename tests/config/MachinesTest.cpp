/*
 * Drives the machine configuration window through its own entries and buttons, then compares what
 * reached the database, the user and a local HTTP server. Insert, modify and delete change only
 * the window's list; the tables are written when cmdAccept is pressed. Several tests change a
 * table between these two steps to play another administrator. A save that is refused leaves the
 * window open with its message. The fixture shows the window before each test, and save() shows it
 * again, so later steps start from what was stored.
 */
#include "config/frmConfMachines.h"
#include "config/frmConfOEEObjs.h"
#include "data/area/DeMa.h"
#include "data/area/PeMa.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/HttpServer.h"
#include "tests/support/WaitingMessages.h"

#include <QFileDialog>

using namespace Qt::StringLiterals;

class MachinesTest : public ConfigurationTest {
protected:
    MachinesTest() {
        window.load();
        window.ShowIt();
    }
    void chooseMachine(const QString &id) { chooseId(window, u"mshMachines"_s, id, 1); }
    void set(const QString &entry, const QString &text) { write(window, entry, text); }
    // Sets only some of the entries. The others keep what they show, so choosing a machine first
    // makes the new one a copy of it.
    void addMachine(const QString &id) {
        set(u"txtId"_s, id);
        set(u"txtDescription"_s, u"Press "_s + id);
        set(u"cmbCalculation"_s, u"0"_s);
        set(u"cmbUnits"_s, u"0"_s);
        press(window, u"cmdInsert"_s);
    }
    // A successful cmdAccept closes the window, so one that is still visible means the save was
    // refused, and the last message tells why.
    void save() {
        press(window, u"cmdAccept"_s);
        EXPECT_FALSE(window.visible()) << lastTold().toStdString();
        window.ShowIt();
    }
    // The columns go into the SQL as they are, so reserved words such as `Order` need their
    // backticks. A missing row and an empty column both come back as an empty string.
    static QString stored(const QString &columns, const QString &id) {
        return rows(u"SELECT CONCAT_WS('|',%1) FROM z9mach WHERE Id='%2'"_s.arg(columns, id));
    }
    static int count(const QString &table, const QString &column, const QString &id) {
        return rows(u"SELECT COUNT(*) FROM %1 WHERE %2='%3'"_s.arg(table, column, id)).toInt();
    }

    frmConfMachines window;
};

TEST_F(MachinesTest, ANewMachineWorksAtOnce) {
    chooseMachine(u"IM02"_s);
    // Typed in small letters with spaces around it, the code has to be stored as IM99.
    addMachine(u" im99 "_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(stored(u"Id"_s, u"IM99"_s), QString());
    const QString before = rows(u"SELECT COUNT(*) FROM z9dema"_s);
    save();
    // The new machine goes right behind the chosen IM02: it takes place 3, and IM03 follows with
    // 4.
    EXPECT_EQ(stored(u"`Order`"_s, u"IM99"_s), u"3"_s);
    EXPECT_EQ(stored(u"`Order`"_s, u"IM03"_s), u"4"_s);
    EXPECT_EQ(stored(u"Img"_s, u"IM99"_s), QString()); // the picture belongs to the other one
    for (const QString &table : {u"z9macs"_s, u"z9oees"_s})
        EXPECT_EQ(count(table, u"Id"_s, u"IM99"_s), 1) << table.toStdString();
    // Without this relation and the one to the current device, the new machine would still have to
    // be assigned by hand.
    EXPECT_TRUE(PeMa::RelationExists(u"ADMIN"_s, u"IM99"_s));
    EXPECT_EQ(DeMa::GetDevices(u"IM99"_s), QStringList{program().device.CurrentDeviceId});
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9dema"_s).toInt(), before.toInt() + 1); // others stay
    EXPECT_TRUE(messagesToCentral().contains(u"[PC]"_s));
}

// The code was another machine's, whose signals were switched off with it. Scrap of no product is
// everybody's.
TEST_F(MachinesTest, ACopyCanBeSwitchedAndMakesScrap) {
    // Leaves two rows under the code IM99 before that machine exists, both with Trace 0, as a
    // former machine of that code would.
    rows(u"DELETE FROM z9prpr WHERE Id_Prod1='SCRAP';"
         "INSERT INTO z9moni (Id_Mach,Id_Vendor,PType,Trace) VALUES ('IM99',4,0,0),('IM99',12,10,0)"_s);
    chooseMachine(u"IM02"_s);
    addMachine(u"IM99"_s);
    save();
    // Each row gives its code followed by Trace, in the order of Id_Vendor. Row 4 stays with IM99
    // and is switched on, "IM991"; row 12 loses its code and stays off, "0".
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id_Mach,Trace ORDER BY Id_Vendor) FROM z9moni WHERE Id_Mach IN "
                   "('','IM99') AND Id_Vendor IN (4,12)"_s),
              u"IM991,0"_s)
        << "a device may be another machine's now, and would keep this one from getting a switch";
    // Cuts the Id before its third dash, so what follows there doesn't matter. A second row would
    // make the text longer and fail the comparison.
    EXPECT_EQ(rows(u"SELECT SUBSTRING_INDEX(Id,'-',3) FROM z9mtp2 WHERE Id LIKE 'IM99-%'"_s),
              u"IM99-0-SCRAP"_s);

    // Who has mistyped the code corrects it, or takes the machine back.
    chooseMachine(u"IM99"_s);
    set(u"txtId"_s, u"IM98"_s);
    press(window, u"cmdModify"_s);
    save();
    // The pattern covers IM98 and IM99, so a row left behind under the old code would show up too.
    EXPECT_EQ(rows(u"SELECT SUBSTRING_INDEX(Id,'-',3) FROM z9mtp2 WHERE Id LIKE 'IM9%'"_s),
              u"IM98-0-SCRAP"_s);
    chooseMachine(u"IM98"_s);
    press(window, u"cmdDelete"_s);
    save();
    EXPECT_EQ(rows(u"SELECT Id FROM z9mtp2 WHERE Id LIKE 'IM9%'"_s), QString());
}

TEST_F(MachinesTest, RefusesWhatMachinesCannotBe) {
    // Each case is one entry and the text to put there. IM03 exists already, -1 chooses nothing in
    // a list, and 37 and 35 lie one second either side of the cycle of the chosen machine.
    for (const char *wrong :
         {"txtId=", "txtId=A-1", "txtId=A.1", "txtId=0000", "txtId=im03",
          "txtDescription=", "txtDescription=A|1", "txtResps=NOBODY", "txtNPCAuto=1025", "txtNPCAuto=1.5",
          "txtURL=page", "cmbCalculation=-1", "txtCycleOT=37", "txtMaxCycleT=35", "cmbUnits=-1",
          "txtPrShort=0", "txtLockRec=x", "txtMachNext=NONE", "txtExOrDef=101"}) {
        // The split keeps empty parts, so "txtId=" gives a second part that is empty and clears
        // the entry.
        const QStringList parts = QString::fromLatin1(wrong).split(u'=');
        // Choosing the machine again replaces the wrong text of the case before, so each case has
        // only its own.
        chooseMachine(u"IM02"_s); // a cycle takes 36 seconds
        set(u"txtMaxCycleT"_s, u"0"_s);
        set(u"txtPrShort"_s, u"30"_s);
        set(u"txtId"_s, u"NEW"_s);
        set(parts[0], parts[1]);
        told.clear();
        press(window, u"cmdInsert"_s);
        // No message would mean the entry was accepted; more than one would mean the checks went
        // on after the first refusal.
        EXPECT_EQ(told.size(), 1) << wrong << told.join(u'\n').toStdString();
    }
    // Refused inserts change nothing in the list, so there is nothing to save.
    EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled());
    hand::control<ui::ComboBox>(window, u"cmbUnits"_s).clear(); // a new plant has none yet
    set(u"txtId"_s, u"NEW"_s);
    set(u"txtExOrDef"_s, u"100"_s);
    // The code and txtExOrDef were put right above, as the last case left 101 there. What remains
    // wrong is the empty list, and the message has to say so.
    press(window, u"cmdInsert"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::TranslateText(u"NothingToChoose"_s)));
}

TEST_F(MachinesTest, AMachineThatIsNeededStays) {
    chooseMachine(u"IM02"_s);
    press(window, u"cmdDelete"_s);
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told.first().contains(u"MOULD"_s)) << told.first().toStdString();
    EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled());

    // Also when somebody puts it there before it is gone.
    addMachine(u"NEW"_s);
    save();
    chooseMachine(u"NEW"_s);
    press(window, u"cmdDelete"_s);
    // The line takes the machine after cmdDelete has agreed, so the check has to be made again
    // when saving.
    database().run(u"INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('MOULD','NEW')"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_TRUE(lastTold().contains(u"MOULD"_s)) << lastTold().toStdString();
    EXPECT_EQ(count(u"z9macs"_s, u"Id"_s, u"NEW"_s), 1);

    // The deletion is still pending in the window after the refusal, so cmdAccept can be pressed
    // again, now with a measure in the way instead of the line.
    database().run(u"DELETE FROM z9lima WHERE Id_Mach='NEW';"
                   "INSERT INTO z9meas (Id,Id_Mach) VALUES ('P-G-WIDTH-20240101000000','NEW')"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(lastTold().contains(u"P-G-WIDTH"_s)) << lastTold().toStdString();

    // Its fields go with it, but not those of a product of that code.
    database().run(u"DELETE FROM z9meas WHERE Id_Mach='NEW'; INSERT INTO z9prof (Id,Id2) VALUES ('F1','NEW');"
                   "INSERT INTO z9prod (Id) VALUES ('NEW')"_s);
    save();
    // Id2 holds codes of machines and of products alike. As a product NEW exists, the row may
    // belong to it and has to stay.
    EXPECT_EQ(count(u"z9prof"_s, u"Id2"_s, u"NEW"_s), 1);
    database().run(u"DELETE FROM z9prod WHERE Id='NEW'"_s);
    chooseMachine(u"NEW"_s); // the central station deletes it later
    press(window, u"cmdDelete"_s);
    save();
    EXPECT_EQ(count(u"z9prof"_s, u"Id2"_s, u"NEW"_s), 0);
}

TEST_F(MachinesTest, AnotherCodeTakesPersonsTerminalsAndFieldsAlong) {
    addMachine(u"OLD"_s);
    save();
    database().run(u"INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('JKELLER','OLD')"_s);
    database().run(u"INSERT INTO z9prof (Id,Id2) VALUES ('F1','OLD')"_s);
    database().run(u"INSERT INTO z9moni (Id_Mach,Trace) VALUES ('OLD',1)"_s);
    database().run(u"UPDATE z9pers SET Expire='20200101000000' WHERE Id='JKELLER'"_s); // until he is back
    chooseMachine(u"OLD"_s);
    set(u"txtId"_s, u"NEW"_s);
    press(window, u"cmdModify"_s);
    // The rename to NEW is only in the window so far, so OLD still counts as taken.
    addMachine(u"OLD"_s); // what belongs to the code isn't free before the other one is saved
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"REPE"_s, VarnekLan::TranslateText(u"AMachine"_s)));
    // The pending rename has to carry this description over to NEW and not write back the one the
    // window read earlier.
    database().run(u"UPDATE z9mach SET `Desc`='By another' WHERE Id='OLD'"_s);
    save();
    EXPECT_EQ(stored(u"`Desc`"_s, u"NEW"_s), u"By another"_s);
    EXPECT_EQ(count(u"z9macs"_s, u"Id"_s, u"NEW"_s), 1);
    EXPECT_EQ(count(u"z9macs"_s, u"Id"_s, u"OLD"_s), 0);
    EXPECT_TRUE(PeMa::RelationExists(u"JKELLER"_s, u"NEW"_s));
    EXPECT_EQ(count(u"z9prof"_s, u"Id2"_s, u"NEW"_s), 1);
    EXPECT_EQ(rows(u"SELECT Trace FROM z9moni WHERE Id_Mach='NEW'"_s), u"1"_s);
    EXPECT_EQ(messagesToCentral().filter(u"[PD]|OLD|"_s).size(), 1);

    // With records there it keeps its code, also with those of some months ago.
    for (const QString &table : {u"z9tspr"_s, u"z9tspr_h"_s, u"z9tsco"_s}) {
        // MachDate is the machine's code followed by the time: NEW and 20260101060000. Each table
        // alone has to be enough to refuse another code.
        database().run(u"INSERT INTO %1 (Id,MachDate) VALUES ('P1','NEW20260101060000')"_s.arg(table));
        chooseMachine(u"NEW"_s);
        set(u"txtId"_s, u"OTHER"_s);
        told.clear();
        press(window, u"cmdModify"_s);
        EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"MachineKeepsCode"_s, u"NEW"_s))
            << table.toStdString();
        // Otherwise this row would also refuse the change in the next round, and the next table
        // wouldn't be tested.
        database().run(u"DELETE FROM %1 WHERE MachDate LIKE 'NEW%'"_s.arg(table));
    }
}

TEST_F(MachinesTest, TargetsComeBackFromTheirWindow) {
    chooseMachine(u"IM02"_s);
    // A click on this box opens the window with the targets; the box itself isn't typed into.
    emit hand::control<ui::TextBox>(window, u"txtG"_s, 0).mouseReleased(ui::LeftButton, 0, 0, 0);
    const auto &targets = the<frmConfOEEObjs>();
    for (const int part : {2, 3, 4}) { // availability, performance, quality
        hand::control<ui::TextBox>(targets, u"txtY"_s, part).setText(u"70"_s);
        hand::control<ui::TextBox>(targets, u"txtG"_s, part).setText(u"90"_s);
    }
    press(targets, u"cmdAccept"_s);
    // The box shows the product of the three parts: 0.9 * 0.9 * 0.9 = 0.729, so 72.9 percent.
    EXPECT_EQ(Regional::CSafeDbl(hand::control<ui::TextBox>(window, u"txtG"_s, 0).text()), 72.9);
    press(window, u"cmdModify"_s);
    save();
    // The columns are numbered differently from the boxes: G0 holds a 90 that was typed, while box
    // 0 of txtG shows the product.
    EXPECT_EQ(stored(u"Y0,G0,Y2,G2"_s, u"IM02"_s), u"70|90|70|90"_s);
    EXPECT_EQ(Regional::CSafeDbl(hand::control<ui::TextBox>(window, u"txtG"_s, 0).text()),
              0); // of a new machine
}

TEST_F(MachinesTest, OnlyWhatWasChangedIsWritten) {
    // 73 is 64 + 8 + 1. Choosing 2 replaces only the 1, so 64 + 8 + 2 = 74 has to be stored.
    database().run(u"UPDATE z9mach SET Man=73 WHERE Id='IM02'"_s);
    window.ShowIt();
    chooseMachine(u"IM02"_s);
    set(u"cmbMan"_s, u"2"_s);
    press(window, u"cmdModify"_s);
    database().run(u"UPDATE z9mach SET `Desc`='By another' WHERE Id='IM02'"_s);
    save();
    EXPECT_EQ(stored(u"`Desc`,Man"_s, u"IM02"_s), u"By another|74"_s); // the monitor's bits stay
}

// Who sees only some of them can't know the places of the others.
TEST_F(MachinesTest, TheMachinesOfOthersKeepTheirPlaces) {
    // IM01 and IM03 are hidden from ADMIN now, and IM03 lies between machines that are still
    // shown.
    database().run(u"DELETE FROM z9pema WHERE Id_Pers='ADMIN' AND Id_Mach NOT IN ('IM02','IM04','IM05')"_s);
    database().run(u"UPDATE z9pers SET Roles=Roles & ~(1<<32) WHERE Id='ADMIN'"_s);
    logOn(u"ADMIN"_s);
    window.ShowIt();
    chooseMachine(u"IM05"_s);
    press(window, u"cmdUpdateOrder"_s, 0);
    save();
    EXPECT_EQ(column(window, u"mshMachines"_s, 1, 1), u"IM02 IM05 IM04"_s);
    // IM05 and IM04 swap places 4 and 5 between them. The hidden IM01 and IM03 stay at 1 and 3,
    // although the list in the window has only three rows.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id ORDER BY `Order`) FROM z9mach WHERE `Order`<6"_s),
              u"IM01,IM02,IM03,IM05,IM04"_s);
}

TEST_F(MachinesTest, ARefusedSaveLeavesEverythingAsItWas) {
    addMachine(u"IM99"_s);
    database().run(u"INSERT INTO z9mach (Id) VALUES ('IM99')"_s); // by another administrator
    chooseMachine(u"IM02"_s);
    set(u"txtDescription"_s, u"Other"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_TRUE(lastTold().contains(u"IM99"_s));
    // The change to IM02 could have been written by itself, but a save is all or nothing: the
    // clash over IM99 holds it back too.
    EXPECT_NE(stored(u"`Desc`"_s, u"IM02"_s), u"Other"_s);
    EXPECT_TRUE(hand::control<>(window, u"cmdAccept"_s).enabled());
}

TEST_F(MachinesTest, AMachineWithAnUnusualCodeCanBeChanged) {
    // Neither code survives being turned into capitals as a typed one is: "Saw 7" would become
    // "SAW 7", and "Groß" would become "GROSS". Both must still be found and stored unchanged.
    database().run(u"UPDATE z9pers SET Id='Groß' WHERE Id='JKELLER';"
                   "UPDATE z9mach SET Id='Saw 7',Resps='Groß' WHERE Id='PK02'"_s);
    window.ShowIt();
    chooseMachine(u"Saw 7"_s);
    set(u"txtDescription"_s, u"Big saw"_s);
    press(window, u"cmdModify"_s);
    save();
    EXPECT_EQ(stored(u"Id,`Desc`,Resps"_s, u"Saw 7"_s), u"Saw 7|Big saw|Groß"_s);
}

// It may have the name of the former one: who leaves without saving keeps that.
TEST_F(MachinesTest, ANewPictureIsSentWithTheMachine) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"press.bmp"_s);
    QPixmap picture(4, 3);
    picture.fill(Qt::red);
    ASSERT_TRUE(picture.save(path, "BMP"));
    // The server's answer refers to this variable, so assigning to it later changes what the next
    // requests get.
    QByteArray reply = "[5]Disk full";
    const HttpServer server([&](const QByteArray &) { return HttpServer::answer(200, "OK", reply); });
    // Counts the requests since the previous call that contain the part. Each call moves seen past
    // all of them, also those that didn't match, so a request can be counted in one call only. An
    // empty part matches every request.
    auto requests = [&, seen = 0](const char *part) mutable {
        const QByteArrayList all = server.requests().sliced(seen);
        seen += int(all.size());
        return std::ranges::count_if(all, [part](const auto &one) { return one.contains(part); });
    };
    program().company.WebServerUrl = server.address().chopped(1);
    database().run(u"UPDATE z9mach SET Img='jpg' WHERE Id='IM02'"_s);
    window.ShowIt();
    const auto choosePicture = [&] {
        chooseMachine(u"IM02"_s);
        press(window, u"cmdMore1"_s);
        // The file dialog holds up press() until it is closed, so the timer has to be set before
        // cmdSel is pressed. It fires in the dialog's own event loop.
        QTimer::singleShot(0, [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            dialog->selectFile(path);
            // QFileDialog's own done() is protected, so the one of QDialog is called by name to
            // close the dialog with the chosen file.
            dialog->QDialog::done(QDialog::Accepted);
        });
        press(window, u"cmdSel"_s);
        press(window, u"cmdModify"_s);
        press(window, u"cmdMore1"_s);
    };
    choosePicture();
    press(window, u"cmdCancel"_s);
    EXPECT_FALSE(window.visible());
    EXPECT_EQ(requests(""), 0);

    window.ShowIt();
    choosePicture();
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    // A request to delete the former picture would contain this name too, so 1 also means that
    // nothing was deleted after the failed upload.
    EXPECT_EQ(requests("Mach_IM02"), 1);
    EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled()) << "it keeps the former one";

    reply = "[0]";
    choosePicture();
    save();
    // The former file ends in jpg and the new one in bmp, so the upload doesn't overwrite it and
    // it has to be deleted separately.
    EXPECT_EQ(requests("action=delete&filename=Mach_IM02_jpg"), 1);
    EXPECT_EQ(stored(u"Img"_s, u"IM02"_s), u"bmp"_s);
    // Img is bmp before and after, so the column alone doesn't show that there is a new picture to
    // send.
    choosePicture();
    save();
    EXPECT_EQ(requests("filename=\"Mach_IM02_bmp\""), 1) << "with the same extension";
}
