// Routes, fields and materials come with the order that somebody enters or copies.
#include "app/screens.h"
#include "core/system/ScopeGuard.h"
#include "data/fields/newFieldValues.h"
#include "tests/scheduling/OrderDialogTest.h"

namespace {

TEST_F(OrderDialogTest, MakesAnOrderOfEachStepOfARoute) {
    // The steps are stored as 20, 10, 30, but the orders have to come in the order of Step. Step
    // 30 has no cycle time of its own, and M10 has a standard with 5 to fall back on.
    database().run(u"INSERT INTO z9rout (Id,`Desc`,Id_Prod) VALUES ('R1','Standard','P1');"
                   "INSERT INTO z9rous (Id,Id2,Step,Id_Mach,`Desc`,CycleT,CycleQ) VALUES "
                   "('S2','R1',20,'M10','Drill',7,1),('S1','R1',10,'M1','Press',3,2),"
                   "('S3','R1',30,'M10','Wash',0,0);"
                   "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M10-0-P1-20240101000000',5,1)"_s);
    fillNew();
    combo(u"cmbRoute"_s).setListIndex(2);
    accept();
    ASSERT_EQ(screen.added.size(), 3) << messages.texts.join(u'|').toStdString();
    const auto text = [&](int i) {
        const sche &order = screen.added[i].order;
        return u"%1 %2 %3 %4"_s.arg(order.OrderId, order.Id_Mach(), order.Comment).arg(order.CycleT);
    };
    EXPECT_EQ(text(0), u"ORD7-10 M1 Press 3"_s);
    EXPECT_EQ(text(1), u"ORD7-20 M10 Drill 7"_s);
    EXPECT_EQ(text(2), u"ORD7-30 M10 Wash 5"_s); // as fast as the machine makes it
    EXPECT_EQ(messages.texts.size(), 2) << messages.texts.join(u'|').toStdString(); // M1 has no standard
    // The first order holds the steps of the whole route, while the second one has just its own.
    EXPECT_EQ(Rost::LoadRouteSteps(screen.added[0].order.Id).size(), 3);
    EXPECT_EQ(Rost::LoadRouteSteps(screen.added[1].order.Id).size(), 1);
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9mtp2"_s), u"1\n"_s); // the product had a standard

    // What the first one has done doesn't count for the others.
    sche begun = screen.added[0].order;
    begun.Status = Scst::Paused;
    begun.Started = u"20240502080000"_s;
    begun.Ended = u"20240502090000"_s;
    begun.MachDate = u"M120400502080000"_s;
    begun.DueDate = u"20400503080000"_s;
    open(frmScheduleEdit::Change, begun);
    combo(u"cmbRoute"_s).setListIndex(1);
    accept();
    ASSERT_EQ(screen.added.size(), 5) << messages.texts.join(u'|').toStdString();
    // 100 pieces at 5 seconds take 500 seconds, so the order ends 8 minutes and 20 seconds after
    // 08:00. The start is the planned one in 2040, not the time in 2024 at which the first order
    // began.
    EXPECT_EQ(screen.added[4].order.EstiDateTime, u"20400502080820"_s);
    EXPECT_EQ(screen.added[4].order.Started, QString());

    // It is recognised again.
    open(frmScheduleEdit::Change, screen.added[0].order);
    EXPECT_EQ(combo(u"cmbRoute"_s).text(), u"Standard"_s);
    emit hand::control<TarskButton>(form, u"cmdCancel"_s).clicked();

    // Two machines share the first step; in the area of a third alternative none works.
    database().run(
        u"INSERT INTO z9rous (Id,Id2,Step,Id_Mach,Id_Line,Workload) VALUES ('S4','R1',10,'M10','',33),"
        "('S5','R1',10,'','L9',20);"
        "UPDATE z9rous SET Workload=67 WHERE Id='S1'"_s);
    screen.added.clear();
    fillNew();
    combo(u"cmbRoute"_s).setListIndex(2);
    accept();
    QStringList targets;
    for (const PlannedOrder &one : std::as_const(screen.added))
        targets << one.order.OrderId + u' ' + QString::number(one.order.Target);
    // The 100 pieces of step 10 are split by workload, 67 and 33, into two orders with the same
    // number. The 20 of area L9 is left out because no machine could take it.
    EXPECT_EQ(targets.join(u','), u"ORD7-10 67,ORD7-10 33,ORD7-20 100,ORD7-30 100"_s);

    // The server is lost while the planner reads the question.
    screen.added.clear();
    messages.texts.clear();
    fillNew();
    combo(u"cmbRoute"_s).setListIndex(2);
    // The table disappears when the first question is shown, after the dialog has been filled. The
    // check for an empty list keeps a second message from renaming it once more, which would fail.
    VarnekLan::messageBox = [&](const QString &text, int) {
        if (messages.texts.isEmpty())
            database().run(u"RENAME TABLE z9rost TO z9away"_s);
        messages.texts << text;
        return int(VarnekLan::Yes);
    };
    accept();
    database().run(u"RENAME TABLE z9away TO z9rost"_s);
    // Even with Yes as the answer, no order may reach the plan without its steps.
    EXPECT_TRUE(screen.added.isEmpty()) << messages.texts.join(u'|').toStdString();
}

// A stored order keeps its route until the plan is applied.
TEST_F(OrderDialogTest, AnotherRouteComesWithTheChange) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    database().run(u"INSERT INTO z9rout (Id,`Desc`,Id_Prod) VALUES ('R1','Standard','P1');"
                   "INSERT INTO z9rous (Id,Id2,Step,Id_Mach) VALUES ('S1','R1',10,'M1');"
                   "INSERT INTO z9rost (Id,Id2,Step,Id_Mach) VALUES ('own','O1',7,'M1')"_s);
    // Reads the steps of all owners together. "7,10" therefore means that the stored step and a
    // copied one exist side by side, and a copy that nobody removes would show up.
    const auto steps = [] {
        return database().run(u"SELECT GROUP_CONCAT(Step ORDER BY Step) FROM z9rost"_s).trimmed();
    };
    const auto choose = [&](int route) {
        combo(u"cmbRoute"_s).setListIndex(route);
        emit combo(u"cmbRoute"_s).clicked();
    };
    PendingChanges pending;
    // Does what a planning screen does with the dialog's answer: it puts the change among the
    // pending ones. The belongings have to go along, as they lead to the copied steps.
    const auto take = [&] {
        const PlannedOrder &changed = screen.replaced.last();
        pending.changeOrder(order, changed.order, false, changed.belongings);
    };
    open(frmScheduleEdit::Change, order);
    choose(2);
    type(u"txtRef"_s, u"R]"_s); // refused after the steps were copied
    accept();
    ASSERT_TRUE(form.visible());
    EXPECT_EQ(steps(), u"7,10"_s);
    // Leaving the dialog has to remove the copied step 10 and must not touch the 7 of the order.
    emit hand::control<TarskButton>(form, u"cmdCancel"_s).clicked();
    EXPECT_EQ(steps(), u"7"_s);

