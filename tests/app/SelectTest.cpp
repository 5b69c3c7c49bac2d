/*
 * Drives the selection dialog frmSelect through its tiles, buttons, keys and filter, and checks
 * what it offers and what it reports back. A test fills the dialog with choices, opens it for a
 * calling window through a Chooser, and then presses controls as a person would. The Chooser's
 * callback writes each result to a list, together with which windows were visible at that moment.
 * Later tests also follow the ways back between windows and the changes that creating, moving or
 * removing entries makes in the database.
 */
#include "app/frmSelect.h"
#include "core/ui/forms.h"
#include "data/machine/Mach.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

namespace {

// The dialog as the window behind it and the person in front of it see it.
class SelectTest : public ProgramTest {
protected:
    SelectTest() {
        database().fillWithExamplePlant();
        database().run(u"UPDATE z9mach SET AllowConf=3"_s); // people may add and remove products and states
        EXPECT_TRUE(openCompany());
        caller.setName(u"frmCaller"_s);
        // The caller has to be visible at first, so that the tests can see it hidden while the
        // dialog is open and shown again afterwards.
        caller.showModeless();
        select.load();
        Pers person;
        person.LoadById(u"ADMIN"_s);
        SetCurrentPerson(person);
    }

    // Returns the captions of one page, at most 20, in tile order. A size of 20 therefore means a
    // full page, not the number of choices.
    QStringList shown() const {
        QStringList captions;
        for (int i = 0; i < 20; ++i) {
            if (auto &tile = hand::control<ChoiceTile>(select, u"cmdSelect"_s, i); tile.visible())
                captions << tile.caption();
        }
        return captions;
    }
    // The index -1 is for controls that stand alone; those in an array, such as the tiles, need
    // their own number.
    template <typename T = ui::Widget>
    T &control(const QString &name, int index = -1) const {
        return hand::control<T>(select, name, index);
    }
    // Without waiting for the pressed look to end.
    void press(const QString &name, int index = -1) { emit control<TarskButton>(name, index).clicked(); }
    void pressChoice(const QString &caption) {
        // The place among the visible captions serves as the tile's number, which holds because
        // the dialog fills its tiles from the first one without gaps.
        const qsizetype place = shown().indexOf(caption);
        ASSERT_GE(place, 0) << shown().join(u'|').toStdString();
        press(u"cmdSelect"_s, int(place));
    }
    void filter(const QString &text) {
        // Setting the text alone does not filter; Return applies it.
        control<ui::TextBox>(u"txtSel"_s).setText(text);
        hand::key(control(u"txtSel"_s), Qt::Key_Return);
    }
    Chooser chooser() {
        // Writes one entry for each result, made of the id, the option and the visible windows.
        // "MICR 2 shown" says that MICR was taken with option 2, when the caller was back and the
        // dialog already closed; " open" at the end would mean that the dialog was still there.
        return {.window = &caller, .take = [this](const QString &id, int option) {
                    taken << id + u' ' + QString::number(option) + (caller.visible() ? u" shown"_s : u""_s) +
                                 (select.visible() ? u" open"_s : u""_s);
                }};
    }
    void addNumbered(int count) {
        // Numbers start at 1 but tiles at 0, so tile 1 holds ID2.
        for (int i = 1; i <= count; ++i)
            select.AddToChoices({u"ID%1"_s.arg(i), u"Choice %1"_s.arg(i)});
    }

    ui::Form caller;
    frmSelect select;
    QStringList taken;
};

} // namespace

