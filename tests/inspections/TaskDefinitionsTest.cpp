// A quality engineer defines what operators check.
#include "config/frmConfGraphLines.h"
#include "inspections/frmConfAutoCont.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

// Drives one frmConfAutoCont through its controls and compares its list with the tables. A task's
// Id is machine, hyphen, code. IM01-WEIGH and IM02-WEIGH hold the same values, so a grouped list
// shows them as one row, IM01,IM02. Changes wait in the list until cmdAccept writes them, but
// cmdModify writes a new code or an added machine at once.
class TaskDefinitionsTest : public ConfigurationTest {
protected:
    TaskDefinitionsTest() {
        database().run(
            u"DELETE FROM z9caut;DELETE FROM z9cauf;DELETE FROM z9caup;DELETE FROM z9caue;"
            "INSERT INTO z9caut (Id,Desc_en,EvM,ScheDate,ScheTime,Active) VALUES "
            "('IM01-WEIGH','Weigh',120,'20260901','0600',1),('IM02-WEIGH','Weigh',120,'20260901','0600',1),"
            "('IM03-WEIGH','Weigh six',120,'20260901','0600',1);"
            "UPDATE z9caut SET Desc_it='Pesa l''anello' WHERE Id='IM03-WEIGH'"_s);
        window.load();
        window.ShowIt();
    }
    // These wrappers hide the base class's functions of the same name, so the calls inside must
    // name ConfigurationTest to compile.
    void press(const QString &button) { ConfigurationTest::press(window, button); }
    void set(const QString &entry, const QString &text) { write(window, entry, text); }
    void tick(const QString &button, const QStringList &ids) { ConfigurationTest::tick(window, button, ids); }
    // cmdMach serves twice: before cmdSearch its ticks say which machines to look for, afterwards
    // they are the machines of the task in the entries, so a test that wants others ticks them
    // again.
    void search(const QStringList &machines, bool grouped = true) {
        hand::control<ui::CheckBox>(window, u"chkGroup"_s).setValue(grouped);
        tick(u"cmdMach"_s, machines);
        press(u"cmdSearch"_s);
    }
    void choose(const QString &machines) { chooseId(window, u"mshAuto"_s, machines); }
    // Rows are joined by a space and machines by a comma, so "IM01,IM02 IM03" means two rows. The
    // parameter hides the base function column, hence the qualified call.
    QString listed(int column = 0) { return ConfigurationTest::column(window, u"mshAuto"_s, column, 1); }
    // CONCAT_WS leaves out NULL columns together with their separator but keeps empty texts, so a
    // NULL field would shift the later ones to the left. Line breaks between rows become spaces.
    static QString stored(const QString &columns, const QString &order = u"Id"_s) {
        return rows(u"SELECT CONCAT_WS('|',%1) FROM z9caut ORDER BY %2"_s.arg(columns, order))
            .replace(u'\n', u' ');
    }

    frmConfAutoCont window;
};

TEST_F(TaskDefinitionsTest, ANewTaskIsStoredForEachOfItsMachines) {
    EXPECT_EQ(listed(), QString());
    search({u"IM01"_s, u"IM03"_s});
    // IM02 wasn't asked for but shares its row with IM01, so the row names both.
    EXPECT_EQ(listed(), u"IM01,IM02 IM03"_s);
    tick(u"cmdMach"_s, {u"IM04"_s, u"IM05"_s});
    // The entries are typed as a person might and stored in one form: " ab.1 " becomes AB.1,
    // 02/09/2026 becomes 20260902 and 7:30 becomes 0730.
    for (const auto &[entry, text] :
         std::initializer_list<std::pair<QString, QString>>{{u"txtId"_s, u" ab.1 "_s},
                                                            {u"txtDesc"_s, u"Clean"_s},
                                                            {u"cmbEvent0"_s, u"6"_s},
                                                            {u"txtFieldVar"_s, u"LOT"_s},
                                                            {u"txtScheDate"_s, u"02/09/2026"_s},
                                                            {u"txtScheTime"_s, u"7:30"_s}})
        set(entry, text);
    tick(u"cmdId_TU_St"_s, {u"BRK"_s, u"CLEA"_s});
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(listed(), u"IM01,IM02 IM03 IM04,IM05"_s);
    EXPECT_EQ(stored(u"Id"_s), u"IM01-WEIGH IM02-WEIGH IM03-WEIGH"_s);
    press(u"cmdDelete"_s); // a press too many: the entries don't show it yet
    // Both new rows are still there to be stored, so the extra press deleted nothing. cmdAccept
    // writes them and closes the window.
    press(u"cmdAccept"_s);
    EXPECT_FALSE(window.visible());
    // One insert gives a row per machine. Desc_de takes the text typed as txtDesc, too, and the
    // last number counts the rows in z9catu, two for BRK and CLEA.
    EXPECT_EQ(
        rows(u"SELECT "
             u"CONCAT_WS('|',Id,Desc_en,Desc_de,Events,FieldVar,ScheDate,ScheTime,Active,WDays,AToler,Id_"
             u"Author,"
             "Operation,(SELECT COUNT(*) FROM z9catu WHERE Id_Caut=Id)) FROM z9caut WHERE Id LIKE '%AB.1'"_s),
        u"IM04-AB.1|Clean|Clean|16|LOT|20260902|0730|1|127|100|ADMIN|I|2\n"
        "IM05-AB.1|Clean|Clean|16|LOT|20260902|0730|1|127|100|ADMIN|I|2"_s);
}

