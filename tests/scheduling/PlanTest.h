// A planner in front of the plan of two machines, with an order in each of three states.
#pragma once
#include "platform/clock.h"
#include "scheduling/frmSchedule.h"
#include "tests/scheduling/PlannerTest.h"
#include "tests/support/ui/Hand.h"

#include <QTimer>

using namespace Qt::StringLiterals;

// Opens the planning form on three stored orders and works it as a planner would, with buttons,
// chart bars and a keypad that types by itself. The base class has logged the planner on before
// the form is built, and the orders are stored before the form loads. Answers have to be laid
// ready with willType() before the button that asks for them is pressed. Results are read from the
// grid, which also shows unsaved changes, or from the database.
class PlanTest : public PlannerTest {
protected:
    PlanTest() {
        clockwork::freezeAt({{2024, 5, 1}, {0, 0}, Qt::UTC}); // all of it is still to come
        plan(u"O1"_s, u"M120240502080000"_s, u"A-10"_s, Scst::Draft, u"1"_s);
        plan(u"O2"_s, u"M120240503080000"_s, u"B-10"_s, Scst::Scheduled, u"2"_s);
        plan(u"O3"_s, u"M1020240502080000"_s, u"C-10"_s, Scst::Prefinished, u"3"_s);
        form.load();
    }
    ~PlanTest() override { clockwork::unfreeze(); }
    static void plan(const QString &id, const QString &machDate, const QString &orderId, int status,
                     const QString &priority) {
        sche order = add(id, machDate, orderId, status);
        // The stored end is noon whatever the start: from 08:00 that is just the 14400 seconds of
        // Esti, from 09:00 only three hours.
        database().run(
            u"UPDATE z9sche SET Id_Line='L1',WBS='%1',CycleT=10,CycleQ=1,Esti=14400,Id_Author='ANA',"
            "DueDate='20300101000000',EstiDateTime='%2' WHERE Id='%3'"_s.arg(
                priority, order.PlannedDate().left(8) + u"120000"_s, id));
    }
    void search() { press(u"cmdSearch"_s); }
    void press(const QString &name, int index = -1) {
        emit hand::control<TarskButton>(form, name, index).clicked();
    }
    bool canApply() { return hand::control<TarskButton>(form, u"cmdApply"_s).enabled(); }
    ui::DrawGrid &grid() { return hand::control<ui::DrawGrid>(form, u"grdSchedule"_s); }
    ui::GanttChart &chart() { return hand::control<ui::GanttChart>(form, u"g2aGantt1"_s); }
    QString column(int column) {
        QStringList cells;
        for (int row = 0; row < grid().rows(); ++row)
            cells << grid().cellText(row, column);
        return cells.join(u' ');
    }
    void select(int row) {
        chart().unselectAll();
        // The row counts in the grid; the chart's own row is found through the order's id.
        chart().setSelected(chart().findRow(grid().cellText(row, sche::ColId)), true);
    }
    void moveBar(const QString &order, const QDateTime &start) {
        const int task = chart().findRow(order);
        chart().setBarValue(task, ui::GanttChart::BarStart, start);
        chart().setBarValue(task, ui::GanttChart::BarEnd, start.addSecs(4 * 3600));
        emit chart().barMoved(task);
    }
    static QString stored(const QString &column) {
        return database()
            .run(u"SELECT %1 FROM z9sche ORDER BY Id"_s.arg(column))
            .trimmed()
            .replace(u'\n', u' ');
    }

    // Answers of the keypad: typed texts, or entries of its list.
    void willType(const QStringList &texts) {
        typed = texts;
        // Drops the handler of an earlier call, or both would take texts from the same list.
        keypad.disconnect();
        QObject::connect(&keypad, &QTimer::timeout, &keypad, [this] {
            ui::Form *open = ui::findForm(u"frmEnterNumber"_s);
            if (!open || !open->visible() || typed.isEmpty())
                return;
            if (auto &list = hand::control<ui::ListBox>(*open, u"lstSelect"_s); list.visible())
                list.setText(typed.takeFirst());
            else
                hand::control<ui::TextBox>(*open, u"txtText"_s).setText(typed.takeFirst());
            emit hand::control<TarskButton>(*open, u"cmdEnter"_s).clicked();
        });
        // With an interval of zero it fires whenever an event loop is idle, so also in that of an
        // open dialog while press() still waits. Each tick answers one question, and with no text
        // left it does nothing.
        keypad.start(0);
    }

    QTimer keypad;
    QStringList typed;
    ShownMessages messages;
    frmSchedule form;
};
