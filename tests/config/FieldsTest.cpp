// Definitions of user-defined fields, and which of their values go together.
#include "config/frmConfComb.h"
#include "config/frmConfFiFi.h"
#include "config/frmConfFields.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

namespace {

// Each test opens the one form that `the<frmConfFields>()` hands out, types entries as a person
// would, and looks into the tables once cmdAccept has been pressed. open() has to come first,
// because it tells the form whose fields it edits.
class FieldsTest : public ConfigurationTest {
protected:
    void open(frmConfFields::OwnerKind kind, const QStringList &owners) {
        fields.ShowIt(nullptr, kind, owners);
    }
    // The description follows from the variable, so LOT gets "LOT text", which
    // KeepTheirRecordedValues looks for later. Values are written even when they are empty, so
    // that nothing of an earlier call stays in the box.
    void enter(const QString &variable, int type = 4, const QString &values = {}) {
        write(fields, u"txtVar"_s, variable);
        write(fields, u"txtDesc"_s, variable + u" text"_s);
        hand::control<ui::ComboBox>(fields, u"cmbFType"_s).setListIndex(type);
        write(fields, u"txtValues"_s, values);
    }
    // This name hides press() of the base class. That is why the tests call
    // ConfigurationTest::press in full when the button belongs to another form.
    void press(const QString &button, int index = -1) { ConfigurationTest::press(fields, button, index); }
    // Joins the first column with blanks, as in "LOT COLOUR", so that one comparison shows both
    // which fields are listed and their order.
    QString listed() const { return column(fields, u"mshFields"_s, 0, 1); }

    frmConfFields &fields = the<frmConfFields>();
};

} // namespace

TEST_F(FieldsTest, KeepTheirOrderAndTellWhatIsWrong) {
    open(frmConfFields::Product, {u"HOUS100"_s});
    ASSERT_TRUE(listed().startsWith(u"LOT COLOUR"_s));
    enter(u"FIRST"_s);
    press(u"cmdInsert"_s);
    EXPECT_TRUE(listed().startsWith(u"FIRST LOT COLOUR"_s));
    // isRight stands for two things at once: the list changes, and nobody is told anything.
    struct Case {
        const char *variable;
        int type;
        const char *values;
        bool isRight;
    };
    // These are positions in cmbFType, as enter() hands them to setListIndex().
    constexpr int number = 0, digits = 1, text = 4, choice = 7, counter = 15, button = 16;
    // The order counts, since whatever is accepted stays in the list. N1 may come twice because
    // 5.5 is refused for digits and only then accepted for a number. A counter may refer to LOT
    // but not to SPEED, and a text needs more than the mere reference: "(LOT)" is refused,
    // "A-(LOT)" is not.
    for (const Case &c : {
             Case{"Created", text, "", false},
             {"LOT", text, "", false},
             {"A#", text, "", false},
             {"A\"", text, "", false},
             {"N1", digits, "5.5", false},
             {"N1", number, "5.5", true},
             {"C1", choice, "", false}, // without a list
             {"B1", button, "", false},
             {"T1", counter, "(LOT)000", true},
             {"T2", counter, "(SPEED)000", false},
             {"T3", text, "(LOT)", false},
             {"T4", text, "A-(LOT)", true},
         }) {
        told.clear();
        // Taken anew in each round, because the accepted cases before have already made the list
        // longer.
        const QString before = listed();
        enter(QString::fromLatin1(c.variable), c.type, QString::fromLatin1(c.values));
        press(u"cmdInsert"_s);
        EXPECT_EQ(listed() != before, c.isRight) << c.variable << c.type << c.values;
        EXPECT_EQ(told.isEmpty(), c.isRight) << c.variable << c.type << c.values;
    }
    press(u"cmdAccept"_s);
    // Every accepted field went right behind the one entered before it: FIRST came to the top,
    // then N1, T1 and T4 followed, and LOT and COLOUR moved down. The order in the table has to be
    // that of the list.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Var ORDER BY `Order`) FROM z9prof WHERE Id2='HOUS100' AND "
                   "`Order`<7"_s),
              u"FIRST,N1,T1,T4,LOT,COLOUR"_s);
    // Nothing here sets the lock. The counter gets it by its type.
    EXPECT_EQ(rows(u"SELECT Locked FROM z9prof WHERE Var='T1'"_s), u"1"_s);
}

