// What the main window does again and again in a plant of 500 machines: reading it against the bare
// statements, and showing it after many changes against the first ones.
#include "app/company.h"
#include "app/frmMain.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "bench/measure.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/modDatabases.h"
#include "core/system/PlantChanges.h"
#include "data/area/plantTree.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

namespace {

// Measures two things in one process: reading the area tree for ADMIN against one joined
// statement, and whether the window stays as quick and as small after many changes as at first.
// The second part drives the real window, clicking HALL2 and then PACK until PK01 is on its first
// tile. Each change then goes into the database, is announced through plantChanges, and counts as
// done when the tile's caption shows it. A wait that runs out clears good, which makes the exit
// code 1.
constexpr int machines = 500;
// The first and last thirds of the times are compared, so this has to divide by three: 300 each.
constexpr int changes = 900; // each followed by a refresh

// Adds X1 to X500 to the machines of the example plant, puts them on the line PACK and gives them
// to ADMIN. The example brings machines of its own, so the checks in main ask for more than 500
// instead of exactly 500.
void fill(ScratchDatabase &database) {
    database.fillWithExamplePlant(1);
    database.run(
        u"UPDATE `%1`.comp SET SrvIP='127.0.0.1',SrvPort=1,APIHostClient='';"
        "INSERT INTO z9mach (Id,`Order`,`Desc`) SELECT CONCAT('X',seq),100+seq,'A machine' FROM seq_1_to_%2;"
        "INSERT INTO z9macs (Id,Id_TU,PN) SELECT Id,'PROD','4711' FROM z9mach WHERE Id LIKE 'X%';"
        "INSERT INTO z9lima (Id_Line,Id_Mach) SELECT 'PACK',Id FROM z9mach WHERE Id LIKE 'X%';"
        "INSERT INTO z9pema (Id_Pers,Id_Mach) SELECT 'ADMIN',Id FROM z9mach WHERE Id LIKE 'X%'"_s
            .arg(database.directorySchema())
            .arg(machines));
}

// Takes the second number in statm, which counts the resident pages. With pages of 4096 bytes,
// 25000 of them make 102.4. Where the file cannot be opened the result is 0.
double megabytes() {
    QFile file(u"/proc/self/statm"_s);
    return file.open(QIODevice::ReadOnly) ? file.readAll().split(' ')[1].toDouble() * 4096 / 1e6 : 0;
}

// Handles events until the condition holds. It is asked before the first events, so one that is
// already true costs nothing, and after more than five seconds the answer is false.
bool waitUntil(const std::function<bool()> &condition) {
    QElapsedTimer timer;
    timer.start();
    while (!condition()) {
        if (timer.elapsed() > 5000)
            return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 5000);
    }
    return true;
}

} // namespace

int main(int argc, char **argv) {
    QApplication app(argc, argv);
    ScratchDatabase database;
    const LocalFolder folder;
    database.open();
    fill(database);
    modMain::connectParts();
    useTexts();
    modDatabases::CheckOptions(false);
    modGUI_Uti::InitServerOptions();
    bool forceToUpdate = false;
    modGUI_Uti::LocateCompanyServer(
        {.company = u"Test plant"_s, .force = true, .showStatus = [](const QString &) {}}, forceToUpdate);
    modGUI_Uti::StartUserSession(u"ADMIN"_s, u"test"_s, {});

    odbc::Connection &bare = *edb().ConRead();
    const QString terminal = program().device.CurrentDeviceId;
    bool good = true;
    bool reached = bench::compare(
        "plant of 500 machines", 12, 9,
        [&] {
            good &= modGUI_Uti::ReadAreaTree({.recursive = true}, u"ADMIN"_s, terminal).machines.size() >
                    machines;
        },
        [&] {
            good &= bare.query(u"SELECT * FROM z9mach m JOIN z9macs s ON s.Id=m.Id LEFT JOIN z9oees o ON "
                               "o.Id=m.Id ORDER BY m.`Order`"_s)
                        ->rowCount() > machines;
        });

    // Down to the area with all of them.
    frmMain &window = the<frmMain>();
    window.ShowInit(nullptr, false, true);
    const TarskButton &first = *window.find<TarskButton>(u"cmdSelect"_s, 0);
    for (const char *id : {"HALL2", "PACK"}) {
        const auto tile = [&]() -> TarskButton * {
            for (int i = 0; i < PlantWalk::pageSize; ++i) {
                auto *one = window.find<TarskButton>(u"cmdSelect"_s, i);
                if (one->isVisible() && one->caption().startsWith(QLatin1String(id)))
                    return one;
            }
            return nullptr;
        };
        good &= waitUntil([&] { return tile() != nullptr; });
        if (TarskButton *found = tile())
            emit found->clicked();
    }
    good &= waitUntil([&] { return first.isVisible() && first.caption().startsWith(u"PK01"); });
    auto *control = window.findChild<ui::Timer *>(u"tmrControl"_s);
    int number = 0;
    const auto follow = [&] {
        // Orders run from 5001 to 5900, all of four digits, so a caption that still shows an
        // earlier one cannot pass for the new one.
        const QString order = QString::number(5000 + ++number);
        database.run(u"UPDATE z9macs SET PN='%1',Id_Prod='' WHERE Id='PK01'"_s.arg(order));
        emit plantChanges().changed(PlantChanges::Orders, u"PK01"_s, {});
        // Ticks the timer by hand, so the time measured does not depend on its interval.
        emit control->ticked();
        good &= waitUntil([&] { return first.caption().contains(order); });
    };
    std::vector<double> times;
    double before = 0;
    for (int change = 0; change < changes; ++change) {
        // Taken after the first 300 changes, so what is set up once at the beginning does not
        // count as growth.
        if (change == changes / 3)
            before = megabytes();
        times.push_back(bench::milliseconds(follow));
    }
    const auto third = [&](int from) {
        return bench::median({times.begin() + from * changes / 3, times.begin() + (from + 1) * changes / 3});
    };
    const double grown = megabytes() - before, ratio = third(2) / third(0);
    const bool stays = ratio <= 1.3 && grown < 5;
    std::printf("%-32s %5.2f  goal 1.30  %s  (%.1f ms, %.1f MB more)\n", "refresh after 900 changes", ratio,
                stays ? "reached" : "MISSED", third(2), grown);
    if (!good)
        std::puts("The window did not follow");
    return good && reached && stays ? 0 : 1;
}
