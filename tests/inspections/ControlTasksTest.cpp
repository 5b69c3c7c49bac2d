// Operators answer the control tasks of a machine; others approve, move and delete them.
#include "core/system/PlantChanges.h"
#include "core/system/ScopeGuard.h"
#include "inspections/frmAutoCont.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "platform/regional.h"
#include "tests/production/ProductionTest.h"

using namespace Qt::StringLiterals;

// IM03 has two inspections of the first piece to do, with a bore and a surface to enter.
class ControlTasksTest : public ProductionTest {
protected:
    // The rows are there before the window loads. Inspection 1 is due in five minutes and 2 in
    // ten, so 1 stands first in the list; many tests rely on that order.
    ControlTasksTest() {
        database().run(
            u"DELETE FROM z9ctrl;DELETE FROM z9ctfi;DELETE FROM z9regi;UPDATE z9caut SET Img=''"_s);
        add(u"1"_s, u"IM03-FIRST"_s, 5);
        add(u"2"_s, u"IM03-FIRST"_s, 10);
        window.load();
    }
    // The machine is the part of the task before the dash, and MachDate is the machine followed by
    // the due time. Negative minutes give an inspection that is overdue. The number is turned into
    // text because this form of arg takes strings.
    static void add(const QString &id, const QString &task, int minutes, int status = 0) {
        const QString due = VarnekUtiCommon::DateToStamp(Regional::SafeNow().addSecs(60 * minutes));
        database().run(u"INSERT INTO z9ctrl (Id,MachDate,Id_Task,Status) VALUES ('%1','%2','%3',%4)"_s.arg(
            id, task.section(u'-', 0, 0) + due, task, QString::number(status)));
    }
    // The columns and their values go into the statement as they are, in the same order, so texts
    // bring their own quotes. The code is the description, too.
    static void addTask(const QString &code, const QString &columns, const QString &values) {
        database().run(u"INSERT INTO z9caut (Id,Active,Desc_en,%2) VALUES ('IM03-%1',1,'%1',%3)"_s.arg(
            code, columns, values));
    }
    template <typename T = TarskButton>
    T &control(const QString &name, int index = -1) const {
        return hand::control<T>(window, name, index);
    }
    // The signal is sent without a mouse, so neither focus nor the button's being enabled matters
    // here. Tests for that use hand::click or ask enabled().
    void press(const QString &name) const { emit control(name).clicked(); }
    // A second call with the same state takes the answer back, as a second tap would.
    void answer(int state) const {
        auto &box = control<AnswerBox>(u"chkStatus"_s, state);
        box.setValue(box.isTicked() ? ui::CheckClear : ui::CheckTicked);
    }
    // Leaving the box is what stores or refuses the value; setting the text alone does neither.
    void enter(const QString &text) const {
        control<ui::TextBox>(u"txtF"_s).setText(text);
        emit control<ui::TextBox>(u"txtF"_s).lostFocus();
    }
    // An empty entry at the top would be no value, so the second one is taken then.
    QString chooseFirst() const {
        auto &choices = control<ui::ListBox>(u"lstF"_s);
        const int first = choices.list(0).isEmpty() ? 1 : 0;
        choices.setListIndex(first);
        emit choices.picked();
        return choices.list(first);
    }
    ui::FlexGrid &grid() const { return control<ui::FlexGrid>(u"mshAuto"_s); }
    // Without a press the window shows the list, whose rows can be marked; with one press it shows
    // the card of one inspection. A failed assertion ends just this function, and the test goes
    // on.
    void open(int presses) {
        VarnecPDB::PdbSetValue(u"Opti"_s, u"AutocontrolInForm"_s, u"0"_s);
        ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
        for (int i = 0; i < presses; ++i)
            press(u"cmdViewType"_s);
    }
    // Column 19 holds the mark, and row 0 is the header.
    void markAll() {
        for (int row = 1; row < grid().rows(); ++row)
            grid().setCellText(row, 19, u"1"_s);
    }
    // The states stand in the order of the Ids: "1,0" means that inspection 1 is answered and 2 is
    // not.
    static QString states() { return rows(u"SELECT GROUP_CONCAT(Status ORDER BY Id) FROM z9ctrl"_s); }
    static QString texts(const QString &key) { return VarnekLan::GetMessageText(key); }

    frmAutoCont window;
};

TEST_F(ControlTasksTest, ACardIsAnsweredOnceItsValuesAreThere) {
    // With the clock standing still, the end and the last change of the answer get the same stamp,
    // which is compared below.
    clockwork::freezeAt(clockwork::localNow());
    open(1);
    EXPECT_EQ(control<TaskCard>(u"txtDescAndComment"_s, 2).text().left(6), u"(1/2) "_s);
    // The bore is still empty, so the answer is refused and its tick goes away again.
    answer(1);
    EXPECT_EQ(told, QStringList(u"Please check this entry: Bore (mm). "_s + texts(u"NOTEMPTY"_s)));
    EXPECT_FALSE(control<AnswerBox>(u"chkStatus"_s, 1).isTicked());
    told.clear();
    // 2.4 is refused as soon as the box is left and isn't stored. 25.01 is accepted: "125.01" is
    // inspection 1 followed by the value.
    enter(u"2.4"_s);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9ctfi"_s), u"0"_s);
    enter(u"25.01"_s);
    EXPECT_EQ(rows(u"SELECT CONCAT(Id2,Val) FROM z9ctfi"_s), u"125.01"_s);

    press(u"cmdRight"_s);
    const QString surface = chooseFirst();
    answer(1);
    EXPECT_EQ(states(), u"1,0"_s);
    EXPECT_EQ(rows(u"SELECT CONCAT(Id_Perf,' ',Id_Mod,' ',Ended=Modified) FROM z9ctrl WHERE Id='1'"_s),
              u"SHORVAT SHORVAT 1"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Val ORDER BY Id_Field) FROM z9ctfi WHERE Id2='1'"_s),
              u"25.01,"_s + surface);
    // The next one stands there, without an answer and with no values of the one before.
    EXPECT_EQ(control<TaskCard>(u"txtDescAndComment"_s, 2).text().left(6), u"(2/2) "_s);
    EXPECT_FALSE(control<AnswerBox>(u"chkStatus"_s, 1).isTicked());
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), QString());
    press(u"cmdUp"_s);
    EXPECT_TRUE(control<AnswerBox>(u"chkStatus"_s, 1).isTicked());
    // Taking back empties the end and the person as well, so nothing but the state 0 is left in
    // the joined text.
    answer(1); // taken back
    EXPECT_EQ(rows(u"SELECT CONCAT(Status,Ended,Id_Perf) FROM z9ctrl WHERE Id='1'"_s), u"0"_s);
}

