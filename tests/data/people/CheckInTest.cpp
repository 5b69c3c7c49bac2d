// Persons clock in and out: what they are asked, and what is written.
#include "data/people/checkIn.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/fields/newFieldValues.h"
#include "data/people/Pers.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/people/crewChange.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;
using namespace modGUI_Uti;
using modMain::PersonsInOut;

// Each test starts at 12:00 with three attendance rows: A on M1 since 08:00, B on M1 since 09:00
// and C on M2 since 09:00. M1 is therefore full, as its limit is 2. C is the acting person and
// holds ReplacesOperators. The messages member supplies the answers to questions and keeps the
// texts that were shown.
class CheckInTest : public DatabaseTest {
protected:
    CheckInTest() {
        useTexts();
        program().device.CurrentDeviceId = u"T1"_s;
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
        database().run(
            u"INSERT INTO z9mach (Id,`Desc`,Opers) VALUES ('M1','Press',2),('M2','Saw',0),('M3','Oven',0.2);"
            "INSERT INTO z9pers (Id) VALUES ('A'),('B'),('C');"
            "INSERT INTO z9pema SELECT p.Id,m.Id FROM z9pers p JOIN z9mach m"_s);
        there(u"M1"_s, u"A"_s, u"A"_s, 8);
        there(u"M1"_s, u"B"_s, u"A,B"_s, 9);
        there(u"M2"_s, u"C"_s, u"C"_s, 9);
        become(u"C"_s, {Pers::ReplacesOperators});
    }
    ~CheckInTest() override { clockwork::unfreeze(); }

