// When an order ends, reckoned here from what was typed, beside every way that leads to an end.
#include "core/system/OptionState.h"
#include "core/system/ScopeGuard.h"
#include "data/order/calendarChange.h"
#include "data/order/orderEstimates.h"
#include "data/order/orderMove.h"
#include "data/order/orderStatus.h"
#include "platform/regional.h"
#include "scheduling/frmScheduleEdit.h"
#include "scheduling/scheduleCsv.h"
#include "tests/scheduling/PlanTest.h"

#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>

using VarnekUtiCommon::DateToStamp;
using VarnekUtiCommon::StampToDate;

namespace {

// Compares the ends and due dates that the program stores with those reckoned by endOf() and
// workFor() from the machine, start and pieces typed. The fixture freezes the clock, writes a plan
// for M1 and loads the dialog and the planning screen. Each way to an end types an order, mostly
// does something more to it, and returns what the database then holds. The ways share number,
// which names the latest order, and status, which enter() chooses, so latest() must be called
// before another order is typed.
constexpr int setup = 600;
const QDateTime now({2024, 5, 2}, {10, 0}, Qt::UTC); // a Thursday

QDateTime at(int day, int hour, int minute = 0) {
    return {{2024, 5, day}, {hour, minute}, Qt::UTC};
}

// M1 works from 6 to 22, but not on Wednesdays nor at weekends. M10 has no plan.
bool isFree(const QDate &day) {
    // Qt counts Monday as 1, so 3 is the Wednesday and 6 and 7 are the weekend.
    return day.dayOfWeek() > 5 || day.dayOfWeek() == 3;
}
// Uses up the working time day by day; any machine but M1 skips the loop and runs round the clock.
// 600 seconds from Tuesday 7 May, 21:55, on M1 leave 300 at closing time, Wednesday takes none,
// and the end is Thursday, 06:05.
QString endOf(const QString &machine, QDateTime from, qint64 seconds) {
    while (machine == u"M1") {
        const QDateTime opens(from.date(), {6, 0}, Qt::UTC), closes(from.date(), {22, 0}, Qt::UTC);
        from = std::max(from, opens);
        // After closing time secsTo() is negative and would add to the work, hence the lower bound
        // of 0.
        const qint64 left = isFree(from.date()) ? 0 : std::max<qint64>(0, from.secsTo(closes));
        // Work that just fits ends at 22:00 and not at six on the next working day.
        if (left >= seconds)
            break;
        seconds -= left;
        from = opens.addDays(1);
    }
    return DateToStamp(from.addSecs(seconds));
}
// The seconds per piece are those of z9mtp2 below. Fractions are rounded, so 0.0004 pieces take
// 0.004 seconds, which becomes 0, and only the set-up remains.
qint64 workFor(const QString &machine, double pieces) {
    return setup + qint64(std::nearbyint(pieces * (machine == u"M1" ? 10 : 5)));
}

struct Typed {
    QString machine;
    QDateTime start;
    double target;
};

class OrderEndsTest : public PlanTest {
public:
    OrderEndsTest() {
        clockwork::freezeAt(now);
        program().options->GenAutoMTP = 1;
        program().options->RealTimeDays = 30;
        // The hour of CLN on M10 lies within the case that runs there from 08:00 to 14:10 on 3
        // May. endOf() leaves it out, so such a state must not make an order longer.
        QStringList states{u"('CLN','M1020240503100000','CLN','20240503110000',3600)"_s};
        // Covers 24 April to 22 June with 57600 seconds, or 16 hours, for each working day. They
        // are chosen with isFree(), so the plan and the expected ends agree on the days.
        for (int day = 0; day < 60; ++day) {
            const QDateTime opens = at(1, 6).addDays(day - 7);
            if (!isFree(opens.date()))
                states << u"('%1','M1%1','PRO','%2',57600)"_s.arg(DateToStamp(opens),
                                                                  DateToStamp(opens.addSecs(57600)));
        }
        database().run(
            u"DELETE FROM z9sche;INSERT INTO z9tius (Id,TUType,TUClass) VALUES ('PRO',0,1),('CLN',1,6);"
            "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-P1-20240101000000',10,1),"
            "('M10-0-P1-20240101000000',5,1);"
            "INSERT INTO z9tstf (Id,MachDate,Id_TU,EndTime,Secs) VALUES "_s +
            states.join(u','));
        dialog.load();
        form.ShowIt({.line = u"L1"_s, .asChart = true});
        hand::control<ui::ComboBox>(form, u"cmbStatus"_s).setListIndex(0);
        search();
    }