// Until somebody presses a value there: what comes next was weighed for another one.
TEST_F(ControlTasksTest, ScalesChangeNoAnswer) {
    // With the bore as the single value, one entry completes an inspection. A scale types into
    // whatever has the focus, so the box may have it just while the inspection shown is still to
    // do: after an answer it moves on to the next one, and on one that is answered it stays away.
    database().run(u"DELETE FROM z9cauf WHERE Var<>'BORE'"_s);
    open(1);
    const auto hasFocus = [this] { return window.activeControl() == &control<ui::TextBox>(u"txtF"_s); };
    enter(u"25"_s);
    answer(1);
    EXPECT_TRUE(hasFocus()) << "of the next one";
    enter(u"25"_s);
    answer(1);
    EXPECT_FALSE(hasFocus()) << "it was the last one";
    press(u"cmdUp"_s);
    EXPECT_FALSE(hasFocus());
    answer(1);
    press(u"cmdUp"_s);
    EXPECT_EQ(states(), u"0,1"_s);
    EXPECT_TRUE(hasFocus()) << "it is to do again";
}

// Without its values nobody knows what is missing.
TEST_F(ControlTasksTest, NothingIsSignedWhileItsValuesCannotBeRead) {
    // The missing table makes reading the values fail. That must not look like an inspection
    // without values, so the answer is refused. Once the table is back the next press reads them
    // anew and finds the bore empty, without the window being opened again.
    database().run(u"RENAME TABLE z9ctfi TO away"_s);
    open(1);
    answer(1);
    // exchange empties told while it is compared, so the next check sees just the new message.
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"DatabaseAway"_s)));
    database().run(u"RENAME TABLE away TO z9ctfi"_s);
    answer(1);
    EXPECT_EQ(told, QStringList(u"Please check this entry: Bore (mm). "_s + texts(u"NOTEMPTY"_s)));
    EXPECT_EQ(states(), u"0,0"_s);
}

TEST_F(ControlTasksTest, AStartedOrderBringsATaskThatSomebodyElseApproves) {
    database().run(u"DELETE FROM z9ctrl"_s);
    const QString now = VarnekUtiCommon::GetNowStamp();
    const Caut::Situation started{now, u"IM03"_s, u"HOUS100"_s, u"PRO"_s};
    // Three steps follow one another: the check names the tasks that the started order calls for,
    // AskValues asks for what is needed at once, and LaunchWhenEvent_Do writes the inspection
    // under the Id 7.
    ASSERT_EQ(Caut::LaunchWhenProdOrScheChange_Check(started, true, u"A-10"_s, true),
              QStringList(u"IM03-FIRST"_s));
    modFieldsGen::EnteredValues values;
    EXPECT_TRUE(Caut::AskValues(u"IM03-FIRST"_s, u"7"_s, u"IM03"_s + now, values));
    EXPECT_EQ(asked, QStringList()); // the results come with the answer
    EXPECT_TRUE(Caut::LaunchWhenEvent_Do(u"7"_s, u"IM03-FIRST"_s, now, u"IM03"_s, u"A-10"_s, values));
    open(2);
    enter(u"25"_s);
    press(u"cmdRight"_s);
    chooseFirst();
    answer(1);
    // The window stays loaded while the person changes. The approval is added beside the
    // operator's name and doesn't replace it, and the part number of the order is still in the
    // record.
    logOn(u"JKELLER"_s);
    ASSERT_TRUE(window.ShowIn(u"7"_s, nullptr));
    press(u"cmdApprove"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(rows(u"SELECT CONCAT_WS(' ',Status,Id_Perf,Approvs,PN) FROM z9ctrl"_s),
              u"1 SHORVAT JKELLER A-10"_s);
}

// PIECE is answered at once and books a piece; WHO has to wait for a person. Both are marked, so
// one tap gives "1,0".
TEST_F(ControlTasksTest, WhoAnswersIsAskedWhereTheTaskWantsIt) {
    database().run(u"DELETE FROM z9ctrl"_s);
    addTask(u"PIECE"_s, u"Proc"_s, u"4"_s);
    addTask(u"WHO"_s, u"Proc"_s, u"2"_s);
    add(u"1"_s, u"IM03-PIECE"_s, 5);
    add(u"2"_s, u"IM03-WHO"_s, 10);
    const QString pieces = u"SELECT COUNT(*) FROM z9tspr WHERE Id_Author='SHORVAT'"_s;
    const int before = rows(pieces).toInt();
    open(0);
    markAll();
    emit control<AnswerBox>(u"chkStatus"_s, 1).clicked();
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(states(), u"1,0"_s);
    EXPECT_EQ(rows(pieces).toInt(), before + 1);
    // Hands in the person for the answer that is waiting. It must not be repeated for the first
    // inspection: that keeps SHORVAT, and no second piece is booked.
    window.RowsChange(u"JKELLER"_s, true, {}, {}, 1);
    EXPECT_EQ(states(), u"1,1"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id_Perf ORDER BY Id) FROM z9ctrl"_s), u"SHORVAT,JKELLER"_s);
    EXPECT_EQ(rows(pieces).toInt(), before + 1);
    // Whoever takes the answer back hears that the piece stays.
    open(0);
    // The position in this filter is the state plus one, so 2 lists what has the state 1; 0 lists
    // every state.
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(2);
    press(u"cmdSearch"_s);
    told.clear();
    answer(1);
    // The piece was really made, so taking the answer back leaves it booked and says so in the
    // second message.
    EXPECT_EQ(told.value(1).left(17), u"One piece on IM03"_s);
    EXPECT_EQ(rows(pieces).toInt(), before + 1);
}

// One answer brings new tasks, so the list is read anew; the other one still waits for its person.
TEST_F(ControlTasksTest, NewTasksLeaveAnswersWaiting) {
    database().run(u"DELETE FROM z9ctrl"_s);
    addTask(u"CLEAN"_s, u"Id_TU_TS0"_s, u"'CLEA'"_s);
    addTask(u"WHO"_s, u"Proc"_s, u"2"_s);
    addTask(u"LEAK"_s, u"Proc"_s, u"0"_s);
    // Ties LEAK to the stop reason that CLEAN's answer causes, so that answer brings a new
    // inspection while the one of WHO still waits.
    database().run(u"INSERT INTO z9catu (Id_Caut,Id_Tius) VALUES ('IM03-LEAK','CLEA')"_s);
    add(u"1"_s, u"IM03-CLEAN"_s, 5);
    add(u"2"_s, u"IM03-WHO"_s, 10);
    open(0);
    markAll();
    emit control<AnswerBox>(u"chkStatus"_s, 1).clicked();
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9ctrl WHERE Id_Task='IM03-LEAK'"_s), u"1"_s);
    // The list was read again in between. The waiting answer has to find inspection 2 by more than
    // its former row, or it would go to another one.
    window.RowsChange(u"JKELLER"_s, true, {}, {}, 1);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(rows(u"SELECT CONCAT(Status,Id_Perf) FROM z9ctrl WHERE Id='2'"_s), u"1JKELLER"_s);
}

// What to do then lies behind a link that knows the machine.
TEST_F(ControlTasksTest, WhatIsNotRightOpensTheLinksOfItsTask) {
    database().run(u"DELETE FROM z9ctrl"_s);
    addTask(u"LOOK"_s, u"URL,URLPopUp,EvM,AToler"_s, u"'http://faults/(MachId)=Faults',1,60,100"_s);
    add(u"3"_s, u"IM03-LOOK"_s, 5);
    QStringList opened;
    // The comma first notes the address and then gives true, which tells the caller that the
    // document was opened.
    process::setDocumentOpener([&](const QString &address) { return opened << address, true; });
    open(1);
    // Answer 2 opens nothing, answer 3 does. The machine's Id takes the place of (MachId), and the
    // part from the equals sign on isn't passed to the opener.
    answer(2);
    EXPECT_EQ(opened, QStringList());
    answer(3);
    // The opener refers to a local list and would outlive this test, so it is taken out again
    // before the test ends.
    process::setDocumentOpener({});
    EXPECT_EQ(opened, QStringList(u"http://faults/IM03"_s));
}

TEST_F(ControlTasksTest, SomeTasksAreNotForEverybody) {
    addTask(u"TEAM"_s, u"Id_Team,Proc"_s, u"'A',8"_s);
    addTask(u"LATE"_s, u"EvM"_s, u"1"_s);
    // withoutRoles are the roles that are taken from the person. An empty refusal means that the
    // answer has to be accepted: half an hour ahead LATE may be answered without the right to
    // approve, half an hour overdue it may not.
    const struct {
        QString task;
        qint64 withoutRoles;
        int minutes;
        QString refusal;
    } cases[] = {
        {u"IM03-TEAM"_s, 0, 5, VarnekLan::GetMessageText(u"TaskRestricted"_s, u"A-Team A"_s)},
        {u"IM03-LATE"_s, 1 << Pers::ApprovesInspections, -30, texts(u"AutoCtrlNotSt"_s)},
        {u"IM03-LATE"_s, 1 << Pers::ApprovesInspections, 30, {}},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.task.toStdString() + std::to_string(one.minutes));
        database().run(u"DELETE FROM z9ctrl"_s);
        add(u"3"_s, one.task, one.minutes);
        logOn(u"SHORVAT"_s, one.withoutRoles);
        told.clear();
        open(1);
        answer(2);
        EXPECT_EQ(told.join(u' '), one.refusal);
        EXPECT_EQ(states(), one.refusal.isEmpty() ? u"2"_s : u"0"_s);
        if (one.refusal.isEmpty())
            continue;
        // A start is refused with the same words as an answer, so told holds the message twice and
        // no start time is written.
        press(u"cmdStart"_s); // nor begins what he can't end
        EXPECT_EQ(told, QStringList(2, one.refusal));
        EXPECT_EQ(rows(u"SELECT Started FROM z9ctrl"_s), QString());
    }
    // Without the right to inspect, the window doesn't open at all, and new inspections don't
    // bring it up either.
    logOn(u"SHORVAT"_s, 1 << Pers::Inspects);
    told.clear();
    EXPECT_FALSE(window.ShowIt({.machine = u"IM03"_s}));
    EXPECT_EQ(told, QStringList(texts(u"NeedRole"_s)));
    // New ones open the window by themselves.
    int opened = 0;
    // Counts the requests instead of showing a window. The former function comes back at the end
    // of the scope.
    const ScopedValue plugged(
        screens().showInspections,
        std::function([&](const Screens::InspectionsRequest &) { return ++opened > 0; }));
    showNewInspections(u"IM03"_s, nullptr);
    EXPECT_EQ(opened, 0);
    logOn(u"SHORVAT"_s, 0);
    showNewInspections(u"IM03"_s, nullptr);
    EXPECT_EQ(opened, 1);
}

