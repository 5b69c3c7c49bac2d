/*
 * Checks the attendance rows of Tspe and the team rows of Tste directly, below the level of
 * questions and decisions. Tests fill the tables with compact text records, then ask who is
 * present at a moment, or change a row and check what becomes of the later ones. Each attendance
 * row carries the names present after it, so an insertion in the past has to be carried forward.
 * The Plan switch sends the same calls to the planned rows.
 */
#include "core/common/VarnekUtiCommon.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// The clock stands at 12:00 on 6 May 2024, which separates past rows, whose lists get corrected,
// from future ones.
class ClockInTest : public DatabaseTest {
protected:
    ClockInTest() {
        program().device.CurrentDeviceId = u"T1"_s;
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(12, 0), Qt::UTC));
    }
    ~ClockInTest() override { clockwork::unfreeze(); }

    // Each: machine, day and hour in May 2024, person, share, persons afterwards.
    void addRecords(const QStringList &records, const QString &table = u"z9tspe"_s) {
        for (const QString &record : records) {
            const QStringList f = record.split(u' ');
            // Ids run from R001 upwards in the order of the records, across calls within one test,
            // and some tests name rows by them. A share of 0 is a check-out, and a missing fifth
            // field gives an empty list of names.
            database().run(u"INSERT INTO %1 (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES "
                           "('%2','%3%4','%5',%6,'%7')"_s.arg(table,
                                                              u"R%1"_s.arg(++m_records, 3, 10, QChar(u'0')),
                                                              f[0], stamp(f[1]), f[2], f[3], f.value(4)));
        }
    }
    // The four digits are day and hour, not month and day: 0509 becomes 20240505090000, 09:00 on 5
    // May.
    static QString stamp(const QString &dayAndHour) { return u"202405"_s + dayAndHour + u"0000"_s; }
    // Joins the lists of all matching rows, oldest first. Callers append the year to the machine,
    // as in M12024, because M1 alone would also match the rows of M10.
    static QString namesOn(const QString &machine) {
        return database()
            .run(
                u"SELECT OperNames FROM z9tspe WHERE MachDate LIKE '%1%' ORDER BY MachDate,Id"_s.arg(machine))
            .trimmed()
            .replace(u'\n', u' ');
    }

    Tspe m_clock;

private:
    int m_records = 0;
};

TEST_F(ClockInTest, TheNewestRecordTellsWhoIsThere) {
    // M10 is there to show that its rows are not taken for those of M1.
    addRecords({u"M1 0508 A 1 A"_s, u"M1 0510 B 0.5 A,B"_s, u"M1 0512 A 0 B"_s, u"M10 0511 C 1 C"_s,
                u"M2 0508 A 0.5 A"_s, u"M2 0509 A 0 "_s});
    EXPECT_EQ(m_clock.ProcessActPersons(u"M1"_s, stamp(u"0509"_s)), u"A"_s);
    EXPECT_EQ(m_clock.ProcessActPersons(u"M1"_s, stamp(u"0510"_s)), u"A,B"_s) << "at that very moment";
    EXPECT_EQ(m_clock.NumOpers(u"M1"_s, stamp(u"0511"_s)), 2);
    EXPECT_EQ(m_clock.NumOpers(u"M2"_s, stamp(u"0511"_s)), 0);
    EXPECT_EQ(m_clock.ResourceGetInOutPct(u"M1"_s, u"A"_s, stamp(u"0513"_s)), 0);

    QStringList persons;
    QList<float> shares;
    EXPECT_TRUE(m_clock.ProcessActPersonsWithInOutPct(u"M1"_s, stamp(u"0511"_s), persons, shares));
    EXPECT_EQ(persons, QStringList({u"A"_s, u"B"_s}));
    EXPECT_EQ(shares, QList<float>({1, 0.5F}));
    // B's 10:00 row is the latest one for B, so B is still on M1 at 13:00. The call replaces the
    // contents of shares.
    EXPECT_EQ(m_clock.PersonActProcesses(u"B"_s, stamp(u"0513"_s), {u"M2"_s, u"M1"_s, u"M10"_s}, shares),
              QStringList(u"M1"_s));
    EXPECT_EQ(shares, QList<float>({0.5F}));

    // M2, which everybody has left, and M3, which has no rows, are absent from the result instead
    // of having empty lists.
    const auto present = m_clock.PersonsOfMachines(stamp(u"0513"_s), {u"M1"_s, u"M2"_s, u"M10"_s, u"M3"_s});
    EXPECT_EQ(present.size(), 2);
    EXPECT_EQ(present.value(u"M10"_s), QStringList(u"C"_s));

    program().options->RealTimeDays = 1;
    // The last row of M1 is from 12:00 on 5 May, 26 hours before the moment asked for, and so
    // beyond the one day allowed.
    EXPECT_EQ(m_clock.ProcessActPersons(u"M1"_s, stamp(u"0614"_s)), QString()) << "too long ago";
    m_clock.Plan = true;
    EXPECT_EQ(m_clock.ProcessActPersons(u"M1"_s, stamp(u"0509"_s)), QString());
}

