/*
 * Asks a PictureLoader for pictures by name while a local server delivers them, is away or doesn't
 * know them. A size of 4 by 3 is the real picture, 0 by 0 an empty one for what is missing, and -1
 * means that no answer came.
 */
#include "graphics/PictureLoader.h"
#include "core/system/ProgramState.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/print.h"

#include <QBuffer>
#include <QSignalSpy>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class PictureLoaderTest : public testing::Test {
protected:
    PictureLoaderTest() {
        QBuffer buffer(&picture);
        QImage image(4, 3, QImage::Format_RGB32);
        image.fill(Qt::red);
        EXPECT_TRUE(buffer.open(QIODevice::WriteOnly) && image.save(&buffer, "PNG"));
        resetProgram();
        program().company.WebServerUrl = server.address().chopped(1);
        program().company.CurrentCompanyId = u"0000000001"_s;
    }
    ~PictureLoaderTest() override { resetProgram(); }
    // find gives null as long as a picture is on its way, so it is asked again after each arrival.
    // The loop also ends when the wait runs out.
    static QSize fetched(PictureLoader &loader, const QString &name = u"CAut_M1-A_png"_s) {
        QSignalSpy arrived(&loader, &PictureLoader::arrived);
        const QPixmap *known = loader.find(name);
        while (!known && arrived.wait())
            known = loader.find(name);
        return known ? known->size() : QSize(-1, -1);
    }

    const LocalFolder folder;
    QByteArray picture;
    // Read at each request, so a test switches the server off and on without restarting it.
    std::atomic<bool> isAway = false;
    const HttpServer server{[this](const QByteArray &request) {
        return isAway                      ? HttpServer::answer(503, "Away", "")
               : request.contains("NONE_") ? HttpServer::answer(404, "Not Found", "")
                                           : HttpServer::answer(200, "OK", picture);
    }};
    PictureLoader loader;
};

// A failure is remembered as an empty picture, and asking again causes no request until
// retryMissing. That leaves alone what has arrived: the second round adds nothing, so two requests
// are counted, the failed and the successful one.
TEST_F(PictureLoaderTest, FetchesEachPictureOnceAndMissingOnesAgain) {
    isAway = true;
    EXPECT_EQ(fetched(loader), QSize(0, 0));
    isAway = false;
    EXPECT_EQ(fetched(loader), QSize(0, 0)) << "nobody waits for it again and again";
    for (int times = 0; times < 2; ++times) {
        loader.retryMissing();
        EXPECT_EQ(fetched(loader), QSize(4, 3));
    }
    EXPECT_EQ(server.requests().size(), 2);
}

// The second loader has the picture from the first one without waiting. The 503 is an arrival too,
// but it doesn't replace what is known; a 404 leaves an empty picture.
TEST_F(PictureLoaderTest, ShowsTheFormerPictureUntilTheServerAnswers) {
    EXPECT_EQ(fetched(loader), QSize(4, 3));
    isAway = true;
    PictureLoader next; // of the next start
    EXPECT_TRUE(next.find(u"CAut_M1-A_png"_s)) << "at once";
    QSignalSpy arrived(&next, &PictureLoader::arrived);
    EXPECT_TRUE(arrived.wait());
    EXPECT_EQ(fetched(next), QSize(4, 3));
    // One that nobody has any more goes.
    isAway = false;
    EXPECT_EQ(fetched(next, u"CAut_NONE_png"_s), QSize(0, 0));
}
