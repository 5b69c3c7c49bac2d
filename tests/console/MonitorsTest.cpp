// The page with the signals of the machines.
#include "data/machine/monitors.h"
#include "console/document/MonitorPage.h"
#include "console/document/frmDocument.h"
#include "console/document/monitorRules.h"
#include "console/document/settings.h"
#include "platform/paths.h"
#include "platform/ui/Camera.h"
#include "platform/ui/ListBox.h"
#include "tests/console/ConsoleTest.h"
#include "tests/support/StationProgram.h"

using namespace Qt::StringLiterals;
using namespace console;
using settings::at;

// Sets the text as if the entry had been chosen, so what depends on the list is adjusted as well.
static void choose(const frmDocument &document, const char *list, const char *entry) {
    at<ui::ComboBox>(document, list).setText(QString::fromUtf8(entry));
}
static void type(const frmDocument &document, const char *box, const char *text) {
    at<ui::TextBox>(document, box).setText(QString::fromUtf8(text));
}
// Goes by the name of the property, so it serves text boxes and lists alike.
static QString textIn(const frmDocument &document, const char *entry) {
    return ui::getByName(at(document, entry), u"Text"_s).toString();
}

// The document has no session here: these rules work on the entries alone and need no database.
TEST(MonitorEntries, ASignalTypeDecidesWhatElseIsToBeChosen) {
    frmDocument document;
    // Puts the signal type, the indicator and those of the five entries that are enabled into one
    // text, so a case checks both what is allowed and what is not.
    const auto state = [&] {
        QStringList enabled;
        for (const char *entry : {"cmbQn", "cmbConsType", "cmbGeneric(2)", "txtMinSpeed", "txtMonProd(9)"}) {
            if (at(document, entry).enabled())
                enabled << QString::fromLatin1(entry);
        }
        return u"%1 %2: %3"_s.arg(textIn(document, "cmbSType"), textIn(document, "cmbQn"),
                                  enabled.join(u' '));
    };
    document.part<MonitorPage>().show({});
    const std::pair<const char *, const char *> cases[]{
        {"Generic", "Signal Unit: txtMonProd(9)"},    {"Scrap", "Counter Unit: cmbQn"},
        {"Consumption", "Counter Unit: cmbConsType"}, {"Measure", "Signal Unit: cmbGeneric(2) txtMonProd(9)"},
        {"Prod.Pulse", "Signal Unit: txtMonProd(9)"},
    };
    // The cases run on one document, each starting from what the one before has left. The name
    // type hides the helper function inside this loop.
    for (const auto &[type, expected] : cases) {
        choose(document, "cmbPType", type);
        EXPECT_EQ(state(), QString::fromLatin1(expected)) << type;
    }
    auto &storing = at<ui::CheckBox>(document, "chkStoreDb");
    // Prod.Pulse is still chosen from the last case, so the tick comes back at once.
    storing.setValue(ui::CheckClear);
    EXPECT_TRUE(storing.isTicked()) << "pulses are worth nothing elsewhere";
    choose(document, "cmbSType", "UDL");
    choose(document, "cmbPType", "Production");
    // Possible only after Production has been chosen, since pulses keep this list disabled. The
    // UDL chosen before stays, and Total opens the minimum speed.
    choose(document, "cmbQn", "Total");
    EXPECT_EQ(state(), u"UDL Total: cmbQn txtMinSpeed"_s);
    choose(document, "cmbId_Vendor", "MQTT");
    EXPECT_TRUE(at(document, "txtMonProd(8)").enabled());
    choose(document, "cmbId_Vendor", "OPCDA");
    EXPECT_FALSE(at(document, "txtMonProd(8)").enabled());
    EXPECT_FALSE(document.isChanged()) << "monitors are no settings";
}

