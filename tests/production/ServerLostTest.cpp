// The database server goes away while an operator records: what was typed counts once, when it is back.
#include "app/frmSelect.h"
#include "consumption/frmTimeCons.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "data/people/Pers.h"
#include "production/frmTimeProduct.h"
#include "production/frmTimeSheet.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

using namespace Qt::StringLiterals;

// Runs the windows against a database server of its own, which the tests kill, start again or rob
// of a table while something is typed. They look first at what stays on the screen during the
// outage, and then at what is stored when the same button is pressed again. Messages are collected
// in told and answered with Yes; the text from away() there shows that the window named the right
// reason.
class ServerLostTest : public testing::Test {
protected:
    ServerLostTest() {
        plant.open();
        plant.fillWithExamplePlant();
        plant.run(u"UPDATE z9mach SET Man=0"_s);
        useTexts();
        Pers person;
        // The person is read from the plant, so the plant must be open and filled by now. The
        // queries below find the new records by this Id.
        person.LoadById(u"SHORVAT"_s);
        SetCurrentPerson(person);
        VarnekLan::messageBox = [this](const QString &text, int) {
            told << text;
            return int(VarnekLan::Yes);
        };
    }
    ~ServerLostTest() override {
        // The handler holds a pointer to this test and writes to told, so it must not outlive the
        // fixture.
        VarnekLan::messageBox = {};
        edb().TerminateWin();
        resetProgram();
    }
    void startAgain() {
        server.start();
        plant.open(); // the main window looks for it now and then
    }
    static QString away() { return VarnekLan::GetMessageText(u"DatabaseAway"_s); }

    const LocalFolder folder;
    TestServer server;
    // The database is built on the server and therefore declared after it; members are destroyed
    // in reverse order, so it also goes first.
    ScratchDatabase plant{server};
    QStringList told;
};

