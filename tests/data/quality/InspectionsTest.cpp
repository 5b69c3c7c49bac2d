// Which self-inspections begin when something happens on a machine, and what is written then.
#include "core/system/ProgramState.h"
#include "data/fields/FieldSet.h"
#include "data/quality/Caue.h"
#include "data/quality/ListedTask.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

// Tasks are named by machine and code, and K1 and K10 begin alike so that a search by the mere
// beginning of an id would show. The clock stands at noon on 6 May 2024; the destructor sets it
// free even when an ASSERT ends a test early.
class InspectionsTest : public DatabaseTest {
protected:
    InspectionsTest() {
        useTexts();
        program().device.CurrentDeviceId = u"T1"_s;
        // Launched inspections get this person as their author.
        program().person.Id = u"ANN"_s;
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
        database().run(u"INSERT INTO z9mach (Id) VALUES ('K1'),('K10');INSERT INTO z9pema VALUES "
                       "('ANN','K1'),('ANN','K10');INSERT INTO z9prod (Id) VALUES ('P1'),('P2'),('P3');"
                       "INSERT INTO z9tius (Id) VALUES ('RUN'),('SET')"_s);
        // K10-7 shares its code and event with K1-7 but belongs to the other machine, so it must
        // stay out of whatever is launched on K1.
        add(u"K1-7"_s, 1, u"P2"_s);
        add(u"K1-8"_s, 2);
        add(u"K1-9"_s, 3);
        add(u"K10-7"_s, 1);
    }
    ~InspectionsTest() override { clockwork::unfreeze(); }

    // The events are bits that add up: 1 for a change of product, 2 of order, 4 by hand, 8 for the
    // stop of an order and 16 for a changed field. K1-9 has 3 and so begins with a new product as
    // well as with a new order.
    static void add(const QString &id, int events, const QString &product = {}) {
        database().run(u"INSERT INTO z9caut (Id,Events,Active) VALUES ('%1',%2,1)"_s.arg(id).arg(events));
        // Without a row in z9capr a task is for every product, so one is written only for a task
        // that is tied to a product.
        if (!product.isEmpty())
            database().run(u"INSERT INTO z9capr VALUES ('%1','%2')"_s.arg(id, product));
    }
    static Caut::Situation situation(const QString &product, const QString &timeUsage = u"RUN"_s) {
        return {u"20240506120000"_s, u"K1"_s, product, timeUsage};
    }
    static QString changed(const QString &product, bool productChanged, const QString &order,
                           bool orderChanged) {
        // Joined in the order of the result, so the tests check the sequence as well as the
        // choice.
        return Caut::LaunchWhenProdOrScheChange_Check(situation(product), productChanged, order, orderChanged)
            .join(u' ');
    }
    // simplified() trims the answer and makes one blank of each run of white space, so columns can
    // be compared as words.
    static QString ask(const QString &question) { return database().run(question).simplified(); }
};

TEST_F(InspectionsTest, BeginWithTheEventsAndProductsTheyAreFor) {
    // The order is said to have changed but is empty, which begins nothing: K1-8 is missing.
    EXPECT_EQ(changed(u"P2"_s, true, {}, true), u"K1-7 K1-9"_s);
    // Tasks for the product come before those for the order. K1-9 fits both and is still launched
    // once.
    EXPECT_EQ(changed(u"P2"_s, true, u"A-10"_s, true), u"K1-7 K1-9 K1-8"_s);
    EXPECT_EQ(changed(u"P3"_s, true, {}, false), u"K1-9"_s);
    // Without either flag nothing begins, even though a product and an order are given.
    EXPECT_EQ(changed(u"P2"_s, false, u"A-10"_s, false), QString());

    // A task whose products were all deleted is for every product.
    database().run(u"DELETE FROM z9prod WHERE Id='P2'"_s);
    EXPECT_EQ(changed(u"P3"_s, true, {}, false), u"K1-7 K1-9"_s);
    // K1-7 is switched off, and K1-9 has a rule with Include=0 for this day. The year 0000 in the
    // rule matches 2024 too.
    database().run(u"UPDATE z9caut SET Active=0 WHERE Id='K1-7';"
                   "INSERT INTO z9caue (Id_Task,DateMach,Include) VALUES ('K1-9','00000506',0)"_s);
    EXPECT_EQ(changed(u"P3"_s, true, {}, false), QString()); // not today
    // Both hindrances are taken away first, so only the ProcessType of the machine can hold the
    // tasks back now.
    database().run(u"UPDATE z9caut SET Active=1;DELETE FROM z9caue;UPDATE z9mach SET ProcessType=4"_s);
    EXPECT_EQ(changed(u"P3"_s, true, {}, false), QString());
}

