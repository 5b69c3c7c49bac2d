// Windows stay open for long. What was chosen there may be deleted by somebody else before it is saved.
#include "config/frmConfFields.h"
#include "config/frmConfMTP.h"
#include "config/frmConfMachines.h"
#include "config/frmConfTeams.h"
#include "inspections/frmConfAutoCont.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

// Plays two people at once: one has typed a change that names a record, and the other deletes this
// record directly in the database before the change is saved. The save then has to be refused with
// the id of what is gone, and the window stays open so that the entry can be corrected. The order
// matters in each test: enter first, delete next, and press Accept last.
class DeletedMeanwhileTest : public ConfigurationTest {
protected:
    // Loads the window but does not show it, since what ShowIt takes differs from window to
    // window. The caller owns it, so several can be open side by side in one test.
    template <typename Window>
    std::unique_ptr<Window> made() {
        auto window = std::make_unique<Window>();
        window->load();
        return window;
    }
    // Finds the line by its code and not by its number. The click is emitted by hand after the
    // line is set, as chooseRow does for a grid.
    void pick(const ui::Form &window, const QString &list, const QString &id) {
        auto &box = hand::control<ui::ComboBox>(window, list);
        box.setListIndex(VarnekUti::FindCodeItem(id, &box, false));
        emit box.clicked();
    }
    // The save tells what is gone, and everything stays as it was typed.
    void expectRefused(const ui::Form &window, const QString &id) {
        press(window, u"cmdAccept"_s);
        EXPECT_TRUE(lastTold().contains(VarnekLan::GetMessageText(u"NamedIsDeleted"_s, id)));
        EXPECT_TRUE(window.visible());
    }
};

TEST_F(DeletedMeanwhileTest, NothingIsSavedThatNamesIt) {
    database().run(u"INSERT INTO z9calc SELECT 'OTHER',Vars,Units,Alg FROM z9calc WHERE Id='PIECES'"_s);
    const auto machines = made<frmConfMachines>();
    machines->ShowIt();
    // Both rounds use the same open window. OTHER is deleted after Modify and the save is refused;
    // then PIECES, which still exists, is put in its place and the save below succeeds.
    for (const QString &calculation : {u"OTHER"_s, u"PIECES"_s}) {
        chooseId(*machines, u"mshMachines"_s, u"IM02"_s, 1);
        write(*machines, u"txtDescription"_s, u"Press"_s);
        // Set as text, because write would expect the number of a line.
        hand::control<ui::ComboBox>(*machines, u"cmbCalculation"_s).setText(calculation);
        press(*machines, u"cmdModify"_s);
        if (calculation == u"OTHER") {
            database().run(u"DELETE FROM z9calc WHERE Id='OTHER'"_s);
            expectRefused(*machines, calculation);
        }
    }
    press(*machines, u"cmdAccept"_s);
    // The description typed along with the calculation is saved too, so the refusal in between has
    // cost nothing.
    EXPECT_EQ(rows(u"SELECT `Desc`,Id_Calc FROM z9mach WHERE Id='IM02'"_s), u"Press\tPIECES"_s);

    const auto teams = made<frmConfTeams>();
    teams->ShowIt();
    chooseRow(*teams, u"grdTeams"_s, 0);
    // The same rule for a person: the team names somebody as responsible who is deleted before
    // Accept.
    hand::control<ui::ComboBox>(*teams, u"cmbResponsible"_s).setText(u"ERICCI"_s);
    press(*teams, u"cmdModify"_s);
    database().run(u"DELETE FROM z9pers WHERE Id='ERICCI'"_s);
    expectRefused(*teams, u"ERICCI"_s);
}

// Another one with its code would inherit that.
TEST_F(DeletedMeanwhileTest, NothingIsAddedToIt) {
    // The product and the machine share one code, so a single id serves for all three windows. The
    // row in z9pema ties ADMIN to the new machine.
    database().run(u"INSERT INTO z9prod (Id) VALUES ('GONE');INSERT INTO z9mach (Id) VALUES ('GONE');"
                   "INSERT INTO z9pema VALUES ('ADMIN','GONE')"_s);
    const auto fields = made<frmConfFields>();
    fields->ShowIt(nullptr, frmConfFields::Product, {u"GONE"_s});
    write(*fields, u"txtVar"_s, u"WIDTH"_s);
    write(*fields, u"txtDesc"_s, u"Width"_s);
    write(*fields, u"cmbFType"_s, u"4"_s);
    press(*fields, u"cmdInsert"_s);
    const auto standards = made<frmConfMTP>();
    standards->ShowIt();
    pick(*standards, u"cmbMachine"_s, u"GONE"_s);
    pick(*standards, u"cmbTimeUsage"_s, u"BRK"_s);
    const auto tasks = made<frmConfAutoCont>();
    tasks->ShowIt();
    // The list opens while the button is being pressed, so tick sets a timer beforehand that makes
    // the choice inside it.
    tick(*tasks, u"cmdMach"_s, {u"GONE"_s});
    for (const auto &[entry, text] : {std::pair(u"txtId"_s, u"WEIGH"_s),
                                      {u"txtDesc"_s, u"Weigh"_s},
                                      {u"txtEvM"_s, u"60"_s},
                                      {u"txtScheDate"_s, u"02/09/2026"_s}})
        write(*tasks, entry, text);
    press(*tasks, u"cmdInsert"_s);
    // Deleted only when all three windows hold their entries. Earlier, GONE could not have been
    // chosen in them.
    database().run(u"DELETE FROM z9prod WHERE Id='GONE';DELETE FROM z9mach WHERE Id='GONE'"_s);

    expectRefused(*fields, u"GONE"_s);
    expectRefused(*tasks, u"GONE"_s);
    // This button adds its record without an Accept, so the refusal is expected from the button
    // itself and expectRefused does not fit.
    press(*standards, u"cmdTimeIns"_s);
    EXPECT_TRUE(lastTold().contains(u"GONE"_s));
    // No count can be negative, so a sum of 0 means that none of the three tables kept anything
    // under the deleted code.
    EXPECT_EQ(rows(u"SELECT (SELECT COUNT(*) FROM z9prof WHERE Id2='GONE')+"
                   "(SELECT COUNT(*) FROM z9mtp1 WHERE Id LIKE 'GONE-%')+"
                   "(SELECT COUNT(*) FROM z9caut WHERE Id LIKE 'GONE-%')"_s),
              u"0"_s);
}