TEST_F(FieldsTest, TheHeadingSaysWhoseTheyAre) {
    open(frmConfFields::Machine, {u"IM01"_s});
    EXPECT_EQ(hand::control<ui::Label>(fields, u"lblParentTable"_s).caption(),
              VarnekLan::TranslateText(u"Machine"_s));
    // The reference is taken once and used again after the second open(), so the last check proves
    // that the text for machines is removed when a product follows.
    const auto &list = hand::control<ui::FlexGrid>(fields, u"mshFields"_s);
    EXPECT_EQ(list.emptyText(), VarnekLan::TranslateText(u"MachineFieldsLend"_s));
    open(frmConfFields::Product, {u"HOUS100"_s});
    EXPECT_TRUE(list.emptyText().isEmpty());
}

TEST_F(FieldsTest, KeepTheirRecordedValues) {
    // The Id is kept for the end: recorded values point to it through Id_Field, so the field must
    // still have it after being deleted and entered again.
    const QString id = rows(u"SELECT Id FROM z9prof WHERE Id2='HOUS100' AND Var='LOT'"_s);
    // The table is emptied first, so that exactly one value hangs on LOT and the question begins
    // with "1 values".
    database().run(
        u"DELETE FROM z9prfi; INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V1','R1','%1','L1')"_s.arg(
            id));
    open(frmConfFields::Product, {u"HOUS100"_s});
    // No has to come first, because after Yes the row is gone and could not be chosen a second
    // time. The question is asked in both rounds.
    for (const int answer : {VarnekLan::No, VarnekLan::Yes}) {
        chooseId(fields, u"mshFields"_s, u"LOT"_s);
        answers = {answer};
        press(u"cmdDelete"_s);
        EXPECT_TRUE(told.takeLast().startsWith(u"1 values"_s));
        EXPECT_EQ(listed().contains(u"LOT"_s), answer == VarnekLan::No);
    }
    enter(u"LOT"_s); // it is the same one
    press(u"cmdInsert"_s);
    // Nor do they get another name by the way.
    write(fields, u"txtDesc"_s, u"Moisture"_s);
    // Another description is asked about like a deletion, as it would give the recorded value
    // another meaning. After No the text stays "LOT text", which the last check expects.
    answers = {VarnekLan::No};
    press(u"cmdModify"_s);
    EXPECT_TRUE(told.takeLast().startsWith(u"1 values"_s));
    press(u"cmdAccept"_s);
    // The columns of a row come back divided by a tab.
    EXPECT_EQ(rows(u"SELECT Id,`Desc` FROM z9prof WHERE Id2='HOUS100' AND Var='LOT'"_s),
              id + u"\tLOT text"_s);
}

TEST_F(FieldsTest, ANewListTakesThePlaceOfTheFormerOnlyWhenItIsMade) {
    open(frmConfFields::Product, {u"HOUS100"_s});
    chooseId(fields, u"mshFields"_s, u"COLOUR"_s);
    auto &lists = hand::control<ui::ComboBox>(fields, u"cmbId_Comb"_s);
    const QString former = lists.text();
    ASSERT_FALSE(former.isEmpty());
    auto &editor = the<frmConfComb>();
    // The empty round leaves the editor by cmdCancel, and the box must show the former list again
    // instead of the entry for a new one. The second round makes SHADES, which must then be
    // chosen.
    for (const QString &made : {QString(), u"SHADES"_s}) {
        hand::choose(lists, VarnekLan::TranslateText(u"NewItem"_s));
        ASSERT_TRUE(editor.visible());
        write(editor, u"txtId"_s, made);
        write(editor, u"txtVal"_s, made);
        if (!made.isEmpty())
            ConfigurationTest::press(editor, u"cmdInsert"_s);
        ConfigurationTest::press(editor, made.isEmpty() ? u"cmdCancel"_s : u"cmdAccept"_s);
        EXPECT_TRUE(fields.visible());
        EXPECT_EQ(lists.text(), made.isEmpty() ? former : made);
    }
}

