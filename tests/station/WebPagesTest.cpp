// What terminals fetch from the plant's web server, asked as they do it.
#include "core/common/modCommon.h"
#include "core/system/ProgramState.h"
#include "core/system/upload.h"
#include "data/people/dashboards.h"
#include "platform/http.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/StationProgram.h"

#include <QRegularExpression>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

class WebPagesTest : public DatabaseTest {
protected:
    // The plant must be filled before the station starts, and the address is set last because the
    // port comes from the running station.
    WebPagesTest() {
        database().fillWithExamplePlant();
        station = std::make_unique<StationProgram>(QStringList{u"--only=http"_s});
        program().company.WebServerUrl = u"http://127.0.0.1:%1"_s.arg(station->httpPort());
    }
    http::Reply get(const QString &path) {
        return http::Client().send({.address = program().company.WebServerUrl + path});
    }
    // The login goes through TextToHexCodes as one piece, while tab and width follow it in plain
    // text. A refusal is also a page, so the tests look at its text rather than at the status
    // alone.
    http::Reply dashboard(const QString &user, const QString &password, int tab = 1) {
        return get(
            u"/tarskZ9/client/index.php?"_s +
            modCommon::TextToHexCodes(u"bdd=0000000001&username=%1&password=%2"_s.arg(user, password)) +
            u"&pres_tab=%1&app_width=800"_s.arg(tab));
    }
    // By itself, a minute later
    static bool comesAgain(const http::Reply &page) { return page.text().contains(u"http-equiv='refresh'"); }

    std::unique_ptr<StationProgram> station;
};

TEST_F(WebPagesTest, StoresPictures) {
    QTemporaryDir folder;
    // The length is given because the content has a zero byte, at which a plain literal would end.
    // The line breaks and the dashes look like the border between parts of an upload and must
    // arrive unchanged.
    const QByteArray content("\r\n--Xu02=\r\n\0 any bytes \xFF\r\n", 26);
    QFile file(folder.filePath(u"press.png"_s));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    file.close();
    QString reply;
    EXPECT_TRUE(modMain::UploadFile(file.fileName(), u"Mach_IM01_a b.png"_s, reply));
    EXPECT_EQ(reply, u"[0]");
    // DownloadImage gives the name of a local file, or an empty text once the picture has been
    // deleted, as seen below.
    EXPECT_EQ(modMain::FileToString(modMain::DownloadImage(u"Mach_IM01_a b.png"_s)), content);
    EXPECT_TRUE(modMain::DeleteFile(u"Mach_IM01_a b.png"_s, reply));
    EXPECT_EQ(reply, u"");
    EXPECT_EQ(modMain::DownloadImage(u"Mach_IM01_a b.png"_s), u"");

    // The name leads two folders up. Storing and deleting must refuse it with a reason, and the
    // web server must not give such a file even when the slashes are encoded as %2F.
    EXPECT_TRUE(modMain::UploadFile(file.fileName(), u"../../database.ini"_s, reply));
    EXPECT_TRUE(reply.startsWith(u"[1]")) << reply.toStdString();
    EXPECT_FALSE(modMain::DeleteFile(u"../../database.ini"_s, reply));
    EXPECT_NE(reply, u"");
    EXPECT_EQ(get(u"/tarskz9/img/0000000001/..%2F..%2Fdatabase.ini"_s).status, 404);
}