// Also when it was on time as the list was read. A closing time to come would hold back the next ones.
TEST_F(ControlTasksTest, WhatIsLateIsClosedByWhoApproves) {
    addTask(u"LATE"_s, u"EvM,AToler"_s, u"60,10"_s);
    database().run(u"DELETE FROM z9ctrl"_s);
    add(u"3"_s, u"IM03-LATE"_s, 0);
    for (const bool approves : {false, true}) {
        logOn(u"SHORVAT"_s, approves ? 0 : 1 << Pers::ApprovesInspections);
        // The list is read at the real time, when the inspection is still on time. The clock then
        // jumps ten minutes ahead, so lateness has to be judged at the answer and not from the
        // list.
        clockwork::unfreeze();
        open(1);
        clockwork::freezeAt(Regional::SafeNow().addSecs(600));
        // Just who approves is asked for the closing time. The first person is turned away before
        // that, the second one for a time that is still to come.
        willType({u"05/05/2030 08:30"_s});
        answer(2);
        EXPECT_EQ(states(), u"0"_s);
    }
    willType({u"05/05/2024 08:30"_s});
    answer(2);
    // The state 2 is followed by the time that was typed, not by the present one.
    EXPECT_EQ(rows(u"SELECT CONCAT(Status,Ended) FROM z9ctrl"_s), u"220240505083000"_s);
    clockwork::unfreeze();
    EXPECT_EQ(told, QStringList({texts(u"AutoCtrlNotSt"_s), texts(u"FuturDateTimeNotAllowed"_s)}));
}

