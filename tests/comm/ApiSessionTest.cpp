/*
 * Checks the session calls of VarnekDev against a small HTTP server inside the test. A test sets
 * the body of the next answer, makes the call and compares the returned session, the error text
 * and the request that the server recorded. The server is a member with an initializer, so it
 * already listens when the constructor stores its address as the host of the API.
 */
#include "comm/VarnekDev.h"
#include "core/system/ProgramState.h"
#include "tests/support/HttpServer.h"
#include "tests/support/Texts.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class ApiSession : public testing::Test {
protected:
    ApiSession() {
        useTexts();
        program().company.CurrentAPIHostClient = server->address();
    }
    ~ApiSession() override { resetProgram(); }

    QByteArray reply;
    // The body is read when a request arrives, so changing reply between two calls is enough. The
    // HTTP status is 200 throughout; failures come from the content.
    std::unique_ptr<HttpServer> server = std::make_unique<HttpServer>(
        [this](const QByteArray &) { return HttpServer::answer(200, "OK", reply); });
    QString error;
};

TEST_F(ApiSession, OpensWithWhatWasTyped) {
    reply = R"({"status":"0","data":"AB12","message":"welcome"})";
    EXPECT_EQ(VarnekDev::OpenApiSession(u"ana"_s, u"a&b=#ñ +%"_s, u"PC 1"_s, u"0000000001"_s, error),
              u"AB12"_s);
    EXPECT_EQ(error, QString());
    // Signs with a meaning in a query are percent-encoded: & becomes %26, + becomes %2B and ñ its
    // two UTF-8 bytes %C3%B1.
    EXPECT_TRUE(server->requests().value(0).startsWith(
        "POST /sessions?user=ana&password=a%26b%3D%23%C3%B1%20%2B%25&device=PC%201&company=0000000001 "))
        << server->requests().value(0).toStdString();
}

TEST_F(ApiSession, TellsWhyThereIsNone) {
    // A status of null counts as a failure even with data present. A body that is not JSON is
    // reported as it stands, and a missing status gives the error text of the key lookup.
    const std::pair<QByteArray, QString> cases[] = {
        {R"({"status":3,"data":"","message":"Wrong password"})", u"Wrong password"_s},
        {R"({"status":3,"data":"","message":null})", QString()},
        {R"({"status":null,"data":"x","message":"?"})", u"?"_s},
        {"<html>proxy</html>", u"<html>proxy</html>"_s},
        {R"({"data":"x"})", u"-2147182324-Requested Item by key doesn't exist (case mismatch?)"_s},
    };
    for (const auto &[text, expected] : cases) {
        reply = text;
        EXPECT_EQ(VarnekDev::OpenApiSession(u"ana"_s, u"pw"_s, u"PC1"_s, u"1"_s, error), QString());
        EXPECT_EQ(error, expected) << text.toStdString();
    }
}

TEST_F(ApiSession, ClosesOnlyWithAnAnswer) {
    // Status 9 still counts as closed, because any answer will do here. Only the missing server
    // makes the call fail.
    reply = R"({"status":9,"data":"","message":"unknown"})";
    EXPECT_TRUE(VarnekDev::CloseApiSession(u"A/B"_s, u"0000000001"_s, error));
    EXPECT_TRUE(server->requests().value(0).startsWith("DELETE /sessions/A%2FB?company=0000000001 "));
    server.reset();
    EXPECT_FALSE(VarnekDev::CloseApiSession(u"AB"_s, u"0000000001"_s, error));
    EXPECT_EQ(error, u"The server API did not answer in time."_s);
}

TEST_F(ApiSession, NamesRoles) {
    EXPECT_EQ(VarnekDev::GetRoleText(0), u"Log in at devices"_s);
    EXPECT_FALSE(VarnekDev::GetRoleText(41).isEmpty());
    EXPECT_EQ(VarnekDev::GetRoleText(42), QString());
    QSet<int> roles(VarnekDev::GetRoleOrder().begin(), VarnekDev::GetRoleOrder().end());
    EXPECT_EQ(roles.size(), 43) << "each role once";
}