    void type(const QString &name, const QString &text) {
        auto &box = hand::control<ui::TextBox>(dialog, name);
        box.setText(text);
        emit box.lostFocus();
    }
    // Fills the dialog over whatever the mode has put into it and accepts. The order goes to the
    // planning screen and is stored when cmdApply is pressed. A dialog that is still open has
    // refused something, and the messages say what.
    void enter(frmScheduleEdit::Mode mode, const sche &order, const Typed &typed) {
        dialog.ShowIt(
            {.mode = mode, .order = order, .line = u"L1"_s, .machine = typed.machine, .planner = &form});
        hand::control<ui::ComboBox>(dialog, u"cmbTimeUnit"_s).setListIndex(0);
        hand::control<ui::ComboBox>(dialog, u"cmbStatus"_s).setListIndex(status);
        hand::control<ui::CheckBox>(dialog, u"chkDueDateCalc"_s).setValue(ui::CheckTicked);
        // A changed order keeps the code that typed() has just given it; a new one or a copy takes
        // the next number.
        type(u"txtOrderId"_s, u"ORD%1"_s.arg(mode == frmScheduleEdit::Change ? number : ++number));
        type(u"txtProduct"_s, u"P1"_s);
        type(u"txtDate"_s, typed.start.toString(u"dd/MM/yyyy"_s));
        type(u"txtTime"_s, typed.start.toString(u"HH:mm:ss"_s));
        type(u"txtTarget"_s, localform::numberText(typed.target));
        type(u"txtSetupTime"_s, QString::number(setup));
        emit hand::control<TarskButton>(dialog, u"cmdAccept"_s).clicked();
        EXPECT_FALSE(dialog.visible()) << messages.texts.join(u'|').toStdString();
    }
    // The latest order, once it is stored.
    sche latest() {
        press(u"cmdApply"_s);
        // The last % also finds ORD101-10, the kind of code that imported() writes. As the numbers
        // have three digits, none is the beginning of another one.
        const auto orders =
            record::load<sche>({.table = u"Sche"_s, .where = u"OrderId LIKE 'ORD%1%'"_s.arg(number)});
        EXPECT_EQ(orders.size(), 1) << messages.texts.join(u'|').toStdString();
        return orders.value(0);
    }
    sche typed(const Typed &typed) {
        enter(frmScheduleEdit::New, {}, typed);
        return latest();
    }
    void choose(const sche &order) {
        chart().unselectAll();
        chart().setSelected(chart().findRow(order.Id), true);
    }

    // --- Ways to an end

