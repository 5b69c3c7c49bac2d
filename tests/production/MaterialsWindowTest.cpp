// What went into a production is recorded, corrected and deleted, and record and materials agree.
#include "core/db/runInTransaction.h"
#include "core/system/OptionState.h"
#include "data/record/Tspr.h"
#include "data/record/movementChange.h"
#include "data/record/usedMaterials.h"
#include "data/recordChanges.h"
#include "production/frmIO.h"
#include "production/frmTimeProduct.h"
#include "tests/production/ProductionTest.h"
#include "tests/support/HttpServer.h"

using namespace Qt::StringLiterals;

// Drives the materials window through its fields, buttons and keys, and after each step compares
// messages, list and database tables. The fixture logs on, loads the window and picks one
// production record whose materials the tests change; a test may adapt the request before it hands
// it to ShowIt. The object name of the caller decides whether the window shows a production, a
// plan or the relations of a product. Answers and typed replies are prepared before the press that
// asks for them. Messages gather in told, so a test has to empty it before it checks for the next
// one.
class MaterialsWindowTest : public ProductionTest {
protected:
    MaterialsWindowTest() {
        logOn(u"ADMIN"_s);
        form.load();
        // The newest record of HOUS150 on IM03. The columns come back separated by tabs, so one
        // row splits into four values.
        const QStringList found =
            rows(u"SELECT Id,MachDate,PN,Id_Prod FROM z9tspr WHERE MachDate LIKE 'IM03%' AND "
                 "Id_Prod='HOUS150' ORDER BY MachDate DESC LIMIT 1"_s)
                .split(u'\t');
        // Without such a record the split gives fewer than four values. Reading them with value()
        // then yields empty texts instead of a crash, and this line reports the cause.
        EXPECT_EQ(found.size(), 4);
        owner = found.value(0);
        caller.setObjectName(u"frmTimeProduct"_s);
        // An owner is a row of z9tspr here. Tests about plans or about relations of a product
        // replace the owner or the whole request.
        request = {.product = found.value(3),
                   .owner = owner,
                   .orderId = found.value(2),
                   .machDate = found.value(1),
                   .edit = true,
                   .returnTo = &caller};
    }
    template <typename T = TarskButton>
    T &control(const QString &name, int index = -1) const {
        // The tests address controls by their object names, so renaming one in the window breaks
        // them.
        return hand::control<T>(form, name, index);
    }
    // The signal is emitted directly and reaches its slots even if the button is disabled or
    // hidden. Whether it may be pressed has to be asked separately with enabled() or visible().
    void press(const QString &name) const { emit control(name).clicked(); }
    void enter(const QString &name, const QString &text) const { control<ui::TextBox>(name).setText(text); }

    ui::DrawGrid &list() const { return control<ui::DrawGrid>(u"grdInputs"_s); }
    // The order matters: leaving the product field makes the window load what belongs to the
    // product, which can untick the kilograms and replace the quantity. Both are therefore entered
    // afterwards. The lot is not touched, so the new material gets whatever the window offers.
    void insert(const QString &product, const QString &quantity, bool inKilograms = false) const {
        enter(u"txtProductId2"_s, product);
        emit control<ui::TextBox>(u"txtProductId2"_s).lostFocus();
        control<ui::CheckBox>(u"chkKg"_s).setValue(int(inKilograms));
        enter(u"txtQT"_s, quantity);
        press(u"cmdIns"_s);
    }
    // A record: the person is asked first.
    void remove() {
        // Refusing the question must leave the list as it was, and the question must name the
        // product. The second press has no answer prepared and goes on; its question is taken off
        // told, so that a further message would still be noticed by a caller that checks told.
        const int before = list().rows();
        answers = {VarnekLan::No};
        press(u"cmdDel"_s);
        EXPECT_EQ(list().rows(), before);
        EXPECT_TRUE(told.takeLast().contains(control<ui::TextBox>(u"txtProductId2"_s).text()));
        press(u"cmdDel"_s);
        told.removeLast();
    }
    // What the production has of a product: quantities and lots.
    QString stored(const QString &product) const {
        // Gives one "quantity lot" for each joined row, the greatest quantity first and "-" where
        // there is no lot, for example "6 -" or "7 L-2, 5 L-1". A material with two rows in z9prfi
        // appears twice, with the same quantity. Tests that add several materials give them
        // different quantities, so that the order is certain.
        return rows(u"SELECT t.QT,IFNULL(v.Val,'-') FROM z9tsio t LEFT JOIN z9prfi v ON v.Id2=t.Id WHERE "
                    "t.Id2='%1' AND t.Id_Prod='%2' ORDER BY t.QT DESC"_s.arg(owner, product))
            .replace(u'\t', u' ')
            .replace(u'\n', u", "_s);
    }
    // Messages are compared by their key, so a new wording of a text breaks no test.
    QString texts(const QString &key) const { return VarnekLan::GetMessageText(key); }