TEST_F(WebPagesTest, DrawsChartsOfAMachine) {
    // Yesterday by the clock of the database, whose line break at the end has to be trimmed off
    // before the day goes into an address.
    const QString day = database().run(u"SELECT DATE_FORMAT(NOW() - INTERVAL 1 DAY,'%Y%m%d')"_s).trimmed();
    const QString date = QDate::fromString(day, u"yyyyMMdd"_s).toString(u"d.M."_s);
    // The apostrophe would end a text within the drawing commands, and the semicolon would end a
    // command. Both have to be dealt with before the name is drawn.
    database().run(u"UPDATE z9prod SET Desc_en='It''s a;pump'"_s);
    for (int view = 0; view <= 6; ++view) {
        const http::Reply reply =
            get(u"/tarskZ9/rep/repproductionpath.php?company_id=0000000001&user_id=ADMIN&process=IM01&"
                "width=700&height=400&device_id=TERM1&period_from="_s +
                day + u"000000&period_to="_s + day + u"235959&path_id="_s + QString::number(view));
        ASSERT_TRUE(reply.ok());
        // Every command begins right behind the one before.
        for (const QString &line : reply.text().split(u"\r\n"_s, Qt::SkipEmptyParts)) {
            // Splitting at each semicolon finds one that slipped into a text: the piece behind it
            // wouldn't begin with ctx. An odd number of quotes shows a text that isn't closed.
            for (const QString &command : line.split(u';', Qt::SkipEmptyParts))
                EXPECT_TRUE(command.startsWith(u"ctx.") && command.count(u'\'') % 2 == 0)
                    << command.toStdString();
        }
        EXPECT_TRUE(reply.text().contains(u"fillText('"_s + date + u"',"_s)) << view;
        EXPECT_TRUE(reply.text().contains(u"fillText('12:00',")) << view;
        EXPECT_GT(reply.text().count(u"fillRect("), 5) << view;
    }
    // A terminal's shift may begin before the station's.
    for (const QString &question :
         {u"NONE"_s, u"IM01&width=700&height=400&period_from=21000101060000&period_to=21000101140000"_s})
        EXPECT_TRUE(
            get(u"/tarskZ9/rep/repproductionpath.php?company_id=0000000001&process="_s + question)
                .text()
                .contains(u"fillText('"_s + modCommon::LookupLangText(u"NoData"_s, u"en"_s) + u"',"_s))
            << question.toStdString();
}

// Also of what has gone to history.
TEST_F(WebPagesTest, DrawsWhatWasConsumedAndWhatItCost) {
    // The consumption lies only in the tables ending in _h, far in the past, so the chart has to
    // look there too. A single record of 70 falls into the shift from 06:00 to 14:00.
    database().run(
        u"INSERT INTO z9coty (Id,Equiv,Id_Unit,Id_Curr) VALUES ('GAS',1,'m3','EUR');"
        "INSERT INTO z9comp (Id,CostMin,Id_Unit,Seconds) VALUES ('IM01-GAS-20200101000000',0.2,'h',3600);"
        "INSERT INTO z9tstu_h (Id,MachDate,Id_TU,EndTime) VALUES "
        "('H','IM0120200302060000','PRO','20200302140000');"
        "INSERT INTO z9tsco_h (Id,MachDate,Id_CoTy,Cons) VALUES ('H','IM0120200302080000','GAS',70)"_s);
    // Views 2 and 4 show the amount: 70, for which the axis ends at 80. Views 3 and 5 show the
    // cost: 70 at 0.2 make 14, with an axis up to 20.
    for (const auto &[view, top] : {std::pair(2, u"80"_s), {3, u"20"_s}, {4, u"80"_s}, {5, u"20"_s}}) {
        const QString chart =
            get(u"/tarskZ9/rep/"
                u"repproductionpath.php?company_id=0000000001&user_id=ADMIN&process=IM01&width=700&"
                "height=400&period_from=20200302060000&period_to=20200302140000&constype_id=GAS-Gas&path_id="_s +
                QString::number(view))
                .text();
        EXPECT_TRUE(chart.contains(u"fillText('%1',"_s.arg(top))) << view << chart.toStdString();
    }
}

// What the machine makes now has limits of its own, which don't judge the pieces of before.
TEST_F(WebPagesTest, MeasuresEachTimeByWhatWasMadeThen) {
    const QString day = database().run(u"SELECT DATE_FORMAT(NOW() - INTERVAL 1 DAY,'%Y%m%d')"_s).trimmed();
    // Puts views 1 and 6 of yesterday into one text, so that a single comparison covers both.
    const auto charts = [&] {
        QString both;
        for (const char *view : {"1", "6"})
            both +=
                get(u"/tarskZ9/rep/repproductionpath.php?company_id=0000000001&user_id=ADMIN&process=IM01&"
                    "width=700&height=400&device_id=TERM1&period_from="_s +
                    day + u"000000&period_to="_s + day + u"235959&path_id="_s + QLatin1String(view))
                    .text();
        return both;
    };
    // The new product and its limits exist before the first charts are drawn. The only difference
    // between the two drawings is then what the machine makes now.
    database().run(u"INSERT INTO z9prod (Id,ProdType) VALUES ('NEXT',0);"
                   "INSERT INTO z9mapr (Id,Y0,Y1,Y2,G0,G1,G2) VALUES ('IM01-NEXT',1,1,1,2,2,2)"_s);
    const QString before = charts();
    // Without this, two empty charts would count as equal below.
    EXPECT_TRUE(before.contains(u"fillRect("));
    database().run(u"UPDATE z9macs SET Id_Prod='NEXT',CycleT=1 WHERE Id='IM01'"_s);
    EXPECT_EQ(charts(), before);
}

