// Whether a machine consumed too much, since when and why.
#include "app/choices.h"
#include "app/screens.h"
#include "consumption/frmTimeCons.h"
#include "core/system/OptionState.h"
#include "data/people/checkIn.h"
#include "platform/regional.h"
#include "tests/production/ProductionTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

// A machine on 6 May 2024 at noon; its shift began at six.
class ConsumptionWindowTest : public ProductionTest {
protected:
    // The order matters: the clock stands and the tables are empty before anybody logs on or the
    // window loads. entries() and issues() read their tables without naming a machine, so a row
    // left over from elsewhere would show up in every comparison.
    ConsumptionWindowTest() {
        setTime({2024, 5, 6}, {12, 0});
        database().run(u"DELETE FROM z9tsco; DELETE FROM z9tstc"_s);
        logOn(u"JKELLER"_s);
        window.load();
    }
    // Three clocks have to agree: the frozen one, the one that Regional keeps and the moment noted
    // as lastOpened. Tests call this again while the window is open to let hours pass, since
    // nothing moves by itself in between.
    static void setTime(QDate day, QTime time) {
        const QDateTime now(day, time, Qt::UTC);
        clockwork::freezeAt(now);
        Regional::SetNow(now);
        program().link.lastOpened = now;
    }
    static QString stamp(const QString &time) { return u"20240506"_s + time; }
    // Ids count up in the order of the calls, so the first entry is C1 and the second C2; tests
    // change or look up entries by these names. The machine is fixed to IM03, the person to TWEBER
    // and the author to CENTRAL. The stamp has fourteen digits and follows the machine's name in
    // MachDate.
    void add(const QString &stamp, double quantity, const QString &type = u"POWER"_s) {
        database().run(u"INSERT INTO z9tsco (Id,MachDate,Cons,Id_CoTy,Id_Pers,Id_Author) VALUES "
                       "('C%1','IM03%2',%3,'%4','TWEBER','CENTRAL')"_s.arg(++m_entries)
                           .arg(stamp)
                           .arg(quantity)
                           .arg(type));
    }
    template <typename T = TarskButton>
    T &control(const QString &name) const {
        return hand::control<T>(window, name);
    }
    // The signal is emitted directly, so this works on a disabled button too. Whether a button is
    // offered must be checked with enabled().
    void press(const QString &name) const { emit control(name).clicked(); }
    void write(const QString &name, const QString &text) const { control<ui::TextBox>(name).setText(text); }
    // The click lands in the middle of the row: the titles take the first row's height, and
    // topRow() allows for scrolling. With topRow() 1, row 1 is clicked at 1.5 heights. The row
    // must not be scrolled out at the top, and all rows need the height of row 0. This name hides
    // ProductionTest::choose, which therefore has to be called with its class.
    void choose(const QString &list, int row) {
        auto &grid = control<ui::FlexGrid>(list);
        hand::click(grid, {grid.width() / 2, int((row - grid.topRow() + 1.5) * grid.rowHeight(0))});
    }
    // CONCAT_WS leaves out a NULL together with its separator, so an entry without a person ends
    // with its quantity.
    static QString entries() {
        return rows(u"SELECT CONCAT_WS(' ',RIGHT(MachDate,14),Cons,Id_Pers) FROM z9tsco ORDER BY MachDate"_s);
    }
    // An empty EndTime isn't NULL and keeps its separators: two spaces before the seconds mean
    // that the issue is still open. Days are cut off but still decide the order, so 070000 of
    // Monday stands before 061000 of Tuesday.
    static QString issues() {
        return rows(u"SELECT CONCAT_WS(' ',RIGHT(MachDate,6),Id_ComI,RIGHT(EndTime,6),Secs) FROM z9tstc "
                    "ORDER BY MachDate,Id"_s)
            .replace(u'\n', u',');
    }
    static QString text(const QString &key) { return VarnekLan::GetMessageText(key); }

    frmTimeCons window;

private:
    int m_entries = 0;
};

