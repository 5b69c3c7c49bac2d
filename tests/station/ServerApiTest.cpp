/*
 * Asks a running station over HTTP as its clients do and checks the answers against the database.
 * The fixture fills an example plant, starts the station and points the client functions at its
 * port. Most tests then open a session, put its hash into a request and read the reply as nested
 * JsonBags, whose items count from 1. Changes made directly in the database between two requests
 * have to show in the next answer.
 */
#include "comm/JsonBag.h"
#include "comm/RestClient.h"
#include "comm/VarnekDev.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/system/CSHA256.h"
#include "core/system/ProgramState.h"
#include "data/area/Line.h"
#include "data/machine/Mach.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"

#include <QTcpSocket>

using namespace Qt::StringLiterals;

class ServerApiTest : public DatabaseTest {
protected:
    // The order matters: the plant is there before the station starts, and the port is known only
    // from the running station. VarnekDev finds the station through CurrentAPIHostClient, whereas
    // RestClient is given the host in each test.
    ServerApiTest() {
        database().fillWithExamplePlant();
        station = std::make_unique<StationProgram>(QStringList{u"--only=http"_s});
        host = u"http://127.0.0.1:%1/"_s.arg(station->httpPort());
        program().company.CurrentAPIHostClient = host;
    }
    // Gives the hash of the session, or an empty text when the station refuses; the reason is then
    // in error, which the next call may overwrite.
    QString openSession(const QString &user, const QString &password, const QString &device = u"TERM1"_s) {
        return VarnekDev::OpenApiSession(user, password, device, u"0000000001"_s, error);
    }
    JsonBagPtr tree(const QString &session, const QString &query) {
        RestClient client;
        client.setAPIHost(host);
        auto reply = std::make_shared<JsonBag>();
        // The query goes into the address as it is, so the caller encodes special characters, such
        // as %3C. Both values are filled in by one arg call; in a chain of two, that %3C could be
        // taken for a place to fill.
        reply->setJSON(client.GetRequest(
            u"tree"_s, u"version=2&company=0000000001&session=%1&%2"_s.arg(session, query)));
        return reply;
    }
    // A day that is over, so that all its hours can be asked for in full.
    static QString yesterday() { return VarnekUtiCommon::DateToDayStamp(Regional::SafeNow().addDays(-1)); }
    static QStringList texts(const JsonBagPtr &data, const char *array) {
        QStringList list;
        const JsonBagPtr items = data->Item(array).toDocument();
        for (int i = 1; i <= items->Count(); ++i)
            list << items->Item(i).toString();
        return list;
    }

    // Destroyed before the base class is, so the station is let go before the fixture's part of
    // the database.
    std::unique_ptr<StationProgram> station;
    QString host;
    QString error;
};

TEST_F(ServerApiTest, OpensSessionsForPersonsAndAccounts) {
    EXPECT_EQ(openSession(u"ADMIN"_s, u"wrong"_s), u""_s);
    EXPECT_EQ(error, modCommon::LookupLangText(u"8"_s, u"en"_s));
    EXPECT_EQ(openSession(u"NOBODY"_s, u""_s), u""_s);
    const QString session = openSession(u"ADMIN"_s, u"test"_s);
    EXPECT_FALSE(session.isEmpty()) << error.toStdString();
    // One row and nothing else: the refused attempts before have left no session behind.
    EXPECT_EQ(database().run(u"SELECT Hash FROM z9sess WHERE Id_Pers='ADMIN'"_s), session + u'\n');
    EXPECT_EQ(tree(session, u"device=TERM1"_s)->Item("status").toInt(), 0);

    EXPECT_TRUE(VarnekDev::CloseApiSession(session, u"0000000001"_s, error));
    EXPECT_EQ(tree(session, u"device=TERM1"_s)->Item("message").toString(), u"session unknown"_s);

    const DatabaseAccount &account = program().account;
    EXPECT_EQ(openSession(account.user, u"wrong"_s, u"CENTRAL"_s), u""_s);
    EXPECT_NE(openSession(account.user, account.password, u"CENTRAL"_s), u""_s);

    EXPECT_EQ(openSession(account.user, account.password + QChar(0), u"CENTRAL"_s), u""_s)
        << "the server would read the account up to there, and look elsewhere";

    // This session is opened while ADMIN is still valid. The expiry must end it as well, not just
    // prevent the next login, and the login names another reason than a wrong password does: text
    // 9 instead of 8.
    const QString last = openSession(u"ADMIN"_s, u"test"_s);
    EXPECT_NE(last, u""_s);
    database().run(u"UPDATE z9pers SET Expire='20240101000000' WHERE Id='ADMIN'"_s);
    EXPECT_EQ(tree(last, u"device=TERM1"_s)->Item("message").toString(), u"session unknown"_s);
    EXPECT_EQ(openSession(u"ADMIN"_s, u"test"_s), u""_s);
    EXPECT_EQ(error, modCommon::LookupLangText(u"9"_s, u"en"_s));
}