// Whatever names the variable would lose its field.
TEST_F(FieldsTest, KeepTheirNameWhileItIsUsed) {
    // Opens the form anew each time and never presses cmdAccept, so the table keeps LOT for the
    // next attempt. The result tells whether the list took the new name.
    const auto rename = [this](const QString &variable) {
        open(frmConfFields::Product, {u"HOUS100"_s});
        chooseId(fields, u"mshFields"_s, variable);
        write(fields, u"txtVar"_s, u"NEWNAME"_s);
        press(u"cmdModify"_s);
        return listed().contains(u"NEWNAME"_s);
    };
    // Removes the uses that are there already, so that each statement below is the only reason for
    // a refusal.
    database().run(u"DELETE FROM z9fifp;DELETE FROM z9calc;UPDATE z9caut SET FieldVar='';"
                   "UPDATE z9meas SET FieldVar=''"_s);
    // Each pair holds a use and what takes it back. The name is found in different shapes: as a
    // parent, in small letters within a list with commas, in brackets within the values of another
    // owner's field, and in a list with semicolons.
    for (const auto &[use, release] : {
             std::pair(u"INSERT INTO z9fifp VALUES ('LOT','1','COLOUR','red')"_s, u"DELETE FROM z9fifp"_s),
             {u"INSERT INTO z9calc (Id,Vars,Alg) VALUES ('C1','q,lot','1')"_s, u"DELETE FROM z9calc"_s},
             {u"INSERT INTO z9prof (Id,Id2,Var,`Values`) VALUES ('N','X','NO','(LOT)000')"_s,
              u"DELETE FROM z9prof WHERE Id='N'"_s},
             {u"UPDATE z9caut SET FieldVar='COLOUR;LOT'"_s, u"UPDATE z9caut SET FieldVar=''"_s},
         }) {
        database().run(use);
        EXPECT_FALSE(rename(u"LOT"_s)) << use.toStdString();
        ASSERT_EQ(told.size(), 1);
        // takeLast() also empties the messages again, which the count in the next round and the
        // very last check rely on.
        EXPECT_TRUE(told.takeLast().contains(u"LOT"_s));
        database().run(release);
    }
    EXPECT_TRUE(rename(u"LOT"_s));
    EXPECT_EQ(told, QStringList());
}

TEST_F(FieldsTest, OfSeveralTasksAreOneForEach) {
    database().run(u"INSERT INTO z9caut (Id) VALUES ('M-1'),('M-2')"_s);
    open(frmConfFields::Tasks, {u"M-1"_s, u"M-2"_s});
    enter(u"WIDTH"_s, 0);
    hand::control<ui::ComboBox>(fields, u"cmbMandat"_s).setListIndex(4);
    press(u"cmdInsert"_s);
    press(u"cmdAccept"_s);
    // The three columns are glued together: M-1, WIDTH and 4 become "M-1WIDTH4". One entry made
    // one row for each task.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id2,Var,Mandat ORDER BY Id2) FROM z9cauf WHERE Id2 LIKE 'M-%'"_s),
              u"M-1WIDTH4,M-2WIDTH4"_s);

    // Now M-2 has a field that M-1 lacks, so the two tasks no longer have the same list.
    database().run(u"INSERT INTO z9cauf (Id,Id2,Var,`Desc`) VALUES ('other','M-2','DEPTH','x')"_s);
    open(frmConfFields::Tasks, {u"M-1"_s, u"M-2"_s});
    chooseRow(fields, u"mshFields"_s, 1);
    // WIDTH may stand first or second beside DEPTH, so its row is found from the list before it is
    // changed.
    const bool isFirst = listed().startsWith(u"WIDTH"_s);
    chooseRow(fields, u"mshFields"_s, isFirst ? 1 : 2);
    write(fields, u"txtDesc"_s, u"Width"_s);
    press(u"cmdModify"_s);
    database().run(u"DELETE FROM z9cauf WHERE Id2='M-2' AND Var='WIDTH'"_s); // by somebody else
    press(u"cmdAccept"_s);
    // The row that was deleted between cmdModify and cmdAccept is there again: the change is
    // written for both tasks, not just where a row is left.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id2 ORDER BY Id2) FROM z9cauf WHERE `Desc`='Width'"_s),
              u"M-1,M-2"_s);
}

