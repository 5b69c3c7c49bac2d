// The first hour of a plant: what is still missing, and the ways to it and back.
#include "config/frmConfCalc.h"
#include "config/frmConfLines.h"
#include "config/frmConfMTP.h"
#include "config/frmConfMachines.h"
#include "config/frmConfPeri.h"
#include "config/frmConfProducts.h"
#include "config/frmConfShifts.h"
#include "config/frmConfTeams.h"
#include "config/frmConfTimeUsages.h"
#include "config/frmConfUnitsM.h"
#include "config/frmConfWizard.h"
#include "config/modConfWizard.h"
#include "core/localstore/VarnecPDB.h"
#include "production/frmTimeProduct.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

namespace {

class WizardTest : public ConfigurationTest {
protected:
    // The mark kept in the local store, "1" once the wizard need not appear at login any more.
    static QString skip() { return VarnecPDB::PdbGetValue(u"Opti"_s, u"SkipConfWizard"_s); }
    // The caption of a step is its name, a colon and its state. Only what follows the first ": "
    // is returned, so the name does not matter to the comparison.
    static QString state(int step) {
        return hand::control<TarskButton>(the<frmConfWizard>(), u"lblCheckConf"_s, step)
            .caption()
            .section(u": "_s, 1);
    }
};

} // namespace

TEST_F(WizardTest, IsNeededUntilAnAdministratorFindsAllThere) {
    database().run(u"DELETE FROM z9mtp1"_s); // machines may have every state then
    for (const char *table :
         {"devi", "shif", "team", "unit", "calc", "mach", "line", "prod", "tius", "mtp2", "peri"}) {
        const QString name = u"z9"_s + QLatin1StringView(table);
        // The table is set aside and replaced by an empty one with the same columns, then put back
        // below. Only one kind of data is missing at a time, so the failing check names the table
        // that was overlooked.
        database().run(u"RENAME TABLE %1 TO kept;CREATE TABLE %1 LIKE kept"_s.arg(name));
        EXPECT_TRUE(modConfWizard::ConfigurationIncomplete()) << table;
        database().run(u"DROP TABLE %1;RENAME TABLE kept TO %1"_s.arg(name));
    }
    database().run(u"DELETE FROM z9curr;DELETE FROM z9coty;DELETE FROM z9comi"_s);
    EXPECT_FALSE(modConfWizard::ConfigurationIncomplete()) << "a plant works without costs";
    // For TWEBER the question is not settled: the wizard does not appear, but the mark stays at 0
    // so that an administrator is still checked later.
    logOn(u"TWEBER"_s);
    EXPECT_FALSE(modConfWizard::WizardNeededAtLogin());
    EXPECT_EQ(skip(), u"0"_s);
    // The complete plant is found by an administrator now, which sets the mark to 1. This has to
    // happen before z9peri is emptied, as the last check relies on the mark alone.
    logOn(u"ADMIN"_s);
    EXPECT_FALSE(modConfWizard::WizardNeededAtLogin());
    EXPECT_EQ(skip(), u"1"_s);
    database().run(u"DELETE FROM z9peri"_s);
    EXPECT_FALSE(modConfWizard::WizardNeededAtLogin()) << "nobody is asked again";
}

TEST_F(WizardTest, ComesBackWithFreshStates) {
    constexpr int persons = 4, periods = 14;
    // One person is left and no period, which gives two different states to compare: "only one"
    // and "not yet".
    database().run(u"DELETE FROM z9peri;DELETE FROM z9pers WHERE Id<>'ADMIN'"_s);
    auto &wizard = the<frmConfWizard>();
    wizard.ShowIt(nullptr);
    EXPECT_EQ(state(persons), VarnekLan::TranslateText(u"ConfiguredOnly1"_s));
    EXPECT_EQ(state(periods), VarnekLan::TranslateText(u"ConfiguredNot"_s));
    // Pressing a step opens its window and hides the wizard; cmdAccept there must bring the wizard
    // back with the state worked out again.
    press(wizard, u"lblCheckConf"_s, periods);
    auto &screen = the<frmConfPeri>();
    ASSERT_TRUE(screen.visible());
    EXPECT_FALSE(wizard.visible());
    write(screen, u"txtId"_s, u"DAY"_s);
    write(screen, u"txtMin"_s, u"1440"_s);
    press(screen, u"cmdInsert"_s);
    press(screen, u"cmdAccept"_s);
    EXPECT_TRUE(wizard.visible());
    EXPECT_EQ(state(periods), VarnekLan::TranslateText(u"Configured"_s));
    // The tick takes effect in the local store when the wizard is left with cmdExit.
    hand::control<ui::CheckBox>(wizard, u"chkDontShowMore"_s).setValue(ui::CheckTicked);
    press(wizard, u"cmdExit"_s);
    EXPECT_FALSE(wizard.visible());
    EXPECT_EQ(skip(), u"1"_s);
}

