#include "graphics/PictureLoader.h"
#include "core/system/ProgramState.h"
#include "tests/support/HttpServer.h"
#include "tests/support/print.h"

#include <QBuffer>
#include <QSignalSpy>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(PictureLoaderTest, FetchesEachPictureOnceAndMissingOnesAgain) {
    QByteArray picture;
    QBuffer buffer(&picture);
    QImage image(4, 3, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(buffer.open(QIODevice::WriteOnly) && image.save(&buffer, "PNG"));
    std::atomic<bool> isAway = true;
    const HttpServer server([&](const QByteArray &) {
        return isAway ? HttpServer::answer(503, "Away", "") : HttpServer::answer(200, "OK", picture);
    });
    resetProgram();
    program().company.WebServerUrl = server.address().chopped(1);
    PictureLoader loader;
    QSignalSpy arrived(&loader, &PictureLoader::arrived);
    const auto fetched = [&]() -> QSize {
        const QPixmap *known = loader.find(u"CAut_M1-A_png"_s);
        if (!known && arrived.wait())
            known = loader.find(u"CAut_M1-A_png"_s);
        return known ? known->size() : QSize(-1, -1);
    };
    EXPECT_EQ(fetched(), QSize(0, 0));
    isAway = false;
    EXPECT_EQ(fetched(), QSize(0, 0)) << "nobody waits for it again and again";
    for (int times = 0; times < 2; ++times) {
        loader.retryMissing();
        EXPECT_EQ(fetched(), QSize(4, 3));
    }
    EXPECT_EQ(server.requests().size(), 2);
}
