// An inspector enters measured values.
#include "core/common/VarnekUtiCommon.h"
#include "core/ui/Visited.h"
#include "quality/frmLocateSPC.h"
#include "quality/frmSPCData.h"
#include "tests/app/ProgramTest.h"

#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Puts two small programs in place of the plant's own and opens the capture window on them. ONE
// has the measure D1 with three values a sample, control limits 9 and 11 and outer limits 5 and
// 15; TWO has A and B with two values each and limits of 0. Many expected numbers below follow
// from these, so a change here has to be traced through the tests.
class CaptureTest : public ProgramTest {
protected:
    CaptureTest() {
        database().fillWithExamplePlant();
        // A program with one measure, and one with two that are filled column by column.
        database().run(
            u"DELETE FROM z9spcd; DELETE FROM z9spca; DELETE FROM z9regi; DELETE FROM z9meas;"
            "DELETE FROM z9prpg; DELETE FROM z9spci;"
            "INSERT INTO z9prpg (Id,PrPgType,Status) VALUES ('HOUS150-ONE',1,1),('HOUS150-TWO',2,1);"
            "INSERT INTO z9meas (Id,`Desc`,SizeSb,Res,LAL,LCL,UCL,UAL,Id_Mach) VALUES "
            "('HOUS150-ONE-D1-20240101000000','Bore',3,0.1,5,9,11,15,'IM03'),"
            "('HOUS150-TWO-A-20240101000000','Width',2,1,0,0,0,0,'IM03'),"
            "('HOUS150-TWO-B-20240101000000','Height',2,1,0,0,0,0,'IM03');"
            "INSERT INTO z9spci (Id,`Order`,Level,iType,Desc_en) VALUES ('T',8,1,1,'Title'),('TOOL',9,2,0,'Tool')"_s);
        EXPECT_TRUE(openCompany());
        logOn(0);
        caller.showModeless();
        window.load();
    }
    // Takes a mask of role bits to remove, so 0 leaves the person's roles as they are stored. The
    // person is loaded again at each call, which brings back roles that an earlier call removed.
    static void logOn(qint64 withoutRoles) {
        Pers person;
        person.LoadById(u"SHORVAT"_s);
        person.Roles &= ~withoutRoles;
        SetCurrentPerson(person);
    }
    // The placeholders are numbered by argument and not by place in the text: %3 is the measure
    // and %4 the program, although the program's column comes first. Done is 0, which is what
    // makes the entry pending.
    static void addPending(const char *id, const char *measure, const char *program) {
        database().run(u"INSERT INTO z9spca (Id,DateTime,Type,Id_Proc,Id_Prod,Id_Prog,Id_Meas,Viewed,Done) "
                       "VALUES ('%1','%2',9,'IM03','HOUS150','%4','%3',1,0)"_s.arg(
                           QLatin1StringView(id), VarnekUtiCommon::GetNowStamp(), QLatin1StringView(measure),
                           QLatin1StringView(program)));
    }
    template <typename T = ui::TextBox>
    T &control(const char *name) {
        return hand::control<T>(window, QString::fromLatin1(name));
    }
    bool isOffered(const char *button) { return control<TarskButton>(button).enabled(); }
    void press(const char *name) { emit control<ui::Widget>(name).clicked(); }
    // Each value is followed by Return, an empty one too, so a test can also press Return on
    // nothing.
    void enter(const QStringList &values) {
        for (const QString &value : values) {
            control("txtValue").setText(value);
            hand::key(control("txtValue"), Qt::Key_Return);
        }
    }
    // The result tells whether the window opened, not whether the program was found. The window
    // has to be shown first, because the list is searched for the code afterwards.
    bool openProgram(const QString &program) {
        const bool isOpen = window.ShowIt({.machine = u"IM03"_s, .returnTo = &caller});
        auto &programs = control<ui::ComboBox>("cmbProgram");
        programs.setListIndex(VarnekUti::FindCodeItem(program, &programs, false));
        return isOpen;
    }
    // Gives the rows in the order of their Id, with the columns joined by colons: "10: 12:TOOL" is
    // a value without an issue and one with it. GROUP_CONCAT over no rows yields NULL, so the text
    // "NULL" means that nothing is stored.
    static QString stored(const QString &columns = u"Value,Id_Issue"_s) {
        return database()
            .run(u"SELECT GROUP_CONCAT(CONCAT_WS(':',%1) ORDER BY Id SEPARATOR ' ') FROM z9spcd"_s.arg(
                columns))
            .trimmed();
    }

    ui::Form caller{u"frmCaller"_s};
    frmSPCData window;
    ShownMessages messages;
};

} // namespace