    open(frmScheduleEdit::Change, order);
    choose(2);
    accept();
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    take();
    // The change is pending now, and the order still shows its old step. Discarding it takes the
    // copy away, as cancelling did before.
    EXPECT_EQ(Rost::LoadRouteSteps(u"O1"_s).value(0).Step, 7);
    pending.discard();
    EXPECT_EQ(steps(), u"7"_s);

    open(frmScheduleEdit::Change, order);
    choose(2);
    accept();
    take();
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // Applying puts the new step in the place of the old one, so 7 is gone and no second copy of
    // 10 remains.
    EXPECT_EQ(Rost::LoadRouteSteps(u"O1"_s).value(0).Step, 10);
    EXPECT_EQ(steps(), u"10"_s);

    // The plan has been applied to the database, but this variable still holds the order as it was
    // before. It has to be read again before the dialog opens with it.
    order.GetRecordById(u"O1"_s);
    open(frmScheduleEdit::Change, order); // it goes when nobody wants it any more
    choose(0);
    accept();
    // Choosing no route removes nothing yet; the step goes when the plan is applied.
    EXPECT_EQ(steps(), u"10"_s);
    take();
    ASSERT_TRUE(pending.apply()) << messages.texts.join(u'|').toStdString();
    // GROUP_CONCAT gives NULL when there are no rows, so this text means that no step is left.
    EXPECT_EQ(steps(), u"NULL"_s);
}