TEST_F(FieldsTest, RelationsAreATreeThatIsWrittenAsAWhole) {
    // The rows make two branches: Y=1 over A=1 over B=x over D=z, and C=5 over E=9. Y and C occur
    // only as parents, yet they need nodes of their own, which makes six.
    database().run(u"INSERT INTO z9fifp VALUES ('A','1','B','x'),('B','x','D','z'),('Y','1','A','1'),"
                   "('C','5','E','9')"_s);
    auto &relations = the<frmConfFiFi>();
    relations.ShowIt(nullptr, u"ProF"_s);
    const auto &tree = hand::control<ui::Tree>(relations, u"treRelations"_s);
    QStringList top;
    // The tab ends the name, so that A does not also find a variable that merely begins with A.
    // Items count from 1.
    const auto nodeOf = [&](const QString &variable) -> ui::TreeNode * {
        for (int i = 1; i <= tree.count(); ++i) {
            if (tree.item(i)->tag().startsWith(variable + u'\t'))
                return tree.item(i);
        }
        return nullptr;
    };
    ASSERT_EQ(tree.count(), 6); // with the missing parents C and Y
    EXPECT_EQ(nodeOf(u"D"_s)->parent(), nodeOf(u"B"_s));
    EXPECT_EQ(nodeOf(u"B"_s)->parent(), nodeOf(u"A"_s));
    EXPECT_EQ(nodeOf(u"A"_s)->parent(), nodeOf(u"Y"_s));
    EXPECT_EQ(nodeOf(u"C"_s)->parent(), nullptr);

    // A node that gets another value keeps what is below it.
    nodeOf(u"A"_s)->setSelected(true);
    // The node gets another variable as well as another value. A value with a colon is refused
    // with a message, and "2" is then accepted.
    hand::control<ui::ComboBox>(relations, u"cmbField"_s).setListIndex(0);
    write(relations, u"txtVal"_s, u"a:b"_s);
    ConfigurationTest::press(relations, u"cmdModify"_s);
    EXPECT_NE(lastTold(), QString());
    write(relations, u"txtVal"_s, u"2"_s);
    ConfigurationTest::press(relations, u"cmdModify"_s);
    ConfigurationTest::press(relations, u"cmdAccept"_s);
    // Which variable stands first in the box is left open, so only the value at the end is
    // compared.
    const QString changed = rows(u"SELECT CONCAT(Var_Parent,Val_Parent) FROM z9fifp WHERE Var='B'"_s);
    EXPECT_TRUE(changed.endsWith(u'2')) << changed.toStdString();
    // There were four rows and now there are six, one for each node: Y and C have got rows of
    // their own.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9fifp"_s), u"6"_s);
}

TEST_F(FieldsTest, RelationsOfOthersStay) {
    database().run(u"INSERT INTO z9fifp VALUES ('*','*','A','1'),('A','1','B','x'),('A','1','B','y')"_s);
    auto &relations = the<frmConfFiFi>();
    relations.ShowIt(nullptr, u"ProF"_s);
    // Somebody else takes y away and adds z while the window is open. Saving must neither bring
    // back y nor remove z, although the window still shows the old state.
    database().run(u"DELETE FROM z9fifp WHERE Val='y'; INSERT INTO z9fifp VALUES ('A','1','B','z')"_s);
    write(relations, u"txtVal"_s, u"own"_s);
    ConfigurationTest::press(relations, u"cmdInsert"_s);
    told.clear();
    ConfigurationTest::press(relations, u"cmdAccept"_s);
    EXPECT_EQ(told.size(), 1) << "nothing is left that could get lost";
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Val ORDER BY Val) FROM z9fifp"_s), u"1,own,x,z"_s);
}

// Both A and C allow B to be x: what that allows stays when one of them goes.
TEST_F(FieldsTest, RelationsStayForOtherBranches) {
    database().run(u"INSERT INTO z9fifp VALUES ('*','*','A','1'),('*','*','C','5'),('A','1','B','x'),"
                   "('C','5','B','x'),('B','x','D','z')"_s);
    auto &relations = the<frmConfFiFi>();
    relations.ShowIt(nullptr, u"ProF"_s);
    auto &tree = hand::control<ui::Tree>(relations, u"treRelations"_s);
    ui::TreeNode *deep = nullptr;
    // D can stand below both branches, and the last one found is taken. Either way its grandparent
    // is A or C, and the expected numbers are the same for both.
    for (int i = 1; i <= tree.count(); ++i) {
        if (tree.item(i)->tag().startsWith(u'D'))
            deep = tree.item(i);
    }
    ASSERT_TRUE(deep);
    deep->parent()->parent()->setSelected(true);
    emit tree.nodeClicked(tree.selectedItem());
    ConfigurationTest::press(relations, u"cmdDelete"_s);
    ConfigurationTest::press(relations, u"cmdAccept"_s);
    // Of five rows two go: the one of the deleted top node and its link to B. The other top node,
    // its link to B, and D below B remain.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9fifp"_s), u"3"_s);
    EXPECT_EQ(rows(u"SELECT Val FROM z9fifp WHERE Var_Parent='B' AND Var='D'"_s), u"z"_s);
}
