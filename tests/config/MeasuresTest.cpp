// Who configures what is measured: programs with their measures, sources and issue codes.
#include "config/frmConfSPC.h"
#include "config/frmConfSPCDataSource.h"
#include "config/frmConfSPCIssues.h"
#include "config/frmConfSPCLimits.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

namespace {

using Entries = QList<std::pair<QString, QString>>;

// Each test starts with the product HOUS100 chosen and without programs, measures, samples or
// alerts. Unlike the machines, programs and measures are stored as soon as their insert, modify or
// delete button is pressed, so the tests read the tables right after it.
class MeasuresConfigurationTest : public ConfigurationTest {
protected:
    MeasuresConfigurationTest() {
        // The tables are emptied before the window loads, so that it doesn't show rows that are
        // gone.
        database().run(u"DELETE FROM z9prpg;DELETE FROM z9meas;DELETE FROM z9spcd;DELETE FROM z9spca"_s);
        window.load();
        window.ShowIt();
        chooseProduct(u"HOUS100"_s);
        told.clear();
    }
    // The window takes the product over when its entry loses the focus. Setting the text doesn't
    // do that, so the handler is called by hand.
    void chooseProduct(const QString &id) {
        hand::control<ui::TextBox>(window, u"txtProductId"_s).setText(id);
        window.txtProductId_LostFocus();
    }
    void enter(const Entries &entries) {
        for (const auto &[entry, text] : entries)
            write(window, entry, text);
    }
    // The new program is the chosen one afterwards, so insertMeasure() can follow directly and
    // puts its measure there.
    void insertProgram(const QString &id) {
        enter({{u"txtProgramId"_s, id}, {u"txtDescProgram"_s, u"Sizes"_s}});
        press(window, u"cmdProgIns"_s);
    }
    // The start becomes part of the Id, which is product, program, measure and time. D1 in program
    // A from 01/01/2026 8:00:00 is HOUS100-A-D1-20260101080000. The day comes first: 01/03/2026
    // gives 20260301.
    void enterMeasure(const QString &id, const QString &since = u"01/01/2026"_s) {
        enter({{u"txtMeasureId"_s, id},
               {u"txtDescMeasure"_s, u"Size "_s + id},
               {u"txtSizeSb"_s, u"2"_s},
               {u"cmbDataSource"_s, u"0"_s},
               {u"txtSinceDate"_s, since},
               {u"txtSinceTime"_s, u"8:00:00"_s}});
        auto &machines = hand::control<ui::ComboBox>(window, u"cmbMachine"_s);
        VarnekUti::SelectCodeItem(u"IM01"_s, &machines, false);
    }
    void insertMeasure(const QString &id) {
        enterMeasure(id);
        press(window, u"cmdMeasIns"_s);
    }
    void chooseMeasure(const QString &id) { chooseId(window, u"mshMeasure"_s, id); }
    // Takes the table's name without its z9 and gives the Ids in order with a space between them,
    // so one comparison shows missing and surplus rows alike.
    static QString ids(const QString &table) {
        return rows(u"SELECT GROUP_CONCAT(Id ORDER BY Id SEPARATOR ' ') FROM z9"_s + table);
    }

    frmConfSPC window;
};

} // namespace