TEST_F(SelectTest, LeadsThroughGroupsToAState) {
    const frmSelect::States states{.machine = u"IM03"_s, .option = 2};
    ASSERT_TRUE(select.ChoicesBuildStatus(chooser(), states));
    EXPECT_FALSE(caller.visible());
    EXPECT_EQ(shown(), QStringList({u"Production"_s, u"Waiting"_s, u"Line stops"_s, u"Failures"_s,
                                    u"Not scheduled"_s}));
    pressChoice(u"Waiting"_s);
    EXPECT_EQ(control<ui::Label>(u"lblGroup"_s).caption(), u"Waiting"_s);
    EXPECT_TRUE(shown().contains(u"Short stop (MICR)"_s));
    press(u"cmdBack"_s);
    EXPECT_EQ(shown().size(), 5);
    EXPECT_FALSE(control(u"cmdBack"_s).visible());
    // Forward returns to the group that Back has just left, so the state can be pressed without
    // opening Waiting again.
    press(u"cmdForward"_s);
    pressChoice(u"Short stop (MICR)"_s);
    EXPECT_EQ(taken, QStringList(u"MICR 2 shown"_s));

    // A search also finds the group behind which a state stands.
    select.ChoicesBuildStatus(chooser(), states);
    // The word occurs only in a state below Waiting, so the group is offered for its sake, and
    // inside it the filter still hides the other states.
    filter(u"short"_s);
    EXPECT_EQ(shown(), QStringList(u"Waiting"_s));
    pressChoice(u"Waiting"_s);
    EXPECT_EQ(shown(), QStringList(u"Short stop (MICR)"_s));
    select.ChoicesBuildStatus(chooser(), states);
    // Here the word matches the group's own name, so opening it shows all its states and not just
    // those containing the word.
    filter(u"waiting"_s);
    pressChoice(u"Waiting"_s);
    EXPECT_GT(shown().size(), 1) << "the group itself was meant";

    // Who explains a stop says more than that nobody has.
    for (const bool explains : {false, true}) {
        // The general state FAI is offered when a stop is recorded, but not when somebody is
        // explaining one.
        select.ChoicesBuildStatus(chooser(), {.machine = u"IM03"_s, .explains = explains});
        pressChoice(u"Failures"_s);
        EXPECT_EQ(shown().contains(u"Not justified (FAI)"_s), !explains);
    }

    // Only what leads to a choice is offered.
    select.ChoicesBuildStatus(chooser(), {.machine = u"IM03"_s, .filter = Tius::Failure});
    EXPECT_EQ(shown(), QStringList(u"Failures"_s));
    // Leaves IM04 nothing but production. With no failure to offer, the dialog does not open: the
    // call returns false and a message names the missing relations.
    database().run(u"DELETE FROM z9mtp1 WHERE Id LIKE 'IM04-%' AND Id<>'IM04-PRO'"_s);
    ShownMessages messages;
    EXPECT_FALSE(select.ChoicesBuildStatus(chooser(), {.machine = u"IM04"_s, .filter = Tius::Failure}));
    EXPECT_TRUE(messages.texts.value(0).contains(VarnekLan::TranslateText(u"MEPRelations"_s)));
}

// From the filter down to the choices, which stand as they are seen: three in a row.
TEST_F(SelectTest, ArrowKeysWalkThroughTheChoices) {
    ASSERT_TRUE(select.ChoicesBuildStatus(chooser(), {.machine = u"IM03"_s, .option = 2}));
    // Each pair holds a key and the tile that has the focus after it. Down and Up move by three,
    // so tile 0 leads to 3 and tile 4 to 1. The second Right stays on 4, the last of the five
    // groups.
    const std::pair<Qt::Key, int> steps[] = {{Qt::Key_Down, 0},  {Qt::Key_Down, 3}, {Qt::Key_Right, 4},
                                             {Qt::Key_Right, 4}, {Qt::Key_Up, 1},   {Qt::Key_Left, 0}};
    for (const auto &[key, tile] : steps) {
        // The key goes to whatever has the focus now, so each step starts where the one before it
        // ended.
        hand::key(*dynamic_cast<ui::Widget *>(select.activeControl()), key);
        EXPECT_EQ(select.activeControl(), &control<ChoiceTile>(u"cmdSelect"_s, tile)) << tile;
    }
}

TEST_F(SelectTest, FiltersAndTurnsPages) {
    select.ClearHistory();
    // One more than the 20 tiles, which makes a second page with a single choice.
    addNumbered(21);
    select.ShowIt(chooser(), {});
    EXPECT_EQ(shown().size(), 20);
    press(u"cmdNext"_s);
    EXPECT_EQ(shown(), QStringList(u"Choice 21"_s));
    EXPECT_FALSE(control(u"cmdNext"_s).visible());
    // Upper and lower case are alike, and words separated by a space are alternatives: no choice
    // contains all of "id20", "E" and "7", yet the page stays full because each "Choice" has an
    // "e". A space after "nothing" brings everything back, as the empty filter does.
    const std::pair<QString, int> cases[] = {
        {u"id20 E 7"_s, 3}, {u"choice"_s, 20}, {u"nothing"_s, 0}, {u"nothing "_s, 20}, {u""_s, 20}};
    for (const auto &[words, count] : cases) {
        filter(words);
        EXPECT_EQ(shown().size(), words == u"id20 E 7"_s ? 20 : count) << words.toStdString();
        EXPECT_EQ(control(u"lblNothing"_s).visible(), count == 0);
    }

    // On a touch terminal the keypad takes the filter, and Enter there applies it.
    Devi terminal = CurrentDevice();
    // NoKeyb makes a click into the filter open the keypad. The device is global; the fixture's
    // destructor resets it.
    terminal.NoKeyb = 1;
    SetCurrentDevice(terminal);
    emit control(u"txtSel"_s).mouseReleased(1, 0, 5, 5);
    auto &keypad = the<frmEnterNumber>();
    EXPECT_TRUE(keypad.visible());
    hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(u"21"_s);
    emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
    EXPECT_TRUE(select.visible());
    EXPECT_EQ(shown(), QStringList(u"Choice 21"_s));
    // After filtering, tile 0 holds the 21st choice, so the id must come from the filtered list
    // and not from the tile's number.
    press(u"cmdSelect"_s, 0);
    EXPECT_EQ(taken, QStringList(u"ID21 0 shown"_s));
}

