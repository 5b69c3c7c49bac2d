// Somebody looks for measured values.
#include "app/screens.h"
#include "core/common/VarnekUtiCommon.h"
#include "data/record/Regi.h"
#include "quality/frmLocateSPC.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

namespace {

// Fills z9spcd by SQL, opens the search window over it through ShowIt or ShowIn, presses its
// controls, and compares the list's texts, its pixels, the messages and the tables with what is
// expected. Each test starts with no values and two measures, D1 and D10, of program P on machine
// IM03. The window takes its rights from the current person, so a test that deletes calls logOn
// first and opens the window afterwards. The calling form, the window and the collected messages
// are shared by the helpers and last for one test.
class LocateMeasuresTest : public ProgramTest {
protected:
    LocateMeasuresTest() {
        database().fillWithExamplePlant();
        // The code D10 begins with D1, so a search that compares only the beginning of a key would
        // bring in the other measure's values. Both have samples of two values and a resolution of
        // 0.1.
        database().run(u"DELETE FROM z9spcd; DELETE FROM z9meas; DELETE FROM z9prpg; DELETE FROM z9regi;"
                       "INSERT INTO z9prpg (Id,PrPgType,Status) VALUES ('HOUS150-P',1,1);"
                       "INSERT INTO z9meas (Id,`Desc`,SizeSb,Res,LCL,UCL,Id_Mach) VALUES "
                       "('HOUS150-P-D1-20240101000000','Bore',2,0.1,9,11,'IM03'),"
                       "('HOUS150-P-D10-20240101000000','Other',2,0.1,9,11,'IM03')"_s);
        EXPECT_TRUE(openCompany());
        logOn(0);
        caller.showModeless();
        window.load();
    }
    // The person is loaded afresh on each call, so roles given by an earlier call are not carried
    // over; 0 leaves them as loaded.
    static void logOn(qint64 withRoles) {
        Pers person;
        person.LoadById(u"SHORVAT"_s);
        person.Roles |= withRoles;
        SetCurrentPerson(person);
    }
    // Id2 is machine, product, program, measure and stamp; the time is also the SubGroup. Two
    // calls with the same time and measure therefore make one sample: "080000" gives
    // IM03-HOUS150-P-D1-20240506080000 both times.
    static void add(const char *id, const char *time, double value, const char *measure = "D1") {
        database().run(u"INSERT INTO z9spcd (Id,Id2,SubGroup,Value,Id_Author) VALUES "
                       "('%1','IM03-HOUS150-P-%4-20240506%2','%2',%3,'TWEBER')"_s.arg(
                           QLatin1StringView(id), QLatin1StringView(time), QString::number(value),
                           QLatin1StringView(measure)));
    }
    template <typename T = ui::FlexGrid>
    T &control(const char *name = "mshSPCData") {
        return hand::control<T>(window, QString::fromLatin1(name));
    }
    // Takes times of day only, since add() puts its values on the same day: "080000" becomes
    // 20240506080000.
    void open(const QString &from, const QString &to, const QString &measure = u"D1"_s) {
        window.ShowIt({.machine = u"IM03"_s,
                       .product = u"HOUS150"_s,
                       .program = u"P"_s,
                       .measure = measure,
                       .from = u"20240506"_s + from,
                       .to = u"20240506"_s + to,
                       .search = true,
                       .returnTo = &caller});
    }
    // Begins at row 1, below the heading. Empty cells stay visible as nothing between two bars; a
    // list without rows gives an empty text.
    QString listed(int column) {
        QStringList texts;
        for (int row = 1; row < control().rows(); ++row)
            texts << control().cellText(row, column);
        return texts.join(u'|');
    }
    void pressRow(int row) {
        const QRect cell = control().cellRect(row, 6);
        hand::click(control(), cell.center());
    }

    // Declared before the window, which is given a pointer to it, and so destroyed after it.
    ui::Form caller{u"frmCaller"_s};
    frmLocateSPC window;
    ShownMessages messages;
};

enum Column { Value = 6, Average = 7, Range = 8, Id = 10 };

} // namespace