    // Writes a check-in row directly, past the code under test. The id is person plus machine,
    // such as AM1, and later statements refer to it. The hour must have one digit because a zero
    // is put before it. The caller passes in all everybody present after this row, since nothing
    // is worked out here.
    static void there(const QString &machine, const QString &person, const QString &all, int hour) {
        const QString stamp = u"202405060%1"_s.arg(hour) + u"0000"_s;
        database().run(u"INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                       "('%1','%2','%3',1,'%4')"_s.arg(person + machine, machine + stamp, person, all));
    }
    // Starts from a newly loaded person and sets one bit per role number, so the roles given in an
    // earlier call do not carry over.
    static void become(const QString &id, const QList<int> &roles) {
        Pers person;
        person.LoadById(id);
        for (int role : roles)
            person.Roles |= qint64(1) << role;
        SetCurrentPerson(person);
    }
    // Reads the names in the newest row, with the higher id winning when two rows share a second.
    // The result is empty both when there is no row and when the last person has left. The pattern
    // is a prefix match, so no machine id used here may begin with another one.
    static QString on(const QString &machine) {
        return database()
            .run(
                u"SELECT OperNames FROM z9tspe WHERE MachDate LIKE '%1%' ORDER BY MachDate DESC,Id DESC LIMIT 1"_s
                    .arg(machine))
            .trimmed();
    }
    // Must name the same moment as the clock frozen in the constructor.
    static constexpr QLatin1StringView now{"20240506120000"};

    ShownMessages messages;
};

TEST_F(CheckInTest, TakesThePlaceOfAnotherAndLeavesTheOtherMachine) {
    database().run(u"UPDATE z9tspe SET OperNames='A,C' WHERE Id='CM2'"_s); // A works on both
    messages.answers = {VarnekLan::Yes, VarnekLan::Yes, VarnekLan::Yes};
    // CheckIfIn_GUI asks the questions and returns the decision; the tables change when
    // ApplyPersonsInOut is given it.
    std::optional<PersonsInOut> change = CheckIfIn_GUI(u"M1"_s, u"C"_s);
    ASSERT_TRUE(change);
    ASSERT_EQ(messages.texts.size(), 3);
    EXPECT_EQ(
        messages.texts[1],
        u"M1-0-PRODUCT allows no more than 2 operators. Checked in: A, B. Check out the first one and continue?"_s);
    EXPECT_EQ(messages.texts[2], u"You are already checked in on M2-Saw. Do you want to continue?"_s);
    EXPECT_EQ(change->removed, QStringList(u"A"_s));
    EXPECT_EQ(change->added.persons, QStringList(u"C"_s));

    QString error;
    EXPECT_TRUE(modMain::ApplyPersonsInOut(*change, now, error)) << error.toStdString();
    // A came first and gives up the place on M1, so A,B becomes B,C. On M2 just C leaves: A loses
    // the place on M1 but not the one on M2.
    EXPECT_EQ(on(u"M1"_s) + u'|' + on(u"M2"_s), u"B,C|A"_s);
}

// A shift leader may have somebody tend one more machine. Whoever goes on by themselves leaves it.
TEST_F(CheckInTest, WhoIsAddedToAMachineStaysOnTheOthers) {
    const auto add = [](const QString &machine, const QString &stamp) {
        modMain::CrewChanges changes{
            .machines = {{.machine = machine, .gone = {}, .placed = {{u"A"_s}, {1}}}},
            .stamp = stamp,
            .person = u"C"_s};
        QString error;
        EXPECT_TRUE(modMain::ChangeCrews(changes, error)) << error.toStdString();
    };
    add(u"M2"_s, now);
    EXPECT_EQ(on(u"M1"_s) + u'|' + on(u"M2"_s), u"A,B|A,C"_s);
    // This stay starts at 07:00, before A's arrival on M1 at 08:00. That arrival does not end it,
    // because the row does not name A as its author.
    add(u"M3"_s, u"20240506070000"_s);
    EXPECT_EQ(on(u"M3"_s), u"A"_s);
    // With A as author, the 08:00 row on M1 counts as A going there unaided. The same entry on M3
    // now ends at 08:00: A is still there at 07:59:59, and the newest row names nobody.
    database().run(
        u"DELETE FROM z9tspe WHERE MachDate LIKE 'M3%';UPDATE z9tspe SET Id_Author='A' WHERE Id='AM1'"_s);
    add(u"M3"_s, u"20240506070000"_s);
    EXPECT_EQ(on(u"M3"_s), QString());
    EXPECT_EQ(Tspe().ProcessActPersons(u"M3"_s, u"20240506075959"_s), u"A"_s);
}

// "Jonas instead of Tim from 10:00", on the day after.
TEST_F(CheckInTest, WhoIsEnteredInAPastShiftIsNotThereToday) {
    // With the row from the constructor, C is on M2 from 09:00 to 13:30 and again from 06:00 the
    // next day. Team RED has been active since 06:00 on the first day.
    database().run(
        u"INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('E','06:00','14:00'),('L','14:00','22:00');"
        "INSERT INTO z9tste (Id,MachDate,Id_Team,`InOut`) VALUES ('T','M220240506060000','RED',1);"
        "INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
        "('X','M220240506133000','C',0,''),('Y','M220240507060000','C',1,'C')"_s);
    // The corrections below are entered a day late, so each one needs an end of its own or it
    // would run on into today.
    clockwork::freezeAt(QDateTime(QDate(2024, 5, 7), QTime(12, 0), Qt::UTC));
    const auto there = [](const QString &dayAndHour) {
        return Tspe().ProcessActPersons(u"M2"_s, u"202405"_s + dayAndHour);
    };
    const auto correct = [](const QStringList &gone, const QString &comes, const QString &hour) {
        modMain::CrewChanges changes{
            .machines = {{.machine = u"M2"_s, .gone = gone, .placed = {{comes}, {1}}}},
            .stamp = u"20240506"_s + hour + u"0000"_s,
            .person = u"C"_s,
            .team = u"BLU"_s};
        QString error;
        EXPECT_TRUE(modMain::ChangeCrews(changes, error)) << error.toStdString();
    };
    // A takes over C's place at 10:00 and inherits the end of C's stay, 13:30.
    correct({u"C"_s}, u"A"_s, u"10"_s);
    EXPECT_EQ(there(u"06132959"_s) + u'|' + there(u"06133000"_s), u"A|"_s) << "as long as C";
    // Nobody is replaced here, so there is no stay to take an end from, and the end of the early
    // shift at 14:00 applies.
    correct({}, u"B"_s, u"11"_s);
    EXPECT_EQ(there(u"06135959"_s) + u'|' + there(u"06140000"_s), u"B|"_s) << "until the shift ended";
    // B already has a stay from 11:00. The earlier one from 09:00 joins up with it and must not
    // cut it short: B is there at 10:30 beside A, and still at 13:59:59.
    correct({}, u"B"_s, u"09"_s);
    EXPECT_EQ(there(u"06103000"_s) + u'|' + there(u"06135959"_s), u"A,B|B"_s) << "has come again himself";
    EXPECT_EQ(there(u"07120000"_s), u"C"_s);
    // The team is corrected for the past shift as well, and RED is active again the next day.
    EXPECT_EQ(Tste::MachineActTeam(u"M2"_s, u"20240506120000"_s), u"BLU"_s);
    EXPECT_EQ(Tste::MachineActTeam(u"M2"_s, u"20240507120000"_s), u"RED"_s);
}

TEST_F(CheckInTest, NobodyTakesAPlaceThatAnotherHasTakenMeanwhile) {
    database().run(u"DELETE FROM z9tspe WHERE Id='BM1'"_s);
    become(u"C"_s, {});
    // With B's row deleted, M1 has one place free, so the decision is made without anyone having
    // to leave.
    std::optional<PersonsInOut> change = CheckIfIn_GUI(u"M1"_s, u"C"_s);
    ASSERT_TRUE(change);
    // B arrives between the decision and the writing. ApplyPersonsInOut has to count again at that
    // point, and a refusal must leave C on M2 too.
    there(u"M1"_s, u"B"_s, u"A,B"_s, 9);
    QString error;
    EXPECT_FALSE(modMain::ApplyPersonsInOut(*change, now, error));
    EXPECT_EQ(error, u"M1 allows no more than 2 operators. Checked in: A, B."_s);
    EXPECT_EQ(on(u"M1"_s) + u'|' + on(u"M2"_s), u"A,B|C"_s);
}

// The other terminal's clock is ahead.
TEST_F(CheckInTest, WhoComesNowIsThere) {
    database().run(u"UPDATE z9tspe SET MachDate='M220240506120040',OperNames='A,C' WHERE Id='CM2';"
                   "INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                   "('AM2','M220240506120030','A',1,'A')"_s);
    std::optional<PersonsInOut> change = CheckIfIn_GUI(u"M3"_s, u"C"_s);
    ASSERT_TRUE(change);
    QString error;
    EXPECT_TRUE(modMain::ApplyPersonsInOut(*change, now, error)) << error.toStdString();
    // C's arrival on M2 is stamped 40 seconds after now. A check-out filed at 12:00:00 would by
    // itself sort before it, and the newest row would still list C.
    EXPECT_EQ(on(u"M3"_s) + u'|' + on(u"M2"_s), u"C|A"_s);
}

TEST_F(CheckInTest, WhoIsPlacedOnAFullMachineTakesTheFirstOnesPlace) {
    modMain::CrewChanges changes{.machines = {{.machine = u"M1"_s, .gone = {}, .placed = {{u"D"_s}, {1}}}},
                                 .stamp = now,
                                 .person = u"C"_s};
    QString error;
    ASSERT_TRUE(modMain::ChangeCrews(changes, error)) << error.toStdString();
    EXPECT_EQ(messages.texts.size(), 1);
    // The change names nobody in gone, yet M1 takes 2, so A, there since 08:00, makes room for D.
    // One message is shown on the way.
    EXPECT_EQ(on(u"M1"_s), u"B,D"_s);
}

TEST_F(CheckInTest, WhoIsPlannedGoesAtTheEnd) {
    // Shares run parallel to the persons placed, hence one 1.0 for each. An empty until plans a
    // stay without an end.
    const auto plan = [](const QStringList &gone, const QStringList &placed, const QString &until,
                         const QString &from = u"20240507080000"_s) {
        const QList<float> shares(placed.size(), 1.0F);
        modMain::CrewChanges changes{
            .machines = {{.machine = u"M2"_s, .gone = gone, .placed = {placed, shares}}},
            .stamp = from,
            .plan = true,
            .until = until};
        QString error;
        EXPECT_TRUE(modMain::ChangeCrews(changes, error)) << error.toStdString();
    };
    const auto there = [](const QString &hour) {
        Tspe planned;
        // Plan has to be set before the query, so that the planned rows are read and not the
        // actual ones.
        planned.Plan = true;
        return planned.ProcessActPersons(u"M2"_s, u"20240507"_s + hour + u"0000"_s);
    };
    // The end is exclusive: both are there at 11:00 and nobody is at 12:00.
    plan({}, {u"A"_s, u"B"_s}, u"20240507120000"_s);
    EXPECT_EQ(there(u"11"_s) + u'|' + there(u"12"_s), u"A,B|"_s);
    // A's planned stay is taken out and entered again with a later end. The old end at 12:00 must
    // vanish with it, or A would be missing at 13:00, while B still leaves at 12:00.
    plan({u"A"_s}, {}, u"20240507120000"_s);
    plan({}, {u"A"_s}, u"20240507140000"_s);
    EXPECT_EQ(there(u"08"_s) + u'|' + there(u"13"_s) + u'|' + there(u"14"_s), u"A,B|A|"_s);
    plan({u"A"_s}, {u"C"_s}, {});
    plan({}, {u"A"_s}, {});
    EXPECT_EQ(there(u"23"_s), u"A,C"_s) << "without an end";
    plan({u"A"_s}, {}, {});

    // The stay for the next order was planned first; each has an end of its own.
    plan({u"B"_s, u"C"_s}, {}, {});
    // B's later stay, 16:00 to 20:00, is entered before the one that ends at 16:00. At that moment
    // an out and an in share one stamp, and B has to count as present.
    plan({}, {u"B"_s}, u"20240507200000"_s, u"20240507160000"_s);
    plan({}, {u"B"_s}, u"20240507160000"_s);
    EXPECT_EQ(there(u"15"_s) + u'|' + there(u"16"_s) + u'|' + there(u"20"_s), u"B|B|"_s);
    Tspe planned;
    planned.Plan = true;
    // The two stays must find different check-out rows, so that moving the end of one leaves the
    // other alone.
    EXPECT_NE(planned.FindNextOut(u"M2"_s, u"20240507080000"_s, u"B"_s),
              planned.FindNextOut(u"M2"_s, u"20240507160000"_s, u"B"_s));
}

// Two terminals in one second: the ids of their records say nothing about their order.
TEST_F(CheckInTest, WhoComesInTheSameSecondIsNotLost) {
    for (const QString &person : {u"B"_s, u"A"_s, u"C"_s}) {
        program().device.CurrentDeviceId = u"T"_s + person;
        // Turns the code counter until B, who comes first, is near the end of the range and A and
        // C are near its start. Sorted by id within the second, B's row would come last, and its
        // list holds B alone.
        while (VarnekUtiCommon::NextLetterCode() != (person == u"B" ? u"ZYA"_s : u"AAB"_s)) {
        }
        // With onlyPerson set, wanted names just the person who comes, and those already on the
        // machine stay.
        PersonsInOut change{.machine = u"M3"_s, .person = person, .onlyPerson = true};
        change.wanted = {{person}, {1}};
        QString error;
        ASSERT_TRUE(modMain::ApplyPersonsInOut(change, now, error)) << error.toStdString();
    }
    EXPECT_EQ(on(u"M3"_s), u"A,B,C"_s);
}

TEST_F(CheckInTest, NothingIsLeftOfWhatWasRefused) {
    struct Case {
        QList<int> roles;
        QList<int> answers;
        int questions;
        bool allowed;
    };
    const int yes = VarnekLan::Yes, no = VarnekLan::No;
    // M1 is full and C is on M2. Without a role the second message ends the attempt even when
    // answered with yes. ReplacesOperators leads on to the third question, about M2, where a no
    // still refuses everything. ExceedsOperatorLimit gets through with three times yes.
    const QList<Case> cases = {
        {{}, {no}, 1, false},
        {{}, {yes}, 2, false},
        {{Pers::ReplacesOperators}, {yes, no}, 2, false},
        {{Pers::ReplacesOperators}, {yes, yes, no}, 3, false},
        {{Pers::ExceedsOperatorLimit}, {yes, yes, yes}, 3, true},
    };
    for (const Case &each : cases) {
        become(u"C"_s, each.roles);
        messages.texts.clear();
        messages.answers = each.answers;
        const auto change = CheckIfIn_GUI(u"M1"_s, u"C"_s);
        EXPECT_EQ(change.has_value(), each.allowed);
        EXPECT_EQ(messages.texts.size(), each.questions);
        if (change) {
            // A, B and C: with this role nobody has to leave, although the limit is 2.
            EXPECT_EQ(change->wanted.persons.size(), 3);
        }
    }
    // The three rows from the constructor are still the only ones, for the allowed case too, as no
    // decision was applied.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9tspe"_s).trimmed(), u"3"_s);
}

TEST_F(CheckInTest, AsksNobodyWhoMayWorkOnSeveralMachinesOrInTheSameArea) {
    database().run(u"INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('L1','M2'),('L1','M3')"_s);
    const auto goesIn = [](const InOutQuestion &question) {
        InOutDecision decision;
        bool confirmed = false;
        QString error;
        EXPECT_TRUE(MakeUserInOut_GUI(question, decision, confirmed));
        EXPECT_TRUE(modMain::ApplyPersonsInOut(decision, now, error)) << error.toStdString();
    };
    // M2 and M3 both belong to L1, the line named in the question, so C keeps M2 while going to
    // M3.
    goesIn({.machine = u"M3"_s, .person = u"C"_s, .line = u"L1"_s});
    EXPECT_EQ(on(u"M2"_s) + u'|' + on(u"M3"_s), u"C|C"_s);
    database().run(u"UPDATE z9pers SET Roles=1<<21"_s);
    // With bit 21 set in Roles, A goes to M2 without leaving M1. With Roles at 0 further down,
    // going to M3 takes A off both.
    goesIn({.machine = u"M2"_s, .person = u"A"_s});
    EXPECT_EQ(on(u"M1"_s) + u'|' + on(u"M2"_s), u"A,B|A,C"_s);
    EXPECT_EQ(messages.texts, QStringList());

    // Who came to M1 so long ago that only the others' records tell it.
    database().run(u"DELETE FROM z9tspe WHERE Id='AM1';UPDATE z9pers SET Roles=0"_s);
    // A has no row of his own on M1 any more, but B's row there still lists A,B. The check-out has
    // to be derived from that list.
    goesIn({.machine = u"M3"_s, .person = u"A"_s});
    EXPECT_EQ(on(u"M1"_s) + u'|' + on(u"M2"_s), u"B|C"_s);
}

TEST_F(CheckInTest, PersonsGoAndChangeTheirShare) {
    InOutDecision decision;
    bool confirmed = false;
    QString error;
    const InOutQuestion half{.machine = u"M1"_s, .person = u"A"_s, .share = 0.5F};
    ASSERT_TRUE(MakeUserInOut_GUI(half, decision, confirmed));
    // A new share for somebody already there counts as an addition, while the names on the machine
    // stay the same.
    EXPECT_TRUE(decision.anyAdded);
    EXPECT_TRUE(modMain::ApplyPersonsInOut(decision, now, error));
    EXPECT_EQ(on(u"M1"_s), u"A,B"_s);

    clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(13, 0), Qt::UTC));
    // A share of 0 means leaving.
    const InOutQuestion out{.machine = u"M1"_s, .person = u"A"_s, .share = 0};
    ASSERT_TRUE(MakeUserInOut_GUI(out, decision, confirmed));
    EXPECT_FALSE(decision.anyAdded);
    EXPECT_EQ(decision.removed, QStringList(u"A"_s));
    // Somebody else has come meanwhile, and stays.
    there(u"M1"_s, u"D"_s, u"A,B,D"_s, 9);
    // The helper knows full hours only, so the row is moved to 12:30, between the 12:00 change and
    // the 13:00 check-out.
    database().run(u"UPDATE z9tspe SET MachDate='M120240506123000' WHERE Id='DM1'"_s);
    EXPECT_TRUE(modMain::ApplyPersonsInOut(decision, u"20240506130000"_s, error));
    // The decision was made when A and B were there. Applying it removes A from the names valid at
    // 13:00, so D is not lost.
    EXPECT_EQ(on(u"M1"_s), u"B,D"_s);
}

