// Short lists: periods, event types, date exceptions, values, products on machines, terminals.
#include "config/frmConfComb.h"
#include "config/frmConfDevices.h"
#include "config/frmConfEvents.h"
#include "config/frmConfExcep.h"
#include "config/frmConfMaPr.h"
#include "config/frmConfPeri.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

namespace {

// Each test opens one of the small windows, changes its list and compares whole tables afterwards,
// so that a row too many is noticed as well as a missing one.
class ListsTest : public ConfigurationTest {
protected:
    // Glues the columns of a row with blanks and the rows with commas, sorted by the same columns.
    // The second argument stands at the end of the statement, so it may bring its own WHERE.
    static QString all(const QString &columns, const QString &table) {
        return rows(u"SELECT GROUP_CONCAT(CONCAT_WS(' ',%1) ORDER BY %1) FROM %2"_s.arg(columns, table));
    }
    static QString refused(const QString &key, const QString &reason) {
        return VarnekLan::GetMessageText(u"22"_s, VarnekLan::TranslateText(key),
                                         VarnekLan::TranslateText(reason));
    }
    // A hash has no fixed order, so this suits only entries that do not depend on which is written
    // first.
    static void writeAll(const ui::Form &window, const QHash<QString, QString> &entries) {
        for (const auto &[entry, text] : entries.asKeyValueRange())
            write(window, entry, text);
    }
};

} // namespace

TEST_F(ListsTest, PeriodsStandByTheirLength) {
    // PeriodToShow counts the places in the list by length: 1 is the shift, 2 the shortest period.
    // So TERM1 shows DAY and TERM2 shows WEEK.
    database().run(
        u"UPDATE z9devi SET PeriodToShow=CASE Id WHEN 'TERM1' THEN 3 WHEN 'TERM2' THEN 4 ELSE 1 END"_s);
    auto &window = the<frmConfPeri>();
    window.ShowIt();
    EXPECT_EQ(column(window, u"grdPeriods"_s, 0), u"4H DAY WEEK"_s);
    // With 120 minutes DAY becomes shorter than 4H with its 240 and has to move before it.
    chooseId(window, u"grdPeriods"_s, u"DAY"_s);
    write(window, u"txtMin"_s, u"120"_s);
    press(window, u"cmdModify"_s);
    chooseId(window, u"grdPeriods"_s, u"WEEK"_s);
    write(window, u"txtId"_s, u" w "_s);
    press(window, u"cmdModify"_s);
    EXPECT_EQ(column(window, u"grdPeriods"_s, 0), u"DAY 4H W"_s);
    // Three periods are there and five are allowed, so A and B are taken and C is refused.
    for (const QString &id : {u"A"_s, u"B"_s, u"C"_s}) {
        writeAll(window, {{u"txtId"_s, id}, {u"txtMin"_s, u"60"_s}});
        press(window, u"cmdInsert"_s);
    }
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"OnlyPeriods"_s, u"5"_s));
    press(window, u"cmdAccept"_s);
    // 4H has an empty shift, which leaves the blank before the comma.
    EXPECT_EQ(all(u"Id,Min,Id_Shift"_s, u"z9peri"_s), u"4H 240 ,A 60 M,B 60 M,DAY 120 M,W 10080 M"_s);
    // The order is now A, B, DAY, 4H, W from place 2 on. DAY went from 3 to 4 and the former WEEK
    // from 4 to 6, so the numbers change to keep the periods the same.
    EXPECT_EQ(all(u"Id,PeriodToShow"_s, u"z9devi"_s), u"INIT 1,TERM1 4,TERM2 6"_s) << "the same";
    window.ShowIt();
    chooseId(window, u"grdPeriods"_s, u"DAY"_s);
    press(window, u"cmdDelete"_s);
    press(window, u"cmdAccept"_s);
    // Without DAY, TERM1 falls back to 1, and W moves up from 6 to 5.
    EXPECT_EQ(all(u"Id,PeriodToShow"_s, u"z9devi"_s), u"INIT 1,TERM1 1,TERM2 5"_s) << "or the shift";

    // Periods need a shift to begin with, so the window does not even open without one.
    database().run(u"DELETE FROM z9shif"_s);
    window.ShowIt();
    EXPECT_FALSE(window.visible());
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"WarnFirstShifts"_s));
}

