/*
 * Walks through the configuration windows under several conditions and prints what the program
 * says, for a person to read, with only a few hard checks. A plant is built up from nothing to its
 * first recorded quantity, windows are opened before their data exist, references are broken on
 * purpose, a template is adapted and buttons are pressed one after the other. Messages gather in
 * told, and say prints and empties it, so a printed line belongs to the steps since the one
 * before. The tests that begin with an empty plant call empty first, which also logs on the
 * administrator.
 */
#include "config/frmConfCalc.h"
#include "config/frmConfFields.h"
#include "config/frmConfLines.h"
#include "config/frmConfMTP.h"
#include "config/frmConfMaPr.h"
#include "config/frmConfMachines.h"
#include "config/frmConfPeri.h"
#include "config/frmConfPersonnel.h"
#include "config/frmConfProducts.h"
#include "config/frmConfRoutes.h"
#include "config/frmConfRouteSteps.h"
#include "config/frmConfSPC.h"
#include "config/frmConfSPCDataSource.h"
#include "config/frmConfShifts.h"
#include "config/frmConfExcep.h"
#include "config/frmConfTeams.h"
#include "config/frmConfTimeUsages.h"
#include "config/frmConfUnitsM.h"
#include "config/frmConf.h"
#include "inspections/frmConfAutoCont.h"
#include "inspections/frmAutoCont.h"
#include "production/frmTimeProduct.h"
#include "scheduling/frmCalendarTS.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

class ZzDayTest : public ConfigurationTest {
protected:
    // Emptying told at the end is what ties messages to their step; without it the old ones would
    // be printed again.
    void say(const QString &what) {
        std::cout << "  " << what.toStdString() << ": " << told.join(u" | "_s).toStdString() << "\n";
        told.clear();
    }
    // The roles of an example person, read before that row is deleted; the Day test gives them to
    // its own operator OP1.
    QString m_roles;
    // The roles must be read first, since the persons are deleted here. Afterwards ADMIN and the
    // terminal INIT remain, besides the contents of z9lang and z9conf, and ADMIN is logged on to
    // the emptied plant.
    void empty() {
        m_roles = rows(u"SELECT Roles FROM z9pers WHERE Id='SHORVAT'"_s);
        const QStringList tables =
            rows(u"SELECT table_name FROM information_schema.tables WHERE table_schema=DATABASE() AND "
                 u"table_type='BASE "
                 "TABLE' AND table_name LIKE 'z9%' AND table_name NOT IN ('z9lang','z9conf','z9pers','z9devi')"_s)
                .split(u'\n');
        for (const QString &table : tables)
            database().run(u"DELETE FROM "_s + table);
        database().run(u"DELETE FROM z9pers WHERE Id<>'ADMIN';DELETE FROM z9devi WHERE Id<>'INIT'"_s);
        logOn(u"ADMIN"_s);
    }
    // Entries are written in the order given, then the button is pressed. Another button than
    // cmdInsert is passed for changes and for windows that have several kinds of insert.
    void fill(const ui::Form &window, const QList<std::pair<QString, QString>> &entries,
              const QString &button = u"cmdInsert"_s) {
        for (const auto &[entry, text] : entries)
            write(window, entry, text);
        press(window, button);
        say(window.name() + u" insert"_s);
    }
    // A window closes when its data are saved, so STAYS in the output marks an accept that was
    // refused or interrupted; the messages beside it tell why.
    void accept(const ui::Form &window) {
        press(window, u"cmdAccept"_s);
        say(window.name() + u" accept"_s + (window.visible() ? u" STAYS"_s : QString()));
    }
};