TEST_F(CheckInTest, LeavesAlsoWhenTooManyStay) {
    there(u"M1"_s, u"C"_s, u"A,B,C"_s, 9);
    database().run(u"UPDATE z9tspe SET MachDate='M120240506113000' WHERE Id='CM1'"_s);
    database().run(u"UPDATE z9mach SET Opers=1 WHERE Id='M1'"_s); // of another product, for example
    InOutDecision decision;
    bool confirmed = false;
    // After C leaves, A and B are still two on a machine that now allows one. The limit must not
    // hold up somebody who goes, so no message appears.
    EXPECT_TRUE(MakeUserInOut_GUI({.machine = u"M1"_s, .person = u"C"_s, .share = 0}, decision, confirmed));
    EXPECT_EQ(decision.removed, QStringList(u"C"_s));
    EXPECT_EQ(messages.texts, QStringList());
}

TEST_F(CheckInTest, OnlyTheActingPersonChanges) {
    database().run(u"UPDATE z9pers SET Roles=1<<21"_s);
    // The person is given as id and name, and the part before the dash ends up in the list. A and
    // B are absent from wanted, but with onlyPerson that does not check them out.
    PersonsInOut change{
        .machine = u"M1"_s, .person = u"C"_s, .onlyPerson = true, .wanted = {{u"C-Cid"_s}, {1}}};
    QString error;
    EXPECT_TRUE(modMain::ApplyPersonsInOut(change, now, error));
    EXPECT_EQ(on(u"M1"_s), u"A,B,C"_s);
    EXPECT_EQ(change.removed, QStringList());

    // All or nothing.
    database().run(u"UPDATE z9pers SET Roles=0"_s);
    // Without the role bit, C has to leave M1 and M2 to go to M3. The constraint makes the
    // database reject the share of 0.5, so the arrival fails, and the check-outs must not remain
    // either.
    change = {.machine = u"M3"_s, .person = u"C"_s, .wanted = {{u"C"_s}, {0.5}}};
    database().run(u"ALTER TABLE z9tspe ADD CONSTRAINT none CHECK (`InOut`<>0.5)"_s);
    EXPECT_FALSE(modMain::ApplyPersonsInOut(change, u"20240506130000"_s, error));
    EXPECT_FALSE(error.isEmpty());
    database().run(u"ALTER TABLE z9tspe DROP CONSTRAINT none"_s);
    EXPECT_EQ(on(u"M1"_s) + u'|' + on(u"M2"_s), u"A,B,C|C"_s);
}

