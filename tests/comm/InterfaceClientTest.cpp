// The interface of the ERP system, which a small server stands in for.
#include "comm/modInterfaceClient.h"
#include "core/lang/VarnekLan.h"
#include "core/system/OptionState.h"
#include "tests/support/HttpServer.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

#include <QUrlQuery>

using namespace Qt::StringLiterals;
using namespace modInterfaceClient;

namespace {

class InterfaceClientTest : public DatabaseTest {
protected:
    InterfaceClientTest() {
        useTexts();
        program().link.IntegrationURL = server.address() + u"erp"_s;
        program().options->ERPMessages = 31;
        program().company.CurrentDBIP = u"10.0.0.1"_s;
        program().person.Id = u"ANA"_s;
    }
    QByteArray lastAddress() const { return server.requests().last().split(' ')[1]; }

    QByteArray body = "[0]";
    int status = 200;
    HttpServer server{[this](const QByteArray &) { return HttpServer::answer(status, "Reason", body); }};
};

TEST_F(InterfaceClientTest, SendsValuesThatStayValues) {
    EXPECT_TRUE(SendScheduleReschedule(u"A&op=x\\t1"_s, u"M1"_s, 12.5));
    const QUrlQuery query(QString::fromLatin1(lastAddress().split('?')[1]));
    QStringList names;
    for (const auto &[name, value] : query.queryItems())
        names << name;
    EXPECT_EQ(names.join(u' '), u"ip port coid op user pass id mach qt seq"_s);
    EXPECT_EQ(query.queryItemValue(u"id"_s, QUrl::FullyDecoded), u"A&op=x\\t1"_s);
    EXPECT_EQ(query.queryItemValue(u"op"_s), u"ScheReschedule"_s);
    EXPECT_EQ(query.queryItemValue(u"ip"_s), u"10.0.0.1"_s);
    EXPECT_EQ(query.queryItemValue(u"pass"_s), u"QW7362540918ZP"_s);

    database().run(u"INSERT INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','InterfacePassword','own')"_s);
    EXPECT_TRUE(ModConsData::SendScheduleStatusChange(u"1"_s, 5, true, true));
    EXPECT_TRUE(lastAddress().contains("&pass=own&id=1&status=5&onlytimes=1&seq=")) << lastAddress().data();
}

TEST_F(InterfaceClientTest, UnderstandsEachAnswer) {
    const struct {
        const char *body;
        Result result;
        const char *data;
        const char *error;
    } cases[] = {
        {" [0]A7|b\r\n", Accepted, "A7|b", ""},
        {"[1]12|No such order|x", Refused, "12", "No such order"},
        {"[1]*12|Blocked", RefusedWithId, "*12", "Blocked"},
        {"[1]No such order", Refused, "", "No such order"},
        {"Maintenance", Refused, "", "Maintenance"},
        {"", Refused, "", "Interface: Could not understand the answer to Any"},
        {"[1]12|", Refused, "12", "Interface: Could not understand the answer to Any"},
        {"<!DOCTYPE html>", Refused, "", "Interface: Could not understand the answer to Any"},
    };
    for (const auto &one : cases) {
        body = one.body;
        const Reply reply = send(u"Any"_s, {});
        EXPECT_EQ(reply.result, one.result) << one.body;
        EXPECT_EQ(reply.data, QString::fromLatin1(one.data));
        EXPECT_EQ(reply.error, QString::fromLatin1(one.error));
    }
    QString error;
    body = "[1]12|No such order";
    EXPECT_FALSE(SendScheduleReschedule(u"1"_s, u"M1"_s, 1, &error));
    EXPECT_EQ(error, u"[1]12|No such order"_s);
    body = "<!DOCTYPE html>";
    EXPECT_FALSE(SendScheduleReschedule(u"1"_s, u"M1"_s, 1, &error));
    EXPECT_FALSE(error.contains(u'<')) << error.toStdString();
}

TEST_F(InterfaceClientTest, TellsFailuresWithoutTheAddress) {
    ShownMessages messages;
    status = 500;
    EXPECT_FALSE(ModConsData::SendScheduleStatusChange(u"1"_s, 5, false, true));
    EXPECT_FALSE(ModConsData::SendScheduleStatusChange(u"1"_s, 5, false, false));
    ASSERT_EQ(messages.texts.size(), 1);
    EXPECT_TRUE(messages.texts[0].contains(VarnekLan::TranslateText(u"ErpAway"_s)));
    QString schedule, error;
    EXPECT_FALSE(GetProductionSchedule(u"L1"_s, true, schedule, error));
    EXPECT_EQ(error, u"Interface: Could not send GetProductionSchedule"_s);

    program().link.IntegrationURL = u"http://user:secret@127.0.0.1:1/erp"_s;
    EXPECT_FALSE(GetProductionSchedule(u"L1"_s, true, schedule, error));
    EXPECT_TRUE(error.startsWith(u"Error trying to access: http://127.0.0.1:1/erp(7-"_s))
        << error.toStdString();
    EXPECT_FALSE(error.contains(u"secret"_s) || error.contains(u"QW73"_s)) << error.toStdString();
}

TEST_F(InterfaceClientTest, IsSilentWhereItIsSwitchedOff) {
    program().options->ERPMessages = 1;
    QString schedule, error;
    EXPECT_TRUE(ModConsData::SendScheduleStatusChange(u"1"_s, 5, false, false));
    EXPECT_TRUE(SendScheduleReschedule(u"1"_s, u"M1"_s, 1));
    EXPECT_TRUE(GetProductionSchedule(u"L1"_s, false, schedule, error));
    EXPECT_TRUE(GetMaterialInformation({u"STEEL"_s}, 5, false, error));
    EXPECT_TRUE(server.requests().isEmpty());
}

TEST_F(InterfaceClientTest, AddsUpTheStockOfTheMaterial) {
    body = R"([0][{"MaterialDefinitionID":"STEEL","ID":"L1","Location":"A","Item":{"Quantity":"2.5|kg"}},
        {"MaterialDefinitionID":"STEEL","ID":"L2","Location":"A","Item":{"Quantity":"3"}},
        {"MaterialDefinitionID":"PAINT","ID":"L1","Location":"A","Item":{"Quantity":"9"}},
        {"MaterialDefinitionID":"STEEL","ID":"L1","Location":"A","Item":{"Quantity":"9"}}])";
    const struct {
        Material material;
        double required;
        bool isEnough;
    } cases[] = {
        {{u"steel"_s}, 5.5, true},
        {{u"steel"_s}, 5.6, false},
        {{u"steel"_s, u"l1"_s}, 2.5, true},
        {{u"steel"_s, u"l1"_s}, 3, false},
        {{u"steel"_s, u"l9"_s}, 0, false},
        {{u"steel"_s, {}, u"a"_s}, 0, true},
        {{u"wood"_s}, 0, false},
    };
    QString error;
    for (const auto &one : cases)
        EXPECT_EQ(GetMaterialInformation(one.material, one.required, true, error), one.isEnough)
            << one.material.id.toStdString() << one.required;
    body = "[0]no list";
    EXPECT_FALSE(GetMaterialInformation({u"steel"_s}, 0, true, error));
}

} // namespace