// One administrator, one terminal, and nothing else.
TEST_F(WizardTest, LeadsAnEmptyPlantToItsFirstQuantity) {
    // Table names come one per line. Views are left out, and so are four tables that keep their
    // rows; two of these, z9pers and z9devi, are cut down to one row further on.
    const QStringList tables =
        rows(u"SELECT table_name FROM information_schema.tables WHERE table_schema=DATABASE() AND "
             u"table_type='BASE "
             "TABLE' AND table_name LIKE 'z9%' AND table_name NOT IN ('z9lang','z9conf','z9pers','z9devi')"_s)
            .split(u'\n');
    for (const QString &table : tables)
        database().run(u"DELETE FROM "_s + table);
    database().run(u"DELETE FROM z9pers WHERE Id<>'ADMIN';DELETE FROM z9devi WHERE Id<>'INIT'"_s);
    logOn(u"ADMIN"_s);
    auto &wizard = the<frmConfWizard>();
    wizard.ShowIt(nullptr);
    // Clears the messages first, so that what is compared afterwards belongs to this step alone.
    const auto open = [&](int step) {
        told.clear();
        press(wizard, u"lblCheckConf"_s, step);
        EXPECT_FALSE(wizard.visible()) << step;
    };
    // One whole step: open it from the wizard, fill the entries, insert without any message,
    // accept, and be back in the wizard.
    const auto fill = [&](int step, const ui::Form &window,
                          const QList<std::pair<QString, QString>> &entries) {
        open(step);
        for (const auto &[entry, text] : entries)
            write(window, entry, text);
        press(window, u"cmdInsert"_s);
        EXPECT_EQ(told, QStringList()) << window.name().toStdString();
        press(window, u"cmdAccept"_s);
        EXPECT_TRUE(wizard.visible()) << window.name().toStdString() << lastTold().toStdString();
    };
    const QString id = u"txtId"_s, description = u"txtDescription"_s;
    // Later steps use the codes of earlier ones, so the order counts: pcs is needed by the
    // calculation in step 7, M1 by the line in step 9, and M1 and P1 together by the standards in
    // step 13.
    fill(1, the<frmConfUnitsM>(), {{id, u"pcs"_s}});
    fill(5, the<frmConfShifts>(),
         {{id, u"D"_s},
          {description, u"Day"_s},
          {u"txtTimeEnd"_s, u"00:00"_s},
          {u"cmbResponsible"_s, u"0"_s}});
    fill(6, the<frmConfTeams>(),
         {{id, u"A"_s}, {description, u"All"_s}, {u"cmbResponsible"_s, u"0"_s}, {u"cmbShift"_s, u"0"_s}});
    fill(7, the<frmConfCalc>(),
         {{id, u"PIECES"_s}, {u"txtVars"_s, u"n"_s}, {u"txtUnits"_s, u"pcs"_s}, {u"txtAlg"_s, u"\"n\""_s}});
    fill(8, the<frmConfMachines>(), {{id, u"M1"_s}, {description, u"First machine"_s}});
    fill(9, the<frmConfLines>(), {{id, u"HALL"_s}, {description, u"Hall"_s}, {u"txtMachines"_s, u"M1"_s}});
    fill(11, the<frmConfProducts>(),
         {{id, u"P1"_s}, {description, u"First product"_s}, {u"cmbProdType"_s, u"0"_s}});

    // A plant begins with the states that the program itself uses.
    open(12);
    press(the<frmConfTimeUsages>(), u"cmdAccept"_s);
    EXPECT_TRUE(wizard.visible()) << lastTold().toStdString();

    open(13);
    auto &standards = the<frmConfMTP>();
    // Selects by code and fails if the list does not offer it, which also proves that the earlier
    // step has reached this window.
    const auto choose = [&](const QString &list, const QString &code) {
        auto &box = hand::control<ui::ComboBox>(standards, list);
        EXPECT_TRUE(VarnekUti::SelectCodeItem(code, &box, false)) << code.toStdString();
    };
    choose(u"cmbMachine"_s, u"M1"_s);
    choose(u"cmbTimeUsage"_s, u"PRO"_s);
    press(standards, u"cmdTimeIns"_s);
    write(standards, u"txtProductId"_s, u"P1"_s);
    // Stands for the user leaving the box, before the product is inserted.
    standards.txtProductId_LostFocus();
    press(standards, u"cmdProdIns"_s);
    press(standards, u"cmdClose"_s);
    fill(14, the<frmConfPeri>(), {{id, u"DAY"_s}, {u"txtMin"_s, u"1440"_s}});
    // Steps 2, 3, 4 and 10 were not opened, so a plant counts as complete without them.
    EXPECT_FALSE(modConfWizard::ConfigurationIncomplete());
    press(wizard, u"cmdExit"_s);

    // The operator switches the machine on; the central station notes it.
    told.clear();
    logOn(u"ADMIN"_s);
    // The state began before now, so there is already some time in which the quantity can have
    // been made.
    const QString since = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -600);
    // The same stamp goes into all the places marked %1. The record and the machine's current
    // state must agree on when PRO began, and MachDate is M1 directly followed by that stamp.
    database().run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU,Created) VALUES ('S','M1%1','PRO','%1');"
                   "UPDATE z9macs SET Id_TU='PRO',Id_TUSince='%1' WHERE Id='M1'"_s.arg(since));
    auto &recording = the<frmTimeProduct>();
    ASSERT_TRUE(recording.ShowIt({.machine = u"M1"_s})) << lastTold().toStdString();
    write(recording, u"txtProductId"_s, u"P1"_s);
    emit hand::control<ui::TextBox>(recording, u"txtProductId"_s).lostFocus();
    // The reply is laid ready before the press, because the quantity is asked for while the press
    // is still running.
    willType({u"5"_s});
    press(recording, u"cmdIns1Prod"_s);
    EXPECT_EQ(rows(u"SELECT Id_Prod,QT FROM z9tspr"_s), u"P1\t5"_s) << told.join(u'|').toStdString();
}
