/*
 * Checks the remarks that Recommendations puts into z9regi by comparing a stop or a change of
 * product with the last of its kind. A test writes the history into z9tstu or z9tspr, calls
 * StatusManual or ResultManual with the Id of the present record, and reads level and text back:
 * 20 tells of the last time, 21 says shorter, 22 longer. The list shown gathers the levels across
 * the calls.
 */
#include "messages/Recommendations.h"
#include "app/opinions.h"
#include "core/system/OptionState.h"
#include "data/record/Regi.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

namespace {

// It is noon on 6 May 2024.
class RecommendationsTest : public ProgramTest {
protected:
    RecommendationsTest() {
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
        program().person.Id = u"A"_s;
        program().options->Recommendations = 7;
        program().options->RealTimeDays = 90;
        database().run(u"INSERT INTO z9tius (Id,TUType) VALUES ('RUN',0),('IDL',1),('LIN',2),('FAI',3);"
                       "INSERT INTO z9prod (Id) VALUES ('P')"_s);
    }
    // Earlier stops one day after the other, then the present one since 11:00; no length: it goes on.
    static void stops(const QString &state, const QList<int> &earlier, int seconds) {
        database().run(u"DELETE FROM z9tstu;DELETE FROM z9regi"_s);
        // Three earlier stops fall on 3, 4 and 5 May, since 6 - 3 + 0 = 3. The day has a single
        // digit and must not reach 0, so at most five fit.
        for (int i = 0; i < earlier.size(); ++i)
            add(u"S%1"_s.arg(i), u"2024050"_s + QString::number(6 - earlier.size() + i) + u"110000"_s, state,
                earlier[i]);
        add(u"now"_s, u"20240506110000"_s, state, seconds);
    }
    static void add(const QString &id, const QString &start, const QString &state, int seconds) {
        database().run(
            u"INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime,Secs) VALUES ('%1','M1%2','%3','%4',%5)"_s
                .arg(id, start, state, seconds == 0 ? QString() : VarnekUtiCommon::StampAfter(start, seconds))
                .arg(seconds));
    }
    static QString stored() {
        return database().run(u"SELECT Level,Subject FROM z9regi ORDER BY Id"_s).trimmed();
    }

    QList<quint8> shown;
    ShownMessages messages;
};

} // namespace

TEST_F(RecommendationsTest, ComparesAStopWithTheLastOfItsKind) {
    struct Case {
        QString state;
        QList<int> earlier;
        int seconds;
        QString said;
        int options = 7;
    };
    // Percentages refer to the last time: 450 s after 600 s is 25 % less, 750 s is 25 % more. An
    // earlier stop without a length is passed over, and equal lengths, no earlier stop or the
    // state LIN give no remark. 100, 200 and 300 s count as a rise of 200 %; 3600, 60 and 30 s
    // don't.
    for (const Case &one :
         {Case{u"IDL"_s, {125}, 0, u"20\tThe last stop of this kind took 2 min 5 s."_s},
          Case{u"IDL"_s,
               {600},
               450,
               u"21\tWell done: this stop took 7'30'' instead of 10'00'' last time, 25.0 % less."_s},
          Case{u"IDL"_s,
               {600, 0},
               750,
               u"22\tThis stop took 12'30'' instead of 10'00'' last time, 25.0 % more."_s},
          Case{u"IDL"_s, {600}, 600, {}}, Case{u"IDL"_s, {600}, 750, {}, 3}, Case{u"IDL"_s, {}, 750, {}},
          Case{u"LIN"_s, {600}, 750, {}},
          Case{u"IDL"_s, {3600, 60, 30}, 0, u"20\tThe last stop of this kind took 0 min 30 s."_s},
          Case{u"IDL"_s,
               {100, 200, 300},
               0,
               u"20\tThe last stop of this kind took 5 min 0 s. Its duration has risen by 200.0 % over the "
               u"last 3 "
               "times."_s}}) {
        program().options->Recommendations = one.options;
        stops(one.state, one.earlier, one.seconds);
        Recommendations::StatusManual(u"now"_s, shown);
        EXPECT_EQ(stored(), one.said);
    }
    // Level 20 was written three times but appears here once.
    EXPECT_EQ(shown, QList<quint8>({20, 21, 22}));
    EXPECT_TRUE(messages.texts.isEmpty());
}