TEST_F(MeasuresConfigurationTest, AProgramGetsItsLimitsFromSamplesAndGoesToAnotherProduct) {
    insertProgram(u"DIM"_s);
    for (const QString &id : {u"D1"_s, u"D2"_s, u"D3"_s, u"D4"_s})
        insertMeasure(id);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(column(window, u"mshMeasure"_s, 0, 1), u"D1 D2 D3 D4"_s);

    // Samples of 9 and 11, and of 10 and 12.
    database().run(u"INSERT INTO z9spcd (Id,SubGroup,Value) VALUES ('1','a',9),('2','a',11),('3','b',10),"
                   "('4','b',12);UPDATE z9spcd SET "
                   "Id2=CONCAT('IM01-HOUS100-DIM-D2-202601020',IF(SubGroup='a',8,9),'0000')"_s);
    // Subgroup a was taken at 20260102080000 and b an hour later, both after the measure's start,
    // so both belong to this version.
    chooseMeasure(u"D2"_s);
    // The limits have to follow the size of the stored subgroups, which is 2, and not this new
    // one. With the usual factor for five, 0.577, they would come out as 9.346 and 11.654.
    write(window, u"txtSizeSb"_s, u"5"_s); // from now on
    press(window, u"cmdMeasMod"_s);
    willType({u"5"_s});
    press(window, u"cmdCalc"_s);
    // cmdCalc only puts the limits into the window; this stores them.
    press(window, u"cmdMeasMod"_s);
    // The means of the subgroups are 10 and 11, and the range is 2 in both. So the limits are 10.5
    // - 3.76 and 10.5 + 3.76, while UL isn't calculated and stays 0.
    EXPECT_EQ(
        rows(u"SELECT CONCAT(ROUND(LCL,3),' ',ROUND(UCL,3),' ',UL) FROM z9meas WHERE Id LIKE '%-D2-%'"_s),
        u"6.740 14.260 0"_s); // 10.5 and 1.88 times 2

    press(window, u"cmdCopy"_s);
    chooseProduct(u"HOUS150"_s);
    press(window, u"cmdPaste"_s);
    EXPECT_EQ(told, QStringList());
    // Pairs each measure with the one whose Id differs only in the product. It counts if the
    // calculated limit and the machine came along as well.
    EXPECT_EQ(
        rows(u"SELECT COUNT(*) FROM z9meas a JOIN z9meas b ON b.Id=REPLACE(a.Id,'HOUS100','HOUS150') AND "
             "b.UCL=a.UCL AND b.Id_Mach=a.Id_Mach WHERE a.Id LIKE 'HOUS100-%'"_s),
        u"4"_s);
    press(window, u"cmdPaste"_s); // again: nothing is doubled or lost
    EXPECT_TRUE(lastTold().contains(u"DIM"_s));
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9meas"_s), u"8"_s);
}

TEST_F(MeasuresConfigurationTest, TheEmptyListSaysThatMeasuresNeedASource) {
    const auto &measures = hand::control<ui::GridBase>(window, u"mshMeasure"_s);
    EXPECT_EQ(measures.emptyText(), QString());
    // The text depends on whether there are sources at all, and is looked up when the window is
    // shown again.
    database().run(u"DELETE FROM z9sour"_s);
    window.ShowIt();
    EXPECT_TRUE(measures.emptyText().contains(VarnekLan::TranslateText(u"MeasDisp"_s)));
}

TEST_F(MeasuresConfigurationTest, MeasuresGoToAnotherProgram) {
    insertProgram(u"A"_s);
    insertMeasure(u"D1"_s);
    // Row 0 is above the first program, so this takes the choice away from A.
    chooseRow(window, u"mshProgram"_s, 0);
    press(window, u"cmdCopy"_s); // no program was chosen
    insertProgram(u"B"_s);
    press(window, u"cmdPaste"_s);
    // The copy without a program took nothing, so the paste into B has nothing to add.
    EXPECT_EQ(ids(u"meas"_s), u"HOUS100-A-D1-20260101080000"_s);
    chooseId(window, u"mshProgram"_s, u"A"_s);
    press(window, u"cmdCopy"_s);
    chooseId(window, u"mshProgram"_s, u"B"_s);
    press(window, u"cmdPaste"_s);
    EXPECT_EQ(ids(u"meas"_s), u"HOUS100-A-D1-20260101080000 HOUS100-B-D1-20260101080000"_s);
}

