/*
 * Checks the window of time usage states against the table z9tius: what it stores, what it refuses
 * and what it asks first. The fixture shows the window, and its helpers choose a state by code,
 * fill an entry of whatever control type and read stored columns back. Tests prepare rows by SQL
 * and call ShowIt again so that the window reads them. Entries are judged when cmdInsert,
 * cmdModify or cmdDelete is pressed, while cmdAccept does the saving, so many checks look at the
 * messages in told before anything is stored.
 */
#include "app/choices.h"
#include "config/frmConfExcep.h"
#include "config/frmConfTimeUsages.h"
#include "tests/config/ConfigurationTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;

class TimeUsagesTest : public ConfigurationTest {
protected:
    TimeUsagesTest() {
        window.load();
        window.ShowIt();
    }
    // Searches column 2 for the code, starting at row 1. An unknown code fails the test here, as
    // the steps that follow would otherwise work on whatever was chosen before.
    void chooseState(const QString &id) {
        for (int row = 1; row < grid().rows(); ++row) {
            if (grid().cellText(row, 2) == id)
                return chooseRow(window, u"mshTimeUsages"_s, row);
        }
        ADD_FAILURE() << id.toStdString();
    }
    ui::GridBase &grid() { return hand::control<ui::GridBase>(window, u"mshTimeUsages"_s); }
    // Text and combo boxes are found by their plain name. Anything else is taken for a check box,
    // where a dot separates the name from the index: "chkWdays.6" is chkWdays with index 6, and
    // "chkTypeDef" gets -1 for no index. The text "1" ticks the box and "0" clears it.
    void set(const QString &entry, const QString &text) {
        if (window.find<ui::TextBox>(entry) || window.find<ui::ComboBox>(entry))
            write(window, entry, text);
        else
            hand::control<ui::CheckBox>(window, entry.section(u'.', 0, 0),
                                        entry.section(u'.', 1).isEmpty() ? -1
                                                                         : entry.section(u'.', 1).toInt())
                .setValue(text.toInt());
    }
    // The columns come back as one text with bars between them. CONCAT_WS leaves out a NULL
    // together with its bar, so a missing field shifts those behind it, while an empty string
    // keeps its place.
    static QString stored(const QString &columns, const QString &id) {
        return rows(u"SELECT CONCAT_WS('|',%1) FROM z9tius WHERE Id='%2'"_s.arg(columns, id));
    }

    frmConfTimeUsages window;
};

TEST_F(TimeUsagesTest, ANewStateStandsBehindTheChosenOneAndIsPlanned) {
    chooseState(u"BRK"_s);
    for (const auto &[entry, text] :
         std::initializer_list<std::pair<QString, QString>>{{u"txtId"_s, u"lun"_s},
                                                            {u"txtDescription"_s, u"Lunch"_s},
                                                            {u"txtMaxTime"_s, u"45"_s},
                                                            {u"cmbTUNext"_s, u"6"_s}, // the one before
                                                            {u"cmbTUClass"_s, u"3"_s},
                                                            {u"chkWdays.1"_s, u"1"_s},
                                                            {u"chkWdays.6"_s, u"1"_s},
                                                            {u"txtScheTime"_s, u"06:30"_s}})
        set(entry, text);
    // From here on the description box holds the German text; Lunch was typed before the language
    // changed, and both must be stored.
    hand::control<ui::ComboBox>(window, u"cmbLang"_s).setText(u"de"_s);
    set(u"txtDescription"_s, u"Mittag"_s);
    // The class number is read from the text that the list shows, because the position 3 chosen
    // above need not be the number that is stored.
    const int chosenClass = modGUI_Uti::NumberedTextCode(
        hand::control<ui::ComboBox>(window, u"cmbTUClass"_s).text(), {u"TUClass_"_s, 0, 19});
    press(window, u"cmdInsert"_s);
    EXPECT_EQ(told, QStringList());
    // cmdInsert only prepares the new state; nothing may be in the table before cmdAccept.
    EXPECT_EQ(stored(u"Id"_s, u"LUN"_s), QString());
    press(window, u"cmdAccept"_s);
    EXPECT_FALSE(window.visible());
    // Level 2 and type 1 were not typed, they stayed from the chosen BRK. The weekdays are bits:
    // days 1 and 6 give 2 + 64 = 66. The time loses its colon, so 06:30 is stored as 0630.
    EXPECT_EQ(stored(u"Level,Desc_en,Desc_de,MaxTime,TUType,Id_TUNext,WDays,ScheTime,TUClass"_s, u"LUN"_s),
              u"2|Lunch|Mittag|45|1|PR<|66|0630|"_s + QString::number(chosenClass));
    // The new state directly follows the chosen one: with BRK at 7, LUN must stand at 8, and 8 - 1
    // is 7 again.
    EXPECT_EQ(stored(u"`Order`-1"_s, u"LUN"_s), stored(u"`Order`"_s, u"BRK"_s));
    EXPECT_TRUE(messagesToCentral().contains(u"[AC]"_s));
}

