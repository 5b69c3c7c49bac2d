/*
 * Runs the dashboard against a local server and a registry kept in a temporary folder. Properties
 * are set by name with let and read with setting; Refresh then asks the server for production data
 * and loads the stored way of counting. The table and the chart are checked by the pixels they
 * paint, the requests by what the server has received. Clicks on the table must reach the
 * registry, and properties must survive being written and read again, except the session.
 */
#include "controls/dashboard/Dashboard.h"

#include "platform/RunTimeError.h"
#include "platform/clock.h"
#include "platform/registry.h"
#include "tests/support/HttpServer.h"
#include "tests/support/ui/Hand.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Ends in the company and the process that SetUp sets; if they differ, stored() looks in the wrong
// place.
constexpr auto key = "SOFTWARE\\tarsk\\tarskZ9\\Dashboard\\C1\\M1";

class DashboardTest : public testing::Test {
protected:
    void SetUp() override {
        // Comes before the properties, so that nothing touches the real registry of the user.
        registry::useFolder(m_folder.path());
        m_dashboard.resize(600, 400);
        m_dashboard.let(u"Company"_s, u"C1"_s);
        m_dashboard.let(u"Process"_s, u"M1"_s);
        m_dashboard.let(u"Session"_s, u"secret"_s);
        m_dashboard.let(u"APIHost"_s, m_server.address());
        m_dashboard.let(u"URL"_s, QString(m_server.address() + u"chart"_s));
        m_dashboard.let(u"StartDate"_s, u"20240105060000"_s);
        m_dashboard.let(u"EndDate"_s, u"20240105080000"_s);
    }
    void TearDown() override {
        // The folder and the clock are shared by the whole process, so later tests would inherit
        // them.
        registry::useFolder({});
        clockwork::unfreeze();
    }
    static QString stored(const char *name) {
        return registry::read(registry::Root::User, QLatin1String(key), QLatin1String(name));
    }

    QTemporaryDir m_folder;
    // Paths that begin with /chart get drawing commands, other requests one hour of production.
    // The server is declared before the dashboard and so outlives it.
    HttpServer m_server{[](const QByteArray &request) {
        return HttpServer::answer(
            200, "OK",
            request.startsWith("GET /chart")
                ? "ctx.fillStyle='#FF8000';ctx.fillRect(0,0,600,300);"
                : R"({"status":0,"data":[{"from":"20240105060000","oee":0.9,"oeesofar":0.9,"target":100,
                                          "greentarget":80,"produced":95,"bad":5,"good":90}],"message":""})");
    }};
    Dashboard m_dashboard;
};

} // namespace

TEST_F(DashboardTest, ShowsTableAndChart) {
    m_dashboard.let(u"LabelOEE"_s, u"Anlageneffizienz"_s);
    // The label reads back as a text other than the one just set.
    EXPECT_EQ(m_dashboard.setting(u"LabelOEE"_s), u"PathControlOEE"_s);
    QSignalSpy finished(&m_dashboard, &Dashboard::Finished);
    m_dashboard.setVisible(true);
    EXPECT_TRUE(m_dashboard.Refresh(false));
    // Refresh signals its end before it returns, so no waiting is needed here, whereas the chart's
    // colour below appears later.
    EXPECT_EQ(finished.size(), 1);
    const auto colorAt = [this](int x, int y) { return m_dashboard.grab().toImage().pixelColor(x, y); };
    EXPECT_TRUE(hand::waitUntil([&] { return colorAt(300, 250) == QColor(255, 128, 0); }));
    // As much good as was expected.
    EXPECT_TRUE(hand::waitUntil([&] { return colorAt(595 - 5, 25).green() > 100; }));
    QByteArrayList requests = m_server.requests();
    // Only the request for data is counted; those for the chart may come more than once.
    requests.removeIf([](const QByteArray &request) { return request.startsWith("GET /chart"); });
    ASSERT_EQ(requests.size(), 1);
    EXPECT_TRUE(requests.first().startsWith(
        "GET /production?company=C1&session=secret&process=M1&from=20240105060000&to=20240105080000 "));
    hand::shot(m_dashboard, u"dashboard"_s);
}

TEST_F(DashboardTest, KeepsHowEachMachineIsCounted) {
    EXPECT_TRUE(m_dashboard.setting(u"HoursExtraAdd"_s).toBool());
    m_dashboard.Refresh(false);
    // Refresh replaces the default with the stored value, and a missing one counts as false.
    EXPECT_FALSE(m_dashboard.setting(u"HoursExtraAdd"_s).toBool()) << "nothing is stored";
    EXPECT_EQ(m_dashboard.setting(u"Good"_s).toInt(), 0);

    QSignalSpy changed(&m_dashboard, &Dashboard::PropertyChanged);
    m_dashboard.setVisible(true);
    auto *table = m_dashboard.findChild<ProductionPeriodTable *>();
    hand::click(*table);
    EXPECT_EQ(changed.size(), 1);
    // A click swaps the two ways of counting and stores both, 255 for on and 0 for off. The second
    // click swaps them back.
    EXPECT_EQ(stored("Accumulated"), u"255");
    EXPECT_EQ(stored("HoursExtraAdd"), u"0");
    hand::click(*table);
    EXPECT_EQ(stored("Accumulated"), u"0");
    EXPECT_EQ(stored("HoursExtraAdd"), u"255");
}

TEST_F(DashboardTest, CutsPeriodsThatNobodyCanRead) {
    m_dashboard.let(u"EndDate"_s, u"20240101000000"_s);
    m_dashboard.let(u"StartDate"_s, u"19000101"_s);
    // The end stays and the start moves until the period is 999999 hours long: 41667 days less 9
    // hours before 1 January 2024. That is why the end is set first.
    EXPECT_EQ(m_dashboard.setting(u"StartDate"_s), u"19091203090000"_s);
    EXPECT_EQ(m_dashboard.setting(u"EndDate"_s), u"20240101000000"_s);
    EXPECT_THROW(m_dashboard.let(u"EndDate"_s, u"never"_s), RunTimeError);
    // An unknown property name throws, just like an unreadable date.
    EXPECT_THROW(m_dashboard.let(u"Colour"_s, 1), RunTimeError);
}

TEST_F(DashboardTest, StoresNoSession) {
    m_dashboard.let(u"Port"_s, 3306);
    const QVariantMap stored = m_dashboard.WriteProperties();
    // The entry is written but empty, although SetUp has set a session.
    EXPECT_EQ(stored[u"Session"_s], QString());
    Dashboard other;
    other.ReadProperties(stored);
    EXPECT_EQ(other.setting(u"Port"_s), 3306);
    EXPECT_EQ(other.setting(u"Process"_s), u"M1"_s);
}