    // The request points to this form, so it has to live as long as the window may return to it.
    ui::Form caller;
    frmIO form;
    // The SQL in the tests and stored() use this one, not request.owner. A test that changes the
    // owner and reads materials afterwards must set both.
    QString owner;
    Screens::MaterialsRequest request;
};

// The command that had the focus is disabled then: the next one would be the help.
TEST_F(MaterialsWindowTest, TheListHasTheFocusWhenItsChosenRowHasGone) {
    form.ShowIt(request);
    hand::click(list(), list().cellRect(0, 5).center());
    control(u"cmdDel"_s).setFocus();
    // The material goes without the window's doing, so the window learns of it only when F5 reads
    // the list again.
    rows(u"DELETE FROM z9tsio WHERE Id2='%1'"_s.arg(owner));
    hand::key(form, Qt::Key_F5);
    EXPECT_EQ(list().rows(), 0);
    EXPECT_EQ(form.focusWidget()->objectName(), list().objectName());
}

// The steps build on each other: each one expects exactly the materials that the former ones left.
TEST_F(MaterialsWindowTest, MaterialsAreAddedChangedAndDeleted) {
    form.ShowIt(request);
    // The lot is read from the table instead of being written here, so the test does not depend on
    // its value.
    const QString lot =
        rows(u"SELECT Val FROM z9prfi JOIN z9tsio t ON t.Id=z9prfi.Id2 WHERE t.Id2='%1'"_s.arg(owner));
    ASSERT_EQ(list().rows(), 1);
    const QString first = stored(u"PA66"_s);
    EXPECT_TRUE(first.endsWith(lot)) << first.toStdString();

    // As much again, of the same lot as the selected one.
    hand::key(form, Qt::Key_Up);
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), lot);
    // No lot is typed, so the new material takes that of the selected row.
    insert(u"PA66"_s, u"5"_s);
    EXPECT_EQ(told, QStringList());
    // stored() puts the greatest quantity first, so the new one comes last only because the
    // planned quantity is greater than 5, and later greater than 7.
    EXPECT_EQ(stored(u"PA66"_s), first + u", 5 "_s + lot);
    EXPECT_EQ(list().rows(), 2);
    EXPECT_EQ(control<ui::TextBox>(u"txtProductId2"_s).text(), QString());
    hand::click(list(), list().cellRect(1, 5).center());
    EXPECT_EQ(control<ui::TextBox>(u"txtQT"_s).text(), u"5"_s);

    // With row -1 nothing is chosen, and Up then takes the last row. That is the one with the 5,
    // which the click on row 1 has just shown. Many tests choose their row this way.
    list().setRow(-1);
    hand::key(form, Qt::Key_Up);
    enter(u"txtQT"_s, u"7"_s);
    enter(u"txtF"_s, u"L-2"_s);
    press(u"cmdMod"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(stored(u"PA66"_s), first + u", 7 L-2"_s);

    hand::key(form, Qt::Key_Down); // it stands before the other one now
    remove();
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(list().rows(), 1);
    // Both counts have to be 0: no lot L-2 is left behind without its material, and no comma means
    // that there is just one PA66 again.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prfi WHERE Val='L-2'"_s).toInt() + stored(u"PA66"_s).count(u','),
              0);

    // The reply is the number of repetitions. It gives three separate materials of quantity 1, not
    // one of quantity 3.
    willType({u"3"_s});
    enter(u"txtProductId2"_s, u"IMP060"_s);
    press(u"cmdInsX"_s);
    EXPECT_EQ(stored(u"IMP060"_s), u"1 -, 1 -, 1 -"_s);
    // DISTINCT gives a single line only if every material has the same time, and that has to be
    // the time of the record and not the present one.
    EXPECT_EQ(rows(u"SELECT DISTINCT MachDate FROM z9tsio WHERE Id2='%1'"_s.arg(owner)), request.machDate);
    // One that does not exist is refused once, and ends the repetition.
    willType({u"3"_s});
    enter(u"txtProductId2"_s, u"NOTHING"_s);
    press(u"cmdInsX"_s);
    // Three repetitions were asked for again, so a repetition that went on after the first refusal
    // would leave three messages.
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told.takeLast().contains(u"NOTHING"_s));
    // A date far ahead stays in the future whenever the test runs.
    enter(u"txtDate"_s, u"01/01/2099"_s);
    insert(u"IMP060"_s, u"1"_s);
    EXPECT_EQ(told, QStringList(texts(u"FuturDateTimeNotAllowed"_s)));
}