TEST_F(ServerApiTest, AnEmptyPasswordOpensNothing) {
    // The stored hash is that of an empty text, so comparing hashes alone would let ADMIN in. The
    // refusal has to come from the password being empty.
    database().run(u"UPDATE z9pers SET Pass='%1' WHERE Id='ADMIN'"_s.arg(CSHA256::SHA256({})));
    EXPECT_EQ(openSession(u"ADMIN"_s, {}), u""_s);
}

// Who keeps connections open without a word locks nobody out.
TEST_F(ServerApiTest, IdleConnectionsMakeRoom) {
    // The sockets live in this list until the test ends, so all 600 are still held open when the
    // session is asked for.
    std::vector<std::unique_ptr<QTcpSocket>> idle;
    for (int i = 0; i < 600; ++i) {
        idle.push_back(std::make_unique<QTcpSocket>());
        idle.back()->connectToHost(QHostAddress::LocalHost, quint16(station->httpPort()));
        ASSERT_TRUE(idle.back()->waitForConnected());
    }
    EXPECT_NE(openSession(u"ADMIN"_s, u"test"_s), u""_s);
}

TEST_F(ServerApiTest, LetsWhoeverGuessesWait) {
    for (int attempt = 0; attempt < 3; ++attempt)
        EXPECT_EQ(openSession(u"ADMIN"_s, u"wrong"_s), u""_s);
    // The fourth attempt has the right password and is still refused, as the wait is checked
    // regardless of it. The wait belongs to the person, so TWEBER gets in at the same moment.
    EXPECT_EQ(openSession(u"ADMIN"_s, u"test"_s), u""_s);
    EXPECT_TRUE(error.startsWith(modCommon::LookupLangText(u"PleaseWait"_s, u"en"_s))) << error.toStdString();
    EXPECT_NE(openSession(u"TWEBER"_s, u"test"_s), u""_s) << "others need not wait";
    // What is no id may be a password.
    for (int attempt = 0; attempt < 3; ++attempt)
        openSession(u"secret"_s, u""_s);
    // The log names ADMIN, who exists. The text typed as an unknown user appears only as a count,
    // since somebody may have put a password in the wrong field.
    EXPECT_EQ(database().run(u"SELECT Subject FROM z9regi WHERE Level=4 ORDER BY Subject"_s),
              u"3 wrong passwords on CENTRAL\nADMIN 3 wrong passwords on CENTRAL\n"_s);
}

