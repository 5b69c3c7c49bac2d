/*
 * Asks a local server for charts and checks what is painted from the drawing commands it answers
 * with. A request runs until the finished signal, which hasFinished waits for; then pixels, age
 * and the server's list of requests are looked at. Tests choose the next answer through m_status
 * and m_reply. The last test hands commands to Paint directly and needs no server.
 */
#include "graphics/Path.h"

#include "core/system/ProgramState.h"
#include "platform/clock.h"
#include "tests/support/HttpServer.h"
#include "tests/support/print.h"
#include "tests/support/ui/Hand.h"

#include <QSignalSpy>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Red is the lowest byte, as in the pixels of the picture: 255, 128, 0 gives 255 + 32768 = 33023.
int color(int red, int green, int blue) {
    return red + 256 * green + 65536 * blue;
}

class PathTest : public testing::Test {
protected:
    void SetUp() override {
        resetProgram();
        program().company.WebServerUrl = m_server.address().chopped(1);
        m_picture.resize(300, 240);
        m_path.Initialize(&m_picture);
    }
    // A stopped clock would go on into the next test, and the one about failures leaves it
    // stopped.
    void TearDown() override { clockwork::unfreeze(); }
    // An earlier signal satisfies this at once, so m_finished has to be cleared before a second
    // request is waited for.
    bool hasFinished() {
        return hand::waitUntil([this] { return !m_finished.isEmpty(); });
    }
    // Does anything stand there that is not the background?
    bool isWritten(const QRect &place) {
        // The lower right corner stands for the background, so no test may paint there. Both ends
        // of the rectangle count: a width of 100 from 10 on ends at 109.
        for (int y = place.top(); y <= place.bottom(); ++y) {
            for (int x = place.left(); x <= place.right(); ++x) {
                if (m_picture.pixel(x, y) != m_picture.pixel(299, 239))
                    return true;
            }
        }
        return false;
    }

    // The status and the reply are read when a request arrives, so a test changes them between two
    // requests.
    HttpServer m_server{[this](const QByteArray &) { return HttpServer::answer(m_status, "", m_reply); }};
    std::atomic<int> m_status = 200;
    QByteArray m_reply = "ctx.fillStyle='#FF8000';ctx.fillRect(20,20,10,10);";
    ui::PictureBox m_picture;
    Path m_path;
    QSignalSpy m_finished{&m_path, &Path::finished};
};

} // namespace

TEST_F(PathTest, ChartComesFromTheServer) {
    program().company.CurrentCompanyId = u"0000000001"_s;
    // The second request is the same as the running one and joins it, so the server sees one.
    // Until the answer is there the chart has no age.
    m_path.Request(
        {.process = u"M 1"_s, .from = u"20240101"_s, .to = u"20240102"_s, .view = 2, .period = -1});
    m_path.Request(
        {.process = u"M 1"_s, .from = u"20240101"_s, .to = u"20240102"_s, .view = 2, .period = -1});
    EXPECT_TRUE(m_path.ProcessingStill());
    EXPECT_EQ(m_path.age(), std::nullopt);
    ASSERT_TRUE(hasFinished());
    EXPECT_EQ(m_picture.pixel(25, 25), color(255, 128, 0));
    EXPECT_EQ(m_path.age(), 0);
    EXPECT_FALSE(m_path.ProcessingStill());
    ASSERT_EQ(m_server.requests().size(), 1);
    const QByteArray request = m_server.requests().first();
    // What isn't chosen is sent as an empty value and the period of -1 as 0. The blank in the
    // machine's name has to be encoded. The number behind seq is left open.
    EXPECT_TRUE(
        request.startsWith("GET /tarskZ9/rep/repproductionpath.php?server_ip=&db_port=0&"
                           "company_id=0000000001&user_id=&process=M%201&period_from=20240101&"
                           "period_to=20240102&path_id=2&constype_id=&period_id=0&width=300&height=240&"
                           "ign_hist=1&device_id=&terminal=1&seq="))
        << request.constData();
    m_path.Reset();
    EXPECT_EQ(m_path.age(), std::nullopt);
}

// The first request is given up, whether or not the server has seen it. It must not report its end
// later: that would be a second signal, which is waited for in vain here.
TEST_F(PathTest, AnotherChoiceTakesThePlaceOfTheFirst) {
    m_path.Request({.process = u"M1"_s, .view = 0});
    m_path.Request({.process = u"M1"_s, .view = 1});
    ASSERT_TRUE(hasFinished());
    EXPECT_TRUE(m_server.requests().last().contains("path_id=1"));
    EXPECT_FALSE(m_path.ProcessingStill());
    EXPECT_FALSE(hand::waitUntil([this] { return m_finished.size() > 1; }, 400));
}