// A lot that is typed beside "Insert" is the new record's, whether a row is chosen or not.
TEST_F(MaterialsWindowTest, ATypedLotIsThatOfTheNewMaterial) {
    form.ShowIt(request);
    // Everything after the first blank is the lot, so one that has a blank itself, such as "L-ø
    // 8", stays whole.
    const QString before = stored(u"PA66"_s), planned = before.section(u' ', 1);
    for (const bool isChosen : {true, false}) {
        list().setRow(-1);
        hand::key(form, Qt::Key_Up);
        // A click on the row that is already chosen releases it, but the fields keep their texts.
        if (!isChosen)
            hand::click(list(), list().cellRect(list().row(), 5).center());
        EXPECT_EQ(list().row() >= 0, isChosen);
        // In the second round Up takes the material that the first one added, so its lot is in the
        // field instead of the planned one.
        EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), isChosen ? planned : u"L-ø 8"_s);
        // Each quantity is smaller than the one before, from 0.0004 down to 0.0001, so stored()
        // lists the materials in the order in which they were entered.
        enter(u"txtQT"_s, isChosen ? u"0.0004"_s : u"0.0003"_s);
        enter(u"txtF"_s, u"L-ø 8"_s);
        press(u"cmdIns"_s);
    }
    list().setRow(-1);
    insert(u"PA66"_s, u"0.0002"_s); // more of the same
    // Inserting has emptied the product field, so the product is entered again to see which lot is
    // offered next.
    enter(u"txtProductId2"_s, u"PA66"_s);
    emit control<ui::TextBox>(u"txtProductId2"_s).lostFocus();
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), u"L-ø 8"_s);
    enter(u"txtF"_s, u"L-9"_s);
    enter(u"txtQT"_s, u"0.0001"_s);
    press(u"cmdIns"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(stored(u"PA66"_s), before + u", 0.0004 L-ø 8, 0.0003 L-ø 8, 0.0002 L-ø 8, 0.0001 L-9"_s);

    database().run(u"DELETE FROM z9tsio WHERE Id2='%1'"_s.arg(owner)); // they had another material until now
    form.ShowIt(request);
    enter(u"txtProductId2"_s, u"PA66"_s);
    emit control<ui::TextBox>(u"txtProductId2"_s).lostFocus();
    EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), planned) << "as it would be stored";
    enter(u"txtF"_s, u"L-10"_s);
    press(u"cmdIns"_s);
    // No quantity was typed after the window was shown again; the 1 is what it had in the field
    // itself.
    EXPECT_EQ(stored(u"PA66"_s), u"1 L-10"_s);
}

// What was said about the old material is not true of the new one.
TEST_F(MaterialsWindowTest, AnotherMaterialHasFieldsOfItsOwn) {
    database().run(u"UPDATE z9prof SET IO=4 WHERE Id='HOUS100-LOT'"_s); // also where it is used
    const QString before = stored(u"PA66"_s);
    const QString quantity = before.section(u' ', 0, 0);
    form.ShowIt(request);
    // Changes the material of the last row. The lot is typed only after the product field has been
    // left, because that empties it. Without a lot the field stays empty, and the window has to
    // ask if the product needs one.
    const auto changeTo = [&](const QString &product, const QString &lot = {}) {
        list().setRow(-1);
        hand::key(form, Qt::Key_Up);
        enter(u"txtProductId2"_s, product);
        emit control<ui::TextBox>(u"txtProductId2"_s).lostFocus();
        enter(u"txtQT"_s, quantity);
        EXPECT_EQ(control<ui::TextBox>(u"txtF"_s).text(), QString()) << "the lot was the former one's";
        if (!lot.isEmpty())
            enter(u"txtF"_s, lot);
        press(u"cmdMod"_s);
    };
    willType({}); // the question for the lot is left
    changeTo(u"HOUS100"_s);
    // A question that is left ends the whole change, so not even the product may have been
    // written.
    EXPECT_EQ(stored(u"PA66"_s), before);
    willType({u"L-7"_s});
    changeTo(u"HOUS100"_s);
    // This is one material with two fields: the join repeats its quantity for "black" and for the
    // lot that was typed.
    EXPECT_EQ(stored(u"HOUS100"_s), u"%1 black, %1 L-7"_s.arg(quantity));
    hand::key(form, Qt::Key_Up);
    insert(u"PA66"_s, u"0.0004"_s); // nobody is asked for this one
    EXPECT_EQ(stored(u"PA66"_s), u"0.0004 "_s + before.section(u' ', 1));
    // The added PA66 has to go, so that the last row is the changed material again and stored()
    // finds only what comes next.
    database().run(u"DELETE FROM z9tsio WHERE Id_Prod='PA66' AND Id2='%1'"_s.arg(owner));
    form.ShowIt(request);
    changeTo(u"PA66"_s, u"L-ø 8"_s);
    EXPECT_EQ(stored(u"PA66"_s), quantity + u" L-ø 8"_s);
    changeTo(u"IMP060"_s);
    EXPECT_EQ(stored(u"IMP060"_s), quantity + u" -"_s);
    EXPECT_EQ(told, QStringList());
}