// Missed ones stand before it, and who approves could still answer them.
TEST_F(ControlTasksTest, EverybodyBeginsWithThePresentOne) {
    addTask(u"LATE"_s, u"EvM"_s, u"1"_s);
    // Three overdue ones fill rows 1 to 3, so the first that is still due is row 4. It is chosen
    // for each of the three persons, whatever rights they have.
    for (const int minutes : {-300, -200, -100})
        add(QString::number(minutes), u"IM03-LATE"_s, minutes);
    for (const char *person : {"SHORVAT", "JKELLER", "ADMIN"}) {
        logOn(QString::fromLatin1(person));
        open(0);
        EXPECT_EQ(grid().row(), 4) << person;
    }
    add(u"9"_s, u"IM02-FIRST"_s, 1);
    // Without a machine the list covers all of them: five inspections of IM03, one of IM02 and the
    // header make 7 rows.
    ASSERT_TRUE(window.ShowIt({})); // from the plant's page
    EXPECT_EQ(grid().rows(), 7);
    // Where nothing is to do, the card says so; not when nobody knows.
    database().run(u"DELETE FROM z9ctrl"_s);
    const auto card = [this] { return control<TaskCard>(u"txtDescAndComment"_s, 2).text(); };
    open(1);
    EXPECT_EQ(card(), VarnekLan::TranslateText(u"NoInspections"_s));
    // A failed reading must not be taken for an empty list, so the card asks for another search
    // instead of saying that nothing is to do.
    database().run(u"RENAME TABLE z9ctrl TO away"_s);
    press(u"cmdSearch"_s);
    database().run(u"RENAME TABLE away TO z9ctrl"_s);
    EXPECT_EQ(card(), VarnekLan::TranslateText(u"PressSearch"_s));
}

// Nobody invents a value that wasn't asked for; what an answer was given with stays.
TEST_F(ControlTasksTest, ApprovingNeedsNoMoreThanTheAnswerDid) {
    open(1);
    enter(u"25"_s);
    press(u"cmdRight"_s);
    chooseFirst();
    answer(1);
    // The new value is mandatory, but it came after the answer. `Order` and `Desc` are reserved
    // words in SQL and need their quotes.
    database().run(u"INSERT INTO z9cauf (Id,Id2,`Order`,`Desc`,Var,FType,Mandat) VALUES "
                   "('NEW','IM03-FIRST',9,'New','NEW',4,1)"_s);
    // Fields are looked up from memory, so the new one wouldn't be noticed without this.
    VarnecPDB::ForgetAllLookups();
    logOn(u"JKELLER"_s);
    ASSERT_TRUE(window.ShowIn(u"1"_s, nullptr));
    // Emptying a value that the answer was given with is refused, and 25 comes back into the box.
    // The approval then adds no message, although NEW has no value.
    enter({});
    EXPECT_EQ(told, QStringList(u"Please check this entry: Bore (mm). "_s + texts(u"NOTEMPTY"_s)));
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), u"25"_s);
    press(u"cmdApprove"_s);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(rows(u"SELECT Approvs FROM z9ctrl WHERE Id='1'"_s), u"JKELLER"_s);
}

TEST_F(ControlTasksTest, ResultsHaveAPointHoweverTheyAreEntered) {
    // The comma is for the screen alone: 25,01 is stored with a point, so the database doesn't
    // depend on the terminal's settings.
    localform::setDecimalSymbol(u","_s);
    open(1);
    enter(u"25,01"_s);
    EXPECT_EQ(rows(u"SELECT Val FROM z9ctfi"_s), u"25.01"_s);
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), u"25,01"_s);
    Devi terminal;
    // On a terminal without a keyboard a press on the box opens the number pad, and its value
    // takes the same way as a typed one.
    terminal.NoKeyb = 1;
    SetCurrentDevice(terminal);
    auto &box = control<ui::TextBox>(u"txtF"_s);
    hand::click(box);
    const frmEnterNumber &keypad = the<frmEnterNumber>();
    ASSERT_TRUE(keypad.visible());
    hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(u"25,02"_s);
    hand::click(hand::control(keypad, u"cmdEnter"_s));
    EXPECT_TRUE(hand::waitUntil([&] { return !keypad.visible(); }));
    EXPECT_EQ(rows(u"SELECT Val FROM z9ctfi"_s), u"25.02"_s);
    EXPECT_EQ(control<ui::Label>(u"lblV"_s).caption(), u"(2/2)"_s) << "as with Enter";
    EXPECT_EQ(told, QStringList());
    press(u"cmdLeft"_s);
    // 252 is refused with one message. The pad then opens for the same value again, and the
    // correction must not repeat it. Both windows have to be active in turn, or the press would go
    // to the wrong one.
    for (const QString &value : {u"252"_s, u"25,02"_s}) {
        EXPECT_TRUE(hand::waitUntil([&] { return window.isActiveWindow(); }));
        hand::click(box);
        EXPECT_TRUE(hand::waitUntil([&] { return keypad.isActiveWindow(); }));
        hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(value);
        hand::click(hand::control(keypad, u"cmdEnter"_s));
        EXPECT_TRUE(hand::waitUntil([&] { return !keypad.visible(); }));
        EXPECT_EQ(told.size(), 1) << "not once more when the keypad opens again";
    }
    EXPECT_EQ(rows(u"SELECT Val FROM z9ctfi"_s), u"25.02"_s);
    control<ui::TextBox>(u"txtSearch"_s).setText(u"25,02"_s);
    press(u"cmdSearch"_s);
    EXPECT_EQ(grid().rows(), 2) << "people look for what they see";
    // The search text still has its comma while the symbol is the default again; it has to find
    // the stored 25.02 all the same. Two rows are the header and one hit.
    localform::setDecimalSymbol({});
    press(u"cmdSearch"_s);
    EXPECT_EQ(grid().rows(), 2) << "or for what they have typed";
}

TEST_F(ControlTasksTest, EnterGoesOnToTheNextValue) {
    open(1);
    auto &box = control<ui::TextBox>(u"txtF"_s);
    // Gives back which value stands there after Enter, so a refused one can be told by its staying
    // at (1/2).
    const auto type = [&](const QString &value) {
        box.setText(value);
        int code = ui::KeyEnter;
        emit box.keyPressed(code, 0);
        return control<ui::Label>(u"lblV"_s).caption();
    };
    EXPECT_EQ(type(u"2.4"_s), u"(1/2)"_s) << "it is refused";
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(type(u"25"_s), u"(2/2)"_s);
    EXPECT_EQ(rows(u"SELECT CONCAT(Id2,Val) FROM z9ctfi"_s), u"125"_s);
    press(u"cmdLeft"_s);
    // The whole "25" is selected, so typing replaces it instead of adding to it.
    EXPECT_EQ(box.selLength(), 2) << "a scale's next value takes its place";
    open(1); // after a break
    // The bore has its value, so the first one that is still missing is shown.
    EXPECT_EQ(control<ui::Label>(u"lblV"_s).caption(), u"(2/2)"_s) << "a scale goes on where it was";
}

