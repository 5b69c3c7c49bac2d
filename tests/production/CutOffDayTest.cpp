// A terminal works on its copies while it is cut off, and a colleague at the same machine on line. When it is
// connected again, both have the same records.
#include "app/frmMain.h"
#include "data/VarnekDev_messages.h"
#include "data/listCaches.h"
#include "data/machine/Devi.h"
#include "platform/ui/Timer.h"
#include "tests/production/RandomDay.h"
#include "tests/station/TerminalWire.h"
#include "tests/support/StationProgram.h"
#include "tests/support/copyDifferences.h"
#include "tests/support/waitUntil.h"

#include <QElapsedTimer>

class CutOffDayTest : public RandomDay {
protected:
    CutOffDayTest() : RandomDay(1) {
        rows(u"UPDATE z9devi SET KI=1 WHERE Id='TERM1';"
             "UPDATE z9conf SET Val=0 WHERE Var IN ('ERPInterfaceActive','ERPMessages')"_s);
        for (ui::Timer *timer : the<frmMain>().findChildren<ui::Timer *>())
            timer->setEnabled(false); // it is connected when the test says so
        m_link.PortHardReset();
        m_station = std::make_unique<StationProgram>(QStringList{u"--only=central"_s});
        program().company.CurrentSrvIP = u"127.0.0.1"_s;
        program().company.CurrentSrvPort = m_station->port();
        VarnekCom::link.handleReceived = VarnekDev::HandleReceivedMessage;
        for (const QString &packet : VarnekCom::ListPackets()) // from before
            VarnekCom::DeletePacket(packet);
        sitAt(u"TERM1"_s);
        EXPECT_TRUE(edb().BolOnlyOffline());
    }
    ~CutOffDayTest() override {
        clockwork::unfreeze();
        m_link.tick(); // else it would notice that, and correct the clock, during the next test
        m_link.PortHardReset();
        VarnekCom::link.handleReceived = {};
    }

    static void sitAt(const QString &terminal) {
        program().device.CurrentDeviceId = terminal;
        Devi::DevicesUpdate();
        modMain::ClearMachineListCache();
        VarnecPDB::ForgetAllLookups();
    }
    // The colleague's terminal has record files of its own, and the station hears of everything at once.
    void onLine(const std::function<void()> &act) {
        const QString own = paths::clientFolder();
        paths::setClientFolder(m_colleague.path());
        QString error;
        EXPECT_TRUE(modDatabases::CreateLocalDirectory(program().company.CurrentCompanyId, error));
        modDatabases::CheckOptions(true);
        edb().setBolOnlyOffline(false);
        sitAt(u"TERM2"_s);
        act();
        TerminalWire wire(m_station->port(), u"TERM2"_s);
        for (const QString &packet : VarnekBuff::CollectOutgoing()) {
            const auto part = VarnekCom::ReadPacketMessages(packet, 10'000, 10'000'000);
            const QStringList fields = part->messages.split(u'~');
            for (int i = 0; i < 3 * part->count; i += 3)
                wire.direct(fields[i], part->destinations, fields[i + 1], fields[i + 2]);
            VarnekCom::DeletePacket(packet);
        }
        paths::setClientFolder(own);
        edb().setBolOnlyOffline(true);
        sitAt(u"TERM1"_s);
    }
    // Until the terminal has brought everything, and heard of what a colleague does after that.
    bool connect() {
        const QString last = VarnekUtiCommon::GetNowStamp();
        QElapsedTimer time;
        time.start();
        qint64 known = 0;
        const auto untilIs = [&](const std::function<bool()> &isDone) {
            return waitUntil([&] {
                const qint64 now = time.elapsed();
                clockwork::step(now - std::exchange(known, now));
                m_link.tick();
                return isDone();
            });
        };
        m_link.start();
        const bool isSent =
            untilIs([] { return program().link.connected && VarnekBuff::CollectOutgoing().isEmpty(); });
        onLine([&] {
            EXPECT_TRUE(VarnekCom::SendChange(u"New Unit"_s, ChangeRecord::insert(u"Unit"_s).key(last)));
        });
        const bool hasHeard = untilIs([&] { return edb().ExistsRecordById(u"Unit"_s, last); });
        m_link.PortHardReset();
        Regional::SetNow(VarnekUtiCommon::StampToDate(last)); // the station has set it
        return isSent && hasHeard;
    }
    static QString differences() {
        // What has been laid aside belongs to nobody's list.
        QStringList found = copyDifferences(
            u"SELECT Id,MachDate,Id2,IO,Id_Prod,QT,Target FROM z9tsio WHERE Id2 NOT LIKE '-%'"_s);
        for (const QString &table : u"Sche Scst TSPR PrFi TSTU TsCo ErpL"_s.split(u' '))
            found << copyDifferences(u"SELECT * FROM "_s + sqlTable(table));
        return found.join(u'\n');
    }

private:
    CentralLink &m_link = the<frmMain>().link();
    std::unique_ptr<StationProgram> m_station;
    QTemporaryDir m_colleague{LocalFolder::place()};
};

TEST_F(CutOffDayTest, BothSidesHaveTheSameRecords) {
    QStringList done;
    for (int cut = 0; cut < 2 && !HasFailure(); ++cut) {
        for (int step = 0; step < 10; ++step) {
            clockwork::step((1 + below(8)) * 1000);
            const bool isOnline = below(2) == 0;
            const auto act = [&] {
                user = isOnline ? &other : &window;
                EXPECT_TRUE(user->ShowIt({.machine = u"PK01"_s, .refresh = true}));
                done << (isOnline ? u"on line "_s : u"off line "_s) + work({QString::number(1 + below(20))});
            };
            isOnline ? onLine(act) : act();
        }
        EXPECT_TRUE(connect());
        EXPECT_EQ(differences(), QString()) << done.join(u", "_s).toStdString();
        EXPECT_EQ(orderFaults(), QString()) << done.join(u", "_s).toStdString();
    }
    EXPECT_GT(ownRecords().count(u'\n'), 5);
}