// Two people look at the same materials.
TEST_F(MaterialsWindowTest, WhatSomebodyElseHasCorrectedStays) {
    form.ShowIt(request);
    Tspr before;
    ASSERT_TRUE(record::loadById(owner, before));
    Tspr after = before;
    after.Qt *= 2;
    // The window still shows what it read before this change, as the window of a second person
    // would.
    ASSERT_TRUE(runInTransaction([&] { return modIO::CorrectMaterials(before, after); }));
    const QString corrected = stored(u"PA66"_s);
    // Only the reference is typed. The quantity in the window is out of date and must not be
    // written with it.
    const auto writeReference = [this] {
        list().setRow(-1);
        hand::key(form, Qt::Key_Up);
        enter(u"txtRef"_s, u"R-1"_s);
        press(u"cmdMod"_s);
    };
    writeReference();
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"ChangedElsewhere"_s)));
    // The refusal has brought the window up to date, so the same entry is accepted the second
    // time.
    writeReference();
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(stored(u"PA66"_s), corrected);

    // What is typed stays while somebody else changes the rest.
    hand::key(form, Qt::Key_Up);
    enter(u"txtQT"_s, u"0.0004"_s);
    hand::key(form, Qt::Key_F5);
    // Modified gets a value that the window cannot have read, so its copy of the material is
    // recognisably old.
    database().run(u"UPDATE z9tsio SET Ref='R-2',Modified='20990101000000' WHERE Id2='%1'"_s.arg(owner));
    press(u"cmdMod"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"ChangedElsewhere"_s)));
    press(u"cmdMod"_s);
    // The second press writes the typed quantity alone. The reference is the other person's R-2,
    // although the window had shown R-1.
    EXPECT_EQ(rows(u"SELECT QT,Ref FROM z9tsio WHERE Id2='%1'"_s.arg(owner)), u"0.0004\tR-2"_s);

    // Both have answered their questions, and both delete it.
    database().run(u"UPDATE z9prod SET `Group`=1 WHERE Id='%1'"_s.arg(request.product));
    const tsio made{.Id = u"OUT"_s, .MachDate = request.machDate, .Id2 = owner, .IO = 2, .Qt = 4};
    ASSERT_TRUE(record::sendNew(made));
    const auto ofOrder = [this] {
        return rows(u"SELECT QT FROM z9sche WHERE OrderId='%1'"_s.arg(request.orderId)).toDouble();
    };
    // This is read after the result was added. Of the two deletions only one may take its 4 off
    // the order; if both counted, 8 would be gone.
    const double all = ofOrder();
    const modIO::MovementChange how{.orderId = request.orderId, .countsForOrder = true};
    EXPECT_EQ(modIO::DeleteMovement(made, how), modIO::DeletedMovement::Deleted);
    EXPECT_EQ(modIO::DeleteMovement(made, how), modIO::DeletedMovement::Failed);
    EXPECT_EQ(ofOrder(), all - 4);
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"ChangedElsewhere"_s)));

    // With the record gone, a new material would belong to nothing, so it has to be refused and
    // must leave no row.
    database().run(u"DELETE FROM z9tspr WHERE Id='%1'"_s.arg(owner));
    insert(u"IMP060"_s, u"1"_s);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_EQ(stored(u"IMP060"_s), QString());
}

// The first press is refused because of the other person's change, but the chosen product and the
// 7 stay in the fields, so that a second press is enough.
TEST_F(MaterialsWindowTest, AnotherMaterialKeepsItsQuantityWhileSomebodyElseCorrects) {
    form.ShowIt(request);
    hand::key(form, Qt::Key_Up);
    enter(u"txtProductId2"_s, u"IMP060"_s);
    emit control<ui::TextBox>(u"txtProductId2"_s).lostFocus();
    enter(u"txtQT"_s, u"7"_s);
    database().run(u"UPDATE z9tsio SET Ref='R-2',Modified='20990101000000' WHERE Id2='%1'"_s.arg(owner));
    press(u"cmdMod"_s);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    press(u"cmdMod"_s);
    EXPECT_EQ(stored(u"IMP060"_s), u"7 -"_s);
}

// The ERP system takes its time, and gives up what it heard in vain.
TEST_F(MaterialsWindowTest, WhatIsCorrectedWhileTheErpSystemIsAskedStays) {
    // The handler runs while the window waits for its answer. This is how a change gets in between
    // the question to the ERP system and the writing of the row.
    HttpServer server([&](const QByteArray &request) {
        if (request.contains("op=SyncProductionPerformance"))
            database().run(
                u"UPDATE z9tsio SET QT=9,Id_Sync='S0',Modified='20990101000000' WHERE Id2='%1'"_s.arg(owner));
        // An answer that begins with [0] accepts and gives the number that is stored as Id_Sync;
        // one that begins with [1] refuses.
        return HttpServer::answer(200, "OK", "[0]S1");
    });
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = server.address();
    form.ShowIt(request);
    hand::key(form, Qt::Key_Up);
    enter(u"txtQT"_s, u"7"_s);
    press(u"cmdMod"_s);
    EXPECT_EQ(told, QStringList(texts(u"ChangedElsewhere"_s)));
    EXPECT_TRUE(stored(u"PA66"_s).startsWith(u"9 "_s)) << stored(u"PA66"_s).toStdString();
    // GROUP_CONCAT joins all entries into one text, so a lone "0" also proves that there is just
    // one entry.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(State ORDER BY State) FROM z9erpl WHERE Link LIKE 'TSIO%'"_s),
              u"0"_s); // it has heard of the 9 at once
}