TEST_F(MeasuresConfigurationTest, AProgramWithMeasuresKeepsItsCode) {
    insertProgram(u"A"_s);
    insertProgram(u"B"_s);
    // B is the chosen program, as it was inserted last. Its new code is taken by A, so both keep
    // theirs.
    write(window, u"txtProgramId"_s, u"A"_s);
    press(window, u"cmdProgMod"_s);
    EXPECT_FALSE(lastTold().isEmpty());
    EXPECT_EQ(ids(u"prpg"_s), u"HOUS100-A HOUS100-B"_s);
    write(window, u"txtProgramId"_s, u"C"_s);
    press(window, u"cmdProgMod"_s);
    EXPECT_EQ(ids(u"prpg"_s), u"HOUS100-A HOUS100-C"_s);
    // The measure goes to C, the chosen program, and from now on its Id contains that code.
    insertMeasure(u"D1"_s);
    for (const QString &command : {u"cmdProgMod"_s, u"cmdProgDel"_s}) {
        write(window, u"txtProgramId"_s, u"D"_s);
        press(window, command);
        EXPECT_FALSE(lastTold().isEmpty()) << command.toStdString();
    }
    EXPECT_EQ(ids(u"prpg"_s), u"HOUS100-A HOUS100-C"_s);
    // Without its only measure C can be deleted, which the loop above wasn't allowed to do.
    chooseMeasure(u"D1"_s);
    press(window, u"cmdMeasDel"_s);
    press(window, u"cmdProgDel"_s);
    EXPECT_EQ(ids(u"prpg"_s), u"HOUS100-A"_s);
}

TEST_F(MeasuresConfigurationTest, AnotherVersionReplacesTheMeasureOnlyWhereNoneIs) {
    insertProgram(u"A"_s);
    insertMeasure(u"D1"_s);
    // The same code with another start is a further version beside the first one, not a
    // replacement.
    enterMeasure(u"D1"_s, u"01/03/2026"_s);
    press(window, u"cmdMeasIns"_s);
    EXPECT_EQ(ids(u"meas"_s), u"HOUS100-A-D1-20260101080000 HOUS100-A-D1-20260301080000"_s);
    // Both alerts are about a measure D1, but the second one belongs to program B and must outlive
    // the measure in A.
    database().run(u"INSERT INTO z9spca (Id,Id_Prod,Id_Prog,Id_Meas) VALUES ('1','HOUS100','A','D1'),"
                   "('2','HOUS100','B','D1')"_s);
    write(window, u"txtSinceDate"_s, u"01/01/2026"_s); // there is one
    press(window, u"cmdMeasMod"_s);
    // Two texts joined: "2" measures, followed by the alerts "1 2". The version of March must
    // neither replace the one of January nor vanish.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9meas"_s) + ids(u"spca"_s), u"21 2"_s);
    write(window, u"txtMeasureId"_s, u"d1"_s); // is the same one
    write(window, u"txtSinceDate"_s, u"01/02/2026"_s);
    press(window, u"cmdMeasMod"_s);
    EXPECT_EQ(ids(u"meas"_s), u"HOUS100-A-D1-20260101080000 HOUS100-A-D1-20260201080000"_s);
    // What is open about the measure goes with its last version.
    for (const QString &alerts : {u"1 2"_s, u"2"_s}) {
        // The remaining version moves up to row 1, so the same row is deleted twice. After the
        // first time a version is left and both alerts stay; after the second only that of program
        // B does.
        chooseRow(window, u"mshMeasure"_s, 1);
        press(window, u"cmdMeasDel"_s);
        EXPECT_EQ(ids(u"spca"_s), alerts);
    }
}