TEST_F(ConsumptionWindowTest, AQuantityIsBookedWithinTheShift) {
    setTime({2024, 5, 7}, {2, 0}); // the night began at ten
    // Only a time of day can be typed. The shift runs from 22:00 on the 6th, so 01:00:00 has to
    // become a stamp of the 7th.
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    press(u"cmdEditC"_s);
    write(u"txtStartTime"_s, u"01:00:00"_s);
    write(u"txtQtCons"_s, localform::numberText(12.5));
    press(u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(entries(), u"20240507010000 12.5"_s);
    // The message names the beginning of the shift, 20240506220000, and not the entry's own time.
    EXPECT_EQ(messagesToCentral().count(u"[SR]|3|IM03|20240506220000"_s), 1);
    // Both fields joined are empty only if each of them is: a booking clears them for the next
    // one.
    EXPECT_EQ(control<ui::TextBox>(u"txtStartTime"_s).text() + control<ui::TextBox>(u"txtQtCons"_s).text(),
              QString());

    // At two in the night, 07:00 is beyond the shift, and 03:00 is within it but hasn't come yet.
    // The next two have a possible time, so that only the quantity can be refused, and the last
    // one isn't a time at all.
    const struct {
        const char16_t *time, *quantity, *message;
    } wrong[] = {{u"07:00:00", u"1", u"OutOfWindow"},
                 {u"03:00:00", u"1", u"FuturDateTimeNotAllowed"},
                 {u"01:30:00", u"", u"NOTEMPTY"},
                 {u"01:30:00", u"-1", u"NumberGreatherThan0"},
                 {u"1", u"1", u"VALTYPE"}};
    for (const auto &one : wrong) {
        told.clear();
        write(u"txtStartTime"_s, QString::fromUtf16(one.time));
        write(u"txtQtCons"_s, QString::fromUtf16(one.quantity));
        press(u"cmdInsert"_s);
        ASSERT_EQ(told.size(), 1) << QString::fromUtf16(one.message).toStdString();
        // Twelve characters are enough to tell the messages apart and don't depend on what is
        // filled in further on.
        EXPECT_TRUE(told[0].contains(text(QString::fromUtf16(one.message)).left(12)))
            << told[0].toStdString();
    }
    // The one entry is that of 01:00; none of the five attempts has left anything.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tsco"_s), u"1"_s);
}

// The window was left open on Monday; its issue without a cause is chosen by itself.
TEST_F(ConsumptionWindowTest, WhatIsTypedAfterTheShiftIsOfThePresentOne) {
    // I1 belongs to Monday's early shift and I2 to Tuesday's. What is typed on Tuesday may touch
    // only the second.
    rows(u"INSERT INTO z9tstc (Id,MachDate,EndTime,Id_CoTy,Id_ComI) VALUES "
         "('I1','IM0320240506070000','20240506071000','POWER','FAI'),"
         "('I2','IM0320240507061000','20240507062000','POWER','FAI')"_s);
    // Each pass opens the window on Monday at noon and types on Tuesday at seven, once with the
    // panel of the entries and once with that of the issues. The fields of both are filled each
    // time, but cmdInsert writes only those of the open panel: in the end there is one new entry
    // and one new issue.
    for (const QString &panel : {u"cmdEditC"_s, u"cmdEditI"_s}) {
        setTime({2024, 5, 6}, {12, 0});
        ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
        press(panel);
        setTime({2024, 5, 7}, {7, 0});
        write(u"txtStartTime"_s, u"06:30:00"_s);
        write(u"txtQtCons"_s, localform::numberText(0.0004));
        write(u"txtTimeFrom"_s, u"06:30:00"_s);
        write(u"txtTimeTo"_s, u"06:40:00"_s);
        write(u"txtCIssuesId"_s, u"0"_s);
        press(u"cmdInsert"_s);
        EXPECT_EQ(told, QStringList()) << panel.toStdString();
        // The window has moved on to the shift that began on Tuesday at six, without another
        // ShowIt.
        EXPECT_EQ(window.StrDateTime, u"20240507060000"_s);
    }
    EXPECT_EQ(entries(), u"20240507063000 0.0004"_s);
    // I2 ran from 06:10 to 06:20 and now lasts until the new issue begins at 06:30, which makes
    // 1200 seconds. The new one is the latest and stays open, although 06:40 was typed as its end.
    // I1 is as it was.
    EXPECT_EQ(issues(), u"070000 FAI 071000 0,061000 FAI 063000 1200,063000 0  0"_s);
}

TEST_F(ConsumptionWindowTest, AnIssueMayOutlastItsShift) {
    setTime({2024, 5, 6}, {12, 0});
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    press(u"cmdEditI"_s);
    // The next shift began nine minutes ago, but both issues begin before 14:00. The second one
    // ends after that.
    setTime({2024, 5, 6}, {14, 9});
    for (const auto &[start, end] :
         {std::pair{u"13:40:00"_s, u"14:00:00"_s}, {u"13:55:00"_s, u"14:05:00"_s}}) {
        write(u"txtTimeFrom"_s, start);
        write(u"txtTimeTo"_s, end);
        write(u"txtCIssuesId"_s, u"0"_s);
        press(u"cmdInsert"_s);
        // Taking the messages out leaves an empty list for the next pass.
        EXPECT_EQ(std::exchange(told, {}), QStringList());
    }
    // The first issue was typed to last until 14:00 and is cut where the second begins: 13:40 to
    // 13:55 is 900 seconds.
    EXPECT_EQ(issues(), u"134000 0 135500 900,135500 0  0"_s) << "the last one goes on";
}

TEST_F(ConsumptionWindowTest, WhatIsEnteredNowStandsInTheList) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    // The answer has to be ready before the button is pressed, because the question comes during
    // the click.
    willType({u"5"_s});
    press(u"cmdIns1Cons"_s);
    EXPECT_EQ(entries(), u"20240506120000 5"_s);
    // One row is for the titles and one for the new entry, so the list was read again after the
    // booking.
    EXPECT_EQ(control<ui::FlexGrid>(u"mshCons"_s).rows(), 2);
}