TEST_F(CaptureTest, PendingMeasuresAreProposedOneAfterTheOther) {
    addPending("a", "D1", "ONE");
    addPending("b", "A", "TWO");
    addPending("c", "B", "TWO"); // taken together with it
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s, .returnTo = &caller}));
    EXPECT_FALSE(caller.visible());
    EXPECT_EQ(control<ui::ComboBox>("cmbMeasure").text(), u"D1-Bore"_s);
    EXPECT_FALSE(isOffered("cmdInsert") || isOffered("cmdAccept"));
    // The decimal comma of 10,5 is taken as a point, and the empty entry is passed over. 15.1 lies
    // above the outer limit of 15 and is refused with a message, so 10, 10.5 and 9.5 make up the
    // three values that Accept needs.
    enter({u"10"_s, u"10,5"_s, u""_s, u"15.1"_s, u"9.5"_s}); // one is empty, one can't be
    ASSERT_EQ(messages.texts.size(), 1);
    EXPECT_TRUE(messages.texts.takeFirst().startsWith(u"The number is outside"));
    EXPECT_TRUE(isOffered("cmdAccept"));
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10: 10.5: 9.5:"_s);
    // The three values must share one moment and one subgroup, or they would count as several
    // samples.
    EXPECT_EQ(database().run(u"SELECT COUNT(DISTINCT Id2,SubGroup) FROM z9spcd"_s).trimmed(), u"1"_s);
    const QString done = u"SELECT GROUP_CONCAT(Done ORDER BY Id) FROM z9spca"_s;
    // Storing D1 settles the entry "a" alone. The window then goes on to TWO by itself instead of
    // returning to its caller.
    EXPECT_EQ(database().run(done).trimmed(), u"1,0,0"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_EQ(control<ui::ComboBox>("cmbProgram").text().section(u'-', 0, 0), u"TWO"_s);
    // The program is filled column by column, so A gets 1 and 2 and B gets 3 and 4. One Accept
    // stores both measures and settles both entries, and with nothing pending the caller comes
    // back.
    enter({u"1"_s, u"2"_s, u"3"_s, u"4"_s});
    press("cmdAccept");
    EXPECT_EQ(database().run(done).trimmed(), u"1,1,1"_s);
    EXPECT_TRUE(caller.visible() && !window.visible());
    EXPECT_EQ(database()
                  .run(u"SELECT GROUP_CONCAT(Value ORDER BY Id) FROM z9spcd WHERE Id2 LIKE '%-TWO-B-%'"_s)
                  .trimmed(),
              u"3,4"_s);
    EXPECT_TRUE(messages.texts.isEmpty());
}

// Whoever looks at four parts measures the height of two of them.
// Terminals have no Return key, and gauges type where the focus is.
TEST_F(CaptureTest, AMistypedValueIsAnsweredAndTheNextOneArrives) {
    // A touch moves the focus to the button before it clicks. Without that step the checks of
    // activeControl() would prove nothing, as the focus would never have left txtValue.
    const auto touch = [this](const char *button) {
        control<TarskButton>(button).setFocus();
        press(button);
    };
    ASSERT_TRUE(openProgram(u"ONE"_s));
    // 25.05 is above the outer limit of 15. The button is offered nevertheless, since the value is
    // judged when it is pressed.
    control("txtValue").setText(u"25,05"_s);
    ASSERT_TRUE(isOffered("cmdInsert"));
    touch("cmdInsert");
    ASSERT_EQ(messages.texts.size(), 1);
    EXPECT_TRUE(messages.texts.takeFirst().startsWith(u"The number is outside"));
    EXPECT_EQ(window.activeControl(), &control("txtValue"));
    enter({u"10"_s});
    // The 10 is waiting, so cancelling asks; after a No the focus has to be back in the entry for
    // the next value.
    messages.answers = {VarnekLan::No};
    touch("cmdCancel");
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(window.activeControl(), &control("txtValue"));
}

TEST_F(CaptureTest, EachMeasureGetsAsManyValuesAsItNeeds) {
    // With two samples, A needs 2 x 4 = 8 values and B 2 x 2 = 4. The sizes differ so that a
    // window which used one size for both columns would fail.
    database().run(u"UPDATE z9meas SET SizeSb=4 WHERE Id LIKE '%-TWO-A-%';"
                   "UPDATE z9meas SET LCL=5,UCL=6 WHERE Id LIKE '%-TWO-B-%'"_s);
    ASSERT_TRUE(openProgram(u"TWO"_s));
    control("txtNumMeasures").setText(u"2"_s);
    emit control("txtNumMeasures").lostFocus();
    // These are 11 of the 12 values: eight for A, then 5, 5.5 and 6 for B. Accept has to wait for
    // the last one, and the caption already names the fourth of four.
    enter({u"1"_s, u"2"_s, u"3"_s, u"4"_s, u"1"_s, u"2"_s, u"3"_s, u"4"_s, u"5"_s, u"5.5"_s, u"6"_s});
    EXPECT_FALSE(isOffered("cmdAccept"));
    EXPECT_TRUE(control<ui::Label>("lblValue").caption().contains(u" 4/4"));
    enter({u"5"_s});
    // Up from the button leads to a 4, which is a value of A, the longer column, and not to the 5
    // that was entered last.
    hand::key(control<TarskButton>("cmdAccept"), Qt::Key_Up);
    EXPECT_EQ(control("txtValue").text(), u"4"_s);
    press("cmdAccept");
    EXPECT_TRUE(messages.texts.isEmpty());
    EXPECT_EQ(
        database().run(u"SELECT COUNT(*),SUM(Value) FROM z9spcd WHERE Id2 LIKE '%-A-%' GROUP BY SubGroup"_s),
        u"4\t10\n4\t10\n"_s);
    // B's values are split in the order of entry: 5 and 5.5 make 10.5, then 6 and 5 make 11.
    EXPECT_EQ(
        database().run(u"SELECT COUNT(*),SUM(Value) FROM z9spcd WHERE Id2 LIKE '%-B-%' GROUP BY SubGroup"_s),
        u"2\t10.5\n2\t11\n"_s);
}

