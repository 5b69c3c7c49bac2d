// The same figures of the same time, wherever they are shown: beside a count straight from the records.
#include "station/Indicators.h"
#include "comm/JsonBag.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "data/area/OeeL.h"
#include "data/machine/Mtb2.h"
#include "data/machine/Oces.h"
#include "data/machine/Oees.h"
#include "data/machine/Tius.h"
#include "data/people/Shif.h"
#include "data/record/Peri.h"
#include "platform/clock.h"
#include "platform/regional.h"
#include "station/ServerApi.h"
#include "station/Settings.h"
#include "station/ValueLane.h"
#include "tests/support/ScratchDatabase.h"

#include <random>

using namespace Qt::StringLiterals;

namespace {

// Must equal the MonProd that the fixture writes to z9conf.
constexpr int secondsOfRecord = 3600;

// A stretch of time in one state, without gaps to its neighbours. The id is a key of types below.
struct State {
    QDateTime from;
    QDateTime to; // that of the last one lies ahead
    QString id;
};
// A record of pieces, with the cycle that applies to it by order, standard or machine, as invent()
// works it out.
struct Made {
    QDateTime when;
    QString product;
    double quantity;
    double cycle; // seconds for one
};
// What the test itself knows of a machine. It is kept beside the database, and whatever a test
// changes there has to be changed here, too.
struct Past {
    QList<State> states;
    QList<Made> made;
    double cycle = 0;
};

// The figures of one period, worked out in the plainest way. The seconds stand by type of state,
// with the numbers that types gives.
struct Count {
    std::array<double, 5> seconds = {};
    int failures = 0;
    double needed = 0; // seconds for good pieces
    double good = 0;
    double bad = 0;