TEST_F(ListsTest, EventTypesHaveNumbers) {
    // 50 lies below the numbers that can be chosen, and the message gives type 102 a use, so that
    // it cannot be deleted.
    database().run(u"INSERT INTO z9even VALUES (50,'Old',0);"
                   "UPDATE z9regi SET Level=102 WHERE Level=101"_s);
    auto &window = the<frmConfEvents>();
    window.ShowIt();
    chooseId(window, u"mshEvents"_s, u"102"_s);
    press(window, u"cmdDelete"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::TranslateText(u"Messages"_s)))
        << "they would become messages of the next new one";
    chooseId(window, u"mshEvents"_s, u"50"_s);
    write(window, u"txtDesc"_s, u"Older"_s);
    press(window, u"cmdModify"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::GetMessageText(u"NOTEMPTY"_s))) << "it waits for a number";
    chooseId(window, u"mshEvents"_s, u"101"_s);
    // cmbId is set by its position and begins with 100, so 155 gives 255. Position 2 gives 102
    // further down, which is taken.
    write(window, u"cmbId"_s, u"155"_s); // the last one
    press(window, u"cmdModify"_s);
    write(window, u"cmbId"_s, u"2"_s);
    write(window, u"txtDesc"_s, u"Again"_s);
    press(window, u"cmdInsert"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"REPE"_s, VarnekLan::TranslateText(u"Eevent"_s)));
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(all(u"Id,`Desc`"_s, u"z9even"_s),
              u"50 Old,100 Maintenance needed,102 Safety,255 Idea for improvement"_s);

    // A new one gets the first number that is free.
    window.ShowIt();
    write(window, u"txtDesc"_s, u"Spare part"_s);
    // No number was chosen. 100 and 102 are taken, and 101 became free when its type moved to 255.
    press(window, u"cmdInsert"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT `Desc` FROM z9even WHERE Id=101"_s), u"Spare part"_s);
}

TEST_F(ListsTest, AHolidayOfAShiftPlansTheMachinesAnew) {
    auto &window = the<frmConfExcep>();
    window.ShowIt(nullptr, {.owners = {u"M"_s}, .name = u"M-Early shift"_s});
    const auto enter = [&](const QString &day, const QString &month, const QString &year) {
        writeAll(window, {{u"txtDD"_s, day}, {u"txtMM"_s, month}, {u"txtYYYY"_s, year}});
        press(window, u"cmdInsert"_s);
    };
    // None of these five is accepted: no such day, no such month, no number, a June with 31 days,
    // and nothing at all.
    enter(u"32"_s, u"1"_s, {});
    enter(u"1"_s, u"13"_s, {});
    enter(u"x"_s, u"1"_s, {});
    enter(u"31"_s, u"6"_s, u"27"_s);
    enter({}, {}, {}); // the shift would never take place
    EXPECT_EQ(told.size(), 5);
    enter(u"6"_s, u"1"_s, {});
    // Year 0 means the same as no year, so this is the exception from the line before once more.
    enter(u"6"_s, u"1"_s, u"0"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"REPE"_s, VarnekLan::TranslateText(u"aException"_s)));
    enter(u"25"_s, u"12"_s, u"27"_s);
    EXPECT_EQ(column(window, u"grdExcep"_s, 0), u"06 01 25"_s) << "every year first";
    // Somebody else has entered one meanwhile.
    database().run(u"INSERT INTO z9shie (Id_Shift,DateMach) VALUES ('M','20280229')"_s);
    // The second row is the first of May 2026, which was there before. It gets the first machine,
    // whose code is then appended to the date.
    chooseRow(window, u"grdExcep"_s, 1);
    write(window, u"cmbId_Mach"_s, u"1"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdModify"_s); // a second press changes nothing
    press(window, u"cmdAccept"_s);
    const QString machine = rows(u"SELECT Id FROM z9mach ORDER BY `Order` LIMIT 1"_s);
    // An exception of every year is kept with the year 0000. The one from 2028 was entered by
    // somebody else and must stay.
    EXPECT_EQ(all(u"DateMach"_s, u"z9shie"_s), u"00000106,20260501%1,20271225,20280229"_s.arg(machine));
    // However many exceptions changed, the central program is told once.
    EXPECT_EQ(messagesToCentral().filter(u"[AC]"_s).size(), 1);
}