TEST_F(CaptureTest, ValuesOutOfControlNeedAnIssue) {
    ASSERT_TRUE(openProgram(u"ONE"_s));
    // 12 is beyond the control limit of 11 but within the outer limit of 15, so it can be entered
    // but not stored without an issue. The average, 32 / 3 = 10.67, is within the limits and asks
    // for nothing.
    enter({u"10"_s, u"12"_s, u"10"_s});
    press("cmdAccept");
    ASSERT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(stored(), u"NULL"_s);
    EXPECT_EQ(control("txtValue").text(), u"12.0"_s) << "the cell is chosen";
    // T is a title in the list of issues (its iType is 1), so choosing it must leave the value
    // unexplained and Accept must refuse again.
    window.entryTaken(SelectSPCIssue, u"t"_s);
    press("cmdAccept");
    EXPECT_EQ(messages.texts.size(), 2) << "a title explains nothing";
    // The tab has to become a space on the way to the register, and the issue typed in small
    // letters has to be stored as TOOL.
    control("txtLog").setText(u"worn\tout"_s);
    control("txtIssueId").setFocus();
    control("txtIssueId").setText(u"tool"_s);
    hand::key(control("txtIssueId"), Qt::Key_Return);
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10: 12:TOOL 10:"_s);
    EXPECT_EQ(registerEntries(8), u"worn out"_s);
    // The value and its register entry name each other: the value's Link is "Regi" with the
    // entry's Id, and the entry's Link is "SPCD" with the value's Id. The join counts just the
    // pairs where both directions agree.
    EXPECT_EQ(database()
                  .run(u"SELECT COUNT(*) FROM z9spcd v JOIN z9regi r ON v.Link=CONCAT('Regi',r.Id) AND "
                       "r.Link=CONCAT('SPCD',v.Id)"_s)
                  .trimmed(),
              u"1"_s);
    EXPECT_EQ(messages.texts.size(), 2);
}

TEST_F(CaptureTest, ValuesAreJudgedByTheLimitsThatHoldWhenTheyAreStored) {
    ASSERT_TRUE(openProgram(u"ONE"_s));
    // 10.8 is within the limit of 11 that holds while it is entered.
    enter({u"10"_s, u"10.8"_s, u"10"_s});
    // With the table renamed the limits can't be read. The sample must then be neither stored nor
    // lost, so that a later Accept can still work with it.
    database().run(u"RENAME TABLE z9meas TO away"_s); // nobody knows them
    press("cmdAccept");
    database().run(u"RENAME TABLE away TO z9meas"_s);
    EXPECT_EQ(std::exchange(messages.texts, {}), QStringList(VarnekLan::TranslateText(u"DatabaseAway"_s)));
    EXPECT_EQ(stored(), u"NULL"_s);
    // The newer version lowers the limit to 10.5, so the waiting 10.8 now needs an issue. The
    // average of 30.8 / 3 = 10.27 still passes. The new version also has a size of 2, yet the
    // three values already entered stay one sample.
    database().run(
        u"INSERT INTO z9meas (Id,SizeSb,LCL,UCL,Id_Mach) VALUES ('HOUS150-ONE-D1-%1',2,9,10.5,'IM03')"_s.arg(
            VarnekUtiCommon::GetNowStamp()));
    press("cmdAccept");
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(control("txtValue").text(), u"10.8"_s);
    window.entryTaken(SelectSPCIssue, u"TOOL"_s);
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10: 10.8:TOOL 10:"_s);
    EXPECT_EQ(messages.texts.size(), 1);
}

TEST_F(CaptureTest, AnAverageOutOfControlIsExplainedByItsFirstValue) {
    database().run(u"UPDATE z9meas SET LCL=9.9,UCL=10.1 WHERE Id LIKE '%-D1-%'"_s);
    ASSERT_TRUE(openProgram(u"ONE"_s));
    // Alone, just 10.5 is above 10.1. The average, 30.7 / 3 = 10.23, is too, so there are two
    // things to explain, one after the other: first the value, then the average.
    enter({u"10.1"_s, u"10.1"_s, u"10.5"_s});
    window.entryTaken(SelectSPCIssue, {}); // no cell is chosen: it goes nowhere
    press("cmdAccept");
    window.entryTaken(SelectSPCIssue, u"TOOL"_s);
    press("cmdAccept");
    ASSERT_EQ(messages.texts.size(), 2);
    EXPECT_TRUE(messages.texts[1].contains(u"D1-Bore"_s));
    // The question about the average chooses the first cell, although 10.1 itself is within the
    // limits. The issue given now goes to that value, which is why two of the three carry TOOL in
    // the end.
    EXPECT_EQ(control("txtValue").text(), u"10.1"_s);
    window.entryTaken(SelectSPCIssue, u"TOOL"_s);
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10.1:TOOL 10.1: 10.5:TOOL"_s);
}

TEST_F(CaptureTest, ARefusedSampleStaysAndIsStoredOnce) {
    ASSERT_TRUE(openProgram(u"ONE"_s));
    enter({u"10"_s, u"10"_s, u"10"_s});
    // The trigger lets two rows in and fails at the third. The two must be taken back as well, or
    // half a sample would remain and the next Accept would add to it.
    database().run(
        u"CREATE TRIGGER refuse BEFORE INSERT ON z9spcd FOR EACH ROW BEGIN IF (SELECT COUNT(*) FROM "
        "z9spcd)=2 THEN SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT='full'; END IF; END"_s);
    press("cmdAccept");
    database().run(u"DROP TRIGGER refuse"_s);
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_EQ(stored(), u"NULL"_s);
    // The values are still in the window, so the first press stores them. The second must not
    // store them again.
    press("cmdAccept");
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10: 10: 10:"_s);
}