// A power cut may come at any moment of that.
TEST_F(MaterialsWindowTest, AMaterialKeepsItsQuantityWhileTheErpSystemIsAskedAndRefuses) {
    const QString before = stored(u"PA66"_s);
    QStringList meanwhile;
    HttpServer server([&](const QByteArray &request) {
        // The table is read at each request, which shows what would be left if everything stopped
        // at that moment.
        meanwhile << stored(u"PA66"_s);
        // Only the new quantity is refused. The "&" ends the number, so that 70 is not taken for
        // 7.
        return HttpServer::answer(200, "OK", request.contains("qt=7&") ? "[1]closed" : "[0]S2");
    });
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = server.address();
    // The ERP system already knows this material, so the old report has to be taken back before
    // the new quantity is sent.
    database().run(u"UPDATE z9tsio SET Id_Sync='S1' WHERE Id2='%1'"_s.arg(owner));
    form.ShowIt(request);
    hand::key(form, Qt::Key_Up);
    enter(u"txtQT"_s, u"7"_s);
    press(u"cmdMod"_s);
    EXPECT_EQ(meanwhile, QStringList({before, before, before})) << "taken back, refused, told again";
    EXPECT_EQ(stored(u"PA66"_s), before);
    EXPECT_TRUE(server.requests().last().contains("qt=" + before.section(u' ', 0, 0).toUtf8() + '&'))
        << server.requests().last().toStdString();
    // The old quantity was reported anew, so the number from the last answer replaces S1.
    EXPECT_EQ(rows(u"SELECT Id_Sync FROM z9tsio WHERE Id2='%1'"_s.arg(owner)), u"S2"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(State) FROM z9erpl WHERE Link LIKE 'TSIO%'"_s), u"0"_s);
}

// The same correction as for a production, but the materials belong to a row of z9sche, which is
// only planned: it is stored without a single request.
TEST_F(MaterialsWindowTest, TheErpSystemHearsOfNoPlans) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(200, "OK", "[0]S1"); });
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = server.address();
    caller.setObjectName(u"frmScheduleEdit"_s);
    // Both owners change together, because stored() looks for materials by the one of the fixture.
    request.owner = owner = rows(u"SELECT Id FROM z9sche WHERE OrderId='%1'"_s.arg(request.orderId));
    form.ShowIt(request);
    hand::key(form, Qt::Key_Up);
    enter(u"txtQT"_s, u"7"_s);
    press(u"cmdMod"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_TRUE(stored(u"PA66"_s).startsWith(u"7 "_s)) << stored(u"PA66"_s).toStdString();
    EXPECT_TRUE(server.requests().isEmpty());
}

// The answer is captured by reference, so each step can let the same server accept or refuse
// before the next press.
TEST_F(MaterialsWindowTest, TheErpSystemAndTheRecordsAgree) {
    QByteArray answer = "[0]S1";
    HttpServer server([&](const QByteArray &) { return HttpServer::answer(200, "OK", answer); });
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = server.address();
    // The constraint lets the database refuse a quantity that the ERP system has already accepted,
    // which is the case in which a report must be taken back.
    database().run(u"ALTER TABLE z9tsio ADD CONSTRAINT few CHECK (QT<1000)"_s);
    form.ShowIt(request);
    insert(u"IMP060"_s, u"0.2"_s, true);
    EXPECT_EQ(told, QStringList());
    // 0.2 kg become 4 pieces, as one weighs 0.05 kg. The list shows both, and the request names
    // the unit.
    EXPECT_EQ(stored(u"IMP060"_s), u"4 -"_s);
    ASSERT_EQ(server.requests().size(), 1);
    EXPECT_TRUE(server.requests()[0].contains("kg")) << server.requests()[0].toStdString();
    EXPECT_EQ(list().cellText(1, 1) + u' ' + list().cellText(1, 2), u"4 0.2"_s);

    answer = "[1]not today";
    insert(u"IMP060"_s, u"3"_s);
    EXPECT_EQ(stored(u"IMP060"_s), u"4 -"_s);
    EXPECT_EQ(list().rows(), 2);

    // What can't be stored is taken back there.
    answer = "[0]S2";
    // The ERP system accepts the 2000 and the constraint refuses it, so the last request has to be
    // the cancellation.
    insert(u"IMP060"_s, u"2000"_s);
    EXPECT_EQ(stored(u"IMP060"_s), u"4 -"_s);
    EXPECT_EQ(list().rows(), 2);
    EXPECT_TRUE(server.requests().last().contains("CancelProductionPerformance"))
        << server.requests().last().toStdString();
    EXPECT_EQ(told.size(), 1);

    // A change that is refused leaves both as they were.
    answer = "[1]not today";
    list().setRow(-1);
    hand::key(form, Qt::Key_Up);
    enter(u"txtQT"_s, u"6"_s);
    press(u"cmdMod"_s);
    EXPECT_EQ(stored(u"IMP060"_s), u"4 -"_s);
    answer = "[0]S3";
    // Nothing is typed again: the 6 has outlived the refusal, and now it is stored with the new
    // number S3.
    press(u"cmdMod"_s);
    EXPECT_EQ(stored(u"IMP060"_s), u"6 -"_s);
    EXPECT_EQ(rows(u"SELECT Id_Sync FROM z9tsio WHERE Id2='%1' AND Id_Prod='IMP060'"_s.arg(owner)), u"S3"_s);

    // While the system is closed, what it knows stays.
    program().link.ERPBlock = true;
    program().link.ERPBlockDateTime = u"20240101000000"_s;
    list().setRow(-1);
    hand::key(form, Qt::Key_Up);
    remove();
    // The deletion cannot be reported now, so the material stays although the question was
    // answered.
    EXPECT_EQ(stored(u"IMP060"_s), u"6 -"_s);
}

