// Three people and the central station record, correct, divide and delete a machine's states at random,
// across changes of shift and midnight, in two windows that know nothing of each other.
#include "core/system/OptionState.h"
#include "data/record/erpLedger.h"
#include "data/record/presentStamp.h"
#include "production/frmTimeSheet.h"
#include "station/machineStates.h"
#include "tests/production/ProductionTest.h"
#include "tests/production/stateFaults.h"
#include "tests/support/ErpAccounts.h"
#include "tests/support/seed.h"

#include <random>

using namespace Qt::StringLiterals;

// Drives sixty random steps through two time sheet windows on machine IM03 and checks the stored
// periods after each one. A step moves the frozen clock, logs somebody on, picks a window and then
// corrects, deletes, divides, inserts or switches a state, or lets machineStates::turn do it for
// CENTRAL. The windows share only the database, so the one not used keeps what it last loaded.
// wrongAtErp has to run after the step, because it sends what is still open before it compares,
// and the loop stops at the first failure.
class RandomStatesTest : public ProductionTest {
protected:
    RandomStatesTest() {
        clockwork::freezeAt(QDateTime(QDate(2024, 5, 6), QTime(13, 0), Qt::UTC));
        Regional::SetNow(clockwork::localNow());
        program().link.lastOpened = Regional::SafeNow();
        rows(
            u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%';UPDATE z9tius SET MaxTime=10 WHERE Id='SET';"
            "INSERT INTO z9tstu (Id,MachDate,Id_TU,Id_Author) VALUES "
            "('P1','IM0320240506053000','PRO','CENTRAL');DELETE FROM z9sche;DELETE FROM z9scst;"
            "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Status,Started) VALUES "
            "('A','IM0320240506050000','A-10','HOUS150',2,'20240506050000');"
            "INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('A','A','IM03',2,'20240506050000')"_s);
        program().options->ERPMessages = 0xFF;
        program().link.Integration = 1;
        program().link.IntegrationURL = erp.address();
        sheet.load();
        other.load();
        for (frmTimeSheet *window : {&sheet, &other})
            window->ShowIt({.machine = u"IM03"_s});
    }
    // RIGHT(...,8) leaves day and time of a stamp: IM0320240506053000 is shown as 06053000.
    static QString periods() {
        return rows(u"SELECT RIGHT(MachDate,8),Id_TU,RIGHT(EndTime,8),Secs,Id_Author FROM z9tstu WHERE "
                    "MachDate LIKE 'IM03%' ORDER BY MachDate,Id"_s);
    }
    // What the ERP system has heard of is still so.
    QStringList wrongAtErp() {
        // The step may have left the ERP system away, so it must answer again before open messages
        // are sent. What then remains is an entry whose period was deleted or has other seconds.
        // Periods it was never told of are not noticed here.
        erp.mood = ErpAccounts::Fine;
        erpLedger::sendOpen(1000);
        QStringList wrong = erp.held();
        wrong.removeIf([](const QString &told) {
            return told == rows(u"SELECT CONCAT(Id,' A  ',Secs) FROM z9tstu WHERE Id='%1'"_s.arg(
                               told.section(u' ', 0, 0)));
        });
        return wrong;
    }

    ErpAccounts erp;
    frmTimeSheet sheet, other;
};