TEST_F(CaptureTest, AStoredSampleIsExplainedLater) {
    const QString sample = u"IM03-HOUS150-ONE-D1-20240506080000"_s;
    // The number stands behind a 1 in the value, so the rows hold 11, 12 and 13. Their average of
    // 12 is above the limit of 11, and the sample opens at its first value, 11.
    for (const char *value : {"1", "2", "3"})
        database().run(
            u"INSERT INTO z9spcd (Id,Id2,SubGroup,Id_Author,Value) VALUES ('%1','%2','s','TWEBER',1%1)"_s.arg(
                QLatin1StringView(value), sample));
    database().run(u"RENAME TABLE z9spcd TO away"_s); // nobody begins another one meanwhile
    window.ShowIt({.alerts = u'-' + sample, .returnTo = &caller});
    // If the sample can't be read, the entry has to stay locked: values typed now would begin a
    // new sample instead of explaining the old one.
    EXPECT_FALSE(control("txtValue").enabled());
    EXPECT_EQ(std::exchange(messages.texts, {}), QStringList(VarnekLan::TranslateText(u"DatabaseAway"_s)));
    database().run(u"RENAME TABLE away TO z9spcd"_s);
    ASSERT_TRUE(window.ShowIt({.alerts = u'-' + sample, .returnTo = &caller}));
    EXPECT_EQ(control("txtValue").text(), u"11.0"_s);
    EXPECT_EQ(control("txtTime").text(), u"08:00:00"_s) << "when it was taken";
    ASSERT_TRUE(control("txtIssueId").visible());
    window.entryTaken(SelectSPCIssue, u"TOOL"_s);
    // The stored value no longer equals the one shown, so Accept must refuse, show 11.5 and want
    // the issue once more. An explanation given for 11 isn't carried over to it.
    database().run(u"UPDATE z9spcd SET Value=11.5 WHERE Id='1'"_s); // by somebody else
    press("cmdAccept");
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::TranslateText(u"ChangedElsewhere"_s)));
    EXPECT_EQ(control("txtValue").text(), u"11.5"_s);
    window.entryTaken(SelectSPCIssue, u"TOOL"_s);
    press("cmdAccept");
    // Just the explained value gets the issue and the new author; the others keep the author who
    // entered them.
    EXPECT_EQ(stored(u"Id,Value,Id_Issue,Id_Author"_s), u"1:11.5:TOOL:SHORVAT 2:12::TWEBER 3:13::TWEBER"_s);
    EXPECT_TRUE(caller.visible());
}

TEST_F(CaptureTest, ACommentKeepsWhatOthersWrite) {
    const QString sample = u"IM03-HOUS150-ONE-D1-20240506080000"_s;
    database().run(
        u"UPDATE z9meas SET SizeSb=1 WHERE Id LIKE '%-D1-%';"
        "INSERT INTO z9regi (Id,Level,Subject) VALUES ('C',8,'worn');"
        "INSERT INTO z9spcd (Id,Id2,SubGroup,Value,Link) VALUES ('1','%1','s',10,'RegiC')"_s.arg(sample));
    // Makes one attempt: it goes from the button into the grid, types the comment, accepts, and
    // returns what the register holds afterwards. The result therefore tells whether the comment
    // was taken or refused.
    const auto write = [&](const QString &comment) {
        hand::key(control<TarskButton>("cmdAccept"), Qt::Key_Down);
        control("txtLog").setText(comment);
        press("cmdAccept");
        return registerEntries(8);
    };
    ASSERT_TRUE(window.ShowIt({.alerts = u'-' + sample, .returnTo = &caller}));
    // The comment changes after the window has read it. The first attempt must leave the other
    // person's text alone and say so; the second one is made with that text known, and replaces
    // it.
    database().run(u"UPDATE z9regi SET Subject='worn, was changed'"_s);
    EXPECT_EQ(write(u"worn out"_s), u"worn, was changed"_s);
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::TranslateText(u"ChangedElsewhere"_s)));
    EXPECT_EQ(write(u"changed at noon"_s), u"changed at noon"_s) << "now he has read it";

    ASSERT_TRUE(window.ShowIt({.alerts = u'-' + sample, .returnTo = &caller}));
    // A deleted entry counts as a change too. The first attempt is refused and leaves the register
    // empty; the second creates a new entry, which has to carry the machine.
    database().run(u"DELETE FROM z9regi"_s);
    EXPECT_EQ(write(u"changed"_s), QString());
    EXPECT_EQ(messages.texts.size(), 2);
    EXPECT_EQ(write(u"changed"_s), u"changed"_s);
    EXPECT_EQ(database().run(u"SELECT Id_Mach FROM z9regi"_s), u"IM03\n"_s) << "who sees it reads it";
}