// What a product of groups has made stays as a record, of which the ERP system has nothing any more.
TEST_F(MaterialsWindowTest, AnEmptiedResultForgetsItsReport) {
    HttpServer server([](const QByteArray &) { return HttpServer::answer(200, "OK", "[0]S1"); });
    program().options->ERPMessages = 0xFF;
    program().link.Integration = 1;
    program().link.IntegrationURL = server.address();
    // Only the product of this record gets the 1; the others are set to 0, so they cannot
    // influence the result.
    database().run(u"UPDATE z9prod SET `Group`=IF(Id='%1',1,0)"_s.arg(request.product));
    database().run(u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT,QTPrev,Id_Sync) VALUES "
                   "('OUT1','%1','%2',2,'PA66',1,1,'S9')"_s.arg(request.machDate, owner));
    const auto made = [this] {
        return rows(u"SELECT QT FROM z9sche WHERE OrderId='%1'"_s.arg(request.orderId)).toDouble();
    };
    form.ShowIt(request);
    emit control<ui::Label>(u"lblOutputs"_s).clicked();
    hand::key(form, Qt::Key_Up);
    remove();
    EXPECT_EQ(told, QStringList());
    // One request is enough: the report S9 is taken back, and no empty one is sent in its place.
    EXPECT_EQ(server.requests().size(), 1);
    // What is added and deleted again leaves the order as it was.
    const double before = made();
    insert(u"PA66"_s, u"4"_s);
    EXPECT_EQ(made(), before + 4);
    control<ui::DrawGrid>(u"grdOutputs"_s).setRow(-1);
    hand::key(form, Qt::Key_Up);
    remove();
    EXPECT_EQ(made(), before);
    // The row is still there with both quantities at 0. CONCAT would give NULL if one part were
    // NULL, so Id_Sync has to be an empty text.
    EXPECT_EQ(rows(u"SELECT CONCAT(QT,'/',QTPrev,'/',Id_Sync) FROM z9tsio WHERE Id='OUT1'"_s), u"0/0/"_s);
}