// Only what somebody has changed: neither the day, nor digits that aren't shown, nor the person.
TEST_F(ConsumptionWindowTest, ACorrectionLeavesTheRest) {
    // This becomes C1 and stands in row 1, although it is from the night before; C2 is in row 2.
    add(u"20240505233010"_s, 3);
    add(stamp(u"093015"_s), 0.00047);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    press(u"cmdEditC"_s);
    choose(u"mshCons"_s, 2);
    // The field shows all digits of the stored number. If it showed a rounded one, saving another
    // field could write that back.
    EXPECT_EQ(control<ui::TextBox>(u"txtQtCons"_s).text(), localform::numberText(0.00047));
    write(u"txtStartTime"_s, u"09:31:00"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    // Only the time has changed. JKELLER made the correction, but the entry still belongs to
    // TWEBER.
    EXPECT_EQ(entries(), u"20240505233010 3 TWEBER\n20240506093100 0.00047 TWEBER"_s);

    choose(u"mshCons"_s, 1); // from before the shift
    write(u"txtQtCons"_s, u"4"_s);
    press(u"cmdModify"_s);
    ASSERT_EQ(told.size(), 1);
    EXPECT_EQ(told.takeFirst().left(12), text(u"OutOfWindow"_s).left(12));

    choose(u"mshCons"_s, 2);
    // Somebody else writes after the row was chosen. The window holds the older quantity 0.00047,
    // so its change must be refused instead of replacing the 7.
    database().run(u"UPDATE z9tsco SET Cons=7 WHERE Id='C2'"_s);
    write(u"txtQtCons"_s, u"4"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList(text(u"ChangedElsewhere"_s)));
    // Choosing the row again takes over the present state, and then deleting works. C1 still has
    // its 3: the refused 4 was never written.
    choose(u"mshCons"_s, 2);
    press(u"cmdDelete"_s);
    EXPECT_EQ(entries(), u"20240505233010 3 TWEBER"_s);
}

// The entries follow the list: what others have corrected is never written back.
TEST_F(ConsumptionWindowTest, OnlyWhatIsTypedIsWritten) {
    add(stamp(u"093015"_s), 10);
    database().run(u"INSERT INTO z9tstc (Id,MachDate,Id_CoTy,Id_ComI,EndTime,Secs) VALUES "
                   "('I1','IM03%1','POWER','FAI','%2',3600)"_s.arg(stamp(u"080000"_s), stamp(u"090000"_s)));
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    press(u"cmdEditC"_s);
    choose(u"mshCons"_s, 1);
    database().run(u"UPDATE z9tsco SET Cons=200,Modified='20240506115500',Link='*Regi1' WHERE Id='C1'"_s);
    write(u"txtStartTime"_s, u"09:31:00"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList(text(u"ChangedElsewhere"_s)));
    // After the refusal the untouched quantity shows what is stored now, while the typed time
    // stays. That is why pressing once more succeeds and writes 09:31 together with 200.
    EXPECT_EQ(control<ui::TextBox>(u"txtQtCons"_s).text(), u"200"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(entries(), u"20240506093100 200 TWEBER"_s);

    // A program's note is no change.
    database().run(u"UPDATE z9tsco SET Link='*Regi2' WHERE Id='C1'"_s);
    write(u"txtQtCons"_s, u"0,0004"_s);
    press(u"cmdModify"_s);
    // Still the one message from before: when records are compared, a new Link alone doesn't
    // count. The comma that was typed is a decimal one, and 0.0004 is stored.
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(entries(), u"20240506093100 0.0004 TWEBER"_s);

    // This is the moment at which cmdDivide cuts the issue: 08:00 to 09:00 becomes two halves of
    // 1800 seconds. The first half stays chosen, so LEAK goes there and the second keeps FAI.
    willType({u"08:30:00"_s});
    press(u"cmdEditC"_s);
    press(u"cmdDivide"_s);
    press(u"cmdEditI"_s);
    write(u"txtCIssuesId"_s, u"LEAK"_s);
    press(u"cmdModify"_s);
    EXPECT_EQ(issues(), u"080000 LEAK 083000 1800,083000 FAI 090000 1800"_s);

    // What was typed and left is gone when the entries open again, and the next person books for nobody else.
    write(u"txtCIssuesId"_s, u"HEATER"_s);
    // The first press closes the panel and the second opens it again, with the stored LEAK instead
    // of the typed HEATER.
    press(u"cmdEditI"_s);
    press(u"cmdEditI"_s);
    EXPECT_EQ(control<ui::TextBox>(u"txtCIssuesId"_s).text(), u"LEAK"_s);
    control<ui::ComboBox>(u"cmbId_Pers"_s).setText(u"JKELLER"_s);
    logOn(u"ADMIN"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    EXPECT_EQ(control<ui::ComboBox>(u"cmbId_Pers"_s).listIndex(), 0);
}

TEST_F(ConsumptionWindowTest, ThreeTouchesJustifyAnIssue) {
    database().run(
        u"INSERT INTO z9tstc (Id,MachDate,Id_CoTy,Id_ComI) VALUES ('I1','IM03%1','POWER','FAI')"_s.arg(
            stamp(u"110000"_s)));
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    // Nobody has clicked: the unexplained issue is chosen as soon as the window opens, which saves
    // a touch. The button is red as long as there is such an issue.
    EXPECT_EQ(control<ui::FlexGrid>(u"mshCIssues"_s).row(), 1);
    EXPECT_EQ(control(u"cmdJustIssue"_s).backColor(), modCommon::PresentColor(modCommon::RED));
    press(u"cmdJustIssue"_s);
    ProductionTest::choose(u"Heating"_s);
    ProductionTest::choose(u"Heater stays on"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(issues(), u"110000 HEATER  0"_s);
    EXPECT_NE(control(u"cmdJustIssue"_s).backColor(), modCommon::PresentColor(modCommon::RED));

    // A new issue begins now, at noon, and ends the open one: 11:00 to 12:00 is 3600 seconds.
    press(u"cmdNewIssue"_s);
    ProductionTest::choose(u"Compressed air"_s);
    ProductionTest::choose(u"Leak"_s);
    EXPECT_EQ(issues(), u"110000 HEATER 120000 3600,120000 LEAK  0"_s);

    // Typed codes must be some, and times possible.
    press(u"cmdEditI"_s);
    choose(u"mshCIssues"_s, 1);
    // The first two codes aren't defined. The third is accepted in small letters, so only its end
    // is wrong: 10:00 is before the issue began at 11:00.
    for (const auto &[code, end, message] : {std::tuple(u"HEAT"_s, u"12:00:00"_s, u"NotToChoose"_s),
                                             {u"X|Y"_s, u"12:00:00"_s, u"NotToChoose"_s},
                                             {u"leak"_s, u"10:00:00"_s, u"GreaterEnd"_s}}) {
        told.clear();
        write(u"txtCIssuesId"_s, code);
        write(u"txtTimeTo"_s, end);
        press(u"cmdModify"_s);
        ASSERT_EQ(told.size(), 1);
        EXPECT_TRUE(told[0].endsWith(VarnekLan::GetMessageText(message, code))) << told[0].toStdString();
    }
    write(u"txtTimeTo"_s, u"11:30:00"_s);
    press(u"cmdModify"_s);
    // The typed "leak" is stored as LEAK. The issue ends half an hour earlier now, and an issue
    // with the code 0 fills the gap up to the next one, so that the 3600 seconds are still
    // accounted for.
    EXPECT_EQ(issues(), u"110000 LEAK 113000 1800,113000 0 120000 1800,120000 LEAK  0"_s);

    // Cutting at 11:10 leaves 600 seconds with LEAK. The other 1200 get FAI: a cause that was
    // given before isn't copied to the second part.
    willType({u"11:10:00"_s});
    choose(u"mshCIssues"_s, 1);
    press(u"cmdDivide"_s);
    EXPECT_EQ(issues(),
              u"110000 LEAK 111000 600,111000 FAI 113000 1200,113000 0 120000 1800,120000 LEAK  0"_s);
}

TEST_F(ConsumptionWindowTest, AnIssueFromTheShiftBeforeStaysInSightUntilItEnds) {
    database().run(u"INSERT INTO z9tstc (Id,MachDate,Id_CoTy,Id_ComI,EndTime) VALUES "
                   "('I1','IM0320240505210000','POWER','FAI','%1'),"
                   "('I2','IM0320240505230000','POWER','FAI','')"_s.arg(stamp(u"060000"_s)));
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    // Titles and one issue: I1 ended at six sharp, when the shift began, and is no longer shown.
    // I2 has no end and is, though it began in the night.
    ASSERT_EQ(control<ui::FlexGrid>(u"mshCIssues"_s).rows(), 2);
    press(u"cmdJustIssue"_s);
    ProductionTest::choose(u"Heating"_s);
    ProductionTest::choose(u"Heater stays on"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(issues(), u"210000 FAI 060000 0,230000 HEATER  0"_s);

    // Somebody else has changed it.
    emit plantChanges().changed(PlantChanges::ConsumptionIssues, u"IM03"_s, u"20240505230000"_s);
    auto &titles = control<ui::FlexGrid>(u"mshCIssues"_s);
    // cellBackColor() tells the colour of the current row, so the row of titles has to be made
    // current first.
    titles.setRow(0);
    EXPECT_EQ(titles.cellBackColor(), modCommon::PresentColor(modCommon::YELLOW));
}

// A machine's sign leads here; a page of the same machine stays with the type that was chosen.
TEST_F(ConsumptionWindowTest, WhatNobodyHasExplainedIsShownFirst) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    auto &type = control<ui::ComboBox>(u"cmbConsumptions"_s);
    ASSERT_EQ(type.text(), u"POWER"_s);
    database().run(
        u"INSERT INTO z9tstc (Id,MachDate,Id_CoTy,Id_ComI) VALUES ('I1','IM03%1','WATER','FAI')"_s.arg(
            stamp(u"110000"_s)));
    // With ignoreHistory the window keeps its type although a WATER issue waits for a cause.
    // Without it, two lines on, the same call goes to WATER and chooses that issue.
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s, .refresh = true, .ignoreHistory = true}));
    EXPECT_EQ(type.text(), u"POWER"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s, .refresh = true}));
    EXPECT_EQ(type.text(), u"WATER"_s);
    EXPECT_EQ(control<ui::FlexGrid>(u"mshCIssues"_s).row(), 1);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM04"_s}));
    EXPECT_EQ(type.text(), u"POWER"_s) << "nothing is open there";
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s, .ignoreHistory = true}));
    EXPECT_EQ(type.text(), u"POWER"_s);
    type.setText(u"WATER"_s);
    // Setting the text doesn't tell the window that somebody has chosen; the signal does.
    emit type.clicked();
    EXPECT_EQ(control<ui::FlexGrid>(u"mshCIssues"_s).row(), 1);
}