TEST_F(InspectionsTest, BeginByHandWithStopsStatesAndFields) {
    add(u"K1-1"_s, 4);
    add(u"K1-2"_s, 8, u"P1"_s);
    add(u"K1-3"_s, 0, u"P1"_s);
    // K1-3 has no event bit at all: its row in z9catu ties it to the time usage SET. K10-7 gets
    // the same row to show that the machine still counts.
    database().run(u"INSERT INTO z9catu VALUES ('K1-3','SET'),('K10-7','SET')"_s);
    EXPECT_EQ(Caut::LaunchWhenManual_Check(situation(u"P1"_s)), QStringList(u"K1-1"_s));
    EXPECT_EQ(Caut::LaunchWhenOrderStop_Check(situation(u"P1"_s)), QStringList(u"K1-2"_s));
    EXPECT_EQ(Caut::LaunchWhenOrderStop_Check(situation(u"P2"_s)), QStringList());
    EXPECT_EQ(Caut::LaunchWhenStatus_Check(situation(u"P1"_s, u"SET"_s)), QStringList(u"K1-3"_s));
    // The situation has RUN as its time usage here, for which no task has a row.
    EXPECT_EQ(Caut::LaunchWhenStatus_Check(situation(u"P1"_s)), QStringList());

    add(u"K1-4"_s, 16);
    add(u"K1-5"_s, 16);
    // FieldVar names the fields to watch, separated by semicolons. P1 has no field SIZE, so K1-5
    // must begin with a change of COLOR alone. L1 and red are the values stored for record R1,
    // with which new answers are compared.
    database().run(u"UPDATE z9caut SET FieldVar='LOT' WHERE Id='K1-4';"
                   "UPDATE z9caut SET FieldVar='COLOR;SIZE' WHERE Id='K1-5';"
                   "INSERT INTO z9prof (Id,Id2,Var,FType,`Order`) VALUES ('F1','P1','LOT',4,1),"
                   "('F2','P1','COLOR',4,2);INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES "
                   "('V1','R1','F1','L1'),('V2','R1','F2','red')"_s);
    // Whatever fields somebody was asked for last: another inspection begins with the order.
    modFields::LoadOwnerFieldDefs(u"CAuF"_s, u"K1-1"_s, {}, modFields::AllKinds);
    // Passes new answers for both fields of R1. Only an answer that differs from the stored value
    // counts as a change, so L1 and red launch nothing.
    const auto launched = [&](const QString &lot, const QString &color) {
        const FieldAnswers answers{{u"F1"_s, u"LOT"_s, {lot}}, {u"F2"_s, u"COLOR"_s, {color}}};
        return Caut::LaunchWhenFieldChange_Check(situation(u"P1"_s), u"R1"_s, answers).join(u' ');
    };
    EXPECT_EQ(launched(u"L1"_s, u"red"_s), QString());
    EXPECT_EQ(launched(u"L2"_s, u"red"_s), u"K1-4"_s);
    EXPECT_EQ(launched(u"L1"_s, u"blue"_s), u"K1-5"_s);
}