// Inspection 3 has lapsed and is locked for whoever doesn't approve. The second ShowIn makes sure
// that the lock doesn't stay in the box for inspection 1, which is still to do.
TEST_F(ControlTasksTest, WhatHasLapsedTakesValuesOnlyFromWhoApproves) {
    add(u"3"_s, u"IM03-FIRST"_s, 1, Ctrl::Lapsed);
    for (const bool approves : {false, true}) {
        logOn(u"SHORVAT"_s, approves ? 0 : 1 << Pers::ApprovesInspections);
        ASSERT_TRUE(window.ShowIn(u"3"_s, nullptr));
        EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).locked(), !approves);
        ASSERT_TRUE(window.ShowIn(u"1"_s, nullptr));
        EXPECT_FALSE(control<ui::TextBox>(u"txtF"_s).locked());
    }
}

TEST_F(ControlTasksTest, AStartIsForTheStateInTheFilter) {
    // Makes the start and the last change one moment, so comparing them gives the 1 at the end of
    // the text.
    clockwork::freezeAt(clockwork::localNow());
    open(0);
    press(u"cmdStart"_s);
    // A start leaves the inspection to do and notes the person and the time.
    EXPECT_EQ(rows(u"SELECT CONCAT(Status,Id_Perf,Started=Modified) FROM z9ctrl WHERE Id='1'"_s),
              u"0SHORVAT1"_s);
    EXPECT_FALSE(control(u"cmdStart"_s).enabled()); // a later press would move its start
    EXPECT_EQ(window.activeControl(), &control<ui::TextBox>(u"txtF"_s)) << "scales type there";
    // The filter gives a start its state. At 0 it stands for no single one, so the start is
    // refused.
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(0);
    press(u"cmdStart"_s);
    EXPECT_EQ(told, QStringList(texts(u"CtrlStatusNotValid"_s)));
}

TEST_F(ControlTasksTest, NobodyIsOverruledUnseen) {
    addTask(u"EASY"_s, u"Proc"_s, u"0"_s);
    add(u"3"_s, u"IM03-EASY"_s, 1);
    open(1);
    // The colleague's answer comes after the list was read. The window still shows the inspection
    // as open, so the answer has to be checked against the database before it is written.
    database().run(u"UPDATE z9ctrl SET Status=3,Id_Perf='JKELLER' WHERE Id='3'"_s);
    answer(1);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_EQ(rows(u"SELECT CONCAT(Status,Id_Perf) FROM z9ctrl WHERE Id='3'"_s), u"3JKELLER"_s);
    // An approval that was given meanwhile stays.
    told.clear();
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(0);
    press(u"cmdSearch"_s);
    // This approval isn't in the list yet. The new one has to be added to what the database holds;
    // writing the list's own text would lose JKELLER.
    database().run(u"UPDATE z9ctrl SET Approvs='JKELLER' WHERE Id='3'"_s);
    press(u"cmdApprove"_s);
    EXPECT_EQ(rows(u"SELECT Approvs FROM z9ctrl WHERE Id='3'"_s), u"JKELLER,SHORVAT"_s);
    // Whoever answers anew has nobody's approval for that, and without an answer there is none.
    answer(3);
    EXPECT_EQ(told.size(), 1) << "it is asked for";
    press(u"cmdUp"_s);
    press(u"cmdApprove"_s);
    EXPECT_EQ(told.value(1), texts(u"NotAnsweredYet"_s));
    EXPECT_EQ(rows(u"SELECT CONCAT(Status,Approvs) FROM z9ctrl WHERE Id='3'"_s), u"0"_s);
    // What was signed meanwhile isn't deleted.
    logOn(u"ADMIN"_s);
    told.clear();
    open(0);
    // The list shows it as still to do, but it is signed by now. The first message is the question
    // before deleting, the second one the refusal.
    database().run(u"UPDATE z9ctrl SET Status=1 WHERE Id='3'"_s);
    press(u"cmdDelete"_s);
    EXPECT_EQ(told.value(1), texts(u"ChangedElsewhere"_s));
    EXPECT_EQ(states(), u"0,0,1"_s);
}

// An approval is for the results that were there, and that its person has seen.
TEST_F(ControlTasksTest, OtherResultsAreApprovedAnew) {
    // Writes a colleague's bore for inspection 1 past the window, which learns of it by reading
    // again.
    const auto others = [](const QString &value) {
        database().run(
            u"REPLACE INTO z9ctfi (Id,Id2,Id_Field,Val) VALUES ('V','1','IM03-FIRST-BORE','%1')"_s.arg(
                value));
    };
    const QString approvals = u"SELECT Approvs FROM z9ctrl WHERE Id='1'"_s;
    database().run(u"UPDATE z9ctrl SET Status=1,Approvs='TWEBER' WHERE Id='1'"_s);
    others(u"25.04"_s);
    ASSERT_TRUE(window.ShowIn(u"1"_s, nullptr));
    // TWEBER has approved 25.04. Another result takes that approval away, in the database and in
    // column 10 of the list.
    enter(u"25"_s);
    EXPECT_EQ(rows(approvals), QString());
    EXPECT_EQ(grid().cellText(1, 10), QString());
    // Emptied so that the next entry shows whether it notes its person. Nothing is approved any
    // more, and both entries fall into the same moment, but the change still has to leave its
    // name.
    database().run(u"UPDATE z9ctrl SET Id_Mod=''"_s);
    clockwork::freezeAt(clockwork::localNow()); // a scale is quick
    enter(u"25.01"_s);
    enter(u"25.02"_s);
    EXPECT_EQ(rows(u"SELECT Id_Mod FROM z9ctrl WHERE Id='1'"_s), u"SHORVAT"_s) << "also without approvals";
    others(u"25.04"_s);
    // The result on screen is 25.02, while the database has 25.04. The first press is refused and
    // brings the new value to the screen; the second one approves what has now been seen.
    press(u"cmdApprove"_s);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_EQ(rows(approvals), QString());
    press(u"cmdApprove"_s);
    EXPECT_EQ(rows(approvals), u"SHORVAT"_s);
}

