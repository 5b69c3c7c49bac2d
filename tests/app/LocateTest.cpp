/*
 * Searches production and machine states through the window that finds records and compares the
 * rows in its grids with counts taken straight from the tables. ShowIt hands over machine, period
 * and return form, a view is chosen by its name, and cmdSearch fills the two grids, whose selected
 * row then leads to editing. Live tables and their _h history tables are both searched. The
 * user-defined fields in modFields and the handlers in screens() are shared beyond the window, so
 * what one step sets there affects the next.
 */
#include "app/frmLocate.h"
#include "app/screens.h"
#include "data/realTime.h"
#include "production/RecordingWindow.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

namespace {

class LocateTest : public ProgramTest {
protected:
    LocateTest() {
        database().fillWithExamplePlant();
        EXPECT_TRUE(openCompany());
        Pers person;
        person.LoadById(u"ADMIN"_s);
        SetCurrentPerson(person);
        program().device.Resize = 5;
        caller.showModeless();
        window.load();
        // The last whole one: after midnight the new day has hardly any records.
        lastDay = database()
                      .run(u"SELECT DATE_FORMAT(LEFT(MAX(RIGHT(MachDate,14)),8)-INTERVAL 1 DAY,'%Y%m%d') "
                           "FROM z9tspr"_s)
                      .trimmed();
    }
    // The handlers in screens() may refer to variables of a test that has ended, as showRegister
    // does with asked below.
    ~LocateTest() override { screens() = {}; }

    template <typename T = ui::FlexGrid>
    T &control(const char *name) {
        return hand::control<T>(window, QString::fromLatin1(name));
    }
    void press(const char *name) { emit control<TarskButton>(name).clicked(); }
    // The first row of a grid is its header, so an empty result counts 0.
    int count(const char *grid) { return control(grid).rows() - 1; }
    void open(const QString &machine, const QString &order = {}) {
        window.ShowIt({.machine = machine,
                       .from = lastDay + u"000000"_s,
                       .to = lastDay + u"235900"_s,
                       .returnTo = &caller},
                      order);
    }
    void showView(const QString &name) { control<ui::ComboBox>("cmbGrdType").setText(name); }
    // One arg call fills in the three values together, so a % inside the condition, as in 'IM03%',
    // is not taken for a placeholder.
    int stored(const QString &table, const QString &condition) {
        return database()
            .run(u"SELECT COUNT(*) FROM z9%1 WHERE MachDate LIKE '%%%2%' AND %3"_s.arg(table, lastDay,
                                                                                       condition))
            .trimmed()
            .toInt();
    }

    ui::Form caller{u"frmCaller"_s};
    frmLocate window;
    ShownMessages messages;
    // A day as yyyymmdd. MachDate is the machine followed by a 14-digit stamp: from
    // IM0320240506090000 the last 14 digits give the day 20240506, and the day before it is taken.
    QString lastDay;
};

} // namespace