// Showing a monitor and reading it back without a touch must give the same record, even if its
// terminal, machine or program is on no list.
TEST(MonitorEntries, KeepWhatTheirListsDoNotKnow) {
    frmDocument document;
    MonitorEntries &entries = document.part<MonitorPage>().entries();
    // Values that are easily damaged on the way: a terminal that is gone, quotes and wildcards in
    // an id, a very small number, the largest unsigned 32-bit number, and a password with blanks
    // at both ends.
    const Moni stored{.Id = 7,
                      .Id_Devi = u"GONE"_s,
                      .Id_Vendor = Moni::MQTT,
                      .SType = Moni::Signal,
                      .Id_Mach = u"M\"1'_%"_s,
                      .Qn = 1,
                      .PType = Moni::Measure,
                      .MinSpeed = 0.0004,
                      .ResetEv = 4'294'967'295,
                      .Id_Prog = u"1"_s,
                      .Id_Meas = u"W"_s,
                      .Id_Even = 255,
                      .Password = u" \\\" "_s};
    // Ids end at the dash and must match as a whole: program 1 is not 12-Final, and W is not
    // WIDTH, which stands first so that a search by beginning would hit it.
    const MonitorSubjects subjects{.programs = {u"12-Final"_s},
                                   .measures = {u"WIDTH-Width"_s, u"W-Weight"_s}};
    entries.show(stored, subjects);
    // entered() starts from the record it is given and lays the entries over it.
    EXPECT_TRUE(record::isSame(entries.entered(stored), stored));
    EXPECT_EQ(textIn(document, "cmbGeneric(3)"), u"W-Weight"_s);
    entries.offerPlaces({u"TERM1"_s}, {u"IM01"_s}); // the page was left and comes back
    EXPECT_TRUE(record::isSame(entries.entered(stored), stored));
    // Neither this driver nor this event is known. The two texts are compared joined, so one shows
    // <None> and the other nothing.
    const Moni retired{.Id_Vendor = 6, .Id_Mach = u"IM01"_s, .Id_Even = 3};
    entries.show(retired, {});
    EXPECT_EQ(textIn(document, "cmbId_Vendor") + textIn(document, "cmbId_Even"), u"<None>"_s);
    // Unlike an unknown terminal or machine, an unknown driver is not kept; it is read back as
    // none.
    EXPECT_EQ(entries.entered(retired).Id_Vendor, quint8(Moni::NoVendor));
}

TEST(MonitorEntries, TellWhatCanNotBeStored) {
    frmDocument document;
    MonitorPage &page = document.part<MonitorPage>();
    const Moni good{.Host = u"SRV01"_s,
                    .Id_Devi = u"TERM1"_s,
                    .OpcServer = u"localhost"_s,
                    .Item = u"C00"_s,
                    .SType = Moni::Counter,
                    .MinSpeed = 50};
    // Each call begins with the good monitor and gives the name of the first entry at fault and
    // its message, or nothing if all is well. The changes are made in the order given.
    const auto fault = [&](std::initializer_list<std::pair<const char *, const char *>> changes) {
        page.entries().show(good, {});
        // These boxes depend on other entries, so they are enabled by hand and set to 0 before a
        // case puts its own value in. The comma makes both calls the body of the loop.
        for (const char *entry : {"txtMonCheckStatusEv", "txtMonProd(4)", "txtMonCheckSignalsEv",
                                  "txtMonProd(5)", "txtDriverTimeOut"})
            at(document, entry).setEnabled(true), type(document, entry, "0");
        for (const auto &[entry, text] : changes)
            ui::setByName(at(document, entry), u"Text"_s, QString::fromUtf8(text));
        const auto found = ValidateMonitor(document);
        return found ? found->entry.name + u' ' + found->message : QString();
    };
    // Asked before any machine has been offered; value_or() gives an empty fault if there is none.
    EXPECT_EQ(ValidateMonitor(document).value_or(settings::Fault()).message,
              u"It is mandatory to configure processes before configuring the monitor."_s);
    page.show({});
    page.entries().offerPlaces({u"TERM1"_s}, {u"IM01"_s});
    // Pairs on both sides of a limit: 59999 passes and 60000 does not, 99,99 passes and 100 does
    // not. Some demands depend on another entry: the server may be missing for tarskSIM_1, and a
    // minimum speed of 0 is allowed with Unit. Boxes of an array are reported without their index.
    const struct {
        std::initializer_list<std::pair<const char *, const char *>> changes;
        const char *entry; // at fault
    } cases[]{
        {{}, ""},
        {{{"txtMonHost", ""}}, "txtMonHost"},
        {{{"cmbId_Vendor", "Manual"}, {"cmbPType", "Scra.Pulse"}}, "cmbPType"},
        {{{"txtOpcServer", ""}}, "txtOpcServer"},
        {{{"txtOpcServer", ""}, {"cmbId_Vendor", "tarskSIM_1"}}, ""},
        {{{"cmbPType", "Consumption"}}, "cmbConsType"},
        {{{"cmbPType", "Result_Id"}}, "cmbId_Mach"},
        {{{"txtMonCheckStatusEv", "59999"}, {"txtMonProd(5)", "99,99"}}, ""},
        {{{"txtMonCheckStatusEv", "60000"}}, "txtMonCheckStatusEv"},
        {{{"txtMonCheckStatusEv", "1.5"}}, "txtMonCheckStatusEv"},
        {{{"txtMonProd(5)", "100"}}, "txtMonProd"},
        {{{"txtMinSpeed", "0,0004"}}, ""},
        {{{"txtMinSpeed", "0"}}, "txtMinSpeed"},
        {{{"txtMinSpeed", "0"}, {"cmbQn", "Unit"}}, ""},
        {{{"txtMinCycle", "100,5"}}, "txtMinCycle"},
        {{{"cmbId_Vendor", "OPCDA"}, {"txtDCOM", "  "}}, "txtDCOM"},
        {{{"txtMonProd(6)", "much"}}, "txtMonProd"},
        {{{"cmbPType", "Justify"}, {"txtResSuff", " "}}, "txtResSuff"},
        {{{"cmbPType", "Justify"}, {"txtResSuff", "mic"}}, ""},
    };
    // Entry names contain no blank, so the part before the first one is the name; the rest is the
    // message.
    for (const auto &one : cases)
        EXPECT_EQ(fault(one.changes).section(u' ', 0, 0), QString::fromLatin1(one.entry));
    // Left from the last case, where mic was typed in small letters.
    EXPECT_EQ(textIn(document, "txtResSuff"), u"MIC"_s);
}