TEST_F(TaskDefinitionsTest, RefusesWhatCannotBeLaunched) {
    search({u"IM01"_s});
    struct Case {
        const char *message;
        QList<std::pair<QString, QString>> entries;
    };
    for (const Case &c : {
             // The code is compared without regard to case: weigh meets the stored IM01-WEIGH.
             Case{"REPE", {{u"txtId"_s, u"weigh"_s}}},
             {"NOTEMPTY", {{u"txtDesc"_s, u" "_s}}},
             {"VALTYPE", {{u"txtEvM"_s, u"1.5"_s}}},
             {"NOTEMPTY", {{u"txtScheDate"_s, {}}}},
             {"NOTEMPTY", {{u"txtScheDate"_s, {}}, {u"txtEvM"_s, u"0"_s}, {u"cmbEvent0"_s, u"1"_s}}},
             {"NeedLaunchFreq", {{u"txtEvM"_s, u"0"_s}, {u"txtEvMinProdM"_s, u"10"_s}}},
             {"22", {{u"txtId"_s, u"A-1"_s}}},
             {"22", {{u"txtBToler"_s, u"201"_s}}},
             {"22", {{u"txtURL"_s, u"page"_s}}},
             {"22", {{u"txtComment"_s, u"a~b"_s}}},
         }) {
        // Choosing the row again replaces what the previous case typed. NEW then makes the Id a
        // free one, since WEIGH itself is refused as a repeat; it is set first so that a case may
        // put its own Id in its place.
        choose(u"IM01,IM02"_s);
        set(u"txtId"_s, u"NEW"_s);
        for (const auto &[entry, text] : c.entries)
            set(entry, text);
        told.clear();
        press(u"cmdInsert"_s);
        ASSERT_EQ(told.size(), 1) << c.message;
        const QString text = VarnekLan::GetMessageText(QLatin1StringView(c.message));
        EXPECT_TRUE(told.first().contains(text.section(u'@', 0, 0).trimmed())) << told.first().toStdString();
    }
    EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled());
    choose(u"IM01,IM02"_s); // every 400 kg of what is counted in tonnes
    for (const auto &[entry, text] :
         {std::pair(u"txtId"_s, u"NEW"_s), {u"txtEvM"_s, u"0"_s}, {u"txtEvQ"_s, u"0.4"_s}})
        set(entry, text);
    press(u"cmdInsert"_s);
    EXPECT_TRUE(hand::control<>(window, u"cmdAccept"_s).enabled());
}

