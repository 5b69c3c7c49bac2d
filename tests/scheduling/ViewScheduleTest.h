// The list of orders in front of an operator, at the moulding machines of the example plant.
#pragma once
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "core/common/Regional.h"
#include "core/ui/modTooltips.h"
#include "data/people/logOn.h"
#include "scheduling/frmViewSchedule.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::DateToStamp;

// Orders of the moulding machines. Those of IM03 and IM04 have no monitor that would be waited for.
class ViewScheduleTest : public ProgramTest {
protected:
    // The example orders and their history are deleted, so the list shows just what addOrder()
    // puts in. The caller is a form of its own, shown before the window, because open() names it
    // as the one to return to.
    ViewScheduleTest() {
        database().fillWithExamplePlant();
        EXPECT_TRUE(openCompany());
        database().run(
            u"DELETE FROM z9sche; DELETE FROM z9scst; DELETE FROM z9prof; UPDATE z9mach SET Man=1"_s);
        EXPECT_TRUE(VarnekUti::ChangeSessionPerson(u"ADMIN"_s, u"test"_s));
        modTooltips::setTooltipsOff(true);
        caller.setName(u"frmCaller"_s);
        caller.showModeless();
        window.load();
    }

    static QString hoursFromNow(double hours) {
        return DateToStamp(Regional::SafeNow().addSecs(qint64(hours * 3600)));
    }
    void enterStart(const QString &stamp) { // midnight may lie between
        control<ui::TextBox>(u"txtDateFrom"_s).setText(Regional::ToDateStd(stamp, true));
        control<ui::TextBox>(u"txtTimeFrom"_s).setText(VarnekUtiCommon::StampToTimeText(stamp));
    }
    // With its history: one period for each status.
    void addOrder(const QString &id, const QString &machine, QList<int> statuses,
                  const QString &more = u"QT=0"_s) {
        // The periods begin 0.2 hours apart, the first 54 minutes ago: statuses {1, 2} give 54 and
        // 42 minutes. The fifth begins 6 minutes ago, and a sixth would lie in the future.
        // statuses must not be empty, as its last one becomes the order's status.
        const auto startOf = [](qsizetype period) { return hoursFromNow(-0.9 + 0.2 * double(period)); };
        const qsizetype work = statuses.indexOf(Scst::Working);
        QString statements =
            u"INSERT INTO z9sche SET Id='%1',OrderId='N%1-10',MachDate='%2%3',Id_Prod='HOUS150',Target=100,"
            "CycleT=44,CycleQ=2,Status=%4,Id_Line='MOULD',Started='%5',Id_Author='MRUIZ',Esti=60,"
            "EstiDateTime='%6',DueDate='%6';"_s.arg(id, machine, hoursFromNow(-1))
                .arg(statuses.last())
                .arg(work < 0 ? QString() : startOf(work), hoursFromNow(5));
        // Runs after the INSERT, so more can replace any of the values set there.
        statements += u"UPDATE z9sche SET %1 WHERE Id='%2';"_s.arg(more, id);
        for (qsizetype i = 0; i < statuses.size(); ++i)
            statements +=
                u"INSERT INTO z9scst SET Id='%1%2',Id2='%1',Id_Mach='%3',Status=%4,Created='%5';"_s.arg(id)
                    .arg(i)
                    .arg(machine)
                    .arg(statuses[i])
                    .arg(startOf(i));
        database().run(statements);
    }
    // addOrder() places an order from one hour ago to five hours ahead, well inside these ten
    // hours each way. Pending events are handled before it returns, so a test sees the list after
    // them.
    void open(const QString &machine = {}) {
        window.ShowIt({.from = hoursFromNow(-10),
                       .to = hoursFromNow(10),
                       .machine = machine,
                       .refresh = true,
                       .search = true,
                       .returnTo = &caller});
        QCoreApplication::processEvents();
    }

    template <typename T = ui::Widget>
    T &control(const QString &name, int index = -1) const {
        return hand::control<T>(window, name, index);
    }
    ui::DrawGrid &list() const { return control<ui::DrawGrid>(u"grdSchedule"_s); }
    // clicked() would reach its listeners even from a disabled button, so that is checked before.
    // A failed ASSERT leaves only this method; the test goes on after it.
    void press(const QString &name) const {
        auto &button = control<TarskButton>(name);
        ASSERT_TRUE(button.enabled()) << name.toStdString();
        emit button.clicked();
    }
    // Marked orders get a star: "O1* O2" means that the first of two is marked.
    QString orders() const {
        QStringList ids;
        for (int row = 0; row < list().rows(); ++row)
            ids << list().cellText(row, sche::ColId) +
                       (list().cellText(row, OrderList::markColumn) == u"1" ? u"*"_s : QString());
        return ids.join(u' ');
    }
    void mark(const QString &id) const {
        for (int row = 0; row < list().rows(); ++row) {
            if (list().cellText(row, sche::ColId) != id)
                continue;
            const QRect cell = list().cellRect(row, sche::ColOrderId);
            hand::click(list(), cell.center());
            return;
        }
        FAIL() << id.toStdString() << " is not in " << orders().toStdString();
    }
    QString enabled() const {
        QStringList names;
        for (const char *name : {"cmdStartWO", "cmdPause", "cmdPrefinish", "cmdEnd", "cmdCancel", "cmdAssign",
                                 "cmdSchePeriods"}) {
            if (control<TarskButton>(QString::fromLatin1(name)).enabled())
                names << QString::fromLatin1(name).mid(3);
        }
        return names.join(u' ');
    }
    // An order can have several rows in z9scst, which point to it by Id2; elsewhere Id is
    // compared. The rows come in the order of their creation, one to a line, and trimmed() takes
    // away the last line feed.
    static QString field(const QString &id, const QString &columns, const QString &table = u"z9sche"_s) {
        return database()
            .run(u"SELECT %1 FROM %2 WHERE %3='%4' ORDER BY Created,Id"_s.arg(
                columns, table, table == u"z9scst" ? u"Id2"_s : u"Id"_s, id))
            .trimmed();
    }
    // The state that IM03 is in; with an end it is over.
    static QString timeUsage() {
        // Names the newest state, and its end after a tab; trimmed() removes that tab when EndTime
        // is empty, so an open state gives its Id alone.
        return database()
            .run(
                u"SELECT Id_TU,EndTime FROM z9tstu WHERE MachDate LIKE 'IM03%' ORDER BY MachDate DESC LIMIT 1"_s)
            .trimmed();
    }
    // The steps of a change, as the central log gets them.
    static QString steps() {
        // A packet holds messages separated by ~, and a message has parts separated by |. Of the
        // ScheSetStatus messages the fifth part counts, without its first two entries: a;b;c;d
        // gives c;d. A packet that cannot be read adds nothing.
        QStringList found;
        for (const QString &packet : VarnekBuff::CollectOutgoing()) {
            const auto part = VarnekCom::ReadPacketMessages(packet, 10'000, 10'000'000);
            const QStringList fields = part ? part->messages.split(u'~') : QStringList();
            for (const QString &message : fields) {
                const QStringList parts = message.split(u'|');
                if (parts.value(0) == u"[T2]" && parts.value(3) == u"ScheSetStatus")
                    found << parts.value(4).section(u';', 2);
            }
        }
        return found.join(u' ');
    }

    ShownMessages messages;
    ui::Form caller;
    frmViewSchedule window;
};