class MonitorPageTest : public ConsoleTest {
protected:
    // First checks that each monitor of the example plant has a server and an item, then removes
    // them all, so each test knows its records. EXPECT is needed here, as ASSERT can't be used in
    // a constructor.
    MonitorPageTest() {
        company.fillWithExamplePlant();
        EXPECT_EQ(value(u"SELECT Id FROM z9moni WHERE OpcServer='' OR Item=''"_s), QString())
            << "monitors that can't be changed as they are";
        company.run(u"DELETE FROM z9moni;DELETE FROM z9visi;DELETE FROM z9viar"_s);
    }
    void open(frmDocument &document) {
        document.showModeless();
        document.showPage(settings::monitor);
    }
    // Without host, server and minimum speed, ValidateMonitor() would refuse the entries. Machine,
    // driver and process type stay as they were chosen before.
    void enter(const frmDocument &document, const char *item) {
        type(document, "txtMonHost", "SRV01");
        type(document, "txtOpcServer", "localhost");
        type(document, "txtItem", item);
        type(document, "txtMinSpeed", "50");
    }
    // Works on a disabled button too, so tests look at the enabled state themselves.
    static void press(const frmDocument &document, const char *button) {
        emit at<TarskButton>(document, button).clicked();
    }
    static ui::ListView &list(const frmDocument &document) { return at<ui::ListView>(document, "lstTopics"); }
    // As a press on its row does.
    static void select(const frmDocument &document, int record) {
        // Records count from 0 without the heading. The selection is followed by the signal, which
        // makes the page show the record.
        list(document).selectRecord(record);
        emit list(document).selChanged();
    }
    // Columns are parted by tabs, and trimming also removes empty ones at the end.
    QString value(const QString &question) { return company.run(question).trimmed(); }

    ScratchDatabase company{ownServer()};
};