// There are others of that moment, and its values took some seconds; samples have become smaller since.
TEST_F(CaptureTest, ThePressedSampleIsTheOneToExplain) {
    // Each text is an Id, the second of the moment and the value; the first letter of the Id is
    // the subgroup. Sample b has two values at second 00 and two at second 02, while a shares the
    // first of these moments.
    for (const char *value : {"a1 00 10", "a2 00 10", "b1 00 10", "b2 00 12", "b3 02 10", "b4 02 10"}) {
        const QStringList parts = QString::fromLatin1(value).split(u' ');
        database().run(u"INSERT INTO z9spcd (Id,Id2,SubGroup,Value) VALUES "
                       "('%1','IM03-HOUS150-ONE-D1-202405060800%2','%3',%4)"_s.arg(
                           parts[0], parts[1], parts[0].left(1), parts[2]));
    }
    // The alert names second 02, but b's values at second 00 belong to it as well. All four rows
    // have to appear, although D1 now has a size of 3, and those of a must not.
    ASSERT_TRUE(window.ShowIt(
        {.alerts = u"-IM03-HOUS150-ONE-D1-20240506080002"_s, .sample = u"b"_s, .returnTo = &caller}));
    EXPECT_EQ(control<ui::DrawGrid>("grdCaptureMeasure").rows(), 4);
    hand::key(control<TarskButton>("cmdAccept"), Qt::Key_Down);
    // The first Down leads from the button to b1, the second to b2, the 12 that is to be
    // explained.
    hand::key(control("txtValue"), Qt::Key_Down);
    EXPECT_EQ(control("txtValue").text(), u"12.0"_s);
    window.entryTaken(SelectSPCIssue, u"TOOL"_s);
    press("cmdAccept");
    EXPECT_EQ(stored(u"Id,Id_Issue"_s), u"a1: a2: b1: b2:TOOL b3: b4:"_s);
}

// Its program has another measure, which is taken on its own.
TEST_F(CaptureTest, ALotThatLacksSamplesNeedsOnlyItsMeasure) {
    database().run(
        u"INSERT INTO z9meas (Id,SizeSb,Id_Mach) VALUES ('HOUS150-ONE-D2-20240101000000',1,'IM03');"
        "INSERT INTO z9spca (Id,Type,Done) VALUES ('a',8,1)"_s);
    // The alert's own Id stands before the first hyphen and the sample after it. Where a sample is
    // opened without an alert, that first part is empty and the text begins with the hyphen.
    const QString alert = u"a-IM03-HOUS150-ONE-D1-"_s + VarnekUtiCommon::GetNowStamp();
    ASSERT_TRUE(window.ShowIt({.alerts = alert, .returnTo = &caller}));
    // Three values for D1 have to be enough for Accept, though D2 has none.
    enter({u"10"_s, u"10"_s, u"10"_s});
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10: 10: 10:"_s);
}

TEST_F(CaptureTest, AValueTypedOverAnotherCountsWithAccept) {
    ASSERT_TRUE(openProgram(u"ONE"_s));
    enter({u"10"_s, u"10"_s, u"10"_s});
    hand::key(control<TarskButton>("cmdAccept"), Qt::Key_Up); // back to the last one
    // Neither text is confirmed with Return, so Accept has to judge what stands in the entry. The
    // letter in the first makes it no number, and 15.1 is above 15; storing the old 10 instead
    // would hide the mistake.
    for (const char *wrong : {"1o.5", "15.1"}) {
        control("txtValue").setText(QString::fromLatin1(wrong));
        press("cmdAccept");
    }
    EXPECT_EQ(messages.texts.size(), 2);
    EXPECT_EQ(stored(), u"NULL"_s);
    control("txtValue").setText(u"10.5"_s);
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10: 10: 10.5:"_s);
}

TEST_F(CaptureTest, TheSeventhRisingAverageAsksForAComment) {
    database().run(u"UPDATE z9meas SET SizeSb=1 WHERE Id LIKE '%-D1-%'"_s);
    // Six samples of one value rise from 9.1 to 9.6, a minute apart, beginning an hour ago. The 10
    // entered below is the seventh in the row; with a size of 1 each value is its own average.
    for (int i = 0; i < 6; ++i)
        database().run(
            u"INSERT INTO z9spcd (Id,Id2,SubGroup,Value) VALUES ('%1','IM03-HOUS150-ONE-D1-%2','%1',9.%1)"_s
                .arg(i + 1)
                .arg(VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -3600 + 60 * i)));
    ASSERT_TRUE(openProgram(u"ONE"_s));
    enter({u"10"_s});
    // The answer is arranged before Accept, since the question comes up while that press is still
    // being handled.
    willAnswer({u"warm oil"_s});
    press("cmdAccept");
    EXPECT_EQ(registerEntries(10), u"IM03-HOUS150-ONE-D1: warm oil"_s);
    EXPECT_TRUE(caller.visible() && !window.visible());
}

// A message's link leads to another machine while somebody says why the values rise.
TEST_F(CaptureTest, WhoGoesElsewhereDuringAQuestionStaysThere) {
    // Both measures get limits that 10 satisfies, so the rise is the sole reason for a question.
    // The check of lots is switched on for B alone, which gives the window something more to do
    // after A's question.
    database().run(
        u"UPDATE z9meas SET SizeSb=1,LAL=5,LCL=9,UCL=11,UAL=15,Validations=IF(Id LIKE '%-B-%',%1,0) "
        "WHERE Id LIKE '%-TWO-%'"_s.arg(1 << Meas::LotCheck));
    for (int i = 0; i < 6; ++i)
        database().run(
            u"INSERT INTO z9spcd (Id,Id2,SubGroup,Value) VALUES ('%1','IM03-HOUS150-TWO-A-%2','%1',9.%1)"_s
                .arg(i + 1)
                .arg(VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -3600 + 60 * i)));
    ASSERT_TRUE(openProgram(u"TWO"_s));
    enter({u"10"_s, u"10"_s});
    // While the question is open, the window is led to IM02, and the question is answered after
    // that. The comment must still reach the measure of IM03 that it was asked for, and finishing
    // the old sample must not overwrite the new machine or its text.
    const auto link = hand::onceOpen(u"frmEnterNumber"_s, [&] {
        EXPECT_TRUE(window.ShowIt({.machine = u"IM02"_s, .text = u"Look"_s, .returnTo = &caller}));
        willAnswer({u"warm oil"_s});
    });
    press("cmdAccept");
    EXPECT_EQ(registerEntries(10), u"IM03-HOUS150-TWO-A: warm oil"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_TRUE(control<ui::ComboBox>("cmbMachine").text().startsWith(u"IM02"));
    EXPECT_EQ(control<ui::Label>("lblAlerts").caption(), u"Look"_s) << "also after the next measure's check";
}