TEST_F(ListsTest, ATaskHasTheSameExceptionsOnAllItsMachines) {
    // The first of January is an exception for both tasks, the first of February only for the
    // second. The window shows each date once.
    database().run(
        u"INSERT INTO z9caue VALUES ('IM01-T','20270101IM01',0,'',0),('IM02-T','20270101IM02',0,'',0),"
        "('IM02-T','20270201IM02',1,'',0)"_s);
    auto &window = the<frmConfExcep>();
    window.ShowIt(
        nullptr, {.kind = frmConfExcep::Opening::Task, .owners = {u"IM01-T"_s, u"IM02-T"_s}, .name = u"T"_s});
    EXPECT_EQ(column(window, u"grdExcep"_s, 1), u"01 02"_s);
    chooseRow(window, u"grdExcep"_s, 0);
    press(window, u"cmdDelete"_s);
    press(window, u"cmdAccept"_s);
    // January is gone from both. February was completed for the first task, each row with the
    // machine of its own task.
    EXPECT_EQ(all(u"Id_Task,DateMach"_s, u"z9caue"_s), u"IM01-T 20270201IM01,IM02-T 20270201IM02"_s);
}

TEST_F(ListsTest, ValuesOfNumbersAreConditions) {
    QString edited = u"?"_s;
    auto &window = the<frmConfComb>();
    // An empty list means a new one. With a variable the values are conditions on it, and without
    // one they are plain texts. The Id that the window reports at the end goes to edited.
    const auto open = [&](const QString &list, const QString &variable) {
        told.clear();
        window.ShowIt(
            nullptr, {.list = list, .variable = variable, .edited = [&](const QString &id) { edited = id; }});
    };
    const auto enter = [&](const QString &value) {
        write(window, u"txtVal"_s, value);
        press(window, u"cmdInsert"_s);
        return lastTold();
    };
    open({}, u"V"_s);
    writeAll(window, {{u"txtId"_s, u"COLOURS"_s}, {u"txtDesc"_s, u"Limits"_s}});
    // The variable has to stand in quotation marks: V>3 is refused, "V">3 is accepted.
    EXPECT_EQ(enter(u"V>3"_s), VarnekLan::GetMessageText(u"ExpressionFieldName"_s, u"V"_s));
    EXPECT_EQ(enter(u"\"V\">("_s), VarnekLan::GetMessageText(u"ExpressionSyntaxError"_s));
    EXPECT_EQ(enter(u"\"V\">3"_s), QString());
    // The Id is compared with the stored lists only on saving. The window stays open with its
    // value, so another Id is enough for the second attempt.
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"REPE"_s, VarnekLan::TranslateText(u"lblComb"_s)));
    write(window, u"txtId"_s, u"LIMITS"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(edited, u"LIMITS"_s);

    open(u"LIMITS"_s, {});
    EXPECT_EQ(enter(u"a|b"_s).isEmpty(), false);
    EXPECT_EQ(enter(u"b"_s) + enter(u"B"_s), QString()) << "small and capital letters are two values";
    EXPECT_EQ(enter(u"b"_s), VarnekLan::GetMessageText(u"REPE"_s, VarnekLan::TranslateText(u"Value"_s)));
    database().run(u"INSERT INTO z9comv VALUES ('LIMITS','theirs')"_s);
    press(window, u"cmdAccept"_s);
    // BINARY sorts by the codes of the characters, which puts the quotation mark before B and B
    // before b. Otherwise the order of the two letters would be left open.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Val ORDER BY BINARY Val) FROM z9comv WHERE Id_Comb='LIMITS'"_s),
              u"\"V\">3,B,b,theirs"_s);

    open(u"LIMITS"_s, {});
    // Entered after the window was opened, so the use has to be looked up when the button is
    // pressed.
    database().run(u"INSERT INTO z9prof (Id,Var,Id_Comb) VALUES ('F1','GRADE','LIMITS')"_s);
    press(window, u"cmdDelItem"_s);
    EXPECT_TRUE(told.join(u'|').contains(u"GRADE"_s)) << told.join(u'|').toStdString();
    database().run(u"DELETE FROM z9prof WHERE Id='F1'"_s);
    press(window, u"cmdDelItem"_s);
    // An empty Id tells the caller that the list is gone.
    EXPECT_EQ(edited, QString());
    // Adds the lists and their values, so 0 means that neither is left.
    EXPECT_EQ(rows(u"SELECT (SELECT COUNT(*) FROM z9comb WHERE Id='LIMITS')+COUNT(*) FROM z9comv WHERE "
                   "Id_Comb='LIMITS'"_s),
              u"0"_s);
}