    sche copied(const Typed &order) {
        // The order copied here, like the one changed below, has another start and 7 pieces, so an
        // end that was only carried over would show.
        enter(frmScheduleEdit::Copy, typed({order.machine, later, 7}), order);
        return latest();
    }
    sche changed(const Typed &order) {
        enter(frmScheduleEdit::Change, typed({order.machine, later, 7}), order);
        return latest();
    }
    sche imported(const Typed &order) {
        // A line of 34 empty titles comes first, then the order. Its set-up of 00:10:00 is the
        // same 600 seconds as setup. Fields 10 and 11 give 0 as the cycle, yet the work expected
        // is that with the machine's 10 or 5 seconds.
        QStringList fields(34);
        fields[0] = u"L1"_s;
        fields[2] = order.machine;
        fields[4] = u"ORD%1-10"_s.arg(++number);
        fields[6] = localform::numberText(order.target);
        fields[7] = localform::dateText(order.start);
        fields[9] = u"00:10:00"_s;
        fields[10] = fields[11] = u"0"_s;
        fields[15] = u"P1"_s;
        fields[28] = u"1"_s;
        QFile file(folder.filePath(u"orders.csv"_s));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write((QStringList(34).join(u';') + u"\r\n"_s + fields.join(u';')).toUtf8());
        file.close();
        form.ImportCsvFile(file.fileName());
        return latest();
    }
    sche movedOnTheChart(const Typed &order) {
        return dragged(typed({order.machine, later, order.target}), order.start);
    }
    sche dragged(const sche &order, const QDateTime &start) {
        drag(order, start);
        return latest();
    }
    // Types the start into the chart's own cell. The editor has just been opened, so it is the
    // last line edit; seconds of the start are not typed.
    void drag(const sche &order, const QDateTime &start) {
        const int task = chart().findRow(order.Id);
        EXPECT_TRUE(chart().editCell(task, chart().columnByKey(u"ColGanttStart"_s)));
        QLineEdit *editor = chart().findChildren<QLineEdit *>().last();
        QTest::keyClicks(editor, start.toString(u"dd/MM/yyyy HH:mm"_s));
        QTest::keyClick(editor, Qt::Key_Return);
    }
    // The next order begins an hour before the former one and is linked to it directly in the
    // database, hence the search. Rescheduling the former must push it to that one's end or later.
    // It was typed last, so latest() finds it.
    sche linked(const Typed &order) {
        const sche former = typed({order.machine, order.start, 100});
        const sche next = typed({order.machine, order.start.addSecs(-3600), order.target});
        database().run(
            u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('%1','%2',1)"_s.arg(next.Id, former.Id));
        search();
        choose(former);
        press(u"cmdReschedule"_s);
        const sche moved = latest();
        EXPECT_GE(moved.PlannedDate(), former.EstiDateTime); // others may be late before that one
        return moved;
    }
    // The order is typed as a draft, and status is restored when the method returns. The answers
    // are laid out before the press, because the questions come during it.
    sche planned(const Typed &order) {
        const ScopedValue draft(status, int(Scst::Draft));
        const sche drafted = typed({order.machine, later, order.target});
        choose(drafted);
        messages.answers = {VarnekLan::No}; // it stays on its machine
        willType({localform::dateText(std::max(now, order.start)), u"20"_s, u"0"_s});
        press(u"cmdReschedule"_s);
        return latest();
    }
    // Clears the estimate along with the status, so that the end left from typing can't pass for
    // one reckoned on release.
    sche released(const Typed &order) {
        const sche ended = typed(order);
        database().run(u"UPDATE z9sche SET Status=5,Esti=0,EstiDateTime='' WHERE Id='%1'"_s.arg(ended.Id));
        search();
        choose(ended);
        willType({Scst::StatusText(Scst::Scheduled)});
        press(u"cmdRelease"_s);
        return latest();
    }
    sche movedByAnOperator(const Typed &order) {
        const QString other = order.machine == u"M1" ? u"M10"_s : u"M1"_s;
        return take(typed({other, order.start, order.target}), order.machine, order.target);
    }
    // Three times the pieces are typed and two thirds go to the other machine: of 12960, 8640
    // leave and 4320 remain. The order that stays must end as if only its rest had been typed.
    sche split(const Typed &order) {
        const QString other = order.machine == u"M1" ? u"M10"_s : u"M1"_s;
        return take(typed({order.machine, order.start, 3 * order.target}), other, 2 * order.target);
    }
    // Calls the operation itself, not the screen, which therefore has to search again. With a
    // quantity below the order's, the rest stays where it was under the same Id.
    sche take(const sche &order, const QString &machine, double quantity) {
        QString error;
        EXPECT_EQ(modScheOperations::SaveWorkingOrder({.order = order.Id,
                                                       .orderId = order.OrderId,
                                                       .status = order.Status,
                                                       .product = order.Id_Prod,
                                                       .currentMachine = order.Id_Mach(),
                                                       .machine = machine,
                                                       .line = u"L1"_s,
                                                       .date = order.PlannedDate(),
                                                       .quantity = quantity,
                                                       .orderQuantity = order.Target},
                                                      error),
                  modScheOperations::Moved)
            << error.toStdString();
        search();
        return read(order.Id);
    }

    const QDateTime later = at(13, 21, 30);
    const QTemporaryDir folder;
    int status = Scst::Scheduled;
    int number = 100;
    frmScheduleEdit dialog;
};

TEST_F(OrderEndsTest, EachWayLeadsToTheSameEnd) {
    using Way = sche (OrderEndsTest::*)(const Typed &);
    const std::pair<const char *, Way> ways[] = {
        {"typed", &OrderEndsTest::typed},
        {"copied", &OrderEndsTest::copied},
        {"changed", &OrderEndsTest::changed},
        {"imported", &OrderEndsTest::imported},
        {"moved on the chart", &OrderEndsTest::movedOnTheChart},
        {"linked", &OrderEndsTest::linked},
        {"planned", &OrderEndsTest::planned},
        {"released", &OrderEndsTest::released},
        {"moved by an operator", &OrderEndsTest::movedByAnOperator},
        {"split", &OrderEndsTest::split},
    };
    // The second crosses a weekend and a Wednesday: 200600 seconds from Friday, 21:59, end on
    // Friday 10 May at 13:42:20. The third is set-up alone, cut in two by closing time. The fourth
    // starts on a free Wednesday, so its 610 seconds begin on Thursday at six.
    const Typed cases[] = {
        {u"M1"_s, at(2, 6), 4320}, // it should have begun four hours ago
        {u"M1"_s, at(3, 21, 59), 20000}, {u"M1"_s, at(7, 21, 55), 0.0004}, {u"M1"_s, at(8, 12), 1},
        {u"M10"_s, at(2, 6), 4320},      {u"M10"_s, at(3, 8), 4320},
    };
    for (const auto &[name, way] : ways) {
        for (const Typed &typed : cases) {
            const sche order = (this->*way)(typed);
            const qint64 work = workFor(typed.machine, typed.target);
            // Taken from the stored order, as linked() ends up with another start than the typed
            // one.
            const QDateTime start = StampToDate(order.PlannedDate());
            const std::string what = std::string(name) + ' ' + order.MachDate.toStdString();
            // Work can't begin in the past, but the due date is counted from the planned start. In
            // the first case 43800 seconds from ten o'clock give Friday, 06:10, as the estimate,
            // and from six o'clock Thursday, 18:10, as the due date.
            EXPECT_EQ(order.EstiDateTime, endOf(typed.machine, std::max(now, start), work)) << what;
            EXPECT_EQ(order.DueDate, endOf(typed.machine, start, work)) << what;
            EXPECT_EQ(order.Esti, work) << what;
        }
    }
}

// Half of the order is made, and it pauses.
TEST_F(OrderEndsTest, WhatHasBegunHasOnlyTheRestToMake) {
    status = Scst::Paused;
    // The set-up counts in full beside the 2000 pieces that remain: 600 + 20000 seconds.
    const qint64 rest = workFor(u"M1"_s, 2000);
    const auto paused = [&] {
        // The order is typed as scheduled; when the lambda returns, status is Paused again, as the
        // change below needs it.
        const ScopedValue scheduled(status, int(Scst::Scheduled));
        const QString id = typed({u"M1"_s, at(3, 8), 4000}).Id;
        database().run(u"UPDATE z9sche SET Status=3,QT=2000,Started='20240502080000',Ended='20240502090000' "
                       "WHERE Id='%1'"_s.arg(id));
        search();
        return read(id);
    };
    enter(frmScheduleEdit::Change, paused(), {u"M1"_s, at(3, 20), 4000});
    // Of 20600 seconds from Friday, 20:00, two hours fit before closing, and the other 13400
    // seconds end on Monday at 09:43:20.
    EXPECT_EQ(latest().EstiDateTime, endOf(u"M1"_s, at(3, 20), rest));
    EXPECT_EQ(dragged(paused(), at(3, 20)).EstiDateTime, endOf(u"M1"_s, at(3, 20), rest));
    EXPECT_EQ(take(paused(), u"M10"_s, 4000).EstiDateTime,
              endOf(u"M10"_s, at(3, 8), workFor(u"M10"_s, 2000)));
    const sche order = paused();
    EXPECT_EQ(modScheOperations::UpdateWorkingOrderStatus(
                  {.machine = u"M1"_s, .order = order.Id, .start = DateToStamp(now)}),
              modScheOperations::StartResult::Started);
    EXPECT_EQ(read(order.Id).EstiDateTime, endOf(u"M1"_s, now, rest));
}

TEST_F(OrderEndsTest, WhatWasDrawnLongerStaysSoWhereverItIsMoved) {
    const int task = chart().findRow(typed({u"M1"_s, at(3, 8), 1}).Id);
    // One piece needs 610 seconds, but the bar is drawn to four hours. Setting the value from code
    // is no drag of the mouse, so barMoved is emitted by hand.
    chart().setBarValue(task, ui::GanttChart::BarEnd, at(3, 12));
    emit chart().barMoved(task);
    const sche order = latest();
    EXPECT_EQ(order.EstiDateTime, DateToStamp(at(3, 12)));
    // The four hours are kept as work: one fits on Friday from 21:00, and three follow on Monday
    // until 09:00.
    EXPECT_EQ(dragged(order, at(3, 21)).EstiDateTime, endOf(u"M1"_s, at(3, 21), 4 * 3600));
}

// The machine reaches half of what it could, unless somebody knows better.
TEST_F(OrderEndsTest, TheMethodSaysWhatCounts) {
    // The one factor of 0.5 doubles the 3600 seconds of 360 pieces to 7200 but leaves the set-up
    // alone. A typed duration isn't stretched.
    database().run(u"INSERT INTO z9peri (Id,Min) VALUES ('DAY',1440);"
                   "INSERT INTO z9oees (Id,OEE1TT,OEE1A,OEE1P,OEE1Q) VALUES ('M1',1,1,1,0.5)"_s);
    sche order = typed({u"M1"_s, at(3, 20), 360});
    order.EstiMethod = 1;
    order.DueDateCalc = 0;
    order.DueDate = DateToStamp(at(6, 18));
    // ComputeScheduleTimes() writes into the order, so each call gets a fresh copy.
    const auto end = [&](bool isDurationTyped) {
        sche entered = order;
        modGUI_Uti::ComputeScheduleTimes(entered, isDurationTyped);
        return entered.EstiDateTime;
    };
    EXPECT_EQ(end(false), endOf(u"M1"_s, at(3, 20), setup + 7200));
    EXPECT_EQ(end(true), endOf(u"M1"_s, at(3, 20), setup + 3600));
    database().run(u"UPDATE z9pers SET Id_Proc='M1'"_s);
    EXPECT_EQ(end(false), order.DueDate) << "as promised";
}

// Nobody touches them: the time passes. M1 is open for 12 hours today, and not before Friday.
TEST_F(OrderEndsTest, WhatShouldHaveBegunIsLateWhenItCanEndNoMoreInTime) {
    // Stores an order that should have begun at six, with an estimate that has passed. 4320 pieces
    // need 43800 seconds, but only 43200 are left today, so they end on Friday at 06:10, too late
    // for either date. 2000 pieces end today at 15:43:20, before 17:00, and must not be listed.
    const auto planned = [&](const QString &due, double pieces) {
        const sche order = typed({u"M1"_s, at(3, 8), pieces});
        database().run(
            u"UPDATE z9sche SET MachDate='M120240502060000',EstiDateTime='20240502083000',DueDateCalc=0,"
            "DueDate='%1' WHERE Id='%2'"_s.arg(due, order.Id));
        return order.OrderId;
    };
    const QString late = planned(u"20240503060000"_s, 4320), late2 = planned(u"20240502170000"_s, 4320);
    planned(u"20240502170000"_s, 2000);
    search();
    const auto &issues = hand::control<ui::FlexGrid>(form, u"mshScheIssues"_s);
    QStringList shown;
    for (int row = 1; row < issues.rows(); ++row)
        shown << issues.cellText(row, 1);
    EXPECT_EQ(shown, QStringList({late, late2}));
}

// One should have begun, the other one works. Nobody has changed them, whatever the planner looks at, takes
// back or imports again.
TEST_F(OrderEndsTest, ListChartAndFileShowTheEndsThatAreStillPossible) {
    const sche waits = typed({u"M1"_s, at(3, 8), 4320}), works = typed({u"M10"_s, at(3, 8), 4320});
    // SUBSTRING_INDEX keeps the machine in front of the date, so one statement moves both orders
    // to six o'clock today.
    database().run(
        u"UPDATE z9sche SET MachDate=CONCAT(SUBSTRING_INDEX(MachDate,'2024',1),'20240502060000'),"
        "EstiDateTime='20240502083000',DueDateCalc=0,DueDate='20240520060000' WHERE OrderId LIKE 'ORD%';"
        u"UPDATE z9sche SET Status=2,Started='20240502060000',QT=2160 WHERE Id='%1'"_s.arg(works.Id));
    search();
    const QStringList ends{endOf(u"M1"_s, now, workFor(u"M1"_s, 4320)),
                           endOf(u"M10"_s, now, workFor(u"M10"_s, 2160))};
    const auto shown = [&] {
        QStringList found;
        for (const sche &order : {waits, works}) {
            found << DateToStamp(
                chart().barValue(chart().findRow(order.Id), ui::GanttChart::BarEnd).toDateTime());
            for (int row = 0; row < grid().rows(); ++row) {
                if (grid().cellText(row, sche::ColId) == order.Id)
                    EXPECT_EQ(grid().cellText(row, sche::ColEstiDateTime),
                              StampToDate(found.last()).toString(u"dd/MM/yyyy HH:mm:ss"_s));
            }
        }
        return found;
    };
    EXPECT_EQ(shown(), ends);

    drag(waits, at(3, 20));
    EXPECT_TRUE(chart().undo());
    EXPECT_EQ(shown(), ends);
    EXPECT_FALSE(canApply());

    QStringList rows;
    for (const sche::Row &row : form.findChild<OrderList *>()->rows())
        rows << row.text(sche::All);
    const QString path = folder.filePath(u"plan.csv"_s);
    EXPECT_TRUE(modGUI_Uti::WriteLinesToFile(path, modGUI_Uti::ScheduleRowsToCsv(rows)));
    messages.answers = {VarnekLan::No};
    form.ImportCsvFile(path);
    EXPECT_FALSE(canApply());
    // The ends on the screen are only reckoned: the table still has the old one.
    EXPECT_EQ(read(waits.Id).EstiDateTime, u"20240502083000"_s);

    const int task = chart().findRow(works.Id);
    chart().setBarValue(task, ui::GanttChart::BarEnd, at(4, 8));
    emit chart().barMoved(task);
    press(u"cmdApply"_s);
    EXPECT_EQ(shown(), QStringList({ends[0], DateToStamp(at(4, 8))})) << "who draws it longer knows why";
    // Its end of 09:00 is earlier than 4320 pieces need, but the order isn't late yet, so the
    // dialog shows what is stored.
    const sche drawn = typed({u"M10"_s, at(6, 8), 4320});
    database().run(u"UPDATE z9sche SET EstiDateTime='20240506090000' WHERE Id='%1'"_s.arg(drawn.Id));
    for (const auto &[order, end] :
         {std::pair(waits, StampToDate(ends[0])), std::pair(works, at(4, 8)), std::pair(drawn, at(6, 9))}) {
        dialog.ShowIt({.mode = frmScheduleEdit::View, .order = read(order.Id), .line = u"L1"_s});
        EXPECT_EQ(hand::control<ui::Label>(dialog, u"lblEstimatedFinishDate"_s).caption(),
                  end.toString(u"dd/MM/yyyy HH:mm:ss"_s));
    }
}

// Two orders should have begun this morning. One draft is for the same machine, another one waits for the
// second.
TEST_F(OrderEndsTest, DraftsArePlannedBehindWhatIsLate) {
    const sche first = typed({u"M1"_s, at(2, 6), 1000}), second = typed({u"M1"_s, at(2, 7), 1000});
    const ScopedValue draft(status, int(Scst::Draft));
    const sche same = typed({u"M1"_s, later, 1}), next = typed({u"M10"_s, later, 1});
    database().run(
        u"INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('%1','%2',1)"_s.arg(next.Id, second.Id));
    search();
    choose(same);
    chart().setSelected(chart().findRow(next.Id), true);
    messages.answers = {VarnekLan::No};
    willType({localform::dateText(now), u"20"_s, u"0"_s});
    press(u"cmdReschedule"_s);
    press(u"cmdApply"_s);
    // The two late orders follow each other, 10600 seconds each, so M1 is free at 15:53:20. The
    // other draft is for M10, but it waits for the second order, which ends at the same time.
    const QString free = endOf(u"M1"_s, now, 2 * workFor(u"M1"_s, 1000));
    EXPECT_EQ(read(same.Id).PlannedDate(), free);
    EXPECT_EQ(read(next.Id).PlannedDate(), free);
}

} // namespace
