// A plan that goes out as a file comes back the same, however often.
#include "platform/regional.h"
#include "scheduling/frmSchedule.h"
#include "scheduling/scheduleCsv.h"
#include "tests/scheduling/PlannerTest.h"
#include "tests/support/ui/Hand.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

class OrderFilesTest : public PlannerTest {
protected:
    OrderFilesTest() {
        database().run(
            u"INSERT INTO z9prod (Id,Desc_en,Recurring) VALUES ('RØR/高','5\" pipe',1);"
            "INSERT INTO z9line (Id,`Desc`) VALUES ('Hall #2','West; \"new\"');"
            "INSERT INTO z9tius (Id,Desc_en,TUType) VALUES ('PRO','Production',1);"
            "INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,CycleT,CycleQ,SetupTime,DueDate,Status,"
            "Comment,Ref,URL,Id_TU,WBS,Id_Line,Recurring,DueDateCalc,EstiMethod,Id_Author,Created) VALUES "
            "('a','M120300105080000','WO-7-10','P1',60,0.0004,1,90,'20300106000000',0,'Ø; \"x\"','R "
            "1','','PRO'"
            ",'1','L1',0,0,0,'ANA','20300101080000'),"
            "('b','M1020300105090000','WO-7-10','P1',40.5,7.25,3,0,'20300106073015',1,'part','','','','','L1'"
            ",0,0"
            ",1,'ANA','20300101080000'),"
            "('c','M120300106080000','WO-7-20','PCT',0.125,10,0.004,0,'20300107000000',0,'','',"
            "'a=https://x/?b=1','-','','Hall #2',0,0,1,'ANA','20300101080000'),"
            "('d','20300107000000','GROß''高-10','RØR/"
            "高',1000000,1,1,100000,'20300109000000',0,'=1+1','','','',"
            "'','L1',1,0,0,'ANA','20300101080000');"
            "INSERT INTO z9scsc (Id_Sche,Id_Pred,Type) VALUES ('b','a',3),('c','a',1),('c','b',0)"_s);
        form.load();
        form.ShowIt({});
    }
    ~OrderFilesTest() override { localform::setDecimalSymbol({}); }
    void press(const QString &name) { emit hand::control<TarskButton>(form, name).clicked(); }
    void exportPlan() const {
        QStringList rows;
        for (const sche::Row &row : form.findChild<OrderList *>()->rows())
            rows << row.text(sche::All);
        EXPECT_TRUE(modGUI_Uti::WriteLinesToFile(path, modGUI_Uti::ScheduleRowsToCsv(rows)));
    }
    static QString plan() {
        return database().run(
                   u"SELECT "
                   u"OrderId,MachDate,Id_Prod,Target,CycleT,CycleQ,SetupTime,DueDate,Comment,Ref,URL,Id_TU,"
                   "WBS,Id_Line,Recurring,EstiMethod FROM z9sche ORDER BY OrderId,Target;"_s) +
               database().run(u"SELECT s.Comment,s.OrderId,p.OrderId,p.Target,l.Type FROM z9scsc l JOIN "
                              u"z9sche s ON s.Id=l.Id_Sche JOIN "
                              "z9sche p ON p.Id=l.Id_Pred ORDER BY 2,1,4"_s);
    }

    ShownMessages messages;
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"plan.csv"_s);
    frmSchedule form;
};

TEST_F(OrderFilesTest, APlanComesBackAsItWentOut) {
    const QString before = plan();
    for (const QString &symbol : {u"."_s, u","_s}) {
        localform::setDecimalSymbol(symbol);
        press(u"cmdSearch"_s);
        exportPlan();
        messages.answers = {VarnekLan::No, VarnekLan::No};
        form.ImportCsvFile(path);
        form.ImportCsvFile(path); // nobody has written the first one yet
        press(u"cmdApply"_s);
        EXPECT_EQ(plan(), before) << messages.texts.join(u'|').toStdString();
    }
}

} // namespace