// A message's link leads to an alert.
TEST_F(CaptureTest, ValuesThatWaitAreNotLostToAnotherOpening) {
    ASSERT_TRUE(openProgram(u"ONE"_s));
    enter({u"10"_s, u"10"_s});
    visited().HistoryAdd(&caller, &window); // the message has taken its place
    window.hide();
    messages.answers = {VarnekLan::No};
    // Two of three values are waiting. With No the opening is refused and returns false, and the
    // values stay, so a single further 10 completes the sample.
    EXPECT_FALSE(window.ShowIt({.machine = u"IM02"_s, .returnTo = &caller}));
    EXPECT_EQ(messages.texts.size(), 1);
    window.showModeless();
    enter({u"10"_s});
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10: 10: 10:"_s);
}

TEST_F(CaptureTest, SeveralSamplesShareTheirMoment) {
    ASSERT_TRUE(openProgram(u"ONE"_s));
    const auto take = [this](const QString &samples) {
        control("txtNumMeasures").setText(samples);
        emit control("txtNumMeasures").lostFocus();
    };
    // Neither 100 nor 1.5 is taken as a number of samples, and each gives its own message.
    take(u"100"_s);
    take(u"1.5"_s);
    EXPECT_EQ(messages.texts.size(), 2);
    take(u"2"_s);
    enter({u"10"_s, u"10"_s, u"10"_s, u"10"_s, u"10"_s, u"10"_s});
    press("cmdAccept");
    // Two samples of three values give six rows. They have one Id2, as they share the moment, so
    // SubGroup alone keeps them apart.
    EXPECT_EQ(database()
                  .run(u"SELECT COUNT(*),COUNT(DISTINCT Id2),COUNT(DISTINCT SubGroup) FROM z9spcd"_s)
                  .trimmed(),
              u"6\t1\t2"_s);
}

TEST_F(CaptureTest, ASampleOfALotBelongsToItsMoment) {
    database().run(u"UPDATE z9meas SET FieldVar='LOT' WHERE Id LIKE '%-D1-%'"_s);
    ASSERT_TRUE(openProgram(u"ONE"_s));
    auto &lots = control<ui::ComboBox>("cmbFieldValues");
    ASSERT_TRUE(lots.visible());
    ASSERT_GT(lots.listCount(), 1);
    EXPECT_EQ(lots.listIndex(), 1) << "the present one";
    // The expected moment is the latest production record of the chosen lot on this machine, and
    // not the time of the entry.
    const QString lot =
        database()
            .run(u"SELECT MAX(RIGHT(t.MachDate,14)) FROM z9tspr t JOIN z9prfi v ON v.Id2=t.Id "
                 "WHERE t.MachDate LIKE 'IM03%' AND v.Id_Field='HOUS150-LOT' AND v.Val='%1'"_s.arg(
                     lots.text()))
            .trimmed();
    enter({u"10"_s, u"10"_s, u"10"_s});
    press("cmdAccept");
    EXPECT_EQ(database().run(u"SELECT DISTINCT RIGHT(Id2,14) FROM z9spcd"_s).trimmed(), lot);
}

// Another measure has nothing to do with it: neither with its moment nor with the alert.
TEST_F(CaptureTest, AnAlertAboutALotIsAnsweredByItsMeasureAlone) {
    database().run(
        u"UPDATE z9meas SET FieldVar='LOT' WHERE Id LIKE '%-D1-%';"
        "INSERT INTO z9meas (Id,SizeSb,Id_Mach) VALUES ('HOUS150-ONE-D2-20240101000000',1,'IM03')"_s);
    const QList<Meas::FieldValue> lots = Meas::GetFieldValues(u"LOT"_s, u"HOUS150"_s, u"IM03"_s);
    ASSERT_GT(lots.size(), 1);
    // The alert carries a moment one second before the lot's present one. The lot has to be found
    // all the same, so an exact comparison of the stamps wouldn't do.
    const QString before = VarnekUtiCommon::StampAfter(lots[0].stamp, -1); // it has grown since
    database().run(
        u"INSERT INTO z9spca (Id,Type,Params,Viewed,Done) VALUES ('a',7,'%1',0,1)"_s.arg(lots[0].value));
    const auto open = [&] {
        EXPECT_TRUE(window.ShowIt({.alerts = u"a-IM03-HOUS150-ONE-D1-"_s + before, .returnTo = &caller}));
        EXPECT_EQ(control<ui::ComboBox>("cmbFieldValues").text(), lots[0].value);
    };
    const auto seen = [] { return database().run(u"SELECT Viewed FROM z9spca WHERE Id='a'"_s).trimmed(); };
    open();
    auto &measures = control<ui::ComboBox>("cmbMeasure");
    measures.setListIndex(VarnekUti::FindCodeItem(u"D2"_s, &measures, false));
    enter({u"10"_s});
    // Taken before the press, so the stored moment can't be earlier. Stamps have a fixed length,
    // which lets them be compared as text.
    const QString now = VarnekUtiCommon::GetNowStamp();
    press("cmdAccept");
    EXPECT_GE(database().run(u"SELECT RIGHT(Id2,14) FROM z9spcd"_s).trimmed(), now);
    EXPECT_EQ(seen(), u"0"_s);
    // Opened again and answered with D1's three values, the alert now counts as seen.
    open();
    enter({u"10"_s, u"10"_s, u"10"_s});
    press("cmdAccept");
    EXPECT_EQ(seen(), u"1"_s);
}