TEST_F(ClockInTest, ASnapshotAnswersForEveryMoment) {
    addRecords({u"M1 0508 A 1 A"_s, u"M10 0509 C 1 C"_s, u"M1 0510 B 0.5 A,B"_s, u"M1 0512 A 0 B"_s,
                u"M1 0513 B 0 "_s});
    // One query up to 01:00 on 6 May serves all the moments below, including those long before it.
    const auto snapshot = m_clock.ActPersonsWithInOutPct(stamp(u"0601"_s));
    const auto at = [&](const QString &machine, const QString &moment) {
        const auto found = Tspe::ProcessActPersonsWithInOutPctFromMemory(machine, stamp(moment), snapshot);
        QStringList texts;
        for (qsizetype i = 0; i < found.persons.size(); ++i)
            texts << found.persons[i] + QString::number(found.shares[i]);
        return texts.join(u' ');
    };
    EXPECT_EQ(at(u"M1"_s, u"0507"_s), QString());
    EXPECT_EQ(at(u"M1"_s, u"0509"_s), u"A1"_s);
    EXPECT_EQ(at(u"M1"_s, u"0511"_s), u"A1 B0.5"_s);
    EXPECT_EQ(at(u"M1"_s, u"0512"_s), u"B0.5"_s);
    EXPECT_EQ(at(u"M1"_s, u"0514"_s), QString()) << "the last one has left";
    EXPECT_EQ(at(u"M10"_s, u"0514"_s), u"C1"_s);
    EXPECT_EQ(at(u"M2"_s, u"0514"_s), QString());
}

TEST_F(ClockInTest, AChangeInThePastCorrectsTheLaterLists) {
    // The 10:00 row lacks A on purpose. The last row, at 02:00 on 7 May, lies after the frozen
    // clock.
    addRecords({u"M1 0508 A 1 A"_s, u"M1 0510 B 1 B"_s, u"M1 0511 A 0 B"_s, u"M10 0511 C 1 C"_s,
                u"M1 0702 C 1 C"_s});
    EXPECT_TRUE(m_clock.OperNamesUpdate(u"M1"_s, stamp(u"0508"_s), u"A"_s));
    EXPECT_EQ(namesOn(u"M12024"_s), u"A A,B B C"_s) << "what is yet to come stays";

    EXPECT_TRUE(m_clock.InsertResource(u"N1"_s, u"D"_s, u"M1"_s, stamp(u"0509"_s), 0.5F));
    // E's row shares 10:00 with R002, and its id A1 sorts first. E's list is therefore A,D,E, and
    // B's row after it must become A,B,D,E.
    EXPECT_TRUE(m_clock.InsertResource(u"A1"_s, u"E"_s, u"M1"_s, stamp(u"0510"_s), 1))
        << "in the same second";
    EXPECT_EQ(namesOn(u"M12024"_s), u"A A,D A,D,E A,B,D,E B,D,E C"_s);
    EXPECT_EQ(namesOn(u"M102024"_s), u"C"_s);

    EXPECT_FALSE(m_clock.InsertResource(u"x|y"_s, u"D"_s, u"M1"_s, stamp(u"0509"_s), 1));
    edb().TerminateWin();
    QString error;
    // The same update succeeded above. Now it has to return false and say why.
    EXPECT_FALSE(m_clock.OperNamesUpdate(u"M1"_s, stamp(u"0508"_s), u"A"_s, &error));
    EXPECT_FALSE(error.isEmpty());
}

TEST_F(ClockInTest, APlanIsCorrectedToItsEnd) {
    addRecords({u"M1 0708 A 1 A"_s, u"M1 0710 B 1 A,B"_s, u"M1 0712 A 0 B"_s}, u"z9tspf"_s);
    m_clock.Plan = true;
    // These rows lie in the future, where corrections to actual attendance would stop. In a plan
    // they carry on, so C also appears in the list after A's check-out at 12:00.
    EXPECT_TRUE(m_clock.InsertResource(u"N1"_s, u"C"_s, u"M1"_s, stamp(u"0709"_s), 1));
    EXPECT_EQ(m_clock.ProcessActPersons(u"M1"_s, stamp(u"0711"_s)), u"A,B,C"_s);
    EXPECT_EQ(m_clock.ProcessActPersons(u"M1"_s, stamp(u"0713"_s)), u"B,C"_s);
}

