/*
 * Sends damaged HTTP requests and damaged terminal frames to a running station and then checks
 * that it still answers intact ones. FaultyTexts gets well-formed examples and hands out the texts
 * to send by next(). The answers to these are not read: what counts is one proper request after
 * each series, by get() for HTTP and by TerminalWire for terminals. A second test asks for a chart
 * of absurd width and length and limits the size of the answer.
 */
#include "tests/support/FaultyTexts.h"
#include "core/system/ProgramState.h"
#include "platform/http.h"
#include "tests/station/TerminalWire.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"

using namespace Qt::StringLiterals;

class FaultyTextsTest : public DatabaseTest {
protected:
    // The sessions '2' and 'account-1' and the device T01 are those that the example texts name.
    // They are in the database before the station starts.
    FaultyTextsTest() {
        database().fillWithExamplePlant();
        database().run(u"INSERT INTO z9sess (Hash,Id_Pers) VALUES ('account-1','ADMIN'),('2','ADMIN');"
                       "INSERT IGNORE INTO z9devi (Id) VALUES ('T01')"_s);
        station = std::make_unique<StationProgram>();
    }
    http::Reply get(const QString &path) {
        return http::Client().send(
            {.address = u"http://127.0.0.1:%1"_s.arg(station->httpPort()) + path, .limits = {5, 20}});
    }
    // Some stay open, with half of what they have to say.
    void send(int port, const QByteArray &text) {
        auto socket = std::make_unique<QTcpSocket>();
        socket->connectToHost(u"127.0.0.1"_s, quint16(port));
        // A failed assertion leaves send() alone, not the test that called it; the series goes on
        // with the next text.
        ASSERT_TRUE(socket->waitForConnected());
        socket->write(text);
        socket->waitForBytesWritten(1000);
        sockets.push_back(std::move(socket));
        // The 51st socket closes the oldest one. Until then the station has to bear up to 50
        // connections that may have stopped halfway.
        if (sockets.size() > 50)
            sockets.erase(sockets.begin());
    }

    std::unique_ptr<StationProgram> station;
    std::vector<std::unique_ptr<QTcpSocket>> sockets;
};

TEST_F(FaultyTextsTest, TheStationOutlivesRequestsAndFrames) {
    // These requests have no body, and their header says so. The upload of an image, the last of
    // the examples, brings its own header and body.
    const QByteArray end = " HTTP/1.1\r\nHost: a\r\nContent-Length: 0\r\n\r\n",
                     company = "company=0000000001&";
    FaultyTexts requests(
        {"POST /sessions?" + company + "user=ADMIN&password=test&device=T01" + end,
         "DELETE /sessions/3?" + company + end,
         "GET /tree?" + company + "session=2&device=T01&recursive=1" + end,
         "GET /production?" + company + "session=2&process=IM01&from=20260101000000&to=20260101030000" + end,
         "GET /console/ServiceHandler?" + company + "session=account-1&serviceName=a&action=1" + end,
         "GET /console/RegistryHandler?" + company + "session=account-1&operation=2&keyPath=a&subKey=b" + end,
         "GET /tarskz9/img/0000000001/a.png" + end,
         "GET /tarskZ9/rep/repproductionpath.php?company_id=0000000001&process=IM01&width=700&height=400&"
         "period_from=20260101000000&period_to=20260102000000&path_id=1" +
             end,
         "POST /tarskZ9/client/image.php?co_id=0000000001&action=upload HTTP/1.1\r\nContent-Length: "
         "74\r\n\r\n"
         "--B\r\nContent-Disposition: form-data; filename=\"a.png\"\r\n\r\nabcdefgh\r\n--B--"});
    for (int round = FaultyTexts::rounds(60); round > 0; --round)
        send(station->httpPort(), requests.next());
    // An intact request for a help page shows that the station is still running and serving.
    EXPECT_TRUE(get(u"/tarskZ9/help/a"_s).ok());

    FaultyTexts frames({"#W0000000001     T01", "#S000001", "#N000001~CENTRAL~1~[SC]|ana~~",
                        "#D00000000011~T01~CENTRAL~[T2]|ANA|0|P|text~]",
                        "#D00000000012~T01~CENTRAL~[OS]|IM01|1~]",
                        "#D00000000013~T01~CENTRAL~~Mach\tU\tDesc=a\tId=IM01]", "#C00000000010000000001]",
                        "#I0000000001020481]", "#O000000", "#A0000000001     T01"});
    const int port = TerminalWire::requestPort(station->port(), u"T01"_s);
    for (int round = FaultyTexts::rounds(5); round > 0; --round) {
        // Each connection opens with an intact "#U" text for T01, so that the frames after it
        // arrive in a session that has begun properly. Twenty of them follow in the same write.
        QByteArray text = "#U0000000001     T01";
        for (int frame = 0; frame < 20; ++frame)
            text += frames.next();
        send(port, text);
    }
    // The open connections are closed first, since the intact terminal that follows is T01 as
    // well. An empty text from synchronize() means that nothing went wrong.
    sockets.clear();
    EXPECT_EQ(TerminalWire(station->port(), u"T01"_s).synchronize(), QString());
}

// One request for a chart must not keep the station from all others.
TEST_F(FaultyTextsTest, ChartsHaveNoMoreMarksThanRoom) {
    // The width is a billion and the period 79 years. Marks in proportion to either would take far
    // more than the million bytes allowed below.
    const http::Reply chart =
        get(u"/tarskZ9/rep/repproductionpath.php?company_id=0000000001&process=IM01&path_id=1&width=1e9&"
            "height=400&period_from=20200101000000&period_to=20990101000000"_s);
    EXPECT_TRUE(chart.ok());
    EXPECT_LT(chart.body.size(), 1'000'000);
}
