/*
 * Runs the audit window on three prepared rows: it chooses a record, searches for its versions,
 * compares the grid and then leaves the window both by its close box and by its button. The rows
 * have to be written before the window is opened for the table.
 */
#include "app/frmAudit.h"
#include "core/ui/Visited.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

TEST_F(ProgramTest, AuditShowsTheVersionsOfARecord) {
    database().fillWithExamplePlant();
    ASSERT_TRUE(openCompany());
    // B has two versions and A one, so the list offers two ids. Month 13 and day 99 make the
    // second Img no date: the grid has to show it as it stands.
    database().run(
        u"DELETE FROM z9caut_a;INSERT INTO z9caut_a (Id,Img,Id_Author,Id_Device,LastUpdate,Operation) VALUES "
        "('B','20260105101500','ANA','T1','20260105101500','I'),"
        "('B','20261399000000','TOM','T2','20260106101500','U'),('A','x','ANA','T1','20260105101500','D')"_s);
    ui::Form caller(u"frmCaller"_s);
    caller.showModeless();
    frmAudit window;
    window.load();
    const auto &grid = hand::control<ui::FlexGrid>(window, u"mshAudit"_s);
    auto &search = hand::control<TarskButton>(window, u"cmdSearch"_s);
    auto &ids = hand::control<ui::ComboBox>(window, u"cmbId"_s);

    window.ShowIt(&caller, u"Caut_a"_s);
    EXPECT_FALSE(caller.visible());
    EXPECT_FALSE(search.enabled());
    EXPECT_LE(grid.rows(), 1);
    ASSERT_EQ(ids.listCount(), 2);
    ids.setListIndex(1);
    emit search.clicked();
    // The heading and the two versions of B; the row of A stays out.
    ASSERT_EQ(grid.rows(), 3);
    EXPECT_EQ(grid.rowText(1).section(u'\t', 0, 4), u"ANA\tT1\t05/01/2026 10:15:00\tAdded\tB"_s);
    EXPECT_EQ(grid.cellText(2, 3), u"Changed"_s);
    EXPECT_TRUE(grid.rowText(1).count(u"05/01/2026 10:15:00"_s) == 2);
    EXPECT_TRUE(grid.rowText(2).contains(u"20261399000000"_s)); // no date

    hand::shot(window, u"audit"_s);
    // The close box leads back as Close does, and leaves nothing behind.
    window.close();
    EXPECT_TRUE(caller.visible());
    EXPECT_FALSE(window.visible());
    EXPECT_EQ(visited().BackFrm(), nullptr);
    window.ShowIt(&caller, u"Caut_a"_s, u"NONE"_s);
    // No row has this id, so only the heading remains.
    EXPECT_EQ(grid.rows(), 1);
    emit hand::control<TarskButton>(window, u"cmdClose"_s).clicked();
    EXPECT_TRUE(caller.visible());
}