    // Time of type 4, UNS, does not belong to the base.
    double base() const { return seconds[0] + seconds[1] + seconds[2] + seconds[3]; }
    // Bad pieces are contained in the good ones here: 100 with 10 bad give 0.9. Without bad ones
    // the quality is 1, even if nothing was made; with bad ones alone the division gives minus
    // infinity, which becomes 0.
    double quality() const { return bad > 0 ? std::max(0.0, (good - bad) / good) : 1; }
};

// Seconds that two periods have in common, 0 if they do not meet. 8:00 to 10:00 and 9:00 to 12:00
// have 3600.
double within(const QDateTime &from, const QDateTime &to, const QDateTime &begin, const QDateTime &end) {
    return double(std::max<qint64>(0, std::max(from, begin).secsTo(std::min(to, end))));
}

// The same numbers as in z9tius, and also the places in Count::seconds. PRO and SLOW are both
// production, but have standards of their own.
const QHash<QString, int> types{{u"PRO"_s, 0}, {u"SLOW"_s, 0}, {u"IDL"_s, 1},
                                {u"DEP"_s, 2}, {u"FAI"_s, 3},  {u"UNS"_s, 4}};

// Good pieces were made in the time in production since those before them, with which they were typed when
// that was too short. After the last ones the machine goes on for as long as that, or for an hour.
Count count(const Past &past, const QDateTime &begin, const QDateTime &end) {
    Count sum;
    // Tells how long the machine had been in production at a time; stops do not advance this
    // clock. With production from 8 to 9 and from 10 to 11, it stands at 5400 seconds at 10:30.
    const auto clock = [&](const QDateTime &time) {
        double seconds = 0;
        for (const State &state : past.states)
            seconds +=
                types[state.id] == Tius::Production ? within(state.from, state.to, state.from, time) : 0;
        return seconds;
    };
    for (const State &state : past.states) {
        const double seconds = within(state.from, state.to, begin, end);
        sum.seconds[size_t(types[state.id])] += seconds;
        // A failure that began before the period counts as well, as long as some of it lies
        // within.
        sum.failures += seconds > 0 && state.id == u"FAI";
    }
    // A share of production time during which pieces were made: begun and done are readings of the
    // production clock, seconds is what the standard allows for the pieces.
    struct Work {
        double begun, done, seconds;
    };
    QList<Work> works;
    double together = 0; // since when more may be typed
    for (const Made &made : past.made) {
        // A piece on the very end belongs to the next period. The sums take what lies within, but
        // the works below are made of the whole past, as one that reaches into the period may be
        // typed after it.
        const bool isOfTime = begin <= made.when && made.when < end;
        (made.product == u"BAD" ? sum.bad : sum.good) += isOfTime ? made.quantity : 0;
        // Bad and empty records take no time of their own and do not part the works of good ones.
        if (made.product == u"BAD" || made.quantity == 0)
            continue;
        Work work{0, clock(made.when), made.quantity * made.cycle};
        // The first record has none before it and gets at most an hour of production, less if the
        // machine had not produced for so long.
        const double last = works.isEmpty() ? std::max(0.0, work.done - secondsOfRecord) : works.last().done;
        // Decides whether a record has its own time or was typed along with those before. 100
        // pieces at 10 seconds need 1000: after 600 seconds of production they stand alone, as
        // twice 600 is more; after 400 they share the begin of the record before. An hour after
        // the first of such a group a new one starts in any case.
        const bool isAlone = works.isEmpty() || work.done - together >= secondsOfRecord ||
                             2 * (work.done - last) > work.seconds;
        work.begun = isAlone ? last : works.last().begun;
        // Stays at the first record of a group, so that the hour is not prolonged by each further
        // one.
        together = isAlone ? work.done : together;
        works << work;
    }
    // Spreads the seconds of each work evenly over its stretch and adds the part between from and
    // to. A work from 1000 to 3000 that needs 1800 seconds gives 900 for the time from 2000 on.
    // The divisor is at least 1, for a work may have no length.
    const auto add = [&](double from, double to) {
        for (const Work &work : works) {
            const double part = std::min(to, work.done) - std::max(from, work.begun);
            sum.needed += std::max(0.0, part) / std::max(1.0, work.done - work.begun) * work.seconds;
        }
    };
    const double from = clock(begin), to = clock(end);
    add(from, to);
    // Without good pieces there is no pace to go on with.
    if (works.isEmpty())
        return sum;
    // After the last record the machine is credited with the pace of the stretch before. With last
    // at 10000 and a length of 3600, a period from 8000 to 12000 also gets what was needed between
    // 6400 and 8400. The limit at last ends this after one such length; for a period that ends
    // earlier, nothing is added.
    const double last = works.last().done,
                 length = std::max<double>(secondsOfRecord, last - works.last().begun);
    add(std::max(from, last) - length, std::min(to - length, last));
    return sum;
}

} // namespace