// What a changed order waits for is its own, also when somebody copies it.
TEST_F(OrderDialogTest, ACopyLeavesTheMaterialsOfTheOther) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    database().run(u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,QT) VALUES ('P1',1,'P2',0.0004);"
                   "INSERT INTO z9tsio (Id,Id2,IO,Id_Prod) VALUES ('waits','later',1,'PCT')"_s);
    // The order comes with materials that wait under the owner "later" for a plan to be applied.
    // The copy has to build its own from what P1 takes, which is P2, and the waiting PCT must stay
    // where it is.
    form.ShowIt({.mode = frmScheduleEdit::Copy,
                 .order = order,
                 .line = u"L1"_s,
                 .machine = u"M1"_s,
                 .planner = &screen,
                 .belongings = {.materials = u"later"_s}});
    type(u"txtOrderId"_s, u"B"_s);
    accept();
    ASSERT_EQ(screen.added.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Id_Prod FROM z9tsio WHERE Id2='later'"_s), u"PCT\n"_s);
    // Looks under the id of the new order, so materials that the copy merely shared with "later"
    // would not be found.
    EXPECT_EQ(database().run(u"SELECT Id_Prod FROM z9tsio WHERE Id2='%1'"_s.arg(screen.added[0].order.Id)),
              u"P2\n"_s);
}

// Each order has its own lot, and each product its own fields.
TEST_F(OrderDialogTest, ACopyIsMadeAsTheOther) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    database().run(
        u"INSERT INTO z9prof (Id,Id2,`Order`,Var,`Values`,FType,MaxLength,FClass,Inherits) VALUES "
        "('F1','P1',1,'COLOUR','black',4,50,0,1),('F2','P1',2,'LOT','',4,50,4,1),('F3','P1',3,'DRIED','',4,"
        "50,0,0),"
        "('F4','P2',1,'COLOUR','black',4,50,0,1);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('1','O1','F1','red'),('2','O1','F2','L7'),"
        "('3','O1','F3','today')"_s);
    // The same order is copied twice, and just the product differs.
    for (const QString &product : {u"P1"_s, u"P2"_s}) {
        open(frmScheduleEdit::Copy, order);
        type(u"txtOrderId"_s, u"B"_s);
        type(u"txtProduct"_s, product);
        accept();
    }
    ASSERT_EQ(screen.added.size(), 2) << messages.texts.join(u'|').toStdString();
    // Of the three values only the colour comes along. LOT is left behind although it has the same
    // Inherits as COLOUR, because its FClass differs; DRIED is left behind by its Inherits of 0.
    EXPECT_EQ(screen.added[0].belongings.fields, (QHash<QString, QStringList>{{u"COLOUR"_s, {u"red"_s}}}));
    // P2 has a field COLOUR too, but red belonged to the field of P1 and isn't carried over by
    // name.
    EXPECT_EQ(screen.added[1].belongings.fields, (QHash<QString, QStringList>()));
}

TEST_F(OrderDialogTest, WhoLeavesTheQuestionsForFieldsGoesOnWithTheOrder) {
    fillNew();
    // The screen turns the order down, as when somebody leaves the questions. The dialog must stay
    // open with what was typed, and without a message.
    screen.accepts = false;
    accept();
    EXPECT_TRUE(form.visible());
    EXPECT_EQ(messages.texts, QStringList());
}

// What one piece takes was set by hand. The window of inputs and outputs shows it for the new quantity, and
// what the order has stays until the plan is applied.
TEST_F(OrderDialogTest, MaterialsFollowTheQuantityWithoutBeingBuiltAnew) {
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    // 200 of P2 for the order's 100 pieces are 2 for each. P1 has no list of materials in this
    // test, so the new amounts can come from this row alone.
    database().run(u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) VALUES "
                   "('a','M120240502080000','O1',1,'P2',200)"_s);
    QString owner;
    // The window is replaced by a function that notes whose materials it was asked to show.
    // ScopedValue puts the former one back when the test ends.
    const ScopedValue shows(
        screens().showMaterials,
        std::function([&](const Screens::MaterialsRequest &request) { owner = request.owner; }));
    open(frmScheduleEdit::Change, order);
    // At 2 per piece, 300 pieces take 600 and 50 take 100. The second round starts from the result
    // of the first, so an amount that was scaled from the wrong quantity would show here.
    for (const auto &[target, materials] : {std::pair(u"300"_s, u"600"_s), {u"50"_s, u"100"_s}}) {
        type(u"txtTarget"_s, target);
        messages.answers = {VarnekLan::No};
        emit hand::control<TarskButton>(form, u"cmdIO"_s).clicked();
        EXPECT_EQ(database().run(u"SELECT Target FROM z9tsio WHERE Id2='%1'"_s.arg(owner)).trimmed(),
                  materials);
    }
    type(u"txtTarget"_s, u"400"_s);
    messages.answers = {VarnekLan::No};
    accept();
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(screen.replaced[0].belongings.materials, owner);
    // The quantity was changed to 400 after the window had last been shown. The materials are
    // handed over as they were then, together with the 50 pieces they are meant for.
    EXPECT_EQ(screen.replaced[0].belongings.materialsFor, 50);
    EXPECT_EQ(database().run(u"SELECT Target FROM z9tsio WHERE Id2='O1'"_s), u"200\n"_s);
}