TEST_F(MonitorPageTest, AMonitorComesChangesAndGoes) {
    company.run(u"UPDATE z9mach SET Man=1 WHERE Id='IM01'"_s);
    // The flags of the machine are bits: a monitor adds 64 to the 1 already there, which makes 65,
    // and the 1 has to survive both ways.
    const QString flags = u"SELECT Man FROM z9mach WHERE Id='IM01'"_s;
    frmDocument document(sessionOf(company, ownServer()));
    open(document);
    EXPECT_FALSE(at(document, "cmdMod").enabled());
    choose(document, "cmbId_Mach", "IM01");
    choose(document, "cmbId_Vendor", "Manual");
    choose(document, "cmbPType", "On/Off");
    // Quote, backslash and double quotes must reach the table as typed.
    enter(document, "it's \\ \"1\"");
    press(document, "cmdIns");
    // Eight columns are asked for and seven expected: UpdSent is empty and is trimmed away at the
    // end.
    EXPECT_EQ(value(u"SELECT Item,Id_Mach,SType,Qn,PType,Trace,StoreDB,UpdSent FROM z9moni"_s),
              u"it's \\ \"1\"\tIM01\t2\t1\t10\t1\t1"_s);
    EXPECT_EQ(value(flags), u"65"_s);
    EXPECT_EQ(textIn(document, "txtItem"), QString());
    EXPECT_EQ(list(document).record(), -1) << "the entries are for the next one";

    // The same again is none, nor is one that becomes the same.
    enter(document, "it's \\ \"1\"");
    willPress(u"OK"_s);
    press(document, "cmdIns");
    EXPECT_TRUE(messages.value(0).startsWith("Record can not be duplicated"_L1));
    // The item is enough to make it another monitor; the machine and types are still chosen from
    // the first one.
    enter(document, "2");
    press(document, "cmdIns");
    select(document, 1);
    // Record 1 would now equal record 0, so the change is refused like the second insertion.
    enter(document, "it's \\ \"1\"");
    willPress(u"OK"_s);
    press(document, "cmdMod");
    EXPECT_EQ(messages.size(), 2);

    // The service and somebody else write while the monitor is changed.
    select(document, 1);
    // Written behind the back of the page after the record was selected. Saving may write only
    // what was changed here, or this would be overwritten.
    company.run(
        u"UPDATE z9moni SET Val='5',Upd='20240131235959',UpdSent='0',Topic='theirs' WHERE Item='2'"_s);
    press(document, "cmdMonShowVal");
    at<ui::CheckBox>(document, "chkTrace").setValue(ui::CheckClear);
    press(document, "cmdMod");
    EXPECT_EQ(value(u"SELECT Trace,Val,Topic FROM z9moni WHERE Item='2'"_s), u"0\t5\ttheirs"_s);
    EXPECT_EQ(list(document).record(), 1);
    // Looks for the column by its heading in row 0; record 1 stands in row 2. shownText() gives
    // the text as displayed, not as stored.
    const auto shown = [&](const QString &caption) {
        for (int column = 0; column < list(document).cols(); ++column) {
            if (list(document).cellText(0, column) == caption)
                return list(document).shownText(2, column);
        }
        return u"no such column"_s;
    };
    EXPECT_EQ(shown(u"Updated"_s), u"31/01/2024 23:59:59"_s);
    // The stored 0 is no time and is shown as nothing.
    EXPECT_EQ(shown(u"Upd. Sent"_s), QString());
    EXPECT_EQ(shown(u"PType"_s), u"On/Off"_s);

    const QString id = value(u"SELECT Id FROM z9moni WHERE Item LIKE 'it%'"_s);
    // Vision data of the monitor to be deleted, and others under 99, which must remain.
    company.run(u"INSERT INTO z9visi (Id_Moni) VALUES (%1),(99);"
                "INSERT INTO z9viar (Id_Moni,Id) VALUES (%1,'A'),(99,'A')"_s.arg(id));
    select(document, 0);
    willPress(u"No"_s);
    press(document, "cmdDel");
    willPress(u"Yes"_s);
    press(document, "cmdDel");
    EXPECT_EQ(value(u"SELECT GROUP_CONCAT(Item) FROM z9moni"_s), u"2"_s);
    // One row is left in each table, the one of 99.
    EXPECT_EQ(value(u"SELECT COUNT(*),(SELECT COUNT(*) FROM z9viar) FROM z9visi"_s), u"1\t1"_s);
    EXPECT_EQ(value(flags), u"1"_s) << "the other one is switched off";
}