TEST_F(TimeUsagesTest, RefusesWhatStatesCannotBe) {
    // CLEA becomes the one state that stands for type 1. BRK has that type as well, so ticking
    // chkTypeDef for a state made from it has to be refused.
    database().run(u"UPDATE z9tius SET TypeDef=(Id='CLEA') WHERE TUType=1"_s);
    window.ShowIt();
    struct Case {
        const char *message;
        QList<std::pair<QString, QString>> entries;
    };
    // Reserved and existing codes are typed in small letters and must be recognised all the same.
    // A time without a day and a day without a time are both refused, with different messages.
    for (const Case &c : {
             Case{"CodReserved", {{u"txtId"_s, u"idl"_s}}},
             {"NOTEMPTY", {{u"txtDescription"_s, u" "_s}}},
             {"SelectDay", {{u"txtScheTime"_s, u"06:30"_s}}},
             {"NOTEMPTY", {{u"chkWdays.2"_s, u"1"_s}}},
             {"OnlyOneTypeDef", {{u"chkTypeDef"_s, u"1"_s}}},
             {"REPE", {{u"txtId"_s, u"clea"_s}}},
         }) {
        // Choosing BRK again gives valid entries to begin with, so the wrong entry of the case
        // before does not disturb this one and a single message can be expected.
        chooseState(u"BRK"_s);
        set(u"txtId"_s, u"NEW"_s);
        for (const auto &[entry, text] : c.entries)
            set(entry, text);
        told.clear();
        press(window, u"cmdInsert"_s);
        // This stops the test when nothing was said, because first() below needs an element.
        ASSERT_EQ(told.size(), 1) << c.message;
        EXPECT_TRUE(told.first().endsWith(
            VarnekLan::GetMessageText(QLatin1StringView(c.message), VarnekLan::TranslateText(u"ETIUS"_s))))
            << told.first().toStdString();
    }
    // Each text is an entry and its wrong value, split at the equals sign. "txtLevel=" still gives
    // two parts, the second one empty. Levels 0 and 4 lie just outside the accepted range. Only
    // the number of messages is checked here, not which one came.
    for (const char *wrong : {"txtLevel=0", "txtLevel=4", "txtLevel=", "txtId=A-1", "txtDescription=A-1",
                              "txtDescription=A|1", "txtMaxTime=x", "txtURL=page", "txtScheTime=25:00"}) {
        const QStringList parts = QString::fromLatin1(wrong).split(u'=');
        chooseState(u"BRK"_s);
        set(u"txtId"_s, u"NEW"_s);
        set(parts[0], parts[1]);
        told.clear();
        press(window, u"cmdInsert"_s);
        EXPECT_EQ(told.size(), 1) << wrong;
    }
    // None of the refused inserts may have left something to save.
    EXPECT_FALSE(hand::control<>(window, u"cmdAccept"_s).enabled());
}