// What a "not OK" has done to the machine stays when it is taken back, and an answer doesn't go unasked.
TEST_F(ControlTasksTest, AnAnswerIsTakenBackKnowingly) {
    database().run(u"DELETE FROM z9ctrl"_s);
    addTask(u"STOP"_s, u"Id_TU_TS1"_s, u"'CLEA'"_s);
    add(u"3"_s, u"IM03-STOP"_s, 5);
    logOn(u"ADMIN"_s);
    open(1);
    // The first "3" is given without a message. Taking it back tells one and so does replacing it
    // by 2, as both leave what it has done to the machine; giving it anew tells none.
    answer(3);
    EXPECT_EQ(told, QStringList());
    answer(3); // it is to do again
    answer(3);
    answer(2);
    EXPECT_EQ(told.size(), 2);
    answer(3);
    database().run(u"UPDATE z9ctrl SET Approvs='TWEBER'"_s);
    // Filter 4 lists the answered inspection. Then the filter is set to 1 without a search, so a
    // start or a move would make it one that is still to do.
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(4);
    press(u"cmdSearch"_s);
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(1);
    for (const auto &[button, reply] : {std::pair(u"cmdStart"_s, VarnekLan::No),
                                        {u"cmdRep"_s, VarnekLan::No},
                                        {u"cmdRep"_s, VarnekLan::Yes}}) {
        told.clear();
        willType({u"05/05/2030 08:30"_s});
        answers = {reply};
        // Both buttons would end an answer that has a person and an approval, so the question
        // names both. After No the state is still 3; Yes makes it 0.
        press(button);
        EXPECT_TRUE(told.value(0).contains(u"ADMIN, TWEBER: IM03-STOP"_s));
        EXPECT_EQ(states(), reply == VarnekLan::No ? u"3"_s : u"0"_s);
    }
}

// A tap on a tick is quickly made. The last one is corrected without a word, as long as nobody has approved
// it.
TEST_F(ControlTasksTest, AnswersStayUntilSomebodySaysSo) {
    // No values and no person to ask for: a single tap is a whole answer here.
    database().run(u"UPDATE z9caut SET Proc=0;DELETE FROM z9cauf"_s);
    open(0);
    // Gives the messages of one tap. A question is answered with No unless the test says
    // otherwise, so a tap that asks changes nothing.
    const auto tap = [&](int state, int answer = VarnekLan::No) {
        told.clear();
        answers = {answer};
        emit control<AnswerBox>(u"chkStatus"_s, state).clicked();
        return told.join(u' ');
    };
    // Moves to the row and leaves the mark on that one alone.
    const auto choose = [&](int row) {
        grid().setRow(row);
        for (int other = 1; other < grid().rows(); ++other)
            grid().setCellText(other, 19, other == row ? u"1"_s : u"0"_s);
    };
    // The person's own latest answer may change and go back freely, so three taps end at 1 again
    // without a message.
    tap(1);
    EXPECT_EQ(tap(3) + tap(3) + tap(1), QString()) << "a slip";
    EXPECT_EQ(states(), u"1,0"_s);
    choose(2);
    EXPECT_EQ(tap(1), QString());
    // Inspection 2 was answered last, so a tap on 1 is no longer the correction of a slip. It
    // would take the answer back and has to ask.
    choose(1);
    EXPECT_TRUE(tap(1).contains(u"SHORVAT: IM03-FIRST"_s)) << "the second one was meant";
    markAll();
    EXPECT_TRUE(tap(3).contains(u"SHORVAT: IM03-FIRST"_s));
    EXPECT_EQ(states(), u"1,1"_s);
    // With Yes both get the state 3. They were answered together, so both count as the latest and
    // change to 2 without a question.
    tap(3, VarnekLan::Yes);
    markAll();
    EXPECT_EQ(tap(2), QString());
    EXPECT_EQ(states(), u"2,2"_s);
    choose(1);
    // The list doesn't know of this approval, so the tap is refused first. After a search the
    // question names whoever answered and whoever approved.
    database().run(u"UPDATE z9ctrl SET Approvs='TWEBER'"_s);
    EXPECT_EQ(tap(2), texts(u"ChangedElsewhere"_s));
    database().run(u"UPDATE z9ctrl SET Id_Perf='JKELLER'"_s);
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(3);
    press(u"cmdSearch"_s);
    EXPECT_TRUE(tap(2).contains(u"JKELLER, TWEBER: IM03-FIRST"_s));
    EXPECT_EQ(states(), u"2,2"_s);
    // Who may not answer it at all is only told so.
    database().run(u"UPDATE z9caut SET EvM=1;UPDATE z9ctrl SET MachDate='IM0320240101000000'"_s);
    logOn(u"SHORVAT"_s, 1 << Pers::ApprovesInspections);
    ASSERT_TRUE(window.ShowIn(u"1"_s, nullptr));
    EXPECT_EQ(tap(3), texts(u"AutoCtrlNotSt"_s));
}

// The fields that it needs stand in the task that it belongs to now.
TEST_F(ControlTasksTest, ARenamedTaskIsReadAgainBeforeItIsAnswered) {
    open(1);
    database().run(
        u"UPDATE z9caut SET Id='IM03-ONE' WHERE Id='IM03-FIRST';UPDATE z9ctrl SET Id_Task='IM03-ONE';"
        "UPDATE z9cauf SET Id2='IM03-ONE' WHERE Id2='IM03-FIRST'"_s);
    // The card moves on to the other inspection. The list still has the old task's name while the
    // fields come from the renamed one.
    press(u"cmdDown"_s); // its fields are read now
    // The first press is refused and reads the list again; the second one knows the fields and
    // finds the bore missing. Neither changes a state.
    answer(1);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_EQ(states(), u"0,0"_s);
    answer(1);
    EXPECT_TRUE(told.value(1).contains(u"Bore"_s));
    EXPECT_EQ(states(), u"0,0"_s);
}

TEST_F(ControlTasksTest, AnAnswerHasTheValuesThatItsTaskNeedsByNow) {
    // Nothing is mandatory when the card is opened. The bore becomes so afterwards, and the stored
    // lookups are dropped so that the change can be seen.
    database().run(u"UPDATE z9cauf SET Mandat=0"_s);
    open(1);
    database().run(u"UPDATE z9cauf SET Mandat=2 WHERE Id='IM03-FIRST-BORE'"_s);
    VarnecPDB::ForgetAllLookups();
    // The answer would be complete by what the card knows. It is refused because the task has
    // changed, and the next press asks for the bore.
    answer(1);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    answer(1);
    EXPECT_TRUE(told.value(1).contains(u"Bore"_s));
    EXPECT_EQ(states(), u"0,0"_s);
}