TEST_F(MonitorPageTest, WhatWasTypedIsNotLostUnasked) {
    company.run(
        u"INSERT INTO z9moni (Id,Item,Id_Vendor) VALUES (6,'A',6),(7,'B',4)"_s); // 6 is no driver any more
    frmDocument document(sessionOf(company, ownServer()));
    open(document);
    // Going to and fro must raise no question, although driver 6 is not on the list and its entry
    // can't show what is stored.
    for (const int record : {0, 1, 0})
        select(document, record);
    type(document, "txtItem", "typed");
    willPress(u"No"_s);
    // The No takes the selection back to record 0 and leaves the typed text in place.
    select(document, 1);
    EXPECT_EQ(list(document).record(), 0);
    EXPECT_EQ(textIn(document, "txtItem"), u"typed"_s);
    willPress(u"No"_s);
    EXPECT_FALSE(document.unload());
    willPress(u"Yes"_s);
    select(document, 1);
    EXPECT_EQ(textIn(document, "txtItem"), u"B"_s);
    // The Yes before has given up the typed text, so nothing is left to ask about; that makes
    // three questions in all.
    EXPECT_TRUE(document.unload());
    EXPECT_EQ(messages, QStringList(3, u"Changes will be lost. Are you sure?"_s));
}

// On another console, or on this one's page of tools.
TEST_F(MonitorPageTest, FollowsAMachineThatGetsAnotherId) {
    company.run(u"UPDATE z9devi SET KI=1 WHERE Id='TERM1'"_s);
    frmDocument document(sessionOf(company, ownServer()));
    open(document);
    choose(document, "cmbId_Mach", "IM01");
    enter(document, "C00");
    press(document, "cmdIns");
    // The new monitor changes the flags of its machine, and that change is queued as a message for
    // the terminal with KI 1.
    EXPECT_EQ(value(u"SELECT COUNT(*) FROM z9msgs WHERE Id_Dest='1' AND DbOper LIKE 'Mach%Id=IM01'"_s),
              u"1"_s)
        << "who works on copies gets the flags that follow";
    // The machine is renamed while IM01 is still chosen on the page. The next insertion must be
    // refused, not stored under an id that is gone.
    company.run(u"UPDATE z9mach SET Id='IM99' WHERE Id='IM01';UPDATE z9moni SET Id_Mach='IM99'"_s);
    enter(document, "C01");
    willPress(u"OK"_s);
    press(document, "cmdIns");
    EXPECT_EQ(messages, QStringList(u"Process id IM01 was not found."_s));
    EXPECT_EQ(value(u"SELECT COUNT(*) FROM z9moni"_s), u"1"_s);
    press(document, "cmdMonShowVal");
    select(document, 0);
    company.run(u"UPDATE z9mach SET Id='IM98' WHERE Id='IM99';UPDATE z9moni SET Id_Mach='IM98'"_s);
    // With the record selected and nothing typed, a refresh is enough for the entry to take the
    // new id.
    press(document, "cmdMonShowVal");
    EXPECT_EQ(textIn(document, "cmbId_Mach"), u"IM98"_s);
}