// Reset forgets the age but leaves the picture. For the same machine the old chart may stay on
// screen, while another machine's request wipes it at once. Both pixels are read right after
// asking, without waiting for the answer.
TEST_F(PathTest, NoChartStandsBelowAnotherMachine) {
    const auto ask = [this](const QString &machine, const QString &from) {
        m_path.Reset();
        m_finished.clear();
        m_path.Request({.process = machine, .from = from});
    };
    ask(u"M1"_s, u"20240101"_s);
    ASSERT_TRUE(hasFinished());
    ask(u"M1"_s, u"20240102"_s);
    EXPECT_EQ(m_picture.pixel(25, 25), color(255, 128, 0)) << "stays until the newer one comes";
    ask(u"M2"_s, u"20240102"_s);
    EXPECT_NE(m_picture.pixel(25, 25), color(255, 128, 0));
}

TEST_F(PathTest, FailuresAreWrittenOnThePicture) {
    m_status = 404;
    m_path.Request({.process = u"M1"_s});
    ASSERT_TRUE(hasFinished());
    EXPECT_NE(m_picture.pixel(25, 25), color(255, 128, 0));
    EXPECT_TRUE(isWritten({10, 20, 100, 20}));

    m_status = 200;
    m_finished.clear();
    // The server would deliver a chart this time, but the clock jumps ahead before the answer is
    // handled, so the request has run out.
    clockwork::freezeAt(clockwork::localNow());
    m_path.Request({.process = u"M1"_s});
    clockwork::step(60'000);
    ASSERT_TRUE(hasFinished());
    EXPECT_NE(m_picture.pixel(25, 25), color(255, 128, 0)) << "an answer that is too late";
    EXPECT_FALSE(m_path.ProcessingStill());
}

TEST_F(PathTest, Commands) {
    // Empty commands and line breaks are skipped. The line is drawn with the width of 3 that held
    // at its lineTo, so y 9 is coloured too. The transparency of 0.5 is ignored and the green is
    // full.
    m_path.Paint(u"ctx.beginPath();;ctx.strokeStyle='rgba(0,128,0,0.5)';ctx.lineWidth=3;\r\n"
                 "ctx.moveTo(0,10.0);ctx.lineTo(50,10);ctx.lineWidth=1;ctx.fillStyle='#0000FF';"
                 "ctx.arc(100,100,20,0,6);"_s);
    EXPECT_EQ(m_picture.pixel(25, 10), color(0, 128, 0));
    EXPECT_EQ(m_picture.pixel(25, 9), color(0, 128, 0));
    EXPECT_EQ(m_picture.pixel(100, 100), m_picture.pixel(299, 239)) << "circles are open";
    // The circle has its radius of 20 around 100, so its line is looked for near x 120.
    EXPECT_TRUE(isWritten({118, 98, 4, 4}));

    struct Case {
        const char *commands;
        QRect written, empty;
    };
    // Each text hangs on the point 100,50, and the two rectangles tell on which side it has to be.
    // A new Paint begins with an empty picture: the second case's empty place covers what the
    // first one has written.
    for (const Case &c : {
             Case{"ctx.textAlign='right';ctx.textBaseline='top';ctx.fillText('MMM',100,50);",
                  {60, 50, 40, 20},
                  {101, 30, 60, 60}},
             Case{"ctx.textAlign='left';ctx.textBaseline='bottom';ctx.fillText('MMM',100,50);",
                  {100, 30, 40, 20},
                  {40, 30, 59, 60}},
             Case{"ctx.textAlign='center';ctx.fillText('MMM',100,50);", {80, 30, 18, 20}, {160, 0, 60, 90}},
             Case{"ctx.save();ctx.translate(100,50);ctx.rotate(1);ctx.fillText('MMMMM',0,0);ctx.restore();",
                  {70, 70, 30, 30},
                  {102, 40, 100, 100}},
         }) {
        m_path.Paint(QString::fromLatin1(c.commands));
        EXPECT_TRUE(isWritten(c.written)) << c.commands;
        EXPECT_FALSE(isWritten(c.empty)) << c.commands;
    }

    // The semicolon within the brackets breaks the last command. The commands before it were
    // right, but their square must not stay either; a message takes its place.
    m_path.Paint(u"ctx.fillStyle='#FF8000';ctx.fillRect(20,60,10,10);ctx.lineTo(1;2);"_s);
    EXPECT_NE(m_picture.pixel(25, 65), color(255, 128, 0)) << "half a chart";
    EXPECT_TRUE(isWritten({10, 20, 100, 20}));
}