TEST_F(LocateTest, FindsWhatOneMachineOrAllMachinesDid) {
    open(u"IM03"_s);
    EXPECT_FALSE(caller.visible());
    EXPECT_TRUE(control<ui::PictureBox>("picPath").visible());
    showView(u"Data"_s);
    press("cmdSearch");
    const int production = stored(u"tspr"_s, u"MachDate LIKE 'IM03%'"_s);
    const int states = 1 + stored(u"tstu"_s, u"MachDate LIKE 'IM03%'"_s); // with what went on at midnight
    ASSERT_GT(production, 0);
    EXPECT_EQ(count("mshProducts"), production);
    EXPECT_EQ(count("mshTimeUsages"), states);
    EXPECT_EQ(control<ui::Label>("lblStatus").caption(), u"Records: %1, %2"_s.arg(production).arg(states));

    // Index 0 stands for all machines. Each of them adds the one state that was going on at
    // midnight, hence the number of machines on top of the states begun that day.
    control<ui::ComboBox>("cmbMachine").setListIndex(0);
    press("cmdSearch");
    EXPECT_EQ(count("mshProducts"), stored(u"tspr"_s, u"1"_s));
    EXPECT_EQ(count("mshTimeUsages"),
              stored(u"tstu"_s, u"1"_s) + database().run(u"SELECT COUNT(*) FROM z9mach"_s).toInt());
    control<ui::CheckBox>("chkOpened").setValue(ui::CheckTicked);
    press("cmdSearch");
    EXPECT_EQ(count("mshTimeUsages"), stored(u"tstu"_s, u"Secs=0"_s));
    // IM04 keeps one state, begun at noon the day before and without an end. stored does not count
    // it, as its stamp lies outside the day; hence the 1.
    database().run(u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM04%'"_s);
    database().run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('SINCE',CONCAT('IM04',DATE_FORMAT('%1'-"
                   "INTERVAL 1 DAY,'%Y%m%d120000')),'FAI')"_s.arg(lastDay));
    press("cmdSearch");
    EXPECT_EQ(count("mshTimeUsages"), stored(u"tstu"_s, u"Secs=0"_s) + 1) << "has begun before, and goes on";

    // Who opens it for an order sees its production on those machines at once.
    const QString order = database()
                              .run(u"SELECT PN FROM z9tspr WHERE MachDate LIKE 'IM03%' AND PN<>'' ORDER BY "
                                   "MachDate DESC LIMIT 1"_s)
                              .trimmed();
    // The machines stand before the hyphen, separated by commas; what follows is no part of the
    // search.
    open(u"IM03,IM04-Moulder"_s, order);
    EXPECT_FALSE(control("mshTimeUsages").visible());
    EXPECT_EQ(count("mshProducts"),
              stored(u"tspr"_s,
                     u"(MachDate LIKE 'IM03%' OR MachDate LIKE 'IM04%') AND LOCATE('%1',PN)>0"_s.arg(order)));
    press("cmdClose");
    EXPECT_TRUE(caller.visible());
    // With refresh the rows are there without cmdSearch, and the order of the last opening no
    // longer narrows them: the count is that of IM03 again.
    window.ShowIt({.machine = u"IM03"_s,
                   .from = lastDay + u"000000"_s,
                   .to = lastDay + u"235900"_s,
                   .refresh = true,
                   .returnTo = &caller});
    EXPECT_EQ(count("mshProducts"), production);
    EXPECT_TRUE(messages.texts.isEmpty());

    // The next person reads another language.
    useTexts(u"de"_s);
    open(u"IM03"_s);
    showView(u"Produktion"_s);
    EXPECT_EQ(control("mshProducts").cellText(0, 1), u"Maschine"_s);
}

TEST_F(LocateTest, NarrowsDownByUserDefinedFields) {
    const QString record = database()
                               .run(u"SELECT Id FROM z9tspr WHERE MachDate LIKE 'IM03%1%' ORDER BY MachDate "
                                    "LIMIT 1"_s.arg(lastDay))
                               .trimmed();
    const QString variable =
        database().run(u"SELECT Var FROM z9prof WHERE IO=0 ORDER BY Id LIMIT 1"_s).trimmed();
    database().run(
        u"DELETE FROM z9prfi;INSERT INTO z9prfi (Id,Id2,Id_Field,Val) SELECT 'V1','%1',Id,'lot 50%_A' FROM "
        "z9prof WHERE Var='%2' AND IO=0 LIMIT 1"_s.arg(record, variable));
    open(u"IM03"_s);
    showView(u"Data"_s);
    const auto search = [&](const QString &text) {
        // The fields are global, so each search first empties the others and leaves one text to
        // search for.
        for (Field &field : modFields::fields())
            field.ValueTexts = field.Var == variable ? QStringList(text) : QStringList();
        press("cmdSearch");
        return count("mshProducts");
    };
    EXPECT_EQ(search(u"50%_a"_s), 1);
    EXPECT_GT(count("mshTimeUsages"), 0); // of its shift
    EXPECT_LT(count("mshTimeUsages"), stored(u"tstu"_s, u"MachDate LIKE 'IM03%'"_s));
    // The text is taken literally: as a pattern for LIKE, 5%0 would match the 50 in lot 50%_A.
    EXPECT_EQ(search(u"5%0"_s), 0);
    EXPECT_EQ(count("mshTimeUsages"), 0);

    // Whoever comes by a link may be offered other machines only.
    Pers assembler;
    assembler.LoadById(u"DCLARK"_s);
    SetCurrentPerson(assembler);
    // The second opening finds the window as the first left it and must come to the same result.
    for (int time = 0; time < 2; ++time) {
        open(u"IM03"_s, u"45"_s);
        EXPECT_EQ(control<ui::ComboBox>("cmbMachine").listIndex(), -1);
        EXPECT_TRUE(control<ui::TextBox>("txtF").visible()) << time;
    }
}

TEST_F(LocateTest, WhatHasGoneToHistoryIsFoundToo) {
    database().run(
        u"INSERT INTO z9tspr_h (Id,MachDate,Id_Prod,QT) VALUES ('A','IM0320240506090000','HOUS150',7),"
        "('B','IM0320240506080000','HOUS150',5);"
        "INSERT INTO z9tstu_h (Id,MachDate,Id_TU,EndTime,Secs) VALUES "
        "('S','IM0320240506080000','PRO','20240506090000',3600);"
        "INSERT INTO z9prfi_h (Id,Id2,Id_Field,Val) VALUES ('V','A','HOUS150-LOT','Ø 0.0004')"_s);
    window.ShowIt(
        {.machine = u"IM03"_s, .from = u"20240506000000"_s, .to = u"20240506235900"_s, .returnTo = &caller});
    showView(u"Data"_s);
    press("cmdSearch");
    EXPECT_EQ(count("mshTimeUsages"), 1);
    ASSERT_EQ(count("mshProducts"), 2);
    // Column 18 holds the Id and rows run from early to late, so B of 08:00 precedes A of 09:00.
    EXPECT_EQ(control("mshProducts").cellText(1, 18), u"B"_s);
    // Choosing a record also copies its field values into modFields, so the search that follows is
    // narrowed to the lot of A and drops B.
    hand::click(control("mshProducts"), control("mshProducts").cellRect(2, 1).center());
    const auto lot = std::ranges::find(modFields::fields(), u"LOT"_s, &Field::Var);
    ASSERT_NE(lot, modFields::fields().end());
    EXPECT_EQ(lot->firstValue(), u"Ø 0.0004"_s);
    press("cmdSearch"); // with that lot
    EXPECT_EQ(count("mshProducts"), 1);
    hand::click(control("mshProducts"), control("mshProducts").cellRect(1, 1).center());
    press("cmdEdit");
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"RecordArchived"_s)));
}