TEST_F(LocateMeasuresTest, ListsThePeriodWithTheFiguresOfEachSample) {
    // One second too early, as "f" below is one second too late. The samples at 080000 and 090000
    // lie exactly on the ends of the period, and both ends count.
    add("a", "075959", 9);
    add("b", "080000", 10);
    add("c", "080000", 11.5);
    add("d", "090000", 10);
    add("e", "090000", 10.2);
    add("f", "090001", 10);
    add("x", "080000", 10, "D10");
    open(u"080000"_s, u"090000"_s);
    EXPECT_FALSE(caller.visible());
    EXPECT_EQ(listed(Id), u"b|c|d|e"_s);
    EXPECT_EQ(listed(Value), u"10.0|11.5|10.0|10.2"_s);
    // The figures stand on the last row of a sample: (10 + 11.5) / 2 = 10.750 and (10 + 10.2) / 2
    // = 10.100, the row before staying empty.
    EXPECT_EQ(listed(Average), u"|10.750||10.100"_s);
    EXPECT_EQ(listed(Range), u"|1.500||0.200"_s);
    // Entry 0 lifts the limit to one program and measure, so "x" of D10 is listed as well, and the
    // averages stay blank.
    control<ui::ComboBox>("cmbProgram").setListIndex(0);
    emit control<TarskButton>("cmdShow").clicked();
    EXPECT_EQ(listed(Id), u"b|c|d|e|x"_s) << "of all programs";
    EXPECT_EQ(listed(Average), u"||||"_s);
    EXPECT_TRUE(messages.texts.isEmpty());
}

TEST_F(LocateMeasuresTest, DeletesWhatIsMarked) {
    add("a", "080000", 10);
    add("b", "080000", 12);
    add("c", "090000", 10);
    add("d", "090000", 12);
    open(u"000000"_s, u"235959"_s);
    EXPECT_FALSE(control<TarskButton>("cmdDelete").enabled());
    logOn(qint64(1) << Pers::SpcResponsible);
    // Opened again so that the window sees the new role.
    open(u"000000"_s, u"235959"_s);
    // Two pixels inside the cell's corner is background, clear of border and text. Row 2 is never
    // pressed and gives the colour to compare with.
    const auto colourOf = [this](int row) {
        return control().grab().toImage().pixelColor(control().cellRect(row, 6).topLeft() + QPoint(2, 2));
    };
    const QColor plain = colourOf(2);
    pressRow(1);
    pressRow(3);
    EXPECT_NE(colourOf(3), plain);
    // A second press takes the mark away, so rows 1 and 4 remain marked, which are "a" and "d".
    pressRow(3);
    EXPECT_EQ(colourOf(3), plain);
    pressRow(4);
    // The first question is answered with No and leaves all four values below the heading; the
    // second deletes.
    messages.answers = {VarnekLan::No, VarnekLan::Yes};
    emit control<TarskButton>("cmdDelete").clicked();
    EXPECT_EQ(control().rows(), 5);
    emit control<TarskButton>("cmdDelete").clicked();
    EXPECT_EQ(listed(Id), u"b|c"_s);
    EXPECT_TRUE(control<ui::Label>("lblStatus").caption().endsWith(u": 2"_s));
    EXPECT_EQ(database().run(u"SELECT GROUP_CONCAT(Id ORDER BY Id) FROM z9spcd"_s).trimmed(), u"b,c"_s);
    emit control<TarskButton>("cmdDelete").clicked();
    EXPECT_EQ(messages.texts.size(), 2) << "nothing is marked";
}

TEST_F(LocateMeasuresTest, StaysWhereSomethingWasDeleted) {
    // Two-digit numbers serve as id and as seconds, 080010 to 080059, which gives fifty samples of
    // one value each.
    for (int i = 10; i < 60; ++i)
        add(QByteArray::number(i), "0800" + QByteArray::number(i), 10);
    logOn(qint64(1) << Pers::SpcResponsible);
    open(u"000000"_s, u"235959"_s);
    control().setTopRow(20);
    pressRow(22);
    emit control<TarskButton>("cmdDelete").clicked();
    // The heading and 49 values; the list must not jump back to its top when it is filled again.
    EXPECT_EQ(control().rows(), 50);
    EXPECT_EQ(control().topRow(), 20);
}