// Opens the windows 1 to 22 while nearly all tables are empty, to show what a user is told who
// starts at the wrong end.
TEST_F(ZzDayTest, WrongOrder) {
    empty();
    for (int i = 1; i <= 22; ++i) {
        frmConf::open(i, nullptr);
        ui::Form *open = nullptr;
        // The last visible form in the list is taken as the one just opened. This works because
        // each round hides its form again.
        for (ui::Form *form : ui::forms())
            if (form->visible())
                open = form;
        const QString name = open ? open->name() : u"none"_s;
        say(u"open %1 "_s.arg(i) + name);
        // A number may open nothing here, for instance when other data are needed first; its
        // message has been printed already.
        if (!open)
            continue;
        // Windows name their boxes differently, so only those that exist get the text. The insert
        // is then tried with little more than a code and a description.
        for (const char *entry : {"txtId", "txtDescription", "txtDesc"}) {
            if (auto *box = open->find<ui::TextBox>(QString::fromLatin1(entry)))
                box->setText(u"A"_s);
        }
        if (open->find<TarskButton>(u"cmdInsert"_s))
            press(*open, u"cmdInsert"_s);
        say(u"  insert"_s);
        open->hide();
    }
}

// The order follows the dependencies: persons and units first, then shifts, teams, machines, lines
// and products, which refer to them, and the recording last. A step that fails shows up again in
// later ones that need its code.
TEST_F(ZzDayTest, Day) {
    empty();
    const QString id = u"txtId"_s, description = u"txtDescription"_s;
    auto &persons = the<frmConfPersonnel>();
    persons.ShowIt();
    fill(persons, {{id, u"OP1"_s}, {u"txtName"_s, u"Olga"_s}, {u"txtLastName"_s, u"P"_s}});
    accept(persons);
    auto &units = the<frmConfUnitsM>();
    units.ShowIt();
    fill(units, {{id, u"pcs"_s}});
    accept(units);
    auto &shifts = the<frmConfShifts>();
    shifts.ShowIt();
    fill(shifts, {{id, u"D"_s}, {description, u"Day"_s}, {u"txtTimeStart"_s, u"6:00"_s}, {u"txtTimeEnd"_s, u"6:00"_s}, {u"cmbResponsible"_s, u"1"_s}});
    // The exceptions belong to the chosen shift, so its row is chosen before they are opened.
    chooseRow(shifts, u"mshShifts"_s, 1);
    press(shifts, u"cmdExceptions"_s);
    auto &excep = the<frmConfExcep>();
    say(u"exceptions open %1"_s.arg(excep.visible()));
    // Day 25 and month 12 are given and the year is left empty.
    fill(excep, {{u"txtDD"_s, u"25"_s}, {u"txtMM"_s, u"12"_s}, {u"txtYYYY"_s, u""_s}});
    // The exceptions are accepted before the shifts from which they were opened.
    accept(excep);
    accept(shifts);
    auto &teams = the<frmConfTeams>();
    teams.ShowIt();
    fill(teams, {{id, u"A"_s}, {description, u"All"_s}, {u"cmbResponsible"_s, u"1"_s}, {u"cmbShift"_s, u"1"_s}});
    accept(teams);
    auto &calc = the<frmConfCalc>();
    calc.ShowIt();
    fill(calc, {{id, u"PIECES"_s}, {u"txtVars"_s, u"n"_s}, {u"txtUnits"_s, u"pcs"_s}, {u"txtAlg"_s, u"\"n\""_s}});
    accept(calc);
    auto &usages = the<frmConfTimeUsages>();
    usages.ShowIt();
    // Nothing is typed: accepting the window as it opens gives the plant the states that the
    // program itself uses.
    press(usages, u"cmdAccept"_s);
    say(u"time usages"_s);
    auto &machines = the<frmConfMachines>();
    machines.ShowIt();
    fill(machines, {{id, u"m1"_s}, {description, u"First machine"_s}, {u"txtResps"_s, u"op1"_s}});
    // The second machine names m1 as its neighbour although m1 is only inserted and not yet
    // accepted. Codes are typed in small letters and lists with a space after the comma; the query
    // below prints what is stored of them.
    fill(machines, {{id, u"m2"_s}, {description, u"Second machine"_s}, {u"txtMachNext"_s, u"m1"_s}, {u"txtResps"_s, u"OP1, admin"_s}});
    accept(machines);
    std::cout << rows(u"SELECT Id,Resps,MachNext FROM z9mach"_s).toStdString() << "\n";
    auto &lines = the<frmConfLines>();
    lines.ShowIt();
    fill(lines, {{id, u"HALL"_s}, {description, u"Hall"_s}, {u"txtMachines"_s, u"m1, M2"_s}});
    accept(lines);
    auto &products = the<frmConfProducts>();
    products.ShowIt();
    fill(products, {{id, u"p1"_s}, {description, u"First product"_s}, {u"cmbProdType"_s, u"0"_s}});
    chooseRow(products, u"mshProducts"_s, 1);
    press(products, u"cmdFields"_s);
    // The same window serves the fields of products here and those of inspection tasks further
    // down, so this reference is used for both.
    auto &fields = the<frmConfFields>();
    say(u"fields open %1"_s.arg(fields.visible()));
    fill(fields, {{u"txtVar"_s, u"LOT"_s}, {u"txtDesc"_s, u"Lot"_s}, {u"cmbFType"_s, u"4"_s}, {u"cmbMandat"_s, u"1"_s}, {u"cmbIO"_s, u"2"_s}});
    fill(fields, {{u"txtVar"_s, u"MASS"_s}, {u"txtDesc"_s, u"Mass"_s}, {u"cmbFType"_s, u"0"_s}, {u"cmbMandat"_s, u"1"_s}, {u"cmbIO"_s, u"6"_s}});
    accept(fields);
    accept(products);
    auto &standards = the<frmConfMTP>();
    standards.ShowIt();
    // Selects a list entry by its code and reports a code that the list does not offer.
    const auto choose = [&](const ui::Form &window, const QString &list, const QString &code) {
        auto &box = hand::control<ui::ComboBox>(window, list);
        EXPECT_TRUE(VarnekUti::SelectCodeItem(code, &box, false)) << code.toStdString();
    };
    choose(standards, u"cmbMachine"_s, u"M1"_s);
    for (const QString &usage : {u"PRO"_s, u"STOP"_s}) {
        auto &box = hand::control<ui::ComboBox>(standards, u"cmbTimeUsage"_s);
        // A state that is not offered does not end the test: the codes in the list are printed
        // instead and the next one is tried.
        if (!VarnekUti::SelectCodeItem(usage, &box, false)) {
            QStringList all; for (int i=0;i<box.listCount();++i) all << box.list(i);
            std::cout << "usages " << all.join(u';').toStdString() << "\n";
            continue;
        }
        press(standards, u"cmdTimeIns"_s);
        say(u"standard usage"_s);
        // Only PRO gets a standard for the product.
        if (usage == u"PRO") {
            write(standards, u"txtProductId"_s, u"P1"_s);
            standards.txtProductId_LostFocus();
            press(standards, u"cmdProdIns"_s);
            say(u"standard product"_s);
        }
    }
    press(standards, u"cmdClose"_s);
    say(u"close"_s);
    auto &periods = the<frmConfPeri>();
    periods.ShowIt();
    fill(periods, {{id, u"DAY"_s}, {u"txtMin"_s, u"1440"_s}});
    accept(periods);
    auto &routes = the<frmConfRoutes>();
    routes.ShowIt();
    write(routes, u"txtId_Prod"_s, u"p1"_s);
    // Tells the window that p1 was taken as the product of the route, which writing the text alone
    // does not say.
    routes.entryTaken(ProductOfRoute, u"p1"_s);
    fill(routes, {{description, u"Way"_s}});
    // cmdRoute is pressed once as the insert has left the window and once more with row 0 chosen;
    // whether the steps are open is printed after the second press.
    press(routes, u"cmdRoute"_s);
    chooseRow(routes, u"grdRoutes"_s, 0);
    press(routes, u"cmdRoute"_s);
    auto &steps = the<frmConfRouteSteps>();
    say(u"steps open %1"_s.arg(steps.visible()));
    fill(steps, {{u"txtStep"_s, u"1"_s}, {u"cmbMach"_s, u"1"_s}});
    accept(steps);
    press(routes, u"cmdCancel"_s);
    say(u"routes closed %1"_s.arg(!routes.visible()));

    auto &sources = the<frmConfSPCDataSource>();
    sources.ShowIt(nullptr);
    fill(sources, {{id, u"CAL"_s}, {description, u"Calliper"_s}, {u"cmbUnit"_s, u"0"_s}});
    accept(sources);
    auto &spc = the<frmConfSPC>();
    spc.ShowIt();
    hand::control<ui::TextBox>(spc, u"txtProductId"_s).setText(u"p1"_s);
    spc.txtProductId_LostFocus();
    // The levels are filled from the outside in: the product, then the program DIM, then the
    // machine, then the measure LEN. Program and measure have insert buttons of their own.
    fill(spc, {{u"txtProgramId"_s, u"DIM"_s}, {u"txtDescProgram"_s, u"Sizes"_s}}, u"cmdProgIns"_s);
    choose(spc, u"cmbMachine"_s, u"M1"_s);
    // The data source is taken by its position 0, so CAL must have been accepted before this
    // window is shown.
    fill(spc, {{u"txtMeasureId"_s, u"LEN"_s}, {u"txtDescMeasure"_s, u"Length"_s}, {u"txtSizeSb"_s, u"1"_s}, {u"cmbDataSource"_s, u"0"_s}, {u"txtSinceDate"_s, u"01/01/2026"_s}, {u"txtSinceTime"_s, u"8:00:00"_s}}, u"cmdMeasIns"_s);
    std::cout << "meas " << rows(u"SELECT Id,Id_Mach FROM z9meas"_s).toStdString() << "\n";
    press(spc, u"cmdClose"_s);

    auto &tasks = the<frmConfAutoCont>();
    tasks.ShowIt();
    say(u"tasks"_s);
    // The task is tied to M1 before it is inserted. The stored inspection further down combines
    // both codes as M1-CHK.
    tick(tasks, u"cmdMach"_s, {u"M1"_s});
    fill(tasks, {{id, u"CHK"_s}, {u"txtDesc"_s, u"Check"_s}, {u"txtEvM"_s, u"60"_s}, {u"txtScheDate"_s, u"01/01/2026"_s}, {u"txtScheTime"_s, u"6:00"_s}});
    chooseRow(tasks, u"mshAuto"_s, 1);
    press(tasks, u"cmdFields"_s);
    say(u"task fields open %1"_s.arg(fields.visible()));
    fill(fields, {{u"txtVar"_s, u"GAP"_s}, {u"txtDesc"_s, u"Gap"_s}, {u"cmbFType"_s, u"0"_s}, {u"cmbMandat"_s, u"1"_s}});
    accept(fields);
    accept(tasks);
    std::cout << "caut " << rows(u"SELECT Id,Active FROM z9caut"_s).toStdString() << " " << rows(u"SELECT Id2,Var FROM z9cauf"_s).toStdString() << "\n";

    // OP1 is linked to the machine and the line and receives the saved roles before logging on, so
    // the recording below runs with the rights of an operator and not of the administrator.
    database().run(u"INSERT INTO z9pema VALUES ('OP1','M1');INSERT INTO z9peli VALUES ('OP1','HALL',0)"_s);
    database().run(u"UPDATE z9pers SET Roles=%1 WHERE Id='OP1'"_s.arg(m_roles));
    logOn(u"OP1"_s);
    const QString since = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -600);
    // The running state is written by hand. The record and the machine's current state share one
    // stamp, and MachDate is M1 followed by it.
    database().run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU,Created) VALUES ('S','M1%1','PRO','%1');"
                   "UPDATE z9macs SET Id_TU='PRO',Id_TUSince='%1' WHERE Id='M1'"_s.arg(since));
    for (const char *table : {"mach"})
        std::cout << table << ":\n" << rows(u"SELECT * FROM z9"_s + QLatin1StringView(table)).toStdString() << "\n";
    auto &recording = the<frmTimeProduct>();
    const bool isOpen = recording.ShowIt({.machine = u"M1"_s});
    say(u"recording %1"_s.arg(isOpen));
    write(recording, u"txtProductId"_s, u"P1"_s);
    emit hand::control<ui::TextBox>(recording, u"txtProductId"_s).lostFocus();
    // The replies must be ready before the press because the questions come while it runs. What
    // was asked is printed afterwards, so replies can be matched with questions when a value lands
    // in the wrong field.
    willType({u"5"_s, u"L-1"_s, u"0.0004"_s, u"1"_s, u"1"_s});
    press(recording, u"cmdIns1Prod"_s);
    watch.stop();
    std::cout << "asked " << asked.join(u" / "_s).toStdString() << "\n";
    say(u"record"_s);
    std::cout << rows(u"SELECT Id_Prod,QT FROM z9tspr"_s).toStdString() << "\n" << rows(u"SELECT Id_Field,Val FROM z9prfi"_s).toStdString() << "\n";
    // Id_Task joins the machine and the task with a hyphen, so it must match the codes M1 and CHK
    // entered above.
    database().run(u"INSERT INTO z9ctrl (Id,MachDate,Id_Task,Status) VALUES ('C1',CONCAT('M1','%1'),'M1-CHK',0)"_s.arg(VarnekUtiCommon::GetNowStamp()));
    // A window of its own, not the shared one, so it has to be loaded by hand before it is shown.
    frmAutoCont inspections;
    inspections.load();
    const bool opens = inspections.ShowIt({.machine = u"M1"_s});
    say(u"inspections %1"_s.arg(opens));
}