TEST_F(ServerLostTest, AQuantityCountsOnce) {
    frmTimeProduct window;
    window.load();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    emit hand::control<TarskButton>(window, u"cmdEditProd"_s).clicked();
    auto &quantity = hand::control<ui::TextBox>(window, u"txtQ"_s, 0);
    quantity.setText(u"5"_s);
    auto &insert = hand::control<TarskButton>(window, u"cmdInsert"_s);

    server.kill();
    emit insert.clicked();
    EXPECT_FALSE(told.isEmpty());
    // The entry and the enabled button are all that the operator has for a second try, so a failed
    // click may clear neither.
    EXPECT_EQ(quantity.text(), u"5"_s);
    EXPECT_TRUE(insert.enabled());
    const auto &list = hand::control<ui::FlexGrid>(window, u"mshProducts"_s);
    // Row 0 is the heading, so more than one row means that records are still listed after the
    // refresh that failed.
    const int rows = list.rows();
    hand::key(window, Qt::Key_F5);
    EXPECT_EQ(told.last(), away());
    EXPECT_TRUE(rows > 1 && list.rows() == rows) << "an old list is better than none";
    EXPECT_EQ(quantity.text(), u"5"_s);
    EXPECT_FALSE(window.ShowIn(u"X1"_s, nullptr));
    EXPECT_EQ(told.last(), away()) << "nobody knows whether the record is there";

    startAgain();
    emit insert.clicked();
    // Had the first click been stored as well, or been made up for later, this would read 2 and
    // 10.
    EXPECT_EQ(plant.run(u"SELECT COUNT(*),SUM(QT) FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"1\t5\n"_s);
}

// The window was opened while nobody could tell it what the machine makes.
TEST_F(ServerLostTest, FindsTheProductAsSoonAsTheServerIsBack) {
    frmTimeProduct window;
    window.load();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    server.kill();
    window.ShowIt({.machine = u"PK01"_s, .refresh = true});
    emit hand::control<TarskButton>(window, u"cmdEditProd"_s).clicked();
    auto &quantity = hand::control<ui::TextBox>(window, u"txtQ"_s, 0);
    auto &insert = hand::control<TarskButton>(window, u"cmdInsert"_s);
    quantity.setText(u"5"_s);
    // The failed refresh may have left messages of its own; only what the click says is compared.
    told.clear();
    emit insert.clicked();
    EXPECT_EQ(told, QStringList(away()));

    startAgain();
    emit insert.clicked();
    // Nobody has typed a product: BOX100 can only come from what the window reads at the second
    // click.
    EXPECT_EQ(plant.run(u"SELECT Id_Prod,QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s), u"BOX100\t5\n"_s)
        << told.join(u'|').toStdString();
}

// The same promise for a state: CLEA is typed once and inserted with two clicks, of which only the
// second finds a server.
TEST_F(ServerLostTest, AStateCountsOnce) {
    frmTimeSheet window;
    window.load();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    emit hand::control<TarskButton>(window, u"cmdEditTU"_s).clicked();
    hand::control<ui::TextBox>(window, u"txtTimeUsageId"_s).setText(u"CLEA"_s);
    auto &insert = hand::control<TarskButton>(window, u"cmdInsert"_s);

    server.kill();
    emit insert.clicked();
    EXPECT_EQ(told, QStringList(away()));

    // Nobody knows which shift it is: what is shown stays.
    const QString shown = window.StrDateTime + window.StrDateTimeLimit;
    EXPECT_FALSE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    // One message is from the click and one from the refresh.
    EXPECT_EQ(told, QStringList({away(), away()}));
    EXPECT_EQ(window.StrDateTime + window.StrDateTimeLimit, shown);

    startAgain();
    emit insert.clicked();
    // MIN only lets the state stand beside the count without grouping; with one row it is that
    // row's state.
    EXPECT_EQ(plant.run(u"SELECT COUNT(*),MIN(Id_TU) FROM z9tstu WHERE Id_Author='SHORVAT'"_s),
              u"1\tCLEA\n"_s);
}

// The shifts are known for a while. Without its settings a machine would let everybody change old records.
TEST_F(ServerLostTest, NoPageShowsAMachineThatCannotBeRead) {
    frmTimeProduct production;
    frmTimeSheet sheet;
    frmTimeCons consumption;
    const auto showAll = [&](const QString &machine) {
        // The refresh makes the pages read again, so that they cannot answer from what they showed
        // before.
        const ShowRequest request{.machine = machine, .refresh = true};
        // Adding the results asks all three pages, where && would stop at the first refusal: 3
        // means that all were shown, 0 that none was.
        return int(production.ShowIt(request)) + int(sheet.ShowIt(request)) +
               int(consumption.ShowIt(request));
    };
    production.load();
    sheet.load();
    consumption.load();
    ASSERT_EQ(showAll(u"PK01"_s), 3);
    // The title is that of PK01. After the refusal of PK02 it must still stand on all three pages,
    // so that no page names one machine and shows another.
    const QString title = hand::control<ui::Label>(sheet, u"lblMachine"_s).caption();
    told.clear();
    // The server still answers and only the machines cannot be read, which a killed server would
    // not tell apart.
    plant.run(u"RENAME TABLE z9mach TO elsewhere"_s);
    EXPECT_EQ(showAll(u"PK02"_s), 0);
    EXPECT_EQ(told, QStringList({away(), away(), away()}));
    for (const ui::Form *page : {static_cast<ui::Form *>(&production), static_cast<ui::Form *>(&sheet),
                                 static_cast<ui::Form *>(&consumption)})
        EXPECT_EQ(hand::control<ui::Label>(*page, u"lblMachine"_s).caption(), title);
    plant.run(u"RENAME TABLE elsewhere TO z9mach"_s);
    // With the table back PK02 opens everywhere, so it was the missing table that kept the pages
    // away and not the machine itself.
    EXPECT_EQ(showAll(u"PK02"_s), 3);
}

TEST_F(ServerLostTest, AnEmptyListOfScrapIsExplained) {
    frmTimeProduct window;
    window.load();
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    plant.run(u"RENAME TABLE z9mtp2 TO elsewhere"_s);
    emit hand::control<TarskButton>(window, u"cmdIns1Scra"_s).clicked();
    EXPECT_EQ(told.last(), away());
    // The choice belongs to the program and not to this test, so it is put away before the window
    // that asked is destroyed.
    the<frmSelect>().hide();
}