TEST_F(ServerApiTest, ShowsThePlantToWhoMaySeeIt) {
    // Stored before the first request; it comes back further down as the graphic of HALL1.
    database().run(u"INSERT INTO z9grli (Id,Id_Line,Text) VALUES ('G1','HALL1','Door')"_s);
    const QString session = openSession(u"ADMIN"_s, u"test"_s);
    const JsonBagPtr all = tree(session, u"device=INIT&recursive=1"_s)->Item("data").toDocument();
    ASSERT_TRUE(all);
    const QStringList parents = texts(all, "parentids"), ids = texts(all, "childids"),
                      types = texts(all, "childtypes");
    // Type 1 stands for machines and 0 for areas; the lists of details must be as long as the tree
    // has entries of each kind.
    EXPECT_EQ(types.count(u"1"_s), 12);
    EXPECT_EQ(all->Item("processes").toDocument()->Count(), 12);
    EXPECT_EQ(all->Item("areas").toDocument()->Count(), types.count(u"0"_s));
    for (qsizetype i = 0; i < ids.size(); ++i) {
        // A parent is given as a path, of which the last part is the nearest: "|HALL1" gives
        // HALL1. Parents come before their children, so that a reader can build the tree in one
        // pass.
        const QString parent = parents[i].section(u'|', -1);
        EXPECT_TRUE(parents[i].isEmpty() || ids.indexOf(parent) < i) << ids[i].toStdString();
    }

    Mach machine;
    machine.ImportFromJSON(all->Item("processes").toDocument()->ItemJSON(1));
    // Three line breaks make a label of four lines.
    EXPECT_EQ(machine.VisLabel.count(u"\r\n"_s), 3);
    EXPECT_EQ(machine.State.Id, machine.Id);
    EXPECT_GT(machine.OEE.OEE0TT, 0);
    Line hall;
    const JsonBagPtr inner = tree(session, u"device=INIT&area=HALL1&period=1"_s)->Item("data").toDocument();
    const JsonBagPtr areas = inner->Item("areas").toDocument();
    // Each import overwrites hall, so the loop stops as soon as HALL1 is in it.
    for (int i = 1; i <= areas->Count() && hall.Id != u"HALL1"; ++i)
        hall.ImportFromJSON(areas->ItemJSON(i));
    EXPECT_EQ(hall.Id, u"HALL1"_s);
    ASSERT_EQ(hall.Graphic.GrLi.size(), 1);
    EXPECT_EQ(hall.Graphic.GrLi[0].Text, u"Door"_s);
    // removeDuplicates tells how many it removed; one less than the size means that all entries
    // have the same parent, which the next line names.
    EXPECT_EQ(texts(inner, "parentids").removeDuplicates(), texts(inner, "parentids").size() - 1);
    EXPECT_EQ(texts(inner, "parentids")[0], u"|HALL1"_s);

    // TERM2 serves one hall, and a person who has to clock in sees no more there.
    database().run(
        u"UPDATE z9pers SET Roles=0 WHERE Id='ADMIN'; DELETE FROM z9lima WHERE Id_Mach='IM01';"
        "INSERT INTO z9deli VALUES ('ONE','HALL1'); INSERT INTO z9dema VALUES ('ONE','IM01'),('ONE','IM02')"_s);
    const JsonBagPtr one = tree(session, u"device=ONE"_s)->Item("data").toDocument();
    EXPECT_EQ(texts(one, "childids"), (QStringList{u"HALL1"_s, u"<NoArea>"_s}));
    EXPECT_EQ(texts(tree(session, u"device=ONE&area=%3CNoArea%3E"_s)->Item("data").toDocument(), "childids"),
              QStringList(u"IM01"_s));
}

TEST_F(ServerApiTest, HasThePagesThatTheProgramOpensInABrowser) {
    http::Client browser;
    // The name of the page carries an encoded <b>. The reply repeats the name, so it must come
    // back as text and not as markup.
    const http::Reply help = browser.send({.address = host + u"tarskZ9/help/en/MainWindow%3Cb%3E.html"_s});
    EXPECT_TRUE(help.ok());
    EXPECT_TRUE(help.text().contains(u"en/MainWindow&lt;b&gt;.html"_s)) << help.text().toStdString();
    EXPECT_EQ(browser.send({.address = host + u"tarskZ9/other"_s}).status, 404);
}

