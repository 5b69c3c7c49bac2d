// An operator in front of the recording windows, with the example plant behind them.
#pragma once
#include "app/frmEnterNumber.h"
#include "app/frmSelect.h"
#include "core/common/Regional.h"
#include "tests/app/ProgramTest.h"

#include <QTimer>

class ProductionTest : public ProgramTest {
protected:
    ProductionTest() {
        database().fillWithExamplePlant();
        EXPECT_TRUE(openCompany());
        VarnekLan::messageBox = [this](const QString &text, int) {
            told << text;
            return answers.isEmpty() ? int(VarnekLan::Yes) : answers.takeFirst();
        };
        logOn(QStringLiteral("SHORVAT"));
        program().link.lastOpened = Regional::SafeNow();
        database().run(QStringLiteral("UPDATE z9mach SET Man=0"));
    }
    ~ProductionTest() override { VarnekLan::messageBox = {}; }

    static void logOn(const QString &id, qint64 withoutRoles = 0) {
        Pers person;
        person.LoadById(id);
        person.Roles &= ~withoutRoles;
        SetCurrentPerson(person);
    }
    static QString rows(const QString &query) { return database().run(query).trimmed(); }

    // In the selection dialog, where it is open.
    static void choose(const QString &caption) {
        const auto &dialog = the<frmSelect>();
        for (int i = 0; i < 20 && dialog.visible(); ++i) {
            auto &tile = hand::control<ChoiceTile>(dialog, QStringLiteral("cmdSelect"), i);
            if (tile.visible() &&
                (tile.caption() == caption || tile.caption().startsWith(caption + QStringLiteral(" ("))))
                return emit tile.clicked();
        }
    }

    // The keypad's next question, and each one behind it, gets an answer; without one it is left.
    void willType(const QStringList &texts) {
        typed = texts;
        watch.setInterval(0);
        QObject::connect(&watch, &QTimer::timeout, &watch, [this] { typeNext(); });
        watch.start();
    }

    QStringList told;   // message boxes
    QList<int> answers; // to them; Yes when there is none left
    QStringList typed;
    QStringList asked; // by the keypad
    QTimer watch;

private:
    void typeNext() {
        ui::Form *keypad = ui::findForm(QStringLiteral("frmEnterNumber"));
        if (!keypad || !keypad->visible())
            return;
        asked << hand::control<ui::Label>(*keypad, QStringLiteral("lblDescription")).caption();
        if (typed.isEmpty()) {
            emit hand::control<TarskButton>(*keypad, QStringLiteral("cmdCancel")).clicked();
            return;
        }
        if (const QString text = typed.takeFirst(); !text.isEmpty()) // else what is proposed
            hand::control<ui::TextBox>(*keypad, QStringLiteral("txtText")).setText(text);
        emit hand::control<TarskButton>(*keypad, QStringLiteral("cmdEnter")).clicked();
    }
};