// The wrong text comes into sight; what stood so in another language before holds nobody up.
// What the past looks like, also that of some months ago.
TEST_F(TimeUsagesTest, ARecordedStateKeepsItsCodeAndStaysOne) {
    // The second round proves that the older records in z9tstu_h are searched too, not only
    // z9tstu.
    for (const char *table : {"z9tstu", "z9tstu_h"}) {
        // The rows of the round before go first. In the second round z9tstu therefore no longer
        // holds OLD, and a refusal can only come from z9tstu_h. MachDate is the machine code
        // followed by a stamp: IM01 and 20260101060000.
        database().run(u"DELETE FROM z9tius WHERE Id='OLD';DELETE FROM z9tstu WHERE Id_TU='OLD';"
                       "INSERT INTO z9tius (Id,`Order`,Level,Desc_en,TUType) VALUES ('OLD',90,2,'Old',1);"
                       "INSERT INTO %1 (Id,MachDate,Id_TU) VALUES ('X','IM0120260101060000','OLD')"_s.arg(
                           QLatin1StringView(table)));
        window.ShowIt();
        // Chooses OLD anew before the press, so that an entry refused earlier does not remain. An
        // empty entry name changes nothing, which is what cmdDelete needs.
        const auto isRefused = [&](const QString &button, const QString &entry, const QString &text) {
            chooseState(u"OLD"_s);
            if (!entry.isEmpty())
                set(entry, text);
            told.clear();
            press(window, button);
            return lastTold().contains(VarnekLan::TranslateText(u"RecordedStates"_s));
        };
        EXPECT_TRUE(isRefused(u"cmdDelete"_s, {}, {})) << table;
        EXPECT_TRUE(isRefused(u"cmdModify"_s, u"txtId"_s, u"NEW"_s)) << table;
        EXPECT_TRUE(isRefused(u"cmdModify"_s, u"cmbTUType"_s, QString::number(Tius::Title))) << table;
        // Of another type only after a question.
        const auto &accept = hand::control<>(window, u"cmdAccept"_s);
        // No has to come first: after Yes there is a change to save and cmdAccept stays enabled,
        // so the check for No would fail.
        for (const VarnekLan::Answer answer : {VarnekLan::No, VarnekLan::Yes}) {
            chooseState(u"OLD"_s);
            set(u"cmbTUType"_s, QString::number(Tius::Failure));
            answers = {answer};
            press(window, u"cmdModify"_s);
            EXPECT_TRUE(lastTold().contains(u"OLD"_s)) << table;
            EXPECT_EQ(accept.enabled(), answer == VarnekLan::Yes) << table;
        }
    }
}