TEST_F(SelectTest, StaysOpenUntilTheWindowAgrees) {
    bool agrees = false;
    Chooser asking = chooser();
    // The window can refuse both a choice and being left. While agrees is false, the tile, the
    // cancel button and Escape must all leave the dialog open and take nothing.
    asking.accept = [&](const QString &, int) { return agrees; };
    asking.leave = [&](int option) { return option == 1 || agrees; };
    select.ClearHistory();
    addNumbered(2);
    select.ShowIt(asking, {});
    press(u"cmdSelect"_s, 1);
    press(u"cmdCancel"_s);
    hand::key(select, Qt::Key_Escape);
    EXPECT_TRUE(select.visible());
    EXPECT_TRUE(taken.isEmpty());
    agrees = true;
    press(u"cmdSelect"_s, 1);
    EXPECT_EQ(taken, QStringList(u"ID2 0 shown"_s));

    select.ShowIt(asking, {.option = 1});
    hand::key(select, Qt::Key_Escape);
    EXPECT_FALSE(select.visible());
    EXPECT_TRUE(caller.visible());
}

// A message's link opens the window that asks for something else, or the one that shows the message.
TEST_F(SelectTest, NothingLeadsBackToAQuestionThatWasLeft) {
    // A plain window with a name is enough here, as only the ways between windows matter.
    class Page : public Window {
    public:
        explicit Page(const QString &name) : Window(name) {}
    };
    Page machine(u"frmMachine"_s), message(u"frmMessagePage"_s);
    ui::TextBox box(&machine), search(&message);
    auto &keypad = the<frmEnterNumber>();
    const auto askForChoice = [&] {
        select.ClearHistory();
        addNumbered(2);
        select.ShowIt({.window = &machine}, {});
    };
    const auto askForText = [&] { keypad.ShowIt(&box, {}); };
    // The dialog and the keypad both stand in front of a window and ask on its behalf, so the same
    // walk has to work for each.
    for (const auto &[ask, question] : {std::pair<std::function<void()>, ui::Form *>(askForChoice, &select),
                                        std::pair<std::function<void()>, ui::Form *>(askForText, &keypad)}) {
        // The walk is caller, machine, question, message, machine. Opening machine again drops the
        // question it had asked. Going back from machine therefore shows message, and from there
        // the way leads to caller and not to the question.
        machine.openFrom(&caller);
        ask();
        ASSERT_TRUE(question->visible() && !machine.visible());
        message.openFrom(question);
        machine.openFrom(&message);
        machine.goBack();
        EXPECT_TRUE(message.visible());
        message.goBack();
        EXPECT_TRUE(caller.visible() && !question->visible()) << question->name().toStdString();
    }

    message.openFrom(&caller);
    // Now the window that asks is the one being opened from the keypad. It must appear without its
    // question, and its way back must still be the caller, not the keypad or itself.
    keypad.ShowIt(&search, {});
    message.openFrom(&keypad);
    EXPECT_TRUE(message.visible() && !keypad.visible());
    message.goBack();
    EXPECT_TRUE(caller.visible() && !keypad.visible());
}

