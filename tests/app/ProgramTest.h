// The program in front of the example plant, as far as a test needs it: its windows are plugged in, its
// options and texts stand in a scratch folder.
#pragma once
#include "app/company.h"
#include "app/frmEnterNumber.h"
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
#include "platform/process.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"
#include "tests/support/ui/Hand.h"

#include <QTimer>

// Opens no company by itself: a test calls openCompany() when it needs one. The constructor plugs
// the parts in and loads the texts before the options are read.
class ProgramTest : public DatabaseTest {
protected:
    ProgramTest() {
        modMain::connectParts();
        useTexts();
        modDatabases::CheckOptions(false);
        modGUI_Uti::InitServerOptions();
    }
    // Windows, company, person, device and clock are global, so whatever a test changed in them is
    // undone here for the next one.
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
        // The call needs a variable to write its answer to; no test looks at it.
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

    // Answers the keypad's next questions; an empty text leaves one.
    void willAnswer(const QStringList &answers) {
        // Call this before the press that opens the keypad, because the answers are given from the
        // event loop while the press is still being handled. The list needs at least one entry, as
        // answerNext() takes the first without asking.
        m_answers = answers;
        answerNext();
    }
    QStringList titles; // of these questions

private:
    void answerNext() {
        auto &keypad = the<frmEnterNumber>();
        QTimer::singleShot(0, &keypad, [this, &keypad] {
            titles << hand::control<ui::Label>(keypad, QStringLiteral("lblDescription")).caption();
            const QString answer = m_answers.takeFirst();
            // The next answer is queued before the button is clicked, since that click may lead
            // straight to the next question, which would otherwise wait for ever.
            if (!m_answers.isEmpty())
                answerNext();
            // Questions with a fixed set of answers show the list in place of the text box, so the
            // answer goes to whichever is in use.
            if (auto &list = hand::control<ui::ListBox>(keypad, QStringLiteral("lstSelect")); list.visible())
                list.setText(answer);
            else
                hand::control<ui::TextBox>(keypad, QStringLiteral("txtText")).setText(answer);
            const QString button =
                answer.isEmpty() ? QStringLiteral("cmdCancel") : QStringLiteral("cmdEnter");
            emit hand::control<TarskButton>(keypad, button).clicked();
        });
    }
    QStringList m_answers;
};