TEST_F(MonitorPageTest, NothingIsLostWhenTheServerRefuses) {
    frmDocument document(sessionOf(company, ownServer()));
    open(document);
    enter(document, "C00");
    // Makes the insertion fail on the server: 1146 is the MySQL error for a table that does not
    // exist.
    company.run(u"RENAME TABLE z9moni TO away"_s);
    willPress(u"OK"_s);
    press(document, "cmdIns");
    EXPECT_TRUE(messages.value(0).startsWith("1146-"_L1)) << messages.value(0).toStdString();
    EXPECT_EQ(textIn(document, "txtItem"), u"C00"_s);
    company.run(u"RENAME TABLE away TO z9moni"_s);
    // The entries were kept after the error, so the same press succeeds without typing again.
    press(document, "cmdIns");
    EXPECT_EQ(value(u"SELECT Item FROM z9moni"_s), u"C00"_s);
    // What is asked about its machine has no answer: the entries are its own all the same.
    enter(document, "C01");
    press(document, "cmdIns");
    // Record 1 is selected first, so that going to record 0 has to load other entries while z9calc
    // is away.
    select(document, 1);
    company.run(u"RENAME TABLE z9calc TO away"_s);
    select(document, 0);
    EXPECT_EQ(textIn(document, "txtItem"), u"C00"_s);
    company.run(u"RENAME TABLE away TO z9calc"_s);
    // Vision data that can't be deleted keep their monitor.
    company.run(u"RENAME TABLE z9visi TO away"_s);
    select(document, 0);
    // Yes confirms the deletion, OK takes the error. Vision data go first, so the failure there
    // comes before the monitor is touched and both records remain.
    willPress(u"Yes"_s, {u"OK"_s});
    press(document, "cmdDel");
    EXPECT_EQ(value(u"SELECT COUNT(*) FROM z9moni"_s), u"2"_s);
}

TEST_F(MonitorPageTest, OffersWhatTheMachineHas) {
    // Variables are split at the comma and lose their blanks. IM010 begins like IM01 but is
    // another machine, so GAS must not be offered. Of the program and measure ids only the middle
    // part is offered, 12 out of P1-12 and W out of P1-12-W with its time stamp.
    company.run(u"UPDATE z9calc SET Vars='Units, Kg' WHERE Id=(SELECT Id_Calc FROM z9mach WHERE Id='IM01');"
                "INSERT INTO z9comp (Id) VALUES ('IM01-POWER-20200101000000'),('IM010-GAS-20200101000000');"
                "INSERT INTO z9prpg (Id,`Desc`) VALUES ('P1-12','Final');"
                "INSERT INTO z9meas (Id,`Desc`,Id_Mach) VALUES ('P1-12-W-20200101000000','Weight','IM01')"_s);
    const auto session = sessionOf(company, ownServer());
    const Session::Turn turn(*session);
    const MonitorSubjects subjects = LoadMachineSignalLists(u"IM01"_s);
    EXPECT_EQ(subjects.indicators, QStringList({u"Total"_s, u"Units"_s, u"Kg"_s}));
    // POWER is inserted above; WATER comes with the example plant.
    EXPECT_EQ(subjects.consumptionTypes, QStringList({u"POWER"_s, u"WATER"_s}));
    EXPECT_TRUE(subjects.programs.contains("12-Final"_L1));
    EXPECT_TRUE(subjects.measures.contains("W-Weight"_L1));
}

TEST_F(MonitorPageTest, ACameraHasOneWindowWhichClosesWithTheDocument) {
    // Only the second has both driver 9 and a Qn of 1; the first fails on Qn, the third on the
    // driver, and their button stays disabled.
    company.run(u"INSERT INTO z9moni (Id,Id_Vendor,Qn) VALUES (6,9,0),(7,9,1),(8,4,1)"_s);
    frmDocument document(sessionOf(company, ownServer()));
    open(document);
    for (const int record : {0, 2}) {
        select(document, record);
        EXPECT_FALSE(at(document, "cmdSigConf").enabled()) << record;
    }
    select(document, 1);
    ASSERT_TRUE(at(document, "cmdSigConf").enabled());
    press(document, "cmdSigConf");
    // The second press must find the window that is open and not make another.
    press(document, "cmdSigConf");
    const auto cameras = [] {
        QStringList captions;
        for (const ui::Form *form : ui::forms()) {
            if (form->name() == "frmConfVisionIP"_L1)
                captions << form->caption();
        }
        return captions;
    };
    ASSERT_EQ(cameras(), QStringList(u"7 - Configure Vision IP"_s));
    // Something typed into the camera window is enough to make the document ask before it closes.
    ui::findForm(u"frmConfVisionIP"_s)->find<ui::TextBox>(u"txtIP"_s)->setText(u"10.0.0.40"_s);
    willPress(u"No"_s);
    EXPECT_FALSE(document.unload());
    // Two questions have to be agreed to, as the camera window holds entries that are not saved.
    willPress(u"Yes"_s, {u"Yes"_s});
    press(document, "cmdDel");
    EXPECT_EQ(cameras(), QStringList()) << "it could store nothing any more";
    EXPECT_EQ(value(u"SELECT GROUP_CONCAT(Id) FROM z9moni"_s), u"6,8"_s);
    // The same id again, so that the record can open a window anew after the first one was closed
    // with its monitor.
    company.run(u"INSERT INTO z9moni (Id,Id_Vendor,Qn) VALUES (7,9,1)"_s);
    press(document, "cmdMonShowVal");
    select(document, 1);
    press(document, "cmdSigConf");
    EXPECT_EQ(cameras().size(), 1);
    // Nothing was typed this time, so document and camera window close without a question.
    EXPECT_TRUE(document.unload());
    EXPECT_EQ(cameras(), QStringList());
}