// It is the afternoon of the last Sunday of October.
class IndicatorsTest : public DatabaseTest {
protected:
    IndicatorsTest() {
        // On this night clocks are put back in Europe. The test reckons in UTC, where no hour
        // comes twice.
        now = QDateTime({2024, 10, 27}, {15, 20}, Qt::UTC);
        clockwork::freezeAt(now);
        // Shift 2, which runs at 15:20, is excluded for M2 on this day, so slot 0 begins at
        // another time for M2 than for the other machines. The four periods fill slots 1 to 4. The
        // order OLD is already in history and NEW is not; both have a cycle of 15.
        database().run(
            u"INSERT INTO z9conf VALUES ('CENTRAL','MonProd','3600'),('CENTRAL','RealTimeDays','90'),"
            "('CENTRAL','CalcOEEEvery','5'),('CENTRAL','AllowRatiosHigherThan100','4');"
            "INSERT INTO z9tius (Id,TUType) VALUES "
            "('PRO',0),('SLOW',0),('IDL',1),('DEP',2),('FAI',3),('UNS',4);"
            "INSERT INTO z9prod (Id,ProdType) VALUES ('A',0),('B',0),('BAD',1);"
            "INSERT INTO z9shif (Id,TimeStart,TimeEnd) VALUES ('1','06:00','14:00'),('2','14:00','22:00'),"
            "('3','22:00','06:00');"
            "INSERT INTO z9shie (Id_Shift,DateMach,Include) VALUES ('2','20241027M2',0);"
            "INSERT INTO z9peri (Id,Min,Nat,Id_Shift) VALUES ('DAY',1440,0,'1'),('MONTH',43200,0,'3'),"
            "('SINCE',86400,1,''),('YEAR',525600,0,'1');"
            "INSERT INTO z9sche_h (Id,MachDate,OrderId,CycleT,CycleQ) VALUES "
            "('S1','M120240102000000','OLD',15,1);"
            "INSERT INTO z9sche (Id,MachDate,OrderId,CycleT,CycleQ) VALUES "
            "('S2','M120240601000000','NEW',15,1);"
            "INSERT INTO z9pers (Id) VALUES ('ANA'); INSERT INTO z9sess (Hash,Id_Pers) VALUES ('open','ANA')"_s);
        EXPECT_TRUE(settings().read());
        // The machines have to exist before the standards, which are written for each row of
        // z9mach. M2 has no cycle of its own, so its pieces of B need no time.
        for (const QString &machine : machines) {
            past[machine].cycle = machine == u"M2" ? 0 : 30;
            invent(machine);
        }
        // A takes 10 seconds in PRO and 20 in SLOW; B has no standard and falls back on the
        // machine's cycle. STORE is of another process type and SOLD stands in an archived line.
        // Both have states, but must not count in HALL or PLANT, as compare() adds up the four
        // machines alone.
        database().run(
            u"INSERT INTO z9mtp2 (Id,CycleT,CycleQ) SELECT CONCAT(m.Id,s.Id),s.T,1 FROM z9mach m JOIN "
            "(SELECT '-PRO-A-20200101000000' Id,10 T UNION SELECT '-SLOW-A-20200101000000',20) s;"
            "INSERT INTO z9line (Id,eType) VALUES ('HALL',0),('PLANT',1);"
            "INSERT INTO z9mach (Id,ProcessType) VALUES ('STORE',1);INSERT INTO z9macs (Id) VALUES ('STORE');"
            "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('STORE','STORE20240101000000','PRO');"
            "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES "
            "('HALL','M1'),('HALL','M10'),('HALL','M2'),('HALL','M3'),('HALL','STORE');"
            "INSERT INTO z9lili (Id_Line1,Id_Line2) VALUES ('PLANT','HALL'),('PLANT','OLD');"
            "INSERT INTO z9line (Id,Archived) VALUES ('OLD',1);INSERT INTO z9mach (Id) VALUES ('SOLD');"
            "INSERT INTO z9macs (Id) VALUES ('SOLD');INSERT INTO z9lima (Id_Line,Id_Mach) VALUES "
            "('OLD','SOLD');"
            "INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('SOLD','SOLD20240101000000','FAI');"
            "INSERT INTO z9oeel (Id) VALUES ('HALL'),('PLANT')"_s);
        // Consumption must be there before makeHistory(), which divides it like states and pieces.
        consume();
        makeHistory();
    }
    ~IndicatorsTest() override { clockwork::unfreeze(); }