TEST_F(InspectionsTest, ANewOneEndsThoseThatNobodyHasBegun) {
    // Four rows of K1-7 in different states and one of K1-8. Row 0 names no Status but has a start
    // time, so somebody has begun it although its status reads 0.
    database().run(u"INSERT INTO z9cauf (Id,Id2,Var,FType) VALUES ('F1','K1-7','WIDTH',4);"
                   "INSERT INTO z9ctrl (Id,Id_Task,Status,Created) VALUES "
                   "('1','K1-7',0,'20240506110000'),('2','K1-7',4,'20240506110000'),"
                   "('3','K1-7',1,'20240506110000'),('4','K1-8',0,'20240506110000');"
                   "INSERT INTO z9ctrl (Id,Id_Task,Created,Started) VALUES "
                   "('0','K1-7','20240506110000','20240506111500')"_s);
    const QString now = u"20240506120000"_s;
    EXPECT_TRUE(Caut::LaunchWhenEvent_Do(u"5"_s, u"K1-7"_s, now, u"K1"_s, u"A-10"_s,
                                         {{u"F1"_s, u"WIDTH"_s, {u"12.5"_s}}}));
    // From row 0 to row 5: 1 and 2, with status 0 and 4 and no start, are ended with 5. Row 0 was
    // started, row 3 has status 1 and row 4 is of another task, so they stay. The last 0 is the
    // new row.
    EXPECT_EQ(ask(u"SELECT GROUP_CONCAT(Status ORDER BY Id) FROM z9ctrl"_s), u"0,5,5,1,0,0"_s);
    // MachDate is the machine and the stamp in one text, and PN holds the order.
    EXPECT_EQ(ask(u"SELECT MachDate,Id_Author,PN FROM z9ctrl WHERE Id='5'"_s),
              u"K120240506120000 ANN A-10"_s);
    EXPECT_EQ(ask(u"SELECT Id2,Id_Field,Val FROM z9ctfi"_s), u"5 F1 12.5"_s);

    // Periodic ones wait side by side.
    database().run(u"UPDATE z9caut SET EvM=60"_s);
    EXPECT_TRUE(Caut::LaunchWhenStatus_Do(u"6"_s, u"K1-7"_s, now, u"K1"_s, {}, {}));
    // Rows 0, 4 and 5 were open already and 6 is added, which makes four. Had K1-7 not become
    // periodic, row 5 would have been ended.
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9ctrl WHERE Status=0"_s), u"4"_s);
    EXPECT_FALSE(Caut::LaunchWhenEvent_Do(u"7"_s, u"GONE"_s, now, u"K1"_s, {}, {}));

    // All or nothing: its fields can't be stored.
    database().run(u"ALTER TABLE z9ctfi ADD CONSTRAINT none CHECK (Id2<>'8')"_s);
    // No answers are given, yet the launch has to fail on the constraint: a row for the field
    // WIDTH is written even without a value.
    EXPECT_FALSE(Caut::LaunchWhenEvent_Do(u"8"_s, u"K1-7"_s, now, u"K1"_s, {}, {}));
    database().run(u"ALTER TABLE z9ctfi DROP CONSTRAINT none"_s);
    // Rows 0 to 6. Neither the unknown task nor the launch that failed halfway has left one.
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9ctrl"_s), u"7"_s);
}

// What is to be entered while somebody works on the task is not asked for before.
TEST_F(InspectionsTest, AsksAtTheLaunchOnlyForWhatIsNeededThen) {
    database().run(u"INSERT INTO z9cauf (Id,Id2,`Order`,Var,FType,Mandat) VALUES ('F1','K1-7',1,'SHIFT',4,1),"
                   "('F2','K1-7',2,'WIDTH',4,3)"_s);
    QStringList asked;
    // The hook answers in place of a person and notes which fields were asked for. It holds a
    // reference to the local list, so it has to be emptied before the test ends.
    modFieldsGen::keypad = [&](const modFieldsGen::FieldQuestion &question) {
        asked << question.variable;
        return std::optional(QStringList(u"x"_s));
    };
    modFieldsGen::EnteredValues fields;
    EXPECT_TRUE(Caut::AskValues(u"K1-7"_s, u"9"_s, u"K120240506120000"_s, fields));
    modFieldsGen::keypad = {};
    // SHIFT with Mandat 1 is asked for now, WIDTH with 3 is left for later. Both still get an
    // entry in the fields, so their number is 2.
    EXPECT_EQ(asked, QStringList(u"SHIFT"_s));
    EXPECT_EQ(fields.size(), 2);
}