// Each is too short to be seen, but together they are what the machine did in that hour.
TEST_F(WebPagesTest, DrawsManyShortStops) {
    // Makes 360 rows of ten seconds, from 08:00 to 09:00, with PRO for even numbers and MICR for
    // odd ones. The sequence table of MariaDB supplies the numbers. Eight hours on at most 700
    // pixels are over 40 seconds a pixel, so one row fills less than a quarter of it.
    database().run(
        u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM01%';"
        "INSERT INTO z9tstu (Id,MachDate,Id_TU,EndTime) SELECT CONCAT('S',seq),"
        "CONCAT('IM01',DATE_FORMAT('20260302080000'+INTERVAL seq*10 SECOND,'%Y%m%d%H%i%S')),"
        "IF(seq%2,'MICR','PRO'),DATE_FORMAT('20260302080010'+INTERVAL seq*10 SECOND,'%Y%m%d%H%i%S') "
        "FROM seq_0_to_359"_s);
    const auto chart = [&](const QString &from, const QString &to) {
        return get(u"/tarskZ9/rep/"
                   u"repproductionpath.php?company_id=0000000001&user_id=ADMIN&process=IM01&path_id=0&"
                   "width=700&height=400&device_id=TERM1&period_from=20260302%1&period_to=20260302%2"_s.arg(
                       from, to))
            .text();
    };
    const QString box = u"fillRect("_s, shift = chart(u"060000"_s, u"140000"_s);
    // The second chart begins an hour after the last stop and has only the boxes that any chart
    // has. More than 20 beyond those must come from the short stops.
    EXPECT_GT(shift.count(box), chart(u"100000"_s, u"140000"_s).count(box) + 20);
    // Catches where the first thick line begins, counted from the left. Two of the eight hours
    // pass before the first row, so it can't start at the edge. If nothing matches, the captured
    // text is empty, gives 0 and fails the check.
    static const QRegularExpression made(u"lineWidth=4;\\s*ctx\\.moveTo\\((\\d+)"_s);
    EXPECT_GT(made.match(shift).captured(1).toInt(), 200) << "the machine is new: its path begins later";
}

TEST_F(WebPagesTest, ShowsDashboardsToWhoMayLogIn) {
    EXPECT_TRUE(dashboard(u"ADMIN"_s, u"test"_s).text().contains(u"<td>IM01 Injection moulder 160 t</td>"));
    EXPECT_FALSE(dashboard(u"TWEBER"_s, u"test"_s).text().contains(u"<td>PK01")) << "another hall";
    // A tab that doesn't exist is answered as not found, even for a person who may log in.
    EXPECT_EQ(dashboard(u"ADMIN"_s, u"test"_s, 99).status, 404);
    // Only the German text is changed, so finding it shows that the page speaks the language of
    // the person who asks.
    database().run(u"INSERT INTO z9lang (Id,Target,de) VALUES ('ReportsElsewhere',1,'Nicht hier')"_s);
    EXPECT_TRUE(dashboard(u"JKELLER"_s, u"test"_s, 0).text().contains(u"Nicht hier"_s));
    const http::Reply refused = dashboard(u"ADMIN"_s, u"wrong"_s);
    EXPECT_FALSE(refused.text().contains(u"IM01"));
    EXPECT_TRUE(refused.text().contains(modCommon::LookupLangText(u"8"_s, u"en"_s)));
    // A page that came again by itself would send the wrong password each time, and after three of
    // them the person would have to wait.
    EXPECT_FALSE(comesAgain(refused)) << "each time counts as a guess";
    EXPECT_FALSE(dashboard(u"ZREPORTS_CACHE"_s, u""_s).text().contains(u"IM01"));
}