// Samples find their measure by its code and start, so changing or deleting it can cut them off.
// The window has to ask before that, and No must leave everything as it was.
TEST_F(MeasuresConfigurationTest, NobodyLosesSightOfSamplesUnasked) {
    insertProgram(u"A"_s);
    insertMeasure(u"D1"_s);
    database().run(
        u"INSERT INTO z9spcd (Id,Id2,SubGroup) VALUES ('1','IM01-HOUS100-A-D1-20260501080000','a'),"
        "('2','IM01-HOUS100-A-D1-20260501080000','a');"
        "INSERT INTO z9spcd_h SELECT * FROM z9spcd WHERE Id='1';DELETE FROM z9spcd WHERE Id='1'"_s);
    // Both samples belong to subgroup a, one in z9spcd and the other in z9spcd_h, and the question
    // has to give 1.
    const QString question = VarnekLan::GetMessageText(u"MeasureHasSamples"_s, u"D1"_s, u"1"_s);
    chooseMeasure(u"D1"_s);
    write(window, u"txtMeasureId"_s, u"D2"_s);
    for (const QString &command : {u"cmdMeasMod"_s, u"cmdMeasDel"_s}) {
        told.clear();
        answers = {VarnekLan::No};
        press(window, command);
        EXPECT_EQ(told, QStringList(question));
    }
    EXPECT_EQ(ids(u"meas"_s), u"HOUS100-A-D1-20260101080000"_s);

    // Neither of what held when they were taken. A version that is still to come has none.
    const auto asks = [this](const QString &entry, const QString &text) {
        chooseMeasure(u"D1"_s);
        told.clear();
        answers = {VarnekLan::No};
        write(window, entry, text);
        press(window, u"cmdMeasMod"_s);
        answers.clear();
        return std::exchange(told, {}) ==
               QStringList(VarnekLan::GetMessageText(u"MeasureHasPast"_s, u"D1"_s, u"1"_s));
    };
    // The sample is of 1 May, so with a start on 1 June it would no longer fall under this
    // measure.
    EXPECT_TRUE(asks(u"txtSinceDate"_s, u"01/06/2026"_s));
    EXPECT_TRUE(asks(u"cmbMachine"_s, u"2"_s));
    EXPECT_TRUE(asks(u"cmbDataSource"_s, u"1"_s));
    // The description has no effect on how samples were taken or judged, so it can be changed
    // without a question.
    EXPECT_FALSE(asks(u"txtDescMeasure"_s, u"Bore"_s));
    // First limits replace none.
    for (const bool isFirst : {true, false}) {
        chooseMeasure(u"D1"_s);
        press(window, u"cmdLimits"_s);
        auto &limits = the<frmConfSPCLimits>();
        write(limits, u"txtUAL"_s, u"20"_s);
        write(limits, u"txtUL"_s, isFirst ? u"12"_s : u"11"_s);
        press(limits, u"cmdAccept"_s);
        answers = {VarnekLan::No};
        press(window, u"cmdMeasMod"_s);
        answers.clear();
        EXPECT_EQ(std::exchange(told, {}).isEmpty(), isFirst);
        EXPECT_EQ(rows(u"SELECT UL FROM z9meas"_s), u"12"_s);
    }
    // This version starts after the sample of 1 May. It has no samples of its own, so it can be
    // inserted and moved to July without a question.
    enterMeasure(u"D1"_s, u"01/06/2026"_s);
    press(window, u"cmdMeasIns"_s);
    write(window, u"txtSinceDate"_s, u"01/07/2026"_s);
    press(window, u"cmdMeasMod"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(ids(u"meas"_s), u"HOUS100-A-D1-20260101080000 HOUS100-A-D1-20260701080000"_s);
    press(window, u"cmdMeasDel"_s);
    // value(0) gives an empty text if nothing was asked, so the check fails instead of reading
    // past the end of the list.
    EXPECT_TRUE(told.value(0).contains(u"01/07/2026"_s)) << "which of the versions";

    // No answer is prepared this time, and the question is taken as agreed to: D1 becomes D2
    // although it has samples.
    chooseMeasure(u"D1"_s);
    write(window, u"txtMeasureId"_s, u"D2"_s);
    press(window, u"cmdMeasMod"_s);
    EXPECT_EQ(ids(u"meas"_s), u"HOUS100-A-D2-20260101080000"_s);
}

TEST_F(MeasuresConfigurationTest, TwoAdministratorsKeepEachOthersChanges) {
    insertProgram(u"A"_s);
    insertMeasure(u"D1"_s);
    chooseMeasure(u"D1"_s);
    // Changed after the window has read the measure. Only the start and the description are
    // entered here, so the 7 has to survive the modification.
    database().run(u"UPDATE z9meas SET UL=7"_s);
    write(window, u"txtSinceDate"_s, u"01/02/2026"_s);
    write(window, u"txtDescMeasure"_s, u"Bore"_s);
    press(window, u"cmdMeasMod"_s);
    // The three columns are joined without anything between them: the Id, then Bore, then 7.
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id,`Desc`,UL) FROM z9meas"_s),
              u"HOUS100-A-D1-20260201080000Bore7"_s);

    // What somebody else has deleted stays so.
    const auto isRefused = [this](const QString &command) {
        told.clear();
        press(window, command);
        return !told.isEmpty() && told.last().contains(VarnekLan::TranslateText(u"ChangedElsewhere"_s));
    };
    // A modification can be merged with somebody else's, but a deletion can't: the row is no
    // longer what the window shows, so it is refused.
    database().run(u"UPDATE z9meas SET UL=8"_s);
    EXPECT_TRUE(isRefused(u"cmdMeasDel"_s));
    database().run(u"DELETE FROM z9meas"_s);
    // Storing this would bring the deleted measure back.
    write(window, u"txtSinceDate"_s, u"01/03/2026"_s);
    EXPECT_TRUE(isRefused(u"cmdMeasMod"_s));
    enterMeasure(u"D2"_s);
    // The window still shows program A. A measure inserted now would have no program, and after
    // the refusal the list has to be empty.
    database().run(u"DELETE FROM z9prpg"_s);
    EXPECT_TRUE(isRefused(u"cmdMeasIns"_s));
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9meas"_s), u"0"_s);
    EXPECT_EQ(column(window, u"mshProgram"_s, 0, 1), QString());
}