TEST_F(CaptureTest, AnOldSampleIsJudgedByItsOwnVersion) {
    // The stamp in a measure's Id tells from when a version holds. The one of 2024 has three
    // values and a limit of 10, the one of 2025 five values and a limit of 99.
    database().run(u"UPDATE z9meas SET UCL=10 WHERE Id LIKE '%-D1-%';"
                   "INSERT INTO z9meas (Id,SizeSb,LCL,UCL,Id_Mach) VALUES "
                   "('HOUS150-ONE-D1-20250101000000',5,1,99,'IM02')"_s);
    const QString sample = u"IM03-HOUS150-ONE-D1-20240506080000"_s;
    for (const char *value : {"1", "2", "3"})
        database().run(u"INSERT INTO z9spcd (Id,Id2,SubGroup,Value) VALUES ('%1','%2','s',9.%1)"_s.arg(
            QLatin1StringView(value), sample));
    // The 11 is above the older limit of 10 and far below the newer one, so the entry for an issue
    // appears just if the sample of May 2024 is judged by its own version. The three rows show the
    // same for the size.
    database().run(u"UPDATE z9spcd SET Value=11 WHERE Id='2'"_s);
    ASSERT_TRUE(window.ShowIt({.alerts = u'-' + sample, .returnTo = &caller}));
    EXPECT_TRUE(isOffered("cmdAccept"));
    EXPECT_EQ(control<ui::DrawGrid>("grdCaptureMeasure").rows(), 3);
    hand::key(control<TarskButton>("cmdAccept"), Qt::Key_Down);
    hand::key(control("txtValue"), Qt::Key_Down);
    EXPECT_TRUE(control("txtIssueId").visible());
    EXPECT_TRUE(messages.texts.isEmpty());
}

TEST_F(CaptureTest, ACorrectedValueNeedsNoIssue) {
    ASSERT_TRUE(openProgram(u"ONE"_s));
    // 14.9 is above 11, and so is the average, 34.9 / 3 = 11.63. Both have to be explained before
    // the sample can be stored.
    enter({u"10"_s, u"10"_s, u"14.9"_s});
    press("cmdAccept");
    window.entryTaken(SelectSPCIssue, u"TOOL"_s);
    press("cmdAccept"); // asks about the average
    EXPECT_EQ(messages.texts.size(), 2);
    // The question about the average has chosen the first cell; two steps down lead to the 14.9.
    for (int row = 0; row < 2; ++row)
        hand::key(control("txtValue"), Qt::Key_Down);
    // With 10.9 the average falls to 30.9 / 3 = 10.3 and nothing is out of control. The issue
    // chosen for the old value has to go with it, so the stored row has none.
    control("txtValue").setText(u"10.9"_s);
    press("cmdAccept");
    EXPECT_EQ(stored(), u"10: 10: 10.9:"_s);
}

TEST_F(CaptureTest, AnOrderBelongsToItsProduct) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s, .returnTo = &caller}));
    const QString order = control("txtPN").text();
    ASSERT_FALSE(order.isEmpty());
    // Another product must empty the order, and returning to the first must bring it back. HOUS100
    // has no measures here, which the grid says in place of its rows.
    for (const auto &[product, expected] : {std::pair(u"HOUS100"_s, QString()), {u"HOUS150"_s, order}}) {
        control("txtProduct").setFocus();
        control("txtProduct").setText(product);
        hand::key(control("txtProduct"), Qt::Key_Return);
        EXPECT_EQ(control("txtPN").text(), expected) << product.toStdString();
        EXPECT_EQ(control<ui::DrawGrid>("grdCaptureMeasure").emptyText(),
                  expected.isEmpty() ? VarnekLan::TranslateText(u"NoMeasures"_s) : QString());
    }

    // Who goes there types there, also when the product's only measure is ready for its values.
    database().run(u"DELETE FROM z9prpg WHERE Id='HOUS150-TWO'"_s);
    // Focus moves between entries just in an active window, and the steps below depend on the
    // product losing it.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    for (const QString &product : {u"HOUS100"_s, u"HOUS150"_s}) {
        control("txtProduct").setFocus();
        control("txtProduct").setText(product);
        // Leaving the product loads its measures, which makes txtValue ready. That must not pull
        // the focus away from the entry that was just chosen.
        control("txtPN").setFocus();
        EXPECT_EQ(window.activeControl(), &control("txtPN"));
    }
    EXPECT_TRUE(control("txtValue").enabled());
}

