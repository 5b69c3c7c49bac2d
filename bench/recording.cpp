// From the press that records a quantity to its row in the list, against the bare statements and
// messages of the same transaction.
#include "bench/measure.h"
#include "core/db/EDB.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/people/Pers.h"
#include "data/recordChanges.h"
#include "production/frmTimeProduct.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

#include <QApplication>

using namespace Qt::StringLiterals;

// Times a press of the insert button in the window for PK01, up to the repainted window, against a
// handwritten transaction with reads, changes and a message. The window is opened once and then
// pressed again and again, so opening it is not in the time. Before that a person is loaded and
// made the current one, and message boxes are replaced so that none can hold up a round.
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
    // A real box would wait for somebody to answer. This one prints its text, so that it can be
    // seen in the output, and answers No at once.
    VarnekLan::messageBox = [](const QString &text, int) {
        std::puts(qPrintable(text));
        return int(VarnekLan::No);
    };

    frmTimeProduct window;
    window.load();
    window.ShowIt({.machine = u"PK01"_s});
    auto &quantity = *window.find<ui::TextBox>(u"txtQ"_s, 0);
    auto &insert = *window.find<TarskButton>(u"cmdInsert"_s);
    int pieces = 0; // never the same twice in a row, which is asked about
    const auto press = [&] {
        // % binds before +, so the quantities go 2, 1, 2, 1.
        quantity.setText(QString::number(1 + ++pieces % 2));
        emit insert.clicked();
        // repaint draws at once, where update would leave it to a later event, so the drawing is
        // part of the time.
        window.repaint();
    };
    // One row, its fields parted by a tab: order[0] is the Id of the order, order[1] that of its
    // z9scst row with status 2. PK01 must have such an order, as both are used below.
    const QStringList order = database
                                  .run(u"SELECT o.Id,p.Id FROM z9macs m JOIN z9sche o ON o.OrderId=m.PN JOIN "
                                       u"z9scst p ON p.Id2=o.Id AND "
                                       "p.Status=2 WHERE m.Id='PK01' LIMIT 1"_s)
                                  .trimmed()
                                  .split(u'\t');
    int number = 0;
    const auto bare = [&] {
        Tspr made;
        made.Id = u"B%1"_s.arg(++number);
        made.MachDate = u"PK0120300101000000"_s;
        // Row locks taken by FOR UPDATE last until a transaction ends, so it has to begin before
        // them.
        DbTransaction transaction;
        edb().query(u"SELECT * FROM z9prof WHERE Id2 IN ('BOX100','PK01')"_s);
        edb().query(u"SELECT * FROM z9comd WHERE Id LIKE 'BOX100-%'"_s);
        record::sendNew(made);
        edb().query(u"SELECT o.Id FROM z9sche o,z9scst p WHERE o.Id='%1' AND p.Id2=o.Id AND p.Status=2"_s.arg(
            order[0]));
        edb().query(u"SELECT * FROM z9sche WHERE Id='%1' FOR UPDATE"_s.arg(order[0]));
        record::sendUpdate(u"Sche"_s, order[0], ChangeRecord::update(u"Sche"_s).set(u"QT"_s, number));
        edb().query(u"SELECT Id,Qt FROM z9scst WHERE Id='%1' FOR UPDATE"_s.arg(order[1]));
        record::sendUpdate(u"Scst"_s, order[1], ChangeRecord::update(u"Scst"_s).set(u"QT"_s, number));
        VarnekCom::SendMessage(made.Id, u"CENTRAL"_s, u"[SR]|0|PK01|20300101000000"_s, {});
        transaction.commit();
    };
    return bench::compare("record a quantity in the window", 3.5, 51, press, bare) ? 0 : 1;
}