TEST_F(MeasuresConfigurationTest, WrongEntriesAreRefused) {
    insertProgram(u"A"_s);
    // One wrong entry at a time. 99999999999 doesn't fit into 32 bits and 32768 is one more than a
    // signed 16-bit number holds, so neither may be cut down to something valid. 8:00 lacks the
    // seconds, and -1 chooses nothing.
    for (const auto &[entry, text] : Entries{{u"txtSizeSb"_s, u"100"_s},
                                             {u"txtSizeSb"_s, u"99999999999"_s},
                                             {u"txtEvery"_s, u"32768"_s},
                                             {u"txtMeasureId"_s, u"D-1"_s},
                                             {u"txtMeasureId"_s, u"D.1"_s},
                                             {u"txtSinceTime"_s, u"8:00"_s},
                                             {u"cmbDataSource"_s, u"-1"_s},
                                             {u"cmbMachine"_s, u"-1"_s}}) {
        enterMeasure(u"D1"_s);
        // enterMeasure() leaves this entry alone, so the 32768 of one case would otherwise stay
        // for the cases after it.
        write(window, u"txtEvery"_s, u"0"_s);
        write(window, entry, text);
        press(window, u"cmdMeasIns"_s);
        EXPECT_FALSE(lastTold().isEmpty()) << entry.toStdString() << text.toStdString();
    }
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9meas"_s), u"0"_s);
    insertProgram(u"A"_s);
    EXPECT_FALSE(lastTold().isEmpty());
}

TEST_F(MeasuresConfigurationTest, ClosingAsksAboutWhatIsNotStored) {
    insertProgram(u"A"_s);
    insertMeasure(u"D1"_s);
    // The empty name stands for closing without having typed anything, which must not ask. A
    // change to the program or to the measure asks once.
    for (const QString &entry : {QString(), u"txtDescProgram"_s, u"txtDescMeasure"_s}) {
        window.ShowIt();
        chooseRow(window, u"mshProgram"_s, 1);
        told.clear();
        if (!entry.isEmpty())
            write(window, entry, u"Other"_s);
        press(window, u"cmdClose"_s);
        EXPECT_EQ(told.size(), entry.isEmpty() ? 0 : 1) << entry.toStdString();
    }
}