TEST_F(ListsTest, AProductTakesItsOwnFactorsToAMachine) {
    auto &window = the<frmConfMaPr>();
    window.ShowIt();
    EXPECT_FALSE(hand::control<TarskButton>(window, u"cmdInsert"_s).enabled()) << "first a machine";
    VarnekUti::SelectCodeItem(u"PK01"_s, &hand::control<ui::ComboBox>(window, u"cmbMachine"_s), false);
    EXPECT_EQ(column(window, u"mshProducts"_s, 0, 1), u"BOX100 BOX150"_s);
    const auto enter = [&](const QString &product) {
        write(window, u"txtProductId"_s, product);
        press(window, u"cmdInsert"_s);
    };
    enter(u"nothing"_s);
    EXPECT_TRUE(lastTold().contains(VarnekLan::GetMessageText(u"NotToChoose"_s, u"NOTHING"_s)));
    enter(u"box100"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"REPE"_s, VarnekLan::TranslateText(u"Product"_s)));
    // These factors are the product's own, and HOUS100 has to bring them along to the machine
    // without anyone typing them.
    database().run(u"UPDATE z9prod SET Equiv=2,Weight=0.5 WHERE Id='HOUS100'"_s);
    enter(u"hous100"_s);
    chooseId(window, u"mshProducts"_s, u"BOX100"_s);
    write(window, u"txtProductId"_s, u"PUMP100"_s);
    // Called by hand, since writing into the box does not move the focus. It comes before the
    // weight, so that the typed weight is the last word.
    window.txtProductId_LostFocus();
    write(window, u"txtWeight"_s, u"0.0004"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    // Four places are needed to tell 0.0004 from 0.
    EXPECT_EQ(all(u"Id,Equiv,ROUND(Weight,4),Y0"_s, u"z9mapr"_s),
              u"PK01-BOX150 1 3.1000 75,PK01-HOUS100 2 0.5000 0,PK01-PUMP100 1 0.0004 75"_s);
}