// A clock-in may have gone to history while the production after it has not.
TEST_F(LocateTest, WhoWorkedLongAgoIsFoundToo) {
    const QString live = realTime::startOfLiveRecords();
    // The clock-in lies an hour before the limit, in the history tables, and the production one
    // and two minutes after it, in the live one. The row must still name team RED and TWEBER.
    const QString before = VarnekUtiCommon::StampAfter(live, -3600),
                  after = VarnekUtiCommon::StampAfter(live, 60);
    database().run(u"DELETE FROM z9tspe;DELETE FROM z9tste;DELETE FROM z9tspr;"
                   "INSERT INTO z9tspe_h (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('P','IM03%1','TWEBER',1,'TWEBER');"
                   "INSERT INTO z9tste_h (Id,MachDate,Id_Team,`InOut`) VALUES ('T','IM03%1','RED',1);"
                   "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('A','IM03%2','HOUS150',7),"
                   "('B','IM03%3','HOUS150',7)"_s.arg(before, after, VarnekUtiCommon::StampAfter(after, 60)));
    const auto show = [&](const QString &from, const QString &view) {
        window.ShowIt({.machine = u"IM03"_s,
                       .from = from.left(8) + u"000000"_s,
                       .to = from.left(8) + u"235900"_s,
                       .refresh = true,
                       .returnTo = &caller});
        showView(view);
        press("cmdSearch");
    };
    for (const int records : {2, 1}) { // one alone is asked for in another way
        show(live, u"Data"_s);
        EXPECT_TRUE(control("mshProducts").rowText(1).contains(u"\tRED\tTWEBER\t"_s))
            << records << control("mshProducts").rowText(1).toStdString();
        database().run(u"DELETE FROM z9tspr WHERE Id='B'"_s);
    }
    show(before, u"In/Out"_s);
    // In this view the grids hold persons and teams instead of states and production.
    ASSERT_EQ(count("mshTimeUsages"), 1);
    EXPECT_EQ(count("mshProducts"), 1) << "teams";
    hand::click(control("mshTimeUsages"), control("mshTimeUsages").cellRect(1, 1).center());
    press("cmdEdit");
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"RecordArchived"_s)));
}