// The start of an order parts a stop that goes on: it ends, and is compared, as a whole.
TEST_F(RecommendationsTest, AStopThatWasPartedIsOne) {
    stops(u"IDL"_s, {600}, 300);
    add(u"rest"_s, u"20240506110500"_s, u"IDL"_s, 0);
    // While the rest goes on, neither part gets a remark; the 300 s of the first alone would look
    // like 50 % less.
    for (const QString &part : {u"now"_s, u"rest"_s})
        Recommendations::StatusManual(part, shown);
    EXPECT_EQ(stored(), QString());
    // 11:05 to 11:12:30 are 450 s; with the 300 s before they make 750 s, or 12'30''.
    database().run(u"UPDATE z9tstu SET EndTime='20240506111230',Secs=450 WHERE Id='rest'"_s);
    Recommendations::StatusManual(u"rest"_s, shown);
    EXPECT_EQ(stored(), u"22\tThis stop took 12'30'' instead of 10'00'' last time, 25.0 % more."_s);
}

// What people have written about the stop stays, and the badge is that of the recommendation.
TEST_F(RecommendationsTest, ReplacesOnlyWhatItSaidBefore) {
    // 74070000 s are 1234500 min, and 600 s over a count of 2 are 5 min. The row that ends in P
    // enters neither figure.
    database().run(u"INSERT INTO z9mtbf (Id,MTBFSecs,MTBFCount,MTTRSecs) VALUES ('M1-FAI-',74070000,2,600),"
                   "('M1-FAI-P',60,2,60)"_s);
    stops(u"FAI"_s, {600}, 450);
    Recommendations::StatusManual(u"now"_s, shown);
    EXPECT_TRUE(stored().endsWith(
        u"25.0 % less. Mean time between failures: 1234500 min. Mean time to repair: 5 min."_s));
    Regi comment{.Level = Regi::Comment, .Subject = u"Worn"_s, .Link = u"TSTUnow"_s};
    ASSERT_TRUE(comment.Insert());
    // Secs stays at 450, so the change to level 22 shows that the length comes from the times: 20
    // min against 10.
    database().run(u"UPDATE z9tstu SET EndTime='20240506112000' WHERE Id='now'"_s);
    Recommendations::StatusManual(u"now"_s, shown);
    EXPECT_EQ(database().run(u"SELECT GROUP_CONCAT(Level ORDER BY Level) FROM z9regi"_s).trimmed(),
              u"1,22"_s);

    ui::Form form;
    // badge is declared after its parent form and so is destroyed first; the other way round form
    // would delete an object on the stack.
    TarskButton badge(&form);
    ASSERT_TRUE(Regi(comment).Insert()); // later than the recommendation
    modGUI_Uti::ShowLevelBadge(&badge, u"TSTUnow"_s);
    EXPECT_EQ(badge.icon(), IC_Improve);
    // A recommendation doesn't wait to be viewed, or it would pop up.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9regi WHERE Viewed='' AND Level>1"_s).trimmed(), u"0"_s);
}

// How long it took until the machine produced.
TEST_F(RecommendationsTest, ComparesChangesOfProduct) {
    const auto change = [](const QString &id, const QString &start) {
        database().run(
            u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,Paused) VALUES ('%1','M1%2','P',2)"_s.arg(id, start));
    };
    change(u"now"_s, u"20240506110000"_s);
    const auto say = [&] {
        database().run(u"DELETE FROM z9regi"_s);
        Recommendations::ResultManual(u"now"_s, u"M120240506110000"_s, u"P"_s, shown);
        return stored();
    };
    EXPECT_EQ(say(), QString()); // none was measured
    change(u"a"_s, u"20240501080000"_s);
    // The machine runs from 08:10, ten minutes after the change at 08:00; that gap is what is
    // compared, not the length of the run.
    add(u"1"_s, u"20240501081000"_s, u"RUN"_s, 3600);
    EXPECT_EQ(say(), u"20\tThe last change to this product took 10'00''."_s);
    add(u"2"_s, u"20240506111500"_s, u"RUN"_s, 0);
    EXPECT_EQ(say(), u"22\tThis product change took 15'00'' instead of 10'00'' last time, 50.0 % more."_s);
    EXPECT_EQ(database().run(u"SELECT Link FROM z9regi"_s).trimmed(), u"TSPRnow"_s);
}
