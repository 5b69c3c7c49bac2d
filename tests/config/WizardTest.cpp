// The first hour of a plant: what is still missing, and the ways to it and back.
#include "config/frmConfPeri.h"
#include "config/frmConfWizard.h"
#include "config/modConfWizard.h"
#include "core/localstore/VarnecPDB.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

namespace {

class WizardTest : public ConfigurationTest {
protected:
    static QString skip() { return VarnecPDB::PdbGetValue(u"Opti"_s, u"SkipConfWizard"_s); }
    static QString state(int step) {
        return hand::control<TarskButton>(the<frmConfWizard>(), u"lblCheckConf"_s, step)
            .caption()
            .section(u": "_s, 1);
    }
};

} // namespace

TEST_F(WizardTest, IsNeededUntilAnAdministratorFindsAllThere) {
    for (const char *table :
         {"devi", "shif", "team", "unit", "calc", "mach", "line", "prod", "tius", "mtp1", "peri"}) {
        const QString name = u"z9"_s + QLatin1StringView(table);
        database().run(u"RENAME TABLE %1 TO kept;CREATE TABLE %1 LIKE kept"_s.arg(name));
        EXPECT_TRUE(modConfWizard::ConfigurationIncomplete()) << table;
        database().run(u"DROP TABLE %1;RENAME TABLE kept TO %1"_s.arg(name));
    }
    database().run(u"DELETE FROM z9curr;DELETE FROM z9coty;DELETE FROM z9comi"_s);
    EXPECT_FALSE(modConfWizard::ConfigurationIncomplete()) << "a plant works without costs";
    logOn(u"TWEBER"_s);
    EXPECT_FALSE(modConfWizard::WizardNeededAtLogin());
    EXPECT_EQ(skip(), u"0"_s);
    logOn(u"ADMIN"_s);
    EXPECT_FALSE(modConfWizard::WizardNeededAtLogin());
    EXPECT_EQ(skip(), u"1"_s);
    database().run(u"DELETE FROM z9peri"_s);
    EXPECT_FALSE(modConfWizard::WizardNeededAtLogin()) << "nobody is asked again";
}

TEST_F(WizardTest, ComesBackWithFreshStates) {
    constexpr int persons = 4, periods = 14;
    database().run(u"DELETE FROM z9peri;DELETE FROM z9pers WHERE Id<>'ADMIN'"_s);
    auto &wizard = the<frmConfWizard>();
    wizard.ShowIt(nullptr);
    EXPECT_EQ(state(persons), VarnekLan::TranslateText(u"ConfiguredOnly1"_s));
    EXPECT_EQ(state(periods), VarnekLan::TranslateText(u"ConfiguredNot"_s));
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
    hand::control<ui::CheckBox>(wizard, u"chkDontShowMore"_s).setValue(ui::CheckTicked);
    press(wizard, u"cmdExit"_s);
    EXPECT_FALSE(wizard.visible());
    EXPECT_EQ(skip(), u"1"_s);
}