// Shows how windows behave when stored data point to things that no longer exist, as may happen in
// a plant that has been in use for long.
TEST_F(ZzDayTest, OldPlant) {
    // GHOST is no code of the example plant. In lists it stands beside a second code, and in
    // z9tepe and z9lima it is added to the members already there instead of replacing them.
    database().run(u"UPDATE z9mach SET Id_Calc='GHOST',Id_Unit='GHOST',Id_StTU='GHOST',MachNext='GHOST, G2',Resps='GHOST, ERICCI';"
        "UPDATE z9shif SET Id_Resp='GHOST';UPDATE z9team SET Id_Resp='GHOST',Id_Shift='GHOST';INSERT INTO z9tepe SELECT Id,'GHOST' FROM z9team;"
        "INSERT INTO z9lima (Id_Line,Id_Mach) SELECT DISTINCT Id_Line,'GHOST' FROM z9lima;UPDATE z9rout SET Id_Prod='GHOST';"
        "UPDATE z9rous SET Id_Mach='GHOST, X';UPDATE z9prof SET Id_Comb='GHOST',Id_Calc='GHOST';UPDATE z9peri SET Id_Shift='GHOST'"_s);
    // Changes a single entry in one row and tries to save it. If the window refuses and stays
    // open, it is cancelled so that the next one starts without it, and the messages of cancelling
    // are printed apart.
    const auto change = [&](ui::Form &window, const QString &grid, int row, const QString &entry, const QString &text) {
        chooseRow(window, grid, row);
        write(window, entry, text);
        press(window, u"cmdModify"_s);
        say(window.name() + u" modify "_s + entry);
        accept(window);
        if (window.visible()) press(window, u"cmdCancel"_s);
        say(u""_s);
    };
    const QString description = u"txtDescription"_s, id = u"txtId"_s;
    // The first pass changes a description, which leaves the broken references as they are. The
    // second changes the code itself to ZZ, which other tables have to follow.
    for (const auto &[entry, text] : {std::pair(description, u"Other"_s), {id, u"ZZ"_s}}) {
        the<frmConfMachines>().ShowIt();
        change(the<frmConfMachines>(), u"mshMachines"_s, 1, entry, text);
        the<frmConfShifts>().ShowIt();
        change(the<frmConfShifts>(), u"mshShifts"_s, 1, entry, text);
        the<frmConfTeams>().ShowIt();
        change(the<frmConfTeams>(), u"grdTeams"_s, 0, entry, text);
        the<frmConfLines>().ShowIt();
        change(the<frmConfLines>(), u"mshLines"_s, 2, entry, text);
        the<frmConfPeri>().ShowIt();
        // Periods are not changed by description here: the first pass sets their minutes to 77,
        // the second their code to ZZ like the others.
        change(the<frmConfPeri>(), u"grdPeriods"_s, 0, entry == id ? id : u"txtMin"_s, entry == id ? text : u"77"_s);
        // Routes and product fields take part only in the pass that changes descriptions.
        if (entry == description) {
            the<frmConfRoutes>().ShowIt();
            change(the<frmConfRoutes>(), u"grdRoutes"_s, 0, entry, text);
            the<frmConfFields>().ShowIt(nullptr, frmConfFields::Product, {u"HOUS100"_s});
            change(the<frmConfFields>(), u"mshFields"_s, 1, u"txtDesc"_s, text);
        }
    }
}