TEST_F(CheckInTest, WhoIsInSeveralTeamsChoosesOne) {
    QStringList choices;
    // The keypad is global and outlives the test, while this function refers to the local choices.
    // It is therefore replaced further down and emptied at the end.
    modFieldsGen::keypad = [&](const modFieldsGen::FieldQuestion &question) {
        choices = question.choices;
        return choices.isEmpty() ? std::nullopt : std::optional(QStringList(choices.last()));
    };
    database().run(u"INSERT INTO z9team (Id,`Desc`) VALUES ('T-1','Early'),('T-2','Late')"_s);
    QString team;
    EXPECT_TRUE(ChooseTeam(u"T-1"_s, team));
    EXPECT_EQ(team, u"T-1"_s);
    // The team still holds T-1 from the call before, which is one of the two, so it is kept
    // without asking. Once cleared, the question comes and the last choice, T-2, is taken.
    EXPECT_TRUE(ChooseTeam(u"T-1,T-2"_s, team));
    EXPECT_TRUE(choices.isEmpty());
    team.clear();
    EXPECT_TRUE(ChooseTeam(u"T-1,T-2"_s, team));
    EXPECT_EQ(team, u"T-2"_s);
    // No value stands for a cancelled question, and ChooseTeam passes that on as false.
    modFieldsGen::keypad = [](const modFieldsGen::FieldQuestion &) { return std::nullopt; };
    team.clear();
    EXPECT_FALSE(ChooseTeam(u"T-1,T-2"_s, team));
    modFieldsGen::keypad = {};
}