TEST_F(InspectionsTest, ListsTheTasksOfMachines) {
    // K1-7 is tied to P2 already and gets P1 and a product that doesn't exist. The ids K1 and
    // K1-2-3 aren't made of one machine and one code, so these tasks must not be listed.
    database().run(
        u"UPDATE z9caut SET Desc_en='Width',Desc_de='Breite',Prior=1,TType=2,EvM=60,"
        "ScheDate='20240507',ScheTime='0830' WHERE Id='K1-7';"
        "INSERT INTO z9capr VALUES ('K1-7','P1'),('K1-7','GONE');"
        "INSERT INTO z9catu VALUES ('K1-7','SET');INSERT INTO z9caut (Id) VALUES ('K1'),('K1-2-3')"_s);
    const QList<Caut> tasks = Caut::Load({u"K1"_s});
    // ASSERT and not EXPECT, because the next lines read the first task and would reach beyond an
    // empty list.
    ASSERT_EQ(tasks.size(), 3);
    // The products come sorted and without GONE.
    EXPECT_EQ((QStringList{tasks[0].ProcsId.join(u','), tasks[0].taskCode(), tasks[0].Ids_Prod,
                           tasks[0].Ids_TU_St, tasks[0].RealId.join(u',')})
                  .join(u' '),
              u"K1 7 P1,P2 SET K1-7"_s);
    Caut task;
    EXPECT_TRUE(task.GetRecord(u"K1-7"_s));
    // There is no French text, so the English one takes its place.
    EXPECT_EQ(task.DescByLang(u"de"_s) + task.DescByLang(u"fr"_s), u"BreiteWidth"_s);
    EXPECT_FALSE(task.GetRecord(u"K1-99"_s));
    // A search that fails leaves the task as it was, here still K1-7 with its products.
    EXPECT_EQ(task.Ids_Prod, u"P1,P2"_s);
}

// One task on several machines, as long as nothing of it differs.
TEST_F(InspectionsTest, EqualTasksOfMachinesAreOne) {
    // Writes each group as its machines, an equals sign and the ids of its tasks, such as
    // K1+K10=K1-7+K10-7.
    const auto groups = [](const QStringList &machines) {
        QStringList texts;
        for (const Caut &task : Caut::LoadEquals(machines))
            texts << task.ProcsId.join(u'+') + u'=' + task.RealId.join(u'+');
        return texts.join(u' ');
    };
    // The comments contain a real tab, which must not upset the comparison. K2-7-1 has one part
    // too many and appears in no group.
    database().run(u"DELETE FROM z9capr;DELETE FROM z9caut;INSERT INTO z9caut (Id,Comment) VALUES "
                   "('K1-7','a\tb'),('K10-7','a\tb'),('K2-7','a\tb'),('K2-8','a\tb'),('K2-7-1','')"_s);
    // Asking for K1 alone also brings the machines that have an equal task. K2-8 is missing
    // because no machine in its group was asked for.
    EXPECT_EQ(groups({u"K1"_s}), u"K1+K10+K2=K1-7+K10-7+K2-7"_s);
    EXPECT_EQ(groups({u"K1"_s, u"K10"_s, u"K2"_s}), u"K1+K10+K2=K1-7+K10-7+K2-7 K2=K2-8"_s);

    // For each table: a row for K1-7, a row for K10-7 that means the same, and one that doesn't.
    // Meaning the same isn't being the same text: ann equals ANN, the machine within DateMach is
    // left out, and a field is matched by its Var, whatever its id and its number in Order.
    const struct {
        QString table, columns, one, same, other;
    } parts[] = {
        {u"z9caup"_s, u"Id_Task,Id_Pers"_s, u"'K1-7','ANN'"_s, u"'K10-7','ann'"_s, u"'K10-7','BOB'"_s},
        {u"z9caue"_s, u"Id_Task,DateMach,Id_TU"_s, u"'K1-7','00000506K1','RUN'"_s,
         u"'K10-7','00000506K10','RUN'"_s, u"'K10-7','00000507K10','RUN'"_s},
        {u"z9cauf"_s, u"Id,Id2,`Order`,Var"_s, u"'F1','K1-7',1,'BORE'"_s, u"'F2','K10-7',2,'BORE'"_s,
         u"'F2','K10-7',2,'WIDTH'"_s},
        {u"z9capr"_s, u"Id_Caut,Id_Prod"_s, u"'K1-7','P1'"_s, u"'K10-7','P1'"_s, u"'K10-7','P2'"_s},
    };
    for (const auto &part : parts) {
        SCOPED_TRACE(part.table.toStdString());
        // Hides add() of the fixture inside the loop and writes to the table of the present part.
        const auto add = [&](const QString &values) {
            database().run(u"INSERT INTO %1 (%2) VALUES (%3)"_s.arg(part.table, part.columns, values));
        };
        add(part.one); // a task without any is another one
        // K10 and K2 stay together, as neither has a row in this table.
        EXPECT_EQ(groups({u"K1"_s, u"K10"_s}), u"K1=K1-7 K10+K2=K10-7+K2-7"_s);
        add(part.same);
        EXPECT_EQ(groups({u"K1"_s, u"K10"_s}), u"K1+K10=K1-7+K10-7"_s);
        // The equal row has to go before the differing one is tried, and the table must be empty
        // again before the next part, or its rows would still separate the tasks.
        database().run(u"DELETE FROM "_s + part.table);
        add(part.one);
        add(part.other);
        EXPECT_EQ(groups({u"K1"_s, u"K10"_s}), u"K1=K1-7 K10=K10-7"_s);
        database().run(u"DELETE FROM "_s + part.table);
    }

    database().run(u"INSERT INTO z9caue (Id_Task,DateMach) VALUES ('K1-7','00000506K1'),"
                   "('K10-7','00000506K10'),('K10-7','20240507K10')"_s);
    QList<Caue> rules;
    // The rules differ, but the list is filled all the same: the one for 6 May that both tasks
    // share stands in it once, followed by the one that only K10-7 has. The key leaves out the
    // machine.
    EXPECT_FALSE(Caue::CheckEqualExcep({u"K1-7"_s, u"K10-7"_s}, rules));
    ASSERT_EQ(rules.size(), 2);
    EXPECT_EQ(rules[1].key(), u"20240507"_s);
}