// A supervisor enters when a sample was taken.
TEST_F(CaptureTest, OnlyAMomentThatWasCounts) {
    Pers supervisor = CurrentPerson();
    supervisor.Roles |= qint64(1) << Pers::QualitySupervisor;
    SetCurrentPerson(supervisor);
    ASSERT_TRUE(openProgram(u"ONE"_s));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window)); // else nothing is left
    const QString date = control("txtDate").text();
    // Text set from code is taken over when its entry loses the focus, so the focus has to go in
    // before and out afterwards.
    const auto type = [this](const char *box, const QString &text) {
        control(box).setFocus();
        control(box).setText(text);
        control("txtValue").setFocus();
    };
    // An empty date, a day that doesn't exist, a day to come and an hour that doesn't exist each
    // give one message and leave the date as it was.
    for (const auto &[box, text] : {std::pair("txtDate", u""_s),
                                    {"txtDate", u"31/02/2026"_s},
                                    {"txtDate", u"01/01/2099"_s},
                                    {"txtTime", u"25:00:00"_s}}) {
        type(box, text);
        EXPECT_EQ(messages.texts.size(), 1) << text.toStdString();
        EXPECT_EQ(control("txtDate").text(), date);
        messages.texts.clear();
    }
    type("txtDate", u"06/05/2024"_s);
    control("txtValue").setText(u"10"_s);
    control("txtTime").setFocus();
    control("txtTime").setText(u"08:00:00"_s);
    hand::key(control("txtTime"), Qt::Key_Return); // takes over the time, not the value
    // The machine is locked once a value waits, so being able to choose it shows that the 10
    // wasn't taken in.
    EXPECT_TRUE(control<ui::ComboBox>("cmbMachine").enabled());
    const auto chooseAgain = [this] { // the machine made something else then
        control("txtProduct").setFocus();
        control("txtProduct").setText(u"HOUS150"_s);
        hand::key(control("txtProduct"), Qt::Key_Return);
        auto &programs = control<ui::ComboBox>("cmbProgram");
        programs.setListIndex(VarnekUti::FindCodeItem(u"ONE"_s, &programs, false));
    };
    chooseAgain();
    // 1e39 can be read as a number but is far above 15. It must be refused, which leaves the three
    // values that are stored.
    enter({u"1e39"_s, u"10"_s, u"10"_s, u"10"_s});
    press("cmdAccept");
    const QString sample = u"20240506080000:10 20240506080000:10 20240506080000:10"_s;
    EXPECT_EQ(stored(u"RIGHT(Id2,14),Value"_s), sample);

    // Nobody stores a sample twice unasked.
    ASSERT_TRUE(openProgram(u"ONE"_s));
    // The date is clicked and typed key by key this time, so the way a person enters it is covered
    // too.
    hand::click(control("txtDate"));
    hand::type(control("txtDate"), u"06/05/2024"_s);
    type("txtTime", u"08:00:00"_s);
    chooseAgain();
    // The 11 would show in the stored values if the sample were added, or took the place of the
    // first, in spite of the No.
    enter({u"10"_s, u"10"_s, u"11"_s});
    messages.texts.clear();
    messages.answers = {VarnekLan::No};
    press("cmdAccept");
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"SamplesOfThatTime"_s, u"D1"_s)));
    EXPECT_EQ(stored(u"RIGHT(Id2,14),Value"_s), sample);
}

TEST_F(CaptureTest, LeavingAsksOnlyAboutValuesThatWait) {
    // Without this role the window must refuse to open and say why; that is the first of the three
    // messages counted below.
    logOn(qint64(1) << Pers::SeesMeasures);
    EXPECT_FALSE(window.ShowIt({.machine = u"IM03"_s, .returnTo = &caller}));
    EXPECT_EQ(messages.texts.size(), 1);
    logOn(0);
    ASSERT_TRUE(openProgram(u"ONE"_s));
    enter({u"10"_s});
    EXPECT_FALSE(control<ui::ComboBox>("cmbMachine").enabled());
    // No keeps the window and its value, Yes gives both up. The third cancelling further down has
    // nothing waiting and must not ask, so the count stays at 3.
    messages.answers = {VarnekLan::No, VarnekLan::Yes};
    press("cmdCancel");
    EXPECT_TRUE(window.visible());
    press("cmdCancel");
    EXPECT_FALSE(window.visible());
    ASSERT_TRUE(openProgram(u"ONE"_s));
    // The test emits the timer's ticks itself, so the minutes pass without waiting.
    auto &minutes = *window.find<ui::Timer>(u"tmrMeasures"_s);
    press("cmdCancel");
    EXPECT_EQ(messages.texts.size(), 3);

    ASSERT_TRUE(openProgram(u"ONE"_s));
    enter({u"10"_s});
    // Five minutes without an entry must not close the window. A value entered then starts the
    // count again, so two such waits in a row are still allowed.
    const auto wait = [&minutes] {
        for (int minute = 1; minute <= 5; ++minute)
            emit minutes.ticked();
    };
    wait();
    enter({u"10"_s}); // the next one is as slow
    wait();
    press("cmdLocate"); // looks something up, and comes back
    // This minute passes while the window is hidden behind the browser. It must not end the
    // capture there, since the browser still has to return to it.
    emit minutes.ticked();
    auto &browser = the<frmLocateSPC>();
    EXPECT_TRUE(browser.visible() && !window.visible());
    browser.close();
    EXPECT_TRUE(window.visible());
    // Back in the window, the next minute is one too many: it closes although two values are
    // waiting.
    emit minutes.ticked();
    EXPECT_FALSE(window.visible());
}