// Of two who enter the results of one inspection, the first one counts.
TEST_F(ControlTasksTest, AResultHasOnePersonsValue) {
    // Puts a colleague's bore in place of whatever is stored and sets the state of inspection 1,
    // all behind the window's back.
    const auto others = [](const QString &value, int status) {
        database().run(
            u"DELETE FROM z9ctfi;INSERT INTO z9ctfi (Id,Id2,Id_Field,Val,Id_Author) VALUES "
            "('V','1','IM03-FIRST-BORE','%1','JKELLER');UPDATE z9ctrl SET Status=%2 WHERE Id='1'"_s.arg(value)
                .arg(status));
    };
    const QString stored = u"SELECT GROUP_CONCAT(Val) FROM z9ctfi"_s;
    open(1);
    others(u"25.03"_s, Ctrl::Pending);
    answer(3); // to what nobody has seen
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_EQ(states(), u"0,0"_s);
    // Another value than the one that the refusal has just brought to the screen, so this entry is
    // refused again and 25.04 is shown.
    others(u"25.04"_s, Ctrl::Pending);
    enter(u"25"_s);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_EQ(rows(stored), u"25.04"_s);
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), u"25.04"_s) << "now he sees it";
    // After one's own entry the stored value is the known one, so a second correction isn't taken
    // for a colleague's.
    enter(u"25.1"_s); // and may correct it, twice
    enter(u"25.2"_s);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(rows(stored), u"25.2"_s);
    others(u"25.3"_s, Ctrl::Pending);
    enter(u"25"_s);
    EXPECT_EQ(told.size(), 2);
    // The same value as before, but the colleague has signed by now. The entry is refused, and the
    // card goes on to inspection 2.
    others(u"25.3"_s, Ctrl::Done);
    enter(u"25"_s);
    EXPECT_EQ(told.size(), 3);
    EXPECT_EQ(rows(stored), u"25.3"_s);
    enter(u"25.4"_s); // of the next one, which stands there now
    // "225.4" is inspection 2 with the value 25.4; the colleague's row V is left out.
    EXPECT_EQ(rows(u"SELECT CONCAT(Id2,Val) FROM z9ctfi WHERE Id<>'V'"_s), u"225.4"_s);
}

TEST_F(ControlTasksTest, ClosingKeepsWhatIsRight) {
    // The value 2.4 is dropped without a message, since whoever closes the window can't correct it
    // any more; 25 is stored. NULL is what joining no rows gives.
    for (const auto &[typed, stored] : {std::pair(u"2.4"_s, u"NULL"_s), std::pair(u"25"_s, u"25"_s)}) {
        open(1);
        // The window has to be really shown before the box can take the focus; the press on the
        // close button then takes it away as it would for a user.
        QApplication::processEvents();
        auto &box = control<ui::TextBox>(u"txtF"_s);
        box.setFocus();
        box.setText(typed);
        hand::click(control(u"cmdClose"_s));
        EXPECT_TRUE(hand::waitUntil([this] { return !window.visible(); }));
        EXPECT_EQ(told, QStringList());
        EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Val) FROM z9ctfi"_s), stored);
    }
}

// A message's link leads to another task while somebody types.
TEST_F(ControlTasksTest, ATypedResultIsKeptWhenAnotherTaskOpens) {
    // More than two days overdue and on another machine, so opening it replaces the whole list.
    add(u"9"_s, u"IM02-FIRST"_s, -3000);
    open(1);
    QApplication::processEvents();
    auto &box = control<ui::TextBox>(u"txtF"_s);
    box.setFocus();
    box.setText(u"25"_s);
    window.hide(); // the message has taken its place
    // The typed value has to be stored before the other task's fields are read. "125" shows that
    // it went to inspection 1 and not to 9.
    EXPECT_TRUE(window.ShowIn(u"9"_s, nullptr));
    EXPECT_EQ(rows(u"SELECT CONCAT(Id2,Val) FROM z9ctfi"_s), u"125"_s);
    EXPECT_EQ(told, QStringList());
}

TEST_F(ControlTasksTest, MarkedTasksMoveAndGoTogether) {
    logOn(u"ADMIN"_s);
    open(0);
    markAll();
    willType({u"05/05/2030 08:30"_s});
    press(u"cmdRep"_s);
    EXPECT_EQ(told, QStringList());
    // One date is typed for both marked ones, so a single MachDate is left.
    EXPECT_EQ(rows(u"SELECT DISTINCT MachDate FROM z9ctrl"_s), u"IM0320300505083000"_s);
    enter(u"25"_s);
    markAll();
    // The day stands before the month: 06/05/2030 becomes 20300506. The result has a MachDate of
    // its own and has to move along.
    willType({u"06/05/2030 08:30"_s});
    press(u"cmdRep"_s);
    EXPECT_EQ(rows(u"SELECT MachDate FROM z9ctfi"_s), u"IM0320300506083000"_s) << "with its inspection";
    markAll();
    press(u"cmdDelete"_s);
    EXPECT_EQ(rows(u"SELECT (SELECT COUNT(*) FROM z9ctrl)+(SELECT COUNT(*) FROM z9ctfi)"_s), u"0"_s);
    // One row is the header: the list is empty, and nothing is left to delete.
    EXPECT_EQ(grid().rows(), 1);
    EXPECT_FALSE(control(u"cmdDelete"_s).enabled());
}

// The results on screen are those of a task that is still there.
TEST_F(ControlTasksTest, ATaskThatCannotGoIsShown) {
    logOn(u"ADMIN"_s);
    open(0);
    // Goes to inspection 2, which will be deleted while 1 stays.
    press(u"cmdDown"_s);
    markAll();
    // Makes the database refuse to delete inspection 1 and no other.
    database().run(u"CREATE TRIGGER keep BEFORE DELETE ON z9ctrl FOR EACH ROW BEGIN IF OLD.Id='1' "
                   "THEN SIGNAL SQLSTATE '45000'; END IF; END"_s);
    press(u"cmdDelete"_s);
    // Dropped before the checks, so that it isn't left behind if one of them fails.
    database().run(u"DROP TRIGGER keep"_s);
    EXPECT_EQ(rows(u"SELECT Id FROM z9ctrl"_s), u"1"_s);
    // The card has to show inspection 1 now. A result that was entered for the deleted one would
    // belong to nothing.
    enter(u"25"_s);
    EXPECT_EQ(rows(u"SELECT Id2 FROM z9ctfi"_s), u"1"_s);
}

TEST_F(ControlTasksTest, ALinkLeadsToItsTask) {
    // Another machine, overdue by two days and already answered: a link has to find it although a
    // list of what is to do wouldn't show it.
    add(u"9"_s, u"IM02-FIRST"_s, -3000, 1);
    EXPECT_TRUE(window.ShowIn(u"9"_s, nullptr));
    EXPECT_EQ(grid().rows(), 2);
    EXPECT_EQ(grid().cellText(1, 5), u"IM02-FIRST"_s);
    EXPECT_FALSE(window.ShowIn(u"GONE"_s, nullptr));
    EXPECT_EQ(told, QStringList(texts(u"LINKNOTFOUND"_s)));
}