// Four reports, each of its own.
TEST_F(WebPagesTest, ShowsTheReadyMadeDashboardOfAMachine) {
    QString error;
    ASSERT_TRUE(modCentralWin::Dashboard_Create_For_Process(
        {u"en"_s, u"ADMIN"_s, u"ALL"_s, u"IM01"_s, u"TERM1"_s, {u"TERM1"_s}}, error))
        << error.toStdString();
    // The dashboard just created has the highest number in the table, and that number is its tab.
    const int dashboardId = modCentralWin::MaxColumnValue(u"Id"_s, u"ReTa"_s);
    const QString text = dashboard(u"ADMIN"_s, u"test"_s, dashboardId).text();
    const QStringList panels = text.split(u"<h2>"_s);
    // What stands before the first heading is a part too, so four reports give five, and panels[1]
    // is the first report.
    ASSERT_EQ(panels.size(), 5) << text.toStdString();
    // One digit behind a point or a comma, as the language may use either.
    static const QRegularExpression percent(u"<td>\\d+[.,]\\d %</td>"_s);
    EXPECT_EQ(panels[1].count(percent), 4) << panels[1].toStdString();
    EXPECT_TRUE(panels[2].contains(u"<td>IM01 Injection moulder 160 t</td>"_s));
    static const QRegularExpression duration(u"<td>\\d+:\\d\\d</td>"_s);
    EXPECT_TRUE(panels[3].contains(duration)) << panels[3].toStdString();
    EXPECT_EQ(panels[4].count(percent), 7);
    // Matches from 10.0 to 99.9 only: 5.3 has too few digits and 100.0 too many. It tells figures
    // from real work apart from a column of zeros.
    static const QRegularExpression full(u"<td>[1-9]\\d[.,]\\d %</td>"_s);
    EXPECT_GE(panels[4].count(full), 2) << panels[4].toStdString();
    EXPECT_FALSE(dashboard(u"RSILVA"_s, u"test"_s, dashboardId).text().contains(u" %</td>"_s))
        << "another hall";
}

TEST_F(WebPagesTest, OutlivesWhatTheDatabaseRefuses) {
    // One table at a time is taken away, so that the page fails at different queries. The help
    // page afterwards shows that the station still answers after the failure.
    for (const QString &table : {u"z9pefv"_s, u"z9pers"_s}) {
        database().run(u"RENAME TABLE %1 TO gone"_s.arg(table));
        const http::Reply failed = dashboard(u"ADMIN"_s, u"test"_s);
        EXPECT_EQ(failed.status, 500);
        EXPECT_TRUE(comesAgain(failed)) << "a screen on the wall stays dead";
        EXPECT_TRUE(get(u"/tarskZ9/help/en/Main.html"_s).ok()) << "the station has ended";
        database().run(u"RENAME TABLE gone TO %1"_s.arg(table)); // the next test begins with all tables
    }
}

TEST_F(WebPagesTest, LetsWhoeverGuessesThePasswordOfTheReportsWait) {
    database().run(
        u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES ('CENTRAL','ReportsCachePassword','right')"_s);
    // The old station has to be gone before the new one starts; assigning alone would start the
    // second while the first still runs. The new one begins with the password in z9conf, and its
    // port may differ, so the address is set again.
    station.reset();
    station = std::make_unique<StationProgram>(QStringList{u"--only=http"_s});
    program().company.WebServerUrl = u"http://127.0.0.1:%1"_s.arg(station->httpPort());
    EXPECT_TRUE(dashboard(u"ZREPORTS_CACHE"_s, u"right"_s).text().contains(u"IM01"));
    // The guesses are 0, 1 and 2, all wrong, which is enough to make this account wait.
    for (int guess = 0; guess < 3; ++guess)
        dashboard(u"ZREPORTS_CACHE"_s, QString::number(guess));
    const http::Reply waits = dashboard(u"ZREPORTS_CACHE"_s, u"right"_s);
    EXPECT_FALSE(waits.text().contains(u"IM01"));
    // Unlike the page for a wrong password, this one does come again: the password is right, so
    // after the wait the reports return without anybody's help.
    EXPECT_TRUE(comesAgain(waits)) << "with the right password";
}