TEST_F(SelectTest, TakesTheOnlyChoiceAndOpensTheWindowsOwnGroups) {
    Chooser asking = chooser();
    // Returning true says that the id was a group and that its entries have been added; false
    // makes the dialog take the id as the choice itself. Only ID2 is a group here.
    asking.openGroup = [&](const QString &id, int level, int) {
        if (id != u"ID2")
            return false;
        select.AddToChoices({u"L%1"_s.arg(level), u"Below"_s});
        return true;
    };
    select.ClearHistory();
    addNumbered(3);
    // With three choices there is no only one, so the dialog stays open despite takeOnlyOne.
    select.ShowIt(asking, {.takeOnlyOne = true});
    ASSERT_TRUE(select.visible());
    press(u"cmdSelect"_s, 1);
    EXPECT_EQ(shown(), QStringList(u"Below"_s));
    press(u"cmdBack"_s);
    press(u"cmdSelect"_s, 0);
    // The first press has closed the dialog, so the second must not add another entry to taken.
    press(u"cmdSelect"_s, 0); // a late press changes nothing
    EXPECT_EQ(taken, QStringList(u"ID1 0 shown"_s));

    // A filter that leaves one, seen from a later page.
    select.ClearHistory();
    addNumbered(45);
    select.ShowIt(asking, {});
    // The dialog now stands on choices 21 to 40. The filter leaves ID45 alone, which is taken at
    // once with option 7; the page turned to before must not hide it.
    press(u"cmdNext"_s);
    select.ShowIt(asking, {.option = 7, .takeOnlyOne = true, .filter = u"ID45"_s});
    EXPECT_EQ(taken.last(), u"ID45 7 shown"_s);
}

TEST_F(SelectTest, WhoHasAProductLooksForAnotherOne) {
    // Gives the number of tiles visible for a text, for comparison with the unfiltered list.
    const auto offered = [&](const QString &text) {
        select.ChoicesBuildProd(chooser(), {.text = text, .showAll = true, .filter = true});
        return shown().size();
    };
    const qsizetype all = offered({});
    // The text is the complete id of a product, in whatever case, so it says what is chosen now
    // and does not narrow the list. Only a part such as HOUS works as a filter.
    EXPECT_EQ(offered(u"hous100"_s), all);
    EXPECT_LT(offered(u"HOUS"_s), all);
}

TEST_F(SelectTest, CreatesAndRemovesProductsOfTheMachine) {
    ShownMessages messages;
    const frmSelect::Products products{
        .machine = u"IM03"_s, .timeUsage = u"PRO"_s, .text = u"HOUS150"_s, .type = 1};
    const QStringList reasons{u"Scrap"_s, u"Scrap: scratched"_s, u"Scrap: wrong size"_s};
    select.ChoicesBuildProd(chooser(), products);
    EXPECT_EQ(shown(), reasons); // although the filter names the good product
    EXPECT_FALSE(control(u"cmdNew"_s).visible());
    EXPECT_FALSE(control(u"cmdDel"_s, 0).visible());

    // Without these rows IM04 has no scrap reason, and the empty dialog has to name the kind of
    // product that is missing.
    database().run(u"DELETE FROM z9mtp2 WHERE Id LIKE 'IM04-%'"_s);
    select.ChoicesBuildProd(chooser(), {.machine = u"IM04"_s, .timeUsage = u"PRO"_s, .type = 1});
    EXPECT_TRUE(control<ui::Label>(u"lblNothing"_s).caption().contains(u"\"Scrap\""_s))
        << "says what it lacks";

    frmSelect::Products all = products;
    // Brings the buttons for creating and removing, which were hidden above without it.
    all.allowConf = 1;
    select.ChoicesBuildProd(chooser(), all);
    // The keypad asks for the id first and then for the description. The id is stored in capitals,
    // as BURR.
    willAnswer({u"burr"_s, u"Burr"_s});
    press(u"cmdNew"_s);
    EXPECT_EQ(shown(), QStringList(u"Burr"_s) + reasons);
    EXPECT_EQ(database().run(u"SELECT Desc_en,ProdType,Equiv FROM z9prod WHERE Id='BURR'"_s).trimmed(),
              u"Burr\t1\t1"_s);
    // The new reason is linked to the good product that the dialog was opened for.
    EXPECT_EQ(database().run(u"SELECT Id_Prod2 FROM z9prpr WHERE Id_Prod1='BURR'"_s).trimmed(), u"HOUS150"_s);

    // Takes the product off the machine but keeps it in the plant, which the next step relies on.
    press(u"cmdDel"_s, 0);
    EXPECT_EQ(shown(), reasons);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mtp2 WHERE Id LIKE '%-BURR-%'"_s).trimmed(), u"0"_s);

    // One that the plant has already is not described again, whatever the language.
    program().person.Lang = u"sk"_s;
    titles.clear();
    willAnswer({u"BURR"_s});
    press(u"cmdNew"_s);
    // BURR still exists, so only the id is asked for and no description. A second question would
    // find no answer waiting.
    EXPECT_EQ(titles.size(), 1);
    EXPECT_EQ(shown().size(), reasons.size() + 1);
    // This time the machine has it too, so nothing is added and a message says so.
    willAnswer({u"BURR"_s});
    press(u"cmdNew"_s);
    EXPECT_EQ(messages.texts.takeLast(), u"The product already exists."_s);
    EXPECT_EQ(messages.texts.size(), 1)
        << messages.texts.join(u'|').toStdString(); // the question before removing

    // Value 1 allows changes to products and 2 to states, so products are now locked. The right is
    // read again at the press: the dialog refuses and hides the button, though it was opened with
    // permission.
    database().run(u"UPDATE z9mach SET AllowConf=2"_s); // while the dialog is open
    press(u"cmdDel"_s, 0);
    EXPECT_EQ(messages.texts.takeLast(), VarnekLan::GetMessageText(u"NeedRole"_s));
    EXPECT_FALSE(control(u"cmdDel"_s, 0).visible());
}