TEST_F(ClockInTest, ListsAPeriodWithWhatWasInForceBefore) {
    addRecords({u"M1 0507 A 1 A"_s, u"M1 0508 B 1 A,B"_s, u"M1 0510 A 0 B"_s, u"M1 0512 B 0 "_s});
    QStringList rows;
    // The period starts at 10:00, but B's 08:00 row tells who was there until then and is listed
    // first. The end is exclusive, so the 12:00 row is left out.
    EXPECT_TRUE(m_clock.Load(u"M1"_s, stamp(u"0510"_s), stamp(u"0512"_s), rows));
    ASSERT_EQ(rows.size(), 2);
    EXPECT_EQ(rows[0].section(u'\t', 0, 3), u"IN\t05/05/2024 08:00:00\tB\tA,B"_s);
    EXPECT_EQ(rows[1].section(u'\t', 0, 3), u"OUT\t05/05/2024 10:00:00\tA\tB"_s);
    // M has no rows of its own, and those of M1 do not count for it.
    EXPECT_FALSE(m_clock.Load(u"M"_s, stamp(u"0510"_s), stamp(u"0512"_s), rows));
}

TEST_F(ClockInTest, FindsTheNextClockOuts) {
    addRecords({u"M1 0510 A 0"_s, u"M1 0512 B 0"_s, u"M1 0513 B 0"_s, u"M12 0512 C 0"_s, u"M1 0514 D 1"_s,
                u"M1 0515 D 0"_s});
    // D's check-out at 15:00 belongs to the stay that begins at 14:00. Asked from 11:00, that
    // check-in comes first and ends the search; asked from 14:00, R006 is found.
    EXPECT_TRUE(m_clock.FindNextOut(u"M1"_s, stamp(u"0511"_s), u"D"_s).isEmpty()) << "of a later stay";
    EXPECT_EQ(m_clock.FindNextOut(u"M1"_s, stamp(u"0514"_s), u"D"_s), QStringList(u"R006"_s));
    // A left before 11:00 and C's row is on M12, so B remains, with the nearer of two check-outs.
    EXPECT_EQ(m_clock.FindNextOut(u"M1"_s, stamp(u"0511"_s), u"C,B,A"_s), QStringList(u"R002"_s));
    EXPECT_TRUE(m_clock.FindNextOut(u"M1"_s, stamp(u"0511"_s), {}).isEmpty());
    EXPECT_TRUE(m_clock.UpdateMachDate(u"R001"_s, u"M1"_s, stamp(u"0514"_s)));
    EXPECT_TRUE(m_clock.DeleteResources(u"R002"_s));
    // R001 now lies at 14:00 and counts for A. With R002 deleted, B's next check-out is R003.
    EXPECT_EQ(m_clock.FindNextOut(u"M1"_s, stamp(u"0511"_s), u"A,B"_s), QStringList({u"R001"_s, u"R003"_s}));
}

TEST_F(ClockInTest, OneTeamIsActiveHoweverOftenItChangesInASecond) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    const auto count = [] { return database().run(u"SELECT COUNT(*) FROM z9tste"_s).trimmed().toInt(); };
    EXPECT_TRUE(Tste::AutoInsertTeamUponUser(u"M1"_s, u"A"_s));
    EXPECT_EQ(count(), 1);
    // Past the end of the letters that keep ids apart.
    while (VarnekUtiCommon::NextLetterCode() != u"ZZY"_s) {
    }
    EXPECT_TRUE(Tste::MngTeams(u"M1"_s, now, u"B"_s));
    EXPECT_EQ(Tste::MachineActTeam(u"M1"_s, now), u"B"_s);
    EXPECT_TRUE(Tste::MngTeams(u"M1"_s, now, u"B"_s));
    // The two calls for B add two rows between them, however often B is set in that second.
    EXPECT_EQ(count(), 3);
    const QString later = stamp(u"0613"_s);
    // An empty team closes the active one with one more row and leaves the machine without a team.
    EXPECT_TRUE(Tste::MngTeams(u"M1"_s, later, {}));
    EXPECT_EQ(count(), 4);
    EXPECT_EQ(Tste::MachineActTeam(u"M1"_s, later), QString());

    QStringList rows;
    database().run(u"INSERT INTO z9team (Id,`Desc`) VALUES ('B','Second')"_s);
    EXPECT_TRUE(Tste::Load(u"M1"_s, later, stamp(u"0614"_s), rows));
    ASSERT_EQ(rows.size(), 2);
    // B's row from 12:00 is listed because it was in force when the period began at 13:00.
    EXPECT_EQ(rows[0].section(u'\t', 0, 2), u"IN\t06/05/2024 12:00:00\tB-Second"_s);
    EXPECT_EQ(rows[1].section(u'\t', 0, 2), u"OUT\t06/05/2024 13:00:00\tB-Second"_s);
}
