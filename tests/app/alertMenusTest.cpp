#include "app/alertMenus.h"
#include "app/frmMessage.h"
#include "app/screens.h"
#include "core/common/Regional.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

namespace {

class AlertMenusTest : public ProgramTest {
protected:
    ~AlertMenusTest() override { screens() = {}; }
    static TarskButton &option(int place) {
        return hand::control<TarskButton>(the<frmMessage>(), u"cmdOption"_s, place);
    }
};

} // namespace

TEST_F(AlertMenusTest, ListsTheAlertsOfAMachineAndLeadsToTheirMeasures) {
    database().run(
        u"INSERT INTO z9meas (Id,`Desc`) VALUES ('P-G-LEN-20260101000000','Length'),"
        "('P-G-LEN-20260201000000','Whole length');"
        "INSERT INTO z9spca (Id,DateTime,Type,Id_Proc,Id_Prod,Id_Prog,Id_Meas,Params,Viewed) VALUES "
        "('A1','20260105000000',2,'M1','P','G','LEN','',0),('A2','20260205000000',3,'M1','P','G','LEN','',0),"
        "('A3','20260205000000',8,'M1','P','G','LEN','4,L7',0),('A4','20260205000000',9,'M1','P','G','LEN',''"
        ",0),"
        "('A5','20260205000000',7,'M1','P','G','LEN','',1),('A6','20260205000000',7,'M10','P','G','LEN','',0)"_s);
    QStringList shown;
    screens().showAlert = [&](const QString &alert, const QString &text) { shown << alert << text; };
    modMain::ShowAlertsManage(u"M1"_s);
    EXPECT_EQ(option(0).caption(), u"Length: the average is out of control."_s);
    EXPECT_EQ(option(1).caption(), u"Whole length: values keep rising"_s);
    EXPECT_EQ(option(2).caption(), u"4 samples are missing for lot L7"_s);
    EXPECT_EQ(the<frmMessage>().find<TarskButton>(u"cmdOption"_s, 3), nullptr);
    emit option(1).clicked();
    EXPECT_EQ(shown, QStringList({u"A2-M1-P-G-LEN-20260205000000"_s, u"Whole length: values keep rising"_s}));
    EXPECT_FALSE(the<frmMessage>().visible());
}

TEST_F(AlertMenusTest, PausesAlertsOrMarksThemAsViewed) {
    clockwork::freezeAt(QDateTime({2026, 1, 5}, {10, 0}, Qt::UTC));
    const QDateTime now = Regional::SafeNow();
    database().run(u"INSERT INTO z9spca (Id,Viewed) VALUES ('A1',0),('A2',1),('A3',0)"_s);
    QString until;
    const auto pause = [&](const QString &stamp) { until = stamp; };
    for (const auto &[place, minutes] : {std::pair(1, 5), std::pair(4, 30), std::pair(6, 60)}) {
        modMain::ShowAlertsOverRide(pause);
        emit option(place).clicked();
        EXPECT_EQ(until, VarnekUtiCommon::DateToStamp(now.addSecs(60 * minutes)));
    }
    modMain::ShowAlertsOverRide(pause);
    emit option(0).clicked();
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9spca WHERE Viewed=1"_s).trimmed(), u"3"_s);
}