TEST_F(ControlTasksTest, WhatHasGoneToHistoryIsThereToRead) {
    logOn(u"ADMIN"_s);
    // Due 200 days ago; the minutes are 200 times 24 times 60.
    add(u"9"_s, u"IM03-FIRST"_s, -200 * 24 * 60, 1);
    const QString field = rows(u"SELECT Id FROM z9cauf WHERE Id2='IM03-FIRST' ORDER BY `Order`,Id LIMIT 1"_s);
    // Moves the inspection to the history tables as it is and gives it a result there, so the live
    // tables hold nothing of it.
    database().run(u"INSERT INTO z9ctrl_h SELECT * FROM z9ctrl WHERE Id='9';DELETE FROM z9ctrl WHERE Id='9';"
                   "INSERT INTO z9ctfi_h (Id,Id2,Id_Field,Val) VALUES ('V','9','%1','25.04')"_s.arg(field));
    EXPECT_TRUE(window.ShowIn(u"9"_s, nullptr));
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), u"25.04"_s);
    control<ui::ComboBox>(u"cmbMach"_s).setListIndex(0);
    control<ui::TextBox>(u"txtEnd"_s).setText(localform::shortDate(Regional::SafeNow().addDays(1)));
    control<ui::TextBox>(u"txtSearch"_s).setText(u"25.04"_s);
    press(u"cmdSearch"_s);
    // The search by a result reaches the history too. Answering, approving and deleting are each
    // refused with the same message, and the record keeps its state 1 without an approval.
    ASSERT_EQ(grid().rows(), 2);
    answer(1);
    press(u"cmdApprove"_s);
    press(u"cmdDelete"_s);
    EXPECT_EQ(told, QStringList(3, texts(u"RecordArchived"_s)));
    EXPECT_EQ(rows(u"SELECT CONCAT(Status,Approvs) FROM z9ctrl_h"_s), u"1"_s);
}

// A press on a tick answers the task beside it.
TEST_F(ControlTasksTest, TicksStandBesideTheirTasks) {
    // With these there are 15 inspections, enough that the list has to scroll.
    for (int i = 3; i <= 15; ++i)
        add(QString::number(i), u"IM03-FIRST"_s, i);
    open(0);
    QApplication::processEvents();
    // The ticks are a grid of their own beside the list, so both have to begin with the same row.
    // They are compared after the scroll bar, a press and new window sizes have moved the list.
    auto &ticks = control<ui::FlexGrid>(u"mshChkAuto"_s);
    auto &bar = control<ui::ScrollBar>(u"scrVert"_s);
    bar.setValue(bar.max());
    const int top = grid().topRow();
    EXPECT_EQ(ticks.topRow(), top);
    hand::click(grid(), grid().cellRect(top, 1).center()); // the one above comes into sight
    EXPECT_EQ(grid().topRow(), top - 1);
    EXPECT_EQ(ticks.topRow(), top - 1);
    bar.setValue(bar.max());
    for (const QSize size : {QSize(1733, 842), QSize(800, 600), QSize(1920, 1080)}) {
        window.resize(size);
        QApplication::processEvents();
        EXPECT_EQ(ticks.topRow(), grid().topRow()) << size.width();
    }
}

// The list has chosen another one by itself.
TEST_F(ControlTasksTest, ATickAnswersOneTaskAlsoAfterAColleagueHasMarkedSeveral) {
    database().run(u"DELETE FROM z9ctrl"_s);
    addTask(u"LEAK"_s, u"Proc"_s, u"0"_s);
    for (int i = 1; i <= 3; ++i)
        add(QString::number(i), u"IM03-LEAK"_s, i);
    open(0);
    // A colleague leaves the choice of several rows switched on, and the window is then opened
    // again.
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    open(0);
    QApplication::processEvents();
    auto &ticks = control<ui::FlexGrid>(u"mshChkAuto"_s);
    // Row 3 is the third inspection and column 1 gives the state 3. The row that the list had
    // chosen by itself must not be answered as well.
    hand::click(ticks, ticks.cellRect(3, 1).center());
    EXPECT_EQ(states(), u"0,0,3"_s);
}

// A message's link leads to another machine's tasks while somebody is asked when this one was done.
TEST_F(ControlTasksTest, AnAnswerIsForTheTaskThatItWasAskedFor) {
    addTask(u"LATE"_s, u"EvM"_s, u"1"_s);
    database().run(u"DELETE FROM z9ctrl"_s);
    add(u"3"_s, u"IM03-LATE"_s, -30);
    add(u"4"_s, u"IM03-LATE"_s, -20);
    add(u"9"_s, u"IM02-FIRST"_s, -3000);
    open(0);
    markAll();
    // The overdue inspections make the window ask for a time. The link is followed while that
    // question is open, and then nothing is typed.
    const auto link = hand::onceOpen(u"frmEnterNumber"_s, [&] {
        EXPECT_TRUE(window.ShowIn(u"9"_s, nullptr));
        willType({QString()});
    });
    emit control<AnswerBox>(u"chkStatus"_s, 2).clicked();
    // Shows that the question did come up; otherwise the unchanged states would prove nothing.
    EXPECT_FALSE(link->isActive());
    // The list behind the question is another machine's by now, so neither the marked ones nor the
    // one shown may get the answer.
    EXPECT_EQ(states(), u"0,0,0"_s);
    EXPECT_EQ(told, QStringList());
}

// A message is deleted while somebody is asked when the marked ones are due.
TEST_F(ControlTasksTest, MarksStayWhileSomebodyIsAskedAboutThem) {
    logOn(u"ADMIN"_s);
    database().run(u"UPDATE z9ctrl SET Link='Regi7' WHERE Id='2'"_s);
    open(0);
    markAll();
    // Added after the list was read and due first. If the list were read anew during the question,
    // it would come in on top and the marks would stand beside other inspections.
    add(u"0"_s, u"IM03-FIRST"_s, 1);
    const auto question = hand::onceOpen(u"frmEnterNumber"_s, [&] {
        database().run(u"UPDATE z9ctrl SET Link=''"_s);
        // Tells the window of a change while the question is open. The link in row 2 has to go
        // from the list, but the rows and their marks stay.
        emit plantChanges().changed(PlantChanges::Inspections, {}, {});
        willType({u"05/05/2030 08:30"_s});
    });
    press(u"cmdRep"_s);
    // Just the two that were marked have moved to 2030; inspection 0 keeps its date.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9ctrl WHERE MachDate LIKE 'IM032030%'"_s),
              u"1,2"_s);
    EXPECT_EQ(grid().cellText(2, 0), QString());
}