class InspectionListTest : public InspectionsTest {
protected:
    // K1-7 is due each hour, K1-8 with events; it is 12:00.
    InspectionListTest() {
        // Runs after the constructor of the base class, whose tasks it changes. By time the rows
        // are 5, 1, 6, 2, 3, 4, which is the order of the lists below. Row 6 belongs to K10, and
        // row 7 has no task any more and is expected in no list.
        database().run(
            u"UPDATE z9caut SET Events=0,EvM=60,AToler=50,Id_Team='A',Desc_en='Bore' WHERE Id='K1-7';"
            "UPDATE z9caut SET TType=4,Comment='Look at it' WHERE Id='K1-8';"
            "INSERT INTO z9ctrl (Id,MachDate,Status,Id_Task,Approvs) VALUES "
            "('1','K120240506100000',0,'K1-7',''),('2','K120240506114000',0,'K1-7','ANN'),"
            "('3','K120240506115500',1,'K1-7','ANN,BOB'),('4','K120240506130000',0,'K1-8',''),"
            "('5','K120240506090000',5,'K1-8',''),('6','K1020240506110000',0,'K10-7',''),"
            "('7','K120240506120000',0,'GONE','');"
            "INSERT INTO z9caup VALUES ('K1-7','ANN'),('K1-7','BOB');"
            "INSERT INTO z9cauf (Id,Id2,Var,`Desc`,FType) VALUES ('F1','K1-7','BORE','Bore',4);"
            "INSERT INTO z9ctfi (Id,Id2,Id_Field,Val) VALUES ('V1','2','F1','25.01'),('V2','1','F1','')"_s);
    }
    static TasksRequest request() {
        return {
            .machine = u"K1"_s, .from = u"20240501000000"_s, .to = u"20240507000000"_s, .language = u"en"_s};
    }
    static QString listed(const TasksRequest &request) {
        QStringList ids;
        for (const ListedTask &row : LoadTasks(request))
            ids << row.control.Id;
        return ids.join(u' ');
    }
};

TEST_F(InspectionListTest, EachFilterLeavesItsOwn) {
    // The end isn't part of the period: 11:55 leaves out row 3, which stands at that very time,
    // and an empty end finds nothing, whereas an empty machine means all. The text is looked for
    // regardless of case. BORE NN finds row 2, which has a value for this field, but not row 1,
    // whose value is empty.
    const struct {
        const char *name;
        std::function<void(TasksRequest &)> filter;
        QString ids;
    } cases[] = {
        {"none", [](TasksRequest &) {}, u"5 1 2 3 4"_s},
        {"all machines", [](TasksRequest &r) { r.machine.clear(); }, u"5 1 6 2 3 4"_s},
        {"end", [](TasksRequest &r) { r.to = u"20240506115500"_s; }, u"5 1 2"_s},
        {"no end", [](TasksRequest &r) { r.to.clear(); }, {}},
        {"status", [](TasksRequest &r) { r.status = 0; }, u"1 2 4"_s},
        {"overdue", [](TasksRequest &r) { r.status = Ctrl::Attention; }, u"1"_s},
        {"type", [](TasksRequest &r) { r.type = 4; }, u"5 4"_s},
        {"without quality", [](TasksRequest &r) { r.withQuality = false; }, u"1 2 3"_s},
        {"team", [](TasksRequest &r) { r.team = u"A"_s; }, u"1 2 3"_s},
        {"daily", [](TasksRequest &r) { r.period = 2; }, u"1 2 3"_s},
        {"responsible", [](TasksRequest &r) { r.responsible = u"BOB"_s; }, u"1 2 3"_s},
        {"left to Bob",
         [](TasksRequest &r) {
             // Rows of a task that BOB is responsible for and hasn't approved: 3 has his name in
             // Approvs and drops out, while 2 has only ANN and stays.
             r.responsible = u"BOB"_s;
             r.notApproved = true;
         },
         u"1 2"_s},
        {"left to anybody", [](TasksRequest &r) { r.notApproved = true; }, u"5 1 2 4"_s},
        {"text", [](TasksRequest &r) { r.search = u"LOOK"_s; }, u"5 4"_s},
        {"value", [](TasksRequest &r) { r.search = u"25.01"_s; }, u"2"_s},
        {"with a value", [](TasksRequest &r) { r.search = u"BORE NN"_s; }, u"2"_s},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.name);
        // A fresh request for each case, so that filters don't add up.
        TasksRequest asked = request();
        one.filter(asked);
        EXPECT_EQ(listed(asked), one.ids);
    }
}