// The first half of the hour with one product, the second with another that takes twice as long; 15 pieces
// turned out to be scrap.
TEST_F(ServerApiTest, EachProductCountsByItsOwnCycle) {
    const QString day = yesterday();
    // The example's own records of IM01 go first, or they would count in the same hour. The cycles
    // are 18 and 36 seconds a piece.
    database().run(
        u"DELETE FROM z9tspr WHERE MachDate LIKE 'IM01%';DELETE FROM z9tstu WHERE MachDate LIKE 'IM01%';"
        "INSERT INTO z9prod (Id,ProdType) VALUES ('FAST',0),('SLOW',0),('BAD',1);"
        "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('IM01-0-FAST-20200101000000',18,1),"
        "('IM01-0-SLOW-20200101000000',36,1);"_s);
    // DAY is replaced in the whole text, giving keys such as IM01 followed by the day and 101500.
    // The last record comes one second before the hour ends and still belongs to it.
    database().run(
        u"INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('P','IM01DAY000000','PRO');"
        "INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('A','IM01DAY101500','FAST',50),"
        "('B','IM01DAY103000','FAST',50),('C','IM01DAY104500','SLOW',25),('D','IM01DAY105000','BAD',15),"
        "('E','IM01DAY105959','SLOW',25)"_s.replace(u"DAY"_s, day));
    RestClient client;
    client.setAPIHost(host);
    JsonBag reply;
    reply.setJSON(client.GetRequest(u"production"_s, u"company=0000000001&process=IM01&session="_s +
                                                         openSession(u"ADMIN"_s, u"test"_s) + u"&from="_s +
                                                         day + u"100000&to="_s + day + u"110000"_s));
    const JsonBagPtr hour = reply.Item("data").toDocument()->Item(1).toDocument();
    const auto figure = [&](const char *name) { return hour->Item(name).toDouble(); };
    // Half an hour is 1800 seconds: 100 pieces at 18 seconds and 50 at 36 make the target of 150.
    // The 15 of BAD are part of the 150 produced, not added to them, so 135 are good and 135 / 150
    // gives 0.9.
    EXPECT_NEAR(figure("oee"), 0.9, 0.01);
    EXPECT_NEAR(figure("target"), 150, 1);
    EXPECT_EQ(figure("produced"), 150);
    EXPECT_EQ(figure("bad"), 15);
    EXPECT_EQ(figure("good"), 135);
}

TEST_F(ServerApiTest, TellsWhatAMachineMadeEachHour) {
    const QString session = openSession(u"ADMIN"_s, u"test"_s);
    const QString day = yesterday();
    RestClient client;
    client.setAPIHost(host);
    const auto ask = [&](const QString &query) {
        JsonBag reply;
        reply.setJSON(client.GetRequest(u"production"_s, u"company=0000000001&"_s + query));
        return reply.Item("data").toDocument();
    };
    const JsonBagPtr hours =
        ask(u"session="_s + session + u"&process=IM01&from="_s + day + u"003000&to="_s + day + u"235959"_s);
    ASSERT_TRUE(hours);
    // The question begins at 00:30, but the hour it falls in counts whole: there are 24 entries,
    // and the second begins at 01:00.
    ASSERT_EQ(hours->Count(), 24);
    EXPECT_EQ(hours->Item(2).toDocument()->Item("from").toString(), day + u"010000"_s);
    double produced = 0;
    for (int hour = 1; hour <= 24; ++hour) {
        const JsonBagPtr one = hours->Item(hour).toDocument();
        produced += one->Item("produced").toDouble();
        EXPECT_NEAR(one->Item("good").toDouble() + one->Item("bad").toDouble(),
                    one->Item("produced").toDouble(), 1e-6);
        // The three factors make about 0.791, so a target of 100 pieces has a green target of
        // about 79.
        EXPECT_NEAR(one->Item("greentarget").toDouble(), one->Item("target").toDouble() * 0.85 * 0.95 * 0.98,
                    1e-6);
    }
    // The first %1 is filled with the day; the percent sign behind it stays and matches any time
    // of that day.
    const double recorded =
        database().run(u"SELECT SUM(QT) FROM z9tspr WHERE MachDate LIKE 'IM01%1%'"_s.arg(day)).toDouble();
    // The hours needn't add up to the records exactly: with 1000 recorded, a difference of 200
    // passes. The next line rules out that both are merely near zero.
    EXPECT_NEAR(produced, recorded, recorded * 0.1 + 100);
    EXPECT_GT(produced, 0);
    EXPECT_FALSE(ask(u"session=none&process=IM01&from="_s + day));
}