TEST_F(ConsumptionWindowTest, AnOldShiftShowsWhatNobodyCanChange) {
    logOn(u"ADMIN"_s);
    // The records are only in the tables ending in _h, and their shift is given by its limits.
    // They are listed like others, but each attempt to change them has to end with a message, even
    // for ADMIN.
    database().run(u"INSERT INTO z9tsco_h (Id,MachDate,Cons,Id_CoTy) VALUES "
                   "('C','IM0320240110070000',0.0004,'POWER');"
                   "INSERT INTO z9tstc_h (Id,MachDate,Id_CoTy,Id_ComI,EndTime,Secs) VALUES "
                   "('I','IM0320240110070000','POWER','FAI','20240110071000',600)"_s);
    ASSERT_TRUE(
        window.ShowIt({.machine = u"IM03"_s, .from = u"20240110060000"_s, .to = u"20240110140000"_s}));
    ASSERT_EQ(control<ui::FlexGrid>(u"mshCons"_s).rows(), 2);
    ASSERT_EQ(control<ui::FlexGrid>(u"mshCIssues"_s).rows(), 2);
    EXPECT_EQ(control<ui::FlexGrid>(u"mshCIssues"_s).row(), 0) << "nobody can explain it any more";
    choose(u"mshCIssues"_s, 1);
    press(u"cmdJustIssue"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(text(u"RecordArchived"_s)));
    choose(u"mshCons"_s, 1);
    press(u"cmdEditC"_s);
    press(u"cmdDelete"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(text(u"RecordArchived"_s)));
    write(u"txtQtCons"_s, u"5"_s);
    press(u"cmdInsert"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(text(u"NotOwnerIns"_s)));
    // entries() reads the present table, so this shows that the refused insertion didn't go there
    // either.
    EXPECT_EQ(entries(), QString());
}