TEST_F(LocateMeasuresTest, WhatHasGoneToHistoryIsFoundToo) {
    add("a", "080000", 10);
    add("b", "080000", 12);
    add("c", "090000", 0.0002);
    add("d", "090000", 0.0004); // less than the measure is read with
    // Copied before it is deleted, under the same condition. "c" goes to history while "d" stays,
    // so the sample of 090000 is split between the two tables.
    database().run(
        u"INSERT INTO z9spcd_h SELECT * FROM z9spcd WHERE Id<'d';DELETE FROM z9spcd WHERE Id<'d'"_s);
    logOn(qint64(1) << Pers::SpcResponsible);
    EXPECT_TRUE(window.ShowIn(u"b"_s, &caller));
    open(u"000000"_s, u"235959"_s);
    EXPECT_EQ(listed(Id), u"a|b|c|d"_s);
    // 0.0004 - 0.0002 needs more than the usual three places, or it would read 0.000.
    EXPECT_EQ(listed(Range), u"|2.000||0.00020"_s);
    database().run(
        u"INSERT INTO z9regi_h (Id,Level,Id_Mach,DateTime) VALUES ('C',11,'IM03','20240506070000')"_s);
    QString opened;
    // The hook outlives the test but refers to a local variable, so it has to be emptied before
    // the test ends.
    Regi::windows.openViewer = [&](const QString &id) { return !(opened = id).isEmpty(); };
    control().setRow(1);
    emit control<TarskButton>("cmdContext").clicked();
    EXPECT_EQ(opened, u"C"_s);
    Regi::windows.openViewer = {};
    // Row 4 is "d", the one value still in z9spcd; row 1 is "a", which lies in history and must
    // stay.
    for (const int row : {4, 1}) {
        pressRow(row);
        emit control<TarskButton>("cmdDelete").clicked();
    }
    EXPECT_EQ(listed(Id), u"a|b|c"_s) << "nobody changes history";
    EXPECT_EQ(messages.texts.size(), 2);
    EXPECT_EQ(database().run(u"SELECT Id FROM z9spcd UNION SELECT Id FROM z9spcd_h"_s), u"a\nb\nc\n"_s);
}

TEST_F(LocateMeasuresTest, WhatOthersHaveCorrectedIsNotDeletedUnseen) {
    add("a", "080000", 10);
    add("b", "080000", 102);
    logOn(qint64(1) << Pers::SpcResponsible);
    open(u"000000"_s, u"235959"_s);
    pressRow(2);
    // Changed after the list was read and the row marked, so the window still shows 102 when
    // Delete is pressed.
    database().run(u"UPDATE z9spcd SET Value=10.2 WHERE Id='b'"_s);
    emit control<TarskButton>("cmdDelete").clicked();
    // Text 0 is the question, text 1 the refusal; value() gives an empty text instead of failing
    // if there is no second one.
    EXPECT_EQ(messages.texts.value(1), VarnekLan::TranslateText(u"ChangedElsewhere"_s));
    EXPECT_EQ(listed(Value), u"10.0|10.2"_s);
}

TEST_F(LocateMeasuresTest, ALinkOpensItsValue) {
    add("a", "080000", 10);
    add("b", "080000", 12);
    EXPECT_FALSE(window.ShowIn(u"z"_s, &caller));
    EXPECT_EQ(messages.texts.size(), 1);
    ASSERT_TRUE(window.ShowIn(u"b"_s, &caller));
    EXPECT_EQ(control().cellText(control().row(), Id), u"b"_s);
    const QImage list = control().grab().toImage();
    const auto colourOf = [&](int row) {
        return list.pixelColor(control().cellRect(row, 6).topLeft() + QPoint(2, 2));
    };
    // There are two rows, so 3 minus the one is the other.
    EXPECT_NE(colourOf(control().row()), colourOf(3 - control().row())) << "it is highlighted";
}

