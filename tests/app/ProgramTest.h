// The program in front of the example plant, as far as a test needs it: its windows are plugged in, its
// options and texts stand in a scratch folder.
#pragma once
#include "app/company.h"
#include "app/loginWays.h"
#include "app/programLife.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "platform/clock.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

class ProgramTest : public DatabaseTest {
protected:
    ProgramTest() {
        modMain::connectParts();
        useTexts();
        modDatabases::CheckOptions(false);
        modGUI_Uti::InitServerOptions();
    }
    ~ProgramTest() override {
        for (ui::Form *form : ui::forms())
            form->hide();
        modGUI_Uti::ResetCompany();
        clockwork::unfreeze();
        SetCurrentPerson({});
        SetCurrentDevice({});
        edb().setBolOnlyOffline(false);
    }

    static bool openCompany() {
        bool forceToUpdate = false;
        return modGUI_Uti::LocateCompanyServer(
            {.company = QStringLiteral("Test plant"), .force = true, .showStatus = [](const QString &) {}},
            forceToUpdate);
    }
    static QString option(const QString &key) { return VarnecPDB::PdbGetValue(QStringLiteral("Opt0"), key); }
    static QString registerEntries(int level) {
        return database()
            .run(QStringLiteral("SELECT Subject FROM z9regi WHERE Level=%1 ORDER BY Id").arg(level))
            .trimmed();
    }
};