    // Since last December: states of hours, and records that don't mind them.
    void invent(const QString &machine) {
        // The generator has a fixed seed, so the same past comes out in each run. Adding or
        // leaving out a draw changes everything drawn after it.
        Past &all = past[machine];
        const auto any = [this](int below) { return int(random() % unsigned(below)); };
        QDateTime time = now.addDays(-330);
        const QStringList states{u"PRO"_s, u"SLOW"_s, u"IDL"_s, u"DEP"_s, u"FAI"_s, u"UNS"_s};
        QStringList rows;
        while (time < now) {
            State state{time, time.addSecs(60 + any(20 * 3600)), states[any(6)]};
            // The same state twice in a row would be one longer state. It is drawn again, and time
            // has not moved yet.
            if (!all.states.isEmpty() && state.id == all.states.last().id)
                continue;
            time = state.to;
            all.states << state;
            // The state that lasts until now has an empty EndTime, which marks it as open.
            rows << u"('%1%2','%1%2','%3','%4')"_s.arg(machine, stamp(state.from), state.id,
                                                       time < now ? stamp(time) : QString());
        }
        all.states.last().to = now.addYears(1);
        all.states.last().to = now.addYears(1);
        database().run(u"INSERT INTO z9mach (Id,CycleT,CycleQ) VALUES ('%1',%2,1);"
                       "INSERT INTO z9macs (Id,Id_TU_Prod) VALUES ('%1','PRO');"
                       "INSERT INTO z9oees (Id) VALUES ('%1');"
                       "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) VALUES "_s.arg(machine)
                           .arg(all.cycle) +
                       rows.join(u','));
        rows.clear();
        if (machine == u"M3") // makes nothing
            return;
        time = all.states.first().from.addSecs(3600);
        // Pieces may be typed while the machine stands. They then belong to the last state in
        // production, which decides between the standards of 10 and 20 seconds.
        QString made = u"PRO"_s; // in which state
        for (auto state = all.states.cbegin(); time < now; time = time.addSecs(600 + any(30'000))) {
            // The iterator goes on from where the piece before left it, since the times rise.
            for (; state != all.states.cend() && state->from < time; ++state)
                made = types[state->id] == Tius::Production ? state->id : made;
            const QString product = QStringList{u"A"_s, u"A"_s, u"B"_s, u"BAD"_s}[any(4)];
            // A third of M1's records name an order. The other machines do not draw here at all.
            const bool hasOwn = machine == u"M1" && any(3) == 0;
            const QString order = !hasOwn ? QString() : time < now.addDays(-90) ? u"OLD"_s : u"NEW"_s;
            // One in nine is a tiny quantity, to show rounding on the way; the others run from 0
            // to 299, so that empty records occur, too.
            const double quantity = any(9) == 0 ? 0.0004 : any(300);
            // The order's cycle goes first, then for products other than A the machine's own, then
            // the standard of A in the state found above.
            const double cycle = hasOwn ? 15 : product != u"A" ? all.cycle : made == u"SLOW" ? 20 : 10;
            all.made.append({time, product, quantity, cycle});
            rows << u"('%1%2','%1%2','%3',%4,'%5')"_s.arg(machine, stamp(time), product)
                        .arg(quantity)
                        .arg(order);
        }
        database().run(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT,PN) VALUES "_s + rows.join(u','));
    }
    // M1 may take ten an hour, and takes twice as much since the summer.
    static double consumedAt(const QDateTime &time) { return time < now.addDays(-70) ? 60 : 120; }
    static void consume() {
        QStringList rows;
        for (QDateTime time = firstConsumption(); time < now; time = time.addSecs(6 * 3600))
            rows << u"('C%1','M1%1',%2,'E')"_s.arg(stamp(time)).arg(consumedAt(time));
        database().run(
            u"INSERT INTO z9coty (Id,Id_Unit) VALUES ('E','kWh');"
            "INSERT INTO z9comp (Id,ConsMax,Id_Unit,Seconds) VALUES ('M1-E-20230101000000',10,'h',3600);"
            "INSERT INTO z9tsco (Id,MachDate,Cons,Id_CoTy) VALUES "_s +
            rows.join(u','));
    }
    static QDateTime firstConsumption() { return {{2023, 12, 20}, {3, 0}, Qt::UTC}; }
    // The ratio is what is allowed, in percent of what was taken: a period wholly after the change
    // gives 50. Records lie at 3, 9, 15 and 21 o'clock, so the ten minutes by which two calls of
    // compute() move now take none of them across a limit.
    static void compareConsumption() {
        Oces oces;
        ASSERT_TRUE(oces.GetRecord(u"M1"_s));
        // Starts at 1, as the present shift in slot 0 is not compared here.
        for (int slot = 1; slot <= Peri::LoadId().size(); ++slot) {
            double enough = 0, consumed = 0;
            for (QDateTime time = firstConsumption(); time < now; time = time.addSecs(6 * 3600)) {
                if (time < startOf(u"M1"_s, slot))
                    continue;
                enough += 60;
                consumed += consumedAt(time);
            }
            EXPECT_NEAR(oces.MachineGetOCE(slot), 100 * enough / consumed, 0.01) << slot;
        }
    }
    // As the central station does: whole days.
    static void makeHistory() {
        // From 27 October this leads to midnight of 29 July. A state goes by its end, so one that
        // spans the limit or is still open stays live; pieces and consumption go by the stamp in
        // the last 14 characters of MachDate, because machine names differ in length.
        const QString oldest = stamp(now.addDays(-90)).left(8) + u"000000"_s;
        database().run(u"INSERT INTO z9tstu_h SELECT * FROM z9tstu WHERE EndTime<>'' AND EndTime<'%1';"
                       "DELETE FROM z9tstu WHERE EndTime<>'' AND EndTime<'%1';"
                       "INSERT INTO z9tspr_h SELECT * FROM z9tspr WHERE RIGHT(MachDate,14)<'%1';"
                       "DELETE FROM z9tspr WHERE RIGHT(MachDate,14)<'%1';"
                       "INSERT INTO z9tsco_h SELECT * FROM z9tsco WHERE RIGHT(MachDate,14)<'%1';"
                       "DELETE FROM z9tsco WHERE RIGHT(MachDate,14)<'%1'"_s.arg(oldest));
    }
    static QString stamp(const QDateTime &time) { return VarnekUtiCommon::DateToStamp(time); }

    void compute() {
        // The test's own now has to go along with the clock, or the two would count to different
        // ends. The five minutes are those of CalcOEEEvery. Both have moved already when a tick
        // throws.
        clockwork::step(300'000);
        now = now.addSecs(300);
        // A round is spread over several ticks, and ten are to be enough for these machines and
        // lines.
        for (int tick = 0; tick < 10; ++tick)
            indicators.tick(Mach::LoadWithStates());
    }
    // As windows ask for it.
    static QDateTime startOf(const QString &machine, int slot) {
        // Slot 0 is the present shift of the machine, the others are the periods in the order of
        // LoadId().
        return slot == 0 ? Shif::PresentPeriod(machine).start : Peri::GetDate(Peri::LoadId()[slot - 1]);
    }
    // What the dashboard shows of the same time.
    static void compareHours(const QString &machine, const QDateTime &begin, const Count &own, double oee) {
        // The answers are taken from the classes directly, without a server, but with the
        // parameters of a real request. The session 'open' comes from the fixture.
        StationServices none({});
        JsonBag reply;
        reply.setJSON(
            QString::fromUtf8(ServerApi(none)
                                  .answer({.method = u"GET"_s,
                                           .path = u"/production"_s,
                                           .parameters = {{u"company"_s, program().company.CurrentCompanyId},
                                                          {u"session"_s, u"open"_s},
                                                          {u"process"_s, machine},
                                                          {u"from"_s, stamp(begin)},
                                                          {u"to"_s, stamp(now)}}})
                                  .body));
        const JsonBagPtr hours = reply.Item("data").toDocument();
        ASSERT_TRUE(hours && hours->Count() > 0);
        double good = 0, bad = 0;
        // The items are numbered from 1. Added up, the hours must give the figures of the whole
        // period.
        for (int hour = 1; hour <= hours->Count(); ++hour) {
            good += hours->Item(hour).toDocument()->Item("good").toDouble();
            bad += hours->Item(hour).toDocument()->Item("bad").toDouble();
        }
        const HttpReply chart =
            ValueLane::answer({.parameters = {{u"company_id"_s, program().company.CurrentCompanyId},
                                              {u"process"_s, machine},
                                              {u"period_from"_s, stamp(begin)},
                                              {u"period_to"_s, stamp(now)},
                                              {u"width"_s, u"700"_s},
                                              {u"height"_s, u"400"_s}}});
        // The chart's label must show the same sum as the hours. The quotation mark at the end
        // makes sure that it is the whole number, not the beginning of a longer one.
        EXPECT_TRUE(chart.body.contains((modCommon::LookupLangText(u"PathControlGood"_s, u"en"_s) + u' ' +
                                         localform::glanceText(good) + u'\'')
                                            .toUtf8()));
        // The chart is 700 wide; months of records must not give a line each.
        EXPECT_LT(chart.body.count("lineTo"), 3 * 700) << "no more than can be seen";
        // The dashboard shows good pieces without the bad ones, while Count::good contains them.
        EXPECT_NEAR(good, own.good - own.bad, 1e-6);
        EXPECT_NEAR(bad, own.bad, 1e-6);
        // The last hour carries the OEE from the begin of the period up to now, hence that of the
        // slot.
        EXPECT_NEAR(hours->Item(hours->Count()).toDocument()->Item("oeesofar").toDouble(), oee,
                    1e-5 * (1 + oee));
    }
    void compare() {
        // The periods and the shift: 5 at first, and 6 once a test adds a period, which is as many
        // as the failure counters below.
        const int used = int(Peri::LoadId().size()) + 1;
        std::array<Count, Indicators::slotCount> plant;
        // Seconds needed, weighted with the quality of each machine. An area's OEE is built from
        // these sums and not from an average of the machines' ratios.
        std::array<double, Indicators::slotCount> goodSeconds = {};
        for (const QString &machine : machines) {
            Oees oee;
            Mtb2 failures;
            ASSERT_TRUE(oee.GetRecord(machine) && record::loadById(machine, failures));
            const std::array counted{failures.MTBFQ0, failures.MTBFQ1, failures.MTBFQ2,
                                     failures.MTBFQ3, failures.MTBFQ4, failures.MTBFQ5};
            for (int slot = 0; slot < used; ++slot) {
                SCOPED_TRACE((machine + u' ' + QString::number(slot)).toStdString());
                const Count own = count(past[machine], startOf(machine, slot), now);
                float timeBase = 0;
                const auto figure = [&](int kind) { return oee.GetOEE(slot, kind, timeBase); };
                const double production = own.seconds[0];
                const double performance = production > 0 ? own.needed / production : 0;
                // A machine without base time or without production has 0 here, not an undefined
                // figure.
                EXPECT_NEAR(figure(Oees::Availability), own.base() > 0 ? production / own.base() : 0, 1e-5);
                // Performance may lie far above 1, so the tolerance grows with it.
                EXPECT_NEAR(figure(Oees::Performance), performance, 1e-5 * (1 + performance));
                EXPECT_NEAR(figure(Oees::Quality), own.quality(), 1e-5);
                EXPECT_NEAR(timeBase, own.base(), 1e-6 * own.base());
                EXPECT_EQ(counted[size_t(slot)], own.failures);
                // The dashboard is compared for the shift of each machine, and for the last period
                // for M1 alone, which also has pieces with orders.
                if (slot == 0 || (slot == used - 1 && machine == u"M1"))
                    compareHours(machine, startOf(machine, slot), own, figure(Oees::OEE));
                for (size_t type = 0; type < 5; ++type)
                    plant[size_t(slot)].seconds[type] += own.seconds[type];
                if (production > 0) {
                    plant[size_t(slot)].needed += own.needed;
                    goodSeconds[size_t(slot)] += own.needed * own.quality();
                }
            }
        }
        // Both must give the same: PLANT contains HALL and a line that is archived.
        for (const QString &area : {u"HALL"_s, u"PLANT"_s}) {
            OeeL oee;
            ASSERT_TRUE(oee.GetRecord(area));
            for (int slot = 0; slot < used; ++slot) {
                SCOPED_TRACE((area + u' ' + QString::number(slot)).toStdString());
                const Count &all = plant[size_t(slot)];
                float timeBase = 0;
                // Time of type 2, DEP, is taken out of the base for this figure: with 6 hours of
                // production, 2 of DEP and 10 in the base it is 6 / 8.
                EXPECT_NEAR(oee.GetOEE(slot, OeeL::OperativeAvailability, timeBase),
                            all.seconds[0] / (all.base() - all.seconds[2]), 1e-5);
                EXPECT_NEAR(oee.GetOEE(slot, OeeL::OEE, timeBase), goodSeconds[size_t(slot)] / all.base(),
                            1e-4);
            }
        }
    }

    // Static, since the helpers for stamps, history and consumption are, too. The constructor sets
    // it anew for each test.
    static inline QDateTime now;
    const QStringList machines{u"M1"_s, u"M10"_s, u"M2"_s, u"M3"_s};
    std::mt19937 random{20241027};
    QHash<QString, Past> past;
    // One object lives through the whole test, so what it remembers from one round to the next is
    // tested as well.
    Indicators indicators;
};

TEST_F(IndicatorsTest, AreWhatTheRecordsSay) {
    // Somebody wants to see consumption, too, in the course of the day.
    database().run(u"INSERT INTO z9conf VALUES ('CENTRAL','CalcOCE','0')"_s);
    // The station has to read the changed settings, and again after the row is deleted. The
    // figures stored in between are what compareConsumption() looks at.
    EXPECT_TRUE(settings().read());
    compute();
    database().run(u"DELETE FROM z9conf WHERE Var='CalcOCE'"_s);
    EXPECT_TRUE(settings().read());
    compute();
    compare();
    compareConsumption();

    // Last spring somebody has forgotten pieces and named a wrong state.
    Past &ofM1 = past[u"M1"_s];
    // A third of the way from last December lies about 220 days back, far beyond the 90 live days,
    // so the change is made in the history tables. The state chosen next is older than those 90
    // days as well.
    const qsizetype old = ofM1.made.size() / 3;
    ofM1.made[old].quantity += 5000;
    const auto state = std::ranges::find_if(
        ofM1.states, [](const State &one) { return one.from > now.addDays(-200) && one.id == u"IDL"; });
    state->id = u"DEP"_s;
    database().run(u"UPDATE z9tspr_h SET QT=QT+5000 WHERE Id='M1%1';"
                   "UPDATE z9tstu_h SET Id_TU='DEP' WHERE Id='M1%2'"_s.arg(stamp(ofM1.made[old].when),
                                                                           stamp(state->from)));
    // The earlier of the two changes is reported, so that both lie in the time to be counted anew.
    indicators.machineChanged(u"M1"_s, stamp(std::min(ofM1.made[old].when, state->from)));
    compute();
    compare();

    // What can't be asked for a moment isn't taken for nothing.
    indicators.machineChanged(u"M1"_s, stamp(now.addDays(-200)));
    // The reported change can't be worked through while the table is away. It is not reported
    // again, so the round after the table's return has to remember it.
    database().run(u"RENAME TABLE z9tstu_h TO away"_s);
    EXPECT_THROW(compute(), RunTimeError);
    database().run(u"RENAME TABLE away TO z9tstu_h"_s);
    compute();
    compare();

    // The last machine's figures can't be stored.
    database().run(u"UPDATE z9oeel SET OEELastUpdate='';CREATE TRIGGER refuse BEFORE UPDATE ON z9oees "
                   "FOR EACH ROW SET NEW.Id=IF(NEW.Id='M3',(SELECT 1 UNION SELECT 2),NEW.Id)"_s);
    // For M3 the trigger's subquery gives two rows, which the database rejects; other machines are
    // stored as usual.
    EXPECT_THROW(compute(), RunTimeError);
    EXPECT_THROW((compute(), compute()), RunTimeError);
    // The lines' time of update was emptied above. That none is empty now shows that the areas
    // were stored although one machine failed.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9oeel WHERE OEELastUpdate=''"_s), u"0\n"_s);
    database().run(u"DROP TRIGGER refuse"_s);
    compute();
    compare();

    // A standard was wrong all the time.
    database().run(u"UPDATE z9mtp2 SET CycleT=12 WHERE Id LIKE 'M10-PRO-%'"_s);
    // A cycle of 10 occurs only with A made in PRO, for M10 has no orders, so the pieces concerned
    // can be told by it.
    for (Made &made : past[u"M10"_s].made)
        made.cycle = made.cycle == 10 ? 12 : made.cycle;
    // The changed standard is not reported by machineChanged(); the indicators have to notice it
    // by themselves and count all periods again.
    compute();
    compare();

    // Another period, and the next morning.
    database().run(u"INSERT INTO z9peri (Id,Min,Nat,Id_Shift) VALUES ('MORE',144000,1,'')"_s);
    // The new period takes the next slot. Its 144000 minutes are 100 days and reach beyond the
    // live days into history.
    compute();
    compare();
    // Fifteen hours lead past midnight to the morning, into another shift, and the days and
    // periods begin anew.
    clockwork::step(15 * 3'600'000);
    now = now.addSecs(15 * 3600);
    // One more day has grown too old and is moved, as the central station would do. The figures
    // must not change by that.
    makeHistory();
    compute();
    compare();
}