TEST_F(LocateMeasuresTest, ChartsNeedAMeasure) {
    add("a", "080000", 10);
    add("b", "080000", 12);
    open(u"000000"_s, u"235959"_s);
    control<ui::ComboBox>("cmbGrdType").setListIndex(1);
    auto &measures = control<ui::ListBox>("lstMeasure");
    measures.setSelected(1, true);
    emit measures.clicked();
    EXPECT_TRUE(measures.isSelected(0) && measures.isSelected(1)) << "two can be compared";
    emit control<TarskButton>("cmdShow").clicked();
    EXPECT_TRUE(control<ui::DrawGrid>("grdSPCData").visible());
    EXPECT_FALSE(control<TarskButton>("cmdDelete").visible());
    // This kind of chart takes one measure, so one of the two selections has to go.
    control<ui::ComboBox>("cmbGrdType").setListIndex(2);
    EXPECT_NE(measures.isSelected(0), measures.isSelected(1));
    control<ui::ComboBox>("cmbProgram").setListIndex(0);
    emit control<TarskButton>("cmdShow").clicked();
    EXPECT_EQ(messages.texts.size(), 1);

    // The period now ends the day before it begins, which brings the second message.
    control<ui::TextBox>("txtEnd").setText(u"05/05/2024"_s);
    emit control<TarskButton>("cmdShow").clicked();
    EXPECT_EQ(messages.texts.size(), 2);
}

TEST_F(LocateMeasuresTest, AnotherMachineOffersItsPrograms) {
    database().run(u"INSERT INTO z9prpg (Id,PrPgType,Status) VALUES ('HOUS150-Q',1,1);"
                   "INSERT INTO z9meas (Id,`Desc`,SizeSb,Id_Mach) VALUES "
                   "('HOUS150-Q-E-20240101000000','Edge',1,'IM02')"_s);
    add("a", "080000", 10);
    add("b", "080000", 12);
    open(u"080000"_s, u"090000"_s);
    auto &machines = control<ui::ComboBox>("cmbMachine");
    const auto offered = [this] { return control<ui::ComboBox>("cmbProgram").text(); };
    const auto choose = [&](const QString &machine) {
        machines.setListIndex(VarnekUti::FindCodeItem(machine, &machines, false));
    };
    EXPECT_EQ(offered(), u"P-"_s);
    EXPECT_EQ(listed(Id), u"a|b"_s);
    choose(u"IM02"_s);
    EXPECT_EQ(offered(), u"Q-"_s);
    EXPECT_EQ(control<ui::TextBox>("txtProductId").text(), u"HOUS150"_s);
    // Choosing the machine is enough to empty the list; Show was not pressed.
    EXPECT_EQ(listed(Id), QString()) << "they are the other one's";

    // The picture goes, too, also for whoever comes next.
    auto &chart = control<ui::DrawGrid>("grdSPCData");
    // Counts the different colours along the middle line of the picture; a drawn chart has more of
    // them than an empty one.
    const auto colours = [&chart] {
        QSet<QRgb> found;
        const QImage picture = chart.grab().toImage();
        for (int x = 0; x < picture.width(); ++x)
            found << picture.pixel(x, picture.height() / 2);
        return found.size();
    };
    const auto draw = [&] {
        choose(u"IM03"_s);
        control<ui::ComboBox>("cmbGrdType").setListIndex(2);
        emit control<TarskButton>("cmdShow").clicked();
        return colours();
    };
    const auto paper = draw();
    choose(u"IM02"_s);
    EXPECT_LT(colours(), paper);
    // Drawing again must give as many colours as the first time, so emptying has not spoilt the
    // chart.
    EXPECT_EQ(draw(), paper);
    window.close();
    // Opened without a search, so nothing is drawn and the chart from before the closing must not
    // reappear.
    window.ShowIt({.machine = u"IM02"_s, .returnTo = &caller});
    EXPECT_LT(colours(), paper);
}