TEST_F(MonitorPageTest, ACameraIsFoundWhenItIsPluggedInLater) {
    // A real camera would appear in the list and spoil the count of one.
    if (!ui::Camera::names().isEmpty())
        GTEST_SKIP() << "this computer has one";
    company.run(u"INSERT INTO z9moni (Id,Id_Vendor,Qn) VALUES (7,5,1)"_s);
    frmDocument document(sessionOf(company, ownServer()));
    open(document);
    select(document, 0);
    willPress(u"OK"_s);
    press(document, "cmdSigConf");
    // A picture in this folder serves as a camera. mkdir() may fail because the folder exists; the
    // write below is what has to succeed.
    const QDir client(paths::clientFolder());
    client.mkdir(u"cameras"_s);
    ASSERT_TRUE(paths::write(client.filePath(u"cameras/press.jpg"_s), "picture"));
    // The same button on the same document: cameras are looked for at each press, not once at the
    // start.
    press(document, "cmdSigConf");
    EXPECT_EQ(ui::findForm(u"frmConfVision"_s)->find<ui::ListBox>(u"lstDrivers"_s)->listCount(), 1);
    // The folder belongs to the client and not to the scratch database, so the picture would still
    // be there for other tests.
    QFile::remove(client.filePath(u"cameras/press.jpg"_s));
}

// A machine that counts by itself needs somebody who listens.
TEST_F(MonitorPageTest, TheStationCountsWhatAMonitorReads) {
    company.run(u"REPLACE INTO z9conf VALUES ('CENTRAL','Simulation','1'),('CENTRAL','MonProd','1');"
                "UPDATE z9mtp2 SET CycleT=0.01;UPDATE z9mach SET Man=1"_s);
    // Only rows stamped after this moment count, so the data of the example plant do not matter.
    // The last 14 characters of MachDate are the stamp and compare as text; the first four are the
    // machine.
    const QString begin = VarnekUtiCommon::GetNowStamp();
    const QString changes = u"SELECT COUNT(*)>20 FROM z9tstu WHERE RIGHT(MachDate,14)>'%1'"_s.arg(begin);
    const QString machines = u"SELECT GROUP_CONCAT(DISTINCT LEFT(MachDate,4)) FROM z9tspr WHERE QT>0 AND "
                             "RIGHT(MachDate,14)>'%1'"_s.arg(begin);
    company.open();
    const StationProgram station({u"--speed=1000"_s});
    edb().TerminateWin();
    // More than 20 new changes show that the station is at work; without this wait, finding no
    // production would prove nothing.
    EXPECT_TRUE(hand::waitUntil([&] { return value(changes) == u"1"_s; }));
    // GROUP_CONCAT over no rows gives NULL: the machines run, but nobody counts for them.
    EXPECT_EQ(value(machines), u"NULL"_s);

    frmDocument document(sessionOf(company, ownServer()));
    open(document);
    choose(document, "cmbId_Mach", "IM01");
    choose(document, "cmbId_Vendor", "Manual");
    at<ui::ComboBox>(document, "cmbQn").setListIndex(1);
    enter(document, "C00");
    press(document, "cmdIns");
    // The list must be IM01 alone, so the monitor makes its own machine count and no other.
    EXPECT_TRUE(hand::waitUntil([&] { return value(machines) == u"IM01"_s; }))
        << value(machines).toStdString();
}