TEST_F(ListsTest, ATerminalKeepsItsDashboardsUnderAnotherName) {
    auto &window = the<frmConfDevices>();
    window.ShowIt();
    const auto insert = [&](const QString &id) {
        write(window, u"txtId"_s, id);
        press(window, u"cmdInsert"_s);
    };
    // A name may not be empty, begin with a digit, hold a dot, be CENTRAL or have nine characters.
    for (const char *wrong : {"", "1A", "A.B", "CENTRAL", "TOOLONG99"}) {
        insert(QString::fromLatin1(wrong));
        EXPECT_FALSE(lastTold().isEmpty()) << wrong;
    }
    struct {
        const char *entry, *wrong, *right;
    } const entries[] = {
        {"txtURL", "no address", ""},        {"txtURL", "Plan=a|b", ""},
        {"txtURL", "Plan=a'b", "a=b=c"},     {"txtAutoLogOut", "", "0"},
        {"txtAutoLogOut", "40000", "32767"}, {"txtScrWait", "2147483648", "100000"},
        {"txtMAC", "00-11-22-33-44-55", ""}, {"txtMAC", "00:11:22:33:44", "00:11:22:33:44:5f"},
        {"txtDataCust", "a#b", "a]b"}};
    // Each wrong entry is replaced by its right one after the refusal, so there is only one reason
    // to refuse in each round, and the insertion after the loop finds all entries right.
    for (const auto &[entry, wrong, right] : entries) {
        write(window, QLatin1StringView(entry), QLatin1StringView(wrong));
        insert(u"new_1"_s);
        EXPECT_FALSE(lastTold().isEmpty()) << wrong;
        write(window, QLatin1StringView(entry), QLatin1StringView(right));
    }
    insert(u"new_1"_s);
    EXPECT_EQ(lastTold(), QString());
    const QString dashboards = rows(u"SELECT COUNT(*) FROM z9tade WHERE Id_Devi='TERM1'"_s);
    database().run(u"INSERT INTO z9regi (Id,DestinationType,Destination) VALUES ('R',1,'TERM1')"_s);
    // Makes TERM1 the terminal that the test runs on, and gives the former one back at the end, so
    // that other tests do not inherit it.
    const ScopedValue own(program().device.CurrentDeviceId, u"TERM1"_s);
    chooseId(window, u"mshDevices"_s, u"TERM1"_s);
    write(window, u"txtId"_s, u"HALL"_s);
    press(window, u"cmdModify"_s);
    chooseId(window, u"mshDevices"_s, u"TERM2"_s);
    // TERM2 shall keep a single machine, in the same saving in which the other terminal gets its
    // new name.
    write(window, u"txtProcesses"_s, u"AS01"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_FALSE(window.visible()) << lastTold().toStdString();
    EXPECT_EQ(all(u"Id"_s, u"z9devi"_s), u"HALL,INIT,NEW_1,TERM2"_s);
    EXPECT_EQ(program().device.CurrentDeviceId, u"HALL"_s) << "it is this one";
    EXPECT_EQ(Devi::NewName(u"TERM1"_s), u"HALL"_s) << "for those that are off";
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tade WHERE Id_Devi='HALL'"_s), dashboards);
    EXPECT_EQ(rows(u"SELECT Destination FROM z9regi WHERE Id='R'"_s), u"HALL"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9dema WHERE Id_Devi='HALL'"_s), u"7"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id_Mach) FROM z9dema WHERE Id_Devi='TERM2'"_s), u"AS01"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9dema WHERE Id_Devi='NEW_1'"_s), u"12"_s);
    // Of "a=b=c" only the last equals sign divides. The one before it is kept as %61, which is its
    // code in decimal.
    EXPECT_EQ(
        rows(u"SELECT CONCAT_WS(' ',URL,AutoLogOut,ScrWait,MAC,DataCust) FROM z9devi WHERE Id='NEW_1'"_s),
        u"a%61b=c 32767 100000 00:11:22:33:44:5f a]b"_s);
}

TEST_F(ListsTest, WhoSeesNoCostsChoosesTheSameFigures) {
    // Clears a single role and leaves the others. The 1 has 64 bits because Roles has them, and
    // the former roles come back at the end.
    const ScopedValue roles(program().person.Roles,
                            program().person.Roles & ~(qint64(1) << Pers::SeesConsumption));
    auto &window = the<frmConfDevices>();
    window.ShowIt();
    chooseId(window, u"mshDevices"_s, u"TERM1"_s);
    const auto &figures = hand::control<ui::ComboBox>(window, u"cmbDefRatio"_s);
    // Counted from the end, because the position of the last figure depends on how many this
    // person sees. What is stored has to be its fixed number, 4.
    write(window, u"cmbDefRatio"_s, QString::number(figures.listCount() - 1)); // MTBF
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT DefRatio FROM z9devi WHERE Id='TERM1'"_s), u"4"_s);
}

TEST_F(ListsTest, TerminalsKeepTheirPlacesOrMoveWithTheirMachines) {
    // A terminal without areas and machines. Another name must not be taken as a reason to give it
    // some.
    database().run(u"INSERT INTO z9devi (Id) VALUES ('BARE')"_s);
    auto &window = the<frmConfDevices>();
    window.ShowIt();
    chooseId(window, u"mshDevices"_s, u"BARE"_s);
    write(window, u"txtId"_s, u"EMPTY"_s);
    press(window, u"cmdModify"_s);
    chooseId(window, u"mshDevices"_s, u"TERM1"_s);
    write(window, u"txtLines"_s, u"HALL2"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_FALSE(window.visible()) << lastTold().toStdString();
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9devi WHERE Id='EMPTY'"_s), u"1"_s);
    EXPECT_EQ(
        rows(u"SELECT COUNT(*) FROM z9deli d LEFT JOIN z9dema m USING (Id_Devi) WHERE Id_Devi='EMPTY'"_s),
        u"0"_s);
    // Only HALL2 was entered. The areas below it come along, and the machines are those of these
    // areas, not the former ones.
    EXPECT_EQ(all(u"Id_Line"_s, u"z9deli WHERE Id_Devi='TERM1'"_s), u"ASSY,HALL2,PACK"_s);
    EXPECT_EQ(all(u"Id_Mach"_s, u"z9dema WHERE Id_Devi='TERM1'"_s), u"AS01,AS02,AS03,PK01,PK02"_s);
}
