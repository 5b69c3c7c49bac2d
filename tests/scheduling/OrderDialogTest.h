// A planner opens orders, types into them and accepts.
#pragma once
#include "scheduling/frmScheduleEdit.h"
#include "tests/scheduling/PlannerTest.h"
#include "tests/support/ui/Hand.h"

using namespace Qt::StringLiterals;

// Drives the order dialog through its named controls and catches what it hands on. The constructor
// loads the form; open() shows it with the screen as its planner, type() fills a box, accept()
// clicks, and the outcome is then read from the lists and the counter in Screen.
class OrderDialogTest : public PlannerTest {
protected:
    // Takes what the planning screen would get.
    class Screen : public OrderPlanner {
    public:
        bool CheckIfOrderIdExistsInTable(const QString &orderId) const override { return orderId == used; }
        QList<orderHistory::Correction> waitingCorrections() const override { return corrections; }
        // The order is recorded even when accepts is false, so a test sees what was offered and
        // refused.
        bool InsertNew(const PlannedOrder &order) override {
            added << order;
            return accepts;
        }
        void replaceOrder(const PlannedOrder &order) override { replaced << order; }
        void ordersEntered() override { ++entered; }

        QString used;
        bool accepts = true;
        QList<orderHistory::Correction> corrections;
        QList<PlannedOrder> added;
        QList<PlannedOrder> replaced;
        int entered = 0;
    };

    OrderDialogTest() { form.load(); }
    ui::TextBox &box(const QString &name) { return hand::control<ui::TextBox>(form, name); }
    ui::ComboBox &combo(const QString &name) { return hand::control<ui::ComboBox>(form, name); }
    bool mayAccept() { return hand::control<TarskButton>(form, u"cmdAccept"_s).enabled(); }
    void accept() { emit hand::control<TarskButton>(form, u"cmdAccept"_s).clicked(); }
    // Nobody really leaves the box here, so the signal is emitted by hand once the text is set.
    void type(const QString &name, const QString &text) {
        box(name).setText(text);
        emit box(name).lostFocus();
    }
    void open(frmScheduleEdit::Mode mode, const sche &order = {}) {
        form.ShowIt({.mode = mode, .order = order, .line = u"L1"_s, .machine = u"M1"_s, .planner = &screen});
    }
    void fillNew() {
        open(frmScheduleEdit::New);
        type(u"txtOrderId"_s, u"ord7"_s);
        type(u"txtOperation"_s, u"20"_s);
        type(u"txtProduct"_s, u"p1"_s);
        type(u"txtTarget"_s, u"100"_s);
        type(u"txtDate"_s, u"02/05/2024"_s);
        type(u"txtTime"_s, u"08:00:00"_s);
        type(u"txtDueDateDate"_s, u"03/05/2024"_s);
    }

    ShownMessages messages;
    // The form gets a pointer to it in open(), so it is declared first and destroyed after the
    // form.
    Screen screen;
    frmScheduleEdit form;
};