#include <QFile>
TEST_F(ZzDayTest, Template) {
    empty();
    QFile file(u"/tmp/team/rev-d-tpl/MANUAL MONITORING 1 PROCESS.sql"_s);
    // The template is read from the disk and not from the project, so the test ends here where the
    // file is missing.
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    QString sql = QString::fromUtf8(file.readAll());
    // Whatever stands before the first row of states is dropped, so only the part from there on is
    // run.
    sql = sql.mid(sql.indexOf(u"INSERT INTO z9tius"_s));
    // z9devi still holds the terminal INIT after empty, and a plain INSERT with the same key would
    // fail.
    sql.replace(u"INSERT INTO z9devi"_s, u"REPLACE INTO z9devi"_s);
    database().run(sql);
    // Links the administrator to the line and the machine of the template before logging on.
    database().run(u"INSERT INTO z9peli VALUES ('ADMIN','PLANT',0);INSERT INTO z9pema VALUES ('ADMIN','0001')"_s);
    logOn(u"ADMIN"_s);
    const QString id = u"txtId"_s, description = u"txtDescription"_s;
    auto &shifts = the<frmConfShifts>();
    shifts.ShowIt();
    chooseRow(shifts, u"mshShifts"_s, 1);
    // The same change is tried twice, first with the start time alone and then with someone
    // responsible as well, so both outcomes can be compared in the output.
    fill(shifts, {{u"txtTimeStart"_s, u"6:30"_s}}, u"cmdModify"_s);
    fill(shifts, {{u"txtTimeStart"_s, u"6:30"_s}, {u"cmbResponsible"_s, u"0"_s}}, u"cmdModify"_s);
    accept(shifts);
    auto &machines = the<frmConfMachines>();
    machines.ShowIt();
    chooseRow(machines, u"mshMachines"_s, 1);
    fill(machines, {{id, u"press"_s}, {description, u"Press"_s}}, u"cmdModify"_s);
    // Printed before the accept, so it shows what the signals refer to while the new code is only
    // prepared.
    std::cout << rows(u"SELECT Id_Mach FROM z9moni"_s).toStdString() << "\n";
    chooseRow(machines, u"mshMachines"_s, 1);
    fill(machines, {{id, u"mill"_s}, {description, u"Mill"_s}});
    accept(machines);
    // Cancelled if the accept did not go through. The insert of mill is then tried again on its
    // own, without the change of code before it.
    if (machines.visible()) press(machines, u"cmdCancel"_s);
    say(u""_s);
    machines.ShowIt();
    chooseRow(machines, u"mshMachines"_s, 1);
    fill(machines, {{id, u"mill"_s}, {description, u"Mill"_s}});
    accept(machines);
    // The calculation and the cycle time were not typed for mill, so this shows what it took over
    // from the chosen row.
    std::cout << rows(u"SELECT Id,`Desc`,Id_Calc,CycleT FROM z9mach"_s).toStdString() << "\n";
    auto &lines = the<frmConfLines>();
    lines.ShowIt();
    chooseRow(lines, u"mshLines"_s, 1);
    auto &members = hand::control<ui::TextBox>(lines, u"txtMachines"_s);
    // The members are read from the box after the row was chosen and before anything is written,
    // so mill is added to those of the template and does not replace them.
    fill(lines, {{id, u"hall1"_s}, {u"txtMachines"_s, members.text() + u",mill"_s}}, u"cmdModify"_s);
    accept(lines);
    std::cout << rows(u"SELECT l.Id,Alg,Id_Mach FROM z9line l JOIN z9lima m ON m.Id_Line=l.Id"_s).toStdString() << "\n" << rows(u"SELECT * FROM z9peli"_s).toStdString() << "\n";
    auto &products = the<frmConfProducts>();
    products.ShowIt();
    std::cout << column(products, u"mshProducts"_s, 0, 1).toStdString() << "\n";
    chooseId(products, u"mshProducts"_s, u"PRODUCT"_s);
    fill(products, {{id, u"bolt"_s}, {description, u"Bolt"_s}}, u"cmdModify"_s);
    chooseId(products, u"mshProducts"_s, u"PRODUCT"_s);
    fill(products, {{id, u"bolt"_s}, {description, u"Bolt"_s}});
    accept(products);
    auto &persons = the<frmConfPersonnel>();
    persons.ShowIt();
    fill(persons, {{id, u"OP1"_s}, {u"txtName"_s, u"Olga"_s}, {u"txtLastName"_s, u"P"_s}});
    accept(persons);
    std::cout << rows(u"SELECT * FROM z9pema"_s).toStdString() << "\n";
    auto &standards = the<frmConfMTP>();
    standards.ShowIt();
    auto &machine = hand::control<ui::ComboBox>(standards, u"cmbMachine"_s);
    VarnekUti::SelectCodeItem(u"MILL"_s, &machine, false);
    // Selecting the entry is followed by the click that a user would cause, so that the window can
    // react to the machine before a state is chosen.
    emit machine.clicked();
    auto &usage = hand::control<ui::ComboBox>(standards, u"cmbTimeUsage"_s);
    VarnekUti::SelectCodeItem(u"PRO"_s, &usage, false);
    // The answer is given before the press that asks, and again before the next one.
    answers = {VarnekLan::No};
    press(standards, u"cmdTimeIns"_s);
    say(u"standard usage"_s);
    write(standards, u"txtProductId"_s, u"BOLT"_s);
    standards.txtProductId_LostFocus();
    answers = {VarnekLan::No};
    press(standards, u"cmdProdIns"_s);
    say(u"standard product"_s);
    std::cout << rows(u"SELECT * FROM z9mtp2"_s).toStdString() << "\n";
    press(standards, u"cmdClose"_s);
    auto &calendar = the<frmCalendarTS>();
    // The calendar is opened for the new machine on the renamed line, so both codes must have been
    // saved by the steps above.
    calendar.ShowIt({.machine = u"MILL"_s}, u"HALL1"_s);
    say(u"calendar %1"_s.arg(calendar.visible()));
}

