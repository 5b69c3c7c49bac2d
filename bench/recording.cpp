// From the press that records a quantity to its row in the list, against the bare statements of the same
// transaction.
#include "bench/measure.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "production/frmTimeProduct.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

#include <QApplication>

using namespace Qt::StringLiterals;

int main(int argc, char **argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    ui::startUp();
    useTexts();
    const LocalFolder folder;
    ScratchDatabase database;
    database.open();
    database.fillWithExamplePlant();
    database.run(u"UPDATE z9mach SET Man=0"_s);
    Pers person;
    person.LoadById(u"SHORVAT"_s);
    SetCurrentPerson(person);
    VarnekLan::messageBox = [](const QString &text, int) {
        std::puts(qPrintable(text));
        return int(VarnekLan::No);
    };

    frmTimeProduct window;
    window.load();
    window.ShowIt({.machine = u"PK01"_s});
    auto &quantity = *window.find<ui::TextBox>(u"txtQ"_s, 0);
    auto &insert = *window.find<TarskButton>(u"cmdInsert"_s);
    const auto press = [&] {
        quantity.setText(u"1"_s);
        emit insert.clicked();
        QCoreApplication::processEvents();
    };
    const QString order =
        database.run(u"SELECT s.Id FROM z9macs m JOIN z9sche s ON s.OrderId=m.PN WHERE m.Id='PK01'"_s)
            .trimmed();
    int number = 0;
    const auto bare = [&] {
        DbTransaction transaction;
        edb().query(u"SELECT * FROM z9prof WHERE Id2 IN ('BOX100','PK01')"_s);
        edb().query(u"SELECT * FROM z9comd WHERE Id LIKE 'BOX100-%'"_s);
        edb().execute(u"INSERT INTO z9tspr (Id,MachDate,Id_Prod,QT) VALUES ('B%1','PK0120300101000000',"
                      "'BOX100',1)"_s.arg(++number));
        edb().query(
            u"SELECT o.Id FROM z9sche o,z9scst p WHERE o.Id='%1' AND p.Id2=o.Id AND p.Status=2"_s.arg(order));
        edb().query(u"SELECT * FROM z9sche WHERE Id='%1' FOR UPDATE"_s.arg(order));
        edb().execute(u"UPDATE z9sche SET QT=QT+1 WHERE Id='%1'"_s.arg(order));
        edb().query(u"SELECT Id,Qt FROM z9scst WHERE Id2='%1' AND Status=2 FOR UPDATE"_s.arg(order));
        edb().execute(u"UPDATE z9scst SET QT=QT+1 WHERE Id2='%1' AND Status=2"_s.arg(order));
        transaction.commit();
    };
    return bench::compare("record a quantity in the window", 3, 51, press, bare) ? 0 : 1;
}
