#include "app/frmSelect.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/ui/Visited.h"
#include "quality/frmLocateSPC.h"
#include "quality/frmSPCData.h"
#include "tests/production/ProductionTest.h"
#include <QTest>
using namespace Qt::StringLiterals;
class ScratchTest : public ProductionTest {
protected:
    ScratchTest() {
        database().run(
            u"DELETE FROM z9spcd; DELETE FROM z9spca; DELETE FROM z9regi; DELETE FROM z9meas;"
            "DELETE FROM z9prpg; DELETE FROM z9spci;"
            "INSERT INTO z9prpg (Id,PrPgType,Status) VALUES ('HOUS150-ONE',1,1),('HOUS150-TWO',2,1);"
            "INSERT INTO z9meas (Id,`Desc`,SizeSb,Res,LAL,LL,LCL,UCL,UL,UAL,Id_Mach,FieldVar,Validations) VALUES "
            "('HOUS150-ONE-D1-20240101000000','Bore',3,0.1,5,8,9,11,12,15,'IM03','LOT',1),"
            "('HOUS150-TWO-A-20240101000000','Width',2,1,0,0,0,0,0,0,'IM03','',0),"
            "('HOUS150-TWO-B-20240101000000','Height',2,1,0,0,0,0,0,0,'IM03','',0);"
            "INSERT INTO z9spci (Id,`Order`,Level,iType,Desc_sk) VALUES ('T',8,1,1,'Title'),('TOOL',9,2,0,'Tool'),('OTH',10,1,0,'Other')"_s);
        caller.showModeless();
        window.load();
    }
    template <typename T = ui::TextBox>
    T &control(const char *name) { return hand::control<T>(window, QString::fromLatin1(name)); }
    void press(const char *name) { emit control<ui::Widget>(name).clicked(); }
    void enter(const QStringList &values) {
        for (const QString &value : values) {
            control("txtValue").setText(value);
            hand::key(control("txtValue"), Qt::Key_Return);
        }
    }
    void state(const char *what) {
        QStringList t;
        for (const char *n : {"txtProduct","txtPN","txtDate","txtTime","txtValue","txtIssueId","txtLog","txtNumMeasures"}) t << control(n).text();
        for (const char *n : {"cmbMachine","cmbProgram","cmbMeasure","cmbFieldValues"}) t << control<ui::ComboBox>(n).text();
        t << control<ui::Label>("lblAlerts").caption();
        qInfo().noquote() << what << t.join(u" | "_s) << "vis" << window.visible() << "acc" << control<TarskButton>("cmdAccept").enabled() << told << asked;
        told.clear(); asked.clear();
    }
    ui::Form caller{u"frmCaller"_s};
    frmSPCData window;
};
TEST_F(ScratchTest, Issues) {
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s, .returnTo = &caller}));
    state("open");
    hand::choose(control<ui::ComboBox>("cmbProgram"), u"ONE-"_s);
    state("program");
    hand::choose(control<ui::ComboBox>("cmbFieldValues"), control<ui::ComboBox>("cmbFieldValues").list(2));
    state("lot2");
    enter({u"10"_s, u"12"_s, u"10"_s});
    state("entered");
    press("cmdAccept");
    state("accept");
    press("cmdJustify");
    for (int i = 0; i < 4; ++i) qInfo() << hand::control<ChoiceTile>(the<frmSelect>(), u"cmdSelect"_s, i).caption() << hand::control<ChoiceTile>(the<frmSelect>(), u"cmdSelect"_s, i).visible();
    choose(u"Title"_s);
    for (int i = 0; i < 4; ++i) qInfo() << hand::control<ChoiceTile>(the<frmSelect>(), u"cmdSelect"_s, i).caption() << hand::control<ChoiceTile>(the<frmSelect>(), u"cmdSelect"_s, i).visible();
    choose(u"Tool"_s);
    state("justified");
    press("cmdAccept");
    state("accept");
    qInfo().noquote() << rows(u"SELECT Id2,Value,Id_Issue,PN FROM z9spcd"_s) << rows(u"SELECT * FROM z9spca"_s);
    ASSERT_TRUE(window.ShowIt({.machine = u"IM03"_s, .returnTo = &caller}));
    press("lblProduct");
    for (int i = 0; i < 4; ++i) qInfo() << hand::control<ChoiceTile>(the<frmSelect>(), u"cmdSelect"_s, i).caption() << hand::control<ChoiceTile>(the<frmSelect>(), u"cmdSelect"_s, i).visible();
    emit hand::control<ChoiceTile>(the<frmSelect>(), u"cmdSelect"_s, 0).clicked();
    state("product");
}