#include "platform/regional.h"
// Prints numbers at the edges of what a double can hold, with and without grouping. The first
// column has 17 significant digits, enough to tell any two doubles apart, so it shows the value
// that was really formatted.
TEST_F(ZzDayTest, Fixed) {
    // Some values become others before they are formatted: 0.99999999999999999 is exactly 1, and
    // 0.1+0.2 is a little more than 0.3. With two decimals 999.9995 rounds up to 1000.00 and so
    // gains a thousands separator, and -0.0004 rounds to zero, which shows what happens to its
    // sign.
    for (const double value : {12345678901234567.0, 123456789012345678.0, 1234567890123456.0, 123456789012345.6, 99999999999999.99, -12.3, -0.0004, 0.0004, 1e-7, -1e-7, 1.5e-7, 999.9995, 0.1+0.2, 1e15, 1e22, 0.99999999999999999, 9.9999999999999995, 4.35, 100.0, 1000.0, 0.001})
        for (const int decimals : {0, 2, 4, 7, 15})
            std::cout << QString::number(value, 'g', 17).toStdString() << " " << decimals << ": " << localform::fixedText(value, decimals).toStdString() << "  " << localform::fixedText(value, decimals, localform::Grouping::Thousands).toStdString() << "\n";
}

// Presses the buttons of the windows 1 to 22 one at a time, first in an empty plant and then in
// the example plant. The data are not restored between presses, so a button may meet what earlier
// ones have left.
TEST_F(ZzDayTest, PressAll) {
    for (const bool isEmpty : {true, false}) {
        if (isEmpty) empty();
        else { database().clear(); database().fillWithExamplePlant(); logOn(u"ADMIN"_s); }
        for (int i = 1; i <= 22; ++i) {
            // The round is also the index of the button. The window is opened anew each time,
            // because the press before may have closed or changed it. With 40 rounds, buttons
            // beyond the fortieth would not be reached.
            for (int round = 0; round < 40; ++round) {
                told.clear();
                answers.clear();
                frmConf::open(i, nullptr);
                ui::Form *open = nullptr;
                for (ui::Form *form : ui::forms())
                    if (form->visible())
                        open = form;
                if (!open) break;
                QList<TarskButton *> buttons;
                for (ui::Control *control : open->controls())
                    if (auto *button = dynamic_cast<TarskButton *>(control))
                        buttons << button;
                // All buttons are done. The form is hidden here because leaving the loop skips the
                // hiding at its end.
                if (round >= buttons.size()) { open->hide(); break; }
                if (!isEmpty) {
                    for (const char *box : {"cmbMachine"})
                        if (auto *list = open->find<ui::ComboBox>(QString::fromLatin1(box))) { list->setListIndex(1); emit list->clicked(); }
                    if (auto *product = open->find<ui::TextBox>(u"txtProductId"_s); product && i == 21) { product->setText(u"HOUS100"_s); emit product->lostFocus(); }
                    // Grids with more than one row get row 1 chosen, so that buttons which need a
                    // chosen row have one. Those whose names begin with grt are left alone.
                    for (ui::Control *control : open->controls())
                        if (auto *grid = dynamic_cast<ui::GridBase *>(control); grid && grid->rows() > 1 && !grid->name().startsWith(u"grt"_s)) {
                            grid->setRow(1);
                            emit grid->clicked();
                        }
                }
                TarskButton *button = buttons[round];
                // Buttons that a user could not press are passed over, and so are cmdClose and
                // cmdSel.
                if (button->enabled() && button->visible() && button->name() != u"cmdClose" && button->name() != u"cmdSel") {
                    willType({});
                    asked.clear();
                    const QString title = QString::number(i) + u' ' + open->name() + u' ' + button->name();
                    // Written out before the click, so that the last title in the output names the
                    // button if the program stops or hangs in it.
                    std::cout << title.toStdString() << std::flush;
                    emit button->clicked();
                    QStringList now;
                    for (ui::Form *form : ui::forms()) if (form->visible()) now << form->name();
                    std::cout << " -> " << now.join(u',').toStdString() << " :: " << told.join(u" | "_s).toStdString() << "\n";
                }
                // A click may have opened further windows; all of them are hidden, as the next
                // round would otherwise mistake one for the window it opens.
                for (ui::Form *form : ui::forms()) if (form->visible()) form->hide();
            }
        }
    }
}