// Planners aren't asked for lots, but may have written some.
TEST_F(OrderDialogTest, MaterialsThatAreBuiltAnewKeepTheirFields) {
    database().run(
        u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,QT) VALUES ('P1',1,'P2',0.0004),('P1',1,'PCT',1);"
        "INSERT INTO z9prof (Id,Id2,Var,FType,FClass,Mandat,IO) VALUES ('F1','P2','LOT',4,4,1,4),"
        "('F2','PCT','LOT',4,4,1,4),('F3','P2','NOTE',4,0,0,4);"
        "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) VALUES "
        "('a','M120240502080000','O1',1,'P2',200);"
        "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V1','a','F1','L%7'),('V2','a','F3','dry')"_s);
    QStringList asked;
    // Notes each question and would answer it with its proposal, so a question asked by mistake
    // fails the check below instead of stopping the test.
    const ScopedValue keypad(modFieldsGen::keypad,
                             modFieldsGen::FieldKeypad([&](const modFieldsGen::FieldQuestion &question) {
                                 asked << question.variable;
                                 return std::optional(QStringList(question.proposal));
                             }));
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    type(u"txtTarget"_s, u"7"_s);
    // Yes has the materials built anew, so their rows get new ids and the values of the fields
    // must be moved to them.
    messages.answers = {VarnekLan::Yes};
    accept();
    ASSERT_EQ(screen.replaced.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(asked, QStringList());
    // The lot contains "%7", which looks like a marker of QString::arg, and has to arrive
    // unchanged. PCT has no value and is filtered out. That "dry" comes before "L%7" relies on a
    // collation that ignores case.
    EXPECT_EQ(database().run(
                  u"SELECT t.Id_Prod,v.Val FROM z9tsio t JOIN z9prfi v ON v.Id2=t.Id WHERE "
                  "t.Id2='%1' AND v.Val<>'' ORDER BY v.Val"_s.arg(screen.replaced[0].belongings.materials)),
              u"P2\tdry\nP2\tL%7\n"_s);
}

// Nobody is told then that something could not be saved.
TEST_F(OrderDialogTest, TheQuestionsForMaterialsCanBeLeft) {
    database().run(u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,QT) VALUES ('P1',1,'P2',1);"
                   "INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,IO) VALUES ('F1','P2','LOT',4,1,4)"_s);
    // An empty answer means that the planner has left the question. LOT has no FClass here, unlike
    // in the test above, and so it is asked.
    const ScopedValue keypad(modFieldsGen::keypad,
                             modFieldsGen::FieldKeypad([](const auto &) { return std::nullopt; }));
    sche order = add(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft);
    order.DueDate = u"20240503080000"_s;
    order.CycleT = order.CycleQ = 1;
    open(frmScheduleEdit::Change, order);
    type(u"txtTarget"_s, u"7"_s);
    messages.answers = {VarnekLan::Yes};
    accept();
    // Leaving the question ends just the attempt to save: the dialog stays open and the plan gets
    // nothing.
    EXPECT_TRUE(form.visible() && screen.replaced.isEmpty());
    messages.answers = {VarnekLan::No}; // the old ones stay
    accept();
    EXPECT_EQ(screen.replaced.size(), 1);
    open(frmScheduleEdit::Copy, order);
    type(u"txtOrderId"_s, u"B"_s);
    accept();
    EXPECT_EQ(screen.added.size(), 1);
    // A message about a failed save would raise this count.
    EXPECT_EQ(messages.texts.size(), 3) << messages.texts.join(u'|').toStdString(); // M1 has no standard
}

} // namespace