TEST_F(MeasuresConfigurationTest, WhatIsTypedStaysWhileTheDatabaseIsAway) {
    insertProgram(u"A"_s);
    write(window, u"txtDescProgram"_s, u"Other"_s);
    const auto typed = [this] { return hand::control<ui::TextBox>(window, u"txtDescProgram"_s).text(); };
    // Without its table the product can't be read, which to the window looks like a database that
    // is away.
    database().run(u"RENAME TABLE z9prod TO away"_s);
    // The product is still the same, so leaving its entry must not read it again. That would lose
    // the typed description or bring a message.
    window.txtProductId_LostFocus();
    EXPECT_EQ(typed(), u"Other"_s);
    EXPECT_EQ(told, QStringList());
    chooseProduct(u"HOUS150"_s);
    EXPECT_EQ(std::exchange(told, {}), QStringList(VarnekLan::TranslateText(u"DatabaseAway"_s)));
    database().run(u"RENAME TABLE away TO z9prod"_s);
    // The entry still holds HOUS150 from the failed attempt. Leaving it again has to load that
    // product, and B then belongs to it.
    window.txtProductId_LostFocus();
    insertProgram(u"B"_s);
    EXPECT_EQ(ids(u"prpg"_s), u"HOUS100-A HOUS150-B"_s);
}

TEST_F(MeasuresConfigurationTest, AFieldTellsLotsApart) {
    insertProgram(u"A"_s);
    insertMeasure(u"D1"_s);
    QTimer person; // takes the field in the first list, and the only check in the second
    int lists = 0;
    // cmdFields holds up press() while its lists are open, so the timer has to work them from
    // within their event loop. It returns at once while no list is shown, and counts those it has
    // answered.
    person.callOnTimeout([&] {
        auto &keypad = the<frmEnterNumber>();
        if (!keypad.visible())
            return;
        auto &list = hand::control<ui::ListBox>(keypad, u"lstSelect"_s);
        const int wanted = lists == 0 ? VarnekUti::FindCodeItem(u"LOT"_s, &list, false) : 0;
        // The first list takes one choice, the second has checks to tick, so they are set in
        // different ways.
        if (++lists == 1)
            list.setListIndex(wanted);
        else
            list.setSelected(wanted, true);
        emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
    });
    person.start(0);
    press(window, u"cmdFields"_s);
    person.stop();
    EXPECT_EQ(lists, 2);
    // The choice in the lists is only in the window until the measure is modified.
    press(window, u"cmdMeasMod"_s);
    EXPECT_EQ(rows(u"SELECT CONCAT(FieldVar,Validations) FROM z9meas"_s), u"LOT1"_s);
}

TEST_F(MeasuresConfigurationTest, LimitsEncloseEachOther) {
    frmConfSPCLimits limits;
    limits.load();
    Meas measure;
    // Too small for the usual three decimals, which would show it as 0 and lose it on accepting.
    // It needs more digits, as does the 1.23456 below.
    measure.UL = 0.0004F;
    measure.UAL = 1.23456F;
    QList<Meas> taken;
    // Opens the window with the same measure each time. What is accepted arrives through the
    // callback, so the size of taken tells how often that happened.
    const auto open = [&] {
        limits.ShowIt(&window, u"D1"_s, measure, [&](const Meas &now) { taken << now; });
    };
    open();
    const auto text = [&](const QString &box) { return hand::control<ui::TextBox>(limits, box).text(); };
    EXPECT_EQ(Regional::CSafeDbl(text(u"txtUL"_s)), 0.0004);
    EXPECT_EQ(text(u"txtLL"_s).size(), 5) << "three decimals";
    press(limits, u"cmdAccept"_s);
    ASSERT_EQ(taken.size(), 1);
    // Accepting without a change has to give back the same numbers, although they went through
    // text on the way.
    EXPECT_TRUE(record::isSame(taken[0], measure));
    open();
    // A lower limit of 2 lies above both upper ones, 0.0004 and 1.23456. 1e99 is a number but too
    // large for a float. The last two are no numbers at all.
    for (const auto &[box, value] :
         Entries{{u"txtLCL"_s, u"2"_s}, {u"txtUL"_s, u"1e99"_s}, {u"txtUL"_s, {}}, {u"txtUL"_s, u"x"_s}}) {
        write(limits, box, value);
        press(limits, u"cmdAccept"_s);
        EXPECT_FALSE(lastTold().isEmpty()) << value.toStdString();
    }
    EXPECT_EQ(taken.size(), 1);
}