TEST_F(RandomStatesTest, OnePeriodEndsWhereTheNextOneBegins) {
    std::mt19937 random(seedOr(3));
    // Gives 0 to limit-1; the limit must be above zero because of the modulo.
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    const auto oneOf = [&](const QStringList &texts) { return texts[below(int(texts.size()))]; };
    QStringList done;
    for (int step = 0; step < 60 && !HasFailure(); ++step) {
        // One step in three takes up to 3999 seconds, the others up to 299. That is about 766 on
        // average, so sixty steps cover nearly 13 hours and from 13:00 usually pass midnight.
        clockwork::step((below(3) == 0 ? below(4000) : below(300)) * 1000);
        logOn(oneOf({u"ADMIN"_s, u"TWEBER"_s, u"SHORVAT"_s}));
        frmTimeSheet &used = below(2) == 0 ? sheet : other;
        // Half the time the window isn't shown anew and acts on what it loaded earlier.
        if (below(2) == 0)
            used.ShowIt({.machine = u"IM03"_s, .refresh = below(2) == 0});
        const auto press = [&](const QString &name) {
            emit hand::control<TarskButton>(used, name).clicked();
        };
        const auto write = [&](const QString &name, const QString &text) {
            auto &box = hand::control<ui::TextBox>(used, name);
            box.setText(text);
            emit box.lostFocus();
        };
        const auto time = [&] {
            return VarnekUtiCommon::StampToTimeText(VarnekUtiCommon::StampAfter(
                VarnekUtiCommon::GetNowStamp(), -below(below(4) == 0 ? 9000 : 1200)));
        };
        // Whoever has begun a production, others enter their stops into it.
        database().run(u"UPDATE z9tstu SET Id_Author='%1' WHERE Id_TU='PRO' AND MachDate LIKE 'IM03%'"_s.arg(
            oneOf({u"TWEBER"_s, u"SHORVAT"_s, u"CENTRAL"_s})));
        if (!hand::control<TarskButton>(used, u"cmdModify"_s).visible())
            press(u"cmdEditTU"_s);
        // 0 and 1 modify, 2 deletes, 3 divides, 4 changes the selected period, 5 inserts, 6 starts
        // a state now, 7 is the central station.
        const int kind = below(8);
        erp.mood = step % 4 == 3 ? ErpAccounts::Away : ErpAccounts::Fine;
        const QString state = oneOf({u"SET"_s, u"PRO"_s, u"MAT"_s, u"TOOL"_s, u"FAI"_s, u"CLEA"_s});
        done << QString::number(kind) + state;
        willType({kind == 3 ? time() : u"worn"_s, QString()});
        // Row 0 is never clicked: with three rows, 2 minus 0 to 4 is raised to at least 1.
        if (auto &list = hand::control<ui::FlexGrid>(used, u"mshTimeUsages"_s); kind < 5)
            hand::click(list, list.cellRect(std::max(1, list.rows() - 1 - below(5)), 1).center());
        bool hasLaunched = false;
        if (kind < 2 || kind == 5) {
            const bool isNew = kind == 5;
            // An insertion fills all three fields. A modification may leave each as it is, so one
            // in six is pressed with nothing changed.
            if (isNew || below(3) == 0)
                write(u"txtTimeUsageId"_s, state);
            if (isNew || below(2) == 0)
                write(u"txtStartTime"_s, time());
            if (isNew || below(2) == 0)
                write(u"txtEndTime"_s, below(3) == 0 ? QString() : time());
            press(isNew ? u"cmdInsert"_s : u"cmdModify"_s);
        } else if (kind < 4) {
            press(kind == 2 ? u"cmdDelete"_s : u"cmdDivide"_s);
        } else if (kind < 7) {
            used.SelectTUAndProceed(state, kind == 4 ? frmTimeSheet::ChangeSelected : frmTimeSheet::StartNow,
                                    {}, hasLaunched);
        } else {
            DbTransaction transaction;
            machineStates::turn(u"IM03"_s, below(2) == 0, modMain::PresentStamp(u"IM03"_s), u"CENTRAL"_s,
                                below(2) == 0);
            transaction.commit();
        }
        watch.stop();
        EXPECT_EQ(wrongAtErp(), QStringList());
        EXPECT_EQ(stateFaults(database(), u"IM03"_s), QString()) << done.join(u' ').toStdString() << '\n'
                                                                 << periods().toStdString();
    }
    // Three line breaks mean at least four periods, so the run can't pass with hardly anything
    // recorded.
    EXPECT_GT(periods().count(u'\n'), 2);
}