TEST_F(LocateTest, ChecksTheEntriesAndLeadsOn) {
    ShowRequest asked;
    screens().showRegister = [&](const ShowRequest &request) {
        asked = request;
        return true;
    };
    open(u"IM03"_s);
    showView(u"Data"_s);
    press("cmdEdit");
    EXPECT_EQ(messages.texts, QStringList(u"Select a row in the list first."_s));
    press("cmdRegistry"); // nothing was found yet: the boxes count
    // The end is taken to the last second of its minute: 235900 becomes 235959.
    EXPECT_EQ(asked.from + u'-' + asked.to, lastDay + u"000000-"_s + lastDay + u"235959"_s);
    press("cmdSearch");
    press("cmdRegistry");
    // After a search the request starts at the stamp of the first row found (column 19), not at
    // the box.
    EXPECT_EQ(asked.from, control("mshProducts").cellText(1, 19));
    EXPECT_EQ(asked.machine, u"IM03"_s);

    // One record is chosen at a time, and opens where it can be edited.
    const auto pressRow = [&](const char *grid, int row) {
        hand::click(control(grid), control(grid).cellRect(row, 1).center());
    };
    pressRow("mshTimeUsages", 2);
    pressRow("mshProducts", 3);
    // Row 0 is the header, so here nothing is selected: the click in the other grid took the
    // choice away.
    EXPECT_EQ(control("mshTimeUsages").row(), 0);
    press("cmdEdit");
    ui::Form *production = ui::findForm(u"frmTimeProduct"_s);
    ASSERT_NE(production, nullptr);
    EXPECT_TRUE(production->visible());
    EXPECT_FALSE(window.visible());
    const auto &records = hand::control<ui::FlexGrid>(*production, u"mshProducts"_s);
    EXPECT_TRUE(records.rowText(records.row()).contains(control("mshProducts").cellText(3, 18)));
    const int before = count("mshProducts");
    // Added while the production screen is open, so the row can show up only if closing that
    // screen makes this window search again.
    database().run(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) SELECT "
                   u"'NEW',CONCAT('IM03','%1','120000'),Id_Prod,7 FROM "
                   "z9tspr WHERE MachDate LIKE 'IM03%' LIMIT 1"_s.arg(lastDay));
    production->close();
    EXPECT_TRUE(window.visible());
    EXPECT_TRUE(hand::waitUntil([&] { return count("mshProducts") == before + 1; }));

    // Who goes on from there and begins anew searches by themselves.
    pressRow("mshProducts", 3);
    press("cmdEdit");
    EXPECT_TRUE(production->visible());
    production->hide();
    open(u"IM03"_s);
    // Waiting for activation gives a search left over from the earlier edit the chance to run; the
    // count of 0 then shows that there is none.
    EXPECT_TRUE(hand::waitUntil([&] { return window.isActiveWindow(); }));
    EXPECT_EQ(count("mshProducts"), 0);
    showView(u"Data"_s);
    press("cmdSearch");

    messages.texts.clear();
    // An end before the start and a day that does not exist bring one message each; the count
    // stays 2 when both boxes are empty, because the present shift is filled in.
    control<ui::TextBox>("txtEnd").setText(u"01/01/2001"_s);
    press("cmdSearch");
    control<ui::TextBox>("txtEnd").setText(u"31/02/2026"_s);
    press("cmdSearch");
    EXPECT_EQ(messages.texts.size(), 2);
    control<ui::TextBox>("txtStart").setText({});
    control<ui::TextBox>("txtEnd").setText({});
    press("cmdSearch"); // the present shift
    EXPECT_EQ(messages.texts.size(), 2);
    EXPECT_FALSE(control<ui::TextBox>("txtStart").text().isEmpty());

    // This view needs a single machine, so index 0, all machines, is answered with a message.
    control<ui::ComboBox>("cmbMachine").setListIndex(0);
    showView(u"In/Out"_s);
    press("cmdSearch");
    EXPECT_EQ(messages.texts.last(), u"Please select a machine."_s);
    control<ui::ComboBox>("cmbMachine").setListIndex(3);
    press("cmdSearch");
    EXPECT_GT(count("mshProducts") + count("mshTimeUsages"), 0);
}