// Relations of a product are collected in the window, and the tables change only with "Accept".
// Until then both the old list and the fields of a deleted relation must still be there.
TEST_F(MaterialsWindowTest, RelationsAreStoredTogether) {
    const auto relations = [] {
        return rows(
            u"SELECT GROUP_CONCAT(Id_Prod2 ORDER BY Id_Prod2) FROM z9prpr WHERE Id_Prod1='PUMP100'"_s);
    };
    caller.setObjectName(u"frmConfProducts"_s);
    // The key of these fields is made of the product, the kind and the material, here PUMP100, 1
    // and ROTOR60. They belong to the relation and have to go with it.
    database().run(u"INSERT INTO z9prof (Id,Id2) VALUES ('F1','PUMP100-1-ROTOR60')"_s);
    // Nobody edits this quantity, so it shows whether storing the list rounds small values.
    database().run(u"UPDATE z9prpr SET Qt=0.0004 WHERE Id_Prod1='PUMP100' AND Id_Prod2='HOUS100'"_s);
    request = {.product = u"PUMP100"_s, .edit = true, .returnTo = &caller};
    form.ShowIt(request);
    insert(u"HOUS100"_s, u"1"_s);
    EXPECT_EQ(std::exchange(told, {}).size(), 1); // it is there already
    insert(u"PA66"_s, u"0.1"_s);
    answers = {VarnekLan::No}; // what was changed is not dropped unasked
    hand::key(form, Qt::Key_F5);
    EXPECT_EQ(list().rows(), 3);
    // Setting the row alone does not tell the window, so the click is emitted as well. Up and Down
    // then leave the row and come back to it.
    list().setRow(1);
    emit list().clicked();
    hand::key(form, Qt::Key_Up);
    hand::key(form, Qt::Key_Down);
    EXPECT_EQ(control<ui::TextBox>(u"txtProductId2"_s).text(), u"ROTOR60"_s);
    press(u"cmdDel"_s);
    EXPECT_EQ(relations(), u"HOUS100,ROTOR60"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id='F1'"_s), u"1"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(relations(), u"HOUS100,PA66"_s);
    EXPECT_EQ(rows(u"SELECT Qt FROM z9prpr WHERE Id_Prod1='PUMP100' AND Id_Prod2='HOUS100'"_s), u"0.0004"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id='F1'"_s), u"0"_s);
    EXPECT_FALSE(form.visible());
}

// A list that could not be read is never written back.
TEST_F(MaterialsWindowTest, UnreadRelationsStay) {
    caller.setObjectName(u"frmConfProducts"_s);
    request = {.product = u"PUMP100"_s, .edit = true, .returnTo = &caller};
    database().run(u"RENAME TABLE z9prpr TO away"_s);
    form.ShowIt(request);
    // The table is back before "Accept" is pressed. Writing would succeed now, so only the window
    // itself can keep the empty list from replacing the two relations.
    database().run(u"RENAME TABLE away TO z9prpr"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"DatabaseAway"_s)));
    EXPECT_FALSE(control(u"cmdIns"_s).enabled());
    press(u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prpr WHERE Id_Prod1='PUMP100'"_s), u"2"_s);
}

// Who sees only one of the pages changes nothing of the other.
TEST_F(MaterialsWindowTest, RelationsOutOfSightStay) {
    // The mask names the rights that are withheld, not those that are given. The shift needs 1LL
    // because bit 36 does not fit into a 32-bit int.
    constexpr qint64 seesOutputs = 1LL << 36;
    const auto relations = [] {
        return rows(u"SELECT GROUP_CONCAT(IO,Id_Prod2 ORDER BY IO,Id_Prod2) FROM z9prpr WHERE "
                    "Id_Prod1='PUMP100'"_s);
    };
    // A relation of kind 2 stands on the page that this person does not see. Storing the other
    // page must not delete it.
    database().run(u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,QT) VALUES ('PUMP100',2,'PA66',1)"_s);
    database().run(u"INSERT INTO z9prof (Id,Id2) VALUES ('F1','PUMP100-1-ROTOR60')"_s);
    caller.setObjectName(u"frmConfProducts"_s);
    request = {.product = u"PUMP100"_s, .edit = true, .returnTo = &caller};
    logOn(u"ADMIN"_s, seesOutputs);
    form.ShowIt(request);
    hand::key(form, Qt::Key_Up);
    ASSERT_EQ(control<ui::TextBox>(u"txtProductId2"_s).text(), u"ROTOR60"_s);
    press(u"cmdDel"_s);
    // The deletion was only in the window, so reading again brings ROTOR60 back. "Accept" must
    // have forgotten it too, or the fields F1 would go.
    hand::key(form, Qt::Key_F5); // lists it again, and it keeps its fields
    insert(u"IMP060"_s, u"1"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(relations(), u"1HOUS100,1IMP060,1ROTOR60,2PA66"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id='F1'"_s), u"1"_s);
}

TEST_F(MaterialsWindowTest, EachPageHasItsOwnRights) {
    constexpr qint64 changesOutputs = 1LL << 38;
    // The outputs need a row that can be chosen. Otherwise the commands could be disabled for want
    // of a row and not for want of the right.
    database().run(
        u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT) VALUES ('OUT1','%1','%2',2,'PA66',1)"_s.arg(
            request.machDate, owner));
    logOn(u"ADMIN"_s, changesOutputs);
    form.ShowIt(request);
    // The last value is negated, so true means for all four that a change is possible.
    const auto mayChange = [&] {
        return QList<bool>{control(u"cmdIns"_s).enabled(), control(u"cmdMod"_s).enabled(),
                           control(u"cmdDel"_s).enabled(), !control<ui::TextBox>(u"txtQT"_s).locked()};
    };
    emit control<ui::Label>(u"lblOutputs"_s).clicked();
    hand::key(form, Qt::Key_Up);
    EXPECT_EQ(mayChange(), QList<bool>({false, false, false, false}));
    emit control<ui::Label>(u"lblInputs"_s).clicked();
    hand::key(form, Qt::Key_Up);
    EXPECT_EQ(mayChange(), QList<bool>({true, true, true, true}));
    emit control<ui::Label>(u"lblOutputs"_s).clicked(); // its row is still selected
    // No key was pressed since the page was changed, so changing it has to check the rights anew.
    EXPECT_EQ(mayChange(), QList<bool>({false, false, false, false}));
}

// The owner is the plan of the order. The window shows first what was planned, then what each
// record used, and at last the sum of it.
TEST_F(MaterialsWindowTest, AnOrderShowsWhatAllItsRecordsUsed) {
    caller.setObjectName(u"frmViewSchedule"_s);
    request.owner = rows(u"SELECT Id FROM z9sche WHERE OrderId='%1'"_s.arg(request.orderId));
    request.edit = false;
    form.ShowIt(request);
    EXPECT_FALSE(control(u"cmdIns"_s).visible());
    EXPECT_EQ(list().rows(), 1); // what was planned
    control<ui::CheckBox>(u"chkResults"_s).setValue(ui::CheckTicked);
    const int records = list().rows();
    EXPECT_GT(records, 1);
    request.machDate.replace(u"IM03"_s, u"IM04"_s); // it goes on there
    form.ShowIt(request);
    // The order decides which records are listed, not the machine in the request, so the number of
    // rows stays the same.
    EXPECT_EQ(list().rows(), records);
    control<ui::CheckBox>(u"chkGroup"_s).setValue(ui::CheckTicked);
    // All records used the same material, so grouping leaves one row with the total.
    ASSERT_EQ(list().rows(), 1);
    const double used =
        rows(u"SELECT ROUND(SUM(t.QT),3) FROM z9tsio t JOIN z9tspr p ON p.Id=t.Id2 WHERE p.PN='%1'"_s.arg(
                 request.orderId))
            .toDouble();
    EXPECT_NEAR(list().cellText(0, 1).toDouble(), used, 0.01);

    // The next caller finds neither, the viewer both again.
    caller.setObjectName(u"frmTimeProduct"_s);
    form.ShowIt(request);
    EXPECT_FALSE(control<ui::CheckBox>(u"chkGroup"_s).isTicked());
    caller.setObjectName(u"frmViewSchedule"_s);
    form.ShowIt(request);
    EXPECT_TRUE(control<ui::CheckBox>(u"chkGroup"_s).isTicked());
}

TEST_F(MaterialsWindowTest, ARunningOrderGoesOnWithAnotherMaterial) {
    database().run(u"DELETE FROM z9prfi"_s); // its lot is asked for
    request.changeReference = true;
    form.ShowIt(request);
    hand::key(form, Qt::Key_Up);
    ASSERT_TRUE(control(u"cmdRefPut"_s).enabled());
    const QString status =
        u"UPDATE z9scst SET Status=%1 WHERE Status=%2 AND Id2=(SELECT Id FROM z9sche WHERE "
        "OrderId='%3')"_s;
    // This sets status 2 to 5, and the next use of the text sets it back. While no state of the
    // order has status 2, the change is refused with a message.
    database().run(status.arg(5).arg(2).arg(request.orderId)); // it has ended meanwhile
    press(u"cmdRefPut"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(texts(u"NeedCurrentOrderOnMach"_s)));
    database().run(status.arg(2).arg(5).arg(request.orderId));
    willType({u"HOUS100"_s});
    press(u"cmdRefPut"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_TRUE(form.visible());
    EXPECT_FALSE(the<frmTimeProduct>().visible());

    enter(u"txtProductId2"_s, u"HOUS100"_s);
    emit control<ui::TextBox>(u"txtProductId2"_s).lostFocus();
    // The replies are taken in order, so the material stands first and its lot after it.
    willType({u"HOUS100"_s, u"L-9"_s, u"L-9"_s, u"L-9"_s});
    press(u"cmdRefPut"_s);
    EXPECT_EQ(told, QStringList());
    // The machine makes the same for the same order, from now on with the other material.
    EXPECT_EQ(rows(u"SELECT p.PN,p.Id_Prod,p.QT,t.Id_Prod FROM z9tspr p JOIN z9tsio t ON t.Id2=p.Id WHERE "
                   "p.Id_Author='ADMIN'"_s),
              request.orderId + u"\tHOUS150\t0\tHOUS100"_s);
    press(u"cmdAccept"_s);
    EXPECT_EQ(told, QStringList()) << "all of it is stored";
    EXPECT_FALSE(form.visible());
}

// The first round changes PA66 to HOUS100 with kilograms ticked. The second starts from that
// result and goes back to PA66 in pieces.
TEST_F(MaterialsWindowTest, TheChosenRowKeepsItsQuantityWithAnotherMaterial) {
    database().run(
        u"UPDATE z9prod SET Weight=0.4 WHERE Id='PA66';UPDATE z9tsio SET QT=92 WHERE Id2='%1'"_s.arg(owner));
    for (const bool inKilograms : {true, false}) {
        form.ShowIt(request);
        hand::key(form, Qt::Key_Up);
        control<ui::CheckBox>(u"chkKg"_s).setValue(int(inKilograms));
        // 92 pieces of 0.4 kg are 36.8 kg.
        EXPECT_EQ(control<ui::TextBox>(u"txtQT"_s).text(), inKilograms ? u"36.8"_s : u"92"_s);
        const QString other = inKilograms ? u"HOUS100"_s : u"PA66"_s;
        enter(u"txtProductId2"_s, other);
        emit control<ui::TextBox>(u"txtProductId2"_s).lostFocus();
        // Another material has another weight, so the window goes back to pieces. Otherwise 36.8
        // could be taken for a number of pieces, or be converted with the wrong weight.
        EXPECT_FALSE(control<ui::CheckBox>(u"chkKg"_s).isTicked());
        EXPECT_EQ(control<ui::TextBox>(u"txtQT"_s).text(), u"92"_s);
        willType({u"L-9"_s});
        press(u"cmdMod"_s);
        EXPECT_EQ(told, QStringList());
        EXPECT_EQ(stored(other).section(u' ', 0, 0), u"92"_s);
    }
}
