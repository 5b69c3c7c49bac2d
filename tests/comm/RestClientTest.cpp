/*
 * Runs the client against a small local HTTP server and looks at both ends: the request lines that
 * arrive there, and the JSON that the client hands back, also when the server refuses or is gone.
 */
#include "comm/RestClient.h"
#include "comm/JsonBag.h"
#include "tests/support/HttpServer.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(RestClient, SendsEachMethodToHostPathAndQuery) {
    HttpServer server([](const QByteArray &) {
        return HttpServer::answer(200, "OK", "{\"status\":\"0\",\r\n\"data\":\"A\"}\n");
    });
    RestClient client;
    client.setAPIHost(server.address() + u"api/"_s);
    // The line breaks in the server's body must not reach the caller, and the escaped query must
    // arrive as it was given.
    EXPECT_EQ(client.PostRequest(u"sessions"_s, u"a=1%2B&b=2"_s), uR"({"status":"0","data":"A"})"_s);
    // An empty query still leaves a bare "?" on the request line.
    client.PatchRequest(u"sessions"_s, {});
    client.DeleteRequest(u"sessions/7"_s, {});
    client.GetRequest(u"tree"_s, {});
    QByteArrayList lines;
    for (const QByteArray &request : server.requests())
        lines.append(request.split('\r').first());
    EXPECT_EQ(lines,
              QByteArrayList({"POST /api/sessions?a=1%2B&b=2 HTTP/1.1", "PATCH /api/sessions? HTTP/1.1",
                              "DELETE /api/sessions/7? HTTP/1.1", "GET /api/tree? HTTP/1.1"}));
}

TEST(RestClient, TellsWhyThereIsNoReply) {
    auto server = std::make_unique<HttpServer>(
        [](const QByteArray &) { return HttpServer::answer(404, "No \"such\" \\ thing", "page"); });
    RestClient client;
    client.setAPIHost(server->address());
    // Posts with a password in the query and unpacks the reply, which must be JSON with status
    // 9999 even without a usable answer.
    const auto message = [&client] {
        JsonBag reply;
        reply.setJSON(client.PostRequest(u"sessions"_s, u"user=ana&password=secret"_s));
        EXPECT_EQ(reply.Item("status").toString(), u"9999"_s);
        EXPECT_EQ(reply.Item("data").toString(), QString());
        return reply.Item("message").toString();
    };
    // The quotes and the backslash only come through if the client escapes them when it builds its
    // reply.
    EXPECT_EQ(message(), uR"(No "such" \ thing)"_s);
    EXPECT_TRUE(client.answered());

    // Nobody listens on the port from here on, so the client has to report a failed connection,
    // without the query in its text.
    server.reset();
    const QString unreachable = message();
    EXPECT_TRUE(unreachable.startsWith(u"7-"_s)) << unreachable.toStdString();
    EXPECT_FALSE(unreachable.contains(u"secret"_s));
    EXPECT_FALSE(client.answered());
}