// Somebody must be able to answer what comes round with a quantity, whatever is known of its pace.
TEST_F(InspectionListTest, OfAQuantityStayOpenForTheTimeThatItTakes) {
    // The hourly pace is replaced by a quantity, so the time allowed now depends on how fast the
    // machine produces.
    database().run(u"UPDATE z9caut SET EvM=0,EvQ=0.4 WHERE Id='K1-7'"_s);
    const auto roleOfSecond = [] {
        for (const ListedTask &row : LoadTasks(request())) {
            if (row.control.Id == u"2")
                return row.colorRole;
        }
        // No color role, so a missing row fails the comparison instead of passing for some
        // urgency.
        return -1;
    };
    EXPECT_EQ(roleOfSecond(), modCommon::RED) << "nobody knows";
    // The standard of the present product takes an hour for it: half of that is over in ten minutes.
    database().run(u"REPLACE INTO z9macs (Id,CycleT,CycleQ) VALUES ('K1',3600,0.4)"_s);
    EXPECT_EQ(roleOfSecond(), modCommon::RED);
    // Ten minutes for 0.4 pieces, of which AToler allows 50 percent: row 2 was due at 11:40 and
    // its time is over at 11:45. With an hour it lasted until 12:10.
    database().run(u"UPDATE z9macs SET CycleT=600"_s);
    EXPECT_EQ(roleOfSecond(), modCommon::ORANGE) << "too late";
}

TEST_F(InspectionListTest, TellsHowUrgentTheyAre) {
    database().run(u"INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('M','06:00','14:00')"_s);
    const auto roles = [](const QString &teams) {
        TasksRequest asked = request();
        asked.userTeams = teams;
        QStringList texts;
        for (const ListedTask &row : LoadTasks(asked))
            texts << row.control.Id + u':' + QString::number(row.colorRole);
        return texts.join(u' ');
    };
    EXPECT_EQ(roles({}), u"5:1 1:1 2:7 3:6 4:6"_s); // lapsed, too late, soon too late, due, to come
    // Task K1-7 belongs to team A, one of the user's, which changes the role of row 3 from 6 to 4.
    // Rows 1 and 2 are of the same task but keep the role that their lateness gives them.
    EXPECT_EQ(roles(u"B,A"_s), u"5:1 1:1 2:7 3:4 4:6"_s);

    // An unknown id gives an empty text, so the sum is that of row 4 alone.
    EXPECT_EQ(Ctrl::LoadMachDate(u"4"_s) + Ctrl::LoadMachDate(u"9"_s), u"K120240506130000"_s);
    const auto last = [](const QString &to) {
        return Ctrl::LoadLastDateTime(u"K1"_s, u"20240501000000"_s, to, u"K1-7"_s);
    };
    // The end is left out again: row 3 stands at 11:55 exactly, so row 2 is the last.
    EXPECT_EQ(last(u"20240506115500"_s), u"20240506114000"_s);
    database().run(u"UPDATE z9ctrl SET Ended='20240506115800' WHERE Id='3'"_s);
    // Once a row has ended, that time counts and not the planned one: 11:58 in place of 11:55.
    EXPECT_EQ(last(u"20240506120000"_s), u"20240506115800"_s);
    EXPECT_EQ(last(u"20240506100000"_s), QString());
}