TEST_F(ConsumptionWindowTest, WhereNothingIsDefinedTheWindowSaysSo) {
    // One digit for each button, then what the empty list says: "000" with a text, or "111" with
    // none. EXPECT_TRUE is used because an ASSERT can't stand in a function that returns a value.
    const auto offered = [this](const QString &machine) {
        EXPECT_TRUE(window.ShowIt({.machine = machine}));
        QString names;
        for (const char *name : {"cmdNewIssue", "cmdIns1Cons", "cmdInsert"})
            names += control(QLatin1StringView(name)).enabled() ? u"1"_s : u"0"_s;
        return names + control<ui::FlexGrid>(u"mshCons"_s).emptyText();
    };
    database().run(u"DELETE FROM z9comp WHERE Id LIKE 'IM04-%';DELETE FROM z9com1 WHERE Id LIKE 'IM04-%';"
                   "DELETE FROM z9com2 WHERE Id LIKE 'IM04-%'"_s);
    EXPECT_EQ(offered(u"IM04"_s), u"000"_s + text(u"NoConsumptions"_s));
    // The machine with definitions comes second, so the buttons must also be enabled again after
    // they were off.
    EXPECT_EQ(offered(u"IM03"_s), u"111"_s);
}

// The night's entries tell it in the morning.
TEST_F(ConsumptionWindowTest, ANewTypeStandsBehindWhatIsUsuallyBooked) {
    add(u"20240506050000"_s, 3);
    // GAS comes before POWER in the alphabet. It would be shown first if the names alone decided.
    rows(u"INSERT INTO z9comp (Id) VALUES ('IM03-GAS-20240101000000')"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
    EXPECT_EQ(control<ui::ComboBox>(u"cmbConsumptions"_s).text(), u"POWER"_s);
}

// In the main window, where people go from machine to machine.
TEST_F(ConsumptionWindowTest, AnotherMachineShowsTheSameType) {
    database().run(
        u"INSERT INTO z9comp (Id) VALUES ('DB01-WATER-20240101000000'),('DB01-XGAS-20240101000000')"_s);
    ui::ComboBox types;
    modGUI_Uti::FillConsumptionTypesCombo(false, &types, u"IM03"_s);
    types.setListIndex(1);
    EXPECT_EQ(types.text(), u"WATER-Cooling water"_s);
    // The same box is filled again for another machine, and the chosen WATER is found in the new
    // list.
    modGUI_Uti::FillConsumptionTypesCombo(false, &types, u"DB01"_s);
    EXPECT_EQ(types.text(), u"WATER-Cooling water"_s);
}

TEST_F(ConsumptionWindowTest, ALinkLeadsToItsRecordWhateverIsShown) {
    add(u"20240505231000"_s, 3);
    add(stamp(u"080000"_s), 900, u"WATER"_s);
    // Machine, type and person all differ from those of C1, which is POWER on IM03 by TWEBER. None
    // of them may hide it.
    ASSERT_TRUE(window.ShowIt({.machine = u"IM04"_s}));
    control<ui::ComboBox>(u"cmbConsumptions"_s).setText(u"WATER"_s);
    control<ui::ComboBox>(u"cmbId_Pers"_s).setText(u"JKELLER"_s);
    EXPECT_TRUE(window.ShowIn(u"C1"_s, nullptr));
    EXPECT_EQ(told, QStringList());
    // The entry of 23:10 leads to the shift that began at 22:00 the evening before, not to the
    // present one.
    EXPECT_EQ(window.StrId_Process + window.StrDateTime, u"IM0320240505220000"_s);
    EXPECT_EQ(control<ui::ComboBox>(u"cmbConsumptions"_s).text(), u"POWER"_s);
    EXPECT_EQ(control<ui::FlexGrid>(u"mshCons"_s).row(), 1);
    EXPECT_FALSE(window.ShowIn(u"C9"_s, nullptr));

    // Others have changed an issue: that list tells it.
    emit plantChanges().changed(PlantChanges::ConsumptionIssues, u"IM03"_s, u"20240505230000"_s);
    auto &titles = control<ui::FlexGrid>(u"mshCIssues"_s);
    titles.setRow(0);
    EXPECT_EQ(titles.cellBackColor(), modCommon::PresentColor(modCommon::YELLOW));
}

// It is ten past two for the second time; twenty minutes ago it was ten to three.
TEST_F(ConsumptionWindowTest, InTheHourThatComesTwiceEntriesFollowTheLastOne) {
    program().options->ForceInOut = 1;
    const auto mustComeIn = [] { return Pers::CheckIfUserMustBeIn(u"IM03"_s, u"JKELLER"_s, 0); };
    // The clock goes from 02:50 back to 02:10. In the first pass the person has to come in and
    // does; in the second the same person is already in, though the clock shows less than when
    // that was stored.
    for (const QTime time : {QTime(2, 50), QTime(2, 10)}) {
        setTime({2024, 10, 27}, time);
        EXPECT_EQ(mustComeIn(), time.minute() == 50);
        if (mustComeIn()) {
            auto decision = modGUI_Uti::CheckIfIn_GUI(u"IM03"_s, u"JKELLER"_s);
            QString error;
            ASSERT_TRUE(decision &&
                        modMain::ApplyPersonsInOut(*decision, VarnekUtiCommon::GetNowStamp(), error));
        }
        ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s}));
        willType({localform::numberText(time.minute())});
        press(u"cmdIns1Cons"_s);
    }
    EXPECT_EQ(told, QStringList(text(u"ForceInOut"_s)));
    // The quantities are the minutes, 50 and then 10. Both entries stand at 02:50 and in the order
    // in which they were made; with its own time the second one would stand forty minutes before
    // the first.
    EXPECT_EQ(
        rows(
            u"SELECT GROUP_CONCAT(Cons ORDER BY MachDate) FROM z9tsco WHERE MachDate LIKE 'IM03202410270250%'"_s),
        u"50,10"_s);
}