TEST_F(SelectTest, CreatesMovesAndRemovesStates) {
    const ShownMessages messages;
    // Gives all states as one line in their stored order, so that a group and its members can be
    // checked as a connected piece.
    const auto order = [] {
        return database().run(u"SELECT GROUP_CONCAT(Id ORDER BY `Order`) FROM z9tius"_s).trimmed();
    };
    // The first id is the group itself and the others stand below it.
    const QString waiting = u"TIDL,IDL,MICR,MAT,OPER,SET,CLEA,BRK"_s;
    const QString lineStops = u"TDEP,DEP,UPST,DOWN"_s;
    ASSERT_TRUE(order().contains(waiting + u',' + lineStops));
    select.ChoicesBuildStatus(chooser(), {.machine = u"IM03"_s, .option = 2, .allowConf = 2});
    const auto move = [&](int tile, int entry) {
        // The menu holds up the right click until it is closed, so the keys that choose an entry
        // are queued beforehand. The first Down marks the first entry, hence entry counts from 1.
        QTimer::singleShot(0, &select, [entry] {
            QWidget *menu = QApplication::activePopupWidget();
            ASSERT_NE(menu, nullptr);
            for (int i = 0; i < entry; ++i)
                hand::key(*menu, Qt::Key_Down);
            hand::key(*menu, Qt::Key_Return);
        });
        emit control(u"cmdSelect"_s, tile).mouseReleased(2, 0, 0, 0);
    };
    // A group moves with everything below it.
    move(1, 2);
    // Entry 2 moves a group down and entry 1 up. Waiting goes from tile 1 to tile 2 and back, and
    // its seven states must follow it both times.
    EXPECT_TRUE(order().contains(lineStops + u',' + waiting)) << order().toStdString();
    EXPECT_EQ(shown()[1], u"Line stops"_s);
    move(2, 1);
    EXPECT_TRUE(order().contains(waiting + u',' + lineStops)) << order().toStdString();

    // What is created on the level shown belongs to its group, also after going back.
    pressChoice(u"Waiting"_s);
    // Visiting Waiting first makes sure that the new state goes to the group shown now and not to
    // the one opened before.
    press(u"cmdBack"_s);
    pressChoice(u"Line stops"_s);
    // These are the id, the description and the kind, the last one picked from a list.
    willAnswer({u"robo"_s, u"Robot"_s, u"Failure"_s});
    press(u"cmdNew"_s);
    EXPECT_EQ(shown().last(), u"Robot (ROBO)"_s);
    // ROBO comes after the last state of Line stops and before the next group, TFAI.
    EXPECT_TRUE(order().contains(lineStops + u",ROBO,TFAI"_s)) << order().toStdString();
    EXPECT_EQ(messages.texts, QStringList());

    willAnswer({u"ROBO"_s});
    press(u"cmdNew"_s);
    EXPECT_EQ(messages.texts.value(0), u"The time usage already exists."_s);
    // Each tile has a remove button with the same number, and the new state is on the last visible
    // tile.
    press(u"cmdDel"_s, int(shown().size()) - 1);
    EXPECT_FALSE(shown().contains(u"Robot (ROBO)"_s));
    EXPECT_EQ(messagesToCentral().count(u"[AC]||IM03"_s), 2) << "a state may have its fixed time in the plan";
    pressChoice(u"No parts from before (UPST)"_s);
    EXPECT_EQ(taken, QStringList(u"UPST 1 shown"_s));
}