TEST_F(MeasuresConfigurationTest, ASourceInUseStays) {
    frmConfSPCDataSource sources;
    sources.load();
    sources.ShowIt();
    // The measure refers to the source in Id_Sour, which is enough to keep RULER; it needs no
    // program or product for that.
    database().run(u"INSERT INTO z9meas (Id,Id_Sour) VALUES ('P-A-D1-20260101000000','RULER')"_s);
    chooseId(sources, u"grdSource"_s, u"RULER"_s);
    press(sources, u"cmdDelete"_s);
    EXPECT_FALSE(lastTold().isEmpty());
    chooseId(sources, u"grdSource"_s, u"CALIP"_s);
    write(sources, u"txtId"_s, u" cal_2 "_s);
    press(sources, u"cmdModify"_s);
    press(sources, u"cmdAccept"_s);
    // CALIP has its new code, without the spaces and in capitals, and RULER is still there after
    // the refused deletion.
    EXPECT_EQ(ids(u"sour"_s), u"CAL_2 RULER"_s);
}

TEST_F(MeasuresConfigurationTest, IssueCodesStandBehindTheChosenOne) {
    frmConfSPCIssues issues;
    issues.load();
    issues.ShowIt();
    // Row 1 is TOOL, the title above WEAR and SET. It stays chosen after the refusal, so BURR is
    // inserted right behind it.
    chooseRow(issues, u"mshSPCIssues"_s, 1);
    press(issues, u"cmdDelete"_s);
    EXPECT_TRUE(lastTold().contains(u"WEAR,SET"_s)) << "nobody could choose them without their title";
    write(issues, u"txtId"_s, u"burr"_s);
    write(issues, u"cmbSPCiType"_s, u"0"_s);
    write(issues, u"txtDescription"_s, u"Burr"_s);
    write(issues, u"txtLevel"_s, u"4"_s);
    press(issues, u"cmdInsert"_s);
    EXPECT_FALSE(lastTold().isEmpty());
    write(issues, u"txtLevel"_s, u"2"_s);
    press(issues, u"cmdInsert"_s);
    press(issues, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id ORDER BY `Order`) FROM z9spci"_s), u"TOOL,BURR,WEAR,SET,TEMP"_s);
    // Level 2, then the description in both columns: the text typed once is stored for each of
    // these languages.
    EXPECT_EQ(rows(u"SELECT CONCAT(Level,Desc_en,Desc_de) FROM z9spci WHERE Id='BURR'"_s), u"2BurrBurr"_s);

    // What was measured keeps its reason.
    database().run(u"INSERT INTO z9spcd_h (Id,Id_Issue) VALUES ('1','BURR')"_s);
    issues.ShowIt();
    told.clear();
    chooseId(issues, u"mshSPCIssues"_s, u"BURR"_s, 2);
    press(issues, u"cmdDelete"_s);
    EXPECT_EQ(told.size(), 1);
    // No sample has WEAR as its reason, so the number of messages stays at the one for BURR.
    chooseId(issues, u"mshSPCIssues"_s, u"WEAR"_s, 2);
    press(issues, u"cmdDelete"_s);
    EXPECT_EQ(told.size(), 1);
}