TEST_F(TimeUsagesTest, WhatWasChangedIsSavedBeforeItsExceptionsOpen) {
    chooseState(u"BRK"_s);
    set(u"txtDescription"_s, u"Five o'clock tea"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdExceptions"_s);
    // cmdExceptions has saved the pending change by itself, without cmdAccept. The straight
    // apostrophe that was typed is stored as the typographic one.
    EXPECT_EQ(stored(u"Desc_en"_s, u"BRK"_s), u"Five o’clock tea"_s);
    EXPECT_TRUE(the<frmConfExcep>().visible());
    the<frmConfExcep>().unload();

    // Nor does anything open for what somebody else has deleted meanwhile.
    chooseState(u"BRK"_s);
    set(u"txtDescription"_s, u"Tea"_s);
    press(window, u"cmdModify"_s);
    database().run(u"DELETE FROM z9tius WHERE Id='BRK'"_s);
    // Yes to saving, then No when the window finds that BRK has been deleted.
    answers = {VarnekLan::Yes, VarnekLan::No};
    press(window, u"cmdExceptions"_s);
    EXPECT_FALSE(the<frmConfExcep>().visible());
    EXPECT_FALSE(hand::control<>(window, u"cmdDelete"_s).enabled());
}

TEST_F(TimeUsagesTest, AStateThatIsStillToComeStays) {
    database().run(u"INSERT INTO z9tius (Id,`Order`,Level,Desc_en,TUType) VALUES ('SUM',90,2,'Summer',4)"_s);
    window.ShowIt();
    // Each row is the rest of an INSERT statement, paired with the name of the text that must
    // appear in the refusal. The calendar entry lies in 2099, so it is still to come.
    for (const auto &[row, name] : std::initializer_list<std::pair<QString, QString>>{
             {u"z9tstf SET Id='X',MachDate='IM0120990801060000',Id_Author='ADMIN',Id_TU='SUM'"_s,
              u"CalendarTS"_s},
             {u"z9sche SET Id='X',OrderId='X',Status=1,Id_TU='SUM'"_s, u"ViewSchedule"_s},
             {u"z9moni SET Id_Mach='IM01',PType=35,ResSuff='SUM'"_s, u"TheSignals"_s}}) {
        database().run(u"INSERT INTO "_s + row);
        chooseState(u"SUM"_s);
        told.clear();
        press(window, u"cmdDelete"_s);
        EXPECT_TRUE(lastTold().contains(VarnekLan::TranslateText(name))) << name.toStdString();
        // The row is removed with parts of its own text: the word before the first space is the
        // table, and what follows the last comma is the condition, such as z9tstf and Id_TU='SUM'.
        // The assignment with SUM must therefore stay last. Without this, the next round would
        // have two reasons to refuse.
        database().run(u"DELETE FROM %1 WHERE %2"_s.arg(row.section(u' ', 0, 0), row.section(u',', -1)));
    }
}

TEST_F(TimeUsagesTest, AnotherStateCanStandForItsType) {
    // The flag is taken from all states first, whatever their type, so FAI is certain to be the
    // only one that has it.
    database().run(u"UPDATE z9tius SET TypeDef=0; UPDATE z9tius SET TypeDef=1 WHERE Id='FAI'"_s);
    const QString type = stored(u"TUType"_s, u"FAI"_s);
    database().run(
        u"INSERT INTO z9tius (Id,`Order`,Level,Desc_en,TUType) VALUES ('NEW',90,2,'New',%1)"_s.arg(type));
    window.ShowIt();
    chooseState(u"NEW"_s);
    set(u"chkTypeDef"_s, u"1"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    // Two states holding the flag would come back joined, as in "FAI,NEW", so comparing with a
    // single code also proves that there is just one.
    const auto standing = [&] {
        return rows(u"SELECT GROUP_CONCAT(Id) FROM z9tius WHERE TypeDef<>0 AND TUType="_s + type);
    };
    EXPECT_EQ(standing(), u"NEW"_s);
    // The reserved one takes it back, whether the other one is gone or only gives it up.
    for (const QString &button : {u"cmdModify"_s, u"cmdDelete"_s}) {
        // FAI has the flag after the first round, so it is handed to NEW again. cmdDelete has to
        // be the last round because it removes NEW.
        database().run(u"UPDATE z9tius SET TypeDef=(Id='NEW') WHERE TUType="_s + type);
        window.ShowIt();
        chooseState(u"NEW"_s);
        set(u"chkTypeDef"_s, u"0"_s);
        press(window, button);
        press(window, u"cmdAccept"_s);
        EXPECT_EQ(standing(), u"FAI"_s) << button.toStdString();
    }
}

TEST_F(TimeUsagesTest, ShowsTheLanguageWhoseTextIsWrong) {
    // These English and Italian texts would be refused if typed now, but they already stand in the
    // table.
    database().run(u"UPDATE z9tius SET Desc_en='Coffee-break',Desc_it='a-b' WHERE Id='BRK'"_s);
    window.ShowIt();
    chooseState(u"BRK"_s);
    auto &language = hand::control<ui::ComboBox>(window, u"cmbLang"_s);
    language.setText(u"de"_s);
    set(u"txtDescription"_s, u"Kaffee-Pause"_s);
    // The wrong German text is out of sight when cmdModify is pressed; the window has to switch
    // back to it by itself.
    language.setText(u"en"_s);
    press(window, u"cmdModify"_s);
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(language.text(), u"de"_s);
    EXPECT_EQ(hand::control<ui::TextBox>(window, u"txtDescription"_s).text(), u"Kaffee-Pause"_s);
    set(u"txtDescription"_s, u"Kaffeepause"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    // Only the German text has changed; the two old ones pass unaltered although they break the
    // rule.
    EXPECT_EQ(stored(u"Desc_de,Desc_en,Desc_it"_s, u"BRK"_s), u"Kaffeepause|Coffee-break|a-b"_s);
}

TEST_F(TimeUsagesTest, TheAdministratorsOwnLanguageStandsForThoseNobodyTyped) {
    set(u"txtId"_s, u"ROB"_s);
    set(u"txtLevel"_s, u"1"_s);
    set(u"cmbTUType"_s, QString::number(Tius::Failure));
    set(u"txtDescription"_s, u"Robot fault"_s);
    hand::control<ui::ComboBox>(window, u"cmbLang"_s).setText(u"de"_s);
    set(u"txtDescription"_s, u"Roboter gestört"_s);
    press(window, u"cmdInsert"_s);
    press(window, u"cmdAccept"_s);
    // Spanish was not typed and gets the English text, which was entered before the list was
    // switched, rather than the German one that was typed last.
    EXPECT_EQ(stored(u"Desc_en,Desc_de,Desc_es"_s, u"ROB"_s), u"Robot fault|Roboter gestört|Robot fault"_s);
}

TEST_F(TimeUsagesTest, SaysWhatANewStateStillNeeds) {
    // Adds a complete state and returns what was said beyond the first message. ShowIt is needed
    // in each call because a successful cmdAccept closes the window.
    const auto addState = [&](const QString &id, int type) {
        told.clear();
        window.ShowIt();
        set(u"txtId"_s, id);
        set(u"txtLevel"_s, u"1"_s);
        set(u"cmbTUType"_s, QString::number(type));
        set(u"txtDescription"_s, id);
        press(window, u"cmdInsert"_s);
        press(window, u"cmdAccept"_s);
        return told.mid(1); // after the question whether to save
    };
    EXPECT_EQ(addState(u"ROB"_s, Tius::Failure),
              QStringList{VarnekLan::GetMessageText(u"TimeUsagesOfNoMachine"_s, u"ROB"_s,
                                                    VarnekLan::TranslateText(u"MEPRelations"_s))});
    // A title gets no such message, though no machine offers it either.
    EXPECT_EQ(addState(u"HEAD"_s, Tius::Title), QStringList());
    database().run(u"DELETE FROM z9mtp1"_s); // now every machine offers each
    EXPECT_EQ(addState(u"NEW"_s, Tius::Failure), QStringList());
}

TEST_F(TimeUsagesTest, WhatIsUsedOrReservedStays) {
    // LAST names FREE as its next state, which is what keeps FREE from being deleted.
    database().run(u"INSERT INTO z9tius (Id,`Order`,Level,Desc_en,TUType,Id_TUNext) VALUES "
                   "('FREE',90,2,'Free',1,''),('LAST',91,2,'Last',1,'FREE')"_s);
    window.ShowIt();
    const int all = grid().rows();
    for (const char *id : {"FAI", "BRK", "FREE"}) { // reserved, of machines, followed by another one
        chooseState(QString::fromLatin1(id));
        told.clear();
        press(window, u"cmdDelete"_s);
        EXPECT_EQ(told.size(), 1) << id;
        EXPECT_EQ(grid().rows(), all) << id;
    }
    chooseState(u"FAI"_s);
    // A reserved state keeps its code, but its description may still be changed, as the next steps
    // show.
    EXPECT_FALSE(hand::control<ui::TextBox>(window, u"txtId"_s).enabled());
    set(u"txtDescription"_s, u"Why?"_s);
    press(window, u"cmdModify"_s);
    // The order matters: once LAST is marked for deletion nothing leads to FREE any more, so both
    // can go with one cmdAccept.
    for (const char *id : {"LAST", "FREE"}) {
        chooseState(QString::fromLatin1(id));
        press(window, u"cmdDelete"_s);
    }
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(stored(u"Desc_en"_s, u"FAI"_s), u"Why?"_s);
    // The grid counts its heading row, so there were all - 1 states, and two are deleted. With 20
    // rows that is 19 states before and 17 after.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tius"_s).toInt(), all - 3);
}

TEST_F(TimeUsagesTest, StatesStayWhereTheyCanBeChosen) {
    const int all = grid().rows();
    chooseState(u"TIDL"_s); // a title
    press(window, u"cmdDelete"_s);
    // BRK would lose the title it stands under, so the refusal names it.
    EXPECT_TRUE(lastTold().contains(u"BRK"_s));
    EXPECT_EQ(grid().rows(), all);
    // Rows are moved one by one: the user is told at the end.
    database().run(u"INSERT INTO z9tius (Id,`Order`,Level,Desc_en,TUType) VALUES "
                   "('ONE',90,1,'One',1),('TWO',91,2,'Two',1),('T',92,1,'Title',5),('BEL',93,2,'Below',1),"
                   "('DEEP',94,3,'Deep',1)"_s);
    // A state below another one is offered only under a title. TWO follows ONE and DEEP follows
    // BEL, neither of them a title, so both are reported. BEL stands under the title T and is not.
    window.ShowIt();
    chooseState(u"ONE"_s);
    set(u"txtDescription"_s, u"First"_s);
    press(window, u"cmdModify"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"NeverOffered"_s, u"TWO, DEEP"_s));
    // The message does not prevent the saving.
    EXPECT_EQ(stored(u"Desc_en"_s, u"ONE"_s), u"First"_s);
}
