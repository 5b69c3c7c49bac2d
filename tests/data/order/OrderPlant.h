// Two machines whose ids begin alike, a few products, and work orders on them.
#pragma once
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/WaitingMessages.h"

// Fills the scratch database with machines, products, a person and a line, then lets derived
// fixtures put orders on them and read the outcome back. An order added with a start also gets the
// status period that belongs to it, so that its row and its history agree from the beginning. This
// constructor runs before those of derived classes, which can therefore use the master data and
// ANA as the current person.
class OrderPlant : public DatabaseTest {
protected:
    OrderPlant() {
        using namespace Qt::StringLiterals;
        useTexts();
        program().device.CurrentDeviceId = u"TERM1"_s;
        program().person.Id = u"ANA"_s;
        program().person.Lang = u"en"_s;
        // M1 is the beginning of M10, so a search for MachDate by the bare prefix M1 would also
        // find the orders of M10. The different cycles, 10 and 5, tell the machines apart in
        // estimates.
        database().run(u"INSERT INTO z9mach (Id,`Order`,`Desc`,CycleT,CycleQ) VALUES "
                       u"('M1',1,'Press',10,1),('M10',2,'Oven',5,1);"
                       "INSERT INTO z9prod (Id,Desc_en) VALUES ('P1','Pump'),('P2','Valve');"
                       "INSERT INTO z9prod (Id,Desc_en,InPct) VALUES ('PCT','Mix',1);"
                       "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('ANA','M1'),('ANA','M10');"
                       "INSERT INTO z9line (Id,`Desc`) VALUES ('L1','Hall');"_s);
    }

    // With its period where it was started.
    static sche add(const QString &id, const QString &machDate, const QString &orderId, int status,
                    const QString &started = {}, double target = 100) {
        using namespace Qt::StringLiterals;
        sche order;
        order.Id = id;
        order.MachDate = machDate;
        order.OrderId = orderId;
        order.Id_Prod = u"P1"_s;
        order.Target = target;
        order.Status = quint8(status);
        order.Started = started;
        EXPECT_TRUE(order.Insert());
        // An order without a start gets no period, and history() then returns an empty string.
        if (!started.isEmpty())
            enter(id, order.Id_Mach(), status, started);
        return order;
    }
    // Writes the period alone and leaves the order's own Status as it is, so callers keep the two
    // in step.
    static void enter(const QString &order, const QString &machine, int status, const QString &created) {
        Scst period;
        period.Id2 = order;
        period.Id_Mach = machine;
        period.Status = quint8(status);
        period.Created = created;
        EXPECT_TRUE(period.Insert());
    }
    // A missing order fails the test but doesn't stop it; the caller goes on with an order that
    // was not loaded.
    static sche read(const QString &id) {
        sche order;
        EXPECT_TRUE(order.GetRecordById(id)) << id.toStdString();
        return order;
    }
    // The statuses that the order ever had, in order.
    static QString history(const QString &id) {
        QStringList statuses;
        for (const Scst &period : record::load<Scst>({.table = "Scst", .where = "Id2=" + sqlText(id)}))
            statuses << QString::number(period.Status);
        return statuses.join(QLatin1Char(','));
    }
};
