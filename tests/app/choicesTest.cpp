/*
 * Fills lists of choices and checks what they show and which code or id each position stands for.
 * State and table rows are set before the calls that read them. Where one combo box is filled
 * twice, the counts also show that a fill replaces the old entries. The last test answers a whole
 * dialogue on the keypad, with its answers queued before the call that asks.
 */
#include "app/choices.h"
#include "app/frmEnterNumber.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

class ChoicesTest : public ProgramTest {
protected:
    static QStringList entriesOf(const ui::ComboBox &combo) {
        QStringList entries;
        for (int entry = 0; entry < combo.listCount(); ++entry)
            entries << combo.list(entry);
        return entries;
    }
    ui::ComboBox combo;
};

TEST_F(ChoicesTest, ShowsTheColumnOfThePersonsLanguage) {
    program().person.Lang = u"sk"_s;
    modGUI_Uti::FillLanguageCombo(&combo);
    EXPECT_EQ(entriesOf(combo).join(u' '), u"de en es it pt sk zh"_s);
    EXPECT_EQ(combo.text(), u"sk"_s);
    // One slot for each language in the order of the list above: sk is sixth, so 30AL stands
    // sixth.
    EXPECT_EQ(modGUI_Uti::LanguageSlotList(3, 9, u"30AL"_s), u"0AL,0AL,0AL,0AL,0AL,30AL,0AL,"_s);
    program().person.Lang = u"fr"_s;
    EXPECT_EQ(modGUI_Uti::LanguageIndex(), 0);
}

TEST_F(ChoicesTest, FindsNumberedTextsInTheirOrder) {
    const modGUI_Uti::NumberedTexts classes{u"TUClass_"_s, 0, 19};
    modGUI_Uti::FillNumberedTextList(&combo, classes);
    ASSERT_EQ(combo.listCount(), 20);
    // The list is in the order of its texts, so a code must lead to a position and the text there
    // back to the code.
    for (int code = 0; code <= 19; ++code) {
        const int place = modGUI_Uti::NumberedTextPosition(code, classes);
        EXPECT_EQ(modGUI_Uti::NumberedTextCode(combo.list(place), classes), code);
    }
    EXPECT_LT(combo.list(0), combo.list(1));
    EXPECT_EQ(modGUI_Uti::NumberedTextCode(u"?"_s, classes), 0);

    modGUI_Uti::FillScheduleStatusCombo(&combo, false);
    EXPECT_EQ(combo.listIndex(), 1);
    EXPECT_EQ(entriesOf(combo).size(), 9);
    EXPECT_EQ(combo.list(2), u"Scheduled"_s);
    QStringList labels{u"A"_s, u"B"_s};
    modGUI_Uti::AppendPercentLabels(true, labels, {0.125, 1});
    EXPECT_EQ(labels.join(u' '), u"A[12.50%] B"_s);
}

TEST_F(ChoicesTest, OffersTheProgramsThatMeasureAProductOnAMachine) {
    // P-C is measured on M10 and P1-D belongs to product P1, so matching ids by mere beginnings
    // would offer too much for P on M1.
    database().run(u"INSERT INTO z9prpg (Id,`Desc`) VALUES ('P-b','Belt'),('P-A','All'),('P-C','Cap'),"
                   "('P1-D','Other');INSERT INTO z9meas (Id,Id_Mach) VALUES ('P-b-LEN-20240101','M1'),"
                   "('P-C-LEN-20240101','M10'),('P1-D-LEN-20240101','M1')"_s);
    // The empty first id belongs to the prompt, which keeps ids and list positions parallel.
    EXPECT_EQ(modGUI_Uti::FillProgramCombo(u"P"_s, {}, &combo).join(u','), u",A,C,b"_s);
    EXPECT_EQ(entriesOf(combo).join(u','), u"Click to select,A-All,C-Cap,b-Belt"_s);
    EXPECT_EQ(modGUI_Uti::FillProgramCombo(u"P"_s, u"M1"_s, &combo).join(u','), u",b"_s);
    EXPECT_EQ(combo.listIndex(), 0);
    EXPECT_EQ(modGUI_Uti::FillProgramCombo({}, u"M1"_s, &combo).size(), 1);
}

TEST_F(ChoicesTest, SubscribesToTheNextStopOfAMachine) {
    database().run(u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M1','Press');"
                   "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('ANA','M1')"_s);
    Pers person;
    person.Id = u"ANA"_s;
    SetCurrentPerson(person);
    program().device.CurrentDeviceId = u"T1"_s;
    auto &keypad = the<frmEnterNumber>();
    QStringList titles, answers{u"M1-Press"_s, u"0"_s, u"3"_s};
    const auto answer = [&](const auto &again) -> void {
        QTimer::singleShot(0, &keypad, [&, again] {
            titles << keypad.caption();
            const QString text = answers.takeFirst();
            // Queued before the click, so that the next answer is already pending when the click
            // leads to another question.
            if (!answers.isEmpty())
                again(again);
            if (text == "M1-Press"_L1)
                hand::control<ui::ListBox>(keypad, u"lstSelect"_s).setText(text);
            else
                hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(text);
            emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
        });
    };
    answer(answer);
    ShownMessages messages;
    modGUI_Uti::AddSubscription();
    EXPECT_EQ(messages.texts, QStringList(u"Enter a whole number of minutes, at least 1."_s));
    // 0 was refused and asked again; 3 minutes became 3 * 60 = 180 seconds.
    EXPECT_EQ(database().run(u"SELECT Id_Pers,Id_Mach,SubsType,`Condition` FROM z9subs"_s).trimmed(),
              u"ANA\tM1\t1\t[SECS]>180"_s);
    EXPECT_TRUE(titles.join(u',').startsWith(u"Subscription"_s)) << titles.join(u',').toStdString();
}