// Persons, date rules and result fields go along as they are now, not as they were when the row was chosen.
TEST_F(TaskDefinitionsTest, AnotherMachineOrCodeTakesOverWhatBelongsToTheTask) {
    // GROUP_CONCAT gives NULL for no rows and CONCAT_WS leaves NULL out, so a task without
    // persons, date rules and fields gives an empty string, not two bars.
    const auto parts = [](const QString &id) {
        return rows(u"SELECT CONCAT_WS('|',(SELECT GROUP_CONCAT(Id_Pers) FROM z9caup WHERE Id_Task='%1'),"
                    "(SELECT GROUP_CONCAT(DateMach) FROM z9caue WHERE Id_Task='%1'),"
                    "(SELECT GROUP_CONCAT(Var) FROM z9cauf WHERE Id2='%1'))"_s.arg(id));
    };
    search({u"IM03"_s});
    choose(u"IM03"_s);
    // Written after the row was chosen, so the window can find these rows only by reading the
    // tables again at cmdModify.
    database().run(u"INSERT INTO z9caup VALUES ('IM03-WEIGH','SHORVAT');"
                   "INSERT INTO z9caue (Id_Task,DateMach) VALUES ('IM03-WEIGH','00001225IM03');"
                   "INSERT INTO z9cauf (Id,Id2,Var) VALUES ('F1','IM03-WEIGH','MASS')"_s);
    tick(u"cmdMach"_s, {u"IM03"_s, u"IM04"_s});
    set(u"txtComment"_s, u"Slowly"_s);
    // The queued No goes to the first cmdModify, which then leaves the list as it was; the second
    // press goes through and writes both tasks without cmdAccept.
    answers = {VarnekLan::No};
    press(u"cmdModify"_s);
    EXPECT_EQ(listed(), u"IM03"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(listed(), u"IM03,IM04"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9caut WHERE Comment='Slowly'"_s), u"2"_s);
    // DateMach ends in the machine, so the copy can't be literal: 00001225IM03 becomes
    // 00001225IM04.
    EXPECT_EQ(parts(u"IM04-WEIGH"_s), u"SHORVAT|00001225IM04|MASS"_s);

    // Inspections and their values stay with a task that gets another code.
    database().run(u"INSERT INTO z9ctrl (Id,Id_Task) VALUES ('7','IM03-WEIGH');"
                   "INSERT INTO z9ctrl_h (Id,Id_Task) VALUES ('6','IM03-WEIGH')"_s);
    set(u"txtId"_s, u"mass"_s);
    press(u"cmdModify"_s);
    // Under a new code the field keeps its Id F1; it is moved, not copied.
    EXPECT_EQ(rows(u"SELECT CONCAT_WS(' ',Id_Task,(SELECT Id FROM z9cauf WHERE Id2=Id_Task)) FROM z9ctrl "
                   "WHERE Id='7'"_s),
              u"IM03-MASS F1"_s);
    EXPECT_EQ(rows(u"SELECT Id_Task FROM z9ctrl_h"_s), u"IM03-MASS"_s);
    EXPECT_EQ(stored(u"Id"_s), u"IM01-WEIGH IM02-WEIGH IM03-MASS IM04-MASS"_s);
    EXPECT_EQ(parts(u"IM03-MASS"_s), u"SHORVAT|00001225IM03|MASS"_s);
    EXPECT_EQ(parts(u"IM03-WEIGH"_s), QString());
    // The newest row in z9caut_a for the old Id records its end with D.
    EXPECT_EQ(
        rows(u"SELECT Operation FROM z9caut_a WHERE Id='IM03-WEIGH' ORDER BY LastUpdate DESC LIMIT 1"_s),
        u"D"_s);
    EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled());

    told.clear();
    database().run(u"INSERT INTO z9caut (Id) VALUES ('IM04-OTHER')"_s); // somebody else's
    set(u"txtId"_s, u"OTHER"_s);
    // The code OTHER is free on IM03 but taken on IM04, and the message names the Id that is in
    // the way.
    press(u"cmdModify"_s);
    EXPECT_TRUE(lastTold().contains(u"IM04-OTHER"_s));
}

TEST_F(TaskDefinitionsTest, IsDeletedOnlyOnTheMachinesInTheEntries) {
    search({u"IM01"_s});
    choose(u"IM01,IM02"_s);
    tick(u"cmdMach"_s, {u"IM01"_s, u"IM03"_s});
    press(u"cmdDelete"_s);
    // cmdDelete takes the machines that are both in the chosen row and ticked: IM01,IM02 and
    // IM01,IM03 have IM01 in common. IM03's task stays although it is ticked.
    EXPECT_EQ(listed(), u"IM02"_s);
    press(u"cmdDelete"_s); // gloves press twice
    EXPECT_EQ(listed(), u"IM02"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(stored(u"Id"_s), u"IM02-WEIGH IM03-WEIGH"_s);
}

TEST_F(TaskDefinitionsTest, WhatOthersHaveWrittenMeanwhileIsNotLost) {
    search({u"IM01"_s});
    choose(u"IM01,IM02"_s);
    set(u"txtComment"_s, u"Mine"_s);
    set(u"txtEvM"_s, u"60"_s);
    press(u"cmdModify"_s);
    database().run(u"UPDATE z9caut SET Comment='Theirs',Prior=1 WHERE Id='IM01-WEIGH';"
                   "DELETE FROM z9caut WHERE Id='IM02-WEIGH'"_s);
    answers = {VarnekLan::Yes, VarnekLan::No, VarnekLan::No}; // save; neither overwrite nor create again
    press(u"cmdAccept"_s);
    // The row is merged field by field. EvM, changed here alone, becomes 60; Prior, changed there
    // alone, stays 1; Comment, changed by both, stays Theirs after the No. IM02's task isn't
    // created again.
    EXPECT_EQ(stored(u"Id,Comment,EvM,Prior"_s), u"IM01-WEIGH|Theirs|60|1 IM03-WEIGH||120|0"_s);

    // All or nothing, and nothing typed is lost.
    window.ShowIt();
    search({u"IM01"_s, u"IM03"_s});
    choose(u"IM01"_s);
    set(u"txtComment"_s, u"New"_s);
    press(u"cmdModify"_s);
    choose(u"IM03"_s);
    set(u"txtComment"_s, u"Refused"_s);
    press(u"cmdModify"_s);
    database().run(u"ALTER TABLE z9caut ADD CONSTRAINT none CHECK (Comment<>'Refused')"_s);
    press(u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    // IM01's change was valid but isn't stored either, because IM03's was refused; the window
    // stays open with both.
    EXPECT_EQ(stored(u"Comment"_s), u"Theirs "_s.trimmed());
    database().run(u"ALTER TABLE z9caut DROP CONSTRAINT none"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(stored(u"Comment"_s), u"New Refused"_s);
}

TEST_F(TaskDefinitionsTest, AnotherCodeKeepsWhatOthersHaveWritten) {
    search({u"IM03"_s});
    choose(u"IM03"_s);
    database().run(u"UPDATE z9caut SET EvM=30,Comment='Theirs' WHERE Id='IM03-WEIGH';"
                   "INSERT INTO z9capr (Id_Caut,Id_Prod) VALUES ('IM03-WEIGH','HOUS100')"_s);
    set(u"txtId"_s, u"MASS"_s);
    set(u"txtBToler"_s, u"5"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(rows(u"SELECT CONCAT_WS('|',Id,EvM,Comment,BToler,Id_Prod) FROM z9caut JOIN z9capr ON "
                   "Id_Caut=Id"_s),
              u"IM03-MASS|30|Theirs|5|HOUS100"_s);
    // The entries follow what is stored now and show the other person's comment.
    EXPECT_EQ(hand::control<ui::TextBox>(window, u"txtComment"_s).text(), u"Theirs"_s);
}

TEST_F(TaskDefinitionsTest, WhoDeletesOneKnowsWhichInspectionsNobodySeesAnyMore) {
    // IM03-WEIGH has three inspections, one of them in z9ctrl_h, and the message counts two;
    // number 4 belongs to another task.
    database().run(u"DELETE FROM z9ctrl;INSERT INTO z9ctrl (Id,Id_Task,Status) VALUES ('1','IM03-WEIGH',1),"
                   "('3','IM03-WEIGH',0),('4','IM01-WEIGH',1);"
                   "INSERT INTO z9ctrl_h (Id,Id_Task,Status) VALUES ('2','IM03-WEIGH',3)"_s);
    search({u"IM03"_s});
    choose(u"IM03"_s);
    answers = {VarnekLan::No};
    press(u"cmdDelete"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"TaskHasInspections"_s, u"WEIGH"_s, u"2"_s)));
    EXPECT_EQ(listed(), u"IM03"_s);
    press(u"cmdDelete"_s);
    EXPECT_EQ(listed(), QString());
}

TEST_F(TaskDefinitionsTest, ItsMachinesShareThePicture) {
    database().run(u"UPDATE z9caut SET Img='plan.png',ImgWidth=80,ImgHeight=60"_s);
    search({u"IM01"_s, u"IM03"_s});
    press(u"cmdGraphic"_s);
    EXPECT_FALSE(the<frmConfGraphLines>().visible()) << "nothing is chosen";
    choose(u"IM01,IM02"_s);
    press(u"cmdGraphic"_s);
    auto &pictures = the<frmConfGraphLines>();
    ASSERT_TRUE(pictures.visible());
    auto &name = hand::control<ui::TextBox>(pictures, u"txtBackImg"_s);
    EXPECT_EQ(name.text(), u"plan.png"_s);
    name.setText({});
    // Setting the text from code doesn't move the focus, so the signal that ends the typing is
    // emitted by hand.
    emit name.lostFocus();
    ConfigurationTest::press(pictures, u"cmdAccept"_s);
    // The picture and its width are gone from both rows before the task window's own cmdAccept;
    // IM03's task, which wasn't chosen, keeps its picture.
    EXPECT_EQ(stored(u"Id,Img,ImgWidth"_s), u"IM01-WEIGH||0 IM02-WEIGH||0 IM03-WEIGH|plan.png|80"_s);
    EXPECT_EQ(hand::control<ui::TextBox>(window, u"txtDesc"_s).text(), u"Weigh"_s) << "it stays chosen";
    press(u"cmdAccept"_s);
    EXPECT_EQ(stored(u"Id,Img"_s), u"IM01-WEIGH| IM02-WEIGH| IM03-WEIGH|plan.png"_s)
        << "the list has not brought it back";
}

TEST_F(TaskDefinitionsTest, IsLaunchedByHandWhenItsEntriesSay) {
    const QString today = VarnekUtiCommon::GetNowStamp().left(8);
    database().run(u"INSERT INTO z9cauf (Id,Id2,`Order`,`Desc`,Var,FType) VALUES "
                   "('1','IM01-WEIGH',1,'Weight','WEIGHT',4),('2','IM02-WEIGH',1,'Weight','WEIGHT',4)"_s);
    search({u"IM01"_s});
    // A missing time counts as midnight, and a missing date as today.
    for (const auto &[date, time, due] :
         std::initializer_list<std::array<QString, 3>>{{u"02/09/2026"_s, u"07:30"_s, u"20260902073000"_s},
                                                       {u"02/09/2026"_s, {}, u"20260902000000"_s},
                                                       {QString(), u"07:30"_s, today + u"073000"_s}}) {
        database().run(u"DELETE FROM z9ctrl"_s);
        choose(u"IM01,IM02"_s);
        set(u"txtScheDate"_s, date);
        set(u"txtScheTime"_s, time);
        // A task with an interval is refused without a start date, so this round sets the interval
        // to 0 and launches by the state BRK.
        if (date.isEmpty()) { // launched by a state
            set(u"txtEvM"_s, u"0"_s);
            tick(u"cmdId_TU_St"_s, {u"BRK"_s});
        }
        told.clear();
        willType({});
        press(u"cmdCreate"_s);
        watch.stop();
        EXPECT_EQ(told.size(), 1);
        // arg replaces both %1 with the same stamp: one inspection per machine, due at the same
        // moment.
        EXPECT_EQ(rows(u"SELECT CONCAT(Id_Task,' ',MachDate) FROM z9ctrl ORDER BY Id_Task"_s),
                  u"IM01-WEIGH IM01%1\nIM02-WEIGH IM02%1"_s.arg(due));
        press(u"cmdSearch"_s);
    }
    EXPECT_EQ(asked, QStringList()) << "the operator weighs";

    // A date that nobody has typed now tells since when the task exists.
    for (const QString &stored : {u"20240502"_s, u"20991231"_s}) {
        // The later of the stored date and today wins: 20240502 gives today, 20991231 itself.
        database().run(u"DELETE FROM z9ctrl;UPDATE z9caut SET ScheDate='%1',ScheTime=''"_s.arg(stored));
        press(u"cmdSearch"_s);
        choose(u"IM01,IM02"_s);
        press(u"cmdCreate"_s);
        EXPECT_EQ(rows(u"SELECT DISTINCT SUBSTRING(MachDate,5,8) FROM z9ctrl"_s), std::max(stored, today));
        press(u"cmdSearch"_s);
    }
    EXPECT_FALSE(hand::control<>(window, u"cmdCreate"_s).enabled()); // none is chosen
}
